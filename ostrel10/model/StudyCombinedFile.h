#pragma once
#include "Study.h"
#include <map>
#include <set>

class DBufferedFile;

namespace ostrel {

// The main program's combined CSV file as far as a study has use for it: nodes, street names,
// distances, speed limits, lanes and one hour of turning volumes. What it refuses it tells the user
// through Prompts(); what was read before stays.
class StudyCombinedFile {
public:
    StudyCombinedFile(DBufferedFile& archive, Study* study)
        : archive(archive), study(study) {} // owns neither

    // Answers the number of intersections created. Those that the study has already take the file's
    // links, lanes and volumes if its user agrees. But approaches that the file lacks stay, and are
    // named, and so do the counts of one that has no volumes there. Every change is recorded for
    // undo, and none fires an event: put it in an undo group, and announce it afterwards.
    int Read();
    bool ReadAnyNode() const { return nodesRead; } // created, or found in the study

    // Answers the number of intersections. The volumes are those of the window, per hour. The
    // caller closes the archive. Read takes the file back, but for what is marked on approaches.
    int Write(Time from, Time to);

    std::string scenarioDate, scenarioTime;
    std::optional<Time> scenarioSeconds; // none where the file names no time of day

private:
    using Fields = std::vector<std::string>;
    using Section = std::vector<Fields>; // the first line holds the column titles

    void ReadSections();
    const Section* FindSection(const std::string& name); // null after telling that there is none
    void ReadNetwork();
    int ReadNodes();
    void DecideOnExisting(const std::vector<Intersection*>& existing);
    void Include(Approach& approach) const;
    Intersection* IntersectionToRead(std::string_view id) const;
    void ReadLinks();
    void ReadLanes();
    void ApplyLaneField(const std::string& record, Approach& approach, int32_t movement,
                        std::optional<int32_t> value) const;
    void AddHour(Approach& approach, int32_t movement, std::optional<int32_t> vehicles) const;

    int WriteNodes();
    void WriteLinks();
    void WriteLaneGroups(Time from, Time to);

    DBufferedFile& archive;
    Study* study;
    std::map<std::string, Section> sections;
    std::set<const Intersection*> kept;        // the study's, which the file changes not
    std::set<const Approach*> knownApproaches; // of intersections that the study had before
    std::set<const Approach*> approachesOfFile;
    bool metric = false, nodesRead = false;
};

} // namespace ostrel

#pragma once
#include "DataFilePlaces.h"
#include "PonIntCountUnit.h"
#include "PonTextDataUnit.h"

class TSNetwork;

// The choices of the data access window that the network keeps packed.
CountReduction StoredReduction(const TCNetwork& net);
void StoreReduction(TCNetwork& net, CountReduction reduction);
std::string StoredDays(const TCNetwork& net); // letters of "SMTWHFA", from Sunday on
void StoreDays(TCNetwork& net, const std::string& letters);
// The letters for "Sat", "Tue-Thu", "Mon, Wed" or "MTWHF"; none for what names no days
std::optional<std::string> DayLetters(std::string_view typed);

// Reads and writes one kind of data for an intersection, a zone or the whole network. Plan name,
// dates, times and the way of averaging are the network's own settings. A read is one step to undo;
// a write leaves what else its file holds. Each answers a line for the user, or nothing after a
// refusal that stands in the log.
class DataExchange {
public:
    using Path = std::filesystem::path;
    // node 0: those of the zone, which may be "%any%"
    DataExchange(TSNetwork& edited, int curI, std::string curZone);

    std::string ReadVolumes(const Path& fileOrMask, TVolumeStyle style, TErrorCheckBase& messages);
    std::string WriteVolumes(const Path& file);
    // Of how many intersections a write would replace other volumes or timings; nothing where the
    // volumes would join counts of others
    std::optional<int> CountReplacedVolumes(const Path& file) const;
    int CountReplacedTimings(const Path& file) const;
    std::string ReadTimings(const Path& file);
    std::string WriteTimings(const Path& file);
    std::string ReadPhasings(const Path& file);
    std::string WritePhasings(const Path& file);
    std::string ReadLanes(const Path& file);
    std::string WriteLanes(const Path& file);
    std::string ReadLayout(const Path& file);
    std::string WriteLayout(const Path& file);
    int Records() const { return records; } // that the last one has found or written
    // What the pages may name: the last day and the begin of the hour that every intersection has
    // read; -1 for none. An hour that was asked for counts wherever it was read.
    int LastDay() const { return lastDay; }
    int Hour() const { return hour; }

private:
    TTextFilter CountsToRead() const;
    TTextFilter HourToWrite() const;
    TTextFilter PlanInFile() const;
    std::string Refuse(const char* what, const char* why) const;
    std::string Outcome(const std::string& action, int done, const char* none, const char* some);

    TSNetwork& net;
    TTextFilter scope;
    int records = 0, lastDay = -1, hour = -1;
};

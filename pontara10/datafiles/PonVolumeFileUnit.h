#pragma once
#include "DataFilePlaces.h"
#include "PonIntCountUnit.h"
#include "PonTextDataUnit.h"
#include <functional>
#include <map>

// Turning-movement counts: a record for each intersection and interval, a column for each movement.
// Reading collects the counts and leaves the network alone, which may be the simulation's; writing
// stores the network's volumes as one hour at its data date and time.
class TVolumeFile : public TSmartTextFile {
public:
    explicit TVolumeFile(TCNetwork& network, TVolumeStyle writtenStyle = vsCSV);

    // The one file, or those of a set whose names pass the filter; answers the records of all.
    // An intersection where no count begins in the time that is asked for has then the one that is
    // still going on, if `takesRunningCounts` says so: an hour's for each of its quarters.
    using FileDone = std::function<void(const std::filesystem::path& file, int records)>;
    bool takesRunningCounts = false;
    int ReadFiles(const std::filesystem::path& fileOrMask, TVolumeStyle style,
                  const FileDone& done = {});
    // How many intersections have counts in the file that a write would replace by others; nothing
    // where it would join counts that the program has not written
    std::optional<int> CountReplacedIn(const std::filesystem::path& file) const;

    std::string vGetDescription() const override { return "Turning Movement Count"; }
    bool VInScope(int node) const override;
    void VAddFields(int node) override;
    void VAddRecord(int node, int record) override;
    void VGetSectionStyle() override;
    std::unique_ptr<TTextFile> VOldFile() const override;
    bool VTableIsInScope(const TTextFile& old) override;
    void VCopyRecord(const TTextFile& old) override;
    int VRecordNode(const TTextFile& old) const override;
    bool VIsRenewed(const TTextFile& old) const override;

    std::map<int, TIntCount> IntCounts;       // by node, of everything that was read
    int lastDay = -1;                         // of them; -1 when none names a day
    int begin = 2 * kMinutesPerDay, end = -1; // of them, by the clock
    std::vector<std::string> leftOut; // lines of the files, and why; most are in the log as well

private:
    void UseMovementsOf(const TCNode& node);
    bool HasOtherVolumes(const CountFile& count) const; // than its selected intersection

    // Reading
    int ReadFile(CountFile& file, LeftOutLines& lines);
    bool TakeRecord(const CountFile& file, LeftOutLines& lines);
    bool DayPassesFilter(int day) const; // -1 never does
    bool MayHoldCountsOf(int day) const; // also where only those after midnight can pass
    bool TimePassesFilter(int minutes) const;

    const TVolumeStyle volStyle;
    std::map<int, CountedTimes> counted, running; // by node
};

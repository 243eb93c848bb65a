#pragma once
#include "CountFile.h"
#include "DataFilePlaces.h"
#include "IntegerValuesList.h"
#include "PonTextDataUnit.h"
#include <deque>

// Looks through data files, a slice at a time, for the plans, dates and times that a window can
// offer.
class DataFileScan : public IScanSink {
public:
    // Each ends a running scan and empties the lists; false when there is no file that opens. The
    // network outlives the scan.
    bool BeginTimings(TCNetwork& net, const std::filesystem::path& file);
    bool BeginVolumes(const std::filesystem::path& fileOrMask, TVolumeStyle style);
    void ScanStep(); // a tenth of a second at most; after the last line the scan has ended and its
                     // lists stand
    void EndScan();
    bool InScan() const { return timings || counts; }

    void AddComment(const std::string& text) override;

    TIntegerValuesSortedList dateList;
    // at which counts begin and end, minutes after midnight
    TIntegerValuesSortedList timeList, timeList2;
    std::set<std::string> commentList; // plans of a timing file, comments of counts
    bool bCombosDirty = false;         // the lists have changed; whoever shows them resets it

private:
    struct Waiting {
        std::filesystem::path file;
        int node = 0, day = -1; // that its name gives
    };
    bool BeginScanLists(std::deque<Waiting> files);
    bool OpenNextFile();
    bool ScanCounts();

    std::unique_ptr<TSmartTextFile> timings; // one of the two
    std::unique_ptr<CountFile> counts;
    std::deque<Waiting> waiting;
};

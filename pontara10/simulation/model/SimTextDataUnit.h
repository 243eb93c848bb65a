#pragma once
#include "DataFileScan.h"
#include "SimInterval.h"
#include <functional>
#include <map>

namespace quillon {

inline constexpr const char *kReadVolumes = "Read Volumes", *kReadTimings = "Read Timings";

enum eScanStat { scTimeReady, scTiming, scVolReady, scVolScan, scVolMulti, scDone };

// The window in which the user chooses the data files, and which offers what they hold.
class IDataScanWindow {
public:
    virtual ~IDataScanWindow() = default;
    virtual SimDataSettings ChosenData() const = 0; // as its controls stand
    // from `commentList` (plans), else from `dateList` and `timeList`
    virtual void UpdateCombos(bool bTime) = 0;
};

// Volumes and timings out of data files: it reads them into the simulation's network at the start
// of each interval, and scans the files for the plans, dates and times that they hold. The two
// never disturb one another.
class TDataAcc : public DataFileScan {
public:
    explicit TDataAcc(TSNetwork& network); // which outlives it

    // What was read goes to the status line, what is missing to the activity log.
    void TimeRead(const TInterval& interval, const SimDataSettings& settings);
    void VolRead(const TInterval& interval, const SimDataSettings& settings, int32_t date);
    // The log's line for what the interval's last reading missed, for reports; else empty. A
    // recording that was opened has read its files as they are now, or it would be outdated: so
    // `read` does it again, beside the network.
    using Reading = std::function<void(TDataAcc&)>;
    std::string Missed(const char* what, const TInterval& interval, const Reading& read);
    void ForgetMissed() { missed.clear(); }

    // First the timing file, then the counts, a tenth of a second with each call. The window stops
    // the scan before it ends.
    void StartScan(IDataScanWindow& window);
    void ContinueScan();
    void StopScan();

    eScanStat scanStat = scDone;

private:
    void StartVolumeScan();
    void UpdateCombosIfDirty();
    void Report(const char* what, const TInterval& interval, int read, int all,
                const std::string& complete);

    TSNetwork& net;
    std::map<std::pair<std::string, int32_t>, std::string> missed; // by what was read, and when
    IDataScanWindow* scanWindow = nullptr;
};

} // namespace quillon

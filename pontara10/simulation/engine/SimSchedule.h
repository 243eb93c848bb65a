#pragma once
#include "DataSum.h"
#include "IndexedArray.h"
#include "SimInterval.h"
#include "SimUnits.h"

class TCNetwork;

namespace quillon {

// The intervals of a run, one after the other: those that only fill the streets, then those that
// are recorded. A network keeps them in its settings file.
class SimSchedule : public SimDataSettings {
public:
    // From the network's settings file; from the program's defaults when asked to, or when that has
    // none.
    void ReadIntervals(const TCNetwork& network, bool defaults);
    // false, with a line in the log, when the file can't be written
    bool WriteIntervals(const TCNetwork& network);
    // Closes the gaps, records all after the first recorded one, and lets that begin on a whole
    // minute.
    void NormalizeIntervals();

    int32_t ScheduleStartTime() const { return mScheduledIntervals[0].mIntervalStartTime; }
    int32_t FirstRecordTime() const;
    int32_t ScheduledFinishTime() const;
    int32_t LastSliceOfHistory() const; // a whole day has one more than a history holds
    int32_t IntervalEndTime(int interval) const;
    int IntervalAt(int32_t time) const; // 0 for a time outside
    // The day of the counts that the interval reads. `dataDate` is that on which the recording
    // begins.
    int32_t DateOfCounts(const TInterval& interval) const;
    int nSeedIntvls() const { return mSeedIntervalsNumber; }

    DataSum IntervalsCheckSum() const;
    DataSum DataFilesCheckSum(const TCNetwork& network) const; // of their dates
    std::string DataChoice(const TCNetwork& network) const;    // which counts and plans a run reads

    int32_t mIntervalsNumber = 1;
    IndexedArray<TInterval, 0, kMaxIntervals - 1> mScheduledIntervals;
    int32_t mSeedIntervalsNumber = 0;
};

} // namespace quillon

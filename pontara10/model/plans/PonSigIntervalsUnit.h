#pragma once
#include "IndexedArray.h"

// One cycle of a signal as intervals: one ends wherever a phase of any ring ends. Times are tenths
// of a second.
class TSigIntervals {
public:
    void Start(int cycle, int offset);
    void UpdateOrAddSigInterval(int endTime, int yellowPlusRed, int allRed);
    void SetSigIntervalsRingPhase(int phase, int startTime, int ring, int duration);

    int GetSigIntervalPhase(int interval, int ring) const;
    int GetNextSigIntervalYellowTime(int interval) const;
    int GetNextSigIntervalAllRedTime(int interval) const;
    int GetNextSigIntervalGreenTime(int interval, int& yellowPlusRed) const;
    bool SquashSigIntervals(); // joins intervals that are too short to be real

    struct Interval {
        IndexedArray<int, 1, 4> phases; // by ring, 0 for none
        int yellowPlusRed, allRed;
        int finishTime;
    };
    IndexedArray<Interval, 0, 32> intervals{};
    int mSigIntervalsCycle = 0;
    int mSigIntervalsOffset = 0; // intervals stand in the order of their ends, measured from here
    int mSigIntervalsNumber = 0;

private:
    int Next(int interval) const { return interval + 1 < mSigIntervalsNumber ? interval + 1 : 0; }
    void DeleteSigInterval(int interval);
};

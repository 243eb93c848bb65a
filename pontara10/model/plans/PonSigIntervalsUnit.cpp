#include "PonSigIntervalsUnit.h"
#include "Wrapping.h"
#include <algorithm>

void TSigIntervals::Start(int cycle, int offset) {
    mSigIntervalsNumber = 0;
    mSigIntervalsCycle = cycle;
    mSigIntervalsOffset = offset;
}

void TSigIntervals::UpdateOrAddSigInterval(int endTime, int yellowPlusRed, int allRed) {
    const auto place = [this](int time) {
        return ModCycle(time - mSigIntervalsOffset, mSigIntervalsCycle);
    };
    int at = mSigIntervalsNumber;
    for (int i = 0; i < mSigIntervalsNumber; ++i) {
        Interval& interval = intervals[i];
        if (interval.finishTime == endTime) {
            interval.yellowPlusRed = std::max(interval.yellowPlusRed, yellowPlusRed);
            interval.allRed = std::max(interval.allRed, allRed);
            return;
        }
        if (at == mSigIntervalsNumber && place(interval.finishTime) > place(endTime)) at = i;
    }
    for (int i = mSigIntervalsNumber; i > at; --i) intervals[i] = intervals[i - 1];
    intervals[at] = {{}, yellowPlusRed, allRed, endTime};
    ++mSigIntervalsNumber;
}

void TSigIntervals::SetSigIntervalsRingPhase(int phase, int startTime, int ring, int duration) {
    for (int i = 0; i < mSigIntervalsNumber; ++i)
        if (ModCycle(intervals[i].finishTime - startTime, mSigIntervalsCycle) < duration)
            intervals[i].phases[ring] = phase;
}

int TSigIntervals::GetSigIntervalPhase(int interval, int ring) const {
    return intervals[interval].phases[ring];
}

int TSigIntervals::GetNextSigIntervalYellowTime(int interval) const {
    const Interval& next = intervals[Next(interval)];
    return next.yellowPlusRed - next.allRed;
}

int TSigIntervals::GetNextSigIntervalAllRedTime(int interval) const {
    return intervals[Next(interval)].allRed;
}

int TSigIntervals::GetNextSigIntervalGreenTime(int interval, int& yellowPlusRed) const {
    const Interval& next = intervals[Next(interval)];
    yellowPlusRed = next.yellowPlusRed;
    return ModCycle(next.finishTime - intervals[interval].finishTime, mSigIntervalsCycle) -
           yellowPlusRed;
}

bool TSigIntervals::SquashSigIntervals() {
    bool merged = false;
    for (int i = mSigIntervalsNumber - 1; i >= 0 && mSigIntervalsNumber > 1; --i) {
        Interval& interval = intervals[i];
        Interval& before = intervals[i == 0 ? mSigIntervalsNumber - 1 : i - 1];
        const int length = ModCycle(interval.finishTime - before.finishTime, mSigIntervalsCycle);
        if (length >= interval.yellowPlusRed + 10) continue;
        before.finishTime = ModCycle(before.finishTime + length / 2, mSigIntervalsCycle);
        before.yellowPlusRed = std::max(before.yellowPlusRed, interval.yellowPlusRed);
        before.allRed = std::max(before.allRed, interval.allRed);
        before.phases = interval.phases;
        DeleteSigInterval(i);
        merged = true;
    }
    return merged;
}

void TSigIntervals::DeleteSigInterval(int interval) {
    for (int i = interval; i + 1 < mSigIntervalsNumber; ++i) intervals[i] = intervals[i + 1];
    --mSigIntervalsNumber;
}

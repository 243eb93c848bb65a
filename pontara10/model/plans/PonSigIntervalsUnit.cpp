#include "PonSigIntervalsUnit.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

constexpr int kShortestGreen = 10;

// What the time that ends with this interval lacks of its clearance and a second of green.
int ShortBy(const TSigIntervals& all, int interval) {
    const int before = interval == 0 ? all.mSigIntervalsNumber - 1 : interval - 1;
    const TSigIntervals::Interval& end = all.intervals[interval];
    return end.yellowPlusRed + kShortestGreen -
           ModCycle(end.finishTime - all.intervals[before].finishTime, all.mSigIntervalsCycle);
}

// Whether a phase that runs from this interval's end on has no other time.
bool AloneServesAPhase(const TSigIntervals& all, int interval) {
    const auto runsElsewhere = [&](int phase) {
        for (int i = 0; i < all.mSigIntervalsNumber; ++i)
            if (i != interval && std::ranges::count(all.intervals[i].phases, phase) > 0)
                return true;
        return false;
    };
    return std::ranges::any_of(all.intervals[interval].phases,
                               [&](int phase) { return phase > 0 && !runsElsewhere(phase); });
}

} // namespace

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

// What is short and alone serves a phase, such as a left turn that is seldom called, is no overlap
// of longer ones: it is lengthened instead.
bool TSigIntervals::SquashSigIntervals() {
    bool merged = false;
    for (int i = mSigIntervalsNumber - 1; i >= 0 && mSigIntervalsNumber > 1; --i) {
        const int start = i == 0 ? mSigIntervalsNumber - 1 : i - 1;
        if (ShortBy(*this, i) <= 0 || AloneServesAPhase(*this, start)) continue;
        Interval& interval = intervals[i];
        Interval& before = intervals[start];
        const int length = ModCycle(interval.finishTime - before.finishTime, mSigIntervalsCycle);
        before.finishTime = ModCycle(before.finishTime + length / 2, mSigIntervalsCycle);
        before.yellowPlusRed = std::max(before.yellowPlusRed, interval.yellowPlusRed);
        before.allRed = std::max(before.allRed, interval.allRed);
        before.phases = interval.phases;
        DeleteSigInterval(i);
        merged = true;
    }
    for (int i = 0; i < mSigIntervalsNumber && mSigIntervalsNumber > 1; ++i)
        if (const int lacking = ShortBy(*this, i); lacking > 0)
            intervals[i].finishTime =
                ModCycle(intervals[i].finishTime + lacking, mSigIntervalsCycle);
    return merged;
}

void TSigIntervals::DeleteSigInterval(int interval) {
    for (int i = interval; i + 1 < mSigIntervalsNumber; ++i) intervals[i] = intervals[i + 1];
    --mSigIntervalsNumber;
}

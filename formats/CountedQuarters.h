#pragma once
#include "ClockTimes.h"
#include <bitset>

constexpr int kQuarterHour = 15; // minutes of a count that doesn't say

// The quarter hours of one day, and of the night behind it, that have a count.
class CountedQuarters {
public:
    void Add(int time, int duration) {
        for (int each = time; each < time + duration; each += kQuarterHour) quarters.set(At(each));
    }
    bool Any() const { return quarters.any(); }
    bool Overlap(int time, int duration) const {
        CountedQuarters own;
        own.Add(time, duration);
        return (quarters & own.quarters).any();
    }
    // Whether somebody was there. Forms have their rows before anybody counts: an empty quarter
    // hour between counted ones is one without a vehicle, but in an empty hour nobody has counted.
    bool Surround(int time) const {
        constexpr int kHour = 4;
        for (int before = 0; before <= kHour && time >= before * kQuarterHour; ++before)
            for (int after = 0; before + after <= kHour; ++after)
                if (quarters.test(At(time - before * kQuarterHour)) &&
                    quarters.test(At(time + after * kQuarterHour)))
                    return true;
        return false;
    }

private:
    std::size_t At(int time) const {
        return static_cast<std::size_t>(time / kQuarterHour) % quarters.size();
    }
    std::bitset<2 * kMinutesPerDay / kQuarterHour> quarters;
};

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
    // Whether somebody was there. Forms have their rows before anybody counts: empty ones before
    // the day's first count, behind its last, and such as make an hour or more between two say
    // nothing, and neither does a remark in a quarter that is counted. Fewer are quarters without a
    // vehicle, unless a camera has failed. Two counts in a row are one quarter apart.
    bool Surround(int time, std::size_t mostApart = 4) const {
        std::size_t before = At(time), behind = before;
        if (quarters.test(before)) return false;
        while (before > 0 && !quarters.test(before)) --before;
        while (behind + 1 < quarters.size() && !quarters.test(behind)) ++behind;
        return quarters.test(before) && quarters.test(behind) && behind - before <= mostApart;
    }
    bool FillHourOf(int time) const {
        CountedQuarters hour;
        hour.Add(time - time % 60, 60);
        return (hour.quarters & ~quarters).none();
    }
    using Hours = std::bitset<2 * kMinutesPerDay / 60>; // of the clock
    Hours InHours() const {
        Hours hours;
        for (std::size_t hour = 0; hour < hours.size(); ++hour)
            hours.set(hour, ((quarters >> hour * 4) & Quarters(0b1111)).any());
        return hours;
    }

private:
    using Quarters = std::bitset<2 * kMinutesPerDay / kQuarterHour>;

    std::size_t At(int time) const {
        return static_cast<std::size_t>(time / kQuarterHour) % quarters.size();
    }
    Quarters quarters;
};

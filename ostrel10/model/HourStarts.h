#pragma once
#include "Counts.h"
#include <bitset>

namespace ostrel {

// Collects the times at which an hour may start: of those in the same minute of the day, the first.
class HourStarts {
public:
    void Add(Time time) {
        const auto minute = static_cast<size_t>((time % kDay + kDay) % kDay / 60);
        if (!taken[minute]) times.push_back(time);
        taken[minute] = true;
    }
    template <typename Record> HourStarts& AddBeginTimes(const CollectionOf<Record>& records) {
        for (const Record& record : records) Add(record.beginTime.value);
        return *this;
    }
    Times Sorted() {
        std::ranges::sort(times);
        return times;
    }

private:
    std::bitset<kDay / 60> taken;
    Times times;
};

} // namespace ostrel

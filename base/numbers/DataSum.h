#pragma once
#include <cstdint>

// Two sums over the same data, to notice edits. The plain one stays as it is when two values change
// places; the other depends on the order in which all was added.
struct DataSum {
    uint32_t plain = 0;
    uint64_t ordered = 0;

    DataSum() = default;
    DataSum(uint32_t number) : plain(number), ordered(number) {}
    DataSum(const void* start, const void* end); // of a block in memory

    DataSum& operator+=(const DataSum& next);
    friend DataSum operator+(DataSum sum, const DataSum& next) { return sum += next; }
    bool operator==(const DataSum&) const = default;
};

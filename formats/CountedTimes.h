#pragma once
#include "CountFile.h"
#include <deque>
#include <functional>

// The counts of one intersection, from any number of files and in any order. What counts the same
// movement at the same time again is left out: heavy vehicles in a table of their own, or the sum
// of an hour beside its quarters. Only an hour that the program has written takes their place.
// Counts without a time, -1, are all different.
class CountedTimes {
public:
    // The record that the file has read last; the lines outlive this object.
    void Add(const CountFile& file, LeftOutLines& leftOut, int day, int time);

    struct Interval {
        int day = -1, time = -1, duration = 0;
        bool isStored = false;
        int line = 0;
        LeftOutLines* leftOut = nullptr;
        TMovementCounts counts; // with an interval for each movement that has a column
    };
    void ForEach(const std::function<void(const Interval&)>& action); // ordered by their begin

private:
    struct Record {
        int32_t day;
        int16_t time, duration;
        bool isStored;
        int32_t line;
        uint32_t table, firstCount;
    };
    struct Table {
        std::shared_ptr<const CountFile::Columns> columns;
        LeftOutLines* leftOut;
    };
    using Records = std::deque<Record>;
    void Merge(Records::const_iterator from, Records::const_iterator to, Interval& merged) const;
    static void LeaveOutOverlaps(std::vector<Interval>& day);

    Records records;
    std::vector<Table> tables;
    std::deque<Count> counts; // of the records, by the columns of their tables
};

#pragma once
#include "CountFile.h"
#include <deque>
#include <functional>

// The counts of one intersection, from any number of files and in any order. Each movement is taken
// once for a time: what counts it again is left out, as heavy vehicles in a table of their own, or
// the sum of an hour beside its quarters. So is what can't be told from it, as it names no day or
// no time. Only an hour that the program has written, and a table of all vehicles, take their
// place.
class CountedTimes {
public:
    // The record that the file has read last; the lines outlive this object.
    void Add(const CountFile& file, LeftOutLines& leftOut, int day, int time);
    // One at a time that nobody asked for: it tells whether an empty one is among others.
    void AddBeside(const CountFile& file, int day, int time);
    int RecordCount() const { return static_cast<int>(records.size()); }

    using Legs = std::bitset<10>; // the approaches 1 to 9
    struct Interval {
        int day = -1, time = -1, duration = 0;
        bool isStored = false;
        int line = 0;
        uint32_t table = 0;
        enum Cells : uint8_t { NoColumn, AllEmpty, Filled };
        TMovementCounts::ByMovement<Cells> cells{};
        Legs countedLegs; // with a filled cell
        // Whoever counted others on this day has left them empty: they were counted on another one.
        // Elsewhere an empty cell is one without a vehicle.
        Legs uncountedLegs;
        Legs unevenLegs;        // counted on this day, but not at the same times of all days
        TMovementCounts counts; // with an interval for each movement that has a column
    };
    // Ordered by their begin. Where a day was asked for and a written hour is of it, counts without
    // a date are not.
    void ForEach(const std::function<void(const Interval&)>& action, bool ofGivenDays = false);

private:
    struct Record {
        int32_t day;
        int16_t time, duration;
        bool isStored, isOfAllVehicles, isFilled;
        int32_t line;
        uint32_t table, firstCount;
    };
    struct Table {
        std::shared_ptr<const CountFile::Table> read;
        LeftOutLines* leftOut;
        std::string noTimeText;
    };
    using Records = std::deque<Record>;
    using Day = std::vector<Interval>;
    using Hours = CountedQuarters::Hours;
    using HoursOfLegs = IndexedArray<Hours, 1, 9>; // with counts that may be used
    struct CountedDay {
        CountedQuarters quarters, busy; // from rows shorter than an hour: totals may sum up nothing
        HoursOfLegs ofLegs;
    };

    void NoteCounted(int day, int time, int duration, Legs legs, int64_t vehicles);
    const CountedDay& CountedOn(int day) const;

    void Merge(Records::const_iterator from, Records::const_iterator to, Interval& merged) const;
    void LeaveOut(const Interval& interval, const std::string& reason,
                  LeftOutLines::Loss loss = LeftOutLines::OfCounts) const;
    void LeaveOutEmpty(const Interval& interval) const;
    std::string RepeatedIn(uint32_t table, uint32_t own) const;
    void LeaveOutUndated(Day& undated, bool ofGivenDays) const;
    void LeaveOutUntimed(Day& day) const;
    void LeaveOutUnfilled(Day& day) const;
    bool IsGap(const Interval& empty) const;
    void LeaveOutOverlaps(Day& day) const;
    void FindUncountedLegs(Day& day, const HoursOfLegs& everCounted, Legs uneven) const;

    Records records;
    std::map<int, CountedDay> counted; // by day, also those beside
    std::vector<Table> tables;
    std::deque<Count> counts; // of the records, by the columns of their tables
};

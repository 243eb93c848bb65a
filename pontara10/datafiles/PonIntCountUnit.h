#pragma once
#include "IndexedArray.h"
#include <cstdint>

class TCNode;
class TErrorCheckBase;

constexpr int kQuarterHour = 15; // minutes of a count that doesn't say

enum CountQuality : uint8_t { cqGood, cqQuestionable, cqBad }; // plain, with "?", with "*"

// How counts become hourly volumes; the numbers are stored.
enum VolumeMethod : uint8_t {
    vmAllTimes,    // the hourly rate of all intervals
    vmAveragePeak, // of the days' peak hours
    vmMaximumPeak,
    vm95thPeak, // the average peak hour, raised by 1.64 standard deviations
    vm75thPeak, // by 0.67
};
struct CountReduction {
    VolumeMethod method = vmAllTimes;
    bool setPHF = false;
};

// A figure for each movement of an intersection: vehicles, or peak hour factors in percent.
struct TMovementCounts {
    // [approach][movement]
    template <typename T> using ByMovement = IndexedArray<IndexedArray<T, 1, 6>, 1, 9>;

    // once for each movement
    void Set(int approach, int movement, int64_t count, CountQuality quality = cqGood);
    void Add(const TMovementCounts& other);

    ByMovement<int64_t> counts{};
    ByMovement<CountQuality> quality{};
    ByMovement<int32_t> intervals{}; // quarter hours that a sum holds
    int64_t total = 0;
    CountQuality worst = cqGood;
};

// Collects the counts of one intersection in the order of their file, and reduces them to hourly
// volumes and peak hour factors. Bad counts reach nothing; questionable ones are kept apart and
// serve where there are no good ones.
class TIntCount {
public:
    // Days since 30 December 1899, minutes after midnight, minutes. Between the two calls the
    // record fills the answer.
    TMovementCounts& NewInterval(int date, int time, int duration);
    void EndInterval();

    void SetIntData(TCNode& node, CountReduction how, TErrorCheckBase& messages);

private:
    // What is known of the hours of one quality
    struct Hours {
        TMovementCounts sumAll;
        TMovementCounts cntDayPeak, cntDayPHF; // of the current day
        bool bDayPeak = false, bHavePHF = false;
        TMovementCounts cntMaxPeak;
        bool bMaxPeak = false;
        TMovementCounts cntPeak, cntPHF; // sums over the days
        int32_t numPeak = 0, numPHF = 0;
        double sumPeakSquare = 0;

        void CloseDay();
        TMovementCounts Peak(VolumeMethod method) const;
    };
    class NodeSetter;

    void ConsiderLastFourQuarters();
    void AddToSums(int quarters);
    void SetAverageOfAllTimes(NodeSetter& node) const;
    void SetPeakHour(NodeSetter& node, VolumeMethod method) const;
    void SetPeakHourFactors(NodeSetter& node) const;

    IndexedArray<TMovementCounts, 0, 3> curCounts{}; // the current interval and the three before it
    int nCounts = 0;                                 // quarter hours in a row
    int curDate = -1, curTime = -1, curDuration = 0;
    IndexedArray<Hours, cqGood, cqQuestionable> hours{};
};

#pragma once
#include "CountedTimes.h"

class TCNode;
class TErrorCheckBase;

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

// Reduces the counts of one intersection to hourly volumes and peak hour factors. They come in the
// order of time. Bad counts reach nothing; questionable ones are kept apart and serve where there
// are no good ones. A movement that nobody has counted keeps its volume.
class TIntCount {
public:
    void Add(const CountedTimes::Interval& interval);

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

    IndexedArray<TMovementCounts, 0, 3> curCounts{}; // the last four intervals
    int newest = 0;                                  // of them
    int nCounts = 0;                                 // quarter hours in a row
    int curDate = -1, curTime = -1;
    IndexedArray<Hours, cqGood, cqQuestionable> hours{};
};

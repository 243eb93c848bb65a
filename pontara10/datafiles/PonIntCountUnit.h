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
// are no good ones. A movement that nobody has counted keeps its volume, and a day counts only for
// the legs that were counted on it.
class TIntCount {
public:
    void Add(const CountedTimes::Interval& interval);

    // Answers on which legs and turns traffic was counted that the node lacks, and which of its own
    // became 0: whoever counts may call a slanting street otherwise. Empty for most.
    std::string SetIntData(TCNode& node, CountReduction how, TErrorCheckBase& messages);

private:
    using Legs = CountedTimes::Legs;
    struct Interval {
        TMovementCounts counts;
        Legs uncountedLegs;
    };
    // A day's busiest hour, and for legs that were not counted in it the busiest that has them
    struct PeakHour {
        // No leg is number 0, so that stands for the intersection.
        bool IsBusiestOfDay() const { return legs.test(0); }

        Legs legs;
        TMovementCounts volumes; // cqNone for other legs, which have another peak or none
        std::optional<TMovementCounts> factors;

        void Leave(Legs others);
    };
    using SumsByTime = std::map<int, TMovementCounts>; // of the day
    // What is known of the hours of one quality
    struct Hours {
        TMovementCounts sumAll;
        SumsByTime sumsOfUneven; // legs
        std::vector<PeakHour> peaks;
        std::size_t earlierPeaks = 0; // that are not of the current day

        Legs BusiestFor(int64_t total, Legs counted) const;
        void TakePeak(PeakHour hour);
        void LeaveLesserPeaks();
        TMovementCounts Peak(VolumeMethod method) const;
        std::vector<double> WholeVolumes(const TMovementCounts& average) const;
        TMovementCounts Busiest(const std::vector<double>& wholes) const;
    };
    class NodeSetter;

    void ConsiderLastFourQuarters();
    void AddToSums(const CountedTimes::Interval& interval);
    double HourlyVolume(const Hours& ofQuality, int approach, int movement) const;
    void SetAverageOfAllTimes(const NodeSetter& node) const;
    void SetPeakHour(const NodeSetter& node, VolumeMethod method) const;
    void SetPeakHourFactors(const NodeSetter& node) const;
    std::string CountedWithoutPlace(const TCNode& node) const;

    IndexedArray<Interval, 0, 3> curCounts{}; // the last four intervals
    int newest = 0;                           // of them
    int nCounts = 0;                          // quarter hours in a row
    int curDate = -1, curTime = -1;
    IndexedArray<Hours, cqGood, cqQuestionable> hours{};
    TMovementCounts sumUncounted; // where no other day has a usable count after all, nobody came
    SumsByTime missing;           // of them those of days that have the leg at other times
};

#pragma once
#include "SimActPhaseUnit.h"
#include <map>

namespace quillon {

// What one phase did. Times are ticks. It lies in memory as in a history file.
struct SIM_ActPhaseStatistics {
    uint8_t present = 0;
    uint8_t pad1[3] = {};
    int32_t maxGreen = 0, minGreen = 0;    // -1 in a sum of intervals that differ
    SIM_RecallTypeEnum recall = NO_RECALL; // VERIED_RECALL likewise
    uint8_t pad2[3] = {};
    int32_t averageGreen = 0;
    uint8_t served = 0; // in the cycle that is being counted
    uint8_t pad3[3] = {};
    // greens, and those that ended at the maximum, at the minimum, and had pedestrians
    int32_t terminations = 0;
    int32_t maxOuts = 0, atMinimum = 0, withPedestrians = 0;
    int32_t skipped = 0; // cycles without it
    int32_t totalGreen = 0;
};
static_assert(sizeof(SIM_ActPhaseStatistics) == 48 &&
              offsetof(SIM_ActPhaseStatistics, served) == 20);

// What an actuated controller did in one interval, or in several.
struct SIM_ActStatisticsIntvl {
    void Clear() { *this = {}; }
    void SetPhaseSettings(int phase, int maxGreen, SIM_RecallTypeEnum recall, int minGreen);
    void FlagServed(int phase) { phaseStats[phase].served = 1; }
    void AddTermination(int phase, int green, sActTermCode code);
    void AddCycle(int length, int dwell); // -1 for one whose begin was not seen
    void ComputeAverages();
    void Merge(const SIM_ActStatisticsIntvl& source, bool first);

    ByPhase<SIM_ActPhaseStatistics> phaseStats{};
    int32_t numCycles = 0, totCycles = 0, avgCycles = 0;
    int32_t totTime = 0; // reserved
    // cycles in which all rings waited in red, and for how long
    int32_t numRedDwell = 0, totRedDwell = 0, avgRedDwell = 0;
};
static_assert(sizeof(SIM_ActStatisticsIntvl) == 1564);

// The observed timing of an actuated controller: by interval and in all, of this run or averaged
// over several. The counts of several are their sums, since averages and shares of the few cycles
// of an interval would not survive the rounding to those of one run.
//
// A history file holds the number of the last interval, then the first half of each interval's
// record and of the totals. The second halves, with the cycles and the higher phases, follow under
// a mark in the file's tail; without one they are 0.
class TActStatistics {
public:
    void Clear() { *this = {}; }
    // the totals below 0; zeros for one that never ran
    const SIM_ActStatisticsIntvl& GetInterval(int interval) const;
    SIM_ActStatisticsIntvl& Record(int interval); // to count in

    void BeginIntervalStats(int interval);
    void EndIntervalStats(int interval, bool firstRecorded);

    // Run 0 is this one itself, 1 to 200 are kept for the average. Damage sets the stream's fail
    // bit.
    void WriteToStream(std::ostream& file) const;
    void WriteTail(std::ostream& file) const;
    void ReadRunStats(std::istream& file, int run);
    void ReadRunTail(std::istream& file, int run);
    void AverageRunStats(int runs);

    int32_t nIntervals = 0; // the last one that was counted
    int32_t countedRuns = 1;

private:
    TActStatistics& OfRun(int run);
    void WriteHalves(std::ostream& file, std::size_t from) const;
    void ReadHalves(std::istream& file, std::size_t from);

    std::map<int, SIM_ActStatisticsIntvl> stats; // by interval
    SIM_ActStatisticsIntvl mActStatTot;
    std::map<int, std::unique_ptr<TActStatistics>> runStats;
};

} // namespace quillon

#pragma once
#include <span>
#include <string>

class IProgress;
class TErrorCheckBase;
class TSNetwork;

// One pass of an offset optimisation: signal by signal, or cluster by cluster.
struct OffsetPass {
    int step;                   // seconds
    bool leadLag = false;       // it may change phase orders, where the user allows that
    int minCF = 0;              // above 0 it shifts clusters
    bool renewsFactors = false; // it begins by calculating all coordinatability factors

    bool ShiftsClusters() const { return minCF > 0; }
    std::string Description(int number) const; // "Pass 1, offset and l/l optimization, step 4"
};

constexpr int kOffsetLevels = 5;
// of the offset optimisation: 0 the quickest, 4 the best
std::span<const OffsetPass> PassesOfLevel(int level);
// of each cycle that is tried: 0 quick, 1 medium, 2 extensive
std::span<const OffsetPass> PassesOfDetail(int detail);

struct OffsetOptions {
    std::string zone = "%any%";
    bool leadLag = true;
    bool optimiseSplits = false; // first, at the present cycles
    bool weightRefPhase = false;
    int level = 2;
};

// Inside the caller's transaction; false when it was cancelled.
bool RunOffsetPass(TSNetwork& net, const OffsetPass& pass, const OffsetOptions& options,
                   IProgress& progress);

// The whole optimisation, as one step to undo. After a cancel, what was found until then stays;
// after an error nothing does. True when it has left tips on phase orders in the log.
bool OptimizeNetworkOffsets(TSNetwork& net, const OffsetOptions& options, IProgress& progress,
                            TErrorCheckBase& log);

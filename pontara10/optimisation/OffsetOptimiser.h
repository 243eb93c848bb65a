#pragma once
#include "DelayScore.h"
#include "OffsetSearch.h"
#include "SavedTimings.h"

// Which lead/lag pairs of a plan a search may reverse.
enum class PhaseOrder { Keep, Swappable, All };

// Searches offsets by trying them on the network itself, and phase orders side by side on copies of
// it. Steps are tenths of a second. It works inside its caller's transaction (see
// OptimiseInOneStep), and every operation leaves the network calculated. A search that is cancelled
// applies the best timing that it has found, unless the one from before is better.
class OffsetOptimiser {
public:
    OffsetOptimiser(TSNetwork& network, IProgress& window);
    ~OffsetOptimiser();

    // One plan after the other of the zones, locked ones excepted.
    void OptAllOffsets(PhaseOrder order, const std::string& curZone, int step);

    struct Sequence {
        int64_t delay = kNotMeasured;
        uint32_t bitPhases = 0; // that were swapped: bit n - 1 for phase n
    };
    // Every phase order of one plan, each with its best offset. `advance` is told the percentage
    // done.
    Sequence OptOffsetsSeq(TSTimePlan& plan, int stepSize, PhaseOrder order,
                           const std::function<void(int)>& advance = {});

    // The best common shift of several plans.
    void OptimizeClusterOffsets(const std::vector<TSTimePlan*>& plans, int time_step);

    // Makes the copies, which pay when many plans follow.
    void PrepareForPhaseOrders(int plans);

    void ShowDone(int done, int count); // "Intersection 3 of 20 done."
    int64_t Delay() { return score.Reread(); }

    TSNetwork& net;
    IProgress& progress;

private:
    class PlanGroup;
    class PhaseOrders;
    class Copy;
    struct SearchOptions {
        int step;
        PhaseOrder order;
        const std::function<void(int)>& advance;
    };
    std::vector<OffsetChoice> TryOrders(TSTimePlan& plan, PhaseOrders& orders,
                                        const SearchOptions& options);

    DelayScore score;
    const OptimisationState searching; // no inputs are traced, no status is shown
    std::vector<std::unique_ptr<Copy>> copies;
};

// The command for one intersection: its offset and phase order, as one step to undo.
void OptimizeIntersectionOffset(TSNetwork& net, TSTimePlan& plan, IProgress& progress);

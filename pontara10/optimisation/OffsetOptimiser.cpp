#include "OffsetOptimiser.h"
#include "CommonExceptionsUnit.h"
#include "InParallel.h"
#include <atomic>

namespace {

TSNetwork& Calculated(TSNetwork& net) {
    RecalculateNow(net);
    return net;
}

int32_t Shown(int64_t delay) {
    return static_cast<int32_t>(std::min<int64_t>(delay, INT32_MAX));
}

std::string ChoicesText(int64_t choices) {
    return std::to_string(choices) + " Choices To Check";
}

} // namespace

// Plans that move together. The group's offset is that of its first plan with a fixed cycle,
// counted over the longest cycle among them: half a cycle later is another place for the others,
// even where that plan runs at half the cycle.
class OffsetOptimiser::PlanGroup {
public:
    explicit PlanGroup(const std::vector<TSTimePlan*>& members) {
        for (TSTimePlan* plan : members) {
            cycle = std::max<int>(cycle, plan->mTimePlanCycle);
            if (!plan->TimePlanControlTypeIsActuated()) plans.push_back(plan);
        }
        if (!plans.empty()) offset = plans.front()->GetTimePlanOffset();
    }

    void ShiftPlansOffsetTo(int to) {
        for (TSTimePlan* plan : plans) plan->IncreaseTimePlanOffset(to - offset, true);
        offset = to;
    }

    std::vector<TSTimePlan*> plans;
    int cycle = 0, offset = 0;
};

namespace {

template <typename Group>
OffsetChoice Search(Group& group, int step, DelayScore& score, IProgress& progress) {
    const auto measure = [&](int offset) {
        group.ShiftPlansOffsetTo(offset);
        return score.RecalcTotalSignalDelay(group.plans);
    };
    return FindMinDelayOffset(group.cycle, step, measure, progress);
}

// Of a search on another thread.
struct QuietProgress : IProgress {
    explicit QuietProgress(const std::atomic<bool>& flag) : stopped(flag) {}
    bool CheckForCancel() override { return stopped; }
    const std::atomic<bool>& stopped;
};

bool HaveSameTiming(const TSTimePlan& a, const TSTimePlan& b) {
    const auto areSame = [](const TBaseClass* one, const TBaseClass* other) {
        return one && other ? std::ranges::equal(one->Bytes(), other->Bytes()) : one == other;
    };
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (!areSame(a.GetPhaseObject(phase), b.GetPhaseObject(phase))) return false;
    return areSame(&a, &b);
}

} // namespace

// The phase orders of one plan on one network, each with its best offset.
class OffsetOptimiser::PhaseOrders {
public:
    PhaseOrders(TSTimePlan& timePlan, PhaseOrder order, int stepSize)
        : plan(timePlan), step(stepSize), actuated(plan.TimePlanControlTypeIsActuated()),
          group({&plan}) {
        plan.BuildSwapPhaseRecord(pairs, order != PhaseOrder::Keep, order == PhaseOrder::All);
    }

    int Count() const { return 1 << pairs.mSwapPhaseNumber; }

    void SwapTo(int combination) {
        plan.SwapToLLCombo(pairs, combination, false, bitPhases);
        group.offset = plan.GetTimePlanOffset(); // another phase may be its reference now
    }

    OffsetChoice FindBest(int combination, DelayScore& score, IProgress& progress) {
        if (combination != pairs.mCurSwapPhaseBits) {
            SwapTo(combination);
            plan.RecalcIntFactors(3);
        }
        TSTimePlan* const changed[] = {&plan};
        return actuated ? OffsetChoice{0, score.RecalcTotalSignalDelay(changed)}
                        : Search(group, step, score, progress);
    }

    TSTimePlan& plan;
    const int step;
    const bool actuated;
    TTimePlanSwapPhaseRecord pairs;
    PlanGroup group;
    uint32_t bitPhases = 0;
};

class OffsetOptimiser::Copy {
public:
    explicit Copy(const TSNetwork& source)
        : net(unwatched, source), trials(net, false), score(net) {}

    // Takes over what has changed since the last search. The source must stand still.
    void TakeTimings(const TSNetwork& source) {
        for (const TSTimePlan* plan : PlansOf(source)) {
            TSTimePlan& own = *AsSignal(net.NetNode(FirstNodeOf(*plan)))->SPlan();
            if (HaveSameTiming(own, *plan)) continue;
            own.Assign(net, *plan);
            own.AddToTimePlanChanges(dirTiming);
            own.FindPhaseLgLists();
            isStale = true;
        }
    }

    PhaseOrders OrdersOf(int node, PhaseOrder order, int step) {
        if (std::exchange(isStale, false)) {
            RecalculateNow(net);
            score.Reread();
        }
        return {*AsSignal(net.NetNode(node))->SPlan(), order, step};
    }

private:
    IEditorHost unwatched;
    TSNetwork net;
    const NetTrans trials;
    bool isStale = false;

public:
    DelayScore score;
};

OffsetOptimiser::OffsetOptimiser(TSNetwork& network, IProgress& window)
    : net(network), progress(window), score(Calculated(net)), searching(net, ioOpt) {}

OffsetOptimiser::~OffsetOptimiser() = default;

void OffsetOptimiser::PrepareForPhaseOrders(int plans) {
    constexpr int kFewPlans = 4, kMostSignals = 5000; // a signal takes 100 KB in each copy
    const int signals = static_cast<int>(SignalsOf(net).size());
    if (plans < kFewPlans) return;
    copies.resize(static_cast<size_t>(std::min(ThreadsForLongWork() - 1, kMostSignals / signals)));
    InParallel(static_cast<int>(copies.size()),
               [&](int i) { copies[static_cast<size_t>(i)] = std::make_unique<Copy>(net); });
}

void OffsetOptimiser::ShowDone(int done, int count) {
    progress.SetLabel(1, "Intersection " + std::to_string(done) + " of " + std::to_string(count) +
                             " done.");
    progress.SetPercent(count > 0 ? MulDiv(done, 100, count) : 0, -1);
}

void OffsetOptimiser::OptAllOffsets(PhaseOrder order, const std::string& curZone, int step) {
    std::vector<TSTimePlan*> plans = PlansOf(net);
    std::erase_if(plans, [&](const TSTimePlan* plan) {
        return plan->mTimePlanIsLocked || !plan->IsOptable(order != PhaseOrder::Keep) ||
               !net.NodeInZone(FirstNodeOf(*plan), curZone);
    });
    const int count = static_cast<int>(plans.size());
    if (order != PhaseOrder::Keep) PrepareForPhaseOrders(count);
    progress.minDelay = Shown(Delay());
    progress.SetLabel(2, "");
    ShowDone(0, count);
    for (int done = 0; done < count && !progress.CheckForCancel(); ShowDone(++done, count))
        OptOffsetsSeq(*plans[static_cast<size_t>(done)], step, order);
}

OffsetOptimiser::Sequence OffsetOptimiser::OptOffsetsSeq(TSTimePlan& plan, int stepSize,
                                                         PhaseOrder order,
                                                         const std::function<void(int)>& advance) {
    try {
        plan.saveForUndo();
        PhaseOrders orders(plan, order, stepSize);
        const int combinations = orders.Count();
        progress.SetLabel(
            2, ChoicesText(int64_t{combinations} *
                           (orders.actuated ? 1 : plan.mTimePlanCycle / std::max(stepSize, 1))));
        const OffsetChoice before{orders.group.offset, Delay()};

        std::vector<OffsetChoice> found(static_cast<size_t>(combinations));
        std::atomic<int> next = 0;
        std::atomic<bool> stopped = false;
        const auto takeTurns = [&](PhaseOrders& on, DelayScore& measure, IProgress& asked) {
            for (int combination; (combination = next++) < combinations;) {
                if (&asked == &progress && advance) advance(MulDiv(combination, 100, combinations));
                if (asked.CheckForCancel()) return;
                found[static_cast<size_t>(combination)] = on.FindBest(combination, measure, asked);
            }
        };
        const int helpers = std::min(static_cast<int>(copies.size()), combinations - 1);
        for (int i = 0; i < helpers; ++i) copies[static_cast<size_t>(i)]->TakeTimings(net);
        InParallel(1 + helpers, [&, node = FirstNodeOf(plan)](int place) {
            if (place == 0) {
                takeTurns(orders, score, progress);
                stopped = progress.CheckForCancel();
            } else {
                if (next >= combinations) return;
                Copy& copy = *copies[static_cast<size_t>(place - 1)];
                PhaseOrders its = copy.OrdersOf(node, order, stepSize);
                QuietProgress quiet(stopped);
                takeTurns(its, copy.score, quiet);
            }
        });
        const auto best = std::ranges::min_element(found, {}, &OffsetChoice::delay);
        progress.UpdateDelay(Shown(best->delay));

        Sequence result;
        const auto apply = [&](int combination, int offset) {
            orders.SwapTo(combination);
            orders.group.ShiftPlansOffsetTo(offset);
            plan.AddToTimePlanChanges(dirTiming);
            RecalculateNow(net); // a master that has moved takes the others back with it
            result.bitPhases = orders.bitPhases;
            return Delay();
        };
        // The search tries some offsets only, and none may be as good as the one from before.
        if (best->delay < before.delay)
            result.delay = apply(static_cast<int>(best - found.begin()), best->offset);
        if (result.delay > before.delay) result.delay = apply(0, before.offset);
        return result;
    } catch (std::exception& error) { RaisePreparedException(error, "TSNetwork.OptOffsetsSeq"); }
}

void OffsetOptimiser::OptimizeClusterOffsets(const std::vector<TSTimePlan*>& plans, int time_step) {
    try {
        for (TSTimePlan* plan : plans) {
            plan->saveForUndo();
            plan->AddToTimePlanChanges(dirTiming);
        }
        PlanGroup group(plans);
        progress.SetLabel(2, ChoicesText(group.cycle / std::max(time_step, 1)));
        const OffsetChoice before{group.offset, Delay()};
        const OffsetChoice best =
            progress.CheckForCancel() ? OffsetChoice() : Search(group, time_step, score, progress);
        const auto apply = [&](int offset) {
            group.ShiftPlansOffsetTo(offset);
            RecalculateNow(net);
        };
        apply(best.delay < before.delay ? best.offset : before.offset);
        if (Delay() > before.delay) apply(before.offset);
    } catch (std::exception& error) {
        RaisePreparedException(error, "TSNetwork.OptimizeClusterOffsets");
    }
}

void OptimizeIntersectionOffset(TSNetwork& net, TSTimePlan& plan, IProgress& progress) {
    constexpr int kEverySecond = 10;
    progress.SetTitle("Optimize Intersection");
    progress.SetLabel(1, "Optimize Intersection Offsets");
    OptimiseInOneStep(net, [&] {
        OffsetOptimiser optimiser(net, progress);
        progress.minDelay = Shown(optimiser.Delay());
        optimiser.OptOffsetsSeq(plan, kEverySecond, PhaseOrder::Swappable,
                                [&](int percent) { progress.SetPercent(percent, -1); });
    });
}

#include "OffsetOptimiser.h"
#include "CommonExceptionsUnit.h"
#include "InParallel.h"
#include "YellowTraps.h"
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
        : plan(timePlan), step(stepSize), group({&plan}) {
        plan.BuildSwapPhaseRecord(pairs, order != PhaseOrder::Keep, order == PhaseOrder::All);
        if (Count() > 1) formerTraps = YellowTraps(plan);
    }

    int Count() const { return 1 << pairs.mSwapPhaseNumber; }
    int64_t Choices() const {
        return int64_t{Count()} * (IsActuated() ? 1 : plan.mTimePlanCycle / std::max(step, 1));
    }
    int Offset() const { return group.offset; }
    uint32_t Swapped() const { return bitPhases; } // see Sequence

    // Nothing for an order that would lead drivers into a trap.
    OffsetChoice FindBest(int combination, DelayScore& score, IProgress& progress) {
        if (combination != pairs.mCurSwapPhaseBits) {
            SwapTo(combination);
            if (HasNewTrap()) return {};
            plan.RecalcIntFactors(3);
        }
        TSTimePlan* const changed[] = {&plan};
        return IsActuated() ? OffsetChoice{0, score.RecalcTotalSignalDelay(changed)}
                            : Search(group, step, score, progress);
    }

    void Apply(int combination, int offset) {
        SwapTo(combination);
        group.ShiftPlansOffsetTo(offset);
        plan.AddToTimePlanChanges(dirTiming);
    }

private:
    bool IsActuated() const { return plan.TimePlanControlTypeIsActuated(); }

    bool HasNewTrap() const {
        return std::ranges::any_of(YellowTraps(plan), [this](const TSLaneGroup* trap) {
            return std::ranges::find(formerTraps, trap) == formerTraps.end();
        });
    }

    void SwapTo(int combination) {
        plan.SwapToLLCombo(pairs, combination, false, bitPhases);
        group.offset = plan.GetTimePlanOffset(); // another phase may be its reference now
    }

    TSTimePlan& plan;
    const int step;
    TTimePlanSwapPhaseRecord pairs;
    PlanGroup group;
    std::vector<const TSLaneGroup*> formerTraps;
    uint32_t bitPhases = 0;
};

// A copy of the network on which another thread tries phase orders.
class OffsetOptimiser::Copy {
public:
    explicit Copy(const TSNetwork& source)
        : net(unwatched, source), trials(net, false), score(net) {}

    // Takes over what has changed since the last search. The source must stand still.
    void TakeTimings(const TSNetwork& source) {
        for (const TSTimePlan* plan : PlansOf(source)) {
            TSTimePlan& own = PlanAt(FirstNodeOf(*plan));
            if (HaveSameTiming(own, *plan)) continue;
            TakeTiming(own, *plan);
            isStale = true;
        }
    }

    void Calculate() {
        if (!std::exchange(isStale, false)) return;
        RecalculateNow(net);
        score.Reread();
    }

    TSTimePlan& PlanAt(int node) const { return *AsSignal(net.NetNode(node))->SPlan(); }
    DelayScore& Score() { return score; }

private:
    IEditorHost unwatched;
    TSNetwork net;
    const NetTrans trials;
    DelayScore score;
    bool isStale = false;
};

OffsetOptimiser::OffsetOptimiser(TSNetwork& network, IProgress& window)
    : net(network), progress(window), score(Calculated(net)), searching(net, ioOpt) {}

OffsetOptimiser::~OffsetOptimiser() = default;

void OffsetOptimiser::PrepareForPhaseOrders(int plans) {
    constexpr int kFewPlans = 4;
    // in all copies, at 100 KB each; a copy of the user's network has others beside it
    const int mostSignals = net.IsLoaded() ? 5000 : 1000;
    const int signals = static_cast<int>(SignalsOf(net).size());
    if (plans < kFewPlans) return;
    copies.resize(static_cast<size_t>(std::min(ThreadsForLongWork() - 1, mostSignals / signals)));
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

// Whoever is free takes the next order: this thread on the network, others on its copies.
std::vector<OffsetChoice> OffsetOptimiser::TryOrders(TSTimePlan& plan, PhaseOrders& orders,
                                                     const SearchOptions& options) {
    const int count = orders.Count(), node = FirstNodeOf(plan);
    std::vector<OffsetChoice> found(static_cast<size_t>(count));
    std::atomic<int> next = 0;
    std::atomic<bool> stopped = false;
    const auto takeTurns = [&](PhaseOrders& own, DelayScore& measure, IProgress& asked,
                               const std::function<void(int)>& advance) {
        for (int i; (i = next++) < count && !asked.CheckForCancel();) {
            if (advance) advance(MulDiv(i, 100, count));
            found[static_cast<size_t>(i)] = own.FindBest(i, measure, asked);
        }
    };
    const int helpers = std::min(static_cast<int>(copies.size()), count - 1);
    for (int i = 0; i < helpers; ++i) copies[static_cast<size_t>(i)]->TakeTimings(net);
    InParallel(1 + helpers, [&](int place) {
        if (place == 0) {
            takeTurns(orders, score, progress, options.advance);
            stopped = progress.CheckForCancel();
        } else if (next < count) {
            Copy& copy = *copies[static_cast<size_t>(place - 1)];
            copy.Calculate();
            PhaseOrders same(copy.PlanAt(node), options.order, options.step);
            QuietProgress quiet(stopped);
            takeTurns(same, copy.Score(), quiet, {});
        }
    });
    return found;
}

OffsetOptimiser::Sequence OffsetOptimiser::OptOffsetsSeq(TSTimePlan& plan, int stepSize,
                                                         PhaseOrder order,
                                                         const std::function<void(int)>& advance) {
    try {
        plan.saveForUndo();
        PhaseOrders orders(plan, order, stepSize);
        progress.SetLabel(2, ChoicesText(orders.Choices()));
        const OffsetChoice before{orders.Offset(), Delay()};
        const auto found = TryOrders(plan, orders, {stepSize, order, advance});
        const auto best = std::ranges::min_element(found, {}, &OffsetChoice::delay);
        progress.UpdateDelay(Shown(best->delay));

        Sequence result;
        const auto apply = [&](int combination, int offset) {
            orders.Apply(combination, offset);
            RecalculateNow(net); // a master that has moved takes the others back with it
            result = {Delay(), orders.Swapped()};
        };
        // The search tries some offsets only, and none may be as good as the one from before.
        if (best->delay < before.delay) apply(static_cast<int>(best - found.begin()), best->offset);
        if (result.delay > before.delay) apply(0, before.offset);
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

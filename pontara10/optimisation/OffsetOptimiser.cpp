#include "OffsetOptimiser.h"
#include "CommonExceptionsUnit.h"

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

OffsetOptimiser::OffsetOptimiser(TSNetwork& network, IProgress& window)
    : net(network), progress(window), score(Calculated(net)), searching(net, ioOpt) {}

OffsetChoice OffsetOptimiser::Search(PlanGroup& group, int step) {
    const auto measure = [&](int offset) {
        group.ShiftPlansOffsetTo(offset);
        return score.RecalcTotalSignalDelay(group.plans);
    };
    return FindMinDelayOffset(group.cycle, step, measure, progress);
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
        TTimePlanSwapPhaseRecord pairs;
        plan.BuildSwapPhaseRecord(pairs, order != PhaseOrder::Keep, order == PhaseOrder::All);
        const int combinations = 1 << pairs.mSwapPhaseNumber;
        const bool actuated = plan.TimePlanControlTypeIsActuated();
        progress.SetLabel(
            2, ChoicesText(int64_t{combinations} *
                           (actuated ? 1 : plan.mTimePlanCycle / std::max(stepSize, 1))));

        PlanGroup group({&plan});
        const OffsetChoice before{group.offset, Delay()};
        OffsetChoice best;
        int bestCombination = 0;
        Sequence result;
        const auto swapTo = [&](int combination) {
            plan.SwapToLLCombo(pairs, combination, false, result.bitPhases);
            group.offset = plan.GetTimePlanOffset(); // another phase may be its reference now
        };
        for (int combination = 0; combination < combinations; ++combination) {
            if (advance) advance(MulDiv(combination, 100, combinations));
            if (progress.CheckForCancel()) break;
            if (combination > 0) {
                swapTo(combination);
                plan.RecalcIntFactors(3);
            }
            TSTimePlan* const changed[] = {&plan};
            const OffsetChoice found = actuated
                                           ? OffsetChoice{0, score.RecalcTotalSignalDelay(changed)}
                                           : Search(group, stepSize);
            if (found.delay >= best.delay) continue;
            best = found;
            bestCombination = combination;
        }

        const auto apply = [&](int combination, int offset) {
            swapTo(combination);
            group.ShiftPlansOffsetTo(offset);
            plan.AddToTimePlanChanges(dirTiming);
            RecalculateNow(net); // a master that has moved takes the others back with it
            return Delay();
        };
        // The search tries some offsets only, and none may be as good as the one from before.
        if (best.delay < before.delay) result.delay = apply(bestCombination, best.offset);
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
            progress.CheckForCancel() ? OffsetChoice() : Search(group, time_step);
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

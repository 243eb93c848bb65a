#include "PhaseOrderTips.h"
#include "OffsetOptimiser.h"
#include "PonErrorCheck.h"

namespace {

constexpr const char* kClosingTips[] = {
    "To optimize phase orders:",
    "   Check the \"Optimize Lead/Lag Phasing\" option AND",
    "   Set \"Allow Lead/Lag Optimize\" to YES in the Phasing window.",
    "Performing a complete Lead/Lag optimize may find even greater",
    "   timing improvements.",
    "Combining these suggestions may reduce total delay more or less than",
    "   the sum of the improvements.",
    "WARNING, Permitted left turns should not be used with lagging left turns.",
    "All delays listed above are uniform delays only.  The incremental",
    "   portion of delay is not affected by offset optimization."};

class PhaseOrderCheck {
public:
    PhaseOrderCheck(TSNetwork& network, IProgress& progress, PhaseOrderWas before,
                    TErrorCheckBase& findings)
        : net(network), optimiser(net, progress), wasOptimised(before == PhaseOrderWas::Optimised),
          log(findings) {}

    bool Run(const std::string& zones) {
        const std::vector<TSTimePlan*> plans = Candidates(zones);
        const int count = static_cast<int>(plans.size());
        optimiser.ShowDone(0, count);
        if (plans.empty()) return false;
        optimiser.PrepareForPhaseOrders(count);

        const auto timings = SaveNetNodesTimePlans(net);
        scoreBefore = optimiser.Delay();
        net.CalcNetMOEs(0);
        for (TSSignal* signal : SignalsOf(net)) delayBefore += signal->RememberDelays();
        bool told = false;
        for (int done = 0; done < count && !optimiser.progress.CheckForCancel();
             optimiser.ShowDone(++done, count)) {
            TSTimePlan& plan = *plans[static_cast<size_t>(done)];
            told |= Try(plan);
            RestoreNodeTimePlan(plan, *timings);
            RecalculateNow(net);
        }
        if (told)
            for (const char* tip : kClosingTips) log.AddLog("Tip", 0, tip);
        return told;
    }

private:
    // None where the user has allowed most pairs to be swapped: the others are fixed on purpose.
    std::vector<TSTimePlan*> Candidates(const std::string& zones) const {
        int numSwap = 0, numNot = 0;
        std::vector<TSTimePlan*> plans;
        for (TSTimePlan* plan : PlansOf(net))
            if (!plan->mTimePlanIsLocked && plan->IsOptable(true) &&
                plan->IsImproveable(wasOptimised, numSwap, numNot) &&
                net.NodeInZone(FirstNodeOf(*plan), zones))
                plans.push_back(plan);
        if (2 * numNot < numSwap) plans.clear();
        return plans;
    }

    bool CouldHaveBeenSwapped(const TSTimePlan& plan, uint32_t bitPhases) const {
        for (int phase = 1; phase <= kMaxPhaseId; ++phase)
            if ((bitPhases >> (phase - 1) & 1) != 0 && !plan.GetPhaseObject(phase)->bSwappable)
                return false;
        return wasOptimised;
    }

    bool Try(TSTimePlan& plan) {
        constexpr int kEverySecond = 10;
        // vehicle-seconds an hour; the score counts three times
        constexpr int kScoreWorthALook = 5400, kDelayWorthTelling = 1800;
        plan.mFirstNodeIsMaster = false; // or its trial would move all other plans
        const auto [score, bitPhases] =
            optimiser.OptOffsetsSeq(plan, kEverySecond, PhaseOrder::All);
        if (score >= scoreBefore - kScoreWorthALook || bitPhases == 0 ||
            CouldHaveBeenSwapped(plan, bitPhases))
            return false;

        net.CalcNetMOEs(0);
        const std::vector<TSSignal*> all = SignalsOf(net);
        int64_t saved = delayBefore;
        for (const TSSignal* signal : all) saved -= signal->CountDelays();
        if (saved <= kDelayWorthTelling) return false;
        log.AddLogI("Tip", 0, FirstNodeOf(plan), "Consider changing the phase order");
        plan.ReportPhaseChanges(bitPhases, log);
        log.AddLog("Info", 0,
                   "Total Delay is reduced by " + std::to_string(saved) +
                       " vehicle seconds per hour!");
        for (const TSSignal* signal : all) signal->ReportDelayImprovement(log);
        return true;
    }

    TSNetwork& net;
    OffsetOptimiser optimiser;
    const bool wasOptimised;
    TErrorCheckBase& log;
    int64_t scoreBefore = 0, delayBefore = 0;
};

} // namespace

bool ImprovementOpt(TSNetwork& net, IProgress& progress, const std::string& curZone,
                    PhaseOrderWas before, TErrorCheckBase& log) {
    progress.minDelay = INT32_MAX;
    progress.SetLabel(2, "");
    return PhaseOrderCheck(net, progress, before, log).Run(curZone);
}

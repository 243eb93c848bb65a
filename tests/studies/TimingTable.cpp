// Prints what the calculation says about every signal: timing_table NETWORK.pon|town
// [actuated|semiactuated] [optimise] Actuated signals run on their own; "optimise" gives every
// signal its natural cycle and the splits for it.
#include "NetworkGenerator.h"
#include "PonCalcNetworkUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include <algorithm>
#include <cstdio>
#include <cstring>

namespace {

constexpr const char* kEnds[] = {"skip", "min", "gap",    "simgap", "hold",
                                 "max",  "ped", "maxrec", "dwell",  "coord"};

class Reporting : public INetworkHost {
public:
    void Log(const std::string& kind, const std::string& text) override {
        std::printf("%s: %s\n", kind.c_str(), text.c_str());
    }
    void Warn(const std::string& text) override { std::printf("%s\n", text.c_str()); }
};

void PrintScenarios(const TSTimePlan& plan) {
    std::printf("  cycles ");
    for (int s = 1; s <= kAveraged; ++s) std::printf("%14.1f", plan.actCycles[s] / 10.0);
    for (int p = 1; p <= kMaxPhaseId; ++p) {
        const TSPhase* phase = plan.GetPhaseObject(p);
        if (!phase) continue;
        std::printf("\n  %2d %4d", p, phase->maxSplit / 10);
        for (int s = 1; s <= kAveraged; ++s)
            std::printf(" %6.1f %-6s", phase->GetActSplit(s) / 10.0,
                        s == kAveraged ? "" : kEnds[phase->actinfo[s].tcTermCode]);
    }
    std::printf("\n");
}

void PrintSignal(TSSignal& signal) {
    const TSTimePlan& plan = *signal.SPlan();
    double delay = 0;
    std::string los;
    signal.GetIntLOS(delay, los);
    signal.CalcHCMDelay();
    CalcIntersectionICU(signal);
    std::printf("\nNode %d  control %d  cycle %.1f  natural %.1f  offset %d  delay %.1f %s  HCM "
                "%.1f  ICU %.2f %c\n",
                signal.mNodeId, plan.mTimePlanControlType, plan.mTimePlanCycle / 10.0,
                plan.mNaturalCycle / 10.0, plan.GetTimePlanOffset() / 10, delay, los.c_str(),
                signal.mSignal_HCM_Delay, signal.ICUTotal, ICULevelOfService(signal.ICUTotal));
    PrintScenarios(plan);
    std::printf("  group   lanes volume satprot satperm rtor  green   cap    v/c uniform control "
                "block HCM los  50th   95th stops\n");
    ForEachLaneGroup(signal, [](TSLaneGroup& group) {
        if (group.mLGTotalVolume == 0) return;
        DelayInfo info;
        group.CalcLGDelays(info);
        const auto queues = group.CalcQueueInfo(false, false).maxQueues;
        std::printf(
            "  %-7s %5d %6d %7d %7d %4d %6.1f %5.0f %6.2f %7.1f %7.1f %5.1f %5.1f %c %6d %6d %5d\n",
            group.GetMovementString(static_cast<DirectionEnum>(group.mLaneGroupDirection)).c_str(),
            group.mLaneGroupLanesNumber, group.mLGTotalVolume, group.GetSatFlowRateProt(),
            OverridableValue(group.mSatFlowRatePerm), group.GetSatFlowRateRTOR(), info.gr10 / 10,
            info.cap, info.x, info.delay1, info.delayControl, info.delayBlock, group.HCM_Delay,
            DelayToLOS(info.mTotalDelay), queues[0], queues[1], group.stops);
    });
}

void Recalculate(TCalcNetwork& net) {
    NetTrans trans(net, false);
    for (TCNode* node : net.Nodes()) node->AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
    trans.end();
    net.CalcNatCycs(0);
    net.CalcNetMOEs(0);
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fprintf(stderr, "timing_table NETWORK.pon|town [actuated|semiactuated] [optimise]\n");
        return 2;
    }
    const auto asked = [&](const char* option) {
        return std::any_of(argv + 2, argv + argc,
                           [option](const char* given) { return std::strcmp(given, option) == 0; });
    };
    Reporting host;
    TCalcNetwork net(host);
    if (std::strcmp(argv[1], "town") == 0) {
        NetTrans trans(net, false);
        MakeGridNetwork(net, 3, 3);
        trans.end();
    } else if (net.LoadFile(argv[1]) == TCNetwork::LoadResult::Failed) {
        return 1;
    }
    for (const auto& [option, control] :
         {std::pair{"actuated", ACTUATED_CONTROLLER_TYPE}, {"semiactuated", SEMI_CONTROLLER_TYPE}})
        for (TCNode* node : net.Nodes())
            if (node->IsSignal() && asked(option)) node->SetNodeData(control, itControlType);
    Recalculate(net);
    if (asked("optimise")) {
        for (TCNode* node : net.Nodes())
            if (TSSignal* signal = AsSignal(node))
                signal->SPlan()->OptimizeSplits(signal->SPlan()->mNaturalCycle);
        Recalculate(net);
    }
    for (TCNode* node : net.Nodes())
        if (TSSignal* signal = AsSignal(node)) PrintSignal(*signal);
    return 0;
}

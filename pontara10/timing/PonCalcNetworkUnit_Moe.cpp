// What a candidate cycle of an optimisation gives.
#include "LaneGroupRecord.h"
#include "PhaseLists.h"
#include "PonApproachIds.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodeSUnit.h"
#include <algorithm>

namespace {

SIM_NodeMOEType KindAt(const TSTimePlan& plan, int cycle) {
    if (plan.TimePlanControlTypeIsActuated()) return isUncoord;
    if (plan.mTimePlanCycle == cycle) return isNormal;
    if (2 * plan.mTimePlanCycle == cycle) return isHalf;
    return plan.mTimePlanIsLocked ? isLockedOther : isUncoord;
}

// Cutting the link shows what the platoons from another zone are worth.
bool LeadsToOtherZone(const TSSignal& signal, int approach) {
    int entry = 0;
    const TCNode* upstream =
        signal.GetNodeNet().NetNode(signal.FindNextIntersection(approach, entry, false));
    return upstream && upstream->IsIntersection() &&
           upstream->NodeZoneName() != signal.NodeZoneName();
}

double Weight(const TSLaneGroup& group, const OptRunState& run) {
    constexpr int kReferencePhases = 2, kEachPhase = 3;
    const int phase = group.mExtendPhaseIdsBlock[0];
    const TSPhase* object =
        phase >= 1 && phase <= kMaxPhaseId ? group.SPlan()->GetPhaseObject(phase) : nullptr;
    if (!object) return 1;
    if (run.PhaseChoice == kReferencePhases && group.SPlan()->IsRefPhase(phase))
        return run.Weight / 10.0;
    return run.PhaseChoice == kEachPhase ? object->mPhaseWeightDelay / 10.0 : 1;
}

} // namespace

TNonMOEData DataBesideMeasures(TSLaneGroup& group, const OptRunState& run) {
    DelayInfo delays, ratio;
    group.CalcLGDelays(delays);
    group.CalcVCRatioAct(ratio);
    const auto queues = group.CalcQueueInfo(false, false);
    const TCNetwork& net = group.GetLaneGroupNet();

    TNonMOEData data;
    data.LGTotalVolume = group.mLGTotalVolume;
    data.ZoneName = group.GetNode().NodeZoneName();
    data.Queue50 = net.FormatDist(std::abs(queues.maxQueues[0]));
    data.Queue95 = net.FormatDist(std::abs(queues.maxQueues[1]));
    if (queues.maxQueues[0] < 0)
        data.Queue50Note = "Volume exceeds capacity - queue is theoretically infinite";
    if (queues.maxQueues[1] < 0)
        data.Queue95Note = "95th percentile volume exceeds capacity - queue may be longer.  ";
    if (queues.metered)
        data.Queue95Note += "Volume for 95th percentile queue is metered by upstream signal.";
    data.ActEffGr = Round(ratio.gr10) / 10.0;
    data.TotalSplit = group.SPlan()->GetMaxSplit(group.ProtPhases(), group.PermPhases()) / 10.0;
    data.ProtPhase =
        PhaseListToStr({group.ProtPhases().ids.begin(), group.ProtPhases().ids.end()}, " ");
    data.PermPhase =
        PhaseListToStr({group.PermPhases().ids.begin(), group.PermPhases().ids.end()}, " ");
    data.WeightValue = Weight(group, run);
    data.nLanes = group.mLaneGroupLanesNumber;
    data.TotalDelayVPS = delays.mTotalDelay;
    return data;
}

std::string TCalcNetwork::BuildLaneMovementStr(const TSLaneGroup& lngrp) {
    std::string text;
    for (int m = LN_LEFT_TURN; m <= LN_RIGHT_TURN_2; ++m)
        if (lngrp.mAssignedSharedVolumes[m] != 0) text += kMovementSuffixes[m];
    return text;
}

void TCalcNetwork::CalculateMOENetInfo(TCicleOptimizationMOEInfo& moe, int cycle,
                                       const std::string& zones, IOptimisationRecords& records,
                                       const std::function<void(const TProgressInfo&)>& progress) {
    constexpr int kLaneGroupsOfNode = 54;
    moe.mBaseZoneInfo.mMOECycleLength = cycle;
    if (mOptRun.WriteTiming) records.SetTimingFilter();
    CalcNetMOEs(0);

    TProgressInfo done{.MaxPosition = 0};
    for (int id = 1; NetNode(id); ++id) done.MaxPosition += kLaneGroupsOfNode;
    for (int id = 1; id <= mMaxNodeId; ++id) {
        TSSignal* signal = AsSignal(NetNode(id));
        if (!signal || !signal->SPlan()) continue;
        const SIM_NodeMOEType kind = KindAt(*signal->SPlan(), cycle);
        const std::string zoneName = signal->NodeZoneName();
        if (ZoneInList(zoneName, zones)) moe.mBaseZoneInfo.AddType(kind);
        int index = moe.OptimizeZoneIdByName(zoneName);
        if (index < 0) index = moe.AddZoneMOEInfo(zoneName, cycle);
        TZoneMOEInfo& zone = *moe.GetZoneMOEInfo(index);
        zone.AddType(kind);
        moe.intPIs[id] = std::make_unique<TMOEIntPIStore>();

        ForEachApproach(*signal, [&](TSApproach& approach) {
            if (approach.mAppSourceNodeId <= 0) return;
            const int d = approach.mApproachId;
            const bool cut = LeadsToOtherZone(*signal, d);
            TMOEReportInfo connected, disconnected;
            ForEachLaneGroup(approach, [&](TSLaneGroup& group) {
                done.CurrentPosition =
                    std::max(done.CurrentPosition, id * d * group.mLaneGroupDirection);
                if (progress) progress(done);
                if (group.mLGTotalVolume == 0) return;
                TMOEReportInfo measures;
                group.UpdateMoeReportInfo(measures, false, true);
                records.MOENetInfo({cycle, id, d, BuildLaneMovementStr(group)}, measures,
                                   DataBesideMeasures(group, mOptRun));
                moe.mBaseZoneInfo.AddMOEReportInfo(measures);
                connected.AddMOEReportInfo(measures);
                if (cut) group.UpdateMoeReportInfo(measures, true, true);
                zone.AddMOEReportInfo(measures);
                disconnected.AddMOEReportInfo(measures);
            });
            moe.intPIs[id]->perfIndexs[d] = {connected.MOEDelayScore(),
                                             disconnected.MOEDelayScore()};
        });
    }
    if (mOptRun.WriteTiming) records.WriteTimingData();
}

#include "PonNodeSUnit.h"
#include "PonGrapHelpUnit.h"

namespace {

// Settings of the controller: they belong to the plan, which several signals may share.
constexpr EnumSet<SIM_DataTypeEnum> kPlanItems{itFixed,           itCycle,         itMaxCycle,    itRefPhase,
                                               itRefPos,          itMasterInt,     itControlType, itOffset,
                                               itYield,           itFlashDontWalk, itStopInWalk,  itNoReactionDelayOnYellow,
                                               itCoordinationMode};

void EstimateLeftTurns(TSApproach& approach) {
    approach.calcAdjustedFlow();
    ForEachLaneGroup(approach, [](TSLaneGroup& group) { group.estLeftFactor = group.EstimatedSharedLeftTurnFactor(); });
    approach.AssignLGVol();
}

} // namespace

void TSSignal::clear() {
    TCSignal::clear();
    SetNeedsMOE();
}

void TSSignal::Assign(TCNetwork& owner, const TCNode& source) {
    TCSignal::Assign(owner, source);
    if (const auto* signal = dynamic_cast<const TSSignal*>(&source)) mSignal_NeedsMOE = signal->mSignal_NeedsMOE;
}

std::string TSSignal::NodeZoneName() const {
    const TCNode* first = SPlan() && !SPlan()->NodeIds().empty() ? GetNodeNet().NetNode(SPlan()->NodeIds()[0]) : nullptr;
    return first ? first->mNodeZone : mNodeZone;
}

void TSSignal::SetNodeData(int value, SIM_DataTypeEnum item) {
    if (kPlanItems.Has(item) && SPlan())
        SPlan()->SetTimePlanData(value, item);
    else
        TCSignal::SetNodeData(value, item);
}

TSLaneGroup* TSSignal::GetSSignalLaneGroup(int approach, int movement) const {
    const TCApproach* leg = mApproachs[approach].get();
    return leg ? static_cast<TSLaneGroup*>(leg->lngrps[movement].get()) : nullptr;
}

void TSSignal::UpdateNodeLGPhases() {
    ForEachLaneGroup(*this, [](TSLaneGroup& group) { group.UpdateLGPhases(); });
}

// ---- recalculation ----

void TSSignal::RecalcStage1(int stage) {
    TCSignal::RecalcStage1(stage);
    UpdateNodeLGPhases();
    const int cycle = SPlan() ? SPlan()->mTimePlanCycle : 0;
    ForEachApproach(*this, EstimateLeftTurns); // of all, before any left turn looks for gaps in the opposing volume
    ForEachLaneGroup(*this, [&](TSLaneGroup& group) {
        group.PercentileVolumes(cycle);
        group.CalcAdjustedSat(stage == 1 ? 1 : 2);
    });
    UpdateNodeLGPhases();
}

void TSSignal::RecalcStage2(int stage) {
    ForEachLaneGroup(*this, [&](TSLaneGroup& group) { group.CalcAdjustedSat(stage); });
    UpdateNodeLGPhases();
    CalcNodeRTORCap();
}

void CalcIntersectionAdjustedFlows(TCIntersection& intersection) {
    ForEachApproach(intersection, [](TSApproach& approach) {
        EstimateLeftTurns(approach);
        ForEachLaneGroup(approach, [](TSLaneGroup& group) { group.CalcAdjustedSat(1); });
    });
}

// ---- departures and measures ----

void TSSignal::SetDeparts(sFlowRecalcs flags, int pass) {
    if (flags.Has(fr35Only)) mSignal_NeedsRecalc124 = true;
    for (int s = 1; s <= kScenarios; ++s) {
        if (flags.Has(fr35Only) && s != SIM_50_TH_PERCENTILE && s != SIM_90_TH_PERCENTILE) continue;
        ForEachLaneGroup(*this, [&](TSLaneGroup& group) { group.SetDeparts(SPlan()->actCycles[s], *this, s, pass); });
    }
}

bool TSSignal::neighborNeedsRecalc() const {
    for (int d = 1; d <= 9; ++d)
        for (int movement = 1; movement <= 6; ++movement)
            if (const TSLaneGroup* group = SLaneGroup(*this, d, movement); group && group->inpFlow.NeighborNeedsRecalc())
                return true;
    return false;
}

void TSSignal::CalcNodeMOEs() {
    SPlan()->CalcAvgActGreens();
    ForEachLaneGroup(*this, [](TSLaneGroup& group) { group.CalcMOEs(); });
}

#include "PonNodeSUnit.h"
#include <algorithm>

namespace {

// Settings of the controller: they belong to the plan, which several signals may share.
constexpr EnumSet<SIM_DataTypeEnum> kPlanItems{
    itFixed,           itCycle,         itMaxCycle,    itRefPhase,
    itRefPos,          itMasterInt,     itControlType, itOffset,
    itYield,           itFlashDontWalk, itStopInWalk,  itNoReactionDelayOnYellow,
    itCoordinationMode};

void EstimateLeftTurns(TSApproach& approach) {
    approach.calcAdjustedFlow();
    ForEachLaneGroup(approach, [](TSLaneGroup& group) {
        group.estLeftFactor = group.EstimatedSharedLeftTurnFactor();
    });
    approach.AssignLGVol();
}

} // namespace

void TSSignal::clear() {
    TCSignal::clear();
    SetNeedsMOE();
}

void TSSignal::Assign(TCNetwork& owner, const TCNode& source) {
    TCSignal::Assign(owner, source);
    if (const auto* signal = dynamic_cast<const TSSignal*>(&source)) {
        mSignal_NeedsMOE = signal->mSignal_NeedsMOE;
        mUpstreamSignals = signal->mUpstreamSignals;
        mMeasuresRead = signal->mMeasuresRead;
    }
}

std::string TSSignal::NodeZoneName() const {
    const TCNode* first = SPlan() && !SPlan()->NodeIds().empty()
                              ? GetNodeNet().NetNode(SPlan()->NodeIds()[0])
                              : nullptr;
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
    // of all, before any left turn looks for gaps in the opposing volume
    ForEachApproach(*this, EstimateLeftTurns);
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
    for (int s = 1; s <= kScenarios; ++s) {
        if (flags.Has(fr35Only) && s != SIM_50_TH_PERCENTILE && s != SIM_90_TH_PERCENTILE) continue;
        ForEachLaneGroup(*this, [&](TSLaneGroup& group) {
            group.SetDeparts(SPlan()->actCycles[s], *this, s, pass);
        });
    }
}

void TSSignal::ListUpstreamSignals() {
    mUpstreamSignals.clear();
    ForEachLaneGroup(*this, [&](const TSLaneGroup& group) {
        for (int i = 1; i < group.inpFlow.numFlows(); ++i)
            if (const int id = group.inpFlow.mNodeIds[i];
                std::ranges::find(mUpstreamSignals, id) == mUpstreamSignals.end())
                mUpstreamSignals.push_back(id);
    });
}

bool TSSignal::neighborNeedsRecalc() const {
    return std::ranges::any_of(mUpstreamSignals, [this](int id) {
        const TSSignal* signal = AsSignal(GetNodeNet().NetNode(id));
        return signal && signal->mSignal_NeedsRecalc;
    });
}

void TSSignal::CalcNodeMOEs() {
    SPlan()->CalcAvgActGreens();
    ForEachLaneGroup(*this, [](TSLaneGroup& group) { group.CalcMOEs(); });
}

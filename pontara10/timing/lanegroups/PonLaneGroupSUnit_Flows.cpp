// Lane groups: when they have green, when their vehicles arrive and when they leave.
#include "PonLaneGroupSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include <algorithm>

namespace {

template <typename Action> void ForListedPhases(const TSLaneGroup& group, Action action) {
    for (int slot = 0; slot < kMaxLGPhases && group.mLGPhaseIds[slot] != 0; ++slot)
        action(slot, group.mLGPhaseIds[slot]);
}

void AddThroughout(TFlowPattern& profile, int rate) {
    if (rate > 0) profile.AddFlowToTimeSegment(0, profile.mFlowCycle, rate);
}

} // namespace

// ---- greens ----

void TSLaneGroup::MakeGreenArray(TGreenFlowPattern& grn) const {
    if (const TSSignal* signal = Signal())
        signal->MakeGreenArray(mLaneGroupApproachId, mLaneGroupDirection, grn);
}

void TSLaneGroup::MakeGreenArrayAct(TGreenFlowPattern& grn, int s,
                                    SIM_RecallTypeEnum recall) const {
    const TSSignal* signal = Signal();
    const TSTimePlan* plan = signal ? SPlan() : nullptr;
    if (!plan) return;
    if (plan->mTimePlanControlType == PRETIMED_CONTROLLER_TYPE) return MakeGreenArray(grn);

    const int lost = GetLostTime10();
    grn.ClearFlowPattern(plan->actCycles[s]);
    AddThroughout(grn, mLGFreeSatFlowRate);
    ForListedPhases(*this, [&](int slot, int phase) {
        const bool extends = PhaseIdsBlockContains(phase, mExtendPhaseIdsBlock);
        signal->AddGreenFlowAct(grn, mLaneGroupApproachId, mLaneGroupDirection, slot,
                                mLGPhaseSatFlowRate[slot], lost, s, extends ? recall : NO_RECALL);
    });
    grn.BridgeGaps(lost, mLGFreeSatFlowRate);
}

void TSLaneGroup::BuildOtherGreens(int cyc, int s, int ph, int pass, TGreenFlowPattern& grn) const {
    const TSSignal& signal = *Signal();
    const int lost = GetLostTime10();
    grn.ClearFlowPattern(cyc);
    AddThroughout(grn, mLGFreeSatFlowRate);
    ForListedPhases(*this, [&](int slot, int phase) {
        if (phase == ph) return;
        if (pass == 2)
            signal.AddGreenFlowAct(grn, mLaneGroupApproachId, mLaneGroupDirection, slot,
                                   mLGPhaseSatFlowRate[slot], lost, s, NO_RECALL);
        else
            signal.AddGreenFlow(grn, mLaneGroupApproachId, mLaneGroupDirection, slot, lost, false);
    });
    grn.BridgeGaps(lost, mLGFreeSatFlowRate);
}

int TSLaneGroup::capForPhase(int p) const {
    for (int slot = 0; slot < kMaxLGPhases; ++slot)
        if (mLGPhaseIds[slot] == p) return mLGPhaseSatFlowRate[slot];
    return 0;
}

// ---- indications for the diagrams ----

void TSLaneGroup::MakeGreenArrayTS(TGreenFlowPattern& grn, int s, bool bLeft) const {
    const TSTimePlan& plan = *SPlan();
    grn.ClearFlowPattern(s > kScenarios ? plan.mTimePlanCycle : plan.actCycles[s]);
    if (GetSatFlowRateRTOR() < mLGFreeSatFlowRate) AddThroughout(grn, 2);
    const auto forShown = [&](auto action) {
        ForListedPhases(*this, [&](int slot, int id) {
            const TSPhase* phase = plan.GetPhaseObject(id);
            if (phase && !(bLeft && mLGPhaseProtPerm[slot] == SIM_PERMITTED)) action(*phase);
        });
    };
    forShown([&](const TSPhase& phase) { grn.AddGreenTS(phase, s); });
    forShown([&](const TSPhase& phase) {
        if (const int clearance = phase.PhaseYelPlusRedTime(); clearance > 0)
            grn.BridgeGaps(clearance, 1);
    });
}

void TSLaneGroup::MakeGreenArrayMD(TGreenFlowPattern& grn) const {
    const TSTimePlan& plan = *SPlan();
    grn.ClearFlowPattern(plan.mTimePlanCycle);
    if (GetSatFlowRateRTOR() < mLGFreeSatFlowRate) AddThroughout(grn, 1);
    const SIM_PhaseIdsBlock& phases = ProtPhases()[0] != 0 ? ProtPhases() : PermPhases();
    const auto forEach = [&](auto action) {
        for (const int id : phases.ids)
            if (const TSPhase* phase = id > 0 ? plan.GetPhaseObject(id) : nullptr) action(*phase);
    };
    forEach([&](const TSPhase& phase) { grn.AddGreenMD(phase); });
    forEach([&](const TSPhase& phase) {
        if (const int clearance = phase.PhaseYelPlusRedTime(); clearance > 0)
            grn.BridgeGaps(clearance, 0);
    });
}

// ---- arrivals ----

void TSLaneGroup::GetArrivals(int cyc10, int s, int pass, TFlowPattern& arrFlows) const {
    constexpr int kManySteps = 12;
    if (pass == 1) {
        arrFlows.SetUniform(cyc10, ScenarioVolume(mLGTotalVolume, s, cyc10));
        return;
    }
    inpFlow.GetArrivalFlow(mLGTotalVolume, s, cyc10, arrFlows, true, true, pass - 1);
    if (arrFlows.mFlowIntervalsNumber > kManySteps) arrFlows.SuperCleanup(false);
}

void TSLaneGroup::GetArrivalSats(int cyc10, int s, int pass, TFlowPattern& sats) const {
    if (pass == 1)
        sats.SetUniform(cyc10, kDensestArrivals * ScenarioVolume(mLGTotalVolume, s, cyc10));
    else
        inpFlow.GetArrivalSats(mLGTotalVolume, s, cyc10, sats, pass);
}

// ---- departures ----

const DepartureProfiles::All& DepartureProfiles::None() {
    static const All none;
    return none;
}

// The first pass sends even arrivals through the green; every later one takes the platoons that the
// pass before left upstream. Where they are the same as before, so are the departures. Answers
// false, always.
bool TSLaneGroup::SetDeparts(int cyc, TSSignal& signal, int s, int pass) {
    if (mLGTotalVolume == 0) {
        depFlows.Clear();
        if (s == SIM_50_TH_PERCENTILE) mDelayLG[0][pass] = 0;
        if (s == SIM_90_TH_PERCENTILE) mDelayLG[1][pass] = 0;
        ForgetCongestion(s);
        return false;
    }
    if (!Calculate([&] { FindDepartures(cyc, signal, s, pass); })) {
        depFlows[s][pass].ClearFlowPattern(cyc); // what it sends on arrives evenly
        ++depFlowsVer[s][pass];
        bDepartsChanged[s][pass] = true;
    }
    return false;
}

void TSLaneGroup::FindDepartures(int cyc, TSSignal& signal, int s, int pass) {
    TFlowPattern& departures = depFlows[s][pass];
    if (pass > 1) {
        bool changed = false;
        const int version = inpFlow.GetArriveVer(s, pass - 1, changed);
        const TFlowPattern& before = depFlows[s][pass - 1];
        const bool computed = ArrFlowsVer[s][pass] == version;
        ArrFlowsVer[s][pass] = version;
        if (!changed) {
            if (!before.IsExact(departures)) ++depFlowsVer[s][pass];
            departures = before;
            bDepartsChanged[s][pass] = false;
            if (s == SIM_50_TH_PERCENTILE) mDelayLG[0][pass] = mDelayLG[0][pass - 1];
            if (s == SIM_90_TH_PERCENTILE) mDelayLG[1][pass] = mDelayLG[1][pass - 1];
            return;
        }
        if (!signal.mSignal_NeedsRecalc && computed) {
            bDepartsChanged[s][pass] = !before.IsExact(departures);
            return;
        }
    }
    GetArrivals(cyc, s, pass, mLaneGroupArrivalFlows);

    TGreenFlowPattern green;
    MakeGreenArrayAct(green, s, MIN_RECALL);
    if (mLaneGroupArrivalFlows.mFlowCycle == 2 * green.mFlowCycle) green.DoubleCyc();
    const int arriving = mLaneGroupArrivalFlows.FindFlowPatternTotalVolume(),
              capacity = green.FindFlowPatternTotalVolume();
    if (arriving > capacity) mLaneGroupArrivalFlows.MulDivFlowPattern(capacity, arriving);

    TFlowPattern routed;
    TQueueInfo queue;
    int delay = 0, stops = 0, waiting = 0;
    RouteThrough(mLaneGroupArrivalFlows, green, &routed, false, false, delay, stops, waiting,
                 queue);
    delay = AddChk(delay, calcCongestion(green, s, pass, -1, nullptr));
    if (s == SIM_50_TH_PERCENTILE) mDelayLG[0][pass] = MulChk(2, delay);
    if (s == SIM_90_TH_PERCENTILE) mDelayLG[1][pass] = delay;

    if (!routed.IsExact(departures)) {
        departures = routed;
        ++depFlowsVer[s][pass];
    }
    bDepartsChanged[s][pass] = pass == 1 || !routed.IsExact(depFlows[s][pass - 1]);
}

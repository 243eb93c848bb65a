// Lane groups: the phases that serve them, and how much green they ask for.
#include "IntegerGeometry.h"
#include "PonCalcNetworkUnit.h"
#include "PonLaneGroupSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "PonTimePlansUnit.h"
#include <algorithm>

// ---- phases ----

namespace {

// Where legs stand askew, the way straight on may be a left turn.
bool IsOpposedLeft(const TSLaneGroup& group) {
    const TSLaneGroup* oncoming = group.OpposingGroup();
    return oncoming && group.mLaneGroupDirection == LN_LEFT_TURN &&
           group.SLaneGroupSApproach().GetConjMovement() == LN_LEFT_TURN &&
           group.RunsWith(*oncoming);
}

// The left turn that waits in lanes of those who drive straight on. In lanes of left turns, a
// U-turn runs with these.
const TSLaneGroup* FindSharedLeft(const TSLaneGroup& group) {
    if (group.mLaneGroupDirection != LN_THRU && !IsOpposedLeft(group)) return nullptr;
    const TSApproach& approach = group.SLaneGroupSApproach();
    for (int movement = group.mLaneGroupDirection - 1; movement >= LN_U_TURN; --movement) {
        const TSLaneGroup* left = approach.GetLG(movement);
        if (!left) continue;
        if (CarriesTraffic(*left) && approach.LaneGroupIsSharedWithMain(movement)) return left;
        if (left->mLaneGroupLanesNumber > 0) return nullptr;
    }
    return nullptr;
}

// Whether all of a phase's green lies in that of one of the group's own phases. This doesn't ask
// when they begin: while new splits are sought, that is still told by the former ones.
bool RunsWithin(const TSLaneGroup& group, int id) {
    const TSTimePlan& plan = *group.SPlan();
    const TSPhase* phase = id > 0 ? plan.GetPhaseObject(id) : nullptr;
    const auto isLast = [&plan](int p) {
        return plan.LastPhaseOf(plan.mTimePlanBarriers[p], plan.mTimePlanRings[p]) == p;
    };
    const auto holds = [&](int own) {
        const TSPhase* around = own > 0 ? plan.GetPhaseObject(own) : nullptr;
        if (!around || plan.mTimePlanBarriers[own] != plan.mTimePlanBarriers[id]) return false;
        const bool beginTogether = plan.dynPhPosn[own] == 1 && plan.dynPhPosn[id] == 1,
                   endTogether = isLast(own) && isLast(id);
        return (beginTogether || endTogether) && phase->mExtendedSplit <= around->mExtendedSplit;
    };
    return phase && (std::ranges::any_of(group.ProtPhases().ids, holds) ||
                     std::ranges::any_of(group.PermPhases().ids, holds));
}

} // namespace

void TSLaneGroup::AddLGPhase(int phase, SIM_ProtPermPhaseType kind, int satFlow) {
    if (phase == 0) return;
    if (phase < 0) { // free of the signal
        mLGFreeSatFlowRate = std::max<int>(mLGFreeSatFlowRate, satFlow);
        return;
    }
    for (int i = 0; i < kMaxLGPhases; ++i) {
        if (mLGPhaseIds[i] == phase) {
            mLGPhaseSatFlowRate[i] = std::max<int>(mLGPhaseSatFlowRate[i], satFlow);
            if (kind == SIM_PROTECTED) mLGPhaseProtPerm[i] = SIM_PROTECTED;
            return;
        }
        if (mLGPhaseIds[i] == 0) {
            mLGPhaseIds[i] = phase;
            mLGPhaseSatFlowRate[i] = satFlow;
            mLGPhaseProtPerm[i] = kind;
            return;
        }
    }
}

void TSLaneGroup::UpdateLGPhases() {
    mLGFreeSatFlowRate = GetSatFlowRateRTOR();
    mLGPhaseIds.fill(0);
    mLGPhaseSatFlowRate.fill(0);
    const auto add = [this](const SIM_PhaseIdsBlock& phases, SIM_ProtPermPhaseType kind,
                            int satFlow) {
        for (const int phase : phases.ids) {
            if (phase == 0) break;
            AddLGPhase(phase, kind, satFlow);
        }
    };

    const int permitted = PermPhases()[0];
    const TSLaneGroup* left = FindSharedLeft(*this);
    if (!left || (permitted != 0 && !PhaseIdsBlockContains(permitted, ProtPhases()))) {
        add(ProtPhases(), SIM_PROTECTED, GetSatFlowRateProt());
        add(PermPhases(), SIM_PERMITTED, GetSatFlowRatePerm());
        return;
    }
    // A left turn that waits for its own phase stands in the way until then: a lane is lost.
    constexpr int kLane = 1800;
    const int besideLeft = left->PermPhases()[0] != 0 ? GetSatFlowRatePerm()
                                                      : std::max(GetSatFlowRatePerm() - kLane, 0);
    add(ProtPhases(), SIM_PERMITTED, besideLeft);
    add(PermPhases(), SIM_PERMITTED, besideLeft);
    // Its arrow moves the whole lane if those behind it may drive on as well. A left turn that has
    // nothing else waits for it, and they with it.
    for (const int arrow : left->ProtPhases().ids)
        if (left->PermPhases()[0] == 0 || RunsWithin(*this, arrow))
            AddLGPhase(arrow, SIM_PROTECTED, GetSatFlowRateProt());
}

// ---- splits ----

namespace {

// The phase whose length follows the group's demand.
const TSPhase* DemandedPhase(const TSLaneGroup& group, const TSTimePlan& plan) {
    const int extended = group.mExtendPhaseIdsBlock[0];
    if (const TSPhase* phase = extended > 0 ? plan.GetPhaseObject(extended) : nullptr) return phase;
    const int served = group.ProtPhases()[0] != 0 ? group.ProtPhases()[0] : group.PermPhases()[0];
    return served > 0 ? plan.GetPhaseObject(served) : nullptr;
}

// Delay on phases of more weight counts for more: their rate looks smaller.
int WeightedRate(int rate, const TSTimePlan& plan, const TSPhase& phase, const OptRunState& run) {
    if (!run.InOpt) return rate;
    int weight = 10; // tenths
    if (run.PhaseChoice == 2 && plan.IsRefPhase(phase.mPhaseId) &&
        !plan.TimePlanControlTypeIsActuated())
        weight = run.Weight;
    if (run.PhaseChoice == 3) weight = phase.mPhaseWeightDelay;
    return weight > 0 ? Round(rate * 10.0 / weight) : rate;
}

} // namespace

void TSLaneGroup::GetSplitReqd(TSplitReq& spltReq, int pass) {
    Calculate([&] { FindSplitRequirement(spltReq, pass); });
}

void TSLaneGroup::FindSplitRequirement(TSplitReq& spltReq, int pass) const {
    const TSTimePlan& plan = *SPlan();
    const TSPhase* phase = DemandedPhase(*this, plan);
    if (!phase) return;
    const bool listed =
        std::find(mLGPhaseIds.begin(), mLGPhaseIds.end(), phase->mPhaseId) != mLGPhaseIds.end();
    const int ownRate = listed ? capForPhase(phase->mPhaseId) : mLGPhaseSatFlowRate[0];
    const int rate = WeightedRate(ownRate, plan, *phase, CalcNetwork(GetLaneGroupNet()).mOptRun);
    if (rate <= 0) return;

    int volume = mLGTotalVolume;
    const bool single = mLGPhaseIds[1] == 0 && (mLGPhaseIds[0] == 0 || mLGFreeSatFlowRate <= 0) &&
                        (pass <= 1 || GetSatFlowRateRTOR() <= 0);
    if (!single && pass <= 1) {
        volume /= 2;
    } else if (!single) {
        TGreenFlowPattern greens;
        MakeGreenArray(greens);
        const int green = std::max<int>(
            phase->mExtendedSplit - phase->PhaseYelPlusRedTime() - mLostTimeAdjust, 0);
        if (const int all = greens.FindFlowPatternTotalVolume(); all > 0)
            volume = static_cast<int>(double(green) * rate / all * volume);
    }

    const int cycle = plan.mTimePlanCycle;
    auto& required = spltReq[phase->mPhaseId];
    const auto raise = [&](int level, int green) {
        const int split = std::min(GetLostTime10() + green + 10, cycle);
        required[level] = std::max<int>(required[level], split);
        return split;
    };
    raise(3, MulDiv(volume, cycle, rate));
    raise(2, MulDiv(MulChk(95, volume), cycle, MulChk(100, rate)));
    raise(1, MulDiv(MulChk(90, volume), cycle, MulChk(100, rate)));
    // Busier cycles: 0.6 and 1.6 standard deviations more arrivals.
    const int deviation10 =
        std::max(IntSqrt(MulDiv(volume, cycle, TFlowPattern::kVehicle) * 100), 5);
    raise(4, MulDiv(volume + MulDiv(deviation10, 2160, cycle), cycle, rate));
    const int busiest = raise(5, MulDiv(volume + MulDiv(deviation10, 5760, cycle), cycle, rate));
    required[6] = std::max<int>(required[6], 4 * busiest);
}

// ---- critical movements ----

// What the group would need of the time between every two transitions. The highest ratio makes it
// critical there.
void TSLaneGroup::calcVSRatios(std::vector<CriticalTransition>& transitions) {
    critLG.fill(false);
    TGreenFlowPattern greens;
    MakePhaseArrayHCM(greens, SIM_PROTECTED, true, true);
    const double protectedFlow = greens.FindFlowPatternTotalVolume();
    MakePhaseArrayHCM(greens, 2, true, true);
    const double flow = greens.FindFlowPatternTotalVolume();
    const auto ratio = [&](int kind, double served) {
        return flow > 0 && HCM_SatFlow[kind] > 0 ? HCM_Volume / HCM_SatFlow[kind] * served / flow
                                                 : 0;
    };
    vsRatios[SIM_PROTECTED] = ratio(SIM_PROTECTED, protectedFlow);
    vsRatios[SIM_PERMITTED] = ratio(SIM_PERMITTED, flow - protectedFlow);

    for (size_t i = 0; i < transitions.size(); ++i) {
        CriticalTransition& transition = transitions[i];
        const int start = transition.time, next = transitions[(i + 1) % transitions.size()].time;
        const int rate = greens.GetFlowRateAtTime(start + kGreenStarts);
        if (rate <= 0) continue;
        const int highest = std::max(greens.GetFlowRateAtTime(start), rate);
        const double needed = HCM_Volume / highest * greens.FlowVolumeBetweenTimes(start, next) /
                              (flow > 0 ? flow : 1);
        if (needed <= transition.maxVS) continue;
        const bool wasGreen = greens.GetFlowRateAtTime(start + kGreenStarts - 1) > 0;
        const bool isProtected =
            highest == Round(HCM_SatFlow[SIM_PROTECTED]) && ProtPhases()[0] != 0;
        transition = {start, needed, wasGreen ? 0 : GetLostTime10(), this,
                      isProtected ? SIM_PROTECTED : SIM_PERMITTED};
    }
}

// ---- trials ----

LaneGroupState::LaneGroupState(const TSLaneGroup& group)
    : block(group), flows(group), hcm(group),
      receivingLanes(group.mReceivingLanes), factors{group.mLaneWidthFactor,
                                                     group.mHeavyVehFactor,
                                                     group.mApproachGradeFactor,
                                                     group.mParkingFactor,
                                                     group.mBusBlockingFactor,
                                                     group.mAreaTypeFactor} {}

void LaneGroupState::RestoreTo(TSLaneGroup& group) const {
    static_cast<LaneGroupBlock&>(group) = block;
    static_cast<LaneGroupFlows&>(group) = flows;
    static_cast<LaneGroupHCM&>(group) = hcm;
    group.mReceivingLanes = receivingLanes;
    group.mLaneWidthFactor = factors[0];
    group.mHeavyVehFactor = factors[1];
    group.mApproachGradeFactor = factors[2];
    group.mParkingFactor = factors[3];
    group.mBusBlockingFactor = factors[4];
    group.mAreaTypeFactor = factors[5];
}

namespace {

double RatioNow(const TSLaneGroup& group) {
    DelayInfo info;
    group.CalcVCRatioAct(info);
    return info.x;
}

// The ratio that a lane would have if only the turning volume used it; the movements from `first`
// to `last` go elsewhere.
double RatioOfTurnLane(TSLaneGroup& group, int volume, int first, int last) {
    const LaneGroupTrial trial(group);
    group.mLGTotalVolume = volume;
    for (int movement = first; movement <= last; ++movement)
        group.mAssignedSharedVolumes[movement] = 0;
    group.mLaneGroupLanesNumber = 1;
    group.CalcAdjustedSat(3);
    group.UpdateLGPhases();
    return RatioNow(group);
}

} // namespace

int TSLaneGroup::CheckForDefactoLane(bool& bLeft, bool& bRight) {
    bLeft = bRight = false;
    const double present = RatioNow(*this);
    int result = Round(100 * present);
    if (mLaneGroupLanesNumber <= 1 ||
        mAssignedSharedVolumes[mLaneGroupDirection] == TotalAssignedLGVolume())
        return result;
    const auto isTurnLane = [present](double ratio) {
        return ratio > 0.85 && ratio > present + 0.02;
    };

    TCLaneGroup* farthest = nullptr;
    if (const int volume = laneGrpVolR(farthest); volume > 0)
        if (const double ratio = RatioOfTurnLane(*this, volume, LN_U_TURN, mLaneGroupDirection);
            isTurnLane(ratio)) {
            result = Round(100 * ratio);
            bRight = true;
        }
    if (const int volume = laneGrpVolL(farthest); volume > 0)
        if (const double ratio =
                RatioOfTurnLane(*this, volume, mLaneGroupDirection, LN_RIGHT_TURN_2);
            isTurnLane(ratio)) {
            result = std::max(result, Round(100 * ratio));
            bLeft = true;
        }
    return result;
}

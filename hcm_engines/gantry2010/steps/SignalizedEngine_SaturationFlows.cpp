#include "LaneVolumeBalance.h"
#include "SignalizedEngine.h"
#include <cmath>

// Movement 0 carries no factor in a record that a foreign caller has zeroed.
float SignalizedEngine::PedBikeFactor(int movement) const {
    return IntPedBikeSatFlowAdjN[movement] > 0 ? IntPedBikeSatFlowAdjN[movement] : 1;
}

void SignalizedEngine::SetPermittedSaturationFlows() {
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        const OpposingTraffic opposing = OpposingMovements(timer, m.L);
        const float through = GreenFor(timer, m.T);

        const auto besideOwnLeft = [&] {
            if (m.lanesR > 0)
                SetThroughValues(m), SetRightValues(m);
            else
                SharedRightLaneFlows(m);
        };
        switch (m.mode) {
        case LeftMode::ProtectedPermitted:
            if (m.lanesL <= 0) break;
            SetBlockedPeriodFlow(m);
            TimerPermSatFlow[timer] = IntLaneGradeHVAreaFactorsN[m.L] *
                                      PermittedLeftSatFlow(opposing.flow) * PedBikeFactor(m.L) *
                                      IntLaneUseFactorN[m.L];
            [[fallthrough]];
        case LeftMode::Protected:
            if (m.lanesL <= 0) break;
            TimerGroupSatFlow[timer][1] =
                IntSatFlowN[m.L] * IntLaneUseFactorN[m.L] / LeftTurnEquivalency;
            TimerGroupVolume[timer][1] = m.vL;
            TimerMvmtSatFlow[timer][1] = float(m.lanesL) * TimerGroupSatFlow[timer][1];
            break;
        case LeftMode::Permitted:
            if (m.lanesR < 0 || (m.lanesT <= 0 && !(m.lanesL > 0 && m.lanesR > 0))) break;
            if (m.lanesL > 0) {
                SetBlockedPeriodFlow(m);
                PermittedLeftFlows(m, opposing.flow, opposing.approachFlow);
                besideOwnLeft();
            } else if (m.lanesL == 0) {
                SharedLaneFlows(m, TimerPermEffGreen[timer], through, opposing.flow,
                                opposing.approachFlow, m.lanesR > 0 ? 7 : 8);
            }
            break;
        case LeftMode::Split:
            if (m.lanesR < 0 || (m.lanesT <= 0 && !(m.lanesL > 0 && m.lanesR > 0))) break;
            // The opposing approach is held while this one runs.
            if (m.lanesL > 0)
                PermittedLeftFlows(m, 0, 0), besideOwnLeft();
            else if (m.lanesL == 0)
                SharedLaneFlows(m, through, through, 0, 0, m.lanesR > 0 ? 11 : 12);
            break;
        case LeftMode::None:
            if (m.shared == 0) {
                if (m.lanesR >= 0) besideOwnLeft();
            } else if (m.shared > 0 && m.lanesL == 0 && m.lanesT > 0 && m.lanesR >= 0) {
                const float protectedGreen = GreenFor(opposing.protectedTimer, m.L);
                SharedLaneFlows(m, through - protectedGreen, protectedGreen, opposing.flow,
                                opposing.approachFlow, m.lanesR > 0 ? 13 : 14);
            }
            break;
        case LeftMode::Unknown: break;
        }
    }
    ProtectedRightTurnFlows();
}

void SignalizedEngine::SetThroughValues(const TimerMovements& m) {
    if (m.lanesT <= 0) return;
    TimerGroupSatFlow[m.timer][2] = IntSatFlowN[m.T] * IntLaneUseFactorN[m.T];
    TimerGroupVolume[m.timer][2] = m.vT;
}

float SignalizedEngine::ExclusiveRightFlow(int right) const {
    return IntParkBusSatFlowAdjN[right] * IntSatFlowN[right] * PedBikeFactor(right) *
           IntLaneUseFactorN[right] / RightTurnEquivalency;
}

void SignalizedEngine::SetRightValues(const TimerMovements& m) {
    TimerGroupSatFlow[m.timer][3] = ExclusiveRightFlow(m.R);
    TimerGroupVolume[m.timer][3] = m.vR;
    TimerMvmtSatFlow[m.timer][2] = float(m.lanesT) * TimerGroupSatFlow[m.timer][2];
    TimerMvmtSatFlow[m.timer][3] = float(m.lanesR) * TimerGroupSatFlow[m.timer][3];
}

void SignalizedEngine::SetBlockedPeriodFlow(const TimerMovements& m) {
    TimerGdiffSatFlow[m.timer] =
        SharedLaneBlockingFlow(m.L, IntSatFlowN[m.L] * IntLaneUseFactorN[m.L], 1,
                               TimerPermEffGreen[m.timer], TimerPermServeTime[m.timer], 0)
            .satFlow;
}

// Left turns can pass a blocked period only through the gaps that opposing left turns make in their
// own single lane.
BlockedLane SignalizedEngine::SharedLaneBlockingFlow(int left, float satFlow, float shareOfLefts,
                                                     float permittedGreen, float unblocked,
                                                     float beforeBlock) const {
    BlockedLane lane;
    lane.time = std::max(0.0f, permittedGreen - unblocked - beforeBlock);
    const int through = OpposingPartner(left), opposingLeft = ApproachPartner(through),
              right = through + 10;
    const float lefts = IntVolumeN[opposingLeft];
    if (IntLanesN[through] != 1 || lefts <= 0 || IntLanesN[opposingLeft] != 0) return lane;

    const float volume =
        IntVolumeN[through] + lefts + (IntLanesN[right] > 0 ? 0 : IntVolumeN[right]);
    const double portion = lefts / (volume + 0.0001f);
    const double followers = lane.time / 3.6;
    lane.equivalent =
        float(portion > 0 ? (1 - std::pow(1 - portion, followers)) / portion : followers);
    lane.equivalent = std::max(lane.equivalent, LeftTurnEquivalency) / PedBikeFactor(left);
    lane.satFlow = satFlow / ((lane.equivalent - 1) * shareOfLefts + 1);
    return lane;
}

void SignalizedEngine::PermittedLeftFlows(const TimerMovements& m, float opposingFlow,
                                          float opposingApproachFlow) {
    float satFlow = opposingApproachFlow < 0.001f
                        ? IntSatFlowN[m.L] / LeftTurnEquivalency * IntParkBusSatFlowAdjN[m.L]
                        : IntLaneGradeHVAreaFactorsN[m.L] * PermittedLeftSatFlow(opposingFlow);
    satFlow *= PedBikeFactor(m.L) * IntLaneUseFactorN[m.L];
    TimerPermSatFlow[m.timer] = TimerGroupSatFlow[m.timer][1] = satFlow;
    TimerPortionLeftsInsideLane[m.timer] = 1;
    TimerGroupVolume[m.timer][1] = m.vL;
    TimerMvmtSatFlow[m.timer][1] = float(m.lanesL) * satFlow;
}

// Right turns that also run while the left turns of the cross street are protected.
void SignalizedEngine::ProtectedRightTurnFlows() {
    for (int timer = 1; timer <= 8; ++timer) {
        const int right = TimerPhaseAssign[timer][3];
        if (IntLanesN[right] <= 0) continue;
        TimerProtRTSatFlow[timer] = TimerProtRTEffGreen[timer] = 0;
        const int phase = OverlapLeftPhase(right);
        if (phase == 0 || PhaseProtRightN[phase] != 1) continue;
        int overlap = TimerOfMovement(phase);
        if (TimerProtPermWithShared[overlap] > 0) overlap = TimerProtPermWithShared[overlap];
        TimerProtRTSatFlow[timer] = IntSatFlowN[right] / RightTurnEquivalency *
                                    IntParkBusSatFlowAdjN[right] * IntLaneUseFactorN[right];
        // A left-turn phase that nobody calls shrinks below its intergreen.
        TimerProtRTEffGreen[timer] = std::max(0.0f, EffectiveGreen(overlap, right));
    }
}

namespace {

// The saturation flows of through lanes that left turns share, with the turns spread over the lanes
// as drivers do.
class SharedLeftLaneFlows {
public:
    SharedLeftLaneFlows(SignalizedEngine& engine, const TimerMovements& movements, int laneCase)
        : e(engine), m(movements), laneCase(laneCase) {}

    void SetForSplitPhase(float wholeGreen, float opposingApproachFlow);
    void SetForPermittedTurns(float greenPermitted, float greenOther, float opposingFlow);

private:
    void BalanceLanes(float sneakers);
    float LaneFactor(float leftEquivalent) const { // what turns leave of the shared lane's flow
        return common /
               (1 + PL * (leftEquivalent - 1) + (oneLaneForAll ? PR * (rightEquivalent - 1) : 0));
    }
    void Store(float sharedLane, float rightLane, float besideShared);

    SignalizedEngine& e;
    const TimerMovements m;
    const int laneCase, t = m.timer;
    const bool rightsShare = laneCase % 2 == 0, oneLaneForAll = rightsShare && m.lanesT == 1;
    const float sT = e.IntSatFlowN[m.T], laneUse = e.IntLaneUseFactorN[m.T];
    const float kerbL = e.IntParkBusSatFlowAdjN[m.L], kerbT = e.IntParkBusSatFlowAdjN[m.T],
                kerbR = e.IntParkBusSatFlowAdjN[m.R];
    // buses and parking weigh on the only lane
    const float common = oneLaneForAll ? kerbT * kerbR : 1;
    const float rightEquivalent = e.RightTurnEquivalency / e.PedBikeFactor(m.R);
    float (&satFlow)[4] = e.TimerMvmtSatFlow[t];

    const float volume = m.vT + m.vL + (rightsShare ? m.vR : 0);
    // turns in the shared lanes
    float PL = m.vL / (volume + 0.0001f), PR = rightsShare ? m.vR / (volume + 0.0001f) : 0;

    float permitted = 0, protectedGreen = 0; // s
    float beforeBlock = 0, unblocked = 0;    // s, parts of the permitted green
    float permittedEquivalent = 1;           // through cars per left turn
    BlockedLane blocked;
};

void SharedLeftLaneFlows::BalanceLanes(float sneakers) {
    if (m.lanesT <= 1) return;
    float none = 0;
    const int withLefts = m.vL > 0, withRights = rightsShare;
    LaneVolumeBalance(
        e, {m.L, m.T, m.R},
        {0, withLefts, m.lanesT - withLefts - withRights, withRights, rightsShare ? 0 : m.lanesR},
        {protectedGreen, permitted, beforeBlock, unblocked},
        {permittedEquivalent, blocked.equivalent}, sneakers)
        .Solve(PL, rightsShare ? PR : none);
}

void SharedLeftLaneFlows::SetForSplitPhase(float wholeGreen, float opposingApproachFlow) {
    permitted = unblocked = wholeGreen;
    permittedEquivalent =
        e.LeftTurnEquivalency / (opposingApproachFlow < 0.001f ? e.PedBikeFactor(m.L) : 1);
    BalanceLanes(0);

    const float fL = kerbL * LaneFactor(permittedEquivalent);
    const float fR = oneLaneForAll ? fL : kerbR / (1 + PR * (rightEquivalent - 1));
    satFlow[1] = PL * fL * sT;
    satFlow[3] = PR * fR * sT;
    if (oneLaneForAll)
        satFlow[2] = (1 - PL - PR) * fL * sT;
    else if (rightsShare)
        satFlow[2] = (float(m.lanesT - 2) * laneUse + (1 - PR) * fR + (1 - PL) * fL) * sT * kerbT;
    else
        satFlow[2] = (float(m.lanesT - 1) * laneUse + (1 - PL) * fL) * sT * kerbT;
    Store(fL * sT, fR * sT, 1);
}

void SharedLeftLaneFlows::SetForPermittedTurns(float greenPermitted, float greenOther,
                                               float opposingFlow) {
    const bool lefts = m.vL > 0, protectedToo = laneCase >= 13;
    permitted = lefts || protectedToo ? std::max(0.0f, greenPermitted) : greenOther;
    protectedGreen = protectedToo ? greenOther : 0;
    beforeBlock = std::min(permitted, e.TimerTimeToFirstBlk[t]);
    unblocked = std::min({permitted, e.TimerPermServeTime[t], permitted - beforeBlock});
    const float whole = permitted + protectedGreen;

    float beside = 1; // what lane changes leave of the flow in the other lanes
    e.TimerPermSatFlow[t] = 0;
    if (lefts) {
        e.TimerPermSatFlow[t] = e.PedBikeFactor(m.L) * e.PermittedLeftSatFlow(opposingFlow);
        permittedEquivalent = std::max(1.0f, e.SatFlowRate / e.TimerPermSatFlow[t]);
        beside = Ratio(0.91f * permitted + protectedGreen, whole);
    }
    blocked = e.SharedLaneBlockingFlow(m.L, sT, lefts ? e.TimerPortionLeftsInsideLane[t] : 0,
                                       permitted, unblocked, beforeBlock);
    BalanceLanes(e.Sneakers);

    // The lane's greens, counted in seconds of full flow
    const float fp = LaneFactor(permittedEquivalent), fs = LaneFactor(e.LeftTurnEquivalency);
    const float ff = oneLaneForAll ? common / (1 + PR * (rightEquivalent - 1)) : 1;
    const float free = beforeBlock * ff;
    const float mixed =
        protectedGreen * fs + unblocked * fp + blocked.time * Ratio(blocked.satFlow, sT) * common;
    const float fR = kerbR / (1 + PR * (rightEquivalent - 1)) * (protectedToo ? 1 : beside);

    satFlow[1] = Ratio(PL * mixed, whole) * sT;
    if (oneLaneForAll) {
        satFlow[2] = Ratio((1 - PR) * free + (1 - PL - PR) * mixed, whole) * sT;
        satFlow[3] = Ratio(PR * (free + mixed), whole) * sT;
    } else {
        satFlow[2] = Ratio(free + (1 - PL) * mixed, whole) * sT;
        satFlow[2] += rightsShare
                          ? ((1 - PR) * fR + float(m.lanesT - 2) * beside * laneUse) * sT * kerbT
                          : float(m.lanesT - 1) * beside * laneUse * sT;
        satFlow[3] = PR * fR * sT;
    }
    e.TimerGdiffSatFlow[t] = blocked.satFlow;
    e.TimerSharedSatFlowS_in[t] = fp * sT;
    if (protectedToo) e.TimerSharedSatFlowS_in_prot[t] = fs * sT;
    if (oneLaneForAll) e.TimerSharedSatFlowS_out[t] = ff * sT;
    const float sharedLane = Ratio(mixed + free, whole) * sT;
    Store(sharedLane, oneLaneForAll ? sharedLane : fR * sT, beside);
}

void SharedLeftLaneFlows::Store(float sharedLane, float rightLane, float beside) {
    e.TimerPortionLeftsInsideLane[t] = PL;
    if (rightsShare) e.TimerPortionRightsOutsideLane[t] = PR;
    float through = laneUse * sT;
    if (PL > 0) through *= beside;
    if (rightsShare || (laneCase == 11 && PL <= 0)) through *= kerbT;
    const float onlyLane = laneCase == 7 || laneCase == 13 ? sT : kerbT * sT;
    e.LayOutSharedLanes(m, {PL, PR, volume, sharedLane, through, rightLane, onlyLane},
                        Layout::Refresh);
    if (rightsShare) return;
    const float perLane = e.ExclusiveRightFlow(m.R);
    e.SetLaneGroup(t, 3, {}, perLane, m.lanesR, m.vR, Layout::Refresh);
    satFlow[3] = float(m.lanesR) * perLane;
}

} // namespace

void SignalizedEngine::SharedLaneFlows(const TimerMovements& m, float greenPermitted,
                                       float greenOther, float opposingFlow,
                                       float opposingApproachFlow, int laneCase) {
    SharedLeftLaneFlows flows(*this, m, laneCase);
    if (laneCase == 11 || laneCase == 12)
        flows.SetForSplitPhase(greenPermitted, opposingApproachFlow);
    else
        flows.SetForPermittedTurns(greenPermitted, greenOther, opposingFlow);
}

// A right turn in the through lanes, beside a left turn with lanes of its own or none.
void SignalizedEngine::SharedRightLaneFlows(const TimerMovements& m) {
    const int t = m.timer;
    const float sT = IntSatFlowN[m.T], fluT = IntLaneUseFactorN[m.T],
                fpbT = IntParkBusSatFlowAdjN[m.T];
    float none = 0, PR = 0;
    if (m.lanesT > 0)
        LaneVolumeBalance(*this, {0, m.T, m.R}, {0, 0, m.lanesT - 1, 1, 0}, {0, 10, 0, 0}, {1, 0},
                          0)
            .Solve(none, PR);
    const float fR =
        IntParkBusSatFlowAdjN[m.R] / (1 + PR * (RightTurnEquivalency / PedBikeFactor(m.R) - 1));
    TimerMvmtSatFlow[t][2] =
        m.lanesT > 0 ? (float(m.lanesT - 1) * fluT + (1 - PR) * fR) * sT * fpbT : 0;
    TimerMvmtSatFlow[t][3] = PR * fR * sT;
    TimerPortionRightsOutsideLane[t] = PR;
    const float through = sT * fluT;
    LayOutSharedLanes(
        m, {0, PR, m.vT + m.vR, 0, PR > 0 ? through : through * fpbT, sT * fR, through * fpbT},
        Layout::Refresh);
}

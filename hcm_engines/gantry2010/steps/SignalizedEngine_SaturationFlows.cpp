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
            TimerPermSatFlow[timer] = IntLaneGradeHVAreaFactorsN[m.L] * PermittedLeftSatFlow(opposing.flow) * PedBikeFactor(m.L) *
                                      IntLaneUseFactorN[m.L];
            [[fallthrough]];
        case LeftMode::Protected:
            if (m.lanesL <= 0) break;
            TimerGroupSatFlow[timer][1] = IntSatFlowN[m.L] * IntLaneUseFactorN[m.L] / LeftTurnEquivalency;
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
                SharedLaneFlows(m, TimerPermEffGreen[timer], through, opposing.flow, opposing.approachFlow, m.lanesR > 0 ? 7 : 8);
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
                SharedLaneFlows(m, through - protectedGreen, protectedGreen, opposing.flow, opposing.approachFlow,
                                m.lanesR > 0 ? 13 : 14);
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
    return IntParkBusSatFlowAdjN[right] * IntSatFlowN[right] * PedBikeFactor(right) * IntLaneUseFactorN[right] /
           RightTurnEquivalency;
}

void SignalizedEngine::SetRightValues(const TimerMovements& m) {
    TimerGroupSatFlow[m.timer][3] = ExclusiveRightFlow(m.R);
    TimerGroupVolume[m.timer][3] = m.vR;
    TimerMvmtSatFlow[m.timer][2] = float(m.lanesT) * TimerGroupSatFlow[m.timer][2];
    TimerMvmtSatFlow[m.timer][3] = float(m.lanesR) * TimerGroupSatFlow[m.timer][3];
}

void SignalizedEngine::SetBlockedPeriodFlow(const TimerMovements& m) {
    TimerGdiffSatFlow[m.timer] = SharedLaneBlockingFlow(m.L, IntSatFlowN[m.L] * IntLaneUseFactorN[m.L], 1,
                                                        TimerPermEffGreen[m.timer], TimerPermServeTime[m.timer], 0)
                                     .satFlow;
}

// Left turns can pass a blocked period only through the gaps that opposing left turns make in their own single lane.
BlockedLane SignalizedEngine::SharedLaneBlockingFlow(int left, float satFlow, float shareOfLefts, float permittedGreen,
                                                     float unblocked, float beforeBlock) const {
    BlockedLane lane;
    lane.time = std::max(0.0f, permittedGreen - unblocked - beforeBlock);
    const int through = OpposingPartner(left), opposingLeft = ApproachPartner(through), right = through + 10;
    const float lefts = IntVolumeN[opposingLeft], rights = IntVolumeN[right];
    const bool apart = IntRightLaneInfluenceN[left] == "No";
    if (IntLanesN[through] != 1 || lefts <= 0 || IntLanesN[opposingLeft] != 0) return lane;
    if (IntLanesN[right] != 0 && rights >= 0.001f && !apart) return lane;

    const float volume = IntVolumeN[through] + lefts + (apart && IntLanesN[right] > 0 ? 0 : rights);
    const double portion = lefts / (volume + 0.0001f);
    const double followers = lane.time / 3.6;
    lane.equivalent = float(portion > 0 ? (1 - std::pow(1 - portion, followers)) / portion : followers);
    lane.equivalent = std::max(lane.equivalent, LeftTurnEquivalency) / PedBikeFactor(left);
    lane.satFlow = satFlow / ((lane.equivalent - 1) * shareOfLefts + 1);
    return lane;
}

void SignalizedEngine::PermittedLeftFlows(const TimerMovements& m, float opposingFlow, float opposingApproachFlow) {
    float satFlow = opposingApproachFlow < 0.001f ? IntSatFlowN[m.L] / LeftTurnEquivalency * IntParkBusSatFlowAdjN[m.L]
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
        TimerProtRTSatFlow[timer] =
            IntSatFlowN[right] / RightTurnEquivalency * IntParkBusSatFlowAdjN[right] * IntLaneUseFactorN[right];
        // A left-turn phase that nobody calls shrinks below its intergreen.
        TimerProtRTEffGreen[timer] = std::max(0.0f, EffectiveGreen(overlap, right));
    }
}

void SignalizedEngine::SharedLaneFlows(const TimerMovements& m, float greenPermitted, float greenOther, float opposingFlow,
                                       float opposingApproachFlow, int laneCase) {
    const int t = m.timer;
    const float EL = LeftTurnEquivalency, ER = RightTurnEquivalency / PedBikeFactor(m.R);
    const float sT = IntSatFlowN[m.T], fluT = IntLaneUseFactorN[m.T];
    const float fpbL = IntParkBusSatFlowAdjN[m.L], fpbT = IntParkBusSatFlowAdjN[m.T], fpbR = IntParkBusSatFlowAdjN[m.R];
    const bool split = laneCase == 11 || laneCase == 12, protectedToo = laneCase >= 13;
    const bool rightsShare = laneCase % 2 == 0, oneLaneForAll = rightsShare && m.lanesT == 1, lefts = m.vL > 0;

    // How the green divides; a split phase has no opposing traffic and serves the lane throughout.
    const float protectedGreen = protectedToo ? greenOther : 0;
    const float B = !split && (lefts || protectedToo) ? std::max(0.0f, greenPermitted) : greenOther;
    const float W = B + protectedGreen;
    float gf = 0, gu = B, Ep = 1, k = 1;
    BlockedLane blocked;
    if (split) {
        Ep = opposingApproachFlow < 0.001f ? EL / PedBikeFactor(m.L) : EL;
    } else {
        gf = std::min(B, TimerTimeToFirstBlk[t]);
        gu = std::min({B, TimerPermServeTime[t], B - gf});
        TimerPermSatFlow[t] = lefts ? PedBikeFactor(m.L) * PermittedLeftSatFlow(opposingFlow) : 0;
        if (lefts) {
            Ep = std::max(1.0f, SatFlowRate / TimerPermSatFlow[t]);
            k = Ratio(0.91f * B + protectedGreen, W);
        }
        blocked = SharedLaneBlockingFlow(m.L, sT, lefts ? TimerPortionLeftsInsideLane[t] : 0, B, gu, gf);
    }

    const float volume = m.vT + m.vL + (rightsShare ? m.vR : 0);
    float PL = m.vL / (volume + 0.0001f), PR = rightsShare ? m.vR / (volume + 0.0001f) : 0;
    if (m.lanesT > 1) {
        float ownRights = 0;
        LaneVolumeBalance(*this, {m.L, m.T, m.R},
                          {0, 1, m.lanesT - 1 - int(rightsShare), int(rightsShare), rightsShare ? 0 : m.lanesR},
                          {protectedGreen, B, gf, gu}, {Ep, blocked.equivalent}, split ? 0 : Sneakers)
            .Solve(PL, rightsShare ? PR : ownRights);
    }

    const float rights = PR * (ER - 1), otherTurn = oneLaneForAll ? rights : 0;
    const float common = oneLaneForAll ? fpbT * fpbR : 1; // parking and buses weigh on the only lane
    const float fp = common / (1 + PL * (Ep - 1) + otherTurn), fs = common / (1 + PL * (EL - 1) + otherTurn);
    const float ff = common / (1 + otherTurn), rb = Ratio(blocked.satFlow, sT);

    float(&satFlow)[4] = TimerMvmtSatFlow[t];
    float sharedLane, fR = fpbR / (1 + rights);
    if (split) {
        const float fL = fpbL * fp;
        if (oneLaneForAll) fR = fL;
        satFlow[1] = PL * fL * sT;
        if (oneLaneForAll)
            satFlow[2] = (1 - PL - PR) * fL * sT;
        else if (rightsShare)
            satFlow[2] = (float(m.lanesT - 2) * fluT + (1 - PR) * fR + (1 - PL) * fL) * sT * fpbT;
        else
            satFlow[2] = (float(m.lanesT - 1) * fluT + (1 - PL) * fL) * fpbT * sT;
        satFlow[3] = PR * fR * sT;
        sharedLane = fL * sT;
    } else {
        if (!protectedToo) fR *= k;
        const float served = protectedGreen * fs + gu * fp + blocked.time * rb * common; // s of full flow, with left turns
        const float before = gf * ff;
        satFlow[1] = Ratio(PL * served, W) * sT;
        satFlow[3] = oneLaneForAll ? Ratio(PR * (before + served), W) * sT : PR * fR * sT;
        const float throughs = oneLaneForAll ? (1 - PR) * before + (1 - PL - PR) * served : before + (1 - PL) * served;
        satFlow[2] = Ratio(throughs, W) * sT;
        if (!rightsShare)
            satFlow[2] += float(m.lanesT - 1) * k * fluT * sT;
        else if (!oneLaneForAll)
            satFlow[2] += ((1 - PR) * fR + float(m.lanesT - 2) * k * fluT) * sT * fpbT;
        sharedLane = Ratio(served + before, W) * sT;
        TimerGdiffSatFlow[t] = blocked.satFlow;
        TimerSharedSatFlowS_in[t] = fp * sT;
        if (protectedToo) TimerSharedSatFlowS_in_prot[t] = fs * sT;
        if (oneLaneForAll) TimerSharedSatFlowS_out[t] = ff * sT;
    }

    TimerPortionLeftsInsideLane[t] = PL;
    if (rightsShare) TimerPortionRightsOutsideLane[t] = PR;
    float through = fluT * sT;
    if (PL > 0) through *= k;
    if (rightsShare || (laneCase == 11 && PL <= 0)) through *= fpbT;
    const float satOnly = laneCase == 7 || laneCase == 13 ? sT : fpbT * sT;
    LayOutSharedLanes(m, {PL, PR, volume, sharedLane, through, oneLaneForAll ? sharedLane : fR * sT, satOnly}, Layout::Refresh);
    if (!rightsShare) {
        const float perLane = ExclusiveRightFlow(m.R);
        SetLaneGroup(t, 3, {}, perLane, m.lanesR, m.vR, Layout::Refresh);
        satFlow[3] = float(m.lanesR) * perLane;
    }
}

// A right turn in the through lanes, beside a left turn with lanes of its own or none.
void SignalizedEngine::SharedRightLaneFlows(const TimerMovements& m) {
    const int t = m.timer;
    const float sT = IntSatFlowN[m.T], fluT = IntLaneUseFactorN[m.T], fpbT = IntParkBusSatFlowAdjN[m.T];
    float none = 0, PR = 0;
    if (m.lanesT > 0)
        LaneVolumeBalance(*this, {0, m.T, m.R}, {0, 0, m.lanesT - 1, 1, 0}, {0, 10, 0, 0}, {1, 0}, 0).Solve(none, PR);
    const float fR = IntParkBusSatFlowAdjN[m.R] / (1 + PR * (RightTurnEquivalency / PedBikeFactor(m.R) - 1));
    TimerMvmtSatFlow[t][2] = m.lanesT > 0 ? (float(m.lanesT - 1) * fluT + (1 - PR) * fR) * sT * fpbT : 0;
    TimerMvmtSatFlow[t][3] = PR * fR * sT;
    TimerPortionRightsOutsideLane[t] = PR;
    const float through = sT * fluT;
    LayOutSharedLanes(m, {0, PR, m.vT + m.vR, 0, PR > 0 ? through : through * fpbT, sT * fR, through * fpbT}, Layout::Refresh);
}

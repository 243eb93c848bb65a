#include "SignalizedEngine.h"

// The layouts that a timer's lanes can have, numbered as the results report them.
//
//   case   left turn                   right turn      case   left turn            right turn
//   1      own lane, Pr/Pm             -               8      shares, permitted    shares
//   2      own lane, protected         -               9      own lane, split      own lane
//   3      -                           own lane        10     own lane, split      shares
//   4      -                           shares          11     shares, split        own lane
//   5      own lane, permitted         own lane        12     shares, split        shares
//   6      own lane, permitted         shares          13     shares, Pr/Pm        own lane
//   7      shares, permitted           own lane        14     shares, Pr/Pm        shares
static int LaneCase(const TimerMovements& m) {
    const auto fourLayouts = [&](int ownBoth) {
        if (m.lanesL > 0 && m.lanesR > 0) return ownBoth;
        if (m.lanesT <= 0 || m.lanesL < 0 || m.lanesR < 0) return 0;
        if (m.lanesL > 0) return ownBoth + 1;
        return m.lanesR > 0 ? ownBoth + 2 : ownBoth + 3;
    };
    switch (m.mode) {
    case LeftMode::ProtectedPermitted: return m.lanesL >= 1 ? 1 : 0;
    case LeftMode::Protected: return m.lanesL >= 1 ? 2 : 0;
    case LeftMode::Permitted: return fourLayouts(5);
    case LeftMode::Split: return fourLayouts(9);
    case LeftMode::None:
        if (m.shared == 0) return m.lanesR >= 1 ? 3 : m.lanesR == 0 ? 4 : 0;
        if (m.shared < 0 || m.lanesL != 0) return 0;
        return m.lanesT <= 0 || m.lanesR < 0 ? 0 : m.lanesR > 0 ? 13 : 14;
    case LeftMode::Unknown: break;
    }
    return 0;
}

void SignalizedEngine::FormLaneGroups() {
    ForgetLaneGroups();
    StartWithLongestGreens();
    EstimateServiceTimes();
    for (int timer = 1; timer <= 8; ++timer)
        if (const TimerMovements m = MovementsOf(timer); m.HasLanes()) FormLaneGroups(m);
    ProtectedRightTurnFlows();

    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const int movement = TimerPhaseAssign[timer][slot];
            float served = 0;
            if (movement > 0 && TimerGroupVolume[timer][slot] > 0) {
                const float v = IntVolumeN[movement];
                served = std::min(CycleLength, (CycleLength - EffectiveGreen(timer, movement)) * v /
                                                   std::max(1.0f, TimerMvmtSatFlow[timer][slot] - v));
            }
            TimerQueServeTime[timer][slot] = TimerQueClearTime[timer][slot] = served;
        }
}

// What the last period or call found for a lane group that this one lacks must not count again.
void SignalizedEngine::ForgetLaneGroups() {
    std::fill(std::begin(IntCapacityN), std::end(IntCapacityN), 0.0f);
    std::copy(std::begin(GivenParkBusFactorN), std::end(GivenParkBusFactorN), IntParkBusSatFlowAdjN);
    for (auto* results :
         {&TimerGreenExtension, &TimerProbOfPhaseCall, &TimerProbMaxOut, &TimerPermQueServeTime, &TimerQueServeTimeBeforeBlk,
          &TimerGdiffSatFlow, &TimerSharedSatFlowS_in, &TimerSharedSatFlowS_out, &TimerSharedSatFlowS_in_prot, &TimerPermSatFlow})
        std::fill(std::begin(*results), std::end(*results), 0.0f);
    for (int timer = 1; timer <= 8; ++timer) {
        TimerQueClearTime[timer][0] = 0;
        for (int slot = 1; slot <= 3; ++slot) {
            TimerGroupAssignedLanes[timer][slot] = "";
            TimerGroupLanes[timer][slot] = 0;
            for (auto* results : {&TimerGroupSatFlow, &TimerGroupVolume, &TimerGroupUniformDelay, &TimerGroupUniformQueue,
                                  &TimerGroupCapacity, &TimerGroupAvailCapacity, &TimerGroupStopRate})
                (*results)[timer][slot] = 0;
        }
    }
}

void SignalizedEngine::StartWithLongestGreens() {
    for (int timer = 1; timer <= 8; ++timer) {
        const int phase = TimerPhaseAssign[timer][0];
        if (PhaseMaxGreenN[phase] > 0) {
            TimerDuration[timer] = PhaseMaxGreenN[phase] + PhaseIntergreenN[phase];
            TimerIntergreen[timer] = PhaseIntergreenN[phase];
        } else {
            std::fill(std::begin(TimerPhaseAssign[timer]), std::end(TimerPhaseAssign[timer]), 0);
            TimerDuration[timer] = TimerIntergreen[timer] = 0;
        }
    }
    // Both rings reach a barrier together.
    for (const int timer : {2, 4}) {
        float &a = TimerIntergreen[timer], &b = TimerIntergreen[timer + 4];
        if (a > 0.001f && b > 0.001f) a = b = std::max(a, b);
    }
}

void SignalizedEngine::EstimateServiceTimes() {
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const int movement = TimerPhaseAssign[timer][slot];
            if (movement <= 0) continue;
            const int lanes = IntLanesN[movement];
            const float satFlow = lanes > 0 ? float(lanes) * IntSatFlowN[movement] : SatFlowRate;
            const float v = IntVolumeN[movement];
            TimerQueServeTime[timer][slot] = TimerQueClearTime[timer][slot] =
                (CycleLength - EffectiveGreen(timer, movement)) * v / std::max(1.0f, satFlow - v);
        }
}

void SignalizedEngine::FormLaneGroups(const TimerMovements& m) {
    const int t = m.timer;
    const float EL = LeftTurnEquivalency, ER = RightTurnEquivalency, C = CycleLength;
    const float sL = IntSatFlowN[m.L], sT = IntSatFlowN[m.T], sR = IntSatFlowN[m.R];
    const float fluL = IntLaneUseFactorN[m.L], fluT = IntLaneUseFactorN[m.T], fluR = IntLaneUseFactorN[m.R];
    const float(&fpb)[19] = IntParkBusSatFlowAdjN;

    const OpposingTraffic opposing = OpposingMovements(t, m.L);
    const float extension = IntEndUseN[m.L];
    const float permittedGreen = EffectiveGreenOf(opposing.ownThroughTimer, IntStartUpLostTimeN[m.L], extension);
    TimerPermEffGreen[t] = permittedGreen;
    const float unblocked = PermittedServiceTime(t, opposing.throughTimer, opposing.ownThroughTimer, extension);
    TimerPermL1_LT[t] = IntStartUpLostTimeN[m.L];
    TimerPermEU_LT[t] = extension;
    if (m.L > 0) IntLaneGradeHVAreaFactorsN[m.L] = Ratio(sL, SatFlowRate);

    const auto setThroughAndRightCapacity = [&] {
        IntCapacityN[m.T] = Ratio(EffectiveGreen(t, m.T), C) * TimerMvmtSatFlow[t][2];
        IntCapacityN[m.R] = Ratio(EffectiveGreen(t, m.R), C) * TimerMvmtSatFlow[t][3];
    };
    const int laneCase = LaneCase(m);
    if (laneCase == 0) {
        const bool shares = m.mode == LeftMode::None && m.shared > 0;
        if (m.mode == LeftMode::Permitted || m.mode == LeftMode::Split || shares) setThroughAndRightCapacity();
        return;
    }
    caseNo[t] = float(laneCase);

    const bool split = laneCase >= 9 && laneCase <= 12, protectedPermitted = laneCase >= 13;
    const bool ownLeft = laneCase <= 2 || laneCase == 5 || laneCase == 6 || laneCase == 9 || laneCase == 10;
    const bool sharedLeft = laneCase == 7 || laneCase == 8 || laneCase >= 11;
    const bool ownRight = laneCase >= 3 && laneCase % 2 == 1, sharedRight = laneCase >= 4 && laneCase % 2 == 0;

    // Turns spread over the lanes so that each lane carries the same share of the flow.
    const float sharedVolume = m.vT + (sharedLeft ? m.vL : 0) + (sharedRight ? m.vR : 0);
    const auto shareInLane = [&](float v) { return std::min(1.0f, v / (sharedVolume + 0.0001f) * float(m.lanesT)); };
    const float PL = sharedLeft ? shareInLane(m.vL) : 0, PR = sharedRight ? shareInLane(m.vR) : 0;
    if (ownLeft || sharedLeft) TimerPortionLeftsInsideLane[t] = sharedLeft ? PL : 1;
    if (ownRight || sharedRight) TimerPortionRightsOutsideLane[t] = sharedRight ? PR : 1;
    SetParkingBusFactors(m, laneCase, PL, PR, opposing.approachFlow);

    const bool permitted = laneCase == 1 || (laneCase >= 5 && laneCase <= 8) || protectedPermitted;
    const float permittedFlow = PermittedLeftSatFlow(opposing.flow);
    float protectedGreen = 0; // of a left turn that shares the through lanes
    if (permitted) {
        TimerPermSatFlow[t] = ownLeft ? IntLaneGradeHVAreaFactorsN[m.L] * permittedFlow * fluL : permittedFlow;
        TimerPermServeTime[t] = unblocked;
    }
    if (protectedPermitted) {
        TimerDuration[m.shared] = PhaseMinGreenN[TimerPhaseAssign[m.shared][0]] + TimerIntergreen[m.shared];
        protectedGreen = GreenFor(m.shared, m.L);
        TimerPermEffGreen[t] = std::max(0.0f, permittedGreen - protectedGreen);
    }
    if (permitted && sharedLeft) TimerTimeToFirstBlk[t] = TimerQueServeTimeBeforeBlk[t] = 0;
    if (laneCase == 1) TimerPermQueServeTime[t] = 0;

    // Lanes of one movement
    float(&satFlow)[4] = TimerMvmtSatFlow[t];
    if (ownLeft) {
        float perLane = sL / EL * fluL * (split ? fpb[m.L] : 1);
        if (laneCase == 5 || laneCase == 6) perLane = TimerPermSatFlow[t];
        satFlow[1] = float(m.lanesL) * perLane;
        SetLaneGroup(t, 1, laneCase == 1 ? "(Pr/Pm)" : laneCase == 2 ? "(Prot)" : " ", perLane, m.lanesL, m.vL, Layout::Form);
    }
    if (ownRight) {
        const float perLane = sR / ER * fpb[m.R] * fluR;
        satFlow[3] = float(m.lanesR) * perLane;
        SetLaneGroup(t, 3, "R", perLane, m.lanesR, m.vR, Layout::Form);
    }
    if (ownRight && !sharedLeft) {
        satFlow[2] = float(m.lanesT) * sT * fluT;
        if (m.lanesT > 0) SetLaneGroup(t, 2, "T", sT * fluT, m.lanesT, m.vT, Layout::Form);
    }

    // Lanes that turns share with the through movement
    if (sharedLeft || sharedRight) {
        const float rights = PR * (ER - 1);
        const bool oneLaneForAll = sharedLeft && sharedRight && m.lanesT <= 1;
        const float otherTurn = oneLaneForAll ? rights : 0;
        const float permittedFactor = 1 / (1 + PL * (SatFlowRate / permittedFlow - 1) + otherTurn);
        const float protectedFactor = 1 / (1 + PL * (EL - 1) + otherTurn);
        float fL = split ? protectedFactor * fpb[m.L] : permittedFactor;
        if (protectedPermitted)
            fL = (unblocked * permittedFactor + protectedGreen * protectedFactor) / (unblocked + protectedGreen + 0.0001f);
        if (oneLaneForAll) fL *= fpb[m.T] * fpb[m.R];
        const float fR = oneLaneForAll ? fL : fpb[m.R] / (1 + rights);

        if (sharedLeft) satFlow[1] = fL * PL * sT;
        if (sharedRight) satFlow[3] = fR * PR * sT;
        if (oneLaneForAll) {
            satFlow[2] = (1 - PL - PR) * fL * sT;
        } else if (m.lanesT > 0) {
            const float apart = float(m.lanesT - int(sharedLeft) - int(sharedRight)) * fluT;
            const float together = (sharedLeft ? (1 - PL) * fL : 0) + (sharedRight ? (1 - PR) * fR : 0);
            satFlow[2] = (apart + together) * sT * (sharedRight || laneCase == 11 ? fpb[m.T] : 1);
        } else {
            satFlow[2] = 0;
        }

        const bool noParking = laneCase == 7 || laneCase == 13; // the right turn's own lane takes parking and buses
        float through = sT * fluT;
        if (PL > 0 ? PR <= 0 && sharedRight && sharedLeft : PR > 0 ? laneCase == 12 : !noParking) through *= fpb[m.T];
        LayOutSharedLanes(m, {PL, PR, sharedVolume, sT * fL, through, sT * fR, noParking ? sT : fpb[m.T] * sT}, Layout::Form);
    }

    // First capacities; the queue polygons replace them.
    const float green = EffectiveGreen(t, m.L), sneakers = 3600 * Sneakers, sharedSneakers = (PL + 1) * 3600;
    float& capacity = IntCapacityN[m.L];
    switch (laneCase) {
    case 1: capacity = Ratio((sL / EL * fluL * green + TimerPermSatFlow[t] * unblocked + sneakers) * float(m.lanesL), C); break;
    case 5:
    case 6: capacity = Ratio((unblocked * TimerPermSatFlow[t] + sneakers) * float(m.lanesL), C); break;
    case 7:
    case 8:
        if (PL > 0) capacity = Ratio(satFlow[1] * unblocked + sharedSneakers, C);
        break;
    case 13:
    case 14: capacity = Ratio((unblocked + protectedGreen) * satFlow[1] + sharedSneakers, C); break;
    case 3:
    case 4: break;
    default: capacity = Ratio(green, C) * satFlow[1];
    }
    if (laneCase > 2) setThroughAndRightCapacity();
}

// Buses and parking weigh on the lane beside the kerb that they use.
void SignalizedEngine::SetParkingBusFactors(const TimerMovements& m, int laneCase, float PL, float PR,
                                            float opposingApproachFlow) {
    float(&factor)[19] = IntParkBusSatFlowAdjN;
    const float lanesL = float(m.lanesL), lanesT = float(m.lanesT), lanesR = float(m.lanesR);
    const bool unopposed = opposingApproachFlow < 0.001f; // a one-way street, where the left kerb counts too
    const auto besideShare = [&](bool leftsTakeOne) { return leftsTakeOne ? lanesT - 1 : lanesT; };
    if (laneCase >= 3 && laneCase % 2 == 1) factor[m.R] = ParkingBusFactor(lanesR, m.R);

    switch (laneCase) {
    case 4:
    case 6:
    case 10:
        if (PR > 0)
            factor[m.R] = ParkingBusFactor(1, m.R);
        else
            factor[m.T] = ParkingBusFactor(lanesT, m.R);
        break;
    case 8:
    case 14:
        if (PR > 0)
            factor[m.R] = ParkingBusFactor(1, m.R);
        else
            factor[m.T] = ParkingBusFactor(besideShare(PL > 0 && m.lanesT > 1), m.R);
        break;
    case 11:
        if (!unopposed) break;
        if (PL > 0)
            factor[m.L] = ParkingBusFactor(1, m.L);
        else
            factor[m.T] = ParkingBusFactor(lanesT, m.L);
        break;
    case 12:
        if (!unopposed) {
            if (PR > 0)
                factor[m.R] = ParkingBusFactor(1, m.R);
            else
                factor[m.T] = ParkingBusFactor(besideShare(PL > 0 && m.lanesT >= 2), m.R);
        } else if (m.lanesT > 1 && (PL > 0 || PR > 0)) {
            if (PL > 0) factor[m.L] = ParkingBusFactor(1, m.L);
            if (PR > 0) factor[m.R] = ParkingBusFactor(1, m.R);
            if (PL <= 0 || PR <= 0) factor[m.T] = ParkingBusFactor(lanesT - 1, m.R);
        } else {
            factor[m.T] = ParkingBusFactor(lanesT, m.R, m.L);
        }
        break;
    default: break;
    }
    if ((laneCase == 9 || laneCase == 10) && unopposed) factor[m.L] = ParkingBusFactor(lanesL, m.L);
}

void SignalizedEngine::SetLaneGroup(int timer, int slot, std::string_view label, float satFlow, int lanes, float volume,
                                    Layout kind) {
    TimerGroupSatFlow[timer][slot] = satFlow;
    TimerGroupVolume[timer][slot] = volume;
    if (kind == Layout::Refresh) return;
    TimerGroupAssignedLanes[timer][slot] = label;
    TimerGroupLanes[timer][slot] = lanes;
}

void SignalizedEngine::LayOutSharedLanes(const TimerMovements& m, const SharedLaneLayout& lanes, Layout kind) {
    const bool lefts = lanes.shareL > 0, rights = lanes.shareR > 0;
    const auto set = [&](int slot, std::string_view label, float satFlow, int count, float volume) {
        SetLaneGroup(m.timer, slot, label, satFlow, count, volume, kind);
    };
    if (m.lanesT <= 1) {
        if (lefts)
            set(1, rights ? "L+T+R" : "L+T", lanes.satLeft, 1, lanes.volume);
        else if (rights)
            set(3, "T+R", lanes.satRight, 1, lanes.volume);
        else
            set(2, "T", lanes.satOnly, m.lanesT, lanes.volume);
        return;
    }
    const float withLefts = lefts ? m.vL / lanes.shareL : 0, withRights = rights ? m.vR / lanes.shareR : 0;
    const int apart = m.lanesT - int(lefts) - int(rights);
    if (lefts) set(1, "L+T", lanes.satLeft, 1, withLefts);
    if (apart > 0) set(2, "T", lanes.satThrough, apart, lanes.volume - withLefts - withRights);
    if (rights) set(3, "T+R", lanes.satRight, 1, withRights);
}

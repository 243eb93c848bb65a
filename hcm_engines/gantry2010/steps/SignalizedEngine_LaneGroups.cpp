#include "SignalizedEngine.h"

namespace {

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
int LaneCase(const TimerMovements& m) {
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
        if (m.lanesR < 0) return 0;
        if (m.shared == 0) return m.lanesR > 0 ? 3 : 4;
        if (m.shared < 0 || m.lanesL != 0 || m.lanesT <= 0) return 0;
        return m.lanesR > 0 ? 13 : 14;
    case LeftMode::Unknown: break;
    }
    return 0;
}

// Forms the lane groups of one timer: who uses which lanes, what the lanes discharge, and a first
// capacity.
class LaneGroupsOfTimer {
public:
    LaneGroupsOfTimer(SignalizedEngine& engine, const TimerMovements& movements)
        : e(engine), m(movements), t(m.timer), laneCase(LaneCase(m)),
          opposing(e.OpposingMovements(t, m.L)) {}

    void Form() {
        SetPermittedGreen();
        if (laneCase == 0) return SetCapacitiesWithoutLayout();
        e.caseNo[t] = float(laneCase);
        SpreadTurns();
        SetParkingBusFactors();
        SetLeftTurnService();
        FormOwnLanes();
        if (sharedLeft || sharedRight) FormSharedLanes();
        SetFirstCapacities();
    }

private:
    void SetPermittedGreen();
    void SpreadTurns();
    void SetParkingBusFactors();
    void SetLeftTurnService();
    void FormOwnLanes();
    void FormSharedLanes();
    void SetFirstCapacities();
    void SetCapacitiesWithoutLayout();
    void SetThroughAndRightCapacity();

    SignalizedEngine& e;
    const TimerMovements m;
    const int t, laneCase;
    const OpposingTraffic opposing;

    const bool split = laneCase >= 9 && laneCase <= 12, protectedPermitted = laneCase >= 13;
    const bool ownLeft = laneCase == 1 || laneCase == 2 || laneCase == 5 || laneCase == 6 ||
                         laneCase == 9 || laneCase == 10;
    const bool sharedLeft = laneCase == 7 || laneCase == 8 || laneCase >= 11;
    const bool ownRight = laneCase >= 3 && laneCase % 2 == 1,
               sharedRight = laneCase >= 4 && laneCase % 2 == 0;

    float PL = 0, PR = 0;     // share of turns in the shared lanes
    float sharedVolume = 0;   // veh/h in the through lanes
    float unblocked = 0;      // s, permitted green after the opposing queue
    float protectedGreen = 0; // s, of a left turn that shares the through lanes
    float permittedFlow = 0;  // veh/h
};

void LaneGroupsOfTimer::SetPermittedGreen() {
    const float lost = e.IntStartUpLostTimeN[m.L], extension = e.IntEndUseN[m.L];
    e.TimerPermEffGreen[t] = e.EffectiveGreenOf(opposing.ownThroughTimer, lost, extension);
    unblocked =
        e.PermittedServiceTime(t, opposing.throughTimer, opposing.ownThroughTimer, extension);
    e.TimerPermL1_LT[t] = lost;
    e.TimerPermEU_LT[t] = extension;
    if (m.L > 0) e.IntLaneGradeHVAreaFactorsN[m.L] = Ratio(e.IntSatFlowN[m.L], e.SatFlowRate);
}

// Each lane starts with the same share of the flow; the iterations balance them.
void LaneGroupsOfTimer::SpreadTurns() {
    sharedVolume = m.vT + (sharedLeft ? m.vL : 0) + (sharedRight ? m.vR : 0);
    const auto shareInLane = [&](float v) {
        return std::min(1.0f, v / (sharedVolume + 0.0001f) * float(m.lanesT));
    };
    if (sharedLeft) PL = shareInLane(m.vL);
    if (sharedRight) PR = shareInLane(m.vR);
    if (ownLeft || sharedLeft) e.TimerPortionLeftsInsideLane[t] = sharedLeft ? PL : 1;
    if (ownRight || sharedRight) e.TimerPortionRightsOutsideLane[t] = sharedRight ? PR : 1;
}

// Buses and parking weigh on the lane beside the kerb that they use.
void LaneGroupsOfTimer::SetParkingBusFactors() {
    float(&factor)[19] = e.IntParkBusSatFlowAdjN;
    const float lanesL = float(m.lanesL), lanesT = float(m.lanesT), lanesR = float(m.lanesR);
    // a one-way street, where the left kerb counts too
    const bool unopposed = opposing.approachFlow < 0.001f;
    const auto besideShare = [&](bool leftsTakeOne) { return leftsTakeOne ? lanesT - 1 : lanesT; };
    if (laneCase >= 3 && laneCase % 2 == 1) factor[m.R] = e.ParkingBusFactor(lanesR, m.R);

    switch (laneCase) {
    case 4:
    case 6:
    case 10:
        if (PR > 0)
            factor[m.R] = e.ParkingBusFactor(1, m.R);
        else
            factor[m.T] = e.ParkingBusFactor(lanesT, m.R);
        break;
    case 8:
    case 14:
        if (PR > 0)
            factor[m.R] = e.ParkingBusFactor(1, m.R);
        else
            factor[m.T] = e.ParkingBusFactor(besideShare(PL > 0 && m.lanesT > 1), m.R);
        break;
    case 11:
        if (!unopposed) break;
        if (PL > 0)
            factor[m.L] = e.ParkingBusFactor(1, m.L);
        else
            factor[m.T] = e.ParkingBusFactor(lanesT, m.L);
        break;
    case 12:
        if (!unopposed) {
            if (PR > 0)
                factor[m.R] = e.ParkingBusFactor(1, m.R);
            else
                factor[m.T] = e.ParkingBusFactor(besideShare(PL > 0 && m.lanesT >= 2), m.R);
        } else if (m.lanesT > 1 && (PL > 0 || PR > 0)) {
            if (PL > 0) factor[m.L] = e.ParkingBusFactor(1, m.L);
            if (PR > 0) factor[m.R] = e.ParkingBusFactor(1, m.R);
            if (PL <= 0 || PR <= 0) factor[m.T] = e.ParkingBusFactor(lanesT - 1, m.R);
        } else {
            factor[m.T] = e.ParkingBusFactor(lanesT, m.R, m.L);
        }
        break;
    default: break;
    }
    if ((laneCase == 9 || laneCase == 10) && unopposed)
        factor[m.L] = e.ParkingBusFactor(lanesL, m.L);
}

void LaneGroupsOfTimer::SetLeftTurnService() {
    permittedFlow = e.PermittedLeftSatFlow(opposing.flow);
    if (protectedPermitted) {
        e.TimerDuration[m.shared] =
            e.PhaseMinGreenN[e.TimerPhaseAssign[m.shared][0]] + e.TimerIntergreen[m.shared];
        protectedGreen = e.GreenFor(m.shared, m.L);
        e.TimerPermEffGreen[t] = std::max(0.0f, e.TimerPermEffGreen[t] - protectedGreen);
    }
    if (laneCase == 2 || split || !(ownLeft || sharedLeft)) return;
    e.TimerPermServeTime[t] = unblocked;
    e.TimerPermSatFlow[t] =
        ownLeft ? e.IntLaneGradeHVAreaFactorsN[m.L] * permittedFlow * e.IntLaneUseFactorN[m.L]
                : permittedFlow;
    if (sharedLeft) e.TimerTimeToFirstBlk[t] = 0;
}

void LaneGroupsOfTimer::FormOwnLanes() {
    float(&satFlow)[4] = e.TimerMvmtSatFlow[t];
    const float(&parkBus)[19] = e.IntParkBusSatFlowAdjN;
    const auto form = [&](int slot, std::string_view label, float perLane, int lanes,
                          float volume) {
        satFlow[slot] = float(lanes) * perLane;
        if (lanes > 0) e.SetLaneGroup(t, slot, label, perLane, lanes, volume, Layout::Form);
    };
    if (ownLeft) {
        const float kerb = split ? parkBus[m.L] : 1;
        const float perLane =
            laneCase == 5 || laneCase == 6
                ? e.TimerPermSatFlow[t]
                : e.IntSatFlowN[m.L] / e.LeftTurnEquivalency * e.IntLaneUseFactorN[m.L] * kerb;
        std::string_view label = " ";
        if (laneCase == 1) label = "(Pr/Pm)";
        if (laneCase == 2) label = "(Prot)";
        form(1, label, perLane, m.lanesL, m.vL);
    }
    if (ownRight) {
        form(3, "R",
             e.IntSatFlowN[m.R] / e.RightTurnEquivalency * parkBus[m.R] * e.IntLaneUseFactorN[m.R],
             m.lanesR, m.vR);
        if (!sharedLeft)
            form(2, "T", e.IntSatFlowN[m.T] * e.IntLaneUseFactorN[m.T], m.lanesT, m.vT);
    }
}

void LaneGroupsOfTimer::FormSharedLanes() {
    const float(&parkBus)[19] = e.IntParkBusSatFlowAdjN;
    const float sT = e.IntSatFlowN[m.T], laneUse = e.IntLaneUseFactorN[m.T], kerb = parkBus[m.T];
    const bool oneLaneForAll = sharedLeft && sharedRight && m.lanesT <= 1;

    // What turns leave of a lane's flow
    const float rights = PR * (e.RightTurnEquivalency - 1), otherTurn = oneLaneForAll ? rights : 0;
    const float permitted = 1 / (1 + PL * (e.SatFlowRate / permittedFlow - 1) + otherTurn);
    const float protectedToo = 1 / (1 + PL * (e.LeftTurnEquivalency - 1) + otherTurn);
    float fL = split ? protectedToo * parkBus[m.L] : permitted;
    if (protectedPermitted)
        fL = (unblocked * permitted + protectedGreen * protectedToo) /
             (unblocked + protectedGreen + 0.0001f);
    if (oneLaneForAll) fL *= kerb * parkBus[m.R];
    const float fR = oneLaneForAll ? fL : parkBus[m.R] / (1 + rights);

    float(&satFlow)[4] = e.TimerMvmtSatFlow[t];
    if (sharedLeft) satFlow[1] = fL * PL * sT;
    if (sharedRight) satFlow[3] = fR * PR * sT;
    if (oneLaneForAll) {
        satFlow[2] = (1 - PL - PR) * fL * sT;
    } else {
        const float apart = float(m.lanesT - int(sharedLeft) - int(sharedRight)) * laneUse;
        const float together = (sharedLeft ? (1 - PL) * fL : 0) + (sharedRight ? (1 - PR) * fR : 0);
        const float kerbOfThrough = sharedRight || laneCase == 11 ? kerb : 1;
        satFlow[2] = m.lanesT > 0 ? (apart + together) * sT * kerbOfThrough : 0;
    }

    // Beside a right turn with its own lane, buses and parking are that lane's affair; else they
    // weigh on the through lanes unless a shared lane bears them.
    const bool kerbIsFree = laneCase == 7 || laneCase == 13;
    bool throughBears = !kerbIsFree;
    if (PL > 0)
        throughBears = PR <= 0 && sharedRight;
    else if (PR > 0)
        throughBears = laneCase == 12;
    e.LayOutSharedLanes(m,
                        {PL, PR, sharedVolume, sT * fL, sT * laneUse * (throughBears ? kerb : 1),
                         sT * fR, kerbIsFree ? sT : kerb * sT},
                        Layout::Form);
}

// The queue polygons replace these.
void LaneGroupsOfTimer::SetFirstCapacities() {
    const float C = e.CycleLength, green = e.EffectiveGreen(t, m.L),
                left = e.TimerMvmtSatFlow[t][1];
    const float permitted = e.TimerPermSatFlow[t] * unblocked + 3600 * e.Sneakers,
                sharedSneakers = (PL + 1) * 3600;
    float& capacity = e.IntCapacityN[m.L];
    if (laneCase == 1)
        capacity = Ratio(left * green + permitted * float(m.lanesL), C);
    else if (laneCase == 5 || laneCase == 6)
        capacity = Ratio(permitted * float(m.lanesL), C);
    else if (laneCase == 2 || split)
        capacity = Ratio(green, C) * left;
    else if (protectedPermitted)
        capacity = Ratio((unblocked + protectedGreen) * left + sharedSneakers, C);
    else if (sharedLeft && PL > 0)
        capacity = Ratio(left * unblocked + sharedSneakers, C);
    if (laneCase > 2) SetThroughAndRightCapacity();
}

void LaneGroupsOfTimer::SetCapacitiesWithoutLayout() {
    const bool shares = m.mode == LeftMode::None && m.shared > 0;
    if (m.mode == LeftMode::Permitted || m.mode == LeftMode::Split || shares)
        SetThroughAndRightCapacity();
}

void LaneGroupsOfTimer::SetThroughAndRightCapacity() {
    e.IntCapacityN[m.T] = Ratio(e.EffectiveGreen(t, m.T), e.CycleLength) * e.TimerMvmtSatFlow[t][2];
    e.IntCapacityN[m.R] = Ratio(e.EffectiveGreen(t, m.R), e.CycleLength) * e.TimerMvmtSatFlow[t][3];
}

} // namespace

void SignalizedEngine::FormLaneGroups() {
    ForgetLaneGroups();
    StartWithLongestGreens();
    EstimateServiceTimes();
    for (int timer = 1; timer <= 8; ++timer)
        if (const TimerMovements m = MovementsOf(timer); m.HasLanes())
            LaneGroupsOfTimer(*this, m).Form();
    ProtectedRightTurnFlows();

    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const int movement = TimerPhaseAssign[timer][slot];
            float served = 0;
            if (movement > 0 && TimerGroupVolume[timer][slot] > 0) {
                const float v = IntVolumeN[movement];
                served =
                    std::min(CycleLength, (CycleLength - EffectiveGreen(timer, movement)) * v /
                                              std::max(1.0f, TimerMvmtSatFlow[timer][slot] - v));
            }
            TimerQueServeTime[timer][slot] = TimerQueClearTime[timer][slot] = served;
        }
}

// What the last period or call found for a lane group that this one lacks must not count again.
void SignalizedEngine::ForgetLaneGroups() {
    std::fill(std::begin(IntCapacityN), std::end(IntCapacityN), 0.0f);
    for (auto* results :
         {&TimerGreenExtension, &TimerProbOfPhaseCall, &TimerProbMaxOut, &TimerPermQueServeTime,
          &TimerQueServeTimeBeforeBlk, &TimerGdiffSatFlow, &TimerSharedSatFlowS_in,
          &TimerSharedSatFlowS_out, &TimerSharedSatFlowS_in_prot, &TimerPermSatFlow})
        std::fill(std::begin(*results), std::end(*results), 0.0f);
    for (int timer = 1; timer <= 8; ++timer) {
        TimerQueClearTime[timer][0] = 0;
        for (int slot = 1; slot <= 3; ++slot) {
            TimerGroupAssignedLanes[timer][slot] = "";
            TimerGroupLanes[timer][slot] = 0;
            for (auto* results : {&TimerGroupSatFlow, &TimerGroupVolume, &TimerGroupUniformDelay,
                                  &TimerGroupUniformQueue, &TimerGroupCapacity,
                                  &TimerGroupAvailCapacity, &TimerGroupStopRate})
                (*results)[timer][slot] = 0;
        }
    }
}

void SignalizedEngine::StartWithLongestGreens() {
    std::fill(std::begin(CalledCycles), std::end(CalledCycles), 1.0f);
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

void SignalizedEngine::SetLaneGroup(int timer, int slot, std::string_view label, float satFlow,
                                    int lanes, float volume, Layout kind) {
    TimerGroupSatFlow[timer][slot] = satFlow;
    TimerGroupVolume[timer][slot] = volume;
    if (kind == Layout::Refresh) return;
    TimerGroupAssignedLanes[timer][slot] = label;
    TimerGroupLanes[timer][slot] = lanes;
}

void SignalizedEngine::LayOutSharedLanes(const TimerMovements& m, const SharedLaneLayout& lanes,
                                         Layout kind) {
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
    const float withLefts = lefts ? m.vL / lanes.shareL : 0,
                withRights = rights ? m.vR / lanes.shareR : 0;
    const int apart = m.lanesT - int(lefts) - int(rights);
    if (lefts) set(1, "L+T", lanes.satLeft, 1, withLefts);
    if (apart > 0) set(2, "T", lanes.satThrough, apart, lanes.volume - withLefts - withRights);
    if (rights) set(3, "T+R", lanes.satRight, 1, withRights);
}

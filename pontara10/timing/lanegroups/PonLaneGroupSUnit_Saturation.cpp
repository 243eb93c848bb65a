// Lane groups: saturation flows, and what turning vehicles take from them.
#include "PathsMeet.h"
#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "PonReportRows.h"
#include "PonTIAVolumes.h"
#include <algorithm>
#include <cmath>

// ---- the phases of a movement that has none ----

namespace {

// The lane group next to this one, on the side of the main movement, that has phases; else that of
// the main movement.
const TCLaneGroup* PhasedNeighbour(const TCApproach& approach, int movement) {
    const int prime = approach.FindPrimeDirection(), step = prime < movement ? 1 : -1;
    const TCLaneGroup* nearest = approach.GetLaneGroup(prime);
    for (int m = prime; m != movement; m += step)
        if (const TCLaneGroup* group = approach.GetLaneGroup(m);
            group &&
            (!group->PhaseBlockIsEmpty(SIM_PROTECTED) || !group->PhaseBlockIsEmpty(SIM_PERMITTED)))
            nearest = group;
    return nearest;
}

// By the phases of those who drive straight on; before there are any, as the user has chosen it.
bool MainStreetIsEastWest(const TCNode& node) {
    bool isEastWest = node.Plan()->mTimePlanMainStreetOrientation == 1;
    for (int d = 1; d <= 9; ++d) {
        const TCLaneGroup* through =
            node.GetAdjacentNodeId(d) > 0 ? node.GetLG(d, LN_THRU) : nullptr;
        const int phase = through ? node.GetMovementPhaseId(1, d, SIM_THRU_MOVEMENT) : 0;
        if (phase != 0 && (through->PhaseId(SIM_PROTECTED, 0) == phase ||
                           through->PhaseId(SIM_PERMITTED, 0) == phase))
            return true;
        if (through && !(through->PhaseBlockIsEmpty(SIM_PROTECTED) &&
                         through->PhaseBlockIsEmpty(SIM_PERMITTED)))
            isEastWest = false;
    }
    return isEastWest;
}

// Whether a right turn is protected besides, as with the cross street's left turn, which it doesn't
// meet; that is no green of its own.
bool RunsBeside(const TSLaneGroup& right, const TSLaneGroup& group) {
    return right.mLaneGroupDirection >= LN_RIGHT_TURN &&
           right.LaneGroupApproach().FindPrimeDirection() != right.mLaneGroupDirection &&
           !PathsMeet(right, group);
}

// The one in which turns of its approach wait already, unless it is a left turn's or another leg
// has it; else the template's.
int PhaseOfItsOwn(const TSLaneGroup& group, int templatePhase) {
    const auto isFree = [&group](int phase) {
        bool free = true;
        ForEachLaneGroup(group.GetNode(), [&](const TSLaneGroup& other) {
            if (other.mLaneGroupApproachId != group.mLaneGroupApproachId)
                free = free && !other.HasPhase(phase, SIM_PERMITTED) &&
                       (RunsBeside(other, group) || !other.HasPhase(phase, SIM_PROTECTED));
        });
        return free;
    };
    for (const auto& turn : group.LaneGroupApproach().lngrps)
        if (const int phase = turn ? turn->PermPhases()[0] : 0;
            phase > 0 && IsEven(phase) && isFree(phase))
            return phase;
    return UsualOrFreePhase(*group.SPlan(), templatePhase, isFree);
}

} // namespace

void TSLaneGroup::SetControlPhaseIds() {
    const bool extendsOwnPhases = IsExtendDefault();
    mControlPhaseIds = {};
    const TCApproach& approach = LaneGroupApproach();
    const bool isPrime = approach.FindPrimeDirection() == mLaneGroupDirection;
    if (!isPrime)
        if (const TCLaneGroup* neighbour = PhasedNeighbour(approach, mLaneGroupDirection))
            mControlPhaseIds[SIM_PERMITTED] = neighbour->PhaseBlockIsEmpty(SIM_PROTECTED)
                                                  ? neighbour->PermPhases()
                                                  : neighbour->ProtPhases();
    if (PhaseBlockIsEmpty(SIM_PERMITTED)) {
        const int phase = GetNode().GetMovementPhaseId(MainStreetIsEastWest(GetNode()),
                                                       mLaneGroupApproachId, SIM_THRU_MOVEMENT);
        const bool runs =
            phase >= 1 && phase <= kMaxPhaseId && SPlan() && SPlan()->mTimePlanRings[phase] != 0;
        // it is the whole leg's, whichever of its movements comes first
        const TSLaneGroup* main = SLaneGroupSApproach().GetLG(approach.FindPrimeDirection());
        if (runs)
            mControlPhaseIds[isPrime ? SIM_PROTECTED : SIM_PERMITTED][0] =
                PhaseOfItsOwn(main ? *main : *this, phase);
    }
    if (extendsOwnPhases) SetExtendPhases();
}

// ---- saturation flows ----

namespace {

// More buses or parking than the lanes can bear leave nothing.
void SetComputed(SIM_Overridable& field, int value) {
    if (!IsOverridden(field)) field = OverridableRaw(std::max(value, 0));
}

int VolumeOf(const TCLaneGroup& group, int first, int last) {
    int volume = 0;
    for (int m = first; m <= last; ++m) volume += group.mAssignedSharedVolumes[m];
    return volume;
}

} // namespace

void TSLaneGroup::CalcAdjustedSat(int stage) {
    if (stage < 3) failureReported = false;
    Calculate([&] { FindSaturationFlows(stage == 3, stage == 1); });
}

void TSLaneGroup::FindSaturationFlows(bool hcm, bool estimated) {
    mLaneWidthFactor = CalcLaneWidthFactor();
    mHeavyVehFactor = CalcHeavyVehFactor();
    mApproachGradeFactor = CalcApproachGradeFactor();
    mParkingFactor = CalcParkingFactor();
    mBusBlockingFactor = CalcBusBlockingFactor();
    mAreaTypeFactor = CalcAreaTypeFactor();
    UpdateLaneUtilFactor();
    const double surroundings = mLaneWidthFactor * mApproachGradeFactor * mParkingFactor *
                                mBusBlockingFactor * mAreaTypeFactor;
    const double base =
        mLaneGroupLanesNumber * mIdealFlow * surroundings * mHeavyVehFactor * GetLaneUtilFactor();

    TSLaneGroup* leftGroup = nullptr;
    const double opposedLefts = AssignedLeftVolumeProportion(leftGroup);
    const int total = TotalAssignedLGVolume(), left = VolumeOf(*this, LN_U_TURN, LN_LEFT_TURN),
              right = VolumeOf(*this, LN_RIGHT_TURN, LN_RIGHT_TURN_2);

    const int rightLoss = LaneGroupApproach().ApproachLanesNumber() == 1 ? 135 : 150;
    SetComputed(mFfRT1000, right > 0 ? 1000 - MulDiv(rightLoss, right, total) : 1000);
    _gQ = 0;
    if (left > 0 || opposedLefts > 0) {
        SetComputed(mFfLT1000[SIM_PROTECTED],
                    left == total ? 950 : MulDiv(20000, total, 20 * total + left));
        double permitted = OverridableValue(mFfLT1000[SIM_PROTECTED]) / 1000.0;
        if (IsPermMovement())
            permitted =
                estimated ? estLeftFactor : CalcLeftFactor(nullptr, false, opposedLefts, hcm);
        SetComputed(mFfLT1000[SIM_PERMITTED], Round(1000 * permitted));
    } else {
        SetComputed(mFfLT1000[SIM_PROTECTED], 1000);
        SetComputed(mFfLT1000[SIM_PERMITTED], 1000);
    }
    Calc_PedBike(left > 0 ? DivChk(left, total) : 0, right > 0 ? DivChk(right, total) : 0, hcm);

    const auto flow = [&](SIM_ProtPermPhaseType kind, double pedestrians) {
        return Round(base / 1e6 * OverridableValue(mFfLT1000[kind]) * OverridableValue(mFfRT1000) *
                     pedestrians);
    };
    SetComputed(mSatFlowRateProt,
                flow(SIM_PROTECTED, mLaneGroupDirection >= LN_RIGHT_TURN ? 1 : FRPB));
    SetComputed(mSatFlowRatePerm, flow(SIM_PERMITTED, FRPB * FLPB));
    const double headway = mIdealFlow / 1900.0 * surroundings;
    SetComputed(mFheadwayFact, headway == 0 ? 100 : Round(130 / headway - 30));
}

// ---- left turns through the gaps of the opposing flow ----

static constexpr double kUnopposed = 0.95;

bool TSLaneGroup::GivesWay() const {
    TSLaneGroup* leftGroup = nullptr;
    return IsPermMovement() && (VolumeOf(*this, LN_U_TURN, LN_LEFT_TURN) > 0 ||
                                AssignedLeftVolumeProportion(leftGroup) > 0);
}

bool TSLaneGroup::WaitsForGaps() const {
    return !IsOverridden(mFfLT1000[SIM_PERMITTED]) && GivesWay();
}

double TSLaneGroup::EstimatedSharedLeftTurnFactor() const {
    const TSLaneGroup* opposing = OpposingGroup();
    if (!opposing) return kUnopposed;
    const int volume = Round(DivChk(GetTIAFutureVolume(opposing) * opposing->growthFactor,
                                    opposing->GetPeakHourFactor()));
    return std::max(kUnopposed * (900 - volume) / 900, 0.15);
}

namespace {

// The model of permitted left turns: they leave before an opposing vehicle has arrived (gf), wait
// for the opposing queue (gq) and use the gaps that remain (gu). Times are tenths of a second,
// volumes vehicles an hour.
struct PermittedLefts {
    int cycle = 0, anyGreen = 0, green = 0, opposingGreen = 0, lost = 0;
    int lanes = 0, opposingLanes = 0, opposingApproachLanes = 0;
    double volume = 0, share = 0, opposingVolume = 0, opposingLeftShare = 0;
    double leftsPerCycle = 0, opposingPerCycle = 0, opposingRedShare = 0;
    double gf = 0, gq = 0, gu = 0, n = 0;
    double el1 = 0, el2 = 0, pl = 0, fmin = 0, fm = 0, factor = 0;

    bool Exclusive() const { return share >= 1; }
    bool SingleOpposingLane() const { return opposingApproachLanes <= 1; }

    void FindTimeBeforeOpposing();
    double OpposingQueue(int lefts, int lostTime) const; // until it has left
    void Solve();
    void Report(SIM_ReportRows& rows, const std::string& movement) const;
};

// Through cars that one left turn is worth.
double PermittedLeftEquivalent(double opposingVolume, int laneUse, bool exclusive) {
    double volume = laneUse > 0 ? opposingVolume * 100 / laneUse : opposingVolume;
    if (volume == 0) volume = 1;
    const double followUp = exclusive ? 2.5 : 4.5;
    const double flow =
        volume * std::exp(-4.5 * volume / 3600) / (1 - std::exp(-followUp * volume / 3600));
    const double cars = 1900 / std::max(flow, 1e-6); // an endless stream leaves no gaps
    return exclusive ? cars : cars - 1;
}

void PermittedLefts::FindTimeBeforeOpposing() {
    if (Exclusive()) return;
    const double untilFirstLeft = lanes > 1 ? std::exp(-0.882 * std::pow(leftsPerCycle, 0.717))
                                            : std::exp(-0.860 * std::pow(leftsPerCycle, 0.629));
    gf = std::clamp<double>(anyGreen * untilFirstLeft - lost, 0, green);
}

double PermittedLefts::OpposingQueue(int lefts, int lostTime) const {
    if (lefts > 0 && SingleOpposingLane())
        return 10 * 4.943 * std::pow(opposingPerCycle, 0.762) * std::pow(opposingRedShare, 1.061) -
               lostTime;
    const double surplus = 0.5 - 10 * opposingPerCycle * (1 - opposingRedShare) / opposingGreen;
    return surplus <= 0.001 ? 2.0 * cycle
                            : 10 * opposingPerCycle * opposingRedShare / surplus - lostTime;
}

void PermittedLefts::Solve() {
    const double seconds = green / 10.0;
    gu = std::max(green - std::max(gq, gf), 0.0);
    if (Exclusive())
        pl = 1;
    else if (lanes <= 1)
        pl = share;
    else
        pl = share * (1 + (lanes - 1) * seconds / (gf / 10 + DivChk(gu, 10 * el1) + 4.24));
    if (green > 0) {
        fmin = 2 * (1 + pl) / seconds;
        fm = gu / green / (1 + pl * (el1 - 1)) + gf / green;
    }
    if (SingleOpposingLane()) { // lefts slip through behind left turns of the other side
        n = std::max(gq - gf, 0.0) / 20;
        if (opposingLeftShare > 0 && gq - gf > 0) {
            el2 = (1 - std::pow(1 - opposingLeftShare, n)) / opposingLeftShare;
            fm += (gq - gf) / green / (1 + pl * (el2 - 1));
        }
    }
    fm = std::min(std::max(std::min(fm, 1.0), fmin), 1.0);
    factor = !Exclusive() && lanes > 1 ? ((lanes - 1) * 0.91 + fm) / lanes : fm;
}

// Whoever enters a factor says how many turn in the green; the opposing queue has the time that
// they leave.
double BehindEnteredFlow(const TSLaneGroup& group, int green) {
    const SIM_Overridable factor = group.mFfLT1000[SIM_PERMITTED];
    const double flowing =
        IsOverridden(factor) ? OverridableValue(factor) / 1000.0 / kUnopposed : 0;
    return green * std::max(1 - flowing, 0.0);
}

void PermittedLefts::Report(SIM_ReportRows& rows, const std::string& movement) const {
    const auto decimals = [&](double value) { rows.AddRowFloat(2, value); };
    const auto decimalsIf = [&](bool applies, double value) {
        if (applies)
            decimals(value);
        else
            rows.AddRowString("");
    };
    rows.AddRowString(movement);
    for (const int time : {cycle, anyGreen, green, opposingGreen}) rows.AddRowInteger(time, 1);
    rows.AddRowInteger(lanes, 0);
    rows.AddRowInteger(opposingLanes, 0);
    rows.AddRowInteger(Round(volume), 0);
    decimals(share);
    decimalsIf(opposingLanes <= 1, opposingLeftShare);
    rows.AddRowInteger(Round(opposingVolume), 0);
    rows.AddRowInteger(lost, 1);
    decimals(leftsPerCycle);
    decimals(opposingPerCycle);
    decimals(1); // platoon ratio
    decimals(gf / 10);
    decimals(opposingRedShare);
    decimals(gq / 10);
    decimals(gu / 10);
    if (SingleOpposingLane())
        rows.AddRowInteger(Round(n), 0);
    else
        rows.AddRowString("");
    decimalsIf(SingleOpposingLane(), 1 - opposingLeftShare);
    for (const double value : {el1, pl, fmin}) decimals(value);
    decimalsIf(lanes >= 2, fm);
    decimalsIf(SingleOpposingLane(), el2);
    decimalsIf(SingleOpposingLane(), (gq - gf) / 10);
    decimals(factor);
}

} // namespace

double TSLaneGroup::CalcLeftFactor(SIM_ReportRows* asa, bool bDoRept, double assign_left_vol_prop,
                                   bool bHCM) {
    const TSTimePlan* plan = SPlan();
    const TSLaneGroup* opposing = OpposingGroup();
    PermittedLefts turn;
    if (plan) turn.cycle = bHCM ? plan->actCycles[kAveraged] : plan->mTimePlanCycle;
    if (turn.cycle == 0 || !opposing) return kUnopposed;

    const auto phases = [bHCM](const TSLaneGroup& group, int kind, bool effective) {
        TGreenFlowPattern profile;
        if (bHCM)
            group.MakePhaseArrayHCM(profile, kind, effective, false);
        else
            group.MakePhaseArray(profile, kind, effective);
        return profile;
    };
    constexpr int kBoth = 2;
    const TGreenFlowPattern arrow = phases(*this, SIM_PROTECTED, true);
    TGreenFlowPattern permitted = phases(*this, kBoth, true);
    permitted.RemoveIfNonZeroSourceFlow(arrow);
    const TGreenFlowPattern opposed = phases(*opposing, kBoth, true);
    turn.anyGreen = phases(*this, kBoth, false).TotalTimeFlowRateOverBase(0);
    turn.green = permitted.TotalTimeFlowRateOverBase(0);
    turn.opposingGreen = opposed.TotalTimeFlowRateOverBase(0);
    if (turn.opposingGreen == 0) return kUnopposed;
    TGreenFlowPattern unopposed = permitted;
    unopposed.RemoveIfNonZeroSourceFlow(opposed);
    if (turn.green > 0 && unopposed.TotalTimeFlowRateOverBase(0) == turn.green)
        return kUnopposed; // the opposing side runs at another time

    turn.share = assign_left_vol_prop;
    turn.volume = mLGTotalVolume * turn.share;
    turn.leftsPerCycle = turn.cycle * turn.volume / 36000;
    turn.lanes = mLaneGroupLanesNumber;
    turn.lost = GetLostTime10();
    turn.opposingVolume = opposing->mLGTotalVolume;
    turn.opposingLanes = std::max<int>(opposing->mLaneGroupLanesNumber, 1);
    turn.opposingApproachLanes = std::max(opposing->LaneGroupApproach().ApproachLanesNumber(), 1);
    const int entered = OverridableValue(opposing->mLaneUtilFactorOv),
              opposingUse = entered > 0 ? entered : 100;
    turn.opposingPerCycle =
        turn.opposingVolume * turn.cycle / (turn.opposingLanes * 360.0 * opposingUse);
    turn.opposingRedShare = 1 - static_cast<double>(turn.opposingGreen) / turn.cycle;
    const int opposingLefts = VolumeOf(*opposing, LN_U_TURN, opposing->mLaneGroupDirection - 1);
    if (turn.opposingVolume > 0) turn.opposingLeftShare = opposingLefts / turn.opposingVolume;

    turn.FindTimeBeforeOpposing();
    const double queue = turn.OpposingQueue(opposingLefts, opposing->GetLostTime10());
    const int start = bHCM ? 0 : plan->GetRefOffset(false);
    int lag = opposed.TimeToNotZeroInterval(start) - permitted.TimeToNotZeroInterval(start);
    // Where no arrow serves the lane, it is free until the opposing side has green.
    if (arrow.TotalTimeFlowRateOverBase(0) == 0) lag = std::min(lag, 0);
    turn.gq =
        std::clamp<double>(std::clamp<double>(queue, 0, turn.opposingGreen) + lag, 0, turn.green);
    (bHCM ? HCM_gQ : _gQ) = std::min(turn.gq, BehindEnteredFlow(*this, turn.green)) / 10;

    turn.el1 = PermittedLeftEquivalent(turn.opposingVolume, opposingUse, turn.Exclusive());
    turn.Solve();
    if (bDoRept && asa) turn.Report(*asa, MovementName(mLaneGroupApproachId, mLaneGroupDirection));
    return turn.factor;
}

// ---- when its phases run ----

namespace {

// The clearance between two phases that serve the group one after the other is green as well.
void BridgeClearances(const TSLaneGroup& group, bool effective, TGreenFlowPattern& profile) {
    if (effective) {
        profile.BridgeGaps(group.GetLostTime10(), 0);
        return;
    }
    int first = -1;
    for (int slot = 0; slot < kMaxLGPhases && group.mLGPhaseIds[slot] != 0; ++slot) {
        const TSPhase* phase = group.SPlan()->GetPhaseObject(group.mLGPhaseIds[slot]);
        if (!phase || phase->PhaseYelPlusRedTime() == first) continue;
        if (first < 0) first = phase->PhaseYelPlusRedTime();
        profile.BridgeGaps(phase->PhaseYelPlusRedTime(), 0);
    }
}

// Calls add(slot, lost time) for each phase of the group that is of the kind wanted; kind 2 takes
// both.
template <typename Add>
void ForPhasesOfKind(const TSLaneGroup& group, int kind, bool effective, Add add) {
    for (int slot = 0; slot < kMaxLGPhases && group.mLGPhaseIds[slot] != 0; ++slot) {
        const TSPhase* phase = group.SPlan()->GetPhaseObject(group.mLGPhaseIds[slot]);
        if (phase && (kind == 2 || kind == group.mLGPhaseProtPerm[slot]))
            add(slot, phase->PhaseYelPlusRedTime() + (effective ? group.mLostTimeAdjust : 0));
    }
}

} // namespace

void TSLaneGroup::MakePhaseArrayHCM(TGreenFlowPattern& grn, int pm, bool bEffective, bool bSats,
                                    int s) const {
    const int cycle = SPlan()->actCycles[s];
    const auto rate = [&](int kind) { return bSats ? Round(HCM_SatFlow[kind]) : 2 - kind; };
    grn.ClearFlowPattern(cycle);
    if (PhaseId(SIM_PROTECTED, 0) < 0 && pm != SIM_PERMITTED)
        grn.RaiseToMinimumFlowRate(0, cycle, rate(SIM_PROTECTED));
    if (PhaseId(SIM_PERMITTED, 0) < 0 && pm != SIM_PROTECTED)
        grn.RaiseToMinimumFlowRate(0, cycle, rate(SIM_PERMITTED));
    ForPhasesOfKind(*this, pm, bEffective, [&](int slot, int lost) {
        Signal()->AddGreenFlowAct(grn, mLaneGroupApproachId, mLaneGroupDirection, slot,
                                  rate(mLGPhaseProtPerm[slot]), lost, s, NO_RECALL);
    });
    BridgeClearances(*this, bEffective, grn);
}

void TSLaneGroup::MakePhaseArray(TGreenFlowPattern& grn, int pm, bool bEffective) const {
    const int cycle = SPlan()->mTimePlanCycle;
    grn.ClearFlowPattern(cycle);
    ForPhasesOfKind(*this, pm, bEffective, [&](int slot, int lost) {
        Signal()->AddGreenFlow(grn, mLaneGroupApproachId, mLaneGroupDirection, slot, lost, true);
    });
    for (int i = 0; i < grn.mFlowIntervalsNumber; ++i)
        grn.mFlowIntervals[i].rate = std::min(grn.mFlowIntervals[i].rate, 1);
    if (PhaseId(SIM_PROTECTED, 0) < 0 && pm != SIM_PERMITTED)
        grn.RaiseToMinimumFlowRate(0, cycle, 1);
    if (PhaseId(SIM_PERMITTED, 0) < 0 && pm != SIM_PROTECTED)
        grn.RaiseToMinimumFlowRate(0, cycle, 2);
    BridgeClearances(*this, bEffective, grn);
}

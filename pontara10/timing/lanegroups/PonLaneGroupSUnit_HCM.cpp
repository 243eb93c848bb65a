// Lane groups by the HCM 2000 signalised method. Times are seconds.
#include "PonLaneGroupSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr int kBothKinds = 2;

// Turns among the vehicles that the group carries.
struct TurnShares {
    explicit TurnShares(const TSLaneGroup& group) {
        const auto share = [&](int first, int last) {
            double volume = 0;
            for (int movement = first; movement <= last; ++movement)
                volume += group.mAssignedSharedVolumes[movement];
            return volume > 0 ? volume / group.TotalAssignedLGVolume() : 0;
        };
        left = share(LN_U_TURN, LN_LEFT_TURN);
        right = share(LN_RIGHT_TURN, LN_RIGHT_TURN_2);
    }
    double left, right;
};

double GreenSeconds(const TGreenFlowPattern& profile) {
    return profile.TotalTimeFlowRateOverBase(0) / 10.0;
}

// What a group gets in the mean of the scenarios that serve it: a phase is skipped where nobody
// comes, and nobody misses it there. Greens are shares of the averaged cycle, not of each one: in
// the short ones the street rests in green, as if it never had red.
struct ServedGreens {
    explicit ServedGreens(const TSLaneGroup& group) {
        const int averaged = group.SPlan()->actCycles[kAveraged];
        const bool isFree = group.ProtPhases()[0] < 0 || group.PermPhases()[0] < 0;
        int served = 0;
        for (int s = 1; s <= kScenarios; ++s) {
            const auto greens = [&](int kind, bool isEffective, bool satFlows) {
                TGreenFlowPattern profile;
                group.MakePhaseArrayHCM(profile, kind, isEffective, satFlows, s);
                return profile;
            };
            const TGreenFlowPattern both = greens(kBothKinds, true, false);
            const int green = both.TotalTimeFlowRateOverBase(0);
            if (green <= 0) continue;
            ++served;
            const double cycle = isFree ? both.mFlowCycle : std::max(averaged, green);
            const auto share = [cycle](const TGreenFlowPattern& profile) {
                return profile.TotalTimeFlowRateOverBase(0) / cycle;
            };
            effective += share(both);
            displayed += share(greens(kBothKinds, false, false));
            protectedPart += share(greens(SIM_PROTECTED, true, false));
            capacity += greens(kBothKinds, true, true).FindFlowPatternTotalVolume() / cycle;
            protectedLags = both.IsLag(); // in the busiest, which has all phases
        }
        for (double* sum : {&displayed, &effective, &protectedPart, &capacity})
            *sum /= std::max(served, 1);
    }

    double displayed = 0, effective = 0, protectedPart = 0;
    double capacity = 0; // vehicles an hour
    bool protectedLags = false;
};

} // namespace

// ---- saturation flow ----

void TSLaneGroup::CalcHCMSat() {
    UpdateLaneUtilFactor();
    const double base = mLaneGroupLanesNumber * mIdealFlow * CalcLaneWidthFactor() *
                        CalcHeavyVehFactor() * CalcApproachGradeFactor() * CalcParkingFactor() *
                        CalcBusBlockingFactor() * CalcAreaTypeFactor() * GetLaneUtilFactor();
    TSLaneGroup* leftGroup = nullptr;
    const double opposedLefts = AssignedLeftVolumeProportion(leftGroup);
    const TurnShares turns(*this);
    const auto entered = [](SIM_Overridable factor, double computed) {
        return IsOverridden(factor) ? OverridableValue(factor) / 1000.0 : computed;
    };

    HCM_fRT =
        entered(mFfRT1000,
                1 - (LaneGroupApproach().ApproachLanesNumber() == 1 ? 0.135 : 0.15) * turns.right);
    HCM_fLT[SIM_PROTECTED] =
        entered(mFfLT1000[SIM_PROTECTED], turns.left < 1 ? 1 / (1 + 0.05 * turns.left) : 0.95);
    HCM_fLT[SIM_PERMITTED] = entered(mFfLT1000[SIM_PERMITTED], HCM_fLT[SIM_PROTECTED]);
    HCM_gQ = 0;
    if (GivesWay()) // also with a factor that is entered, there is a queue opposite
        HCM_fLT[SIM_PERMITTED] =
            entered(mFfLT1000[SIM_PERMITTED], CalcLeftFactor(nullptr, false, opposedLefts, true));
    Calc_PedBike(turns.left, turns.right, true);

    for (const int kind : {SIM_PROTECTED, SIM_PERMITTED}) {
        const SIM_Overridable satFlow = kind == SIM_PROTECTED ? mSatFlowRateProt : mSatFlowRatePerm;
        HCM_SatFlow[kind] = IsOverridden(satFlow)
                                ? OverridableValue(satFlow)
                                : base * HCM_fRT * HCM_fLT[kind] * HCM_fLPB * HCM_fRPB;
    }
}

// ---- pedestrians and bicycles ----

namespace {

// Turning vehicles wait for the people who cross the leg that they enter. One pass looks at left
// turns, one at right turns.
class TurnConflict {
public:
    TurnConflict(const TSLaneGroup& laneGroup, bool forLeft, bool forHCM)
        : group(laneGroup), node(laneGroup.GetNode()), plan(*laneGroup.SPlan()), left(forLeft),
          hcm(forHCM),
          cycle(forHCM ? laneGroup.Signal()->mSignal_HCM_Cycle : plan.mTimePlanCycle / 10.0),
          queueTime(forHCM ? laneGroup.HCM_gQ : laneGroup._gQ),
          exit(laneGroup.mDestinationApproachId) {}

    // The factor for this share of turns among the vehicles.
    double Factor(double turns) {
        CountConflicts();
        if (pedestrians == 0 && bicycles == 0) return 1;
        const double green = std::max(Green(kBothKinds), 1.0);
        double walk = WalkTime();
        if (walk == kNoPedestrianPhase) walk = green;
        if (walk == 0) walk = 10;
        if (left && queueTime > walk) return 1; // the opposing queue outlasts them

        const double blocked = Occupancy(green, walk);
        const double turning = 1 - (ReceivingLanes() > TurningLanes() ? 0.6 : 1) * blocked;
        return 1 - turns * (1 - turning) * (1 - ProtectedShare(green));
    }

private:
    static constexpr double kNoPedestrianPhase = -1;

    double Green(int kind) const {
        TGreenFlowPattern profile;
        if (hcm)
            group.MakePhaseArrayHCM(profile, kind, true, false);
        else
            group.MakePhaseArray(profile, kind, true);
        return GreenSeconds(profile);
    }

    void CountConflicts() {
        const int first = left ? LN_U_TURN : LN_RIGHT_TURN,
                  last = left ? LN_LEFT_TURN : LN_RIGHT_TURN_2;
        for (int movement = first; movement <= last; ++movement) {
            if (group.mAssignedSharedVolumes[movement] <= 0 &&
                movement != group.mLaneGroupDirection)
                continue;
            const TSLaneGroup* turn = SLaneGroup(node, group.mLaneGroupApproachId, movement);
            if (!turn) continue;
            const int walking = std::max<int>(turn->mLaneGroupConflictPeds, 0);
            const int cycling = left ? 0 : std::max<int>(turn->mLGConflictingBicycles, 0);
            if (walking + cycling > 0) exit = turn->mDestinationApproachId;
            pedestrians += walking;
            bicycles += cycling;
        }
    }

    // Of a group's first protected phase, else its first permitted one. The opposing group's counts
    // for left turns, even where it is 0.
    double WalkTime() const {
        const auto walkOf = [this](const TSLaneGroup& served, bool onlyPositive) {
            for (const int phase : {served.ProtPhases()[0], served.PermPhases()[0]}) {
                const TSPhase* object = phase > 0 ? plan.GetPhaseObject(phase) : nullptr;
                if (!object || !object->mIsPedestrianPhase) continue;
                const double walk = (object->mWalkTime + object->mFlashDontWalkTime) / 10.0;
                if (walk > 0 || !onlyPositive) return walk;
            }
            return kNoPedestrianPhase;
        };
        if (const TSLaneGroup* opposing = left ? group.OpposingGroup() : nullptr)
            if (const double walk = walkOf(*opposing, false); walk != kNoPedestrianPhase)
                return walk;
        return walkOf(group, true);
    }

    // How much of the time somebody is in the way.
    double Occupancy(double green, double walk) const {
        const double flow = pedestrians * cycle / walk; // an hour of green
        double walking = flow <= 1000 ? flow / 2000 : 0.4 + flow / 10000;
        if (flow > 5000) walking = 0.9;
        if (left) {
            const TSLaneGroup* opposing = group.OpposingGroup();
            const double volume = opposing ? opposing->mLGTotalVolume : 0;
            return walking * (1 - 0.5 * queueTime / walk) * std::exp(-volume / 720);
        }
        const double cycling = std::min(0.02 + bicycles * cycle / (green * 2700), 0.8);
        return walking + cycling - walking * cycling;
    }

    int TurningLanes() const {
        return group.mLaneGroupDirection == LN_THRU ? 1 : group.mLaneGroupLanesNumber;
    }
    int ReceivingLanes() const {
        const TCNode* next = node.GetNodeNet().NetNode(node.GetAdjacentNodeId(exit));
        return next ? next->GetLinkMainLanesNumber(node.GetReverseApproachId(exit), false) : 0;
    }

    // Of the green, without conflicts; the fixed-time method doesn't ask.
    double ProtectedShare(double green) const {
        if (!hcm) return 0;
        const bool leftOfRights = !left && group.mLaneGroupDirection <= LN_THRU;
        const double protectedGreen = leftOfRights ? 0 : Green(SIM_PROTECTED);
        if (!left) return protectedGreen / green;
        if (protectedGreen == green) return 1;
        return protectedGreen == 0 ? 0 : (1 - group.HCM_fLT[SIM_PERMITTED]) / 0.95;
    }

    const TSLaneGroup& group;
    const TCNode& node;
    const TSTimePlan& plan;
    const bool left, hcm;
    const double cycle, queueTime;
    int exit; // the leg that the turns enter
    int pedestrians = 0, bicycles = 0;
};

} // namespace

void TSLaneGroup::Calc_PedBike(double pLT, double pRT, bool bHCM) {
    double factorLeft = 1, factorRight = 1;
    if (Signal() && SPlan()) {
        const bool protectedRight = mLaneGroupDirection >= LN_RIGHT_TURN && PermPhases()[0] == 0;
        if (pLT != 0) factorLeft = TurnConflict(*this, true, bHCM).Factor(pLT);
        if (pRT != 0 && !protectedRight) factorRight = TurnConflict(*this, false, bHCM).Factor(pRT);
    }
    if (bHCM) {
        HCM_fLPB = factorLeft;
        HCM_fRPB = factorRight;
    } else {
        FLPB = factorLeft;
        FRPB = factorRight;
    }
}

// ---- progression ----

// Delay with the platoons that arrive, against delay with even arrivals, both on green alone: turns
// on red would serve even arrivals as they come, and no platoon.
void TSLaneGroup::CalcHCM_PF() {
    const bool isFree = mLGFreeSatFlowRate > GetSatFlowRateRTOR();
    const FreeFlowInstead onlyIfFree(*this, isFree ? mLGFreeSatFlowRate : 0);
    const auto averageDelay = [this](sGetDelayopts options) {
        double delay = 0, flow = 0;
        for (int s = 1; s <= kScenarios; ++s) {
            TMOEInfo info;
            GetMOEInfo(s, options, info);
            delay += info.mMOEAverageDelayPerDecaSec;
            flow += info.mMOEAverageFlowRate;
        }
        return flow > 0 ? delay / flow : 0;
    };
    const double coordinated = averageDelay({}), even = averageDelay(gdDisconnect);
    HCM_PF = even != 0 ? coordinated / even : 1;
}

// ---- delay ----

namespace {

double UniformDelay(double cycle, double green, double ratio) {
    if (green >= cycle) return 0;
    const double share = green / cycle;
    const double delay =
        0.5 * cycle * (1 - share) * (1 - share) / (1 - std::min(ratio, 1.0) * share);
    return std::isfinite(delay) ? delay : 0.5 * cycle;
}

// Left turns with a protected and a permitted part of green: the area of their queue over the
// cycle, seconds a vehicle.
//
//    queue |\  /\_           red, green behind the opposing queue (gq), free green (gu),
//          | \/   \____      protected green (gp); the protected part leads or lags
//          |____________ time
double ProtectedPermittedDelay(const TSLaneGroup& group, double cycle, double green,
                               double protectedGreen, bool lags) {
    const double permitted = green - protectedGreen;
    const double gu = std::max(permitted - group.HCM_gQ, 4.0), gq = permitted - gu,
                 gp = protectedGreen, red = cycle - green;
    // Vehicles a second: arrivals, protected and permitted departures
    const double qa = group.HCM_Volume / (3600 * std::max(group.HCM_X, 1.0));
    const double s = group.HCM_SatFlow[SIM_PROTECTED] / 3600;
    const double sp = permitted * group.HCM_SatFlow[SIM_PERMITTED] / (3600 * gu);
    const auto clearing = [qa](double queue, double rate) { return queue * queue / (rate - qa); };

    double area = 0;
    if (lags) {
        const double atFreeGreen = (red + gq) * qa;
        area = (red + gq) * atFreeGreen;
        if ((red + gq + gu) * qa <= sp * gu) {
            area += clearing(atFreeGreen, sp);
        } else {
            const double left = atFreeGreen - (sp - qa) * gu;
            area += (atFreeGreen + left) * gu + clearing(left, s);
        }
    } else if ((gq + gu) * qa > sp * gu) { // the permitted part leaves a queue for the red
        const double atFreeGreen = qa * gq, left = atFreeGreen - (sp - qa) * gu,
                     afterRed = qa * red + left;
        area = gq * atFreeGreen + (atFreeGreen + left) * gu + (left + afterRed) * red +
               clearing(afterRed, s);
    } else {
        const double afterRed = qa * red;
        area = red * afterRed;
        if ((red + gp) * qa <= s * gp) {
            const double atFreeGreen = qa * gq;
            area += clearing(afterRed, s) + gq * atFreeGreen + clearing(atFreeGreen, sp);
        } else {
            const double left = afterRed - (s - qa) * gp, atFreeGreen = qa * gq + left;
            area += (afterRed + left) * gp + (left + atFreeGreen) * gq + clearing(atFreeGreen, sp);
        }
    }
    return 0.5 * area / (qa * cycle);
}

} // namespace

void TSLaneGroup::CalcLaneGroupHCMDelay() {
    if (!Calculate([this] { FindHCMDelay(); })) HCM_X = HCM_Delay1 = HCM_Delay = -1;
}

void TSLaneGroup::FindHCMDelay() {
    CalcHCMSat();
    const double cycle = Signal()->mSignal_HCM_Cycle;
    const ServedGreens greens(*this);
    HCM_AGreen = cycle * greens.displayed;
    mHCM_Green = cycle * greens.effective;
    HCM_Cap = greens.capacity;

    const double redShare = 1 - greens.effective;
    mHCM_RTORReduct = redShare * std::min<double>(mLGTotalVolume, GetSatFlowRateRTOR());
    HCM_Volume = mLGTotalVolume - mHCM_RTORReduct;
    HCM_X = HCM_Volume == 0 ? 0 : -1;
    if (HCM_Cap > 0) HCM_X = HCM_Volume / HCM_Cap;
    if (HCM_X < 0) {
        HCM_Delay1 = -1;
    } else {
        HCM_Delay1 = UniformDelay(cycle, mHCM_Green, HCM_X);
        const double protectedGreen = cycle * greens.protectedPart;
        if (mLaneGroupDirection <= LN_LEFT_TURN && HCM_X > 0 && protectedGreen > 0 &&
            protectedGreen < mHCM_Green) {
            const double delay = ProtectedPermittedDelay(*this, cycle, mHCM_Green, protectedGreen,
                                                         greens.protectedLags);
            // arrivals as fast as departures have no such area
            if (std::isfinite(delay) && delay >= 0) HCM_Delay1 = delay;
        }
    }
    CalcHCM_PF();
    HCM_Delay2 = del2(HCM_X, HCM_Cap);
    HCM_Delay = HCM_X < 0 ? -1 : HCM_Delay1 * HCM_PF + HCM_Delay2;
}

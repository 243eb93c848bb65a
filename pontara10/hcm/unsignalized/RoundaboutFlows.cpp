#include "RoundaboutFlows.h"
#include "PonApproachIds.h"
#include "PonApproachsUnit.h"
#include "PonCircleUnit.h"
#include "StopRecords.h"

namespace {

using Lane = HCM2010_SIM_RoundaboutLane;
using Leg = HCM2010_SIM_RoundaboutLeg;

double HeavyVehicleFactor(const TCLaneGroup& group) {
    return group.LaneGroupNet().HeavyVehAdjustmentFactor(group.mHeavyVehicles);
}

double PassengerCars(const TCLaneGroup& group) {
    return group.mPHFAdjustedVol / HeavyVehicleFactor(group);
}

struct Flow {
    int demand = 0;      // vehicles
    int cars = 0;        // passenger cars
    double vehicles = 0; // that these make

    Flow operator+(const Flow& other) const {
        return {demand + other.demand, cars + other.cars, vehicles + other.vehicles};
    }
    Flow operator-(const Flow& other) const {
        return {demand - other.demand, cars - other.cars, vehicles - other.vehicles};
    }
    Flow Share(double share) const {
        return {Round(demand * share), Round(cars * share), vehicles * share};
    }
};

// Left and right turns keep their vehicles; the others take them from the whole passenger cars.
Flow FlowOf(const TCLaneGroup& group) {
    const int cars = Round(PassengerCars(group));
    const bool keepsVehicles =
        group.mLaneGroupDirection == LN_LEFT_TURN || group.mLaneGroupDirection >= LN_RIGHT_TURN;
    return {group.mPHFAdjustedVol, cars,
            keepsVehicles ? group.mPHFAdjustedVol : cars * HeavyVehicleFactor(group)};
}

struct EntryFlows {
    Flow left, through, right;

    Flow All() const { return left + through + right; }

    Flow& Of(RoundaboutMoves move) {
        if (move == rmL) return left;
        return move == rmT ? through : right;
    }
};

RoundaboutMoves MoveOf(int movement) {
    if (movement == LN_THRU) return rmT;
    return movement < LN_THRU ? rmL : rmR;
}

EntryFlows FlowsOfEntry(const TCApproach& approach, int bypassed) {
    EntryFlows flows;
    ForEachLaneGroup(approach, [&](const TCLaneGroup& group) {
        if (group.mLaneGroupDirection == bypassed) return;
        Flow& sum = flows.Of(MoveOf(group.mLaneGroupDirection));
        sum = sum + FlowOf(group);
    });
    return flows;
}

void SetLegTotals(Leg& leg, const TCApproach& approach) {
    Flow all;
    ForEachLaneGroup(approach, [&](const TCLaneGroup& group) { all = all + FlowOf(group); });
    leg.mLegAdjVehFlowRate = all.demand;
    leg.mLegPassCarFlowRate = all.cars;
}

void SetBypass(Lane& lane, const TCLaneGroup& group) {
    lane.mDesignatedMoves = rmBypass;
    lane.mLaneFlowRate = lane.mVehFlowRate = group.mPHFAdjustedVol;
    lane.mLaneHeavyVehAdjustFactor = static_cast<float>(HeavyVehicleFactor(group));
    lane.mPasCarFlowRate = Round(PassengerCars(group));
}

// ---- the use of two entry lanes ----

struct LanePair {
    RoundaboutMoves left, right;
    bool operator==(const LanePair&) const = default;
};

RoundaboutMoves MovesOfLane(const TLink& link, int index, int bypassed) {
    unsigned moves = rmNone;
    const TLane* lane = link.mLanes[index].get();
    for (int movement = LN_U_TURN; lane && movement <= LN_RIGHT_TURN_2; ++movement)
        if (lane->Serves(movement) && movement != bypassed) moves |= MoveOf(movement);
    return static_cast<RoundaboutMoves>(moves);
}

// The method knows only entries whose two lanes serve all three directions between them.
LanePair Completed(LanePair marked) {
    const auto [left, right] = marked;
    if (left == rmNone || right == rmNone) return marked;
    if (left == rmL) return {rmL, right & rmL ? rmLTR : rmTR};
    if (right == rmR) return {left & rmR ? rmLTR : rmLT, rmR};
    if (left == rmT) return {rmLT, right & rmT ? rmTR : rmR};
    if (right == rmT) return {left & rmT ? rmLT : rmL, rmTR};
    return marked;
}

// A turn that outweighs the rest has a lane to itself.
LanePair DeFactoLanes(LanePair designated, const EntryFlows& flows) {
    const int left = flows.left.cars, through = flows.through.cars, right = flows.right.cars;
    constexpr LanePair kLeftAlone{rmL, rmTR}, kRightAlone{rmLT, rmR};
    if (designated == LanePair{rmLT, rmTR}) {
        if (left > through + right) return kLeftAlone;
        if (right > left + through) return kRightAlone;
    }
    if (designated == LanePair{rmL, rmLTR} && through + right > left) return kLeftAlone;
    if (designated == LanePair{rmLTR, rmR} && left + through > right) return kRightAlone;
    return designated;
}

Flow FlowOfLeftLane(LanePair assumed, const EntryFlows& flows) {
    if (assumed.left == rmNone) return {};
    if (assumed.right == rmNone) return flows.All();
    if (assumed == LanePair{rmL, rmTR}) return flows.left;
    if (assumed == LanePair{rmLT, rmR}) return flows.left + flows.through;
    if (assumed == LanePair{rmL, rmLTR}) return flows.All().Share(0.53);
    return flows.All().Share(
        assumed == LanePair{rmLT, rmTR} || assumed == LanePair{rmLTR, rmR} ? 0.47 : 0.5);
}

void AssignFlows(Leg& leg, LanePair designated, const EntryFlows& flows) {
    const LanePair assumed = DeFactoLanes(designated, flows);
    const Flow all = flows.All(), ofLeftLane = FlowOfLeftLane(assumed, flows);
    const float evenShare = assumed.left != rmNone && assumed.right != rmNone ? 0.5f : 1;
    const auto share = [&](RoundaboutMoves moves, const Flow& flow) {
        if (moves == rmNone) return 0.0f;
        return all.cars > 0 ? static_cast<float>(1.0 * flow.cars / all.cars) : evenShare;
    };
    const auto assign = [&](Lane& lane, RoundaboutMoves moves, const Flow& flow) {
        lane.mAssumedMoves = moves;
        lane.mLaneFlowRate = static_cast<float>(flow.demand);
        lane.mPasCarFlowRate = flow.cars;
        lane.mVehFlowRate = static_cast<float>(flow.vehicles);
        lane.mLaneUtilization = share(moves, flow);
        lane.mLaneHeavyVehAdjustFactor =
            flow.cars != 0 ? static_cast<float>(flow.vehicles / flow.cars) : 1;
    };
    assign(leg.mRoundaboutLanes[RB_LEFT_LANE], assumed.left, ofLeftLane);
    assign(leg.mRoundaboutLanes[RB_RIGHT_LANE], assumed.right, all - ofLeftLane);
    leg.mRoundaboutLanes[RB_BYPASS_LANE].mAssumedMoves =
        leg.mRoundaboutLanes[RB_BYPASS_LANE].mDesignatedMoves;
}

// ---- pedestrians ----

double PedFactorOfOneLane(double pedestrians, double circulating) {
    if (circulating > 881) return 1; // they cross between waiting vehicles
    if (pedestrians <= 101) return 1 - 0.000137 * pedestrians;
    return (1119.5 - 0.715 * circulating - 0.644 * pedestrians +
            0.00073 * circulating * pedestrians) /
           (1068.6 - 0.654 * circulating);
}

double PedFactorOfTwoLanes(double pedestrians, double circulating) {
    const double withoutPedestrians = 1380 - 0.5 * circulating;
    if (withoutPedestrians <= 0) return 1;
    const auto with = [&](double people) {
        return (1260.6 - 0.329 * circulating - 0.381 * people) / withoutPedestrians;
    };
    return std::min(pedestrians < 100 ? 1 - pedestrians / 100 * (1 - with(100)) : with(pedestrians),
                    1.0);
}

} // namespace

bool RoundaboutFlows::SetRoundaboutNode(int node) {
    const TNode* drawn = terrain.DrawnNode(node);
    mRoundaboutCircle =
        drawn && drawn->kind == DrawnKind::Circle ? static_cast<const TCircle*>(drawn) : nullptr;
    return mRoundaboutCircle != nullptr;
}

const TCApproach* RoundaboutFlows::ApproachOf(int leg) const {
    const TLink* link = mRoundaboutCircle ? mRoundaboutCircle->GetLink(leg) : nullptr;
    return link ? link->mLinkApproach : nullptr;
}

std::string RoundaboutFlows::CalculateLegFlows(int legId) {
    const TCApproach* approach = ApproachOf(legId);
    if (!approach) return {};
    const TLink& link = *mRoundaboutCircle->GetLink(legId);
    Leg& leg = mRoundaboutLegs[legId];
    const std::string name = kApproachNames[static_cast<std::size_t>(legId)];
    if (OnlyLeadsAway(*approach)) return {};

    if (approach->HasRightChannel() && link.mRTIslandLanesNumber > 1)
        return name + " approach has more than 1 RT channel islands";
    const int bypassed = approach->HasRightChannel() ? approach->FindRightestDirection() : 0;
    if (bypassed != 0)
        SetBypass(leg.mRoundaboutLanes[RB_BYPASS_LANE], *approach->GetLaneGroup(bypassed));

    leg.mRoundaboutEntryLanes = link.mNotRTOnlyLanesNumber;
    if (leg.mRoundaboutEntryLanes <= 0) return name + " approach has no lanes";
    if (leg.mRoundaboutEntryLanes > 2) return name + " approach has more than 2 lanes";
    const LanePair designated =
        Completed({MovesOfLane(link, 0, bypassed),
                   leg.mRoundaboutEntryLanes == 2 ? MovesOfLane(link, 1, bypassed) : rmNone});
    leg.mRoundaboutLanes[RB_LEFT_LANE].mDesignatedMoves = designated.left;
    leg.mRoundaboutLanes[RB_RIGHT_LANE].mDesignatedMoves = designated.right;
    SetLegTotals(leg, *approach);
    if (designated == LanePair{rmNone, rmNone}) return name + " approach has no designated moves";
    AssignFlows(leg, designated, FlowsOfEntry(*approach, bypassed));
    return {};
}

void RoundaboutFlows::CalculateCirculatingFlow(int leg) {
    mRoundaboutLegs[leg].mCirculatingFlowRate =
        ApproachOf(leg) ? mRoundaboutCircle->CircularAdjustedFlowRate(leg) : 0;
}

void RoundaboutFlows::CalculateExitingAndPedFlow(int legId) {
    Leg& leg = mRoundaboutLegs[legId];
    leg.mExitingFlowRate = leg.mPedFlowRate = 0;
    if (!mRoundaboutCircle) return;
    ForEachLaneGroup(*mRoundaboutCircle->mTCNode, [&](const TCLaneGroup& group) {
        if (group.mDestinationApproachId != legId ||
            group.LaneGroupApproach().LaneGroupIsRightChannel(group.mLaneGroupDirection))
            return;
        leg.mExitingFlowRate += Round(PassengerCars(group));
        if (group.mLaneGroupDirection != LN_THRU) // pedestrians are entered at turns
            leg.mPedFlowRate = std::max<int32_t>(leg.mPedFlowRate, group.mLaneGroupConflictPeds);
    });
}

bool RoundaboutFlows::CalculatePedCapacityAdjustment(int legId) {
    Leg& leg = mRoundaboutLegs[legId];
    if (!ApproachOf(legId)) return true;
    if (leg.mRoundaboutEntryLanes != 1 && leg.mRoundaboutEntryLanes != 2) return false;
    // Both lines go on below 0, where nobody would seem to wait.
    constexpr double kSomebodyGetsThrough = 0.01;
    const auto factor = leg.mRoundaboutEntryLanes == 1 ? PedFactorOfOneLane : PedFactorOfTwoLanes;
    leg.mPedCapacityAdjustment = static_cast<float>(
        std::max(factor(leg.mPedFlowRate, leg.mCirculatingFlowRate), kSomebodyGetsThrough));
    return true;
}

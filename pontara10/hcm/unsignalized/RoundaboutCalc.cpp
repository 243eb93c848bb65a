#include "RoundaboutCalc.h"
#include "CommonExceptionsUnit.h"
#include "PonApproachIds.h"
#include "PonCircleUnit.h"
#include "PonNodeSUnit.h"
#include "QueueingFormulas.h"

namespace {

using Lane = HCM2010_SIM_RoundaboutLane;
using Leg = HCM2010_SIM_RoundaboutLeg;

constexpr int kFirstChannelWithoutYield = 2; // of a leg's right channel types

bool IsOneOrTwo(int lanes) {
    return lanes == 1 || lanes == 2;
}

// ---- the headways of the 6th edition ----

struct LaneConfiguration {
    HCM2010_SIM_RoundaboutLaneType lane;
    int entryLanes;       // 0 for a bypass
    int conflictingLanes; // that circulate; for a bypass those of the exit that it joins
    int critical, followUp;
};
constexpr LaneConfiguration kConfigurations[] = {
    {RB_LEFT_LANE, 1, 1, 4976, 2609},   {RB_LEFT_LANE, 2, 1, 4544, 2535},
    {RB_RIGHT_LANE, 2, 1, 4544, 2535},  {RB_LEFT_LANE, 1, 2, 4328, 2535},
    {RB_LEFT_LANE, 2, 2, 4645, 2667},   {RB_RIGHT_LANE, 2, 2, 4328, 2535},
    {RB_BYPASS_LANE, 0, 1, 4976, 2609}, {RB_BYPASS_LANE, 0, 2, 4327, 2535}};

struct HeadwayKind {
    const char* getter;
    int outsideTable;
    int LaneConfiguration::*usual;
    IndexedArray<int16_t ApproachBlock::*, RB_LEFT_LANE, RB_BYPASS_LANE> entered;
};
constexpr HeadwayKind kCritical{"HCM6th_SIM_HCM6thRoundabout.GetRoundaboutCriticalHeadway",
                                HCM6th_SIM_HCM6thRoundabout::kUsualCriticalHeadway,
                                &LaneConfiguration::critical,
                                {{&ApproachBlock::mHCM6thRoundaboutCriticalHeadwayLeft,
                                  &ApproachBlock::mHCM6thRoundaboutCriticalHeadwayRight,
                                  &ApproachBlock::mHCM6thROundaboutCriticalHeadwayByPass}}};
constexpr HeadwayKind kFollowUp{"HCM6th_SIM_HCM6thRoundabout.GetRoundaboutFollowUpHeadway",
                                HCM6th_SIM_HCM6thRoundabout::kUsualFollowUpHeadway,
                                &LaneConfiguration::followUp,
                                {{&ApproachBlock::mHCM6thRoundaboutFollowUpHeadwayLeft,
                                  &ApproachBlock::mHCM6thRoundaboutFollowUpHeadwayRight,
                                  &ApproachBlock::mHCM6thRoundaboutFollowUpHeadwayByPass}}};

SIM_Overridable Entered(int64_t milliseconds) {
    return MakeOverridden(
        static_cast<int>(std::clamp<int64_t>(milliseconds, 0, kOverridableValueMask)));
}

SIM_Overridable Headway6th(const HeadwayKind& kind, const RoundaboutFlows& flows, int leg,
                           HCM2010_SIM_RoundaboutLaneType lane) try {
    const TCircle* circle = flows.mRoundaboutCircle;
    const TLink* link = circle ? circle->GetLink(leg) : nullptr;
    if (!link) return MakeOverridden(kind.outsideTable);
    int entryLanes = flows.mRoundaboutLegs[leg].mRoundaboutEntryLanes,
        conflictingLanes = circle->CirculatingLanesNumber(leg);
    if (!IsOneOrTwo(entryLanes) || !IsOneOrTwo(conflictingLanes))
        return MakeOverridden(kind.outsideTable);
    if (const int entered = link->mLinkApproach->*kind.entered[lane]) return Entered(entered);
    if (lane == RB_BYPASS_LANE) {
        entryLanes = 0;
        // where nobody leaves, nobody is in its way
        conflictingLanes =
            std::max(circle->mCircleExitLanesNumber[circle->NextCcwApproachId(leg)], 1);
    }
    for (const LaneConfiguration& row : kConfigurations)
        if (row.lane == lane && row.entryLanes == entryLanes &&
            row.conflictingLanes == conflictingLanes)
            return OverridableRaw(row.*kind.usual);
    throw TPonError("Invalid roundabout lane configuration.");
} catch (TPonError& error) { RaisePreparedException(error, kind.getter); }

SIM_Overridable WithDifference(int usual, int difference) {
    return difference == 0 ? OverridableRaw(usual) : Entered(int64_t{usual} + difference);
}

// ---- totals ----

struct MeanDelay {
    double flow = 0, delay = 0;

    void Add(double vehicles, double seconds) {
        flow += vehicles;
        delay += vehicles * seconds;
    }
    float Mean() const { return flow > 0 ? static_cast<float>(delay / flow) : 0; }
};

} // namespace

// ---- headways ----

template <class E>
int RoundaboutCalc<E>::LookupCriticalHeadway(LaneType lane, int entryLanes,
                                             int circulatingLanes) requires(!E::is6th) {
    if (lane == RB_BYPASS_LANE || !IsOneOrTwo(entryLanes) || circulatingLanes != 2)
        return kUsualCriticalHeadway;
    return lane == RB_LEFT_LANE && entryLanes == 2 ? 4293 : 4113;
}

template <class E>
int RoundaboutCalc<E>::DefaultCriticalHeadway(int leg, LaneType lane) const requires(!E::is6th) {
    return LookupCriticalHeadway(lane, mRoundaboutLegs[leg].mRoundaboutEntryLanes,
                                 mRoundaboutCircle ? mRoundaboutCircle->CirculatingLanesNumber(leg)
                                                   : 0);
}

template <class E>
SIM_Overridable RoundaboutCalc<E>::GetRoundaboutCriticalHeadway(int leg, LaneType lane) const {
    if constexpr (E::is6th) {
        return Headway6th(kCritical, *this, leg, lane);
    } else {
        const TCApproach* approach = lane != RB_BYPASS_LANE ? ApproachOf(leg) : nullptr;
        const auto field = lane == RB_LEFT_LANE ? E::fields.roundaboutCriticalHeadwayLeft
                                                : E::fields.roundaboutCriticalHeadwayRight;
        return WithDifference(DefaultCriticalHeadway(leg, lane), approach ? approach->*field : 0);
    }
}

template <class E>
SIM_Overridable RoundaboutCalc<E>::GetRoundaboutFollowUpHeadway(int leg, LaneType lane) const {
    if constexpr (E::is6th) return Headway6th(kFollowUp, *this, leg, lane);
    const TCApproach* approach = ApproachOf(leg);
    return WithDifference(kUsualFollowUpHeadway,
                          approach ? approach->mHCM2010RoundaboutFollowUpHeadway : 0);
}

// ---- formulas ----

template <class E>
double RoundaboutCalc<E>::ControlDelay(double hours, double capacity, double ratio) {
    if (capacity <= 0) return 0;
    const SignQueue queue{3600 / capacity, ratio, hours};
    return queue.headway + queue.Waiting() + kSlowingForSign * std::min(ratio, 1.0);
}

template <class E> double RoundaboutCalc<E>::Queue95(double hours, double capacity, double ratio) {
    return capacity > 0 ? SignQueue{3600 / capacity, ratio, hours}.Length95() : 0;
}

template <class E> std::string RoundaboutCalc<E>::LevelOfService(double ratio, double delay) {
    if (delay == 0) return "-";
    return {ratio > 1 ? 'F' : UnsigLOSByDelay(delay)};
}

template <class E>
double RoundaboutCalc<E>::EntryCapacity(int leg, LaneType lane, int conflictingFlow) const {
    const double critical = OverridableValue(GetRoundaboutCriticalHeadway(leg, lane)) / 1000.0;
    const double followUp = OverridableValue(GetRoundaboutFollowUpHeadway(leg, lane)) / 1000.0;
    if (followUp == 0) return 0;
    if (critical == 0 && (!E::is6th || lane == RB_RIGHT_LANE)) return 3600 / followUp;
    return 3600 / followUp * std::exp(-(critical - followUp / 2) / 3600 * conflictingFlow);
}

template <class E> double RoundaboutCalc<E>::YieldingBypassCapacity(int leg, int exit) const {
    const int exiting = mRoundaboutLegs[exit].mExitingFlowRate;
    if constexpr (E::is6th) return EntryCapacity(leg, RB_BYPASS_LANE, exiting);
    constexpr IndexedArray<double, 0, 2> kDecayByExitLanes{{0, 0.001, 0.0007}};
    return EntryCapacity(leg, RB_BYPASS_LANE, 0) *
           std::exp(-kDecayByExitLanes[mRoundaboutCircle->mCircleExitLanesNumber[exit]] * exiting);
}

// ---- lanes, legs, the roundabout ----

// From the lane's capacity in passenger cars, or from that in vehicles of a bypass that yields to
// nobody.
template <class E>
void RoundaboutCalc<E>::SetLaneResults(int legId, LaneType type,
                                       std::optional<double> freeCapacity) {
    constexpr double kNoCapacity = 9999, kNextToNoDelay = 0.00001;
    Leg& leg = mRoundaboutLegs[legId];
    Lane& lane = leg.mRoundaboutLanes[type];
    const double hours =
        std::max(mRoundaboutCircle->mTCNode->GetNodeNet().mAnalysisPeriodMins, 1) / 60.0;
    const double vehiclesPerCar =
        double{lane.mLaneHeavyVehAdjustFactor} * leg.mPedCapacityAdjustment;
    if (freeCapacity && vehiclesPerCar > 0)
        lane.mPasCarCapacity = static_cast<float>(std::nearbyint(*freeCapacity / vehiclesPerCar));
    lane.mVehCapacity =
        static_cast<float>(freeCapacity.value_or(lane.mPasCarCapacity * vehiclesPerCar));

    const double capacity = lane.mVehCapacity;
    double ratio = lane.mVehFlowRate > 0 ? kNoCapacity : 0;
    if (capacity > 0) ratio = lane.mVehFlowRate / capacity;
    lane.mVolumeToCapacity = static_cast<float>(ratio);
    lane.mControlDelay =
        static_cast<float>(freeCapacity ? kNextToNoDelay : ControlDelay(hours, capacity, ratio));
    lane.mLegLaneLOS = LevelOfService(ratio, lane.mControlDelay);
    lane.mLane95PercentileQueue = static_cast<float>(Queue95(hours, capacity, ratio));
    leg.mMaxVolumeToCapacity = std::max(leg.mMaxVolumeToCapacity, lane.mVolumeToCapacity);
}

template <class E> bool RoundaboutCalc<E>::BypassYieldsToWideExit(int leg) const {
    const TCApproach* approach = ApproachOf(leg);
    return approach && approach->mRightChannelType < kFirstChannelWithoutYield &&
           mRoundaboutLegs[leg].mRoundaboutLanes[RB_BYPASS_LANE].mDesignatedMoves == rmBypass &&
           mRoundaboutCircle->mCircleExitLanesNumber[mRoundaboutCircle->NextCcwApproachId(leg)] > 2;
}

template <class E> std::string RoundaboutCalc<E>::CalculateLegCapacity(int legId) {
    Leg& leg = mRoundaboutLegs[legId];
    leg.mMaxVolumeToCapacity = 0;
    const TCApproach* approach = ApproachOf(legId);
    if (!approach) return {};
    auto& lanes = leg.mRoundaboutLanes;
    for (Lane& lane : lanes) lane.mPasCarCapacity = lane.mVehCapacity = 0;

    std::vector<LaneType> entryLanes{RB_LEFT_LANE};
    if (!E::is6th || lanes[RB_RIGHT_LANE].mDesignatedMoves != rmNone)
        entryLanes.push_back(RB_RIGHT_LANE);
    for (const LaneType type : entryLanes)
        lanes[type].mPasCarCapacity =
            static_cast<float>(EntryCapacity(legId, type, leg.mCirculatingFlowRate));

    if (lanes[RB_BYPASS_LANE].mDesignatedMoves == rmBypass &&
        approach->mRightChannelType >= kFirstChannelWithoutYield) {
        SetLaneResults(legId, RB_BYPASS_LANE, approach->ApproachNet().mBaseSaturationFlowRate);
    } else if (lanes[RB_BYPASS_LANE].mDesignatedMoves == rmBypass) {
        const int exit = mRoundaboutCircle->NextCcwApproachId(legId);
        if (BypassYieldsToWideExit(legId))
            return kApproachNames[static_cast<std::size_t>(exit)] +
                   std::string(" approach has more than 2 exit lanes");
        lanes[RB_BYPASS_LANE].mPasCarCapacity =
            static_cast<float>(YieldingBypassCapacity(legId, exit));
        SetLaneResults(legId, RB_BYPASS_LANE);
    }
    for (const LaneType type : entryLanes) SetLaneResults(legId, type);

    MeanDelay delay;
    for (const Lane& lane : lanes) delay.Add(lane.mVehFlowRate, lane.mControlDelay);
    leg.mApproachVehFlowRate = static_cast<float>(delay.flow);
    leg.mApproachDelay = delay.Mean();
    leg.mApproachLOS = LevelOfService(0, leg.mApproachDelay);
    return {};
}

template <class E> std::string RoundaboutCalc<E>::Analyse(int node) {
    if (!SetRoundaboutNode(node)) return "Intersection is not a roundabout.";
    if (IsValidRoundabout().empty()) {
        CalculateLegs();
        return {};
    }
    ClearLegResults();
    return E::fields.name +
           std::string(" Roundabout analysis is limited to a maximum of 2 lanes per approach.");
}

template <class E> bool RoundaboutCalc<E>::CalculateLegs() {
    ClearLegResults();
    mMaxVolumeToCapacityRatio = mRoundaboutDelay = 0;
    mRoundaboutLOS = "-";
    for (int leg = 1; leg <= 9; ++leg) {
        CalculateLegFlows(leg);
        CalculateCirculatingFlow(leg);
        CalculateExitingAndPedFlow(leg);
    }
    MeanDelay delay;
    for (int leg = 1; leg <= 9; ++leg) { // a bypass needs what leaves by the next leg
        if (CalculatePedCapacityAdjustment(leg)) CalculateLegCapacity(leg);
        const Leg& results = mRoundaboutLegs[leg];
        mMaxVolumeToCapacityRatio =
            std::max(mMaxVolumeToCapacityRatio, results.mMaxVolumeToCapacity);
        delay.Add(results.mApproachVehFlowRate, results.mApproachDelay);
    }
    mRoundaboutDelay = delay.Mean();
    mRoundaboutLOS = LevelOfService(0, mRoundaboutDelay);
    return true;
}

template <class E> std::string RoundaboutCalc<E>::IsValidRoundabout() {
    bool fits = true;
    for (int leg = 1; leg <= 9; ++leg)
        fits &= CalculateLegFlows(leg).empty() && !BypassYieldsToWideExit(leg);
    if (fits) return "";
    return E::is6th ? "Invalid HCM6th Roundabout" : "Invalid HCM2010 Roundabout";
}

template class RoundaboutCalc<Hcm2010>;
template class RoundaboutCalc<Hcm6th>;

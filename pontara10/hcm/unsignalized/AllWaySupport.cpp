#include "AllWaySupport.h"
#include "NumberTexts.h"
#include "PonApproachsUnit.h"

namespace {

constexpr int kNotSet = -1;

// ---- a record in which nothing is set ----

void Clear(AWSCMovementRecord& movement) {
    movement.numberOfLanes = movement.volume = movement.sharedCode = movement.destinationNode =
        kNotSet;
    movement.peakHourFactor = movement.growthFactor = movement.trafficInSharedLane = kNotSet;
}

void Clear(AWSCLaneRecord& lane) {
    lane.reservedNumber = lane.laneVolume = kNotSet;
    lane.laneFlowRate = lane.proportionLeft = lane.proportionRight = lane.proportionThrough =
        kNotSet;
    lane.proportionHeavyVehicles = lane.previousDepartureHeadway = lane.headwayAdjustment =
        lane.departureHeadway = kNotSet;
    lane.degreeOfUtilization = lane.laneCapacity = lane.serviceTime = lane.laneControlDelay =
        lane.queueLength95th = kNotSet;
}

void Clear(HCM6thApproachInformation& leg) {
    leg.numberOfLanes = leg.numberOfMovements = leg.signControl = kNotSet;
    leg.numberOfLanes_Opposing = leg.numberOfLanes_ConflictingLeft =
        leg.numberOfLanes_ConflictingRight = kNotSet;
    leg.controlDelay_approach = kNotSet;
    for (std::size_t direction = 0; direction < std::size(leg.movementsAtIntersection);
         ++direction) {
        leg.table_SharedCode[direction] = leg.table_NumberOfLanes[direction] = kNotSet;
        leg.table_PeakHourFactor[direction] = leg.table_GrowthRate[direction] =
            leg.table_TrafficInSharedLane[direction] = kNotSet;
        for (std::size_t lane = 0; lane < std::size(leg.lanesAtIntersection); ++lane)
            leg.table_Volumes_Movement_Lane[lane][direction] = kNotSet;
    }
    for (AWSCMovementRecord& movement : leg.movementsAtIntersection) Clear(movement);
    for (AWSCLaneRecord& lane : leg.lanesAtIntersection) Clear(lane);
}

std::unique_ptr<HCM6th_AWSC_IN> ClearedRecord() {
    auto record = std::make_unique<HCM6th_AWSC_IN>();
    HCM6thIntersectionInformation& intersection = record->IntersectionInformation;
    record->isIntersectionCompliant = intersection.numberOfItererationsForConvergence =
        intersection.capacity = kNotSet;
    intersection.lenghtOfAnalysisPeriod = intersection.controlDelay_intersection = kNotSet;
    for (HCM6thApproachInformation& leg : intersection.approachesAtIntersection) Clear(leg);
    return record;
}

// ---- filling it ----

void FillApproach(HCM6thApproachInformation& leg, const TCApproach& approach) {
    leg.numberOfLanes = approach.ApproachLanesNumber();
    leg.signControl = approach.mApproachUnsigType;
    leg.recordName = kApproachNames[static_cast<std::size_t>(approach.mApproachId)];
    int listed = 0;
    ForEachLaneGroup(approach, [&](const TCLaneGroup& group) {
        if (group.mLaneGroupLanesNumber <= 0 && GetTIAFutureVolume(&group) <= 0) return;
        AWSCMovementRecord& movement = leg.movementsAtIntersection[listed++];
        DescribeMovement(movement, group);
        movement.peakHourFactor = group.GetPeakHourFactor() / 100.0;
        movement.proportionHeavyVehicles = group.mHeavyVehicles / 100.0F;
    });
    leg.numberOfMovements = listed;
}

bool HasOwnLanes(const HCM6thApproachInformation& leg, char turn) {
    return std::ranges::any_of(
        leg.movementsAtIntersection, [=](const AWSCMovementRecord& movement) {
            return TurnLetter(movement) == turn && movement.numberOfLanes > 0;
        });
}

std::string Tenths(double value) {
    return FixedToStr(Round(std::min(value * 10, 1e9)), 1);
}

} // namespace

bool AllWaySupport::IsCurrentIntersectionAllWayStop(const TCNode& node) {
    const auto enters = [](const auto& leg) { return leg && !OnlyLeadsAway(*leg); };
    const bool hasTraffic = std::ranges::any_of(node.mApproachs, enters);
    return std::ranges::all_of(node.mApproachs, [&](const auto& leg) {
        return !leg || leg->mApproachUnsigType == UNSIGNAL_STOP || (hasTraffic && !enters(leg));
    });
}

int AllWaySupport::InitializeIntersectionData(const TCNode& node,
                                              std::unique_ptr<HCM6th_AWSC_IN>& record) {
    constexpr int kUnsignalised = 3;
    record = ClearedRecord();
    record->concernedIntersectionID = node.mNodeId;
    HCM6thIntersectionInformation& intersection = record->IntersectionInformation;
    intersection.threshold = 0.1;
    intersection.alpha = 0.01;
    intersection.nodeType = kUnsignalised;
    int movements = 0;
    ForEachApproach(node, [&](const TCApproach& approach) {
        if (approach.mAppSourceNodeId <= 0) return;
        HCM6thApproachInformation& leg =
            intersection.approachesAtIntersection[intersection.numberOfApproaches++];
        FillApproach(leg, approach);
        movements += leg.numberOfMovements;
    });
    return movements;
}

const HCM6thApproachInformation* AllWaySupport::GetCurrentApproach(int approach,
                                                                   const HCM6th_AWSC_IN& record) {
    for (const HCM6thApproachInformation& leg :
         record.IntersectionInformation.approachesAtIntersection)
        if (IsApproachId(approach) &&
            leg.recordName == kApproachNames[static_cast<std::size_t>(approach)])
            return &leg;
    return nullptr;
}

AllWaySupport::LaneColumns AllWaySupport::ColumnsOf(const HCM6thApproachInformation& approach) {
    const AWSCLaneRecord *first = &approach.lanesAtIntersection[0], *second = first + 1;
    const bool right = HasOwnLanes(approach, 'R');
    const auto firstAnd = [&](const AWSCLaneRecord* rightLane) {
        return HasOwnLanes(approach, 'T') ? LaneColumns{nullptr, first, rightLane}
                                          : LaneColumns{first, nullptr, rightLane};
    };
    switch (approach.numberOfLanes) {
    case 3: return {first, second, second + 1};
    case 2: return right ? firstAnd(second) : LaneColumns{first, second, nullptr};
    case 1: return right ? LaneColumns{nullptr, nullptr, first} : firstAnd(nullptr);
    default: return {};
    }
}

std::string
AllWaySupport::GetDataToBeDisplayedForCurrentLane(const HCM6thApproachInformation& approach,
                                                  int column, StopDataType type) {
    return LaneText(ColumnsOf(approach).at(static_cast<std::size_t>(column)), type);
}

std::string AllWaySupport::LaneText(const AWSCLaneRecord* lane, StopDataType type) {
    switch (type) {
    case sdtDelay:
        return !lane || lane->laneControlDelay == kNotSet ? "" : Tenths(lane->laneControlDelay);
    case sdtLevelOfService:
        return lane && lane->laneLevelOfService ? std::string{lane->laneLevelOfService} : "";
    case sdtVolumeToCapacity:
        if (lane && lane->laneFlowRate >= 0 && lane->laneCapacity > 0)
            return Tenths(lane->laneFlowRate / lane->laneCapacity);
    }
    return "N/A";
}

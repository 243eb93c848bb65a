#pragma once
#include "PonApproachIds.h"
#include "PonApproachUnit.h"
#include "PonTIAVolumes.h"

// What the records of both kinds of stop control say alike about a movement.

// Which result a display text gives
enum StopDataType { sdtDelay = 0, sdtLevelOfService = 1, sdtVolumeToCapacity = 2 };

// 1 when the movement on its left shares its lanes, plus 2 when the one on its right does
int SharedCodeOfMovement(const TCApproach& approach, int movement);
bool HasTrafficWithoutLanes(const TCApproach& approach);
constexpr const char* kTrafficWithoutLanes =
    " research does not support traffic on an approach without lanes."; // after the edition
int SharedTrafficPercent(const TCApproach& approach, int movement);

// Name, lanes, volume, sharing and destination. RangeError for a movement that leads to no leg.
template <typename MovementRecord>
void DescribeMovement(MovementRecord& record, const TCLaneGroup& group) {
    const TCApproach& approach = group.LaneGroupApproach();
    if (!IsApproachId(group.mDestinationApproachId)) ThrowRangeError("destination approach");
    record.recordName = MovementName(approach.mApproachId, group.mLaneGroupDirection);
    record.numberOfLanes = group.mLaneGroupLanesNumber;
    record.volume = GetTIAFutureVolume(&group);
    record.growthFactor = group.growthFactor;
    record.sharedCode = SharedCodeOfMovement(approach, group.mLaneGroupDirection);
    record.trafficInSharedLane = SharedTrafficPercent(approach, group.mLaneGroupDirection);
    record.destinationNode = group.mDestinationNodeId;
    record.destinationApproachRecordName =
        kApproachNames[static_cast<std::size_t>(group.mDestinationApproachId)];
}

// 'U', 'L', 'T' or 'R'; 0 for an entry without a name
template <typename MovementRecord> char TurnLetter(const MovementRecord& record) {
    return record.recordName.view().size() > 2 ? record.recordName.bytes[2] : 0;
}

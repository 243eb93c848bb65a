#include "TwoWayStopBasics.h"
#include <algorithm>

namespace pylon {

bool hasName(const CompassName& name) {
    const char c = name.bytes[0];
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
}

char suffixLetter(const Movement& movement) {
    const std::string_view name = movement.recordName.view();
    return name.size() > 2 ? name[2] : '\0';
}

int listedApproaches(const Intersection& node) {
    return std::clamp(int{node.numberOfApproaches}, 0, 10);
}
int laneCount(const Approach& approach) {
    return std::clamp(int{approach.numberOfLanes}, 0, 10);
}

bool approachNamed(const Approach& approach) {
    return hasName(approach.recordName);
}
bool approachPresent(const Approach& approach) {
    return approachNamed(approach) && approach.numberOfLanes > 0;
}

static bool servedBySharedLane(const Approach& approach, const Movement& movement) {
    const Movement* const first = approach.movementsAtIntersection;
    const Movement* const end = first + 8;
    const Movement* const own = std::find_if(
        first, end, [&](const Movement& m) { return m.recordName == movement.recordName; });
    if (own == end) return false;

    const auto hasLanes = [](const Movement& m) { return m.numberOfLanes > 0; };
    for (const Movement* left = own; left >= first; --left) {
        if (!hasLanes(*left)) continue;
        if (left->sharedCode == 2 || left->sharedCode == 3) return true;
        break;
    }
    const Movement* const right = std::find_if(own, end, hasLanes);
    return right != end && (right->sharedCode == 1 || right->sharedCode == 3);
}

bool movementExists(const Approach& approach, const Movement& movement) {
    return hasName(movement.recordName) && (movement.volume != 0 || movement.numberOfLanes != 0 ||
                                            servedBySharedLane(approach, movement));
}

ControlCounts countFreeAndStopApproaches(const Intersection& node) {
    ControlCounts counts;
    for (const Approach& approach : node.approachesAtIntersection) {
        if (!approachPresent(approach)) continue;
        counts.free += approach.signControl == freeControl;
        counts.stop += approach.signControl == stopControl;
    }
    return counts;
}

Occupancy directionOccupancy(const Intersection& node) {
    Occupancy occupancy;
    for (int i = 0; i < listedApproaches(node); ++i) {
        const Approach& approach = node.approachesAtIntersection[i];
        if (!approachNamed(approach)) continue;
        const auto at =
            std::find(std::begin(compassNames), std::end(compassNames), approach.recordName.view());
        if (at == std::end(compassNames)) continue;
        const auto k = at - compassNames;
        if (approach.signControl == freeControl) occupancy.free[k] = true;
        if (approach.signControl == stopControl) occupancy.stop[k] = true;
    }
    return occupancy;
}

bool isTee(const Intersection& node) {
    const auto crosses = [](const Approach& minor) {
        return movementExists(minor, minor.movementThru);
    };
    return countFreeAndStopApproaches(node).stop == 1 && !crosses(node.minorApproach1) &&
           !crosses(node.minorApproach2);
}

void resetMovement(Movement& m) {
    m._flowRate = notComputed;
    m._conflictingFlowRate = m._conflictingFlowRate_stage1 = m._conflictingFlowRate_stage2 =
        notComputed;
    m._criticalHeadway = m._criticalHeadway_stage1 = m._criticalHeadway_stage2 =
        m._followUpHeadway = notComputed;
    m._potentialCapacity = m._potentialCapacity_stage1 = m._potentialCapacity_stage2 = notComputed;
    m.proportionTimeBlockedByPlatoon = m.proportionTimeBlockedByPlatoon_stage1 = notComputed;
    m.proportionTimeBlockedByPlatoon_stage2 = notComputed;
    m._movementCapacity = m._movementCapacity_stage1 = m._movementcapacity_stage2 = notComputed;
    m._movementCapacity_TwoStage = notComputed;
    m.delay_Movement = m.QueueLength_Movement = m.volumeToCapacityRatio = notComputed;
    m.hasPropTimeBlockedBeenOverWritten = m.isAllConflictingVolumeInPlatoon = false;
    m.LOS_Movement = ' ';
}

void resetRoleSlot(Approach& slot) {
    slot.numberOfLanes = slot.numberOfMovements = -1;
    slot.isUpstreamSignalPresent = slot.isDownstreamSignalPresent =
        slot.doesUpstreamRefPhasePointToNode = false;
    slot.lengthOfUpstreamSignalSegment = notComputed;
    slot.controlDelay_approach = notComputed;
    slot.levelOfService_approach = ' ';
    for (int lane = 0; lane < 10; ++lane) {
        slot.actualCapacity_Lane[lane] = slot.delayMinorApproach_Lane[lane] = notComputed;
        slot.queueLength_Lane[lane] = slot.volumeToCapacityRatio[lane] = notComputed;
        slot.levelOfService_lane[lane] = ' ';
    }
    for (Movement* movement :
         {&slot.movementU, &slot.movementLeft, &slot.movementThru, &slot.movementRight})
        resetMovement(*movement);
}

} // namespace pylon

#include "TwoWayStop.h"
#include "TwoWayStopChecks.h"
#include "TwoWayStopHeadways.h"
#include "TwoWayStopMovements.h"
#include "TwoWayStopPotential.h"
#include "TwoWayStopResults.h"

namespace pylon {

constexpr double longestDelay = 300; // seconds; beyond it the result says so

static bool approachDelayExceeds300(const Approach& slot, bool major) {
    if (!approachPresent(slot)) return false;
    if (slot.controlDelay_approach > longestDelay) return true;
    if (major) {
        for (const Movement* m :
             {&slot.movementU, &slot.movementLeft, &slot.movementThru, &slot.movementRight})
            if (movementExists(slot, *m) && m->delay_Movement > longestDelay) return true;
        return false;
    }
    for (int lane = 0; lane < laneCount(slot); ++lane)
        if (slot.delayMinorApproach_Lane[lane] > longestDelay) return true;
    return false;
}

int computeTwoWayStop(HCM6th_TWSC_IN& record, const RefusalTexts& texts) {
    if (!validateInput(record, texts)) {
        record.isIntersectionCompliant = 2;
        return 1;
    }
    record.isIntersectionCompliant = 0;
    Intersection& node = record.IntersectionInformation;
    node.controlDelay_intersection = notComputed;
    Approach &major1 = node.majorApproach1, &major2 = node.majorApproach2;
    Approach &minor1 = node.minorApproach1, &minor2 = node.minorApproach2;

    // Nothing of an earlier call may stay in a slot: the record can be used again after a leg was
    // taken away.
    for (Approach* slot : {&major1, &major2, &minor1, &minor2}) {
        *slot = Approach{};
        resetRoleSlot(*slot);
    }
    assignApproachRoles(node);
    for (Approach* slot : {&major1, &major2, &minor1, &minor2}) assignMovementSlots(*slot);
    settleUTurns(node);
    setCrossingPedestrianVolumes(node);
    setMovementExistence(node);

    computeConflictingFlows(node);
    computeHeadways(node);
    computePotentialCapacities(node);
    const QueueFree queueFree = computeMovementCapacities(node);

    const double hours = node.lenghtOfAnalysisPeriod;
    for (Approach* minor : {&minor1, &minor2})
        if (approachPresent(*minor)) computeMinorLaneCapacities(*minor, hours, node.vehicleLength);
    computeDelaysAndLevelsOfService(node, queueFree);
    computeQueuesAndRatios(major1, false, hours);
    computeQueuesAndRatios(major2, false, hours);
    computeQueuesAndRatios(minor1, true, hours);
    computeQueuesAndRatios(minor2, true, hours);

    const bool exceeds =
        node.controlDelay_intersection > longestDelay || approachDelayExceeds300(major1, true) ||
        approachDelayExceeds300(major2, true) || approachDelayExceeds300(minor1, false) ||
        approachDelayExceeds300(minor2, false);
    return exceeds ? 2 : 0;
}

} // namespace pylon

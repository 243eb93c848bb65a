#pragma once
#include "TwoWayStopBasics.h"

// From the list of approaches to the movements of the method and their demand.
//
// majorApproach1 holds movements 1 to 3, majorApproach2 4 to 6, minorApproach1 7 to 9,
// minorApproach2 10 to 12 (left, through, right). minorApproach1 lies to the right of the traffic
// on majorApproach1:
//
//                    | minor 2
//                    v
//      major 1  -->     <--  major 2
//                    ^
//                    | minor 1

namespace pylon {

void assignApproachRoles(Intersection& node);

double flowRate(const Movement& movement); // vehicles per hour, not rounded
void assignMovementSlots(Approach& slot);

// The method knows U-turns from the major street across two or three lanes. All others count with
// the left turns of their approach.
void settleUTurns(Intersection& node);

// The pedestrians who cross each leg are those whom the turns into it meet.
void setCrossingPedestrianVolumes(Intersection& node);
void setMovementExistence(Intersection& node);

double approachPedestrians(const Approach& approach);

void computeConflictingFlows(Intersection& node);

} // namespace pylon

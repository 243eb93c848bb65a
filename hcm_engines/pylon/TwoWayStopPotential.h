#pragma once
#include "TwoWayStopBasics.h"

// Potential capacities: what a movement could serve if only its conflicting flow stood in its way,
// and how long platoons from upstream signals block it.

namespace pylon {

// Vehicles per hour that find a gap; -1.0 without headways.
double potentialCapacity(double conflictingFlow, double criticalHeadway, double followUpHeadway);

// Seconds; -1.0 when no usable platoon comes from upstream.
double platoonPassageTime(const Approach& major, double vehicleLength);
// Seconds of each cycle in which a platoon of either major approach passes.
double combinedPlatoonTime(const Intersection& node, double time1, double time2);

void computePotentialCapacities(Intersection& node);

} // namespace pylon

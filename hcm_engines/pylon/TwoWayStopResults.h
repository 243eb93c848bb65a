#pragma once
#include "TwoWayStopCapacities.h"

// Lane capacities of the minor approaches, then delays, levels of service, queues and
// volume-to-capacity ratios.

namespace pylon {

// Lays the movements of a minor approach onto its lanes and gives each lane its capacity.
void buildLaneTables(Approach& minor);
void computeMinorLaneCapacities(Approach& minor, double hours, double vehicleLength);
double laneFlow(int lane, const Approach& minor);

// Seconds a vehicle, three decimals; -1.0 or -2.0 as the capacity has it.
double controlDelay(double flow, double capacity, double period);
char levelOfServiceLetter(double delay);
void computeDelaysAndLevelsOfService(Intersection& node, const QueueFree& queueFree);

// The queue that 95 percent of the time is not exceeded, vehicles.
double queue95(double flow, double capacity, double hours);
void computeQueuesAndRatios(Approach& slot, bool minor, double hours);

} // namespace pylon

#pragma once
#include "TwoWayStopBasics.h"

// Movement capacities: the potential ones, reduced rank by rank by the movements and pedestrians
// that go first.
//
//   rank 1  major through and right
//   rank 2  major left and U-turn, minor right
//   rank 3  minor through; at a T the minor left
//   rank 4  minor left elsewhere

namespace pylon {

// The probability that nobody queues to turn left or back on each major approach: -1.0 without such
// traffic, -2.0 when it exceeds its capacity.
struct QueueFree {
    double major1 = notComputed;
    double major2 = notComputed;
};

double pedestrianImpedance(const Approach& leg, double pedSpeed);
double majorQueueFreeProbability(const Approach& major, double vehicleLength);
QueueFree computeRankTwoCapacities(Intersection& node);

// A crossing in two steps with room for storage vehicles in the median. majorLeft is the flow that
// turns left there too. Never less than at once: nobody has to wait there.
double twoStageCapacity(int storage, double stage1, double stage2, double majorLeft,
                        double oneStage);

QueueFree computeMovementCapacities(Intersection& node);

} // namespace pylon

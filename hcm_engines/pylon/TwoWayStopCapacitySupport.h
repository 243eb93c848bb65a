#pragma once
#include "TwoWayStopBasics.h"

// What the ranks of TwoWayStopCapacities.h share.

namespace pylon {

void clearCapacities(Movement& movement);

// A capacity times a factor, a whole number; -1.0 stays.
double reduced(double capacity, double factor);

// Left turns and U-turns of a major approach, whole vehicles per hour.
double leftUTurnFlow(const Approach& major);
// Of one lane for both; a turn without traffic takes no part. There must be traffic.
double leftUTurnCapacity(const Approach& major);

} // namespace pylon

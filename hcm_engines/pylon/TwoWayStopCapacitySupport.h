#pragma once
#include "TwoWayStopBasics.h"

// What the ranks of TwoWayStopCapacities.h share.

namespace pylon {

void clearCapacities(Movement& movement);

// A capacity times a factor, a whole number; -1.0 stays.
double reduced(double capacity, double factor);

// Left turns and U-turns of a major approach, whole vehicles per hour.
double leftUTurnFlow(const Approach& major);

} // namespace pylon

#pragma once
#include "TwoWayStopBasics.h"

namespace pylon {

// Critical and follow-up headways of every movement, in seconds; what the user entered stays.
void computeHeadways(Intersection& node);

} // namespace pylon

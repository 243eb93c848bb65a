#pragma once
#include "TwoWayStop.h"

namespace pylon {

// Whether the method applies; if not, errorMessage says why and nothing else changes.
bool validateInput(HCM6th_TWSC_IN& record, const RefusalTexts& texts);

} // namespace pylon

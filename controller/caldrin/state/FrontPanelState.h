#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// The controller's front panel; its timers are in the frame.
struct FrontPanelState {
    uint8_t panelPhaseCalls[kPhases];
};

} // namespace caldrin

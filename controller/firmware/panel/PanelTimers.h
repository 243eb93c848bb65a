#pragma once
#include "FirmwareBasics.h"
#include "panel/PanelDisplay.h"

namespace firmware {

// What the panel shares with its unit: the panel loads these timers, the tick counts them down.
struct PanelTimers {
    uint8_t refreshTicks, prefixSeconds, idleMinutes, backlightMinutes;
    uint8_t panelCursorShown; // the host's screen shows the cursor
    uint8_t toneRequest;
    uint32_t toneCode;

    void MinutePassed(PanelDisplay& display) {
        CountDown(idleMinutes);
        if (backlightMinutes)
            PanelControl(display, --backlightMinutes ? kBacklightOn : kBacklightOff);
    }
};

} // namespace firmware

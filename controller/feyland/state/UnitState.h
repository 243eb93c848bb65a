#pragma once
#include "FirmwareClock.h"

namespace feyland {

enum HoldStatus : uint8_t { kNoHoldYet, kHoldEnded, kHoldRunning };

// The bytes that a controller's tools address as area 3 of the memory object.
struct ClockAndStatus {
    firmware::BcdTime clock; // the local time; writing it sets the clock
    uint8_t holdStatus;      // HoldStatus
    uint8_t holdRequest[2];  // writing one starts its further hold
};

struct UnitState {
    // The settings as the station runs with them, at most a tenth of a second old.
    uint8_t runActive, operatingMode, panelTimeOut;
    uint16_t holdTime;
    firmware::ClockSettings clockSettings;
    uint8_t portsCopied, requestPortTried; // both once after a start-up

    uint8_t clockWatch;  // tenths left in which every tick reads the clock
    uint8_t changeTimer; // seconds; loaded with the save delay
    uint32_t minutesBehind;
    uint16_t centralContactCountdown, furtherHold[2]; // seconds
    uint8_t callCount, minuteSeen, minuteTimer[9];
    ClockAndStatus clockAndStatus;
};

} // namespace feyland

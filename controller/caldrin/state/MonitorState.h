#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// The watch over phase service, and the unit's status for a central system.
struct MonitorState {
    uint16_t phaseSecondCounter[kPhases]; // seconds until the phase counts as unserved
    uint8_t cycleFailFlag, coordFailure;
    uint8_t unitControlStatus, unitFlashStatus, unitAlarmStatus1, unitAlarmStatus2, shortAlarmStatus, coordPatternStatus;
    uint8_t remoteOverridePattern, systemFreeCommand;
    uint8_t statusSnapshot[512]; // area 5 of the memory window
};

} // namespace caldrin

#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// Coordination. Times are seconds.
struct CoordState {
    uint8_t coordActive, patternInEffect, localFreeStatus, coordCalcState, patternRecheck;
    uint16_t cycleNow, offsetNow;
    uint16_t localUp, todCount, todUp, todMax, syncPulse;
    uint8_t todDivider, correctShort, correctLong, clockChanged, resyncRequest, resyncSettled;
    uint8_t ringCoordPhase[kRings];
    uint8_t interconnectPattern, interconnectOffset;
};

} // namespace caldrin

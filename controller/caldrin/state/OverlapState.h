#pragma once
#include "database/DatabaseRecords.h"
#include "state/IntervalTimer.h"

namespace caldrin {

struct OverlapState {
    uint8_t overlapGreen[kOverlaps], overlapYellow[kOverlaps], overlapRed[kOverlaps];
    uint8_t overlapOutGreen[kOverlaps], overlapOutYellow[kOverlaps], overlapOutRed[kOverlaps]; // as shown
    uint8_t overlapFlash[kOverlaps], fyaFlashOut[kOverlaps], overlapPermLatch[kOverlaps], overlapAdvance[kOverlaps];
    IntervalTimer overlapTimer[kOverlaps];
    IntervalTimer overlapTimerEnd[kOverlaps]; // its count is the duration, its prescaler the reload
};

} // namespace caldrin

#pragma once
#include "database/DatabaseRecords.h"
#include "state/IntervalTimer.h"

namespace caldrin {

enum OverlapType : uint8_t {
    kRightTurnOverlap = 1,
    kNormalOverlap,
    kMinusGreenYellowOverlap,
    kLeftPermissiveOverlap,
    kFlashingRedOverlap,
    kPedOverlap = 7,
    kMinimumGreenOverlap,
    kFlashingArrowOverlap = 10,
};

constexpr uint8_t kTrailFrozen =
    127; // of overlapTerminating: a preemption's entry holds the trailing green

struct OverlapTrailTimes {
    uint8_t green;       // seconds
    uint8_t yellow, red; // tenths
};

struct OverlapState {
    uint8_t overlapGreen[kOverlaps], overlapYellow[kOverlaps], overlapRed[kOverlaps];
    uint8_t overlapOutGreen[kOverlaps], overlapOutYellow[kOverlaps],
        overlapOutRed[kOverlaps]; // as shown
    uint8_t overlapFlash[kOverlaps], overlapAdvance[kOverlaps], overlapTerminating[kOverlaps];
    IntervalTimer overlapTimer[kOverlaps];
    IntervalTimer overlapTimerEnd[kOverlaps]; // its count is the duration, its prescaler the reload
    OverlapTrailTimes overlapTrailTimes[kOverlaps];
    uint8_t overlapConflictHoldoff[kOverlaps], overlapStartDelay[kOverlaps]; // ticks
    uint8_t overlapParentPhase[kOverlaps], overlapPedNextParent[kOverlaps];
    uint8_t overlapDisabled[kOverlaps], overlapInUse[kOverlaps], overlapMinGreenStarted[kOverlaps];
    uint8_t overlapModLatch[kOverlaps], overlapPermLatch[kOverlaps], overlapMinusCount[kOverlaps];
    uint8_t fyaState[kOverlaps], fyaFlashing[kOverlaps], fyaFlashOut[kOverlaps],
        fyaCount[kOverlaps], fyaPreemptState;
    uint16_t overlapAwaitedParents[kOverlaps]; // a bit for each next phase for which it stays
                                               // green, or its arrow flashes on
    uint8_t overlapExtraIncluded;
};

} // namespace caldrin

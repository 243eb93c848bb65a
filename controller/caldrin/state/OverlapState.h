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

// of overlapTerminating: a preemption's entry holds the trailing green
constexpr uint8_t kTrailFrozen = 127;

struct OverlapTrailTimes {
    uint8_t green;       // seconds
    uint8_t yellow, red; // tenths
};

// What only the overlap itself goes by.
struct OwnOverlapState {
    IntervalTimer overlapTimer;
    IntervalTimer overlapTimerEnd; // its count is the duration, its prescaler the reload
    OverlapTrailTimes overlapTrailTimes;
    uint8_t overlapConflictHoldoff, overlapStartDelay; // ticks
    uint8_t overlapParentPhase, overlapPedNextParent;
    uint8_t overlapDisabled, overlapInUse, overlapMinGreenStarted;
    uint8_t overlapModLatch, overlapMinusCount;
    uint8_t overlapFlash, fyaState, fyaCount;
};

struct OverlapState {
    OwnOverlapState own[kOverlaps];

    uint8_t overlapGreen[kOverlaps], overlapYellow[kOverlaps], overlapRed[kOverlaps];
    // as shown
    uint8_t overlapOutGreen[kOverlaps], overlapOutYellow[kOverlaps], overlapOutRed[kOverlaps];
    uint8_t overlapAdvance[kOverlaps], overlapTerminating[kOverlaps], overlapPermLatch[kOverlaps];
    uint8_t fyaFlashing[kOverlaps], fyaFlashOut[kOverlaps], fyaPreemptState;
    uint16_t overlapAwaitedParents[kOverlaps]; // a bit for each next phase for which it stays
                                               // green, or its arrow flashes on
    uint8_t overlapExtraIncluded;
};

} // namespace caldrin

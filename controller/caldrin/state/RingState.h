#pragma once
#include "database/DatabaseRecords.h"
#include "state/IntervalTimer.h"

namespace caldrin {

enum RingInterval : uint8_t {
    kVehicleGreen = 1,
    kGreenDecision,
    kGreenForcedOff,
    kWalk,
    kPedClearance,
    kNonActuatedPedClearance,
    kGreenAfterPeds,
    kNonActuatedWalk,
    kGreenAtBarrier,
    kYellowChange,
    kAwaitingOverlaps,
    kExtraGreen,
    kRedClearance,
    kGreenEnd,
    kAwaitingClearances,
    kRedRevert,
    kRedClearanceEnd,
    kGreenStart,
    kInhibitWait,
    kCrossingToGreen,
    kCrossingToRest,
    kRedAtBarrier,
    kCrossingPending,
    kDualEntryWait,
    kDelayedRedRest,
};
enum RingStatus : uint8_t {
    kInMinimum,
    kInExtension,
    kInMaximum,
    kInGreenRest,
    kInYellow,
    kInRedClearance,
    kInRedRest
};
enum GreenTermination : uint8_t { kNotDecided, kGapOut, kMaxOut, kForcedOff, kAdvanced };
enum PassageState : uint8_t { kPassageRuns, kGuaranteedPassageRuns, kGapped };
enum StartClearance : uint8_t { kStartsInRedClearance = 3, kStartsInYellow = 15 };
enum RingStartupResult : uint8_t {
    kRingsStarted,
    kBadPhaseStartup = 2,
    kStartNextNotInSequence,
    kStartPhasesConflict,
    kConcurrencyNotMutual,
    kBadSequenceMode = 7,
};

struct GapReduction { // tenths
    uint8_t passageAtStart, step, remainder, carry, stepsLeft;
    uint8_t atOnce; // enough cars waited: there is no time before reduction
};
struct DynamicMaximum { // seconds
    uint16_t maximum, base, upperLimit;
    uint8_t maxOuts, rises;
};

// What only the ring itself goes by.
struct OwnRingState {
    uint8_t ringIntervalState, ringWaitCount;
    uint8_t ringStatusCode, ringTermination;

    IntervalTimer ringTimerA, ringTimerB, ringTimerC, ringTimerG; // minimum, initial, walk, gap or
                                                                  // change
    uint8_t ringLimitA, ringLimitB, ringLimitC, ringLimitG;
    uint8_t ringTimerCOnly, ringTimerGSlow, ringManualAdvance;

    uint16_t ringExtendCount, ringExtendLimit; // maximum green
    uint8_t ringExtendPrescale, ringMaxedOut;

    uint8_t ringPassage, ringPassageState, ringActuations;
    IntervalTimer ringExtendDown, ringTenthsDownA, ringTenthsDownB; // before reduction, added
                                                                    // initial, reduction step
    GapReduction gapReduction;

    uint8_t ringGreenDelay, ringWalkDelay; // seconds
    uint8_t ringWalkPending, ringPedPhase, ringCarriedPedPhase, ringPedReservice;

    uint8_t ringSkipsRedClear;
    uint8_t ringRedClearHold; // keeps the red clearance after its time; a green start drops it
    uint8_t ringSequenceFault;
};

// The ring interval timing.
struct RingState {
    OwnRingState own[kRings];

    // What the rings look up of one another.
    uint8_t ringCurrentPhase[kRings], ringNextPhase[kRings], ringDelayedGreenPhase[kRings];
    uint8_t ringBarrierReady[kRings], ringCrossing[kRings];
    uint8_t ringStartClearance[kRings], ringStartNextPhase[kRings], ringLastPhase[kRings],
        ringRecordedPhase[kRings];
    uint8_t ringCallSuppress[kRings];        // the phase that gave way to a conditional service
    uint16_t ringConditionalMaximum[kRings]; // seconds

    DynamicMaximum dynamicMaximum[kPhases];
    uint8_t phaseNotYetServed[kPhases], sequenceFault, crossingHoldArmed, crossingHoldByCycle;

    // Each holds the phase's number while the indication is on.
    uint8_t phaseGreenOn[kPhases], phaseYellowOn[kPhases], phaseRedOn[kPhases];
    uint8_t phaseWalkOn[kPhases], phasePedClearOn[kPhases], phaseDontWalkOn[kPhases];

    uint8_t timerCOnlyEnable, timerGSlowEnable;
    IntervalTimer statusCountdown[12], statusCountup[2];
    uint8_t secondPrescale;

    uint8_t sequenceMode;      // as the rings were started
    uint8_t ringStartupResult; // nonzero: a configuration fault holds the unit in flash
};

} // namespace caldrin

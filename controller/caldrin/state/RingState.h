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

// The ring interval timing.
struct RingState {
    uint8_t ringIntervalState[kRings], ringWaitCount[kRings], ringBarrierReady[kRings],
        ringCrossing[kRings];
    uint8_t ringStartClearance[kRings], ringStartNextPhase[kRings], ringLastPhase[kRings],
        ringRecordedPhase[kRings];
    uint8_t ringPassage[kRings], ringPassageState[kRings], ringActuations[kRings],
        ringMaxedOut[kRings];
    uint8_t ringGreenDelay[kRings], ringWalkDelay[kRings]; // seconds
    uint8_t ringWalkPending[kRings], ringPedPhase[kRings], ringCarriedPedPhase[kRings],
        ringSkipsRedClear[kRings];
    uint8_t ringCallSuppress[kRings];        // the phase that gave way to a conditional service
    uint16_t ringConditionalMaximum[kRings]; // seconds
    uint8_t
        ringRedClearHold[kRings]; // keeps the red clearance after its time; a green start drops it
    GapReduction gapReduction[kRings];
    DynamicMaximum dynamicMaximum[kPhases];
    uint8_t phaseNotYetServed[kPhases], ringSequenceFault[kRings], sequenceFault, crossingHoldArmed,
        crossingHoldByCycle;
    uint8_t ringCurrentPhase[kRings], ringNextPhase[kRings], ringDelayedGreenPhase[kRings],
        ringPedReservice[kRings];
    uint8_t ringStatusCode[kRings], ringTermination[kRings];

    // Each holds the phase's number while the indication is on.
    uint8_t phaseGreenOn[kPhases], phaseYellowOn[kPhases], phaseRedOn[kPhases];
    uint8_t phaseWalkOn[kPhases], phasePedClearOn[kPhases], phaseDontWalkOn[kPhases];

    IntervalTimer ringTimerA[kRings], ringTimerB[kRings], ringTimerC[kRings],
        ringTimerG[kRings]; // minimum, initial, walk, gap or change
    uint8_t ringLimitA[kRings], ringLimitB[kRings], ringLimitC[kRings], ringLimitG[kRings];
    uint16_t ringExtendCount[kRings], ringExtendLimit[kRings]; // maximum green
    uint8_t ringExtendPrescale[kRings];
    IntervalTimer ringExtendDown[kRings], ringTenthsDownA[kRings],
        ringTenthsDownB[kRings]; // before reduction, added initial, reduction step
    uint8_t ringTimerCOnly[kRings], ringManualAdvance[kRings], ringTimerGSlow[kRings];
    uint8_t timerCOnlyEnable, timerGSlowEnable;
    IntervalTimer statusCountdown[12], statusCountup[2];
    uint8_t secondPrescale;

    uint8_t sequenceMode;      // as the rings were started
    uint8_t ringStartupResult; // nonzero: a configuration fault holds the unit in flash
};

} // namespace caldrin

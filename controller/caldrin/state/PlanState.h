#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

enum PatternSource : uint8_t { // each time-base source is followed by that of the interconnect
    kSourceInputs,
    kSourceOperationalMode,
    kSourceRemoteOverride,
    kSourceSystem,
    kSourceTimeBaseUnderMaster,
    kSourceTimeBaseAsBackup = 6,
    kSourceTimeBase = 8,
    kSourcePreemptDwell = 10,
};
constexpr uint8_t kRemoteStopTime = 200; // as remoteOverridePattern
enum PendingTransfer : uint8_t { kSequencePending = 1, kTimingSetPending = 14 };

// The pattern that is asked for, and the timing set that belongs to it.
struct PlanState {
    uint8_t patternCommand, patternSource, patternSourceApplied, systemPattern, offsetAdjustment,
        specialFunctionsNow;
    uint8_t tbPattern, tbAuxFunctions, tbPatternOverride, forcedSpecialFunctions[8];
    uint8_t planReloadCountdown; // seconds
    uint16_t masterPatternTimer; // seconds
    uint8_t diamondModeNow, diamondModeLoaded;
    uint8_t interconnectInUse, patternCommandSeen, diamondModeSeen, pendingTransfer,
        callInhibitTransferDue, preemptAuxFunctions;
    uint8_t walk2SavedWalk[kPhases], walk2InEffect[kPhases];
    PatternRecord patternNow;
    ExtraGreenRecord extraGreen[2];

    uint16_t loadedCycle, loadedOffset;
    uint8_t loadedSplitNumber, loadedSequenceNumber, sequenceLoaded, sequenceInEffect,
        overlapsOffNow;
    SplitRecord loadedSplits;
    SequenceRecord loadedSequence, sequenceNow;
    PatternOptionsRecord loadedPatternOptions, patternOptionsNow;

    PhaseRecord phaseTablePending[kPhases], phaseTableNow[kPhases], phaseTableSaved[kPhases];
    PhasePrivateRecord phasePrivatePending[kPhases], phasePrivateNow[kPhases];
    PhaseWalkRecord phaseWalkRecordPending[kPhases], phaseWalkRecord[kPhases],
        phaseWalkRecordSaved[kPhases];
    uint8_t phaseOutOfSequence[kPhases], phaseRingPosition[kPhases];
    VehicleDetectorRecord detectorParams[kDetectors];
    EnhancedDetectorRecord detectorEnhancedParams[kDetectors];
    PedDetectorRecord pedDetectorParams[kPedDetectors];
    PreemptRecord preempt[kPreempts];
    PreemptOptionsRecord preemptOptions[kPreempts];
    PreemptDwellRecord preemptDwell[kPreempts];
    PriorityRecord priorityRecord[kPriorityRequests];
    uint8_t slowClearancePhases[4];

    uint8_t loadedPatternFlags() const { return loadedPatternOptions.patternFlags; }
    uint8_t patternFlagsNow() const { return patternOptionsNow.patternFlags; }
    uint8_t earlyYieldNow() const { return patternOptionsNow.earlyYield; } // seconds
    bool returnHoldNow() const { return patternOptionsNow.returnHold; }
};

} // namespace caldrin

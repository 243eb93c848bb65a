#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// The pattern that is asked for, and the timing set that belongs to it.
struct PlanState {
    uint8_t patternCommand, patternSource, patternSourceApplied, systemPattern, offsetAdjustment, specialFunctionsNow;
    uint8_t tbPattern, tbAuxFunctions, tbPatternOverride, forcedSpecialFunctions[8];
    uint8_t planReloadCountdown; // seconds
    uint16_t masterPatternTimer; // seconds
    uint8_t diamondModeNow, diamondModeLoaded;

    uint16_t loadedCycle, loadedOffset;
    uint8_t loadedSplitNumber, loadedSequenceNumber, sequenceLoaded, sequenceInEffect, overlapsOffNow;
    SplitRecord loadedSplits;
    SequenceRecord loadedSequence, sequenceNow;
    PatternOptionsRecord loadedPatternOptions, patternOptionsNow;

    PhaseRecord phaseTablePending[kPhases], phaseTableNow[kPhases], phaseTableSaved[kPhases];
    PhasePrivateRecord phasePrivatePending[kPhases], phasePrivateNow[kPhases];
    PhaseWalkRecord phaseWalkRecordPending[kPhases], phaseWalkRecord[kPhases], phaseWalkRecordSaved[kPhases];
    uint8_t phaseOutOfSequence[kPhases], phaseRingPosition[kPhases];
    VehicleDetectorRecord detectorParams[kDetectors];
    EnhancedDetectorRecord detectorEnhancedParams[kDetectors];
    PedDetectorRecord pedDetectorParams[kPedDetectors];
    PreemptRecord preempt[kPreempts];
    PreemptOptionsRecord preemptOptions[kPreempts];
    PreemptDwellRecord preemptDwell[kPreempts];
    PriorityRecord priorityRecord[kPriorityRequests];
};

} // namespace caldrin

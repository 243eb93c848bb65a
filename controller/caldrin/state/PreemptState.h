#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

struct PreemptState {
    uint8_t preemptSelected, preemptKind, preemptSeqState, preemptStep, preemptCoordState, preemptDwellPatternNow;
    uint8_t preemptExitTimer, transitPriorityActive, preemptTimingCode;
    uint8_t preemptState[kPreempts], preemptOutput[kPreempts], preemptOutputAny;
    uint8_t preemptPhaseOmit[kPhases], preemptPedOmit[kPhases], preemptPhaseServe[kPhases], preemptRingForceOff[kRings];
    uint8_t preemptChannelFlash, preemptPhaseFlash, voltageMonitorFlash, preemptFlashClearance;
};

} // namespace caldrin

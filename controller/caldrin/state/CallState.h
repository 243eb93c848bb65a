#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// The calls and controls that the rings obey.
struct CallState {
    uint8_t phaseVehCall[kPhases], phaseMaxRecall[kPhases], phasePedCall[kPhases],
        phaseHold[kPhases], phasePedOmit[kPhases];
    uint8_t phaseOmit[kPhases], phaseDemand[kPhases], phaseUnavailable[kPhases],
        phaseServiceCall[kPhases], phaseCallAny[kPhases];
    uint8_t phaseAddedInitialCount[kPhases], phaseRecallKind[kPhases], phaseRecallAny[kPhases],
        phaseNotInUse[kPhases];
    uint8_t phaseCallMemory[kPhases], phasePedDetector[kPhases], advanceLockout, advanceInputPrev;
    uint8_t ringCtlAdvance[kRings], ringCtlPedRecycle[kRings], ringCtlRedRest[kRings],
        ringCtlForceOff[kRings];
    uint8_t ringStopTime[kRings], ringCtlMaxInhibit[kRings], ringCtlMax2[kRings],
        ringCtlOmitRedClear[kRings];
    uint8_t manualControlEnable, globalStopTime, walkRestModifier, callNonActuated1,
        callNonActuated2;
};

} // namespace caldrin

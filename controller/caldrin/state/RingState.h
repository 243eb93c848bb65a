#pragma once
#include "database/DatabaseRecords.h"
#include "state/IntervalTimer.h"

namespace caldrin {

// The ring interval timing.
struct RingState {
    uint8_t ringCurrentPhase[kRings], ringNextPhase[kRings], ringDelayedGreenPhase[kRings], ringPedReservice[kRings];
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

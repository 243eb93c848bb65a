#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// The control objects that a central system writes. All lapse when the backup countdown runs out.
struct RemoteControls {
    // A bit for each phase: 1-8, then 9-16.
    uint8_t phaseControlGroupPhaseOmit[2], phaseControlGroupPedOmit[2], phaseControlGroupHold[2];
    uint8_t phaseControlGroupForceOff[2], phaseControlGroupVehCall[2], phaseControlGroupPedCall[2];
    uint8_t ringControlGroupStopTime, ringControlGroupForceOff, ringControlGroupMax2, ringControlGroupMaxInhibit;
    uint8_t ringControlGroupPedRecycle, ringControlGroupRedRest, ringControlGroupOmitRedClear;
    uint8_t unitControl, systemPatternControl;
    uint8_t specialFunctionOutputControl[24], preemptControlState[kPreempts];
};

// An area of the state that a central system fetches through the memory window, and then acknowledges.
struct UploadBuffer {
    Place position;
    uint16_t count;
    uint16_t holdOff; // while it runs, the area is not cleared
};

struct RemoteState {
    RemoteControls controls;
    uint16_t backupCountdown; // seconds
    uint8_t systemSyncControl;
    uint8_t commandBlock[3815]; // area 3 of the memory window
    UploadBuffer uploadBuffer[32];
};

} // namespace caldrin

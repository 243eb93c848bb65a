#pragma once
#include "state/DetectorState.h"

namespace caldrin {

// The control objects that a central system writes. All lapse when the backup countdown runs out.
struct RemoteControls {
    // A bit for each phase: 1-8, then 9-16.
    uint8_t phaseControlGroupPhaseOmit[2], phaseControlGroupPedOmit[2], phaseControlGroupHold[2];
    uint8_t phaseControlGroupForceOff[2], phaseControlGroupVehCall[2], phaseControlGroupPedCall[2];
    uint8_t ringControlGroupStopTime, ringControlGroupForceOff, ringControlGroupMax2,
        ringControlGroupMaxInhibit;
    uint8_t ringControlGroupPedRecycle, ringControlGroupRedRest, ringControlGroupOmitRedClear;
    uint8_t unitControl, systemPatternControl;
    uint8_t specialFunctionOutputControl[24], preemptControlState[kPreempts];
};

// An area of the state that a central system fetches through the memory window, and then
// acknowledges.
struct UploadBuffer {
    Place position;
    uint16_t count;
    uint16_t holdOff; // while it runs, the area is not cleared
};

enum UploadNumber : uint8_t {
    kTraceBuffer,
    kCycleLogBuffer,
    kTemporaryEventBuffer,
    kVolumeOccupancyBuffer,
    kDetectorLogBuffer,
    kCycleProfileBuffer,
    kRecentEventBuffer,
    kAlarmLogBuffer,
    kEventLogBuffer,
    kSystemLogBuffer,
    kSpeedBuffer = 12,
    kStreamBuffer = 17, // what has gathered in the circular buffer
    kUploadBuffers = 32,
};

struct CircularBuffer { // of signature records; when it is full the oldest gives way
    uint8_t octets[11], head, size;
};

struct VolumeOccupancyUpload {
    BcdTime periodEnd;
    uint8_t sequence;
    Le16 seconds;
    uint8_t activeBits[8];
    DetectorSample sample[kDetectors]; // of the active detectors
};

struct RemoteState {
    RemoteControls controls;
    uint16_t backupCountdown; // seconds
    uint8_t systemSyncControl;
    uint8_t commandBlock[3815]; // area 3 of the memory window
    UploadBuffer uploadBuffer[kUploadBuffers];
    CircularBuffer circular;
    uint8_t stream[402];
    VolumeOccupancyUpload volumeOccupancy;

    // What the command block asks for
    // minutes in the high byte, seconds in the low one
    uint16_t commandBitsCountdown, overrideCountdown;
    uint8_t specialFunctionOutputs[8], auxFunctionOutputs[3];
    uint8_t remotePreempt, remotePreemptMinutes; // a preempt 1-6 or a priority request 7-10
    uint16_t remoteVehicleCalls, remotePedCalls; // a bit for each phase
    uint8_t remoteCallMinutes, remotePedCallTicks;
};

} // namespace caldrin

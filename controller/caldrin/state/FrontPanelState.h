#pragma once
#include "database/DatabaseRecords.h"
#include "panel/PanelState.h"

namespace caldrin {

// What screens edit or show that is no setting.
struct PanelEditArea {
    uint8_t loginUser, databasePreset, downloadRequest, dayPlanLink;
    Le16 typedCode;
    uint8_t copyKind, copyFrom, copyTo;
    uint8_t splitEditNumber, splitCommit;
    SplitRecord splitEditBuffer;
    uint8_t ioInitSelection[4];
    struct {
        uint8_t category, number;
    } inputCode[64];
    BcdTime clock;
    uint8_t audibleDetectors[8];
    uint8_t statusRingA, statusRingB, statusView;
    uint8_t portRowChanged[40]; // by the screen's line, from 0
};

enum GpsSyncStatus : uint8_t { kGpsOk = 1, kGpsNoReply, kGpsBadReply, kGpsNoSignal, kGpsNoPort };
struct GpsState {
    uint8_t gpsSyncState, gpsResyncRequest, gpsSyncStatus;
    uint16_t gpsHoldoffTicks;
    BcdTime gpsLastAttempt, gpsLastSync; // local
};

struct ImageDumpState {
    uint8_t imageDumpArmed, imageDumpTriggered, ioTriggerActive, triggerResult[2];
    Le32 triggerActual[2], triggerTarget[2];
    uint32_t imageLayout, imageChecksum; // set in a saved image
};

// The controller's front panel; its timers are in the frame.
struct FrontPanelState {
    PanelState engine;
    uint8_t panelPhaseCalls[kPhases];
    uint8_t panelVehicleCalls[kPhases], panelPedCalls[kPhases], panelPreemptCalls[kPreempts]; // placed on a screen
    uint8_t loginUser, loggedIn;
    uint8_t lightRailFlag;
    PanelEditArea edit;
    GpsState gps;
    ImageDumpState image;
};

} // namespace caldrin

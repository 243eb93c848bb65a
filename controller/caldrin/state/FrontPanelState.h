#pragma once
#include "database/DatabaseRecords.h"
#include "panel/ImageFile.h"
#include "panel/PanelState.h"

namespace caldrin {

struct RingStatusRows {
    char a[50], b[50], c[50], d[50];
};
struct OverlapStatusCells { // of a page's eight overlaps; the states are 0 red, 1 green, 2 yellow
    uint8_t overlapState[8], ringPhase[kRings], ringPhaseState[kRings];
    char time[8 * 4 + 1];
};
struct CoordDiagnosticTexts {
    char state[20], fault[20], shortFault[9];
};
struct CoordStatusLine {
    uint8_t mode, pattern;
    Le16 cycle, offset, localTime, timeInPattern;
    char source[8], transition[9];
};
struct UnitStatusLine {
    char controller[3][11], monitor[3][12], cabinet[3][10], system[3][8]; // a text for each row
};
struct TimeBaseStatus {
    uint8_t scheduleEvent, dayPlan, dayPlanEvent, action;
};
struct ShownCounters {
    Le16 rxBytes, rxCount, rxErrors, rxCrcErrors, txBytes, txCount;
};

// What screens edit or show that is no setting.
struct PanelEditArea {
    uint8_t databasePreset, downloadChoice, dayPlanLink, transferDirection;
    Le16 typedRemovalCode;
    uint8_t splitEditNumber, splitCommit;
    SplitRecord splitEditBuffer;
    uint8_t ioInitSelection[4], inputCategory, inputNumber;
    BcdTime clock;
    uint8_t trTable, trSource, systemDetector, pickedRow;

    uint8_t statusRingA, statusRingB, statusView;
    RingStatusRows ringRows;
    uint8_t overlapPage;
    OverlapStatusCells overlaps;
    CoordDiagnosticTexts diagnostic;
    uint8_t coordinationFlag;
    CoordStatusLine coordination;
    UnitStatusLine unit;
    TimeBaseStatus localTimeBase, masterTimeBase;
    ShownCounters counters[5];
    EventRecord logRecord;
};

enum GpsSyncStatus : uint8_t { kGpsOk = 1, kGpsNoReply, kGpsBadReply, kGpsNoSignal, kGpsNoPort };
struct GpsState {
    uint8_t gpsSyncState, gpsResyncRequest, gpsSyncStatus;
    uint16_t gpsHoldoffTicks;
    BcdTime gpsLastAttempt, gpsLastSync; // local
};

struct TriggerResults {
    uint8_t ioTriggerActive, triggerResult[2];
};
struct ImageDumpState {
    uint8_t imageDumpArmed, imageDumpTriggered;
    TriggerResults results, statusCopy[2]; // for the set-up screen and the status screen
    Le32 triggerActual[2], triggerTarget[2];
    ImageStamp stamp;
};

struct DownloadRequest { // of a database, from a central system
    uint8_t asked, answered;
};

// The controller's front panel; its timers are in the frame.
struct FrontPanelState {
    PanelState engine;
    uint8_t panelPhaseCalls[kPhases];
    // placed on a screen
    uint8_t panelVehicleCalls[kPhases], panelPedCalls[kPhases], panelPreemptCalls[kPreempts];
    uint8_t lightRailFlag;
    uint8_t copyKind, copyFrom, copyTo; // from 1; 0: not entered
    uint8_t portRowChanged[40];         // by the screen's line, from 1
    uint8_t audibleDetectors[kDetectors / 8];
    DownloadRequest download[2]; // the unit's own, the master's
    PanelEditArea panelEditArea;
    GpsState gps;
    ImageDumpState image;
};

} // namespace caldrin

#pragma once
#include "database/ControllerDatabase.h"

namespace caldrin {

enum UnitFlashState : uint8_t {
    kUnitRunning,
    kStartupFlash,
    kFlashHeldByFault,
    kFlashHeldByPreempt
};

// Whether the unit is dark, in flash, in its all-red start or running; kept by the tick. Timers
// count ticks.
struct UnitState {
    uint32_t tickCount;
    uint8_t firstTickDone, unitRunPrev, unitNotRunning;
    uint16_t startupFlashTimer;
    uint8_t startupFlashFromZero, startupFlashActive, allRedTimer, allRedEnding;
    uint8_t unitFlashState, unitFlashHold, flashHoldShort;
    uint8_t outputEnableA, outputEnableB, watchdogEnable;
    uint8_t preemptInputSeen, extStartPrev, flashInputsPrev;
    uint8_t timeBaseRestartRequest, timeBaseRefreshRequest;
    BcdTime timeBasesArmedAt;
};

// Running copies of the database's unit settings, renewed every tick.
struct RunningSettings {
    UnitRecord unit;
    uint8_t ringControlSet[kRings];
    Port1Record port1[18];
    Le16 monitorPermissives[16];
    uint8_t monitorChannelMap[24];
    DetectorSettings detectorSettings;
    CoordModes coordModes; // the force mode is 2 or 3
    CoordOptions coordOptions;
    uint16_t syncReference;
    MonitorSettings monitorSettings;
    IoModes ioModes;
    ChannelRecord channelParams[kChannels];
    OverlapSettings overlapSettings;
    OverlapRecord overlap[kOverlaps];
    OverlapConflictRecord overlapConflicts[kOverlaps];
    FlashSettings flash;
    CommSettings comm;
    EventSettings eventSettings;
    uint8_t eventLogEnableMask[16], eventUploadMask[16];
    SystemCommand manualCommand;
    FallbackSettings fallback;
    uint8_t portsApplied; // the data module has the port settings
};

} // namespace caldrin

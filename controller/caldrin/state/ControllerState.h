#pragma once
#include "database/HostConfig.h"
#include "EmulatedUnit.h"
#include "state/CallState.h"
#include "state/CoordState.h"
#include "state/DetectorState.h"
#include "state/FieldIoState.h"
#include "state/FrontPanelState.h"
#include "state/LogState.h"
#include "state/MasterState.h"
#include "state/MonitorState.h"
#include "state/OverlapState.h"
#include "state/PlanState.h"
#include "state/PreemptState.h"
#include "state/RemoteState.h"
#include "state/RingState.h"
#include "state/SnmpState.h"
#include "state/TimeBaseState.h"
#include "state/UnitState.h"

// All that one controller knows, as plain data without pointers: managed objects, panel fields and
// image triggers address it by offset, and an image of it is a file. Tasks meet here and never call
// each other. Tables are indexed from 0.
namespace caldrin {

struct Working {
    FrameState frame;
    UnitState unit;
    RunningSettings now;
    PlanState plan;
    TimeBaseState timeBase;
    RingState rings;
    CallState calls;
    CoordState coord;
    DetectorState detectors;
    OverlapState overlaps;
    PreemptState preempt;
    MonitorState monitor;
    RemoteState remote;
    FieldIoState io;
    LogState log;
    FrontPanelState panel;
    SnmpState snmp;
    MasterState master;

    // The coordination settings in force.
    uint8_t coordOperationalModeNow() const { return now.coordModes.coordOperationalMode; }
    uint8_t coordCorrectionModeNow() const { return now.coordModes.coordCorrectionMode; }
    uint8_t coordForceModeNow() const { return now.coordModes.coordForceMode; }
    uint8_t walkRecycleModeNow() const { return now.coordOptions.walkRecycleMode & 0x0F; }
    uint8_t yieldOptionsNow() const { return now.coordOptions.yieldOptions; }
    bool stopInWalkNow() const { return now.coordOptions.stopInWalk; }
    bool autoErrorResetNow() const { return now.coordOptions.autoErrorReset; }
    bool maxInhibitLatchNow() const { return now.coordOptions.maxInhibitLatch; }
    bool externalFreeInput() const { return io.input[kInFree]; }
};

enum HostOverride : uint8_t { kHostLeavesInput, kHostInputOn, kHostInputOff };

// What the firmware shares with its host, its ports and its display.
struct DataModule {
    uint8_t hostDetectorInputs[kDetectors], hostPedInputs[kPedDetectors]; // HostOverride
    QueueRecord queues[FirstOwnQueue];
    MessageBuffer buffers[64 + MessageQueues::kSystemPoolSize];
    PortRecord ports[kPorts];
    PortSettings portSettings; // as the ports run with them
    LinkTimers linkTimers[4];
    PanelDisplay display;
};

struct ControllerState {
    Working work; // cleared by a start-up, with both databases
    ControllerDatabase database, transaction;
    HostConfig hostConfig; // survives a reset
    DataModule module;     // these two survive a start-up
    InstanceArea instance;
};
static_assert(std::is_trivial_v<ControllerState> && std::is_standard_layout_v<ControllerState>);

// The Place of a field: STATE_PLACE(database.phase[0].phaseWalk).
#define STATE_PLACE(field) firmware::Place(offsetof(caldrin::ControllerState, field))

} // namespace caldrin

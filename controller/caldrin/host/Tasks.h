#pragma once
#include "host/ControllerInstance.h"

// The controller's task tables, and which of their tasks a tick arms.
namespace caldrin {

enum TaskId : uint8_t {
    kTickTask = kFirstUnitTask,
    kFieldInputTask,
    kDetectorTask,
    kPreemptionTask,
    kPlanTask,
    kPhaseControlTask,
    kRingTimingTask,
    kOverlapTask,
    kFieldOutputTask,
    kCoordinationTask,
    kCoordRingControl,
    kMonitorTask,
    kSnmpTask,
    kPanelTask,
    kUnitStatusTask,
    kTimeBaseTask,
    kSystemMasterTask,
    kSystemTimeBaseTask,
};

extern const TaskTables kTaskTables;
constexpr RepeatGroup kRingSlots{.first = 12, .last = 15, .times = 6};

void RunTaskBody(Controller& c, TaskId task);

void ArmRunningTasks(Controller& c);
void ArmReducedTasks(Controller& c); // start-up and flash: inputs, outputs and the monitor
void ArmFlashTasks(Controller& c);   // dark: the outputs alone
void EnableStartTasks(Controller& c);

} // namespace caldrin

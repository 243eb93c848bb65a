#pragma once
#include "host/FmsInstance.h"

namespace feyland {

enum TaskId : uint8_t {
    kTenthTask = kFirstUnitTask,
    kAgentTask,
    kStationTask,
    kSettingsTask,
    kMinuteTimerTask,
    kPanelTask
};

extern const TaskTables kTaskTables;

void RunTasks(Station& s); // one pass of the scheduler
void RunTaskBody(Station& s, TaskId task);

void FMSstationTask(Station& s);
void FMSsettingsRefresh(Station& s);

} // namespace feyland

#include "host/Tasks.h"
#include "host/Routines.h"

namespace caldrin {
namespace {

constexpr TaskRecord Always(uint8_t body) {
    return {1, 1, body};
}
constexpr TaskRecord WhenArmed(uint8_t body, uint8_t parameter = 0) {
    return {1, 0, body, parameter};
}

constexpr int kTimeBaseSlots[] = {2, 5};

constexpr TaskTables MakeTables() {
    TaskTables tables{
        .level1Tasks = {Always(kSnmpTask)},
        .level3Tasks = {Always(kPanelTask), Always(kUnitStatusTask), WhenArmed(kTimeBaseTask),
                        Always(kPanelTask), Always(kSystemMasterTask),
                        WhenArmed(kSystemTimeBaseTask)},
    };
    constexpr std::pair<int, TaskRecord> kLevel2[] = {
        {0, WhenArmed(kTickTask)},           {1, WhenArmed(kFieldInputTask)},
        {2, Always(kRunLevel1Tasks)},        {3, WhenArmed(kDetectorTask)},
        {5, WhenArmed(kPreemptionTask)},     {8, WhenArmed(kPlanTask)},
        {9, WhenArmed(kPhaseControlTask)},   {11, Always(kRunLevel3Task)},
        {12, WhenArmed(kRingTimingTask, 1)}, {13, WhenArmed(kRingTimingTask, 2)},
        {14, WhenArmed(kRingTimingTask, 3)}, {15, WhenArmed(kRingTimingTask, 4)},
        {18, WhenArmed(kOverlapTask)},       {19, WhenArmed(kFieldOutputTask)},
        {20, Always(kRunLevel1Tasks)},       {21, WhenArmed(kCoordinationTask)},
        {22, WhenArmed(kCoordRingControl)},  {25, WhenArmed(kMonitorTask)},
        {27, Always(kRunLevel1Tasks)},       {29, Always(kRunLevel3Task)},
    };
    for (const auto& [slot, record] : kLevel2) tables.level2Tasks[slot] = record;
    return tables;
}

void ArmLevel2(Controller& c, std::initializer_list<int> level2Slots) {
    for (const int slot : level2Slots)
        c.tasks.SetTaskRecord(
            2, slot,
            {1, 1, kTaskTables.level2Tasks[slot].body, kTaskTables.level2Tasks[slot].parameter});
}

// Date and hour count too: a clock may be set by whole weeks or hours.
// A search that is under way ends in a look-up by itself, and is not cut short for one.
void ArmTimeBases(Controller& c) {
    UnitState& unit = c.work.unit;
    const BcdTime& now = c.frame.clock.clockBcd;
    const BcdTime before = std::exchange(unit.timeBasesArmedAt, now);
    const auto date = [](const BcdTime& time) {
        return std::tuple(time.day, time.month, time.year);
    };
    const bool search = date(now) != date(before) || unit.timeBaseRestartRequest;
    const bool lookUp =
        now.minute != before.minute || now.hour != before.hour || unit.timeBaseRefreshRequest;
    if (!search && !lookUp) return;
    for (const int slot : kTimeBaseSlots) {
        TaskRecord& task = c.tasks.Slot(3, slot);
        const bool searching =
            task.ready && (task.parameter == kStartSearch || task.parameter == kSearching);
        if (search || !searching)
            task = {1, 1, kTaskTables.level3Tasks[slot].body, search ? kStartSearch : kLookUpEvent};
    }
    unit.timeBaseRestartRequest = unit.timeBaseRefreshRequest = 0;
}

} // namespace

constinit const TaskTables kTaskTables = MakeTables();

void RunTaskBody(Controller& c, TaskId task) {
    switch (task) {
    case kTickTask: return TickTask(c);
    case kFieldInputTask: return FieldInputTask(c);
    case kDetectorTask: return DetectorTask(c);
    case kPreemptionTask: return PreemptionTask(c);
    case kPlanTask: return PlanTask(c);
    case kPhaseControlTask: return PhaseControlTask(c);
    case kRingTimingTask: return RingTimingTask(c);
    case kOverlapTask: return OverlapTask(c);
    case kFieldOutputTask: return FieldOutputTask(c);
    case kCoordinationTask: return CoordinationTask(c);
    case kCoordRingControl: return CoordRingControl(c);
    case kMonitorTask: return MonitorTask(c);
    case kSnmpTask: return SnmpTask(c);
    case kPanelTask: return PanelTask(c);
    case kUnitStatusTask: return UnitStatusTask(c);
    case kTimeBaseTask: return TimeBaseTask(c);
    case kSystemMasterTask: return SystemMasterTask(c);
    case kSystemTimeBaseTask: return SystemTimeBaseTask(c);
    }
}

void ArmRunningTasks(Controller& c) {
    ArmLevel2(c, {1, 3, 5, 8, 9, 12, 13, 14, 15, 18, 19, 21, 22, 25});
    ArmTimeBases(c);
}

void ArmReducedTasks(Controller& c) {
    ArmLevel2(c, {1, 19, 25});
    ArmTimeBases(c);
}

void ArmFlashTasks(Controller& c) {
    ArmLevel2(c, {19});
    c.tasks.Arm(1, 0);
    ResetFieldIo(c);
    ResetDetectorDiagnostics(c);
    ResetPedDetectorDiagnostics(c);
    UnitState& unit = c.work.unit;
    unit.outputEnableA = unit.outputEnableB = unit.watchdogEnable = 0;
}

void EnableStartTasks(Controller& c) {
    c.tasks.Arm(1, 0);
    c.tasks.Slot(2, 1).enabled = 1;
    for (const int slot : {0, 3, 4}) c.tasks.Slot(3, slot).enabled = 1;
}

} // namespace caldrin

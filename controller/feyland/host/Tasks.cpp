#include "host/Tasks.h"
#include "host/Routines.h"

namespace feyland {
namespace {

constexpr TaskRecord Ready(uint8_t body) {
    return {1, 1, body};
}

constexpr uint8_t FMSemptyTask = kEmptyTask;

constexpr std::pair<int, TaskRecord> kMainSlots[] = {
    {0, {1, 0, kTenthTask}},      {2, Ready(kRunLevel1Tasks)},   {3, Ready(kStationTask)},
    {11, Ready(kRunLevel3Task)},  {15, Ready(kMinuteTimerTask)}, {20, Ready(kRunLevel1Tasks)},
    {28, Ready(kRunLevel1Tasks)}, {30, Ready(kRunLevel3Task)},   {31, Ready(FMSemptyTask)},
};
constexpr std::pair<int, TaskRecord> kArmedEveryTenth[] = {
    {3, Ready(kStationTask)},      {8, Ready(kSettingsTask)}, {23, Ready(FMSemptyTask)},
    {25, Ready(kMinuteTimerTask)}, {26, Ready(FMSemptyTask)},
};

constexpr TaskTables InitTaskTables() {
    TaskTables tables{.level1Tasks = {Ready(kAgentTask)},
                      .level3Tasks = {Ready(kPanelTask), {}, {}, Ready(kPanelTask)}};
    for (const auto& [slot, record] : kMainSlots) tables.level2Tasks[slot] = record;
    return tables;
}

// Twice a second, and at every tick from one second before a ten-minute boundary until it has come.
void KeepClock(Station& s) {
    constexpr uint8_t kLongestWatch = 15;
    uint8_t& watch = s.work.unit.clockWatch;
    const BcdTime before = s.frame.clock.clockBcd;
    if (s.frame.runTenths == 1 || s.frame.runTenths == 6 || watch) {
        s.RefreshClock();
        CountDown(watch, s.frame.clock.clockBcd.second == before.second ? 1 : watch);
    } else if (FromBcd(before.second) == 59 && FromBcd(before.minute) % 10 == 9) {
        watch = kLongestWatch;
    }
}

void SecondPassed(Station& s) {
    CountDown(s.frame.panel.prefixSeconds);
    CountDown(s.work.unit.changeTimer);
    if (s.database.SaveIsDue()) {
        if (s.queues[FreeQueue].count)
            s.SyslogSend(kLogDebug, "<%d>writing to database %s", s.database.FileName().c_str());
        s.RequestSave();
    }
    s.frame.runTenths = 10;
    if (--s.frame.runSeconds != 0) return;
    s.frame.panel.MinutePassed(s.display);
    s.frame.runSeconds = 60;
}

void TenthTask(Station& s) {
    for (const auto& [slot, record] : kArmedEveryTenth) s.tasks.SetTaskRecord(2, slot, record);
    KeepClock(s);
    s.transparentPort.Tick();
    CountDown(s.frame.panel.refreshTicks);
    if (--s.frame.runTenths == 0) SecondPassed(s);
    FMSapplySettings(s);
    s.clock.UpdateTickFlags();
    s.tasks.Finish();
}

void ShowHold(UnitState& unit) {
    uint8_t& status = unit.clockAndStatus.holdStatus;
    if (unit.centralContactCountdown || unit.furtherHold[0] || unit.furtherHold[1])
        status = kHoldRunning;
    else if (status)
        status = kHoldEnded;
}

} // namespace

constinit const TaskTables kTaskTables = InitTaskTables();

void RunTasks(Station& s) {
    s.tasks.ArmTickTask();
    s.tasks.SchedulerPass();
}

void RunTaskBody(Station& s, TaskId task) {
    switch (task) {
    case kTenthTask: return TenthTask(s);
    case kAgentTask: return StationAgentTask(s);
    case kStationTask: return FMSstationTask(s);
    case kSettingsTask: return FMSsettingsRefresh(s);
    case kMinuteTimerTask: FMSminuteTimers(s); return s.tasks.Finish();
    case kPanelTask: ShowHold(s.work.unit); return PanelTask(s);
    }
}

} // namespace feyland

#include "master/SystemMaster.h"

namespace caldrin {
namespace {

constexpr int kAlarmLogFilling = 2249;

// One point stands for all locals, so the next change waits until the last has been logged.
void WatchNextLocal(SystemAlarmState& alarms, const PollingState& polling) {
    if (alarms.alarmPoint[kLocalAlarm] != alarms.alarmLogged[kLocalAlarm]) return;
    const int local = alarms.localCursor++ % kLocals;
    const uint8_t now = polling.localCommState[local],
                  before = std::exchange(alarms.previousLocalState[local], now);
    const bool failed = now == kLocalFailed && before < kLocalFailed,
               back = now == kLocalGood && before >= kLocalFailed;
    if (!failed && !back) return;
    alarms.alarmPoint[kLocalAlarm] = failed;
    alarms.alarmLogged[kLocalAlarm] = back;
    alarms.alarmAttribute[kLocalAlarm] = uint8_t(local + 1);
}

void AppendAlarmRecord(Controller& c, const EventRecord& record) {
    AlarmLog& log = c.db.alarmLog;
    constexpr int kSlots = sizeof log.record / sizeof record;
    if (log.alarmLogWriteIndex == 0) log.alarmLogCount = 0;
    if (log.alarmLogWriteIndex >= kSlots) log.alarmLogWriteIndex = 0;
    log.record[log.alarmLogWriteIndex++] = record;
    log.alarmLogCount = uint8_t(std::min(log.alarmLogCount + 1, kSlots));
    c.database.DatabaseNoteChange(kLogChanged);
}

} // namespace

void MonitorLocals(Controller& c) {
    MasterState& master = c.work.master;
    SystemAlarmState& alarms = master.alarms;
    alarms.alarmPoint[kManyFailuresAlarm] =
        c.work.now.fallback.threshold[0] / 2 < master.polling.failedRequestCount;
    WatchNextLocal(alarms, master.polling);
    alarms.alarmPoint[kLogFillingAlarm] = AlarmLogLength(c.db.alarmLog) > kAlarmLogFilling;
    if (AlarmLogLength(c.db.alarmLog) < kAlarmLogFilling) alarms.alarmPoint[kLogFullAlarm] = 0;
    const int detector = alarms.detectorCursor % kSystemDetectors;
    alarms.detectorCursor = uint8_t(detector + 1);
    alarms.alarmPoint[kFirstDetectorAlarm + detector] =
        master.responsive.detectorStatus[detector] > 4 &&
        c.db.master.systemDetectorTable[detector].source[0].localAddress;
}

void SystemAlarmMonitor(Controller& c) {
    SystemAlarmState& alarms = c.work.master.alarms;
    if (std::exchange(c.work.log.alarmLogClearRequest, 0)) {
        alarms.alarmCursor = alarms.systemLogCount = 0;
        Clear(alarms.systemLog);
        Clear(c.db.alarmLog);
        c.database.DatabaseNoteChange(kLogChanged);
    }
    for (int examined = 0; examined < 10 && alarms.systemLogCount < std::size(alarms.systemLog);
         ++examined) {
        const uint8_t point = alarms.alarmCursor = (alarms.alarmCursor + 1) % kAlarmPoints;
        if (!BitAt(c.db.master.alarmEnableMask, point) ||
            alarms.alarmPoint[point] == alarms.alarmLogged[point])
            continue;
        const bool set = alarms.alarmLogged[point] = alarms.alarmPoint[point];
        const EventRecord record{kPointEvent,
                                 c.frame.clock.clockBcd,
                                 c.work.now.comm.lenientScalarWord,
                                 {uint8_t(point + 128), 0, set, alarms.alarmAttribute[point]}};
        if (BitAt(c.db.master.alarmSystemLogMask, point))
            alarms.systemLog[alarms.systemLogCount++] = record;
        AppendAlarmRecord(c, record);
    }
}

} // namespace caldrin

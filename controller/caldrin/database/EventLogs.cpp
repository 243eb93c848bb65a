#include "database/EventLogs.h"

namespace caldrin {
namespace {

// True: the ring was full and starts over.
bool Append(std::span<EventRecord> ring, Le16& index, uint16_t bias, const EventRecord& record) {
    size_t slot = index < bias ? 0 : (index - bias) / sizeof record;
    const bool wrapped = slot >= ring.size();
    if (wrapped) slot = 0;
    ring[slot] = record;
    index = uint16_t(bias + (slot + 1) * sizeof record);
    return wrapped;
}

size_t TemporaryEvents(const LogState& log) {
    return log.temporaryEventIndex / sizeof(EventRecord);
}

void LogPoint(Controller& c, uint8_t point) {
    LogState& log = c.work.log;
    const bool active = log.pointLogged[point] = log.pointState[point];
    EventRecord record =
        MakeEventRecord(c, kPointEvent, {point, 0, active, log.pointAttribute[point]});
    if (point == kPowerPoint && !active) { // the power failed when the unit last noted the time
        record.time = c.db.lastRunTime;
        log.powerEventLogged = kOn;
    }
    if (BitAt(c.work.now.eventUploadMask, point)) {
        log.temporaryEvents[TemporaryEvents(log)] = record;
        log.temporaryEventIndex =
            uint16_t(logIndexBias + (TemporaryEvents(log) + 1) * sizeof record);
        log.uploadPending = 32;
    }
    AppendEventLogRecord(c, record);
}

} // namespace

EventRecord MakeEventRecord(const Controller& c, EventType type, std::array<uint8_t, 6> detail) {
    EventRecord record{type, c.frame.clock.clockBcd, c.work.now.comm.controllerAddress};
    std::ranges::copy(detail, record.detail);
    return record;
}

void AppendEventLogRecord(Controller& c, const EventRecord& record) {
    EventLogs& logs = c.db.logs;
    if (Append(logs.eventLogArea, logs.eventLogIndex, logIndexBias, record))
        logs.eventLogOverflow = kOn;
    Append(logs.recentEventArea, logs.recentEventIndex, 0, record);
    c.database.DatabaseNoteChange(kLogChanged);
}

void AppendDetectorLogRecord(Controller& c, const EventRecord& record) {
    EventLogs& logs = c.db.logs;
    if (Append(logs.detectorLogArea, logs.detectorLogIndex, logIndexBias, record))
        logs.detectorLogOverflow = kOn;
    c.database.DatabaseNoteChange(kLogChanged);
}

void InputEventMonitor(Controller& c) {
    LogState& log = c.work.log;
    if (TemporaryEvents(log) >= std::size(log.temporaryEvents)) return;
    for (int examined = 0; examined < 10; ++examined) {
        const uint8_t point = log.pointCursor % kStatusPoints;
        log.pointCursor = (point + 1) % kStatusPoints;
        if (BitAt(c.work.now.eventLogEnableMask, point) &&
            log.pointState[point] != log.pointLogged[point])
            return LogPoint(c, point);
    }
}

void LogPatternChange(Controller& c) {
    LogState& log = c.work.log;
    const PlanState& plan = c.work.plan;
    const uint8_t pattern = c.work.coord.patternInEffect;
    if (pattern == log.patternSeen && plan.offsetAdjustment == log.offsetAdjustmentSeen) return;
    log.pointState[kCoordinationPoint] = pattern != 0;
    log.pointLogged[kCoordinationPoint] = pattern == 0;
    log.pointAttribute[kCoordinationPoint] = log.patternSeen = pattern;
    log.offsetAdjustmentSeen = plan.offsetAdjustment;
    if (!c.work.now.eventSettings.patternEventEnable) return;
    AppendEventLogRecord(c,
                         MakeEventRecord(c, kCoordinationEvent,
                                         {pattern, plan.patternCommand, plan.patternSourceApplied,
                                          plan.patternSource, plan.offsetAdjustment}));
}

void LogClearRequests(Controller& c) {
    LogState& log = c.work.log;
    const UploadBuffer* uploads = c.work.remote.uploadBuffer;
    if (uploads[kTemporaryEventBuffer].holdOff || uploads[kEventLogBuffer].holdOff) return;
    if (std::exchange(log.clearAllRequest, 0)) {
        Clear(c.db.logs);
        log.alarmLogClearRequest = kOn;
        c.database.DatabaseNoteChange(kLogChanged);
    }
    if (std::exchange(log.clearBufferRequest, 0)) log.temporaryEventIndex = 0;
}

void CountEventLogRows(Controller& c) {
    const Bytes rows = c.work.log.eventClassNumRowsInLog;
    std::ranges::fill(rows, 0);
    for (const EventLogEntry& entry : c.db.eventLog)
        if (entry.eventLogID && entry.eventLogClass >= 1 && entry.eventLogClass <= rows.size())
            ++rows[entry.eventLogClass - 1];
}

std::optional<int> FindEventLogEntry(const Controller& c, int eventClass, int number) {
    const ConstBytes rows = c.work.log.eventClassNumRowsInLog;
    if (eventClass < 1 || size_t(eventClass) > rows.size() || rows[eventClass - 1] < number)
        return {};
    const auto entry = std::ranges::find_if(c.db.eventLog, [&](const EventLogEntry& e) {
        return e.eventLogClass == eventClass && e.eventLogNumber == number;
    });
    if (entry == std::end(c.db.eventLog)) return {};
    return int(entry - c.db.eventLog);
}

} // namespace caldrin

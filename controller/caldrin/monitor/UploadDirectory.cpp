#include "monitor/UploadDirectory.h"
#include "database/EventLogs.h"
#include "master/SystemMaster.h"

namespace caldrin {
namespace {

struct DirectoryEntry {
    UploadNumber number;
    Place position;
    size_t size;
    size_t (*count)(const Controller&); // none: whoever fills the area keeps the count
    void (*empty)(Controller&);
};

#define AREA(field, lead)                                                                          \
    STATE_PLACE(field) - lead, sizeof std::declval<ControllerState>().field + lead
constexpr size_t kAll = SIZE_MAX;

constexpr DirectoryEntry kDirectory[] = {
    {kTraceBuffer, AREA(work.monitor.statusTrace, 0)},
    {kCycleLogBuffer, AREA(work.monitor.cycles.log, 0)},
    {kVolumeOccupancyBuffer, AREA(work.remote.volumeOccupancy, 0)},
    {kStreamBuffer, AREA(work.remote.stream, 0)},
    {kTemporaryEventBuffer, AREA(work.log.temporaryEvents, logIndexBias),
     [](const Controller& c) -> size_t { return c.work.log.temporaryEventIndex; },
     [](Controller& c) { c.work.log.temporaryEventIndex = c.work.log.uploadPending = 0; }},
    {kEventLogBuffer, AREA(database.logs.eventLogArea, logIndexBias),
     [](const Controller& c) {
         return c.db.logs.eventLogOverflow ? kAll : size_t(c.db.logs.eventLogIndex);
     },
     [](Controller& c) { c.db.logs.eventLogIndex = c.db.logs.eventLogOverflow = 0; }},
    {kDetectorLogBuffer, AREA(database.logs.detectorLogArea, logIndexBias),
     [](const Controller& c) {
         return c.db.logs.detectorLogOverflow ? kAll : size_t(c.db.logs.detectorLogIndex);
     },
     [](Controller& c) { c.db.logs.detectorLogIndex = c.db.logs.detectorLogOverflow = 0; }},
    {kRecentEventBuffer, AREA(database.logs.recentEventArea, 0),
     [](const Controller& c) { return c.db.logs.recentEventIndex ? kAll : 0; },
     [](Controller& c) { c.db.logs.recentEventIndex = 0, Clear(c.db.logs.recentEventArea); }},
    {kAlarmLogBuffer, AREA(database.alarmLog.record, logIndexBias),
     [](const Controller& c) -> size_t {
         return c.db.alarmLog.alarmLogCount ? AlarmLogLength(c.db.alarmLog) : 0;
     },
     [](Controller& c) { c.db.alarmLog.alarmLogWriteIndex = c.db.alarmLog.alarmLogCount = 0; }},
    {kSystemLogBuffer, AREA(work.master.alarms.systemLog, logIndexBias),
     [](const Controller& c) {
         const size_t records = c.work.master.alarms.systemLogCount;
         return records ? logIndexBias + records * sizeof(EventRecord) : 0;
     },
     [](Controller& c) { c.work.master.alarms.systemLogCount = 0; }},
    {kCycleProfileBuffer, AREA(work.detectors.cycleProfile, 0),
     [](const Controller& c) -> size_t { return c.work.detectors.profileLength; },
     [](Controller& c) { c.work.detectors.profileLength = 0; }},
    {kSpeedBuffer, AREA(work.detectors.speedTraps.report, 0),
     [](const Controller& c) -> size_t { return c.work.detectors.speedTraps.reportLength; },
     [](Controller& c) { c.work.detectors.speedTraps.reportLength = 0; }},
};
#undef AREA

} // namespace

void InitUploadDirectory(RemoteState& remote) {
    for (const DirectoryEntry& entry : kDirectory)
        remote.uploadBuffer[entry.number].position = entry.position;
}

// A count may come from a damaged file, and it opens that much of the state to every reader.
UploadBuffer& DescribeUpload(Controller& c, UploadNumber number) {
    UploadBuffer& buffer = c.work.remote.uploadBuffer[number];
    for (const DirectoryEntry& entry : kDirectory)
        if (entry.number == number && entry.count)
            buffer.count = uint16_t(std::min(entry.count(c), entry.size));
    return buffer;
}

void EmptyUpload(Controller& c, UploadNumber number) {
    if (number != kStreamBuffer) c.work.remote.uploadBuffer[number].count = 0;
    for (const DirectoryEntry& entry : kDirectory) {
        if (entry.number != number || !entry.empty) continue;
        entry.empty(c);
        if (entry.position >= STATE_PLACE(database)) c.database.DatabaseNoteChange(kLogChanged);
    }
}

// A report that is being fetched is not replaced.
void OfferVolumeOccupancyReport(Controller& c) {
    DetectorState& detectors = c.work.detectors;
    UploadBuffer& buffer = c.work.remote.uploadBuffer[kVolumeOccupancyBuffer];
    if (buffer.holdOff || !std::exchange(detectors.volOccReportReady, 0)) return;
    VolumeOccupancyUpload& report = c.work.remote.volumeOccupancy;
    report = {c.frame.clock.clockBcd, detectors.volumeOccupancySequence,
              detectors.volOccReportSeconds};
    Copy(report.activeBits, detectors.volOccActiveBits);
    Copy(report.sample, detectors.volOccReport);
    buffer.count = std::min<uint16_t>(detectors.volOccReportLength, sizeof report);
}

void OfferUploadRecord(CircularBuffer& buffer, ConstBytes record) {
    constexpr size_t kCapacity = sizeof buffer.octets;
    if (buffer.size + record.size() > kCapacity) {
        buffer.head = uint8_t((buffer.head + record.size()) % kCapacity);
        CountDown(buffer.size, unsigned(record.size()));
    }
    for (const uint8_t octet : record)
        buffer.octets[(buffer.head + buffer.size++) % kCapacity] = octet;
}

size_t ReadUploadBuffer(CircularBuffer& buffer, Bytes destination) {
    constexpr size_t kCapacity = sizeof buffer.octets;
    const size_t count = std::min<size_t>(buffer.size, destination.size());
    for (size_t at = 0; at < count; ++at)
        destination[at] = buffer.octets[(buffer.head + at) % kCapacity];
    buffer.head = uint8_t((buffer.head + count) % kCapacity);
    buffer.size = uint8_t(buffer.size - count);
    return count;
}

} // namespace caldrin

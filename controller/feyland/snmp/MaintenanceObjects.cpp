#include "snmp/MaintenanceObjects.h"
#include "snmp/MemoryWindow.h"

namespace feyland {
namespace {

#define RANGE(path)                                                                                \
    (ByteRange{STATION_PLACE(path),                                                                \
               STATION_PLACE(path) + sizeof(std::declval<StationState>().path) - 1})

enum AreaNumber : uint8_t { kStateArea = 0, kClockArea = 3, kTablesArea = 4 };
// the operating mode in which nothing of the tables area is protected
constexpr uint8_t kServiceMode = 3;
constexpr uint16_t kLongestHold = 999;
constexpr uint8_t kFirstUploadBuffer = 60, kUploadBuffers = 32;

constexpr Place kBehindTasks = RANGE(work.frame.scheduler).last + 1;
constexpr MemoryArea kAreas[] = {
    {kBehindTasks, sizeof(StationState) - kBehindTasks, sizeof(StationState) - kBehindTasks},
    {STATION_PLACE(database) + 4, sizeof(StationDatabase) - 4, 0},
    {},
    {STATION_PLACE(work.unit.clockAndStatus), sizeof(ClockAndStatus), sizeof(ClockAndStatus)},
    {STATION_PLACE(database.sectionSetup), 42439, 42439},
    {STATION_PLACE(work.sections.snapshot), sizeof(StatusSnapshot), sizeof(StatusSnapshot)},
    {STATION_PLACE(work.sections.snapshot), sizeof(StatusSnapshot), 0},
};

// The communities and access codes, and whatever holds requests or typed codes.
constexpr ByteRange kSecrets[] = {
    RANGE(database.accessCodeTable),
    RANGE(database.communities),
    RANGE(database.communityLengths),
    RANGE(database.messageCommunity),
    RANGE(transaction),
    RANGE(work.panel),
    RANGE(work.exchange),
    RANGE(module),
    RANGE(instance),
};
// What may hold any value. The rest of the state links queues and points into tables.
constexpr ByteRange kPlainData[] = {
    RANGE(database),
    RANGE(work.unit),
    RANGE(work.sections.status),
    RANGE(work.sections.intersection),
    RANGE(work.sections.snapshot),
    RANGE(work.sensors),
};
// A download must not stop the station or cut it off.
constexpr ByteRange kProtected[] = {
    RANGE(database.generalParms), RANGE(database.run),         RANGE(database.portParms),
    RANGE(database.asyncChannel), RANGE(database.syncChannel), RANGE(database.network[0]),
};
constexpr ByteRange kClockRecord = RANGE(work.unit.clockAndStatus.clock),
                    kHoldRequests = RANGE(work.unit.clockAndStatus.holdRequest);

bool KeepsItsValue(const Station& s, bool admin, uint8_t area, Place place) {
    if (!admin && AnyHolds(kSecrets, place)) return true;
    if (area == kClockArea) return !kClockRecord.Holds(place) && !kHoldRequests.Holds(place);
    return area == kTablesArea && s.work.unit.operatingMode != kServiceMode &&
           AnyHolds(kProtected, place);
}

void ActOnClockArea(Station& s, const MemoryWindow& window) {
    UnitState& unit = s.work.unit;
    const auto written = [&](Place first, Place last) {
        return window.Touches(first - window.area.start, last - window.area.start);
    };
    unit.centralContactCountdown = unit.holdTime ? unit.holdTime : kLongestHold;
    if (written(kClockRecord.first, kClockRecord.last))
        s.clock.SetClockFromDateTime(ClockForm::LocalBcd, {.bcd = unit.clockAndStatus.clock});
    for (Place request = kHoldRequests.first; request <= kHoldRequests.last; ++request)
        if (written(request, request))
            unit.furtherHold[request - kHoldRequests.first] = kLongestHold;
}

bool NamesUploadBuffer(ConstBytes value) {
    return !value.empty() && value[0] >= kFirstUploadBuffer &&
           value[0] < kFirstUploadBuffer + kUploadBuffers;
}

} // namespace

int ReadMemory(Station& s, bool admin, SnmpValue& value) {
    if (value.tag != kTagOctets || value.length < MemoryWindow::kHeader) return kBadValue;
    const MemoryWindow window(value.Octets(), kAreas);
    if (const int status = window.CheckRead()) return status;
    value.length = MemoryWindow::kHeader;
    for (Place place = window.start; place < window.start + window.length; ++place)
        value.data[value.length++] = admin || !AnyHolds(kSecrets, place) ? s.State()[place] : 0;
    return kNoError;
}

int WriteMemory(Station& s, bool admin, ConstBytes value) {
    if (value.size() < MemoryWindow::kHeader) return kBadValue;
    const MemoryWindow window(value, kAreas);
    const ConstBytes octets = value.subspan(MemoryWindow::kHeader);
    const auto holdsWindow = [&](ByteRange range) {
        return window.Within(range.first, range.last - range.first + 1);
    };
    if (const int status = window.CheckWrite(octets.size())) return status;
    if (window.number == kStateArea && std::ranges::none_of(kPlainData, holdsWindow))
        return kBadValue;

    for (uint32_t at = 0; at < window.length; ++at)
        if (!KeepsItsValue(s, admin, window.number, window.start + at))
            s.State()[window.start + at] = octets[at];
    if (window.number == kClockArea) ActOnClockArea(s, window);
    if (window.number == kTablesArea || holdsWindow(RANGE(database))) s.NoteChange(10);
    return kNoError;
}

int ReadUploadBuffer(SnmpValue& value) {
    constexpr uint8_t kPositionAndLength[6] = {};
    if (value.tag != kTagOctets || !NamesUploadBuffer(value.Octets())) return kNoSuchName;
    value.SetOctets(kTagOctets, kPositionAndLength);
    return kNoError;
}

int AcknowledgeUploadBuffer(ConstBytes value) {
    if (value.size() < 3) return kBadValue;
    return NamesUploadBuffer(value) && value[1] == 0 && value[2] == 0 ? kNoError : kNoSuchName;
}

int ReadConsole(Station& s, SnmpValue& value) {
    constexpr uint8_t kNothing[] = {' ', ' ', ' '};
    MessageBuffer* message = s.queues.QueueGet(TRANSQUEUE);
    value.SetOctets(kTagOctets, message ? message->Content() : kNothing);
    s.queues.Free(message);
    return kNoError;
}

int WriteConsole(Station& s, ConstBytes value) {
    constexpr size_t kTextLength = 4;
    if (value.size() <= kTextLength || (value[0] != 0 && value[0] != 2)) return kBadValue;
    if (std::exchange(s.work.snmp.consoleOpen, kOn)) return kNoSuchName;
    s.queues.QueueMoveAll(TRANSQUEUE, FreeQueue);
    s.transparentPort.Send(value[0] == 0 ? 1 : 2,
                           {reinterpret_cast<const char*>(&value[1]), kTextLength});
    return kNoError;
}

} // namespace feyland

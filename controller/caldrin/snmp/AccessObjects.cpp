#include "LittleEndian.h"
#include "monitor/UploadDirectory.h"
#include "snmp/ComposedObjects.h"
#include "snmp/MemoryWindow.h"
#include <optional>

namespace caldrin {
namespace {

constexpr Place kDatabase = STATE_PLACE(database);
constexpr uint8_t kConfigurationArea = 1, kCommandArea = 3, kMasterArea = 4;
constexpr ByteRange kOwnSettings[] = {
    {47, 47}, {19760, 19765}, {19824, 20159}}; // a download must not cut the unit off
constexpr ByteRange kWritableCommands[] = {{0, 7},   {11, 15}, {20, 26}, {28, 31},
                                           {35, 37}, {41, 53}, {64, 67}, {3799, 3814}};

constexpr MemoryArea kAreas[] = {
    {0, sizeof(ControllerState), 0},
    {kDatabase + 4, sizeof(ControllerDatabase) - 4, 31000},
    {},
    {STATE_PLACE(work.remote.commandBlock), sizeof(RemoteState::commandBlock),
     sizeof(RemoteState::commandBlock)},
    {STATE_PLACE(database.master),
     sizeof(ControllerDatabase) - offsetof(ControllerDatabase, master), 6489},
    {STATE_PLACE(work.monitor.statusSnapshot), sizeof(MonitorState::statusSnapshot),
     sizeof(MonitorState::statusSnapshot)},
    {STATE_PLACE(work.master.statusBlock), sizeof(MasterState::statusBlock),
     sizeof(MasterState::statusBlock)},
    {STATE_PLACE(work.log), sizeof(LogState), 0},
};

bool TouchesIoAssignment(const MemoryWindow& window) {
    return window.start < STATE_PLACE(database.ioLogicTable) &&
           window.start + window.length > STATE_PLACE(database.ioModes);
}

// Of the whole state others see only the database and what is offered for upload: the rest holds
// requests and typed codes.
bool OpenToEverybody(const Controller& c, const MemoryWindow& window) {
    if (window.Within(kDatabase, sizeof(ControllerDatabase)))
        return !HoldsSecret(window.start - kDatabase, window.length);
    return window.number != 0 ||
           std::ranges::any_of(c.work.remote.uploadBuffer, [&](const UploadBuffer& buffer) {
               return buffer.count && window.Within(buffer.position, buffer.count);
           });
}

void ActOnCommands(Controller& c, const MemoryWindow& window) {
    if (window.Touches(0, 7)) {
        DateTime time{};
        std::memcpy(&time.bcd, c.work.remote.commandBlock + 1, sizeof time.bcd);
        c.clock.SetClockFromDateTime(ClockForm::LocalBcd, time);
        c.work.panel.gps.gpsHoldoffTicks = 18000; // half an hour
        c.work.coord.clockChanged = c.work.unit.timeBaseRefreshRequest = kOn;
    }
    if (window.Touches(64, 67))
        c.work.remote.backupCountdown = c.work.plan.masterPatternTimer =
            c.work.now.comm.unitBackupTime ? uint16_t(c.work.now.comm.unitBackupTime) : 999;
}

std::optional<UploadNumber> UploadNamed(ConstBytes value) {
    constexpr uint8_t kFirstBuffer = 60;
    if (value.empty() || value[0] < kFirstBuffer || value[0] >= kFirstBuffer + kUploadBuffers)
        return {};
    return UploadNumber(value[0] - kFirstBuffer);
}

} // namespace

int ReadMemoryWindow(Controller& c, bool admin, SnmpValue& value) {
    if (value.tag != kTagOctets || value.length < MemoryWindow::kHeader) return kBadValue;
    const MemoryWindow window(value.Octets(), kAreas);
    if (const int status = window.CheckRead()) return status;
    if (!admin && !OpenToEverybody(c, window)) return kNoSuchName;
    std::ranges::copy(c.State().subspan(window.start, window.length),
                      value.data + MemoryWindow::kHeader);
    value.length = MemoryWindow::kHeader + window.length;
    return kNoError;
}

int WriteMemoryWindow(Controller& c, bool admin, ConstBytes value) {
    if (value.size() < MemoryWindow::kHeader) return kBadValue;
    const MemoryWindow window(value, kAreas);
    if (const int status = window.CheckWrite(value.size() - MemoryWindow::kHeader)) return status;
    if (!admin && !OpenToEverybody(c, window)) return kNoSuchName;
    if (window.number == kCommandArea)
        std::memcpy(c.work.remote.commandBlock + 1, &c.frame.clock.clockBcd, sizeof(BcdTime));
    for (uint32_t at = 0; at < window.length; ++at) {
        if (window.number == kCommandArea && !AnyHolds(kWritableCommands, window.address + at))
            continue;
        if (window.number == kConfigurationArea && c.work.now.unit.systemMasterMode != 3 &&
            AnyHolds(kOwnSettings, window.start - kDatabase + at))
            continue;
        c.State()[window.start + at] = value[MemoryWindow::kHeader + at];
    }
    if (window.number == kCommandArea) ActOnCommands(c, window);
    if (window.number == kConfigurationArea || window.number == kMasterArea)
        c.database.DatabaseNoteChange(
            kConfigurationChanged | (TouchesIoAssignment(window) ? +kIoMapChanged : 0), 10);
    return kNoError;
}

int ReadUploadDescriptor(Controller& c, SnmpValue& value) {
    const auto number = value.tag == kTagOctets ? UploadNamed(value.Octets()) : std::nullopt;
    if (!number) return kNoSuchName;
    UploadBuffer& buffer = DescribeUpload(c, *number);
    if (number == kStreamBuffer)
        buffer.count = uint16_t(ReadUploadBuffer(c.work.remote.circular, c.work.remote.stream));
    if (number == kStreamBuffer || number == kDetectorLogBuffer)
        buffer.holdOff = 0;
    else if (buffer.count)
        buffer.holdOff = 282;
    StoreLittleEndian<uint32_t>(value.data, buffer.position);
    StoreLittleEndian<uint16_t>(value.data + 4, buffer.count);
    value.length = 6;
    return kNoError;
}

int AcknowledgeUpload(Controller& c, ConstBytes value) {
    if (value.size() < 3) return kBadValue;
    const auto number = UploadNamed(value);
    if (!number) return kNoSuchName;
    UploadBuffer& buffer = DescribeUpload(c, *number);
    if (LoadLittleEndian<uint16_t>(&value[1]) != buffer.count) return kNoSuchName;
    buffer.holdOff = 0;
    EmptyUpload(c, *number);
    return kNoError;
}

int ReadTerminal(Controller& c, SnmpValue& value) {
    SnmpState& snmp = c.work.snmp;
    uint8_t* answer = snmp.terminalAnswer;
    if (!std::exchange(snmp.terminalRepeat, 0)) {
        answer[0] = 'F';
        answer[1] = 0;
        answer[2] = ++snmp.terminalReads;
        if (snmp.terminalOpen && !std::exchange(snmp.terminalGreeted, 1)) {
            std::fill_n(answer + 3, answer[1] = 6, ' ');
        } else if (MessageBuffer* message = c.queues.QueueGet(TRANSQUEUE)) {
            std::copy_n(message->data, answer[1] = uint8_t(std::min<int>(message->dataLength, 255)),
                        answer + 3);
            c.queues.Free(message);
        }
    }
    value.SetOctets(kTagOctets, {answer, 3u + answer[1]});
    return kNoError;
}

int WriteTerminal(Controller& c, ConstBytes value) {
    SnmpState& snmp = c.work.snmp;
    if (value.empty()) return kBadValue;
    if (value[0] != 0 && value[0] != 2) return snmp.terminalRepeat = 1, kNoError;
    if (snmp.terminalOpen) return kNoSuchName;
    const int link = value[0] == 0 ? 1 : 2;
    if (value.size() < 2 || value.size() < (link == 1 ? 5u : 2u + value[1])) return kBadValue;
    const ConstBytes text = link == 1 ? value.subspan(1, 4) : value.subspan(2, value[1]);
    snmp.terminalOpen = uint8_t(link);
    c.queues.QueueMoveAll(TRANSQUEUE, FreeQueue);
    c.transparentPort.Send(c.transparentPort.LineOf(link),
                           {reinterpret_cast<const char*>(text.data()), text.size()});
    return kNoError;
}

} // namespace caldrin

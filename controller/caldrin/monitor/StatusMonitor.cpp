#include "database/EventLogs.h"
#include "monitor/Monitors.h"
#include "PlatformHooks.h"

namespace caldrin {

namespace {

constexpr std::pair<int, int> kInputOfPoint[] = {
    {2, kInDoorOpen},   {6, kInManualControlEnable},
    {7, kInFree},       {9, kInAlarm + 2},
    {10, kInAlarm + 3}, {11, kInAlarm + 4},
    {12, kInAlarm + 5}, {kMonitorFlashPoint, kInCabinetFlash},
};
constexpr int kAlarm7Point = 86, kAlarmsFrom7 = 10;

void MapStatusPoints(Controller& c) {
    Working& work = c.work;
    MonitorState& monitor = work.monitor;
    uint8_t* point = work.log.pointState;
    const uint8_t* input = work.io.input;
    const int imaged = monitor.imageCursor++ % kStatusPoints, bit = 1 << imaged % 8;
    uint8_t& image = monitor.pointImage[imaged / 8];
    image = point[imaged] ? image | bit : image & ~bit;

    point[kPowerPoint] = work.log.powerEventLogged != 0;
    if (!work.log.powerEventLogged) work.log.pointLogged[kPowerPoint] = 1;
    for (const auto& [number, function] : kInputOfPoint) point[number] = input[function] != 0;
    for (int alarm = 0; alarm < kAlarmsFrom7; ++alarm)
        point[kAlarm7Point + alarm] = input[kInAlarm7 + alarm] != 0;
    point[kStopTimePoint] = input[kInR1StopTime] || input[kInR2StopTime];
    point[kCoordFailurePoint] = c.db.skippedPhases[0] || c.db.skippedPhases[1];
    point[kSystemDisabledPoint] = !work.now.coordOptions.systemControlEnable;
    point[kLocalFlashPoint] = input[kInLocalFlash] || input[kIn33xFlashSense];
    point[kServiceFaultPoint] = monitor.alarmServiceFault;
    point[kCycleFailPoint] = monitor.alarmCycleFail;
    point[kCoordFaultPoint] = monitor.alarmCoordFail;
    const uint8_t fault =
        work.io.cabinetFlashCause ? work.io.cabinetFlashCause : work.rings.ringStartupResult;
    point[kFaultPoint] = fault != 0;
    work.log.pointAttribute[kFaultPoint] = fault;

    const auto movable = [&](int usual, int chosen, int function) {
        point[chosen >= 1 && chosen <= kStatusPoints ? chosen - 1 : usual] = input[function] != 0;
    };
    movable(4, work.now.eventSettings.pointOfInput4, kInAlarm);
    movable(5, work.now.eventSettings.pointOfInput5, kInAlarm + 1);
}

bool SourceIsOn(const FieldIoState& io, const InputMapRecord& map) {
    constexpr uint8_t kFromOutputs = 0x40;
    const int code = map.source;
    if (map.flags & kFromOutputs) return code < 256 && io.output[code];
    if (code < kInVehChange) return io.detectorInputs[code - kInVehCall].state;
    if (code < kInPedCall) return io.detectorInputs[code - kInVehChange].pulse;
    if (code < kInHold) return io.pedDetectorInputs[code - kInPedCall];
    return code < kInputFunctions && io.input[code];
}

void ApplyInputMaps(Controller& c) {
    constexpr uint8_t kInverted = 0x80;
    for (const InputMapRecord& map : c.db.inputMaps)
        if (map.point >= 1 && map.point <= kStatusPoints && map.source)
            c.work.log.pointState[map.point - 1] =
                SourceIsOn(c.work.io, map) != bool(map.flags & kInverted);
}

// One changed queue alarm at a time is put before the event log.
void TrackAlarmWord(Working& work) {
    LogState& log = work.log;
    DetectorState& detectors = work.detectors;
    const uint16_t highest =
        std::bit_floor<uint16_t>(detectors.queueAlarmBits ^ detectors.queueAlarmBitsSeen);
    if (!highest || log.pointState[kQueueAlarmPoint] != log.pointLogged[kQueueAlarmPoint]) return;
    detectors.queueAlarmBitsSeen ^= highest;
    log.pointState[kQueueAlarmPoint] = (detectors.queueAlarmBits & highest) != 0;
    log.pointLogged[kQueueAlarmPoint] = !log.pointState[kQueueAlarmPoint];
    log.pointAttribute[kQueueAlarmPoint] = FirstOf(highest);
}

void TraceStatus(Working& work) {
    UploadBuffer& buffer = work.remote.uploadBuffer[kTraceBuffer];
    if (!work.remote.commandBlock[kTraceRequest] || buffer.holdOff) return;
    auto& trace = work.monitor.statusTrace;
    const ConstBytes address = BytesOf(work.now.comm.controllerAddress);
    if (!std::equal(address.begin(), address.end(), trace.header + 1)) buffer.count = 0;
    std::ranges::copy(address, trace.header + 1);
    Append(trace, buffer, work.monitor.statusSnapshot);
}

uint16_t ContinueCrc(uint16_t crc, ConstBytes octets) {
    for (const uint8_t octet : octets) {
        crc ^= octet << 8;
        for (int bit = 0; bit < 8; ++bit) crc = uint16_t(crc << 1 ^ (crc & 0x8000 ? 0x1021 : 0));
    }
    return crc;
}

void CompareSignature(Controller& c) {
    MonitorState& monitor = c.work.monitor;
    uint8_t& changedUnnoticed = c.work.log.pointState[kSignaturePoint];
    const bool known = std::exchange(c.db.signatureKnown, 1);
    if (monitor.signatureCrc == c.db.globalSetIDParameter) {
        changedUnnoticed = 0;
        return;
    }
    if (known) changedUnnoticed = 1;
    c.db.globalSetIDParameter = monitor.signatureCrc;
    c.database.DatabaseNoteChange(kSetIdChanged, 10);
    const uint8_t record[] = {0, 0, uint8_t(monitor.signatureCrc),
                              uint8_t(monitor.signatureCrc >> 8)};
    OfferUploadRecord(c.work.remote.circular, record);
}

void StepSignature(Controller& c) {
    constexpr int kFirstOctet = 4, kOctets = 30000, kOctetsAStep = 20;
    MonitorState& monitor = c.work.monitor;
    if (const uint32_t changes = c.frame.database.dbChangeMask) {
        if (changes & ~kSetIdChanged) c.db.signatureKnown = 0;
        monitor.signatureStep = kSignatureIdle;
        return;
    }
    if (monitor.signatureStep == kSignatureStart)
        monitor.signatureCrc = monitor.signaturePosition = 0;
    if (monitor.signatureStep == kSignatureFinish) CompareSignature(c);
    if (monitor.signatureStep == kSignatureSum && monitor.signaturePosition < kOctets) {
        monitor.signatureCrc = ContinueCrc(
            monitor.signatureCrc,
            BytesOf(c.db).subspan(kFirstOctet + monitor.signaturePosition, kOctetsAStep));
        if ((monitor.signaturePosition += kOctetsAStep) < kOctets) return;
    }
    monitor.signatureStep = (monitor.signatureStep + 1) % (kSignatureFinish + 1);
}

// A report group is eight status points. One that has newly come on, and is enabled, is told to the
// central system.
void RaiseReport(Controller& c) {
    for (uint8_t group = 0; uint8_t & seen : c.work.monitor.reportGroupSeen) {
        uint8_t bits = 0;
        for (int bit = 0; bit < 8; ++bit)
            bits |= (c.work.log.pointState[8 * group + bit] != 0) << bit;
        const uint8_t enabled = c.work.remote.commandBlock[kReportEnables + group++];
        if (!(bits & ~std::exchange(seen, bits) & enabled)) continue;
        if (MessageBuffer* report = c.queues.Take()) {
            report->messageKind = kOutputMessage;
            report->stationAddress = c.work.now.comm.controllerAddress;
            report->SetContent(std::array{group, bits});
            c.queues.SendOnLine(c.transparentPort.LineOf(kRelayPort), report);
        }
        return; // the later groups wait for the next run
    }
}

void ResetStatusBuffers(RemoteState& remote) {
    Clear(remote.controls);
}

void SecondPassed(Working& work) {
    CountDown(work.io.manualControlTimer);
    CountDown(work.remote.backupCountdown);
    if (!work.remote.backupCountdown && work.now.comm.unitBackupTime)
        ResetStatusBuffers(work.remote);
}

void MinutePassed(Controller& c) {
    StepRemoteCommandMinutes(c.work.remote);
    if (!c.work.log.powerEventLogged) return;
    c.db.lastRunTime = c.frame.clock.clockBcd;
    c.frame.database.dbSaveRequest = 1;
}

void InitLinkStatistics(ControllerDatabase& db) {
    std::ranges::fill(db.linkTimers, LinkTimers{582, 582, 60000, INT32_MAX});
}

void ApplyPortTimers(Controller& c) {
    Copy(c.state.module.linkTimers, c.db.linkTimers);
}

} // namespace

void StatusMonitorStartUp(Controller& c) {
    InitUploadDirectory(c.work.remote);
    InitLinkStatistics(c.db);
    ApplyPortTimers(c);
}

void OsEventCallback(Controller& c, int event) {
    c.work.monitor.alarmEvents += event == kAlarmEvent;
    c.work.monitor.linkEvents += event == kLinkEvent;
    if (event == kInterruptEvent || event == kHangUpEvent) LogOutputHook(uint8_t(event));
}

void StatusMonitorTask(Controller& c) {
    Working& work = c.work;
    MonitorState& monitor = work.monitor;
    CountDown(work.remote.uploadBuffer[monitor.monitorTick++ % std::size(work.remote.uploadBuffer)]
                  .holdOff);
    if (monitor.monitorTick % 2) {
        TraceStatus(work);
        LogClearRequests(c);
        if (UnitIsTiming(work)) LogPatternChange(c);
        TrackAlarmWord(work);
    } else {
        MapStatusPoints(c);
        ApplyRemoteCommands(c);
        ApplyInputMaps(c);
        if (c.frame.clock.clockBcd.month) InputEventMonitor(c); // once the clock has been read
    }
    OfferVolumeOccupancyReport(c);
    if (monitor.monitorTick % 4 == 0) {
        StepSignature(c);
        RaiseReport(c);
    }
    if ((monitor.monitorTenths = (monitor.monitorTenths + 1) % 10) == 0) SecondPassed(work);
    const uint8_t minute = c.frame.clock.clockBcd.minute;
    if (std::exchange(monitor.minuteSeen, minute) != minute) MinutePassed(c);
    UpdateCycleRecord(c);
}

} // namespace caldrin

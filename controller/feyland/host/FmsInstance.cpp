#include "host/FmsInstance.h"
#include "host/Routines.h"
#include "host/Tasks.h"
#include "PlatformHooks.h"

namespace feyland {
namespace {

constexpr uint8_t kIoType = 2;
constexpr uint16_t kLongQueue = 253;

constexpr ByteRange kTransactionRanges[] = {{4, 44218}, {44222, 86664}};

constexpr QueueDefinition kOwnQueues[] = {
    {COMMANDQUEUE, "COMMANDQUEUE", kLongQueue},
    {RESPONSEQUEUE, "RESPONSEQUEUE", kLongQueue},
    {UDPOUTQUEUE, "UDPOUTQUEUE", kLongQueue},
    {UDPCMDRESPQUEUE, "UDPCMDRESPQUEUE", 1},
    {ASYNC1OUTQUEUE, "ASYNC1OUTQUEUE", kLongQueue},
    {AS1CMDRESPQUEUE, "AS1CMDRESPQUEUE", 1},
    {ASYNC2OUTQUEUE[0], "ASYNC2OUTQUEUE", kLongQueue},
    {AS2CMDRESPQUEUE[0], "AS2CMDRESPQUEUE", 1},
    {ASYNC2OUTQUEUE[1], "ASYNC2OUTQUEUE", kLongQueue},
    {AS2CMDRESPQUEUE[1], "AS2CMDRESPQUEUE", 1},
    {ASYNC2OUTQUEUE[2], "ASYNC2OUTQUEUE", kLongQueue},
    {AS2CMDRESPQUEUE[2], "AS2CMDRESPQUEUE", 1},
    {UDPINQUEUE, "UDPINQUEUE", kLongQueue},
};

UnitLayout LayoutOf(StationState& state) {
    return {.frame = state.work.frame,
            .instance = state.instance,
            .display = state.module.display,
            .queues = {state.module.queues, state.module.buffers, state.module.ports,
                       PutRule::RefuseAboveLimit},
            .database = BytesOf(state.database),
            .transaction = BytesOf(state.transaction),
            .transactionRanges = kTransactionRanges,
            .clockSettings = state.work.unit.clockSettings,
            .portSettings = state.module.portSettings,
            .tasks = kTaskTables,
            .repeatGroup = {}};
}

// The computer's time has its own daylight saving already, so the station knows no built-in rule:
// it needs both months.
ClockSettings ClockSettingsOf(const DstParameters& dst) {
    return {.globalDaylightSaving = dst.startMon && dst.endMon ? dst.dstEnable : uint8_t(0),
            .gmtOffsetWest = dst.sign,
            .gmtOffsetHours = dst.timeZone,
            .dstSpringMonth = dst.startMon,
            .dstSpringWeek = dst.startWeek,
            .dstFallMonth = dst.endMon,
            .dstFallWeek = dst.endWeek};
}

} // namespace

FmsInstance::FmsInstance(std::string_view databaseName, HostClock hostClock, Syslog& syslog)
    : EmulatedUnit(databaseName, LayoutOf(state)), hostClock(std::move(hostClock)), syslog(syslog) {
    Initialise();
}

void FmsInstance::Reset() {
    requestSocket.Close();
    Clear(state);
    fileOutputEnabled = true;
    Initialise();
}

void FmsInstance::Initialise() {
    instance.ioType = kIoType;
    StartUp();
    SetUpQueues();
}

void FmsInstance::SetUpQueues() {
    OpenPorts(StandardQueues());
    for (const QueueDefinition& queue : kOwnQueues) queues.QueueInit(queue);
}

void FmsInstance::StartUp() {
    frame.runTenths = 10;
    frame.runSeconds = 60;
    frame.database.dbCreateTransaction = kNoTransaction;
    PanelStartUp(*this);
    SetStationIdentification(*this);

    database.DatabaseLoad();
    if (configuredLogLevel) db.syslogLevel = *configuredLogLevel;
    RefreshClock();
    FMSstationStartup(*this);
    FMSadaptiveInit(*this);

    queues.OpenPort(kMainProcessPort, GetProcessIdentity());
    tasks.LoadTaskTables();
    FMSapplySettings(*this);
}

void FmsInstance::RefreshClock() {
    work.unit.clockSettings = ClockSettingsOf(db.dstParameters);
    clock.SetSystemSeconds(SecondsOf(hostClock()));
    clock.UpdateClock();
    work.unit.clockAndStatus.clock = frame.clock.clockBcd;
}

void FmsInstance::Run() {
    CountStep();
    RunTasks(*this);
    WriteQueuedFile();
    ExchangeParallelIo();
    DiscardHdlcOutput();
    ServeAsyncLines();
    HandOutDatagram(UDPOUTQUEUE);
    TakeInDatagram(UDPINQUEUE, UDPOUTQUEUE);
}

void FmsInstance::RunTask(uint8_t body) {
    RunTaskBody(*this, TaskId(body));
}

void FmsInstance::DiscardHdlcOutput() {
    for (const auto& [queue, report] :
         {std::pair(ASYNC1OUTQUEUE, "<%d>Discarding HDLC data to ASYNC1 queue"),
          std::pair(ASYNC2OUTQUEUE[0], "<%d>Discarding HDLC data to ASYNC2 queue")})
        while (MessageBuffer* message = queues.QueueGet(queue)) {
            SyslogSend(kLogDebug, report);
            queues.Free(message);
        }
}

void FmsInstance::GetUdpTx(BRENIX_UDPIO& datagram) {
    if (datagram.valid || !instance.udpTxPending) return;
    EmulatedUnit::GetUdpTx(datagram);
    std::copy_n(datagram.linkCounter, 2, state.module.linkCounter);
}

void FmsInstance::SetUdpRx(const BRENIX_UDPIO& datagram) {
    EmulatedUnit::SetUdpRx(datagram);
    std::copy_n(datagram.linkCounter + 2, 2, state.module.linkCounter + 2);
}

} // namespace feyland

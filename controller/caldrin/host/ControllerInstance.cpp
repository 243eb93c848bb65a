#include "host/ControllerInstance.h"
#include "host/Routines.h"
#include "host/Tasks.h"
#include "PlatformHooks.h"

namespace caldrin {
namespace {

constexpr ByteRange kTransactionRanges[] = {
    {offsetof(ControllerDatabase, unit), offsetof(ControllerDatabase, globalSetIDParameter) - 1}};

UnitLayout LayoutOf(ControllerState& state) {
    return {.frame = state.work.frame,
            .instance = state.instance,
            .display = state.module.display,
            .queues = {state.module.queues, state.module.buffers, state.module.ports,
                       PutRule::NeverRefuse},
            .database = BytesOf(state.database),
            .transaction = BytesOf(state.transaction),
            .transactionRanges = kTransactionRanges,
            .clockSettings = state.database.clock,
            .portSettings = state.database.ports,
            .tasks = kTaskTables,
            .repeatGroup = kRingSlots};
}

void Override(Bytes inputs, int number, uint32_t on) {
    if (number >= 1 && size_t(number) <= inputs.size())
        inputs[number - 1] = on ? kHostInputOn : kHostInputOff;
}

} // namespace

ControllerInstance::ControllerInstance(std::string_view instanceName, uint8_t ioType)
    : EmulatedUnit(instanceName, LayoutOf(state)) {
    instance.ioType = ioType;
}

void ControllerInstance::ClearState() {
    Clear(work);
    Clear(state.database);
    Clear(state.transaction);
}

void ControllerInstance::Reset() {
    const uint8_t ioType = instance.ioType;
    ClearState();
    Clear(state.module);
    Clear(instance);
    instance.ioType = ioType;
    fileOutputEnabled = true;
    started = false;
}

void ControllerInstance::OpenDataModule() {
    if (const int answer = OpenDataModuleHook("2070DMOD")) LogEvent(8, 2, 9, answer);
}

void ControllerInstance::SetStartupDefaults() {
    frame.runTenths = 10;
    frame.runSeconds = 60;
    frame.panel.backlightMinutes = 2;
    frame.database.dbCreateTransaction = kNoTransaction;
    work.now.unit.systemMasterMode = 1;
    work.io.ioCommCount = 4;
    Clear(display.text);
    PanelStartUp(*this);
    StatusMonitorStartUp(*this);
    SnmpInitDefaults(*this);
    ClearModemState(*this);
    MasterReset(*this);
}

void ControllerInstance::StartUp() {
    ClearState();
    OpenDataModule();
    SetStartupDefaults();
    database.DatabaseLoad();
    if (ApplyHostConfiguration(state.hostConfig, db, communities)) {
        frame.panel.toneRequest = 2;
        frame.panel.toneCode = 10;
    }
    queues.OpenPort(kMainProcessPort, GetProcessIdentity());
    InstallEventHandler(OsEventCallback);
    if (const int answer = CreateAlarm(kAlarmEvent, 4)) LogEvent(8, 7, 29, answer);
    tasks.LoadTaskTables();
    PlanSetUp(*this);
    ResetOutputsAndDetectors(*this);
    ClearCabinetFaultState(*this);

    work.unit.unitNotRunning = kOn;
    for (Bytes shown : std::initializer_list<Bytes>{
             work.rings.phaseRedOn, work.rings.phaseDontWalkOn, work.overlaps.overlapRed,
             work.overlaps.overlapOutRed, work.overlaps.overlapPermLatch})
        std::ranges::fill(shown, 1);
    OpenPorts(StandardQueues());
    started = true;
}

void ControllerInstance::WatchOverrun() {
    SchedulerState& scheduler = frame.scheduler;
    if (scheduler.overrunLogged ? scheduler.pendingSubTicks >= 3 : scheduler.pendingSubTicks < 6)
        return;
    scheduler.overrunLogged = !scheduler.overrunLogged;
    LogEvent(10, scheduler.overrunLogged ? 1 : 2, 64, scheduler.pendingSubTicks, 1);
}

void ControllerInstance::SignalTick() {
    const PortRecord& io = queues.Port(kParallelIoPort);
    if (const int answer = io.present ? ProcessStub(io.process, kTickEvent) : 0)
        LogEvent(10, 3, 1, answer, 1);
}

void ControllerInstance::Run() {
    if (!started) StartUp();
    CountStep();
    WatchOverrun();
    if (tasks.ArmTickTask()) SignalTick();
    tasks.SchedulerPass();
    WriteQueuedFile();
    ExchangeParallelIo();
    ServeAsyncLines();
    while (HandOutDatagram(UDPQUEUE)) {} // the host sees the last
    TakeInDatagram(SNMPQUEUE, UDPQUEUE);
}

void ControllerInstance::RunTask(uint8_t body) {
    RunTaskBody(*this, TaskId(body));
}

int ControllerInstance::GetData(int code, int index) {
    if (code != kCodeChannelState) return -1;
    if (index < 1 || index > kChannels) return 0;
    const ChannelDrive& drive = work.io.channelDrive[index - 1];
    return (drive.red ? 1 : 0) | (drive.yellow ? 2 : 0) | (drive.green ? 4 : 0);
}

int ControllerInstance::SetData(int code, int index1, int index2, uint32_t value) {
    if (code == kCodePedInput)
        Override(state.module.hostPedInputs, index1, value);
    else if (code == kCodeDetectorInput)
        Override(state.module.hostDetectorInputs, index1, value);
    else if (!StageHostCode(state.hostConfig, code, index1, index2, value))
        return EmulatedUnit::SetData(code, index1, index2, value);
    return 0;
}

} // namespace caldrin

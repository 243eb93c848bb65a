#include "panel/screens/Screens.h"
#include "PlatformHooks.h"

namespace caldrin {
namespace {

constexpr int kAsyncLines = 4, kSerialPorts = 8, kFunctions = 8;

bool ResetPortChangeFlags(PanelEngine& panel) {
    Clear(Of(panel).work.panel.portRowChanged);
    Of(panel).work.now.portsApplied = 0;
    return true;
}

bool NotePortRowChanged(PanelEngine& panel) {
    auto& portRowChanged = Of(panel).work.panel.portRowChanged;
    if (panel.state.rowNumber < std::size(portRowChanged))
        portRowChanged[panel.state.rowNumber] = 1;
    return true;
}

bool CheckSyncPortChange(PanelEngine& panel) {
    return RunTimerIsOff(panel) && NotePortRowChanged(panel);
}

// false: the channel is closed or full, or no buffer is free
bool Reconfigure(Controller& c, int port) {
    MessageBuffer* reconfigureMessage = c.queues.Port(port).present ? c.queues.Take() : nullptr;
    if (!reconfigureMessage) return false;
    reconfigureMessage->messageKind = kReconfigureMessage;
    return c.queues.Send(PortQueue(port), reconfigureMessage);
}

int SignalTask(Controller& c, int port) {
    return ProcessStub(c.queues.Port(port).process, kTickEvent);
}

bool ApplySerialPorts(PanelEngine& panel) {
    Controller& c = Of(panel);
    Copy(c.state.module.portSettings.serialPort, c.db.ports.serialPort);
    for (int line = 0; line < kAsyncLines; ++line) {
        const int port = c.db.ports.asyncChannel[line].hardwarePort;
        if (port >= 1 && port <= kSerialPorts && c.work.panel.portRowChanged[port])
            Reconfigure(c, kAsyncPort[line]);
    }
    return true;
}

bool SharePort(const auto& channels) {
    return std::ranges::any_of(channels, [&](const auto& one) {
        return one.hardwarePort && std::ranges::count_if(channels, [&](const auto& other) {
                                       return other.hardwarePort == one.hardwarePort;
                                   }) > 1;
    });
}

bool ApplyPortBinding(PanelEngine& panel) {
    Controller& c = Of(panel);
    const PortSettings& ports = c.db.ports;
    if (SharePort(ports.asyncChannel) || SharePort(ports.syncChannel))
        return panel.PanelWarningBox(WarningBox::PortShared);
    Copy(c.state.module.portSettings.asyncChannel, ports.asyncChannel);
    Copy(c.state.module.portSettings.syncChannel, ports.syncChannel);
    for (int line = 0; line < kAsyncLines; ++line)
        if (c.work.panel.portRowChanged[line + 1] && Reconfigure(c, kAsyncPort[line]))
            SignalTask(c, kAsyncPort[line]);
    c.work.now.portsApplied = 0;
    return true;
}

bool ApplyIpSetup(PanelEngine& panel) {
    Controller& c = Of(panel);
    Copy(c.state.module.portSettings.ip, c.db.ports.ip);
    if (const int failure = Reconfigure(c, kUdpPort) ? SignalTask(c, kUdpPort) : 0)
        c.LogEvent(18, 1, 31, failure);
    return true;
}

Screen SerialPorts() {
    const std::string_view columns = "/SP# Baud FCM";
    return Down("Hardware Port Parameters", Under(columns),
                {kSerialPorts, sizeof(SerialPortRecord)},
                {RowNumber(),
                 Choice(DB(ports.serialPort[0].baudCode), "1200|2400|4800|9600|19.2|38.4")
                     .Before(NotePortRowChanged),
                 Number(DB(ports.serialPort[0].fcm), 6).Before(NotePortRowChanged)})
        .Subtitle(Line(columns))
        .Markers(15)
        .OnExit(ApplySerialPorts);
}

Screen PortBinding() {
    constexpr const char* kLines = "NONE|ASYNC1|ASYNC2|ASYNC3|ASYNC4";
    constexpr const char* kChannels[kAsyncLines] = {
        "Async1:   @        @  @     Sync1:     @", "Async2:   @        @  @     Sync2:     @",
        "Async3:   @        @  @", "Async4:   @        @  @"};
    constexpr const char* kUses[kFunctions] = {"TS2 CVM:      @           FIO20  : SYNC1",
                                               "CMU/MMU:      @           TS2IO  : SYNC2",
                                               "Opticom:      @",
                                               "LoopDet:      @",
                                               "GPS    :      @",
                                               "SysUp  :      @",
                                               "SysDown:      @",
                                               "Shell  :      @"};
    std::vector<PanelLine> lines;
    for (int n = 0; n < kAsyncLines; ++n) {
        const auto noted = [&](Field field) {
            return field.Moved(n * sizeof(AsyncChannelRecord)).Before(NotePortRowChanged);
        };
        const Field sync = Choice(DB(ports.syncChannel[0].hardwarePort), "OFF|||SP3S||SP5S||||SPBS")
                               .Before(CheckSyncPortChange);
        lines.push_back(Line(
            kChannels[n],
            {noted(Choice(DB(ports.asyncChannel[0].hardwarePort), "OFF|SP1|SP2|SP3|SP4||||SP8")),
             noted(Choice(DB(ports.asyncChannel[0].echoChannel), kLines)),
             noted(Number(DB(ports.asyncChannel[0].mode), 2)),
             sync.Moved(n * sizeof(SyncChannelRecord)).Times(n < 2)}));
    }
    lines.push_back(Line("Func     Chan"));
    for (int n = 0; n < kFunctions; ++n)
        lines.push_back(Line(kUses[n], {Choice(DB(ports.portFunction[0].asyncLine), kLines)
                                            .Moved(n * sizeof(PortFunctionRecord))
                                            .Before(NotePortRowChanged)}));
    return Lines("Port Binding", std::move(lines))
        .Subtitle(Line("Async   Hdwr                Sync   Hdwr"))
        .Subtitle(Line("Chan    Port  Echo/Mode     Chan   Port"))
        .Markers(24)
        .OnExit(ApplyPortBinding);
}

Screen IpSetup() {
    const auto octets = [](Datum address) { return Number({address.at, 1}).Times(4); };
    return Lines("IP Setup",
                 {Line("Addr   @.  @.  @.  @ 1   @.  @.  @.  @",
                       {octets(DB(ports.ip[0].address)), octets(DB(ports.ip[1].address))}),
                  Line("Mask   @.  @.  @.  @ 2   @.  @.  @.  @",
                       {octets(DB(ports.ip[0].mask)), octets(DB(ports.ip[2].address))}),
                  Line("Bcst   @.  @.  @.  @", octets(DB(ports.ip[0].broadcast))),
                  Line("Gate   @.  @.  @.  @", octets(DB(ports.ip[0].gateway))),
                  Line("Port    @", {Number(DB(ports.ip[0].port), 9999)})})
        .Subtitle(Line(Indented(5, "IP 1              Hosts")))
        .Subtitle(Line(Indented(5, "---------------   ---------------")))
        .OnExit(ApplyIpSetup);
}

bool ClearEditArea(PanelEngine& panel) {
    Clear(EditArea(panel));
    return true;
}

bool MasterCommandHandler(PanelEngine& panel) {
    panel.PanelCommitPending();
    if (const int command = EditArea(panel).downloadChoice)
        Of(panel).work.panel.download[command - 1] = {.asked = 1, .answered = 0};
    return true;
}

bool LoadCommCounters(PanelEngine& panel) {
    std::ranges::transform(panel.unit.instance.channelCounters, EditArea(panel).counters,
                           [](const ChannelCounters& counted) {
                               return ShownCounters{counted.rxBytes,  counted.rxCount,
                                                    counted.rxErrors, counted.rxCrcErrors,
                                                    counted.txBytes,  counted.txCount};
                           });
    return true;
}

bool InstallCommCounterClearKey(PanelEngine& panel) {
    panel.InstallSoftKey(kClearKeySlot, ClearCommCounters);
    return true;
}

Screen ChannelCounterScreen() {
    const std::string_view columns = "Chan Bytes Count Error CRCEr Bytes Count";
    const Composer name = [](PanelEngine&, int channel) {
        return channel == kEthernetChannel ? PanelText{"Enet"} : PanelText::Of("%d", channel + 1);
    };
    return Down("     Rx..................... Tx.........", Under(columns),
                {kEthernetChannel + 1, sizeof(ShownCounters)},
                {Text(name, 4).Drawn(LoadCommCounters),
                 Number(EDIT(counters[0].rxBytes), 65535).Shown().Times(6)})
        .Subtitle(Line(columns))
        .Then(Line("C-Clear Counters"))
        .Live()
        .OnEntry(InstallCommCounterClearKey)
        .Help(kCommunicationHelp);
}

} // namespace

bool ClearCommCounters(PanelEngine& panel) {
    Clear(panel.unit.instance.channelCounters);
    return true;
}

void AddCommunicationScreens(Screens& screens) {
    screens[73] =
        Menu("Communication Menu",
             {"1.General Parms  4.Req Downld 7.Status", "2.Port Parms     5.IP Setup",
              "3.Reserved       6.Binding"},
             {74, {76, ResetPortChangeFlags}, 0, 170, 249, {167, ResetPortChangeFlags}, 98})
            .Help(kCommunicationHelp);
    screens[74] = Lines(
        "General Parms       SysUp Modem Parms",
        {Line("Station ID      @   Modem           @",
              {Number(DB(comm.controllerAddress), 65535), OnOff(DB(comm.dialEnable)).Right()}),
         Line("Group ID        @   DialTime        @",
              {Number(DB(comm.groupAddress), 65535), Number(DB(comm.dialTimeoutSeconds))}),
         Line("Master ID       @   IdleTime        @",
              {Number(DB(comm.lenientScalarWord), 65535), Number(DB(comm.relayHoldSeconds))}),
         Line("                    Tel  @@@@@@@@@@@@",
              Number(DB(comm.dialDigits[0]), 9).Times(12))});
    screens[76] = SerialPorts();
    screens[167] = PortBinding();
    screens[249] = IpSetup();
    screens[170] =
        Form("Request Download", 15,
             {{"Download",
               Choice(EDIT(downloadChoice), "NONE|LOCAL|MASTER").After(MasterCommandHandler)}})
            .OnEntry(ClearEditArea);
    screens[98] = ChannelCounterScreen();
}

} // namespace caldrin

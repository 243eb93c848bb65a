#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr int kFirstAsyncLine = 0;

bool ResetPortChangeFlags(PanelEngine& panel) {
    Clear(EditArea(panel).portRowChanged);
    Of(panel).work.now.portsApplied = 0;
    return true;
}

bool NotePortRowChanged(PanelEngine& panel) {
    EditArea(panel).portRowChanged[panel.state.lineIndex] = 1;
    return true;
}

void Reconfigure(Controller& c, int port) {
    if (!c.queues.Port(port).present) return;
    if (MessageBuffer* message = c.queues.Take())
        message->messageKind = kReconfigureMessage, c.queues.Send(PortQueue(port), message);
}

bool ApplySerialPorts(PanelEngine& panel) {
    Controller& c = Of(panel);
    Copy(c.state.module.portSettings.serialPort, c.db.ports.serialPort);
    for (int line = 0; line < 4; ++line)
        if (const int port = c.db.ports.asyncChannel[line].hardwarePort;
            port >= 1 && port <= 8 && EditArea(panel).portRowChanged[port - 1])
            Reconfigure(c, kAsyncPort[line]);
    return true;
}

bool SharePort(const auto& channels) {
    return std::ranges::any_of(channels, [&](const auto& one) {
        return one.hardwarePort &&
               std::ranges::count_if(channels, [&](const auto& other) { return other.hardwarePort == one.hardwarePort; }) > 1;
    });
}

bool ApplyPortBinding(PanelEngine& panel) {
    Controller& c = Of(panel);
    if (SharePort(c.db.ports.asyncChannel) || SharePort(c.db.ports.syncChannel))
        return panel.PanelWarningBox(WarningBox::PortShared);
    for (int line = 0; line < 4; ++line)
        if (EditArea(panel).portRowChanged[kFirstAsyncLine + line]) Reconfigure(c, kAsyncPort[line]);
    c.work.now.portsApplied = 0; // the next tick copies the settings
    return true;
}

bool ApplyIpSetup(PanelEngine& panel) {
    Copy(Of(panel).state.module.portSettings.ip, Of(panel).db.ports.ip); // the host owns the socket: there is nothing to reopen
    return true;
}

PanelScreen PortBinding() {
    const char* lines = "NONE|ASYNC1|ASYNC2|ASYNC3|ASYNC4";
    PanelScreen screen =
        Down("Async   Hdwr                Sync   Hdwr", {4, sizeof(AsyncChannelRecord), 1, -1},
             {{10, Choice(DB(ports.asyncChannel[0].hardwarePort), "OFF|SP1|SP2|SP3|SP4||||SP8").Before(NotePortRowChanged)},
              {19, Choice(DB(ports.asyncChannel[0].echoChannel), lines).Before(NotePortRowChanged)},
              {22, Number(DB(ports.asyncChannel[0].mode), 2).Before(NotePortRowChanged)},
              {38, Choice(DB(ports.syncChannel[0].hardwarePort), "OFF|||SP3S||SP5S||||SPBS").Before(RunTimerIsOff)}});
    PanelPage& page = screen.pages[0];
    page.heading.push_back(Line("Chan    Port  Echo/Mode     Chan   Port"));
    for (int n = 1; PanelLine & line : page.lines) {
        line.labels[0].text = PanelText::Of(n <= 2 ? "Async%d:                     Sync%d:" : "Async%d:", n, n).chars;
        if (n++ > 2) line.items.pop_back();
    }
    page.lines.push_back(Line("Func     Chan"));
    int function = 0;
    for (const char* name : {"TS2 CVM:                 FIO20  : SYNC1", "CMU/MMU:                 TS2IO  : SYNC2",
                             "Opticom:", "LoopDet:", "GPS    :", "SysUp  :", "SysDown:", "Shell  :"})
        page.lines.push_back(
            Line(name,
                 {{14, Choice(DB(ports.portFunction[0].asyncLine), lines).Moved(function++ * int(sizeof(PortFunctionRecord)))}}));
    page.heading.insert(page.heading.begin(), Line("Port Binding"));
    screen.markerColumn = 24;
    screen.onExit = ApplyPortBinding;
    return screen;
}

} // namespace

void AddCommunicationScreens(Screens& screens) {
    screens[73] = Menu("Communication Menu",
                       {"1.General Parms  4.Req Downld 7.Status", "2.Port Parms     5.IP Setup", "3.Reserved       6.Binding"},
                       {74, {76, ResetPortChangeFlags}, 0, 170, 249, {167, ResetPortChangeFlags}, 98});
    screens[74] = Form("General Parms       SysUp Modem Parms", 14,
                       {{"Station ID", Number(DB(comm.controllerAddress), 65535)},
                        {"Group ID", Number(DB(comm.groupAddress), 65535)},
                        {"Modem", OnOff(DB(comm.dialEnable))},
                        {"DialTime", Number(DB(comm.dialTimeoutSeconds))},
                        {"IdleTime", Number(DB(comm.relayHoldSeconds))},
                        {"Telephone", Number(DB(comm.dialDigits[0]), 9), 12}});
    screens[76] = Down("Hardware Port Parameters", {8, sizeof(SerialPortRecord)},
                       {{8, Choice(DB(ports.serialPort[0].baudCode), "1200|2400|4800|9600|19.2|38.4").Before(NotePortRowChanged)},
                        {12, Number(DB(ports.serialPort[0].fcm), 6).Before(NotePortRowChanged)}});
    screens[76].pages[0].heading.push_back(Line("/SP# Baud FCM"));
    screens[76].onExit = ApplySerialPorts;
    screens[167] = PortBinding();
    screens[170] = Form("Request Download", 10, {{"Download", Choice(EDIT(downloadRequest), "NONE|LOCAL|MASTER")}});
    screens[170].onEntry = [](PanelEngine& panel) { return EditArea(panel).downloadRequest = 0, true; };

    const auto own = [](Datum octet) { return Column{7, Number(octet), 4, 4}; };
    const auto host = [](Datum octet) { return Column{25, Number(octet), 4, 4}; };
    screens[249] =
        Lines("IP Setup",
              {Line("     IP 1              Hosts"), Line("     ---------------   ---------------"),
               Line("Addr", {own(DB(ports.ip[0].address.octet[0])), host(DB(ports.ip[1].address.octet[0]))}),
               Line("Mask", {own(DB(ports.ip[0].mask.octet[0])), host(DB(ports.ip[2].address.octet[0]))}),
               Line("Bcst", {own(DB(ports.ip[0].broadcast.octet[0]))}), Line("Gate", {own(DB(ports.ip[0].gateway.octet[0]))}),
               Line("Port", {{8, Number(DB(ports.ip[0].port), 9999)}})});
    screens[249].onExit = ApplyIpSetup;

    const auto count = [](Datum counter) { return Number(counter, 99999).Shown(); };
    screens[98] = Live(Lines("     Rx..................... Tx.........",
                             {Line("Chan Bytes Count Error CRCEr Bytes Count"), Line("1"), Line("2"), Line("3"), Line("4"),
                              Line("Enet", {{15, count(DATUM(instance.datagramsIn))},
                                            {21, count(DATUM(instance.datagramsDropped))},
                                            {39, count(DATUM(instance.datagramsOut))}}),
                              Line("C-Clear Counters")}));
    screens[98].onEntry = InstallSoftKey<3, kClearCommCounters>;
}

} // namespace caldrin

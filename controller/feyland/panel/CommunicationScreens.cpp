#include "panel/Screens.h"

namespace feyland {
namespace {

// The ports run with a copy of their settings, which the next tick takes anew.
bool ApplyPortSettings(PanelEngine& panel) {
    Of(panel).work.unit.portsCopied = 0;
    return true;
}

Screen IpSetupScreen() {
    const std::pair<const char*, Datum> kAddresses[] = {
        {"Address", DB(network[0].address.octet[0])},
        {"Mask", DB(network[0].mask.octet[0])},
        {"Broadcast", DB(network[0].broadcast.octet[0])},
        {"Gateway", DB(network[0].gateway.octet[0])},
        {"Central 1", DB(network[1].address.octet[0])},
        {"Central 2", DB(network[2].address.octet[0])}};
    std::vector<PanelLine> lines;
    for (const auto& [label, octet] : kAddresses)
        AddAddress(lines.emplace_back(Line(label)), 12, Number(octet), 1);
    lines.push_back(LineWith("Port", {{16, Number(DB(network[0].port), 65535)}}));
    lines.push_back(LineWith("File Port         (at the next start)",
                             {{16, Number(DB(network[0].requestPort), 65535)}}));
    Screen screen = Lines("IP Setup", std::move(lines));
    screen.markerColumn = 10;
    return screen;
}

Screen BindingScreen() {
    constexpr ValueNameList kLines = "NONE|ASYNC1|ASYNC2|ASYNC3|ASYNC4";
    std::vector<PanelLine> lines;
    for (int line = 0; line < 4; ++line) {
        const int moved = line * sizeof(AsyncChannelRecord);
        lines.push_back(LineWith(
            Numbered("Async%d:", line + 1),
            {{12,
              Choice(DB(asyncChannel[0].hardwarePort), "OFF|SP1|SP2|SP3|SP4||||SP8").Moved(moved)},
             {21, Choice(DB(asyncChannel[0].echoChannel), kLines).Moved(moved)},
             {27, Number(DB(asyncChannel[0].mode), 2).Moved(moved)}}));
    }
    for (int line = 0; line < 2; ++line)
        lines.push_back(LineWith(Numbered("Sync%d:", line + 1),
                                 {{13, Choice(DB(syncChannel[0].hardwarePort), "OFF|||SP3S||SP5S")
                                           .Moved(line * sizeof(SyncPortRecord))}}));
    lines.push_back(
        LineWith("TS2 CVM:", {{15, Choice(DB(portFunction[kFlashNoticePort].asyncLine), kLines)}}));
    lines.push_back(
        LineWith("SysUp  :", {{15, Choice(DB(portFunction[kRelayPort].asyncLine), kLines)}}));
    Screen screen = Lines("Binding   Port  Echo    Mode", std::move(lines));
    screen.markerColumn = 8;
    screen.onExit = ApplyPortSettings;
    return screen;
}

Screen RetryScreen() {
    const Table& table = RetryTimesTable();
    return Named(kPortNames, Listing("Retry Times", "Interface  Timeout  Retries",
                                     {kEnet0 + 1, sizeof(RetryTimes)},
                                     {FieldOf(table, "timeout"), FieldOf(table, "retries")}));
}

// A line for each element of a table of one group, under the element's own title.
Screen FormOf(const char* title, const Table& table) {
    std::vector<PanelLine> lines;
    for (const Element& element : table.groups[0].elements)
        lines.push_back(LineWith(element.title, {{24, FieldOf(table, element)}}));
    return Lines(title, std::move(lines));
}

} // namespace

void AddCommunicationScreens(Screens& screens) {
    screens[kCommunicationMenu] =
        Menu("Communication Menu",
             {"1.General Parms 4.Reserved   7.Status", "2.Port Parms    5.IP Setup   8.RetryTime",
              "3.Sync&Backup   6.Binding"},
             {kGeneralParms, kPortParms, kSyncAndBackup, kReservedScreen, kIpSetup, kBinding,
              kPortStatus, kRetryTimes});
    screens[kGeneralParms] = FormOf("General Parms", GeneralParmsTable());
    screens[kPortParms] = Listing(
        "Hardware Port Parameters", "/SP#  Baud  FCM", RecordsOf(PortParmsTable(), kFirstIndex),
        {FieldOf(PortParmsTable(), "baud"), FieldOf(PortParmsTable(), "fcm")});
    screens[kPortParms].onExit = ApplyPortSettings;
    screens[kSyncAndBackup] = FormOf("Sync & Backup", SyncBackupRunTable());
    screens[kIpSetup] = IpSetupScreen();
    screens[kBinding] = BindingScreen();
    screens[kRetryTimes] = RetryScreen();
}

} // namespace feyland

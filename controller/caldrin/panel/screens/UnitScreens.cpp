#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr uint16_t kLightRailControllerMenu = 22;
constexpr int kMonitorChannels = 16;

bool SelectControllerMenu(PanelEngine& panel) {
    if (!Of(panel).work.panel.lightRailFlag) return true;
    panel.state.screenNumber = kLightRailControllerMenu;
    panel.PanelMenuReset();
    return true;
}

bool OpenRunEnable(PanelEngine& panel) {
    Clear(EditArea(panel));
    return true;
}

bool CheckPhaseModeChange(PanelEngine& panel) {
    return RunTimerIsOff(panel);
}

Screen UnitParameters() {
    return Form("Unit Parameters", 31,
                {{"StartUp Flash", Number(DB(unit.unitStartupFlash))},
                 {"Start Red Time", Tenths(DB(unit.allRedStartTime))},
                 {"Start Without Peds", OnOff(DB(unit.startWithoutPedCalls))},
                 {"Red Revert", Tenths(DB(unit.unitRedRevert))},
                 {"Auto Ped Clear", OnOff(DB(unit.unitAutoPedestrianClear))},
                 {"Backup Time", Number(DB(comm.unitBackupTime), 65535)},
                 {"Phase Mode", Choice(DB(unit.sequenceModeSetting), "USER|STD8|QSeq|8Seq|DIAM")
                                    .After(CheckPhaseModeChange)},
                 {"Diamond Mode", Choice(DB(unit.diamondModeSetting), "4P|3P|SEP")},
                 {"Free Ring Seq", Number(DB(unit.freeSequenceNumber), kSequences, 1)},
                 {"Local Flash Start", Choice(DB(unit.localFlashMode), "OFF|ON|DARK|RED")},
                 {"Allow <3 sec Yel", OnOff(DB(unit.allowShortYellow))},
                 {"Clearance Decide", Choice(DB(unit.clearanceDecision), "OFF|NO CALL|ALWAYS")},
                 {"Manual Ctrl Timeout", Number(DB(unit.manualControlTimeout))},
                 {"Stop Time Over Prmpt", OnOff(DB(unit.stopTimeOverPreempt))},
                 {"Prmpt/ExtCoor Out", OnOff(DB(preemptOutputsShown), "EXT|PRE")},
                 {"Cyc Fault Time", Number(DB(monitorSettings.cycleFaultTime), 9999)},
                 {"Cyc Fault Flashes", OnOff(DB(monitorSettings.cycleFailureFlashes))},
                 {"Max Track Clr Time", Number(DB(monitorSettings.trackClearTime))},
                 {"Max Dwell Entry Time", Number(DB(monitorSettings.dwellEntryTime))},
                 {"AuxSwitch", OnOff(DB(unit.keypadStopTimeEnable), "UNUSED|STOPTIME")},
                 {"Display Time",
                  Number(DB(unit.panelTimeoutMinutes)).AlsoTo(WORK(now.unit.panelTimeoutMinutes))},
                 {"Tone Disable", OnOff(DB(unit.panelBeepOff))},
                 {"Metric", Option(DB(unit.displayUnits), 0)},
                 {"Master Menu Mode", Number(DB(unit.systemMasterMode), 3)},
                 {"Feature Profile", Number(DB(unit.featureProfile))},
                 {"Slow Red Clear", OnOff(DB(unit.slowClearanceEnable))}})
        .Then(Line("  of Phases           @  @  @  @", Phase(DB(slowClearancePhases[0])).Times(4)))
        .Markers(34);
}

PanelText RowsSequenceRing(PanelEngine& panel, int) {
    const int row = panel.state.rowNumber - 1;
    return PanelText::Of("%4d%6d", row / kRings + 1, row % kRings + 1);
}

void AddRings(Screens& screens) {
    screens[208] =
        Menu("UNIT          RING", {"1.Parameters  4.Sequences", "              5.Input Map"},
             {209, 0, 0, 210, 211})
            .Help(kUnitHelp);
    screens[209] = UnitParameters();
    screens[210] =
        Down("Seq#  Ring  Sequence.of.Phases", //
             "         @   @  @  @  @  @  @  @  @", {kSequences * kRings, 8},
             {Text(RowsSequenceRing, 10), Phase(DB(sequence[0].sequenceData[0][0])).Times(8)})
            .Markers(37);
    screens[211] = Lines("Input Map    Ring#..1..2..3..4",
                         {Line("Use Ring Inputs     @  @  @  @",
                               Number(DB(ringControlSet[0]), 2, 1).Plus(1).Times(kRings))});
}

void AddAutomaticFlash(Screens& screens) {
    screens[10] =
        Menu("Automatic Flash", {"1.Parameters", "2.Phases,Overlaps"}, {11, 12}).Help(kFlashHelp);
    screens[11] =
        Form("Auto Flash Parameters", 26,
             {{"Flash Mode", Choice(DB(flash.autoFlashMode), "CHANNEL|CVM/WDOG|PHS/OLAP")},
              {"Input Source", Choice(DB(flash.flashInputSource), "D-CONN|TEST A|TEST B")},
              {"Yellow Clearance:", Yellow(DB(flash.autoFlashClearYellow))},
              {"Red Clearance:", Tenths(DB(flash.autoFlashClearRed))}});
    screens[12] = Form("Phase/Overlap Automatic Flash", 3,
                       {{"Phases that flash yellow"},
                        {"", Phase(DB(flash.autoFlashYellowPhases[0])).Times(12)},
                        {"Overlaps that flash yellow"},
                        {"", Phase(DB(flash.autoFlashYellowOverlaps[0])).Times(12)}});
}

// A channel's permissives are a word whose higher octet comes first, with bit n - 1 for channel n.
constexpr int PermissiveBit(int channel) {
    return (channel - 1) ^ 8;
}

bool InstallPermissiveCopyKey(PanelEngine& panel) {
    panel.InstallSoftKey(kClearKeySlot, CopyPermissivesFromMmu);
    return true;
}

Screen Permissives() {
    Screen screen = Down("Chan.16..14..12..10.9.8.7.6.5.4.3.2", " @", {kMonitorChannels - 1, 0},
                         {RowNumber(2)});
    std::vector<PanelLine>& lines = screen.pages[0].lines;
    for (int channel = 1; channel < kMonitorChannels; ++channel)
        for (int other = channel + 1; other <= kMonitorChannels; ++other)
            AddToLine(
                lines[channel - 1], 6 + 2 * (kMonitorChannels - other),
                Bit(DB(monitorPermissives[0]), PermissiveBit(other)).Moved(2 * (channel - 1)));
    lines[4].labels.push_back({28, " ALT 7  or "});
    lines[5].labels.push_back({26, " C -Copy Perms"});
    lines[6].labels.push_back({30, "from MMU"});
    return std::move(screen).OnEntry(InstallPermissiveCopyKey);
}

Screen SerialBusDevices() {
    const auto row = [](const char* label, Datum first) {
        return Line(std::string(label) + "@@@@@@@@  @@@@@@@@  @    @",
                    OnOff(first, ".|X").Times(18, sizeof(Port1Record)));
    };
    return Lines("SDLC Device: Term/Fac  Detector MMU Diag",
                 {row("Dev Present  ", DB(port1[0].port1DevicePresent)),
                  row("Peer to Peer ", DB(port1[0].port1Frame40Enable))})
        .Subtitle(Line("       BIU # 12345678  12345678"));
}

bool InstallIoMessageClearKey(PanelEngine& panel) {
    panel.InstallSoftKey(kClearKeySlot, ClearIoMessageCounters);
    return true;
}

Screen IoMessageStatus() {
    const auto errors = [](Datum counter) { return Number(counter, 65535).Shown(); };
    const Field device = errors(WORK(io.ioDeviceErrors[0]));
    return Lines("I/O Message Status (C or ALT-7 Clears)",
                 {Line("Errors  Total       @  Link Fault      @",
                       {errors(WORK(io.ioCommFaultCount)),
                        OnOff(WORK(io.ioCommFault), "NO|YES").Right().Shown()}),
                  Line("T&F BIU 1-4         @     @     @     @", device.Times(4)),
                  Line("T&F BIU 5-8         @     @     @     @", device.Moved(8).Times(4)),
                  Line("Det BIU 1-4         @     @     @     @", device.Moved(16).Times(4)),
                  Line("Det BIU 5-8         @     @     @     @", device.Moved(24).Times(4)),
                  Line("MMU                 @", {device.Moved(32)})})
        .Live()
        .OnEntry(InstallIoMessageClearKey);
}

void AddSerialBus(Screens& screens) {
    screens[198] =
        Menu("TS2 & FIO SDLC", {"1.Devices   4.Permissives  7.Status", "2.Parms     5.MMU Map"},
             {202, 75, 0, 201, 233, 0, 196})
            .Help(kChannelHelp);
    screens[202] = SerialBusDevices();
    screens[75] = Form("SDLC Parameters", 20,
                       {{"Retry Time", Number(DB(serialBusRetryTime))},
                        {"Detector Faults", OnOff(DB(detectorSettings.detectorFaultHandling))}});
    screens[201] = Permissives();
    const Field channel = Number(DB(monitorChannelMap[0]), kChannels);
    screens[233] =
        Lines("   MMU-to-Controller Channel Map",
              {Line("MMU Chan   1...2...3...4...5...6...7...8"),
               Line("Ctrl Chan  @   @   @   @   @   @   @   @", channel.Times(8)), Line(""),
               Line("MMU Chan   9..10..11..12..13..14..15..16"),
               Line("Ctrl Chan  @   @   @   @   @   @   @   @", channel.Moved(8).Times(8))});
    screens[196] = IoMessageStatus();
}

} // namespace

bool ClearIoMessageCounters(PanelEngine& panel) {
    FieldIoState& io = Of(panel).work.io;
    Clear(io.ioDeviceErrors);
    io.ioCommFaultCount = 0;
    return true;
}

bool CopyPermissivesFromMmu(PanelEngine& panel) {
    if (!MayChangeSettings(panel)) return false;
    Controller& c = Of(panel);
    for (int channel = 1, pair = 0; channel < kMonitorChannels; ++channel) {
        uint16_t permitted = 0;
        for (int other = channel + 1; other <= kMonitorChannels; ++other)
            permitted |= BitAt(c.work.io.mmuPermissives, pair++) << PermissiveBit(other);
        c.db.monitorPermissives[channel - 1] = permitted;
    }
    panel.NoteChange(kWholeDatabaseChanged);
    panel.RequestPaint(Paint::Screen);
    return true;
}

void AddUnitScreens(Screens& screens) {
    const char* firstLine = "1.Phases      4.Flash     7.Enable Run";
    screens[2] =
        Menu("Controller",
             {firstLine, "2.Unit,Ring   5.Overlaps  8.Channel,I/O", "3.SDLC        6.Alarms"},
             {3, 208, 198, 10, 16, 67, {25, OpenRunEnable}, 262})
            .OnEntry(SelectControllerMenu)
            .Help(kControllerHelp);
    screens[kLightRailControllerMenu] = Menu("Controller",
                                             {firstLine, "2.Unit,Ring   5.Overlaps  8.Reserved",
                                              "3.Chan,SDLC   6.Alarms    9.Light Rail  "},
                                             {3, 208, 198, 10, 16, 67, {25, OpenRunEnable}, 0, 290})
                                            .Help(kControllerHelp);
    screens[25] = Form("Run-Enable Control", 22,
                       {{"Run-Enable Status:", OnOff(WORK(now.unit.unitRunEnable)).Shown()},
                        {"Change to:", OnOff(DB(unit.unitRunEnable))}})
                      .Live()
                      .Help(kRunHelp);
    AddRings(screens);
    AddAutomaticFlash(screens);
    AddSerialBus(screens);
}

} // namespace caldrin

#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

bool SelectControllerMenu(PanelEngine& panel) {
    if (!Of(panel).work.panel.lightRailFlag) return true;
    panel.state.screenNumber = 22;
    panel.PanelMenuReset();
    return true;
}

PanelScreen UnitParameters() {
    return Form("Unit Parameters", 22,
                {{"StartUp Flash", Number(DB(unit.unitStartupFlash))},
                 {"Start Red Time", Tenths(DB(unit.allRedStartTime))},
                 {"Red Revert", Tenths(DB(unit.unitRedRevert))},
                 {"Auto Ped Clear", Choice(DB(unit.unitAutoPedestrianClear), "|OFF|ON")},
                 {"Backup Time", Number(DB(comm.unitBackupTime), 65535)},
                 {"Phase Mode", Choice(DB(unit.sequenceModeSetting), "USER|STD8|QSeq|8Seq|DIAM").After(RunTimerIsOff)},
                 {"Diamond Mode", Choice(DB(unit.diamondModeSetting), "4P|3P|SEP")},
                 {"Free Ring Seq", Number(DB(unit.freeSequenceNumber), kSequences, 1)},
                 {"Local Flash Start", Choice(DB(unit.localFlashMode), "OFF|ON|DARK|RED")},
                 {"Allow <3 sec Yel", OnOff(DB(unit.allowShortYellow))},
                 {"Manual Ctrl Timeout", Number(DB(unit.manualControlTimeout))},
                 {"Stop Time Over Prmpt", OnOff(DB(unit.stopTimeOverPreempt))},
                 {"Cyc Fault Time", Number(DB(monitorSettings.cycleFaultTime), 9999)},
                 {"Cyc Fault Flashes", OnOff(DB(monitorSettings.cycleFailureFlashes))},
                 {"Max Track Clr Time", Number(DB(monitorSettings.trackClearTime))},
                 {"Max Dwell Entry Time", Number(DB(monitorSettings.dwellEntryTime))},
                 {"AuxSwitch", OnOff(DB(unit.keypadStopTimeEnable), "UNUSED|STOPTIME")},
                 {"Display Time", Number(DB(unit.panelTimeoutMinutes))},
                 {"Tone Disable", OnOff(DB(unit.panelBeepOff))},
                 {"Metric", Bit(DB(unit.displayUnits), 0, "OFF|ON")},
                 {"Master Menu Mode", Number(DB(unit.systemMasterMode), 3)},
                 {"Feature Profile", Number(DB(unit.featureProfile))}});
}

PanelScreen Sequences() {
    PanelScreen screen =
        Down("Seq#  Ring  Sequence.of.Phases", {kSequences * kRings, 8}, {{13, Phase(DB(sequence[0].sequenceData[0][0])), 8}});
    for (int row = 0; PanelLine & line : screen.pages[0].lines)
        line.labels[0].text = PanelText::Of("%3d%6d", row / 4 + 1, row % 4 + 1).chars, ++row;
    return screen;
}

void AddMonitorLink(Screens& screens) {
    screens[198] =
        Menu("TS2 & FIO SDLC", {"1.Devices   4.Permissives  7.Status", "2.Parms     5.MMU Map"}, {202, 75, 0, 201, 233, 0, 196});
    screens[202] = Down("SDLC Device: Term/Fac  Detector MMU Diag", {18, sizeof(Port1Record)},
                        {{16, OnOff(DB(port1[0].port1DevicePresent), "Absent|Present")},
                         {34, OnOff(DB(port1[0].port1Frame40Enable), "No Frame 40|Frame 40")}});
    screens[75] =
        Form("SDLC Parameters", 22,
             {{"Retry Time", Number(DB(option3888))}, {"Detector Faults", OnOff(DB(detectorSettings.detectorFaultHandling))}});
    PanelScreen& permissives = screens[201] = Down("Chan.16..14..12..10.9.8.7.6.5.4.3.2", {15, 2}, {});
    for (int channel = 1; PanelLine & line : permissives.pages[0].lines) {
        for (int other = 16; other > channel; --other) {
            line.items.push_back(Bit(DB(monitorPermissives[0]), other - 1).Moved(2 * (channel - 1)));
            line.items.back().column = uint8_t(6 + 2 * (16 - other));
        }
        if (channel >= 13) line.labels.push_back({24, std::array{" ALT 7  or ", " C -Copy Perms", "from MMU"}[channel - 13]});
        ++channel;
    }
    permissives.onEntry = InstallSoftKey<3, kCopyPermissivesFromMmu>;
    screens[233] = Down("   MMU-to-Controller Channel Map", {16, 1}, {{12, Number(DB(monitorChannelMap[0]), kChannels)}});
    screens[196] = Live(Form("I/O Message Status (C or ALT-7 Clears)", 16,
                             {{"Link Fault", OnOff(WORK(io.ioCommFault), "NO|YES").Shown()},
                              {"Errors", Number(WORK(io.ioCommFaultCount), 65535).Shown()}}));
    screens[196].onEntry = InstallSoftKey<3, kClearIoMessageCounters>;
}

} // namespace

void AddUnitScreens(Screens& screens) {
    const char* firstLine = "1.Phases      4.Flash     7.Enable Run";
    screens[2] = Menu("Controller", {firstLine, "2.Unit,Ring   5.Overlaps  8.Channel,I/O", "3.SDLC        6.Alarms"},
                      {3, 208, 198, 10, 16, 67, 25, 262});
    screens[2].onEntry = SelectControllerMenu;
    screens[22] =
        Menu("Controller", {firstLine, "2.Unit,Ring   5.Overlaps  8.Reserved", "3.Chan,SDLC   6.Alarms    9.Light Rail  "},
             {3, 208, 198, 10, 16, 67, 25, 0, 293});
    screens[25] = Form("Run-Enable Control", 20, {{"Change to:", OnOff(DB(unit.unitRunEnable))}});
    screens[25].pages[0].heading.push_back(Line("Run-Enable Status:", {{22, OnOff(WORK(now.unit.unitRunEnable)).Shown()}}));
    screens[25].refresh = Refresh::Fast;

    screens[208] = Menu("UNIT          RING", {"1.Parameters  4.Sequences", "              5.Input Map"}, {209, 0, 0, 210, 211});
    screens[209] = UnitParameters();
    screens[210] = Sequences();
    screens[211] = Lines("Input Map    Ring#..1..2..3..4",
                         {Line("Use Ring Inputs", {{20, Number(DB(ringControlSet[0]), 2, 1).Plus(1), kRings}})});

    screens[10] = Menu("Automatic Flash", {"1.Parameters", "2.Phases,Overlaps"}, {11, 12});
    screens[11] = Form("Auto Flash Parameters", 20,
                       {{"Flash Mode", Choice(DB(flash.autoFlashMode), "CHANNEL|CVM/WDOG|PHS/OLAP")},
                        {"Input Source", Choice(DB(flash.flashInputSource), "D-CONN|TEST A|TEST B")},
                        {"Yellow Clearance:", Yellow(DB(flash.autoFlashClearYellow))},
                        {"Red Clearance:", Tenths(DB(flash.autoFlashClearRed))}});
    screens[12] = Form("Phase/Overlap Automatic Flash", 3,
                       {{"Phases that flash yellow"},
                        {"", Phase(DB(flash.autoFlashYellowPhases[0])), 12},
                        {"Overlaps that flash yellow"},
                        {"", Phase(DB(flash.autoFlashYellowOverlaps[0])), 12}});
    AddMonitorLink(screens);

    screens[95] = EnableScreen("Event Enable     Column.1.2.3.4.5.6.7.8", DB(eventLogEnableMask));
    screens[68] = EnableScreen("Alarm Enable     Column.1.2.3.4.5.6.7.8", DB(eventUploadMask));
    screens[257] = Menu("Alarm Enables", {"1.Parameters", "2.Alarm Inputs"}, {114, 302});
    screens[114] = Form("Event/Alarm Parameters", 20,
                        {{"Pattern Events", OnOff(DB(eventSettings.patternEventEnable))},
                         {"Preempt Events", OnOff(DB(eventSettings.preemptEventLogEnable))},
                         {"Alarm # of Input 4", Number(DB(eventSettings.pointOfInput4), kStatusPoints)},
                         {"Alarm # of Input 5", Number(DB(eventSettings.pointOfInput5), kStatusPoints)}});
    screens[302] = Down("Idx Alm#  Function", {16, sizeof(InputMapRecord)},
                        {{7, Number(DB(inputMaps[0].point), kStatusPoints)},
                         {12, Number(DB(inputMaps[0].source), kInputFunctions - 1)},
                         {17, Number(DB(inputMaps[0].flags))}});
}

} // namespace caldrin

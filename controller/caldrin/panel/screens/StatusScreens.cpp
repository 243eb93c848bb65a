#include "monitor/Monitors.h"
#include "panel/screens/Screens.h"
#include "panel/StatusTexts.h"

namespace caldrin {
namespace {

template <size_t kSize> void Set(char (&field)[kSize], std::string_view text) {
    field[text.copy(field, kSize - 1)] = 0;
}

bool TimingStatusEntryHandler(PanelEngine& panel) {
    PanelEditArea& edit = EditArea(panel);
    panel.InstallSoftKey(4, ToggleStatusView);
    edit.statusRingA = edit.statusView = 0;
    edit.statusRingB = 1;
    return true;
}

bool RingStatusHandler(PanelEngine& panel) {
    PanelEditArea& edit = EditArea(panel);
    edit.ringRows = BuildRingStatusRows(ViewTiming(Of(panel).work), edit.statusRingA,
                                        edit.statusRingB, edit.statusView);
    if (const std::string_view calls = " CALLS "; panel.state.callsMode)
        calls.copy(&edit.ringRows.a[18], calls.size());
    return true;
}

Screen RingStatusScreen() {
    const auto ring = [](Datum number) {
        return Number(number, kRings, 1).Plus(1).OpenToAll().After(CommitUnreported);
    };
    const std::string ofRing = "R@" + Indented(37, "@"), whole = Indented(39, "@");
    Screen screen;
    screen.pages[0].lines = {Line(ofRing, {ring(EDIT(statusRingA)),
                                           Text(EDIT(ringRows.a), 37).Drawn(RingStatusHandler)}),
                             Line(whole, {Text(EDIT(ringRows.b), 40)}),
                             Line(ofRing, {ring(EDIT(statusRingB)), Text(EDIT(ringRows.c), 37)}),
                             Line(whole, {Text(EDIT(ringRows.d), 40)})};
    return std::move(screen).Live().OnEntry(TimingStatusEntryHandler).Help(kTimingStatusHelp);
}

bool OverlapStatusHandler(PanelEngine& panel) {
    PanelEditArea& edit = EditArea(panel);
    edit.overlapPage = panel.state.page;
    edit.overlaps = BuildOverlapStatus(ViewTiming(Of(panel).work), edit.overlapPage);
    return true;
}

Screen OverlapStatusPage(const char* title) {
    const auto state = [](Datum first) { return Choice(first, "---|GRN|YEL|NXT").Shown(); };
    Fields overlaps = state(EDIT(overlaps.overlapState[0])).Times(8);
    overlaps[0] = overlaps[0].Drawn(OverlapStatusHandler);
    return Lines(title, {Line("Interval   @   @   @   @   @   @   @   @", overlaps),
                         Line("Time" + Indented(35, "@"), {Text(EDIT(overlaps.time), 32)}),
                         Line(""), Line("Ring       1...2...3...4"),
                         Line("Phase      @   @   @   @",
                              Phase(EDIT(overlaps.ringPhase[0])).Shown().Times(kRings)),
                         Line("Interval   @   @   @   @",
                              state(EDIT(overlaps.ringPhaseState[0])).Times(kRings))})
        .Live();
}

int CoordinationFlag(int coordState) {
    if (coordState == kNotFree) return 1;
    return coordState <= kFreeOther ? 2 : 0;
}

bool StatusTextHandler(PanelEngine& panel) {
    const TimingView view = ViewTiming(Of(panel).work);
    EditArea(panel).diagnostic = BuildCoordDiagnostic(view);
    EditArea(panel).coordinationFlag = CoordinationFlag(view.coordState);
    return true;
}

Screen CoordDiagnostic() {
    return Lines("Coordination Diagnostic Status",
                 {Line("State             @",
                       {Text(EDIT(diagnostic.state), 10).Drawn(StatusTextHandler)}),
                  Line("Running           @",
                       {Choice(EDIT(coordinationFlag), "FREE      |COORD|OTHER").Shown()}),
                  Line("Fault             @", {Text(EDIT(diagnostic.fault), 10)}),
                  Line("Detail            @", {Text(EDIT(diagnostic.shortFault), 10)})})
        .Live()
        .Help(kCoordDiagnosticHelp);
}

bool CoordStatusHandler(PanelEngine& panel) {
    const Working& work = Of(panel).work;
    const CoordState& coord = work.coord;
    CoordStatusLine& line = EditArea(panel).coordination = {.mode = work.coordOperationalModeNow(),
                                                            .pattern = coord.patternInEffect,
                                                            .cycle = coord.cycleNow,
                                                            .offset = coord.offsetNow,
                                                            .localTime = coord.localUp,
                                                            .timeInPattern = coord.todUp};
    Set(line.source, work.plan.interconnectInUse
                         ? PanelText::Of("Ext-%3d", coord.interconnectPattern)
                         : PanelText::Of("Tbc-%3d", work.plan.tbPattern));
    Set(line.transition, TransitionText(ViewTiming(work)));
    return true;
}

Screen CoordStatus() {
#define LINE(member) EDIT(coordination.member)
    return Lines(" ", {Line("OpMode          @   Cycle             @",
                            {Figure(LINE(mode)).Drawn(CoordStatusHandler), Figure(LINE(cycle))}),
                       Line("Source          @   Offset            @",
                            {Text(LINE(source), 7), Figure(LINE(offset))}),
                       Line("Pattern         @   Local Time        @",
                            {Figure(LINE(pattern)), Figure(LINE(localTime))}),
                       Line("State            @  Tbc Time          @",
                            {Text(LINE(transition), 8), Figure(LINE(timeInPattern))})})
        .Live()
        .Help(kCoordStatusHelp);
}

void DescribeController(const Working& work, char (&rows)[3][11]) {
    constexpr const char* kByFlashStatus =
        "||TIMING|AUTO FLASH|LOCAL FLSH|FAULT FLSH|MMU FLASH|STARTUP|PRMPT FLSH";
    const PreemptState& preempt = work.preempt;
    const bool preempted =
        preempt.preemptKind != kNoRequest && preempt.preemptKind != kAutoFlashKind;
    Set(rows[0], work.unit.unitNotRunning
                     ? "OFF"
                     : ChoiceText(kByFlashStatus, work.monitor.unitFlashStatus));
    const char* const timing = work.coord.coordActive ? "COORD" : "FREE";
    Set(rows[1], UnitIsTiming(work) ? timing : "");
    Set(rows[2], preempted ? PanelText::Of("PREEMPT %d", preempt.preemptSelected) : PanelText{});
}

std::string_view FaultText(const Working& work) {
    constexpr const char* kByStartupResult =
        "||START STATE|START NEXT|START CONFL|CONCURRENCY||PHASE MODE";
    if (work.rings.ringStartupResult)
        return ChoiceText(kByStartupResult, work.rings.ringStartupResult);
    if (work.rings.sequenceFault) return "SEQUENCE";
    return work.monitor.cycleFailFlag ? "CYCLE FAIL" : "";
}

void DescribeMonitor(const Working& work, char (&rows)[3][12]) {
    const std::string_view fault = FaultText(work);
    Set(rows[0], fault.empty() ? "OK" : "FAULT");
    Set(rows[1], fault);
    Set(rows[2], work.monitor.coordFailure ? "COORD FAIL" : "");
}

bool UnitStatusHandler(PanelEngine& panel) {
    constexpr const char* kByControlStatus =
        "|OTHER|SYSTEM|STANDBY|BACKUP|MANUAL|TBC|EXTERN|EXT TBC";
    const Working& work = Of(panel).work;
    UnitStatusLine& line = EditArea(panel).unit;
    DescribeController(work, line.controller);
    DescribeMonitor(work, line.monitor);
    Set(line.cabinet[0], work.io.cabinetFlashCause ? "FLASH" : "OK");
    Set(line.cabinet[1], work.io.ioCommFault ? "I/O FAULT" : "");
    Set(line.cabinet[2], work.io.input[kInDoorOpen] ? "DOOR OPEN" : "");
    Set(line.system[0], ChoiceText(kByControlStatus, work.monitor.unitControlStatus));
    Set(line.system[1], PanelText::Of("Pat %d", work.coord.patternInEffect));
    Set(line.system[2], work.remote.backupCountdown ? "ONLINE" : "");
    return true;
}

Screen Summary() {
    const auto column = [](Datum firstRow) {
        return Text(firstRow, uint8_t(firstRow.size - 1)).Every(firstRow.size);
    };
    Screen screen = Down("Controller Monitor     Cabinet   System ", //
                         "         @           @         @       @", {3, 0},
                         {column(EDIT(unit.controller[0])), column(EDIT(unit.monitor[0])),
                          column(EDIT(unit.cabinet[0])), column(EDIT(unit.system[0]))});
    for (PanelLine& line : screen.pages[0].lines)
        line.labels.push_back({10, "|           |         |"});
    screen.pages[0].lines[0].items[0].onDraw = UnitStatusHandler;
    return std::move(screen).Live().Help(kStatusHelp);
}

bool ClearCoordFault(PanelEngine& panel) {
    Of(panel).work.monitor.coordFailure = 0;
    panel.state.pending = {{}, uint8_t(DB(skippedPhases).size + DB(skippedPattern).size)};
    panel.state.pendingTarget = DB(skippedPhases).at;
    panel.PanelCommitPending();
    panel.unit.database.DatabaseNoteChange(kLogChanged);
    return true;
}

Screen CoordFaultPage(const char* title, const PanelLine& record) {
    Screen page = Notice(title, {"", "", "Press ENTR to Clear Fault"}, ClearCoordFault);
    page.pages[0].lines[0] = record;
    return std::move(page).Live().Help(kCoordFaultHelp);
}

void AddCoordinationStatus(Screens& screens) {
    screens[232] =
        Menu("          Coordination Status",
             {"1.Status      4.Clear Fault", "2.Easy Calcs  5.Diagnostics"}, {50, 99, 0, 64, 38})
            .Help(kStatusHelp);
    screens[50] = CoordStatus();
    screens[38] = CoordDiagnostic();
    screens[99] = Across({"Easy    P..1...2...3...4...5...6...7..8>",
                          "<Easy   P..9..10..11..12..13..14..15..16"},
                         {11, 4, sizeof(int16_t)},
                         {{"ForceOff", Figure(WORK(coord.phaseForceOff[0]))},
                          {"Veh Yld", Figure(WORK(coord.phaseYield[0]))},
                          {"Veh Aply", Figure(WORK(coord.phaseVehPermissiveEnd[0]))},
                          {"Ped Yld", Figure(WORK(coord.phasePedYield[0]))},
                          {"Ped Aply", Figure(WORK(coord.phasePedPermissiveEnd[0]))}})
                      .Live()
                      .Help(kEasyCalcsHelp);
    screens[64] = CoordFaultPage("Coord Fault     P 1.......   9.......  >",
                                 Line("Skipped                  @          @",
                                      Bits(DB(skippedPhases[1])).Shown().Times(2, -1)))
                      .Beside(CoordFaultPage("<Coord Fault",
                                             Line("Pattern      @", {Figure(DB(skippedPattern))})));
}

Screen InputsAndInhibits() {
    const auto row = [](const char* label, Datum flags) {
        return Line(PanelText::Of("%-29s@         @", label), Flags(flags).Times(2));
    };
    return Lines("Input/Inh Status     P1......8  9......6",
                 {row("Hold", WORK(calls.phaseHold)), row("Phase Omit", WORK(calls.phaseOmit)),
                  row("Ped Omit", WORK(calls.phasePedOmit)),
                  row("Coord Inhibit", WORK(coord.coordPhaseOmit)),
                  row("Coord Ped Inhibit", WORK(coord.coordPedOmit)),
                  row("Preempt Inhibit", WORK(preempt.preemptPhaseOmit)),
                  row("Preempt Ped Inhibit", WORK(preempt.preemptPedOmit))})
        .Live()
        .Help(kInputStatusHelp);
}

Screen ScreenCalls() {
    const auto calls = [](Datum flags) {
        return OnOff({flags.at, 1}, ".|X").After(CommitUnreported).Times(flags.size);
    };
    return Lines(
        "  Screen Calls       1.......  9.......",
        {Line("  Vehicle            @@@@@@@@  @@@@@@@@", calls(WORK(panel.panelVehicleCalls))),
         Line("  Pedestrian         @@@@@@@@  @@@@@@@@", calls(WORK(panel.panelPedCalls))),
         Line("  Preempt            @@@@@@", calls(WORK(panel.panelPreemptCalls)))});
}

} // namespace

bool ToggleStatusView(PanelEngine& panel) {
    EditArea(panel).statusView ^= 1;
    return true;
}

void AddStatusScreens(Screens& screens) {
    screens[51] = Menu("Status Displays",
                       {"1.Timing                7.Vol/Occ", "2.Coord    5.Alarms",
                        "           6.Comm       9.More"},
                       {39, 50, 0, 0, 97, 98, 100, 0, 186})
                      .Help(kStatusHelp);
    screens[186] = Menu("Status Displays cont'd",
                        {"1.Overlaps                7.Faults", "2.Easy Calcs  5.Summary",
                         "              6.Inputs    9.Screen Calls"},
                        {181, 99, 0, 0, kSummaryScreen, 52, 191, 0, 296});
    screens[kSummaryScreen] = Summary();
    screens[39] = RingStatusScreen();
    screens[181] = OverlapStatusPage("Overlap  .A1..B2..C3..D4..E5..F6..G7.H8>")
                       .Beside(OverlapStatusPage("<Overlap .I9.J10.K11.L12.M13.N14.O15.P16"));
    screens[52] = InputsAndInhibits();
    screens[191] = Across({"Faults  P..1...2...3...4...5...6...7...8",
                           "Faults  P..9..10..11..12..13..14..15..16"},
                          {11, 4, sizeof(uint16_t)},
                          {{"Timer", Number(WORK(monitor.phaseSecondCounter[0]), 9999).Shown()},
                           {"Duration", Figure(WORK(monitor.phaseDuration[0]))}})
                       .Live()
                       .Help(kControllerFaultHelp);
    screens[296] = ScreenCalls();
    AddCoordinationStatus(screens);
}

} // namespace caldrin

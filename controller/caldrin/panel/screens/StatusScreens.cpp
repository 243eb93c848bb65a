#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

int Left(int limit, int elapsed) {
    return std::max(limit - elapsed, 0);
}

PanelText MainInterval(const Working& work, int r) {
    const RingState& rings = work.rings;
    const int p = rings.ringCurrentPhase[r] - 1;
    const auto timed = [](const char* name, int time) { return PanelText::Of("%s %3d", name, time); };
    if (!BitOf(p + 1)) return {"-ALL RED"};
    const int pedLeft = Left(rings.ringLimitC[r], rings.ringTimerC[r].count),
              minimumLeft = Left(rings.ringLimitA[r], rings.ringTimerA[r].count);
    if (rings.phaseYellowOn[p])
        return PanelText::Of("Term %s",
                             std::array{"   ", "Gap", "Max", "Fof", "Adv"}[std::min<int>(rings.ringTermination[r], 4)]);
    if (rings.phaseWalkOn[p]) return timed(work.plan.walk2InEffect[p] ? "Wlk2" : "Walk", pedLeft);
    if (rings.phasePedClearOn[p]) return timed("Pclr", pedLeft);
    if (!rings.phaseGreenOn[p]) return {"        "};
    const char* name = rings.ringWalkDelay[r] ? "DlyW" : minimumLeft ? "Min " : work.calls.ringCtlMax2[r] ? "Max2" : "Max1";
    return timed(name, minimumLeft ? minimumLeft : Left(rings.ringExtendLimit[r], rings.ringExtendCount[r]));
}

PanelText ChangeInterval(const Working& work, int r) {
    const RingState& rings = work.rings;
    const int phase = rings.ringCurrentPhase[r], time = Left(rings.ringLimitG[r], rings.ringTimerG[r].count);
    const bool bike = work.detectors.ringBikeClearance[r];
    const char* name = bike ? "RedB" : "Red ";
    if (!BitOf(phase))
        name = time ? "RRev" : "Rest";
    else if (rings.phaseGreenOn[phase - 1])
        name = rings.ringStatusCode[r] == kInGreenRest               ? "Rest"
               : rings.ringPassageState[r] == kGuaranteedPassageRuns ? "LCar"
                                                                     : "Ext ";
    else if (rings.phaseYellowOn[phase - 1])
        name = bike ? "YelB" : "Yel ";
    return PanelText::Of("P%-2d%s%2d.%d", phase, name, time / 10, time % 10);
}

char PhaseLetter(const Working& work, int row, int p) {
    const RingState& rings = work.rings;
    const bool inhibits = work.panel.edit.statusView;
    if (row == 1)
        return std::ranges::count(rings.ringNextPhase, p + 1)      ? 'N'
               : std::ranges::count(rings.ringCurrentPhase, p + 1) ? 'A'
                                                                   : '.';
    if (row == 3)
        return inhibits && work.calls.phasePedOmit[p] ? 'I' : rings.phaseWalkOn[p] ? 'P' : work.calls.phasePedCall[p] ? 'C' : '.';
    if (!(work.plan.phaseTableNow[p].phaseOptions & kPhaseEnabled)) return 'O';
    if (rings.phaseGreenOn[p]) {
        for (int r = 0; r < kRings; ++r)
            if (rings.ringCurrentPhase[r] == p + 1 && (work.calls.ringCtlForceOff[r] || work.coord.ringForceOff[r])) return 'F';
        if (work.detectors.phaseDetectorOutputs[p].extension) return 'E';
    } else if (inhibits && (work.calls.phaseOmit[p] || work.coord.coordPhaseOmit[p])) {
        return 'I';
    } else if (work.calls.phaseRecallAny[p]) {
        return work.calls.phaseMaxRecall[p] ? 'R' : 'r';
    }
    return work.calls.phaseCallMemory[p] ? 'K' : work.calls.phaseVehCall[p] ? 'C' : '.';
}

const char* CoordStateText(const CoordState& coord) {
    if (coord.localFreeStatus != kNotFree) return kFreeStatusNames[std::clamp<int>(coord.localFreeStatus, 1, kFreeAfterFailure)];
    return coord.correctLong ? "CoLong" : coord.correctShort ? "CoShrt" : coord.dwellActive ? "CoDwll" : "CoSync";
}

PanelText Tail(const Working& work, int row) {
    const PreemptState& preempt = work.preempt;
    const bool flash = preempt.preemptKind == kAutoFlashKind, preempted = preempt.preemptKind && !flash;
    const bool stopped = std::ranges::count(work.calls.ringStopTime, 0) < kRings;
    if (row == 1 && !preempted) {
        if (work.rings.sequenceMode >= kDiamondSequenceMode)
            return PanelText::Of("%s", std::array{"D4", "D3", "Sep"}[work.plan.diamondModeNow % 3]);
        return PanelText::Of("%s", std::array{"USER", "STD8", "QSeq", "8Seq"}[work.rings.sequenceMode]);
    }
    if (row == 2 && preempted)
        return PanelText::Of("Pr%d %s", preempt.preemptSelected, preempt.preemptKind == kFlashDwellKind ? "FL" : "");
    if (row == 2 && flash) return {"AutoFl"};
    if (row < 3)
        return work.coord.coordActive ? PanelText::Of("%s%03d", stopped ? "Stp" : "Loc", work.coord.localUp) : PanelText{"Free"};
    if (!preempt.preemptKind)
        return PanelText::Of("%s", work.calls.manualControlEnable ? "MANENB" : stopped ? "STPTIM" : CoordStateText(work.coord));
    if (preempt.preemptStep != kDwellStep)
        return PanelText::Of("%s", preempt.preemptStep <= kEntryStep   ? "BEGIN"
                                   : preempt.preemptStep == kTrackStep ? "TRACK"
                                                                       : "RETURN");
    if (preempt.preemptDwellTimer) return PanelText::Of("Min%03d", preempt.preemptDwellTimer);
    return preempt.preemptMinDurationTimer ? PanelText::Of("Dur%03d", preempt.preemptMinDurationTimer) : PanelText{"DWELL"};
}

PanelText RingStatusRow(PanelEngine& panel, int row) {
    const Working& work = Of(panel).work;
    const int ring = row / 2;
    PanelText text = row % 2 ? ChangeInterval(work, ring) : PanelText::Of("R%d %s", ring + 1, MainInterval(work, ring).chars);
    if (row == 0) {
        text = PanelText::Of("%s   P.12345678 90123456 seq %02d", text.chars, work.plan.sequenceInEffect);
        if (panel.state.callsMode) text.Put(21, " CALLS ");
        return text;
    }
    text = PanelText::Of("%s %s%19s%-6.6s", text.chars, std::array{"A/N", "Veh", "Ped"}[row - 1], "", Tail(work, row).chars);
    for (int p = 0; p < kPhases; ++p) text.chars[16 + p + p / 8] = PhaseLetter(work, row, p);
    return text;
}

PanelText OverlapStatus(PanelEngine& panel, int n) {
    const OverlapState& overlaps = Of(panel).work.overlaps;
    return PanelText::Of("%s", overlaps.overlapGreen[n] ? "GRN" : overlaps.overlapYellow[n] ? "YEL" : "---");
}
PanelText OverlapTime(PanelEngine& panel, int n) {
    const OverlapState& overlaps = Of(panel).work.overlaps;
    const int time = Left(overlaps.overlapTimerEnd[n].count, overlaps.overlapTimer[n].count);
    return overlaps.overlapGreen[n] ? PanelText::Of(" %3d", time) : PanelText::Of("%2d.%d", time / 10, time % 10);
}

PanelText CoordDiagnostic(PanelEngine& panel, int row) {
    const CoordState& coord = Of(panel).work.coord;
    const size_t fault = coord.coordActive || coord.coordFault >= std::size(kCoordFaultTexts) ? 0 : coord.coordFault;
    if (row == 0) return PanelText::Of("%-14s", CoordStateText(coord));
    return fault && (fault < 12 || fault > 15) ? PanelText::Of("%s %3d", kCoordFaultTexts[fault], coord.coordFaultData)
                                               : PanelText::Of("%-14s", kCoordFaultTexts[fault]);
}

PanelText Summary(PanelEngine& panel, int row) {
    const Working& work = Of(panel).work;
    if (row > 0) return PanelText::Of("%-10s|           |         |", row == 1 ? CoordStateText(work.coord) : "");
    const bool flashing = work.unit.unitFlashState || work.unit.startupFlashTimer,
               fault = work.rings.ringStartupResult || work.monitor.cycleFailFlag;
    return PanelText::Of("%-10s|%-11s|%-9s|%-7s",
                         work.unit.unitNotRunning ? "OFF"
                         : flashing               ? "FLASH"
                                                  : "TIMING",
                         fault ? "FAULT" : "OK", work.io.cabinetFlashCause ? "FLASH" : "OK",
                         work.remote.backupCountdown ? "ONLINE" : "OFFLINE");
}

PanelText LogRowText(std::span<const EventRecord> log, int next, int age) { // newest first
    const EventRecord& record = log[(next + 2 * log.size() - 1 - age) % log.size()];
    if (!record.type) return PanelText::Of("%37s", "");
    const uint8_t* d = record.detail;
    const BcdTime& t = record.time;
    const PanelText data = record.type == kPointEvent
                               ? PanelText::Of("#%3d %s %02X", d[0], d[1] ? " ON" : "OFF", d[2])
                               : PanelText::Of("%02X%02X%02X%02X%02X%02X", d[0], d[1], d[2], d[3], d[4], d[5]);
    return PanelText::Of("%02X-%02X %02X:%02X%4d %3d %-15s", t.month, t.day, t.hour, t.minute, int(record.controllerAddress),
                         record.type, data.chars);
}
int NextOf(int octetIndex) {
    return std::max(octetIndex - 9, 0) / int(sizeof(EventRecord));
}

void AddLogs(Screens& screens) {
    const auto add = [&](int number, int rows, Composer row) {
        screens[number] =
            Live(Down(" # Date  Time  Stn Typ Data ----------", {rows, 0, 1, 1}, {{39, Text(row, 37)}}), Refresh::Slow);
    };
    add(163, 40,
        [](PanelEngine& p, int age) { return LogRowText(Of(p).db.logs.eventLogArea, NextOf(Of(p).db.logs.eventLogIndex), age); });
    add(160, 50, [](PanelEngine& p, int age) {
        return LogRowText(Of(p).db.logs.detectorLogArea, NextOf(Of(p).db.logs.detectorLogIndex), age);
    });
    add(157, 20, [](PanelEngine& p, int age) {
        return LogRowText(Of(p).work.log.temporaryEvents, NextOf(Of(p).work.log.temporaryEventIndex), age);
    });
    add(162, 50, [](PanelEngine& p, int age) {
        return LogRowText(Of(p).work.master.alarms.systemLog, Of(p).work.master.alarms.systemLogCount, age);
    });
    add(161, 99,
        [](PanelEngine& p, int age) { return LogRowText(Of(p).db.alarmLog.record, Of(p).db.alarmLog.alarmLogWriteIndex, age); });
}

bool ClearCoordFault(PanelEngine& panel) {
    Controller& c = Of(panel);
    c.work.monitor.coordFailure = c.db.skippedPhases[0] = c.db.skippedPhases[1] = c.db.skippedPattern = 0;
    c.database.DatabaseNoteChange(kLogChanged);
    return true;
}

} // namespace

void AddStatusScreens(Screens& screens) {
    screens[51] =
        Menu("Status Displays", {"1.Timing                7.Vol/Occ", "2.Coord    5.Alarms", "           6.Comm       9.More"},
             {39, 50, 0, 0, 97, 98, 100, 0, 186});
    screens[186] =
        Menu("Status Displays cont'd",
             {"1.Overlaps                7.Faults", "2.Easy Calcs  5.Summary", "              6.Inputs    9.Screen Calls"},
             {181, 99, 0, 0, 203, 52, 191, 0, 296});
    screens[232] = Menu("          Coordination Status", {"1.Status      4.Clear Fault", "2.Easy Calcs  5.Diagnostics"},
                        {50, 99, 0, 64, 38});
    screens[203] = Live(Down("Controller Monitor     Cabinet   System ", {3, 0, 1, -1}, {{39, Text(Summary, 40)}}));
    screens[39] = Live(Down("", {3, 0, 1, -1}, {{39, Text(RingStatusRow, 40, 1)}}));
    screens[39].pages[0].heading = {Line("R1", {{39, Text(RingStatusRow, 40)}})};
    screens[39].onEntry = InstallSoftKey<4, kToggleStatusView>;
    screens[181] = Live(Across({"Overlap  .A1..B2..C3..D4..E5..F6..G7.H8>", "<Overlap .I9.J10.K11.L12.M13.N14.O15.P16"}, 11, 4, 1,
                               {{"Interval", Text(OverlapStatus, 3)}, {"Time", Text(OverlapTime, 4)}}));
    screens[38] = Live(Form("Coordination Diagnostic Status", 8,
                            {{"State", Text(CoordDiagnostic, 14)}, {"Fault", Text(CoordDiagnostic, 14, 1)}}));
    const auto shown = [](Datum datum) { return Number(datum, 999).Shown(); };
    screens[50] = Live(Form(" ", 16,
                            {{"State", Text(CoordDiagnostic, 14)},
                             {"Pattern", shown(WORK(coord.patternInEffect))},
                             {"Source", shown(WORK(plan.patternSource))},
                             {"Cycle", shown(WORK(coord.cycleNow))},
                             {"Offset", shown(WORK(coord.offsetNow))},
                             {"Local Time", shown(WORK(coord.localUp))},
                             {"Tbc Time", shown(WORK(coord.todUp))}}));
    screens[99] = Live(Across({"Easy    P..1...2...3...4...5...6...7..8>", "<Easy   P..9..10..11..12..13..14..15..16"}, 11, 4, 2,
                              {{"ForceOff", shown(WORK(coord.phaseForceOff[0]))},
                               {"Veh Yld", shown(WORK(coord.phaseYield[0]))},
                               {"Veh Aply", shown(WORK(coord.phaseVehPermissiveEnd[0]))},
                               {"Ped Yld", shown(WORK(coord.phasePedYield[0]))},
                               {"Ped Aply", shown(WORK(coord.phasePedPermissiveEnd[0]))}}));
    screens[191] = Live(
        Across({"Faults  P..1...2...3...4...5...6...7...8", "Faults  P..9..10..11..12..13..14..15..16"}, 11, 4, 2,
               {{"Timer", shown(WORK(monitor.phaseSecondCounter[0]))}, {"Duration", shown(WORK(monitor.phaseDuration[0]))}}));
    const auto phases = [](const char* label, Datum flags) { return Line(label, {{29, Flags(flags), 2, 10, 8}}); };
    screens[52] = Live(Lines("Input/Inh Status     P1......8  9......6",
                             {phases("Hold", WORK(calls.phaseHold)), phases("Phase Omit", WORK(calls.phaseOmit)),
                              phases("Ped Omit", WORK(calls.phasePedOmit)), phases("Coord Inhibit", WORK(coord.coordPhaseOmit)),
                              phases("Preempt Inhibit", WORK(preempt.preemptPhaseOmit))}));
    const Field call = OnOff(WORK(panel.panelPhaseCalls[0]), ".|X");
    screens[296] =
        Lines("  Screen Calls       1.......  9.......", {Line("Phase", {{21, call, 8, 1}, {31, call.Moved(8), 8, 1}})});
    screens[64] =
        Live(Notice("Coord Fault     P 1.......   9.......  >", {"", "", "Press ENTR to Clear Fault"}, ClearCoordFault));
    screens[64].pages[0].lines[0] = Line("Skipped", {{25, Bits(DB(skippedPhases), 8, 1).Shown().Moved(1), 2, 11, -1}});
    screens[64].pages[0].lines[1] = Line("Pattern", {{20, shown(DB(skippedPattern))}});
    for (const auto& [number, points] : {std::pair(97, WORK(log.pointState)), std::pair(154, WORK(master.alarms.alarmPoint))}) {
        screens[number] = Live(EnableScreen("Alarm Status     #'s", {0, kStatusPoints / 8}));
        for (int row = 0; PanelLine & line : screens[number].pages[0].lines)
            line.items = Line("", {{30, Flags(points).Moved(8 * row++)}}).items;
    }
    AddLogs(screens);
}

} // namespace caldrin

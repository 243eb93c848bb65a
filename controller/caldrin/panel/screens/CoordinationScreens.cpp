#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr uint16_t kSplitMenu = 42, kSplitTable = 85, kSplitEdit = 87;

bool OpenSplitMenu(PanelEngine& panel) {
    return OpenRecordScreen(panel, kSplitMenu);
}

bool OpenSplitTable(PanelEngine& panel) {
    panel.OpenScreen(kSplitTable);
    return false;
}

bool OpenPlusFeatures(PanelEngine& panel) {
    // the running copy of the force-off mode is never "OTHER"
    const ControllerDatabase& db = Of(panel).db;
    const int plusMode = db.coordModes.coordForceMode == 1 ? db.coordOptions.forceOffPlusMode : 0;
    constexpr int kScreenOf[] = {223, 223, 222, 221, 221, 221, 221};
    panel.OpenScreen(plusMode < int(std::size(kScreenOf)) ? kScreenOf[plusMode] : 223);
    return false;
}

bool OpenSplitEdit(PanelEngine& panel) {
    OpenRecordScreen(panel, kSplitEdit);
    PanelEditArea& edit = EditArea(panel);
    edit.splitCommit = 0;
    edit.splitEditBuffer = Of(panel).db.split[edit.splitEditNumber];
    return true;
}

bool CommitSplitEdit(PanelEngine& panel) {
    panel.PanelCommitPending();
    PanelEditArea& edit = EditArea(panel);
    if (std::exchange(edit.splitCommit, 0)) {
        Of(panel).db.split[edit.splitEditNumber] = edit.splitEditBuffer;
        panel.NoteChange(kPanelFunctionChanged);
    }
    panel.RequestPaint(Paint::Screen);
    panel.RequestTone(Tone::KeyTaken);
    return true;
}

Screen SplitTable(std::initializer_list<std::string> titles, Place at,
                  Routine afterStore = nullptr) {
    return Across(
               titles, {11, 4, sizeof(SplitEntry)},
               {{"Time", Number(MEMBER(SplitEntry, at, splitTime), 999).After(afterStore)},
                {"Coord P",
                 OnOff(MEMBER(SplitEntry, at, splitCoordPhase), ".|X").After(afterStore)},
                {"Mode", Choice(MEMBER(SplitEntry, at, splitMode), "|OTH|NON|MIN|MAX|PED|M+P|OMT")
                             .After(afterStore)}})
        .Help(kSplitHelp);
}

Field CorrectionMode() {
    return Choice(DB(coordModes.coordCorrectionMode), "|OTHER|SHORT/LONG|LONG");
}
Field MaximumMode() {
    return Choice(DB(coordModes.coordMaximumMode), "|OTHER|MAX_1|MAX_2|MAX_INH");
}
Field ForceMode() {
    return Choice(DB(coordModes.coordForceMode), "|OTHER|FLOAT|FIXED");
}

Screen SplitMenu() {
    Screen menu = Menu("Split Menu          Coord.Modes",
                       {"1.Split Table       Force-Off", "2.Plus Features     Maximum"},
                       {{0, OpenSplitTable}, {0, OpenPlusFeatures}});
    AddToLine(menu.pages[0].lines[0], 37, ForceMode().Right().Shown());
    AddToLine(menu.pages[0].lines[1], 37, MaximumMode().Right().Shown());
    return std::move(menu).Numbered(11).OnEntry(RestoreRecordIndex).Help(kSplitHelp);
}

void AddSplits(Screens& screens) {
    screens[48] = RecordPrompt("Enter Split #", kSplits, OpenSplitMenu).Help(kSplitHelp);
    screens[kSplitMenu] = SplitMenu();
    screens[223] =
        Notice("There are not any 'Plus' parameters for", {"the present coordination mode."})
            .Help(kSplitHelp);
    screens[kSplitTable] = SplitTable({"Spl-nn  P..1...2...3...4...5...6...7..8>",
                                       "Spl-nn <P..9..10..11..12..13..14..15..16"},
                                      DB(split).at)
                               .OfRecord(sizeof(SplitRecord))
                               .Numbered(4);
    screens[266] =
        Prompt("Enter Split #", EDIT(splitEditNumber), kSplits, OpenSplitEdit).Help(kSplitHelp);
    screens[kSplitEdit] =
        SplitTable({"Spl-nn  P..1...2...3...4...5...6...7...8",
                    "Spl-nn  P..9..10..11..12..13..14..15..16"},
                   EDIT(splitEditBuffer).at, CommitUnreported)
            .Then(Line("Commit:    @",
                       {OnOff(EDIT(splitCommit), "NO|YES").Right().After(CommitSplitEdit)}))
            .Numbered(4);

    screens[106] = RecordPrompt("Enter Split #", kSplits,
                                [](PanelEngine& panel) { return OpenRecordScreen(panel, 107); });
    screens[107] = SplitTable({Indented(9, "P.1...2...3...4...5...6...7...8")}, DB(split).at)
                       .OfRecord(sizeof(SplitRecord))
                       .Numbered(0);
    screens[108] = Across({"Dyn Coor"}, {11, 4, sizeof(int16_t)},
                          {{"Split", Figure(WORK(coord.phaseSplitNow[0]))},
                           {"Green", Figure(WORK(coord.phaseSplitGreen[0]))}})
                       .Subtitle(Line("        P..1...2...3...4...5...6...7...8"))
                       .Live()
                       .Help(kSplitsInForceHelp);
}

Screen CoordinationModes() {
    return Form("Coordination Modes          >", 25,
                {{"OpMode", Pattern(DB(coordModes.coordOperationalMode))},
                 {"Correction", CorrectionMode()},
                 {"Maximum", MaximumMode()},
                 {"Force-Off", ForceMode()},
                 {"Closed Loop", OnOff(DB(coordOptions.systemControlEnable))},
                 {"External", OnOff(DB(coordOptions.interconnectSelectEnable))},
                 {"Stop In Walk", OnOff(DB(coordOptions.stopInWalk))}})
        .Beside(Form("<Coordination Modes+", 25,
                     {{"Force-Off+", Number(DB(coordOptions.forceOffPlusMode), 7)},
                      {"Walk Recycle", Choice(DB(coordOptions.walkRecycleMode),
                                              "NO_RECYCLE|IMMEDIATE|P1256_INH|P3478_INH|NO_PED_INH")
                                           .Stored(FieldType::Nibble, 0)},
                      {"Auto Err Reset", OnOff(DB(coordOptions.autoErrorReset))},
                      {"Latch Max Inh", OnOff(DB(coordOptions.maxInhibitLatch))},
                      {"Yield Seconds",
                       Number(DB(coordOptions.yieldOptions), 15).Stored(FieldType::Nibble, 0)},
                      {"Yield", Bit(DB(coordOptions.yieldOptions), 7, "LATER|EARLIER")},
                      {"Walk Remaining", Number(DB(coordOptions.walkRemainingThreshold))}}))
        .Help(kCoordModesHelp);
}

Screen InterconnectPatterns() {
    constexpr int kSize = sizeof(InterconnectPattern);
    const Field offset = Number(DB(interconnectPatternTable[0].offsetInput), 3, 1).Plus(1);
    const Field plan = Number(DB(interconnectPatternTable[0].planCode), 16, 1).Plus(1);
    return Down("Pat# Offset Plan    Pat# Offset Plan", {16, 2 * kSize},
                {RowsTwoRecords(0), offset, plan, RowsTwoRecords(1), offset.Moved(kSize),
                 plan.Moved(kSize)})
        .Help(kCoordModesHelp);
}

void AddPatterns(Screens& screens) {
#define OPTION(member) DB(patternOptions[0].member)
    const Records options{kPatterns, sizeof(PatternOptionsRecord)};
    const auto flag = [](PatternFlag mask) {
        return Bit(OPTION(patternFlags), std::countr_zero(uint8_t(mask)));
    };
    screens[86] = Down("Pat#   Cycle  Offset Split  Seqnc", {kPatterns, sizeof(PatternRecord)},
                       {RowNumber(), Number(DB(pattern[0].patternCycleTime), 999),
                        Number(DB(pattern[0].patternOffsetTime), 999),
                        Number(DB(pattern[0].patternSplitNumber), kSplits),
                        Number(DB(pattern[0].patternSequenceNumber), kSequences, 1)})
                      .Help(kPatternHelp);
    screens[46] =
        Down("Pat# Trans: Short Long Dwell No.Short.P>", //
             "   @            @    @     @  @  @  @  @", options,
             {RowNumber(), Number(OPTION(fastPercent), 99), Number(OPTION(slowPercent), 99),
              Number(OPTION(dwell)), Phase(OPTION(fastDisablePhases[0])).Times(4)})
            .Beside(Down("<Pat EarlyYld Offset RetHld Veh Ped Pct", options,
                         {RowNumber(), Number(OPTION(earlyYield)),
                          Bit(OPTION(patternFlags), 0, "BegGRN|EndGRN"),
                          OnOff(OPTION(returnHold), ".|X"), flag(kVehiclesUntilOwnStart),
                          flag(kPedsUntilOwnStart), flag(kSplitsArePercent)}))
            .Help(kPatternHelp);
    screens[47] =
        Down("Pat#  Alt: POpt PTime DetGrp Call/Inh  >", //
             "   @          @     @      @        @", options,
             {RowNumber(), Number(OPTION(phaseOptionsSet), 8), Number(OPTION(phaseTimesSet), 3),
              Number(OPTION(detectorGroupSet), 3), Number(OPTION(callInhibitSet), 2)})
            .Beside(
                Down("<Pat Olp.Off:12345678 Dia CNA1 Max2 MxSp", options,
                     {RowNumber(), Bits(OPTION(overlapsOff)),
                      Choice(OPTION(diamondMode), "DFT|4P|3P|SEP").Right(),
                      flag(kPatternNonActuated1), flag(kPatternMaximum2), flag(kMaximumIsSplit)}))
            .Help(kPatternHelp);
}

bool PatternRowPickHandler(PanelEngine& panel) {
    panel.PanelCommitPending();
    panel.OpenScreen(166);
    panel.MoveToLine(EditArea(panel).pickedRow);
    return true;
}

} // namespace

void AddCoordinationScreens(Screens& screens) {
    screens[41] =
        Menu("Coord Parms |   Pattern    |",
             {"1.Modes     |4.Patterns    |7.Splits", "2.External  |5.Transition  |8.Status",
              "            |6.Alt Tables  |9.More"},
             {43, 44, 0, 86, 46, 47, 48, 232, 270})
            .Help(kCoordinationHelp);
    screens[270] = Menu("Coordination (more)", {"1.Split Edit"}, {266});
    screens[43] = CoordinationModes();
    screens[44] = InterconnectPatterns();
    screens[109] =
        Form("Select the Screen Group", 10,
             {{"Group", Number(EDIT(pickedRow), 200, 1).Plus(1).After(PatternRowPickHandler)}});
    AddPatterns(screens);
    AddSplits(screens);
}

} // namespace caldrin

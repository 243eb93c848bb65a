#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

#define OPTION(member) DB(patternOptions[0].member)

bool OpenPlusFeatures(PanelEngine& panel) {
    const RunningSettings& now = Of(panel).work.now;
    const int plus = now.coordModes.coordForceMode == 1 ? now.coordOptions.forceOffPlusMode : 0;
    panel.OpenScreen(plus == 2 ? 222 : plus >= 3 && plus <= 6 ? 221 : 223);
    return false;
}

bool OpenSplitEdit(PanelEngine& panel) {
    OpenRecordScreen(panel, 87);
    PanelEditArea& edit = EditArea(panel);
    edit.splitCommit = 0;
    edit.splitEditBuffer = Of(panel).db.split[edit.splitEditNumber];
    return true;
}

bool CommitSplitEdit(PanelEngine& panel) {
    panel.PanelCommitPending();
    PanelEditArea& edit = EditArea(panel);
    if (!std::exchange(edit.splitCommit, 0)) return true;
    Of(panel).db.split[edit.splitEditNumber] = edit.splitEditBuffer;
    Of(panel).database.DatabaseNoteChange(kPanelFunctionChanged);
    return true;
}

PanelScreen SplitTable(std::initializer_list<const char*> titles, Place at, int recordStride) {
    return OfRecord(4, recordStride,
                    Across(titles, 11, 4, sizeof(SplitEntry),
                           {{"Time", Number({at, 2}, 999)},
                            {"Coord P", OnOff({Place(at + offsetof(SplitEntry, splitCoordPhase)), 1}, ".|X")},
                            {"Mode", Choice({Place(at + offsetof(SplitEntry, splitMode)), 1}, "|OTH|NON|MIN|MAX|PED|M+P|OMT")}}));
}

PanelScreen CoordinationModes() {
    return Form("Coordination Modes          >", 14,
                {{"OpMode", Pattern(DB(coordModes.coordOperationalMode))},
                 {"Correction", Choice(DB(coordModes.coordCorrectionMode), "|DWELL|SHORT/LONG|LONG")},
                 {"Maximum", Choice(DB(coordModes.coordMaximumMode), "|OTHER|MAX_1|MAX_2|MAX_INH")},
                 {"Force-Off", Choice(DB(coordModes.coordForceMode), "|OTHER|FLOAT|FIXED")},
                 {"Closed Loop", OnOff(DB(coordOptions.systemControlEnable))},
                 {"External", OnOff(DB(coordOptions.interconnectSelectEnable))},
                 {"Stop In Walk", OnOff(DB(coordOptions.stopInWalk))}}) +
           Form("<Coordination Modes+", 18,
                {{"Force-Off+", Number(DB(coordOptions.forceOffPlusMode), 7)},
                 {"Walk Recycle", Number(DB(coordOptions.walkRecycleMode), 9)},
                 {"Auto Err Reset", OnOff(DB(coordOptions.autoErrorReset))},
                 {"Latch Max Inh", OnOff(DB(coordOptions.maxInhibitLatch))},
                 {"Yield Seconds", Number(DB(coordOptions.yieldOptions), 15).Stored(FieldType::Nibble, 0)},
                 {"Yield", Bit(DB(coordOptions.yieldOptions), 7, "LATER|EARLIER")},
                 {"Walk Remaining", Number(DB(coordOptions.walkRemainingThreshold))}});
}

} // namespace

void AddCoordinationScreens(Screens& screens) {
    screens[41] = Menu(
        "Coord Parms |   Pattern    |",
        {"1.Modes     |4.Patterns    |7.Splits", "2.External  |5.Transition  |8.Status", "            |6.Alt Tables  |9.More"},
        {43, 44, 0, 86, 46, 47, 48, 232, 270});
    screens[270] = Menu("Coordination (more)", {"1.Split Edit"}, {266});
    screens[43] = CoordinationModes();

    const Field offset = Number(DB(interconnectPatternTable[0].offsetInput), 4, 1).Plus(1);
    const Field plan = Number(DB(interconnectPatternTable[0].planCode), 16, 1).Plus(1);
    screens[44] = Down("Pat# Offset Plan    Pat# Offset Plan", {16, 4},
                       {{8, offset}, {14, plan}, {28, offset.Moved(2)}, {34, plan.Moved(2)}});
    NumberPairs(screens[44], 0, 20);

    screens[86] = Down("Pat#   Cycle  Offset Split  Seqnc", {kPatterns, sizeof(PatternRecord)},
                       {{10, Number(DB(pattern[0].patternCycleTime), 999)},
                        {18, Number(DB(pattern[0].patternOffsetTime), 999)},
                        {24, Number(DB(pattern[0].patternSplitNumber), kSplits)},
                        {31, Number(DB(pattern[0].patternSequenceNumber), kSequences)}});
    const Records options{kPatterns, sizeof(PatternOptionsRecord)};
    screens[46] = Down("Pat# Trans: Short Long Dwell No.Short.P>", options,
                       {{15, Number(OPTION(fastPercent), 99)},
                        {20, Number(OPTION(slowPercent), 99)},
                        {26, Number(OPTION(dwell))},
                        {30, Phase(OPTION(fastDisablePhases[0])), 4}}) +
                  Down("<Pat EarlyYld Offset RetHld Veh Ped Pct", options,
                       {{10, Number(OPTION(earlyYield))},
                        {19, Bit(OPTION(patternFlags), 0, "BegGRN|EndGRN")},
                        {24, Bit(OPTION(returnHold), 0)},
                        {29, Bit(OPTION(patternFlags), 4)},
                        {33, Bit(OPTION(patternFlags), 5)},
                        {37, Bit(OPTION(patternFlags), 6)}});
    screens[47] = Down("Pat#  Alt: POpt PTime DetGrp Call/Inh  >", options,
                       {{13, Number(OPTION(phaseOptionsSet), 8)},
                        {18, Number(OPTION(phaseTimesSet), 3)},
                        {25, Number(OPTION(detectorGroupSet), 3)},
                        {33, Number(OPTION(callInhibitSet), 2)}}) +
                  Down("<Pat Olp Off:12345678 Diamond MaxIsSplit", options,
                       {{20, Bits(OPTION(overlapsOff), 8, 1)},
                        {26, Choice(OPTION(diamondMode), "DFT|4P|3P|SEP")},
                        {34, Bit(OPTION(patternFlags), 3)}});

    screens[48] = Prompt("Enter Split #", kSplits, OpenRecord<42>);
    screens[42] = RecordMenu(
        11, Menu("Split Menu          Coord.Modes", {"1.Split Table", "2.Plus Features"}, {85, {0, OpenPlusFeatures}}));
    screens[223] = Notice("There are not any 'Plus' parameters for", {"the present coordination mode."});
    screens[85] = SplitTable({"Spl-nn  P..1...2...3...4...5...6...7..8>", "Spl-nn <P..9..10..11..12..13..14..15..16"},
                             DB(split).at, sizeof(SplitRecord));
    screens[266] = Prompt("Enter Split #", kSplits, OpenSplitEdit, EDIT(splitEditNumber));
    screens[87] = SplitTable({"Spl-nn  P..1...2...3...4...5...6...7...8", "Spl-nn <P..9..10..11..12..13..14..15..16"},
                             EDIT(splitEditBuffer).at, 0);
    for (PanelPage& page : screens[87].pages)
        page.lines.push_back(Line("Commit: ", {{11, OnOff(EDIT(splitCommit), "NO|YES").After(CommitSplitEdit)}}));
}

} // namespace caldrin

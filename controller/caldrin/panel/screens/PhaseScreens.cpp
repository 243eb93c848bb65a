#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr int kPhaseSize = sizeof(PhaseRecord), kPrivateSize = sizeof(PhasePrivateRecord);
#define PHASE(member) DB(phase[0].member)
#define PRIVATE(member) DB(phasePrivate[0].member)

Screen PhaseTimes() {
    return Across({"Times    P.1...2...3...4...5...6...7..8>",
                   "<Intervl P.9..10..11..12..13..14..15..16"},
                  {11, 4, kPhaseSize},
                  {{"Min Grn", Number(PHASE(phaseMinimumGreen))},
                   {"Gap,Ext", Tenths(PHASE(phasePassage))},
                   {"Max 1", Number(PHASE(phaseMaximum1), 999)},
                   {"Max 2", Number(PHASE(phaseMaximum2), 999)},
                   {"Yel Clr", Yellow(PHASE(phaseYellowChange))},
                   {"Red Clr", Tenths(PHASE(phaseRedClear))},
                   {"Walk", Number(PHASE(phaseWalk))},
                   {"Ped Clr", Number(PHASE(phasePedestrianClear))},
                   {"Red Revt", Tenths(PHASE(phaseRedRevert))},
                   {"Add Init", Tenths(PHASE(phaseAddedInitial))},
                   {"Max Init", Number(PHASE(phaseMaximumInitial))},
                   {"Gap Reduce"},
                   {" Time B4", Number(PHASE(phaseTimeBeforeReduction))},
                   {" Cars B4", Number(PHASE(phaseCarsBeforeReduction))},
                   {" Time To", Number(PHASE(phaseTimeToReduce))},
                   {" ReducBy", Tenths(PHASE(phaseReduceBy))},
                   {" Min Gap", Tenths(PHASE(phaseMinimumGap))},
                   {"DyMaxLim", Number(PHASE(phaseDynamicMaxLimit), 999)},
                   {"Max Step", Number(PHASE(phaseDynamicMaxStep))}})
        .Markers(8)
        .Help(kPhaseTimesHelp);
}

Screen FurtherTimes() {
    const auto walkRecord = [](Field field) { return field.Every(sizeof(PhaseWalkRecord)); };
    return Across({"Times+   ..1...2...3...4...5...6...7..8>",
                   "<Times+  ..9..10..11..12..13..14..15..16"},
                  {11, 4, kPrivateSize},
                  {{"Walk 2", walkRecord(Number(DB(phaseWalkRecord[0].walk2Time)))},
                   {"Bike Clr", walkRecord(Tenths(DB(phaseWalkRecord[0].phaseBikeClearance)))},
                   {"Grn Flsh", walkRecord(Tenths(DB(phaseWalkRecord[0].phaseGreenFlash)))},
                   {"Min Pclr", walkRecord(Number(DB(phaseWalkRecord[0].phasePedClearTime)))},
                   {"AddStart", Number(PRIVATE(addedStartTime))}})
        .Help(kPhaseTimesHelp);
}

Field OptionOf(Datum options, unsigned mask) {
    return Bit(options, std::countr_zero(mask));
}

Screen OptionTable(std::initializer_list<Row> rows) {
    return Across({"Options        P..1..2..3..4..5..6..7.8>",
                   "<Options       P..9.10.11.12.13.14.15.16"},
                  {18, 3, kPhaseSize}, rows)
        .Help(kPhaseTimesHelp);
}

void AddOptions(Screens& screens) {
    const auto option = [](PhaseOption mask) { return OptionOf(PHASE(phaseOptions), mask); };
    screens[5] = OptionTable({{"Enable", option(kPhaseEnabled)},
                              {"Min Recall", option(kMinimumRecall)},
                              {"Max Recall", option(kMaximumRecall)},
                              {"Ped Recall", option(kPedRecall)},
                              {"Soft Recall", option(kSoftRecall)},
                              {"Non-Lock Mem", option(kNonLockMemory)},
                              {"Flash Entry", option(kFlashEntry)},
                              {"Flash Exit", option(kFlashExit)},
                              {"Dual Entry", option(kDualEntry)},
                              {"No Simul Gap", option(kSimultaneousGapDisable)},
                              {"Guar Passage", option(kGuaranteedPassage)},
                              {"Rest In Walk", option(kRestInWalk)},
                              {"Cond Service", option(kConditionalService)},
                              {"Non-Actuated 1", option(kNonActuated1)},
                              {"Non-Actuated 2", option(kNonActuated2)},
                              {"Add Init Calc", option(kAddedInitialCalculation)}});
    screens[26] = OptionTable({{"Min Recall", option(kMinimumRecall)},
                               {"Max Recall", option(kMaximumRecall)},
                               {"Ped Recall", option(kPedRecall)},
                               {"Soft Recall", option(kSoftRecall)},
                               {"Non-Lock Mem", option(kNonLockMemory)}});
    const Datum plus = PRIVATE(options);
    screens[6] = Across({"Options+       P..1..2..3..4..5..6..7.8>",
                         "<Options+      P..9.10.11.12.13.14.15.16"},
                        {18, 3, kPrivateSize},
                        {{"Reservice", Bit(plus, 0)},
                         {"PedClr Thru Yel", OptionOf(plus, pedClearIntoYellow)},
                         {"SkipRed-NoCall", OptionOf(plus, kSkipsRedWithoutCall)},
                         {"No Green Rest", OptionOf(plus, kNeverRests)},
                         {"Max Inhibit", OptionOf(plus, kInhibitsMaximum)},
                         {"Walk Lags", OptionOf(plus, addedStartTimeOn)},
                         {"Conflicting P", Phase(PRIVATE(phaseNonConcurrent))},
                         {"Start Next P", Phase(PRIVATE(startNextPhase))},
                         {"Ped Output P", Phase(PRIVATE(pedestrianPhase))}})
                     .Help(kPhaseTimesHelp);
}

// The second page of a table of call and inhibit programs.
Screen CallsAndRedirects(Records records, Place program) {
    return Down("<    Call Ps      Redirect Calls", //
                "  @  @  @  @  @   @  @  @  @  @  @  @  @", records,
                {RowNumber(), Phase(MEMBER(CallInhibitProgram, program, callPhases[0])).Times(4),
                 Phase(MEMBER(CallInhibitProgram, program, redirect[0].from)).Times(8)})
        .Subtitle(Line("  #              Fr To Fr To Fr To Fr To"));
}

Screen CallsAndInhibits() {
    const Records phases{kPhases, kPrivateSize};
    return Down(Indented(4, "Inhibit Ps 1111111    >"), "  @         @        @", phases,
                {RowNumber(), Bits(PRIVATE(program.omitPhases)).Times(2)})
        .Subtitle(Line("  P  12345678 90123456"))
        .Beside(CallsAndRedirects(phases, PRIVATE(program).at))
        .Help(kRingHelp);
}

bool OpenAltTable1(PanelEngine& panel) {
    return OpenRecordScreen(panel, 227);
}
bool OpenAltTable2(PanelEngine& panel) {
    return OpenRecordScreen(panel, 84);
}
bool OpenAltTable3(PanelEngine& panel) {
    return OpenRecordScreen(panel, 229);
}
bool OpenAltTable4(PanelEngine& panel) {
    return OpenRecordScreen(panel, 231);
}

Screen AlternateSet(Datum firstSet, Screen screen) {
    return std::move(screen).OfRecord(firstSet.size).Numbered(4, 1).Help(kPhaseTimesHelp);
}

void AddAlternateTimes(Screens& screens) {
#define TIMES(member) DB(alternateTimes[0][0].member)
    screens[226] = RecordPrompt("Enter Alternate Set#", 3, OpenAltTable1);
    screens[227] = AlternateSet(DB(alternateTimes[0]),
                                Across({"Alt-n  Col.1...2...3...4...5...6...7...8"},
                                       {11, 4, sizeof(AlternatePhaseTimes)},
                                       {{"Phase", Phase(TIMES(phase))},
                                        {"Min Grn", Number(TIMES(phaseMinimumGreen))},
                                        {"Gap,Ext", Tenths(TIMES(phasePassage))},
                                        {"Max 1", Number(TIMES(phaseMaximum1), 999)},
                                        {"Max 2", Number(TIMES(phaseMaximum2), 999)},
                                        {"Yel Clr", Yellow(TIMES(phaseYellowChange))},
                                        {"Red Clr", Tenths(TIMES(phaseRedClear))},
                                        {"Walk", Number(TIMES(phaseWalk))},
                                        {"Ped Clr", Number(TIMES(phasePedestrianClear))}}));
#define WALK(member) DB(alternateWalkTimes[0][0].member)
    screens[83] = RecordPrompt("Enter Alternate Set#", 3, OpenAltTable2);
    screens[84] = AlternateSet(DB(alternateWalkTimes[0]),
                               Across({"Alt-n  Col.1...2...3...4...5...6...7...8"},
                                      {11, 4, sizeof(AlternateWalkTimes)},
                                      {{"Phase", Phase(WALK(phase))},
                                       {"Walk 2", Number(WALK(times.walk2Time))},
                                       {"Bike Clr", Tenths(WALK(times.phaseBikeClearance))},
                                       {"Grn Flsh", Tenths(WALK(times.phaseGreenFlash))},
                                       {"Min Pclr", Number(WALK(times.phasePedClearTime))}}));
}

void AddAlternateOptions(Screens& screens) {
#define OPTIONS(member) DB(alternateOptions[0][0].member)
    const auto option = [](PhaseOption mask) { return OptionOf(OPTIONS(phaseOptions), mask); };
    screens[228] = RecordPrompt("Enter Alternate Set#", 8, OpenAltTable3);
    screens[229] = AlternateSet(
        DB(alternateOptions[0]),
        Across({"Alt-n        Col..1..2..3..4..5..6..7..8"}, {18, 3, sizeof(AlternatePhaseOptions)},
               {{"Phase", Phase(OPTIONS(phase))},
                {"Soft Recall", option(kSoftRecall)},
                {"Non-Lock Mem", option(kNonLockMemory)},
                {"Dual Entry", option(kDualEntry)},
                {"No Simul Gap", option(kSimultaneousGapDisable)},
                {"Guar Passage", option(kGuaranteedPassage)},
                {"Rest In Walk", option(kRestInWalk)},
                {"Cond Service", option(kConditionalService)},
                {"Non-Actuated 1", option(kNonActuated1)},
                {"Reservice", Bit(OPTIONS(privateOptions), 0)},
                {"No Green Rest", OptionOf(OPTIONS(privateOptions), kNeverRests)},
                {"No AddStart", OptionOf(OPTIONS(privateOptions), addedStartTimeOn)},
                {"Conflicting P", Phase(OPTIONS(phaseNonConcurrent))},
                {"  and P", Phase(OPTIONS(secondNonConcurrent))}}));
#define CALLS(member) DB(alternateCallInhibit[0][0].member)
    const Records columns{8, sizeof(AlternateCallInhibit)};
    screens[230] = RecordPrompt("Enter Alternate Set#", 2, OpenAltTable4);
    screens[231] =
        Down("Alt-n               Inhibit Ps 1111111 >", //
             "  @        @                @        @", columns,
             {RowNumber(), Phase(CALLS(phase)), Bits(CALLS(program.omitPhases)).Times(2)})
            .Subtitle(Line("  #    Phase         12345678 90123456"))
            .Numbered(4, 1)
            .Beside(CallsAndRedirects(columns, CALLS(program).at))
            .OfRecord(DB(alternateCallInhibit[0]).size)
            .Markers(3)
            .Help(kRingHelp);
}

} // namespace

bool CheckMinimumYellow(PanelEngine& panel) {
    constexpr uint8_t kShortestYellow = 30;
    if (Of(panel).work.now.unit.allowShortYellow ||
        panel.state.pending.pendingValue[0] >= kShortestYellow)
        return true;
    panel.DropEntry();
    return panel.PanelWarningBox(WarningBox::YellowTooShort);
}

void AddPhaseScreens(Screens& screens) {
    screens[3] = Menu("Phases",
                      {"1.Times     4.Ring,Start    7.Times+", "2.Options   5.Call,Inhibit  8.Copy",
                       "3.Options+  6.Alt Programs  9.Adv Warn"},
                      {4, 5, 6, 7, 8, 225, 37, {171, OpenPhaseCopy}, 9})
                     .Help(kPhasesHelp);
    screens[4] = PhaseTimes();
    screens[37] = FurtherTimes();
    AddOptions(screens);
    screens[7] = Down(Indented(1, "P Ring StartUp  Concurrent Ps"), //
                      " @    @       @   @  @  @  @  @  @  @  @", {kPhases, kPhaseSize},
                      {RowNumber(2), Number(PHASE(phaseRing), kRings),
                       Choice(PHASE(phaseStartup), "|OTHER|RED|WALK|GREEN|YELLOW|RED CLR"),
                       Phase(PHASE(phaseConcurrency[0])).Times(8)})
                     .Help(kRingHelp);
    screens[8] = CallsAndInhibits();
    screens[9] =
        Down("Advance Warning  P Time", //
             "      Sign   @   @    @", {2, sizeof(ExtraGreenRecord)},
             {RowNumber(2), Phase(DB(extraGreen[0].phase)), Number(DB(extraGreen[0].seconds))});

    screens[225] =
        Menu("Alternate Phase Programs",
             {"1.Times         4.Times+", "2.Options", "3.Call/Inhibit"}, {226, 228, 230, 83});
    AddAlternateTimes(screens);
    AddAlternateOptions(screens);
}

} // namespace caldrin

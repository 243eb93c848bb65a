#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr int kPhaseSize = sizeof(PhaseRecord), kPrivateSize = sizeof(PhasePrivateRecord), kWalkSize = sizeof(PhaseWalkRecord);
#define PHASE(member) DB(phase[0].member)
#define PRIVATE(member) DB(phasePrivate[0].member)

PanelScreen PhaseTimes() {
    return Across({"Times    P.1...2...3...4...5...6...7..8>", "<Intervl P.9..10..11..12..13..14..15..16"}, 11, 4, kPhaseSize,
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
                   {"Max Step", Number(PHASE(phaseDynamicMaxStep))}});
}

PanelScreen PhaseOptions() {
    const Datum options = PHASE(phaseOptions);
    return Across({"Options        P..1..2..3..4..5..6..7.8>", "<Options       P..9.10.11.12.13.14.15.16"}, 18, 3, kPhaseSize,
                  {{"Enable", Bit(options, 0)},
                   {"Min Recall", Bit(options, 6)},
                   {"Max Recall", Bit(options, 7)},
                   {"Ped Recall", Bit(options, 8)},
                   {"Soft Recall", Bit(options, 9)},
                   {"Non-Lock Mem", Bit(options, 5)},
                   {"Flash Entry", Bit(options, 1)},
                   {"Flash Exit", Bit(options, 2)},
                   {"Dual Entry", Bit(options, 10)},
                   {"No Simul Gap", Bit(options, 11)},
                   {"Guar Passage", Bit(options, 12)},
                   {"Rest In Walk", Bit(options, 13)},
                   {"Cond Service", Bit(options, 14)},
                   {"Non-Actuated 1", Bit(options, 3)},
                   {"Non-Actuated 2", Bit(options, 4)},
                   {"Add Init Calc", Bit(options, 15)}});
}

PanelScreen CallsAndInhibits(const char* title, Records records, Datum program) {
    const Datum omits{program.at, 1}, calls{Place(program.at + offsetof(CallInhibitProgram, callPhases)), 1};
    const Datum redirects{Place(program.at + offsetof(CallInhibitProgram, redirect)), 1};
    return Down(title, records, {{12, Bits(omits, 8, 1)}, {21, Bits(omits, 8, 1).Moved(1)}}) +
           Down("<   Call Ps.....  Redirect From,To x 4", records, {{5, Phase(calls), 4}, {18, Phase(redirects), 8}});
}

void AddAlternatePrograms(Screens& screens) {
    screens[225] =
        Menu("Alternate Phase Programs", {"1.Times         4.Times+", "2.Options", "3.Call/Inhibit"}, {226, 228, 230, 83});
    screens[226] = Prompt("Enter Alternate Set#", 3, OpenRecord<227>);
    screens[228] = Prompt("Enter Alternate Set#", 8, OpenRecord<229>);
    screens[230] = Prompt("Enter Alternate Set#", 2, OpenRecord<231>);
    screens[83] = Prompt("Enter Alternate Set#", 3, OpenRecord<84>);
#define TIMES(member) DB(alternateTimes[0][0].member)
    screens[227] = OfRecord(4, DB(alternateTimes[0]).size,
                            Across({"Alt-n  Col.1...2...3...4...5...6...7...8"}, 11, 4, sizeof(AlternatePhaseTimes),
                                   {{"Phase", Phase(TIMES(phase))},
                                    {"Min Grn", Number(TIMES(phaseMinimumGreen))},
                                    {"Gap,Ext", Tenths(TIMES(phasePassage))},
                                    {"Max 1", Number(TIMES(phaseMaximum1), 999)},
                                    {"Max 2", Number(TIMES(phaseMaximum2), 999)},
                                    {"Yel Clr", Yellow(TIMES(phaseYellowChange))},
                                    {"Red Clr", Tenths(TIMES(phaseRedClear))},
                                    {"Walk", Number(TIMES(phaseWalk))},
                                    {"Ped Clr", Number(TIMES(phasePedestrianClear))}}));
    screens[84] = OfRecord(4, DB(alternateWalkTimes[0]).size,
                           Across({"Alt-n  Col.1...2...3...4...5...6...7...8"}, 11, 4, sizeof(AlternateWalkTimes),
                                  {{"Phase", Phase(DB(alternateWalkTimes[0][0].phase))},
                                   {"Walk 2", Number(DB(alternateWalkTimes[0][0].times.walk2Time))},
                                   {"Bike Clr", Tenths(DB(alternateWalkTimes[0][0].times.phaseBikeClearance))},
                                   {"Grn Flsh", Tenths(DB(alternateWalkTimes[0][0].times.phaseGreenFlash))}}));
    const Datum options = DB(alternateOptions[0][0].phaseOptions);
    screens[229] = OfRecord(4, DB(alternateOptions[0]).size,
                            Across({"Alt-n        Col..1..2..3..4..5..6..7..8"}, 18, 3, sizeof(AlternatePhaseOptions),
                                   {{"Phase", Phase(DB(alternateOptions[0][0].phase))},
                                    {"Soft Recall", Bit(options, 9)},
                                    {"Non-Lock Mem", Bit(options, 5)},
                                    {"Dual Entry", Bit(options, 10)},
                                    {"No Simul Gap", Bit(options, 11)},
                                    {"Guar Passage", Bit(options, 12)},
                                    {"Rest In Walk", Bit(options, 13)},
                                    {"Cond Service", Bit(options, 14)},
                                    {"Non-Actuated 1", Bit(options, 3)},
                                    {"Conflicting P", Phase(DB(alternateOptions[0][0].phaseNonConcurrent))}}));
    const Records columns{8, sizeof(AlternateCallInhibit)};
    const Datum omits = DB(alternateCallInhibit[0][0].program.omitPhases);
    PanelScreen inhibits = CallsAndInhibits("", columns, omits);
    inhibits.pages[0] =
        Down("Alt-n               Inhibit Ps 1111111 >", columns,
             {{8, Phase(DB(alternateCallInhibit[0][0].phase))}, {28, Bits(omits, 8, 1)}, {37, Bits(omits, 8, 1).Moved(1)}})
            .pages[0];
    screens[231] = OfRecord(4, DB(alternateCallInhibit[0]).size, inhibits);
    screens[231].pages[1].heading[0].items.clear();
}

bool OpenOverlapMenu(PanelEngine& panel) {
    OpenRecordScreen(panel, 19);
    PanelState& state = panel.state;
    std::snprintf(state.headingText, sizeof state.headingText, "%c-%d", 'A' + state.tableIndex, state.tableIndex + 1);
    return true;
}

bool OpenOverlapProgram(PanelEngine& panel) {
    panel.OpenScreen(Of(panel).db.overlapIncludeTwelve & 1 ? 265 : 20);
    return false;
}

PanelScreen OverlapProgram(int furtherIncluded) {
#define OVERLAP(member) DB(overlap[0].member)
    const Field second = Phase(OVERLAP(overlapModifierPhases[0]));
    return OfRecord(6, sizeof(OverlapRecord),
                    Form("Ovrlp       Ps.....................", 12,
                         {{"Included", Phase(OVERLAP(overlapIncludedPhases[0])), 8},
                          {"", second, furtherIncluded},
                          {"Modifier", second.Moved(furtherIncluded), 8 - furtherIncluded},
                          {"Type", Choice(OVERLAP(overlapType), "|R-TURN|NORMAL|-GRNYEL|L-PERM|FL-RED||PED|MIN GRN||FYA")},
                          {"Trail Grn", Number(OVERLAP(overlapTrailGreen))},
                          {"Trail Yel", Yellow(OVERLAP(overlapTrailYellow))},
                          {"Trail Red", Tenths(OVERLAP(overlapTrailRed))}}));
}

void AddOverlaps(Screens& screens) {
    screens[16] = Menu("Overlaps", {"1.General Parms", "2.Program", "3.Status"}, {17, 18, 181});
    screens[17] = Form("General Overlap Parameters", 22,
                       {{"Parent P Clrncs", OnOff(DB(overlapSettings.overlapParentClearance))},
                        {"12 Included Phases", Bit(DB(overlapIncludeTwelve), 0, "OFF|ON")}});
    screens[18] = Prompt("Enter Overlap #", kOverlaps, OpenOverlapMenu);
    screens[19] =
        RecordMenu(8, Menu("Overlap", {"1.Program Parms", "2.Conflicts", "3.Options+"}, {{0, OpenOverlapProgram}, 21, 264}));
    screens[20] = OverlapProgram(0);
    screens[265] = OverlapProgram(4);
    screens[21] = OfRecord(6, sizeof(OverlapConflictRecord),
                           Form("Ovrlp        Ps.....................", 13,
                                {{"Confl Phases", Phase(DB(overlapConflicts[0].overlapConflictPhases[0])), 8},
                                 {"Confl Ovrlps", Phase(DB(overlapConflicts[0].overlapConflictOverlaps[0])), 8},
                                 {"Confl Peds", Phase(DB(overlapConflicts[0].overlapConflictPeds[0])), 8}}));
    screens[264] = OfRecord(6, sizeof(OverlapOptionsRecord),
                            Form("Ovrlp        ", 16,
                                 {{"Leading Green", Bit(DB(overlapOptions[0].overlapOptions), 0, "OFF|ON")},
                                  {"No Trail Phases", Phase(DB(overlapOptions[0].overlapNoTrailPhases[0])), 8}}));
}

} // namespace

void AddPhaseScreens(Screens& screens) {
    screens[3] = Menu(
        "Phases",
        {"1.Times     4.Ring,Start    7.Times+", "2.Options   5.Call,Inhibit  8.Copy", "3.Options+  6.Alt Programs  9.Adv Warn"},
        {4, 5, 6, 7, 8, 225, 37, {171, OpenCopy<kCopyPhase>}, 9});
    screens[4] = PhaseTimes();
    screens[5] = screens[26] = PhaseOptions();
    screens[6] =
        Across({"Options+       P..1..2..3..4..5..6..7.8>", "<Options+      P..9.10.11.12.13.14.15.16"}, 18, 3, kPrivateSize,
               {{"Reservice", Bit(PRIVATE(options), 0)},
                {"PedClr Thru Yel", Bit(PRIVATE(options), 1)},
                {"SkipRed-NoCall", Bit(PRIVATE(options), 2)},
                {"No Green Rest", Bit(PRIVATE(options), 3)},
                {"Option Bit 4", Bit(PRIVATE(options), 4)},
                {"Option Bit 5", Bit(PRIVATE(options), 5)},
                {"Added Start", Bit(PRIVATE(options), 6)},
                {"Option Bit 7", Bit(PRIVATE(options), 7)},
                {"Conflicting P", Phase(PRIVATE(phaseNonConcurrent))},
                {"Start Next P", Phase(PRIVATE(startNextPhase))},
                {"Ped Output P", Phase(PRIVATE(pedestrianPhase))}});
    screens[7] = Down("P Ring StartUp  Concurrent Ps", {kPhases, kPhaseSize, 1, 1},
                      {{4, Number(PHASE(phaseRing), kRings)},
                       {13, Choice(PHASE(phaseStartup), "|OTHER|RED|WALK|GREEN|YELLOW|RED CLR")},
                       {17, Phase(PHASE(phaseConcurrency[0])), 8}});
    screens[8] = CallsAndInhibits("Inhibit Ps 1111111    >", {kPhases, kPrivateSize}, PRIVATE(program));
    screens[9] =
        Down("Advance Warning  P Time", {2, 2}, {{17, Phase({DB(option1880).at, 1})}, {22, Tenths({DB(option1880).at + 1, 1})}});
    screens[37] = Across({"Times+   ..1...2...3...4...5...6...7..8>", "<Times+  ..9..10..11..12..13..14..15..16"}, 11, 4, 0,
                         {{"Walk 2", Number(DB(phaseWalkRecord[0].walk2Time)), 1, kWalkSize},
                          {"Bike Clr", Tenths(DB(phaseWalkRecord[0].phaseBikeClearance)), 1, kWalkSize},
                          {"Grn Flsh", Tenths(DB(phaseWalkRecord[0].phaseGreenFlash)), 1, kWalkSize},
                          {"AddStart", Number(PRIVATE(addedStartTime)), 1, kPrivateSize}});
    screens[171] = CopyScreen("Copy Phase Program", kPhases);
    AddAlternatePrograms(screens);
    AddOverlaps(screens);
}

} // namespace caldrin

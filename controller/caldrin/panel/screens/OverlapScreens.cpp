#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr uint16_t kOverlapMenu = 19, kEightIncluded = 20, kTwelveIncluded = 265;

bool OpenOverlapMenu(PanelEngine& panel) {
    OpenRecordScreen(panel, kOverlapMenu);
    PanelState& state = panel.state;
    std::snprintf(state.headingText, sizeof state.headingText, "%c-%d", 'A' + state.tableIndex,
                  state.tableIndex + 1);
    return true;
}

bool OpenOverlapProgram(PanelEngine& panel) {
    panel.OpenScreen(Of(panel).db.overlapIncludeTwelve & 1 ? kTwelveIncluded : kEightIncluded);
    return false;
}

Screen OfOverlap(int recordSize, Screen screen) {
    return std::move(screen).OfRecord(recordSize).Numbered(6, 4).Help(kOverlapHelp);
}

// With twelve included phases the first four modifiers are the further ones.
Screen OverlapProgram(int furtherIncluded) {
#define OVERLAP(member) DB(overlap[0].member)
    const Field modifier = Phase(OVERLAP(overlapModifierPhases[0]));
    Screen screen =
        Form("Ovrlp       Ps.....................", 13,
             {{"Included", Phase(OVERLAP(overlapIncludedPhases[0])).Times(8)},
              {"  (more)", modifier.Times(furtherIncluded)},
              {"Modifier", modifier.Moved(furtherIncluded).Times(8 - furtherIncluded)},
              {"Type", Choice(OVERLAP(overlapType),
                              "|R-TURN|NORMAL|-GrnYel|L-PERM|FL RED||PED 1|MinGrn||FYA-4")},
              {"Trail Grn", Number(OVERLAP(overlapTrailGreen))},
              {"Trail Yel", Yellow(OVERLAP(overlapTrailYellow))},
              {"Trail Red", Tenths(OVERLAP(overlapTrailRed))}});
    std::vector<PanelLine>& lines = screen.pages[0].lines;
    if (!furtherIncluded) lines.erase(lines.begin() + 1);
    return OfOverlap(sizeof(OverlapRecord), std::move(screen));
}

} // namespace

void AddOverlapScreens(Screens& screens) {
    screens[16] = Menu("Overlaps", {"1.General Parms", "2.Program", "3.Status"}, {17, 18, 181})
                      .Help(kOverlapHelp);
    screens[17] = Form("General Overlap Parameters", 23,
                       {{"Lock Inhibit", OnOff(DB(overlapSettings.overlapLockInhibit))},
                        {"Conflict Lock", OnOff(DB(overlapSettings.overlapConflictLock))},
                        {"Parent P Clrncs", OnOff(DB(overlapSettings.overlapParentClearance))},
                        {"12 Included Phases", Option(DB(overlapIncludeTwelve), 0)}});
    screens[18] = RecordPrompt("Enter Overlap #", kOverlaps, OpenOverlapMenu);
    screens[kOverlapMenu] = Menu("Overlap", {"1.Program Parms", "2.Conflicts", "3.Options+"},
                                 {{0, OpenOverlapProgram}, 21, 264})
                                .Numbered(8, 4)
                                .OnEntry(RestoreRecordIndex)
                                .Help(kOverlapHelp);
    screens[kEightIncluded] = OverlapProgram(0);
    screens[kTwelveIncluded] = OverlapProgram(4);
    screens[21] = OfOverlap(
        sizeof(OverlapConflictRecord),
        Form("Ovrlp        Ps.....................", 14,
             {{"Confl Phases", Phase(DB(overlapConflicts[0].overlapConflictPhases[0])).Times(8)},
              {"Confl Ovrlps", Phase(DB(overlapConflicts[0].overlapConflictOverlaps[0])).Times(8)},
              {"Confl Peds", Phase(DB(overlapConflicts[0].overlapConflictPeds[0])).Times(8)}}));
    screens[264] = OfOverlap(
        sizeof(OverlapOptionsRecord),
        Form("Ovrlp        ", 17,
             {{"Leading Green", Option(DB(overlapOptions[0].overlapOptions), 0)},
              {"No Trail Phases", Phase(DB(overlapOptions[0].overlapNoTrailPhases[0])).Times(8)}}));
}

} // namespace caldrin

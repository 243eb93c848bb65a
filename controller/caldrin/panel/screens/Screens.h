#pragma once
#include "panel/Panel.h"
#include "panel/ScreenLayout.h"

// The screens by topic. Each function puts its own into the table, by number.
namespace caldrin {

using namespace layout;
using Screens = std::vector<PanelScreen>;

void AddPhaseScreens(Screens& screens);
void AddUnitScreens(Screens& screens);
void AddCoordinationScreens(Screens& screens);
void AddSchedulerScreens(Screens& screens);
void AddDetectorScreens(Screens& screens);
void AddPreemptScreens(Screens& screens);
void AddIoScreens(Screens& screens);
void AddCommunicationScreens(Screens& screens);
void AddUtilityScreens(Screens& screens);
void AddStatusScreens(Screens& screens);
void AddMasterScreens(Screens& screens);
Screens HelpPages();

#define DATUM(member) (Datum{STATE_PLACE(member), sizeof std::declval<ControllerState&>().member})
#define DB(member) DATUM(database.member)
#define WORK(member) DATUM(work.member)
#define EDIT(member) DATUM(work.panel.edit.member)

inline Field Phase(Datum datum) { // or an overlap; 0: none
    return Number(datum, kPhases);
}
inline Field Yellow(Datum datum) {
    return Tenths(datum).After(CheckMinimumYellow);
}
inline Field Pattern(Datum datum) { // 254 free, 255 flash
    Field field = Number(datum).As(Style::Or254And255);
    field.format.maximum = kPatterns;
    return field;
}

template <uint16_t kScreen> bool OpenRecord(PanelEngine& panel) {
    return OpenRecordScreen(panel, kScreen);
}
template <CopyKind kKind> bool OpenCopy(PanelEngine& panel) {
    PanelEditArea& edit = EditArea(panel);
    edit.copyFrom = edit.copyTo = 0;
    edit.copyKind = kKind;
    return true;
}
template <int kSlot, SoftKeyAction kAction> bool InstallSoftKey(PanelEngine& panel) {
    panel.state.softKeys[kSlot - 1] = kAction;
    return true;
}

// Asks for a record's number, from 1, and makes it the table index.
PanelScreen Prompt(const char* text, int records, Routine open, Datum index = WORK(panel.engine.tableIndex));
PanelScreen RecordMenu(int numberColumn, PanelScreen menu);
PanelScreen CopyScreen(const char* title, int records);
void NumberPairs(PanelScreen& screen, int leftColumn, int rightColumn); // of a table with two records to a line
PanelScreen EnableScreen(const char* title, Datum mask);                // a bit for each numbered point, eight to a line

} // namespace caldrin

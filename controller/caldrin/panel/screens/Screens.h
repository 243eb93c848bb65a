#pragma once
#include "panel/Panel.h"
#include "panel/ScreenLayout.h"

// The screens by topic. Each function puts its own into the table, by number.
namespace caldrin {

using namespace layout;
using Screens = std::vector<Screen>;

void AddPhaseScreens(Screens& screens);
void AddOverlapScreens(Screens& screens);
void AddUnitScreens(Screens& screens);
void AddCoordinationScreens(Screens& screens);
void AddSchedulerScreens(Screens& screens);
void AddDetectorScreens(Screens& screens);
void AddPreemptScreens(Screens& screens);
void AddChannelScreens(Screens& screens);
void AddIoMapScreens(Screens& screens);
void AddCommunicationScreens(Screens& screens);
void AddUtilityScreens(Screens& screens);
void AddStatusScreens(Screens& screens);
void AddLogScreens(Screens& screens);
void AddMasterScreens(Screens& screens);
void AddCopyScreens(Screens& screens);
Screens HelpPages();

enum HelpPage : uint8_t {
    kMainHelp,
    kEntryHelp,
    kControllerHelp,
    kPhaseTimesHelp,
    kRingHelp,
    kUnitHelp,
    kFlashHelp,
    kOverlapHelp,
    kEventsAndAlarmsHelp,
    kRunHelp,
    kCoordModesHelp,
    kDetectorHelp,
    kPreemptHelp,
    kSchedulerHelp,
    kCommunicationHelp,
    kStatusHelp,
    kTimingStatusHelp,
    kCoordStatusHelp,
    kInputStatusHelp,
    kEasyCalcsHelp,
    kSplitsInForceHelp,
    kCoordDiagnosticHelp,
    kCoordFaultHelp,
    kPhasesHelp,
    kChannelHelp,
    kAlarmHelp,
    kAlarmParametersHelp,
    kCoordinationHelp,
    kPatternHelp,
    kSplitHelp,
    kControllerFaultHelp,
    kUtilityHelp,
    kHelpPages,
};

// Routines of one topic that another's menu or the table of soft keys names.
bool OpenPhaseCopy(PanelEngine& panel);
bool OpenDetectorCopy(PanelEngine& panel);
bool OpenDayPlanCopy(PanelEngine& panel);
bool CheckMinimumYellow(PanelEngine& panel);
bool ToggleStatusView(PanelEngine& panel);
bool ClearIoMessageCounters(PanelEngine& panel);
bool ClearCommCounters(PanelEngine& panel);
bool CopyPermissivesFromMmu(PanelEngine& panel);
constexpr int kClearKeySlot = 3; // 'C'

#define DATUM(member) (Datum{STATE_PLACE(member), sizeof std::declval<ControllerState&>().member})
#define DB(member) DATUM(database.member)
#define WORK(member) DATUM(work.member)
#define EDIT(member) DATUM(work.panel.panelEditArea.member)
// A member of the record that lies at `place`.
#define MEMBER(Record, place, member)                                                              \
    (Datum{Place((place) + offsetof(Record, member)), sizeof std::declval<Record&>().member})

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
inline Field Option(Datum bits, int bit) {
    return Bit(bits, bit, "OFF|ON");
}
inline Field Figure(Datum datum) { // only shown
    return Number(datum, 999).Shown();
}

Screen RecordPrompt(const char* text, int records, Routine open); // for the table index
Field RowsTwoRecords(int half);    // the number of a line's left (0) or right (1) record
Field EightNumbers(int first = 1); // "  9-16" on a table's second line of eight
// a bit for each numbered point, eight to a line
Screen EnableScreen(const char* title, Datum mask, int firstPoint = 1);

} // namespace caldrin

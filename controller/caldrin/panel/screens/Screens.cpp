#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr int kScreens = 311;
constexpr int kReserved[] = {13,  14,  15,  24,  32,  33,  45,  49,  88,  89,  90,  94,
                             120, 121, 128, 158, 159, 164, 165, 166, 174, 175, 179, 185,
                             192, 205, 218, 219, 220, 221, 222, 224, 267, 268, 269, 271,
                             272, 273, 293, 294, 295, 300, 301, 306, 307, 308, 309, 310};

// The date and time are those of the version, so that the same sources always give the same
// library.
Screen StartScreen() {
    return Notice("Bellweir Intersection Control",
                  {"", "", "Version: 76.0H Build 0", "Modules: Master/Local", " ", "",
                   "Bellweir            Dec 26 2026 16:00:00"});
}

Screen MainMenu(const char* lastLine) {
    return Menu(
        Indented(15, "Main Menu"),
        {"1.Controller 4.Scheduler 7.Status", "2.Coordinate 5.Detectors 8.Login,Utils", lastLine},
        {2, 41, 66, 28, 78, 73, 51, 91, 115});
}

PanelContent MakeControllerContent() {
    Screens screens(kScreens);
    for (const int number : kReserved) screens[number] = ReservedScreen();
    screens[0] = StartScreen();
    screens[kMainMenu] = MainMenu("3.Preempts   6.Comm ");
    screens[kMainMenuWithMaster] = MainMenu("3.Preempts   6.Comm      9.System Master");
    for (const auto add :
         {AddPhaseScreens, AddOverlapScreens, AddUnitScreens, AddCoordinationScreens,
          AddSchedulerScreens, AddDetectorScreens, AddPreemptScreens, AddChannelScreens,
          AddIoMapScreens, AddCommunicationScreens, AddUtilityScreens, AddStatusScreens,
          AddLogScreens, AddMasterScreens, AddCopyScreens})
        add(screens);
    PanelContent content = MakeContent(std::move(screens), HelpPages());
    content.summaryScreen = kSummaryScreen;
    content.runEnable = STATE_PLACE(database.unit.unitRunEnable);
    content.softKeyHandlers = {ToggleStatusView, ClearIoMessageCounters, ClearCommCounters,
                               CopyPermissivesFromMmu};
    return content;
}

template <int kHalf> PanelText RecordOfRow(PanelEngine& panel, int) {
    return PanelText::Of("%2d", 2 * panel.state.rowNumber - 1 + kHalf);
}

} // namespace

const PanelContent& ControllerScreens() {
    static const PanelContent content = MakeControllerContent();
    return content;
}

Screen RecordPrompt(const char* text, int records, Routine open) {
    return Prompt(text, WORK(panel.engine.tableIndex), records, open);
}

Field RowsTwoRecords(int half) {
    return Text(half ? RecordOfRow<1> : RecordOfRow<0>, 2);
}

Field EightNumbers(int first) {
    const Composer range = [](PanelEngine&, int group) {
        return PanelText::Of("%3d-%d", 8 * group + 1, 8 * group + 8);
    };
    return Text(range, 7, first / 8);
}

Screen EnableScreen(const char* title, Datum mask, int firstPoint) {
    return Down(title, "        #'s       @                   @", {mask.size, 1},
                {EightNumbers(firstPoint), Bits(mask, 8, 2)})
        .Markers(21);
}

} // namespace caldrin

#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr int kScreens = 311, kSummaryScreen = 203;
constexpr int kReserved[] = {13,  14,  15,  24,  32,  33,  45,  49,  88,  89,  90,  94,  120, 121, 128, 158,
                             159, 164, 165, 166, 174, 175, 179, 185, 192, 205, 218, 219, 220, 221, 222, 224,
                             267, 268, 269, 271, 272, 273, 293, 294, 295, 300, 301, 306, 307, 308, 309, 310};

// A screen that is not named here has the help page of the menu that opens it.
constexpr struct {
    uint16_t screen;
    uint8_t page;
} kHelpPages[] = {{2, 2},   {3, 23},  {4, 3},    {7, 4},    {208, 5}, {10, 6},  {16, 7},  {19, 7},   {67, 8},   {25, 9},
                  {41, 27}, {43, 10}, {78, 11},  {177, 11}, {66, 12}, {65, 12}, {61, 12}, {28, 13},  {57, 13},  {73, 14},
                  {51, 15}, {39, 16}, {50, 17},  {52, 18},  {99, 19}, {38, 21}, {64, 22}, {204, 30}, {198, 24}, {262, 24},
                  {95, 25}, {68, 25}, {114, 26}, {86, 28},  {48, 29}, {42, 29}, {85, 29}, {87, 29},  {91, 31}};

void HandDownHelp(Screens& screens, int number) {
    for (const PanelLine& line : screens[number].pages.at(0).lines)
        for (const PanelItem& item : line.items) {
            if (item.target == kNoScreen) continue;
            if (!screens[item.target].helpPage) screens[item.target].helpPage = screens[number].helpPage;
            HandDownHelp(screens, item.target);
        }
}

PanelContent MakeContent() {
    Screens screens(kScreens);
    for (int number : kReserved)
        screens[number] =
            Notice("This screen is reserved for future", {"implemenation and functionality", "", "Please press ESC to return."});
    screens[0] =
        Notice("Bellweir Intersection Control", {"", "", "Version: 76.0H Build 0", "Modules: Master/Local", " ", "", "Bellweir"});
    const auto mainMenu = [](const char* lastLine) {
        return Menu("               Main Menu",
                    {"1.Controller 4.Scheduler 7.Status", "2.Coordinate 5.Detectors 8.Login,Utils", lastLine},
                    {2, 41, 66, 28, 78, 73, 51, 91, 115});
    };
    screens[1] = mainMenu("3.Preempts   6.Comm ");
    screens[23] = mainMenu("3.Preempts   6.Comm      9.System Master");
    for (auto add :
         {AddPhaseScreens, AddUnitScreens, AddCoordinationScreens, AddSchedulerScreens, AddDetectorScreens, AddPreemptScreens,
          AddIoScreens, AddCommunicationScreens, AddUtilityScreens, AddStatusScreens, AddMasterScreens})
        add(screens);
    for (const auto [screen, page] : kHelpPages) screens[screen].helpPage = page;
    for (int top : {23, 19, 65, 177}) HandDownHelp(screens, top);
    return {std::move(screens), HelpPages(), kSummaryScreen, STATE_PLACE(database.unit.unitRunEnable)};
}

} // namespace

const PanelContent& ControllerScreens() {
    static const PanelContent content = MakeContent();
    return content;
}

PanelScreen Prompt(const char* text, int records, Routine open, Datum index) {
    Field field = Number(index, records, 1).Plus(1).After(open);
    field.kind = ItemKind::Prompt;
    return Form("", int(std::strlen(text)) + 1, {{text, field}});
}

PanelScreen RecordMenu(int numberColumn, PanelScreen menu) {
    menu.onEntry = RestoreRecordIndex;
    return OfRecord(numberColumn, 0, std::move(menu));
}

void NumberPairs(PanelScreen& screen, int leftColumn, int rightColumn) {
    int number = 0;
    for (PanelLine& line : screen.pages[0].lines)
        line.labels = {{leftColumn, PanelText::Of("%3d", number + 1).chars},
                       {rightColumn, PanelText::Of("%3d", number + 2).chars}},
        number += 2;
}

PanelScreen CopyScreen(const char* title, int records) {
    return Lines(title, {Line("   From #:        To #:", {{12, Number(EDIT(copyFrom), records, 1).After(StoreCopySource)},
                                                          {25, Number(EDIT(copyTo), records, 1).After(StoreCopyTarget)}})});
}

PanelScreen EnableScreen(const char* title, Datum mask) {
    PanelScreen screen = Down(title, {mask.size, 1, 1, -1}, {{38, Bits(mask)}});
    int first = -7;
    for (PanelLine& line : screen.pages[0].lines)
        first += 8, line.labels[0].text = PanelText::Of("   #'s %3d-%d", first, first + 7).chars;
    screen.markerColumn = 20;
    return screen;
}

} // namespace caldrin

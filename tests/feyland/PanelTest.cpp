#include "panel/Panel.h"
#include "CurrentFolder.h"
#include "database/Presets.h"
#include "PanelKeys.h"
#include "StationRig.h"
#include <gmock/gmock.h>
#include <random>
#include <set>

namespace feyland {
namespace {

using testing::HasSubstr;

struct StationPanelKeys : testing::Test, StationRig {
    // Blanks are for the reader.
    void Press(std::string_view keys) {
        for (const char key : keys) {
            if (key == ' ') continue;
            s.SetData(106, 0, 0, PanelKeyOf(key));
            do Step();
            while (s.display.pendingKey || panel.panelKey || panel.paintRequest > Paint::Refresh);
        }
    }
    void EnterMenus() {
        Step(20);
        Press("==");
    }
    std::string Row(int row) const { return s.display.text[row]; }
    std::string Display() const {
        std::string text;
        for (int row = 0; row < PanelDisplay::kRows; ++row) text += Row(row) + "\n";
        return text;
    }
    const PanelScreen& Screen() const { return StationScreens().screens[panel.screenNumber]; }
    const PanelItem* Item() const {
        const auto& items = Screen().pages[panel.page].lines[panel.lineIndex].items;
        return panel.itemIndex < items.size() && items[panel.itemIndex].Selectable()
                   ? &items[panel.itemIndex]
                   : nullptr;
    }
    std::string Database() const { return {BytesOf(s.db).begin(), BytesOf(s.db).end()}; }

    void Explore();
    void TypeIntoLine();

    const PanelState& panel = s.work.panel.engine;
    std::set<int> visited;
};

// A value that differs from the one shown goes into each field of the line: it is shown, and only
// that field's bytes change.
void StationPanelKeys::TypeIntoLine() {
    const PanelItem* first = Item();
    do {
        const PanelItem& item = *Item();
        const auto shown = [&] { return Row(s.display.cursorRow).substr(item.column, item.width); };
        const std::string before = Database(), shownBefore = shown();
        const std::string number = std::to_string(
            item.format.maximum - (shownBefore == std::to_string(item.format.maximum)));
        Press((item.kind == ItemKind::Number ? number : "1") + "=");
        if (item.kind == ItemKind::Number && item.format.style != Style::Masked)
            EXPECT_THAT(shown(), HasSubstr(number));
        EXPECT_NE(shown(), shownBefore) << Display();

        const size_t at = item.at + panel.tableIndex * item.recordStride - STATION_PLACE(database);
        const size_t size = item.codec.type == FieldType::Binary ? item.codec.n : 1;
        std::string after = Database();
        EXPECT_TRUE(after != before && after.replace(at, size, before, at, size) == before)
            << Display();
        s.db.run = s.db.clockSaving = s.db.operatingMode = 0;
        Press(">");
    } while (Item() != first && !HasFailure());
}

void StationPanelKeys::Explore() {
    const int number = panel.screenNumber;
    const PanelItem* item = Item();
    const std::string title = Row(0);
    const bool movesFiles = title.starts_with("Export") || title.starts_with("Import");
    if (!visited.insert(number).second || !item || item->openToAll || movesFiles) return;
    if (item->kind == ItemKind::Prompt) {
        Press(std::to_string(item->format.maximum + 1) + "=");
        EXPECT_EQ(panel.screenNumber, number);
        Press("F~" + std::to_string(item->format.maximum) + "=");
        EXPECT_THAT(Row(0), HasSubstr(std::to_string(item->format.maximum)));
        Explore();
        Press("~");
    } else if (item->kind != ItemKind::Menu) {
        TypeIntoLine();
        for (int line = -1; std::exchange(line, panel.lineIndex) != panel.lineIndex;) Press("+");
        if (panel.lineIndex) TypeIntoLine();
    } else if (item->hotKey) {
        for (char key = '1'; key <= '9'; ++key) {
            Press({&key, 1});
            if (panel.screenNumber == number) continue;
            Explore();
            Press("~");
            ASSERT_EQ(Row(0), title);
        }
    }
}

TEST_F(StationPanelKeys, EveryMenuEntryOpensAScreenWhoseFieldsChangeOnlyThemselves) {
    EnterMenus();
    Explore();
    const auto& screens = StationScreens().screens;
    constexpr int kInNoMenu = 5; // the start screen, the summary, the other main menu, the unused
                                 // prompt, a preset's warning
    EXPECT_EQ(std::ssize(visited) + kInNoMenu,
              std::ranges::count_if(screens, [](const PanelScreen& screen) {
                  return !screen.pages[0].heading.empty();
              }));
}

TEST(StationScreens, NothingIsCutOrCoveredAndNoSettingHasTwoFields) {
    std::set<std::pair<Place, int>> settings;
    for (int number = 0; const PanelScreen& screen : StationScreens().screens) {
        SCOPED_TRACE(number++);
        for (const PanelPage& page : screen.pages)
            for (const auto* lines : {&page.heading, &page.lines})
                for (const PanelLine& line : *lines) {
                    std::string row(PanelDisplay::kColumns, ' ');
                    for (const PanelLabel& label : line.labels)
                        row.replace(label.column, label.text.size(), label.text);
                    for (const PanelItem& item : line.items) {
                        ASSERT_EQ(row.substr(item.column, item.width).find_first_not_of(" #"),
                                  row.npos)
                            << row;
                        row.replace(item.column, item.width, item.width, '_');
                        if (item.Selectable() && item.kind != ItemKind::Menu &&
                            item.kind != ItemKind::Prompt)
                            EXPECT_TRUE(settings
                                            .emplace(item.at, item.codec.type == FieldType::Bit
                                                                  ? item.codec.n
                                                                  : -1)
                                            .second)
                                << row;
                    }
                    ASSERT_EQ(row.size(), PanelDisplay::kColumns) << row;
                }
    }
}

TEST_F(StationPanelKeys, AnEmptyStationIsSetUpByItsKeys) {
    Step(20);
    Press("=");
    EXPECT_EQ(Row(4), "Version: 1.48.0A    Build 2290          ");
    Press("= 8 4 11= =");
    EXPECT_EQ(Row(4), "        Initialization Complete         ");
    Press("* 2 vvvv 2> 1> 1> 5001> 77> 192>168>3>14=");
    Press("* 1 2= 3 > 17> > 28= ~ 2 vv 254= ~ 4 vv 95= ~ 5 2 v > 96= ~~ 7 vvvvvvv <<<< 12> 3= ~ 9 "
          "2 2 v <<1234=");
    Press("* 3 100= v 23> 1>> 9= * 4 3 24= vv 6> 30> 100= ~~ 2 v 24> > 1=");
    Press("* 9 2 48= 3 vv <<< 7= * 6 5 vvvvvvv 4711=");
    Seconds(7);
    s.Reset();

    const IntersectionSetup& intersection = s.db.intersectionSetup[4];
    EXPECT_EQ(intersection.intersectionSection, 2);
    EXPECT_EQ(intersection.ifType, kPMPIP);
    EXPECT_EQ(intersection.ifPhysAddress, kAsync1);
    EXPECT_EQ(intersection.udpPort, 5001);
    EXPECT_EQ(intersection.stationID, 77);
    EXPECT_EQ(intersection.intersectionAddress, 0xC0A8030E);
    EXPECT_EQ(s.db.controlMode[1].manualOperation, 17);
    EXPECT_EQ(s.db.controlMode[1].manualSpecFunct, 0x82);
    EXPECT_EQ(s.db.commandSetup[1][2].commandIntersection, kEachIntersection);
    EXPECT_EQ(s.db.pattern[1][2].patternLength, 95);
    EXPECT_EQ(s.db.groupSensors[1][1][1].sensor, 96);
    EXPECT_EQ(s.db.levelsToOutput[1][4][1][1].pattern, 12);
    EXPECT_EQ(s.db.levelsToOutput[1][4][1][1].specFunct, 4);
    EXPECT_EQ(s.db.signatureValues[1][1][7].volume, 1234);
    EXPECT_EQ(s.db.actionTable[99][1].sectionMask[1], 6);
    EXPECT_EQ(s.db.actionTable[99][1].actionEnable, kEnabled);
    EXPECT_EQ(s.db.actionTable[99][1].actionOperation, 9);
    EXPECT_THAT(BytesOf(s.db.dayPlanSetup[23].event[2]), testing::ElementsAre(6, 30, 100));
    EXPECT_EQ(s.db.scheduleSetup[1].timeBaseScheduleDayPlan, 23);
    EXPECT_EQ(s.db.scheduleSetup[1].timeBaseScheduleDay, 4); // Monday
    EXPECT_EQ(s.db.adaptive.ssl[47].arrivalDets[5][2], 7);
    EXPECT_EQ(s.db.network[0].requestPort, 4711);
}

TEST_F(StationPanelKeys, TheStatusTellsOfSectionsThatHaveIntersections) {
    const auto row = [](std::string text) {
        return text.resize(PanelDisplay::kColumns, ' '), text;
    };
    s.db.intersectionSetup[7].intersectionSection = 2;
    s.work.sections.status[1] = {.commandedPattern = 12, .sectionMode = 4, .badPatternCount = 3};
    Step(200);
    EXPECT_EQ(Row(4), row("      1"));
    EXPECT_EQ(Row(5), row("      2       12  Timebase            3"));
    EnterMenus();
    Press("1 1= 94");
    EXPECT_EQ(Row(5) + Row(7), row("Chosen By") + row("Ints Failed"));
    Press("* 1 2= 94");
    EXPECT_EQ(Row(5) + Row(7), row("Chosen By  Timebase    None") + row("Ints Failed      3"));
}

TEST_F(StationPanelKeys, AccessCodesGuardAllButAFullClear) {
    s.db.accessCodeTable[1].code = 4321;
    s.db.accessCodeTable[1].level = 2;
    s.db.accessCodeTable[2].code = 77;
    s.db.accessCodeTable[2].level = 3;
    EnterMenus();
    const std::string before = Database();
    for (const char* keys :
         {"8 4 11==", "6 1 5=", "8 8 2", "8 6 =", "8 2", "8 1 3v 78= ~ 4 11=="}) {
        Press(keys);
        EXPECT_THAT(Display(), HasSubstr("| Security code required.  |")) << keys;
        Press("~*");
    }
    Press("8 1 2v 4321= ~ 4 11==");
    EXPECT_THAT(Display(), HasSubstr("| Security level too low.  |"));
    EXPECT_TRUE(Database() == before);

    Press("~* 8 1 3v 77= * 6 1 5= F9");
    EXPECT_EQ(s.db.generalParms.stationID, 5);
    EnterMenus();
    Press("8 4 1==");
    EXPECT_EQ(s.db.generalParms.stationID, 0);
}

TEST_F(StationPanelKeys, ExportedFilesAreImportedAndFailuresAreShown) {
    const CurrentFolder inFolder(folder.path);
    LoadDatabasePreset(s, kFullMaster);
    s.db.levelsToOutput[2][5][1][3].pattern = 41;
    EnterMenus();
    Press("8 8 2");
    EXPECT_EQ(Row(4), "          Error Accessing File          ");
    Press("~ 7 6");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 18);
    EXPECT_THAT(FileContent("levelsToOutput03_c6.xml"),
                HasSubstr("\t<thresLevel access=\"ro\" cycle=\"6\" offset=\"2\" section=\"3\" "
                          "split=\"4\">4</thresLevel>\n"
                          "\t<thresPattern access=\"rw\">41</thresPattern>\n"));
    Press("9 4");
    EXPECT_EQ(Row(4), "    Database Successfully Backed Up     ");
    EXPECT_THAT(FileContent("controlModeStatus02.xml"),
                HasSubstr("<sectionNumber access=\"ro\">2<"));

    const std::string exported = Database();
    s.db.intersectionSetup[47].udpPort = s.db.controlMode[2].manualOperation =
        s.db.commandSetup[2][1].commandFrequency = 3;
    Press("~ 8 2 4");
    EXPECT_TRUE(Database() == exported);

    std::filesystem::remove("commandSetup02.xml");
    std::filesystem::create_directory("commandSetup02.xml");
    Press("~ 7 4");
    EXPECT_EQ(Row(4), "          Error Accessing File          ");
}

TEST_F(StationPanelKeys, EnterResetsTheCommunicationStatus) {
    LoadDatabasePreset(s, kFullMaster);
    s.db.run = 0;
    s.db.intersectionSetup[1].intersectionSection = 3;
    s.db.intersectionSetup[2].intersectionSection = 200;
    s.work.sections.counters[1] = {
        .silenceSeconds = 120, .badPatternLogs = 2, .requestCount = 31, .responseCount = 29};
    s.work.sections.intersection[1].commStatus = kResponded;
    EnterMenus();
    Press("7 2");
    EXPECT_EQ(Row(2), "  2      120     -       2     31     29");
    Press("v=");
    Seconds(1);
    EXPECT_EQ(Row(2), "  2        0     -       0      0      0");
    EXPECT_EQ(s.work.sections.intersection[1].commStatus, kNotAttempted);
    const auto pending = [&](int section, int slot) {
        return s.work.sections.control[section].commandPending[slot - 1] != 0;
    };
    EXPECT_TRUE(pending(2, 1) && pending(2, 5) && pending(2, 6));
    EXPECT_FALSE(pending(2, 2) || pending(0, 1));
}

TEST_F(StationPanelKeys, TheKeypadDiffersFromAControllers) {
    s.db.operatingMode = kAdaptiveOperatingMode;
    EnterMenus();
    Press("FF \14 FC");
    EXPECT_THAT(Row(1), HasSubstr("1.AdaptiveSSM 4.Scheduler 7.Status"));
    EXPECT_TRUE(s.display.backlightOn);
    Press("\11 FC");
    EXPECT_FALSE(s.display.backlightOn);
}

TEST_F(StationPanelKeys, AnyKeysOnAnyDatabaseLeaveAReadableDisplay) {
    const CurrentFolder inFolder(folder.path);
    std::mt19937 random(3);
    for (uint8_t& byte : BytesOf(s.db).subspan(kStationArea, kStationAreaSize))
        byte = uint8_t(random());
    s.db.run = 0;
    EnterMenus();
    constexpr std::string_view kKeys = "0112233456789====^vv<>+-~~~*F";
    for (int count = 0; count < 4000; ++count) {
        Press(kKeys.substr(random() % kKeys.size(), 1));
        ASSERT_TRUE(s.display.cursorRow < PanelDisplay::kRows &&
                    s.display.cursorColumn < PanelDisplay::kColumns)
            << Display();
        for (int row = 0; row < PanelDisplay::kRows; ++row)
            ASSERT_EQ(Row(row).size(), PanelDisplay::kColumns) << Display();
    }
}

} // namespace
} // namespace feyland

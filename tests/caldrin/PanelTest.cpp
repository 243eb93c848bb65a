#include "panel/Panel.h"
#include "ControllerRig.h"
#include "SafeFileWriter.h"
#include <gtest/gtest.h>

namespace caldrin {
namespace {

struct FrontPanel : testing::Test, ControllerRig {
    void SetUp() override {
        Start();
        Ticks(5);
        Keys("00");
    }
    void Keys(std::string_view keys) { // "\r" is ENTER, "\5" ESC, "\1" to "\4" the arrows
        for (char key : keys) {
            c.SetData(kCodePanelKey, 0, 0, key);
            Ticks(10);
        }
    }
    PanelState& panel = work.panel.engine;
};

TEST_F(FrontPanel, KeysChangeATimingAndTheFileFollows) {
    Keys("111\3"
         "17\r");
    EXPECT_EQ(Line(1), "Min Grn    5  17   5   5   5   5   5   5");
    Seconds(8);
    EXPECT_EQ(ReadWholeFile(File()).at(offsetof(ControllerDatabase, phase[1].phaseMinimumGreen)), 17);
    Keys("\2\2\2\2"
         "29\r");
    EXPECT_NE(Line(1).find("Minimum Yellow Clearance"), std::string::npos);
    EXPECT_EQ(db.phase[1].phaseYellowChange, 35);
}

TEST_F(FrontPanel, APresetIsLoadedOnlyWhileTheRunIsOff) {
    Keys("84");
    EXPECT_NE(Line(1).find("Run Timer must be OFF"), std::string::npos);
    Keys("\5*170\r*841"
         "000\r\r");
    EXPECT_NE(Line(4).find("Initialization Complete"), std::string::npos);
    EXPECT_EQ(db.phase[9].phaseConcurrency[0], 13);
}

TEST_F(FrontPanel, EveryMenuEntryOpensAScreenWhoseFieldsLieApartAndInsideTheState) {
    const auto& screens = ControllerScreens().screens;
    for (size_t number = 0; number < screens.size(); ++number)
        for (size_t page = 0; page < screens[number].pages.size(); ++page) {
            SCOPED_TRACE(number);
            for (const PanelLine& line : screens[number].pages[page].lines)
                for (int free = 0; const PanelItem& item : line.items) {
                    if (item.target != kNoScreen) EXPECT_FALSE(screens[item.target].pages.empty()) << item.target;
                    if (item.kind == ItemKind::Menu) continue;
                    EXPECT_GE(item.column, free);
                    EXPECT_LE(free = item.column + item.width, 40);
                }
            panel.screenNumber = uint16_t(number), panel.page = uint8_t(page), panel.paintRequest = Paint::Screen,
            panel.paintPhase = 0;
            for (int run = 0; run < 9; ++run) RunTask(kPanelTask);
        }
}

} // namespace
} // namespace caldrin

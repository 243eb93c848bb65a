#include "StationRig.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::ElementsAre;

// Section 1 under its time base, which has action 3 from 06:00 and, in a linked plan, action 4 from
// 18:00.
struct SectionControlTest : testing::Test, StationRig {
    SectionControlTest() {
        LoadDefaults();
        settings.manualOperationEnable = kDisabled;
        settings.minIntersectionsActive = 0;
        s.db.scheduleSetup[0] = {0, 0, 0xFE, 0};
        s.db.scheduleSetup[94] = {1 << 6, 0, 1 << 3, 5}; // Tuesdays of June
        s.db.dayPlanSetup[0].event[0] = {0, 0, 9};
        s.db.dayPlanSetup[5].event[2] = {6, 0, 3};
        s.db.dayPlanLink[5] = 2;
        s.db.dayPlanSetup[1].event[0] = {18, 0, 4};
        s.db.actionTable[2][0] = {.sectionMask = {0, 1},
                                  .actionEnable = kEnabled,
                                  .actionOperation = 7,
                                  .actionSpecFuncEnable = kEnabled,
                                  .actionSpecFunct = 0x12};
        s.db.actionTable[2][2] = {
            .sectionMask = {0, 3}, .actionEnable = kEnabled, .actionOperation = 9};
        s.db.actionTable[3][1] = {
            .sectionMask = {0, 1}, .actionEnable = kDisabled, .actionOperation = 8};
        s.db.pattern[0][6].patternLength = 90;
        Seconds(1);
    }
    void JumpTo(int hour, int minute, int second = 0) {
        now = At(hour, minute, second);
        Step(20);
    }
    std::vector<int> Commanded() const {
        return {status.commandedPattern, status.commandedSpecFunct, status.sectionMode};
    }

    ControlMode& settings = s.db.controlMode[0];
    SectionStatus& status = s.work.sections.status[0];
};

TEST_F(SectionControlTest, TheTimeBaseCommandsOnTheMinuteEvenIfTheClockJumpsOverIt) {
    s.db.controlMode[1].manualOperationEnable = kDisabled;
    JumpTo(14, 5, 59);
    EXPECT_EQ(status.commandedPattern, 0);
    JumpTo(14, 6, 2);
    EXPECT_THAT(Commanded(), ElementsAre(7, 0x12, kModeTimebaseRevert));
    EXPECT_EQ(s.work.sections.status[1].commandedPattern, 9);
    JumpTo(5, 59);
    EXPECT_THAT(Commanded(), ElementsAre(0, 0, kModeOther)) << "before the day's first event";
}

TEST_F(SectionControlTest, TheAlgorithmReplacesOnlyAShorterCycle) {
    s.db.algorithm[0].sectionAlgorithm = kThresholdAlgorithm;
    s.db.actionTable[2][2] = {};
    status.algorithmPattern = 2;
    const struct {
        int hour;
        uint8_t algorithmCycle, pattern;
    } cases[] = {
        {15, 90, 7}, {16, 91, 2}, {17, 89, 7}, {18, 89, 2}}; // the last action names no pattern
    for (const auto& each : cases) {
        s.db.pattern[0][1].patternLength = each.algorithmCycle;
        JumpTo(each.hour, 0);
        EXPECT_EQ(status.commandedPattern, each.pattern) << each.hour;
    }
}

TEST_F(SectionControlTest, ManualOverridesCentralWhichLastsAsLongAsTheContact) {
    settings = {kEnabled, 5, kDisabled, 0xFF, kEnabled, 6, kEnabled, 0x81};
    s.work.unit.centralContactCountdown = 5;
    Seconds(1);
    EXPECT_THAT(Commanded(), ElementsAre(5, 0, kModeManual));
    settings.manualOperationEnable = kDisabled;
    Seconds(1);
    EXPECT_THAT(Commanded(), ElementsAre(6, 0x81, kModeCentral));
    Seconds(5);
    EXPECT_EQ(settings.centralOperationEnable, kDisabled);
    EXPECT_EQ(status.commandedPattern, 6) << "until the minute";
    JumpTo(14, 6);
    EXPECT_EQ(status.commandedPattern, 7);
}

TEST_F(SectionControlTest, ASectionThatDoesNotFollowFailsAfterItsFailTime) {
    s.db.intersectionSetup[2].intersectionSection = settings.minIntersectionsActive = 1;
    s.db.commandSetup[0][kDetectorSlot - 1].commandFrequency = 14; // so that it never goes off-line
    IntersectionStatus& reported = s.work.sections.intersection[2] = {
        .localPattern = 4, .unitAlarmStatus1 = 0xC0, .unitAlarmStatus2 = 0x20};
    std::vector<int> modes;
    for (int minute = 6; minute <= 13; ++minute) {
        if (minute == 13) reported.localPattern = 7;
        JumpTo(14, minute);
        modes.push_back(status.sectionMode);
    }
    EXPECT_THAT(modes, ElementsAre(1, 1, 1, 1, 7, 7, 7, 2));
    EXPECT_EQ(status.specFunctMode, kModeFailed);
    EXPECT_EQ(reported.almStat, 4);
    EXPECT_EQ(log.Count("<13>Intersection 03 bad pattern (ssm 7, ssl 4)"), 5);
    EXPECT_EQ(log.Count("<14>Output failed for section 1, 14:12"), 1);
}

TEST_F(SectionControlTest, FreeIsToldAgainEveryMinuteToWhoMayHaveMissedIt) {
    s.db.actionTable[2][0].actionOperation = 254;
    JumpTo(14, 6);
    ASSERT_EQ(status.commandedPattern, 254);
    const auto& control = s.work.sections.control;
    for (const int minute : {7, 8}) {
        Clear(s.work.sections.control[0].commandPending);
        JumpTo(14, minute);
        EXPECT_EQ(control[0].commandPending[kPatternSlot - 1], 1);
        EXPECT_EQ(control[0].commandPending[kSpecFunctSlot - 1], 1);
        EXPECT_EQ(control[2].commandPending[kPatternSlot - 1], 0) << "it never commanded anything";
    }
}

TEST_F(SectionControlTest, KeepsTheCycleTimerOrElseResynchronisesDaily) {
    s.db.reSync = 14 * 60 + 7;
    settings.ssmSystemSyncControlEnable = kEnabled;
    JumpTo(14, 6, 17);
    EXPECT_EQ(status.cycleTimer, (50777 + 50820) % 90);
    log.lines.clear();
    JumpTo(14, 7, 1);
    JumpTo(14, 7, 2);
    EXPECT_EQ(log.Count("<14>System Re-Sync 14:07"), 2) << "the other sections";
}

} // namespace
} // namespace feyland

#include "IntersectionRig.h"
#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

// Patterns 1 and 2 have 90 s and 100 s; phases 2 and 6 are coordinated and on maximum recall.
class Patterns : public IntersectionRig {
protected:
    void StartOnSchedule(uint32_t systemSeconds, const Edit& edit = {}) {
        Start([&](ControllerDatabase& db) {
            db.coordModes = {.coordOperationalMode = 0,
                             .coordCorrectionMode = 2,
                             .coordMaximumMode = 4,
                             .coordForceMode = 3};
            db.pattern[0] = {90, 17, 1, 1};
            db.pattern[1] = {100, 63, 2, 1};
            const uint16_t kSplit[2][4] = {{13, 37, 14, 26}, {15, 41, 16, 28}};
            for (int n = 0; n < 2; ++n)
                for (int p = 0; p < 8; ++p)
                    db.split[n].phase[p] = {kSplit[n][p % 4], uint8_t(p % 4 == 1 ? 4 : 2),
                                            p % 4 == 1};
            db.clock = {.globalDaylightSaving = 3};
            db.schedule[0] = {.timeBaseScheduleDay = 0xFE};
            db.dayPlan[0].event[0] = {0, 0, 1};
            for (uint8_t n = 0; n < 3; ++n) db.action[n].timebaseAscPattern = n + 1;
            if (edit) edit(db);
        });
        c.clock.SetSystemSeconds(systemSeconds);
    }
    int SecondOfDay() const { return int(work.frame.clock.localSeconds % 86400); }
    int UntilPattern(int pattern) {
        return TicksUntil([&] { return work.plan.patternCommand == pattern; }, 36000);
    }

    // 2007-03-10 00:00; daylight saving begins on the next day
    static constexpr uint32_t kSaturday = 1173484800;
};

TEST_F(Patterns, NinetySecondsGetIntoStepWithTheClockAndHoldTheirForceOffs) {
    for (const auto& [fast, slow, dwell] : {std::tuple{10, 20, 0}, {0, 17, 0}, {0, 0, 20}}) {
        StartOnSchedule(kSaturday + 8 * 3600 + 41, [&](ControllerDatabase& db) {
            db.patternOptions[0] = {.fastPercent = uint8_t(fast),
                                    .slowPercent = uint8_t(slow),
                                    .dwell = uint8_t(dwell)};
        });
        for (int phase = 1; phase <= 8; ++phase) Call(phase, true);
        Seconds(900);
        Until(2, kGreen);
        for (int cycle = 0; cycle < 2; ++cycle)
            for (const auto& [phase, forceOff] : {std::pair{2, 32}, {3, 46}, {4, 72}, {1, 85}}) {
                Until(phase, kYellow);
                const int inCycle = (SecondOfDay() - 17) % 90;
                EXPECT_NEAR(inCycle, forceOff, 1)
                    << "phase " << phase << " with " << fast << ' ' << slow;
            }
        EXPECT_TRUE(Output(kOutFreeCoord));
    }
}

TEST_F(Patterns, AFullHourLeavesTheCycleInStep) {
    StartOnSchedule(kSaturday + 8 * 3600 - 960, [](ControllerDatabase& db) {
        db.pattern[0].patternOffsetTime = 0;
        db.patternOptions[0] = {.slowPercent = 20};
    });
    Seconds(900);
    for (int second = 0; second < 120; ++second, Seconds(1))
        ASSERT_EQ(work.coord.localTime, SecondOfDay() % 90) << SecondOfDay();
}

TEST_F(Patterns, AnUnusedSplitGoesToTheNextPhaseOrWhenFloatingToTheCoordinatedOne) {
    for (const auto& [forceMode, green] : {std::pair{3, 14 + 21}, {2, 21}}) {
        StartOnSchedule(kSaturday, [&](ControllerDatabase& db) {
            db.coordModes.coordForceMode = uint8_t(forceMode);
            // the main street calls again, and so starts the maximum, before phase 4 begins
            db.coordOptions.yieldOptions = 3;
        });
        Call(4, true);
        Seconds(900);
        Until(4, kRed);
        Until(4, kGreen);
        EXPECT_NEAR(Until(4, kYellow), 10 * green, 4) << forceMode;
    }
}

TEST_F(Patterns, TheCoordinatedWalkRestsUntilItsClearanceJustFitsAndTheProfileCountsTheArrivals) {
    StartOnSchedule(kSaturday, [](ControllerDatabase& db) {
        ChangeOptions(db.phase[1], kRestInWalk), db.split[0].phase[1].splitMode = 6;
    });
    Call(4, true);
    Seconds(900);
    Until(13, kGreen);
    Until(13, kRed | kYellow);
    EXPECT_EQ(work.coord.localTime, 32 - 10);
    Call(2, true);
    Ticks(3);
    const CycleProfile::Bin& bin = work.detectors.cycleProfile.bin[11];
    EXPECT_EQ(std::tuple(+bin.number, +bin.actuations[8], +bin.greenPasses[1]),
              std::tuple(12, 1, +bin.cycles));
    EXPECT_EQ(work.detectors.profileLength, 9 + 45 * 26);
    EXPECT_NEAR(Until(2, kYellow), 100 - 3, 2);
}

// Its seconds of extra green come off the minimum, not off the walk.
TEST_F(Patterns, AnAdvanceWarningSignCostsNobodyTheWalk) {
    constexpr int kCrossing = 14;
    for (const int extra : {0, 4}) {
        StartOnSchedule(kSaturday, [=](ControllerDatabase& db) {
            db.extraGreen[0] = {.phase = 4, .seconds = uint8_t(extra)};
            db.phase[3].phasePassage = 0;
            db.phase[3].phaseMinimumGreen = 9;
        });
        Seconds(900);
        Push(4);
        Until(kCrossing, kGreen);
        EXPECT_EQ(Until(kCrossing, kRed | kYellow), 50) << extra;
        Until(4, kRed);
        Call(4, true);
        Until(4, kGreen);
        Call(4, false);
        EXPECT_NEAR(Until(4, kYellow), 90, 2) << extra;
    }
}

TEST_F(Patterns, ALeaveToRecycleTheWalkLapsesWhenAGreenStarts) {
    StartOnSchedule(kSaturday, [](ControllerDatabase& db) { db.coordOptions.walkRecycleMode = 3; });
    Call(4, true);
    Seconds(900);
    Until(4, kGreen);
    Until(4, kYellow); // at 72 s; the side street has been omitted since 72 - 4 - 5
    EXPECT_TRUE(work.coord.ringWalkRecycle[0]);
    Until(2, kGreen);
    EXPECT_FALSE(work.coord.ringWalkRecycle[0]);
}

TEST_F(Patterns, TheScheduleFollowsTheClockIntoSundayAndThroughTheChangeToDaylightSaving) {
    StartOnSchedule(kSaturday + 86400 - 300, [](ControllerDatabase& db) {
        db.schedule[57] = {.timeBaseScheduleMonth = 1 << 3,
                           .timeBaseScheduleDay = 1 << 1,
                           .timeBaseScheduleDayPlan = 4};
        db.dayPlan[4] = {{{0, 0, 3}, {2, 30, 1}, {3, 4, 2}}}; // there is no 2:30 on that day
    });
    ASSERT_GE(UntilPattern(1), 0);
    UntilPattern(3);
    EXPECT_LE(SecondOfDay(), 3);
    c.clock.SetSystemSeconds(kSaturday + 86400 + 2 * 3600 - 120);
    EXPECT_NEAR(UntilPattern(1), 1200, 15);
    EXPECT_EQ(SecondOfDay(), 3 * 3600);
    EXPECT_NEAR(UntilPattern(2), 2400, 5);
    Call(4, true);
    Seconds(900);
    Until(2, kGreen);
    Until(2, kYellow);
    EXPECT_NEAR((SecondOfDay() - 63) % 100, 36, 1) << "in step with the new time";
}

TEST_F(Patterns, EachSourceOutranksThoseBefore) {
    StartOnSchedule(kSaturday, [](ControllerDatabase& db) {
        db.interconnectPatternTable[6] = {1, 5};
    });
    Seconds(5);
    RemoteState& remote = work.remote;
    const struct {
        std::function<void()> ask;
        int pattern, source;
    } kSteps[] = {
        {[] {}, 1, 8},
        {[&] { work.plan.tbPatternOverride = 12; }, 12, 8},
        {[&] {
             db.coordOptions.interconnectSelectEnable = 1;
             for (const int line : {kInPlan + 0, kInPlan + 2, kInOffset + 1}) Input(line, true);
         },
         7, 9},
        {[&] { db.coordOptions.systemControlEnable = 1; }, 7, 7},
        {[&] {
             remote.backupCountdown = work.plan.masterPatternTimer = 99,
             remote.commandBlock[64] = 7, remote.commandBlock[65] = 21;
         },
         21, 3},
        {[&] { remote.controls.systemPatternControl = 22; }, 22, 3},
        {[&] { db.coordModes.coordOperationalMode = 5; }, 5, 1},
        {[&] { Input(kInFree, true); }, kPatternFree, 0},
        {[&] { Input(kInFlash, true); }, kPatternFlash, 0},
    };
    for (const auto& [ask, pattern, source] : kSteps) {
        ask();
        Ticks(3);
        EXPECT_EQ(std::pair(+work.plan.patternCommand, +work.plan.patternSource),
                  std::pair(pattern, source));
    }
}

} // namespace
} // namespace caldrin

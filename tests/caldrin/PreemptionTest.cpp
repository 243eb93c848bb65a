#include "ControllerRig.h"
#include "monitor/Monitors.h"
#include <gtest/gtest.h>

namespace caldrin {
namespace {

constexpr int kRed = 1, kYellow = 2, kGreen = 4;

// Rests in 2 and 6. Preempt 1 clears the track with 4 and 7, dwells in 2 and 5 and leaves through 4 and 8.
class Preemption : public testing::Test, public ControllerRig {
protected:
    void StartCrossing(const Edit& edit = {}) {
        Start([&](ControllerDatabase& db) {
            db.coordModes.coordOperationalMode = db.comm.unitBackupTime = 0;
            db.phase[1].phaseOptions = db.phase[5].phaseOptions = kPhaseEnabled | kMinimumRecall;
            db.preempt[0] = {.preemptMinimumGreen = 3,
                             .preemptMinimumWalk = 2,
                             .preemptEnterPedClear = 4,
                             .preemptTrackGreen = 12,
                             .preemptDwellGreen = 9,
                             .preemptTrackPhase = {4, 7},
                             .preemptCyclingPhase = {2, 5},
                             .preemptExitPhase = {4, 8}};
            db.preempt[2] = {.preemptControl = kNotLocked, .preemptDwellGreen = 5, .preemptCyclingPhase = {3, 8}};
            db.preemptOptions[0].preemptOptions = db.preemptOptions[2].preemptOptions = kPreemptEnabled;
            db.preemptDwell[0] = {.preemptEnterYellowChange = 32,
                                  .preemptEnterRedClear = 11,
                                  .preemptTrackYellowChange = 20,
                                  .preemptTrackRedClear = 255};
            if (edit) edit(db);
        });
        Seconds(120);
        ASSERT_EQ(Greens(), Phases({2, 6}));
    }
    static PhaseSet Phases(std::initializer_list<uint8_t> numbers) { return SetOf(numbers); }
    PhaseSet Greens() {
        PhaseSet greens = 0;
        for (int channel = 1; channel <= 8; ++channel) greens |= Channel(channel) == kGreen ? BitOf(channel) : 0;
        return greens;
    }
    void Call(int preempt, bool on) { work.remote.controls.preemptControlState[preempt - 1] = on; }
    int Until(int channel, int colour) {
        return TicksUntil([&] { return Channel(channel) == colour; });
    }
    int UntilState(int preempt, int state) {
        return TicksUntil([&] { return work.preempt.preemptState[preempt - 1] == state; });
    }
    bool Reaches(std::initializer_list<uint8_t> greens) {
        return TicksUntil([&] { return Greens() == Phases(greens); }, 600) >= 0;
    }
};

TEST_F(Preemption, ARailwayGoesThroughEntryTrackClearanceDwellAndExit) {
    StartCrossing([](ControllerDatabase& db) { db.eventSettings.preemptEventLogEnable = 1; });
    Call(1, true);
    EXPECT_LE(UntilState(1, 4), 5);
    EXPECT_LE(Until(2, kYellow), 4);
    EXPECT_EQ(Until(2, kRed), 32);
    EXPECT_NEAR(Until(4, kGreen), 13, 2);
    EXPECT_EQ(Greens(), Phases({4, 7}));
    EXPECT_LE(UntilState(1, 5), 3);
    EXPECT_NEAR(Until(4, kYellow), 124, 4);
    EXPECT_EQ(Until(4, kRed), 32) << "a track yellow of 2 s is not taken";
    ASSERT_GE(UntilState(1, 6), 0);
    Detector(17, true);
    Seconds(200);
    EXPECT_EQ(Greens(), Phases({2, 5}));
    EXPECT_TRUE(work.preempt.preemptOutput[0]);

    Call(1, false);
    EXPECT_LE(UntilState(1, 8), 12);
    Until(2, kYellow);
    EXPECT_EQ(Until(2, kRed), 35);
    ASSERT_GE(UntilState(1, 2), 0);
    EXPECT_EQ(Greens(), Phases({4, 8}));
    EXPECT_GE(Until(3, kGreen), 0);
    EXPECT_FALSE(work.monitor.cycleFailFlag);
    EXPECT_EQ(db.logs.eventLogArea[0].detail[0], 1);
    EXPECT_EQ(db.logs.eventLogIndex, 9 + 2 * 16);
}

TEST_F(Preemption, ALockedCallOutlastsItsDelayAndAnUnlockedOneDoesNot) {
    StartCrossing([](ControllerDatabase& db) {
        db.preempt[0].preemptDelay = db.preempt[2].preemptDelay = 6;
        db.preempt[0].preemptMinimumDuration = 50;
    });
    for (const int preempt : {3, 1}) {
        Call(preempt, true);
        Seconds(2);
        Call(preempt, false);
        Seconds(5);
        EXPECT_EQ(work.preempt.preemptSelected, preempt == 1 ? 1 : 0);
    }
    EXPECT_NEAR(UntilState(1, 8), 490, 15);
}

TEST_F(Preemption, TheRailwayOverridesAnotherPreemptWhichEndsAtItsMaximumPresence) {
    StartCrossing([](ControllerDatabase& db) { db.preempt[2].preemptMaximumPresence = 100; });
    Call(3, true);
    ASSERT_TRUE(Reaches({3, 8}));
    Call(1, true);
    ASSERT_TRUE(Reaches({4, 7}));
    Call(1, false);
    ASSERT_TRUE(Reaches({2, 5}));
    ASSERT_TRUE(Reaches({3, 8}));
    ASSERT_GT(UntilState(3, 9), 0);
    EXPECT_TRUE(Reaches({2, 6}));
}

TEST_F(Preemption, AFlashingDwellEndsThroughYellowAndRed) {
    StartCrossing([](ControllerDatabase& db) {
        db.preempt[0].preemptControl = kFlashInDwell;
        db.preemptOptions[0].preemptExitClearance = {0, 41, 23};
    });
    Call(1, true);
    UntilState(1, 6);
    Seconds(20);
    EXPECT_EQ(work.monitor.unitFlashStatus, 8);
    for (const auto [channel, colour] : {std::pair{2, kYellow}, {2, 0}, {4, kRed}, {4, 0}})
        EXPECT_NEAR(Until(channel, colour), 3, 3);
    Call(1, false);
    UntilState(1, 8);
    EXPECT_EQ(Until(2, kRed), 41);
    EXPECT_NEAR(Until(4, kGreen), 28, 4);
}

TEST_F(Preemption, AutomaticFlashHasItsEntryAndExitPhasesAndGivesWayToARailway) {
    StartCrossing([](ControllerDatabase& db) {
        for (const int phase : {3, 7}) db.phase[phase - 1].phaseOptions = kPhaseEnabled | kFlashEntry;
        for (const int phase : {1, 5}) db.phase[phase - 1].phaseOptions = kPhaseEnabled | kFlashExit;
    });
    const auto flashing = [&] { return work.preempt.preemptChannelFlash != 0; };
    db.coordModes.coordOperationalMode = kPatternFlash;
    ASSERT_TRUE(Reaches({3, 7}));
    ASSERT_GT(TicksUntil(flashing), 50);
    Call(1, true);
    ASSERT_TRUE(Reaches({4, 7}));
    Call(1, false);
    ASSERT_GT(TicksUntil(flashing), 0);
    db.coordModes.coordOperationalMode = kPatternFree;
    EXPECT_TRUE(Reaches({1, 5}));
}

TEST_F(Preemption, APriorityRequestIsServedOnceAndThenHeldOff) {
    StartCrossing([](ControllerDatabase& db) {
        db.priorityRecord[1] = {.serviceTime = 14, .options = 1 | 4, .priorityPhases = {4, 8}, .holdOffTime = 60};
    });
    const auto request = [&] {
        work.remote.remotePreempt = 8;
        work.remote.remotePreemptMinutes = 2;
        Ticks(5);
        work.remote.remotePreemptMinutes = 0;
    };
    request();
    ASSERT_TRUE(Reaches({4, 8}));
    EXPECT_NEAR(Until(4, kYellow), 140, 12);
    request();
    EXPECT_FALSE(Reaches({4, 8}));
}

TEST_F(Preemption, AnOverlapBridgesItsParentsTrailsThemAndHoldsTheNextGreenBack) {
    StartCrossing([](ControllerDatabase& db) { db.overlap[0] = {{3, 4}, {}, kNormalOverlap, 2, 25, 18}; });
    Detector(17, true);
    Detector(25, true);
    Until(3, kGreen);
    Detector(17, false);
    for (; Channel(4) != kGreen; Ticks(1)) ASSERT_EQ(Channel(9), kGreen);
    Detector(25, false);
    Until(4, kYellow);
    EXPECT_EQ(Until(9, kYellow), 20);
    EXPECT_EQ(Until(9, kRed), 30);
    EXPECT_NEAR(Until(2, kGreen), 20, 2);
}

TEST_F(Preemption, AnArrowFlashesWithTheOpposingGreenAndAPedestrianOverlapClearsLikeItsParent) {
    StartCrossing([](ControllerDatabase& db) {
        db.overlap[0] = {{1}, {2}, kFlashingArrowOverlap, 0, 38, 10};
        db.overlap[1] = {{4}, {}, kPedOverlap};
    });
    EXPECT_TRUE(work.overlaps.fyaFlashOut[0]);
    PedButton(4, true);
    Until(2, kYellow);
    PedButton(4, false);
    EXPECT_EQ(TicksUntil([&] { return work.overlaps.overlapOutRed[0]; }), 38);
    Until(10, kGreen);
    EXPECT_NEAR(TicksUntil([&] { return work.overlaps.overlapFlash[1]; }), 50, 1);
    EXPECT_EQ(TicksUntil([&] { return !work.overlaps.overlapFlash[1]; }), 100);
}

TEST_F(Preemption, APhaseThatIsNeverServedSendsTheCabinetToFlash) {
    StartCrossing([](ControllerDatabase& db) {
        db.unit.sequenceModeSetting = db.monitorSettings.cycleFailureFlashes = 1;
        db.phase[0].phaseMaximum2 = 61;
    });
    EXPECT_EQ(work.monitor.cycleLimit, 2 * (67 + 56 + 56 + 56));
    work.remote.controls.phaseControlGroupHold[0] = Phases({2});
    Detector(25, true);
    EXPECT_NEAR(TicksUntil([&] { return work.monitor.unitFlashStatus == 5; }, 6000), 4700, 30);
    EXPECT_EQ(work.monitor.unitAlarmStatus1 & 0x0F, 0x09);
}

TEST_F(Preemption, RemoteCommandsLapseAndAnUnreportedChangeIsNoticed) {
    StartCrossing();
    work.remote.commandBlock[kCommandBitsDuration] = 2;
    work.remote.commandBlock[kSpecialSetMask] = 4;
    Seconds(1);
    EXPECT_NEAR(TicksUntil([&] { return !work.remote.specialFunctionOutputs[2]; }), 1190, 10);
    Seconds(700);
    EXPECT_FALSE(work.log.pointState[kSignaturePoint]);
    db.pattern[40].patternOffsetTime = 7;
    EXPECT_GT(TicksUntil([&] { return work.log.pointState[kSignaturePoint]; }, 13000), 0);
}

} // namespace
} // namespace caldrin

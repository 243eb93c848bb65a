#include "IntersectionRig.h"
#include "monitor/Monitors.h"

namespace caldrin {
namespace {

// Rests in 2 and 6. Preempt 1 clears the track with 4 and 7, dwells in 2 and 5 and leaves through 4
// and 8.
class Preemption : public IntersectionRig {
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
            db.preempt[2] = {.preemptControl = kNotLocked,
                             .preemptDwellGreen = 5,
                             .preemptCyclingPhase = {3, 8}};
            db.preemptOptions[0].preemptOptions = db.preemptOptions[2].preemptOptions =
                kPreemptEnabled;
            db.preemptDwell[0] = {.preemptEnterYellowChange = 32,
                                  .preemptEnterRedClear = 11,
                                  .preemptTrackYellowChange = 20,
                                  .preemptTrackRedClear = 255};
            if (edit) edit(db);
        });
        Seconds(120);
        ASSERT_EQ(Greens(), "26");
    }
    void Preempt(int preempt, bool on) {
        work.remote.controls.preemptControlState[preempt - 1] = on;
    }
    int UntilState(int preempt, int state) {
        return TicksUntil([&] { return work.preempt.preemptState[preempt - 1] == state; });
    }
};

TEST_F(Preemption, ARailwayGoesThroughEntryTrackClearanceDwellAndExit) {
    StartCrossing([](ControllerDatabase& db) { db.eventSettings.preemptEventLogEnable = 1; });
    Preempt(1, true);
    EXPECT_LE(UntilState(1, 4), 5);
    EXPECT_LE(Until(2, kYellow), 4);
    EXPECT_EQ(Until(2, kRed), 32);
    EXPECT_NEAR(Until(4, kGreen), 13, 2);
    EXPECT_EQ(Greens(), "47");
    EXPECT_LE(UntilState(1, 5), 3);
    work.plan.planReloadCountdown = 0; // a plan that is loaded meanwhile waits
    EXPECT_NEAR(Until(4, kYellow), 124, 4);
    EXPECT_EQ(Until(4, kRed), 32) << "a track yellow of 2 s is not taken";
    ASSERT_GE(UntilState(1, 6), 0);
    Detector(17, true);
    Seconds(200);
    EXPECT_EQ(Greens(), "25");
    EXPECT_TRUE(work.preempt.preemptOutput[0]);

    Preempt(1, false);
    EXPECT_LE(UntilState(1, 8), 12);
    Until(2, kYellow);
    EXPECT_EQ(Until(2, kRed), 35);
    ASSERT_GE(UntilState(1, 2), 0);
    EXPECT_EQ(Greens(), "48");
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
        Preempt(preempt, true);
        Seconds(2);
        Preempt(preempt, false);
        Seconds(5);
        EXPECT_EQ(work.preempt.preemptSelected, preempt == 1 ? 1 : 0);
    }
    EXPECT_NEAR(UntilState(1, 8), 490, 15);
}

TEST_F(Preemption, TheRailwayOverridesAnotherPreemptWhichEndsAtItsMaximumPresence) {
    StartCrossing([](ControllerDatabase& db) { db.preempt[2].preemptMaximumPresence = 100; });
    Preempt(3, true);
    ASSERT_TRUE(Reaches("38"));
    Preempt(1, true);
    ASSERT_TRUE(Reaches("47"));
    Preempt(1, false);
    ASSERT_TRUE(Reaches("25"));
    ASSERT_TRUE(Reaches("38"));
    ASSERT_GT(UntilState(3, 9), 0);
    EXPECT_TRUE(Reaches("26"));
}

TEST_F(Preemption, ALinkedPreemptFollowsTheDwellAndLastsAsLongAsTheCall) {
    StartCrossing([](ControllerDatabase& db) { db.preempt[2].preemptLink = 1; });
    Preempt(3, true);
    ASSERT_TRUE(Reaches("38"));
    ASSERT_TRUE(Reaches("47"));
    Seconds(100);
    EXPECT_EQ(std::tuple(Greens(), +work.preempt.preemptState[0], +work.preempt.preemptState[2]),
              std::tuple("25", 6, 7));
    Preempt(3, false);
    EXPECT_TRUE(Reaches("26"));
}

TEST_F(Preemption, AFlashingDwellEndsThroughYellowAndRed) {
    StartCrossing([](ControllerDatabase& db) {
        db.preempt[0].preemptControl = kFlashInDwell;
        db.preemptOptions[0].preemptExitClearance = {0, 41, 23};
    });
    Preempt(1, true);
    UntilState(1, 6);
    Seconds(20);
    EXPECT_EQ(work.monitor.unitFlashStatus, 8);
    for (const auto [channel, colour] : {std::pair{2, kYellow}, {2, kDark}, {4, kRed}, {4, kDark}})
        EXPECT_NEAR(Until(channel, colour), 3, 3);
    Preempt(1, false);
    UntilState(1, 8);
    EXPECT_EQ(Until(2, kRed), 41);
    EXPECT_NEAR(Until(4, kGreen), 28, 4);
}

TEST_F(Preemption, AutomaticFlashHasItsEntryAndExitPhasesAndGivesWayToARailway) {
    StartCrossing([](ControllerDatabase& db) {
        for (const int phase : {3, 7})
            db.phase[phase - 1].phaseOptions = kPhaseEnabled | kFlashEntry;
        for (const int phase : {1, 5})
            db.phase[phase - 1].phaseOptions = kPhaseEnabled | kFlashExit;
    });
    const auto flashing = [&] { return work.preempt.preemptChannelFlash != 0; };
    db.coordModes.coordOperationalMode = kPatternFlash;
    EXPECT_LE(Until(2, kYellow), 3) << "flash does not wait for the end of a cycle";
    ASSERT_TRUE(Reaches("37"));
    EXPECT_TRUE(Output(kOutUcfFlash) && !Output(kOutAutoFlash));
    ASSERT_GT(TicksUntil(flashing), 50);
    EXPECT_TRUE(!Output(kOutUcfFlash) && Output(kOutAutoFlash));
    Preempt(1, true);
    ASSERT_TRUE(Reaches("47"));
    Preempt(1, false);
    ASSERT_GT(TicksUntil(flashing), 0);
    db.coordModes.coordOperationalMode = kPatternFree;
    EXPECT_TRUE(Reaches("15"));
}

TEST_F(Preemption, AutomaticFlashEndsAWalkThatRests) {
    StartCrossing([](ControllerDatabase& db) {
        db.phase[1].phaseOptions = kPhaseEnabled | kMinimumRecall | kRestInWalk;
    });
    Push(2);
    Seconds(30);
    ASSERT_EQ(Channel(13), kGreen);
    db.coordModes.coordOperationalMode = kPatternFlash;
    EXPECT_NEAR(TicksUntil([&] { return work.preempt.preemptChannelFlash; }), 100 + 35 + 15, 6);
}

TEST_F(Preemption, APriorityRequestIsServedOnceAndThenHeldOff) {
    StartCrossing([](ControllerDatabase& db) {
        db.priorityRecord[1] = {
            .serviceTime = 14, .options = 1 | 4, .priorityPhases = {4, 8}, .holdOffTime = 60};
    });
    const auto request = [&] {
        work.remote.remotePreempt = 8;
        work.remote.remotePreemptMinutes = 2;
        Ticks(5);
        work.remote.remotePreemptMinutes = 0;
    };
    request();
    ASSERT_TRUE(Reaches("48"));
    EXPECT_NEAR(Until(4, kYellow), 140, 12);
    request();
    EXPECT_FALSE(Reaches("48"));
}

TEST_F(Preemption, AFieldInputCallsWhenSteadyAndAsksForPriorityWhenPulsed) {
    const struct {
        Edit edit;
        int input, period, selected; // the period of its pulses in ticks; 1: steady
    } kCases[] = {
        {[](auto&) {}, 1, 1, 1},
        {[](auto&) {}, 1, 2, 0},
        {[](auto&) {}, 2, 1, 0}, // disabled
        {[](auto&) {}, 3, 1, 3},
        {[](auto&) {}, 3, 2, 0},
        {[](auto& db) {
             db.priorityRecord[0] = {.options = 1, .priorityPhases = {4, 8}};
         },
         3, 2, 7},
        {[](auto& db) { db.priorityRecord[0].options = 2; }, 3, 2, 3},
        {[](auto& db) {
             db.monitorSettings.preemptInputMode = 1,
             db.priorityRecord[0] = {.options = 1, .priorityPhases = {4}};
         },
         1, 2, 7},
    };
    for (const auto& [edit, input, period, selected] : kCases) {
        StartCrossing(edit);
        for (int tick = 0; tick < 12; ++tick)
            Input(kInPreempt + input - 1, tick % period == 0), Ticks(1);
        EXPECT_EQ(work.preempt.preemptSelected, selected) << input << ' ' << period;
        Input(kInPreempt + input - 1, false);
    }
}

TEST_F(Preemption, ARailwayOverridesHoldAndStopTimeUnlessStopTimeIsToWin) {
    for (const int stop : {kInR1StopTime, kInCompStopTime, kInputFunctions}) {
        for (const bool stopTimeWins : {false, true}) {
            StartCrossing(
                [&](ControllerDatabase& db) { db.unit.stopTimeOverPreempt = stopTimeWins; });
            Input(kInPreempt, true);
            UntilState(1, 4);
            Input(stop == kInputFunctions ? kInHold + 3 : stop, true);
            EXPECT_EQ(Reaches("25"), !stopTimeWins || stop == kInputFunctions)
                << stop << ' ' << stopTimeWins;
            Clear(c.state.instance.ioInputBytes);
        }
    }
}

TEST_F(Preemption, AnOwnDwellListReplacesTheCyclingOneAndTheAfterValueEndsOrKeepsTheExitGreens) {
    for (const auto& [option, extended] : {std::pair{0, true}, {kAfterValueIsMinimum, false}}) {
        StartCrossing([&](ControllerDatabase& db) {
            db.preemptDwell[0].preemptDwellPhase[0] = 3;
            db.preemptDwell[0].preemptDwellPhase[1] = 8;
            db.preemptOptions[0].preemptOptions |= option;
            db.preemptOptions[0].preemptAfterValue = 17;
        });
        Call(4, extended);
        Preempt(1, true);
        UntilState(1, 6);
        EXPECT_EQ(Greens(), "38");
        Preempt(1, false);
        Until(4, kGreen);
        EXPECT_NEAR(Until(4, kYellow), 170, 3) << option;
        Call(4, false);
    }
}

TEST_F(Preemption, AnOverlapThatIsNotAllowedStaysRedWhicheverOfTwelveParentsIsGreen) {
    StartCrossing([](ControllerDatabase& db) {
        db.overlapIncludeTwelve = 1;
        db.overlap[0].overlapModifierPhases[1] = db.overlap[1].overlapIncludedPhases[0] = 5;
        db.preemptOptions[0].preemptCyclingOverlap[0] = 2;
    });
    Preempt(1, true);
    UntilState(1, 6);
    Seconds(1);
    EXPECT_EQ(std::pair(Channel(9), Channel(10)), (std::pair<int, int>(kRed, kGreen)));
}

TEST_F(Preemption, AWaitingPhaseDoesNotStartAgainstAnOverlapThatStaysGreenForThePreempt) {
    StartCrossing([](ControllerDatabase& db) {
        db.overlap[0] = {{3}, {}, kNormalOverlap, 20, 35, 15};
        db.preemptOptions[2].preemptCyclingOverlap[0] = 1;
    });
    Call(3, true);
    Until(3, kGreen);
    Call(3, false);
    db.unit.clearanceDecision = 2; // so the rings go through red rest
    Until(3, kRed);
    Seconds(3); // phases 2 and 6 wait for the trailing green
    Preempt(3, true);
    EXPECT_EQ(GreensDuring(30), "38 ");
}

TEST_F(Preemption, AnArrowThatFlashesOnForAnOmittedPhaseGetsItsYellowBeforeTheDwell) {
    StartCrossing([](ControllerDatabase& db) {
        db.overlap[0] = {{1}, {2}, kFlashingArrowOverlap, 0, 38, 10};
        db.overlap[1] = {{2}, {}, kNormalOverlap, 4, 35, 15};
        db.preemptOptions[2].preemptCyclingOverlap[0] = 1;
    });
    Call(1, true);
    Until(2, kYellow);
    Preempt(3, true);
    TicksUntil([&] { return !work.overlaps.fyaFlashOut[0]; });
    EXPECT_NEAR(Until(3, kGreen), 38 + 10, 2);
}

TEST_F(Preemption, AnOverlapThatAServedPhaseConflictsWithEndsThoughAnotherParentIsServed) {
    StartCrossing([](ControllerDatabase& db) {
        db.overlap[0] = {{3, 4}, {}, kNormalOverlap, 6, 35, 15};
        db.overlapConflicts[0].overlapConflictPhases[0] = 8;
        db.preemptOptions[2].preemptCyclingOverlap[0] = 1;
        db.phase[7].phaseOptions = kPhaseEnabled;
    });
    Call(4, true);
    ASSERT_TRUE(Reaches("4"));
    Preempt(3, true);
    EXPECT_TRUE(Reaches("38"));
}

TEST_F(Preemption, ATrackClearanceWaitsForNoTrailingGreenOfItsOwnOverlap) {
    StartCrossing([](ControllerDatabase& db) {
        db.overlap[0] = {{3, 4}, {}, kNormalOverlap, 6, 35, 15};
        db.overlapConflicts[0].overlapConflictPhases[0] = 5;
        db.preemptOptions[0].preemptTrackOverlap[0] = 1;
    });
    Call(3, true);
    Until(3, kGreen);
    Call(3, false);
    for (const int next : {1, 5}) Call(next, true);
    Until(3, kYellow);
    Preempt(1, true);
    EXPECT_LE(Until(4, kGreen), 60); // the yellow and red of phase 3
}

TEST_F(Preemption, AStreetWaitsForATrailingGreenWheneverThePreemptThatHeldItIsGivenUp) {
    for (int ticks = 25; ticks < 40; ++ticks) { // 3 clears in the midst of it
        StartCrossing([](ControllerDatabase& db) {
            db.overlap[0] = {{3}, {}, kNormalOverlap, 9, 35, 15};
            db.preemptOptions[2].preemptCyclingOverlap[0] = 1;
        });
        Call(3, true);
        Until(3, kGreen);
        Call(3, false);
        Until(3, kYellow);
        Preempt(3, true);
        Ticks(ticks);
        Preempt(3, false);
        Until(2, kGreen);
        EXPECT_EQ(Channel(9), kRed) << ticks;
    }
}

TEST_F(Preemption, AnArrowDoesNotBeginToFlashForAPhaseThatAnotherPreemptGivesUp) {
    StartCrossing([](ControllerDatabase& db) {
        db.overlap[0] = {{1}, {2}, kFlashingArrowOverlap, 0, 38, 10};
        db.preempt[0].preemptControl = kFlashInDwell;
        db.preemptOptions[0].preemptTrackOverlap[0] = 1;
        db.preempt[2] = {.preemptControl = kNotLocked,
                         .preemptDwellGreen = 5,
                         .preemptCyclingPhase = {2},
                         .preemptExitPhase = {1}};
    });
    Preempt(3, true);
    UntilState(3, 6);
    Preempt(3, false);
    Until(2, kYellow);
    Seconds(2);
    Preempt(1, true);
    ASSERT_TRUE(Reaches("47"));
    EXPECT_FALSE(work.overlaps.fyaFlashOut[0]);
}

TEST_F(Preemption, APriorityRequestWithoutAMaximumOfItsOwnLeavesThePhases) {
    for (const auto& [own, maximum] : {std::pair{0, 25}, {41, 41}}) {
        StartCrossing([&](ControllerDatabase& db) {
            db.priorityRecord[0] = {.serviceTime = 30,
                                    .maximumGreen = uint8_t(own),
                                    .options = 1,
                                    .priorityPhases = {4, 8}};
        });
        work.remote.remotePreempt = 7, work.remote.remotePreemptMinutes = 2;
        ASSERT_TRUE(Reaches("48"));
        Seconds(1);
        EXPECT_EQ(work.rings.own[0].ringExtendLimit, maximum);
    }
}

TEST_F(Preemption, APhaseThatIsNeverServedSendsTheCabinetToFlash) {
    StartCrossing([](ControllerDatabase& db) {
        db.unit.sequenceModeSetting = db.monitorSettings.cycleFailureFlashes = 1;
        db.phase[0].phaseMaximum2 = 61;
    });
    EXPECT_EQ(work.monitor.cycleLimit, 2 * (67 + 56 + 56 + 56));
    work.remote.controls.phaseControlGroupHold[0] = BitOf(2);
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

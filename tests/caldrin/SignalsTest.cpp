#include "IntersectionRig.h"
#include "timing/plan/Plan.h"
#include "timing/rings/PhaseSelection.h"
#include <random>

namespace caldrin {
namespace {

using Signals = IntersectionRig;

TEST_F(Signals, TheDefaultsServeEveryPhaseOnceAndRest) {
    Start();
    EXPECT_EQ(GreensDuring(200), "37 48 15 26 ");
    EXPECT_EQ(work.rings.own[0].ringStatusCode, kInGreenRest);
    EXPECT_EQ(c.state.instance.ioOutputBytes[2], 0b0010'0010); // the pins of the greens
}

TEST_F(Signals, EachIntervalLastsAsProgrammed) {
    RestOnMainStreet([](ControllerDatabase& db) {
        db.phase[1].phaseYellowChange = 43;
        db.phase[1].phaseRedClear = 21;
        db.phase[3].phaseMinimumGreen = 7;
        db.phase[3].phaseYellowChange = 12; // too short to be allowed
    });
    Call(4, true);
    EXPECT_LE(Until(2, kYellow), 2);
    EXPECT_EQ(Until(2, kRed), 43);
    EXPECT_EQ(Until(4, kGreen), 21 + 1);
    EXPECT_EQ(Greens(), "48") << "phase 8 enters with it";
    Call(4, false);
    Call(2, true);
    EXPECT_EQ(Until(4, kYellow), 70);
    EXPECT_EQ(Until(4, kRed), 30);
}

TEST_F(Signals, AGreenGapsOutOrMaxesOutAndRepeatedMaxOutsRaiseTheMaximum) {
    RestOnMainStreet([](ControllerDatabase& db) {
        db.phase[3].phasePassage = 23;
        db.phase[3].phaseDynamicMaxLimit = 40;
        db.phase[3].phaseDynamicMaxStep = 40;
        ChangeOptions(db.phase[1], kMinimumRecall);
    });
    Call(4, true);
    for (const int maximum : {250, 250, 290}) {
        Until(4, kGreen);
        EXPECT_EQ(Until(4, kYellow), maximum);
        EXPECT_EQ(work.rings.own[0].ringTermination, kMaxOut);
    }
    Until(4, kGreen);
    Seconds(9);
    Call(4, false);
    EXPECT_NEAR(Until(4, kYellow), 23, 1);
    EXPECT_EQ(work.rings.own[0].ringTermination, kGapOut);
}

TEST_F(Signals, TheGapShrinksToItsMinimum) {
    RestOnMainStreet([](ControllerDatabase& db) {
        db.phase[1].phasePassage = 47;
        db.phase[1].phaseMinimumGap = 14;
        db.phase[1].phaseTimeBeforeReduction = 4;
        db.phase[1].phaseTimeToReduce = 10;
    });
    Call(2, true);
    Call(4, true);
    Ticks(40 + 55);
    EXPECT_EQ(work.rings.own[0].ringPassage, 47 - 16); // five of ten steps: 33 * 5 / 10
    Ticks(60);
    EXPECT_EQ(work.rings.own[0].ringPassage, 14);
}

TEST_F(Signals, EachWaitingVehicleAddsToTheInitialUpToItsMaximum) {
    for (const auto& [vehicles, green] : {std::pair{2, 50}, {4, 4 * 17}, {9, 110}}) {
        RestOnMainStreet([](ControllerDatabase& db) {
            db.phase[3].phaseAddedInitial = 17;
            db.phase[3].phaseMaximumInitial = 11;
            db.vehicleDetector[24].vehicleDetectorOptions |= kAddsInitial | kRedLock;
        });
        for (int edge = 0; edge < 2 * vehicles; ++edge) Call(4, edge % 2 == 0), Ticks(2);
        Until(4, kGreen);
        Call(2, true);
        EXPECT_EQ(Until(4, kYellow), green) << vehicles;
    }
}

TEST_F(Signals, AGuaranteedPassageGivesBackWhatTheReductionTook) {
    for (const auto& [option, lastGap] : {std::pair{0, 14}, {kGuaranteedPassage, 47}}) {
        RestOnMainStreet([&](ControllerDatabase& db) {
            db.phase[1].phasePassage = 47;
            db.phase[1].phaseMinimumGap = 14;
            db.phase[1].phaseTimeToReduce = 10;
            ChangeOptions(db.phase[1], option);
        });
        Call(2, true);
        Call(4, true);
        Seconds(12);
        Call(2, false);
        EXPECT_NEAR(Until(2, kYellow), lastGap, 1);
    }
}

TEST_F(Signals, APhaseWithoutPedestrianTimesNeverWalks) {
    Start([](ControllerDatabase& db) {
        db.phase[3].phaseWalk = db.phase[3].phasePedestrianClear = 0;
    });
    const auto walks = [&] { return Channel(14) == kGreen; };
    EXPECT_EQ(TicksUntil(walks, 1500), -1) << "after the start";
    Push(4);
    EXPECT_EQ(TicksUntil(walks, 1500), -1) << "after a push";
}

TEST_F(Signals, ANonActuatedPhaseWalksUncalledAndIgnoresItsDetectors) {
    RestOnMainStreet([](ControllerDatabase& db) { ChangeOptions(db.phase[3], kNonActuated2); });
    Input(kInNonActuated2, true);
    ASSERT_GT(Until(4, kGreen), 0);
    Call(4, true);
    Call(2, true);
    EXPECT_EQ(Channel(14), kGreen);
    EXPECT_EQ(Until(4, kYellow), 50 + 100);
}

TEST_F(Signals, ALongPushGivesTheSecondWalkAndAWatchedCrossingClearsEarlyOnceEmpty) {
    constexpr int kCrossing = 14;
    for (const auto& [push, occupiedFor, walk, clearance] :
         {std::tuple{2, 0, 50, 60}, {35, 83, 130, 83}, {2, 200, 50, 100}}) {
        RestOnMainStreet([](ControllerDatabase& db) {
            db.phaseWalkRecord[3] = {.walk2Time = 13, .phasePedClearTime = 6};
        });
        Input(kInPedExtend + 3, true);
        PedButton(4, true);
        Ticks(push);
        PedButton(4, false);
        Until(kCrossing, kGreen);
        EXPECT_EQ(Until(kCrossing, kRed | kYellow), walk);
        int ticks = 0;
        for (; Channel(kCrossing) & kYellow; Ticks(1))
            Input(kInPedExtend + 3, ++ticks < occupiedFor);
        EXPECT_EQ(ticks, clearance);
    }
}

TEST_F(Signals, SettingsLengthenOrDropWhatLiesBetweenTwoGreens) {
    const struct {
        Edit edit;
        int untilYellow, red;
    } kCases[] = {
        {[](auto&) {}, 10, 15},
        {[](auto& db) { db.extraGreen[0] = {.phase = 2, .seconds = 4}; }, 10 + 40, 15},
        {[](auto& db) { db.unit.slowClearanceEnable = 1, db.slowClearancePhases[2] = 2; }, 10, 30},
        {[](auto& db) { db.slowClearancePhases[2] = 2; }, 10, 15},
        {[](auto& db) {
             db.enhancedDetector[8] = {kBikeDetector},
             db.phaseWalkRecord[1].phaseBikeClearance = 93;
         },
         10, 93 - 10 - 35},
        {[](auto& db) {
             db.phasePrivate[1].options = db.phasePrivate[5].options = kSkipsRedWithoutCall;
         },
         10, 0},
    };
    for (const auto& [edit, untilYellow, red] : kCases) {
        RestOnMainStreet(edit);
        Call(2, true);
        Call(4, true);
        Seconds(2);
        Call(2, false);
        EXPECT_NEAR(Until(2, kYellow), untilYellow, 1);
        Until(2, kRed);
        EXPECT_NEAR(Until(4, kGreen), red + 1, 1);
    }
}

TEST_F(Signals, ALeftTurnIsServedAgainWhileTheOtherRingStillExtends) {
    RestOnMainStreet(
        [](ControllerDatabase& db) { ChangeOptions(db.phase[1], kConditionalService); });
    for (const int phase : {6, 4, 1}) Call(phase, true);
    EXPECT_EQ(GreensDuring(33), "6 16 48 ");
}

TEST_F(Signals, RecallsAndPhaseProgramsPlaceAndWithholdCalls) {
    const std::pair<Edit, const char*> kCases[] = {
        {[](auto&) {}, "48 "},
        {[](auto& db) { ChangeOptions(db.phase[1], kSoftRecall); }, "48 26 "},
        {[](auto& db) { db.phasePrivate[3].program.callPhases[1] = 5; }, "48 25 "},
        {[](auto& db) {
             db.phasePrivate[1].program.redirect[2] = {4, 3};
         },
         "38 "},
        {[](auto& db) { db.phasePrivate[5].program.omitPhases = BitOf(4); }, ""},
    };
    for (const auto& [edit, order] : kCases) {
        RestOnMainStreet(edit);
        Call(4, true);
        Seconds(1);
        Call(4, false);
        EXPECT_EQ(GreensDuring(40), order);
    }
}

TEST_F(Signals, AMasterInDirectControlCallsHoldsAndOmits) {
    RestOnMainStreet();
    DirectControl& direct = work.coord.direct;
    direct.vehicleCall[2] = direct.vehicleCall[3] = direct.omit[2] = direct.hold[3] = 1;
    EXPECT_EQ(GreensDuring(20), "");
    direct.controlSource = kDirectControlSource;
    ASSERT_TRUE(Reaches("48"));
    Call(2, true);
    EXPECT_EQ(GreensDuring(60) + Greens(), "48");
}

TEST_F(Signals, FaultLimitsAreWatchedFromTheStart) {
    Start([](ControllerDatabase& db) {
        db.vehicleDetector[0].vehicleDetectorErraticCounts = 30;
        db.vehicleDetector[1].vehicleDetectorNoActivity =
            db.pedDetector[1].pedestrianDetectorNoActivity = 2;
    });
    Seconds(110);
    EXPECT_FALSE(work.detectors.vehicleAlarmPresent || work.detectors.pedAlarmPresent);
    Seconds(20);
    EXPECT_EQ(work.detectors.status[1].faultCode, 211);
    EXPECT_EQ(work.detectors.pedAlarmBits, 2);
}

TEST_F(Signals, SteadyCallsOnOneStreetDoNotStarveTheOther) {
    RestOnMainStreet();
    for (const int phase : {2, 5, 6, 8}) Call(phase, true);
    for (int cycle = 0; cycle < 2; ++cycle)
        for (const int phase : {8, 5, 6}) EXPECT_GT(Until(phase, kGreen), 0) << phase;
}

// Five legs: 4 and 8 stand between the main street and 9, and nobody calls 4.
TEST_F(Signals, AStreetIsNotPassedOverThoughTheFirstRingHasNoCallForIt) {
    Start([](ControllerDatabase& db) {
        db.phase[8] = db.phase[3];
        Clear(db.phase[8].phaseConcurrency);
        db.sequence[0].sequenceData[0][4] = 9;
        for (const int phase : {2, 6, 8, 9}) ChangeOptions(db.phase[phase - 1], kMinimumRecall);
    });
    for (int cycle = 0; cycle < 2; ++cycle)
        for (const int phase : {6, 8}) EXPECT_GT(Until(phase, kGreen), 0) << phase;
}

TEST_F(Signals, APushButtonGivesALeadingWalkAndAClearanceThatRunsIntoTheYellow) {
    RestOnMainStreet([](ControllerDatabase& db) {
        db.phasePrivate[3] = {.options = pedClearIntoYellow, .addedStartTime = 3};
    });
    constexpr int kCrossing = 14;
    Push(4);
    Until(kCrossing, kGreen);
    Call(2, true);
    EXPECT_EQ(Until(4, kGreen), 30);
    EXPECT_EQ(Until(kCrossing, kRed | kYellow), 50 - 30);
    EXPECT_EQ(Until(4, kYellow), 100 - 30);
    EXPECT_EQ(Until(kCrossing, kRed), 30);
}

TEST_F(Signals, ALeadingWalkOnRecallCountsAsServed) {
    Start([](ControllerDatabase& db) {
        for (const int phase : {2, 4}) ChangeOptions(db.phase[phase - 1], kPedRecall);
        db.phasePrivate[3].addedStartTime = 3;
    });
    Seconds(600);
    EXPECT_FALSE(work.monitor.cycleFailFlag);
}

TEST_F(Signals, ANextPhaseThatIsChosenAnewAfterTheClearanceIsServedOrGivenUp) {
    for (const auto& [decision, staysCalled, order] :
         {std::tuple{0, false, "48 "}, {1, false, "26 "}, {1, true, "48 "}}) {
        RestOnMainStreet(
            [&](ControllerDatabase& db) { db.unit.clearanceDecision = uint8_t(decision); });
        Call(4, true);
        Seconds(1);
        Call(4, staysCalled);
        EXPECT_EQ(GreensDuring(15), order) << decision;
    }
    RestOnMainStreet();
    db.unit.clearanceDecision = 2;
    for (const int phase : {1, 2, 4, 5, 6}) Call(phase, true);
    EXPECT_EQ(GreensDuring(190), "48 15 26 48 15 26 ");
    Call(1, false);
    Until(4, kGreen);
    EXPECT_EQ(GreensDuring(110), "25 2 26 48 ");
}

TEST_F(Signals, HoldStopTimeAndManualControlKeepAGreen) {
    constexpr int kHold2 = 18, kStopTime1 = 42, kAdvance = 58, kManual = 61;
    for (const int pin : {kHold2, kStopTime1, kManual}) {
        RestOnMainStreet();
        Pin(pin, true);
        Ticks(2);
        Call(4, true);
        EXPECT_EQ(GreensDuring(60) + Greens(), "26") << pin;
        if (pin != kManual) Pin(pin, false);
        for (const bool on : {true, false}) Pin(kAdvance, on && pin == kManual), Ticks(2);
        EXPECT_EQ(Channel(2), kYellow) << pin;
    }
}

// Under steady calls, and on what the mode before has left in the database
TEST_F(Signals, EachBuiltInModeServesItsOrder) {
    const std::string standard = "37 48 15 26 ", quad = "3 4 7 8 15 26 ",
                      eight = "2 3 4 5 6 7 8 1 ";
    Start();
    for (const auto& [mode, order] :
         {std::pair{1, standard}, {2, quad}, {1, standard}, {2, quad}, {3, eight}}) {
        const ControllerDatabase left = db;
        Start([&](ControllerDatabase& db) {
            db = left;
            db.unit.sequenceModeSetting = uint8_t(mode);
        });
        for (int phase = 1; phase <= 8; ++phase) Call(phase, true);
        EXPECT_EQ(GreensDuring(500).substr(0, 2 * order.size()), order + order);
    }
}

TEST_F(Signals, InEveryModeRandomCallsAreServedWithoutConflictsOrCutIntervals) {
    for (const auto& [mode, diamond] : {std::pair{0, 0}, {2, 0}, {3, 0}, {4, 0}, {4, 1}, {4, 2}}) {
        SCOPED_TRACE(testing::Message() << "mode " << mode << '.' << diamond);
        Start([&](ControllerDatabase& db) {
            db.unit.sequenceModeSetting = uint8_t(mode);
            db.unit.diamondModeSetting = uint8_t(diamond);
            for (int p = 8; p < kPhases && mode == 4; ++p) db.phase[p] = db.phase[0];
            ChangeOptions(db.phase[1], kConditionalService);
        });
        std::minstd_rand random;
        int sinceGreenBegan[kPhases]{}, sinceGreen[kPhases]{}, waited[kPhases]{};
        std::ranges::fill(sinceGreen, 999);
        for (int tick = 0; tick < 12000; ++tick) {
            if (tick % 20 == 0)
                Detector(int(random() % 64 + 1), random() % 5 == 0),
                    PedButton(int(random() % 8 + 1), random() % 9 == 0);
            Ticks(1);
            for (int p = 0; p < kPhases; ++p) {
                const PhaseSignal& signal = work.io.phaseSignals[p];
                sinceGreen[p] = signal.green ? 0 : sinceGreen[p] + 1;
                ASSERT_TRUE(sinceGreen[p] != 1 || sinceGreenBegan[p] >= 50)
                    << "minimum of " << p + 1 << " at " << tick;
                sinceGreenBegan[p] = signal.green ? sinceGreenBegan[p] + 1 : 0;
                ASSERT_EQ(signal.yellow, sinceGreen[p] >= 1 && sinceGreen[p] <= 35)
                    << "yellow of " << p + 1 << " at " << tick;
                waited[p] = work.calls.phaseVehCall[p] ? waited[p] + 1 : 0;
                ASSERT_LT(waited[p], 3000) << "wait of " << p + 1 << " at " << tick;
                for (int q = 0; q < p; ++q)
                    ASSERT_TRUE(std::max(sinceGreen[p], sinceGreen[q]) > 35 + 15 ||
                                PhasesConcurrent(work, p + 1, q + 1))
                        << p + 1 << " with " << q + 1 << " at " << tick;
            }
        }
    }
}

TEST_F(Signals, AFaultyConfigurationNeverShowsGreen) {
    const std::pair<Edit, int> kCases[] = {
        {[](auto& db) { db.phase[0].phaseStartup = 0; }, kBadPhaseStartup},
        {[](auto& db) {
             db.phase[1].phaseStartup = kStartYellow, db.phasePrivate[1].startNextPhase = 7;
         },
         kStartNextNotInSequence},
        {[](auto& db) { db.phase[1].phaseStartup = db.phase[7].phaseStartup = kStartGreenWalk; },
         kStartPhasesConflict},
        {[](auto& db) { db.phase[4].phaseConcurrency[0] = 2; }, kConcurrencyNotMutual},
        {[](auto& db) { db.unit.sequenceModeSetting = 5; }, kBadSequenceMode},
    };
    for (const auto& [edit, result] : kCases) {
        Start(edit);
        EXPECT_EQ(GreensDuring(10), "");
        EXPECT_EQ(work.rings.ringStartupResult, result);
    }
}

TEST_F(Signals, APatternBringsItsSplitsAndAlternateTimes) {
    Start([](ControllerDatabase& db) {
        db.coordModes.coordOperationalMode = 7;
        db.pattern[6] = {90, 0, 3, 2};
        db.patternOptions[6] = {.patternFlags = 64, .phaseTimesSet = 2};
        db.alternateTimes[1][0] = {.phaseMinimumGreen = 12, .phase = 4};
        for (int p = 0; p < 8; ++p) db.split[2].phase[p] = {25, uint8_t(p == 2 ? 7 : 2)};
    });
    EXPECT_EQ(work.plan.loadedSplits.phase[0].splitTime, 21);
    EXPECT_EQ(work.plan.loadedSplits.phase[4].splitTime, 23);
    EXPECT_EQ(work.plan.loadedSplits.phase[5].splitTime, 21) << "sequence 2 begins with phase 6";
    EXPECT_EQ(work.plan.phaseTableNow[3].phaseMinimumGreen, 12);
    EXPECT_FALSE(work.plan.phaseTableNow[2].phaseOptions & kPhaseEnabled);
    work.io.input[kInFree] = 1;
    RunTask(kPlanTask);
    EXPECT_EQ(work.plan.patternCommand, kPatternFree);
    EXPECT_EQ(work.plan.phaseTableNow[3].phaseMinimumGreen, 5);
}

void TakeNinetySecondPattern(ControllerDatabase& db) {
    db.pattern[0] = {90, 17, 1, 1};
    db.coordModes.coordMaximumMode = 4;
    const uint16_t kSplit[] = {13, 37, 14, 26};
    for (int p = 0; p < 8; ++p)
        db.split[0].phase[p] = {kSplit[p % 4], uint8_t(p % 4 == 1 ? 4 : 2), p == 1};
}

TEST_F(Signals, UnderANinetySecondPatternEveryPhaseEndsAtItsForceOff) {
    for (const int decision : {0, 1, 2}) {
        SCOPED_TRACE(decision);
        Start([&](ControllerDatabase& db) {
            TakeNinetySecondPattern(db);
            db.unit.clearanceDecision = uint8_t(decision);
        });
        for (int phase = 1; phase <= 8; ++phase) Call(phase, true);
        Seconds(900);
        ASSERT_TRUE(work.coord.coordActive)
            << int(work.coord.localFreeStatus) << ' ' << int(work.coord.coordFault);
        Until(3, kGreen);
        Until(3, kYellow);
        EXPECT_NEAR(Until(4, kYellow), 260, 2);
        EXPECT_NEAR(Until(1, kYellow), 130, 2);
        EXPECT_NEAR(Until(2, kYellow), 370, 2);
        EXPECT_NEAR(Until(3, kYellow), 140, 2);
    }
}

TEST_F(Signals, ACoordinatedControllerMayDecideAnewAfterAClearance) {
    for (const int decision : {1, 2}) {
        Start([&](ControllerDatabase& db) {
            TakeNinetySecondPattern(db);
            db.unit.clearanceDecision = uint8_t(decision);
        });
        Seconds(900);
        ASSERT_TRUE(work.coord.coordActive);
        Call(3, true);
        Until(2, kYellow);
        Call(3, false);
        EXPECT_EQ(GreensDuring(30), "26 ") << "who called has left: " << decision;
        Call(8, true);
        Until(8, kGreen);
        EXPECT_EQ(Greens(), "48") << "phase 4 enters with it: " << decision;
    }
}

// Its green never gaps, and nobody comes from the side.
TEST_F(Signals, AWalkerAlongAQuietCoordinatedStreetIsServedInTheSameCycle) {
    for (const int option : {0, +kRestInWalk}) {
        Start([&](ControllerDatabase& db) {
            TakeNinetySecondPattern(db);
            ChangeOptions(db.phase[1], option);
        });
        Seconds(900);
        ASSERT_TRUE(work.coord.coordActive);
        ASSERT_EQ(Greens() + std::to_string(Channel(13)), "26" + std::to_string(kRed));
        Push(2);
        EXPECT_GE(TicksUntil([&] { return Channel(13) == kGreen; }, 900), 0) << option;
    }
}

TEST_F(Signals, AFlashingGreenLeavesThreeSecondsOfYellow) {
    RestOnMainStreet([](ControllerDatabase& db) {
        db.phase[1].phaseYellowChange = 50;
        db.phaseWalkRecord[1].phaseGreenFlash = 25;
    });
    Call(4, true);
    Until(2, 0);
    EXPECT_EQ(Until(2, kGreen), 5);
    EXPECT_EQ(Until(2, kYellow), 15);
    EXPECT_EQ(Until(2, kRed), 30);
}

TEST_F(Signals, LogicDelaysAndExtendsAnOutput) {
    constexpr int kDoorPin = 59;
    RestOnMainStreet([](ControllerDatabase& db) { // the door is open while phase 4 is not green
        db.ioLogicTable[0] = {kOutYellow + 23, kInDoorOpen, kOutGreen + 3, 0, 0x20, 0xC1, 0, 2, 2};
    });
    Pin(kDoorPin, true);
    EXPECT_NEAR(Until(24, kYellow), 21, 1);
    Pin(kDoorPin, false);
    EXPECT_NEAR(Until(24, 0), 21, 1);
    EXPECT_EQ(OutputFunctionName(kOutYellow + 23), "Ch24 Yellow");
    EXPECT_EQ(OutputFunctionName(150), "Ph  9 Check");
    EXPECT_EQ(InputFunctionName(297), "Alarm 16");
}

} // namespace
} // namespace caldrin

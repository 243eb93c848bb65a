#include "ControllerRig.h"
#include "io/IoFunctions.h"
#include "timing/plan/Plan.h"
#include "timing/rings/PhaseSelection.h"
#include <gtest/gtest.h>
#include <random>

namespace caldrin {
namespace {

class Signals : public testing::Test, public ControllerRig {
protected:
    enum Colour { kRed = 1, kYellow = 2, kGreen = 4 };

    void Call(int phase, bool on) { Detector(8 * (phase - 1) + 1, on); }
    void Pin(int pin, bool on) {
        uint8_t& byte = c.state.instance.ioInputBytes[(pin - 1) / 8];
        byte = uint8_t((byte & ~(1 << (pin - 1) % 8)) | on << (pin - 1) % 8);
    }
    int Until(int channel, int colour) {
        return TicksUntil([&] { return Channel(channel) == colour; });
    }
    std::string Greens() {
        std::string greens;
        for (int phase = 1; phase <= 8; ++phase)
            if (Channel(phase) == kGreen) greens += std::to_string(phase);
        return greens;
    }
    std::string GreensDuring(int seconds) { // each new set of greens
        std::string order, last = Greens();
        for (int tick = 0; tick < 10 * seconds; ++tick) {
            Ticks(1);
            if (Greens() != std::exchange(last, Greens()) && !last.empty()) order += last + ' ';
        }
        return order;
    }
    void RestOnMainStreet(const Edit& edit = {}) {
        Start(edit);
        Seconds(150);
        ASSERT_EQ(Greens(), "26");
    }
};

TEST_F(Signals, TheDefaultsServeEveryPhaseOnceAndRest) {
    Start();
    EXPECT_EQ(GreensDuring(200), "37 48 15 26 ");
    EXPECT_EQ(work.rings.ringStatusCode[0], kInGreenRest);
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
        EXPECT_EQ(work.rings.ringTermination[0], kMaxOut);
    }
    Until(4, kGreen);
    Seconds(9);
    Call(4, false);
    EXPECT_NEAR(Until(4, kYellow), 23, 1);
    EXPECT_EQ(work.rings.ringTermination[0], kGapOut);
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
    EXPECT_EQ(work.rings.ringPassage[0], 47 - 16); // five of ten steps: 33 * 5 / 10
    Ticks(60);
    EXPECT_EQ(work.rings.ringPassage[0], 14);
}

TEST_F(Signals, SteadyCallsOnOneStreetDoNotStarveTheOther) {
    RestOnMainStreet();
    for (const int phase : {2, 5, 6, 8}) Call(phase, true);
    for (int cycle = 0; cycle < 2; ++cycle)
        for (const int phase : {8, 5, 6}) EXPECT_GT(Until(phase, kGreen), 0) << phase;
}

TEST_F(Signals, APushButtonGivesALeadingWalkAndAClearanceThatRunsIntoTheYellow) {
    RestOnMainStreet([](ControllerDatabase& db) { db.phasePrivate[3] = {.options = pedClearIntoYellow, .addedStartTime = 3}; });
    constexpr int kCrossing = 14;
    PedButton(4, true);
    Ticks(2);
    PedButton(4, false);
    Until(kCrossing, kGreen);
    Call(2, true);
    EXPECT_EQ(Until(4, kGreen), 30);
    EXPECT_EQ(Until(kCrossing, kRed | kYellow), 50 - 30);
    EXPECT_EQ(Until(4, kYellow), 100 - 30);
    EXPECT_EQ(Until(kCrossing, kRed), 30);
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

TEST_F(Signals, EachBuiltInModeServesItsOrder) {
    for (const auto& [mode, order] : {std::pair{1, "37 48 15 26 "}, {2, "3 4 7 8 15 26 "}, {3, "2 3 4 5 6 7 8 1 "}}) {
        Start([&](ControllerDatabase& db) { db.unit.sequenceModeSetting = uint8_t(mode); });
        EXPECT_EQ(GreensDuring(200), order);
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
                Detector(int(random() % 64 + 1), random() % 5 == 0), PedButton(int(random() % 8 + 1), random() % 9 == 0);
            Ticks(1);
            for (int p = 0; p < kPhases; ++p) {
                const PhaseSignal& signal = work.io.phaseSignals[p];
                sinceGreen[p] = signal.green ? 0 : sinceGreen[p] + 1;
                ASSERT_TRUE(sinceGreen[p] != 1 || sinceGreenBegan[p] >= 50) << "minimum of " << p + 1 << " at " << tick;
                sinceGreenBegan[p] = signal.green ? sinceGreenBegan[p] + 1 : 0;
                ASSERT_EQ(signal.yellow, sinceGreen[p] >= 1 && sinceGreen[p] <= 35) << "yellow of " << p + 1 << " at " << tick;
                waited[p] = work.calls.phaseVehCall[p] ? waited[p] + 1 : 0;
                ASSERT_LT(waited[p], 3000) << "wait of " << p + 1 << " at " << tick;
                for (int q = 0; q < p; ++q)
                    ASSERT_TRUE(std::max(sinceGreen[p], sinceGreen[q]) > 35 + 15 || PhasesConcurrent(work, p + 1, q + 1))
                        << p + 1 << " with " << q + 1 << " at " << tick;
            }
        }
    }
}

TEST_F(Signals, AFaultyConfigurationNeverShowsGreen) {
    const std::pair<Edit, int> kCases[] = {
        {[](auto& db) { db.phase[0].phaseStartup = 0; }, kBadPhaseStartup},
        {[](auto& db) { db.phase[1].phaseStartup = kStartYellow, db.phasePrivate[1].startNextPhase = 7; },
         kStartNextNotInSequence},
        {[](auto& db) { db.phase[1].phaseStartup = db.phase[7].phaseStartup = kStartGreenWalk; }, kStartPhasesConflict},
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

TEST_F(Signals, UnderANinetySecondPatternTheSideStreetEndsAtItsForceOff) {
    Start([](ControllerDatabase& db) {
        db.pattern[0] = {90, 17, 1, 1};
        db.coordModes.coordMaximumMode = 4;
        const uint16_t kSplit[] = {13, 37, 14, 26};
        for (int p = 0; p < 8; ++p) db.split[0].phase[p] = {kSplit[p % 4], uint8_t(p % 4 == 1 ? 4 : 2), p == 1};
    });
    for (int phase = 1; phase <= 8; ++phase) Call(phase, true);
    Seconds(900);
    ASSERT_TRUE(work.coord.coordActive) << int(work.coord.localFreeStatus) << ' ' << int(work.coord.coordFault);
    Until(3, kGreen);
    Until(3, kYellow);
    EXPECT_NEAR(Until(4, kYellow), 260, 2);
    EXPECT_NEAR(Until(1, kYellow), 130, 2);
    EXPECT_NEAR(Until(2, kYellow), 370, 2);
    EXPECT_NEAR(Until(3, kYellow), 140, 2);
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

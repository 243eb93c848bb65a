#include "timing/coord/Coordination.h"
#include "ControllerRig.h"
#include <gtest/gtest.h>
#include <random>

namespace caldrin {
namespace {

// The coordinator alone, on a loaded pattern of 90 s with phases 2 and 6 coordinated. Every phase
// clears in 5 s but 4, in 6 s, and 6, in 7 s.
struct Coordinator : testing::Test, ControllerRig {
    Coordinator() {
        Start();
        plan.patternCommand = plan.loadedSplitNumber = work.rings.sequenceMode = 1;
        plan.loadedCycle = 90, plan.loadedOffset = 17;
        plan.loadedSequence = plan.sequenceNow = {{{1, 2, 3, 4}, {5, 6, 7, 8}}};
        plan.loadedPatternOptions = plan.patternOptionsNow = {};
        const int splits[] = {14, 37, 12, 27, 17, 34, 15, 24};
        for (int p = 0; p < kPhases; ++p) {
            PhaseRecord& times = plan.phaseTableNow[p] = {};
            plan.loadedSplits.phase[p] = {};
            if (p >= 8) continue;
            plan.loadedSplits.phase[p].splitTime = splits[p];
            plan.loadedSplits.phase[p].splitCoordPhase = p % 4 == 1;
            times.phaseOptions = kPhaseEnabled;
            times.phaseMinimumGreen = 6, times.phaseYellowChange = 35, times.phaseRedClear = 10;
            if (p % 2) times.phaseWalk = 7, times.phasePedestrianClear = 11;
            times.phaseConcurrency[0] = uint8_t((p / 2 * 2 + 4) % 8 + 1),
            times.phaseConcurrency[1] = times.phaseConcurrency[0] + 1;
        }
        plan.phaseTableNow[3].phaseRedClear = 16, plan.phaseTableNow[5].phaseRedClear = 30;
        Copy(plan.phaseTablePending, plan.phaseTableNow);
    }

    void Tick() { // with what the plan task would do
        UpdateCoordTimers(c);
        if (coord.coordCalcState == kPlanDue) coord.coordCalcState = kForceOffsDue;
        coord.localTime = coord.localUp;
        for (const TaskId task : {kCoordinationTask, kCoordRingControl})
            while (RunTask(task).ready) {}
    }
    void Run(int ticks) {
        while (ticks-- > 0) Tick();
    }
    static std::vector<int> Eight(const int16_t* points) { return {points, points + 8}; }

    PlanState& plan = work.plan;
    CoordState& coord = work.coord;
};

//  0            37   49      76        90      the barriers are at 37 s and 76 s
//  |     2      | 3  |   4   |    1    |
//  3    6       |  7   |  8  |   5     93
TEST_F(Coordinator, WorksOutThePointsOfTheCycle) {
    Run(2);
    ASSERT_TRUE(coord.coordActive);
    EXPECT_EQ(Eight(coord.phaseForceOff), (std::vector{85, 32, 44, 70, 88, 30, 47, 71}));
    EXPECT_EQ(Eight(coord.phaseYield), (std::vector{32, 42, 30, 30, 30, 40, 30, 30}));
    // 4 s and the minimum green before
    EXPECT_EQ(Eight(coord.phaseVehPermissiveEnd), (std::vector{75, 22, 34, 60, 78, 20, 37, 61}));
    EXPECT_EQ(coord.phasePedPermissiveEnd[3], 70 - 11 - 2 + 1);
    EXPECT_EQ(coord.phaseWalkEnd[3], 59);
    EXPECT_EQ(coord.phaseYield[8], kNever);

    plan.loadedPatternOptions.patternFlags = kOffsetAtEndOfGreen;
    plan.patternOptionsNow.earlyYield = 12;
    coord.coordCalcState = kPlanDue;
    Tick();
    EXPECT_EQ(Eight(coord.phaseForceOff), (std::vector{53, 0, 12, 38, 56, 88, 15, 39}));
    EXPECT_EQ(Eight(coord.phaseYield), (std::vector{78, 1, 76, 76, 76, 89, 76, 76}));
}

// All phases of ring 2 lie on the main street's side, where both rings have 51 s.
TEST_F(Coordinator, ARingWithoutASideStreetEndsWithTheOther) {
    work.rings.sequenceMode = kQuadSequenceMode;
    plan.loadedSequence = plan.sequenceNow = {{{1, 2, 0, 3, 4, 7, 8}, {5, 6}}};
    plan.loadedCycle = 129;
    for (const int side : {3, 4, 7, 8}) Clear(plan.phaseTableNow[side - 1].phaseConcurrency);
    Copy(plan.phaseTablePending, plan.phaseTableNow);
    Run(2);
    ASSERT_TRUE(coord.coordActive);
    EXPECT_EQ(Eight(coord.phaseForceOff), (std::vector{124, 32, 44, 70, 127, 30, 86, 110}));
}

// It ends at local zero, and the phase behind it begins there.
TEST_F(Coordinator, ALaggingPhaseYieldsAsTheCoordinatedOneEnds) {
    plan.loadedSequence = plan.sequenceNow = {{{2, 1, 3, 4}, {5, 6, 7, 8}}};
    plan.loadedPatternOptions.patternFlags = kOffsetAtEndOfGreen;
    Run(2);
    ASSERT_TRUE(coord.coordActive);
    EXPECT_EQ(coord.phaseForceOff[1], 0);
    EXPECT_EQ(coord.phaseYield[0], 0);
}

// Only 6 is coordinated. 1 would else come up instead of 2 whenever the side street is short.
TEST_F(Coordinator, NobodyComesUpBeforeTheReferencePhase) {
    work.rings.sequenceMode = 0;
    plan.loadedSequence = plan.sequenceNow = {{{2, 1, 3, 4}, {6, 5, 7, 8}}};
    plan.loadedSplits.phase[1].splitCoordPhase = 0;
    Run(2);
    ASSERT_TRUE(coord.coordActive);
    ASSERT_EQ(coord.ringReferencePhase[0], 2);
    EXPECT_EQ(coord.phaseYield[0], coord.phaseYield[1]);
}

TEST_F(Coordinator, APhaseThatMustEndWithTheCycleIsForcedOffAtLocalZero) {
    const int splits[] = {15, 30, 20, 25, 20, 25, 20, 25};
    for (int p = 0; p < 8; ++p) {
        plan.loadedSplits.phase[p].splitTime = splits[p];
        plan.phaseTableNow[p].phaseRedClear = p == 1 ? 20 : 10; // 2 clears in 6 s, the others in 5
    }
    plan.loadedSplits.phase[5].splitCoordPhase = 0;
    work.rings.ringCurrentPhase[1] = work.rings.phaseGreenOn[4] = 5;
    Run(1200);
    EXPECT_EQ(Eight(coord.phaseForceOff), (std::vector{85, 24, 45, 70, 0, 25, 45, 70}));
    while (coord.localTime != 89) Tick();
    EXPECT_FALSE(coord.ringForceOff[1]);
    Run(11);
    EXPECT_TRUE(coord.localTime == 0 && coord.ringForceOff[1]);
}

TEST_F(Coordinator, SaysWhyAPatternRunsFree) {
    const struct {
        std::function<void()> spoil;
        int status, fault, data;
    } cases[] = {
        {[&] { plan.loadedCycle = 29; }, kFreeBadCycle, 0, 0},
        {[&] { plan.loadedOffset = 90; }, kFreeBadOffset, 0, 0},
        {[&] { plan.loadedSplits.phase[6].splitTime = 16; }, kFreeBadPlan, kSumIsNotCycle, 91},
        {[&] {
             plan.loadedSplits.phase[6].splitTime = 16, plan.loadedSplits.phase[5].splitTime = 33;
         },
         kFreeBadPlan, kBarrierDiffers, 2},
        {[&] { plan.phaseTablePending[7].phaseWalk = 8; }, kNotFree, 0, 2},
        {[&] { plan.phaseTablePending[7].phaseWalk = 9; }, kFreeByPattern, kSplitTooShort, 8},
        {[&] { plan.loadedPatternOptions.fastPercent = 5; }, kFreeByPattern, kSplitTooShort, 8},
        {[&] { plan.loadedPatternOptions.fastPercent = 26; }, kFreeBadPlan, kTooFastCorrection, 26},
        {[&] { plan.loadedSplits.phase[7].splitCoordPhase = 1; }, kFreeBadPlan, kTwoCoordPhases, 1},
        {[&] {
             std::swap(plan.loadedSplits.phase[5].splitCoordPhase,
                       plan.loadedSplits.phase[7].splitCoordPhase);
         },
         kFreeBadPlan, kNotConcurrent, 8}};
    const PlanState sound = plan;
    for (const auto& [spoil, status, fault, data] : cases) {
        plan = sound, coord = {};
        spoil();
        Tick();
        EXPECT_EQ(std::tuple(+coord.localFreeStatus, +coord.coordFault, +coord.coordFaultData),
                  std::tuple(status, fault, data));
    }
}

TEST_F(Coordinator, GetsIntoStepByEachWayAndThenStaysThere) {
    for (const auto& [fast, slow, dwell] : {std::tuple{4, 20, 0}, {4, 0, 0}, {0, 0, 15}}) {
        coord = {};
        plan.loadedPatternOptions = {
            .fastPercent = uint8_t(fast), .slowPercent = uint8_t(slow), .dwell = uint8_t(dwell)};
        Run(25'000);
        while (coord.todUp != 0) Tick();
        Run(170 + 450);
        EXPECT_NEAR(coord.localUp, 45, 1)
            << "17 s behind the clock's cycle; " << fast << ' ' << slow;
        EXPECT_EQ(coord.coordSyncStatus, 3);
    }
}

TEST_F(Coordinator, FollowsAClockThatItsHostSetsWithinTheHour) {
    c.SetData(kCodeSystemTime, 0, 0, 10 * 3600 + 43 * 60 + 5);
    Seconds(2);
    coord.todMax = 89; // a cycle of 90 s, from midnight on
    Seconds(3);
    c.SetData(kCodeSystemTime, 0, 0, 10 * 3600 + 45 * 60 + 20);
    Seconds(2);
    EXPECT_NEAR(coord.todUp, (10 * 3600 + 45 * 60 + 22) % 90, 1);
}

TEST_F(Coordinator, AWalkStopsTheCycleOnlyWhileItLasts) {
    work.now.coordOptions.stopInWalk = 1;
    work.rings.ringCurrentPhase[0] = work.rings.phaseGreenOn[3] = work.rings.phasePedClearOn[3] = 4;
    Run(1500);
    EXPECT_TRUE(coord.localUp == 70 && coord.ringForceOff[0] && coord.coordPhaseOmit[3]);
    work.rings.phaseGreenOn[3] = work.rings.phasePedClearOn[3] = 0;
    Run(30);
    EXPECT_TRUE(coord.localUp > 70 && !coord.ringForceOff[0]);
}

TEST_F(Coordinator, AChangeToTheFourPhaseDiamondEndsWithNothingOmitted) {
    work.rings.sequenceMode = kDiamondSequenceMode;
    plan.diamondModeNow = 1, plan.diamondModeLoaded = 0;
    work.rings.ringCurrentPhase[0] = 2, work.rings.ringCurrentPhase[1] = 6;
    DiamondSequenceChange(c);
    EXPECT_TRUE(coord.diamondChangeOmit[0] && !coord.diamondChangeOmit[4] &&
                coord.diamondChangeCall[8]);
    work.rings.ringCurrentPhase[1] = 5;
    DiamondSequenceChange(c);
    EXPECT_FALSE(coord.diamondChangeActive || AnySet(coord.diamondChangeOmit));
}

// Short splits in every order of the phases, with the coordinated greens ending at local zero.
// Vehicles come at any moment and stay for a while of their green.
TEST(CoordinatedCalls, AreServedWithinACycleAndAHalf) {
    for (int order = 1; order <= kSequences; ++order) {
        std::mt19937 dice(order + 31);
        const auto between = [&](int least, int most) {
            return least + int(dice() % (most - least + 1));
        };
        int cycle = 0;
        ControllerRig rig;
        rig.Start([&](ControllerDatabase& db) {
            db.coordModes = {.coordOperationalMode = 1,
                             .coordCorrectionMode = 2,
                             .coordMaximumMode = 4,
                             .coordForceMode = 3};
            for (const int first : {1, 3}) {
                const int length = between(26, 50);
                cycle += length;
                for (const int left : {first, first + 4}) {
                    const int split = between(12, length - 12);
                    const bool main = first == 1;
                    db.split[0].phase[left - 1] = {uint16_t(split), 2};
                    db.split[0].phase[left] = {uint16_t(length - split), uint8_t(main ? 4 : 2),
                                               main};
                }
            }
            db.pattern[0] = {uint16_t(cycle), 0, 1, uint8_t(order)};
            db.patternOptions[0] = {.slowPercent = 50, .patternFlags = kOffsetAtEndOfGreen};
            for (int phase = 1; phase <= 8; ++phase) {
                PhaseRecord& times = db.phase[phase - 1];
                times.phaseYellowChange = uint8_t(between(30, 40));
                times.phaseRedClear = uint8_t(between(10, 25));
                times.phaseWalk = times.phasePedestrianClear = 0;
            }
        });
        rig.Seconds(60 + 3 * cycle); // into step
        int waits[9] = {}, every[9], stay[9];
        for (int phase = 1; phase <= 8; ++phase)
            every[phase] = std::array{1, 200, 1000, 4000}[dice() % 4],
            stay[phase] = std::array{5, 100, 100'000}[dice() % 3];
        for (int tick = 0; tick < 250 * cycle; ++tick, rig.Ticks(1))
            for (int phase = 1; phase <= 8; ++phase) {
                const int detector = 8 * phase - 7;
                const bool green = rig.Channel(phase) == 4;
                if (green && dice() % stay[phase] == 0) rig.Detector(detector, false);
                if (green)
                    waits[phase] = 0;
                else if (waits[phase] > 0)
                    ASSERT_LE(++waits[phase], 15 * cycle) << "order " << order << ", " << phase;
                else if (dice() % every[phase] == 0)
                    rig.Detector(detector, true), waits[phase] = 1;
            }
        EXPECT_EQ(rig.work.coord.localFreeStatus, kNotFree);
    }
}

// The detector task alone; detector 1 belongs to phase 2.
struct Detectors : testing::Test, ControllerRig {
    Detectors() {
        Start();
        Clear(work.plan.detectorParams);
        Clear(work.plan.detectorEnhancedParams);
        params.vehicleDetectorOptions = kCalls | kPassage | kCountsVolume | kCountsOccupancy;
        params.vehicleDetectorCallPhase = 2;
        Show(false);
    }
    void Show(bool green) { work.io.phaseSignals[1] = {.red = !green, .green = green}; }
    void Pass(bool occupied, int passes = 1) {
        work.io.detectorInputs[0].state = occupied;
        for (; passes > 0; --passes) {
            work.frame.clock.secondTick = ++ticks % 10 == 0,
            work.frame.clock.minuteTick = ticks % 600 == 0;
            RunTask(kDetectorTask);
        }
    }

    VehicleDetectorRecord& params = work.plan.detectorParams[0];
    PhaseDetectorOutput& output = work.detectors.phaseDetectorOutputs[1];
    int ticks = 0;
};

TEST_F(Detectors, DelayCallAndExtend) {
    params.vehicleDetectorDelay = 25, params.vehicleDetectorExtend = 12;
    Pass(true, 26);
    EXPECT_FALSE(output.vehicleCall);
    Pass(true);
    EXPECT_TRUE(output.vehicleCall);
    Show(true);
    Pass(true);
    Pass(false, 13);
    EXPECT_TRUE(output.extension && !output.vehicleCall);
    Pass(false);
    EXPECT_FALSE(output.extension);
}

TEST_F(Detectors, AQueueLimitMayBeLongerThan25Seconds) {
    params.vehicleDetectorOptions = kQueue, params.vehicleDetectorQueueLimit = 40;
    Show(true);
    Pass(true, 400);
    EXPECT_TRUE(output.extension);
    Pass(true);
    EXPECT_FALSE(output.extension);
}

TEST_F(Detectors, CountSampleAndFail) {
    params.vehicleDetectorErraticCounts = 20, params.vehicleDetectorFailTime = 255;
    work.now.detectorSettings = {.volumeOccupancyPeriod = 60};
    ResetDetectorDiagnostics(c);
    work.detectors.volOccCountdown = 60;
    for (const int vehicles : {19, 20}) {
        for (int i = 0; i < vehicles; ++i) Pass(true, 7), Pass(false, 23);
        Pass(false, 600 - 30 * vehicles);
        EXPECT_EQ(work.detectors.detectorVolume[0], vehicles);
        // 13.3 s of 60 in half percent; erratic
        EXPECT_EQ(work.detectors.detectorOccupancy[0], vehicles == 19 ? 44 : 217);
    }
    Pass(false);
    EXPECT_TRUE(output.vehicleCall) << "a failed detector calls";
    EXPECT_EQ(db.logs.detectorLogArea[0].detail[1], 217);
}

// Who comes after a quiet spell is served, and stays until he is.
TEST_F(Detectors, AnArrivalShowsThatADetectorWorks) {
    params.vehicleDetectorNoActivity = 30;
    ResetDetectorDiagnostics(c);
    Pass(false, 30 * 600);
    EXPECT_EQ(work.detectors.status[0].faultCode, 211);
    EXPECT_FALSE(output.vehicleCall);
    Pass(true);
    EXPECT_EQ(work.detectors.status[0].faultCode, 0);
    Pass(true, 40 * 600);
    EXPECT_TRUE(output.vehicleCall);
}

// A quarter of an hour that has begun 174 s before its end, and 67.3 s of it occupied
TEST_F(Detectors, AShortPeriodsOccupancyIsThatOfItsOwnLength) {
    work.now.detectorSettings = {.volOccPeriodMinutes = 15};
    ResetDetectorDiagnostics(c);
    Pass(false);
    EXPECT_EQ(work.detectors.status[0].occupancy, 0);
    work.detectors.volOccCountdown = 174;
    Pass(true, 673);
    Pass(false, 1740 - 673);
    EXPECT_EQ(work.detectors.detectorOccupancy[0], 77); // half percent
}

TEST_F(Detectors, ASpeedTrapTakesTheMeanOfBothEdges) {
    db.speedTrap[0] = {3, 4, 20, 6};
    for (const auto& [detector, on, stamp] :
         {std::tuple{3, true, 65500}, {4, true, 14}, {3, false, 100}, {4, false, 152}}) {
        work.io.detectorInputs[detector - 1] = {.state = on, .stamp = uint16_t(stamp)};
        Pass(false);
    }
    const SpeedTrapStatus& trap = work.detectors.speedTraps.trap[0];
    EXPECT_EQ(std::tuple(trap.travelTime, +trap.speed, +trap.vehicleLength),
              std::tuple(51u, 26, 5));
}

} // namespace
} // namespace caldrin

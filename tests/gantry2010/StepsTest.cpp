// Single steps of the engine against values worked out by hand.
#include "SignalizedEngine.h"
#include "TestIntersection.h"
#include <cmath>
#include <gtest/gtest.h>

namespace {

// A timer's lane group without the steps that would form it.
struct OneLaneGroup {
    SignalizedEngine engine{*TestIntersection()};
    OneLaneGroup(float volume, float capacity) {
        engine.TimerGroupVolume[2][2] = volume;
        engine.TimerGroupCapacity[2][2] = engine.TimerGroupAvailCapacity[2][2] = capacity;
        engine.TimerGroupLanes[2][2] = 1;
        engine.TimerGroupFilterFactor[2][2] = 1;
        engine.CycleLength = 60;
    }
};

} // namespace

TEST(SignalSteps, MovementsFindTheirPartners) {
    struct {
        int movement, opposing, beside;
    } const table[] = {{1, 2, 6},  {4, 3, 7},  {5, 6, 2}, {8, 7, 3},
                       {12, 0, 2}, {18, 0, 8}, {0, 0, 0}, {9, 0, 0}};
    for (const auto& row : table) {
        EXPECT_EQ(OpposingPartner(row.movement), row.opposing) << row.movement;
        EXPECT_EQ(ApproachPartner(row.movement), row.beside) << row.movement;
    }
    TestIntersection i;
    EXPECT_EQ(SignalizedEngine(*i).OverlapLeftPhase(14), 5);
    i->IsIntersectionGeometryInClockwiseOrientation = 1;
    EXPECT_EQ(SignalizedEngine(*i).OverlapLeftPhase(14), 1);
}

TEST(SignalSteps, AnOpposingRightTurnWithItsOwnLaneCountsUnlessTheLeftTurnIgnoresIt) {
    TestIntersection i;
    i.Volumes(6, 30, 400, 90);
    i.Lanes(6, 1, 1, 1);
    const auto opposing = [&] {
        SignalizedEngine engine(*i);
        engine.StartPeriod(1);
        return engine.OpposingMovements(5, 5);
    };
    EXPECT_FLOAT_EQ(opposing().flow, 490);
    EXPECT_FLOAT_EQ(opposing().approachFlow, 520);
    i->IntRightLaneInfluenceN[1][5] = "No";
    EXPECT_FLOAT_EQ(opposing().flow, 400);
}

TEST(SignalSteps, TimesWrapIntoTheCycle) {
    EXPECT_FLOAT_EQ(CycleRemainder(125.4f, 60), 5.4f);
    EXPECT_FLOAT_EQ(CycleRemainder(-5, 60), 55);
    EXPECT_FLOAT_EQ(CycleRemainder(-60, 60), 60);
    EXPECT_FLOAT_EQ(CycleRemainder(7, 0), 0);
}

TEST(SignalSteps, QueuesGrowAndClear) {
    EXPECT_FLOAT_EQ(QueuePiece(10, 0.5f, 30).queue, 0);
    EXPECT_FLOAT_EQ(QueuePiece(10, 0.5f, 30).clears, 20);
    EXPECT_FLOAT_EQ(QueuePiece(0, -0.2f, 40).queue, 8);
    EXPECT_FLOAT_EQ(QueuePiece(0, -0.2f, 40).clears, 40);
}

TEST(SignalSteps, PermittedLeftTurnsFollowTheGapsInTheOpposingFlow) {
    const SignalizedEngine engine(*TestIntersection());
    EXPECT_NEAR(engine.PermittedLeftSatFlow(1000), 572, 0.5); // 1000 e^(-1.25) / (1 - e^(-0.6944))
    EXPECT_NEAR(engine.PermittedLeftSatFlow(0), 1440, 0.1);   // 3600 / 2.5
    EXPECT_FLOAT_EQ(engine.PermittedLeftSatFlow(9000), 1);
}

TEST(SignalSteps, DetectionZonesAndKerbs) {
    TestIntersection i;
    // 0.9 (0.47 x 35 + 25.6) mi/h = 55.51 ft/s over 25 - 8 + 40 ft
    EXPECT_NEAR(SignalizedEngine(*i).DetectorHeadway(2, 2), 2 + 57 / 55.506, 1e-3);
    i->IntDetectorLengthN[1][2] = 1;
    EXPECT_FLOAT_EQ(SignalizedEngine(*i).DetectorHeadway(2, 2), 2);
    i->IntDetectorLengthN[1][2] = 0.5f;
    EXPECT_FLOAT_EQ(SignalizedEngine(*i).DetectorHeadway(2, 2), 0);

    i->IntBusStopRateN[1][2] = 10;
    // (2 - 14.4 x 10 / 3600) / 2
    EXPECT_NEAR(SignalizedEngine(*i).ParkingBusFactor(2, 2), 0.98, 1e-5);
    i->IntParkingManeuversN[1][2] = 20;
    EXPECT_NEAR(SignalizedEngine(*i).ParkingBusFactor(2, 2), 0.98, 1e-5);
    i->IntParkingPresenceN[1][2] = "Yes";
    // (2 - 0.1 - 18 x 20 / 3600) / 2
    EXPECT_NEAR(SignalizedEngine(*i).ParkingBusFactor(2, 2), 0.98 * 0.9, 1e-5);
    i->IntBusStopRateN[1][2] = 3000;
    EXPECT_NEAR(SignalizedEngine(*i).ParkingBusFactor(1, 2), 0.05 * 0.8, 1e-5);
    EXPECT_FLOAT_EQ(SignalizedEngine(*i).ParkingBusFactor(0, 2), 1);
}

TEST(SignalSteps, AStopCostsTimeByAPowerOfTheSpeed) {
    EXPECT_NEAR(SignalizedEngine(*TestIntersection()).StopLossTime(2), 0.8096, 1e-3);
}

TEST(SignalSteps, PedestriansAndBicyclesHoldUpRightTurns) {
    TestIntersection i;
    i.Volumes(2, 0, 300, 60);
    i->IntPedVolumeN[1][2] = 500;
    i->IntBikeVolumeN[1][2] = 90;
    const auto factor = [&] {
        SignalizedEngine engine(*i);
        engine.CycleLength = 60;
        engine.TimerDuration[2] = 34;
        engine.TimerIntergreen[2] = 4;
        return engine.RightPedBikeFactor(engine.MovementsOf(2));
    };
    // 1000 p/h while the light is green: 0.5; 180 bicycles/h: 180 / 2700 + 0.02
    const double bicycles = 180 / 2700.0 + 0.02;
    EXPECT_NEAR(factor(), 1 - (0.5 + bicycles - 0.5 * bicycles), 1e-5);
    i->IntReceivedLanesN[1][8] = 2; // not where movement 12 turns into
    EXPECT_NEAR(factor(), 1 - (0.5 + bicycles - 0.5 * bicycles), 1e-5);
    i->IntReceivedLanesN[1][4] = 2;
    EXPECT_NEAR(factor(), 1 - 0.6 * (0.5 + bicycles - 0.5 * bicycles), 1e-5);
    i->IntBikeVolumeN[1][2] = 0;
    i->IntPedVolumeN[1][2] = 750; // 1500 p/h: the second branch of the occupancy
    EXPECT_NEAR(factor(), 1 - 0.6 * 0.55, 1e-5);
}

TEST(SignalSteps, ArrivalsComeInBunches) {
    OneLaneGroup g(600, 900);
    const ArrivalHeadways a = g.engine.SetArrivalHeadways();
    EXPECT_NEAR(a.phi[2][2], 0.8607, 1e-4);
    EXPECT_NEAR(a.lambda[2][0], 0.8607 / 6 / 0.75, 1e-4);
    EXPECT_FLOAT_EQ(a.delta[2][0], 1.5f);
}

TEST(SignalSteps, RandomArrivalsAddDelayWhenTheLaneIsFull) {
    const OneLaneGroup g(1000, 1000);
    // 28.46 s
    EXPECT_NEAR(g.engine.IncrementalDelay(1000, 1, 0.5f, 1), 225 * std::sqrt(0.016), 1e-2);
    EXPECT_FLOAT_EQ(g.engine.IncrementalDelay(0, 1, 0.5f, 1), 0);
    // 2 s passage time: 0.07112 + 0.708 - 0.375 - 0.364 = 0.04012
    EXPECT_NEAR(g.engine.IncrementalDelayFactor(2, 0.4f), 0.04012, 1e-4);
    EXPECT_NEAR(g.engine.IncrementalDelayFactor(2, 0.75f), 0.04012 + 0.91976 * 0.25, 1e-4);
}

TEST(SignalSteps, AnInitialQueueDelaysThosewhoComeAfterIt) {
    struct {
        float volume, queue, final, delay;
    } const table[] = {{600, 10, 0, 2.667f}, {1000, 10, 35, 40}, {1000, 0, 25, 0}, {600, 0, 0, 0}};
    for (const auto& row : table) {
        OneLaneGroup g(row.volume, 900);
        g.engine.TimerGroupInitialQue[2][2] = row.queue;
        g.engine.DelayBehindQueues();
        EXPECT_NEAR(g.engine.TimerGroupFinalQue[2][2], row.final, 1e-3)
            << row.volume << " veh/h after " << row.queue;
        EXPECT_NEAR(g.engine.TimerGroupD3Delay[2][2], row.delay, 0.01)
            << row.volume << " veh/h after " << row.queue;
    }
}

TEST(SignalSteps, TurnsSpreadOverTheLanes) {
    // Two lanes, the outer one shared with 200 right turns that count 1.18 each: with flow in
    // proportion to capacity and the lanes far from dense, the shared lane carries x of 800 veh/h,
    // x / (800 - x) = 1 / 0.95 / (1 + 0.18 w 200 / x). The inner one may be open to left turns that
    // nobody makes.
    for (const int lanesOfLeftTurn : {1, 0}) {
        TestIntersection i;
        i.LeftWithThrough(2);
        i.Lanes(2, lanesOfLeftTurn, 2, 0);
        i.Volumes(2, 0, 600, 200);
        i->IntLaneUseFactorN[1][2] = 0.95f;
        SignalizedEngine engine(*i);
        engine.FormLaneGroups();
        engine.SetTimeToFirstBlockage();
        engine.SetPermittedSaturationFlows();
        const double merge = 2 * 400 / (3600 / 3.7) - 1, extra = 0.18 * (1 - merge * merge);
        const double x = (800 - 0.95 * extra * 200) / 1.95; // 0.95 (x + extra 200) = 800 - x
        EXPECT_NEAR(engine.TimerGroupVolume[2][3], x, 0.5) << lanesOfLeftTurn;
        EXPECT_NEAR(engine.TimerGroupVolume[2][2], 800 - x, 0.5) << lanesOfLeftTurn;
        EXPECT_NEAR(engine.TimerGroupSatFlow[2][3], 1900 / (1 + 0.18 * 200 / x), 0.5)
            << lanesOfLeftTurn;
    }
}

TEST(SignalSteps, TurnsInLanesOfTheirOwnDontChangeHowTheOthersSpread) {
    // 150 left turns share one of two lanes with 300 others. The other lane loses 9 % to those who
    // change lanes, and each left turn counts 1.05: x + 0.05 w 150 = (450 - x) / 0.91.
    const struct {
        float rights;
        int lanes;
    } beside[] = {{30, 2}, {1000, 1}};
    for (const auto& turns : beside) {
        TestIntersection i;
        i.LeftWithThrough(2, "Split");
        i.Lanes(2, 0, 2, turns.lanes);
        i.Volumes(2, 150, 300, turns.rights);
        SignalizedEngine engine(*i);
        engine.FormLaneGroups();
        engine.SharedLaneFlows(engine.MovementsOf(2), 30, 0, 500, 500, 11);
        const double merge = (450 + turns.rights) / (3600 / 3.7) - 1;
        const double extra = 0.05 * (1 - merge * merge);
        EXPECT_NEAR(engine.TimerGroupVolume[2][1], (450 - 0.91 * extra * 150) / 1.91, 0.5)
            << turns.rights;
    }
}

#include "PonTWSCPedestrians.h"
#include "SmallTown.h"
#include <gtest/gtest.h>

TEST(TwoWayStopPedestrians, WaitForGapsAndForMotoristsWhoYield) {
    // Length 24 ft at 3.5 ft/s and 3 s to start take 9.857 s. With 600 veh/h in two lanes a lane is
    // blocked with 1 - e^(-0.8214) = 0.5602, one of the two with 0.8066; the gap takes (e^1.6429
    // - 2.6429) x 6 = 15.16 s.
    const struct {
        TWSCPedCrossingInput in;
        double headway, blocked, delayed, waiting, delay;
        char los;
    } cases[] = {
        {{.vehicles = 600, .lanes = 2, .walkSpeed = 3.5, .clearanceTime = 3, .length = 24},
         9.857,
         0.5602,
         0.8066,
         18.80,
         15.16,
         'C'},
        // One vehicle event after 6 s, in which 0.7199^2 - 0.4398^2 = 0.3248 yield: 6 x 0.3248 +
        // (0.8066 - 0.3248) x 18.80
        {{.vehicles = 600,
          .yieldRate = 50,
          .lanes = 2,
          .walkSpeed = 3.5,
          .clearanceTime = 3,
          .length = 24},
         9.857,
         0.5602,
         0.8066,
         18.80,
         11.01,
         'C'},
        // Five lanes, so the vehicles come every 30 s: 0.86^5 - 0.72^5 = 0.2769 after 15 s, and
        // (0.8066 - 0.2769) x 18.80
        {{.vehicles = 600,
          .yieldRate = 50,
          .lanes = 5,
          .walkSpeed = 3.5,
          .clearanceTime = 3,
          .length = 24},
         9.857,
         0.2800,
         0.8066,
         18.80,
         14.11,
         'C'},
        {{.lanes = 2, .walkSpeed = 3.5, .clearanceTime = 3, .length = 24}, 9.857, 0, 0, 0, 0, 'A'},
        {{.vehicles = 600, .lanes = 2, .clearanceTime = 3, .length = 24}, 0, 0, 0, 0, 0, 'A'},
    };
    for (const auto& c : cases) {
        const TWSCPedCrossing crossing = TWSCPedCrossingDelay(c.in);
        EXPECT_NEAR(crossing.CritialHeadway, c.headway, 0.001);
        EXPECT_NEAR(crossing.ProbBlockedLane, c.blocked, 0.0002);
        EXPECT_NEAR(crossing.ProbDelayedCrossing, c.delayed, 0.0002);
        EXPECT_NEAR(crossing.DelayForAdqGap, c.waiting, 0.01);
        EXPECT_NEAR(crossing.AvgPedDelay, c.delay, 0.02);
        EXPECT_EQ(TWSCPedLOS(crossing.AvgPedDelay), c.los);
    }
    EXPECT_EQ(TWSCPedLOS(-1), 'F');
    EXPECT_EQ(TWSCPedLOS(45.1), 'F');
}

TEST(TwoWayStopPedestrians, AreLetAcrossABusyStreetLongBeforeThereIsAGap) {
    const auto wait = [](int lanes, int yieldRate) {
        return TWSCPedCrossingDelay({.vehicles = 2000,
                                     .yieldRate = yieldRate,
                                     .lanes = lanes,
                                     .walkSpeed = 3.5,
                                     .clearanceTime = 3,
                                     .length = 15 * lanes})
            .AvgPedDelay;
    };
    // A lane is blocked with 0.939, so 0.5305^4 = 0.0792 are let across each 7.2 s:
    // 7.2 x (1 / 0.0792 - 0.5)
    EXPECT_NEAR(wait(4, 50), 87.3, 0.2);
    for (int lanes = 1; lanes <= 8; ++lanes) {
        for (int yieldRate = 1; yieldRate <= 100; ++yieldRate)
            EXPECT_LE(wait(lanes, yieldRate), wait(lanes, yieldRate - 1)) << lanes << " lanes";
        EXPECT_NEAR(wait(lanes, 100), lanes * 0.9, 0.1) << "half a headway";
    }
}

TEST(TwoWayStopPedestrians, CrossTheStreetAsItIsDrawnUntilTheUserSaysOtherwise) {
    struct DrawnTown : TCNetwork {
        std::optional<DrawnCrossing> MeasureCrossing(int, int) override { return crossing; }
        DrawnCrossing crossing{.medianWidth = 0,
                               .wholeLength = 39.6,
                               .nearLength = 14,
                               .farLength = 13,
                               .farThroughLanes = 3};
    } net;
    MakeSmallTown(net); // node 5: 480 veh/h eastbound and 450 westbound, a lane each
    TCApproach& eastbound = *net.GetApprch(5, 4);
    const TWSCPedestrians older(eastbound, kHcm2010), newer(eastbound, kHcm6th);
    using enum TWSCCrosswalk;

    older.PerformAnalysis();
    EXPECT_EQ(eastbound.iHCM2010TWSCMainCrossWalkLength, 40);
    EXPECT_EQ(eastbound.iHCM2010TWSCMainCrosswalkThroughLanesCrossed, 2);
    EXPECT_EQ(eastbound.iHCM2010TWSCMainCrosswalkVehicularVolumeCrossed, 930);

    eastbound.GetLaneGroup(LN_THRU)->growthFactor = 150;
    EXPECT_EQ(older.GetVehicularVolumeCrossed(Main), 720 + 450);

    net.crossing.wholeLength = 1e6; // at a node that has strayed
    older.PerformAnalysis();
    EXPECT_EQ(eastbound.mTWSCPedResults[kHcm2010.index].ApproachLOS, 'F');

    older.SetCrossWalkLength(Main, 50);
    newer.SetYieldRate(Main, 25);
    net.crossing.wholeLength = 45;
    EXPECT_EQ(older.GetCrossWalkLength(Main), 50);
    EXPECT_EQ(older.GetCrossWalkLength(Main, true), 45);
    EXPECT_EQ(newer.GetYieldRate(Main), 25);
    newer.SetCrossWalkLength(Main, 0); // emptied, so it is measured again
    net.crossing.wholeLength = 47;
    EXPECT_EQ(newer.GetCrossWalkLength(Main), 47);

    net.crossing.medianWidth = 10;
    newer.SetPedestrianVolume(Additional, 60); // the first thing entered once there is a median
    EXPECT_EQ(newer.GetPedestrianVolume(Additional), 60);
    EXPECT_EQ(newer.GetYieldRate(Main), 25) << "who walks there has not changed";
    EXPECT_EQ(older.GetCrossWalkLength(Main), 50) << "the other edition looks for itself";
    EXPECT_TRUE(older.GetMedianPresent());
    EXPECT_EQ(older.GetCrossWalkLength(Main), 14);
    EXPECT_EQ(newer.GetThroughLanesCrossed(Additional), 3);
    EXPECT_EQ(newer.GetVehicularVolumeCrossed(Additional), 450);
    const TWSCPedResults& results = eastbound.mTWSCPedResults[1];
    EXPECT_FLOAT_EQ(results.ApproachDelay,
                    results.crossings[0].AvgPedDelay + results.crossings[1].AvgPedDelay);
}

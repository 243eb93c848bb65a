#include "RoundaboutCalc.h"
#include "Town.h"

namespace {

template <class E> RoundaboutCalc<E> Analysed(Town& town) {
    RoundaboutCalc<E> circle(town.net.Drawn().Terrain());
    EXPECT_TRUE(circle.SetRoundaboutNode(1));
    circle.CalculateLegs();
    return circle;
}

void LayTwoLaneRoundabout(Town& town) {
    town.Change([&] {
        town.build.Roundabout(1, 0, 0, 2, 50, 82);
        town.Crossroads();
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            town.build.Leg(1, leg, {0, 100, true}, {2, 300}, {0, 50, true});
        ForEachApproach(town.Node(), [](TCApproach& leg) { leg.mRoundaboutMaxExitLaneId = 1; });
        town.Traffic(100, 0);
    });
}

} // namespace

TEST(Roundabout, PublishedSingleLaneInFeetAndMetres) {
    Town town;
    LayPublishedRoundabout(town);
    for (const int leg : {NB, SB, EB, WB}) // the sheets have no cell for these
        town.Group(leg, LN_THRU).mLaneGroupConflictPeds = 300;
    for (const bool metric : {false, true}) {
        if (metric) town.net.convertUnits(true);
        const auto circle = Analysed<Hcm6th>(town);
        // The manual rounds flows and factors on its way.
        for (const auto& [leg, capacity] : {std::pair{NB, 597}, {SB, 618}, {EB, 824}, {WB, 694}})
            EXPECT_NEAR(circle.mRoundaboutLegs[leg].mRoundaboutLanes[RB_LEFT_LANE].mVehCapacity,
                        capacity, 1.1)
                << leg;
        EXPECT_NEAR(circle.mRoundaboutLegs[WB].mRoundaboutLanes[RB_BYPASS_LANE].mVehCapacity, 851,
                    0.5);
        EXPECT_EQ(circle.mRoundaboutLegs[SB].mRoundaboutLanes[RB_BYPASS_LANE].mLegLaneLOS, "A");
        EXPECT_NEAR(
            circle.mRoundaboutLegs[NB].mRoundaboutLanes[RB_LEFT_LANE].mLane95PercentileQueue, 5.7,
            0.05);
        EXPECT_NEAR(circle.mRoundaboutDelay, 17.5, 0.05);
        EXPECT_EQ(circle.mRoundaboutLOS, "C");
    }
}

TEST(Roundabout, PublishedSingleLaneOf2010) {
    Town town;
    LayPublishedRoundabout(town);
    const auto circle = Analysed<Hcm2010>(town);
    for (const auto& [leg, capacity] : {std::pair{NB, 497}, {SB, 514}, {EB, 680}, {WB, 576}})
        EXPECT_NEAR(circle.mRoundaboutLegs[leg].mRoundaboutLanes[RB_LEFT_LANE].mVehCapacity,
                    capacity, 1.1)
            << leg;
    EXPECT_NEAR(circle.mRoundaboutLegs[WB].mRoundaboutLanes[RB_BYPASS_LANE].mVehCapacity, 704, 1);
    EXPECT_NEAR(circle.mRoundaboutDelay, 34.9, 0.15);
}

TEST(Roundabout, TwoLaneEntriesDivideTheirTraffic) {
    using Movement = NetworkBuilder::Movement;
    struct Case {
        Movement left, through, right;
        RoundaboutMoves leftLane, rightLane;
        int leftFlow;
    };
    const Case cases[] = {
        {{0, 100, true}, {2, 330}, {0, 70, true}, rmLT, rmTR, 235},  // 47 %
        {{0, 410, true}, {2, 330}, {0, 70, true}, rmL, rmTR, 410},   // as good as a left-turn lane
        {{0, 100, true}, {2, 130}, {0, 270, true}, rmLT, rmR, 230},  // or one for right turns
        {{1, 200}, {1, 500}, {0, 0}, rmL, rmTR, 200},                // completed
        {{1, 400, true}, {1, 130}, {0, 70, true}, rmL, rmLTR, 318},  // 53 %
        {{0, 100, true}, {1, 130}, {1, 270, true}, rmLTR, rmR, 235}, // 47 %
    };
    Town town;
    LayTwoLaneRoundabout(town);
    for (const Case& c : cases) {
        town.Change([&] { town.build.Leg(1, "NB", c.left, c.through, c.right); });
        const auto lanes = Analysed<Hcm6th>(town).mRoundaboutLegs[NB].mRoundaboutLanes;
        EXPECT_EQ(std::pair(lanes[RB_LEFT_LANE].mAssumedMoves, lanes[RB_RIGHT_LANE].mAssumedMoves),
                  std::pair(c.leftLane, c.rightLane));
        EXPECT_EQ(lanes[RB_LEFT_LANE].mPasCarFlowRate, c.leftFlow);
        EXPECT_EQ(lanes[RB_RIGHT_LANE].mPasCarFlowRate,
                  c.left.volume + c.through.volume + c.right.volume - c.leftFlow);
    }
}

TEST(Roundabout, HeadwaysOfEachEditionAndOfTheUser) {
    Town town;
    LayTwoLaneRoundabout(town);
    town.Change([&] {
        town.Group(EB, LN_RIGHT_TURN).mLaneGroupConflictPeds = 60;
        town.Leg(SB).mHCM2010RoundaboutCriticalHeadwayLeft = -393;
        town.Leg(SB).mHCM6thRoundaboutFollowUpHeadwayRight = 3000;
    });
    const auto of2010 = Analysed<Hcm2010>(town);
    const auto of6th = Analysed<Hcm6th>(town);
    const auto capacity = [](const auto& circle, int leg, int lane) {
        return circle.mRoundaboutLegs[leg].mRoundaboutLanes[lane].mPasCarCapacity;
    };
    // 500 cars pass every entry.
    EXPECT_NEAR(capacity(of2010, NB, RB_LEFT_LANE), 1130 * std::exp(-0.00075 * 500), 0.1);
    EXPECT_NEAR(capacity(of2010, NB, RB_RIGHT_LANE), 1130 * std::exp(-0.0007 * 500), 0.1);
    EXPECT_NEAR(capacity(of6th, NB, RB_LEFT_LANE), 1350 * std::exp(-0.00092 * 500), 0.2);
    EXPECT_NEAR(capacity(of6th, NB, RB_RIGHT_LANE), 1420 * std::exp(-0.00085 * 500), 0.2);
    EXPECT_NEAR(of6th.mRoundaboutLegs[NB].mPedCapacityAdjustment, 1 - 0.6 * (1 - 1058.0 / 1130),
                1e-6);
    EXPECT_EQ(OverridableRaw(of2010.GetRoundaboutCriticalHeadway(SB, RB_LEFT_LANE)),
              OverridableRaw(MakeOverridden(3900)));
    EXPECT_NEAR(capacity(of6th, SB, RB_RIGHT_LANE), 1200 * std::exp(-2.828 / 3600 * 500), 0.1);
}

// Its lanes are entered at the next intersection.
TEST(Roundabout, LanesKeepTheArrowTowardsAStreetThatHasNoLanesYet) {
    Town town;
    town.Change([&] {
        town.build.Roundabout(1, 0, 0, 2, 50, 82);
        town.build.Stop(2, 900, 0);
        const std::pair<int, PointInfo> ends[] = {
            {11, {0, -900}}, {12, {0, 900}}, {13, {-900, 0}}, {14, {1800, 0}}, {22, {900, 900}}};
        for (const auto& [id, at] : ends) town.build.External(id, at.x, at.y);
        town.build.Street("Main Street", 30, {11, 1, 12});
        town.build.Street("Oak Street", 30, {13, 1, 2, 14});
        town.build.Street("Elm Lane", 30, {2, 22});
        town.build.Connect();
        town.build.Leg(1, "EB", {0, 60, true}, {1, 420}, {1, 100});
        town.build.Leg(1, "NB", {0, 0, true}, {1, 200}, {0, 0, true});
    });
    const auto circle = Analysed<Hcm6th>(town);
    const auto& lanes = circle.mRoundaboutLegs[EB].mRoundaboutLanes;
    EXPECT_EQ(lanes[RB_LEFT_LANE].mDesignatedMoves, rmLT);
    EXPECT_EQ(lanes[RB_RIGHT_LANE].mDesignatedMoves, rmR);
}

TEST(Roundabout, MorePedestriansNeverLetAnybodyWaitLess) {
    for (const int lanes : {1, 2}) {
        Town town;
        LayTwoLaneRoundabout(town);
        double before = 0;
        for (const int pedestrians : {0, 100, 800, 1700, 1750, 3300, 5000}) {
            town.Change([&] {
                for (const char* leg : {"NB", "SB", "EB", "WB"})
                    town.build.Leg(1, leg, {0, 100, true}, {lanes, 300}, {0, 50, true});
                ForEachLaneGroup(town.Node(), [&](TCLaneGroup& group) {
                    group.mLaneGroupConflictPeds = static_cast<int16_t>(pedestrians);
                });
            });
            const double delay = Analysed<Hcm6th>(town).mRoundaboutDelay;
            EXPECT_GE(delay, before) << pedestrians << " an hour, lanes: " << lanes;
            before = delay;
        }
    }
}

// The street to the right has become a one-way street towards the roundabout.
TEST(Roundabout, ABypassToAStreetThatNobodyLeavesByIsInNobodysWay) {
    Town town;
    LayPublishedRoundabout(town);
    town.Change([&] {
        ForEachLaneGroup(town.Node(), [](TCLaneGroup& group) {
            if (group.mDestinationApproachId == SB)
                group.mLaneGroupLanesNumber = group.mLaneGroupVolume = 0;
        });
        TCNode& end = town.Node(12);
        ForEachApproach(end, [](TCApproach& leg) { leg.mInputApproachLanesNumberPlus1 = 0 + 1; });
    });
    const auto circle = Analysed<Hcm6th>(town);
    EXPECT_GT(circle.mRoundaboutDelay, 0);
    EXPECT_EQ(circle.mRoundaboutLegs[WB].mRoundaboutLanes[RB_BYPASS_LANE].mVehFlowRate, 0);
}

TEST(Roundabout, LegsThatTheMethodDoesNotFit) {
    Town town;
    LayTwoLaneRoundabout(town);
    town.Change([&] {
        town.build.Leg(1, "NB", {1, 100}, {2, 300}, {0, 50, true});
        town.build.Leg(1, "SB", {0, 100, true}, {1, 300}, {0, 50, true});
    });
    auto circle = Analysed<Hcm6th>(town);
    EXPECT_EQ(circle.mRoundaboutLegs[NB].mApproachLOS, "-");
    EXPECT_EQ(circle.mRoundaboutLegs[SB].mApproachLOS, "A");
    EXPECT_EQ(circle.CalculateLegFlows(NB), "NB approach has more than 2 lanes");
    EXPECT_EQ(circle.IsValidHCM6thRoundabout(), "Invalid HCM6th Roundabout");
    EXPECT_THAT([&] { circle.GetRoundaboutCriticalHeadway(SB, RB_RIGHT_LANE); },
                testing::ThrowsMessage<TPonError>(
                    testing::HasSubstr("Invalid roundabout lane configuration.")));
    EXPECT_FALSE(circle.SetRoundaboutNode(11));
    EXPECT_THAT(circle.Analyse(1), testing::HasSubstr("limited to a maximum of 2 lanes"));
    EXPECT_EQ(circle.mRoundaboutLegs[SB].mApproachLOS, "-");
}

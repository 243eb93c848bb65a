#include "UnsigAnalysis.h"
#include "Town.h"

TEST(Hcm2000TwoWay, PublishedTee) {
    Town town;
    LayPublishedTee(town, 250, 150);
    PerformUnsigCalc(town.Stop());
    EXPECT_EQ(town.Stop().UNS_IntType, u2WayEW);
    EXPECT_NEAR(town.Group(WB, LN_LEFT_TURN).UNS_cM, 1227, 0.5);
    EXPECT_NEAR(town.Group(NB, LN_RIGHT_TURN).UNS_cM, 750, 0.5);
    EXPECT_NEAR(town.Group(NB, LN_LEFT_TURN).UNS_cM, 274, 0.5);
    EXPECT_NEAR(town.Leg(NB).UNS_cSH[1], 523, 0.5);
    EXPECT_NEAR(town.Group(WB, LN_LEFT_TURN).UNS_Delay, 8.3, 0.05);
    EXPECT_NEAR(town.Group(NB, LN_RIGHT_TURN).UNS_Delay, 14.9, 0.05);
    EXPECT_NEAR(town.Leg(NB).UNS_Queue[1], 1.3, 0.05);
    EXPECT_NEAR(GetUnsigMaxVC(town.Stop()), 160 / 523.0, 0.001);
    EXPECT_EQ(OverridableValue(town.Group(NB, LN_LEFT_TURN).FTC), 65);

    town.Group(NB, LN_RIGHT_TURN).FTC = MakeOverridden(50);
    PerformUnsigCalc(town.Stop());
    // 270 e^-0.375 / (1 - e^-0.25425)
    EXPECT_NEAR(town.Group(NB, LN_RIGHT_TURN).UNS_cM, 826.5, 0.1);
}

// Through traffic behind a left turn: 1 - p0* = (150 / 1227) / (1 - 300 / 1700) of it waits 8.34 s.
TEST(Hcm2000TwoWay, LeftTurnHoldsUpItsSharedLane) {
    Town town;
    LayPublishedTee(town, 250, 150);
    town.Change([&] { town.build.Leg(1, "WB", {0, 150, true}, {1, 300}, {}); });
    PerformUnsigCalc(town.Stop());
    EXPECT_NEAR(town.Leg(WB).mUnsigApproachDelay, (150 * 8.342 + 300 * 0.1484 * 8.342) / 450,
                0.005);
    EXPECT_NEAR(town.Group(WB, LN_THRU).UNS_Delay, 0.1484 * 8.342, 0.005);
}

// A median holds one vehicle, and signals stand on both sides: between their platoons many gaps are
// left, but none on both halves of the street for all who cross at once.
TEST(Hcm2000TwoWay, MoreTrafficOnTheMainStreetIsNeverEasierToCross) {
    double before = 0;
    for (int volume = 300; volume <= 1300; volume += 20) {
        Town town;
        town.Change([&] {
            NetworkBuilder& build = town.build;
            build.Stop(1, 0, 0);
            build.External(21, -1500, 0);
            build.External(31, 1500, 0);
            for (const auto& [node, x] : {std::pair{2, -300}, {3, 300}}) build.Signal(node, x, 0);
            build.Street("Oak Street", 30, {21, 2, 1, 3, 31});
            for (const auto& [node, x] : {std::pair{1, 0}, {2, -300}, {3, 300}}) {
                build.External(100 + node, x, -900);
                build.External(200 + node, x, 900);
                build.Street("Street " + std::to_string(node), 30, {100 + node, node, 200 + node});
            }
            build.Connect();
            for (const int node : {1, 2, 3}) {
                for (const char* leg : {"EB", "WB"})
                    build.Leg(node, leg, {1, node == 1 ? 20 : 0}, {1, volume}, {0, 0});
                for (const char* leg : {"NB", "SB"})
                    build.Leg(node, leg, {0, 0}, {1, node == 1 ? 25 : 100}, {0, 0});
                if (node == 1) continue;
                town.Node(node).Plan()->mTimePlanMainStreetOrientation = 1;
                build.Timing(node, PRETIMED_CONTROLLER_TYPE, 0,
                             {{2, 50}, {4, 30}, {6, 50}, {8, 30}});
            }
            town.Signs({NB, SB});
            for (const int leg : {EB, WB}) town.Leg(leg).FMedianWidth = MakeOverridden(30);
            town.Traffic(100, 2);
        });
        PerformUnsigCalc(town.Stop());
        const double delay = town.Leg(SB).mUnsigApproachDelay;
        EXPECT_GE(delay, before - 1) << volume;
        before = delay;
    }
}

// Beside a short lane for right turns, a vehicle more or less in either stream changes little, and
// where one of them is empty they share one lane.
TEST(Hcm2000TwoWay, AShortRightTurnLaneHasNoCliffs) {
    struct Figures {
        double capacity, delay;
    };
    const auto figures = [](int left, int through, int right, int bay) {
        Town town;
        town.Change([&] {
            town.build.Stop(1, 0, 0);
            town.Crossroads();
            town.Signs({NB, SB});
            for (const char* leg : {"EB", "WB"})
                town.build.Leg(1, leg, {1, 60}, {1, 400}, {0, 30, true});
            town.build.Leg(1, "SB", {0, 20, true}, {1, 40}, {0, 20, true});
            town.build.Leg(1, "NB", {0, left, true}, {1, through}, {bay > 0, right, bay == 0});
            town.build.Bays(1, "NB", 0, bay);
            town.Traffic(100, 2);
        });
        PerformUnsigCalc(town.Stop());
        return Figures{town.Leg(NB).UNS_cSH[1], town.Leg(NB).mUnsigApproachDelay};
    };
    for (const int bay : {25, 75, 300}) {
        EXPECT_EQ(figures(70, 60, 0, bay).delay, figures(70, 60, 0, 0).delay);
        EXPECT_EQ(figures(0, 0, 80, bay).delay, figures(0, 0, 80, 0).delay);
        EXPECT_NEAR(figures(70, 60, 1, bay).delay, figures(70, 60, 0, bay).delay, 1);
        EXPECT_NEAR(figures(1, 0, 80, bay).delay, figures(0, 0, 80, bay).delay, 1);
        EXPECT_LE(figures(70, 60, 50, bay).delay, figures(70, 60, 50, 0).delay);
    }
}

// Two stages, flares, pedestrians and grades at once, worked out by hand; the same with either
// street as the major one.
TEST(Hcm2000TwoWay, FourLegsWithEverything) {
    for (const auto& [major1, major2, minor1, minor2] :
         {std::array{EB, WB, NB, SB}, std::array{NB, SB, WB, EB}}) {
        Town town;
        town.Change([&] {
            town.build.Stop(1, 0, 0);
            town.Crossroads();
            town.Signs({minor1, minor2});
            town.build.Leg(1, kApproachNames[major1], {1, 33}, {2, 250}, {0, 50, true});
            town.build.Leg(1, kApproachNames[major2], {1, 66}, {2, 300}, {0, 100, true});
            town.build.Leg(1, kApproachNames[minor1], {0, 44, true}, {1, 132}, {1, 55});
            town.build.Leg(1, kApproachNames[minor2], {0, 11, true}, {1, 110}, {1, 28});
            town.build.Bays(1, kApproachNames[minor1], 0, 25);
            town.build.Bays(1, kApproachNames[minor2], 0, 50);
            town.Traffic(100, 10);
            town.Group(minor1, LN_LEFT_TURN).mHeavyVehicles = 4;
            town.Group(minor2, LN_RIGHT_TURN).mHeavyVehicles = 20;
            town.Leg(minor1).mGrade = 3;
            town.Leg(minor2).mGrade = -2;
            town.Leg(major1).FMedianWidth = MakeOverridden(60);
            for (const auto& [leg, pedestrians] :
                 {std::pair{minor2, 20}, {minor1, 35}, {major1, 50}, {major2, 10}})
                town.Group(leg, LN_RIGHT_TURN).mLaneGroupConflictPeds =
                    static_cast<int16_t>(pedestrians);
            // The sheets have no cell for these.
            town.Group(minor1, LN_THRU).mLaneGroupConflictPeds = 300;
            town.net.mPedSpeed = 4;
        });
        PerformUnsigCalc(town.Stop());
        EXPECT_EQ(town.Stop().UNS_IntType, major1 == EB ? u2WayEW : u2WayNS);
        const std::tuple<int, int, double> capacities[] = {
            {major1, LN_LEFT_TURN, 1081.18}, {major2, LN_LEFT_TURN, 1102.01},
            {minor1, LN_LEFT_TURN, 348.34},  {minor1, LN_THRU, 378.18},
            {minor1, LN_RIGHT_TURN, 690.91}, {minor2, LN_LEFT_TURN, 308.14},
            {minor2, LN_THRU, 383.59},       {minor2, LN_RIGHT_TURN, 702.20}};
        for (const auto& [leg, movement, capacity] : capacities)
            EXPECT_NEAR(town.Group(leg, movement).UNS_cM, capacity, 0.01)
                << MovementName(leg, movement);
        EXPECT_NEAR(town.Leg(minor1).UNS_cSH[1], 451.10, 0.01); // half of the flare that it needs
        EXPECT_NEAR(town.Leg(minor2).mUnsigApproachDelay, 17.448, 0.001); // as good as two lanes
        EXPECT_NEAR(town.Stop().mNodeDelay, 7.042, 0.001);
    }
}

TEST(Hcm2000TwoWay, PlatoonsOfANearSignalLeaveGapsBetweenThem) {
    Town town;
    LayBehindSignal(town, OT_UNSIG);
    town.Change([&] { town.Group(EB, LN_THRU, 2).mSatFlowRateProt = MakeOverridden(3600); });
    PerformUnsigCalc(town.Stop());
    const TSLaneGroup &left = town.Group(WB, LN_LEFT_TURN), &crossing = town.Group(SB, LN_THRU);
    EXPECT_EQ(town.Leg(EB).UNS_Dist, 600);
    // 41 s of green, a queue that takes 24.8 s, 13.7 s of travel
    EXPECT_NEAR(left.UNS_px[0], 0.6653, 0.0001);
    EXPECT_NEAR(left.UNS_Vcu[0], (1400 - 3000 * (1 - left.UNS_px[0])) / left.UNS_px[0], 0.01);
    EXPECT_THAT(crossing.UNS_px.items, testing::ElementsAre(left.UNS_px[0], 1, left.UNS_px[0]));
    EXPECT_EQ(town.Group(EB, LN_LEFT_TURN).UNS_px[0], 1);

    town.Change([&] { town.Leg(EB).mInputApproachLinkDistance = MakeOverridden(1320 - 350); });
    PerformUnsigCalc(town.Stop());
    EXPECT_EQ(left.UNS_px[0], 1);
}

// Worked with a separate model that goes through the 64 combinations one by one.
TEST(Hcm2000AllWay, LegsOfOneAndTwoLanes) {
    Town town;
    town.Change([&] {
        town.build.Stop(1, 0, 0);
        town.Crossroads();
        town.Signs({NB, SB, EB, WB});
        town.build.Leg(1, "NB", {1, 70}, {1, 160}, {0, 45, true});
        town.build.Leg(1, "SB", {0, 35, true}, {1, 120}, {0, 25, true});
        town.build.Leg(1, "EB", {0, 40, true}, {2, 280}, {0, 90, true});
        town.build.Leg(1, "WB", {0, 55, true}, {1, 210}, {0, 30, true});
        town.Traffic(100, 5);
    });
    PerformUnsigCalc(town.Stop());
    EXPECT_EQ(town.Stop().UNS_IntType, uAllWay);
    struct Lane {
        int leg, lane;
        double headway, capacity, delay;
    };
    const Lane lanes[] = {{NB, 1, 7.7080, 424.91, 10.862}, {NB, 2, 7.0416, 466.30, 13.476},
                          {SB, 1, 7.3634, 446.48, 14.591}, {EB, 1, 6.9105, 493.53, 12.315},
                          {EB, 2, 6.5187, 525.74, 12.892}, {WB, 1, 6.8995, 498.25, 18.496}};
    for (const Lane& expected : lanes) {
        const TSApproach& leg = town.Leg(expected.leg);
        EXPECT_NEAR(leg.UNS_hDFinal[expected.lane], expected.headway, 0.0001);
        EXPECT_NEAR(leg.UNS_Capacity[expected.lane], expected.capacity, 0.01);
        EXPECT_NEAR(leg.mUnsigLaneDelay[expected.lane], expected.delay, 0.001);
    }
    EXPECT_NEAR(town.Stop().mNodeDelay, 14.472, 0.001);
}

// A lane that is alone has the headway of the first case of its geometry group.
TEST(Hcm2000AllWay, GeometryGroups) {
    struct Case {
        int own, opposing, crossing;
        double headway;
    };
    for (const Case& c : {Case{1, 1, 2, 3.9}, {1, 2, 1, 4.0}, {1, 2, 2, 4.5}, {2, 1, 1, 4.5}}) {
        Town town;
        town.Change([&] {
            town.build.Stop(1, 0, 0);
            town.Crossroads();
            town.Signs({NB, SB, EB, WB});
            town.build.Leg(1, "NB", {}, {c.own, 200}, {});
            town.build.Leg(1, "SB", {}, {c.opposing, 0}, {});
            for (const char* leg : {"EB", "WB"}) town.build.Leg(1, leg, {}, {c.crossing, 0}, {});
            town.Traffic(100, 10);
        });
        PerformUnsigCalc(town.Stop());
        EXPECT_NEAR(town.Leg(NB).UNS_hDFinal[1], c.headway + 0.17, 1e-9);
    }
}

TEST(Hcm2000Roundabout, FlowsInFrontOfEachEntryAndBothBounds) {
    Town town;
    LayPublishedRoundabout(town);
    town.Change([&] { town.Traffic(100, 0); });
    PerformUnsigCalc(town.Stop());
    EXPECT_EQ(town.Leg(NB).UNS_VolCrossing, 280 + 190 + 50 + 175 + 20 + 20);
    EXPECT_EQ(town.Leg(WB).UNS_VolTotal, 20 + 110 + 395); // without the bypass
    EXPECT_NEAR(town.Leg(NB).UNS_cSH[1], 772.6, 0.1);     // 735 e^-0.83708 / (1 - e^-0.53083)
    EXPECT_NEAR(town.Leg(NB).UNS_Vc[2], 395 / 612.8, 0.0005);
    EXPECT_EQ(GetUnsigMaxVC(town.Stop()), town.Leg(EB).UNS_Vc[1]);
}

// Northbound 885 vehicles an hour come, 941 in the busiest quarter of an hour, and 497 get in.
TEST(Hcm2000Roundabout, OnlyAFullEntryHasMoreThanTheUsualDelay) {
    Town town;
    LayPublishedRoundabout(town);
    const auto measures = [&](int leg) {
        TMOEReportInfo info;
        town.Group(leg, LN_THRU).UpdateMoeReportInfo(info, false, true);
        return info;
    };
    PerformUnsigCalc(town.Stop());
    EXPECT_EQ(measures(NB).delayPerc, 5.0 * measures(NB).unVolume);
    EXPECT_EQ(measures(NB).unservedVehs, 0);
    town.Group(NB, LN_THRU).SetData(700, itVolume);
    PerformUnsigCalc(town.Stop());
    const TMOEReportInfo full = measures(NB);
    const double c = 497, x = 885 / 0.94 / c;
    const double delay =
        3600 / c + 225 * (x - 1 + std::sqrt((x - 1) * (x - 1) + 3600 / c * x / 112.5)) + 5;
    EXPECT_NEAR(full.delayPerc / full.unVolume, delay, 0.01 * delay);
    EXPECT_NEAR(full.unservedVehs / full.unVolume, 1 - 1 / x, 0.005);
    EXPECT_EQ(measures(SB).delayPerc, 5.0 * measures(SB).unVolume);
}

TEST(Hcm2000Stops, WhoGetsNoTurnIsCountedAsUnserved) {
    Town town;
    const auto unserved = [&](int leg, int movement) {
        PerformUnsigCalc(town.Stop());
        TMOEReportInfo info;
        town.Group(leg, movement).UpdateMoeReportInfo(info, false, true);
        return info.unservedVehs;
    };
    LayPublishedTee(town, 250, 150);
    EXPECT_EQ(unserved(NB, LN_LEFT_TURN), 0);
    town.Change([&] { town.build.Leg(1, "NB", {1, 200}, {}, {0, 400, true}); });
    EXPECT_NEAR(unserved(NB, LN_LEFT_TURN), 600 - 600 / (200 / 274.0 + 400 / 750.0), 1);
    LayPublishedAllWayTee(town, 100, 0);
    EXPECT_EQ(unserved(WB, LN_THRU), 0);
    town.Change([&] { town.build.Leg(1, "WB", {}, {1, 900}, {}); });
    EXPECT_NEAR(unserved(WB, LN_THRU), 900 - 900 / town.Leg(WB).UNS_Vc[1], 1);
}

TEST(Hcm2000, WhereStreetsOnlyMergeAndNobodyHasASignNobodyWaits) {
    Town town;
    town.Change([&] {
        town.build.Stop(1, 0, 0);
        town.Tee(NB);
        town.Signs({});
        town.build.Leg(1, "EB", {}, {1, 830}, {});
    });
    const auto lacksDelay = [&](int left, int right) {
        town.Change([&] { town.build.Leg(1, "NB", {1, left}, {}, {0, right, true}); });
        PerformUnsigCalc(town.Stop());
        EXPECT_EQ(town.Stop().UNS_IntType, uInvalidSign);
        TMOEReportInfo measures;
        town.Group(EB, LN_THRU).UpdateMoeReportInfo(measures, false, true);
        return measures.lacksDelay;
    };
    EXPECT_FALSE(lacksDelay(0, 310));
    EXPECT_TRUE(lacksDelay(20, 290)); // to the left across the others
}

TEST(Hcm2000, NodesThatNoMethodFitsKeepNoResults) {
    Town town;
    const auto kindAfter = [&](auto edit) {
        LayPublishedTee(town, 250, 150);
        PerformUnsigCalc(town.Stop());
        town.Change(edit);
        PerformUnsigCalc(town.Stop());
        EXPECT_EQ(GetUnsigMaxVC(town.Stop()) + town.Stop().mNodeDelay +
                      town.Group(WB, LN_LEFT_TURN).UNS_Delay,
                  0);
        const eUnsigType kind = town.Stop().UNS_IntType;
        town.net.ClearUpdate();
        return kind;
    };
    EXPECT_EQ(kindAfter([&] { town.Signs({}); }), uInvalidSign);
    EXPECT_EQ(kindAfter([&] { town.Signs({NB, EB}); }), uInvalidSign);
    EXPECT_EQ(kindAfter([&] { town.build.Leg(1, "NB", {3, 40}, {}, {2, 120}); }), uTooManyLanes);
    EXPECT_EQ(kindAfter([&] {
                  town.Signs({NB, EB, WB});
                  town.build.Leg(1, "NB", {2, 40}, {}, {1, 120});
              }),
              uTooManyLanes);
    EXPECT_EQ(kindAfter([&] {
                  town.build.External(15, 0, 900);
                  town.build.External(16, 700, 700);
                  town.build.Street("Fifth Street", 30, {15, 1, 16});
                  town.build.Connect();
              }),
              uTooMany);
}

TEST(Hcm2000Stops, TheSignOfALegThatNobodyArrivesByDoesNotCount) {
    const auto delayWithout = [](int leg, std::initializer_list<int> stopped) {
        Town town;
        town.Change([&] {
            town.build.Stop(1, 0, 0);
            town.Crossroads();
            town.Signs(stopped);
            for (const int other : {NB, SB, EB, WB})
                if (other != leg)
                    town.build.Leg(1, kApproachNames[other], {0, 20, true}, {1, 150},
                                   {0, 40, true});
                else
                    town.build.Leg(1, kApproachNames[other], {}, {}, {});
            town.Traffic(100, 2);
        });
        PerformUnsigCalc(town.Stop());
        return town.Stop().mNodeDelay;
    };
    const double oneWayStreet = delayWithout(WB, {NB, SB}),
                 allWay = delayWithout(SB, {NB, EB, WB, SB});
    EXPECT_GT(oneWayStreet, 0);
    EXPECT_GT(allWay, oneWayStreet);
    EXPECT_EQ(delayWithout(WB, {NB, SB, WB}), oneWayStreet);
    EXPECT_EQ(delayWithout(SB, {NB, EB, WB}), allWay);
}

TEST(Hcm2000Stops, TrafficWithoutLanesHasNeitherDelayNorRatioNorQueue) {
    Town town;
    LayPublishedTee(town, 250, 150);
    town.Change([&] { town.build.Leg(1, "NB", {0, 40}, {}, {0, 120}); });
    PerformUnsigCalc(town.Stop());
    const TSLaneGroup& left = town.Group(NB, LN_LEFT_TURN);
    EXPECT_EQ(left.UNS_Delay, THCMUnsigAnalysis::kNoCapacity);
    EXPECT_EQ(left.uns_volCap, THCMUnsigAnalysis::kNoCapacity);
    EXPECT_EQ(left.UNS_Queue, THCMUnsigAnalysis::kNoCapacity);
    EXPECT_EQ(GetUnsigMaxVC(town.Stop()), THCMUnsigAnalysis::kNoCapacity);
}

TEST(Hcm2000Stops, UTurnsCountWithTheLeftTurns) {
    for (const std::initializer_list<int> stopped : {std::initializer_list{NB}, {NB, EB, WB}}) {
        const auto delays = [&](int back, int left, int leftLanes = 1) {
            Town town;
            LayPublishedTee(town, 250, 150);
            town.Change([&] {
                town.Signs(stopped);
                town.Group(WB, LN_LEFT_TURN).mLaneGroupLanesNumber =
                    static_cast<int16_t>(leftLanes);
                for (const int leg : {NB, WB}) {
                    town.Group(leg, LN_U_TURN).mLaneGroupVolume = static_cast<int16_t>(back);
                    town.Group(leg, LN_LEFT_TURN).mLaneGroupVolume = static_cast<int16_t>(left);
                }
            });
            PerformUnsigCalc(town.Stop());
            double reported = 0;
            ForEachLaneGroup(town.Node(), [&](TSLaneGroup& group) {
                TMOEReportInfo measures;
                group.UpdateMoeReportInfo(measures, false, true);
                reported += measures.delayPerc;
            });
            return std::array{town.Leg(NB).mUnsigApproachDelay, town.Leg(WB).mUnsigApproachDelay,
                              town.Leg(EB).mUnsigApproachDelay, std::round(reported)};
        };
        EXPECT_EQ(delays(90, 40), delays(0, 130));
        EXPECT_EQ(delays(90, 0, 0), delays(0, 90, 0)); // nobody else turns left
        EXPECT_GT(delays(90, 40)[0], delays(0, 40)[0]);
    }
}

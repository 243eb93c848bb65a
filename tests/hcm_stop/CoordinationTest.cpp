#include "Coordination.h"
#include "PlatoonRatio.h"
#include "Town.h"
#include "UpstreamWalk.h"

TEST(Platoons, OverlapWithAGreen) {
    struct Case {
        TimeWindow platoon, green;
        CyclePair cycles;
        int percent;
    };
    const Case cases[] = {
        {{15, 20}, {10, 30}, {90, 90}, 100},  // both start together
        {{50, 20}, {10, 30}, {90, 90}, 0},    // 35 to 55 s after the start of a green of 30 s
        {{35, 20}, {10, 30}, {90, 90}, 50},   // 20 to 40
        {{82, 20}, {0, 30}, {90, 90}, 85},    // 3 s before the next green
        {{5, 20}, {75, 30}, {90, 90}, 75},    // 15 to 35
        {{70, 25}, {85, 30}, {90, 90}, 64},   // 9 s before it
        {{50, 20}, {0, 60}, {90, 90}, 50},    // late in a long green, 50 to 70
        {{170, 20}, {45, 30}, {120, 60}, 50}, // every other platoon
        {{80, 20}, {10, 20}, {60, 120}, 70},  // every other green, 6 to 26
        {{15, 20}, {10, 30}, {180, 60}, 33},
    };
    for (const Case& c : cases)
        for (const int clock : {0, 20, 77}) // nobody can tell when it was set
            EXPECT_EQ(PercentArrivingOnGreen({c.platoon.start + clock, c.platoon.duration},
                                             {c.green.start + clock, c.green.duration}, c.cycles),
                      c.percent)
                << c.platoon.start;
}

TEST(Platoons, TakeLongerWhereTheyCannotReachTheLinksSpeed) {
    EXPECT_EQ(PlatoonDuration(16, 680, 44), 32); // (16 x 25 + 15 x 44 x 1.54) / 44
    EXPECT_EQ(PlatoonDuration(16, 70, 44), 19);  // at 22 ft/s the gap is 1.254 s
    EXPECT_EQ(PlatoonDuration(16, 680, 0), 0);
}

// 1400 an hour in two lanes, 45 times an hour
TEST(Platoons, GrowWithTheTraffic) {
    Town town;
    LayBehindSignal(town, OT_SIGNAL);
    EXPECT_EQ(PlatoonSize(town.Node(), town.Node(2)), 16);
    town.Change([&] { town.Group(EB, LN_THRU).growthFactor = 130; });
    EXPECT_EQ(PlatoonSize(town.Node(), town.Node(2)), 20);
}

// The platoon of 32 s leaves at 12 s and needs 15 s; the green of about 41 s starts at the node's
// offset.
TEST(Platoons, RatioFollowsTheOffset) {
    Town town;
    LayBehindSignal(town, OT_SIGNAL);
    const auto ratioAt = [&](int offset) {
        town.Change([&] {
            town.build.Timing(1, PRETIMED_CONTROLLER_TYPE, offset,
                              {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
        });
        return Coordination::GetPlatoonRate(town.Node(), EB);
    };
    EXPECT_EQ(ratioAt(25), 2.0f);
    EXPECT_EQ(ratioAt(44), 1.33f); // 30 to 62 against 40 to 81
    EXPECT_EQ(ratioAt(64), 0.33f);
    EXPECT_EQ(Coordination::GetPlatoonRate(town.Node(), WB), 1.0f);
    town.Change([&] { town.build.Leg(1, "EB", {1, 900}, {2, 1400}, {1, 500}); });
    EXPECT_EQ(ratioAt(25), 1.67f); // half of the traffic turns
    town.Change([&] {
        town.build.Timing(1, PRETIMED_CONTROLLER_TYPE, 25, {{2, 55}, {4, 35}, {6, 55}, {8, 35}});
    });
    EXPECT_EQ(Coordination::GetPlatoonRate(town.Node(), EB), 1.0f); // another cycle
}

TEST(Platoons, WalkPassesFreeLegsAndEndsAtSignsAndInRings) {
    Town town;
    LayBehindSignal(town, OT_UNSIG);
    EXPECT_EQ(FindUpstreamNode(town.Node(14), EB), &town.Node(2));
    EXPECT_EQ(GetUpstreamDistance(town.Node(14), EB), 900 + 80 + 250 + 80 + 350);
    EXPECT_EQ(FindUpstreamNode(town.Node(11), SB), &town.Node(1));
    EXPECT_TRUE(ReachesNodeAlongFreeRoute(14, town.Node(2), 3));
    town.Signs({EB, WB});
    EXPECT_FALSE(ReachesNodeAlongFreeRoute(14, town.Node(2), 3));

    town.build.Bend(31, 0, 2000);
    town.build.Bend(32, 500, 2000);
    town.build.Bend(33, 250, 2500);
    town.build.Street("Ring", 30, {31, 32, 33, 31});
    EXPECT_EQ(FindUpstreamNode(town.Node(31), town.Node(31).FindApproachIdFromNode(32)), nullptr);
    EXPECT_FALSE(ReachesNodeAlongFreeRoute(1, town.Node(31), 32));
}

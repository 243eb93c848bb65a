#include "AdjustLanes.h"
#include "modelHCM6th.h"
#include "ScriptedPrompts.h"
#include "SignalFixture.h"
#include <random>

// Worked by hand; a turn claims the shared lane with 0.603 of its volume there.
TEST(AdjustLanes, EveryCaseGoesBothWays) {
    using enum SharedLaneCase;
    const struct {
        SharedLaneCase geometry;
        SharedApproach given;
        AdjustedApproach expected;
    } cases[] = {
        {Case1, {{200, 100, 50}, {1, 1, 1}}, {{150, 170, 50}, {1, 1, 1}}},   // 50 lefts
        {Case1, {{100, 50, 100}, {1, 1, 1}}, {{83, 98, 83}, {1, 1, 1}}},     // 16.7 of each
        {Case1, {{620, 20, 110}, {1, 1, 1}}, {{662, 0, 80}, {2, 0, 1}}},     // 30 rights, 285 lefts
        {Case1, {{170, 20, 900}, {2, 1, 1}}, {{144, 0, 941}, {2, 0, 2}}},    // 26 lefts, 427 rights
        {Case1, {{40, 100, 260}, {1, 1, 1}}, {{40, 220, 180}, {1, 1, 1}}},   // 80 rights
        {Case1, {{400, 100, 300}, {2, 1, 1}}, {{360, 276, 220}, {2, 1, 1}}}, // 40 lefts, 80 rights
        {Case1, {{400, 100, 300}, {1, 1, 2}}, {{260, 326, 280}, {1, 1, 2}}}, // 140 lefts, 20 rights
        {Case2, {{40, 100, 300}, {0, 1, 1}}, {{40, 220, 220}, {0, 1, 1}}},   // 80 rights
        {Case2, {{14, 30, 500}, {0, 1, 1}}, {{0, 0, 535}, {0, 1, 2}}},       // 228 rights
        {Case3, {{300, 100, 40}, {1, 1, 0}}, {{220, 212, 40}, {1, 1, 0}}},   // 80 lefts
        {Case3, {{500, 28, 15}, {1, 1, 0}}, {{534, 0, 0}, {2, 1, 0}}},       // 228.5 lefts
        {Case4,
         {{330, 300, 240}, {1, 2, 1}},
         {{220, 574, 160}, {1, 2, 1}}}, // 110 + 135 and 165 + 80
        {Case4,
         {{900, 140, 30}, {1, 2, 1}},
         {{900, 140, 30}, {2, 1, 1}}}, // 300 lefts leave no room
        {Case4, {{60, 330, 720}, {1, 3, 1}}, {{60, 380, 687}, {1, 2, 2}}}, // 190 a lane, 240 rights
        {Case5, {{400, 500, 70}, {1, 2, 1}}, {{300, 640, 70}, {1, 2, 1}}}, // 100 lefts
        {Case5, {{700, 70, 30}, {1, 1, 0}, false, true}, {{778, 0, 0}, {2, 1, 0}}},
        {Case5,
         {{500, 310, 90}, {1, 2, 0}, false, true},
         {{300, 590, 90}, {1, 2, 0}}},                                     // 200 lefts against 155
        {Case6, {{70, 500, 400}, {1, 2, 1}}, {{70, 650, 300}, {1, 2, 1}}}, // 100 rights
        {Case6, {{70, 60, 700}, {1, 1, 1}}, {{70, 0, 740}, {1, 0, 2}}},    // 320 rights
        {Case6, {{100, 800, 50}, {0, 2, 1}, true}, {{100, 800, 50}, {0, 2, 1}}}, // nobody
        {Case6, {{90, 310, 500}, {0, 2, 1}, true}, {{90, 610, 300}, {0, 2, 1}}}, // 200 rights
        {Case6, {{20, 200, 900}, {0, 2, 1}, true}, {{20, 200, 900}, {0, 1, 2}}}, // 526.7 rights
        {Case7, {{500, 0, 400}, {2, 0, 1}}, {{593, 0, 300}, {2, 0, 1}}}, // 200 lefts, 100 rights
        {Case7, {{350, 0, 550}, {2, 0, 1}}, {{300, 0, 604}, {1, 0, 2}}}, // 50 lefts, 250 rights
        {Case8, {{540, 0, 60}, {2, 0, 0}}, {{596, 0, 0}, {2, 0, 1}}},    // 240 lefts
        {Case8, {{420, 0, 180}, {2, 0, 0}}, {{300, 0, 309}, {1, 0, 1}}}, // 120 lefts
        {Case9, {{10, 0, 400}, {1, 0, 1}}, {{0, 0, 411}, {1, 0, 2}}},    // 195 rights
        {Case9, {{150, 0, 330}, {1, 0, 1}}, {{234, 0, 240}, {1, 0, 1}}}, // 90 rights
        {Case10, {{120.5, 0, 81.5}, {1, 0, 0}}, {{120, 1, 82}, {0, 1, 0}}},
    };
    for (const auto& c : cases) {
        const AdjustedApproach got = AdjustLanesAndVolume(c.geometry, c.given).execute();
        EXPECT_TRUE(got.volumes == c.expected.volumes && got.lanes == c.expected.lanes)
            << "row " << &c - cases << ": " << got.volumes.left << " " << got.volumes.thru << " "
            << got.volumes.right << " in " << got.lanes.left << got.lanes.thru << got.lanes.right;
    }
}

TEST(AdjustLanes, OneMoreLaneNeverMakesItWorse) {
    TestSignal signal;
    signal.Phases("NB", LN_LEFT_TURN, {}, {2});
    signal.Phases("SB", LN_LEFT_TURN, {}, {6});
    signal.Node().*Hcm2010::fields.approved.volumeAdjustments = true;
    std::mt19937 random(1);
    const auto number = [&random](int least, int most) {
        return std::uniform_int_distribution(least, most)(random);
    };
    for (int i = 0; i < 250; ++i) {
        NetworkBuilder::Movement left{number(0, 2), number(10, 500)},
            thru{number(1, 3), number(10, 900)}, right{number(0, 2), number(10, 900)};
        left.shared = left.lanes == 0 || number(0, 1);
        right.shared = right.lanes == 0 || number(0, 1);
        const auto delay = [&] {
            signal.Lanes("NB", left, thru, right);
            return signal.Results<Hcm2010>().IntApproachDelay[1][2];
        };
        const double before = delay();
        ++std::array{&left, &thru, &right}[static_cast<std::size_t>(number(0, 2))]->lanes;
        EXPECT_LE(delay(), 1.2 * before + 1) // how drivers spread is an estimate
            << "with lanes " << left.lanes << thru.lanes << right.lanes << " for " << left.volume
            << " " << thru.volume << " " << right.volume;
    }
}

TEST(AdjustLanes, ALaneClosedByAWorkZoneCountsAsNone) {
    using Movement = NetworkBuilder::Movement;
    const struct {
        Movement left, thru, right;
        DirectionEnum loses;
    } cases[] = {{{1, 300, true}, {2, 250}, {1, 280, true}, LN_THRU},
                 {{1, 70}, {2, 500}, {1, 400, true}, LN_THRU},
                 {{1, 400, true}, {2, 500}, {1, 70}, LN_LEFT_TURN},
                 {{2, 400, true}, {1, 300}, {1, 70}, LN_LEFT_TURN}};
    for (const auto& c : cases) {
        TestSignal signal;
        signal.Phases("NB", LN_LEFT_TURN, {}, {2});
        signal.Phases("SB", LN_LEFT_TURN, {}, {6});
        signal.Node().*Hcm6th::fields.approved.volumeAdjustments = true;
        signal.Lanes("NB", c.left, c.thru, c.right);
        const auto read = [&] {
            const SIM_HCM6th& r = signal.Results<Hcm6th>();
            std::vector<std::pair<int, double>> lanesAndVolumes;
            for (const int movement : {5, 2, 12})
                lanesAndVolumes.emplace_back(r.IntLanesN[1][movement], r.IntVolumeN[1][movement]);
            return lanesAndVolumes;
        };
        TCLaneGroup& group = signal.Group("NB", c.loses);
        signal.Leg("NB").mHCM6thWorkZonePresentOnIntersectionApproach = true;
        group.mHCM6thNumberOfLanesOpenDuringWorkZone =
            MakeOverridden(group.mLaneGroupLanesNumber - 1);
        const auto closed = read();
        --group.mLaneGroupLanesNumber;
        EXPECT_EQ(closed, read()) << "row " << &c - cases;
    }
}

TEST(AdjustLanes, SharedAndExclusiveLanesNeedTheUsersConsentOnce) {
    TestSignal signal;
    signal.Lanes("NB", {1, 70}, {2, 500}, {1, 400, true});
    const std::string refusal =
        "HCM 2010 Computation does not support turning movement with Shared and Exclusive lanes. ";
    EXPECT_EQ(signal.Analyse<Hcm2010>(), refusal);

    ScriptedPrompts prompts{{mrCancel}, {mrOk}};
    EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present), refusal);
    EXPECT_EQ(signal.Analyse<Hcm2010>(UserIs::Present), "");
    const SIM_HCM2010& results = signal.Results<Hcm2010>();
    EXPECT_EQ(results.IntVolumeN[1][2], 650);
    EXPECT_EQ(results.IntVolumeN[1][12], 300);
    EXPECT_EQ(results.IntLaneUseFactorN[1][2], 1);

    // The model does not wait for it, and gives none in the user's name.
    EXPECT_EQ(THCM6thModel().SetNode(&signal.Node(), false), "");
    EXPECT_EQ(signal.Analyse<Hcm6th>(), "HCM 6th Edition methodology does not support turning "
                                        "movements with shared & exclusive lanes. ");
}

TEST(AdjustLanes, OneLaneForLeftAndRightIsShownAsAThroughLane) {
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    signal.Lanes("NB", {1, 140}, {}, {0, 90, true});
    const std::string before = signal.Bytes();
    const SIM_HCM6th& results = signal.Results<Hcm6th>();
    EXPECT_TRUE(signal.Bytes() == before);

    EXPECT_EQ(results.IntLanesN[1][5], 0);
    EXPECT_EQ(results.IntLanesN[1][2], 1);
    EXPECT_EQ(results.IntVolumeN[1][2], 1);
    EXPECT_EQ(results.PhaseLeftModeN[1][2], "Split");
    EXPECT_EQ(THCM6thController::GetMovementIndex(&signal.Group("NB", LN_LEFT_TURN)), 5);
    EXPECT_EQ(results.Slots(signal.Node()).ColumnThruLaneGroups[1], nullptr);

    // All 231 vehicles in one lane, whose headway grows with the share of each turn.
    const double flow = 1900 * (1 - 0.0078 * 2) / (1 + 140 / 231.0 * 0.05 + 90 / 231.0 * 0.18);
    EXPECT_NEAR(results.MovementVolumeToCapacity(2, LN_LEFT_TURN), 231 / (flow * 35.5 / 100),
                0.002);
}

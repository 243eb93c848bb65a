#include "IntersectionRig.h"
#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

class Overlaps : public IntersectionRig {
protected:
    static constexpr int kOverlapA = 9;

    void StartWithRecalls(const Edit& edit) {
        RestOnMainStreet([&](ControllerDatabase& db) {
            for (const int phase : {2, 6}) ChangeOptions(db.phase[phase - 1], kMinimumRecall);
            edit(db);
        });
    }
    char Shown() {
        const OverlapState& state = work.overlaps;
        if (state.overlapOutGreen[0]) return 'G';
        if (state.overlapOutYellow[0]) return 'Y';
        if (state.own[0].overlapFlash) return 'F';
        return state.overlapOutRed[0] ? 'R' : '-';
    }
};

TEST_F(Overlaps, AnOverlapBridgesItsParentsTrailsThemAndHoldsTheNextGreenBack) {
    StartWithRecalls([](ControllerDatabase& db) {
        db.overlap[0] = {{3, 4}, {}, kNormalOverlap, 2, 25, 18};
    });
    Call(3, true);
    Call(4, true);
    Until(3, kGreen);
    Call(3, false);
    for (; Channel(4) != kGreen; Ticks(1)) ASSERT_EQ(Channel(9), kGreen);
    Call(4, false);
    Until(4, kYellow);
    EXPECT_EQ(Until(9, kYellow), 20);
    EXPECT_EQ(Until(9, kRed), 30);
    EXPECT_NEAR(Until(2, kGreen), 20, 2);
}

TEST_F(Overlaps, AnArrowFlashesWithTheOpposingGreenAndAPedestrianOverlapClearsLikeItsParent) {
    StartWithRecalls([](ControllerDatabase& db) {
        db.overlap[0] = {{1}, {2}, kFlashingArrowOverlap, 0, 38, 10};
        db.overlap[1] = {{4}, {}, kPedOverlap};
    });
    EXPECT_TRUE(work.overlaps.fyaFlashOut[0]);
    PedButton(4, true);
    Until(2, kYellow);
    PedButton(4, false);
    EXPECT_EQ(TicksUntil([&] { return work.overlaps.overlapOutRed[0]; }), 38);
    Until(10, kGreen);
    EXPECT_NEAR(TicksUntil([&] { return work.overlaps.own[1].overlapFlash; }), 50, 1);
    EXPECT_EQ(TicksUntil([&] { return !work.overlaps.own[1].overlapFlash; }), 100);
}

// Ring 1 serves 3, 4 and 2 for 5 s each; the overlap is looked at in the middle of each green,
// yellow and red clearance.
TEST_F(Overlaps, EachTypeHasItsRule) {
    const struct {
        OverlapType type;
        uint8_t modifier;
        const char* shown;
    } kCases[] = {
        {kNormalOverlap, 0, "GGG GYR RRR "},           {kNormalOverlap, 4, "GGG --R RRR "},
        {kRightTurnOverlap, 3, "RGG GYR RRR "},        {kRightTurnOverlap, 4, "GGG RRR RRR "},
        {kMinusGreenYellowOverlap, 4, "GYR RRR RRR "}, {kLeftPermissiveOverlap, 3, "RRR GYR RRR "},
        {kLeftPermissiveOverlap, 8, "GGG GYR RRR "},   {kFlashingRedOverlap, 2, "GGG GY- F-- "},
    };
    for (const auto& [type, modifier, expected] : kCases) {
        StartWithRecalls([&](ControllerDatabase& db) {
            db.overlap[0] = {{3, 4}, {modifier}, type, 0, 35, 15};
        });
        for (const int phase : {3, 4}) work.rings.phaseNotYetServed[phase - 1] = 1;
        std::string shown;
        for (const int phase : {3, 4, 2}) {
            if (phase == 2) work.rings.phaseNotYetServed[3] = 1;
            for (const Colour colour : {kGreen, kYellow, kRed}) {
                Until(phase, colour);
                Ticks(8);
                shown += Shown();
            }
            shown += ' ';
        }
        EXPECT_EQ(shown, expected) << +type << " with " << +modifier;
    }
}

TEST_F(Overlaps, SettingsMoveItsEndAndTheNextGreen) {
    const struct {
        Edit edit;
        int green, yellow, untilNextGreen; // phase 4 times 5 s, 3.5 s and 1.5 s
    } kCases[] = {
        {[](auto&) {}, 50 + 80, 41, 22},
        {[](auto& db) { db.overlap[0].overlapType = kMinimumGreenOverlap; }, 80, 41, 22},
        {[](auto& db) { db.overlapSettings.overlapParentClearance = 1; }, 50 + 80, 35, 15},
        {[](auto& db) { db.overlapOptions[0].overlapNoTrailPhases[3] = 8; }, 50, 41, 22},
        {[](auto& db) { db.overlapSettings.overlapLockInhibit = 1; }, 50 + 80, 41, 0},
        {[](auto& db) {
             db.overlapSettings = {0, 1, 1}, db.overlapConflicts[0] = {{2}};
         },
         50 + 80, 41, 22},
    };
    for (const auto& [edit, green, yellow, untilNextGreen] : kCases) {
        StartWithRecalls([&](ControllerDatabase& db) {
            db.overlap[0] = {{4}, {}, kNormalOverlap, 8, 41, 22};
            edit(db);
        });
        Call(4, true);
        Until(kOverlapA, kGreen);
        Call(4, false);
        EXPECT_EQ(Until(kOverlapA, kYellow), green);
        EXPECT_EQ(Until(kOverlapA, kRed), yellow);
        EXPECT_NEAR(Until(2, kGreen), untilNextGreen, 1);
    }
}

TEST_F(Overlaps, AConflictingWalkOrThePatternKeepsItRed) {
    StartWithRecalls([](ControllerDatabase& db) {
        db.overlap[0] = db.overlap[1] = {{4}, {}, kNormalOverlap, 0, 35, 15};
        db.overlapConflicts[0].overlapConflictPeds[0] = 4;
        db.patternOptions[0].overlapsOff = BitOf(2);
    });
    Call(4, true);
    Push(4);
    Until(4, kGreen);
    EXPECT_NEAR(Until(kOverlapA, kGreen), 50 + 100 + 10, 1);
    EXPECT_EQ(Channel(kOverlapA + 1), kRed);
}

TEST_F(Overlaps, TheyStartAsTheirParentsDo) {
    Start([](ControllerDatabase& db) {
        db.phase[0].phaseStartup = kStartYellow, db.phasePrivate[0].startNextPhase = 2;
        db.phase[4].phaseStartup = kStartRedClear, db.phasePrivate[4].startNextPhase = 6;
        db.overlap[0] = {{1, 2}, {}, kNormalOverlap, 0, 35, 15};
        db.overlap[1] = {{1}, {}, kNormalOverlap, 0, 25, 15};
        db.overlap[2] = {{5}, {}, kNormalOverlap, 0, 35, 15};
    });
    ASSERT_GE(Until(1, kYellow), 0);
    EXPECT_EQ(std::tuple(Channel(9), Channel(10), Channel(11)),
              (std::tuple<int, int, int>(kGreen, kYellow, kRed)));
    EXPECT_NEAR(Until(10, kRed), 30, 1);
    for (; Greens() != "26"; Ticks(1)) ASSERT_EQ(Channel(9), kGreen);
}

} // namespace
} // namespace caldrin

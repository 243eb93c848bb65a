#include "IntersectionRig.h"
#include "timing/PhaseSet.h"
#include <random>

namespace caldrin {
namespace {

class Diamond : public IntersectionRig {
protected:
    void StartDiamond(DiamondMode mode) {
        Start([&](ControllerDatabase& db) {
            db.unit.sequenceModeSetting = kDiamondSequenceMode;
            db.unit.diamondModeSetting = mode;
            std::fill(db.phase + 8, db.phase + kPhases, db.phase[0]);
            for (VehicleDetectorRecord& detector : std::span(db.vehicleDetector).subspan(18))
                detector = {};
            for (VehicleDetectorRecord& detector : std::span(db.vehicleDetector, 18))
                detector.vehicleDetectorOptions = kCalls | kPassage;
        });
        Seconds(200);
    }
    std::string PairsDuring(int seconds) { // each new pair of greens
        std::string order, last;
        for (int tick = 0; tick < 10 * seconds; ++tick, Ticks(1)) {
            const int first = work.rings.ringCurrentPhase[0],
                      second = work.rings.ringCurrentPhase[1];
            if (!IsFlagged(work.rings.phaseGreenOn, first) ||
                !IsFlagged(work.rings.phaseGreenOn, second))
                continue;
            const std::string pair = std::to_string(first) + '+' + std::to_string(second) + ' ';
            if (pair != std::exchange(last, pair)) order += pair;
        }
        return order;
    }
};

TEST_F(Diamond, UnderSteadyTrafficEachSequenceGoesRoundInItsOrder) {
    for (const auto& [mode, round] : {std::pair{kFourPhase, "2+5 4+5 12+6 1+6 1+8 2+16 2+5 "},
                                      {kThreePhase, "4+8 2+6 1+5 4+8 "}}) {
        StartDiamond(mode);
        for (const int detector : {2, 4, 6, 8}) Detector(detector, true);
        const std::string order = PairsDuring(500);
        EXPECT_NE(order.find(round), std::string::npos) << order;
    }
}

TEST_F(Diamond, AVehicleBetweenTheIntersectionsIsLetOut) {
    StartDiamond(kThreePhase);
    Detector(4, true);
    ASSERT_GE(Until(4, kGreen), 0);
    Detector(9, true);
    Detector(4, false);
    EXPECT_GT(TicksUntil([&] { return work.rings.phaseGreenOn[10 - 1]; }, 200), 0);
}

// Whatever times when another sequence is asked for, and however soon that is taken back.
TEST_F(Diamond, AChangeOfSequenceAlwaysEndsAndNeverInFlash) {
    StartDiamond(kFourPhase);
    std::minstd_rand random(3);
    const auto traffic = [&](int seconds) {
        for (; seconds > 0; --seconds, Seconds(1))
            Detector(int(random() % 18 + 1), random() % 4 == 0);
    };
    for (int change = 0; change < 60; ++change) {
        const uint8_t before = db.unit.diamondModeSetting;
        db.unit.diamondModeSetting = uint8_t((before + 1 + random() % 2) % 3);
        SCOPED_TRACE(testing::Message() << "change " << change << " from " << +before << " to "
                                        << +db.unit.diamondModeSetting);
        traffic(1);
        if (change % 4 == 3) db.unit.diamondModeSetting = before;
        traffic(int(100 + random() % 30));
        ASSERT_FALSE(work.io.cabinetFlashCause);
        ASSERT_EQ(work.plan.diamondModeNow, db.unit.diamondModeSetting);
        ASSERT_FALSE(work.coord.diamondChangeActive || Flagged(work.coord.diamondChangeOmit) ||
                     Flagged(work.coord.diamondChangeCall));
    }
}

TEST_F(Diamond, APreemptGetsInWhileAnInteriorClearanceTimes) {
    StartDiamond(kFourPhase);
    db.preempt[0] = {.preemptMinimumGreen = 5, .preemptCyclingPhase = {4, 5}};
    db.preemptOptions[0].preemptOptions = kPreemptEnabled;
    work.plan.planReloadCountdown = 0;
    for (const int detector : {4, 6}) Detector(detector, true);
    ASSERT_GE(TicksUntil([&] { return work.rings.phaseGreenOn[12 - 1]; }), 0);
    Input(kInPreempt, true);
    EXPECT_TRUE(Reaches("45"));
}

TEST_F(Diamond, AChangeOfSequenceDoesNotKeepAPreemptWaiting) {
    StartDiamond(kThreePhase);
    db.preempt[0] = {.preemptMinimumGreen = 5, .preemptCyclingPhase = {3, 7}};
    db.preemptOptions[0].preemptOptions = kPreemptEnabled;
    Detector(4, true);
    Until(4, kGreen);
    db.unit.diamondModeSetting = kFourPhase;
    Input(kInPreempt, true);
    EXPECT_TRUE(Reaches("37"));
}

} // namespace
} // namespace caldrin

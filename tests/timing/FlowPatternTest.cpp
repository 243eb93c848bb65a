#include "Errors.h"
#include "LogLines.h"
#include "PonGreenFlowPatternUnit.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

using Steps = std::vector<std::pair<int, int>>; // start, rate

struct Profile : TGreenFlowPattern {
    Profile(int32_t cycle, const Steps& steps) {
        mFlowCycle = cycle;
        mFlowIntervalsNumber = 0;
        for (auto [start, rate] : steps) Append({start, rate});
    }
    Steps Now() const {
        Steps steps;
        for (int i = 0; i < mFlowIntervalsNumber; ++i) steps.emplace_back(At(i).start, At(i).rate);
        return steps;
    }
    using TGreenFlowPattern::IntervalDuration;
    using TGreenFlowPattern::MergeEqualRates;
    using TGreenFlowPattern::SplitAtTime;
    using TGreenFlowPattern::VolumeInWindow;
};

Profile Full(int count) {
    Steps steps;
    for (int i = 0; i < count; ++i) steps.emplace_back(2 * i, i % 2);
    return {1000, steps};
}

} // namespace

TEST(FlowPattern, RatesRunThroughTheEndOfTheCycle) {
    const Profile one(100, {{37, 8}}), wrapped(100, {{50, 5}, {80, 7}, {10, 9}});
    for (int t : {0, 36, 37, 99, 250}) EXPECT_EQ(one.GetFlowRateAtTime(t), 8) << t;
    EXPECT_EQ(one.IntervalDuration(0), 100);

    const std::pair<int, int> cases[] = {{5, 7},  {10, 9}, {20, 9},  {49, 9},
                                         {50, 5}, {90, 7}, {-15, 7}, {160, 5}};
    for (auto [t, rate] : cases) EXPECT_EQ(wrapped.GetFlowRateAtTime(t), rate) << t;
    EXPECT_EQ(wrapped.FindFlowPatternTotalVolume(), 5 * 30 + 7 * 30 + 9 * 40);
    EXPECT_EQ(wrapped.FlowVolumeBetweenTimes(70, 20), 5 * 10 + 7 * 30 + 9 * 10);
    EXPECT_EQ(wrapped.FlowVolumeBetweenTimes(33, 33), 720);
    EXPECT_EQ(wrapped.VolumeInWindow(85, 250), 2 * 720 + 7 * 25 + 9 * 25);
    EXPECT_EQ(wrapped.NextIntervalHigherStartTime(95), 110);
    EXPECT_EQ(wrapped.TotalTimeFlowRateOverBase(5), 70);
}

TEST(FlowPattern, SegmentsMayCrossTheEndOfTheCycle) {
    Profile p(100, {{0, 1}, {50, 2}});
    p.AddFlowToTimeSegment(60, 70, 10);
    EXPECT_EQ(p.Now(), (Steps{{0, 11}, {30, 1}, {50, 2}, {60, 12}}));
    p.SetTimeSegmentFlowRate(90, 20, 0);
    EXPECT_EQ(p.Now(), (Steps{{10, 11}, {30, 1}, {50, 2}, {60, 12}, {90, 0}}));
    p.RaiseToMinimumFlowRate(180, 60, 5);
    EXPECT_EQ(p.Now(), (Steps{{10, 11}, {30, 5}, {40, 1}, {50, 2}, {60, 12}, {90, 5}}));
    p.SetTimeSegmentFlowRate(40, 0, 99);
    EXPECT_EQ(p.Now().size(), 6U);
    p.SetTimeSegmentFlowRate(40, 100, 3);
    EXPECT_EQ(p.MaxFlowRate(), 3);
    EXPECT_EQ(p.mFlowIntervalsNumber, 1);

    Profile single(100, {{37, 4}});
    single.AddFlowToTimeSegment(80, 50, 6);
    EXPECT_EQ(single.Now(), (Steps{{80, 10}, {30, 4}}));
}

TEST(FlowPattern, EqualNeighboursMergeAcrossTheEndOfTheCycle) {
    Profile p(100, {{0, 4}, {30, 4}, {60, 7}, {90, 4}});
    p.MergeEqualRates();
    EXPECT_EQ(p.Now(), (Steps{{60, 7}, {90, 4}}));
}

TEST(FlowPattern, RefusesMoreStepsThanItHolds) {
    Profile p = Full(198);
    p.SplitAtTime(901);
    const Steps before = p.Now();
    try {
        p.SplitAtTime(903);
        FAIL();
    } catch (const TPonError& error) { EXPECT_EQ(error.Message, "Too many flow intervals"); }
    EXPECT_EQ(p.Now(), before);

    const LogLines log;
    p.AddFlowPattern(Profile(1000, {{903, 1}, {905, 2}}));
    Profile other(900, {{0, 5}});
    other.LimitFlow(p);
    Profile many = Full(100);
    many.DoubleCyc();
    EXPECT_EQ(many.mFlowCycle, 2000);
    EXPECT_THAT(log.lines, ElementsAre("Adjust: Too many flow intervals",
                                       "Adjust: Different Cycles", "Double: Too many flows."));
}

TEST(FlowPattern, CyclesAreDoubledCutAndHalved) {
    Profile p(100, {{50, 1}, {80, 2}, {10, 3}});
    p.DoubleCyc();
    EXPECT_EQ(p.mFlowCycle, 200);
    EXPECT_EQ(p.Now(), (Steps{{50, 1}, {80, 2}, {110, 3}, {150, 1}, {180, 2}, {10, 3}}));

    Profile cut(100, {{0, 5}, {50, 7}});
    cut.ExtendFlowPatternCycle(150);
    EXPECT_EQ(cut.mFlowCycle, 150);
    EXPECT_EQ(cut.Now(), (Steps{{100, 5}, {50, 7}}));

    // The second half differs a little: both halves are averaged, also where a step runs through
    // the middle.
    Profile half(200, {{0, 1000}, {150, 1100}});
    half.SuperCleanup(true);
    EXPECT_EQ(half.mFlowCycle, 100);
    EXPECT_EQ(half.Now(), (Steps{{0, 1000}, {50, 1050}}));
}

TEST(FlowPattern, CombinesStepByStep) {
    const Profile base(100, {{20, 10}, {60, 0}}), source(100, {{90, 4}, {40, 0}, {70, 25}});
    const struct {
        const char* name;
        void (*combine)(Profile&, const Profile&);
        Steps expected;
    } cases[] = {
        {"add",
         [](Profile& p, const Profile& s) { p.AddFlowPattern(s); },
         {{20, 14}, {40, 10}, {60, 0}, {70, 25}, {90, 4}}},
        {"and",
         [](Profile& p, const Profile& s) { p.BinaryAndWithSourceFlow(s); },
         {{20, 1}, {40, 0}}},
        {"limit", [](Profile& p, const Profile& s) { p.LimitFlow(s); }, {{20, 4}, {40, 0}}},
        {"block",
         [](Profile& p, const Profile& s) { p.BlockIfLessThanSource(s, 4); },
         {{40, 10}, {60, 0}}},
        {"remove",
         [](Profile& p, const Profile& s) { p.RemoveIfNonZeroSourceFlow(s); },
         {{40, 10}, {60, 0}}},
    };
    for (const auto& c : cases) {
        Profile p = base;
        c.combine(p, source);
        EXPECT_EQ(p.Now(), c.expected) << c.name;
    }
    // Half of the arrivals blocked in one of two lanes leaves a quarter; all of them, a half, and
    // that for 30 tenths.
    Profile flow(100, {{0, 1200}});
    EXPECT_EQ(flow.LimitFlowBlocking(Profile(100, {{0, 16384}, {50, 32767}, {80, 0}}), 2), 30);
    EXPECT_EQ(flow.Now(), (Steps{{0, 300}, {50, 600}, {80, 0}}));
}

TEST(FlowPattern, SimplifiesButKeepsTheVolume) {
    Profile p(1000, {{0, 2000}, {400, 0}, {410, 1000}, {700, 0}});
    p.SuperCleanup(false); // a gap of one second closes at its middle
    EXPECT_EQ(p.Now(), (Steps{{0, 1975}, {405, 983}, {700, 0}}));

    Profile similar(1000, {{0, 1000}, {300, 1100}, {500, 0}});
    similar.SuperCleanup(false);
    EXPECT_EQ(similar.Now(), (Steps{{0, 1040}, {500, 0}}));
}

TEST(FlowPattern, QueuesGrowInRedAndClearInGreen) {
    const Profile arrivals(900, {{0, 600}}), green(900, {{450, 1800}, {0, 0}});
    EXPECT_EQ(arrivals.ExpectedArrivalsEx(0, 450, green), 270000);
    EXPECT_EQ(arrivals.ExpectedArrivalsEx(0, 600, green), 270000 - 150 * 1200);
    EXPECT_EQ(arrivals.ExpectedArrivalsEx(0, 900, green), 0);
    EXPECT_EQ(arrivals.QueueClearTime(450, 270000, 1800), 225);
    EXPECT_EQ(arrivals.QueueClearTime(450, 270000, 600), 800);
    const Profile platoon(900, {{100, 3000}, {400, 0}});
    // grows by 120000 until 400, then falls by 1800
    EXPECT_EQ(platoon.QueueClearTime(300, 60000, 1800), 200);
    EXPECT_EQ(green.FindYellowCutoff(10, 40, platoon), 0);
    // 35 tenths of the platoon from 100 on, once a cycle
    EXPECT_EQ(green.FindYellowCutoff(-95, 40, platoon), 117);
}

TEST(FlowPattern, ActuatedPhasesGapOut) {
    const std::pair<int, int> uniform[] = {{400, 0},   {800, 20},   {1000, 40},
                                           {1200, 60}, {1500, 100}, {3000, 500}};
    for (auto [rate, gapOut] : uniform)
        EXPECT_EQ(Profile(900, {{0, rate}}).TimeToGap10(0, 50, 0, 0, 50, 500), gapOut) << rate;
    // A dense platoon holds the phase until it has passed, also through the end of the cycle.
    const Profile platoon(900, {{800, 3600}, {100, 0}});
    const int32_t gapOut = platoon.TimeToGap10(850, 30, 0, 0, 30, 500);
    EXPECT_GE(gapOut, 150);
    EXPECT_LE(gapOut, 200);
    // A gap that shrinks from five seconds to two ends the phase earlier.
    const Profile steady(900, {{0, 2000}});
    EXPECT_LT(steady.TimeToGap10(0, 50, 5, 10, 20, 500), steady.TimeToGap10(0, 50, 0, 0, 50, 500));
}

TEST(FlowPattern, TellsPlatoonsFromEvenFlow) {
    EXPECT_EQ(Profile(1000, {{20, 700}}).GetFlowPulseVariance(), 45);
    EXPECT_EQ(Profile(1000, {{0, 1000}, {100, 0}, {500, 1000}, {600, 0}}).GetFlowPulseVariance(),
              75);
    EXPECT_EQ(Profile(1000, {{100, 1800}, {250, 0}}).GetFlowPulseVariance(), 100);

    EXPECT_TRUE(Profile(1000, {{0, 300}, {200, 1800}, {500, 0}}).IsLag());
    EXPECT_FALSE(Profile(1000, {{0, 1800}, {200, 300}, {500, 0}}).IsLag());

    Profile pulses(1000, {{100, 1800}, {300, 0}, {600, 900}, {900, 0}});
    EXPECT_EQ(pulses.TimeToNotZeroInterval(700), 400);
    pulses.RemoveBeginings(2, 0); // two vehicles take 4 s at 1800 an hour and 8 s at 900
    EXPECT_EQ(pulses.Now(), (Steps{{140, 1800}, {300, 0}, {680, 900}, {900, 0}}));
    // One slows down after the first vehicle, 2 + 2 x 4 s; the other ends before the third one.
    Profile slowing(1000, {{100, 1800}, {120, 900}, {300, 0}, {600, 900}, {700, 0}, {900, 30}});
    slowing.RemoveBeginings(3, 30);
    EXPECT_EQ(slowing.Now(), (Steps{{100, 0}, {200, 900}, {300, 0}, {900, 30}}));
    pulses.RemoveBase(900);
    EXPECT_EQ(pulses.Now(), (Steps{{140, 1800}, {300, 0}}));
}

TEST(GreenFlowPattern, BridgesLostTimeAndFindsPulses) {
    Profile green(1000, {{0, 0}, {300, 1800}, {500, 0}, {540, 1800}, {800, 0}});
    green.BridgeGaps(39, 0);
    EXPECT_EQ(green.mFlowIntervalsNumber, 5);
    green.BridgeGaps(40, 0);
    EXPECT_EQ(green.Now(), (Steps{{300, 1800}, {800, 0}}));
    EXPECT_EQ(green.FindEndPulse(), 800);
    EXPECT_EQ(green.Find2ndEndPulse(), -1);

    const Profile two(1000, {{200, 1800}, {500, 0}, {700, 900}, {900, 0}});
    EXPECT_EQ(two.FindBeginPulse(), 200);
    EXPECT_EQ(two.FindEndPulse(), 500);
    EXPECT_EQ(two.Find2ndEndPulse(), 900);
}

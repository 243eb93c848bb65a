#include "N1.h"
#include "PonErrorCheck.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Findings : TErrorCheckBase {
    void AddFinding(const std::string& type, int id, int node, const std::string& text) override {
        lines.push_back(std::to_string(node) + " " + type + " " + std::to_string(id) + " " + text);
    }
    std::vector<std::string> lines;
};

std::vector<std::string> FindingsOf(TSLaneGroup& group) {
    Findings log;
    group.blockingErrors(log);
    return log.lines;
}

} // namespace

// 1500 feet take 34 s: a green that begins then meets the platoon.
TEST(Congestion, PlatoonsMakeTheDelayDependOnTheOffset) {
    const auto delay = [](int offset) {
        return TwoSignals(1500, offset, 1400).northbound(6).mDelayLG[0][kFlowPasses];
    };
    const int met = delay(30), late = delay(50), missed = delay(75);
    EXPECT_LT(4 * met, late);
    EXPECT_LT(2 * late, missed);
    EXPECT_TRUE(TwoSignals(1500, 75, 1400).northbound(6).CheckCong.Empty());
}

// 300 feet hold 8 vehicles in each lane. Green begins at 47.5 s, they are gone at 63.5 s, and then
// nobody comes any more: the platoon has passed at 55.3 s. 30 s of green are lost, 1203 of 1845
// vehicles an hour.
TEST(Congestion, ShortLinksStarveTheNextSignalAndBlockTheOneBefore) {
    TwoSignals town(300, 45, 1400);
    TSLaneGroup &upstream = town.northbound(5), &downstream = town.northbound(6);
    EXPECT_EQ(downstream.CheckCong, (sCheckCong{CongSuck, CongBlock}));
    EXPECT_EQ(downstream.congStoreSuck, 8);
    TBlockingInfo info;
    downstream.BlockingInfo(info);
    EXPECT_EQ(info.cap, 1845);
    EXPECT_NEAR(info.reducedCapStarve, 1203, 3);
    EXPECT_NEAR(info.reducedVC, 1400 / 642.0, 0.01);
    EXPECT_THAT(FindingsOf(downstream),
                ElementsAre("6 Error 172 NBT : Poor Coordination upstream is causing starvation.",
                            "6 Info 0 NBT :   Capacity is reduced from 1845 vph to 642 vph.  v/c "
                            "ratio is increased from 0.76 to 2.18.",
                            "6 Info 0 NBT :   Delay is increased by 52 s/veh."));

    TGreenFlowPattern shown;
    downstream.GetBlockingTime(1, SIM_50_TH_PERCENTILE, shown);
    // from the last stored vehicle to the end of green
    EXPECT_NEAR(shown.FindBeginPulse(), 635, 10);
    EXPECT_NEAR(shown.TotalTimeFlowRateOverBase(0), 300, 10);
    downstream.GetBlockingTime(4, SIM_50_TH_PERCENTILE, shown);
    EXPECT_TRUE(shown.OneIntervalWithNoFlowRate());
    // while the queue in front fills the link
    upstream.GetBlockingTime(3, SIM_50_TH_PERCENTILE, shown);
    EXPECT_GT(shown.TotalTimeFlowRateOverBase(0), 100);
    EXPECT_LT(shown.TotalTimeFlowRateOverBase(0), 900);

    TSLaneGroup* blocking = nullptr;
    EXPECT_GT(upstream.BlockingReducedCap(blocking), 500);
    EXPECT_EQ(blocking, &downstream);
    EXPECT_THAT(FindingsOf(upstream).front(),
                "5 Warning 170 NBT : Poor Coordination downstream is causing spillback.");

    TwoSignals coordinated(300, 7, 1400); // as long as the way takes
    EXPECT_THAT(FindingsOf(coordinated.northbound(6)), IsEmpty());
    EXPECT_THAT(FindingsOf(coordinated.northbound(5)), IsEmpty());
}

// A street that is drawn as two, with the green on the other side while this one has red.
TEST(Congestion, OneVehicleHasRoomBetweenTheCloseSignalsOfADividedStreet) {
    const auto delay = [](int distance) {
        TwoSignals town(distance, 45, 30);
        town.net.CalcNetMOEs(0);
        DelayInfo delays;
        town.northbound(6).CalcLGDelays(delays);
        return delays.mTotalDelay;
    };
    const double room = delay(110);
    EXPECT_LT(room, 45);
    for (const int distance : {60, 80, 100}) EXPECT_NEAR(delay(distance), room, 2) << distance;
}

TEST(Congestion, ALookAtItChangesNothing) {
    TwoSignals town(300, 45, 1400);
    TSLaneGroup &upstream = town.northbound(5), &downstream = town.northbound(6);
    const auto figures = [&] {
        TSLaneGroup* blocking = nullptr;
        return std::pair(downstream.reducedCapStarve, upstream.BlockingReducedCap(blocking));
    };
    const auto before = figures();
    for (int kind = 1; kind <= 3; ++kind)
        for (TSLaneGroup* group : {&upstream, &downstream}) {
            TFlowPattern shown;
            group->GetBlockingTime(kind, SIM_90_TH_PERCENTILE, shown);
        }
    EXPECT_EQ(figures(), before);
}

// Signals without a common cycle block one another at some offsets: the average of all counts.
TEST(Congestion, SearchesSignalsThatAreNotCoordinated) {
    TwoSignals town(300, 0, 1400);
    town.signal(5).SPlan()->SetTimePlanData(700, itCycle);
    TSLaneGroup& downstream = town.northbound(6);
    ASSERT_EQ(downstream.inpFlow.numFlows(), 1);
    EXPECT_EQ(downstream.nUpBlockData, 0);
    downstream.calcCongestionWrap();
    ASSERT_EQ(downstream.nUpBlockData, 1);
    const UpBlockRecord& loss = downstream.UpBlockData[1];
    EXPECT_EQ(loss.mNodeId, 5);
    EXPECT_GT(loss.mCapacityLoss[SIM_50_TH_PERCENTILE], 0);
    EXPECT_LT(loss.mCapacityLoss[SIM_50_TH_PERCENTILE], loss.mCapacity);
}

// The stored vehicles leave in 16 s. In the other 30 s of green 3609 an hour could leave, and twice
// the average come: 2800, or 3406 in the busiest cycles.
TEST(Congestion, WithoutCoordinationAShortLinkStillBringsItsTraffic) {
    TwoSignals town(300, 0, 1400);
    town.signal(5).SPlan()->SetTimePlanData(700, itCycle);
    TBlockingInfo info;
    town.northbound(6).BlockingInfo(info);
    EXPECT_NEAR(info.reducedCapStarve, (2 * 270 + 68) / 3, 5);
    EXPECT_THAT(FindingsOf(town.northbound(6)), IsEmpty());
}

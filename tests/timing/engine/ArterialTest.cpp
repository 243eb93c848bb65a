#include "N1.h"
#include "PonArtListUnit.h"
#include <gtest/gtest.h>

// Half a minute between the signals. The first is green or clears until 50 s, the second from 40 to
// 90 s: who passes it between 40 and 80 s has met no red.
TEST(Arterial, TheBandPassesEverySignal) {
    TwoSignals two(1320, 40, 700);
    const int north = NetworkBuilder::Slot("NB");
    const auto bandAt = [&](int node, bool whole, const char* street) {
        TArtList arterial(two.net);
        TGreenFlowPattern band;
        band.CalcBandwidth(arterial, node, north, SIM_100_TH_PERCENTILE, whole, street, "%any%");
        return band;
    };
    for (const char* street : {"", "Main Street"})
        for (const auto& [node, from, to] : {std::tuple{6, 400, 800}, {5, 100, 500}}) {
            const TGreenFlowPattern band = bandAt(node, true, street);
            EXPECT_EQ(band.mFlowCycle, 900);
            EXPECT_EQ(band.TotalTimeFlowRateOverBase(0), 400);
            EXPECT_EQ(band.FindBeginPulse(), from);
            EXPECT_EQ(band.FindEndPulse(), to);
        }
    EXPECT_EQ(bandAt(6, false, "").FindBeginPulse(), 400); // with the signal before
    EXPECT_TRUE(bandAt(5, false, "").OneIntervalWithNoFlowRate());
    EXPECT_TRUE(bandAt(2, true, "").OneIntervalWithNoFlowRate()); // no signal stands there
    EXPECT_TRUE(bandAt(5, true, "Oak Street").OneIntervalWithNoFlowRate());

    two.signal(5).SPlan()->SetTimePlanData(700, itCycle); // 70 s and 90 s have no band
    EXPECT_TRUE(bandAt(6, true, "").OneIntervalWithNoFlowRate());
}

TEST(Arterial, ListsItsNodesInTheDirectionOfTravel) {
    TwoSignals two(1320, 0, 700);
    TArtList arterial(two.net);
    const int north = NetworkBuilder::Slot("NB"), south = NetworkBuilder::Slot("SB");
    arterial.BuildArterialList(5, north, "", "%any%");
    ASSERT_EQ(arterial.Count(), 4);
    const int nodes[] = {1, 5, 6, 2};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(arterial.node(i).nde, nodes[i]);
    EXPECT_EQ(arterial.GetNodeArterialForwardAppId(1), north);
    EXPECT_EQ(arterial.GetNodeArterialBackwardAppId(1), south);
    EXPECT_EQ(arterial.GetApp(2), SApproach(two.signal(6), north));
}

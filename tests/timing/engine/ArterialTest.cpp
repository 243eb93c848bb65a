#include "ArterialDirections.h"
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

// The lane sheets of its signals name a street only as far as the next bend.
TEST(Arterial, NeedsNoNameBetweenItsBends) {
    TCalcNetwork net;
    const NetTrans trans(net, false);
    NetworkBuilder town(net);
    for (const int id : {1, 6}) town.External(id, 1000 * id, 0);
    for (const int id : {2, 5}) {
        town.Signal(id, 1000 * id, 0);
        town.External(id + 10, 1000 * id, 900);
        town.Street("Side Street", 30, {id + 10, id});
    }
    for (const int id : {3, 4}) town.Bend(id, 1000 * id, 0);
    town.Street("Main Street", 30, {1, 2, 3});
    town.Street("", 30, {3, 4});
    town.Street("Main Street", 30, {4, 5, 6});
    town.Connect();
    for (const int start : {2, 5}) {
        TArtList arterial(net);
        arterial.BuildArterialList(start, NetworkBuilder::Slot("EB"), "Main Street", "%any%");
        EXPECT_EQ(arterial.Count(), 6) << start;
    }
}

//     13               15                 The signals 3 and 4 have a zone, the bends 5 and 8, the
//      |                |                 minor street at 6 and the ends of streets none. At 6 the
//  1 - 3 --- 5 -------- 6                 street turns.
//      |                  \\ 4 --- 8 - 2
TEST(Arterial, OfAZoneLeadsOverBendsAndMinorStreetsBetweenItsSignals) {
    TCalcNetwork net;
    {
        const NetTrans trans(net, false);
        NetworkBuilder town(net);
        for (const auto& [id, x, y] :
             {std::tuple{1, -900, 0}, {2, 5000, -900}, {13, 0, 900}, {15, 2000, 900}})
            town.External(id, x, y);
        town.Bend(5, 1000, 0);
        town.Bend(8, 4000, -900);
        town.Stop(6, 2000, 0);
        town.Signal(3, 0, 0).mNodeZone = "A";
        town.Signal(4, 2900, -900).mNodeZone = "A";
        town.Street("Main Street", 30, {1, 3, 5, 6, 4, 8, 2});
        town.Street("Oak Street", 30, {13, 3});
        town.Street("Elm Street", 30, {15, 6});
        town.Connect();
    }
    const auto nodes = [&](int start) {
        TArtList arterial(net);
        arterial.BuildArterialList(start, NetworkBuilder::Slot("EB"), "Main Street", "A");
        std::vector<int> ids;
        for (int i = 0; i < arterial.Count(); ++i) ids.push_back(arterial.node(i).nde);
        return ids;
    };
    EXPECT_EQ(nodes(3), (std::vector{3, 5, 6, 4}));
    for (const auto& [id, lies] :
         {std::pair{3, true}, {5, true}, {6, true}, {8, false}, {2, false}, {15, false}})
        EXPECT_EQ(LiesInZone(net, *net.NetNode(id), "A"), lies) << id;

    net.NetNode(6)->mNodeZone = "B";
    EXPECT_EQ(nodes(3), (std::vector{3}));
    EXPECT_FALSE(LiesInZone(net, *net.NetNode(5), "A"));
}

//       4 ------ 3 -- 13        Signals 1 and 3, bends 2 and 4, 1000 ft from one to the next
//       |        |
//  11 - 1 ------ 2
TEST(Arterial, ReportsGoRoundARingOnce) {
    TCalcNetwork net;
    {
        const NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(1, 0, 0);
        town.Bend(2, 1000, 0);
        town.Signal(3, 1000, 1000);
        town.Bend(4, 0, 1000);
        town.External(11, -900, 0);
        town.External(13, 1900, 1000);
        town.Street("Loop Road", 30, {1, 2, 3, 4, 1});
        town.Street("Main Street", 30, {11, 1});
        town.Street("Main Street", 30, {13, 3});
        town.Connect();
        town.Leg(1, "SB", {1, 80}, {}, {0, 40, true});
        town.Leg(1, "WB", {}, {1, 50}, {0, 60, true});
        town.Leg(3, "NB", {1, 70}, {}, {0, 30, true});
        town.Leg(3, "EB", {}, {1, 50}, {0, 90, true});
    }
    const auto directions = DirectionsOfArterial(net, "Loop Road", "%any%", 0);
    ASSERT_EQ(directions.size(), 2);
    for (const ArterialDirection& direction : directions) {
        EXPECT_EQ(direction.stops.size(), 2);
        EXPECT_EQ(direction.distance, 4000);
    }
    EXPECT_TRUE(LiesInZone(net, *net.NetNode(4), "%any%"));
}

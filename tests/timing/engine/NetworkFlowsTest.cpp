#include "N1.h"
#include "NetworkGenerator.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodeSUnit.h"
#include <gtest/gtest.h>
#include <random>

namespace {

std::vector<TFlowPattern> Departures(const TCNetwork& net) {
    std::vector<TFlowPattern> departures;
    for (TCNode* node : net.Nodes())
        if (AsSignal(node))
            ForEachLaneGroup(*node, [&](const TSLaneGroup& group) {
                for (int s = 1; s <= kScenarios; ++s)
                    departures.push_back(group.depFlows[s][kFlowPasses]);
            });
    return departures;
}

void RecalculateAll(TCNetwork& net) {
    NetTrans trans(net, false);
    for (TCNode* node : net.Nodes()) node->AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
    trans.end();
}

} // namespace

// An edit recalculates only the signals that it reaches, and nobody can tell.
TEST(NetworkFlows, OneEditGivesWhatAFullRecalculationGives) {
    TCalcNetwork net;
    {
        NetTrans trans(net, false);
        MakeGridNetwork(net, 7, 7);
        trans.end();
    }
    RecalculateAll(net);
    for (const int id : {12, 31, 40}) {
        ASSERT_TRUE(AsSignal(net.NetNode(id)));
        TSLaneGroup& group = *SLaneGroup(*net.NetNode(id), 2, LN_THRU);
        const auto before = Departures(net);
        group.SetData(700, itVolume);
        const auto after = Departures(net);
        RecalculateAll(net);
        const auto all = Departures(net);
        size_t changed = 0;
        for (size_t i = 0; i < after.size(); ++i) {
            changed += !after[i].IsExact(before[i]);
            EXPECT_TRUE(after[i].IsExact(all[i])) << "after an edit of node " << id;
        }
        EXPECT_GT(changed, 20U);
        EXPECT_LT(changed, after.size() / 2);
    }
}

// Vehicles that turn north at the first signal share the lanes there with pedestrians: with one
// lane less they wait longer.
TEST(NetworkFlows, LanesCountAtBothEndsOfALink) {
    TwoSignals two(1000, 0, 1000);
    TSLaneGroup& right = *SLaneGroup(two.signal(5), NetworkBuilder::Slot("WB"), LN_RIGHT_TURN);
    right.mLaneGroupLanesNumber = 1;
    right.mLaneGroupVolume = 200;
    right.mLaneGroupConflictPeds = 300;
    RecalculateAll(two.net);
    const int before = OverridableValue(right.mSatFlowRatePerm);
    two.northbound(6).SetData(1, IT_LANE_GROUP_LANES);
    const int after = OverridableValue(right.mSatFlowRatePerm);
    EXPECT_LT(after, before);
    RecalculateAll(two.net);
    EXPECT_EQ(OverridableValue(right.mSatFlowRatePerm), after);
}

// Six busy signals on short links under every kind of control, where queues block one another:
// whatever is edited, the figures are those of the network as it stands.
TEST(NetworkFlows, FiguresDoNotDependOnTheEditsBefore) {
    std::mt19937 random(21);
    const auto pick = [&](int least, int most) {
        return least + static_cast<int>(random() % static_cast<unsigned>(most - least + 1));
    };
    const auto figures = [](TCalcNetwork& net) {
        net.CalcNetMOEs(0);
        std::vector<int> all;
        for (TCNode* node : net.Nodes())
            if (AsSignal(node))
                ForEachLaneGroup(*node, [&](const TSLaneGroup& group) {
                    all.insert(all.end(), {group.mLGTotalVolume, group.GetSatFlowRateProt(),
                                           OverridableValue(group.mSatFlowRatePerm),
                                           group.GetSatFlowRateRTOR(), group.mLaneGroupDelay,
                                           group.blockDelay, group.stops});
                });
        return all;
    };
    for (int town = 0; town < 12; ++town) {
        TCalcNetwork net;
        NetTrans trans(net, false);
        MakeGridNetwork(net, 2, 3);
        std::vector<TSSignal*> signals;
        for (TCNode* node : net.Nodes())
            if (TSSignal* signal = AsSignal(node)) signals.push_back(signal);
        for (TSSignal* signal : signals) {
            for (const char* leg : {"NB", "SB", "EB", "WB"})
                NetworkBuilder(net).Leg(signal->mNodeId, leg, {pick(0, 1), pick(0, 300), true},
                                        {pick(1, 3), pick(100, 1500)},
                                        {pick(0, 1), pick(0, 300), true});
            signal->Plan()->mTimePlanControlType = static_cast<SIM_ControlTypeEnum>(pick(0, 3));
        }
        trans.end();
        RecalculateAll(net);
        for (int edit = 0; edit < 6; ++edit) {
            TSSignal& signal = *signals[static_cast<size_t>(pick(0, 5))];
            TSLaneGroup& group = *SLaneGroup(signal, 2 * pick(1, 4), LN_THRU);
            switch (edit % 3) {
            case 0: group.SetData(pick(0, 1500), itVolume); break;
            case 1: group.SetData(pick(1, 3), IT_LANE_GROUP_LANES); break;
            case 2: signal.SetNodeData(pick(50, 150) * 10, itCycle); break;
            }
            const auto told = figures(net);
            RecalculateAll(net);
            EXPECT_EQ(told, figures(net))
                << "town " << town << ", edit " << edit << " of node " << signal.mNodeId;
        }
    }
}

// A third of the vehicles begins along the link. Weights move the others between their origins, and
// lose nobody.
TEST(NetworkFlows, WeightedLinksKeepTheirVehicles) {
    TwoSignals two(1500, 0, 1400);
    TSLaneGroup& group = two.northbound(6);
    group.SLaneGroupSApproach().SetData(40, itMidBlock);
    const int south = NetworkBuilder::Slot("NB");
    for (const int weight : {120, 0}) {
        group.SetWeightFactor(weight, south);
        const TInpFlow& inputs = group.inpFlow;
        EXPECT_EQ(inputs.perc10000[0] + (inputs.numFlows() > 1 ? inputs.perc10000[1] : 0), 10000)
            << weight;
        if (weight == 0) continue;
        ASSERT_EQ(inputs.numFlows(), 2);
        EXPECT_NEAR(inputs.perc10000[1], 10000 * group.fromVol[south] / 1400.0, 20);
    }
}

TEST(NetworkFlows, WeightsCountAlsoWhereNobodyDrivesStraightOn) {
    const auto fromSouth = [](NetworkBuilder::Movement left, int through) {
        TwoSignals two(1500, 0, 1400);
        NetTrans trans(two.net);
        NetworkBuilder(two.net).Leg(6, "NB", left, {2, through}, {0, 600, true});
        two.signal(6).AddToNodeCurrentChanges({dirVol, dirLane});
        trans.end();
        two.northbound(6).SetWeightFactor(120, NetworkBuilder::Slot("NB"));
        const TInpFlow& inputs = two.northbound(6).inpFlow;
        return inputs.numFlows() > 1 ? inputs.perc10000[1] : 0;
    };
    EXPECT_GT(fromSouth({0, 800, true}, 0), 9000);
    EXPECT_NEAR(fromSouth({0, 800, true}, 0), fromSouth({0, 799, true}, 1), 100);
}

// 400 of 1,400 come out of the side street. Nobody who turns at the second signal has driven
// straight on at the first one.
TEST(NetworkFlows, EachInALaneBringsTheWeightsOfHisOrigins) {
    const int north = NetworkBuilder::Slot("NB"), east = NetworkBuilder::Slot("EB");
    for (const int through : {0, 1, 10, 100, 400}) {
        TwoSignals two(1500, 0, 1400);
        NetTrans trans(two.net);
        NetworkBuilder town(two.net);
        town.Leg(5, "EB", {1, 400}, {1, 500}, {0, 0});
        town.Leg(6, "NB", {0, 800 - through, true}, {2, through}, {0, 600, true});
        for (const int id : {5, 6}) two.signal(id).AddToNodeCurrentChanges({dirVol, dirLane});
        trans.end();
        for (const int turn : {LN_LEFT_TURN, LN_RIGHT_TURN})
            SLaneGroup(two.signal(6), north, turn)->SetWeightFactor(0, north);
        const TInpFlow& inputs = two.northbound(6).inpFlow;
        int all = inputs.perc10000[0], fromSideStreet = 0;
        for (int i = 1; i < inputs.numFlows(); ++i) {
            all += inputs.perc10000[i];
            if (inputs.Dirs[i] == east) fromSideStreet += inputs.perc10000[i];
        }
        EXPECT_NEAR(all, 10000, 5) << through;
        EXPECT_NEAR(fromSideStreet, 10000 * 400 / 1400, 5) << through;
    }
}

// By the weights all 300 who turn left come out of the side street, by the counts only 100 do.
TEST(NetworkFlows, NobodyArrivesTwiceWhereCountsContradictTheWeights) {
    const int north = NetworkBuilder::Slot("NB");
    TwoSignals two(1500, 20, 1000);
    NetTrans trans(two.net);
    NetworkBuilder town(two.net);
    town.Leg(5, "EB", {1, 100}, {1, 500}, {0, 0});
    town.Leg(6, "NB", {1, 300}, {1, 800}, {0, 0});
    for (const int id : {5, 6}) two.signal(id).AddToNodeCurrentChanges({dirVol, dirLane});
    trans.end();
    SLaneGroup(two.signal(6), north, LN_LEFT_TURN)->SetWeightFactor(0, north);
    const TInpFlow& inputs = two.northbound(6).inpFlow;
    int all = inputs.perc10000[0];
    for (int i = 1; i < inputs.numFlows(); ++i) all += inputs.perc10000[i];
    EXPECT_NEAR(all, 10000, 5);
}

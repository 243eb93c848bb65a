// Ordinary streets: one vehicle more changes little, and more traffic never waits less.
#include "N1.h"
#include "Wrapping.h"
#include <gtest/gtest.h>

namespace {

DelayInfo DelaysOf(TSLaneGroup& group) {
    DelayInfo delays;
    group.CalcLGDelays(delays);
    return delays;
}

double HcmDelayOf(TSLaneGroup& group) {
    group.Signal()->CalcHCMDelay();
    return group.HCM_Delay;
}

// One signal, 90 s. Left turns have a phase on the north-south street; on the other one they wait
// for gaps in the only lane.
struct Junction {
    struct Traffic {
        int mainLeft = 60, left = 0, opposing = 250;
    };
    Junction(SIM_ControlTypeEnum control, Traffic traffic) {
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Crossroads(5, 2000, {.south = 1, .north = 2, .west = 3, .east = 4});
        for (const char* leg : {"NB", "SB"})
            town.Leg(5, leg, {1, traffic.mainLeft}, {2, 900}, {0, 0});
        town.Leg(5, "EB", {0, traffic.left, true}, {1, 50}, {0, 0});
        town.Leg(5, "WB", {0, 0}, {1, traffic.opposing}, {0, 0});
        town.Timing(5, control, 0, {{1, 15}, {2, 40}, {5, 15}, {6, 40}, {4, 35}, {8, 35}});
        TSSignal& signal = *AsSignal(net.NetNode(5));
        for (const char* leg : {"NB", "SB"})
            signal.SetLaneGroupTurnType(NetworkBuilder::Slot(leg), LN_LEFT_TURN, "Prot");
        signal.AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        trans.end();
        net.CalcNetMOEs(0);
    }
    TSLaneGroup& Group(const char* leg, int movement = LN_THRU) {
        return *SLaneGroup(*net.NetNode(5), NetworkBuilder::Slot(leg), movement);
    }
    TCalcNetwork net;
};

} // namespace

// Left turns need a longer green than the phase would have if everybody drove straight on.
TEST(OrdinaryStreets, AnActuatedGreenLastsAsLongAsLeftTurnsNeedIt) {
    for (const auto control : {ACT_COORDINATED_CONTROLLER_TYPE, ACTUATED_CONTROLLER_TYPE}) {
        DelayInfo before = DelaysOf(Junction(control, {}).Group("EB"));
        for (int left = 10; left <= 160; left += 10) {
            const DelayInfo delays = DelaysOf(Junction(control, {.left = left}).Group("EB"));
            EXPECT_GT(delays.mTotalDelay, before.mTotalDelay - 1) << left;
            EXPECT_LT(delays.mTotalDelay, before.mTotalDelay + 10) << left;
            EXPECT_LT(delays.x, 0.9) << left;
            before = delays;
        }
    }
}

// Whose phase is skipped in most cycles is nobody who would miss it.
TEST(OrdinaryStreets, FewLeftTurnsWaitNoLongerThanMany) {
    constexpr auto kControl = ACT_COORDINATED_CONTROLLER_TYPE;
    const double many = HcmDelayOf(Junction(kControl, {.mainLeft = 60}).Group("NB", LN_LEFT_TURN));
    for (int few = 1; few <= 40; few += 3) {
        Junction junction(kControl, {.mainLeft = few});
        EXPECT_LT(HcmDelayOf(junction.Group("NB", LN_LEFT_TURN)), many + 2) << few;
        EXPECT_GE(junction.Group("NB").mHCM_Green, 40 - 4) << few; // the street has its split
    }
}

// An actuated signal's cycles differ, and its busy street still has one ratio by both methods.
TEST(OrdinaryStreets, TheHcmKnowsTheCapacityOfAnActuatedStreet) {
    for (const int left : {0, 60, 140}) {
        Junction junction(ACTUATED_CONTROLLER_TYPE, {.left = left, .opposing = 500});
        for (const char* leg : {"NB", "EB", "WB"}) {
            HcmDelayOf(junction.Group(leg));
            EXPECT_NEAR(junction.Group(leg).HCM_X, DelaysOf(junction.Group(leg)).x, 0.04)
                << leg << left;
        }
    }
}

// Phases 3 and 7 are the left turns' arrows, both at once. Who drives straight on has red then, and
// whoever waits behind him as well.
TEST(OrdinaryStreets, AnArrowMovesNobodyWhoHasRed) {
    const std::vector<NetworkBuilder::Split> equal{{2, 40}, {6, 40}, {3, 15},
                                                   {7, 15}, {4, 35}, {8, 35}},
        longer{{2, 40}, {6, 40}, {3, 15}, {7, 25}, {4, 35}, {8, 25}};
    const auto delay = [](int left, const std::vector<NetworkBuilder::Split>& splits,
                          const std::vector<int>& lagging = {}) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Crossroads(5, 2000, {.south = 1, .north = 2, .west = 3, .east = 4});
        for (const char* leg : {"NB", "SB"}) town.Leg(5, leg, {0, 0}, {1, 500}, {0, 0});
        town.Leg(5, "EB", {0, left, true}, {1, 300}, {0, 0});
        town.Leg(5, "WB", {1, 100}, {1, 300}, {0, 0});
        town.Timing(5, PRETIMED_CONTROLLER_TYPE, 0, splits, lagging);
        net.NetNode(5)->AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        trans.end();
        net.CalcNetMOEs(0);
        return DelaysOf(*SLaneGroup(*net.NetNode(5), NetworkBuilder::Slot("EB"), LN_THRU))
            .mTotalDelay;
    };
    EXPECT_NEAR(delay(1, equal), delay(0, equal), 0.5);
    EXPECT_GT(delay(40, equal), delay(0, equal));
    EXPECT_LT(delay(40, equal, {7}), delay(40, equal)); // one runs beside the street's own green
    // A longer arrow keeps the opposite side back for 10 s in which the street has green already.
    EXPECT_NEAR(delay(40, longer), delay(40, equal), 1);
}

// Left turns in the only lane have arrows of 8 s beside them, and give way besides.
TEST(OrdinaryStreets, ATypedCycleTakenBackLeavesTheSameSplits) {
    for (const int mainStreet : {350, 400, 450, 500}) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Crossroads(5, 2000, {.south = 1, .north = 2, .west = 3, .east = 4});
        for (const char* leg : {"NB", "SB"})
            town.Leg(5, leg, {0, 30, true}, {1, mainStreet}, {0, 0});
        for (const char* leg : {"EB", "WB"}) town.Leg(5, leg, {0, 30, true}, {1, 300}, {0, 0});
        town.Timing(5, PRETIMED_CONTROLLER_TYPE, 0,
                    {{1, 8}, {5, 8}, {2, 40}, {6, 40}, {3, 8}, {7, 8}, {4, 34}, {8, 34}});
        TSSignal& signal = *AsSignal(net.NetNode(5));
        signal.AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        trans.end();
        const auto splitFor = [&signal](int cycle) {
            signal.SetNodeData(cycle, itCycle);
            return signal.SPlan()->GetPhaseObject(2)->maxSplit;
        };
        const int split = splitFor(900);
        for (const int other : {700, 1000, 1100, 1500}) {
            splitFor(other);
            EXPECT_EQ(splitFor(900), split) << mainStreet << ", " << other;
        }
    }
}

// The queue of the next signal keeps those back who turn towards it, and who stands behind them.
TEST(OrdinaryStreets, FewWhoTurnIntoAFullStreetHoldUpFew) {
    double before = 0;
    for (const int turning : {0, 7, 15, 30, 60, 120, 240}) {
        TwoSignals two(300, 45, 1400);
        NetTrans trans(two.net);
        NetworkBuilder(two.net).Leg(5, "WB", {0, 0}, {1, 620 - turning}, {0, turning, true});
        two.signal(5).AddToNodeCurrentChanges({dirVol, dirLane});
        trans.end();
        two.net.CalcNetMOEs(0);
        const double blocked =
            DelaysOf(*SLaneGroup(two.signal(5), NetworkBuilder::Slot("WB"), LN_THRU)).delayBlock;
        EXPECT_GE(blocked, before);
        EXPECT_LT(blocked, 0.05 * turning + 0.1) << turning;
        before = blocked;
    }
    EXPECT_GT(before, 5);
}

// The second signal runs two cycles in one of the first, so that a platoon arrives at every other
// green.
TEST(OrdinaryStreets, QueuesDoNotDependOnTheZeroOfTheClock) {
    const auto queues = [](int zero) {
        TwoSignals two(900, 30, 1600);
        two.signal(6).SPlan()->SetTimePlanData(450, itCycle);
        NetTrans trans(two.net, false);
        for (const int id : {5, 6}) {
            TSTimePlan& plan = *two.signal(id).SPlan();
            for (const int phase : {2, 4, 6, 8}) {
                int16_t& start = plan.GetPhaseObject(phase)->mPhaseOffset;
                start = static_cast<int16_t>(
                    ModCycle(start + 10 * zero + (id == 6 ? 250 : 0), plan.mTimePlanCycle));
            }
            two.signal(id).AddToNodeCurrentChanges(dirVol);
        }
        trans.end();
        return two.northbound(6).CalcQueueInfo(false, false).maxQueues.items;
    };
    for (const int zero : {20, 45, 70}) EXPECT_EQ(queues(zero), queues(0)) << zero;
}

// Two lanes at the first signal are one at the second. Its green ends before the last of a platoon
// have passed; they still move up when others arrive at red, who stand there though a few may turn.
TEST(OrdinaryStreets, MoreTrafficHasNoShorterQueueWhereAStreetNarrows) {
    int before = 0;
    for (int volume = 900; volume <= 1400; volume += 20) {
        TwoSignals two(900, 65, volume);
        NetTrans trans(two.net);
        NetworkBuilder town(two.net);
        town.Leg(6, "NB", {0, 0}, {1, volume}, {0, 0});
        two.northbound(6).mSatFlowRateRTOR = MakeOverridden(5);
        for (const int node : {5, 6}) {
            town.Timing(node, PRETIMED_CONTROLLER_TYPE, node == 6 ? 65 : 0,
                        {{2, 70}, {6, 70}, {4, 20}, {8, 20}});
            two.signal(node).AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        }
        trans.end();
        const int queue = std::abs(two.northbound(6).CalcQueueInfo(false, false).maxQueues[0]);
        EXPECT_GE(queue, before) << volume;
        before = queue;
    }
}

// Minor streets, where nobody on the main one stops, lie between the signals.
TEST(OrdinaryStreets, PlatoonsPassAnyNumberOfMinorStreets) {
    for (int between = 0; between <= 9; ++between) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        std::vector<int> street{1, 10};
        town.External(1, -1000, 0);
        town.Signal(10, 0, 0);
        for (int i = 1; i <= between; ++i) {
            town.Stop(10 + i, 300 * i, 0);
            street.push_back(10 + i);
        }
        town.Signal(30, 300 * (between + 1), 0);
        town.External(2, 300 * (between + 4), 0);
        street.insert(street.end(), {30, 2});
        town.Street("Main Street", 30, street);
        for (const int node : street) {
            if (node <= 2) continue;
            const int x = net.NetNode(node)->mCNodePoint.x;
            town.External(100 + node, x, -900);
            town.External(200 + node, x, 900);
            town.Street("Street " + std::to_string(node), 30, {100 + node, node, 200 + node});
        }
        town.Connect();
        for (const int node : street) {
            if (node <= 2) continue;
            for (const char* leg : {"EB", "WB"}) town.Leg(node, leg, {0, 0}, {1, 600}, {0, 0});
            for (const char* leg : {"NB", "SB"}) town.Leg(node, leg, {0, 0}, {1, 50}, {0, 0});
            for (const char* leg : {"EB", "WB"}) town.Control(node, leg, UNSIGNAL_FREE);
            if (net.NetNode(node)->IsSignal())
                town.Timing(node, PRETIMED_CONTROLLER_TYPE, 0,
                            {{2, 50}, {6, 50}, {4, 40}, {8, 40}});
            net.NetNode(node)->AddToNodeCurrentChanges({dirVol, dirLane, dirPhase, dirUnsig});
        }
        trans.end();
        const TSLaneGroup& last =
            *SLaneGroup(*net.NetNode(30), NetworkBuilder::Slot("EB"), LN_THRU);
        ASSERT_EQ(last.inpFlow.numFlows(), 2) << between;
        EXPECT_EQ(last.inpFlow.mNodeIds[1], 10);
        EXPECT_EQ(last.inpFlow.perc10000[1], 10000);
    }
}

TEST(OrdinaryStreets, NobodyStopsTwiceInLightTraffic) {
    for (const int few : {1, 2, 3, 5, 8, 12, 20}) {
        Junction junction(PRETIMED_CONTROLLER_TYPE, {.mainLeft = few});
        EXPECT_LE(junction.Group("NB", LN_LEFT_TURN).stops, few);
    }
}

// Turns on red would serve even arrivals as they come, and hardly a platoon.
TEST(OrdinaryStreets, ProgressionDoesNotDependOnTurnsOnRed) {
    const auto factor = [](int onRed) {
        TwoSignals two(900, 70, 900);
        NetTrans trans(two.net);
        NetworkBuilder(two.net).Leg(6, "NB", {0, 0}, {2, 760}, {1, 140});
        TSLaneGroup& right = *SLaneGroup(two.signal(6), NetworkBuilder::Slot("NB"), LN_RIGHT_TURN);
        right.mSatFlowRateRTOR = MakeOverridden(onRed);
        two.signal(6).AddToNodeCurrentChanges({dirVol, dirLane});
        trans.end();
        HcmDelayOf(right);
        return right.HCM_PF;
    };
    EXPECT_GT(factor(0), 1.1);
    for (const int onRed : {50, 150, 400}) EXPECT_EQ(factor(onRed), factor(0)) << onRed;
}

// The only lane of an exit ramp, opposite an entrance, serves left and right turns.
TEST(OrdinaryStreets, OneRightTurnOnARampNeedsNoGreenOfItsOwn) {
    const auto utilisation = [](int right) {
        N1 n1;
        NetTrans trans(n1.net);
        NetworkBuilder town(n1.net);
        town.Leg(5, "EB", {1, 200}, {0, 0}, {0, right, true});
        town.Leg(5, "WB", {0, 0}, {0, 0}, {0, 0});
        n1.signal().AddToNodeCurrentChanges({dirVol, dirLane});
        trans.end();
        CalcIntersectionICU(n1.signal());
        return n1.signal().ICUTotal;
    };
    EXPECT_NEAR(utilisation(1), utilisation(0), 0.005);
    EXPECT_GT(utilisation(50), utilisation(1));
}

// Where the entrance isn't straight ahead, the way there is the ramp's first left turn, and the
// street its second one.
TEST(OrdinaryStreets, AnExitRampNeedsAsMuchGreenOppositeASlantingEntrance) {
    const auto utilisation = [](int slant) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        TSSignal& signal = static_cast<TSSignal&>(town.Signal(5, 0, 0));
        town.Crossroads(5, 1000, {.south = 1, .north = 2, .west = 3, .east = 4});
        net.NetNode(1)->mCNodePoint.x = slant;
        town.Connect();
        for (const char* leg : {"EB", "WB"}) town.Leg(5, leg, {}, {2, 500}, {});
        TCApproach& ramp = town.Approach(5, "SB");
        for (const auto& [leg, lanes, volume] : {std::tuple{"WB", 1, 160}, {"EB", 0, 190}}) {
            TCLaneGroup& group =
                *ramp.GetLaneGroup(ramp.FindDirectionToApproach(NetworkBuilder::Slot(leg)));
            group.mLaneGroupLanesNumber = static_cast<int16_t>(lanes);
            group.mLaneGroupVolume = static_cast<int16_t>(volume);
            group.mIsSharedBySettings = lanes == 0;
        }
        town.Timing(5, PRETIMED_CONTROLLER_TYPE, 0, {{4, 40}, {8, 40}, {6, 30}});
        signal.AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        trans.end();
        CalcIntersectionICU(signal);
        return signal.ICUTotal;
    };
    EXPECT_LT(utilisation(0), 0.8);
    EXPECT_NEAR(utilisation(1000), utilisation(0), 0.001);
}

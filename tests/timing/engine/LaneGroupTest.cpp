#include "LogLines.h"
#include "N1.h"
#include "PonGrapHelpUnit.h"
#include <gtest/gtest.h>

namespace {

DelayInfo Delays(N1& n1, const char* approach) {
    n1.net.CalcNetMOEs(0);
    DelayInfo info;
    n1.through(approach).CalcLGDelays(info);
    return info;
}

} // namespace

// Worked by hand: 50 s of green and clearance less 4 s lost; 2 x 1900 x 0.95 vehicles an hour of
// green. The queue of 44 s red clears 16.8 s into the green.
TEST(LaneGroup, TwoLanesUnderPretimedControl) {
    N1 n1;
    const DelayInfo info = Delays(n1, "NB");
    EXPECT_EQ(n1.through("NB").GetSatFlowRateProt(), 3610);
    EXPECT_EQ(info.gr10, 460);
    EXPECT_EQ(info.cap, 1845);
    EXPECT_NEAR(info.x, 0.542, 0.0005);
    EXPECT_NEAR(info.delay1, 14.862, 0.001);
    EXPECT_NEAR(info.mTotalDelay, 16.26, 0.01);
    const auto queues = n1.through("NB").CalcQueueInfo(false, false);
    EXPECT_EQ(queues.maxQueues[0], 192);
    EXPECT_EQ(queues.maxQueues[1], 248);
    EXPECT_FALSE(queues.metered);
}

TEST(LaneGroup, OneLaneUnderPretimedControl) {
    N1 n1;
    const DelayInfo info = Delays(n1, "EB");
    EXPECT_EQ(info.cap, 760);
    EXPECT_NEAR(info.x, 0.658, 0.0005);
    EXPECT_NEAR(info.delay1, 21.96, 0.01);
    EXPECT_NEAR(info.mTotalDelay, 27.05, 0.01);
    n1.signal().CalcHCMDelay();
    EXPECT_NEAR(n1.through("EB").HCM_Delay, 26.41, 0.01);
}

TEST(LaneGroup, RightTurnsShareTheThroughLanesEvenly) {
    N1 n1;
    NetTrans trans(n1.net);
    NetworkBuilder(n1.net).Leg(5, "NB", {0, 0}, {2, 600}, {1, 400, true});
    n1.signal().AddToNodeCurrentChanges({dirVol, dirLane});
    trans.end();
    TSLaneGroup& right = *SLaneGroup(n1.signal(), NetworkBuilder::Slot("NB"), LN_RIGHT_TURN);
    EXPECT_EQ(n1.through("NB").mLGTotalVolume, 696);
    EXPECT_EQ(right.mLGTotalVolume, 304);
    EXPECT_EQ(n1.through("NB").GetDirectionString(), "TR");
}

// 110 x 0.91 and 20 x 0.92 are 118.5 exactly: a half goes to the even number.
TEST(LaneGroup, GivesBackThePeakHourFactorsOfItsMovements) {
    N1 n1;
    TSLaneGroup &group = n1.through("NB"),
                &right = *SLaneGroup(n1.signal(), NetworkBuilder::Slot("NB"), LN_RIGHT_TURN);
    group.mAssignedSharedVolumes[LN_THRU] = 110;
    group.mAssignedSharedVolumes[LN_RIGHT_TURN] = 20;
    group.mLGTotalVolume = 130;
    group.mPeakHourFactor = 91;
    right.mPeakHourFactor = 92;
    EXPECT_EQ(group.GetLGVolSpec(VOL_ADJ_GROWTH), 118);
}

// Two signals half a minute apart on a street at 40 mph, both with 30 s of green and clearance in a
// cycle of 60 s.
TEST(LaneGroup, PlatoonsArriveWhenTheOffsetSaysSo) {
    TCalcNetwork net;
    net.netCycle = 600;
    NetTrans trans(net, false);
    NetworkBuilder town(net);
    town.External(1, -1760, 0);
    town.Signal(2, 0, 0);
    town.Signal(3, 1760, 0);
    town.External(4, 3520, 0);
    for (const int id : {5, 6}) town.External(id, id == 5 ? 0 : 1760, 1000);
    for (const int id : {7, 8}) town.External(id, id == 7 ? 0 : 1760, -1000);
    town.Street("Main Street", 40, {1, 2, 3, 4});
    town.Street("Ash Street", 30, {5, 2, 7});
    town.Street("Elm Street", 30, {6, 3, 8});
    town.Connect();
    for (const int signal : {2, 3}) {
        for (const char* leg : {"EB", "WB", "NB", "SB"})
            town.Leg(signal, leg, {0, 0}, {1, 600}, {0, 0});
        town.Timing(signal, PRETIMED_CONTROLLER_TYPE, 0, {{2, 30}, {6, 30}, {4, 30}, {8, 30}});
        net.NetNode(signal)->AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
    }
    net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
    trans.end();

    TSSignal& downstream = *AsSignal(net.NetNode(3));
    TSLaneGroup& group = *SLaneGroup(downstream, NetworkBuilder::Slot("EB"), LN_THRU);
    const auto delayAt = [&](int offset) {
        downstream.SetNodeData(offset, itOffset);
        net.CalcNetMOEs(0);
        DelayInfo info;
        group.CalcLGDelays(info);
        return info.delayControl;
    };
    ASSERT_EQ(group.inpFlow.numFlows(), 2);
    EXPECT_EQ(group.inpFlow.perc10000[1], 10000);
    EXPECT_EQ(group.inpFlow.tDelay[1], 300);
    const double met = delayAt(300), missed = delayAt(0), nearlyMet = delayAt(250);
    EXPECT_LT(met, 8);     // hardly anybody stops
    EXPECT_GT(missed, 20); // everybody waits for half a minute, less his place in the platoon
    EXPECT_GT(nearlyMet, met);
    EXPECT_LT(nearlyMet, missed);
}

TEST(Intersection, CapacityUtilisation) {
    N1 n1;
    CalcIntersectionICU(n1.signal());
    // SB 600 and WB 700 an hour on a lane of 1900, with 4 s lost each
    EXPECT_NEAR(n1.signal().ICUTotal, (120 * (600 + 700) / 1900.0 + 8) / 120, 0.0001);
    for (auto [icu, letter] :
         {std::pair{0.55, 'A'}, {0.5501, 'B'}, {1.0, 'F'}, {1.0901, 'H'}, {99.99, 'H'}})
        EXPECT_EQ(ICULevelOfService(icu), letter) << icu;
}

TEST(Intersection, DelayAndPhases) {
    N1 n1;
    n1.net.CalcNetMOEs(0);
    double delay = 0, sum = 0;
    std::string los;
    n1.signal().GetIntLOS(delay, los);
    for (const auto& [leg, volume] : {std::pair{"NB", 1000}, {"SB", 600}, {"EB", 500}, {"WB", 700}})
        sum += volume * Delays(n1, leg).mTotalDelay;
    EXPECT_NEAR(delay, sum / 2800, 0.001);
    EXPECT_EQ(los, std::string(1, DelayToLOS(delay)));

    const int north = NetworkBuilder::Slot("NB");
    EXPECT_EQ(n1.signal().GetPrimePhaseId(north, LN_THRU).phase, 2);
    // that of the street across
    EXPECT_TRUE(n1.signal().PhaseConflicts(4, SIM_PROTECTED, north, LN_THRU));
    // that of the oncoming traffic
    EXPECT_FALSE(n1.signal().PhaseConflicts(6, SIM_PROTECTED, north, LN_THRU));

    TSigIntervals intervals;
    n1.signal().CalcSigIntervals(intervals, false);
    EXPECT_EQ(intervals.mSigIntervalsNumber, 2);
    // the east-west street's; the cycle begins again
    EXPECT_EQ(intervals.intervals[0].finishTime, 0);
    EXPECT_EQ(intervals.intervals[1].finishTime, 500);
}

TEST(Intersection, TheMainStreetTurns) {
    N1 n1;
    n1.signal().SwitchMainStreetOrientation(1);
    EXPECT_EQ(n1.through("EB").PhaseId(SIM_PROTECTED, 0), 2);
    EXPECT_EQ(n1.through("WB").PhaseId(SIM_PROTECTED, 0), 6);
    EXPECT_EQ(n1.plan().mTimePlanMainStreetOrientation, 1);
    EXPECT_EQ(n1.phase(2).maxSplit, 400); // the east-west street keeps its 40 s
    n1.signal().SwitchMainStreetOrientation(0);
    EXPECT_EQ(n1.through("NB").PhaseId(SIM_PROTECTED, 0), 2);
    EXPECT_EQ(n1.phase(2).maxSplit, 500);
}

// Nobody can say how many vehicles leave on 50 million vehicles an hour of green. The others don't
// mind.
TEST(LaneGroup, OneThatFailsStopsNoOther) {
    N1 n1;
    const LogLines log;
    n1.through("EB").SetData(50'000'000, itProtSat);
    n1.through("NB").SetData(900, itVolume);
    EXPECT_EQ(Delays(n1, "EB").mTotalDelay, -1);
    EXPECT_FALSE(log.lines.empty());
    for (const std::string& line : log.lines)
        EXPECT_EQ(line, "Error: Node #5 EBT could not be calculated: Integer overflow");

    N1 fresh;
    fresh.through("NB").SetData(900, itVolume);
    for (const char* leg : {"NB", "SB", "WB"})
        EXPECT_EQ(Delays(n1, leg).mTotalDelay, Delays(fresh, leg).mTotalDelay) << leg;
}

TEST(LaneGroup, ASingleUTurnLeavesTheProtectedLeftTurnItsPhase) {
    N1 n1;
    const int NB = NetworkBuilder::Slot("NB");
    const auto set = [&](int uTurns) {
        NetTrans trans(n1.net);
        NetworkBuilder(n1.net).Leg(5, "NB", {1, 150}, {2, 1000}, {0, 0});
        SLaneGroup(n1.signal(), NB, LN_U_TURN)->SetData(uTurns, itVolume);
        n1.signal().SetLaneGroupTurnType(NB, LN_LEFT_TURN, "Prot");
        n1.signal().AddToNodeCurrentChanges({dirVol, dirLane});
        trans.end();
        n1.net.CalcNetMOEs(0);
        DelayInfo info;
        SLaneGroup(n1.signal(), NB, LN_LEFT_TURN)->CalcLGDelays(info);
        return info;
    };
    const DelayInfo without = set(0), with = set(1);
    EXPECT_EQ(with.cap, without.cap);
    EXPECT_NEAR(with.mTotalDelay, without.mTotalDelay, 1);
}

// The way straight on from a leg that stands askew is a left turn, too.
TEST(LaneGroup, LeftTurnsWaitForOncomingTrafficAlsoWhereLegsStandAskew) {
    const auto capacity = [](const PointInfo& east) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.External(1, 0, -2000);
        town.External(2, 0, 2000);
        town.External(3, -2000, 0);
        town.External(4, east.x, east.y);
        town.Street("Main Street", 30, {1, 5, 2});
        for (const int end : {3, 4}) town.Street("Street " + std::to_string(end), 30, {end, 5});
        town.Connect();
        TSSignal& signal = *AsSignal(net.NetNode(5));
        const auto movement = [&](int from, int to) -> TSLaneGroup& {
            TSApproach& leg = *SApproach(signal, signal.FindApproachIdFromNode(from));
            return *leg.GetLG(leg.FindDirectionToApproach(signal.FindApproachIdFromNode(to)));
        };
        for (const auto& [from, to, lanes, volume] : {std::array{1, 2, 1, 300},
                                                      {2, 1, 1, 300},
                                                      {3, 4, 1, 1100},
                                                      {4, 3, 1, 100},
                                                      {4, 1, 0, 100}}) {
            movement(from, to).SetData(lanes, IT_LANE_GROUP_LANES);
            movement(from, to).SetData(volume, itVolume);
        }
        trans.end();
        net.CalcNetMOEs(0);
        DelayInfo info;
        movement(4, 3).CalcLGDelays(info);
        return info.cap;
    };
    const int straight = capacity({2000, 0, 0});
    EXPECT_LT(straight, 200);
    EXPECT_EQ(capacity({1500, -1300, 0}), straight);
}

// 0.95 is the factor of a left turn that nobody opposes.
TEST(LaneGroup, PermittedLeftTurnsGiveWayOnlyToWhomIsGreenWithThem) {
    N1 n1;
    const auto factor = [&](bool oneAfterTheOther) {
        NetTrans trans(n1.net);
        NetworkBuilder(n1.net).Leg(5, "NB", {1, 150}, {2, 1000}, {0, 0});
        const bool singleRing[] = {false, oneAfterTheOther, false};
        n1.plan().setPhaseSeq(singleRing, false);
        n1.signal().AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
        trans.end();
        return OverridableValue(SLaneGroup(n1.signal(), NetworkBuilder::Slot("NB"), LN_LEFT_TURN)
                                    ->mFfLT1000[SIM_PERMITTED]);
    };
    EXPECT_LT(factor(false), 500);
    EXPECT_EQ(n1.plan().mTimePlanCycle, 900);
    EXPECT_EQ(factor(true), 950);
    EXPECT_EQ(n1.plan().mTimePlanCycle, 1400);
}

#include "N1.h"
#include "PonApproachIds.h"
#include <cmath>
#include <gmock/gmock.h>
#include <set>

namespace {

TSLaneGroup& Turn(TSSignal& signal, const char* leg, int movement) {
    return *SLaneGroup(signal, NetworkBuilder::Slot(leg), movement);
}

void GiveLane(N1& n1, TSLaneGroup& turn, int volume, int lanes = 1) {
    NetTrans trans(n1.net);
    turn.mLaneGroupLanesNumber = static_cast<int16_t>(lanes);
    turn.mLaneGroupVolume = static_cast<int16_t>(volume);
    n1.signal().AddToNodeCurrentChanges({dirVol, dirLane});
    trans.end();
}

} // namespace

// Northbound right turns merge on red with the eastbound vehicles, which pass at 1250 an hour of
// their green: every gap of 6.2 s lets one turn, every further 3.3 s another one.
TEST(Intersection, RightTurnsOnRedUseTheGapsOfTheCrossStreet) {
    N1 n1;
    TSLaneGroup& right = Turn(n1.signal(), "NB", LN_RIGHT_TURN);
    right.mNoRTOR = false;
    GiveLane(n1, right, 400);
    EXPECT_EQ(right.GetSatFlowRateRTOR(), 213);
    right.SetData(100, itVolume); // no more than there are
    EXPECT_EQ(right.GetSatFlowRateRTOR(), 100);
    right.SetData(55, itRTORSat);
    right.SetData(400, itVolume);
    EXPECT_EQ(right.GetSatFlowRateRTOR(), 55);
}

// The opposite left turn's green lets them walk. The sheets show those of turns alone.
TEST(Intersection, PedestriansOfAThroughMovementAreInNobodysWay) {
    N1 n1;
    TSLaneGroup &right = Turn(n1.signal(), "NB", LN_RIGHT_TURN),
                &left = Turn(n1.signal(), "SB", LN_LEFT_TURN);
    right.mNoRTOR = false;
    GiveLane(n1, right, 1500);
    GiveLane(n1, left, 0);
    left.SetPhases({4}, {}, false);
    n1.through("NB").SetData(50, itVolume); // who would block the others
    const int flow = right.GetSatFlowRateRTOR();
    n1.through("SB").SetData(300, itPeds);
    EXPECT_EQ(right.GetSatFlowRateRTOR(), flow);
}

TEST(Intersection, NoMoreTurnOnRedThanThereAreWhereOthersUseTheLane) {
    N1 n1;
    Turn(n1.signal(), "NB", LN_RIGHT_TURN).mNoRTOR = false;
    n1.through("NB").mLaneGroupVolume = 0;
    GiveLane(n1, Turn(n1.signal(), "NB", LN_LEFT_TURN), 130, 0);
    GiveLane(n1, Turn(n1.signal(), "NB", LN_RIGHT_TURN), 7, 0);
    EXPECT_EQ(n1.through("NB").GetSatFlowRateRTOR(), 7);
}

TEST(Intersection, TrafficWithoutLanesHasNoCapacityOnRedEither) {
    N1 n1;
    TSLaneGroup& right = Turn(n1.signal(), "NB", LN_RIGHT_TURN);
    right.mNoRTOR = false;
    n1.through("NB").mLaneGroupLanesNumber = n1.through("NB").mLaneGroupVolume = 0;
    GiveLane(n1, right, 45);
    DelayInfo info;
    right.CalcVCRatioAct(info);
    EXPECT_GT(info.x, 0);
    GiveLane(n1, right, 45, 0); // it counts with the way straight on
    n1.through("NB").CalcVCRatioAct(info);
    EXPECT_LT(info.x, 0);
}

// 46 s of green. The 1000 oncoming vehicles on two lanes need 14.2 s of it; in the rest a left turn
// is worth 3.49 through cars.
TEST(Intersection, LeftTurnsWaitForTheOncomingQueue) {
    N1 n1;
    TSLaneGroup& left = Turn(n1.signal(), "SB", LN_LEFT_TURN);
    GiveLane(n1, left, 100);
    EXPECT_EQ(OverridableValue(left.mFfLT1000[SIM_PERMITTED]), 198);
    EXPECT_EQ(OverridableValue(left.mFfLT1000[SIM_PROTECTED]), 950);
    EXPECT_EQ(OverridableValue(left.mSatFlowRatePerm), 376);
    EXPECT_NEAR(left.HCM_gQ, 14.18, 0.01);
}

// Left turns look for gaps in the oncoming volume as it is now, so that figures do not depend on
// the edits before.
TEST(Intersection, OneRecalculationSaysItAll) {
    N1 n1;
    n1.plan().SetTimePlanData(ACTUATED_CONTROLLER_TYPE, itControlType);
    for (const int phase : {2, 4, 6, 8}) n1.phase(phase).SetPhaseData(NO_RECALL, itRecall);
    GiveLane(n1, Turn(n1.signal(), "NB", LN_LEFT_TURN), 250);
    n1.through("NB").SetData(100, itVolume);
    n1.through("SB").SetData(1000, itVolume);
    const int clears = n1.phase(2).actinfo[SIM_50_TH_PERCENTILE].mQueueClear10;
    n1.signal().AddToNodeCurrentChanges(dirVol);
    NetTrans(n1.net).end();
    EXPECT_EQ(n1.phase(2).actinfo[SIM_50_TH_PERCENTILE].mQueueClear10, clears);
}

// Turns pass pedestrians more easily where they enter two lanes; the bay of the next signal,
// calculated later, is none.
TEST(Intersection, TurnsKnowTheLanesThatTheyEnterAtOnce) {
    TwoSignals two(1000, 0, 1000);
    NetTrans trans(two.net);
    TSLaneGroup& right = Turn(two.signal(5), "WB", LN_RIGHT_TURN); // towards node 6
    right.mLaneGroupLanesNumber = 1;
    right.mLaneGroupVolume = 100;
    right.mLaneGroupConflictPeds = 300;
    two.northbound(6).mLaneGroupLanesNumber = 1;
    Turn(two.signal(6), "NB", LN_LEFT_TURN).mLaneGroupLanesNumber = 1;
    two.northbound(6).SLaneGroupSApproach().mStorageLength[0] = 150;
    for (const int id : {5, 6}) two.signal(id).AddToNodeCurrentChanges({dirVol, dirLane});
    trans.end();
    const int satFlow = right.GetSatFlowRatePerm();
    two.signal(5).AddToNodeCurrentChanges(dirVol);
    NetTrans(two.net).end();
    EXPECT_EQ(right.GetSatFlowRatePerm(), satFlow);
}

// Fewer vehicles than before turn on red beside the pedestrians: those must not seem to walk all
// the time.
TEST(Intersection, TurnsOnRedForgetTheVolumesBefore) {
    N1 n1;
    n1.plan().SetTimePlanData(ACTUATED_CONTROLLER_TYPE, itControlType);
    NetTrans trans(n1.net);
    for (const auto& [leg, lanes, volume] : {std::tuple{"SB", 1, 500}, {"WB", 0, 200}}) {
        TSLaneGroup& right = Turn(n1.signal(), leg, LN_RIGHT_TURN);
        right.mNoRTOR = false;
        right.mLaneGroupLanesNumber = static_cast<int16_t>(lanes);
        right.mLaneGroupVolume = static_cast<int16_t>(volume);
        right.mLaneGroupConflictPeds = 100;
    }
    n1.through("WB").mNoRTOR = false;
    n1.through("SB").mLaneGroupVolume = 100;
    n1.signal().AddToNodeCurrentChanges({dirVol, dirLane});
    trans.end();
    Turn(n1.signal(), "WB", LN_RIGHT_TURN).SetData(20, itVolume);
    const int clears = n1.phase(6).actinfo[SIM_50_TH_PERCENTILE].mQueueClear10;
    n1.plan().RecalcIntFactors(3);
    EXPECT_EQ(n1.phase(6).actinfo[SIM_50_TH_PERCENTILE].mQueueClear10, clears);
}

TEST(Intersection, RightTurnsNeedTheTimeOfWhomTheyMeet) {
    N1 n1;
    GiveLane(n1, Turn(n1.signal(), "NB", LN_RIGHT_TURN), 400);
    CalcIntersectionICU(n1.signal());
    const int north = NetworkBuilder::Slot("NB");
    EXPECT_NEAR(n1.signal().ICURightTimeSum[north][LN_RIGHT_TURN],
                120 * (400 / 0.85 + 500) / 1900 + 8, 0.001);
    EXPECT_EQ(n1.signal().ICUCrossThruDir[north][LN_RIGHT_TURN], NetworkBuilder::Slot("EB"));
    EXPECT_EQ(n1.signal().ICUOnLeftDir[north][LN_RIGHT_TURN], 0);
}

// A diamond interchange: off-ramps from the north at node 5 and from the south at node 6, on-ramps
// across from them.
//
//             off-ramp 300 L   on-ramp
//                   |             |
//    EBT 500 ------ 5 -- 600 ft - 6 ------ WBT 500
//                   |             |
//                on-ramp    off-ramp 300 L
//
// On the bridge, 400 go straight on and 200 to the on-ramp, each way.
//
// Alone each signal needs 76.8 of 120 s for the turns to the on-ramp, the traffic from outside and
// the off-ramp, whose traffic turns left twice where the on-ramp leaves at a slant.
TEST(Intersection, TheSignalsOfADiamondShareTheirCycle) {
    for (const int slant : {0, 400}) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.External(1, -2000, 0);
        town.Signal(5, 0, 0);
        town.Signal(6, 600, 0);
        town.External(2, 2600, 0);
        town.External(10, 0, 1000);
        town.External(20, slant, slant ? -400 : -1000);
        town.External(610, 600 - slant, slant ? 400 : 1000);
        town.External(620, 600, -1000);
        town.Street("Bridge Road", 30, {1, 5, 6, 2});
        town.Street("West Ramps", 30, {10, 5, 20});
        town.Street("East Ramps", 30, {610, 6, 620});
        town.Connect();
        const DirectionEnum left = slant ? LN_LEFT_TURN_2 : LN_LEFT_TURN;
        for (const auto& [node, outer, inner, ramp] :
             {std::tuple{5, "EB", "WB", "SB"}, {6, "WB", "EB", "NB"}}) {
            town.Leg(node, outer, {0, 0}, {1, 500}, {0, 0});
            town.Leg(node, inner, {1, 200}, {1, 400}, {0, 0});
            TCLaneGroup& offRamp = *town.Approach(node, ramp).GetLaneGroup(left);
            offRamp.mLaneGroupLanesNumber = 1;
            offRamp.mLaneGroupVolume = offRamp.mPHFAdjustedVol = 300;
            town.Timing(node, PRETIMED_CONTROLLER_TYPE, 0,
                        {{1, 20}, {2, 40}, {4, 30}, {5, 20}, {6, 40}, {8, 30}});
            net.NetNode(node)->AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        }
        trans.end();

        TSSignal &west = *AsSignal(net.NetNode(5)), &east = *AsSignal(net.NetNode(6));
        CalcIntersectionICU(west);
        EXPECT_EQ(west.ICUDiamondI, 6);
        EXPECT_EQ(east.ICUDiamondI, 5);
        const double outer = 120 * 500 / 1900.0 + 4, toRamp = 120 * 200 / 1805.0 + 4,
                     offRamp = 120 * 300 / 1805.0 + 4, travel = 13.6;
        EXPECT_NEAR(east.ICUDLagging, outer + toRamp + offRamp, 0.001);
        EXPECT_NEAR(east.ICUDLeading, 2 * (2 * travel + outer - travel), 0.001);
        EXPECT_NEAR(west.icuVStoreOff, (10 + 1.28 * std::sqrt(10)) / (520 / 25.0), 0.001);
        EXPECT_NEAR(west.ICUTotal, (outer + toRamp + offRamp) / 120, 0.0001);
        EXPECT_EQ(east.ICUTotal, west.ICUTotal);

        {
            const NodeEdit edit(west, {dirVol, dirLane});
            town.Approach(5, "SB").GetLaneGroup(left)->mLaneGroupLanesNumber = 0;
        }
        CalcIntersectionICU(west);
        EXPECT_EQ(west.ICUDIso, 9999); // no time helps traffic without a lane
    }
}

TEST(Intersection, FreeRightTurnsStayFreeWhenTheMainStreetTurns) {
    N1 n1;
    TSLaneGroup& right = Turn(n1.signal(), "NB", LN_RIGHT_TURN);
    GiveLane(n1, right, 100);
    right.SetPhases({}, {{{-1, 0, 0, 0}}}, false);
    n1.signal().SwitchMainStreetOrientation(1);
    EXPECT_EQ(right.PhaseId(SIM_PERMITTED, 0), -1);
}

// Where nobody drives straight on, the left turn too leaves the phase that becomes the main
// street's.
TEST(Intersection, AnExitRampTurnsWithTheMainStreet) {
    N1 n1;
    TSLaneGroup& left = Turn(n1.signal(), "SB", LN_LEFT_TURN);
    GiveLane(n1, left, 100);
    n1.through("SB").SetData(0, IT_LANE_GROUP_LANES);
    ASSERT_EQ(left.PhaseId(SIM_PERMITTED, 0), 6);
    n1.signal().SwitchMainStreetOrientation(1);
    EXPECT_EQ(left.PhaseId(SIM_PERMITTED, 0), 4);
    n1.signal().SetLaneGroupTurnType(NetworkBuilder::Slot("SB"), LN_LEFT_TURN, "Split");
    EXPECT_EQ(left.PhaseId(SIM_PROTECTED, 0), 4);
    EXPECT_EQ(left.PhaseId(SIM_PERMITTED, 0), 0);
}

TEST(Intersection, AnOverlapFollowsItsLeftTurn) {
    N1 n1;
    TSSignal& signal = n1.signal();
    TSLaneGroup &left = Turn(signal, "NB", LN_LEFT_TURN), // to the west
        &right = Turn(signal, "EB", LN_RIGHT_TURN);       // from there
    GiveLane(n1, left, 100);
    GiveLane(n1, right, 100);
    const auto choose = [&](const char* leg, int turn, const char* type) {
        signal.SetLaneGroupTurnType(NetworkBuilder::Slot(leg), turn, type);
    };
    for (const auto& [before, after] : {std::pair{"Prot", "Split"}, {"Split", "pm+pt"}}) {
        choose("NB", LN_LEFT_TURN, before);
        choose("EB", LN_RIGHT_TURN, "pt+ov");
        const int own = n1.through("EB").PhaseId(SIM_PROTECTED, 0);
        choose("NB", LN_LEFT_TURN, after);
        EXPECT_THAT(right.ProtPhases().ids.items,
                    testing::UnorderedElementsAre(own, left.PhaseId(SIM_PROTECTED, 0), 0, 0))
            << after;
    }
    choose("NB", LN_LEFT_TURN, "Perm"); // which leaves nothing to overlap with
    EXPECT_EQ(right.ProtPhases()[1], 0);
    choose("NB", LN_LEFT_TURN, "Prot");
    choose("EB", LN_RIGHT_TURN, "Over");
    choose("NB", LN_LEFT_TURN, "Perm");
    EXPECT_STREQ(TCSignal::TurnTypeName(
                     signal.GetLaneGroupTurnType(NetworkBuilder::Slot("EB"), LN_RIGHT_TURN)),
                 "Perm");
}

// Nobody else has the arrow's phase then.
TEST(Intersection, WhoTurnsBackDoesNotKeepTheArrowOfTheLeftTurns) {
    for (const char* without : {"Perm", "Split"}) {
        N1 n1;
        TSSignal& signal = n1.signal();
        const auto choose = [&](const char* type) {
            signal.SetLaneGroupTurnType(NetworkBuilder::Slot("NB"), LN_LEFT_TURN, type);
        };
        TSLaneGroup &left = Turn(signal, "NB", LN_LEFT_TURN), &back = Turn(signal, "NB", LN_U_TURN);
        GiveLane(n1, left, 100);
        choose("Prot");
        back.SetData(8, itVolume);
        const int arrow = left.PhaseId(SIM_PROTECTED, 0);
        ASSERT_EQ(back.PhaseId(SIM_PERMITTED, 0), arrow);
        choose(without);
        EXPECT_EQ(n1.plan().GetCPhaseObject(arrow), nullptr) << without;
    }
}

// Who turns right out of the west leg enters the street that those from the north drive along.
TEST(Intersection, BothSidesOfAStreetRunTogetherAgainAfterASplitPhase) {
    const struct {
        const char *overlap, *after;
        bool isOneWay;
    } cases[] = {{"pm+ov", "Perm", false},
                 {"pt+ov", "Prot", false},
                 {"Over", "Perm", false},
                 {"pm+ov", "custom", true}}; // nobody comes from the north: it keeps its green
    for (const auto& c : cases) {
        N1 n1;
        TSSignal& signal = n1.signal();
        const auto choose = [&](const char* leg, int turn, const char* type) {
            signal.SetLaneGroupTurnType(NetworkBuilder::Slot(leg), turn, type);
        };
        if (c.isOneWay) {
            n1.through("SB").SetData(0, itVolume);
            n1.through("SB").SetData(0, IT_LANE_GROUP_LANES);
        }
        GiveLane(n1, Turn(signal, "NB", LN_LEFT_TURN), 100);
        GiveLane(n1, Turn(signal, "EB", LN_RIGHT_TURN), 100);
        choose("NB", LN_LEFT_TURN, "Prot");
        choose("EB", LN_RIGHT_TURN, c.overlap);
        choose("NB", LN_LEFT_TURN, "Split");
        choose("NB", LN_LEFT_TURN, "Perm");
        EXPECT_STREQ(TCSignal::TurnTypeName(
                         signal.GetLaneGroupTurnType(NetworkBuilder::Slot("EB"), LN_RIGHT_TURN)),
                     c.after)
            << c.overlap;
        if (!c.isOneWay) EXPECT_NE(n1.plan().mTimePlanRings[2], n1.plan().mTimePlanRings[6]);
    }
}

// The sides run one after the other for as long as one left turn is split.
TEST(Intersection, AnOverlapLosesItsGreenOnlyToThoseWhoRunBesideIt) {
    N1 n1;
    TSSignal& signal = n1.signal();
    const auto choose = [&](const char* leg, int turn, const char* type) {
        signal.SetLaneGroupTurnType(NetworkBuilder::Slot(leg), turn, type);
    };
    TSLaneGroup& right = Turn(signal, "EB", LN_RIGHT_TURN);
    GiveLane(n1, right, 100);
    for (const char* leg : {"NB", "SB"}) {
        GiveLane(n1, Turn(signal, leg, LN_LEFT_TURN), 100);
        choose(leg, LN_LEFT_TURN, "Split");
    }
    choose("EB", LN_RIGHT_TURN, "pm+ov");
    const int overlap = n1.through("NB").PhaseId(SIM_PROTECTED, 0);
    for (const char* type : {"Perm", "Split", "Perm"}) {
        choose("NB", LN_LEFT_TURN, type);
        EXPECT_EQ(right.PhaseId(SIM_PROTECTED, 0), overlap) << type;
    }
    choose("SB", LN_LEFT_TURN, "Perm");
    EXPECT_EQ(right.PhaseId(SIM_PROTECTED, 0), 0);
    EXPECT_NE(n1.plan().mTimePlanRings[2], n1.plan().mTimePlanRings[6]);
}

// It rests in green, and the side street is served when somebody comes.
TEST(Intersection, TheMainStreetsRecallStaysWhereItIs) {
    for (const auto control :
         {ACTUATED_CONTROLLER_TYPE, SEMI_CONTROLLER_TYPE, ACT_COORDINATED_CONTROLLER_TYPE}) {
        N1 n1;
        n1.signal().SetNodeData(control, itControlType);
        for (const char* leg : {"NB", "SB"}) n1.through(leg).SetData(0, itVolume);
        n1.signal().SwitchMainStreetOrientation(1);
        // Nobody comes: its 500 vehicles an hour have the whole cycle.
        const double x = 500 / 1900.0;
        n1.net.CalcNetMOEs(0);
        EXPECT_NEAR(n1.through("EB").mLaneGroupDelay / 500.0,
                    225 * (x - 1 + std::sqrt((x - 1) * (x - 1) + 16 * x / 1900)), 0.05);
    }
}

// The street's own phase goes on, so its walk and its recall are not those of the left turn.
TEST(Intersection, AProtectedLeftTurnIsTheSameWhateverItWasBefore) {
    std::set<int> delays;
    for (const char* former : {"Perm", "Split"}) {
        N1 n1;
        n1.signal().SetNodeData(ACT_COORDINATED_CONTROLLER_TYPE, itControlType);
        GiveLane(n1, Turn(n1.signal(), "NB", LN_LEFT_TURN), 100);
        for (const char* type : {former, "Prot"})
            n1.signal().SetLaneGroupTurnType(NetworkBuilder::Slot("NB"), LN_LEFT_TURN, type);
        n1.net.CalcNetMOEs(0);
        delays.insert(n1.signal().CalcSignalNodeDelay());
    }
    EXPECT_EQ(delays.size(), 1u);
}

// 1000 vehicles leave the first signal, 900 reach the second one: 100 stay on the way.
TEST(Intersection, WeightedLinksFollowTheVolumesUpstream) {
    TwoSignals two(1000, 0, 1000);
    TSLaneGroup& arriving = two.northbound(6);
    TSApproach& link = arriving.SLaneGroupSApproach();
    const int south = two.northbound(5).mLaneGroupApproachId;
    arriving.SetData(900, itVolume);
    link.CalcODVolFlows(true);
    EXPECT_EQ(arriving.fromVol[south], 900);
    EXPECT_EQ(link.SinkFromVol[south], 100);

    arriving.SetWeightFactor(50, south);
    EXPECT_TRUE(link.bLinkWeights);
    two.northbound(5).SetData(800, itVolume); // then 100 begin on the way
    EXPECT_EQ(arriving.fromVol[south], 800);
    EXPECT_EQ(arriving.fromVol[kPedApproach], 100);
}

TEST(Intersection, OneThatCannotBeCalculatedDoesNotStopTheOthers) {
    TwoSignals two(1000, 0, 1000);
    NetTrans trans(two.net);
    Turn(two.signal(5), "NB", LN_LEFT_TURN).mLaneGroupVolume = 50;
    // more than can be counted
    Turn(two.signal(5), "SB", LN_THRU).mSatFlowRateProt = MakeOverridden(50'000'000);
    two.northbound(6).mLaneGroupVolume = 700;
    for (const int id : {5, 6}) two.signal(id).AddToNodeCurrentChanges({dirVol, dirLane});
    EXPECT_NO_THROW(trans.end());
    EXPECT_EQ(two.northbound(6).mLGTotalVolume, 700);
    EXPECT_NEAR(two.northbound(6).depFlows[SIM_50_TH_PERCENTILE][1].FindAvarageFlowRate(), 700, 5);
}

// More than anybody can count wait behind a signal that lets four vehicles pass an hour: the others
// are told their delays.
TEST(Intersection, EndlessDelaysHaveALimit) {
    N1 n1;
    n1.through("EB").SetData(10, itProtSat);
    n1.through("EB").SetData(32000, itVolume);
    n1.net.CalcNetMOEs(0);
    EXPECT_EQ(n1.through("EB").mLaneGroupDelay, 100'000'000);
    EXPECT_GT(n1.through("WB").mLaneGroupDelay, 0);
}

#include "N1.h"
#include "PonGrapHelpUnit.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

std::vector<std::pair<int, int>> Steps(const TFlowPattern& profile) {
    std::vector<std::pair<int, int>> steps;
    for (int i = 0; i < profile.mFlowIntervalsNumber; ++i)
        steps.emplace_back(profile.mFlowIntervals[i].start, profile.mFlowIntervals[i].rate);
    return steps;
}

} // namespace

// ---- phases and greens ----

TEST(LaneGroup, RunsWithTheLeftTurnThatSharesItsLanes) {
    N1 n1;
    TSLaneGroup &through = n1.through("NB"),
                &left = *SLaneGroup(n1.signal(), NetworkBuilder::Slot("NB"), LN_LEFT_TURN);
    through.mSatFlowRateProt = MakeOverridden(3500);
    through.mSatFlowRatePerm = MakeOverridden(2500);
    left.mLaneGroupVolume = 100; // without a lane of its own
    left.mControlPhaseIds = {};
    left.SetPhaseId(4, SIM_PROTECTED, 0);
    through.UpdateLGPhases(); // while the left turn waits for phase 4, it stands in a lane
    EXPECT_THAT(through.mLGPhaseIds.items, ElementsAre(2, 4, 0, 0, 0, 0, 0, 0));
    EXPECT_EQ(through.capForPhase(2), 700);
    EXPECT_EQ(through.capForPhase(4), 3500);
    EXPECT_EQ(through.mLGPhaseProtPerm[0], SIM_PERMITTED);
    EXPECT_EQ(through.mLGPhaseProtPerm[1], SIM_PROTECTED);

    left.SetPhaseId(2, SIM_PERMITTED, 0);
    through.UpdateLGPhases();
    EXPECT_EQ(through.capForPhase(2), 2500);

    through.SetPhaseId(-1, SIM_PROTECTED, 0); // free of the signal
    left.mLaneGroupVolume = 0;
    through.UpdateLGPhases();
    EXPECT_EQ(through.mLGPhaseIds[0], 0);
    EXPECT_EQ(through.mLGFreeSatFlowRate, 3500);
}

// Green from 2.5 s on, for 46 s. The red's queue of 440000 shrinks by 2610 and leaves in 16.8 s.
TEST(LaneGroup, SendsOnWhatItsGreenLetsThrough) {
    N1 n1;
    const TSLaneGroup& group = n1.through("NB");
    TGreenFlowPattern green;
    group.MakeGreenArrayAct(green, SIM_50_TH_PERCENTILE, MIN_RECALL);
    EXPECT_THAT(Steps(green), ElementsAre(Pair(25, 3610), Pair(485, 0)));
    for (int pass = 1; pass <= kFlowPasses; ++pass) {
        EXPECT_THAT(Steps(group.depFlows[SIM_50_TH_PERCENTILE][pass]),
                    testing::UnorderedElementsAre(Pair(25, 3610), Pair(193, 1000), Pair(485, 0)));
        EXPECT_EQ(group.bDepartsChanged[SIM_50_TH_PERCENTILE][pass], pass == 1);
    }
    EXPECT_EQ(group.mDelayLG[0][4], 2 * 14862);

    // More than the green can serve is cut before.
    n1.through("EB").SetData(3000, itVolume);
    const TFlowPattern& departures = n1.through("EB").depFlows[SIM_50_TH_PERCENTILE][1];
    EXPECT_LE(departures.MaxFlowRate(), 1900);
    EXPECT_NEAR(departures.FindAvarageFlowRate(), 760, 1);
}

TEST(LaneGroup, ShowsItsGreensToDiagrams) {
    N1 n1;
    TGreenFlowPattern green;
    n1.through("EB").MakeGreenArrayTS(green, 6, false);
    EXPECT_EQ(green.GetFlowRateAtTime(600), 2);
    EXPECT_EQ(green.GetFlowRateAtTime(880), 1); // the clearance
    EXPECT_EQ(green.GetFlowRateAtTime(300), 0);
    n1.through("EB").MakeGreenArrayMD(green);
    EXPECT_EQ(green.TotalTimeFlowRateOverBase(0), 360);
}

// ---- splits and critical movements ----

TEST(LaneGroup, AsksForTheSplitThatItsVolumeNeeds) {
    N1 n1;
    TSLaneGroup& group = n1.through("EB");
    n1.plan().mTimePlanCycle = 1000;
    group.mLGTotalVolume = 600;
    group.mLGPhaseSatFlowRate[0] = 1800;
    TSplitReq required{};
    group.GetSplitReqd(required, 1);
    // 17 vehicles a cycle, 4.1 more or less: the scenarios above the average add 89 and 236
    // vehicles an hour.
    EXPECT_THAT(required[4].items, ElementsAre(0, 350, 367, 383, 433, 514, 4 * 514));

    group.mExtendPhaseIdsBlock = {}; // the phase that serves it
    n1.net.mOptRun.InOpt = true;
    n1.net.mOptRun.PhaseChoice = 3;
    n1.phase(4).mPhaseWeightDelay = 20;
    group.GetSplitReqd(required, 1);
    EXPECT_EQ(required[4][3], 40 + 667 + 10);
}

TEST(LaneGroup, FindsTheCriticalMovements) {
    N1 n1;
    std::vector<TSLaneGroup::CriticalTransition> transitions{{.time = 0}, {.time = 500}};
    for (const char* name : {"NB", "SB", "EB", "WB"}) {
        TSLaneGroup& group = n1.through(name);
        group.CalcHCMSat();
        group.HCM_Volume = group.mLGTotalVolume;
        group.calcVSRatios(transitions);
    }
    EXPECT_EQ(transitions[0].group, &n1.through("SB"));
    EXPECT_NEAR(transitions[0].maxVS, 600 / 1900.0, 1e-9);
    EXPECT_EQ(transitions[1].group, &n1.through("WB"));
    EXPECT_NEAR(transitions[1].maxVS, 700 / 1900.0, 1e-9);
    EXPECT_EQ(transitions[1].lost, 40);
    EXPECT_EQ(transitions[1].kind, SIM_PROTECTED);
    EXPECT_NEAR(n1.through("WB").vsRatios[SIM_PROTECTED], 700 / 1900.0, 1e-9);
}

// One lane for 500 through and 100 left-turning vehicles. Alone it takes 40 of the 120 s, and 50 s
// with pedestrians, who come every fourth cycle.
TEST(LaneGroup, FindsItsReferenceTimes) {
    N1 n1;
    TSLaneGroup& group = n1.through("EB");
    TSApproach& approach = group.SLaneGroupSApproach();
    approach.ICUProtAllowed = approach.ICUPermAllowedB = true;
    approach.ICUPedFreq = 0.25;
    approach.ICUSplitRefTime = 0;
    n1.phase(4).mIsPedestrianPhase = true;
    n1.phase(4).mWalkTime = 70;
    n1.phase(4).mFlashDontWalkTime = 430;
    group.ICUVolCombined = 600;
    group.ICUVolSepLeft = group.ICUVolSepLeft2 = 500;
    group.ICUSatFlow = 1800;
    group.ICUSatFlowSep = group.ICUSatFlowSep2 = 3600;
    group.ICUPedIntf = 0;
    n1.through("WB").ICUVolAdjusted = 700; // nobody turns left there
    ForEachLaneGroup(approach, [&](TSLaneGroup& other) {
        if (&other != &group) other.ICUVolCombined = other.ICUVolSepLeft = 0;
    });
    group.CalcICUTimes();
    EXPECT_NEAR(group.ICUProtRefTime, 40, 1e-9);
    EXPECT_NEAR(group.ICUProtAdjRef, 0.75 * 40 + 4 + 0.25 * 50, 1e-9);
    // A sixth turns left, each worth 16.07 others: 512.5 vehicles an hour pass.
    EXPECT_NEAR(group.ICUPermRefTimeA, 140.476, 0.001);
    EXPECT_NEAR(group.ICUPermRefTimeB, 48, 1e-9);
    EXPECT_NEAR(group.ICUPermAdjRef, 0.75 * 48 + 4 + 0.25 * 50, 1e-9);
    EXPECT_NEAR(approach.ICUSplitAdjRef, 46.5, 1e-9);

    approach.ICUProtAllowed = false;
    group.ICUSatFlow = 0;
    group.CalcICUTimes();
    EXPECT_EQ(group.ICUProtAdjRef, 9999);
    EXPECT_EQ(group.ICUPermRefTimeA, 9999);
}

// 800 of 1000 vehicles turn right and keep to one of two lanes: 1900 x 0.865 x 46 s of 90 s are 840
// an hour.
TEST(LaneGroup, SeesWhenTurnsTakeALaneForThemselves) {
    N1 n1;
    TSLaneGroup &group = n1.through("NB"),
                &right = *SLaneGroup(n1.signal(), NetworkBuilder::Slot("NB"), LN_RIGHT_TURN);
    group.SetData(200, itVolume);
    right.SetData(800, itVolume);
    const LaneGroupState before(group);
    bool bLeft = true, bRight = false;
    EXPECT_EQ(group.CheckForDefactoLane(bLeft, bRight), 95);
    EXPECT_TRUE(bRight);
    EXPECT_FALSE(bLeft);
    EXPECT_FALSE(
        BlockDiffers(&before.block, &before.block + 1, static_cast<LaneGroupBlock*>(&group)));

    group.SetData(800, itVolume);
    right.SetData(200, itVolume);
    group.CheckForDefactoLane(bLeft, bRight);
    EXPECT_FALSE(bRight);
}

TEST(LaneGroup, CopiesStandInTheirOwnNetwork) {
    N1 n1;
    TCalcNetwork copy;
    copy.Assign(n1.net);
    const TSLaneGroup& group = *SLaneGroup(*copy.NetNode(5), NetworkBuilder::Slot("NB"), LN_THRU);
    EXPECT_EQ(group.inpFlow.net, &copy);
    EXPECT_TRUE(group.depFlows[3][4].IsExact(n1.through("NB").depFlows[3][4]));
    EXPECT_EQ(group.capForPhase(2), 3610);
}

// Ten vehicles come early in the red and wait for its end. Now and then one turns right meanwhile;
// the others stop once.
TEST(LaneGroup, TurnsOnRedMakeNobodyStopTwice) {
    N1 n1;
    TSLaneGroup& group = n1.through("NB");
    group.mSatFlowRateRTOR = MakeOverridden(36);
    TFlowPattern arrivals;
    arrivals.ClearFlowPattern(700);
    arrivals.AddFlowToTimeSegment(100, 100, 3600);
    arrivals.AddFlowToTimeSegment(450, 250, 100);
    TGreenFlowPattern green;
    green.ClearFlowPattern(700);
    green.AddFlowToTimeSegment(0, 700, 36);
    green.RaiseToMinimumFlowRate(535, 260, 3500);
    TQueueInfo queue;
    int delay = 0, stops = 0, waiting = 0;
    group.RouteThrough(arrivals, green, nullptr, true, true, delay, stops, waiting, queue);
    EXPECT_NEAR(stops / 3600.0, 10, 0.5);
    EXPECT_NEAR(queue.maxQueue / 3600.0, 10, 0.5);
}

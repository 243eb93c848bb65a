#include "N1.h"
#include "PonErrorCheck.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

std::vector<int> Splits(N1& n1) {
    return {n1.phase(2).maxSplit, n1.phase(6).maxSplit, n1.phase(4).maxSplit, n1.phase(8).maxSplit};
}
std::vector<int> Starts(N1& n1) {
    return {n1.phase(2).mPhaseOffset, n1.phase(6).mPhaseOffset, n1.phase(4).mPhaseOffset,
            n1.phase(8).mPhaseOffset};
}

// Protected left turns on the main street, pedestrians and a shrinking gap on the side street.
struct BusyCrossing : N1 {
    explicit BusyCrossing(SIM_ControlTypeEnum control) {
        through("EB").SetData(250, itVolume);
        through("WB").SetData(350, itVolume);
        NetTrans trans(net);
        for (const auto& [leg, phase, volume] : {std::tuple{"NB", 5, 120}, {"SB", 1, 30}}) {
            TSLaneGroup& left = *SLaneGroup(signal(), NetworkBuilder::Slot(leg), LN_LEFT_TURN);
            left.mLaneGroupLanesNumber = 1;
            left.mLaneGroupVolume = static_cast<int16_t>(volume);
            left.SetPhases({{{phase, 0, 0, 0}}}, {}, false);
        }
        signal().AddToNodeCurrentChanges({dirVol, dirLane, dirSetPhases});
        trans.end();
        plan().SetTimePlanData(control, itControlType);
        for (const int id : {1, 5}) phase(id).SetPhaseData(150, itmaxSplit);
        for (const int id : {2, 6}) phase(id).SetPhaseData(MIN_RECALL, itRecall);
        phase(4).SetPhaseData(1, itPedPhase);
        phase(4).SetPhaseData(20, itNumPeds);
        for (const auto& [item, value] : {std::pair{itMaxExt10, 40},
                                          {itMinExt10, 20},
                                          {itTimeBeforeReduce, 80},
                                          {itTimeToReduce, 200}})
            phase(8).SetPhaseData(value, item);
    }
};

struct Findings : TErrorCheckBase {
    void AddFinding(const std::string& type, int, int, const std::string& text) override {
        lines.push_back(type + " " + text);
    }
    std::vector<std::string> lines;
};

} // namespace

TEST(Plan, PhasesFollowEachOtherAroundTheBarriers) {
    N1 n1;
    EXPECT_THAT(Starts(n1), ElementsAre(0, 0, 500, 500));
    EXPECT_EQ(n1.plan().mTimePlanCycle, 900);
    EXPECT_EQ(n1.plan().GetMinCycle(), 400);
    EXPECT_EQ(n1.plan().GetRefPhaseOld(), 206);
    EXPECT_EQ(n1.plan().GetFirstPhase(), 2);
    EXPECT_TRUE(n1.plan().bIsRefPhase[6]);
    EXPECT_EQ(n1.plan().GetPhaseObject(1), nullptr); // no lane group needs it

    n1.phase(4).SetPhaseData(300, itmaxSplit); // the barrier stays with the longer ring
    EXPECT_EQ(n1.phase(4).mExtendedSplit, 400);
    n1.phase(8).SetPhaseData(350, itmaxSplit);
    EXPECT_EQ(n1.plan().mTimePlanCycle, 850);
    EXPECT_EQ(n1.phase(4).mExtendedSplit, 350);
}

TEST(Plan, KeepsItsOffset) {
    N1 n1;
    n1.plan().SetTimePlanData(950, itOffset);
    EXPECT_EQ(n1.plan().GetTimePlanOffset(), 50);
    EXPECT_THAT(Starts(n1), ElementsAre(50, 50, 550, 550));
    n1.phase(8).SetPhaseData(500, itmaxSplit);
    EXPECT_EQ(n1.plan().GetTimePlanOffset(), 50);

    n1.plan().mDesiredOffset = 120; // as a file brings it: once, and later edits hold
    n1.phase(8).SetPhaseData(450, itmaxSplit);
    EXPECT_EQ(n1.plan().GetTimePlanOffset(), 120);
    n1.plan().SetTimePlanData(30, itOffset);
    EXPECT_EQ(n1.plan().GetTimePlanOffset(), 30);
}

TEST(Plan, MovesABarrierWithOneSplit) {
    N1 n1;
    const auto limits = n1.plan().GetMinMaxSplit(2); // clearance and 2 s stay with everybody
    EXPECT_EQ(limits.min, 60);
    EXPECT_EQ(limits.max, 500 + 340);
    n1.plan().SetSingleSplit(2, 560, true);
    EXPECT_THAT(Splits(n1), ElementsAre(560, 560, 340, 340));
    EXPECT_THAT(Starts(n1), ElementsAre(0, 0, 560, 560));
    n1.plan().SetSingleSplit(2, 2000, true);
    EXPECT_THAT(Splits(n1), ElementsAre(840, 840, 60, 60));
}

TEST(Plan, PretimedScenariosAreThePlanItself) {
    N1 n1;
    for (int s = 1; s <= kScenarios; ++s) {
        EXPECT_EQ(n1.plan().actCycles[s], 900);
        for (auto [phase, split, ends] : {std::tuple{2, 500, tcCoordinated},
                                          {6, 500, tcCoordinated},
                                          {4, 400, tcMaxRecall},
                                          {8, 400, tcMaxRecall}}) {
            EXPECT_EQ(n1.phase(phase).GetActSplit(s), split) << phase;
            EXPECT_EQ(n1.phase(phase).actinfo[s].tcTermCode, ends) << phase;
        }
    }
    EXPECT_EQ(n1.phase(2).GetActGreen(kAveraged), 460);
    EXPECT_EQ(n1.plan().GetAvarageActCycle(), 900);
}

// The 70th percentile's needs fit into 90 s: 39 s for SBT and 44 s for WBT. A part of the busiest
// cycle's needs is added, and the second that is left goes to the reference phases.
TEST(Plan, OptimisesSplits) {
    N1 n1;
    EXPECT_EQ(n1.plan().OptimizeSplits(0), SIM_70_TH_PERCENTILE);
    EXPECT_THAT(Splits(n1), ElementsAre(430, 430, 470, 470));

    // ten seconds are too short for anybody: the cycle grows
    n1.plan().SetTimePlanData(100, itCycle);
    for (const int split : Splits(n1)) EXPECT_GE(split, 60);
    EXPECT_GE(n1.plan().mTimePlanCycle, 120);
}

// As while somebody enters a signal: all volumes, and the lanes of one leg so far.
TEST(Plan, GivesTheCycleThatIsAskedForWhereLanesAreMissing) {
    N1 n1;
    for (const auto& [leg, volume] : std::initializer_list<std::pair<const char*, int>>{
             {"NB", 763}, {"SB", 696}, {"WB", 655}}) {
        n1.through(leg).SetData(volume, itVolume);
        n1.through(leg).SetData(0, IT_LANE_GROUP_LANES);
    }
    n1.through("EB").SetData(70, itVolume);
    const int eastbound = NetworkBuilder::Slot("EB");
    TSLaneGroup& left = *SLaneGroup(n1.signal(), eastbound, LN_LEFT_TURN);
    left.SetData(1, IT_LANE_GROUP_LANES);
    left.SetData(18, itVolume);
    NetTrans trans(n1.net);
    n1.signal().SetLaneGroupTurnType(eastbound, LN_LEFT_TURN, "Prot");
    trans.end();
    for (int phase = 1; phase <= 8; ++phase)
        if (n1.plan().GetPhaseObject(phase)) n1.phase(phase).SetPhaseData(73, itMinSplit);
    for (int cycle = 900; cycle <= 1500; cycle += 50) {
        n1.plan().SetTimePlanData(cycle, itCycle);
        EXPECT_EQ(n1.plan().mTimePlanCycle, cycle);
    }
}

TEST(Plan, AFailedOptimisationLeavesTheSplitsAlone) {
    N1 n1;
    const auto splits = Splits(n1);
    n1.phase(8).mPhaseYellowTime = 32767; // more than a split can hold
    EXPECT_THROW(n1.plan().OptimizeSplits(600), ArithmeticError);
    EXPECT_EQ(Splits(n1), splits);
    EXPECT_EQ(n1.plan().mTimePlanCycle, 900);
    EXPECT_EQ(n1.net.GetTimesIn(), 0);
}

TEST(Plan, FindsItsNaturalCycleAndLeavesTheTimingAlone) {
    N1 n1;
    n1.plan().SetTimePlanData(70, itOffset);
    const auto splits = Splits(n1), starts = Starts(n1);
    const TSLaneGroup* const group = &n1.through("NB");
    n1.net.CalcNatCycs(0);
    EXPECT_GE(n1.plan().mNaturalCycle, 400);
    EXPECT_LE(n1.plan().mNaturalCycle, 900);
    EXPECT_EQ(n1.plan().mNaturalCycle % 50, 0);
    EXPECT_EQ(Splits(n1), splits);
    EXPECT_EQ(Starts(n1), starts);
    EXPECT_EQ(n1.plan().mTimePlanCycle, 900);
    EXPECT_EQ(&n1.through("NB"), group);
    EXPECT_TRUE(n1.signal().mNodeCurChanges.Empty());
    EXPECT_EQ(n1.net.GetTimesIn(), 0);
}

// Where the legs go one after the other, 80 s are their shortest greens and leave the busy one too
// little.
TEST(Plan, ANaturalCycleOverloadsNobodyWhomTheNextOneServes) {
    for (const int busy : {300, 400, 450, 500}) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Crossroads(5, 2000, {.south = 1, .north = 2, .west = 3, .east = 4});
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            town.Leg(5, leg, {0, 20, true}, {1, leg == std::string("EB") ? busy : 60}, {});
        town.Timing(5, PRETIMED_CONTROLLER_TYPE, 0, {{2, 20}, {6, 20}, {4, 20}, {8, 20}});
        TSSignal& signal = *AsSignal(net.NetNode(5));
        for (const char* leg : {"NB", "EB"})
            signal.SetLaneGroupTurnType(NetworkBuilder::Slot(leg), LN_LEFT_TURN, "Split");
        signal.AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        trans.end();
        TSTimePlan& plan = *signal.SPlan();
        plan.CalcNaturalCyc();
        plan.OptimizeSplits(plan.mNaturalCycle);
        DelayInfo info;
        SLaneGroup(signal, NetworkBuilder::Slot("EB"), LN_THRU)->CalcVCRatio(info);
        EXPECT_LT(info.x, 1) << busy;
    }
}

TEST(Plan, ActuatedSignalsFollowTheirTraffic) {
    N1 n1;
    n1.plan().SetTimePlanData(ACTUATED_CONTROLLER_TYPE, itControlType);
    for (const int phase : {2, 4, 6, 8}) n1.phase(phase).SetPhaseData(NO_RECALL, itRecall);
    const auto& cycles = n1.plan().actCycles;
    EXPECT_LT(cycles[1], cycles[5]); // calm cycles are shorter than busy ones
    for (int s = 1; s <= kScenarios; ++s) {
        EXPECT_GE(cycles[s], 200);
        EXPECT_LE(cycles[s], 900 + 150); // every phase at its maximum, and a rest
        EXPECT_LE(n1.phase(8).GetActSplit(s), 400);
    }

    n1.through("EB").mLaneGroupVolume = 0; // nobody calls the side street any more
    n1.through("WB").mLaneGroupVolume = 0;
    { NodeEdit edit(n1.signal(), dirVol); }
    EXPECT_EQ(n1.phase(8).GetActSplit(5), 0);
    EXPECT_EQ(n1.phase(8).actinfo[5].tcTermCode, tcSkip);
}

// The former main street is called by its traffic again, unless nothing there would notice it.
TEST(Plan, AnotherReferenceAndTheFormerOneAgainLeaveEverybodyTheirRecall) {
    N1 n1;
    n1.plan().SetTimePlanData(ACT_COORDINATED_CONTROLLER_TYPE, itControlType);
    const auto recalls = [&] {
        std::vector<int> all;
        for (const int id : {2, 6, 4, 8}) all.push_back(n1.plan().GetRecall(id));
        return all;
    };
    n1.plan().SetTimePlanData(408, itRefPhase);
    EXPECT_THAT(recalls(), ElementsAre(NO_RECALL, NO_RECALL, COORD_RECALL, COORD_RECALL));
    n1.plan().SetTimePlanData(206, itRefPhase);
    EXPECT_THAT(recalls(), ElementsAre(COORD_RECALL, COORD_RECALL, NO_RECALL, NO_RECALL));
    // the other ring still goes with it
    n1.plan().SetTimePlanData(2, itRefPhase);
    EXPECT_THAT(recalls(), ElementsAre(COORD_RECALL, MAX_RECALL, NO_RECALL, NO_RECALL));
    n1.plan().SetTimePlanData(408, itRefPhase);
    EXPECT_THAT(recalls(), ElementsAre(NO_RECALL, NO_RECALL, COORD_RECALL, COORD_RECALL));

    // also where the lanes are entered later
    n1.plan().SetTimePlanData(206, itRefPhase);
    for (const char* leg : {"NB", "SB"}) n1.through(leg).SetData(0, IT_LANE_GROUP_LANES);
    n1.plan().SetTimePlanData(408, itRefPhase);
    for (const char* leg : {"NB", "SB"}) n1.through(leg).SetData(1, IT_LANE_GROUP_LANES);
    EXPECT_THAT(recalls(), ElementsAre(NO_RECALL, NO_RECALL, COORD_RECALL, COORD_RECALL));

    n1.plan().SetTimePlanData(206, itRefPhase);
    n1.through("NB").SetData(0, itNumDetects);
    n1.plan().SetTimePlanData(408, itRefPhase);
    EXPECT_THAT(recalls(), ElementsAre(MAX_RECALL, NO_RECALL, COORD_RECALL, COORD_RECALL));
}

TEST(Plan, AReferenceRecallsNobodyUntilTheSignalIsCoordinated) {
    for (const auto control : {ACTUATED_CONTROLLER_TYPE, SEMI_CONTROLLER_TYPE}) {
        N1 n1;
        n1.plan().SetTimePlanData(control, itControlType);
        for (const int id : {4, 8}) n1.phase(id).SetPhaseData(NO_RECALL, itRecall);
        n1.plan().SetTimePlanData(408, itRefPhase);
        EXPECT_EQ(n1.plan().GetRecall(4), NO_RECALL);
        n1.plan().SetTimePlanData(ACT_COORDINATED_CONTROLLER_TYPE, itControlType);
        EXPECT_EQ(n1.plan().GetRecall(4), COORD_RECALL);
    }
}

// Splits of the five cycles from a calm to a busy one, and their average; figures of a calculation
// beside this one.
TEST(Plan, ActuatedSplitsToTheDigit) {
    using Splits = std::vector<int>;
    const struct {
        SIM_ControlTypeEnum control;
        Splits cycles;
        std::vector<std::pair<int, Splits>> phases;
    } cases[] = {
        {ACTUATED_CONTROLLER_TYPE,
         {360, 606, 716, 835, 1003, 721},
         {{1, {0, 0, 0, 117, 133, 66}},
          {2, {200, 402, 475, 431, 517, 405}},
          {4, {160, 204, 241, 287, 353, 250}},
          {5, {0, 128, 148, 150, 150, 116}},
          {6, {200, 274, 327, 398, 500, 355}},
          {8, {160, 204, 241, 287, 353, 250}}}},
        {ACT_COORDINATED_CONTROLLER_TYPE,
         {1050, 1050, 1050, 1050, 1050, 1050},
         {{1, {0, 0, 111, 121, 135, 89}},
          {2, {831, 786, 643, 602, 546, 666}},
          {4, {219, 264, 296, 327, 369, 295}},
          {5, {118, 145, 164, 183, 181, 158}},
          {6, {713, 641, 590, 540, 500, 597}},
          {8, {219, 264, 296, 327, 369, 295}}}},
    };
    for (const auto& c : cases) {
        BusyCrossing crossing(c.control);
        EXPECT_EQ(Splits(crossing.plan().actCycles.begin(), crossing.plan().actCycles.end()),
                  c.cycles);
        for (const auto& [phase, expected] : c.phases) {
            Splits splits;
            for (int s = 1; s <= kAveraged; ++s)
                splits.push_back(crossing.phase(phase).GetActSplit(s));
            EXPECT_EQ(splits, expected) << "phase " << phase << ", control " << c.control;
        }
    }
}

// No lane group needs phase 1: phases 2 and 6 stand in for it, and the side street follows them.
TEST(Plan, TheSideStreetFollowsThePhasesThatStandInForAMissingReference) {
    N1 n1;
    n1.net.defRefPhase = 1;
    n1.plan().SetTimePlanData(1, itRefPhase);
    n1.plan().SetTimePlanData(ACT_COORDINATED_CONTROLLER_TYPE, itControlType);
    EXPECT_EQ(n1.plan().GetYieldPoint(4), 500);
    for (int s = 1; s <= kScenarios; ++s) EXPECT_GE(n1.phase(8).GetActSplit(s), 100) << s;
}

// Phase 2 is the reference. Phase 6, which stands in for one in the other ring, is called by
// nobody, and a left turn follows it long before phase 2 ends.
//
//     0           36          59             90 s
//     |           2           |      4       |
//     |     6     |     5     |      8       |
TEST(Plan, AReferencePhaseThatNobodyCallsLastsUntilTheNextOneAtAnyOffset) {
    N1 n1;
    TSLaneGroup& left = *SLaneGroup(n1.signal(), NetworkBuilder::Slot("NB"), LN_LEFT_TURN);
    {
        NetTrans trans(n1.net);
        left.mLaneGroupLanesNumber = 1;
        left.mLaneGroupVolume = 100;
        left.SetPhases({{{5, 0, 0, 0}}}, {}, false);
        left.SetExtendPhases();
        n1.signal().AddToNodeCurrentChanges({dirVol, dirLane, dirSetPhases});
        trans.end();
    }
    n1.through("SB").SetData(0, itVolume);
    n1.phase(5).SetPhaseData(1, itLagging);
    n1.plan().SetTimePlanData(ACT_COORDINATED_CONTROLLER_TYPE, itControlType);
    n1.plan().SetTimePlanData(2, itRefPhase);
    const std::pair<int, int> splits[] = {{2, 590}, {6, 360}, {5, 230}, {4, 310}, {8, 310}};
    for (const auto& [phase, split] : splits) n1.phase(phase).SetPhaseData(split, itmaxSplit);
    n1.phase(5).SetPhaseData(MAX_RECALL, itRecall);
    n1.phase(6).SetPhaseData(NO_RECALL, itRecall);
    for (const int offset : {0, 300, 700}) {
        n1.plan().SetTimePlanData(offset, itOffset);
        for (const auto& [phase, split] : splits)
            for (int s = 1; s <= kScenarios; ++s)
                EXPECT_EQ(n1.phase(phase).GetActSplit(s), split)
                    << phase << ", " << offset << ", " << s;
    }
}

TEST(Plan, SharedPlansTakeUpToEightSignals) {
    TCalcNetwork net;
    NetworkBuilder town(net);
    for (int id = 1; id <= 9; ++id) town.Signal(id, 500 * id, 0);
    auto& plan = *AsSignal(net.NetNode(1))->SPlan();
    for (int id = 2; id <= 9; ++id) plan.Adopt(id);
    EXPECT_EQ(plan.mTimePlanNodeNumber, 8);
    EXPECT_EQ(net.NetNode(8)->Plan(), &plan);
    EXPECT_NE(net.NetNode(9)->Plan(), &plan);
    EXPECT_EQ(net.NetNode(9)->Plan()->mTimePlanNodesIds[1], 9);
}

TEST(Plan, ReferencePhasesComeAsTwoDigitsEach) {
    N1 n1;
    n1.plan().SetTimePlanData(408, itRefPhase);
    EXPECT_EQ(n1.plan().GetRefPhaseOld(), 408);
    n1.plan().SetTimePlanData(4089999, itRefPhase); // 99 is no phase
    EXPECT_EQ(n1.plan().GetRefPhaseOld(), 408);
    n1.plan().SetTimePlanData(1, itFixed);
    n1.plan().SetTimePlanData(206, itRefPhase); // locked
    EXPECT_EQ(n1.plan().GetRefPhaseOld(), 408);
}

// ---- lead and lag ----

TEST(Plan, SwapsLeadAndLag) {
    N1 n1;
    NetTrans trans(n1.net);
    for (const char* name : {"NB", "SB"}) { // a protected left turn on each side
        TSLaneGroup& left = *SLaneGroup(n1.signal(), NetworkBuilder::Slot(name), LN_LEFT_TURN);
        left.mLaneGroupLanesNumber = 1;
        left.mLaneGroupVolume = 100;
        left.SetPhases({{{name[0] == 'N' ? 5 : 1, 0, 0, 0}}}, {}, false);
        left.SetExtendPhases();
    }
    n1.signal().AddToNodeCurrentChanges({dirVol, dirLane, dirSetPhases});
    trans.end();
    ASSERT_TRUE(n1.plan().GetPhaseObject(1));
    for (const int phase : {1, 2, 5, 6}) n1.phase(phase).bSwappable = true;

    TTimePlanSwapPhaseRecord pairs;
    n1.plan().BuildSwapPhaseRecord(pairs, true, false);
    ASSERT_EQ(pairs.mSwapPhaseNumber, 2);
    EXPECT_EQ(pairs.mSwapPhase1[0], 1);
    EXPECT_EQ(pairs.mSwapPhase2[0], 2);
    uint32_t changed = 0;
    n1.plan().SwapToLLCombo(pairs, 1, false, changed);
    EXPECT_EQ(changed, 1U << 1);
    EXPECT_TRUE(n1.plan().GetLagging(1));
    Findings log;
    n1.plan().ReportPhaseChanges(changed, log);
    EXPECT_THAT(log.lines, ElementsAre("Info Node #5 Phase:2 NBT, Change to a leading phase."));
    n1.plan().SwapToLLCombo(pairs, 0, false, changed);
    EXPECT_FALSE(n1.plan().GetLagging(1));
    EXPECT_THROW(n1.plan().SwapToLLCombo(pairs, 1 << 17, false, changed), RangeError);
}

// ---- settings of a phase ----

TEST(Phase, SettingsFitIntoOneAnother) {
    N1 n1;
    TSPhase& phase = n1.phase(8); // clearance 4 s, minimum split 20 s, split 40 s
    const struct {
        ePhItem item;
        int value;
        int16_t PhaseBlock::*field;
        int expected;
    } cases[] = {
        {itMinGreen, 5, &PhaseBlock::mPhaseMinGreen, 10},
        {ityellowTime, 15, &PhaseBlock::mPhaseYellowTime, 20},
        {ityellowTime, 35, &PhaseBlock::mPhaseYellowTime, 35},
        {itmaxSplit, 10, &PhaseBlock::maxSplit, 50},
        {itMinSplit, 210, &PhaseBlock::maxSplit, 210},
        {itMinGreen, 200, &PhaseBlock::minSplit, 240}, // the minimum split holds it
        {itMinSplit, 150, &PhaseBlock::mPhaseMinGreen, 110},
        {itMinSplit, 20, &PhaseBlock::minSplit, 50},
        {itmaxGreen, 300, &PhaseBlock::maxSplit, 340},
        {itPedPhase, 1, &PhaseBlock::minSplit, 40 + 70 + 110},
        {itWalkTime, 300, &PhaseBlock::maxSplit, 40 + 300 + 110},
    };
    phase.mWalkTime = 70;
    phase.mFlashDontWalkTime = 110;
    for (const auto& c : cases) {
        phase.SetPhaseData(c.value, c.item);
        EXPECT_EQ(phase.*c.field, c.expected) << "item " << c.item << " = " << c.value;
    }
    // A minimum split that users set too short for the pedestrians stays as it is.
    phase.SetPhaseData(100, itMinSplit);
    phase.SetPhaseData(310, itWalkTime);
    EXPECT_EQ(phase.minSplit, 100);
}

TEST(Phase, RecallsFollowTheControlType) {
    N1 n1;
    n1.phase(4).SetPhaseData(COORD_RECALL, itRecall);
    EXPECT_EQ(n1.phase(4).mPhaseRecall, MAX_RECALL);
    n1.phase(4).SetPhaseData(NO_RECALL, itRecall);
    EXPECT_EQ(n1.plan().mTimePlanControlType, ACT_COORDINATED_CONTROLLER_TYPE);
    EXPECT_EQ(n1.plan().GetRecall(2), COORD_RECALL);
    n1.phase(4).SetPhaseData(COORD_MIN_RECALL, itRecall);
    n1.phase(4).SetPhaseData(COORD_RECALL, itRecall);
    EXPECT_EQ(n1.phase(4).mPhaseRecall, MAX_RECALL);
    n1.phase(4).SetPhaseData(PED_RECALL, itRecall);
    EXPECT_TRUE(n1.phase(4).mIsPedestrianPhase);
}

// Only a maximum green that this file brought makes a split.
TEST(Phase, MaximumGreensOfAFileMakeSplits) {
    N1 n1;
    n1.phase(4).SetPhaseData(300, itmaxGreen);
    NetTrans trans(n1.net);
    n1.phase(8).SetPhaseData(400, itmaxGreen);
    n1.phase(8).SetPhaseData(45, ityellowTime);
    n1.phase(4).SetPhaseData(380, itmaxSplit);
    n1.signal().AddToNodeCurrentChanges(DIR_READ_KTDF_PHASE);
    trans.end();
    EXPECT_EQ(n1.phase(8).maxSplit, 450);
    EXPECT_EQ(n1.phase(4).maxSplit, 380);
    EXPECT_EQ(n1.phase(2).maxSplit, 500);
}

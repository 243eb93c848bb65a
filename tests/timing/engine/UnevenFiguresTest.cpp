// Cases worked apart from the code, with figures so uneven that every term counts.
#include "N1.h"
#include "PonGreenFlowPatternUnit.h"
#include <gtest/gtest.h>

namespace {

TSLaneGroup& Group(TSSignal& signal, const char* leg, int movement) {
    return *SLaneGroup(signal, NetworkBuilder::Slot(leg), movement);
}

void Lay(TSLaneGroup& group, int lanes, int volume, bool shared) {
    group.mLaneGroupLanesNumber = static_cast<int16_t>(lanes);
    group.mLaneGroupVolume = group.mPHFAdjustedVol = static_cast<int16_t>(volume);
    group.mIsSharedBySettings = shared;
}

// 37 U-turns in the lane of 430 left turns; left and right turns have one lane each and share the
// two through lanes.
TEST(SharedLanes, EvenOutInThroughVehicles) {
    const struct {
        int protectedPhase, permittedPhase, through, right;
        int leftsShared, rightsShared;
    } cases[] = {
        {0, 4, 310, 520, 198,
         166}, // a left turn counts 1 / 0.62: 53, 47, 46 % of them; 30, 32, 32 % of the right turns
        {7, 4, 310, 520, 163, 198}, // 2 / 1.57: 53, 40, 38 %; 34, 38, 38 %
        {7, 0, 310, 520, 133, 218}, // 1.05: 50, 33, 31 %; 37, 42, 42 %
        {7, 0, 40, 150, 232, 20},   // no more than one lane's worth: (430 + 37) / 2 is 54 % of 430
    };
    for (const auto& c : cases) {
        N1 n1;
        TSLaneGroup &uTurn = Group(n1.signal(), "EB", LN_U_TURN),
                    &left = Group(n1.signal(), "EB", LN_LEFT_TURN);
        TSLaneGroup &through = n1.through("EB"), &right = Group(n1.signal(), "EB", LN_RIGHT_TURN);
        Lay(uTurn, 0, 37, true);
        Lay(left, 1, 430, true);
        Lay(through, 2, c.through, false);
        Lay(right, 1, c.right, true);
        left.SetPhases({{{c.protectedPhase, 0, 0, 0}}}, {{{c.permittedPhase, 0, 0, 0}}}, false);
        uTurn.SetPhases({{{7, 0, 0, 0}}}, {}, false);
        for (TSLaneGroup* group : {&uTurn, &left}) group->UpdateLGPhases();
        left.estLeftFactor = 0.62;
        SApproach(n1.signal(), NetworkBuilder::Slot("EB"))->AssignLGVol();
        EXPECT_EQ(through.mAssignedSharedVolumes[LN_LEFT_TURN], c.leftsShared);
        EXPECT_EQ(through.mAssignedSharedVolumes[LN_RIGHT_TURN], c.rightsShared);
        EXPECT_EQ(left.mLGTotalVolume, 37 + 430 - c.leftsShared);
        EXPECT_EQ(through.mLGTotalVolume, c.through + c.leftsShared + c.rightsShared);
        EXPECT_EQ(right.mLGTotalVolume, c.right - c.rightsShared);
    }
}

// 110 left, 620 through and 75 right leave the link, at least 12 % of them from the block; 140 and
// 95 turn into it.
TEST(LinkVolumes, AreSharedOutByOriginAndWeight) {
    using Table = std::vector<std::array<int, 4>>; // left, through, right, into the block; from
                                                   // south, west, east, the block
    const struct {
        int fromSouth;
        bool weighted;
        Table table;
    } cases[] = {
        // 97 from the block make 1062, so that 257 leave into it.
        {730, false, {{76, 15, 10, 10}, {426, 82, 55, 57}, {52, 10, 7, 7}, {177, 34, 23, 23}}},
        {730, true, {{60, 28, 14, 9}, {433, 82, 40, 65}, {48, 9, 12, 7}, {191, 22, 28, 17}}},
        // Only 665 enter: the block gives the missing 140.
        {430, true, {{46, 32, 19, 15}, {349, 98, 59, 114}, {37, 10, 16, 12}, {0, 0, 0, 0}}},
    };
    for (const auto& c : cases) {
        TwoSignals street(900, 0, 500);
        Lay(street.northbound(5), 2, c.fromSouth, false);
        Lay(Group(street.signal(5), "EB", LN_LEFT_TURN), 1, 140, false);
        Lay(Group(street.signal(5), "WB", LN_RIGHT_TURN), 1, 95, false);
        TSApproach& link = *SApproach(street.signal(6), NetworkBuilder::Slot("NB"));
        TSLaneGroup &left = *link.GetLG(LN_LEFT_TURN), &through = *link.GetLG(LN_THRU),
                    &right = *link.GetLG(LN_RIGHT_TURN);
        Lay(left, 1, 110, false);
        Lay(through, 2, 620, false);
        Lay(right, 1, 75, false);
        link.PercMidBlock = 12;
        if (c.weighted) {
            left.wtFact[4] = 250;
            through.wtFact[6] = 40;
            link.sinkWtFact[2] = 160;
        }
        link.CalcODVolFlows(true);
        Table found;
        for (const auto* from :
             {&left.fromVol, &through.fromVol, &right.fromVol, &link.SinkFromVol})
            found.push_back({(*from)[2], (*from)[4], (*from)[6], (*from)[5]});
        EXPECT_EQ(found, c.table) << c.fromSouth;
    }
}

// A town centre, 4.5 s lost, minimum greens of 5 s, 16 s for those who push the button.
TEST(CapacityUtilisation, TakesTheBestPhasingOfEachStreet) {
    struct Turn {
        int lanes, volume;
        bool shared;
    };
    const struct {
        const char* name;
        Turn left, through, right;
        int pedestrians;
        double satFlow, interference, split, permitted; // of the through lanes
    } legs[] = {
        {"NB", {1, 145, false}, {2, 820}, {0, 130, true}, 90, 3189.010, 0.932, 41.179, 165.165},
        {"SB", {2, 260, false}, {3, 1010}, {1, 210, true}, 40, 4612.753, 0.263, 32.859, 152.846},
        {"EB", {0, 85, true}, {2, 390}, {1, 120, false}, 0, 3226.709, 0, 22.165, 25.574},
        {"WB", {0, 35, true}, {1, 70}, {0, 45, true}, 150, 1613.998, 2.551, 20.485, 58.032},
    };
    N1 n1;
    TSSignal& signal = n1.signal();
    signal.bCBD = true;
    n1.plan().mTimePlanControlType = ACTUATED_CONTROLLER_TYPE;
    for (const int id : {2, 4, 6, 8}) {
        TSPhase& phase = n1.phase(id);
        phase.mPhaseRecall = NO_RECALL;
        phase.mIsPedestrianPhase = true;
        phase.mPhaseMinGreen = phase.mWalkTime = 50;
        phase.mFlashDontWalkTime = 110;
        phase.mPhaseAllRedtime = 10;
    }
    for (const auto& leg : legs) {
        const SIM_PhaseIdsBlock phases = n1.through(leg.name).ProtPhases();
        for (const auto& [movement, turn] : {std::pair{LN_LEFT_TURN, leg.left},
                                             {LN_THRU, leg.through},
                                             {LN_RIGHT_TURN, leg.right}}) {
            TSLaneGroup& group = Group(signal, leg.name, movement);
            Lay(group, turn.lanes, turn.volume, turn.shared);
            if (movement != LN_THRU) group.SetPhases({}, phases, false);
        }
        Group(signal, leg.name, LN_RIGHT_TURN).mLaneGroupConflictPeds =
            static_cast<int16_t>(leg.pedestrians);
    }
    CalcIntersectionICU(signal);

    for (const auto& leg : legs) {
        SCOPED_TRACE(leg.name);
        const TSLaneGroup& through = n1.through(leg.name);
        EXPECT_NEAR(through.ICUSatFlow, leg.satFlow, 0.001);
        EXPECT_NEAR(through.ICUPedIntf, leg.interference, 0.001);
        EXPECT_NEAR(SApproach(signal, NetworkBuilder::Slot(leg.name))->ICUSplitAdjRef, leg.split,
                    0.001);
        EXPECT_NEAR(through.ICUPermAdjRef, leg.permitted, 0.001);
    }
    // 115 oncoming vehicles are few enough for it
    EXPECT_NEAR(n1.through("EB").ICUPermRefTimeB, 21.629, 0.001);
    EXPECT_NEAR(n1.through("WB").ICUSatFlowSep, 1609.630, 0.001); // 1710 x (1 - 0.15 x 45 / 115)
    EXPECT_NEAR(Group(signal, "SB", LN_RIGHT_TURN).ICUProtAdjRef, 20.399, 0.001);
    // Protected lefts north-south: 14.390 s for the southbound ones and the northbound 41.179 s.
    // East-west runs split.
    EXPECT_NEAR(signal.ICUDirTime[2], 55.569, 0.001);
    EXPECT_NEAR(signal.ICUDirTime[4], 22.165 + 20.485, 0.001);
    EXPECT_NEAR(signal.ICUTotal, 0.81849, 0.00001);
    // Eastbound right turns, 14.407 s, meet the southbound through and the westbound left turns.
    EXPECT_NEAR(signal.ICURightTimeSum[4][LN_RIGHT_TURN], 14.407 + 32.859 + 20.485, 0.002);
}

// Westbound: one lane of 1900, 54 s of each cycle of 90 s closed, so that 760 an hour can leave.
// The five scenarios have 266 to 604 and 590 to 1056 vehicles an hour. Beyond capacity everybody
// stops once: 63, 158 and 296, so 103 in the mean of five.
TEST(Measures, BelowAndBeyondCapacity) {
    const struct {
        int volume, total;   // without and with the peak hour factor of 0.92
        double delay;        // 21.6 + 3.1 and 28.2 + 57.4 s a vehicle
        int stops, unserved; // who waits for 10 s stops, the last ones of a queue do so by 71 %
        int cutOff;          // who arrives within 5 s in each cycle
        int median, busy;    // ft of queue whose places are held for 6 s
    } cases[] = {
        {400, 435, 9883, 303, 0, 22, 188, 283},
        {757, 823, 64786, 725, 58, 37, -531, -759}, // and what the cycle before has left
    };
    for (const auto& c : cases) {
        N1 n1;
        n1.net.mEmissionsImperialVOC = 17.3;
        TSLaneGroup& group = n1.through("WB");
        SApproach(n1.signal(), NetworkBuilder::Slot("WB"))->mApproachSpeed = 40;
        group.SetData(92, itPhf);
        group.SetData(c.volume, itVolume);
        n1.net.CalcNetMOEs(0);
        ASSERT_EQ(group.mLGTotalVolume, c.total);

        TMOEReportInfo info;
        group.UpdateMoeReportInfo(info, false, true);
        EXPECT_NEAR(info.delayPerc, c.delay, 0.002 * c.delay);
        EXPECT_NEAR(info.mMOEStops, c.stops, 2);
        EXPECT_NEAR(info.unservedVehs, c.unserved, 0.5);
        EXPECT_EQ(info.yellowCutoff, c.cutOff);
        EXPECT_GT(info.fuel, 0);
        EXPECT_DOUBLE_EQ(info.VOC, 17.3 * info.fuel);
        const auto queues = group.CalcQueueInfo(false, false).maxQueues;
        EXPECT_NEAR(queues[0], c.median, 2);
        EXPECT_NEAR(queues[1], c.busy, 8);
    }
}

// 90 left turns who wait for 7 s and 210 others for 4 s in one lane; a factor of 0.8 makes 240 of
// them. On a free street four of five of the others stop.
TEST(Measures, StopsBySign) {
    for (const auto& [control, stops] :
         {std::pair{UNSIGNAL_FREE, 206}, {UNSIGNAL_STOP, 240}, {UNSIGNAL_YIELD, 120}}) {
        TCalcNetwork net;
        SetReferenceValues(net);
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Stop(5, 0, 0);
        town.Crossroads(5, 2000, {.south = 1, .north = 2, .west = 3, .east = 4});
        town.Leg(5, "EB", {0, 72}, {1, 168}, {0, 0});
        town.Control(5, "EB", control);
        net.NetNode(5)->AddToNodeCurrentChanges({dirVol, dirLane});
        trans.end();
        TSApproach& approach = *SApproach(*net.NetNode(5), NetworkBuilder::Slot("EB"));
        TSLaneGroup &left = *approach.GetLG(LN_LEFT_TURN), &through = *approach.GetLG(LN_THRU);
        for (TSLaneGroup* group : {&left, &through}) group->SetData(80, itPhf);
        left.UNS_Delay = 7;
        through.UNS_Delay = 4;
        TMOEReportInfo info;
        through.UpdateMoeReportInfo(info, false, true);
        EXPECT_EQ(through.mLGTotalVolume, 300);
        EXPECT_NEAR(info.delayPerc, 0.8 * (90 * 7 + 210 * 4), 0.5);
        EXPECT_EQ(info.mMOEStops, stops);
    }
}

// Phase 4 serves the eastbound lane. Its detectors begin 5 s before the stop bar and take 2 s to
// cross.
struct ActuatedScenario : testing::Test, N1 {
    static constexpr int kMedian = 3, kCycle = 1170, kStart = 300;

    ActuatedScenario() {
        plan().SetTimePlanData(ACTUATED_CONTROLLER_TYPE, itControlType);
        through("EB").mLeadingDetectorPositionPlusSize = 220; // at 44 ft/s
        through("EB").mTrailingDetectorPosition = 132;
        for (const int id : {4, 8}) phase(id).mPhaseRecall = NO_RECALL;
        side.maxSplit = 700;
        side.mPhaseMinGreen = 70;
        side.mVehicleExtension10 = 42;
    }
    bool Serve(int volume, int leftOver) {
        through("EB").adjVols[kMedian] = volume;
        through("EB").overFlowQueue[kMedian] = leftOver;
        ringTime = kStart;
        return side.SkipGap(kCycle, kMedian, frActInfoInternals, ringTime, 1);
    }

    TSPhase& side = phase(4);
    TActInfo& info = side.actinfo[kMedian];
    int ringTime = 0;
};

TEST_F(ActuatedScenario, APhaseClearsItsQueueAndWaitsForAGap) {
    side.mMinimumGap10 = 15;
    side.mTimeBeforeReduce = 386;
    side.mTimeToReduce = 486;
    ASSERT_TRUE(Serve(730, 9000));
    EXPECT_EQ(info.mQueueClear10, 366); // ((1170 - 660 + 25) x 730 + 9000) / (1900 - 730) + 25
    EXPECT_EQ(info.nUnusedTime10, 12);  // 42 - (50 - 20)
    TFlowPattern arrivals;
    arrivals.SetUniform(kCycle, 730);
    const int gap = arrivals.TimeToGap10(kStart + 366 + 50, 42 + 20, 2, 12, 15 + 20, 500);
    ASSERT_GT(gap, 0);
    EXPECT_EQ(info.nActualSplit10, 366 + gap + 12 + 40);
    EXPECT_EQ(ringTime, kStart + info.nActualSplit10);
}

TEST_F(ActuatedScenario, APhaseAndItsWalkAreServedWhenSomebodyIsLikelyToCall) {
    side.mIsPedestrianPhase = true;
    side.mWalkTime = 190;
    side.mFlashDontWalkTime = 110;
    side.nNumPeds = 9;
    EXPECT_FALSE(Serve(20, 8599)); // (1170 - 660 + 50) x (20 + 9) + 8600 = 24840, or 0.69 calls
    EXPECT_EQ(ringTime, kStart);
    EXPECT_TRUE(Serve(20, 8600));
    EXPECT_EQ(info.nActualSplit10, 70 + 40);
    side.nNumPeds = 42; // (1170 - (700 - 110)) x 43 is the first beyond 24840
    Serve(20, 0);
    EXPECT_FALSE(info.bWalk);
    side.nNumPeds = 43;
    Serve(20, 0);
    EXPECT_EQ(info.nActualSplit10, 190 + 110 + 40);
}

TEST_F(ActuatedScenario, TheMainStreetRestsUntilSomebodyIsLikelyToWait) {
    const auto runs = [this](int id, int start, int split, int minimum) {
        phase(id).mPhaseMinGreen = static_cast<int16_t>(minimum);
        phase(id).actinfo[kMedian] = {};
        phase(id).actinfo[kMedian].mActInfoPhaseOffset = start;
        phase(id).actinfo[kMedian].nActualSplit10 = split;
        phase(id).actinfo[kMedian].bSkip = id == 8;
    };
    for (const int id : {2, 6}) phase(id).mPhaseRecall = MIN_RECALL;
    runs(2, 30, 230, 115); // assured until 145
    runs(6, 0, 260, 130);
    runs(4, 260, 220, 70);
    runs(8, 260, 150, 70);
    plan().actCycles[kMedian] = 480;
    through("EB").adjVols[kMedian] = 41; // since 440, and 50 early: 235
    through("WB").adjVols[kMedian] = 33; // since 260, and 25 early: 390
    through("WB").mLeadingDetectorPositionPlusSize = 110;
    plan().DwellTimeAdjust(kMedian);
    constexpr int kRest = (24840 - 41 * 235 - 33 * 390) / (41 + 33);
    EXPECT_EQ(plan().actCycles[kMedian], 480 + kRest);
    EXPECT_EQ(phase(2).GetActSplit(kMedian), 230 + kRest);
    EXPECT_EQ(info.mActInfoPhaseOffset, 260 + kRest);
}

} // namespace

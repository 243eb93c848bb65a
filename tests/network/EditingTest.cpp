#include "EditorNetwork.h"
#include "NetworkBuilder.h"
#include "NetworkGenerator.h"
#include <gtest/gtest.h>
#include <numbers>
#include <optional>

TEST(Editing, StreetsThatCrossMakeAnIntersectionInOneStep) {
    EditorNetwork editor;
    editor.Line(-200, 0, 200, 0);
    ASSERT_EQ(editor.Nodes(), 2);
    editor.Line(0, -200, 0, 200);
    EXPECT_EQ(editor.Nodes(), 5);
    EXPECT_EQ(editor.Links(), 4);
    editor.net.undoMang.PerformUndo();
    EXPECT_EQ(editor.Nodes(), 2);
    EXPECT_EQ(editor.Links(), 1);
    editor.net.undoMang.PerformRedo();
    EXPECT_EQ(editor.Nodes(), 5);
    EXPECT_EQ(editor.Links(), 4);
    EXPECT_FALSE(editor.net.undoMang.CanRedo());
}

TEST(Editing, NewIntersectionsTakeTheNetworksDefaults) {
    EditorNetwork town;
    town.net.bDefaultCBD = town.net.bDefaultAdjParking = true;
    town.net.DefPeds = 25;
    town.net.defInhibit = false;
    town.net.defYield = ypLate;
    town.Line(0, 1000, 2000, 1000);
    town.Line(1000, 0, 1000, 2000);
    TCNode& crossing = *town.net.NetNode(town.net.NodeInPoint({1000, 1000}));
    const TCLaneGroup& rightTurn = *crossing.GetLG(4, LN_RIGHT_TURN);
    TCTimePlan& plan = *crossing.Plan();
    EXPECT_TRUE(crossing.bCBD && rightTurn.mIsParking);
    EXPECT_EQ(rightTurn.mLaneGroupConflictPeds, 25);
    plan.CreateNewPhase(2);
    EXPECT_FALSE(plan.GetCPhaseObject(2)->mPhaseInhibitMax);
    EXPECT_EQ(plan.YieldPoint, ypLate);
}

TEST(Editing, LookingKeepsWhatCanBeRedone) {
    EditorNetwork editor;
    editor.Line(-200, 0, 200, 0);
    editor.net.undoMang.PerformUndo();
    NetTrans trans(editor.net); // a window that opens and closes without an edit
    trans.end();
    EXPECT_TRUE(editor.net.undoMang.CanRedo());
}

TEST(Editing, AStepEndsWithItsBlockUnlessAnErrorBreaksItOff) {
    EditorNetwork editor;
    MakeGridNetwork(editor.net, 1, 1);
    constexpr int kSignal = 3;
    TCNode& signal = *editor.net.NetNode(kSignal);
    TCLaneGroup& group = *signal.GetLG(4, LN_THRU);
    const auto type = [&](int16_t volume) {
        signal.SaveForUndo();
        group.mLaneGroupVolume = volume;
        signal.AddToNodeCurrentChanges(dirVol);
    };
    {
        const NetTrans step(editor.net);
        type(690);
    }
    EXPECT_EQ(group.mPHFAdjustedVol, 750); // by a peak hour factor of 0.92
    try {
        const NetTrans step(editor.net);
        type(230);
        throw std::runtime_error("broken off");
    } catch (const std::runtime_error&) {}
    EXPECT_EQ(group.mPHFAdjustedVol, 750);
    EXPECT_EQ(editor.net.GetTimesIn(), 0);
}

TEST(Editing, UndoGivesBackTheCycleFromBeforeAnOptimisation) {
    EditorNetwork editor;
    NetTrans built(editor.net, false);
    NetworkBuilder town(editor.net);
    town.Signal(5, 0, 0);
    town.Crossroads(5, 2000, {.south = 1, .north = 2, .west = 3, .east = 4});
    for (const char* leg : {"NB", "SB", "EB", "WB"}) town.Leg(5, leg, {0, 0}, {1, 500}, {0, 0});
    town.Timing(5, PRETIMED_CONTROLLER_TYPE, 30, {{2, 50}, {6, 50}, {4, 40}, {8, 40}});
    editor.net.NetNode(5)->AddToNodeCurrentChanges({dirVol, dirLane});
    built.end();
    editor.net.undoMang.Clear();

    const auto plan = [&] { return AsSignal(editor.net.NetNode(5))->SPlan(); };
    NetTrans trans(editor.net);
    plan()->OptimizeSplits(600);
    trans.end();
    ASSERT_EQ(plan()->mTimePlanCycle, 600);
    editor.net.undoMang.PerformUndo();
    EXPECT_EQ(plan()->mTimePlanCycle, 900);
    EXPECT_EQ(plan()->GetPhaseObject(2)->maxSplit, 500);
    EXPECT_EQ(plan()->GetTimePlanOffset(), 300);
}

TEST(Editing, UndoLeavesWhatWasAnsweredBesideTheEdits) {
    EditorNetwork editor;
    editor.Line(0, 0, 1000, 0);
    TCNode &edited = *editor.net.NetNode(1), &asked = *editor.net.NetNode(2);
    edited.SetNodeData(5, itElevation);
    asked.mNodeBicyclesSaturationFlowRate = 1800; // as an analysis stores its results: in no step
    edited.SetNodeData(7, itElevation);
    editor.net.undoMang.PerformUndo();
    EXPECT_EQ(edited.mCNodePoint.z, 5);
    EXPECT_EQ(asked.mNodeBicyclesSaturationFlowRate, 1800);
}

// What is typed between two moves stays, also where a block that is pasted has all of them. On
// either way the end of a street, which moves along, stands where its intersection goes.
TEST(Editing, MovesInARowEndWithAnyOtherEdit) {
    constexpr PointInfo kAway{2000, 1000, 0}, kMiddle{1000, 1000, 0};
    for (const bool isPasted : {false, true})
        for (const int editAfter : {0, 1, 2}) {
            SCOPED_TRACE(testing::Message() << isPasted << ' ' << editAfter);
            EditorNetwork town;
            town.Line(0, 1000, 2000, 1000);
            town.Line(1000, 0, 1000, 2000);
            const int id = town.net.NodeInPoint(kMiddle);
            std::optional<NetTrans> block;
            if (isPasted) block.emplace(town.net);
            for (int i = 0; i < 3; ++i) {
                if (i == editAfter) town.net.NetNode(id)->SetNodeData(1, itCBD);
                if (i < 2) town.net.MoveNetworkNode(id, i == 0 ? kAway : kMiddle);
            }
            if (block) block->end();
            town.net.MoveNetworkNode(id, kAway);
            EXPECT_EQ(town.net.NetNode(id)->mCNodePoint, kAway);
            EXPECT_EQ(+town.net.NetNode(id)->bCBD, 1);
        }
}

// Who only gets an elevation neither joins the node beside it nor is refused.
TEST(Editing, ANodeGetsItsElevationAlsoCloseToAnother) {
    EditorNetwork town;
    town.Line(0, 0, 1000, 0);
    NetTrans built(town.net, false);
    NetworkBuilder(town.net).External(7, 1000 + town.net.mInrtersectionRadius / 2, 0);
    built.end();
    for (const int id : {town.net.NodeInPoint({1000, 0, 0}), 7}) {
        const PointInfo at = town.net.NetNode(id)->mCNodePoint;
        town.net.MoveNetworkNode(id, {at.x, at.y, 35});
        ASSERT_TRUE(town.net.NetNode(id));
        EXPECT_EQ(town.net.NetNode(id)->mCNodePoint.z, 35);
    }
}

TEST(Editing, AnIntersectionStaysOffAnotherOnWhichItsOwnStreetEnds) {
    EditorNetwork town;
    town.Line(1000, 1000, 1600, 1000);
    town.Line(1000, 400, 1000, 1600);
    town.Line(1600, 0, 1600, -1400);
    town.Line(1200, -600, 2200, -600);
    const int id = town.net.NodeInPoint({1000, 1000, 0});
    town.net.MoveNetworkNode(id, {1000, -600, 0});
    town.net.MoveNetworkNode(id, {1600, -600, 0});
    EXPECT_EQ(town.net.NetNode(id)->mCNodePoint.x, 1000);
}

// Wherever the new street lies, and however sharp the bend is
TEST(Editing, AStreetKeepsItsLanesWhereAnotherBeginsAtItsBend) {
    for (const int bend : {0, 28, 45, 80})
        for (const int bearing : {0, 90, 180, 270, 200}) {
            SCOPED_TRACE(testing::Message() << bearing << ", bent by " << bend);
            const auto end = [](int degrees) {
                const double angle = degrees * std::numbers::pi / 180;
                return std::pair(static_cast<int>(1000 * std::sin(angle)),
                                 static_cast<int>(1000 * std::cos(angle)));
            };
            const auto [x1, y1] = end(bearing - 90);
            const auto [x3, y3] = end(bearing + 90 + bend);
            const auto [x, y] = end(bearing);
            EditorNetwork editor;
            NetTrans built(editor.net, false);
            NetworkBuilder town(editor.net);
            town.External(1, x1, y1);
            town.Bend(2, 0, 0);
            town.External(3, x3, y3);
            town.Street("Main Street", 30, {1, 2, 3});
            built.end();
            const auto from = [&](int node) -> TCApproach& {
                TCNode& middle = *editor.net.NetNode(2);
                return *middle.GetApproach(middle.FindApproachIdFromNode(node));
            };
            const auto ahead = [&](int node, int next) -> TCLaneGroup& {
                return *from(node).GetLaneGroup(
                    from(node).FindDirectionToApproach(from(next).mApproachId));
            };
            from(1).mInputApproachLanesNumberPlus1 = 2 + 1;
            from(3).mInputApproachLanesNumberPlus1 = 4 + 1;
            editor.Line(0, 0, x, y);
            ASSERT_TRUE(editor.net.NetNode(2)->IsIntersection());
            EXPECT_EQ(ahead(1, 3).mLaneGroupLanesNumber, 2);
            EXPECT_EQ(ahead(3, 1).mLaneGroupLanesNumber, 4);
            EXPECT_EQ(ahead(1, 3).mLaneGroupDirection == LN_THRU, bend < 35);

            ahead(1, 3).SetData(3, IT_LANE_GROUP_LANES); // and gets them once
            editor.net.MoveNetworkNode(3, {-x1, -y1, 0});
            EXPECT_EQ(ahead(1, 3).mLaneGroupLanesNumber, 3);
        }
}

TEST(Editing, AStreetAcrossACurvedOneOrBeginningOnItIsJoinedToIt) {
    for (const int start : {-500, 450}) {
        EditorNetwork editor;
        editor.Line(-1000, 0, 1000, 0);
        const auto curve = [&net = editor.net] {
            const TCNode& west = *net.NetNode(net.NodeInPoint({-1000, 0}));
            return std::ranges::find_if(west.mApproachs, [](const auto& leg) { return !!leg; })
                ->get();
        };
        curve()->SetCurvePoint({-400, 600}, false);
        curve()->SetCurvePoint({400, 600}, true);
        const int length = curve()->InputApproachLinkDistance();

        editor.Line(0, start, 0, 1500); // the curve passes there at 450 ft
        EXPECT_EQ(editor.Links(), start < 0 ? 4 : 3);
        const TCNode* middle = editor.net.NetNode(editor.net.NodeInPoint({0, 450}));
        ASSERT_TRUE(middle);
        ASSERT_TRUE(middle->IsIntersection());
        int halves = 0;
        for (const auto& leg : middle->mApproachs)
            if (leg && leg->mApproachIsCurved) halves += leg->InputApproachLinkDistance();
        EXPECT_NEAR(halves, length, 5);
        editor.net.undoMang.PerformUndo();
        EXPECT_EQ(editor.Links(), 1);
        EXPECT_TRUE(curve()->mApproachIsCurved);
    }
}

// The stem of a T has one lane for its 110 left and 50 right turns.
TEST(Editing, ATurnKeepsTheLaneThatItSharedOverAStreetThatNobodyTurnsInto) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    editor.Line(-1000, 0, 1000, 0);
    editor.Line(0, 0, 0, 1000);
    const int junction = net.NodeInPoint({0, 0, 0});
    {
        const NodeEdit edit(*net.NetNode(junction), {dirLane, dirVol});
        NetworkBuilder(net).Leg(junction, "SB", {1, 110}, {}, {0, 50, true});
    }
    editor.Line(0, 0, -700, -700); // a street that nobody turns into yet
    net.DeleteLink(junction, 6);
    for (const auto& turn : net.NetNode(junction)->GetApproach(8)->lngrps)
        if (turn && turn->mLaneGroupVolume == 50) EXPECT_EQ(turn->mLaneGroupLanesNumber, 1);
}

// Those who go straight on would drive round it, and nobody through the roundabout itself.
TEST(Editing, TheIslandOfTheLastRightTurnGoesWithItsStreet) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    editor.Line(-1000, 0, 1000, 0);
    editor.Line(0, -1000, 0, 1000);
    const int junction = net.NodeInPoint({0, 0, 0});
    for (const char* leg : {"EB", "WB"})
        NetworkBuilder(net).Approach(junction, leg).mRightChannelType = 1; // yield
    net.DeleteLink(junction, NetworkBuilder::Slot("NB"));
    EXPECT_FALSE(NetworkBuilder(net).Approach(junction, "EB").HasRightChannel());
    EXPECT_TRUE(NetworkBuilder(net).Approach(junction, "WB").HasRightChannel());
}

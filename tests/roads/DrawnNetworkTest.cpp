#include "NetworkBuilder.h"
#include "PonCircleUnit.h"
#include "PonCurveUnit.h"
#include "PonNetworkTerrain.h"
#include "PonVehListUnit.h"
#include "RecordingHost.h"
#include <algorithm>
#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

// A node in the middle of four streets of 1000 ft; each leg has one lane of 12 ft.
class Crossing : public testing::Test {
protected:
    TCNode& Build(eObjType kind, NetworkBuilder::Movement left, NetworkBuilder::Movement through,
                  NetworkBuilder::Movement right) {
        NetworkBuilder builder(net);
        TCNode& node = builder.Node(kind, 1, 5000, 5000);
        builder.Crossroads(1, 1000, {.south = 2, .north = 4, .west = 5, .east = 3});
        for (const char* leg : {"NB", "SB", "EB", "WB"}) builder.Leg(1, leg, left, through, right);
        return node;
    }
    TNode& Draw() {
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (TCNode* node = net.NetNode(id)) node->RecalcStage1(3);
        terrain.MakeTerrainFromNetwork(false);
        return *terrain.DrawnNode(1);
    }

    RecordingHost host;
    TCNetwork net{StoredClasses(), host};
    SIM_NetworkTerrain terrain{net};
};

} // namespace

TEST_F(Crossing, StopBarsAndPathsLieWhereTheWholeUnitsPutThem) {
    net.mIsMetric = false;
    Build(OT_SIGNAL, {0, 0}, {1, 300}, {0, 0});
    const TLink& south = *Draw().GetLink(2);
    const PointInfo left = south.mStopL, right = south.mStopR;
    EXPECT_EQ(std::pair(left.x, left.y), std::pair(49880, 49720));
    EXPECT_EQ(std::pair(right.x, right.y), std::pair(50120, 49720));

    const TLink& north = *terrain.DrawnNode(4)->GetLink(2); // departs to the north
    ASSERT_EQ(north.mLanes[0]->mLaneEntryCurvesNumber, 1);
    EXPECT_EQ(north.mLanes[0]->mLaneEntryNodePaths[0]->mCurveLength, 556)
        << "the curve's own measure, not the distance of 560";
}

TEST_F(Crossing, TheLastLaneFansOutOverSpareLanes) {
    // Two through lanes meet three lanes beyond: alignment decides which of them spreads.
    const struct {
        int alignment, firstOf0, lastOf0, firstOf1, lastOf1;
    } cases[] = {{0, 0, 0, 1, 2}, {1, 0, 1, 2, 2}};
    for (const auto& c : cases) {
        net.clear();
        Build(OT_SIGNAL, {0, 0}, {2, 600}, {0, 0});
        net.GetApprch(1, 2)->GetLaneGroup(LN_THRU)->mLaneGroupAlignment = c.alignment;
        net.GetApprch(4, 2)->mInputApproachLanesNumberPlus1 = 4;
        const TLink& south = *Draw().GetLink(2);
        ASSERT_EQ(terrain.DrawnNode(4)->GetLink(2)->mLinkMainLanesNumber, 3);
        EXPECT_EQ(south.mLanes[0]->mMinDestLaneId[LN_THRU], c.firstOf0);
        EXPECT_EQ(south.mLanes[0]->mMaxDestLaneId[LN_THRU], c.lastOf0);
        EXPECT_EQ(south.mLanes[1]->mMinDestLaneId[LN_THRU], c.firstOf1);
        EXPECT_EQ(south.mLanes[1]->mMaxDestLaneId[LN_THRU], c.lastOf1);
    }
}

TEST_F(Crossing, OneLaneLeadsToBothSidesWhereNobodyGoesStraightOn) {
    Build(OT_SIGNAL, {1, 100}, {}, {0, 80, true});
    const TLane& lane = *Draw().GetLink(2)->mLanes[0];
    EXPECT_EQ(lane.mLaneDirectionsSet, (SIM_DirectionEnumSet{LN_LEFT_TURN, LN_RIGHT_TURN}));
}

TEST_F(Crossing, ALaneForBothTurnsNeedsNoStreetBeyond) {
    Build(OT_SIGNAL, {0, 60, true}, {1, 0}, {0, 60, true});
    NetworkBuilder builder(net);
    builder.Leg(1, "EB", {0, 0}, {1, 50}, {0, 50, true});
    builder.Leg(1, "WB", {0, 50, true}, {1, 50}, {0, 0});
    net.GetApprch(4, 2)->mInputApproachLanesNumberPlus1 = 1; // to the north: none
    terrain.MakeTerrainFromNetwork(true);
    EXPECT_THAT(host.log, Not(Contains(HasSubstr("No receiving lanes"))));

    TCLaneGroup& through = *net.GetApprch(1, 2)->GetLaneGroup(LN_THRU);
    through.mLaneGroupVolume = 5;
    terrain.MakeTerrainFromNetwork(true);
    EXPECT_THAT(host.log, Contains(HasSubstr("No receiving lanes")));

    host.log.clear();
    through.mLaneGroupVolume = 0;
    through.iTIADevelopmentVolume = 5;
    terrain.MakeTerrainFromNetwork(true);
    EXPECT_THAT(host.log, Contains(HasSubstr("No receiving lanes")));
}

TEST_F(Crossing, PathsGoRoundACircleCounterClockwise) {
    TCNode& node = Build(OT_UNSIG, {0, 40, true}, {2, 300}, {0, 30, true});
    node.mUnsigNodeType = CIRCLE_CONTROLLER_TYPE;
    node.mCircleLanesNumber = 2;
    node.mCircleInsideRadius = 40;
    node.mCircleOutsideRadius = 80;
    const TNode& drawn = Draw();
    ASSERT_EQ(drawn.kind, DrawnKind::Circle);
    int paths = 0;
    for (const int d : {2, 4, 6, 8}) {
        const TLink& exit = *drawn.GetReverseLink(d);
        for (int lane = 0; lane < exit.mLinkLanesNumberAtExit; ++lane)
            for (int i = 0; i < exit.mLanes[lane]->mLaneEntryCurvesNumber; ++i) {
                const auto& path = static_cast<const TCircleNodePathCurve&>(
                    *exit.mLanes[lane]->mLaneEntryNodePaths[i]);
                ++paths;
                for (int k = 0; k <= 2 * path.nLaneChanges; ++k) {
                    EXPECT_LE(path.mCirclePathPoints[k].station,
                              path.mCirclePathPoints[k + 1].station);
                    EXPECT_LE(path.mCirclePathPoints[k].lane, path.mCirclePathPoints[k + 1].lane)
                        << "lanes change outward only";
                }
                PointInfoF before, after, direction;
                path.GetCurveUpPoint(-path.mNodePathExitToLaneEntry - path.mCurveLength - 1, before,
                                     direction);
                path.GetCurveUpPoint(-path.mNodePathExitToLaneEntry - path.mCurveLength + 1, after,
                                     direction);
                EXPECT_LT(std::hypot(after.x - before.x, after.y - before.y), 6)
                    << "the run and the exit curve join";
            }
    }
    EXPECT_GE(paths, 12);
}

TEST_F(Crossing, AVehicleOnACircleKnowsItsLaneAndTheNextOne) {
    Build(OT_UNSIG, {0, 0}, {2, 300}, {0, 0}).mUnsigNodeType = CIRCLE_CONTROLLER_TYPE;
    TCircleNodePathCurve path(static_cast<const TCircle&>(Draw()));
    path.mSourceLaneEntryToDestLaneEntry = 1000;
    path.nLaneChanges = 1;
    const CirclePathPoint points[] = {
        {100, 0, 500, 1.4}, {300, 0, 500, 1.0}, {400, 1, 500, 0.8}, {600, 1, 500, 0.4}};
    std::ranges::copy(points, path.mCirclePathPoints.begin());
    const struct {
        int front, speed;
        double angle;
        int lane, changes;
        bool inEntry, tailInEntry, inExit, tailInExit;
    } cases[] = {
        {50, 0, 1.5, 0, 0, true, true, false, false},
        {120, 0, 1.36, 0, 0, false, true, false, false},
        {200, 10, 1.2, 0, 0, false, false, false, false},
        {200, 50, 1.2, 0, 1, false, false, false, false},
        {350, 0, 0.9, 0, 1, false, false, false, false},
        {500, 0, 0.6, 1, 0, false, false, false, false},
        {620, 0, 0.36, 1, 0, false, false, true, false},
        {700, 0, 0.2, 1, 0, false, false, true, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.front);
        TVehInfo vehicle;
        path.GetCirclePathVehInfo(c.front - 1000, c.speed, 50, vehicle);
        EXPECT_NEAR(vehicle.angle, c.angle, 1e-9);
        EXPECT_EQ(vehicle.mVehListItemLane, c.lane);
        EXPECT_EQ(vehicle.mVehLaneChange, c.changes);
        EXPECT_EQ(std::tuple(vehicle.bInEntry, vehicle.bTailInEntry, vehicle.bInExit,
                             vehicle.bTailInExit),
                  std::tuple(c.inEntry, c.tailInEntry, c.inExit, c.tailInExit));
    }
}

TEST_F(Crossing, ACurveWithItsHandlesOnTheChordIsTheStraightStreet) {
    Build(OT_SIGNAL, {1, 100}, {2, 500}, {0, 50, true});
    TCApproach& approach = *net.GetApprch(1, 2);
    approach.mStorageLength[0] = 150;
    const TNode& straight = Draw();
    const IndexedArray<PointInfo, 0, 11> outline = straight.GetLink(2)->mOutlinePnts;
    const LineInfo lane = straight.GetLink(2)->mLanes[1]->GetVector();
    approach.AddRemoveCurve();
    const TNode& curved = Draw();
    const TLink& link = *curved.GetLink(2);
    ASSERT_TRUE(link.isCurved);
    for (int i = 0; i < 12; ++i) {
        EXPECT_NEAR(link.mOutlinePnts[i].x, outline[i].x, 1) << "outline point " << i;
        EXPECT_NEAR(link.mOutlinePnts[i].y, outline[i].y, 90) << "outline point " << i;
    }
    PointInfo middle{};
    link.GetLinkLanePoint(1, 0.5, link.mInputLinkLength / 2, middle);
    EXPECT_NEAR(PointToStation(lane, middle).offset, 0, 1);
}

TEST_F(Crossing, ACurveGoesWhereItsHandlesLeadIt) {
    Build(OT_SIGNAL, {0, 0}, {1, 300}, {0, 0});
    TCApproach& approach = *net.GetApprch(1, 2);
    approach.SetCurvePoint({5400, 4700, 0}, false);
    approach.SetCurvePoint({5400, 4300, 0}, true);
    const LineInfo middle = Draw().GetLink(2)->GetPointLineInfo(0.5);
    EXPECT_NEAR(middle.x1, 53000, 200) << "three quarters of the way to the handles";
    EXPECT_NEAR(middle.y1, 45000, 400) << "less what the intersection takes at one end";
}

TEST_F(Crossing, OnlyWhatAChangeTouchesIsDrawnAgain) {
    Build(OT_SIGNAL, {1, 100}, {2, 500}, {0, 50, true});
    NetworkBuilder(net).External(9, 20000, 20000);
    Draw();
    const TNode *crossing = terrain.DrawnNode(1), *far = terrain.DrawnNode(9);
    net.NetNode(1)->mNodeChangedFlags = dirTiming;
    terrain.MakePartialNetwork();
    EXPECT_EQ(terrain.DrawnNode(1), crossing) << "timing has no shape";
    net.NetNode(1)->mNodeChangedFlags = dirLane;
    net.GetApprch(1, 2)->GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber = 3;
    terrain.MakePartialNetwork();
    EXPECT_EQ(terrain.DrawnNode(1)->GetLink(2)->mLinkLanesNumberAtExit, 4);
    EXPECT_EQ(terrain.DrawnNode(9), far);
}

TEST(Polygons, AreCutIntoTrianglesThatKeepNotches) {
    struct Counting : SIM_Scene {
        SIM_ListItem* AddPolygon(SceneRef, Colour, std::span<const PointInfo> p, int) override {
            area += std::abs((p[1].x - p[0].x) * double(p[2].y - p[0].y) -
                             (p[2].x - p[0].x) * double(p[1].y - p[0].y)) /
                    2;
            ++triangles;
            return nullptr;
        }
        double area = 0;
        int triangles = 0;
    };
    const std::vector<PointInfo> shapes[] = {
        {{0, 0, 0},
         {10, 0, 0},
         {10, 10, 0},
         {10, 10, 0},
         {0, 10, 0}}, // a square with a corner twice
        {{0, 0, 0}, {20, 0, 0}, {20, 10, 0}, {10, 10, 0}, {10, 20, 0}, {0, 20, 0}}, // an L
        {{0, 0, 0}, {10, 0, 0}},
    };
    const std::pair<int, double> expected[] = {{2, 100}, {4, 300}, {0, 0}};
    for (int i = 0; i < 3; ++i) {
        Counting scene;
        AddPolygonAsTriangles(scene, shapes[i], {});
        EXPECT_EQ(scene.triangles, expected[i].first);
        EXPECT_DOUBLE_EQ(scene.area, expected[i].second);
    }
}

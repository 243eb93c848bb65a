// Where two neighbouring legs meet: a plain corner, a chamfer, a rounded one, or the island of a
// channelised right turn.
#include "PonGrapHelpUnit.h"
#include "PonNodestUnit.h"
#include <numbers>

namespace {

int Bearing(const LineInfo& line) {
    return LineAngleDeg(line);
}
int Between(const LineInfo& a, const LineInfo& b) {
    return ModCycle(Bearing(a) - Bearing(b), 360);
}
int StationOn(const LineInfo& line, const PointInfo& point) {
    return PointToStation(line, point).station;
}
PointInfo PointOn(const LineInfo& line, int station) {
    return StationToPoint(line, {station, 0});
}
PointInfo Meeting(const LineInfo& a, const LineInfo& b) {
    PointInfo point = a.p2;
    LineIntersection(a, b, point);
    return point;
}

} // namespace

void TNode::CalcAnglePoints() {
    std::vector<int> legs;
    for (const int d : {1, 2, 3, 6, 9, 8, 7, 4})
        if (TLink* link = GetLink(d)) {
            link->SetWidth();
            link->mLinkExitToNode = link->mDownRTIToNodeDist = 0;
            legs.push_back(d);
        }
    if (mTCNode->NumberOfNotNilApproaches() == 0)
        mTerrain.GetNet().Host().Log("Error", "Node #" + std::to_string(mNodeId) + " has no links");
    for (std::size_t i = 0; i < legs.size(); ++i) Chamfer(legs[i], legs[(i + 1) % legs.size()]);
}

void TNode::CheckRTIslands() {
    std::vector<int> legs;
    for (const int d : {1, 2, 3, 6, 9, 8, 7, 4})
        if (GetLink(d)) legs.push_back(d);
    if (mTCNode->NumberOfNotNilApproaches() == 0)
        mTerrain.GetNet().Host().Log("TNode.CheckRTIslands Error",
                                     "Node #" + std::to_string(mNodeId) + " has no links");
    for (std::size_t i = 0; i < legs.size(); ++i)
        UpdateRTIsland(legs[i], legs[(i + 1) % legs.size()]);
}

namespace {

// One corner between a leg and its right neighbour. Line 1 is the left leg's right curb, line 2 the
// curb of the traffic that departs on the right leg; both run towards the node.
class Corner {
public:
    Corner(const TNode& atNode, int left, int right)
        : node(atNode), sizes(atNode.Terrain().Sizes()), dLeft(left), dRight(right),
          L(*atNode.GetLink(left)), R(*atNode.GetLink(right)), line1(atNode.RightCurbLine(left)),
          line2(atNode.DepartingCurbLine(right)), angle(Between(line1, line2)) {}

    int Angle() const { return angle; }

    void End() { // a single leg
        L.mRightJuncturePoint = PointOn(line1, line1.length);
        R.mLeftJuncturePoint = PointOn(line2, line2.length);
    }

    void Cut() {
        const PointInfo meeting = Meeting(line1, line2);
        if (IsSharp()) {
            L.rightPt = R.leftPt = true;
            L.mRightJuncturePoint = R.mLeftJuncturePoint = meeting;
        } else if (angle >= 90) {
            L.mRightJuncturePoint = R.mLeftJuncturePoint = meeting;
        } else {
            const double rest = (90 - std::max(angle, 60)) * std::numbers::pi / 180;
            const int cut = Round(std::tan(rest) * sizes.TurnCurveSize);
            R.mLeftJuncturePoint = PointOn(line2, StationOn(line2, meeting) - cut);
            L.mRightJuncturePoint = PointOn(line1, StationOn(line1, meeting) - cut);
        }
        if (StationOn(line2, R.mLeftJuncturePoint) >= line2.length)
            R.mLeftJuncturePoint = PointOn(line2, line2.length - 1);
        if (StationOn(line1, L.mRightJuncturePoint) >= line1.length)
            L.mRightJuncturePoint = PointOn(line1, line1.length - 1);
        KeepBeforeRightNeighbour();
        KeepBeforeLeftNeighbour();
        KeepOnStreets();
    }

    void RoundOff() {
        int setback = sizes.CornerSetback;
        if (node.mTCNode->IsBend() && angle > 200) setback = 0;
        if (angle < 180) {
            const int width = std::max(L.mLinkExitRightCurbeOffset, R.mLinkEntryRightCurbeOffset);
            const double deep = std::sin((180 - angle) * 3.1416 / 180) * width;
            if (deep > sizes.CornerSetback / 2) setback = Round(deep + sizes.CornerSetback / 2);
        }
        L.mIsRightConnection = R.mIsLeftConnection = true;
        L.mRightJuncturePoint = PointOn(line1, line1.length - setback);
        R.mLeftJuncturePoint = PointOn(line2, line2.length - setback);
    }

private:
    // Too sharp for a curve, unless vehicles turn here and there is room.
    bool IsSharp() const {
        if (angle >= 80) return false;
        const int turn = L.mLinkApproach->FindDirectionToApproach(dRight);
        if (turn != 0 && L.mLinkLanesNumberAtExit > 0 &&
            L.mLanes[L.mLinkLanesNumberAtExit - 1]->Serves(turn))
            return false;
        const int back = R.mLinkApproach->FindDirectionToApproach(dLeft);
        if (back == 0 || R.mLinkLanesNumberAtExit == 0 || !R.mLanes[0]->Serves(back)) return true;
        int room = sizes.TurnCurveSize - R.mLinkEntryRightCurbeOffset;
        if (L.mLinkLanesNumberAtExit > 0) room -= L.mLinkExitRightCurbeOffset + L.mMedianWidth;
        return room < 1;
    }

    void ShareNoPoint() { L.rightPt = R.leftPt = false; }
    void PullBackLeft(const PointInfo& meeting, bool ontoLine) {
        if (StationOn(line1, meeting) >= StationOn(line1, L.mRightJuncturePoint)) return;
        L.mRightJuncturePoint = ontoLine ? PointOn(line1, StationOn(line1, meeting)) : meeting;
        ShareNoPoint();
    }
    void PullBackRight(const PointInfo& meeting, bool ontoLine) {
        if (StationOn(line2, meeting) >= StationOn(line2, R.mLeftJuncturePoint)) return;
        R.mLeftJuncturePoint = ontoLine ? PointOn(line2, StationOn(line2, meeting)) : meeting;
        ShareNoPoint();
    }

    // The next legs on either side may cut the corner earlier.
    void KeepBeforeRightNeighbour() {
        const LineInfo line3 = node.DepartingCurbLine(node.FindNeighborLinkId(dRight, SIM_RIGHT));
        if (const int b = Between(line1, line3); angle < b && b < 160)
            PullBackLeft(Meeting(line1, line3), true);
        if (Between(line2, line3) < 85) PullBackRight(Meeting(line2, line3), false);
    }
    void KeepBeforeLeftNeighbour() {
        const LineInfo line4 = node.RightCurbLine(node.FindNeighborLinkId(dLeft, SIM_LEFT));
        if (const int d = Between(line4, line2); angle < d && d < 160)
            PullBackRight(Meeting(line4, line2), true);
        if (Between(line4, line1) < 85) PullBackLeft(Meeting(line4, line1), false);
    }

    void KeepOnStreets() {
        for (const auto& [line, point] :
             {std::pair{&line1, &L.mRightJuncturePoint}, {&line2, &R.mLeftJuncturePoint}}) {
            if (StationOn(*line, *point) >= FarthestCorner(*line)) continue;
            *point = PointOn(*line, FarthestCorner(*line));
            ShareNoPoint();
        }
    }

    const TNode& node;
    const UnitDependentSizes& sizes;
    int dLeft, dRight;
    TLink &L, &R;
    LineInfo line1, line2;
    int angle; // 180 straight on, 90 a right-angled corner
};

} // namespace

void TNode::Chamfer(int left, int right) {
    TLink &L = *GetLink(left), &R = *GetLink(right);
    L.mRightLinkId = right;
    R.mLeftLinkId = left;
    L.mBuiltOutgoingRTIsland = R.mReverseLinkHasIncomingRTI = false;
    L.mIsRightConnection = R.mIsLeftConnection = false;
    L.rightPt = R.leftPt = false;
    L.RTSplitDist = 0;
    L.mRTIslandLanesNumber = 0;
    L.mNotRTOnlyLanesNumber = L.mLinkLanesNumberAtExit;
    mRightLinkAngles[left] = 180;

    Corner corner(*this, left, right);
    if (left == right) {
        corner.End();
    } else {
        mRightLinkAngles[left] = corner.Angle();
        if (corner.Angle() > 150)
            corner.RoundOff();
        else if (!L.mLinkApproach->HasRightChannel() || !BuildRTIsland(left, right))
            corner.Cut();
    }
    L.mRightJuncturePoint.z = R.mLeftJuncturePoint.z = mNodePoint.z;
    L.ptR0 = L.mRightJuncturePoint;
    R.ptL0 = R.mLeftJuncturePoint;
}

// The island lies between the street's corner and a roadway of its own that runs about one centre:
//
//        start left  ___ junction          L arrives from below, R departs to the right.
//                   |  /
//      start right  | /  finish left
//                   (  _______________
//                    centre   finish right
bool TNode::BuildRTIsland(int left, int right) {
    TLink &L = *GetLink(left), &R = *GetLink(right);
    const TCApproach& approach = *L.mLinkApproach;
    const int movement = approach.FindRightestDirection();
    if (movement == 0) return false;
    const TCLaneGroup& group = *approach.GetLaneGroup(movement);
    const bool shared = approach.LaneGroupIsSharedWithMain(movement);
    const int laneWidth = group.mLaneWidth * 10;
    const int lanes = group.mLaneGroupLanesNumber + (shared ? 1 : 0);
    if (lanes == 0) return false;
    const int inner = MulChk(approach.RightRadius, 10), outer = inner + MulChk(laneWidth, lanes);
    const LineInfo line1 = RightCurbLine(left), line2 = DepartingCurbLine(right);
    const auto moved = [](LineInfo line, int offset) {
        OffsetLine(line, offset);
        return line;
    };

    L.mRTIDestNodeId = R.mLinkApproach->mAppSourceNodeId;
    L.mRTIDestApproachId = R.mLinkApproach->mReverseApproachId;
    L.mRTOutRightCurbRadius = inner;
    L.mRTOutLeftCurbRadius = outer;
    PointInfo centre = Meeting(moved(line1, inner), moved(line2, -inner));
    centre.z = L.mLeftCurbAtDownNode.z;
    L.mRTRadiusCenterPoint = centre;
    const auto atCentreHeight = [&](PointInfo point) {
        point.z = centre.z;
        return point;
    };
    const int start = StationOn(line1, centre), finish = StationOn(line2, centre);
    L.mRTOutStartRightPoint = atCentreHeight(PointOn(line1, start));
    L.mRTOutFinishRightPoint = atCentreHeight(PointOn(line2, finish));

    // Where the arc of the outer edge has come `width` nearer to the curb
    const auto along = [&](int width) {
        return laneWidth < outer ? Round(std::sqrt(double(outer) * outer -
                                                   double(outer - width) * (outer - width)))
                                 : 0;
    };
    int startLeft = start, offset1 = inner - outer;
    if (shared) {
        startLeft += along(laneWidth);
        offset1 += laneWidth;
    }
    L.mRTOutStartLeftPoint = atCentreHeight(StationToPoint(line1, {startLeft, offset1}));
    int finishLeft = finish, offset2 = outer - inner;
    if (approach.mRightTurnAddedLanesNumber < lanes) {
        const int merging = (lanes - approach.mRightTurnAddedLanesNumber) * laneWidth;
        finishLeft += along(merging);
        offset2 -= merging;
    }
    L.mRTOutFinishLeftPoint = atCentreHeight(StationToPoint(line2, {finishLeft, offset2}));
    const PointInfo junction =
        atCentreHeight(Meeting(moved(line1, offset1), moved(line2, offset2)));
    L.mRTOutRoadJuncturePoint = R.mRTInRoadJuncturePoint = junction;

    const LineInfo ray = LineBetween(junction, centre);
    const auto isNear = [&](const LineInfo& line, int station) {
        return station >= FarthestCorner(line) &&
               StationOn(line, junction) <= line.length + FarthestCorner(line);
    };
    const bool onStreets = isNear(line1, start) && isNear(line2, finish);
    if (outer >= ray.length || !onStreets) return false; // no room for an island
    if (PointToStation(ray, L.mRTOutFinishLeftPoint).offset >=
        PointToStation(ray, L.mRTOutStartLeftPoint).offset)
        L.mRTOutFinishLeftPoint = L.mRTOutStartLeftPoint;
    R.mRTInRightPoint = L.mRTOutFinishRightPoint;
    R.mRTInLeftPoint = L.mRTOutFinishLeftPoint;
    L.RTSplitDist = StationOn(line1, junction) - startLeft;
    L.mRTIslandLanesNumber = lanes;
    L.mNotRTOnlyLanesNumber = approach.ApproachLanesNumber() - group.mLaneGroupLanesNumber;
    L.mBuiltOutgoingRTIsland = R.mReverseLinkHasIncomingRTI = true;
    L.rightPt = R.leftPt = true;
    L.mRightJuncturePoint = R.mLeftJuncturePoint = junction;
    return true;
}

void TNode::UpdateRTIsland(int left, int right) {
    TLink &L = *GetLink(left), &R = *GetLink(right);
    if (!L.mBuiltOutgoingRTIsland || !R.mReverseLinkHasIncomingRTI) return;
    const LineInfo exit = L.GetLinkExitLine(), entry = R.GetLinkEntryLine();
    const auto heightOn = [](const LineInfo& line, PointInfo& point) {
        point.z = PointOn(line, StationOn(line, point)).z;
    };
    heightOn(exit, L.mRTOutStartRightPoint);
    heightOn(exit, L.mRTOutStartLeftPoint);
    heightOn(entry, L.mRTOutFinishRightPoint);
    heightOn(entry, L.mRTOutFinishLeftPoint);
    R.mRTInRightPoint = L.mRTOutFinishRightPoint;
    R.mRTInLeftPoint = L.mRTOutFinishLeftPoint;
    L.mRTOutRoadJuncturePoint.z = mNodePoint.z;
    R.mRTInRoadJuncturePoint = L.mRTOutRoadJuncturePoint;
    L.mRightJuncturePoint = R.mLeftJuncturePoint = L.mRTOutRoadJuncturePoint;
}

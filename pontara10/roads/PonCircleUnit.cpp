#include "PonCircleUnit.h"
#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;

double Wrapped(double angle) {
    ModPM(angle);
    return angle;
}

double BearingOf(const PointInfo& centre, const PointInfo& point) {
    return std::atan2(double(point.x) - centre.x, double(point.y) - centre.y);
}

} // namespace

TCircle::TCircle(SIM_NetworkTerrain& terrain, int node) : TUnsig(terrain, node, DrawnKind::Circle) {
    mInsideRadius = MulChk(mTCNode->mCircleInsideRadius, 10);
    mOutsideRadius = MulChk(mTCNode->mCircleOutsideRadius, 10);
    if (mOutsideRadius <= 0) throw RangeError("the roundabout has no outside radius");
    mCircleLanesNumber = std::clamp(mTCNode->mCircleLanesNumber, 1, 3);
    mCircleLaneWidth = (mOutsideRadius - mInsideRadius) / mCircleLanesNumber;
    speedLimit = MulDiv(mTCNode->circspeed, terrain.NetIsMetric() ? 100000 : 52800, 3600);
}

bool TCircle::HasBypassLane(int approach) const {
    const TCApproach* stored = mTCNode->GetApproach(approach);
    return stored && stored->HasRightChannel();
}

int TCircle::CirculatingLanesNumber(int approach) const {
    const TCApproach* stored = mTCNode->GetApproach(approach);
    if (!stored) return 0;
    const int lanes = mTCNode->mCircleLanesNumber, fewer = stored->mConflictingCircleLanesDiff;
    return fewer < 0 || fewer > lanes ? lanes : lanes - fewer;
}

bool TCircle::IsBetweenCcw(int approach, int from, int to) const {
    if (approach == from || approach == to || !GetLink(to)) return false;
    for (int next = NextCcwApproachId(from), steps = 0; next != 0 && next != to && steps < 9;
         next = NextCcwApproachId(next), ++steps)
        if (next == approach) return true;
    return false;
}

int TCircle::CircularAdjustedFlowRate(int approach) const {
    int flow = 0;
    for (const auto& source : mTCNode->mApproachs) {
        if (!source) continue;
        for (const auto& group : source->lngrps)
            if (group && IsBetweenCcw(approach, source->mApproachId, group->mDestinationApproachId))
                flow +=
                    Round(group->mPHFAdjustedVol /
                          mTCNode->GetNodeNet().HeavyVehAdjustmentFactor(group->mHeavyVehicles));
    }
    return flow;
}

int TCircle::FirstClockwise(int approach) const {
    for (int steps = 1; steps <= 8; ++steps)
        if (const int next = RotateApproach(approach, steps); GetLink(next)) return next;
    return approach;
}

PointInfo TCircle::AtBearing(double bearing, double radius) const {
    return {mNodePoint.x + Round(radius * std::sin(bearing)),
            mNodePoint.y + Round(radius * std::cos(bearing)), mNodePoint.z};
}

// ---- where the legs meet the circle ----

void TCircle::Chamfer(int left, int right) {
    TLink &L = *GetLink(left), &R = *GetLink(right);
    const int turn = mTerrain.Sizes().TurnCurveSize;
    L.mRightLinkId = right;
    R.mLeftLinkId = left;
    L.mBuiltOutgoingRTIsland = R.mReverseLinkHasIncomingRTI = false;
    L.mIsRightConnection = L.mIsLeftConnection = L.rightPt = L.leftPt = false;
    L.mNotRTOnlyLanesNumber = L.mLinkLanesNumberAtExit;
    mRightLinkAngles[left] = 180;

    // Bypass lanes lie outside the circle.
    int radius = mOutsideRadius, bypassLanes = 0;
    mBypassLaneIsShared[left] = false;
    const TCApproach& approach = *L.mLinkApproach;
    if (const int movement = HasBypassLane(left) ? approach.FindRightestDirection() : 0) {
        const TCLaneGroup& group = *approach.GetLaneGroup(movement);
        bypassLanes = group.mLaneGroupLanesNumber;
        L.mNotRTOnlyLanesNumber = approach.ApproachLanesNumber() - bypassLanes;
        mBypassLaneIsShared[left] = approach.LaneGroupIsSharedWithMain(movement);
        bypassLanes += mBypassLaneIsShared[left];
        radius += group.mLaneWidth * bypassLanes * 10;
    }
    L.mRTIslandLanesNumber = bypassLanes;
    mLinkOutRadius[left] = radius;

    const LineInfo line1 = RightCurbLine(left), line2 = DepartingCurbLine(right);
    const auto onCircle = [&](const LineInfo& curb) {
        const StationInfo centre = PointToStation(curb, mNodePoint);
        const double rest = double(radius) * radius - double(centre.offset) * centre.offset;
        PointInfo point = StationToPoint(
            curb,
            {centre.station - (rest > 0 ? IntSqrt(static_cast<int>(std::min(rest, 1e9))) : 0), 0});
        point.z = mNodePoint.z;
        return point;
    };
    PointInfo P = onCircle(line1), Q = onCircle(line2);
    PointInfo meeting = P;
    const bool meet = left != right && LineIntersection(line2, line1, meeting) &&
                      PointToStation(line1, meeting).station >= FarthestCorner(line1) &&
                      PointToStation(line2, meeting).station >= FarthestCorner(line2);
    meeting.z = mNodePoint.z;
    mIsRightDirect[left] =
        meet && PointToStation(line1, meeting).station < PointToStation(line1, P).station &&
        PointToStation(line2, meeting).station < PointToStation(line2, Q).station;
    if (mIsRightDirect[left]) P = Q = meeting;
    L.mRightJuncturePoint = P;
    R.mLeftJuncturePoint = Q;

    const double atP = BearingOf(mNodePoint, P), atQ = BearingOf(mNodePoint, Q),
                 bend = double(turn) / radius;
    mEntryPointArcAngle[left] = Wrapped(atP - 1.5 * bend);
    mExitPointArcAngle[right] = Wrapped(atQ + 1.5 * bend);
    mRightCurbeArcPoint[left] = AtBearing(atP - bend, radius);
    mLeftCurbeArcPoint[right] = AtBearing(atQ + bend, radius);
    if (left != right && turn * 2.1 >= (mInsideRadius + radius) * Wrapped(atP - atQ) / 2 &&
        Wrapped(atP - atQ) >= 0)
        mIsRightDirect[left] = true;
    mRightDirectAppId[left] = mIsRightDirect[left] ? right : 0;

    const double width = mCircleLaneWidth;
    const int apart = Round(2 * width / 3);
    for (int lane = 0; lane < mCircleLanesNumber; ++lane) {
        const double centre = CircleLaneCenterRadius(lane),
                     q = 1 / (1 / centre + 1 / (width / 2 + turn));
        mCircleWaitAngle[left][lane] = Wrapped(
            std::sqrt((q + apart) * (q + apart) - q * q) / centre + mEntryPointArcAngle[left]);
        mEntryWaitAngle[left][mCircleLanesNumber - 1 - lane] =
            Wrapped(mTerrain.Sizes().EntryWaitOffset / q + mCircleWaitAngle[left][lane]);
    }
    if (const TNode* adjacent = mTerrain.DrawnNode(mTCNode->GetAdjacentNodeId(left)))
        mAngleFromAdjacentNode[left] = BearingOf(mNodePoint, adjacent->mNodePoint);
}

void TCircle::UpdateRTIsland(int left, int /*right*/) {
    if (HasBypassLane(left)) GetLink(left)->mRTOutStartRightPoint = GetLink(left)->mStopR;
}

// ---- scene ----

void TCircle::AddNodeToScene(SIM_Scene& scene, bool back, int z) {
    if (z == mNodeElevation) {
        const SceneRef curb = mTerrain.mLayers[miCurbLine];
        const int width = mTerrain.settings.sizes[miCurbLine],
                  turn = mTerrain.Sizes().TurnCurveSize;
        std::vector<PointInfo> outline;
        const auto curve = [&](const PointInfo& from, const LineInfo& in, const PointInfo& to,
                               const LineInfo& out) {
            Bez bezier{from, {}, {}, to};
            MakeJoiningBezier(bezier, in, out, mTerrain.Sizes().CornerCurveHandle / 3);
            for (PointInfo& point : bezier) point.z = mNodePoint.z;
            if (!back) {
                scene.AddBezier(curb, LayerColour, width, bezier);
                return;
            }
            std::array<PointInfo, 16> points{};
            int count = 0;
            AddBezierPoints(points, count, bezier);
            outline.insert(outline.end(), points.begin(), points.begin() + count);
        };
        // The tangent at a point of the circle, to the right or left of its radius
        const auto tangent = [&](const PointInfo& at, int side) {
            const LineInfo ray = LineBetween(mNodePoint, at);
            return LineBetween(at, StationToPoint(ray, {ray.length, side * turn}));
        };
        for (const int d : {2, 3, 6, 9, 8, 7, 4, 1}) {
            if (!TakesPart(d)) continue;
            int next = FindNeighborLinkId(d, SIM_RIGHT);
            while (next != d && !TakesPart(next)) next = FindNeighborLinkId(next, SIM_RIGHT);
            const TLink &link = *GetLink(d), &neighbour = *GetLink(next);
            const LineInfo in = RightCurbLine(d), out = DepartingCurbLine(next);
            if (mIsRightDirect[d]) {
                curve(link.mStopR, in, neighbour.mStopL, out);
                continue;
            }
            const PointInfo &enter = mRightCurbeArcPoint[d], &leave = mLeftCurbeArcPoint[next];
            curve(link.mStopR, in, enter, tangent(enter, +1));
            if (back) {
                const double from = BearingOf(mNodePoint, enter);
                double sweep = from - BearingOf(mNodePoint, leave);
                if (sweep < 0) sweep += 2 * kPi;
                for (double along = kPi / 18; along < sweep; along += kPi / 18)
                    outline.push_back(AtBearing(from - along, mLinkOutRadius[d]));
            } else {
                scene.AddArc(curb, LayerColour, width, mLinkOutRadius[d], mNodePoint, enter, leave);
            }
            curve(leave, tangent(leave, -1), neighbour.mStopL, out);
        }
        if (back)
            AddRing(scene, outline);
        else
            scene.AddCircle(mTerrain.mLayers[miCenterLine], mNodePoint, mInsideRadius,
                            mTerrain.settings.sizes[miCenterLine], NoColour);
    }
    AddLinksToScene(scene, back, z);
    if (back) return;
    if (z == mNodeElevation) AddLaneLines(scene);
    AddNodeNumberToScene(scene, z);
}

void TCircle::AddRing(SIM_Scene& scene, std::vector<PointInfo>& outline) const {
    const SceneRef way = mTerrain.mLayers[miTraveledWay];
    if (outline.size() >= 3 && scene.AsSceneFile()) {
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const PointInfo &a = outline[i], &b = outline[(i + 1) % outline.size()];
            const auto pulledIn = [&](const PointInfo& point) {
                return AtBearing(BearingOf(mNodePoint, point), mInsideRadius);
            };
            if (mInsideRadius < 1)
                scene.AddPolygon(way, LayerColour, std::array{a, b, mNodePoint}, 3);
            else
                scene.AddPolygon(way, LayerColour, std::array{a, b, pulledIn(b), pulledIn(a)}, 4);
        }
    } else if (outline.size() >= 3) {
        // The surface with its hole as one ring: around the outside, in to the island, around it
        // the other way.
        const PointInfo last = outline.back();
        const double from = BearingOf(mNodePoint, last);
        if (mInsideRadius > 0) {
            for (double along = 0; along < 2 * kPi; along += kPi / 36)
                outline.push_back(AtBearing(from + along, mInsideRadius));
            outline.push_back(AtBearing(from, mInsideRadius));
            outline.push_back(last);
        }
        scene.AddPolygon(way, LayerColour, outline, static_cast<int>(outline.size()));
        scene.AddPolyline(way, LayerColour, outline, static_cast<int>(outline.size()), 1, true);
    }
    if (mTCNode->inColor == 0xFFFFFE) return;
    PointInfo centre = mNodePoint;
    if (centre.z > 0) ++centre.z;
    scene.AddCircle(mTerrain.mLayers[miBackground], centre, mInsideRadius, 0, mTCNode->inColor);
}

// ---- lane lines into, around and out of the circle ----

TCircle::LaneEnd TCircle::EntryOfCircle(int approach, int lane) const {
    LaneEnd end;
    GetCircleEntryLine(approach, lane, end.line, true);
    end.point = end.line.p1;
    return end;
}

TCircle::LaneEnd TCircle::ExitOfCircle(int approach, int lane) const {
    LaneEnd end;
    GetCircleExitLine(approach, lane, end.line, true);
    end.point = end.line.p1;
    return end;
}

namespace {

TCircle::LaneEnd LeavingLane(const TLink& link, int lane) {
    TCircle::LaneEnd end;
    int unused = 0;
    link.GetDestinCurveEntryPoint(lane, true, false, end.line, end.point, unused, unused);
    return end;
}

TCircle::LaneEnd EnteredLane(const TLink& exit, int lane) {
    TCircle::LaneEnd end;
    int unused = 0;
    exit.GetSourceCurveExitPoint(lane, true, nullptr, end.line, end.point, unused);
    return end;
}

} // namespace

void TCircle::AddLaneLine(SIM_Scene& scene, const LaneEnd& from, const LaneEnd& to) const {
    Bez curve{from.point, {}, {}, to.point};
    MakeJoiningBezier(curve, from.line, to.line, mTerrain.Sizes().TurnCurveSize / 3);
    scene.AddBezier(mTerrain.mLayers[miLaneDividers], LayerColour,
                    mTerrain.settings.sizes[miLaneDividers], curve);
}

void TCircle::AddLaneLines(SIM_Scene& scene) const {
    for (int a = 1; a <= 9; ++a) {
        const TLink *link = GetLink(a), *exit = link ? GetReverseLink(a) : nullptr;
        if (!exit) continue;
        for (int m = 0; m < mCircleExitLanesNumber[a] - 1; ++m) {
            const int lane = exit->mLinkMainLanesNumber - 1 - mIdleExitRightLanes[a] - m;
            if (lane >= 0 && lane < exit->mLinkLanesNumberAtExit)
                AddLaneLine(scene, ExitOfCircle(a, mCircleLanesNumber - m - 1),
                            EnteredLane(*exit, lane));
        }
        const int own = link->mNotRTOnlyLanesNumber, shift = mCircleLanesNumber - own;
        for (int m = 1; mBypassLaneIsShared[a] && m <= own && m < link->mLinkLanesNumberAtExit; ++m)
            if (m > -shift) AddLaneLine(scene, LeavingLane(*link, m), EntryOfCircle(a, m + shift));
        AddBypassLines(scene, a, *exit);
    }
}

// The bypass of the approach before an exit, from its lanes to the exit's.
void TCircle::AddBypassLines(SIM_Scene& scene, int a, const TLink& exit) const {
    const int b = FirstClockwise(a);
    const TLink& source = *GetLink(b);
    const int lanes = source.mRTIslandLanesNumber;
    for (int h = 0; h < lanes; ++h) {
        const int from = source.mLinkLanesNumberAtExit + h - lanes,
                  to = exit.mLinkLanesNumberAtExit + h - lanes;
        const bool parted = h >= 1 || mBypassLaneIsShared[b]; // from the lane to its left
        const bool ownExitLane = lanes - h - 1 < mIdleExitRightLanes[a] && to >= 0;
        if (from < 0) continue;
        if (mIsRightDirect[b]) {
            if (parted && ownExitLane)
                AddLaneLine(scene, LeavingLane(source, from), EnteredLane(exit, to));
            continue;
        }
        const LaneEnd enter = EntryOfCircle(b, mCircleLanesNumber + h),
                      leave = ExitOfCircle(a, mCircleLanesNumber + h);
        if (parted) AddLaneLine(scene, LeavingLane(source, from), enter);
        if (ownExitLane) AddLaneLine(scene, leave, EnteredLane(exit, to));
        if (Wrapped(BearingOf(mNodePoint, enter.point) - BearingOf(mNodePoint, leave.point)) >
            0) // else the lines cross
            scene.AddArc(mTerrain.mLayers[miLaneDividers], LayerColour,
                         mTerrain.settings.sizes[miLaneDividers],
                         LineBetween(mNodePoint, enter.point).length, mNodePoint, enter.point,
                         leave.point);
    }
}

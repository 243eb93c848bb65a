// Lane paths through a roundabout: every lane that arrives is connected to the lanes of each exit.
#include "PonApproachIds.h"
#include "PonCircleUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonTIAVolumes.h"
#include <numbers>
#include <utility>

namespace {

double Wrapped(double angle) {
    ModPM(angle);
    return angle;
}

} // namespace

void TCircle::CalcCurves(bool force) {
    if (!force && !IsTouched()) return;
    for (int a = 1; a <= 9; ++a) {
        mCircleExitLanesNumber[a] = mIdleExitRightLanes[a] = 0;
        if (TLink* exit = GetLink(a) ? GetReverseLink(a) : nullptr) CountExitLanes(a, *exit);
    }
    for (int a = 1; a <= 9; ++a)
        if (GetLink(a) && !ConnectApproach(a)) return;
    RecountLaneDirections();
}

void TCircle::CountExitLanes(int a, TLink& exit) {
    exit.ClearCurves();
    exit.mExitingCircle = true;
    const int lanes = exit.mLinkMainLanesNumber;
    const int used = std::min(
        {mTCNode->GetApproach(a)->mRoundaboutMaxExitLaneId + 1, mCircleLanesNumber, lanes});
    mCircleExitLanesNumber[a] = used;
    if (used >= lanes) return;
    const int before = FirstClockwise(a);
    const TCApproach* feeding = mTCNode->GetApproach(before);
    if (before != a && HasBypassLane(before) && feeding->mRightTurnAddedLanesNumber > 0)
        mIdleExitRightLanes[a] = std::min(feeding->mRightTurnAddedLanesNumber, lanes - used);
}

// False when an exit is missing: the node's lanes then keep their movements.
bool TCircle::ConnectApproach(int i) {
    TLink& source = *GetLink(i);
    const bool bypass = HasBypassLane(i);
    const int lanes = source.mLinkLanesNumberAtExit, own = source.mNotRTOnlyLanesNumber,
              turning = source.mRTIslandLanesNumber;
    int exits = 0;
    for (int k = 7; k >= 0; --k) { // from the first exit on the right around to the U-turn
        const int e = RotateApproach(i, k);
        if (!GetLink(e)) continue;
        TLink* exit = GetReverseLink(e);
        if (!exit) return false;
        const int exitLanes = exit->mLinkMainLanesNumber;
        const int movement = source.mLinkApproach->FindDirectionToApproach(e);
        if (own == 0 && turning == 0) continue;
        if (exitLanes == 0 || movement == 0) continue;
        source.ClearDestLaneIds(movement);
        const TCLaneGroup& group = *source.mLinkApproach->GetLaneGroup(movement);
        if (k == 0 && !source.mLinkApproach->LaneGroupIsSharedWithMain(movement) &&
            group.mLaneGroupLanesNumber == 0 && !CarriesTraffic(group))
            continue;

        // The path leaves right after its entry curve where the exit lies behind the next entry, or
        // behind the path's own: it would go once around.
        const double toExit = Wrapped(mEntryPointArcAngle[i] - mExitPointArcAngle[e]);
        const double toEntry = Wrapped(mEntryPointArcAngle[i] - mEntryPointArcAngle[e]);
        const bool straightOut = toEntry > 0 && (toExit > toEntry || toExit < 0);
        const auto connect = [&](int exitLane, int circleLane, int lane) {
            AddCirclePathCurve(*exit, exitLane, straightOut ? -1 : circleLane, circleLane, movement,
                               lane, source);
        };
        if (exits == 0 && bypass) {
            for (int h = 0; h < turning; ++h) {
                if (straightOut)
                    connect(std::max(0, exitLanes - h - 1), mCircleLanesNumber + turning - h - 1,
                            lanes - h - 1);
                else
                    connect(std::max(0, h + exitLanes - turning), h + mCircleLanesNumber,
                            h + lanes - turning);
            }
        } else if (group.mLaneGroupAlignment == 1 || group.mLaneGroupAlignment == 3) {
            int exitLane = exitLanes - 1, circleLane = mCircleLanesNumber - 1;
            for (int lane = own - 1; lane >= 0 && exitLane >= 0 && circleLane >= 0; --lane)
                if (source.mLanes[lane]->Serves(movement)) connect(exitLane--, circleLane--, lane);
        } else {
            int inner = 0;
            for (int lane = 0; lane < own && inner < exitLanes && inner < mCircleLanesNumber;
                 ++lane)
                if (source.mLanes[lane]->Serves(movement)) {
                    connect(inner, inner, lane);
                    ++inner;
                }
        }
        ++exits;
    }
    return true;
}

void TCircle::RecountLaneDirections() {
    for (const auto& link : mNodeLinks) {
        if (!link) continue;
        link->mDirectionsLanesNumber.fill(0);
        // No path leads to a street whose lanes are yet to be entered, but traffic may.
        const auto awaitsLanes = [&](int movement) {
            const TCLaneGroup* group = link->mLinkApproach->GetLaneGroup(movement);
            const int leg = group ? group->mDestinationApproachId : 0;
            const TLink* exit = GetLink(leg) ? GetReverseLink(leg) : nullptr;
            return exit && exit->mLinkMainLanesNumber == 0 && CarriesTraffic(*group);
        };
        for (int k = 0; k < link->mLinkLanesNumberAtExit; ++k) {
            TLane& lane = *link->mLanes[k];
            const SIM_DirectionEnumSet entered = std::exchange(lane.mLaneDirectionsSet, {});
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
                const auto direction = static_cast<DirectionEnum>(movement);
                const bool leadsThere = lane.mMinDestLaneId[movement] != -1;
                if (leadsThere || (entered.Has(direction) && awaitsLanes(movement)))
                    lane.mLaneDirectionsSet += direction;
                link->mDirectionsLanesNumber[movement] += leadsThere; // nobody can drive the others
            }
        }
    }
}

// ---- lanes of the circle, its own and those of bypasses beyond them ----

int TCircle::LaneRadius(int lane, bool edge, int bypassOf) const {
    const int halves = edge ? 2 * lane : 2 * lane + 1, ownHalves = 2 * mCircleLanesNumber;
    if (lane < mCircleLanesNumber)
        return (mOutsideRadius - mInsideRadius) * halves / ownHalves + mInsideRadius;
    const int bypassLanes = std::max(GetLink(bypassOf)->mRTIslandLanesNumber, 1);
    return mOutsideRadius +
           (halves - ownHalves) * (mLinkOutRadius[bypassOf] - mOutsideRadius) / (2 * bypassLanes);
}

CirclePathPoint TCircle::GetCircleEntryLine(int a, int lane, LineInfo& line, bool edge) const {
    const int radius = LaneRadius(lane, edge, a);
    const double angle = mEntryPointArcAngle[a];
    const PointInfo start = AtBearing(angle, radius);
    // Clockwise, against the traffic: the line along which a vehicle joins
    line = LineBetween(start, {start.x + Round(radius * std::cos(angle)),
                               start.y - Round(radius * std::sin(angle)), start.z});
    return {0, lane, radius, angle};
}

CirclePathPoint TCircle::GetCircleExitLine(int a, int lane, LineInfo& line, bool edge) const {
    const int radius = LaneRadius(lane, edge, FirstClockwise(a));
    const double angle = mExitPointArcAngle[a];
    const PointInfo start = AtBearing(angle, radius);
    // Counter-clockwise, with the traffic
    line = LineBetween(start, {start.x - Round(radius * std::cos(angle)),
                               start.y + Round(radius * std::sin(angle)), start.z});
    return {0, lane, radius, angle};
}

// ---- paths ----

void TCircle::AddCirclePathCurve(TLink& destination, int entryLane, int exitCircleLane,
                                 int circleLane, int movement, int sourceLane, TLink& source) {
    const int l = destination.LaneIdFromEntryId(entryLane);
    if (l < 0 || l >= destination.mLinkLanesNumberAtExit || sourceLane < 0 ||
        sourceLane >= source.mLinkLanesNumberAtExit)
        return;
    TLane &to = *destination.mLanes[l], &from = *source.mLanes[sourceLane];
    if (to.mLaneEntryCurvesNumber >= kMaxLaneEntryCurves) return;
    auto curve = std::make_unique<TCircleNodePathCurve>(*this);
    MakeCirclePathCurve(destination, l, *curve, exitCircleLane, circleLane, movement, sourceLane,
                        source);
    from.mDestCurveIds[movement][l] = to.mLaneEntryCurvesNumber;
    to.mLaneEntryNodePaths[to.mLaneEntryCurvesNumber++] = std::move(curve);
    int32_t &least = from.mMinDestLaneId[movement], &most = from.mMaxDestLaneId[movement];
    least = least == -1 ? l : std::min(least, l);
    most = std::max(most, l);
}

void TCircle::MakeCirclePathCurve(TLink& destination, int lane, TCircleNodePathCurve& curve,
                                  int exitCircleLane, int circleLane, int movement, int sourceLane,
                                  TLink& source) const {
    const int exitApproach = destination.mLinkApproach->mReverseApproachId;
    if (exitApproach == 0) return;
    const int handle = mTerrain.Sizes().TurnCurveSize / 3;
    auto& points = curve.mCirclePathPoints;
    curve.mPathNodeId = source.mLinkNodeId;
    curve.mSourceApproachId = source.mLinkApproachId;
    curve.mSourceLaneId = sourceLane;
    curve.mDestinLaneId = lane;
    curve.mCurveDirection = static_cast<DirectionEnum>(movement);
    curve.mExitApproachId = exitApproach;
    curve.mElevation = mNodeElevation;

    LineInfo in, onto, off, out;
    source.GetDestinCurveEntryPoint(sourceLane, false, false, in, curve.mEntryBezPts[0],
                                    curve.mLaneExitToNodePathEntry,
                                    curve.mSourceLaneEntryToCurveEntry);
    source.mLanes[sourceLane]->mLaneExitToCurveEntryNegativeDist = -curve.mLaneExitToNodePathEntry;
    points[0] = GetCircleEntryLine(source.mLinkApproachId, circleLane, onto, false);
    curve.mEntryBezPts[3] = onto.p1;
    MakeJoiningBezier(curve.mEntryBezPts, in, onto, handle);
    curve.mCircleEntryCurveDistance = BezierLength(curve.mEntryBezPts);
    Bez& leaving = curve.mLaneCurveBezPts;
    destination.GetSourceCurveExitPoint(lane, false, nullptr, out, leaving[3],
                                        curve.mNodePathExitToLaneEntry);

    if (exitCircleLane < 0) {
        leaving[0] = curve.mEntryBezPts[0];
        MakeJoiningBezier(leaving, in, out, handle);
        points[0].angle += double(curve.mCircleEntryCurveDistance) / points[0].radius;
        points[0].station = curve.mSourceLaneEntryToCurveEntry;
        curve.mCircleEntryCurveDistance = 0;
        for (int i = 1; i <= 5; ++i) points[i] = points[0];
    } else {
        points[1] = GetCircleExitLine(exitApproach, exitCircleLane, off, false);
        leaving[0] = off.p1;
        MakeJoiningBezier(leaving, off, out, handle);
        for (int i = 2; i <= 5; ++i) points[i] = points[1];
        if (circleLane < exitCircleLane)
            PlaceLaneChanges(curve, exitCircleLane, source.mLinkApproachId, exitApproach);
        points[0].station = curve.mSourceLaneEntryToCurveEntry + curve.mCircleEntryCurveDistance;
        for (int j = 0; j <= 2 * curve.nLaneChanges; ++j) {
            const double sweep = Wrapped(points[j].angle - points[j + 1].angle);
            const int arc = Round((points[j].radius + points[j + 1].radius) *
                                  (sweep < 0 ? sweep + 2 * std::numbers::pi : sweep) / 2);
            points[j + 1].station = points[j].station + arc;
            curve.mCircleDistance += arc;
        }
    }
    curve.mCurveLength = BezierLength(leaving);
    const int inside = curve.mCircleEntryCurveDistance + curve.mCircleDistance +
                       curve.mCurveLength + curve.mNodePathExitToLaneEntry;
    curve.mSourceLaneEntryToDestLaneEntry = curve.mSourceLaneEntryToCurveEntry + inside;
    curve.mSourceLaneExitToDestLaneEntry = curve.mLaneExitToNodePathEntry + inside;
}

// Vehicles change lanes outward only, two points to a change, as late as the exits before theirs
// allow.
void TCircle::PlaceLaneChanges(TCircleNodePathCurve& curve, int x, int source, int exit) const {
    auto& points = curve.mCirclePathPoints;
    const int n = curve.nLaneChanges = std::min(x - points[0].lane, 2);
    const int step = mTerrain.Sizes().CircleStepSize;
    double run = points[0].angle - points[5].angle;
    if (run < 0) run += 2 * std::numbers::pi;
    run *= points[0].radius;
    const double atExit = points[5].angle;
    const auto set = [&](int point, int lane, double distance) {
        curve.SetCircleCurvePoint(point, lane, distance, atExit);
    };

    double other = 100; // the bearing of an exit on the way that takes more than one lane
    for (int i = 1; i <= 8 && other == 100; ++i) {
        const int passed = RotateApproach(exit, i);
        if (passed == source) break;
        if (GetLink(passed) && mCircleExitLanesNumber[passed] > 1)
            other = mExitPointArcAngle[passed];
    }
    if (other == 100) {
        const bool tight = n * step * 6 > run;
        set(2 * n - 1, x - 1, tight ? 3 * step : 6 * step);
        set(2 * n, x, tight ? 0 : 2 * step);
        if (n > 1) {
            set(1, x - 2, tight ? 6 * step : 12 * step);
            set(2, x - 1, tight ? 4 * step : 10 * step);
            set(3, x - 1, tight ? 2 * step : 4 * step);
        }
        return;
    }
    if (Wrapped(other - points[0].angle) < std::numbers::pi / 4)
        other = points[0].angle - std::numbers::pi / 10;
    const double s = Wrapped(other - atExit) * points[0].radius, rest = s - 3 * step;
    set(1, x - 1, s);
    set(2, x, std::max(rest, 0.0));
    if (n < 2) return;
    if (run - s >= rest) { // more room before that exit than after it
        points[4] = points[2];
        points[3] = points[1];
        const bool tight = run - s <= 6 * step;
        set(1, x - 2, s + (tight ? 3 : 6) * step);
        set(2, x - 1, s + (tight ? 2 : 4) * step);
    } else {
        curve.SetCircleCurvePoint(1, x - 2, 0, points[1].angle);
        curve.SetCircleCurvePoint(2, x - 1, 0, points[2].angle);
        const bool tight = rest <= 6 * step;
        set(3, x - 1, (tight ? 2 : 4) * step);
        set(4, x, (tight ? 1 : 2) * step);
    }
}

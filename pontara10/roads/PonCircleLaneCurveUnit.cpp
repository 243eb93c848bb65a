#include "PonCircleLaneCurveUnit.h"
#include "PonCircleUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonVehListUnit.h"
#include <numbers>

namespace {

// A stretch of the circle between two break points.
struct Arc {
    Arc(const CirclePathPoint& from, const CirclePathPoint& to)
        : start(from), end(to), length(to.station - from.station) {
        sweep = from.angle - to.angle;
        if (sweep < 0) sweep += 2 * std::numbers::pi;
        if (sweep >= 2 * std::numbers::pi) sweep -= 2 * std::numbers::pi;
    }
    double Angle(double along) const {
        return length > 0 ? start.angle - along * sweep / length : start.angle;
    }
    double Radius(double along) const {
        return length > 0 ? start.radius + (end.radius - start.radius) * along / length
                          : start.radius;
    }

    const CirclePathPoint &start, &end;
    int length;
    double sweep;
};

} // namespace

void TCircleNodePathCurve::GetCurveUpPoint(double distance, PointInfoF& point,
                                           PointInfoF& direction) const {
    const double d = mNodePathExitToLaneEntry + distance + mCurveLength;
    if (d > 0 || mCircleDistance == 0) {
        point = BezierPointAtDistanceF(mLaneCurveBezPts, d);
        direction = BezierDirectionAtDistanceF(mLaneCurveBezPts, d);
    } else if (const double entry = mCircleDistance + d + mCircleEntryCurveDistance; entry < 0) {
        const PointInfo &from = mEntryBezPts[0], &to = mEntryBezPts[1];
        StationToPointF(LineBetween(from, to), {entry, 0}, point);
        direction = {double(to.x - from.x), double(to.y - from.y), double(to.z - from.z)};
    } else if (d < -mCircleDistance) {
        point = BezierPointAtDistanceF(mEntryBezPts, entry);
        direction = BezierDirectionAtDistanceF(mEntryBezPts, entry);
    } else {
        const double station = distance + mSourceLaneEntryToDestLaneEntry;
        int k = 0;
        while (k < 2 * nLaneChanges && mCirclePathPoints[k + 1].station < station) ++k;
        const Arc arc(mCirclePathPoints[k], mCirclePathPoints[k + 1]);
        const double angle = arc.Angle(station - arc.start.station),
                     radius = arc.Radius(station - arc.start.station);
        const PointInfo& centre = theCircle.mNodePoint;
        point = {double(Round(std::sin(angle) * radius + centre.x)),
                 double(Round(std::cos(angle) * radius + centre.y)), double(centre.z)};
        direction = {-std::cos(angle), std::sin(angle), 0};
    }
}

void TCircleNodePathCurve::AddLaneCurveToScene(const SIM_NetworkTerrain& terrain, SIM_Scene& scene,
                                               int z) const {
    if (z != mElevation) return;
    const SceneRef layer = terrain.mLayers[miIntersectionPaths];
    if (mCircleEntryCurveDistance > 0) scene.AddBezier(layer, LayerColour, 0, mEntryBezPts);
    const PointInfo& centre = theCircle.mNodePoint;
    for (int k = 0; mCircleDistance > 0 && k <= 2 * nLaneChanges; ++k) {
        const Arc arc(mCirclePathPoints[k], mCirclePathPoints[k + 1]);
        if (arc.length <= 0) continue;
        const auto at = [&](double along) {
            const double angle = arc.Angle(along), radius = arc.Radius(along);
            return PointInfo{Round(std::sin(angle) * radius + centre.x),
                             Round(std::cos(angle) * radius + centre.y), 0};
        };
        PointInfo last = at(0);
        for (int along = 10; along < arc.length + 10; along += 10) {
            const PointInfo next = at(std::min(along, arc.length));
            scene.AddLine(layer, LayerColour, 0, last, next);
            last = next;
        }
    }
    scene.AddBezier(layer, LayerColour, 0, mLaneCurveBezPts);
}

void TCircleNodePathCurve::SetCircleCurvePoint(int point, int lane, double distance,
                                               double refAngle) {
    const int width = theCircle.mOutsideRadius - theCircle.mInsideRadius;
    CirclePathPoint& set = mCirclePathPoints[point];
    set.lane = lane;
    set.radius = Round(double(width) * (2 * lane + 1) / (2 * theCircle.mCircleLanesNumber) +
                       theCircle.mInsideRadius);
    set.angle = distance / set.radius + refAngle;
    ModPM(set.angle);
}

int TCircleNodePathCurve::PointAhead(double station) const {
    int k = 0;
    while (k <= 2 * nLaneChanges && mCirclePathPoints[k].station < station) ++k;
    return k;
}

void TCircleNodePathCurve::GetCirclePathVehInfo(double sta, double speed, int length,
                                                TVehInfo& vn) const {
    constexpr double lookAhead = 3; // seconds
    const double front = mSourceLaneEntryToDestLaneEntry + sta, tail = front - length;
    const CirclePathPoint &entry = mCirclePathPoints[0],
                          &exit = mCirclePathPoints[2 * nLaneChanges + 1];
    vn.mCircleEntryApproachId = mSourceApproachId;
    vn.mCircleExitApproachId = mExitApproachId;
    vn.bInEntry = front <= entry.station;
    vn.bTailInEntry = tail <= entry.station;
    vn.bInExit = front >= exit.station;
    vn.bTailInExit = tail >= exit.station;

    const int k = PointAhead(front);
    const CirclePathPoint& ahead = mCirclePathPoints[k];
    vn.angle = (ahead.station - front) / ahead.radius + ahead.angle;
    ModPM(vn.angle);
    vn.mVehListItemLane =
        k > 0 && front < ahead.station ? mCirclePathPoints[k - 1].lane : ahead.lane;
    const int soon = mCirclePathPoints[PointAhead(front + Round(lookAhead * speed))].lane;
    vn.mVehLaneChange = vn.mVehListItemLane < ahead.lane || vn.mVehListItemLane < soon;
}

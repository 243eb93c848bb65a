#include "PonLaneCurveUnit.h"
#include "PonNetworkTerrain.h"

void TNodePathCurve::GetCurveUpPoint(double distance, PointInfoF& point,
                                     PointInfoF& direction) const {
    const double d = mNodePathExitToLaneEntry + distance + mCurveLength;
    const Bez& curve = mLaneCurveBezPts;
    if (d < 0) {
        StationToPointF(LineBetween(curve[0], curve[1]), {d, 0}, point);
        direction = {double(curve[1].x - curve[0].x), double(curve[1].y - curve[0].y),
                     double(curve[1].z - curve[0].z)};
    } else {
        point = BezierPointAtDistanceF(curve, d);
        direction = BezierDirectionAtDistanceF(curve, d);
    }
}

void TNodePathCurve::AddLaneCurveToScene(const SIM_NetworkTerrain& terrain, SIM_Scene& scene,
                                         int z) const {
    if (z == mElevation)
        scene.AddBezier(terrain.mLayers[miIntersectionPaths], LayerColour, 0, mLaneCurveBezPts);
}

void TNodeRTPathCurve::GetCurveUpPoint(double distance, PointInfoF& point,
                                       PointInfoF& direction) const {
    const double along = mNodePathExitToLaneEntry + distance + mCurveLength;
    if (along < 0) return TNodePathCurve::GetCurveUpPoint(distance, point, direction);
    const double travelled = along / mRadius;
    const double angle = mStartAngle + travelled;
    point = {std::sin(angle) * mRadius + mRadiusCenter.x,
             std::cos(angle) * mRadius + mRadiusCenter.y, double(mStartPoint.z)};
    direction = {std::cos(angle), -std::sin(angle), 0};

    double left = travelled;
    if (mStartPoint.z != mEndPoint.z && travelled > 0) {
        const auto rise = [&](int from, double coefficient) {
            point.z = from + Round(left * coefficient);
            direction.z = coefficient / mRadius;
        };
        if (left < mStartStretchAngle) {
            rise(mStartPoint.z, mZStartCoef);
        } else if ((left -= mStartStretchAngle) < mMiddleStretchAngle) {
            rise(mMiddleStartZ, mZMiddleCoef);
        } else if ((left -= mMiddleStretchAngle) < mEndStretchAngle) {
            rise(mMiddleEndZ, mZEndCoef);
        } else {
            point.z = mEndPoint.z;
        }
    }
    if (left < 0) direction = {-direction.x, -direction.y, -direction.z}; // a negative radius
}

void TNodeRTPathCurve::AddLaneCurveToScene(const SIM_NetworkTerrain& terrain, SIM_Scene& scene,
                                           int z) const {
    if (z == mElevation)
        scene.AddArc(terrain.mLayers[miIntersectionPaths], LayerColour, 0, mRadius, mRadiusCenter,
                     mEndPoint, mStartPoint);
}

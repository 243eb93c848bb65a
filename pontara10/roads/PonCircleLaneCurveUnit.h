#pragma once
#include "PonLaneCurveUnit.h"

class TCircle;
struct TVehInfo;

struct CirclePathPoint {
    int32_t station = 0; // from the entry of the lane where the path begins
    int32_t lane = 0;
    int32_t radius = 0;
    double angle = 0; // bearing, -pi to pi
};

// A path through a roundabout: an entry curve, the run along the circle with its lane changes
// outward, an exit curve.
class TCircleNodePathCurve : public TNodePathCurve {
public:
    explicit TCircleNodePathCurve(const TCircle& circle)
        : TNodePathCurve(PathKind::Circle), theCircle(circle) {}
    void AddLaneCurveToScene(const SIM_NetworkTerrain& terrain, SIM_Scene& scene,
                             int z) const override;
    void GetCurveUpPoint(double distance, PointInfoF& point, PointInfoF& direction) const override;
    void SetCircleCurvePoint(int point, int lane, double distance, double refAngle);
    // Where a vehicle is on the circle; `sta` is that of its front from the entry of the lane of
    // destination.
    void GetCirclePathVehInfo(double sta, double speed, int length, TVehInfo& vn) const;

    Bez mEntryBezPts{};
    int32_t mCircleEntryCurveDistance = 0;
    int32_t mCircleDistance = 0;
    int32_t nLaneChanges = 0;
    int32_t mExitApproachId = 0;
    IndexedArray<CirclePathPoint, 0, 5> mCirclePathPoints{}; // 2 * nLaneChanges + 2 in use
    const TCircle& theCircle;

private:
    int PointAhead(double station) const; // the last one when all lie behind
};

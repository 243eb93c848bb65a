#pragma once
#include "FloatGeometry.h"
#include "PonModelTypes.h"

class SIM_NetworkTerrain;
class SIM_Scene;

enum class PathKind : uint8_t { Bezier, RightTurnArc, Circle };

// The path of one movement from a lane that arrives at a node to a lane that leaves it.
//
// Distances are measured from the entry of the lane of destination, negative upstream: the curve
// runs from
// -(mNodePathExitToLaneEntry + mCurveLength) to -mNodePathExitToLaneEntry.
class TNodePathCurve {
public:
    explicit TNodePathCurve(PathKind pathKind = PathKind::Bezier) : kind(pathKind) {}
    virtual ~TNodePathCurve() = default;

    virtual void AddLaneCurveToScene(const SIM_NetworkTerrain& terrain, SIM_Scene& scene,
                                     int z) const;
    virtual void GetCurveUpPoint(double distance, PointInfoF& point, PointInfoF& direction) const;

    const PathKind kind;
    int32_t mDestinLaneId = 0;
    int32_t mSourceApproachId = 0;
    int32_t mPathNodeId = 0;
    int32_t mSourceLaneId = 0;
    DirectionEnum mCurveDirection = LN_NONE;
    int32_t mLaneExitToNodePathEntry = 0;
    int32_t mNodePathExitToLaneEntry = 0;
    int32_t mElevation = 0;
    Bez mLaneCurveBezPts{};
    int32_t mSourceLaneEntryToDestLaneEntry = 0;
    int32_t mCurveLength = 0;
    int32_t mSourceLaneEntryToCurveEntry = 0;
    int32_t mRTLaneStopFromLaneEntry = 0;
    int32_t mSourceLaneExitToDestLaneEntry = 0;
};

// A right turn on a roadway of its own: an arc that climbs or falls in three stretches. Angles are
// bearings in radians.
class TNodeRTPathCurve : public TNodePathCurve {
public:
    TNodeRTPathCurve() : TNodePathCurve(PathKind::RightTurnArc) {}
    void AddLaneCurveToScene(const SIM_NetworkTerrain& terrain, SIM_Scene& scene,
                             int z) const override;
    void GetCurveUpPoint(double distance, PointInfoF& point, PointInfoF& direction) const override;

    PointInfo mRadiusCenter{}, mStartPoint{}, mEndPoint{};
    double mStartAngle = 0, mEndAngle = 0, mMiddleStartAngle = 0, mMiddleEndAngle = 0;
    double mMiddleStretchAngle = 0, mStartStretchAngle = 0, mEndStretchAngle = 0;
    int32_t mMiddleStartZ = 0, mMiddleEndZ = 0;
    double mZStartCoef = 0, mZMiddleCoef = 0, mZEndCoef = 0; // rise for each radian
    int32_t mRadius = 0;
};

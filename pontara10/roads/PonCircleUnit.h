#pragma once
#include "PonCircleLaneCurveUnit.h"
#include "PonUnsignalUnit.h"

// A roundabout. Traffic circulates counter-clockwise, towards smaller bearings; circulating lane 0
// is the innermost. Angles are bearings from its centre in radians.
class TCircle : public TUnsig {
public:
    TCircle(SIM_NetworkTerrain& terrain, int node);

    void CalcCurves(bool force) override;
    void Chamfer(int left, int right) override;
    void UpdateRTIsland(int left, int right) override;
    void AddNodeToScene(SIM_Scene& scene, bool back, int z) override;

    int CircleLaneCenterRadius(int lane) const {
        return mInsideRadius + lane * mCircleLaneWidth + mCircleLaneWidth / 2;
    }
    bool HasBypassLane(int approach) const;
    int CirculatingLanesNumber(int approach) const;
    bool IsBetweenCcw(int approach, int from, int to) const;
    // passenger cars that pass the approach, an hour
    int CircularAdjustedFlowRate(int approach) const;

    int32_t mInsideRadius, mOutsideRadius, mCircleLanesNumber, mCircleLaneWidth;
    int32_t speedLimit; // world units a second
    template <typename T> using ByApproach = IndexedArray<T, 1, 9>;
    ByApproach<bool> mIsRightDirect{}; // joins its right neighbour without the circle between
    ByApproach<int32_t> mRightDirectAppId{};
    ByApproach<PointInfo> mLeftCurbeArcPoint{}, mRightCurbeArcPoint{};
    ByApproach<double> mExitPointArcAngle{}, mEntryPointArcAngle{}, mAngleFromAdjacentNode{};
    ByApproach<IndexedArray<double, 0, 5>> mCircleWaitAngle{}, mEntryWaitAngle{};
    ByApproach<int32_t> mLinkOutRadius{}; // with the bypass lanes of the approach
    ByApproach<bool> mBypassLaneIsShared{};
    // of an exit, fed by the bypass of the approach before it only
    ByApproach<int32_t> mIdleExitRightLanes{};
    ByApproach<int32_t> mCircleExitLanesNumber{};

    struct LaneEnd {
        PointInfo point{};
        LineInfo line;
    };

private:
    int FirstClockwise(int approach) const; // the next approach that has a link
    PointInfo AtBearing(double bearing, double radius) const;
    // Of a lane's middle or inner edge. Those of an approach's bypass lie beyond the circle's own.
    int LaneRadius(int lane, bool edge, int bypassOf) const;
    CirclePathPoint GetCircleEntryLine(int approach, int lane, LineInfo& line, bool edge) const;
    CirclePathPoint GetCircleExitLine(int approach, int lane, LineInfo& line, bool edge) const;
    void CountExitLanes(int approach, TLink& exit);
    bool ConnectApproach(int approach);
    void AddCirclePathCurve(TLink& destination, int entryLane, int exitCircleLane, int circleLane,
                            int movement, int sourceLane, TLink& source);
    void MakeCirclePathCurve(TLink& destination, int lane, TCircleNodePathCurve& curve,
                             int exitCircleLane, int circleLane, int movement, int sourceLane,
                             TLink& source) const;
    void PlaceLaneChanges(TCircleNodePathCurve& curve, int exitCircleLane, int source,
                          int exit) const;
    void RecountLaneDirections();
    void AddRing(SIM_Scene& scene, std::vector<PointInfo>& outline) const;
    void AddLaneLines(SIM_Scene& scene) const;
    void AddBypassLines(SIM_Scene& scene, int approach, const TLink& exit) const;
    void AddLaneLine(SIM_Scene& scene, const LaneEnd& from, const LaneEnd& to) const;
    LaneEnd EntryOfCircle(int approach, int lane) const; // the inner edges of the circle's lanes
    LaneEnd ExitOfCircle(int approach, int lane) const;
};

// Lanes that arrive at a node are connected with the lanes that they turn into, each connection by
// a path.
#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodestUnit.h"
#include <numbers>

void TNode::CalcCurves(bool force) {
    if (!force && !IsTouched()) return;
    for (int d = 1; d <= 9; ++d)
        if (GetLink(d))
            if (TLink* departing = GetReverseLink(d)) departing->ClearCurves();
    for (int d = 1; d <= 9; ++d)
        if (GetLink(d)) CalcApproachCurves(d);
}

namespace {

// The lanes of the street of destination that one movement may enter, and how its lanes spread over
// them.
struct Receiving {
    int lo, hi;
    int Lanes() const { return hi - lo + 1; }
};

Receiving ReceivingLanes(const TLink& source, const TLink& destination, int movement, int lanes) {
    const TCApproach& approach = *source.mLinkApproach;
    Receiving range{0, destination.mLinkMainLanesNumber - 1};
    const bool fromRightest = source.mLinkApproachId == destination.mRightestSourceApproachId;
    const int added = destination.mMergeRightAddedLanesNumber;
    if (fromRightest && source.mBuiltOutgoingRTIsland &&
        movement == approach.FindRightestDirection())
        range.lo = destination.mLinkMainLanesNumber - lanes;
    else if (fromRightest && added > 0)
        range.lo =
            std::max(0, destination.mLinkMainLanesNumber - destination.mRightestSourceLanesNumber);
    else if (added > 0)
        range.hi -= added;
    const int surplus = range.Lanes() - lanes;
    const int alignment =
        approach.GetLaneGroup(movement) ? approach.GetLaneGroup(movement)->mLaneGroupAlignment : 0;
    if (surplus > 0 && alignment == 2) range.hi -= surplus; // "L-NA"
    if (surplus > 0 && alignment == 3) range.lo += surplus; // "R-NA"
    return range;
}

} // namespace

void TNode::CalcApproachCurves(int d) {
    TLink& source = *GetLink(d);
    const TCApproach& approach = *source.mLinkApproach;
    const int lanes = source.mLinkLanesNumberAtExit;
    for (int k = 0; k < lanes; ++k) source.mLanes[k]->mLaneExitToCurveEntryNegativeDist = 0;

    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        const TCLaneGroup* group = approach.GetLaneGroup(movement);
        int to = group ? group->mDestinationApproachId : 0;
        if (mTCNode->IsBend()) to = source.mDestinationApproachIds[movement];
        if (to <= 0) continue;
        TLink* destination = GetReverseLink(to);
        if (!destination) return;

        int count = 0, first = lanes;
        for (int k = lanes - 1; k >= 0; --k)
            if (source.mLanes[k]->Serves(movement)) {
                ++count;
                first = k;
            }
        const Receiving range = ReceivingLanes(source, *destination, movement, count);
        const int available = range.Lanes();
        const bool forTurns =
            movement == LN_THRU && count == 1 && approach.ThroughLanesAreForTurns();
        if (available <= 0 && forTurns) continue; // the street beyond is one-way, towards this node
        const int alignment = group ? group->mLaneGroupAlignment : 0;
        const bool leftLaneSpreads = mTCNode->IsBend() ? count < available && approach.bDropLeft
                                                       : alignment == 1 || alignment == 3;
        const int extra = leftLaneSpreads ? std::max(0, available - count) : 0;
        const bool island =
            source.mBuiltOutgoingRTIsland && movement == approach.FindRightestDirection();

        int current = range.lo;
        for (int k = first; k < lanes && source.mLanes[k]->Serves(movement); ++k) {
            TLane& lane = *source.mLanes[k];
            int span = k == first ? extra + 1 : 1;
            if (k - first + 1 == count) span = std::max(span, available - count - extra + 1);
            span = std::clamp(span, 1, 7);

            const int entered = destination->LaneIdFromEntryId(current);
            const bool exists = entered >= 0 && entered < destination->mLinkLanesNumberAtExit;
            lane.mMinDestLaneId[movement] = exists ? entered : -1;
            lane.mMaxDestLaneId[movement] =
                exists ? std::min(entered + span - 1, kMaxLanes - 1) : -1;
            if (exists)
                for (int l = entered; l <= lane.mMaxDestLaneId[movement]; ++l)
                    lane.mDestCurveIds[movement][l] =
                        AddLanePathCurve(*destination, l, island, k, source, movement);

            current = std::min(current + span, destination->mLinkMainLanesNumber - 1);
            if (current < 0) {
                if (mTerrain.errorCheck)
                    mTerrain.GetNet().Host().Log(
                        "Fatal Error",
                        "No receiving lanes.  Node: " + std::to_string(destination->mLinkNodeId) +
                            " " + kApproachNames[destination->mLinkApproachId]);
                current = 0;
            }
        }
    }
}

int TNode::AddLanePathCurve(TLink& destination, int lane, bool rightTurnIsland, int sourceLane,
                            TLink& source, int movement) {
    if (lane < 0 || lane >= destination.mLinkLanesNumberAtExit) return -1;
    TLane& entered = *destination.mLanes[lane];
    if (entered.mLaneEntryCurvesNumber >= kMaxLaneEntryCurves) return -1;
    std::unique_ptr<TNodePathCurve> curve;
    if (rightTurnIsland) {
        auto arc = std::make_unique<TNodeRTPathCurve>();
        MakeRTLanePathCurve(destination, lane, *arc, movement, sourceLane, source);
        curve = std::move(arc);
    } else {
        curve = std::make_unique<TNodePathCurve>();
        MakeLanePathCurve(destination, lane, *curve, false, movement, sourceLane, source);
    }
    entered.mLaneEntryNodePaths[entered.mLaneEntryCurvesNumber] = std::move(curve);
    return entered.mLaneEntryCurvesNumber++;
}

namespace {

void SumLengths(TNodePathCurve& curve) {
    curve.mSourceLaneEntryToDestLaneEntry =
        curve.mSourceLaneEntryToCurveEntry + curve.mCurveLength + curve.mNodePathExitToLaneEntry;
    curve.mSourceLaneExitToDestLaneEntry = curve.mCurveLength +
                                           std::max(0, curve.mLaneExitToNodePathEntry) +
                                           std::max(0, curve.mNodePathExitToLaneEntry);
}

} // namespace

void TNode::MakeLanePathCurve(TLink& destination, int lane, TNodePathCurve& curve,
                              bool rightTurnIsland, int movement, int sourceLane,
                              TLink& source) const {
    curve.mPathNodeId = source.mLinkNodeId;
    curve.mSourceApproachId = source.mLinkApproachId;
    curve.mSourceLaneId = sourceLane;
    curve.mCurveDirection = static_cast<DirectionEnum>(movement);
    curve.mDestinLaneId = lane;
    LineInfo in, out;
    Bez& points = curve.mLaneCurveBezPts;
    source.GetDestinCurveEntryPoint(sourceLane, false, rightTurnIsland, in, points[0],
                                    curve.mLaneExitToNodePathEntry,
                                    curve.mSourceLaneEntryToCurveEntry);
    destination.GetSourceCurveExitPoint(lane, false, rightTurnIsland ? &source : nullptr, out,
                                        points[3], curve.mNodePathExitToLaneEntry);
    curve.mRTLaneStopFromLaneEntry = -curve.mNodePathExitToLaneEntry;
    MakeJoiningBezier(points, in, out, mTerrain.Sizes().TurnCurveSize / 3);
    curve.mCurveLength = BezierLength(points);
    TLane& from = *source.mLanes[sourceLane];
    (rightTurnIsland ? from.mLaneExitToRTICurveEntryDist : from.mLaneExitToCurveEntryNegativeDist) =
        -curve.mLaneExitToNodePathEntry;
    SumLengths(curve);
    curve.mElevation =
        std::max({source.mLinkElevation, destination.mLinkElevation, mNodeElevation});
}

void TNode::MakeRTLanePathCurve(TLink& destination, int lane, TNodeRTPathCurve& curve, int movement,
                                int sourceLane, TLink& source) const {
    MakeLanePathCurve(destination, lane, curve, true, movement, sourceLane, source);
    const PointInfo centre = source.mRTRadiusCenterPoint;
    const auto ray = [&](const PointInfo& to) { return LineBetween(centre, to); };
    const auto difference = [](double to, double from) {
        double angle = to - from;
        ModPM(angle);
        return angle;
    };
    const auto stretch = [](double angle) { return angle < std::numbers::pi / 2 ? angle : 0; };
    const auto slope = [](int to, int from, double angle) {
        return angle == 0 ? 0 : (to - from) / angle;
    };

    const int lanesToTheRight = source.mLinkLanesNumberAtExit - sourceLane - 1;
    const int width = source.mLanes[sourceLane]->mWidth;
    curve.mRadius = width * (2 * lanesToTheRight + 1) / 2 + source.mRTOutRightCurbRadius;
    curve.mRadiusCenter = centre;
    const auto onArc = [&](const PointInfo& towards, double& angle) {
        const LineInfo line = ray(towards);
        angle = LineAngle(line);
        PointInfo point = StationToPoint(line, {curve.mRadius, 0});
        point.z = towards.z;
        return point;
    };
    curve.mStartPoint = onArc(source.mRTOutStartRightPoint, curve.mStartAngle);
    curve.mEndPoint = onArc(source.mRTOutFinishRightPoint, curve.mEndAngle);
    double sweep = difference(curve.mEndAngle, curve.mStartAngle);
    // right around, back along a street beside the first one
    if (sweep < 0) sweep += 2 * std::numbers::pi;
    curve.mEndAngle = curve.mStartAngle + sweep;
    curve.mCurveLength = Round(curve.mRadius * sweep);
    SumLengths(curve);

    curve.mStartStretchAngle =
        stretch(difference(LineAngle(ray(source.mRTOutStartLeftPoint)), curve.mStartAngle));
    curve.mMiddleStartAngle = curve.mStartAngle + curve.mStartStretchAngle;
    curve.mMiddleStartZ = source.mRTOutStartLeftPoint.z;
    curve.mZStartCoef = slope(curve.mMiddleStartZ, curve.mStartPoint.z, curve.mStartStretchAngle);
    curve.mEndStretchAngle =
        stretch(difference(curve.mEndAngle, LineAngle(ray(source.mRTOutFinishLeftPoint))));
    curve.mMiddleEndAngle = curve.mEndAngle - curve.mEndStretchAngle;
    curve.mMiddleEndZ = source.mRTOutFinishLeftPoint.z;
    curve.mZEndCoef = slope(curve.mEndPoint.z, curve.mMiddleEndZ, curve.mEndStretchAngle);
    curve.mMiddleStretchAngle = difference(curve.mMiddleEndAngle, curve.mMiddleStartAngle);
    curve.mZMiddleCoef = slope(curve.mMiddleEndZ, curve.mMiddleStartZ, curve.mMiddleStretchAngle);
    curve.mRTLaneStopFromLaneEntry =
        -curve.mNodePathExitToLaneEntry - Round(curve.mRadius * curve.mEndStretchAngle);

    destination.mRTICurveLength = curve.mCurveLength;
    destination.mRTINodePathExitToLaneEntry = curve.mNodePathExitToLaneEntry;
    destination.mRTIRTLaneStopFromLaneEntry = curve.mRTLaneStopFromLaneEntry;
    source.mLanes[sourceLane]->mLaneExitToRTICurveEntryDist = -curve.mLaneExitToNodePathEntry;
    source.mPorkchopStartAngle = curve.mStartAngle;
    source.mPorkchopEndAngle = curve.mEndAngle;
    source.mPorkchopMiddleStartAngle = curve.mMiddleStartAngle;
    source.mPorkchopAngleStretch = curve.mMiddleStretchAngle;
    source.mPorkchopStartZ = curve.mMiddleStartZ;
    source.mPorkchopZcoef = curve.mZMiddleCoef;
}

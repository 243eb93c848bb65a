// The stop bar, the pedestrian path in front of it, and the detectors behind it.
#include "PonNodestUnit.h"

namespace {

// The line through a point beside it, in the same direction.
void MoveThrough(LineInfo& line, const PointInfo& point) {
    OffsetLine(line, PointToStation(line, point).offset);
}

// Where a bar meets a curb. One that runs almost along the street would meet it far beyond either
// end.
void MeetCurb(const LineInfo& across, const LineInfo& curb, PointInfo& end) {
    if (!LineIntersection(across, curb, end)) return;
    const int station = PointToStation(curb, end).station;
    const int near = std::clamp(station, FarthestCorner(curb) / 2, curb.length + 500);
    if (near != station) end = StationToPoint(curb, {near, 0});
}

} // namespace

void TLink::SetCrosswalk() {
    const TNode& node = *mOwnerTObject;
    const UnitDependentSizes& sizes = Terrain().Sizes();
    LineInfo right = node.RightCurbLine(mLinkApproachId),
             left = node.DepartingCurbLine(mLinkApproachId);
    const auto barOnCorners = [this] {
        mStopR = mPedestrianPnts[1] = mRightJuncturePoint;
        mStopL = mPedestrianPnts[0] = mLeftJuncturePoint;
        mPedestrianPathLength = 0;
    };
    if (mLinkExitRightCurbeOffset == -mLinkEntryRightCurbeOffset) {
        barOnCorners();
        mLinkExitToNode = mDownRTIToNodeDist = 0;
        return;
    }
    // A corner that is rounded on one side only is squared with the other.
    if (mIsRightConnection && !mIsLeftConnection)
        mRightJuncturePoint =
            StationToPoint(right, {PointToStation(left, mLeftJuncturePoint).station, 0});
    if (mIsLeftConnection && !mIsRightConnection)
        mLeftJuncturePoint =
            StationToPoint(left, {PointToStation(right, mRightJuncturePoint).station, 0});
    if (mBuiltOutgoingRTIsland) MoveThrough(right, mRightJuncturePoint);
    if (mReverseLinkHasIncomingRTI) MoveThrough(left, mLeftJuncturePoint);

    if (PointToStation(left, mRightJuncturePoint).offset < sizes.TurnCurveSize / 2) {
        barOnCorners();
    } else {
        LineInfo across = LineBetween(mLeftJuncturePoint, mRightJuncturePoint);
        if (!IsLevelLink()) {
            const StationInfo a = PointToStation(left, mLeftJuncturePoint),
                              b = PointToStation(left, mRightJuncturePoint);
            const int station = std::min(a.station, b.station);
            across = LineBetween(StationToPoint(left, {station, a.offset}),
                                 StationToPoint(left, {station, b.offset}));
        }
        const TCNode& stored = *node.mTCNode;
        const int width = MulChk(mLinkApproach->CWWidth, 10);
        // to the right is back along the link
        if (stored.IsIntersectionOrBend()) OffsetLine(across, width);
        MeetCurb(across, right, mStopR);
        MeetCurb(across, left, mStopL);
        mStopR.z = mStopL.z = node.mNodePoint.z;
        if (stored.IsIntersection()) OffsetLine(across, -(width / 3));
        LineInfo outerLeft = left, outerRight = right;
        OffsetLine(outerLeft, -(sizes.TurnCurveSize / 4));
        OffsetLine(outerRight, sizes.TurnCurveSize / 4);
        MeetCurb(across, outerLeft, mPedestrianPnts[0]);
        MeetCurb(across, outerRight, mPedestrianPnts[1]);
        const int height = mLeftCurbAtDownNode.z != 0 ? mLeftCurbAtDownNode.z + 1 : 0;
        mPedestrianPnts[0].z = mPedestrianPnts[1].z = height;
        mPedestrianPathLength = LineBetween(mPedestrianPnts[0], mPedestrianPnts[1]).length;
    }

    const auto setback = [](const LineInfo& curb, const PointInfo& point) {
        return curb.length - PointToStation(curb, point).station;
    };
    mLinkExitToNode = std::max({0, setback(left, mStopL), setback(right, mStopR)});
    mDownRTIToNodeDist = mLinkExitToNode;
    if (mBuiltOutgoingRTIsland)
        mDownRTIToNodeDist = std::max(mDownRTIToNodeDist, setback(right, mRTOutStartRightPoint));
    if (mReverseLinkHasIncomingRTI)
        mDownRTIToNodeDist = std::max(mDownRTIToNodeDist, setback(right, mRTInRightPoint));
}

int TLink::GetStopBarLength() const {
    return LineBetween(mStopL, mStopR).length;
}

// ---- detectors ----

void TLink::clearDetectorInfo() {
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) mLanes[lane]->mLDI = {};
}

void TLink::SetLinkDetectors() {
    clearDetectorInfo();
    int lane = 0;
    for (const auto& group : mLinkApproach->lngrps) {
        if (!group || group->mLaneGroupLanesNumber == 0) continue;
        group->AdjustLeadTrailDetectPositions();
        for (int inGroup = 0;
             inGroup < group->mLaneGroupLanesNumber && lane < mLinkLanesNumberAtExit;
             ++inGroup, ++lane) {
            LaneDetectInfo& info = mLanes[lane]->mLDI;
            info.mDetectorExtendPhases = group->mExtendPhaseIdsBlock;
            info.mDetectorSwitchPhase = group->mLGSwitchPhase;
            info.mDetectorsNumber = std::clamp(group->mDetectsNumber, 0, 5);
            for (int i = 0; i < info.mDetectorsNumber; ++i) {
                DetectorRecord& detector = info.mDetectors[i] = group->mLaneGroupDetects[i];
                detector.mDetectorPosition = Narrow<int16_t>(detector.mDetectorPosition * 10);
                detector.mDetectorSize = Narrow<int16_t>(detector.mDetectorSize * 10);
                detector.channels[0] = detector.channels[std::min(inGroup, 3)];
            }
        }
    }
}

bool TLink::GetDetectorLine(int lane, int position, int length, LineInfo& line) const {
    const TLane& on = *mLanes[lane];
    const int toCurve = on.mLaneExitToCurveEntryNegativeDist;
    if (mBuiltOutgoingRTIsland) {
        const bool onlyTurns = lane >= mNotRTOnlyLanesNumber;
        const bool ownSignal = mLinkApproach->mRightChannelType == 4;
        if (onlyTurns && !ownSignal) return false;
        if ((onlyTurns || LaneIsPorkchop(lane)) && ownSignal &&
            position < on.mLaneExitToRTICurveEntryDist - toCurve)
            return GetRTIDetectorLine(lane, position, length, line);
    }
    if (length == 0) return false;
    const auto clampedToBay = [&](double distance) {
        return on.mLaneStorageLength > 0
                   ? std::max<double>(distance,
                                      mNodeToLinkEntry + mLinkLength - on.mLaneStorageLength)
                   : distance;
    };
    const double down = clampedToBay(mInputLinkLength - toCurve - position);
    const double up = clampedToBay(mInputLinkLength - toCurve - (position + length));
    if (down - up < 10) return false;
    PointInfo from{}, to{};
    GetLinkLanePoint(lane, 0.5, down, from);
    GetLinkLanePoint(lane, 0.5, up, to);
    line = LineBetween(from, to);
    return true;
}

bool TLink::GetRTIDetectorLine(int lane, int position, int length, LineInfo& line) const {
    const int movement = mLinkApproach->FindRightestDirection();
    const TLink* next = movement > 0 ? NextLinkByDirection(movement) : nullptr;
    const int destination = movement > 0 ? mLanes[lane]->mMinDestLaneId[movement] : -1;
    if (!next || destination < 0 || !next->HasLane(destination)) return false;
    const int id = mLanes[lane]->mDestCurveIds[movement][destination];
    const TNodePathCurve* curve =
        id < 0 ? nullptr : next->mLanes[destination]->mLaneEntryNodePaths[id].get();
    if (!curve) return false;
    const auto pointAt = [&](int distance) {
        PointInfoF point, direction;
        curve->GetCurveUpPoint(distance, point, direction);
        PointInfo rounded = RoundPointF(point);
        ++rounded.z;
        return rounded;
    };
    const int from = curve->mRTLaneStopFromLaneEntry - position;
    line = LineBetween(pointAt(from), pointAt(from - length));
    return true;
}

bool TLink::PointOnDetector(const PointInfo& point, int& movement, int& lane, int& detector) const {
    for (int l = 0; l < mLinkLanesNumberAtExit; ++l) {
        const LaneDetectInfo& info = mLanes[l]->mLDI;
        for (int d = 0; d < info.mDetectorsNumber; ++d) {
            LineInfo line;
            if (!GetDetectorLine(l, info.mDetectors[d].mDetectorPosition,
                                 info.mDetectors[d].mDetectorSize, line))
                continue;
            const StationInfo at = PointToStation(line, point);
            if (at.station < 0 || at.station > line.length ||
                std::abs(2 * at.offset) > mLanes[l]->mWidth)
                continue;
            movement = LaneMainDirection(l);
            lane = l;
            detector = d;
            return true;
        }
    }
    return false;
}

void TLink::HighlightDetector(int lane, int detector, const WorldInfo& world) const {
    const DetectorRecord& record = mLanes[lane]->mLDI.mDetectors[detector];
    LineInfo line;
    if (!GetDetectorLine(lane, record.mDetectorPosition, record.mDetectorSize, line)) return;
    // The mapping of this call works in the network's units.
    for (int32_t* value : {&line.x1, &line.y1, &line.z1, &line.x2, &line.y2, &line.z2})
        *value /= 10;
    CalcLineInfo(line);
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    const int width = Round(double(mLanes[lane]->mWidth) * world.mWorldToOutputMul /
                            (world.mWorldToOutputDiv * 20.0));
    device.SetPen({.colour = 0xFF0000, .width = width, .operation = RasterOp::NotXor});
    DrawWorldLine(world, line);
    device.SetPen(former);
}

// Points on lanes, where lanes meet the stop bars, and which link a movement enters.
#include "PonApproachIds.h"
#include "PonNodestUnit.h"

namespace {

// Where a lane meets the stop bar between two points. A bar that runs almost along the lane meets
// it anywhere, or nowhere: the lane then ends beside the bar.
PointInfo StopPoint(const LineInfo& lane, const PointInfo& left, const PointInfo& right) {
    const auto [first, last] =
        std::minmax({PointToStation(lane, left).station, PointToStation(lane, right).station});
    const int margin = last - first + 1000; // lanes may lie outside the bar
    PointInfo meeting{};
    if (!LineIntersection(lane, LineBetween(left, right), meeting))
        return StationToPoint(lane, {(first + last) / 2, 0});
    const int station = PointToStation(lane, meeting).station,
              near = std::clamp(station, first - margin, last + margin);
    return near == station ? meeting : StationToPoint(lane, {near, 0});
}

} // namespace

int TLink::StretchedStation(double distance) const {
    if (mLinkLength != mInputLinkLength && mInputLinkLength > 0)
        return Round(distance * mLinkLength / mInputLinkLength);
    return Round(distance);
}

void TLink::GetLinkLanePoint(int lane, double position, double distance, PointInfo& point) const {
    if (!HasLane(lane)) return;
    point =
        StationToPoint(mLanes[lane]->GetVector(), {StretchedStation(distance),
                                                   Round(mLanes[lane]->mWidth * (position - 0.5))});
}

bool TLink::GetLanePointFromExit(int lane, int distance, double position, PointInfo& point) const {
    try {
        double from = mInputLinkLength - mLanes[lane]->mLaneExitToCurveEntryNegativeDist - distance;
        const int storage = mLanes[lane]->mLaneStorageLength;
        if (storage > 0) from = std::max<double>(from, mNodeToLinkEntry + mLinkLength - storage);
        GetLinkLanePoint(lane, position, from, point);
        return true;
    } catch (const ArithmeticError&) { return false; }
}

void TLink::FindPoint(double distance, int lane, double offset, int upCurve, PointInfoF& point,
                      PointInfoF& direction) const {
    if (!HasLane(lane)) return;
    const TLane& on = *mLanes[lane];
    if (upCurve >= 0 && on.mLaneEntryNodePaths[upCurve] &&
        distance < -on.mLaneEntryNodePaths[upCurve]->mNodePathExitToLaneEntry)
        return on.mLaneEntryNodePaths[upCurve]->GetCurveUpPoint(distance, point, direction);
    double station = distance;
    if (mLinkLength != mInputLinkLength && mInputLinkLength > 0)
        station = distance * mLinkLength / mInputLinkLength;
    StationToPointF(on.GetVector(), {station, on.mWidth * offset}, point);
    if (distance > mInputLinkLength) point.z = mLeftCurbAtDownNode.z;
    if (distance < 0) point.z = mLeftCurbAtUpNode.z;
    const PointInfo &from = on.mLaneEntryPoint, &to = on.mLaneExitPoint;
    direction = {double(to.x - from.x), double(to.y - from.y), double(to.z - from.z)};
}

int TLink::GetLaneStopStations(int lane, int& upstream) const {
    const LineInfo draft = GetLinkDraftExitLine();
    const auto rightEdge = [&](LineInfo line) {
        OffsetLine(line, mLanes[lane]->mWidth / 2);
        return line;
    };
    LineInfo line;
    GetLaneExitLine(lane, line);
    const PointInfo end = mBuiltOutgoingRTIsland && LaneIsPorkchop(lane)
                              ? mRTOutStartRightPoint
                              : StopPoint(rightEdge(line), mStopL, mStopR);
    const int station = PointToStation(draft, end).station;
    upstream = station;

    const TLink* reverse = GetReverseLink();
    if (!reverse) return station;
    GetLaneEntryLine(lane, line);
    PointInfo start = StopPoint(rightEdge(line), reverse->mStopL, reverse->mStopR);
    if (reverse->mReverseLinkHasIncomingRTI) {
        const TNode& from = *reverse->mOwnerTObject;
        const TLink* turning =
            from.GetLink(from.FindNeighborLinkId(reverse->mLinkApproachId, SIM_LEFT));
        if (turning && lane >= mLinkLanesNumberAtExit - turning->mRTIslandLanesNumber)
            start = turning->mRTOutFinishRightPoint;
    }
    upstream = PointToStation(GetLinkDraftEntryLine(), start).station;
    return station;
}

void TLink::GetDestinCurveEntryPoint(int lane, bool inside, bool porkchop, LineInfo& exitLine,
                                     PointInfo& entry, int& exitToCurve, int& enterToCurve) const {
    StopCrossing(lane, inside, porkchop, true, exitLine, entry, exitToCurve, enterToCurve);
}

void TLink::GetLaneStopCrossing(int lane, bool inside, bool porkchop, LineInfo& exitLine,
                                PointInfo& entry, int& exitToCurve, int& enterToCurve) const {
    StopCrossing(lane, inside, porkchop, false, exitLine, entry, exitToCurve, enterToCurve);
}

void TLink::StopCrossing(int lane, bool inside, bool porkchop, bool level, LineInfo& exitLine,
                         PointInfo& entry, int& exitToCurve, int& enterToCurve) const {
    if (!HasLane(lane)) return;
    GetLaneExitLine(lane, exitLine);
    if (level) {
        exitLine.z1 = exitLine.z2 = mLeftCurbAtDownNode.z;
        CalcLineInfo(exitLine);
    }
    if (inside) OffsetLine(exitLine, -(mLanes[lane]->mWidth / 2));
    if (porkchop)
        entry =
            StationToPoint(exitLine, {PointToStation(exitLine, mRTOutStartRightPoint).station, 0});
    else
        entry = StopPoint(exitLine, mStopL, mStopR);
    exitToCurve = PointToStation(exitLine, entry).station - exitLine.length;
    enterToCurve = Round(mInputLinkLength) + exitToCurve;
    if (!porkchop) exitToCurve = std::max(exitToCurve, 0);
}

void TLink::GetSourceCurveExitPoint(int lane, bool inside, const TLink* porkLink,
                                    LineInfo& revEntryLine, PointInfo& exit,
                                    int& curveToEntry) const {
    const TLink* reverse = GetReverseLink();
    if (!reverse || !HasLane(lane)) return;
    LineInfo line;
    GetLaneEntryLine(lane, line);
    if (inside) OffsetLine(line, -(mLanes[lane]->mWidth / 2));
    PointInfo from = line.p2, to = line.p1;
    from.z = to.z = reverse->mLeftCurbAtDownNode.z;
    revEntryLine = LineBetween(from, to);
    if (porkLink)
        exit = StationToPoint(
            revEntryLine,
            {PointToStation(revEntryLine, porkLink->mRTOutFinishRightPoint).station, 0});
    else
        exit = StopPoint(revEntryLine, reverse->mStopL, reverse->mStopR);
    curveToEntry = PointToStation(revEntryLine, exit).station - revEntryLine.length;
    if (!porkLink) curveToEntry = std::max(curveToEntry, 0);
}

TLink* TLink::NextLinkByDirection(int movement) const {
    const int to = mDestinationApproachIds[movement];
    const TNode* node = Terrain().DrawnNode(mDestinationNodeIds[movement]);
    return node ? node->GetLink(mOwnerTObject->mTCNode->GetReverseApproachId(to)) : nullptr;
}

int TLink::LaneMainDirection(int lane) const {
    for (const int movement :
         {LN_THRU, LN_LEFT_TURN, LN_LEFT_TURN_2, LN_U_TURN, LN_RIGHT_TURN, LN_RIGHT_TURN_2})
        if (mLanes[lane]->Serves(movement)) return movement;
    return LN_NONE;
}

double TLink::GetLinkSpeed() const {
    const double speed = mLinkApproach->mApproachSpeed * 10.0;
    return Terrain().NetIsMetric() ? speed / 0.36 : speed * 1.46667;
}

int TLink::FreeLeftDestination() const {
    if (mLinkLanesNumberAtExit == 0) return 0;
    const TCNode& node = *mOwnerTObject->mTCNode;
    int movement = LN_U_TURN;
    while (movement <= LN_RIGHT_TURN_2 && !DirectionLanesExist(movement)) ++movement;
    if (movement == LN_U_TURN || movement > LN_RIGHT_TURN_2) return 0;
    const TCLaneGroup* group = mLinkApproach->GetLaneGroup(movement);
    int to = group ? group->mDestinationApproachId : 0;
    if (!node.IsIntersection()) to = node.FindClassicThruApproachId(mLinkApproachId);
    const int turn = ApproachStepsBetween(mLinkApproachId, to);
    for (int steps = 1; steps <= 7; ++steps) {
        const TLink* other = mOwnerTObject->GetLink(RotateApproach(mLinkApproachId, steps));
        if (!other) continue;
        for (const auto& crossing : other->mLinkApproach->lngrps) {
            if (!crossing) continue;
            const int end = ApproachStepsBetween(mLinkApproachId, crossing->mDestinationApproachId);
            if (steps <= turn ? end >= turn : end < turn) return 0;
        }
    }
    return to;
}

void TLink::FindMergeRightAddedLanes() {
    mMergeRightAddedLanesNumber = 0;
    mRightestSourceApproachId = 0;
    mRightestSourceLanesNumber = 1;
    const int entry = mLinkApproach->mReverseApproachId;
    const TNode* upstream = UpstreamNode();
    if (mLinkMainLanesNumber < 2 || entry == 0 || !upstream) return;
    int others = 0, sourceMovement = 0;
    for (int steps = 1; steps <= 7; ++steps) {
        const TLink* leg = upstream->GetLink(RotateApproach(entry, steps));
        const int movement = leg ? leg->mLinkApproach->FindDirectionToApproach(entry) : 0;
        if (movement == 0 || !leg->DirectionLanesExist(movement)) continue;
        const int lanes = leg->mDirectionsLanesNumber[movement];
        if (mRightestSourceApproachId == 0 && movement >= LN_LEFT_TURN) {
            mRightestSourceApproachId = leg->mLinkApproachId;
            mRightestSourceLanesNumber = lanes;
            sourceMovement = movement;
        } else {
            others = std::max(others, lanes);
        }
    }
    if (others == 0) mRightestSourceApproachId = 0;
    if (mRightestSourceApproachId == 0) return;
    const TCApproach& source = *upstream->GetLink(mRightestSourceApproachId)->mLinkApproach;
    if (source.LaneGroupIsRightChannel(sourceMovement))
        mMergeRightAddedLanesNumber =
            std::clamp(source.mRightTurnAddedLanesNumber, 0, mRightestSourceLanesNumber);
}

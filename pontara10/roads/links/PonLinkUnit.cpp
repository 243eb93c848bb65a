#include "PonLinkUnit.h"
#include "PonNodestUnit.h"

TLink::TLink(TNode& node, int approach, bool curved)
    : isCurved(curved), mOwnerTObject(&node), mLinkApproach(node.mTCNode->GetApproach(approach)),
      mLinkApproachId(approach), mLinkNodeId(node.mNodeId) {}

TLink::~TLink() = default;

SIM_NetworkTerrain& TLink::Terrain() const {
    return mOwnerTObject->Terrain();
}

TNode* TLink::UpstreamNode() const {
    return mLinkApproach ? Terrain().DrawnNode(mLinkApproach->mAppSourceNodeId) : nullptr;
}

TLink* TLink::GetReverseLink() const {
    const TNode* upstream = UpstreamNode();
    return upstream ? upstream->GetLink(mLinkApproach->mReverseApproachId) : nullptr;
}

void TLink::Create() {
    const TCNode& node = *mOwnerTObject->mTCNode;
    CalcLanesNumbers();
    MakeLanes();
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
            mDirectionsLanesNumber[movement] += mLanes[lane]->Serves(movement);
        if (const TCLaneGroup* group = mLinkApproach->GetLaneGroup(movement);
            group && !node.IsBend()) {
            mDestinationApproachIds[movement] = group->mDestinationApproachId;
            mDestinationNodeIds[movement] = group->mDestinationNodeId;
        }
    }
    if (node.IsBend()) {
        const int through = node.FindClassicThruApproachId(mLinkApproachId);
        mDestinationApproachIds[LN_THRU] = through;
        mDestinationNodeIds[LN_THRU] = node.GetAdjacentNodeId(through);
    }

    const TCNode* upstream = node.GetNodeNet().NetNode(mLinkApproach->mAppSourceNodeId);
    const PointInfo here = node.mCNodePoint;
    mLinkElevation =
        upstream ? MulChk(AddChk(here.z, upstream->mCNodePoint.z), 5) : MulChk(here.z, 10);
    zCoord = mLinkElevation;
    const int reverse = node.GetReverseApproachId(mLinkApproachId);
    if (reverse == 0 || !upstream) return;
    mOrigDirections.fill(LN_THRU);
    for (int from = 1; upstream->IsIntersection() && from <= 9; ++from)
        if (const TCApproach* approach = upstream->GetApproach(from))
            if (const int movement = approach->FindDirectionToApproach(reverse))
                mOrigDirections[from] = static_cast<DirectionEnum>(
                    std::clamp<int>(movement, LN_LEFT_TURN, LN_RIGHT_TURN));
    const PointInfo there = upstream->mCNodePoint;
    const int margin = Terrain().influenceCircle;
    boundingRect.L = SubChk(MulChk(std::min(here.x, there.x), 10), margin);
    boundingRect.r = AddChk(MulChk(std::max(here.x, there.x), 10), margin);
    boundingRect.t = AddChk(MulChk(std::max(here.y, there.y), 10), margin);
    boundingRect.b = SubChk(MulChk(std::min(here.y, there.y), 10), margin);
}

// ---- cross-section ----

static int BayLanes(const TCApproach& approach, int side) {
    return approach.mStorageLength[side] < 1 ? 0 : OverridableValue(approach.mFStorageLanes[side]);
}

void TLink::CalcLanesNumbers() {
    const TCNode& node = *mOwnerTObject->mTCNode;
    mLinkApproach->FitBaysIntoLanes();
    mLeftStorageLanesNum = BayLanes(*mLinkApproach, 0);
    mRightStorageLanesNum = BayLanes(*mLinkApproach, 1);
    const int bays = mLeftStorageLanesNum + mRightStorageLanesNum;
    mLinkLanesNumberAtExit = node.IsIntersection()
                                 ? mLinkApproach->ApproachLanesNumber()
                                 : node.GetLinkMainLanesNumber(mLinkApproachId, false) + bays;
    mLinkMainLanesNumber = mLinkLanesNumberAtExit - bays;
    mLinkLanesNumberAtExit = std::clamp(mLinkLanesNumberAtExit, 0, kMaxLanes);
    mLinkMainLanesNumber = std::min(mLinkMainLanesNumber, mLinkLanesNumberAtExit);
}

void TLink::MakeLanes() {
    for (int lane = 0; lane < kMaxLanes; ++lane)
        mLanes[lane] = lane < mLinkLanesNumberAtExit
                           ? std::make_unique<TLane>(*mOwnerTObject->mTCNode, *this, lane)
                           : nullptr;
}

int TLink::CalcPocketWidth(int side) const {
    return mLinkApproach->StorageLanesWidth(side) * 10;
}

void TLink::SetMedian2() {
    const TCApproach& approach = *mLinkApproach;
    mLeftLanesWidth = 0;
    if (mOwnerTObject->mTCNode->IsIntersection()) {
        mTotalLanesWidth = 0;
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
            const TCLaneGroup* group = approach.GetLaneGroup(movement);
            if (!group) continue;
            const int width = MulChk(group->mLaneGroupLanesNumber * 10, group->mLaneWidth);
            mTotalLanesWidth += width;
            if (movement <= LN_LEFT_TURN) mLeftLanesWidth += width;
        }
    } else {
        mTotalLanesWidth = Terrain().GetNet().DefWidth * mLinkLanesNumberAtExit * 10;
    }
    mLeftPocketWidth = CalcPocketWidth(0);
    mRightPocketWidth = CalcPocketWidth(1);
    mMedianWidth =
        10 * (IsOverridden(approach.FMedianWidth) ? OverridableValue(approach.FMedianWidth)
                                                  : approach.CalcMedianWidth());
    mLinkOffset = MulChk(approach.mInputLinkOffset, 10);
    if (TLink* reverse = GetReverseLink()) {
        reverse->mMedianWidthUp = mMedianWidth;
        reverse->mLinkOffsetUp = mLinkOffset;
    }
}

int TLink::LeftCurbOffset(bool up) const {
    // The two halves of an odd median add up to the whole.
    return up ? (mMedianWidthUp + 1) / 2 - mLinkOffsetUp - mLeftPocketWidth
              : mMedianWidth / 2 + mLinkOffset - mLeftLanesWidth;
}

void TLink::SetMedian3() {
    const TNode* upstream = UpstreamNode();
    if (!upstream) ThrowRangeError("upstream node");
    const PointInfo down = mOwnerTObject->mNodePoint, up = upstream->mNodePoint;
    const LineInfo line = LineBetween(up, down);
    mLeftCurbAtDownNode = StationToPoint(line, {line.length, LeftCurbOffset(false)});
    mLeftCurbAtDownNode.z = down.z;
    mLeftCurbAtUpNode = StationToPoint(line, {0, LeftCurbOffset(true)});
    mLeftCurbAtUpNode.z = up.z;

    const TCNode& node = *mOwnerTObject->mTCNode;
    if (!node.IsBend()) return;
    const TNode* beyond = Terrain().DrawnNode(mDestinationNodeIds[LN_THRU]);
    const TLink* onwards =
        beyond ? beyond->GetLink(node.GetReverseApproachId(mDestinationApproachIds[LN_THRU]))
               : nullptr;
    const int kept = onwards ? onwards->mLinkMainLanesNumber : 0, lanes = mLinkLanesNumberAtExit;
    for (int lane = 0; lane < lanes; ++lane) {
        const bool dropped =
            kept < lanes && (mLinkApproach->bDropLeft ? lane < lanes - kept : lane >= kept);
        mLanes[lane]->mLaneDirectionsSet =
            dropped ? SIM_DirectionEnumSet{} : SIM_DirectionEnumSet{LN_THRU};
    }
}

void TLink::SetWidth() {
    const TLink* reverse = GetReverseLink();
    mLinkExitRightCurbeOffset = mTotalLanesWidth;
    if (mTotalLanesWidth == 0 && reverse) mLinkExitRightCurbeOffset = -reverse->mLeftPocketWidth;
    mLinkEntryRightCurbeOffset =
        reverse ? reverse->mTotalLanesWidth - reverse->mRightPocketWidth : 0;
}

// ---- lengths and lanes ----

void TLink::CalcInternalDist() {
    const int setbacks = mLinkExitToNode + mNodeToLinkEntry;
    mLinkLength = GetLinkDraftExitLine().length - setbacks;
    mInputLinkLength = MulChk(mLinkApproach->InputApproachLinkDistance(), 10) - setbacks;
}

void TLink::MakeLinkPath() {
    const LineInfo draft = GetLinkDraftExitLine();
    int from = mNodeToLinkEntry, to = mNodeToLinkEntry + mLinkLength;
    if (!HasRoomForMarkings()) { // its lanes still lead from one intersection to the other
        const int middle = (from + to) / 2, half = 50;
        from = middle - half;
        to = middle + half;
    }
    mLinkEntryPoint = StationToPoint(draft, {from, 0});
    mLinkEntryPoint.z = draft.z1;
    mLinkExitPoint = StationToPoint(draft, {to, 0});
    mLinkExitPoint.z = draft.z2;
}

void TLink::MakeLinkLanePaths() {
    mCurbToCurb = LineBetween(mRightJuncturePoint, mLeftJuncturePoint).length;
    const TLink* reverse = GetReverseLink();
    mNodeToLinkEntry = reverse ? reverse->mLinkExitToNode : 0;
    mUpNodeToRTIDist = reverse ? reverse->mDownRTIToNodeDist : 0;
    CalcInternalDist();
    MakeLinkPath();
    int offset = 0;
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) MakeLanePath(lane, offset);
    FindMergeRightAddedLanes();
}

void TLink::MakeLanePath(int index, int& offset) {
    TLane& lane = *mLanes[index];
    lane.mOffset = lane.mWidth / 2 + offset;
    const LineInfo entry = GetLinkEntryLine(), exit = GetLinkExitLine();
    lane.mLaneEntryPoint = StationToPoint(entry, {0, lane.mOffset});
    lane.mLaneExitPoint = StationToPoint(exit, {exit.length, lane.mOffset});
    offset += lane.mWidth;
}

void TLink::ClearCurves() {
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) {
        for (auto& curve : mLanes[lane]->mLaneEntryNodePaths) curve.reset();
        mLanes[lane]->mLaneEntryCurvesNumber = 0;
    }
}

void TLink::ClearDestLaneIds(int movement) {
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
        mLanes[lane]->mMinDestLaneId[movement] = mLanes[lane]->mMaxDestLaneId[movement] = -1;
}

// ---- lines ----

LineInfo TLink::GetLinkDraftExitLine() const {
    return LineBetween(mLeftCurbAtUpNode, mLeftCurbAtDownNode);
}
LineInfo TLink::GetLinkExitLine() const {
    return LineBetween(mLinkEntryPoint, mLinkExitPoint);
}

void TLink::GetLaneEntryLine(int lane, LineInfo& line) const {
    if (HasLane(lane)) line = mLanes[lane]->GetVector();
}
void TLink::GetLaneExitLine(int lane, LineInfo& line) const {
    if (HasLane(lane)) line = mLanes[lane]->GetVector();
}

LineInfo TLink::GetPointLineInfo(double t) const {
    LineInfo line = GetLinkExitLine();
    const double at = std::clamp(t, 0.0, 1.0);
    const PointInfo shift{Round(line.delX * at), Round(line.delY * at), Round(line.delZ * at)};
    return LineBetween(
        {line.x1 + shift.x, line.y1 + shift.y, line.z1 + shift.z},
        {AddChk(line.x2, shift.x), AddChk(line.y2, shift.y), AddChk(line.z2, shift.z)});
}

LineInfo TLink::GetDiagramVector(bool upstream) const {
    if (upstream) return LineBetween(mOutlinePnts[2], mOutlinePnts[3]);
    return LineBetween(mOutlinePnts[5], mOutlinePnts[mRightStorageLanesNum > 0 ? 4 : 2]);
}

int TLink::GetStraightLinkStation(const PointInfo& point) const {
    return PointToStation(TLink::GetLinkExitLine(), point).station;
}
int TLink::GetStraightLinkLength() const {
    return TLink::GetLinkExitLine().length;
}

// What a history file tells other programs of a link.
#include "SimLinkUnit.h"
#include <ostream>

namespace quillon {

namespace {

// Programs outside the suite know this order and these widths.
struct LinkInfoBlock {
    int32_t mLinkNodeId, mLinkOffset, mLinkOffsetUp, mMedianWidth, mMedianWidthUp,
        mMergeRightAddedLanesNumber, mNodeToLinkEntry;
    IndexedArray<PointInfo, 0, 11> mOutlinePnts;
    IndexedArray<StationInfo, 0, 11> mOutlineSIs;
    int32_t unusedOwner;
    int32_t mRightestSourceApproachId, mRightestSourceLanesNumber;
    PointInfo mRightJuncturePoint;
    int32_t mRightPocketWidth, mRightStorageLanesNum;
    int32_t mRTICurveLength, mRTIDestApproachId, mRTIDestNodeId, mRTINodePathExitToLaneEntry,
        mRTIRTLaneStopFromLaneEntry;
    PointInfo mStopL, mStopR;
    int32_t mTotalLanesWidth, mUpNodeToRTIDist;
    PointInfo ptL0, ptR0;
    IndexedArray<int32_t, 1, 6> mDestinationApproachIds, mDestinationNodeIds;
    IndexedArray<DirectionEnum, 1, 9> mOrigDirections;
    uint8_t fill[3];
    LinkPedestrians::PedTime mPedEnterLaneTime, mPedEnterReverceLaneTime, mPedExitLaneTime,
        mPedExitReverceLaneTime;
    uint8_t unusedIsFree[8];
    RectInfo boundingRect;
    uint8_t bOverpass;
    uint8_t fillToEnd[3];
};
static_assert(sizeof(LinkInfoBlock) == 984 && offsetof(LinkInfoBlock, mStopL) == 320);
static_assert(offsetof(LinkInfoBlock, mPedEnterLaneTime) == 436 &&
              offsetof(LinkInfoBlock, boundingRect) == 956);

struct InfoHeader {
    int32_t kind, size;
};
constexpr int32_t kLinkInfo = 1, kLaneInfo = 2;

template <typename Block> void WriteInfo(std::ostream& file, int32_t kind, const Block& block) {
    const InfoHeader header{kind, sizeof block};
    file.write(reinterpret_cast<const char*>(&header), sizeof header);
    file.write(reinterpret_cast<const char*>(&block), sizeof block);
}

} // namespace

void TLink::WriteLinkInfos(std::ostream& file) const {
    const ::TLink& link = road;
    WriteInfo(file, kLinkInfo,
              LinkInfoBlock{
                  .mLinkNodeId = link.mLinkNodeId,
                  .mLinkOffset = link.mLinkOffset,
                  .mLinkOffsetUp = link.mLinkOffsetUp,
                  .mMedianWidth = link.mMedianWidth,
                  .mMedianWidthUp = link.mMedianWidthUp,
                  .mMergeRightAddedLanesNumber = link.mMergeRightAddedLanesNumber,
                  .mNodeToLinkEntry = link.mNodeToLinkEntry,
                  .mOutlinePnts = link.mOutlinePnts,
                  .mOutlineSIs = link.mOutlineSIs,
                  .unusedOwner = 0,
                  .mRightestSourceApproachId = link.mRightestSourceApproachId,
                  .mRightestSourceLanesNumber = link.mRightestSourceLanesNumber,
                  .mRightJuncturePoint = link.mRightJuncturePoint,
                  .mRightPocketWidth = link.mRightPocketWidth,
                  .mRightStorageLanesNum = link.mRightStorageLanesNum,
                  .mRTICurveLength = link.mRTICurveLength,
                  .mRTIDestApproachId = link.mRTIDestApproachId,
                  .mRTIDestNodeId = link.mRTIDestNodeId,
                  .mRTINodePathExitToLaneEntry = link.mRTINodePathExitToLaneEntry,
                  .mRTIRTLaneStopFromLaneEntry = link.mRTIRTLaneStopFromLaneEntry,
                  .mStopL = link.mStopL,
                  .mStopR = link.mStopR,
                  .mTotalLanesWidth = link.mTotalLanesWidth,
                  .mUpNodeToRTIDist = link.mUpNodeToRTIDist,
                  .ptL0 = link.ptL0,
                  .ptR0 = link.ptR0,
                  .mDestinationApproachIds = link.mDestinationApproachIds,
                  .mDestinationNodeIds = link.mDestinationNodeIds,
                  .mOrigDirections = link.mOrigDirections,
                  .fill = {},
                  .mPedEnterLaneTime = mPedestrians.mPedEnterLaneTime,
                  .mPedEnterReverceLaneTime = mPedestrians.mPedEnterReverceLaneTime,
                  .mPedExitLaneTime = mPedestrians.mPedExitLaneTime,
                  .mPedExitReverceLaneTime = mPedestrians.mPedExitReverceLaneTime,
                  .unusedIsFree = {},
                  .boundingRect = link.boundingRect,
                  .bOverpass = link.bOverpass,
                  .fillToEnd = {},
              });
    for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane)
        WriteInfo(file, kLaneInfo, link.mLinkNodeId);
}

} // namespace quillon

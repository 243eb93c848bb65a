#include "LinkTraffic.h"
#include <ostream>

// ---- vehicles beyond the stop bar ----

void DownLaneVehicles::AddDownLaneList(const Vehicle& vehicle) {
    if (mDownLaneVehNumber < mVehicles.size)
        mVehicles[mDownLaneVehNumber++] = vehicle;
    else
        *std::ranges::max_element(mVehicles, {}, &Vehicle::position) = vehicle;
}

DownLaneVehicles::Vehicle DownLaneVehicles::GetDownLaneList(double position) const {
    Vehicle nearest;
    for (int i = 0; i < mDownLaneVehNumber; ++i) {
        const Vehicle& vehicle = mVehicles[i];
        if (vehicle.position > position && (nearest.id == -1 || vehicle.position < nearest.position)) nearest = vehicle;
    }
    return nearest;
}

// ---- the link ----

LinkTraffic::LinkTraffic(const TLink& link, const TrafficClasses& classes)
    : mLink(link), mPedestrians(link), mPendingVehList(classes.makeVehicleList()), mApprovedVehList(classes.makeVehicleList()),
      mPorkChopVehList(classes.makeVehicleList()) {
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        if (movement != LN_THRU && !link.mLinkApproach->GetLaneGroup(movement)) continue;
        mDirectionsStatInfo[movement] = classes.makeStatistics();
        for (auto& byTurn : mChangeDirectionsStatInfo) byTurn[movement] = classes.makeStatistics();
    }
    for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane) mLanesStatInfo[lane] = classes.makeStatistics();
}

void LinkTraffic::ClearVehicleLists() {
    for (TVehInfoList* list : {mPendingVehList.get(), mApprovedVehList.get(), mPorkChopVehList.get()}) list->Clear();
}

void LinkTraffic::UpdateLinkDetectors(TActuatedController& controller) const {
    for (int lane = 0; lane < mLink.mLinkLanesNumberAtExit; ++lane) {
        const LaneDetectInfo& detectors = mLink.mLanes[lane]->mLDI;
        if (detectors.mDetectorsNumber == 0 || controller.CallsPlaced(detectors)) continue;
        const DownLaneVehicles::Vehicle vehicle = mDownLanes[lane].GetDownLaneList(0);
        if (vehicle.id == -1 || vehicle.onIsland) continue;
        const double fromLaneEnd =
            mLink.mInputLinkLength - mLink.mLanes[lane]->mLaneExitToCurveEntryNegativeDist - vehicle.position;
        if (detectors.mDetectors[0].mDetectorPosition <= fromLaneEnd) controller.PlaceDetectorCall(detectors, 0);
    }
}

// ---- statistics ----

std::vector<TStatInfo*> LinkTraffic::Statistics() const {
    std::vector<TStatInfo*> all;
    const auto add = [&all](const std::unique_ptr<TStatInfo>& statistics) {
        if (statistics) all.push_back(statistics.get());
    };
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        add(mDirectionsStatInfo[movement]);
        for (const auto& byTurn : mChangeDirectionsStatInfo) add(byTurn[movement]);
    }
    for (const auto& statistics : mLanesStatInfo) add(statistics);
    return all;
}

void LinkTraffic::WriteStats(std::ostream& file) const {
    for (const TStatInfo* statistics : Statistics()) statistics->WriteStatInfo(file);
}
void LinkTraffic::ReadStats(std::istream& file, int run) {
    for (TStatInfo* statistics : Statistics()) statistics->ReadStatInfo(file, run);
}
void LinkTraffic::AverageRuns(int runs) {
    for (TStatInfo* statistics : Statistics()) statistics->AverageRuns(runs);
}

// ---- link information ----

namespace {

// Programs outside the suite know this order and these widths.
struct LinkInfoBlock {
    int32_t mLinkNodeId, mLinkOffset, mLinkOffsetUp, mMedianWidth, mMedianWidthUp, mMergeRightAddedLanesNumber, mNodeToLinkEntry;
    IndexedArray<PointInfo, 0, 11> mOutlinePnts;
    IndexedArray<StationInfo, 0, 11> mOutlineSIs;
    int32_t unusedOwner;
    int32_t mRightestSourceApproachId, mRightestSourceLanesNumber;
    PointInfo mRightJuncturePoint;
    int32_t mRightPocketWidth, mRightStorageLanesNum;
    int32_t mRTICurveLength, mRTIDestApproachId, mRTIDestNodeId, mRTINodePathExitToLaneEntry, mRTIRTLaneStopFromLaneEntry;
    PointInfo mStopL, mStopR;
    int32_t mTotalLanesWidth, mUpNodeToRTIDist;
    PointInfo ptL0, ptR0;
    IndexedArray<int32_t, 1, 6> mDestinationApproachIds, mDestinationNodeIds;
    IndexedArray<DirectionEnum, 1, 9> mOrigDirections;
    uint8_t fill[3];
    LinkPedestrians::LaneTimes mPedEnterLaneTime, mPedEnterReverceLaneTime, mPedExitLaneTime, mPedExitReverceLaneTime;
    uint8_t unusedIsFree[8];
    RectInfo boundingRect;
    uint8_t bOverpass;
    uint8_t fillToEnd[3];
};
static_assert(sizeof(LinkInfoBlock) == 984 && offsetof(LinkInfoBlock, mStopL) == 320);
static_assert(offsetof(LinkInfoBlock, mPedEnterLaneTime) == 436 && offsetof(LinkInfoBlock, boundingRect) == 956);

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

void LinkTraffic::WriteLinkInfos(std::ostream& file) const {
    const TLink& link = mLink;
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
    for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane) WriteInfo(file, kLaneInfo, link.mLinkNodeId);
}

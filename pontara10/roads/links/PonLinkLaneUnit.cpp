#include "PonLinkLaneUnit.h"
#include "PonLinkUnit.h"
#include "PonTIAVolumes.h"
#include "SharedLanes.h"

TLane::TLane(const TCNode& node, TLink& link, int lane) : mLaneId(lane), mLink(&link) {
    if (node.IsIntersection() && link.mLinkApproachId > 0 && link.mLinkApproach)
        TakeLaneGroups(node);
    else
        TakeBend(node);
    mMinDestLaneId.fill(-1);
    mMaxDestLaneId.fill(-1);
    for (auto& curves : mDestCurveIds) curves.fill(-1);
}

void TLane::TakeLaneGroups(const TCNode& node) {
    const TCApproach& approach = *mLink->mLinkApproach;
    // The taper grows from the outermost lane of a bay towards the through lanes.
    const auto takeBay = [&](int side, int fromOutside, int bayLanes) {
        mLaneStorageLength = approach.mStorageLength[side] * 10;
        mTaper = Round(double(fromOutside) * approach.mTaper[side] * 10 / bayLanes);
    };
    if (mLaneId < mLink->mLeftStorageLanesNum) takeBay(0, mLaneId + 1, mLink->mLeftStorageLanesNum);
    const int lanes = mLink->mLinkLanesNumberAtExit;
    if (mLaneId >= lanes - mLink->mRightStorageLanesNum)
        takeBay(1, lanes - mLaneId, mLink->mRightStorageLanesNum);

    const int prime = MovementWithSharedLanes(approach);
    int own = prime, place = mLaneId;
    bool first = false, last = false;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        const TCLaneGroup* group = approach.GetLaneGroup(movement);
        if (!group) continue;
        if (group->mLaneGroupLanesNumber > 0 && CarriesTraffic(*group)) {
            mDestNodeId[movement] = group->mDestinationNodeId;
            mDestAppId[movement] = group->mDestinationApproachId;
        }
        if (place < group->mLaneGroupLanesNumber) {
            own = movement;
            first = place == 0;
            last = place == group->mLaneGroupLanesNumber - 1;
            break;
        }
        place -= group->mLaneGroupLanesNumber;
    }
    mLaneDirectionsSet = static_cast<DirectionEnum>(own);

    // Neighbouring movements without lanes of their own use the outer lane on their side.
    const auto addNeighbours = [&](int step) {
        bool nearest = true;
        for (int movement = own + step; movement >= LN_U_TURN && movement <= LN_RIGHT_TURN_2;
             movement += step) {
            const TCLaneGroup* group = approach.GetLaneGroup(movement);
            if (!group) continue;
            const bool carried = group->mLaneGroupLanesNumber == 0 && CarriesTraffic(*group);
            if ((nearest && group->mIsSharedBySettings) || carried ||
                approach.LaneGroupIsSharedWithMain(movement))
                mLaneDirectionsSet += static_cast<DirectionEnum>(movement);
            nearest = false;
            if (group->mLaneGroupLanesNumber > 0) return;
        }
    };
    if (first && prime >= own) addNeighbours(-1);
    if (last && own >= prime) addNeighbours(+1);

    const TCLaneGroup* group = approach.GetLaneGroup(own);
    mWidth = (group ? group->mLaneWidth : node.GetNodeNet().DefWidth) * 10;
}

void TLane::TakeBend(const TCNode& node) {
    mLaneDirectionsSet = LN_THRU;
    if (node.IsBend()) {
        const int through = node.FindClassicThruApproachId(mLink->mLinkApproachId);
        const TCNode* next = node.GetNodeNet().NetNode(node.GetAdjacentNodeId(through));
        if (!next) return;
        // Lanes that the street beyond the bend lacks serve no movement.
        const int onwards = next->GetLinkMainLanesNumber(node.GetReverseApproachId(through), false);
        const int lanes = mLink->mLinkLanesNumberAtExit;
        const bool dropLeft = mLink->mLinkApproach && mLink->mLinkApproach->bDropLeft;
        if (onwards < lanes && (dropLeft ? mLaneId < lanes - onwards : mLaneId >= onwards))
            mLaneDirectionsSet = {};
    }
    mWidth = node.GetNodeNet().DefWidth * 10;
}

LineInfo TLane::GetVector() const {
    return LineBetween(mLaneEntryPoint, mLaneExitPoint);
}

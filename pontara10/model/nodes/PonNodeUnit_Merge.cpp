#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <cstdlib>

// ---- the data directions: 0 north-, 1 south-, 2 east-, 3 westbound, then two for further legs
// ----

namespace {

struct Diagonal {
    int slot, directions[2]; // for which it may stand
};
constexpr Diagonal kDiagonals[] = {{1, {0, 2}}, {3, {0, 3}}, {7, {1, 2}}, {9, {1, 3}}};

// How far a street runs off the axis of a direction: `across` to `along`.
struct Deviation {
    int64_t across, along;
    bool IsMainlyAlong(bool eastWest) const { return eastWest ? along >= across : along > across; }
    bool operator<=(const Deviation& other) const {
        return across * other.along <= other.across * along;
    }
};

Deviation DeviationOf(const TCNode& node, int slot, bool eastWest) {
    const auto end = [&node](int leg) {
        const TCNode* next = node.GetNodeNet().NetNode(node.GetAdjacentNodeId(leg));
        return next ? next->mCNodePoint : node.mCNodePoint;
    };
    const PointInfo from = end(OppositeApproach(slot)), to = end(slot);
    const int64_t dx = std::abs(int64_t{to.x} - from.x), dy = std::abs(int64_t{to.y} - from.y);
    return eastWest ? Deviation{dy, dx} : Deviation{dx, dy};
}

using Directions = IndexedArray<int, 0, 5>; // the leg of each, 0 for none

// The leg that stands there moves on to the other direction that it may stand for. A main one has
// none, and then all stay.
bool PutInto(Directions& found, int direction, int slot) {
    if (const int there = found[direction]; there != 0) {
        const Diagonal* diagonal = std::ranges::find(kDiagonals, there, &Diagonal::slot);
        if (diagonal == std::end(kDiagonals)) return false;
        const auto& [one, other] = diagonal->directions;
        if (!PutInto(found, direction == one ? other : one, there)) return false;
    }
    found[direction] = slot;
    return true;
}

} // namespace

void TCNode::MapDataDirs(std::span<int> dirs) const {
    Directions found{};
    IndexedArray<bool, 0, 9> left{}; // legs that have no direction yet
    for (int slot = 1; slot <= 9; ++slot) left[slot] = GetAdjacentNodeId(slot) > 0;
    const auto take = [&](int direction, int slot) {
        if (!left[slot]) return;
        found[direction] = slot;
        left[slot] = false;
    };
    constexpr int mainSlots[] = {2, 8, 4, 6};
    for (int direction = 0; direction < 4; ++direction) take(direction, mainSlots[direction]);

    for (const bool onlyItsWay : {true, false})
        for (int direction = 0; direction < 4; ++direction) {
            if (found[direction] != 0) continue;
            const bool eastWest = direction >= 2;
            const int opposite = direction ^ 1; // of the other half of a street
            int nearest = 0;
            for (const Diagonal& diagonal : kDiagonals) {
                if (!left[diagonal.slot] || std::ranges::count(diagonal.directions, direction) == 0)
                    continue;
                if (left[OppositeApproach(diagonal.slot)] && found[opposite] != 0) continue;
                const Deviation deviation = DeviationOf(*this, diagonal.slot, eastWest);
                if (onlyItsWay && !deviation.IsMainlyAlong(eastWest)) continue;
                if (nearest == 0 || deviation <= DeviationOf(*this, nearest, eastWest))
                    nearest = diagonal.slot;
            }
            take(direction, nearest);
            take(opposite, OppositeApproach(nearest));
        }
    for (const auto& [slot, directions] : kDiagonals)
        if (left[slot])
            left[slot] =
                !PutInto(found, directions[0], slot) && !PutInto(found, directions[1], slot);

    int next = 4;
    for (const int slot : {3, 1, 7, 9})
        if (left[slot] && next <= 5) take(next++, slot);
    if (dirs.size() > 6) ThrowRangeError("data directions");
    std::copy_n(found.begin(), dirs.size(), dirs.begin());
}

// ---- merging ----

namespace {

void MergeLanes(TCApproach& to, const TCApproach& from) {
    to.SetData(from.mApproachSpeed, itSpeed);
    // a template's streets have none
    if (!from.mApproachName.empty()) to.mApproachName = from.mApproachName;
    to.mGrade = from.mGrade;
    to.mInputApproachLanesNumberPlus1 = from.mInputApproachLanesNumberPlus1;
    to.bDropLeft = from.bDropLeft;
    to.appHeadway = from.appHeadway;
    to.mStorageLength = from.mStorageLength;
    to.mFStorageLanes = from.mFStorageLanes;
    to.mRightChannelType = from.mRightChannelType;
    to.RightRadius = from.RightRadius;
    to.mRoundaboutMaxExitLaneId = from.mRoundaboutMaxExitLaneId;
    to.mRightTurnAddedLanesNumber = from.mRightTurnAddedLanesNumber;
    to.mLaneChangeDists = from.mLaneChangeDists;
}

void MergeLanes(TCLaneGroup& to, const TCLaneGroup& from) {
    to.mLaneGroupLanesNumber = from.mLaneGroupLanesNumber;
    to.mLaneWidth = from.mLaneWidth;
    to.mIsSharedBySettings = from.mIsSharedBySettings;
    to.mIdealFlow = from.mIdealFlow;
    to.mLeadingDetectorPositionPlusSize = from.mLeadingDetectorPositionPlusSize;
    to.mTrailingDetectorPosition = from.mTrailingDetectorPosition;
    to.mDetectsNumber = from.mDetectsNumber;
    to.DetectTemplate = from.DetectTemplate;
    to.mLaneGroupDetects = from.mLaneGroupDetects;
    to.mFfLT1000 = from.mFfLT1000;
    to.mFfRT1000 = from.mFfRT1000;
    to.FFRT1000Perm = from.FFRT1000Perm;
    to.mSatFlowRateProt = from.mSatFlowRateProt;
    to.mSatFlowRatePerm = from.mSatFlowRatePerm;
    to.mSatFlowRateRTOR = from.mSatFlowRateRTOR;
    to.mTurnSpeed = from.mTurnSpeed;
    to.mFheadwayFact = from.mFheadwayFact;
    if (from.mNoRTOR && !to.mNoRTOR) to.mHCM2010RTORVolume = to.mHCM6thRTORVolume = {};
    to.mNoRTOR = from.mNoRTOR;
    to.FTF = from.FTF;
    to.FTC = from.FTC;
    to.SetTravelTime();
}

void MergeVolumes(TCLaneGroup& to, const TCLaneGroup& from) {
    to.mLaneGroupVolume = from.mLaneGroupVolume;
    to.mBusStops = from.mBusStops;
    to.mLaneGroupConflictPeds = from.mLaneGroupConflictPeds;
    to.mLGConflictingBicycles = from.mLGConflictingBicycles;
    to.mIsParking = from.mIsParking;
    to.mParkingNumber = from.mParkingNumber;
    to.mHeavyVehicles = from.mHeavyVehicles;
    to.mPHFAdjustedVol = from.mPHFAdjustedVol;
    to.mLaneUtilFactorOv = from.mLaneUtilFactorOv;
    to.FPercShared = from.FPercShared;
    to.mAssignedSharedVolumes = from.mAssignedSharedVolumes;
    to.mPeakHourFactor = from.mPeakHourFactor;
    to.growthFactor = from.growthFactor;
}

void MergeTiming(TCLaneGroup& to, const TCLaneGroup& from) {
    to.FNotUsed = from.FNotUsed;
    to.lostTime10 = from.lostTime10;
    to.mLostTimeAdjust = from.mLostTimeAdjust;
    to.mControlPhaseIds = from.mControlPhaseIds;
    to.mExtendPhaseIdsBlock = from.mExtendPhaseIdsBlock;
    to.mLGSwitchPhase = from.mLGSwitchPhase;
}

// A template can be meant for the selected leg alone; a file is not.
int OnlyLeg(const INetworkHost& host, sMergeOptions options) {
    return options.Has(moTemplate) ? host.CurrentApproach() : 0;
}

} // namespace

// Each leg needs its counterpart; of a current one, that one alone.
bool TCNode::IsMergeable(const TCNode& other, sMergeOptions options) const {
    const int current = OnlyLeg(mNodeNet->Host(), options);
    if (current != 0) return other.GetApproach(current) || !other.IsIntersection();
    for (int slot = 1; slot <= 9 && !options.Has(moTemplate); ++slot)
        if ((GetAdjacentNodeId(slot) > 0) != (other.GetAdjacentNodeId(slot) > 0)) return false;
    return true;
}

void TCNode::mergeInt(const TCNode& other, sMergeOptions options) {
    if (!options.HasAny({moLane, moVolume, moTiming})) return;
    INetworkHost& host = mNodeNet->Host();
    const std::string name = "Node #" + IntToAnsiStr(mNodeId);
    const int current = OnlyLeg(host, options);
    if (!IsMergeable(other, options)) {
        if (other.IsIntersection())
            host.Log("Merge", name + " Intersection geometries differ, data not merged.");
        return;
    }

    SaveForUndo();
    if (other.IsIntersection() && current == 0) host.Log("Merge", name + " Data Merged.");
    if (options.Has(moLane)) {
        bCBD = other.bCBD;
        mNodeZone = other.mNodeZone;
    }
    if (options.Has(moTiming)) reprColor = other.reprColor;
    for (int slot = 1; slot <= 9; ++slot) {
        TCApproach* to = GetApproach(slot);
        const TCApproach* from = other.GetApproach(slot);
        if (!to || !from || (options.Has(moLane) && current != 0 && slot != current)) continue;
        if (options.Has(moLane)) MergeLanes(*to, *from);
        if (options.Has(moVolume)) to->PercMidBlock = from->PercMidBlock;
        if (options.Has(moTiming)) to->mApproachUnsigType = from->mApproachUnsigType;
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
            TCLaneGroup* toGroup = to->GetLaneGroup(movement);
            const TCLaneGroup* fromGroup = from->GetLaneGroup(movement);
            if (!toGroup || !fromGroup) continue;
            if (options.Has(moLane)) MergeLanes(*toGroup, *fromGroup);
            if (options.Has(moVolume)) MergeVolumes(*toGroup, *fromGroup);
            if (options.Has(moTiming)) MergeTiming(*toGroup, *fromGroup);
        }
    }
    AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
}

// ---- moving ----

void TCNode::MoveBy(const PointInfo& to, const PointInfo& from) {
    const int dx = SubChk(to.x, from.x), dy = SubChk(to.y, from.y);
    const auto move = [&](auto& point) {
        point.x = AddChk(point.x, dx);
        point.y = AddChk(point.y, dy);
    };
    move(mCNodePoint);
    LimitToWorld(mCNodePoint); // a street's end moves along with its intersection
    move(OldPnt);
    for (const auto& approach : mApproachs) {
        if (!approach) continue;
        if (approach->bvolDiagMoved) move(approach->pntVolDiag);
        if (!approach->mApproachIsCurved) continue;
        move(approach->mBezierPoint1);
        if (TCApproach* reverse = approach->ReverseApp())
            reverse->mBezierPoint2 = approach->mBezierPoint1;
    }
}

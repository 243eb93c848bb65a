// Approaches: the setter behind every edit, the opposing flow, delay, and places along the link.
#include "PonApproachsUnit.h"
#include "IntegerGeometry.h"
#include "MapLabels.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "Wrapping.h"
#include <algorithm>
#include <variant>

void TSApproach::Assign(TCNode& owner, const TCApproach& source) {
    TCApproach::Assign(owner, source);
    const auto* approach = dynamic_cast<const TSApproach*>(&source);
    if (!approach) return;
    mApproachCoordFactor = approach->mApproachCoordFactor;
    if (mApproachVolDiagram && approach->mApproachVolDiagram)
        mApproachVolDiagram->Assign(*approach->mApproachVolDiagram);
}

// ---- lane groups ----

TSLaneGroup* TSApproach::GetLG(int movement) const {
    return static_cast<TSLaneGroup*>(lngrps[movement].get());
}

double TSApproach::AppDelay() {
    constexpr double kNoCapacity = 9999;
    double volume = 0, delay = 0;
    bool valid = true;
    ForEachLaneGroup(*this, [&](TSLaneGroup& group) {
        if (group.mLGTotalVolume == 0) return;
        DelayInfo info;
        group.CalcLGDelays(info);
        valid = valid && info.mTotalDelay >= 0;
        volume += group.mLGTotalVolume;
        delay += group.mLGTotalVolume * info.mTotalDelay;
    });
    if (!valid) return kNoCapacity;
    return volume > 0 ? delay / volume : 0;
}

// ---- the opposing flow ----

int TSApproach::OncomingFlowAppId() const {
    const TCNode& node = Node();
    if (!node.Plan()) return std::max(node.FindClassicThruApproachId(mApproachId), 0);

    // Where legs stand askew, the opposing flow may meet this approach's left or right turn.
    constexpr struct {
        int left, right;
    } kSkewed[] = {{}, {8, 6}, {7, 9}, {4, 8}, {9, 3}, {}, {1, 7}, {6, 2}, {3, 1}, {2, 4}};
    int otherwise = 0;
    for (const int movement : {LN_THRU, LN_LEFT_TURN, LN_RIGHT_TURN}) {
        const TSLaneGroup* group = GetLG(movement);
        const TCApproach* opposing =
            group ? node.GetApproach(group->mDestinationApproachId) : nullptr;
        if (!opposing) continue;
        const int destination = opposing->mApproachId;
        if ((movement == LN_LEFT_TURN && destination != kSkewed[mApproachId].left) ||
            (movement == LN_RIGHT_TURN && destination != kSkewed[mApproachId].right))
            continue;
        const int back = opposing->FindDirectionToApproach(mApproachId);
        if (back == 0) continue;
        if (otherwise == 0) otherwise = destination;
        const TCLaneGroup* oncoming = opposing->GetLaneGroup(back);
        if (oncoming && group->RunsWith(*oncoming)) return destination;
    }
    return otherwise;
}

int TSApproach::GetConjMovement() const {
    return FindDirectionToApproach(OncomingFlowAppId());
}

// ---- edits ----

namespace {

constexpr bool HasComputedValue(eAprItem item) {
    return item == itStorageLanes || item == itStorageLanesRt || item == itTravelTime ||
           item == itDistance || item == itMedian ||
           (item >= itLaneChange0 && item <= itLaneChange3) ||
           (item >= itHCM2010LeftBayLength && item <= itHCM6thRightBayLength);
}

using ApproachField =
    std::variant<int32_t ApproachBlock::*, int16_t ApproachBlock::*, uint8_t ApproachBlock::*>;
struct PlainItem {
    eAprItem item;
    ApproachField field;
    eNodeChange change;
    int lowest = std::numeric_limits<int32_t>::min(), highest = std::numeric_limits<int32_t>::max();
};
constexpr PlainItem kPlainItems[] = {
    {itMidBlock, &ApproachBlock::PercMidBlock, dirExtFlow, 0, 100},
    {itGrade, &ApproachBlock::mGrade, dirLane, -50, 50},
    {itAppHeadway, &ApproachBlock::appHeadway, dirTrivial},
    {itExitlanes, &ApproachBlock::mRoundaboutMaxExitLaneId, dirLane},
    {itChannel, &ApproachBlock::mRightChannelType, dirLane},
    {itCurbRadius, &ApproachBlock::RightRadius, dirLane},
    {itAddLane, &ApproachBlock::mRightTurnAddedLanesNumber, dirLane},
    {itCLOffset, &ApproachBlock::mInputLinkOffset, dirLane},
    {itCWWidth, &ApproachBlock::CWWidth, dirLane},
    {itConflictingCircleLanes, &ApproachBlock::mConflictingCircleLanesDiff, dirTrivial},
    {itHCM2010RoundaboutCriticalHeadwayLeft, &ApproachBlock::mHCM2010RoundaboutCriticalHeadwayLeft,
     dirLane},
    {itHCM2010RoundaboutCriticalHeadwayRight,
     &ApproachBlock::mHCM2010RoundaboutCriticalHeadwayRight, dirLane},
    {itHCM2010RoundaboutFollowUpHeadway, &ApproachBlock::mHCM2010RoundaboutFollowUpHeadway,
     dirLane},
    {itHCM6thRoundaboutCriticalHeadwayLeft, &ApproachBlock::mHCM6thRoundaboutCriticalHeadwayLeft,
     dirLane},
    {itHCM6thRoundaboutCriticalHeadwayRight, &ApproachBlock::mHCM6thRoundaboutCriticalHeadwayRight,
     dirLane},
    {itHCM6thRoundaboutCriticalHeadwayByPass,
     &ApproachBlock::mHCM6thROundaboutCriticalHeadwayByPass, dirLane},
    {itHCM6thRoundaboutFollowUpHeadwayLeft, &ApproachBlock::mHCM6thRoundaboutFollowUpHeadwayLeft,
     dirLane},
    {itHCM6thRoundaboutFollowUpHeadwayRight, &ApproachBlock::mHCM6thRoundaboutFollowUpHeadwayRight,
     dirLane},
    {itHCM6thRoundaboutFollowUpHeadwayByPass,
     &ApproachBlock::mHCM6thRoundaboutFollowUpHeadwayByPass, dirLane},
};

// One edit. What it changes is recorded for undo before, and told to the node afterwards; settings
// of the whole link concern the node at its far end as well.
class ApproachEdit {
public:
    ApproachEdit(TSApproach& edited, int newValue) : approach(edited), value(newValue) {}

    void Apply(eAprItem item) {
        switch (item) {
        case itSpeed: return SetSpeed();
        case itUnsig: return SetControl();
        case IT_TRAVEL_LANES: return SetTravelLanes();
        case itDropSide: Store(approach.bDropLeft, value & 0xFF, dirLane); return;
        case itStorageLength:
        case itStorageLengthRt: return SetStorageLength(item == itStorageLength ? 0 : 1);
        case itStorageLanes:
        case itStorageLanesRt:
            return SetStorageLanes(approach.mFStorageLanes[item == itStorageLanes ? 0 : 1]);
        case itTaper:
        case itTaperRt: Store(approach.mTaper[item == itTaper ? 0 : 1], value, dirLane); return;
        case itForceDir: return SetForcedApproach();
        case itTravelTime:
            return SetComputable(approach.FTravelTime, approach.CalcTravelTime(), dirLane);
        case itDistance:
            return SetComputable(approach.mInputApproachLinkDistance,
                                 approach.FindLinkDistanceBetweenNodes(), dirExtFlow);
        case itMedian:
            return SetComputable(approach.FMedianWidth, approach.CalcMedianWidth(), dirLane);
        case itLaneChange0:
        case itLaneChange1:
        case itLaneChange2:
        case itLaneChange3:
            return SetLaneChange(static_cast<SIM_ChangeLaneDistanceType>(item - itLaneChange0));
        case itTWLTL: return SetTurnLane();
        case itHCM2010NumberVehiclesInMedianStorage:
            return SetMedianStorage(approach.mHCM2010NumberOfVehiclesInMedianStorage);
        case itHCM6thNumberVehiclesInMedianStorage:
            return SetMedianStorage(approach.mHCM6thNumberOfVehiclesInMedianStorage);
        case itLinkIsHidden: return SetFlag(AF_HIDE_LINK);
        case itHideNameInTitle: return SetFlag(AF_HIDE_NAME_IN_REPORT);
        default: break;
        }
        if (item >= itHCM2010LeftBayLength && item <= itHCM6thRightBayLength)
            return SetBayLength(item - itHCM2010LeftBayLength);
        for (const PlainItem& plain : kPlainItems)
            if (plain.item == item)
                std::visit(
                    [&](auto field) {
                        Store(approach.*field, std::clamp(value, plain.lowest, plain.highest),
                              plain.change);
                    },
                    plain.field);
    }

private:
    TCNode* FarNode() const { return approach.ApproachNet().NetNode(approach.mAppSourceNodeId); }

    // Records, changes and flags this node, and with a link setting the far one.
    template <typename Change> void Make(ChangeEnumsSet changes, bool wholeLink, Change change) {
        TCNode *node = &approach.Node(), *far = wholeLink ? FarNode() : nullptr;
        node->SaveForUndo();
        if (far) far->SaveForUndo();
        change();
        node->AddToNodeCurrentChanges(changes);
        if (far) far->AddToNodeCurrentChanges(changes);
    }
    template <typename Field>
    bool Store(Field& field, int wanted, ChangeEnumsSet changes, bool wholeLink = false) {
        if (field == wanted) return false;
        const Field stored = Narrow<Field>(wanted);
        Make(changes, wholeLink, [&] { field = stored; });
        return true;
    }
    void Store(SIM_Overridable& field, SIM_Overridable wanted, ChangeEnumsSet changes,
               bool wholeLink = false) {
        if (OverridableRaw(field) != OverridableRaw(wanted))
            Make(changes, wholeLink, [&] { field = wanted; });
    }
    bool CanBeEntered() const {
        return value >= 0 && value <= static_cast<int>(kOverridableValueMask);
    }

    void SetSpeed() {
        if (value <= 0)
            value = approach.mApproachSpeed > 0 ? approach.mApproachSpeed
                                                : approach.ApproachNet().mTravelSpeed;
        if (Store(approach.mApproachSpeed, value, dirExtFlow))
            ForEachLaneGroup(approach, [](TSLaneGroup& group) { group.SetTravelTime(); });
    }

    void SetControl() {
        const auto control = static_cast<SIM_UnsigAproachType>(value & 0xFF);
        if (control != approach.mApproachUnsigType)
            Make({dirLane, dirUnsig}, false, [&] { approach.mApproachUnsigType = control; });
    }

    void SetTravelLanes() {
        const bool automatic =
            value == approach.Node().GetLinkMainLanesNumber(approach.mApproachId, true) + 1;
        Store(approach.mInputApproachLanesNumberPlus1, automatic ? 0 : value, dirLane);
    }

    void SetStorageLength(int side) {
        if (Store(approach.mStorageLength[side], value, dirLane, true) && value == 0)
            approach.mFStorageLanes[side] = {};
    }
    void SetStorageLanes(SIM_Overridable& lanes) {
        if (value == kBackToComputed) {
            if (IsOverridden(lanes)) Store(lanes, OverridableRaw(0), dirLane, true);
        } else if (CanBeEntered() && value != OverridableValue(lanes)) {
            Store(lanes, MakeOverridden(value), dirLane, true);
        }
    }

    // Two legs of a node cannot be forced to one direction.
    void SetForcedApproach() {
        const bool wasForced = approach.mForcedApproachId != 0;
        if (!Store(approach.mForcedApproachId, value, {dirLane, dirSetLGs}) || !wasForced) return;
        ForEachApproach(approach.Node(), [&](TSApproach& other) {
            if (&other != &approach && other.mForcedApproachId == value)
                other.mForcedApproachId = 0;
        });
    }

    void SetComputable(SIM_Overridable& field, int computed, eNodeChange change) {
        if (value == kBackToComputed || value == computed)
            Store(field, OverridableRaw(computed), change);
        else if (CanBeEntered() && value != OverridableValue(field))
            Store(field, MakeOverridden(value), change);
    }

    void SetLaneChange(SIM_ChangeLaneDistanceType type) {
        SIM_Overridable& field = approach.mLaneChangeDists[type];
        // the next recalculation fills it in
        if (value == kBackToComputed || value == approach.GetLaneChangeDist(type))
            Store(field, OverridableRaw(OverridableValue(field)), dirExtFlow);
        else if (CanBeEntered() && value != OverridableValue(field))
            Store(field, MakeOverridden(value), dirExtFlow);
    }

    void SetTurnLane() {
        if (!Store(approach.TWLTL, value, dirLane, true)) return;
        if (TCApproach* reverse = approach.ReverseApp()) reverse->TWLTL = value;
    }

    void SetMedianStorage(SIM_Overridable& vehicles) {
        if (value >= 0 && value <= 2)
            Make(dirLane, false, [&] { vehicles = MakeOverridden(value); });
    }

    void SetFlag(SIM_ApproachFlagEnum flag) {
        if (approach.GetApproachFlag(flag) != (value != 0))
            Make(dirLane, false, [&] { approach.SetApproachFlag(flag, value != 0); });
    }

    void SetBayLength(int bay) { // three of the one edition, three of the other
        const HcmEdition& edition = *kHcmEditions[bay / 3];
        const auto type = static_cast<SIM_StorageType>(STORAGE_LEFT + bay % 3);
        const SIM_Overridable stored = (approach.*edition.bayLength)[type];
        if (value > 0 ? value == OverridableValue(stored) : !IsOverridden(stored)) return;
        Make(dirLane, false, [&] { approach.ChangeBayLength(edition, type, value); });
    }

    TSApproach& approach;
    int value;
};

} // namespace

void TSApproach::SetData(int dat, eAprItem item) {
    if (dat == kBackToComputed && !HasComputedValue(item)) return;
    NetTrans trans(GetApproachNet());
    ApproachEdit(*this, dat).Apply(item);
    trans.end();
}

void TSApproach::SetWeightFactor(int fact, int d) {
    int16_t& factor = sinkWtFact[d];
    if (factor == fact) return;
    const auto stored = Narrow<int16_t>(fact);
    NetTrans trans(GetApproachNet());
    Node().SaveForUndo();
    factor = stored;
    if (fact != 100) bLinkWeights = true;
    Node().AddToNodeCurrentChanges(dirVol);
    CalcODVolFlows(true);
    trans.end();
}

// ---- places along the link ----

int TSApproach::DiagramSpace(bool bReverse) {
    if (GetApproachNet().mMapDiagramType == ttNone) return 0;
    TSApproach* owner = this;
    if (bReverse)
        owner = Node().IsIntersection()
                    ? SApproach(Node(), Node().FindNeighborApproachId(mApproachId, false))
                    : nullptr;
    IVolDiagram* diagram = owner ? owner->mApproachVolDiagram.get() : nullptr;
    if (!diagram) return 0;
    diagram->FindSpaceAndScale();
    return bReverse ? diagram->mMapDiagramHeight : diagram->mMapDiagramLength;
}

namespace {

LineInfo LinkLine(const TCApproach& approach) {
    const TCNode* far = approach.ApproachNet().NetNode(approach.mAppSourceNodeId);
    return LineBetween(approach.Node().mCNodePoint,
                       far ? far->mCNodePoint : approach.Node().mCNodePoint);
}

} // namespace

TSApproach::LinkPoint TSApproach::GetPointOnLink(int percent, int offset) const {
    const LineInfo line = LinkLine(*this);
    if (!mApproachIsCurved)
        return {StationToPoint(line, {MulDiv(line.length, percent, 100), offset}), LineAngle(),
                line.length};
    const Bez curve{line.p1, mBezierPoint1, mBezierPoint2, line.p2};
    const int station = MulDiv(BezierLength(curve), percent, 100);
    const PointInfo point = BezierStationToPoint(curve, {station, offset});
    const PointInfo beside = BezierStationToPoint(curve, {station, offset + 1000});
    return {point, ModCycle(LineAngleDeg(LineBetween(point, beside)) - 90, 360), line.length};
}

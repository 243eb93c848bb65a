// The link of an approach: its line, length, travel time, widths, curve, volumes and bays.
#include "IntegerGeometry.h"
#include "PonNodeUnit.h"

namespace {

Bez CurveOf(const TCApproach& approach, const PointInfo& from, const PointInfo& to) {
    return {from, approach.mBezierPoint1, approach.mBezierPoint2, to};
}

const PointInfo& UpstreamPoint(const TCApproach& approach) {
    const TCNode* upstream = approach.ApproachNet().NetNode(approach.mAppSourceNodeId);
    return upstream ? upstream->mCNodePoint : approach.Node().mCNodePoint;
}

} // namespace

int TCApproach::FindLinkDistanceBetweenNodes() const {
    const PointInfo from = mApproachNode->mCNodePoint, to = UpstreamPoint(*this);
    return mApproachIsCurved ? BezierLength(CurveOf(*this, from, to))
                             : LineBetween(from, to).length;
}

int TCApproach::LineAngle() const {
    const PointInfo to = mApproachIsCurved ? mBezierPoint1 : UpstreamPoint(*this);
    return LineAngleDeg(LineBetween(mApproachNode->mCNodePoint, to));
}

int TCApproach::InputApproachLinkDistance() const {
    return OverridableValue(mInputApproachLinkDistance);
}

int TCApproach::DistanceAdjusted80(int distance) const {
    return std::max(distance - 80 * mApproachNet->MetricCoeff(), 1);
}

int TCApproach::CalcTravelTime() const {
    return MulDiv(InputApproachLinkDistance(), 36000,
                  MulChk(mApproachSpeed, mApproachNet->mIsMetric ? 10000 : 5280));
}

int TCApproach::SpeedInTenthsPerSecond() const {
    return MulDiv(mApproachSpeed, mApproachNet->mIsMetric ? 100000 : 52800, 3600);
}

int TCApproach::CalcLaneChangeDist(SIM_ChangeLaneDistanceType type) const {
    constexpr int tenthsOfSeconds[] = {0, 30, 20, 40};
    constexpr int minimum[] = {200, 300, 200, 300};
    int distance = std::max(minimum[type] * mApproachNet->MetricCoeff(),
                            MulChk(SpeedInTenthsPerSecond(), tenthsOfSeconds[type]) / 10);
    if (type != CHANGE_LANE_MAND_DIST) return distance;
    if (mApproachNode->IsBend()) return distance / 2;
    // Before a signal drivers are in their lane where a queue of one cycle ends.
    if (const TCTimePlan* plan = mApproachNode->Plan())
        distance = std::max(distance, MulChk(mApproachNet->mVehLength, plan->mTimePlanCycle) / 60);
    return distance;
}

int TCApproach::GetLaneChangeDist(SIM_ChangeLaneDistanceType type) const {
    const SIM_Overridable& stored = mLaneChangeDists[type];
    return IsOverridden(stored) ? OverridableValue(stored) : CalcLaneChangeDist(type);
}

int TCApproach::StorageLanesWidth(int side) const {
    if (mStorageLength[side] < 1) return 0;
    int lanes = OverridableValue(mFStorageLanes[side]), width = 0;
    for (int i = 0; i < 6 && lanes > 0; ++i) {
        const TCLaneGroup* group = GetLaneGroup(side == 0 ? LN_U_TURN + i : LN_RIGHT_TURN_2 - i);
        if (!group || group->mLaneGroupLanesNumber == 0) continue;
        width += std::min<int>(group->mLaneGroupLanesNumber, lanes) * group->mLaneWidth;
        lanes -= group->mLaneGroupLanesNumber;
    }
    return width;
}

namespace {

// The median that one approach needs: its left-turn lanes, and what the reverse direction's left
// bay is wider.
int MedianOf(const TCApproach& approach) {
    int width = 0;
    if (approach.Node().IsIntersection())
        for (int movement = LN_U_TURN; movement <= LN_LEFT_TURN; ++movement)
            if (const TCLaneGroup* group = approach.GetLaneGroup(movement))
                width += group->mLaneGroupLanesNumber * group->mLaneWidth;
    const TCApproach* reverse = approach.ReverseApp();
    return width + std::max(0, (reverse ? reverse->StorageLanesWidth(0) : 0) -
                                   approach.StorageLanesWidth(0));
}

} // namespace

int TCApproach::CalcMedianWidth() const {
    const TCApproach* opposite = mApproachNode->GetApproach(10 - mApproachId);
    return opposite ? std::max(MedianOf(*this), MedianOf(*opposite)) : MedianOf(*this);
}

// ---- the link's curve, the same in both directions ----

namespace {

PointInfo Between(const PointInfo& near, const PointInfo& far) {
    const auto third = [](int a, int b) { return AddChk(MulChk(2, a), b) / 3; };
    return {third(near.x, far.x), third(near.y, far.y), third(near.z, far.z)};
}

struct CurveEdit {
    TCApproach& approach;
    TCNode& node;
    TCNode* upstream;
    NetTrans trans;

    explicit CurveEdit(TCApproach& edited)
        : approach(edited), node(edited.Node()),
          upstream(edited.ApproachNet().NetNode(edited.mAppSourceNodeId)),
          trans(edited.ApproachNet()) {
        node.SaveForUndo();
        if (upstream) upstream->SaveForUndo();
    }
    void Interpolate() {
        const PointInfo near = node.mCNodePoint, far = UpstreamPoint(approach);
        approach.mBezierPoint1 = Between(near, far);
        approach.mBezierPoint2 = Between(far, near);
        approach.mApproachIsCurved = true;
    }
    void Finish() {
        if (TCApproach* reverse = approach.ReverseApp()) {
            reverse->mApproachIsCurved = approach.mApproachIsCurved;
            if (approach.mApproachIsCurved) {
                reverse->mBezierPoint1 = approach.mBezierPoint2;
                reverse->mBezierPoint2 = approach.mBezierPoint1;
            }
        }
        node.AddToNodeCurrentChanges({dirLane, dirSetLGs, dirNewInt});
        if (upstream) upstream->AddToNodeCurrentChanges({dirLane, dirSetLGs, dirNewInt});
        trans.end();
    }
};

} // namespace

void TCApproach::SetCurvePoint(const PointInfo& point, bool second) {
    CurveEdit edit(*this);
    if (!mApproachIsCurved) edit.Interpolate();
    const PointInfo near = mApproachNode->mCNodePoint, far = UpstreamPoint(*this);
    // Heights always follow the line between the nodes.
    if (second)
        mBezierPoint2 = {point.x, point.y, Between(far, near).z};
    else
        mBezierPoint1 = {point.x, point.y, Between(near, far).z};
    edit.Finish();
}

void TCApproach::AddRemoveCurve() {
    CurveEdit edit(*this);
    if (mApproachIsCurved)
        mApproachIsCurved = false;
    else
        edit.Interpolate();
    edit.Finish();
}

// ---- volumes ----

namespace {

int VolumeOf(const TCLaneGroup& group, bool adjusted) {
    return adjusted ? group.mPHFAdjustedVol : group.GetVolSpec(VOL_ADJ_GROWTH);
}

} // namespace

int TCApproach::ApproachExitVolume(bool adjusted) const {
    int volume = 0;
    for (const auto& group : lngrps)
        if (group) volume = AddChk(volume, VolumeOf(*group, adjusted));
    return volume;
}

int TCApproach::ApproachEntryVolume(bool adjusted) const {
    int slot = mReverseApproachId;
    const TCNode* node = mApproachNet->FindBendFirstIntersection(mAppSourceNodeId, slot);
    if (!node || !node->IsIntersection()) return 0;
    int volume = 0;
    for (const auto& approach : node->mApproachs)
        if (approach && approach->mAppSourceNodeId > 0)
            for (const auto& group : approach->lngrps)
                if (group && group->mDestinationApproachId == slot)
                    volume = AddChk(volume, VolumeOf(*group, adjusted));
    return volume;
}

int TCApproach::LinkVol() const {
    if (mApproachNode->IsIntersection()) return ApproachExitVolume(true);
    int slot = mApproachId;
    const TCNode* end = mApproachNet->FindBendFirstIntersection(mApproachNode->mNodeId, slot);
    if (end && end->IsIntersection())
        if (const TCApproach* entry = end->GetApproach(slot))
            return entry->ApproachExitVolume(true);
    return ApproachEntryVolume(true);
}

// ---- bay lengths of the analyses, in feet ----

int TCApproach::DefaultBayLength(SIM_StorageType type) const {
    if (type < STORAGE_LEFT || type > STORAGE_RIGHT) ThrowRangeError("storage type");
    const int drawn = mApproachNet->DrawnLinkLength(mAppDestinNodeId, mApproachId);
    int length = std::max<int>(Round(drawn / 10.0), mApproachNet->mVehLength);
    if (type != STORAGE_THRU) {
        const int side = type == STORAGE_LEFT ? 0 : 1;
        if (mStorageLength[side] != 0 && OverridableValue(mFStorageLanes[side]) != 0)
            length = mStorageLength[side];
    }
    return mApproachNet->mIsMetric ? Round(length * 0.328084 + 0.5) : length;
}

namespace {

// Answers whether the stored value changed.
bool ChangeBay(const TCApproach& approach, SIM_Overridable& bay, SIM_StorageType type, int length) {
    if (length > 0) return SetOverriddenValue(bay, length);
    const bool wasUsers = IsOverridden(bay);
    bay = OverridableRaw(approach.DefaultBayLength(type));
    return wasUsers;
}

} // namespace

bool TCApproach::ChangeBayLength(const HcmEdition& edition, SIM_StorageType type, int length) {
    return ChangeBay(*this, (this->*edition.bayLength)[type], type, length);
}

void TCApproach::ConvertUnits(double speedFactor, double lengthFactor) {
    const auto scale = [lengthFactor](int value) { return Round(value * lengthFactor); };
    const auto scalePoint = [&](const PointInfo& point) {
        return PointInfo{scale(point.x), scale(point.y), scale(point.z)};
    };
    for (const auto& group : lngrps)
        if (group) group->ConvertUnits(speedFactor, lengthFactor);
    for (int16_t& length : mStorageLength) length = Narrow<int16_t>(scale(length));
    pntVolDiag = {scale(pntVolDiag.x), scale(pntVolDiag.y)};
    RightRadius = scale(RightRadius);
    mBezierPoint1 = scalePoint(mBezierPoint1);
    mBezierPoint2 = scalePoint(mBezierPoint2);
    mInputLinkOffset = scale(mInputLinkOffset);
    CWWidth = scale(CWWidth);
    for (const HcmEdition& edition : {kHcm2010, kHcm6th})
        for (const CrosswalkFields& crosswalk :
             {edition.mainCrosswalk, edition.additionalCrosswalk})
            if (this->*crosswalk.lengthByUser)
                this->*crosswalk.length = Narrow<int16_t>(scale(this->*crosswalk.length));
    for (int32_t& taper : mTaper) taper = scale(taper);
    mInputApproachLinkDistance = IsOverridden(mInputApproachLinkDistance)
                                     ? MakeOverridden(scale(InputApproachLinkDistance()))
                                     : OverridableRaw(FindLinkDistanceBetweenNodes());
    SetData(Round(mApproachSpeed * speedFactor), itSpeed);
    for (SIM_Overridable& distance : mLaneChangeDists)
        if (IsOverridden(distance)) distance = MakeOverridden(scale(OverridableValue(distance)));
    if (IsOverridden(FMedianWidth))
        FMedianWidth = MakeOverridden(scale(OverridableValue(FMedianWidth)));
}

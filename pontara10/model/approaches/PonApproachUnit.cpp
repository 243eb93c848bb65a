#include "PonApproachUnit.h"
#include "PonBufferedFile.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"
#include <cstring>

namespace {

// "Not given": the work-zone width and the crosswalk widths of a new approach.
constexpr double kNoWorkZoneWidth = -2147483648.0;
constexpr float kNoCrosswalkWidth = -1.0f;

} // namespace

TMergeRenumInfo::TMergeRenumInfo() {
    bReplace.fill(false);
    for (int id = 1; id <= kMaxNodeId; ++id) newNde[id] = static_cast<int16_t>(id);
}

TCApproach::~TCApproach() = default;

void TCApproach::CreateB(TBaseClass* ownerNode, int id, TCNetwork& net) {
    mApproachNet = &net;
    mApproachNode = static_cast<TCNode*>(ownerNode);
    clear();
    mApproachId = id;
    mAppDestinNodeId = mApproachNode->mNodeId;
    mHCM6thWorkZoneTotalApproachWidthInFeet = kNoWorkZoneWidth;
    mHCM2010CrosswalkWidthInFeet = mHCM6thCrosswalkWidthInFeet = kNoCrosswalkWidth;
}

void TCApproach::CreateFromFile(RecordReader& reader, int size) {
    mApproachNet = &reader.net;
    TBaseClass::CreateFromFile(reader, size);
    reader.file.ReadString(mApproachName);
}

void TCApproach::RepairValues() {
    ApproachBlock& approach = *this;
    constexpr int kLongest = 1'000'000; // of any width, offset or radius
    if (approach.mAppSourceNodeId < 0 || approach.mAppSourceNodeId > kMaxNodeId)
        approach.mAppSourceNodeId = 0;
    if (approach.mReverseApproachId < 0 || approach.mReverseApproachId > 9)
        approach.mReverseApproachId = 0;
    if (approach.mForcedApproachId > 9) approach.mForcedApproachId = 0;
    if (approach.mApproachUnsigType > UNSIGNAL_YIELD) approach.mApproachUnsigType = UNSIGNAL_STOP;
    if (std::abs(approach.mSignBeforeRoundaboutDiff) > 1) approach.mSignBeforeRoundaboutDiff = 0;
    const auto limit = [](int32_t& value, int least, int most) {
        value = std::clamp(value, least, most);
    };
    limit(approach.mApproachSpeed, 0, 1000);
    limit(approach.PercMidBlock, 0, 100);
    limit(approach.mGrade, -100, 100);
    limit(approach.appHeadway, 0, 10000);
    limit(approach.mRightTurnAddedLanesNumber, 0, 100);
    limit(approach.RightRadius, 0, kLongest);
    limit(approach.mInputLinkOffset, -kLongest, kLongest);
    limit(approach.CWWidth, 0, kLongest);
    limit(approach.mHCM2010RoundaboutFollowUpHeadway, -100'000, 100'000); // thousandths of a second
    LimitEntry(approach.mHCM2010NumberOfVehiclesInMedianStorage, 10);
    LimitEntry(approach.mHCM6thNumberOfVehiclesInMedianStorage, 10);
    for (int32_t& taper : approach.mTaper) limit(taper, 0, kLongest);
    for (PointInfo* point : {&approach.mBezierPoint1, &approach.mBezierPoint2})
        LimitToWorld(*point);
    const auto within = [](double value, double least, double most) {
        return value >= least && value <= most ? value : 0;
    };
    approach.mStreetNameRelStation = within(approach.mStreetNameRelStation, -0.5, 0.5);
    approach.mVolDiagramRelStation = within(approach.mVolDiagramRelStation, 0, 1);
}

void TCApproach::Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) {
    TCNode* node = reader.net.NetNode(mAppDestinNodeId);
    if (!node || mApproachId < 1 || mApproachId > 9 || mApproachId == 5)
        return reader.Drop("approach without its node");
    // Of two in one slot, the one that has its lane groups is right.
    const TCApproach* other = node->GetApproach(mApproachId);
    if (other && other->FindRightestDirection() != 0)
        return reader.Drop("a second approach in one place");
    mApproachNode = node;
    RepairValues();
    if (!bLinkWeights) sinkWtFact.fill(100);
    mNewApproachLanesNumber = -1;
    if (!mHCM6thWorkZoneTotalApproachWidthChangedByUser)
        mHCM6thWorkZoneTotalApproachWidthInFeet = kNoWorkZoneWidth;
    self.release();
    node->SetApprch(mApproachId, std::unique_ptr<TCApproach>(this));
}

void TCApproach::clear() {
    TBaseClass::clear();
    mApproachName.clear();
    for (auto& group : lngrps) group.reset();
    const TCNetwork& net = *mApproachNet;
    mApproachSpeed = net.mTravelSpeed;
    mApproachUnsigType = UNSIGNAL_STOP;
    appHeadway = 100;
    sinkWtFact.fill(100);
    RightRadius = net.mIsMetric ? 150 : 50;
    CWWidth = net.defCross;
    mTaper.fill(net.defTaper);
    mNewApproachLanesNumber = -1;
}

std::unique_ptr<TCApproach> TCApproach::Duplicate(TCNode& owner) const {
    TCNetwork& net = owner.GetNodeNet();
    std::unique_ptr<TCApproach> copy(static_cast<TCApproach*>(net.Make(OT_APP).release()));
    copy->CreateB(&owner, mApproachId, net);
    copy->Assign(owner, *this);
    return copy;
}

void TCApproach::Assign(TCNode& owner, const TCApproach& source) {
    assign(source);
    mApproachName = source.mApproachName;
    mAppDestinNodeId = owner.mNodeId;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        const TCLaneGroup* group = source.GetLaneGroup(movement);
        lngrps[movement] = group ? group->Duplicate(*this) : nullptr;
    }
}

void TCApproach::CopyApproachInfo(const TCApproach& other) {
    mApproachSpeed = other.mApproachSpeed;
    mGrade = other.mGrade;
    mInputApproachLanesNumberPlus1 = other.mInputApproachLanesNumberPlus1;
    mApproachName = other.mApproachName;
}

void TCApproach::MoveTo(TCNode& owner) {
    mApproachNode = &owner;
    mApproachNet = &owner.GetNodeNet();
    for (const auto& group : lngrps)
        if (group) group->MoveTo(*this);
}

void TCApproach::WriteToFile(DBufferedFile& file) {
    // Older programs know fewer kinds of channels and one exit lane of a roundabout.
    const uint8_t channel = mRightChannelType, exits = mRoundaboutMaxExitLaneId;
    const int version = mApproachNet->mNetworkFileVersion;
    if (version < 60 && channel > 2) mRightChannelType = 1;
    if (version < 70 && exits > 1) mRoundaboutMaxExitLaneId = 1;
    TBaseClass::WriteToFile(file);
    mRightChannelType = channel;
    mRoundaboutMaxExitLaneId = exits;
}

void TCApproach::writeChildren(DBufferedFile& file) {
    file.WriteStr(mApproachName);
    for (const auto& group : lngrps) {
        if (!group) continue;
        // Older programs know the lost time as a whole. Here it stays as it was last edited, since
        // recorded runs are compared by it.
        const int16_t kept = group->lostTime10;
        if (mApproachNet->mNetworkFileVersion < 70)
            group->lostTime10 = Narrow<int16_t>(group->GetLostTime10());
        group->WriteToFile(file);
        group->lostTime10 = kept;
    }
}

DataSum TCApproach::CheckSum() const {
    const std::byte* block = Bytes().data();
    DataSum sum;
    for (const auto [from, to] : mApproachNet->Classes().approachCheckSum)
        sum += DataSum(block + from, block + to);
    for (const auto& group : lngrps)
        if (group) sum += group->CheckSum();
    return sum;
}

bool TCApproach::AllowQuick(const TCApproach& other) const {
    const auto own = Bytes(), others = other.Bytes();
    for (const auto range : mApproachNet->Classes().approachQuick)
        if (BlockDiffers(own.data() + range.from, own.data() + range.to,
                         others.data() + range.from))
            return false;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        const TCLaneGroup *group = GetLaneGroup(movement), *twin = other.GetLaneGroup(movement);
        if (!group != !twin || (group && !group->AllowQuick(*twin))) return false;
    }
    return true;
}

// ---- identity and neighbours ----

TCApproach* TCApproach::ReverseApp() const {
    const TCNode* upstream = mApproachNet->NetNode(mAppSourceNodeId);
    return upstream ? upstream->GetApproach(mReverseApproachId) : nullptr;
}

void TCApproach::SetApproachNodeId(int newId) {
    mAppDestinNodeId = newId;
    for (const auto& group : lngrps)
        if (group) group->mLaneGroupNodeId = newId;
}

namespace {

// Numbers that move up one place in a chain of three.
int Renumbered(int id, int node1, int node2, int node3) {
    if (id == 0) return id;
    if (id == node2) return node1;
    return id == node3 ? node2 : id;
}

} // namespace

void TCApproach::UpdateApproachNodes(int node1, int node2, int node3) {
    mAppDestinNodeId = Renumbered(mAppDestinNodeId, node1, node2, node3);
    if (const int source = Renumbered(mAppSourceNodeId, node1, node2, node3);
        source != mAppSourceNodeId) {
        mApproachNode->SaveForUndo();
        mApproachNode->AddToNodeCurrentChanges(dirLane);
        mAppSourceNodeId = source;
    }
    UpdateLGsNodes(node1, node2, node3);
}

void TCApproach::UpdateLGsNodes(int node1, int node2, int node3) {
    for (const auto& group : lngrps) {
        if (!group) continue;
        group->mLaneGroupNodeId = Renumbered(group->mLaneGroupNodeId, node1, node2, node3);
        if (const int to = Renumbered(group->mDestinationNodeId, node1, node2, node3);
            to != group->mDestinationNodeId) {
            mApproachNode->SaveForUndo();
            group->mDestinationNodeId = to;
        }
    }
}

void TCApproach::updateAdjs(const TMergeRenumInfo& renumber) {
    if (mAppSourceNodeId > 0) mAppSourceNodeId = renumber.newNde[mAppSourceNodeId];
    for (const auto& group : lngrps)
        if (group) group->mDestinationNodeId = renumber.newNde[group->mDestinationNodeId];
}

void TCApproach::ChangeLaneGroupsAppId(const IndexedArray<int, 1, 9>& newIds) {
    for (const auto& group : lngrps) {
        if (!group) continue;
        if (group->mDestinationApproachId != 0)
            group->mDestinationApproachId = newIds[group->mDestinationApproachId];
        group->mLaneGroupApproachId = newIds[group->mLaneGroupApproachId];
    }
}

void TCApproach::SetApproachFlag(SIM_ApproachFlagEnum flag, int on) {
    const int32_t bit = 1 << flag;
    mApproachFlags = on == 1 ? mApproachFlags | bit : mApproachFlags & ~bit;
}

// ---- lane groups and movements ----

void TCApproach::SetLaneGroup(int movement, std::unique_ptr<TCLaneGroup> group) {
    lngrps[movement] = std::move(group);
}

int TCApproach::ApproachLanesNumber() const {
    int lanes = 0;
    for (const auto& group : lngrps)
        if (group) lanes += group->mLaneGroupLanesNumber;
    return lanes;
}

int TCApproach::ApproachLanesNumberWithoutStorage() const {
    int lanes = ApproachLanesNumber();
    for (const int side : {0, 1})
        if (mStorageLength[side] > 0) lanes -= OverridableValue(mFStorageLanes[side]);
    return std::max(lanes, 0);
}

int TCApproach::FindPrimeDirection() const {
    for (const int movement : {LN_THRU, LN_LEFT_TURN, LN_RIGHT_TURN})
        if (lngrps[movement]) return movement;
    return LN_THRU;
}

int TCApproach::FindRightestDirection() const {
    for (int movement = LN_RIGHT_TURN_2; movement >= LN_LEFT_TURN; --movement)
        if (lngrps[movement]) return movement;
    return 0;
}

int TCApproach::FindMainDirection() const {
    if (const int through = mApproachNode->FindClassicThruApproachId(mApproachId))
        for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
            if (lngrps[movement] && lngrps[movement]->mDestinationApproachId == through)
                return movement;
    return FindPrimeDirection();
}

int TCApproach::FindDirectionToApproach(int approach) const {
    if (approach < 1 || approach > 9) return 0;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
        if (lngrps[movement] && lngrps[movement]->mDestinationApproachId == approach)
            return movement;
    return 0;
}

int TCApproach::CrossLink() const {
    const int through = mApproachNode->FindClassicThruApproachId(mApproachId);
    int cross = 0;
    for (int movement = LN_LEFT_TURN_2; movement <= LN_RIGHT_TURN_2; ++movement) {
        const int leg = lngrps[movement] ? lngrps[movement]->mDestinationApproachId : through;
        // of an interchange's two ramps often only one has a name
        const bool named = !mApproachNode->GetApproachName(leg).empty();
        if (leg != through && (named || cross == 0)) cross = leg;
    }
    return cross;
}

bool TCApproach::LaneGroupIsRightChannel(int movement) const {
    return movement == FindRightestDirection() && HasRightChannel();
}

SIM_StorageType TCApproach::StorageType(int movement) const {
    switch (movement) {
    case LN_U_TURN: return lngrps[LN_LEFT_TURN] ? STORAGE_NONE : STORAGE_LEFT;
    case LN_LEFT_TURN: return STORAGE_LEFT;
    case LN_THRU: return STORAGE_THRU;
    case LN_RIGHT_TURN: return STORAGE_RIGHT;
    default: return STORAGE_NONE;
    }
}

bool TCApproach::LaneGroupIsSharedWithMain(int movement) const {
    const TCLaneGroup* group = GetLaneGroup(movement);
    if (!group) return false;
    if (group->mLaneGroupLanesNumber == 0 && CarriesTraffic(*group)) return true;
    const int main = FindPrimeDirection();
    if (movement == main) return false;
    // From the main movement outwards: the lanes are reached unless a movement without lanes stands
    // between.
    bool reached = false;
    const TCLaneGroup* between = nullptr;
    const int step = movement < main ? -1 : 1;
    for (int next = main; next != movement; next += step) {
        const TCLaneGroup* passed = GetLaneGroup(next);
        if (!passed) continue;
        reached = next == main || passed->mLaneGroupLanesNumber > 0;
        if (!reached) between = passed;
    }
    if (reached) return group->mIsSharedBySettings != 0;
    const bool carries = CarriesTraffic(*group);
    return carries && between ? between->mIsSharedBySettings != 0 : carries;
}

bool TCApproach::ThroughLanesAreForTurns() const {
    const auto isShared = [this](int movement) {
        const TCLaneGroup* group = GetLaneGroup(movement);
        return group && group->mIsSharedBySettings;
    };
    const TCLaneGroup* through = GetLaneGroup(LN_THRU);
    return through && !CarriesTraffic(*through) && isShared(LN_LEFT_TURN) &&
           isShared(LN_RIGHT_TURN);
}

bool TCApproach::IsLaned(int movement) const {
    const TCLaneGroup* group = GetLaneGroup(movement);
    return group && (group->mLaneGroupLanesNumber > 0 || LaneGroupIsSharedWithMain(movement));
}

bool TCApproach::IsPhaseable(int movement) const {
    const TCLaneGroup* group = GetLaneGroup(movement);
    if (!group) return false;
    if (group->mLaneGroupLanesNumber >= 1) return true;
    return movement <= LN_THRU && (CarriesTraffic(*group) || LaneGroupIsSharedWithMain(movement));
}

void TCApproach::GetShareDirections(int movement, int& right, int& left) const {
    const auto present = [this](int candidate) { return lngrps[candidate] != nullptr; };
    const auto firstOf = [&](std::initializer_list<int> candidates) {
        for (const int candidate : candidates)
            if (present(candidate)) return candidate;
        return 0;
    };
    right = left = 0;
    switch (movement) {
    case LN_U_TURN:
    case LN_RIGHT_TURN_2: break;
    case LN_LEFT_TURN_2: left = firstOf({LN_U_TURN}); break;
    case LN_LEFT_TURN:
        if (!present(LN_THRU)) right = firstOf({LN_RIGHT_TURN});
        left = firstOf({LN_LEFT_TURN_2, LN_U_TURN});
        break;
    case LN_THRU:
        right = firstOf({LN_RIGHT_TURN});
        left = firstOf({LN_LEFT_TURN, LN_U_TURN});
        break;
    case LN_RIGHT_TURN:
        right = firstOf({LN_RIGHT_TURN_2});
        if (!present(LN_THRU) && !present(LN_LEFT_TURN)) left = firstOf({LN_U_TURN});
        break;
    default: ThrowRangeError("movement");
    }
}

// ---- files of older versions ----

namespace {

// The lanes of one side that do not lead straight on: what a storage bay holds.
int TurnLanes(const TCApproach& approach, int side) {
    const int through = approach.Node().FindClassicThruApproachId(approach.mApproachId);
    int lanes = 0;
    for (int movement = side == 0 ? LN_U_TURN : LN_RIGHT_TURN;
         movement <= (side == 0 ? LN_LEFT_TURN : LN_RIGHT_TURN_2); ++movement)
        if (const TCLaneGroup* group = approach.GetLaneGroup(movement);
            group && group->mDestinationApproachId != through)
            lanes += group->mLaneGroupLanesNumber;
    return lanes;
}

} // namespace

void TCApproach::UpdateToVer7() {
    const bool old = mApproachNet->mNetworkFileVersion < 70;
    if (old) {
        CWWidth = mApproachNet->defCross;
        for (const int side : {0, 1}) {
            mTaper[side] = mApproachNet->defTaper;
            SIM_Overridable& stored = mFStorageLanes[side];
            if (!IsOverridden(stored) && TurnLanes(*this, side) != OverridableValue(stored))
                SetOverridden(stored);
        }
    }
    for (const auto& group : lngrps)
        if (group) group->UpdateToVer7();
    if (!old || !mApproachNode->IsUnsig() || mApproachUnsigType != UNSIGNAL_FREE) return;
    for (const auto& approach : mApproachNode->mApproachs) {
        if (!approach || approach->mApproachUnsigType == UNSIGNAL_FREE) continue;
        if (approach->cMedianType == 1)
            SetData(mApproachNet->mVehLength * approach->nMedianStorage, itMedian);
        if (approach->cMedianType == 2) SetData(1, itTWLTL);
    }
}

// ---- refresh of derived values ----

namespace {

// Nodes are recalculated side by side, after one refresh of all has settled what both ends of a
// link share. From then on these values are only read.
template <typename Field> void StoreIfNew(Field& field, const Field& value) {
    if (std::memcmp(&field, &value, sizeof field) != 0) field = value;
}

using StorageLanes = decltype(ApproachBlock::mFStorageLanes);

// The bays of an intersection leave one lane for the street itself. What nobody has entered stays
// computed, and grows again with the lanes.
StorageLanes FittedIntoLanes(const TCApproach& approach, StorageLanes bays) {
    if (!approach.Node().IsIntersection()) return bays;
    const auto bay = [&](int side) {
        return approach.mStorageLength[side] < 1 ? 0 : OverridableValue(bays[side]);
    };
    const int lanes = approach.ApproachLanesNumber();
    for (const int side : {1, 0}) {
        const int other = bay(1 - side);
        if (bay(side) == 0 || lanes - bay(side) - other > 0) continue;
        const int left = std::max(0, lanes - other - 1);
        bays[side] = IsOverridden(bays[side]) ? MakeOverridden(left) : OverridableRaw(left);
    }
    return bays;
}

} // namespace

void TCApproach::FitBaysIntoLanes() {
    StoreIfNew(mFStorageLanes, FittedIntoLanes(*this, mFStorageLanes));
}

void TCApproach::UpdateStorageLanes() {
    StorageLanes bays = mFStorageLanes;
    for (const int side : {0, 1}) {
        const int lanes = TurnLanes(*this, side);
        // A user value that equals the computed one is none any more.
        if (!IsOverridden(bays[side]) || OverridableValue(bays[side]) == lanes)
            bays[side] = OverridableRaw(lanes);
    }
    StoreIfNew(mFStorageLanes, FittedIntoLanes(*this, bays));
}

void TCApproach::UpdateAppMembers() {
    if (!IsOverridden(FTravelTime)) StoreIfNew(FTravelTime, OverridableRaw(CalcTravelTime()));
    for (int type = CHANGE_LANE_MAND_DIST; type <= CHANGE_LANE_TRY_DIST_2; ++type)
        if (!IsOverridden(mLaneChangeDists[type]))
            StoreIfNew(mLaneChangeDists[type], OverridableRaw(CalcLaneChangeDist(
                                                   static_cast<SIM_ChangeLaneDistanceType>(type))));
    UpdateStorageLanes();
    if (!IsOverridden(FMedianWidth)) StoreIfNew(FMedianWidth, OverridableRaw(CalcMedianWidth()));
    if (TCApproach* reverse = ReverseApp()) StoreIfNew(reverse->TWLTL, TWLTL);
    UpdateSourceNodeAppReceivingLanes();
}

void TCApproach::UpdateSourceNodeAppReceivingLanes() {
    const TCNode* upstream = mApproachNet->NetNode(mAppSourceNodeId);
    if (!upstream) return;
    const int lanes = mApproachNode->GetLinkMainLanesNumber(mApproachId, false);
    for (const auto& approach : upstream->mApproachs)
        if (approach)
            for (const auto& group : approach->lngrps)
                if (group && group->mDestinationNodeId == mApproachNode->mNodeId)
                    StoreIfNew(group->mReceivingLanes, lanes);
}

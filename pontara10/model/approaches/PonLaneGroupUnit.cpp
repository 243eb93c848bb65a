#include "PonLaneGroupUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"

// ---- blocks of up to four phases ----

void PhaseIdsBlockAdd(SIM_PhaseIdsBlock& block, int id) {
    for (int32_t& entry : block.ids) {
        if (entry == id) return;
        if (entry == 0) {
            entry = id;
            return;
        }
    }
}

void PhaseIdsBlockAddAll(SIM_PhaseIdsBlock& block, const SIM_PhaseIdsBlock& others) {
    for (const int id : others.ids)
        if (id != 0) PhaseIdsBlockAdd(block, id);
}

void PhaseIdsBlockDelete(SIM_PhaseIdsBlock& block, int index) {
    for (int i = index; i < 3; ++i) block[i] = block[i + 1];
    block[3] = 0;
}

bool PhaseIdsBlockContains(int id, const SIM_PhaseIdsBlock& block) {
    return id != 0 && std::find(block.ids.begin(), block.ids.end(), id) != block.ids.end();
}

bool PhaseIdsBlockHasId(const SIM_PhaseIdsBlock& block, int id) {
    for (const int entry : block.ids) {
        if (entry == 0) return false;
        if (entry == id) return true;
    }
    return false;
}

bool PhaseIdsBlockIsEmpty(const SIM_PhaseIdsBlock& block) {
    return block == SIM_PhaseIdsBlock{};
}

int ComparePhaseIdsBlocks(const SIM_PhaseIdsBlock& first, const SIM_PhaseIdsBlock& second) {
    if (first == second) return 0;
    bool taken[4]{};
    int matched = 0, unmatched = 0;
    for (const int id : first.ids) {
        if (id == 0) continue;
        int found = -1;
        for (int i = 0; i < 4 && found < 0; ++i)
            if (!taken[i] && second[i] == id) found = i;
        if (found >= 0) {
            taken[found] = true;
            ++matched;
        } else {
            ++unmatched;
        }
    }
    if (matched == 0) return 2;
    bool left = false;
    for (int i = 0; i < 4; ++i) left = left || (!taken[i] && second[i] != 0);
    if (unmatched > 0) return left ? 5 : 3;
    return left ? 4 : 1;
}

// ---- creation and the record ----

namespace {

const char* DefaultTemplateName(int movement) {
    switch (movement) {
    case LN_U_TURN:
    case LN_LEFT_TURN_2:
    case LN_LEFT_TURN: return "Left";
    case LN_THRU: return "Thru";
    case LN_RIGHT_TURN:
    case LN_RIGHT_TURN_2: return "Right";
    default: return "";
    }
}

void InfluenceRightTurnLanes(LaneGroupBlock& group) {
    if (!group.mHCM2010RightTurnLaneInfluence_DidUserChange)
        group.mHCM2010RightTurnLaneInfluence = 1;
    if (!group.mHCM6thRightTurnLaneInfluence_DidUserChange) group.mHCM6thRightTurnLaneInfluence = 1;
}

} // namespace

void TCLaneGroup::RepairValues() {
    LaneGroupBlock& group = *this;
    if (group.mDestinationNodeId < 0 || group.mDestinationNodeId > kMaxNodeId)
        group.mDestinationNodeId = 0;
    if (group.mDestinationApproachId < 0 || group.mDestinationApproachId > 9)
        group.mDestinationApproachId = 0;
    if (group.mLGSwitchPhase < 0 || group.mLGSwitchPhase > kMaxPhaseId) group.mLGSwitchPhase = 0;
    for (SIM_PhaseIdsBlock* block :
         {&group.mControlPhaseIds[0], &group.mControlPhaseIds[1], &group.mExtendPhaseIdsBlock})
        for (int i = 3; i >= 0; --i)
            if ((*block)[i] < -1 || (*block)[i] > kMaxPhaseId) PhaseIdsBlockDelete(*block, i);
    group.mDetectsNumber = std::clamp(group.mDetectsNumber, 0, 5);
    group.mHeavyVehicles = std::clamp(group.mHeavyVehicles, 0, 100);
    group.mLaneGroupLanesNumber = std::clamp<int16_t>(group.mLaneGroupLanesNumber, 0, 100);
    group.mLaneWidth = std::clamp<int16_t>(group.mLaneWidth, 0, kWidestLane);
    if (group.mPeakHourFactor < 0) group.mPeakHourFactor = 100;
    group.growthFactor = std::clamp<int16_t>(group.growthFactor, 0, 1000);
    constexpr int kMost = 10'000'000; // of any volume, queue or time
    for (int32_t* value :
         {&group.mLGTotalVolume, &group.iTIADevelopmentVolume, &group.mLaneGroupDelay,
          &group.blockDelay, &group.mLostTimeAdjust, &group.FFRT1000Perm, &group.mInitialQueue,
          &group.mHCMPlatoonRatioDiff, &group.mUpstreamFilteringFactor, &group.mStartUpLostTimeDiff,
          &group.mHCM6thInitialQueue, &group.mHCM6thPlatoonRatioDiff,
          &group.mHCM6thUpstreamFilteringFactor, &group.mHCM6thStartUpLostTimeDiff,
          &group.mHCM6thIntUnsigDelayN})
        *value = std::clamp(*value, -kMost, kMost);
    // Earlier versions left a computed number of turns on red where an entered one was taken back.
    for (SIM_Overridable* onRed : {&group.mHCM2010RTORVolume, &group.mHCM6thRTORVolume})
        if (!IsOverridden(*onRed)) *onRed = {};
    LimitEntry(group.mLaneUtilFactorOv, 200); // all well beyond what the sheets take
    for (SIM_Overridable* factor : {&group.mFfLT1000[0], &group.mFfLT1000[1], &group.mFfRT1000})
        LimitEntry(*factor, 2000);
    for (SIM_Overridable* flow :
         {&group.mSatFlowRateProt, &group.mSatFlowRatePerm, &group.mSatFlowRateRTOR})
        LimitEntry(*flow, 50'000);
    group.DetectTemplate = group.DetectTemplate.str();
}

TCNode& TCLaneGroup::GetNode() const {
    return mLaneGroupApproach->Node();
}

void TCLaneGroup::CreateB(TBaseClass* ownerApproach, int movement, TCNetwork& net) {
    mLaneGroupNet = &net;
    mLaneGroupApproach = static_cast<TCApproach*>(ownerApproach);
    clear();
    mLaneGroupNodeId = mLaneGroupApproach->mAppDestinNodeId;
    mLaneGroupApproachId = mLaneGroupApproach->mApproachId;
    if (movement >= 0) mLaneGroupDirection = static_cast<DirectionEnum>(movement);
    InfluenceRightTurnLanes(*this);
}

void TCLaneGroup::CreateFromFile(RecordReader& reader, int size) {
    mLaneGroupNet = &reader.net;
    TBaseClass::CreateFromFile(reader, size);
}

void TCLaneGroup::Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) {
    const TCNode* node = reader.net.NetNode(mLaneGroupNodeId);
    TCApproach* approach = node ? node->GetApproach(mLaneGroupApproachId) : nullptr;
    if (!approach || mLaneGroupDirection < LN_U_TURN || mLaneGroupDirection > LN_RIGHT_TURN_2)
        return reader.Drop("lane group without its approach");
    mLaneGroupApproach = approach;
    RepairValues();
    if (!approach->bLinkWeights) wtFact.fill(100);
    const int version = reader.net.mNetworkFileVersion;
    if (version < 41) {
        mLGTotalVolume = OverridableValue(mSatFlowRateRTOR);
        mNoRTOR = approach->bOldNoRTOR;
    }
    if (version < 45) {
        mSatFlowRateRTOR = {};
        approach->Node().AddToNodeCurrentChanges(dirLane);
    }
    InfluenceRightTurnLanes(*this);
    self.release();
    approach->SetLaneGroup(mLaneGroupDirection, std::unique_ptr<TCLaneGroup>(this));
}

namespace {

struct MovementDefaults {
    int speed; // its place among the network's turning speeds
    const char* detectors;
};

MovementDefaults DefaultsOf(DirectionEnum movement) {
    switch (movement) {
    case LN_LEFT_TURN_2:
    case LN_LEFT_TURN: return {0, "Left"};
    case LN_U_TURN:
    case LN_RIGHT_TURN:
    case LN_RIGHT_TURN_2: return {2, "Right"};
    default: return {1, "Thru"};
    }
}

} // namespace

void TCLaneGroup::clear() {
    const DirectionEnum movement = mLaneGroupDirection;
    TBaseClass::clear();
    const TCNetwork& net = *mLaneGroupNet;
    mHeavyVehicles = net.DefHV;
    mLaneGroupConflictPeds = net.DefPeds;
    mIsParking = net.bDefaultAdjParking;
    mLaneWidth = net.DefWidth;
    mIdealFlow = net.mBaseSaturationFlowRate;
    mLeadingDetectorPositionPlusSize = net.DefaultDetectMax;
    mTrailingDetectorPosition = net.DefaultDetectLast;
    mNoRTOR = net.defNoRTOR;
    mPeakHourFactor = net.mDefaultPeakHourFactor;
    growthFactor = net.defgrowth;
    mLostTimeAdjust = net.defLostTimeAdjust;
    mEnterBlockedIntersection = net.mDefEnterBlockedIntersection;
    mLaneUtilFactorOv = mFheadwayFact = OverridableRaw(100);
    lostTime10 = 40;
    FRPB = FLPB = 1000.0;
    wtFact.fill(100);
    mReceivingLanes = 1;
    mLaneWidthFactor = mHeavyVehFactor = mApproachGradeFactor = mParkingFactor =
        mBusBlockingFactor = mAreaTypeFactor = 1;

    const MovementDefaults defaults = DefaultsOf(movement);
    mTurnSpeed = net.defSpeed[defaults.speed];
    DetectTemplate = defaults.detectors;
    mLaneGroupAlignment = movement > LN_THRU ? 1 : 0;
    if (const int found = net.FindTemplate(DetectTemplate); found >= 0)
        SetDetectsFromTemplate(net.detectTemplates[static_cast<std::size_t>(found)].get());
    if (mLaneGroupApproach) SetTravelTime();
}

std::unique_ptr<TCLaneGroup> TCLaneGroup::Duplicate(TCApproach& owner) const {
    TCNetwork& net = owner.ApproachNet();
    std::unique_ptr<TCLaneGroup> copy(static_cast<TCLaneGroup*>(net.Make(OT_LG).release()));
    copy->CreateB(&owner, mLaneGroupDirection, net);
    copy->Assign(owner, *this);
    return copy;
}

void TCLaneGroup::Assign(TCApproach& /*owner*/, const TCLaneGroup& source) {
    assign(source);
    mReceivingLanes = source.mReceivingLanes;
    mLaneWidthFactor = source.mLaneWidthFactor;
    mHeavyVehFactor = source.mHeavyVehFactor;
    mApproachGradeFactor = source.mApproachGradeFactor;
    mParkingFactor = source.mParkingFactor;
    mBusBlockingFactor = source.mBusBlockingFactor;
    mAreaTypeFactor = source.mAreaTypeFactor;
}

void TCLaneGroup::MoveTo(TCApproach& owner) {
    mLaneGroupApproach = &owner;
    mLaneGroupNet = &owner.ApproachNet();
}

namespace {

// A recorded run depends on these fields, from the first up to the last, which is excluded.
constexpr ObjClasses::ByteRange kCheckSum[] = {
    {offsetof(LaneGroupBlock, mLaneGroupNodeId), offsetof(LaneGroupBlock, mLaneGroupDelay)},
    {offsetof(LaneGroupBlock, lostTime10), sizeof(LaneGroupBlock)}};
// When one of these has changed, a running simulation begins anew.
constexpr ObjClasses::ByteRange kQuick[] = {
    {offsetof(LaneGroupBlock, mLaneGroupNodeId), offsetof(LaneGroupBlock, mBusStops)},
    {offsetof(LaneGroupBlock, mAssignedSharedVolumes), offsetof(LaneGroupBlock, mFfLT1000)},
    {offsetof(LaneGroupBlock, mLaneGroupAlignment), offsetof(LaneGroupBlock, futureUse)}};

} // namespace

DataSum TCLaneGroup::CheckSum() const {
    const std::byte* block = Bytes().data();
    DataSum sum;
    for (const auto [from, to] : kCheckSum) sum += DataSum(block + from, block + to);
    return sum;
}

bool TCLaneGroup::AllowQuick(const TCLaneGroup& other) const {
    const std::byte *own = Bytes().data(), *others = other.Bytes().data();
    return std::ranges::none_of(kQuick, [&](ObjClasses::ByteRange range) {
        return BlockDiffers(own + range.from, own + range.to, others + range.from);
    });
}

void TCLaneGroup::UpdateToVer7() {
    if (mLaneGroupNet->mNetworkFileVersion < 70) {
        const int shared = mPHFAdjustedVol - mLGTotalVolume;
        if (shared >= 0 && mPHFAdjustedVol >= shared && mPHFAdjustedVol > 0)
            FPercShared = MakeOverridden(Round(shared * 100.0 / mPHFAdjustedVol));
        mLGTotalVolume = 0;
        mLaneGroupAlignment = mLaneGroupDirection > LN_THRU ? 1 : 0;
        if (mLaneGroupDirection == LN_U_TURN) mLaneGroupAlignment = 3;
        mLostTimeAdjust = lostTime10 - GetYelRed();
        setDetectFromOld();
        mLGSwitchPhase = 0;
    }
    for (int32_t& phase : mExtendPhaseIdsBlock.ids) phase = std::max(phase, 0);
}

void TCLaneGroup::ConvertUnits(double speedFactor, double lengthFactor) {
    const auto scaled = [](int value, double factor) {
        return Narrow<int16_t>(Round(value * factor));
    };
    mLaneWidth = scaled(mLaneWidth, lengthFactor);
    mLeadingDetectorPositionPlusSize = scaled(mLeadingDetectorPositionPlusSize, lengthFactor);
    mTrailingDetectorPosition = scaled(mTrailingDetectorPosition, lengthFactor);
    for (DetectorRecord& detector : mLaneGroupDetects) {
        detector.mDetectorPosition = scaled(detector.mDetectorPosition, lengthFactor);
        detector.mDetectorSize = scaled(detector.mDetectorSize, lengthFactor);
    }
    mTurnSpeed = scaled(mTurnSpeed, speedFactor);
}

// ---- phases ----

bool TCLaneGroup::HasPhase(int phase, SIM_ProtPermPhaseType type) const {
    return PhaseIdsBlockContains(phase, mControlPhaseIds[type]);
}

bool TCLaneGroup::IsFree() const {
    return ProtPhases()[0] == -1 || PermPhases()[0] == -1;
}

bool TCLaneGroup::PhaseBlockIsEmpty(SIM_ProtPermPhaseType type) const {
    return PhaseIdsBlockIsEmpty(mControlPhaseIds[type]);
}

int TCLaneGroup::ComparePhaseBlocks(SIM_ProtPermPhaseType type, const TCLaneGroup& other,
                                    SIM_ProtPermPhaseType otherType) const {
    return ComparePhaseIdsBlocks(mControlPhaseIds[type], other.mControlPhaseIds[otherType]);
}

bool TCLaneGroup::HasSamePhaseIds(SIM_ProtPermPhaseType type, const TCLaneGroup& other,
                                  SIM_ProtPermPhaseType otherType) const {
    return ComparePhaseBlocks(type, other, otherType) <= 1;
}

SIM_PhaseIdsBlock TCLaneGroup::PhaseBlockDifference(SIM_ProtPermPhaseType type,
                                                    const TCLaneGroup& other,
                                                    SIM_ProtPermPhaseType otherType) const {
    SIM_PhaseIdsBlock difference{};
    int count = 0;
    for (const int id : mControlPhaseIds[type].ids)
        if (id != 0 && !PhaseIdsBlockContains(id, other.mControlPhaseIds[otherType]))
            difference[count++] = id;
    return difference;
}

void TCLaneGroup::SetPhases(const SIM_PhaseIdsBlock& prot, const SIM_PhaseIdsBlock& perm,
                            bool flashingYellowArrow) {
    if (prot == ProtPhases() && perm == PermPhases() &&
        flashingYellowArrow == (mIsFlashingYellowArrow != 0))
        return;
    NetTrans trans(*mLaneGroupNet);
    const auto plan = GetNode().GetTimePlan();
    if (plan)
        plan->saveForUndo();
    else
        GetNode().SaveForUndo();
    const bool extendWasDefault = IsExtendDefault();
    const SIM_ControlPhaseIds old = mControlPhaseIds;
    mControlPhaseIds[SIM_PROTECTED] = prot;
    mControlPhaseIds[SIM_PERMITTED] = perm;
    mIsFlashingYellowArrow = flashingYellowArrow;

    const TCApproach& approach = LaneGroupApproach();
    const TCLaneGroup* main = approach.GetLaneGroup(approach.FindMainDirection());
    for (const int type : {SIM_PROTECTED, SIM_PERMITTED}) {
        SIM_PhaseIdsBlock& block = mControlPhaseIds[type];
        for (int entry = 3; entry >= 0; --entry) {
            const int phase = block[entry];
            if (phase <= 0) continue;
            if (phase > kMaxPhaseId || !plan || plan->mTimePlanRings[phase] == 0) {
                PhaseIdsBlockDelete(block, entry);
            } else if (!plan->GetCPhaseObject(phase)) {
                // A new phase takes over the settings of the one that stood in its place, but not
                // of one that the main movement keeps.
                const int former = old[type][entry];
                const bool isReplaced = former > 0 && former <= kMaxPhaseId &&
                                        !(main && main->HasPhase(former, SIM_PROTECTED));
                plan->CreateNewPhase(phase);
                if (const TCPhase* source = isReplaced ? plan->GetCPhaseObject(former) : nullptr) {
                    plan->GetCPhaseObject(phase)->AssignPhase(*source);
                    plan->GetCPhaseObject(phase)->mPhaseId = static_cast<int16_t>(phase);
                }
            }
        }
    }
    GetNode().AddToNodeCurrentChanges(dirSetPhases);
    if (extendWasDefault) SetExtendPhases();
    trans.end();
}

void TCLaneGroup::SetExtendPhases() {
    mExtendPhaseIdsBlock = ProtPhases()[0] > 0 ? ProtPhases() : PermPhases();
    if (mExtendPhaseIdsBlock[0] < 0) mExtendPhaseIdsBlock[0] = 0;
    mLGSwitchPhase = 0;
}

bool TCLaneGroup::IsExtendDefault() const {
    if (mLGSwitchPhase != 0) return false;
    if (ProtPhases()[0] >= 1) return mExtendPhaseIdsBlock == ProtPhases();
    if (PermPhases()[0] >= 1) return mExtendPhaseIdsBlock == PermPhases();
    return mExtendPhaseIdsBlock[0] == 0;
}

void TCLaneGroup::RemoveInactivePhases(const TCTimePlan& plan) {
    const bool extendWasDefault = IsExtendDefault();
    for (const int type : {SIM_PROTECTED, SIM_PERMITTED}) {
        SIM_PhaseIdsBlock& block = mControlPhaseIds[type];
        for (int entry = 3; entry >= 0; --entry)
            if (const int phase = block[entry];
                phase > 0 && (phase > kMaxPhaseId || !plan.GetCPhaseObject(phase)))
                PhaseIdsBlockDelete(block, entry);
    }
    if (extendWasDefault) SetExtendPhases();
}

// ---- turns and direction ----

namespace {

// A left turn on red leads from a one-way street into a one-way street: nothing comes out of the
// leg that it enters, and nothing enters the leg that it comes from.
bool LeadsBetweenOneWayStreets(const TCNode& node, const TCApproach& own,
                               const TCApproach& entered) {
    if (entered.ApproachLanesNumber() >= 1 || entered.ApproachExitVolume(true) >= 1) return false;
    for (const auto& approach : node.mApproachs) {
        if (!approach || approach.get() == &own) continue;
        for (const auto& group : approach->lngrps) {
            if (!group || group->mDestinationApproachId != own.mApproachId) continue;
            if (CarriesTraffic(*group) || group->mLaneGroupLanesNumber > 0 ||
                approach->LaneGroupIsSharedWithMain(group->mLaneGroupDirection))
                return false;
        }
    }
    return true;
}

} // namespace

bool TCLaneGroup::PossibleTurnOnRed() const {
    const TCNode& node = GetNode();
    if (mLaneGroupDirection == LN_RIGHT_TURN || mLaneGroupDirection == LN_RIGHT_TURN_2)
        return node.FindNeighborApproachId(mLaneGroupApproachId, true) == mDestinationApproachId;
    if (mLaneGroupDirection != LN_LEFT_TURN && mLaneGroupDirection != LN_LEFT_TURN_2) return false;
    const int neighbour = node.FindNeighborApproachId(mLaneGroupApproachId, false);
    const TCApproach* entered = node.GetApproach(neighbour);
    return entered && neighbour == mDestinationApproachId &&
           LeadsBetweenOneWayStreets(node, *mLaneGroupApproach, *entered);
}

void TCLaneGroup::ChangeLaneGroupDirection(int movement) {
    if (movement == mLaneGroupDirection) return;
    switch (movement) {
    case LN_U_TURN:
        mTurnSpeed = mLaneGroupNet->defSpeed[2];
        mLaneGroupAlignment = 3;
        break;
    case LN_LEFT_TURN_2:
    case LN_LEFT_TURN:
        mTurnSpeed = mLaneGroupNet->defSpeed[0];
        mLaneGroupAlignment = 0;
        break;
    case LN_THRU:
        mTurnSpeed = mLaneGroupNet->defSpeed[1];
        mLaneGroupAlignment = 0;
        break;
    case LN_RIGHT_TURN:
    case LN_RIGHT_TURN_2:
        mTurnSpeed = mLaneGroupNet->defSpeed[2];
        mLaneGroupAlignment = 1;
        break;
    default: break;
    }
    mLaneGroupDirection = static_cast<DirectionEnum>(movement);
    const std::string name = DetectTemplate;
    if (name != "Left" && name != "Thru" && name != "Right") return; // the user's own choice stays
    if (const int found = mLaneGroupNet->FindTemplate(DefaultTemplateName(movement)); found >= 0)
        SetDetectsFromTemplate(
            mLaneGroupNet->detectTemplates[static_cast<std::size_t>(found)].get());
}

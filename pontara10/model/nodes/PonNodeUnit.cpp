#include "PonNodeUnit.h"
#include "PonApproachIds.h"
#include "PonBufferedFile.h"
#include "PonGrapHelpUnit.h"
#include <algorithm>
#include <string>

namespace {

constexpr double kDecimetresPerFoot = 3.047999902464003, kFeetPerDecimetre = 0.328084;
constexpr double kKmhPerMph = 1.6093470878864444, kMphPerKmh = 0.62137;

} // namespace

TCNode::~TCNode() = default;

// ---- creation and the record ----

void TCNode::CreateB(TBaseClass* /*owner*/, int id, TCNetwork& net) {
    mNodeNet = &net;
    clear();
    mNodeId = Narrow<int16_t>(id);
}

void TCNode::CreateFromFile(RecordReader& reader, int size) {
    mNodeNet = &reader.net;
    TBaseClass::CreateFromFile(reader, size);
    if (reader.net.mNetworkFileVersion >= 60) reader.file.ReadString(description);
}

void TCNode::Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) {
    const int id = mNodeId;
    if (id < 1 || id > kMaxNodeId) return reader.Drop("node with the number " + std::to_string(id));
    // Of two with one number, the one that has its approaches is right.
    const TCNode* other = reader.net.NetNode(id);
    if (other) reader.Drop("a second node " + std::to_string(id));
    if (other && other->NumberOfNotNilApproaches() > 0) return;
    LimitToWorld(mCNodePoint);
    for (int32_t* value :
         {&mCircleInsideRadius, &mCircleOutsideRadius, &mCircleLanesNumber, &circspeed})
        *value = std::clamp(*value, 0, 100'000);
    // Both are differences from their defaults, and go straight into the analyses of a signal.
    if (!(std::abs(mSneakersPerCycleDiff) <= 1000)) mSneakersPerCycleDiff = 0;
    if (!(std::abs(mPortionPedsPushingButtonDiff) <= 1000)) mPortionPedsPushingButtonDiff = 0;
    self.release();
    reader.net.setNode(id, std::unique_ptr<TCNode>(this));
}

void TCNode::clear() {
    TBaseClass::clear();
    for (auto& approach : mApproachs) approach.reset();
    description.clear();
    mNodeCurChanges = {};
    mNodeChangedFlags = {};
    const bool metric = mNodeNet->mIsMetric;
    reprColor = 0xFFFFFF;
    inColor = 0x8000;
    mCircleLanesNumber = 1;
    mCircleInsideRadius = metric ? 84 : 28;
    mCircleOutsideRadius = metric ? 120 : 40;
    circspeed = metric ? 30 : 18;
    mUnsigNodeType = mNodeNet->mDefaultControl;
    bCBD = mNodeNet->bDefaultCBD;
}

void TCNode::writeChildren(DBufferedFile& file) {
    if (mNodeNet->mNetworkFileVersion >= 60) file.WriteStr(description);
    for (const auto& approach : mApproachs)
        if (approach) approach->WriteToFile(file);
}

std::unique_ptr<TCNode> TCNode::Duplicate(TCNetwork& owner) const {
    std::unique_ptr<TCNode> copy = owner.MakeNode(mObjType);
    copy->CreateB(&owner, mNodeId, owner);
    if (copy->IsSignal()) static_cast<TCSignal&>(*copy).SetTimePlan(nullptr);
    copy->Assign(owner, *this);
    return copy;
}

void TCNode::Assign(TCNetwork& owner, const TCNode& source) {
    mNodeNet = &owner;
    assign(source);
    description = source.description;
    mNodeCurChanges = source.mNodeCurChanges;
    mNodeChangedFlags = source.mNodeChangedFlags;
    mNodesRead = source.mNodesRead;
    for (int slot = 1; slot <= 9; ++slot)
        if (const TCApproach* approach = source.GetApproach(slot))
            mApproachs[slot] = approach->Duplicate(*this);
}

void TCNode::Convert(TCNetwork& owner, TCNode& source) {
    mNodeNet = &owner;
    assign(source);
    description = source.description;
    mNodeCurChanges = source.mNodeCurChanges;
    mNodeChangedFlags = source.mNodeChangedFlags;
    for (int slot = 1; slot <= 9; ++slot) {
        mApproachs[slot] = std::move(source.mApproachs[slot]);
        if (mApproachs[slot]) mApproachs[slot]->MoveTo(*this);
    }
}

void TCNode::UpdatetoVer7() {
    const int version = mNodeNet->mNetworkFileVersion;
    const bool metric = mNodeNet->mIsMetric;
    if (version < 62) {
        if (mCircleInsideRadius == 0) {
            mCircleInsideRadius = metric ? 60 : 20;
            mCircleOutsideRadius = metric ? 120 : 40;
            circspeed = metric ? 20 : 30;
            mCircleLanesNumber = 1;
            inColor = 0x8000;
        }
        if (version < 60) mCNodePoint = {OldPnt.x, OldPnt.y, 0};
        LimitToWorld(mCNodePoint);
        for (const auto& approach : mApproachs) {
            if (!approach) continue;
            if (approach->RightRadius == 0) approach->RightRadius = metric ? 150 : 50;
            if (approach->FindRightestDirection() != 0) approach->mRightTurnAddedLanesNumber = 0;
        }
        // Once for each plan, however many signals share it.
        if (TCTimePlan* plan = Plan(); plan && plan->mTimePlanNodesIds[1] == mNodeId)
            plan->UpdatetoVer6();
    }
    if (version <= 70)
        for (const auto& approach : mApproachs)
            if (approach) approach->UpdateToVer7();
}

// ---- approaches ----

void TCNode::SetApprch(int d, std::unique_ptr<TCApproach> approach) {
    mApproachs[d] = std::move(approach);
}

int TCNode::FindApproachIdFromNode(int node) const {
    for (int slot = 1; slot <= 9; ++slot)
        if (mApproachs[slot] && mApproachs[slot]->mAppSourceNodeId == node) return slot;
    return 0;
}

int TCNode::NumberOfNotNilApproaches() const {
    return static_cast<int>(std::ranges::count_if(
        mApproachs, [](const auto& approach) { return approach != nullptr; }));
}

int TCNode::GetLanes(int d, int movement) const {
    const TCLaneGroup* group = GetLG(d, movement);
    return group ? group->mLaneGroupLanesNumber : 0;
}

std::string TCNode::GetApproachName(int d) const {
    const TCApproach* approach = GetApproach(d);
    return approach ? approach->mApproachName : "";
}

TCLaneGroup* TCNode::ReverseLaneGroup(int d, int movement) const {
    const TCLaneGroup* group = GetLG(d, movement);
    const int destination = group ? group->mDestinationApproachId : 0;
    for (int back = LN_LEFT_TURN_2; back <= LN_RIGHT_TURN_2; ++back)
        if (TCLaneGroup* reverse = GetLG(destination, back);
            reverse && reverse->mDestinationApproachId == d)
            return reverse;
    return nullptr;
}

int TCNode::FindClassicThruApproachId(int d) const {
    const int opposite = OppositeApproach(d);
    return GetApproach(opposite) ? opposite : 0;
}

SIM_ControlTypeEnum TCNode::GetControlType() const {
    if (const TCTimePlan* plan = Plan()) return plan->mTimePlanControlType;
    return IsIntersection() ? mUnsigNodeType : NONE_CONTROLLER_TYPE;
}

// ---- names ----

std::string TCNode::GetIntName(bool /*display*/) const {
    return "External";
}

std::string TCNode::GetIntNameEx(bool withNumber) const {
    const std::string id = IntToAnsiStr(mNodeId);
    return withNumber ? id + ": External" : "External #" + id;
}

int TCNode::GetIntType(const TCNode& node) {
    if (node.IsSignal()) return 0;
    if (node.IsIntersection()) return 3;
    return node.IsBend() ? 2 : 1;
}

std::string TCNode::GetIntersectionName(const TCNode& node) {
    std::string name = node.IsIntersection() ? node.GetIntName(false) : "";
    for (const auto& approach : node.mApproachs) // a bend or an end has the one of its street
        if (approach && name.empty()) name = approach->mApproachName;
    return name.empty() ? "N/A" : name;
}

std::string TCNode::GetTIAIntersection(const TCNode& node, const std::string& objectKind, int id) {
    return (objectKind == "Origin" ? "Origin " : "Driveway ") + IntToAnsiStr(id) + " (Node " +
           IntToAnsiStr(node.mNodeId) + ")";
}

// ---- settings ----

void TCNode::SaveForUndo() {
    mNodeNet->SaveForUndo(mNodeId);
}

// Whether a roundabout's lanes fit between its radii; a circulating lane takes eight feet at least.
bool TCNode::ValidCircle(int lanes, int outside, int inside) const {
    const double width = lanes * 8 / (mNodeNet->mIsMetric ? kFeetPerDecimetre : 1);
    return lanes >= 1 && inside > 0 && outside > inside + width;
}

void TCNode::SetNodeData(int value, SIM_DataTypeEnum item) {
    constexpr int kLongestMove = 20000;
    INetworkHost& host = mNodeNet->Host();
    NetTrans trans(*mNodeNet);
    const auto store = [&](auto& field) {
        if (field == value) return;
        SaveForUndo();
        field = static_cast<std::remove_reference_t<decltype(field)>>(value);
        AddToNodeCurrentChanges(dirLane);
    };
    const auto storeCircle = [&](int32_t& field, bool valid, const char* refusal) {
        const char* room = mNodeNet->mIsMetric ? "Each lane takes 2.5 m between the radii."
                                               : "Each lane takes 8 ft between the radii.";
        if (valid)
            store(field);
        else
            host.Log("Circle", std::string(refusal) + " " + room);
    };
    const auto move = [&](int32_t& coordinate) {
        if (std::abs(int64_t{value} - coordinate) <= kLongestMove)
            store(coordinate);
        else
            host.Log("Move", mNodeNet->mIsMetric
                                 ? "Intersections can not be moved by more than 2000 m."
                                 : "Intersections can not be moved by more than 20000 ft.");
    };
    switch (item) {
    case itCBD:
        value &= 0xFF;
        store(bCBD);
        break;
    case itNodeNumber:
        if (value >= 1 && value <= kMaxNodeId && value != mNodeId)
            mNodeNet->ChangeNetNodeId(value, mNodeId);
        break;
    case itInRad:
        storeCircle(mCircleInsideRadius,
                    ValidCircle(mCircleLanesNumber, mCircleOutsideRadius, value),
                    "Not valid inside radius.");
        break;
    case itOutRad:
        storeCircle(mCircleOutsideRadius,
                    ValidCircle(mCircleLanesNumber, value, mCircleInsideRadius),
                    "Not valid outside radius.");
        break;
    case itNLanes:
        storeCircle(mCircleLanesNumber,
                    ValidCircle(value, mCircleOutsideRadius, mCircleInsideRadius),
                    "Not valid number of lanes. Enlarge the outside radius first.");
        break;
    case itCircSpeed: store(circspeed); break;
    case itColor: store(inColor); break;
    case itElevation: store(mCNodePoint.z); break;
    case itX: move(mCNodePoint.x); break;
    case itY: move(mCNodePoint.y); break;
    case itSneakersPerCycle:
        SaveForUndo();
        mSneakersPerCycleDiff = static_cast<float>(value / 10.0 - 2);
        AddToNodeCurrentChanges(dirLane);
        break;
    default: break;
    }
    trans.end();
}

void TCNode::ChangeNodeId(int newId, int oldId) {
    for (const auto& approach : mApproachs)
        if (approach) approach->UpdateApproachNodes(newId, oldId, newId);
}

void TCNode::SetNodeId(int newId) {
    mNodeId = Narrow<int16_t>(newId);
    for (const auto& approach : mApproachs)
        if (approach) approach->SetApproachNodeId(newId);
}

void TCNode::ConvertUnits(bool toMetric) {
    const double length = toMetric ? kDecimetresPerFoot : kFeetPerDecimetre,
                 speed = toMetric ? kKmhPerMph : kMphPerKmh;
    for (int32_t* field : {&mCNodePoint.x, &mCNodePoint.y, &mCNodePoint.z, &mCircleInsideRadius,
                           &mCircleOutsideRadius})
        *field = Round(*field * length);
    if (std::max(std::abs(mCNodePoint.x), std::abs(mCNodePoint.y)) > kWorldLimit)
        ThrowRangeError("map coordinates");
    circspeed = Round(circspeed * speed);
    constexpr double kMetresPerFootWalked = 0.3; // as the network's own walking speed is converted
    for (const HcmEdition& edition : {kHcm2010, kHcm6th})
        if (this->*edition.walkSpeedByUser)
            this->*edition.walkSpeed =
                static_cast<float>(this->*edition.walkSpeed *
                                   (toMetric ? kMetresPerFootWalked : 1 / kMetresPerFootWalked));
}

void TCNode::RecalcStage1(int /*stage*/) {
    for (const auto& approach : mApproachs)
        if (approach && approach->mAppSourceNodeId > 0) approach->UpdateAppMembers();
}

void TCNode::RecalcUnsig() {
    const NodeReader reader(mNodesRead, mNodeNet->ChangesOfNodes());
    RecalcStage1(1);
}

// ---- comparison of two copies ----

DataSum TCNode::CheckSum() const {
    const auto block = Bytes();
    DataSum sum = 6 + DataSum(block.data(), block.data() + block.size());
    for (const auto& approach : mApproachs)
        if (approach) sum += approach->CheckSum();
    return sum;
}

bool TCNode::AllowQuick(const TCNode& other) const {
    constexpr std::size_t from = offsetof(NodeBlock, mUnsigNodeType),
                          to = offsetof(NodeBlock, futureUse);
    for (int slot = 1; slot <= 9; ++slot) {
        const TCApproach *own = GetApproach(slot), *twin = other.GetApproach(slot);
        if (!own != !twin || (own && !own->AllowQuick(*twin))) return false;
    }
    const auto own = Bytes(), others = other.Bytes();
    return !BlockDiffers(own.data() + from, own.data() + to, others.data() + from);
}

// ---- the links after loading ----

void TCNode::CheckLinks() {
    INetworkHost& host = mNodeNet->Host();
    const auto log = [&](const std::string& text) { host.Log("Check", text); };
    const std::string id = IntToAnsiStr(mNodeId);
    for (int slot = 1; slot <= 9; ++slot) {
        TCApproach* approach = GetApproach(slot);
        if (!approach) continue;
        const TCNode* upstream = mNodeNet->NetNode(approach->mAppSourceNodeId);
        if (!upstream) {
            log("Connected to non existent node " + id + " " + IntToAnsiStr(slot));
            log("Suggest deleting node " + id);
            continue;
        }
        CheckReverse(*approach, *upstream);
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
            TCLaneGroup* group = approach->GetLaneGroup(movement);
            if (!group) continue;
            const int destination = GetAdjacentNodeId(group->mDestinationApproachId);
            const std::string where = id + " " + MovementName(slot, movement);
            if (!GetApproach(group->mDestinationApproachId)) {
                log("Lane group dest is not link " + where);
                log("Suggest deleting node " + id);
            } else if (group->mDestinationNodeId != destination && destination < 1) {
                log("Lane group node dest is wrong, can't correct." + where);
                log("Suggest deleting link " + id + " " + kApproachNames[slot]);
            } else if (group->mDestinationNodeId != destination) {
                log("Lane group node dest is wrong, corrected." + where);
                group->mDestinationNodeId = destination;
            }
        }
    }
}

// Both ends of a link name the slot that it has at the other.
void TCNode::CheckReverse(TCApproach& approach, const TCNode& upstream) {
    INetworkHost& host = mNodeNet->Host();
    const std::string id = IntToAnsiStr(mNodeId);
    const int slot = approach.mApproachId;
    const auto correct = [&](int32_t& reverse, int right) {
        if (reverse == right) return;
        host.Log("Check", "Wrong back-D, corrected." + id + " " + IntToAnsiStr(slot));
        reverse = right;
    };
    bool found = false;
    for (int back = 1; back <= 9; ++back) {
        if (upstream.GetAdjacentNodeId(back) != mNodeId) continue;
        if (found) {
            host.Log("Check", "Node " + IntToAnsiStr(upstream.mNodeId) + " connected to node " +
                                  id + " twice");
            host.Log("Check", "Suggest deleting node " + IntToAnsiStr(upstream.mNodeId));
        }
        found = true;
        correct(upstream.GetApproach(back)->mReverseApproachId, slot);
        correct(approach.mReverseApproachId, back);
    }
    if (!found)
        host.Log("Check",
                 "Link not connected in reverse direction. " + id + " " + kApproachNames[slot]);
}

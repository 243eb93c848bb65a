#include "PonTimePlanUnit.h"
#include "PonBufferedFile.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"

TCTimePlan::~TCTimePlan() = default;

void TCTimePlan::CreateB(TBaseClass* /*owner*/, int node, TCNetwork& net) {
    mTimePlanNet = &net;
    clear();
    mTimePlanNodeNumber = 1;
    mTimePlanNodesIds[1] = node;
}

void TCTimePlan::CreateFromFile(RecordReader& reader, int size) {
    mTimePlanNet = &reader.net;
    TBaseClass::CreateFromFile(reader, size);
}

namespace {

// What a damaged file may hold in the tables that others use as indexes.
void RepairTables(TimePlanBlock& plan) {
    for (auto& barrier : plan.mTimePlaneBarRingPosPhases)
        for (auto& ring : barrier)
            for (int16_t& phase : ring)
                if (phase < 0 || phase > kMaxPhaseId) phase = 0;
    for (int16_t& phase : plan.mRingsRefPhaseIds)
        if (phase < 0 || phase > kMaxPhaseId) phase = 0;
    for (auto& list : plan.mTimePlanPedHoldPhases)
        for (int i = 3; i >= 0; --i)
            if (list[i] < 0 || list[i] > kMaxPhaseId) PhaseIdsBlockDelete(list, i);
    if (plan.RefPos > ref170) plan.RefPos = refGreen;
    if (plan.mTimePlanMainStreetOrientation < 0 || plan.mTimePlanMainStreetOrientation > 1)
        plan.mTimePlanMainStreetOrientation = 0;
}

} // namespace

void TCTimePlan::Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) {
    self.release();
    std::shared_ptr<TCTimePlan> plan(this);
    reader.plan = nullptr;

    // Only signals that exist, each once and without a plan so far, can share it.
    std::vector<int> nodes;
    const int count = std::clamp(mTimePlanNodeNumber, 0, 8);
    for (int i = 1; i <= count; ++i) {
        const int id = mTimePlanNodesIds[i];
        const TCNode* node = reader.net.NetNode(id);
        if (node && node->IsSignal() && !node->Plan() &&
            std::find(nodes.begin(), nodes.end(), id) == nodes.end())
            nodes.push_back(id);
    }
    if (nodes.empty()) return reader.Drop("timing plan without a signal");
    if (static_cast<int>(nodes.size()) != mTimePlanNodeNumber)
        reader.Drop("signals that a timing plan names wrongly");
    std::sort(nodes.begin(), nodes.end());
    RepairTables(*this);
    FindPhasePlaces();
    mTimePlanNodeNumber = static_cast<int32_t>(nodes.size());
    mTimePlanNodesIds.fill(0);
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        mTimePlanNodesIds[static_cast<int>(i) + 1] = nodes[i];
        static_cast<TCSignal*>(reader.net.NetNode(nodes[i]))->SetTimePlan(plan);
    }
    reader.plan = std::move(plan);
}

void TCTimePlan::clear() {
    TBaseClass::clear();
    const TCNetwork& net = *mTimePlanNet;

    constexpr bool noExceptions[3]{};
    setPhaseSeq(noExceptions, true);
    UpdRingBarrs();
    mTimePlanControlType = net.mDefaultControl > ACT_COORDINATED_CONTROLLER_TYPE
                               ? PRETIMED_CONTROLLER_TYPE
                               : net.mDefaultControl;
    const int reference = net.defRefPhase;
    const int both[] = {reference % 100, reference / 100};
    SetRefPhases(reference < 100 ? std::span(both, 1) : std::span(both));
    mTimePlanCycle = net.netCycle;
    RefPos = net.DefRefTo;
    YieldPoint = net.defYield;
    for (auto& phase : mTimePlanPhases) phase.reset();
    mTimePlanMainStreetOrientation = std::clamp(net.mDefaultMainStreetOrientation, 0, 1);
}

void TCTimePlan::writeChildren(DBufferedFile& file) {
    for (const auto& phase : mTimePlanPhases)
        if (phase) phase->WriteToFile(file);
}

void TCTimePlan::WriteToFile(DBufferedFile& file) {
    // Programs before version 60 know no offset from the end of walking.
    const eRefPos kept = RefPos;
    if (mTimePlanNet->mNetworkFileVersion < 60 && RefPos == ref170) RefPos = refYellow;
    TBaseClass::WriteToFile(file);
    RefPos = kept;
}

std::unique_ptr<TCPhase> TCTimePlan::DuplicatePhase(const TCPhase& phase) {
    std::unique_ptr<TCPhase> copy(static_cast<TCPhase*>(mTimePlanNet->Make(OT_PHASE).release()));
    copy->CreateB(this, phase.mPhaseId, *mTimePlanNet);
    copy->AssignPhase(phase);
    copy->mNodeId = static_cast<int16_t>(mTimePlanNodesIds[1]);
    return copy;
}

void TCTimePlan::Assign(TCNetwork& owner, const TCTimePlan& source) {
    mTimePlanNet = &owner;
    assign(source);
    for (int p = 1; p <= kMaxPhaseId; ++p) {
        const TCPhase* phase = source.GetCPhaseObject(p);
        mTimePlanPhases[p] = phase ? DuplicatePhase(*phase) : nullptr;
    }
}

void TCTimePlan::LeaveNetwork() {
    mTimePlanNet = nullptr;
    for (const auto& phase : mTimePlanPhases)
        if (phase) phase->LeaveNetwork();
}

std::shared_ptr<TCTimePlan> TCTimePlan::Duplicate(TCNetwork& owner) const {
    std::shared_ptr<TCTimePlan> copy(static_cast<TCTimePlan*>(owner.Make(OT_TIME_PLAN).release()));
    copy->Assign(owner, *this);
    return copy;
}

std::span<const int32_t> TCTimePlan::NodeIds() const {
    return {mTimePlanNodesIds.data(), static_cast<std::size_t>(mTimePlanNodeNumber)};
}

void TCTimePlan::saveForUndo() {
    for (const int node : NodeIds()) mTimePlanNet->SaveForUndo(node);
}

void TCTimePlan::AddToTimePlanChanges(ChangeEnumsSet changes) {
    for (const int id : NodeIds())
        if (TCNode* node = mTimePlanNet->NetNode(id)) node->AddToNodeCurrentChanges(changes);
}

// ---- the signals that share the plan ----

void TCTimePlan::SetPhaseNodeIds() {
    for (const auto& phase : mTimePlanPhases)
        if (phase) phase->mNodeId = static_cast<int16_t>(mTimePlanNodesIds[1]);
}

bool TCTimePlan::iSNodePart(int node) const {
    const auto ids = NodeIds();
    return std::find(ids.begin(), ids.end(), node) != ids.end();
}

void TCTimePlan::AddRef(int node) {
    if (iSNodePart(node) || mTimePlanNodeNumber >= 8) return;
    int place = ++mTimePlanNodeNumber;
    for (; place > 1 && mTimePlanNodesIds[place - 1] > node; --place)
        mTimePlanNodesIds[place] = mTimePlanNodesIds[place - 1];
    mTimePlanNodesIds[place] = node;
    SetPhaseNodeIds();
}

void TCTimePlan::RemoveRef(int node) {
    int32_t* const first = mTimePlanNodesIds.data();
    int32_t* const end = first + mTimePlanNodeNumber;
    int32_t* const found = std::find(first, end, node);
    if (found == end) return;
    std::copy(found + 1, end, found);
    end[-1] = 0;
    --mTimePlanNodeNumber;
    SetPhaseNodeIds();
    AddToTimePlanChanges(dirSetPhases); // those of its own movements go with it
}

std::shared_ptr<TCTimePlan> TCTimePlan::MakeUnique(int node) {
    if (mTimePlanNodeNumber <= 1) return shared_from_this();
    const auto self = shared_from_this(); // leaving it must not end it here
    NetTrans trans(*mTimePlanNet);
    saveForUndo();
    auto copy = Duplicate(*mTimePlanNet);
    copy->mTimePlanNodeNumber = 1;
    copy->mTimePlanNodesIds.fill(0);
    copy->mTimePlanNodesIds[1] = node;
    copy->SetPhaseNodeIds();
    RemoveRef(node);
    if (TCNode* signal = mTimePlanNet->NetNode(node); signal && signal->IsSignal())
        static_cast<TCSignal*>(signal)->SetTimePlan(copy);
    copy->AddToTimePlanChanges(dirSetPhases);
    trans.end();
    return copy;
}

void TCTimePlan::ChangeNodeNumber(int newId, int oldId) {
    const std::span ids(mTimePlanNodesIds.data(), static_cast<std::size_t>(mTimePlanNodeNumber));
    for (int32_t& id : ids) {
        if (id == newId)
            id = oldId;
        else if (id == oldId)
            id = newId;
    }
    std::sort(ids.begin(), ids.end());
    SetPhaseNodeIds();
}

// ---- phases ----

void TCTimePlan::PrunePedHoldPhases() {
    for (auto& list : mTimePlanPedHoldPhases)
        for (int i = 3; i >= 0; --i)
            if (const int phase = list[i];
                phase < 1 || phase > kMaxPhaseId || !mTimePlanPhases[phase])
                PhaseIdsBlockDelete(list, i);
}

void TCTimePlan::SetPhase(int phase, std::unique_ptr<TCPhase> object) {
    if (mTimePlanRings[phase] != 0 && object) {
        mTimePlanPhases[phase] = std::move(object);
    } else {
        mTimePlanPhases[phase].reset();
        PrunePedHoldPhases();
    }
}

void TCTimePlan::CreateNewPhase(int phase) {
    std::unique_ptr<TCPhase> created(static_cast<TCPhase*>(mTimePlanNet->Make(OT_PHASE).release()));
    created->CreateB(this, phase, *mTimePlanNet);
    if (IsEven(phase)) {
        created->mIsPedestrianPhase = mTimePlanNet->defPedPhases;
        created->minSplit = created->maxSplit = mTimePlanNet->minSplitThru;
    }
    created->SetMins();
    SetPhase(phase, std::move(created));
}

int TCTimePlan::GetMaxRing() const {
    int highest = 1;
    for (int p = 1; p <= kMaxPhaseId; ++p)
        if (mTimePlanPhases[p]) highest = std::max(highest, mTimePlanRings[p]);
    return highest;
}

bool TCTimePlan::IsRefPhase(int phase) const {
    return phase != 0 && std::find(mRingsRefPhaseIds.begin(), mRingsRefPhaseIds.end(), phase) !=
                             mRingsRefPhaseIds.end();
}

void TCTimePlan::SetPedHoldPhases(int list, const SIM_PhaseIdsBlock& phases) {
    SIM_PhaseIdsBlock& block = mTimePlanPedHoldPhases[list];
    if (ComparePhaseIdsBlocks(phases, block) <= 1) return;
    NetTrans trans(*mTimePlanNet);
    saveForUndo();
    const SIM_PhaseIdsBlock old = block;
    block = phases;
    for (int entry = 3; entry >= 0; --entry) {
        const int phase = block[entry];
        if (phase < 1 || phase > kMaxPhaseId || mTimePlanRings[phase] == 0) {
            PhaseIdsBlockDelete(block, entry);
            AddToTimePlanChanges(dirSetPhases);
        } else if (!mTimePlanPhases[phase]) {
            CreateNewPhase(phase);
            AddToTimePlanChanges(dirSetPhases);
            const TCPhase* former =
                old[entry] > 0 && old[entry] <= kMaxPhaseId ? GetCPhaseObject(old[entry]) : nullptr;
            if (former) {
                mTimePlanPhases[phase]->AssignPhase(*former);
                mTimePlanPhases[phase]->mPhaseId = static_cast<int16_t>(phase);
            }
        }
    }
    trans.end();
}

// ---- control ----

bool TCTimePlan::TimePlanControlTypeIsActuated() const {
    return mTimePlanControlType == ACTUATED_CONTROLLER_TYPE ||
           mTimePlanControlType == SEMI_CONTROLLER_TYPE;
}

bool TCTimePlan::IsIntCompatCycle(int cycle) const {
    switch (mTimePlanControlType) {
    case ACTUATED_CONTROLLER_TYPE:
    case SEMI_CONTROLLER_TYPE:
    case UNSIGNALLED_CONTROLLER_TYPE:
    case CIRCLE_CONTROLLER_TYPE: return false;
    default: return CyclesCompatible(cycle, mTimePlanCycle);
    }
}

SIM_ControlTypeEnum TCTimePlan::ScanControlType() const {
    int phases = 0, atMaximum = 0;
    for (const auto& phase : mTimePlanPhases)
        if (phase) {
            ++phases;
            atMaximum += phase->mPhaseRecall == MAX_RECALL;
        }
    if (atMaximum == phases) return PRETIMED_CONTROLLER_TYPE;
    return atMaximum == 0 ? ACTUATED_CONTROLLER_TYPE : SEMI_CONTROLLER_TYPE;
}

void TCTimePlan::SetPhaseControls(bool soft) {
    saveForUndo();
    for (int p = 1; p <= kMaxPhaseId; ++p) {
        TCPhase* phase = GetCPhaseObject(p);
        if (!phase) continue;
        if (mTimePlanControlType == PRETIMED_CONTROLLER_TYPE) {
            phase->mPhaseRecall = MAX_RECALL;
        } else if (mTimePlanControlType <= ACT_COORDINATED_CONTROLLER_TYPE) {
            if (!soft) phase->mPhaseRecall = NO_RECALL;
            if (IsRefPhase(p)) phase->mPhaseRecall = MAX_RECALL;
        }
    }
    if (TimePlanControlTypeIsActuated()) AddToTimePlanChanges(dirStartsCycle);
}

int TCTimePlan::GetRecall(int phase) const {
    const TCPhase* object = GetCPhaseObject(phase);
    if (!object) return NO_RECALL;
    const int ring = mTimePlanRings[phase];
    if (mTimePlanControlType == ACT_COORDINATED_CONTROLLER_TYPE && ring > 0 &&
        mRingsRefPhaseIds[ring] == phase)
        return object->mPhaseRecall == MIN_RECALL ? COORD_MIN_RECALL : COORD_RECALL;
    return object->mPhaseRecall;
}

namespace {

// The bit of a movement in mFlashingYellowArrowBits, -1 for a movement that has none.
int FlashingYellowArrowBit(int slot, int movement) {
    if (slot < 1 || slot > 9 || slot == 5) return -1;
    const int first = 4 * (slot < 5 ? slot - 1 : slot - 2);
    switch (movement) {
    case LN_LEFT_TURN_2: return first;
    case LN_LEFT_TURN: return first + 1;
    case LN_RIGHT_TURN: return first + 2;
    case LN_RIGHT_TURN_2: return first + 3;
    default: return -1;
    }
}

} // namespace

bool TCTimePlan::FlashingYellowArrowAllowed(int movement) {
    return movement == LN_LEFT_TURN_2 || movement == LN_LEFT_TURN;
}

bool TCTimePlan::GetFlashingYellowArrow(int slot, int movement) const {
    const int bit = FlashingYellowArrowBit(slot, movement);
    return bit >= 0 && (static_cast<uint32_t>(mFlashingYellowArrowBits) >> bit & 1) != 0;
}

void TCTimePlan::SetFlashingYellowArrow(int slot, int movement, int32_t& bits, bool on) {
    const int bit = FlashingYellowArrowBit(slot, movement);
    if (bit < 0) return;
    const uint32_t mask = 1u << bit;
    bits = static_cast<int32_t>(on ? static_cast<uint32_t>(bits) | mask
                                   : static_cast<uint32_t>(bits) & ~mask);
}

void TCTimePlan::UpdatetoVer6() {
    if (mTimePlanControlType == ACT_COORDINATED_CONTROLLER_TYPE)
        for (const int id : mRingsRefPhaseIds)
            if (TCPhase* phase = id > 0 ? GetCPhaseObject(id) : nullptr;
                phase && phase->mPhaseRecall == MIN_RECALL)
                phase->mPhaseRecall = MAX_RECALL;
    for (int p = 1; p <= kMaxPhaseId; ++p)
        if (TCPhase* phase = GetCPhaseObject(p)) {
            phase->mPhaseDualEntry = IsEven(p);
            phase->mPhaseInhibitMax = true;
        }
}

bool TCTimePlan::AllowQuick(const TCTimePlan& other) const {
    const auto own = Bytes(), others = other.Bytes();
    const bool sameControl = (mTimePlanControlType == PRETIMED_CONTROLLER_TYPE) ==
                             (other.mTimePlanControlType == PRETIMED_CONTROLLER_TYPE);
    // The natural cycle is no setting: it comes into the file whenever a window has asked for it.
    constexpr auto natural = offsetof(TimePlanBlock, mNaturalCycle),
                   behind = natural + sizeof mNaturalCycle;
    return sameControl && std::equal(own.begin() + 4, own.begin() + natural, others.begin() + 4) &&
           std::equal(own.begin() + behind, own.end(), others.begin() + behind);
}

#include "PonNetworkSUnit.h"
#include "DrawnNetwork.h"
#include "Folders.h"
#include "PonLinkUnit.h"
#include "PonNodestUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include <set>

TSNetwork::TSNetwork(IEditorHost& host, std::shared_ptr<TransDepth> depth)
    : TCalcNetwork(host, std::move(depth)) {
    LoadCommonSettings();
}

TSNetwork::TSNetwork(IEditorHost& host, const TSNetwork& source)
    : TCalcNetwork(host, std::make_shared<TransDepth>()) {
    copyData(source);
    CopyNodes(source);
    mOptRun = source.mOptRun;
    mNetOptimizationState = source.mNetOptimizationState;
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (const TSSignal* signal = AsSignal(NetNode(id));
            signal && signal->SPlan() && signal->SPlan()->Signals().front() == signal)
            signal->SPlan()->FindPhaseLgLists();
}

TSNetwork::~TSNetwork() = default;

void TSNetwork::clear() {
    TCalcNetwork::clear();
    mDiagramScene.reset();
    SDWClose();
    mOpenedDamaged = false;
    mKTDFVersion = 0;
    undoMang.Clear();
    mNetworkChangedFlags = {};
    mNetworkCurChanges = NET_CHANGED_NEW_OR_OLD;
    mNetOptimizationState = ioOff;
    LoadCommonSettings();
}

void TSNetwork::ClearUpdate() {
    clear();
    DefaultNetSets({}, {SIM_NET_DEFAULTS, SIM_DETECTOR_TEMPLATES});
    ClearAutoSave();
    NetTrans trans(*this, false);
    AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
    trans.end();
    undoMang.Clear();
    mNetworkIsChanged = false;
    Editor().FileOpened({}, false);
}

// ---- the drawn network ----

DrawnNetwork& TSNetwork::Drawn() {
    if (!mDrawn) {
        mDrawn = std::make_unique<DrawnNetwork>(*this);
        undoMang.map = &mDrawn->AsLastDrawn().settings;
    }
    return *mDrawn;
}

int TSNetwork::DrawnLinkLength(int node, int approach) {
    const TNode* drawn = Drawn().Node(node);
    const TLink* link = drawn ? drawn->GetLink(approach) : nullptr;
    if (!link) return -1;
    // One with bends begins at the last intersection.
    int distance = 0, exit = 0;
    NetNode(node)->GetTimeDistEx(approach, distance, true);
    const TNode* start = Drawn().Node(NetNode(node)->FindNextIntersection(approach, exit, true));
    const TLink* first = start ? start->GetReverseLink(exit) : nullptr;
    if (!first) first = link;
    return link->mLinkLength + link->mNodeToLinkEntry - first->mNodeToLinkEntry +
           10 * (distance - link->mLinkApproach->InputApproachLinkDistance());
}

std::optional<DrawnCrossing> TSNetwork::MeasureCrossing(int node, int approach) {
    return Drawn().Terrain().MeasureCrossing(node, approach);
}

void TSNetwork::NodeReplaced(int node) {
    if (mDrawn && !mDrawn->NeedsBuilding()) mDrawn->AsLastDrawn().UpdateReferences(node);
}

// ---- transactions ----

void TSNetwork::NodesExchanged(int one, int other) {
    if (!IsLoaded()) return;
    undoMang.NodesExchanged(one, other);
    if (ITrafficImpact* study = Editor().TrafficImpact()) study->ExchangeNodes(*this, one, other);
}

void TSNetwork::SaveForUndo(int node) {
    if (IsLoaded()) undoMang.IntChanged(node);
}

void TSNetwork::UndoAddInt(int node, bool /*added*/) {
    SaveForUndo(node);
}

void TSNetwork::BeginUndoRecord() {
    if (IsLoaded()) undoMang.BeginUndoRecord();
}

void TSNetwork::EndUndoRecord() {
    if (IsLoaded()) undoMang.EndUndoRecord();
}

// An undone step comes back as it was stored. From a damaged file that may be without a phase that
// every recalculation adds.
static void RestoreRunningPhases(TSTimePlan& plan) {
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (plan.dynPhPosn[phase] != 0 && !plan.GetPhaseObject(phase)) return plan.setDynPhases();
}

void TSNetwork::Settled(bool anywhere) {
    const bool undone = undoMang.IsPerforming();
    undoMang.Settle(anywhere);
    for (int id = 1; undone && id <= mMaxNodeId; ++id)
        if (const TSSignal* signal = AsSignal(NetNode(id)); signal && signal->SPlan())
            RestoreRunningPhases(*signal->SPlan());
    if (mDrawn) mDrawn->NoteChanges();
}

void TSNetwork::UpdateViews() {
    if (IsLoaded()) Editor().UpdateUI();
    NotifyObservers();
    if (IsLoaded()) Editor().RequestTiaCheck();
}

// ---- kinds of nodes ----

SIM_ControlTypeEnum TSNetwork::GetNodeControlType(int id) const {
    const TCNode* node = NetNode(id);
    if (node && node->IsUnsig()) return node->mUnsigNodeType;
    return node && node->Plan() ? node->Plan()->mTimePlanControlType : BEND_CONTROLLER_TYPE;
}

// One field is the platoon ratio at a signal and the time blocked by platoons at a stop sign.
static void ForgetPlatoonEntries(const TCNode& node) {
    ForEachLaneGroup(node, [](TCLaneGroup& group) {
        for (const HcmEdition* edition : kHcmEditions) {
            group.*edition->didUserChangeValue = false;
            group.*edition->blockageTimeOrPlatoonRatio = {};
        }
    });
}

void TSNetwork::ChangeNodeControlType(int id, SIM_ControlTypeEnum type) {
    const SIM_ControlTypeEnum former = GetNodeControlType(id);
    if (former == type) return;
    NetTrans trans(*this);
    SaveForUndo(id);
    if (IsUnsignalizedControlType(former) || IsUnsignalizedControlType(type)) {
        TCNode& node = Rebuild(IsUnsignalizedControlType(type) ? OT_UNSIG : OT_SIGNAL, id);
        node.AddToNodeCurrentChanges({dirTiming, dirSetPhases, dirMapView});
        if (IsUnsignalizedControlType(former) != IsUnsignalizedControlType(type))
            ForgetPlatoonEntries(node);
    }
    NetNode(id)->SetNodeData(type, itControlType);
    NetNode(id)->AddToNodeCurrentChanges({dirTiming, dirMapView});
    trans.end();
}

// A node is what its links make it.
void TSNetwork::LGCleanUp(int id) {
    const TCNode* node = NetNode(id);
    const int legs = node->NumberOfNotNilApproaches();
    if (legs == 0) {
        TakeNode(id);
        AddToNetworkCurChanges(NET_CHANGED_DELETED_NODE);
        return;
    }
    eObjType kind = mDefaultControl > ACT_COORDINATED_CONTROLLER_TYPE ? OT_UNSIG : OT_SIGNAL;
    if (node->IsSignal() || node->IsUnsig()) kind = node->objectType();
    if (legs < 3) kind = legs == 1 ? OT_NODE : OT_BEND;
    if (node->objectType() != kind) Rebuild(kind, id);
    NetNode(id)->ExchangeApproachesByAzimuth();
}

void TSNetwork::CheckLinks(bool messages) {
    const auto log = [this](const std::string& text) { Host().Log("Check", text); };
    if (messages) log("Testing internal connections.");
    for (int id = 1; id <= mMaxNodeId; ++id) {
        TCNode* node = NetNode(id);
        if (!node) continue;
        if (node->mNodeId != id) {
            log("Node number set incorrectly " + std::to_string(node->mNodeId));
            log("Suggest deleting node");
        }
        node->CheckLinks();
    }
    if (messages) log("End of test");
}

// ---- settings of the time-space diagram, shared by all networks ----

namespace {
constexpr const char* kTimeSpace = "NetTS6";
}

void TSNetwork::SaveCommonSettings() {
    IniFile& settings = Settings();
    IniFile::Batch batch(settings);
    settings.WriteInteger(kTimeSpace, "TSHorz", mTimeSpaceHorzScale);
    settings.WriteInteger(kTimeSpace, "TSVert", mTimeSpaceVertScale);
    for (int i = 0; i <= 5; ++i)
        settings.WriteInteger(kTimeSpace, "TSColor" + std::to_string(i), crTSFlow[i]);
    settings.WriteInteger(kTimeSpace, "TSOptions", TSShowOptions);
}

void TSNetwork::LoadCommonSettings() {
    const IniFile& settings = Settings();
    mTimeSpaceHorzScale =
        static_cast<int16_t>(settings.ReadInteger(kTimeSpace, "TSHorz", mTimeSpaceHorzScale));
    mTimeSpaceVertScale =
        static_cast<int16_t>(settings.ReadInteger(kTimeSpace, "TSVert", mTimeSpaceVertScale));
    for (int i = 0; i <= 5; ++i)
        crTSFlow[i] = settings.ReadInteger(kTimeSpace, "TSColor" + std::to_string(i), crTSFlow[i]);
    TSShowOptions =
        static_cast<uint16_t>(settings.ReadInteger(kTimeSpace, "TSOptions", TSShowOptions));
}

// ---- offsets measured from a master ----

void TSNetwork::AdjustOffsets2(int cycle, int master, bool inRecalculation) {
    if (inRecalculation && undoMang.IsPerforming()) return; // the offsets are those that were
    if (master == 0) master = FindMaster(cycle);
    std::vector<TSTimePlan*> plans; // each once, of signals that fit the cycle
    for (int id = 1; id <= mMaxNodeId; ++id) {
        TSSignal* signal = AsSignal(NetNode(id));
        TSTimePlan* plan = signal ? signal->SPlan() : nullptr;
        if (!plan || !plan->IsIntCompatCycle(cycle) || plan->mTimePlanNodesIds[1] != id) continue;
        plan->mFirstNodeIsMaster = id == master;
        plans.push_back(plan);
    }
    const TCNode* masterNode = NetNode(master);
    const int offset =
        masterNode && masterNode->Plan() ? masterNode->Plan()->GetTimePlanOffset() : 0;
    if (offset <= 0) return;
    for (TSTimePlan* plan : plans) plan->IncreaseTimePlanOffset(-offset, inRecalculation);
}

void TSNetwork::AdjustAllCycleOffsets(bool inRecalculation) {
    constexpr int kLongest = 5000; // tenths of a second
    std::set<int> cycles;
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (const TCNode* node = NetNode(id);
            node && node->Plan() && node->Plan()->mTimePlanCycle < kLongest)
            cycles.insert(node->Plan()->mTimePlanCycle);
    for (const int cycle : cycles) AdjustOffsets2(cycle, 0, inRecalculation);
}

#include "PonNetworkUnit.h"
#include "MapLabels.h"
#include "PonDetectTemplUnit.h"
#include "PonNodeUnit.h"
#include "RegionalFormats.h"
#include <algorithm>
#include <ctime>
#include <map>

namespace {

constexpr int kMostTemplates = 100;

// The stored date-time: days since 30 December 1899, local time.
double Now() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return 25569 + static_cast<double>(now + local.tm_gmtoff) / 86400;
}

// The phases of a new signal's left turn and through movement, by approach 1..9.
constexpr int kArterialPhases[2][9][2] = {
    {{5, 2}, {5, 2}, {3, 8}, {7, 4}, {9, 9}, {3, 8}, {7, 4}, {1, 6}, {1, 6}}, // north-south
    {{3, 8}, {3, 8}, {1, 6}, {5, 2}, {9, 9}, {1, 6}, {5, 2}, {7, 4}, {7, 4}}, // east-west
};

void SetTimingDefaults(NetworkBlock& net) {
    net.netCycle = 800;
    net.minCycle = 600;
    net.maxCycle = 1500;
    net.incrCycle = 100;
    net.yellowTime = 35;
    net.allRedTime = 5;
    net.mingreen = 40;
    net.DefRefTo = refGreen;
    net.DefLostTime10 = 40;
    net.mDefaultControl = PRETIMED_CONTROLLER_TYPE;
    net.DefaultMaxExt10 = 30;
    net.DefaultMinExt10 = 30;
    net.DefaultWalk = 50;
    net.DefaultDontWalk = 110;
    net.OldUsePercentile = true;
    net.minSplitThru = 200;
    net.minSplit = 80;
    net.coBefore10 = 20;
    net.coDuration10 = 50;
    net.defPedPhases = true;
    net.defRefPhase = 206;
    net.defSwappable = true;
    net.refCycle = 120;
    net.defInhibit = true;
    net.defYield = ypSingle;
    net.DefaultPhaseWeightDelay = 10;
    for (int orientation = 0; orientation <= 1; ++orientation)
        for (int approach = 1; approach <= 9; ++approach)
            for (int movement = 0; movement <= 1; ++movement)
                net.mTemplateMovementPhaseIds[orientation][approach][movement] =
                    kArterialPhases[orientation][approach - 1][movement];
}

void SetTrafficDefaults(NetworkBlock& net) {
    net.DefHV = 2;
    net.mDefaultPeakHourFactor = 92;
    net.mBaseSaturationFlowRate = 1900;
    net.defgrowth = 100;
    net.mAnalysisPeriodMins = 15;
    net.mHCM2010IterationNumberDiff = 35;
    net.mHCM6thIterationNumberDiff = 35;
}

void SetDisplayDefaults(NetworkBlock& net) {
    net.aclLinkOld = 1;
    net.crNode = 0xFFFFFF;
    net.crNodeU = 0xFFFF00;
    net.crMapBackOld = 0xE0FFFF;
    net.aclNamesOld = 7;
    net.bShowNames = true;
    net.mTimeSpaceHorzScale = 48;
    net.TSPercent = ts50;
    constexpr int32_t flowColours[] = {0x0000FF, 0x800080, 0x800080, 0xFF0000, 0x808000, 0x808000};
    std::ranges::copy(flowColours, net.crTSFlow.begin());
    net.TSShowOptions =
        sTSSetOpts{ShowUp, ShowDown, showLinksUp, showLinksDown, tsPrintColor, ShowBlock}.ToBits();
    net.aclDiagOld = 7;
    net.mMapNodeInfoType = giNone;
    net.mMapDiagramType = ttVolumes;
    net.crLink = 0x0000FF;
    net.bmpPixelScale = 1;
    net.bmpWorldScale = 1;
    net.printerMem = 20;
}

void SetCountDataDefaults(NetworkBlock& net) {
    net.dataTime = 1020;
    net.dataTimeFrom = -1;
    net.dataTimeTo = -1;
    net.dataPercentile = 16;
    net.dataTiming = "Default";
    net.dataDateDisp = -1;
    net.dataTimeDisp = -1;
    net.dataDate = Now();
    net.dataDateFrom = -1;
    net.dataDateTo = -1;
}

void SetUnitDefaults(NetworkBlock& net) {
    const bool metric = net.mIsMetric;
    const int16_t coeff = metric ? 3 : 1;
    net.mTravelSpeed = metric ? 50 : 30;
    net.mVehLength = metric ? 80 : 25;
    net.DefaultDetectMax = 50 * coeff;
    net.DefWidth = 12 * coeff;
    net.mTimeSpaceVertScale = metric ? 2500 : 1000;
    net.mFeetPer4Points = 10 * coeff;
    net.mNetMaxX = 20000 * coeff;
    net.mNetMaxY = 20000 * coeff;
    net.mNetworkScreenPoint = {8000 * coeff, 12000 * coeff};
    constexpr int16_t turnSpeeds[2][3] = {{15, 60, 9}, {25, 100, 15}};
    std::ranges::copy(turnSpeeds[metric], net.defSpeed.begin());
    net.mPedSpeed = metric ? 1.2 : 4.0;
    net.defCross = 16 * coeff;
    net.defTaper = 25 * coeff;
}

} // namespace

TCNetwork::TCNetwork(const ObjClasses& classes, INetworkHost& host)
    : NetworkBlock{}, mClasses(&classes), mHost(&host) {
    TCNetwork::clear();
}

TCNetwork::~TCNetwork() = default;

void TCNetwork::clear() {
    for (auto& node : nodes) node.reset();
    mTimePlansList.clear();
    detectTemplates.clear();
    mNetBackObjList.Clear();
    TBaseClass::clear();
    mTimeTrackerAvailable = false;
    FileDesc.clear();
    analyst.clear();
    altern = "Baseline";
    NetworkFileName.clear();
    mTIALines.reset();
    mReservedLines.reset();
    mSceneCenter = {};

    mIsMetric = Regional().metric;
    mNetworkFileVersion = 62;
    ver32 = 23132;
    SetTimingDefaults(*this);
    SetTrafficDefaults(*this);
    SetDisplayDefaults(*this);
    SetCountDataDefaults(*this);
    SetUnitDefaults(*this);
    ResetDisplaySizes();
    ResetEmissionFactors();
    AddDefaultTemplates();
    mNetworkIsChanged = false;
    bToBackup = false;
}

void TCNetwork::ResetDisplaySizes() {
    const auto coeff = static_cast<int16_t>(MetricCoeff());
    widLink = 60 * coeff;
    mInrtersectionRadius = 40 * coeff;
    radIntU = 30 * coeff;
    htNames = 50 * coeff;
    htDiagNames = 40 * coeff;
    lenArrows = 30 * coeff;
}

void TCNetwork::ResetEmissionFactors() {
    mEmissionsImperialCO = 69.9;
    mEmissionsImperialNOX = 13.6;
    mEmissionsImperialVOC = 16.2;
    mEmissionsMetricCO = 18.6;
    mEmissionsMetricNOX = 3.59;
    mEmissionsMetricVOC = 4.29;
}

// ---- nodes ----

std::unique_ptr<TCNode> TCNetwork::MakeNode(eObjType type) const {
    return std::unique_ptr<TCNode>(static_cast<TCNode*>(Make(type).release()));
}

std::vector<TCNode*> TCNetwork::Nodes() const {
    std::vector<TCNode*> all;
    for (int id = 1; id <= kMaxNodeId; ++id)
        if (TCNode* node = NetNode(id)) all.push_back(node);
    return all;
}

TCApproach* TCNetwork::GetApprch(int node, int approach) const {
    if (node < 1 || node > kMaxNodeId) ThrowRangeError("node number");
    const TCNode* found = NetNode(node);
    return found ? found->mApproachs[approach].get() : nullptr;
}

void TCNetwork::setNode(int id, std::unique_ptr<TCNode> node) {
    nodes[id] = std::move(node);
    mNodeChanges.Note(id);
    mMaxNodeId = std::max(mMaxNodeId, id);
}

std::unique_ptr<TCNode> TCNetwork::TakeNode(int id) {
    std::unique_ptr<TCNode> taken = std::move(nodes[id]);
    mNodeChanges.Note(id);
    return taken;
}

TCNode& TCNetwork::Build(eObjType type, int id) {
    std::unique_ptr<TCNode> built = MakeNode(type);
    TCNode& node = *built;
    node.CreateB(this, id, *this);
    setNode(id, std::move(built));
    return node;
}

TCNode& TCNetwork::Rebuild(eObjType type, int id) {
    const std::unique_ptr<TCNode> old = TakeNode(id);
    TCNode& node = Build(type, id);
    if (old) node.Convert(*this, *old);
    NodeReplaced(id);
    return node;
}

int TCNetwork::GetFirstUnusedNodeID() const {
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (!nodes[id]) return id;
    return mMaxNodeId + 1;
}

void TCNetwork::ChangeNetNodeId(int newId, int oldId) {
    const bool exchange = nodes[newId] != nullptr;
    if (newId == oldId || !nodes[oldId]) return;
    RebuildTimePlansList();
    if (exchange) {
        SaveForUndo(oldId);
        SaveForUndo(newId);
    } else {
        UndoAddInt(newId, true);
        UndoAddInt(oldId, false);
    }
    mMaxNodeId = std::max(mMaxNodeId, newId);
    for (TCTimePlan* plan : mTimePlansList) {
        if (plan->iSNodePart(newId) || plan->iSNodePart(oldId)) plan->saveForUndo();
        plan->ChangeNodeNumber(newId, oldId);
    }
    std::swap(nodes[newId], nodes[oldId]);
    for (const int id : {newId, oldId}) mNodeChanges.Note(id);
    nodes[newId]->mNodeId = static_cast<int16_t>(newId);
    nodes[newId]->AddToNodeCurrentChanges(dirLane);
    if (exchange) {
        nodes[oldId]->mNodeId = static_cast<int16_t>(oldId);
        nodes[oldId]->AddToNodeCurrentChanges(dirLane);
    } else {
        // nobody finds it under its old number any more
        AddToNetworkCurChanges(NET_CHANGED_DELETED_NODE);
    }
    for (TCNode* node : Nodes()) node->ChangeNodeId(newId, oldId);
    NodesExchanged(newId, oldId);
}

int TCNetwork::CountIntersections() const {
    return static_cast<int>(std::ranges::count_if(Nodes(), &TCNode::IsIntersection));
}

void TCNetwork::RebuildTimePlansList() {
    mTimePlansList.clear();
    for (TCNode* node : Nodes())
        if (TCTimePlan* plan = node->Plan(); plan && plan->mTimePlanNodesIds[1] == node->mNodeId)
            mTimePlansList.push_back(plan);
}

TCNode* TCNetwork::FindBendFirstIntersection(int id, int& approach) const {
    constexpr int kMostBends = 1000; // a ring would never end
    TCNode* node = NetNode(id);
    if (!node || approach < 1 || approach > 9) return nullptr;
    for (int step = 0; step < kMostBends && node->IsBend(); ++step) {
        const int through = node->FindClassicThruApproachId(approach);
        const int entry = node->GetReverseApproachId(through);
        TCNode* next = NetNode(node->GetAdjacentNodeId(through));
        if (through == 0 || entry == 0 || !next) break;
        node = next;
        approach = entry;
    }
    return node;
}

int TCNetwork::FindMaster(int cycle) {
    int master = 0, highest = -1;
    for (TCNode* node : Nodes()) {
        const TCTimePlan* plan = node->Plan();
        if (!plan || !plan->IsIntCompatCycle(cycle) || !plan->mFirstNodeIsMaster) continue;
        if (plan->mTimePlanNodesIds[1] != node->mNodeId) continue;
        if (plan->mTimePlanIsLocked) return node->mNodeId;
        int volume = 0;
        for (const auto& approach : node->mApproachs)
            if (approach && approach->mAppSourceNodeId > 0)
                volume += approach->ApproachExitVolume(true);
        if (volume > highest) {
            master = node->mNodeId;
            highest = volume;
        }
    }
    return master;
}

// ---- detector templates ----

int TCNetwork::FindTemplate(const std::string& name) const {
    for (std::size_t i = 0; i < detectTemplates.size(); ++i)
        if (detectTemplates[i]->name == name) return static_cast<int>(i);
    return -1;
}

TCDetectTemplate* TCNetwork::AddTemplate(const std::string& name, TCLaneGroup* from) {
    int index = FindTemplate(name.substr(0, 15));
    if (index < 0) {
        if (detectTemplates.size() >= kMostTemplates) return nullptr;
        index = static_cast<int>(detectTemplates.size());
        detectTemplates.emplace_back(
            static_cast<TCDetectTemplate*>(Make(OT_DETECT_TEMPLATE).release()));
        detectTemplates.back()->CreateB(this, index, *this);
        detectTemplates.back()->name = name;
    }
    TCDetectTemplate* found = detectTemplates[static_cast<std::size_t>(index)].get();
    if (from) from->SetTemplateDetects(found);
    return found;
}

bool TCNetwork::SetTemplate(std::unique_ptr<TCDetectTemplate> added) {
    if (const int index = FindTemplate(added->GetName()); index >= 0)
        detectTemplates[static_cast<std::size_t>(index)] = std::move(added);
    else if (detectTemplates.size() < kMostTemplates)
        detectTemplates.push_back(std::move(added));
    else
        return false;
    return true;
}

void TCNetwork::AddDefaultTemplates() {
    AddTemplate("Left")->SetDefault(LN_LEFT_TURN);
    AddTemplate("Thru")->SetDefault(LN_THRU);
    AddTemplate("Right")->SetDefault(LN_RIGHT_TURN);
}

void TCNetwork::CopyTemplates(const TCNetwork& source) {
    std::vector<std::unique_ptr<TCDetectTemplate>> copies;
    for (const auto& one : source.detectTemplates) copies.push_back(one->Duplicate(*this));
    detectTemplates = std::move(copies);
}

// ---- copies ----

void TCNetwork::copyData(const TCNetwork& source) {
    std::ranges::copy(source.Bytes(), Block().begin());
    FileDesc = source.FileDesc;
    analyst = source.analyst;
    altern = source.altern;
    if (mNetBackObjList.IsChanged(source.mNetBackObjList))
        mNetBackObjList.Assign(source.mNetBackObjList);
    CopyTemplates(source);
}

void TCNetwork::CopyNodes(const TCNetwork& source) {
    std::map<const TCTimePlan*, std::shared_ptr<TCTimePlan>> plans;
    for (TCNode* node : source.Nodes()) {
        std::unique_ptr<TCNode> copy = node->Duplicate(*this);
        if (const TCTimePlan* plan = node->Plan()) {
            std::shared_ptr<TCTimePlan>& shared = plans[plan];
            if (!shared) shared = plan->Duplicate(*this);
            static_cast<TCSignal&>(*copy).SetTimePlan(shared);
        }
        setNode(node->mNodeId, std::move(copy));
    }
    mNodeChanges = source.mNodeChanges; // what has been calculated there holds here, too
}

void TCNetwork::Assign(const TCNetwork& source) {
    assign(source);
    FileDesc = source.FileDesc;
    analyst = source.analyst;
    altern = source.altern;
    CopyNodes(source);
    CopyTemplates(source);
}

#include "PonCalcNetworkUnit.h"
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "InParallel.h"
#include "NodeImage.h"
#include "PonBaseUnit.h"
#include "PonNodeSUnit.h"
#include "Wrapping.h"
#include <algorithm>
#include <array>

namespace {

template <typename Object> std::unique_ptr<TBaseClass> New() {
    return std::make_unique<Object>();
}

template <typename Action> void RaisedIn(const char* place, Action action) {
    try {
        action();
    } catch (std::exception& error) { RaisePreparedException(error, place); }
}

template <typename Action> void CalculateNode(const TCNode& node, Action action) {
    try {
        action();
    } catch (const std::exception& error) {
        ReportNotCalculated("Node #" + std::to_string(node.mNodeId), error);
    }
}

// Nodes, or plans, side by side: an action changes its own one and reads of others only what no
// action changes.
template <typename Object, typename Action>
void ForEachInParallel(const std::vector<Object*>& objects, Action action) {
    constexpr int kInOnePiece = 8;
    ForNumbersInParallel(
        0, static_cast<int>(objects.size()) - 1,
        [&](int i) { action(*objects[static_cast<size_t>(i)]); }, kInOnePiece);
}

// Nobody calculates with what these changes touch.
constexpr ChangeEnumsSet kHarmless{dirTrivial, dirMapView};

constexpr ChangeEnumsSet kTimingChanges{dirVol,   dirLane,      dirTiming,
                                        dirPhase, dirSetPhases, dirStartsCycle};
constexpr NetworkChangeEnumsSet kSettings{NET_CHANGED_NET_SETTINGS, NET_CHANGED_UNITS};
constexpr NetworkChangeEnumsSet kEverything{NET_CHANGED_NEW_OR_OLD, NET_CHANGED_ATTACHED_DXF,
                                            NET_CHANGED_NET_SETTINGS, NET_CHANGED_UNITS};

} // namespace

void ReportNotCalculated(const std::string& what, const std::exception& error) {
    const std::string text =
        IsPreparedException(error.what()) ? UnpackException(error.what()).Message : error.what();
    AddToActivityLog("Error", what + " could not be calculated: " + text);
}

const ObjClasses& CalculationClasses() {
    static const ObjClasses classes = [] {
        ObjClasses table = StoredClasses();
        table.make[OT_APP] = New<TSApproach>;
        table.make[OT_LG] = New<TSLaneGroup>;
        table.make[OT_SIGNAL] = New<TSSignal>;
        table.make[OT_UNSIG] = New<TSUnsig>;
        table.make[OT_PHASE] = New<TSPhase>;
        table.make[OT_TIME_PLAN] = New<TSTimePlan>;
        table.CalcIntersectionAdjustedFlows = CalcIntersectionAdjustedFlows;
        return table;
    }();
    return classes;
}

TCalcNetwork::TCalcNetwork(INetworkHost& host, std::shared_ptr<TransDepth> depth)
    : TCNetwork(CalculationClasses(), host), mDepth(std::move(depth)) {}

void TCalcNetwork::copyData(const TCNetwork& source) {
    if (const auto* network = dynamic_cast<const TCalcNetwork*>(&source)) {
        mNetworkCurChanges = network->mNetworkCurChanges;
        mNetworkChangedFlags = network->mNetworkChangedFlags;
        mResultChanges = network->mResultChanges;
    }
    TCNetwork::copyData(source);
}

// ---- transactions ----

void TCalcNetwork::BeginTrans(bool undo) {
    if (mDepth->level++ == 0 && undo) BeginUndoRecord();
}

void TCalcNetwork::EndTrans(EFlags how) {
    if (mDepth->level < 1) return;
    if (how.Has(efForceOut) && mDepth->level > 1) {
        mDepth->level = 1;
        ++mDepth->epoch;
    }
    const bool outermost = mDepth->level == 1;
    const bool recalculates = !how.Has(efNoRecalc);
    {
        const struct Closing { // on every way out
            TransDepth& depth;
            ~Closing() { --depth.level; }
        } closing{*mDepth};
        if (outermost && !how.Has(efInUndo))
            RaisedIn("TSNetwork.EndTrans (EndUndoRecord)", [&] { EndUndoRecord(); });
        try {
            if (recalculates && (outermost || how.Has(efRecalc)))
                RaisedIn("TSNetwork.EndTrans (RecalculateNetwork)",
                         [&] { RecalculateNetwork(!how.Has(efNoFlows)); });
        } catch (...) {
            if (outermost) Settled(true);
            throw;
        }
        // which has put back all that it changed
        const bool isTrial = !recalculates && how.Has(efInUndo);
        if (outermost && !isTrial) Settled(recalculates);
    }
    if (!outermost) return;
    if (recalculates && !how.Has(efNoUpdate)) {
        // What is edited during the refresh is a transaction of its own; the flags stay until the
        // last refresh is through.
        ++mRefreshes;
        const struct Refreshed {
            int& refreshes;
            ~Refreshed() { --refreshes; }
        } refreshed{mRefreshes};
        RaisedIn("TSNetwork.EndTrans", [&] { UpdateViews(); });
    }
    if (mRefreshes > 0) return;
    mNetworkChangedFlags = {};
    for (TCNode* node : Nodes()) node->mNodeChangedFlags = {};
}

void TCalcNetwork::AbandonTrans() {
    if (mDepth->level < 1) return;
    if (mDepth->level == 1) {
        EndUndoRecord();
        Settled(true);
    }
    --mDepth->level;
}

// ---- recalculation ----

// What is calculated as one: the signals of a plan, or a node that has none.
struct TCalcNetwork::Piece {
    std::vector<TCNode*> nodes;
    TSTimePlan* plan = nullptr;
    bool edited = false;             // or else it follows what has changed elsewhere
    std::vector<NodeImage> before{}; // of one that follows

    NodesRead& ReadOf(TCNode& first) const { return plan ? plan->mFactorsRead : first.mNodesRead; }
    void AddChanges(ChangeEnumsSet changes) const {
        for (TCNode* node : nodes) node->AddToNodeCurrentChanges(changes);
    }
};

// The neighbours of a node, by the direction from which their streets come
static std::array<int, 9> Legs(const TCNode& node) {
    std::array<int, 9> legs{};
    for (int slot = 1; slot <= 9; ++slot)
        legs[static_cast<std::size_t>(slot - 1)] = node.GetAdjacentNodeId(slot);
    return legs;
}

// Where a street has come or gone, or comes from another side now, other movements meet: the phases
// are put in order anew.
void TCalcNetwork::SettleLinks() {
    for (int id = 1; id <= mMaxNodeId; ++id) {
        if (const TCNode* node = NetNode(id); !node || !node->mNodeCurChanges.Has(dirSetLGs))
            continue;
        const std::array<int, 9> former = Legs(*NetNode(id));
        LGCleanUp(id);
        TCNode* node = NetNode(id);
        if (!node) continue;
        node->AddToNodeCurrentChanges(dirLane);
        if (node->IsSignal() && Legs(*node) != former) node->AddToNodeCurrentChanges(dirSetPhases);
    }
}

void TCalcNetwork::RecalculateNetwork(bool flows) {
    struct Busy {
        INetworkHost& host;
        explicit Busy(INetworkHost& h) : host(h) { host.Busy(true); }
        ~Busy() { host.Busy(false); }
    } const busy(Host());

    RaisedIn("TSNetwork.RecalculateNetwork", [&] {
        const bool settingsChanged = mNetworkCurChanges.HasAny(kSettings);
        SettleLinks();
        std::vector<Piece> stale = FindStale(settingsChanged);
        RefreshLegs(stale);
        Calculate(stale);
        ReferenceOffsets(settingsChanged);
        for (int id = 1; id <= mMaxNodeId; ++id)
            if (TCNode* node = NetNode(id)) HandOverChanges(*node);
        for (const Piece& piece : stale) piece.ReadOf(*piece.nodes.front()).Confirm(mNodeChanges);
        CalcODFlows();
        if (flows) RaisedIn("TSNetwork.RecalculateNetwork (RecalcFlows)", [&] { RecalcFlows(); });
        if (!mNetworkCurChanges.Has(NET_DONT_SET_DIRTY) &&
            !mNetworkCurChanges.Without(NET_CHANGED_NEW_OR_OLD).Empty())
            mNetworkIsChanged = true;
        mNetworkChangedFlags += mNetworkCurChanges;
        mNetworkCurChanges = {};
    });
}

// Those that an edit has changed, and those that have read something of these, wherever they are.
std::vector<TCalcNetwork::Piece> TCalcNetwork::FindStale(bool all) {
    const auto forNodes = [this](auto action) {
        for (int id = 1; id <= mMaxNodeId; ++id)
            if (TCNode* node = NetNode(id)) action(*node, static_cast<TSTimePlan*>(node->Plan()));
    };
    forNodes([this](const TCNode& node, const TSTimePlan* plan) {
        if (node.mNodeCurChanges.Without(kHarmless).Empty()) return;
        mNodeChanges.Note(node.mNodeId);
        for (int i = 1; plan && i <= plan->mTimePlanNodeNumber; ++i)
            mNodeChanges.Note(plan->mTimePlanNodesIds[i]);
    });

    std::vector<Piece> stale;
    forNodes([&](TCNode& node, TSTimePlan* plan) {
        if (plan && plan->mTimePlanNodesIds[1] != node.mNodeId) return;
        Piece piece{.nodes = {}, .plan = plan};
        const auto isEdited = [](const TCNode* one) { return !one->mNodeCurChanges.Empty(); };
        if (plan && plan->mTimePlanNodeNumber > 1) {
            const std::vector<TSSignal*> signals = plan->Signals();
            piece.nodes.assign(signals.begin(), signals.end());
            piece.edited = all || std::ranges::any_of(piece.nodes, isEdited);
        } else {
            piece.edited = all || isEdited(&node);
        }
        if (!piece.edited && !piece.ReadOf(node).IsOutdated(mNodeChanges)) return;
        if (piece.nodes.empty()) piece.nodes = {&node};
        for (const TCNode* one : piece.nodes)
            if (!piece.edited) piece.before.emplace_back(one, NodeImage());
        stale.push_back(std::move(piece));
    });
    return stale;
}

// Turns at one end of a link depend on the lanes and bays at its other end: these are settled
// before any saturation flow.
void TCalcNetwork::RefreshLegs(const std::vector<Piece>& stale) {
    const auto forLegs = [&](auto update) {
        for (const Piece& piece : stale)
            for (const TCNode* node : piece.nodes)
                for (const auto& approach : node->mApproachs)
                    if (approach && approach->mAppSourceNodeId > 0) update(*approach);
    };
    forLegs([](TCApproach& approach) { approach.UpdateStorageLanes(); });
    forLegs([](TCApproach& approach) { approach.UpdateAppMembers(); });
}

void TCalcNetwork::Calculate(std::vector<Piece>& stale) {
    std::vector<Piece*> settled;
    for (Piece& piece : stale)
        CalculateNode(*piece.nodes.front(), [&] {
            if (piece.plan && piece.edited) SettleTiming(piece);
            settled.push_back(&piece);
        });
    ForEachInParallel(settled, [](const Piece& piece) {
        CalculateNode(*piece.nodes.front(), [&] {
            if (!piece.plan) return piece.nodes.front()->RecalcUnsig();
            piece.plan->RecalcIntFactors(3);
            // What makes no difference to this cycle may do so to another one.
            piece.plan->bNeedsNC = true;
            if (piece.edited) piece.plan->SetTimePlanNodesNeedToRecalc();
        });
        // What comes out as it was concerns nobody else.
        for (std::size_t i = 0; i < piece.before.size(); ++i)
            if (!piece.before[i].Shows(piece.nodes[i])) return piece.AddChanges(dirExtFlow);
    });
}

// Cycle and splits follow the edits first: they are stored, and so part of the undo step.
void TCalcNetwork::SettleTiming(const Piece& piece) {
    ChangeEnumsSet changes;
    for (TCNode* signal : piece.nodes) {
        changes += signal->mNodeCurChanges;
        signal->mNodeCurChanges -= DIR_READ_KTDF_PHASE;
    }
    if (changes.Has(DIR_READ_KTDF_PHASE)) piece.plan->UpdateMaxSplit();
    if (changes.Has(dirSetSplits))
        piece.plan->OptimizeSplits(0);
    else if (changes.HasAny(kTimingChanges))
        piece.plan->SetCYcle();
}

// Signals of one cycle measure their offsets from one master.
void TCalcNetwork::ReferenceOffsets(bool settingsChanged) {
    constexpr int kMixed = -1;
    int common = 0;
    for (int id = 1; id <= mMaxNodeId; ++id) {
        TCNode* node = NetNode(id);
        if (!node || (node->mNodeCurChanges.Empty() && !settingsChanged)) continue;
        const bool loaded = node->mNodeCurChanges.Has(dirLoad) || node->mNodeCurChanges.Empty();
        if (!mNetworkCurChanges.Has(NET_DONT_SET_DIRTY) && (!loaded || settingsChanged))
            mNetworkIsChanged = true;
        const TCTimePlan* plan = node->Plan();
        if (!plan || plan->TimePlanControlTypeIsActuated() ||
            !node->mNodeCurChanges.HasAny({dirTiming, dirAct, dirPhase, dirStartsCycle}))
            continue;
        if (common == 0)
            common = plan->mTimePlanCycle;
        else if (common != kMixed && !CyclesCompatible(common, plan->mTimePlanCycle))
            common = kMixed;
    }
    if (common > 0)
        AdjustOffsets2(common, 0, true);
    else if (common == kMixed)
        AdjustAllCycleOffsets(true);
}

void TCalcNetwork::HandOverChanges(TCNode& node) {
    const ChangeEnumsSet changes = node.mNodeCurChanges;
    node.mNodeChangedFlags += changes;
    if (TSSignal* signal = AsSignal(&node)) {
        const bool all = mNetworkCurChanges.HasAny(kEverything);
        if (all || !changes.Without(kHarmless).Empty()) signal->mSignal_NeedsRecalc = true;
        if (all || !changes.Without({dirTrivial, dirLoad, dirMapView}).Empty())
            signal->SetNeedsMOE();
        // A plan may come from another network, with what it had read there.
        if (signal->SPlan() && !changes.Without(kHarmless).Empty())
            signal->SPlan()->mInputsRead = {};
        if (signal->SPlan() && !changes.Empty()) signal->SPlan()->ForgetFileInput();
    }
    if (!changes.Without(kHarmless).Empty()) {
        mNodeChanges.Note(node.mNodeId);
        if (!node.IsSignal()) mResultChanges.Note(node.mNodeId); // it has none, or no more
    }
    node.mNodeCurChanges = {};
}

// Origins and destinations on links with weights.
void TCalcNetwork::CalcODFlows() {
    for (int id = 1; id <= mMaxNodeId; ++id) {
        const TCNode* node = NetNode(id);
        if (!node || !node->IsIntersection()) continue;
        ForEachApproach(*node, [&](TSApproach& approach) {
            if (approach.mAppSourceNodeId == 0 || !approach.bLinkWeights) return;
            if (mNetworkCurChanges.Empty() && !approach.mODFlowsRead.IsOutdated(mNodeChanges))
                return;
            const NodeReader reader(approach.mODFlowsRead, mNodeChanges);
            LookupRecord::Note(id); // itself
            approach.CalcODVolFlows(false);
        });
    }
}

// ---- flows and measures ----

void TCalcNetwork::RecalcFlows() {
    const bool optimising = mNetOptimizationState != ioOff;
    std::vector<TSSignal*> signals;
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (TSSignal* signal = AsSignal(NetNode(id)); signal && signal->SPlan())
            signals.push_back(signal);

    if (!optimising) {
        Host().Status("Recalc Network");
        const bool redo = mNetworkCurChanges.HasAny(kEverything);
        ForEachInParallel(signals, [&](TSSignal& signal) {
            if (signal.SPlan()->mTimePlanNodesIds[1] != signal.mNodeId) return;
            if (!redo && !signal.SPlan()->mInputsRead.IsOutdated(mNodeChanges)) return;
            CalculateNode(signal, [&] { signal.SPlan()->FindInputs(); });
            signal.SPlan()->SetTimePlanNodesNeedToRecalc();
        });
    }
    // Each pass carries the platoons one signal further: what changed reaches the neighbours of
    // those that it had reached.
    const sFlowRecalcs flags =
        mNetOptimizationState == ioIncr ? sFlowRecalcs{frIncOpt, fr35Only} : sFlowRecalcs();
    for (int pass = 1; pass <= kFlowPasses; ++pass) {
        std::vector<TSSignal*> reached;
        for (TSSignal* signal : signals)
            if (signal->mSignal_NeedsRecalc || (pass > 1 && signal->neighborNeedsRecalc()))
                reached.push_back(signal);
        for (TSSignal* signal : reached) signal->mSignal_NeedsRecalc = true;
        ForEachInParallel(reached, [&](TSSignal& signal) {
            CalculateNode(signal, [&] { signal.SetDeparts(flags, pass); });
        });
    }
    for (TSSignal* signal : signals) {
        if (!std::exchange(signal->mSignal_NeedsRecalc, false)) continue;
        signal->SetNeedsMOE();
        mResultChanges.Note(signal->mNodeId);
    }
    for (TSSignal* signal : signals) // such as those that its queues block
        if (!signal->mSignal_NeedsMOE && signal->mMeasuresRead.IsOutdated(mResultChanges))
            signal->SetNeedsMOE();
    if (!optimising) Host().Status("");
}

namespace {

template <typename Action> void ForNodes(const TCNetwork& net, int id, Action action) {
    if (id > kMaxNodeId) ThrowRangeError("node number");
    const int first = id > 0 ? id : 1, last = id > 0 ? id : net.mMaxNodeId;
    for (int i = first; i <= last; ++i)
        if (TSSignal* signal = AsSignal(net.NetNode(i)); signal && signal->SPlan()) action(*signal);
}

} // namespace

void TCalcNetwork::CalcNatCycs(int node) {
    ForNodes(*this, node, [](TSSignal& signal) {
        if (!signal.SPlan()->bNeedsNC) return;
        CalculateNode(signal, [&] { signal.SPlan()->CalcNaturalCyc(); });
        signal.SPlan()->bNeedsNC = false;
    });
}

void TCalcNetwork::CalcNetMOEs(int node) {
    std::vector<TSTimePlan*> plans; // signals that share one average its greens together
    ForNodes(*this, node, [&](TSSignal& signal) {
        const auto cameBefore = [&](int id) {
            const TSSignal* other = id < signal.mNodeId ? AsSignal(NetNode(id)) : nullptr;
            return other && other->mSignal_NeedsMOE;
        };
        if (signal.mSignal_NeedsMOE &&
            (node != 0 || std::ranges::none_of(signal.SPlan()->NodeIds(), cameBefore)))
            plans.push_back(signal.SPlan());
    });
    ForEachInParallel(plans, [&](TSTimePlan& plan) {
        for (TSSignal* signal : plan.Signals()) {
            if (!signal->mSignal_NeedsMOE || (node != 0 && signal->mNodeId != node)) continue;
            const NodeReader reader(signal->mMeasuresRead, mResultChanges);
            CalculateNode(*signal, [&] { signal->CalcNodeMOEs(); });
            signal->mSignal_NeedsMOE = false;
        }
    });
}

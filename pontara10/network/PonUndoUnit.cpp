#include "PonUndoUnit.h"
#include "PonDetectTemplUnit.h"
#include "PonNetworkSUnit.h"

NetworkState::NetworkState(const TCNetwork& net, const MapSettings* settings)
    : block(net), fileDesc(net.FileDesc), altern(net.altern), analyst(net.analyst) {
    backgrounds.Assign(net.mNetBackObjList);
    for (const auto& entry : net.detectTemplates) templates.push_back(*entry);
    if (settings) map = *settings;
}

void NetworkState::RestoreMap(MapSettings* settings) const {
    if (map && settings) settings->CopyLook(*map);
}

void NetworkState::Restore(TCNetwork& net, MapSettings* settings) const {
    const NetworkBlock present = net;
    static_cast<NetworkBlock&>(net) = block;
    net.mMaxNodeId = std::max(present.mMaxNodeId, net.mMaxNodeId);
    // Where the user looks, and at which results, is no edit.
    net.mNetworkScreenPoint = present.mNetworkScreenPoint;
    net.mFeetPer4Points = present.mFeetPer4Points;
    net.mMapNodeInfoType = present.mMapNodeInfoType;
    net.mMapDiagramType = present.mMapDiagramType;
    net.FileDesc = fileDesc;
    net.altern = altern;
    net.analyst = analyst;
    if (net.mNetBackObjList.IsChanged(backgrounds)) net.mNetBackObjList.Assign(backgrounds);
    net.detectTemplates.clear();
    for (const DetectTemplateBlock& entry : templates) {
        std::unique_ptr<TCDetectTemplate> restored(static_cast<TCDetectTemplate*>(net.Make(OT_DETECT_TEMPLATE).release()));
        restored->CreateB(&net, 0, net);
        static_cast<DetectTemplateBlock&>(*restored) = entry;
        net.detectTemplates.push_back(std::move(restored));
    }
    RestoreMap(settings);
}

// ---- one step ----

TUndoTrans::TUndoTrans(TSNetwork& network, const MapSettings* map) : net(network), oldNet(network, map) {}

namespace {

bool Contains(const std::vector<int>& ids, int id) {
    return std::find(ids.begin(), ids.end(), id) != ids.end();
}
void Remove(std::vector<int>& ids, int id) {
    std::erase(ids, id);
}

} // namespace

bool TUndoTrans::HasOldState(int node) const {
    return std::any_of(oldNodes.begin(), oldNodes.end(), [node](const auto& old) { return old->mNodeId == node; });
}

void TUndoTrans::SaveOldState(int id) {
    const TCNode* node = net.NetNode(id);
    if (!node || HasOldState(id)) return; // only the state before the first change counts
    oldNodes.push_back(node->Duplicate(net));
    const TCTimePlan* plan = node->Plan();
    if (plan && std::none_of(oldTimePlans.begin(), oldTimePlans.end(), [id](const auto& old) { return old->iSNodePart(id); }))
        oldTimePlans.push_back(plan->Duplicate(net));
}

void TUndoTrans::RecordNodeEvent(int id, eUndoType type) {
    if (!open) return;
    if (Contains(addedNodes, id)) {
        if (type == utDeleted) Remove(addedNodes, id);
        return;
    }
    switch (type) {
    case utChanged: SaveOldState(id); break;
    case utAdded:
        if (Contains(removedNodes, id))
            Remove(removedNodes, id); // deleted and made again: a changed node
        else
            addedNodes.push_back(id);
        break;
    case utDeleted:
        SaveOldState(id);
        if (!Contains(removedNodes, id)) removedNodes.push_back(id);
    }
}

bool TUndoTrans::FinishUndoRecord() {
    bool changed = !addedNodes.empty() || !removedNodes.empty();
    for (const auto& old : oldNodes) {
        const TCNode* node = net.NetNode(old->mNodeId);
        // The restored node carries what the step changed, so that its recalculation goes as far.
        old->mNodeCurChanges = node ? node->mNodeChangedFlags + node->mNodeCurChanges : ChangeEnumsSet{dirLoad};
        changed = changed || !old->mNodeCurChanges.Empty();
    }
    networkChanges = net.mNetworkCurChanges;
    open = false;
    return changed || !networkChanges.Empty();
}

void TUndoTrans::ApplyUndoRecord(TUndoTrans& reverse, MapSettings* map) {
    if (!networkChanges.Empty()) {
        oldNet.Restore(net, map);
        net.AddToNetworkCurChanges(networkChanges);
    } else {
        oldNet.RestoreMap(map);
    }
    for (const int id : addedNodes) {
        if (!net.NetNode(id)) continue;
        reverse.RecordNodeEvent(id, utDeleted);
        net.TakeNode(id);
        net.AddToNetworkCurChanges(NET_CHANGED_DELETED_NODE);
    }
    for (const auto& old : oldNodes) {
        const int id = old->mNodeId;
        reverse.RecordNodeEvent(id, net.NetNode(id) ? utChanged : utAdded);
        net.TakeNode(id);
        auto restored = old->Duplicate(net);
        restored->mNodeCurChanges = old->mNodeCurChanges;
        if (restored->mNodeCurChanges.Has(dirSetLGs)) { // its legs and its kind are settled already
            restored->mNodeCurChanges -= dirSetLGs;
            restored->mNodeCurChanges += dirLane;
        }
        net.setNode(id, std::move(restored));
        net.Host().NodeReplaced(id);
    }
    for (const auto& old : oldTimePlans) {
        const auto plan = old->Duplicate(net);
        for (const int id : plan->NodeIds()) {
            TCNode* node = net.NetNode(id);
            if (!node || !node->IsSignal()) continue;
            auto& signal = static_cast<TCSignal&>(*node);
            if (signal.Plan()) signal.Plan()->RemoveRef(id);
            signal.SetTimePlan(plan);
        }
    }
    net.mMaxNodeId = oldNet.HighestNode(); // the nodes are those of then
    PairNeighbours();
}

// Legs change their places when an edit ends; the far end of a link knows the place.
void TUndoTrans::PairNeighbours() const {
    for (const auto& old : oldNodes)
        if (const TCNode* node = net.NetNode(old->mNodeId))
            for (int d = 1; d <= 9; ++d)
                if (TCNode* neighbour = net.NetNode(node->GetAdjacentNodeId(d))) neighbour->SetReverseApproachId(old->mNodeId, d);
}

namespace {

void TakeBlock(TBaseClass* object, TBaseClass* from) {
    if (object && from) std::ranges::copy(from->Block(), object->Block().begin());
}

} // namespace

void TUndoTrans::KeepStoredValues() const {
    for (const auto& old : oldNodes) {
        TCNode* node = net.NetNode(old->mNodeId);
        if (!node) continue;
        TakeBlock(node, old.get());
        for (int d = 1; d <= 9; ++d) {
            TakeBlock(node->GetApproach(d), old->GetApproach(d));
            for (int movement = 1; movement <= 6; ++movement) TakeBlock(node->GetLG(d, movement), old->GetLG(d, movement));
        }
    }
    PairNeighbours();
    for (const auto& old : oldTimePlans) {
        TCNode* node = net.NetNode(old->NodeIds().front());
        TCTimePlan* plan = node ? node->Plan() : nullptr;
        if (!plan) continue;
        TakeBlock(plan, old.get());
        for (int phase = 1; phase <= kMaxPhaseId; ++phase) TakeBlock(plan->GetCPhaseObject(phase), old->GetCPhaseObject(phase));
    }
}

// ---- the lists ----

void TUndoManager::BeginUndoRecord() {
    current = std::make_unique<TUndoTrans>(net, map);
}

void TUndoManager::EndUndoRecord() {
    auto ended = std::exchange(current, nullptr);
    if (!ended || !ended->FinishUndoRecord()) return;
    Push(undo, std::move(ended));
    redo.clear();
}

void TUndoManager::IntChanged(int node, eUndoType type) {
    if (current) current->RecordNodeEvent(node, type);
}

void TUndoManager::Push(Steps& steps, std::unique_ptr<TUndoTrans> step) {
    constexpr std::size_t kMostSteps = 100;
    steps.push_front(std::move(step));
    if (steps.size() > kMostSteps) steps.pop_back();
}

void TUndoManager::Perform(Steps& from, Steps& to) {
    if (from.empty()) return;
    NetTrans trans(net, false);
    const auto step = std::move(from.front());
    from.pop_front();
    auto reverse = std::make_unique<TUndoTrans>(net, map);
    step->ApplyUndoRecord(*reverse, map);
    if (reverse->FinishUndoRecord()) Push(to, std::move(reverse));
    performed = step.get();
    trans.end(efInUndo);
    performed = nullptr;
}

void TUndoManager::TakeBack() {
    PerformUndo();
    redo.clear();
}

void TUndoManager::KeepStoredValues() {
    if (performed) performed->KeepStoredValues();
}

void TUndoManager::Clear() {
    undo.clear();
    redo.clear();
}

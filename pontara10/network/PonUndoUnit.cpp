#include "PonUndoUnit.h"
#include "PonDetectTemplUnit.h"
#include "PonNetworkSUnit.h"
#include <algorithm>
#include <utility>

NetworkState::NetworkState(const TCNetwork& net, const MapSettings* settings)
    : block(net), fileDesc(net.FileDesc), altern(net.altern), analyst(net.analyst) {
    backgrounds.Assign(net.mNetBackObjList);
    for (const auto& entry : net.detectTemplates) templates.push_back(*entry);
    if (settings) map = *settings;
}

void NetworkState::RestoreMap(MapSettings* settings) const {
    if (!map || !settings) return;
    settings->CopyLook(*map);
    settings->dirty = true;
}

void NetworkState::Restore(TCNetwork& net, MapSettings* settings) const {
    const NetworkBlock present = net;
    static_cast<NetworkBlock&>(net) = block;
    net.mMaxNodeId = std::max(present.mMaxNodeId, net.mMaxNodeId);
    // Where the user looks is no edit.
    net.mNetworkScreenPoint = present.mNetworkScreenPoint;
    net.mFeetPer4Points = present.mFeetPer4Points;
    net.FileDesc = fileDesc;
    net.altern = altern;
    net.analyst = analyst;
    if (net.mNetBackObjList.IsChanged(backgrounds)) net.mNetBackObjList.Assign(backgrounds);
    net.detectTemplates.clear();
    for (const DetectTemplateBlock& entry : templates) {
        std::unique_ptr<TCDetectTemplate> restored(
            static_cast<TCDetectTemplate*>(net.Make(OT_DETECT_TEMPLATE).release()));
        restored->CreateB(&net, 0, net);
        static_cast<DetectTemplateBlock&>(*restored) = entry;
        net.detectTemplates.push_back(std::move(restored));
    }
    RestoreMap(settings);
}

// ---- one step ----

void TUndoTrans::RecordNode(int id, NodeImage before, ChangeEnumsSet changes) {
    if (!row.moves.empty()) row.before.try_emplace(id, before);
    // The legs, their kinds and the splits are settled in what comes back; what follows from them
    // is not.
    constexpr ChangeEnumsSet kSettled{dirSetLGs, dirSetSplits, dirSetPhases,
                                      dirNewInt, dirLoad,      DIR_READ_KTDF_PHASE};
    if (changes.Empty() || changes.HasAny(kSettled)) changes += {dirLane, dirTiming};
    nodes.push_back({id, std::move(before), changes.Without(kSettled)});
}

void TUndoTrans::ApplyUndoRecord(TCNetwork& net, NetworkImage& image, MapSettings* map) {
    NetworkState now(net, map);
    if (!networkChanges.Empty())
        other.Restore(net, map);
    else
        other.RestoreMap(map);
    net.AddToNetworkCurChanges(networkChanges);
    image.Take(net);
    for (Node& node : nodes) node.other = image.Exchange(node.id, std::move(node.other));
    image.PutBack(net);
    for (TCNode* node : net.Nodes())
        if (node->mNodeCurChanges.Has(dirSetPhases)) { // the order that came back stays
            node->mNodeCurChanges -= dirSetPhases;
            node->mNodeCurChanges += {dirLane, dirTiming};
        }
    for (const Node& node : nodes)
        if (TCNode* restored = net.NetNode(node.id))
            restored->AddToNodeCurrentChanges(node.changes);
        else
            net.AddToNetworkCurChanges(NET_CHANGED_DELETED_NODE);
    std::ranges::reverse(exchanged);
    for (const auto& [one, another] : exchanged) net.NodesExchanged(one, another);
    net.mMaxNodeId = other.HighestNode();
    other = std::move(now);
}

// ---- the lists ----

void TUndoManager::BeginUndoRecord() {
    image.Take(net); // answers to questions are stored as well, and belong to no step
    touched.clear();
    current = std::make_unique<TUndoTrans>(net, map);
}

void TUndoManager::IntChanged(int node) {
    if (!current) return;
    touched.insert(node);
    current->row = {}; // any other edit ends it
}

void TUndoManager::MoveInARow(const NodeMove& move) {
    const bool onlyMoves = current && (touched.empty() || !current->row.moves.empty());
    if (!onlyMoves) return net.MoveAlone(move); // the other edits of this step stay
    MovesInARow row = current->row;
    if (row.moves.empty() && !undo.empty()) row = undo.front()->row;
    if (row.moves.empty() || row.moves.back().node != move.node) row.moves.push_back(move);
    row.moves.back().to = move.to;

    NetworkImage start = image;
    for (const auto& [id, node] : row.before) start.Exchange(id, node);
    for (const int id : start.PutBack(net))
        if (TCNode* node = net.NetNode(id)) node->AddToNodeCurrentChanges({dirLane, dirTiming});
    for (const NodeMove& each : row.moves) net.MoveAlone(each);
    current->row = std::move(row);
}

void TUndoManager::EndUndoRecord() {
    ended = std::exchange(current, nullptr);
    if (ended) ended->FinishUndoRecord(net.mNetworkCurChanges);
}

void TUndoManager::RecordNode(int id) {
    const TCNode* node = net.NetNode(id);
    if (image[id].Shows(node)) return;
    NodeImage before = image.Exchange(id, NodeImage(node, image[id]));
    ended->RecordNode(id, std::move(before),
                      node ? node->mNodeChangedFlags + node->mNodeCurChanges : ChangeEnumsSet());
}

void TUndoManager::Settle(bool anywhere) {
    if (std::exchange(performing, false)) image.PutBack(net);
    if (!ended) return;
    const auto isFlagged = [](const TCNode* node) { return !node->mNodeChangedFlags.Empty(); };
    const bool edited =
        ended->HoldsChange() || !touched.empty() || std::ranges::any_of(net.Nodes(), isFlagged);
    if (anywhere && edited) touched = image.DifferingNodes(net);
    for (const int id : touched) RecordNode(id);
    auto step = std::exchange(ended, nullptr);
    if (!step->HoldsChange()) {
        while (net.mMaxNodeId > step->HighestNode() && !net.NetNode(net.mMaxNodeId))
            --net.mMaxNodeId; // they came and went
        return;
    }
    if (!net.mNetworkChangedFlags.Has(NET_DONT_SET_DIRTY)) net.mNetworkIsChanged = true;
    Push(undo, std::move(step));
    redo.clear();
}

void TUndoManager::Push(Steps& steps, std::unique_ptr<TUndoTrans> step) {
    constexpr std::size_t kMostSteps = 100;
    steps.push_front(std::move(step));
    if (steps.size() > kMostSteps) steps.pop_back();
}

void TUndoManager::Perform(Steps& from, Steps& to) {
    if (from.empty() || current) return; // no step ends while another is being made
    NetTrans trans(net, false);
    Push(to, std::move(from.front()));
    from.pop_front();
    to.front()->ApplyUndoRecord(net, image, map);
    performing = true; // what the recalculation stores anew had not been up to date, and comes back
                       // as it was
    trans.end(efInUndo);
}

void TUndoManager::TakeBack() {
    PerformUndo();
    redo.clear();
}

void TUndoManager::Clear() {
    undo.clear();
    redo.clear();
    image.Drop();
}

#pragma once
#include "NodeImage.h"
#include "PonMapSettings.h"
#include "PonNetworkUnit.h"
#include "PonTimingBlocks.h"
#include <deque>
#include <map>
#include <optional>
#include <set>

class TSNetwork;

// What belongs to a network but to none of its nodes.
class NetworkState {
public:
    NetworkState(const TCNetwork& net, const MapSettings* map);
    void Restore(TCNetwork& net, MapSettings* map) const;
    void RestoreMap(MapSettings* map) const;
    int HighestNode() const { return block.mMaxNodeId; }

private:
    NetworkBlock block;
    std::string fileDesc, altern, analyst;
    SIM_BackObjList backgrounds;
    std::vector<DetectTemplateBlock> templates;
    std::optional<MapSettings> map;
};

struct NodeMove {
    int node;
    PointInfo to;
};

// Moves without another edit between them, and the nodes that they have changed, as these were
// before the first.
struct MovesInARow {
    std::vector<NodeMove> moves;
    std::map<int, NodeImage> before;
};

// One step: what it has replaced in the network. To undo it is to exchange the two, and so is to
// redo it.
class TUndoTrans {
public:
    TUndoTrans(const TCNetwork& net, const MapSettings* map) : other(net, map) {}

    void RecordNode(int id, NodeImage before, ChangeEnumsSet changes);
    void RecordExchange(int one, int other) { exchanged.emplace_back(one, other); }
    void FinishUndoRecord(NetworkChangeEnumsSet changes) { networkChanges = changes; }
    int HighestNode() const { return other.HighestNode(); } // on the other side
    bool HoldsChange() const { return !nodes.empty() || !networkChanges.Empty(); }
    void ApplyUndoRecord(TCNetwork& net, NetworkImage& image, MapSettings* map);

    MovesInARow row; // which this step ends, if it is one of moves alone

private:
    struct Node {
        int id;
        NodeImage other;
        ChangeEnumsSet changes; // what is to be calculated anew
    };
    NetworkState other;
    NetworkChangeEnumsSet networkChanges;
    std::vector<Node> nodes;
    // ids, the latest last; what lies outside the nodes goes by them too
    std::vector<std::pair<int, int>> exchanged;
};

// Up to a hundred steps back and forth. Only the network that the editor shows has them.
//
// The manager holds an image of the network as the last step left it. What differs from it at the
// end of a transaction is the next step, whoever changed it: an edit, or the recalculation that
// followed. So a step goes back to the byte.
class TUndoManager {
public:
    explicit TUndoManager(TSNetwork& network) : net(network) {}

    void BeginUndoRecord();
    void IntChanged(int node); // or will change, come or go
    void NodesExchanged(int one, int other) {
        if (current) current->RecordExchange(one, other);
    }
    // Also makes the moves before it in its row anew, from where the first began: places that an
    // intersection only passes, while its coordinates are typed or corrected, leave nothing behind.
    // At the nodes that the row has changed it also takes back what was stored without a step, as
    // answers to questions are.
    void MoveInARow(const NodeMove& move);
    void EndUndoRecord();       // before the recalculation
    void Settle(bool anywhere); // after it: a step without a change leaves both lists as they were
    bool CanUndo() const { return !undo.empty(); }
    bool CanRedo() const { return !redo.empty(); }
    void PerformUndo() { Perform(undo, redo); }
    void PerformRedo() { Perform(redo, undo); }
    void TakeBack(); // undoes the step that has just ended as if it had never been
    bool IsPerforming() const { return performing; }
    void Clear();

    MapSettings* map = nullptr; // of the drawn network, where there is one

private:
    using Steps = std::deque<std::unique_ptr<TUndoTrans>>; // the latest in front
    void Push(Steps& steps, std::unique_ptr<TUndoTrans> step);
    void Perform(Steps& from, Steps& to);
    void RecordNode(int id);

    TSNetwork& net;
    NetworkImage image;
    std::unique_ptr<TUndoTrans> current, ended;
    std::set<int> touched;
    bool performing = false;
    Steps undo, redo;
};

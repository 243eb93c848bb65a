#pragma once
#include "PonMapSettings.h"
#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"
#include <deque>
#include <optional>

class TSNetwork;

enum eUndoType { utChanged, utAdded, utDeleted };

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

// One step back: the state, before a transaction, of exactly what the transaction touched.
class TUndoTrans {
public:
    TUndoTrans(TSNetwork& net, const MapSettings* map);

    void RecordNodeEvent(int node, eUndoType type);
    bool FinishUndoRecord(); // whether it holds a change
    // Puts the old state back and records into `reverse` what it replaces.
    void ApplyUndoRecord(TUndoTrans& reverse, MapSettings* map);
    // The recalculation that follows fills in stored values as well, some of which had not been up to date: they come back
    // as they were.
    void KeepStoredValues() const;

private:
    bool HasOldState(int node) const;
    void PairNeighbours() const;
    void SaveOldState(int node);

    TSNetwork& net;
    NetworkState oldNet;
    NetworkChangeEnumsSet networkChanges;
    std::vector<int> addedNodes, removedNodes;
    std::vector<std::unique_ptr<TCNode>> oldNodes;
    std::vector<std::shared_ptr<TCTimePlan>> oldTimePlans;
    bool open = true;
};

// Up to a hundred steps back and forth. Only the network that the editor shows has them.
class TUndoManager {
public:
    explicit TUndoManager(TSNetwork& network) : net(network) {}

    void BeginUndoRecord();
    void EndUndoRecord(); // a step without a change leaves both lists as they were
    void IntChanged(int node, eUndoType type);
    bool CanUndo() const { return !undo.empty(); }
    bool CanRedo() const { return !redo.empty(); }
    void PerformUndo() { Perform(undo, redo); }
    void PerformRedo() { Perform(redo, undo); }
    void TakeBack();         // undoes the step that has just ended as if it had never been
    void KeepStoredValues(); // after the recalculation of an undo, before anybody looks
    void Clear();

    MapSettings* map = nullptr; // of the drawn network, where there is one

private:
    using Steps = std::deque<std::unique_ptr<TUndoTrans>>; // the latest in front
    void Push(Steps& steps, std::unique_ptr<TUndoTrans> step);
    void Perform(Steps& from, Steps& to);

    TSNetwork& net;
    std::unique_ptr<TUndoTrans> current;
    const TUndoTrans* performed = nullptr;
    Steps undo, redo;
};

#pragma once
#include "MapDiagrams.h"
#include "PonNetworkTerrain.h"

class TCalcNetwork;

// The roads of an edited network as they are drawn, with the settings of its map. The network owns
// it (TSNetwork::Drawn), and map, analyses, reports and traffic impact share it. It needs no
// window: it notes what each transaction changes and catches up when it is asked.
//
// A node whose values give no drawing is logged and left out, with the links that lead to it, until
// an edit mends it. A drawn node or link lives until the next question after an edit: keep ids, not
// pointers.
class DrawnNetwork {
public:
    explicit DrawnNetwork(TCalcNetwork& network);

    SIM_NetworkTerrain& Terrain(); // with every transaction that has ended
    TNode* Node(int id) { return Terrain().DrawnNode(id); }

    // for its settings, and for those who keep it up to date themselves
    SIM_NetworkTerrain& AsLastDrawn() { return terrain; }
    bool NeedsBuilding() const { return isStale; } // as a whole, which takes a while
    // as a whole: a scene made before shows other nodes
    int TimesBuilt() const { return timesBuilt; }

    void NoteChanges(); // at the end of a transaction, while the change flags stand

private:
    void LoadSettings();
    void TakeTileAnchor();
    bool CatchUp();
    void Build();

    TCalcNetwork& network;
    SIM_NetworkTerrain terrain;
    MapDiagrams diagrams{terrain};
    bool isStale = true, isBehind = false;
    int timesBuilt = 0;
};

#include "DrawnNetwork.h"
#include "PonCalcNetworkUnit.h"

DrawnNetwork::DrawnNetwork(TCalcNetwork& network) : network(network), terrain(network) {
    LoadSettings();
}

void DrawnNetwork::LoadSettings() {
    terrain.LoadMapSettingsFromINI();
    TakeTileAnchor();
}

// The point that ties map tiles to the network travels in the network's own file.
void DrawnNetwork::TakeTileAnchor() {
    if (!network.HasTileAnchor()) return;
    terrain.settings.anchorLatLon = network.saveBingAnchorLatLon;
    terrain.settings.anchorPoint = network.saveBingAnchorPoint;
}

void DrawnNetwork::NoteChanges() {
    const NetworkChangeEnumsSet changes = network.mNetworkChangedFlags;
    if (changes.Has(NET_CHANGED_NEW_OR_OLD)) {
        LoadSettings();
        terrain.ForgetReports();
    }
    if (changes.Has(NET_CHANGED_UNITS)) TakeTileAnchor(); // they moved, or came back
    if (!terrain.leftOut.empty()) isStale = true;
    if (changes.HasAny({NET_CHANGED_NEW_OR_OLD, NET_CHANGED_NET_SETTINGS, NET_CHANGED_UNITS}))
        isStale = true;
    terrain.NoteNodeChanges();
    isBehind = true;
}

SIM_NetworkTerrain& DrawnNetwork::Terrain() {
    if (isStale || (isBehind && !CatchUp())) Build();
    isStale = isBehind = false;
    return terrain;
}

bool DrawnNetwork::CatchUp() {
    isStale = true; // should it break off
    try {
        terrain.MakePartialNetwork();
        return true;
    } catch (const ArithmeticError&) { return false; }
}

void DrawnNetwork::Build() {
    ++timesBuilt;
    terrain.leftOut.clear();
    for (;;) {
        try {
            return terrain.MakeTerrainFromNetwork(false);
        } catch (const UndrawableNodes& problem) {
            for (const int node : problem.nodes) {
                terrain.leftOut.insert(node);
                terrain.ReportUndrawable(node, problem);
            }
        }
    }
}

#pragma once
#include "PonNetworkTerrain.h"
#include <vector>

class TSNetwork;

// Brings the approaches of the editor's drawn network their diagrams and draws them with it.
class MapDiagrams : public ITerrainHooks {
public:
    explicit MapDiagrams(SIM_NetworkTerrain& terrain);
    ~MapDiagrams() override;
    MapDiagrams(const MapDiagrams&) = delete;
    MapDiagrams& operator=(const MapDiagrams&) = delete;

    void PrepareDiagrams(TCNetwork& network) override;
    void DrawVolumeDiagram(TLink& link, SIM_Scene& scene) override;

private:
    void NoteNewType(int type);
    void NoteChangedResults(TSNetwork& network);
    void PlaceDiagram(TLink& link);

    std::shared_ptr<SIM_NetworkTerrain* const> map;
    int drawnType = 0;                  // of the diagrams, as in the network
    std::vector<unsigned> drawnResults; // by node, the age of the results that its diagrams show
};

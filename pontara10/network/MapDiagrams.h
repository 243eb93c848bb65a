#pragma once
#include "PonNetworkTerrain.h"
#include <array>
#include <vector>

class TVolDiagram;

// Brings the approaches of the editor's drawn network their diagrams and draws them with it. Names of streets give way to
// diagrams and to one another: along their link, then to its other side; one that finds no room is left out.
class MapDiagrams : public ITerrainHooks {
public:
    explicit MapDiagrams(SIM_NetworkTerrain& terrain);
    ~MapDiagrams() override;
    MapDiagrams(const MapDiagrams&) = delete;
    MapDiagrams& operator=(const MapDiagrams&) = delete;

    void PrepareDiagrams(TCNetwork& network) override;
    void DrawVolumeDiagram(TLink& link, SIM_Scene& scene) override;
    bool FindRoomForName(TLink& link) override;

private:
    using Box = std::array<PointInfo, 4>;
    void RedrawChangedResults(TCNetwork& network);
    const TVolDiagram* PlaceDiagram(TLink& link); // null where none is shown
    bool LookForRoom(TLink& link) const;
    bool IsFree(const Box& box, const TLink& link) const;

    std::shared_ptr<SIM_NetworkTerrain* const> map;
    std::vector<std::vector<Box>> diagrams, names; // the room that they take, by node
    std::vector<bool> roomChanged;                 // by node, since names were placed last
    std::vector<unsigned> drawnResults;            // by node, the age of the results that its diagrams show
};

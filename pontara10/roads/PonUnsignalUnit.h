#pragma once
#include "PonNodestUnit.h"

class TIntersection : public TNode {
public:
    TIntersection(SIM_NetworkTerrain& terrain, int node, DrawnKind kind)
        : TNode(terrain, node, kind) {}
    void UpdateNode() override;

    bool mAllWaysStop = false; // every approach stops or yields
};

class TUnsig : public TIntersection {
public:
    TUnsig(SIM_NetworkTerrain& terrain, int node, DrawnKind kind = DrawnKind::Unsignalised)
        : TIntersection(terrain, node, kind) {}
    void UpdateNode() override;

    IndexedArray<SIM_UnsigAproachType, 1, 9> mUnsigApproachType{};
};

class TBend : public TNode {
public:
    TBend(SIM_NetworkTerrain& terrain, int node) : TNode(terrain, node, DrawnKind::Bend) {}
};

// A simple polygon, closed by itself, as the triangles that scenes store.
void AddPolygonAsTriangles(SIM_Scene& scene, std::span<const PointInfo> polygon, SceneRef layer,
                           Colour colour = LayerColour);

#pragma once
#include "PonNodestUnit.h"

class TIntersection : public TNode {
public:
    TIntersection(SIM_NetworkTerrain& terrain, int node, DrawnKind kind) : TNode(terrain, node, kind) {}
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

// The smallest gap time and share cleared that vehicles reported for each path of an intersection: a simulation's.
struct PathGaps {
    PathGaps() { Clear(); }
    void Clear();
    void UpdateNodePathTime(int approach, int movement, int gapTime);
    void UpdatePathPercCleared(int approach, int movement, int percent);

    IndexedArray<IndexedArray<int32_t, 1, 6>, 1, 9> mPathPercCleared, mPathVehGapTimes;
};

// A simple polygon, closed by itself, as the triangles that scenes store.
void AddPolygonAsTriangles(SIM_Scene& scene, std::span<const PointInfo> polygon, SceneRef layer, Colour colour = LayerColour);

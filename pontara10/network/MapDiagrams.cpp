#include "MapDiagrams.h"
#include "MapFigures.h"
#include "PonNodestUnit.h"
#include "PonNodeSUnit.h"
#include "PonVolDiagramUnit.h"
#include <algorithm>
#include <utility>

MapDiagrams::MapDiagrams(SIM_NetworkTerrain& terrain)
    : map(std::make_shared<SIM_NetworkTerrain* const>(&terrain)) {
    terrain.hooks = this;
}

MapDiagrams::~MapDiagrams() {
    (*map)->hooks = nullptr;
}

void MapDiagrams::PlaceDiagram(TLink& link) {
    const SIM_NetworkTerrain& terrain = **map;
    auto& approach = static_cast<TSApproach&>(*link.mLinkApproach);
    if (!approach.mApproachVolDiagram)
        approach.mApproachVolDiagram = std::make_unique<TVolDiagram>(approach, map);
    auto& diagram = static_cast<TVolDiagram&>(*approach.mApproachVolDiagram);
    if (!terrain.settings.visible[miArrowDiagrams] || !diagram.IsShown() || !link.GetReverseLink())
        return;
    bool reversed = false;
    diagram.SetVolDiagramPosition(link.FindVolDiagramLineInfo(-1, reversed),
                                  approach.mVolDiagramSwitchPosition);
    if (link.mBuiltOutgoingRTIsland)
        diagram.mVolDiagramSetBackDr = link.mLinkExitToNode - link.mDownRTIToNodeDist;
    else if (approach.Node().IsUnsig() && approach.mApproachUnsigType != UNSIGNAL_FREE)
        diagram.mVolDiagramSetBackDr = -2 * terrain.Sizes().TurnCurveSize; // beside the sign
}

void MapDiagrams::NoteNewType(int type) {
    if (std::exchange(drawnType, type) == type) return;
    for (const auto& node : (*map)->mNodes)
        if (node) node->mNeedsNewDiagrams = true;
}

// Platoons carry an edit far beyond the nodes that it touches.
void MapDiagrams::NoteChangedResults(TSNetwork& network) {
    IMapFigures* figures = network.Figures();
    if (figures) figures->PrepareDiagrams(network);
    drawnResults.resize(static_cast<std::size_t>(network.mMaxNodeId) + 1);
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        TCNode* stored = network.NetNode(id);
        TNode* node = (*map)->DrawnNode(id);
        if (!stored || !node) continue;
        const TSSignal* signal =
            IsEditionDiagram(network.mMapDiagramType) ? nullptr : AsSignal(stored);
        unsigned age = 0;
        if (signal)
            age = signal->mSignal_ResultsAge;
        else if (figures)
            age = figures->Age(*stored);
        if (std::exchange(drawnResults[static_cast<std::size_t>(id)], age) != age)
            node->mNeedsNewDiagrams = true;
    }
}

void MapDiagrams::PrepareDiagrams(TCNetwork& network) {
    const int type = network.mMapDiagramType;
    NoteNewType(type);
    if (type == ttVC || type == ttDelay || type == ttLOS) network.CalcNetMOEs(0);
    if (type != ttNone && type != ttVolumes && type != ttLanes && type != ttSpeed)
        NoteChangedResults(static_cast<TSNetwork&>(network));
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TNode* node = (*map)->DrawnNode(id);
        if (!node || !(node->mNeedsRedrawing || node->mNeedsNewDiagrams)) continue;
        for (const auto& link : node->mNodeLinks) try {
                if (link) PlaceDiagram(*link);
            } catch (const ArithmeticError& problem) { (*map)->ReportUndrawable(id, problem); }
    }
}

void MapDiagrams::DrawVolumeDiagram(TLink& link, SIM_Scene& scene) {
    const SIM_NetworkTerrain& terrain = **map;
    if (!terrain.settings.visible[miArrowDiagrams]) return;
    const auto draw = [&] {
        static_cast<const TVolDiagram&>(
            *static_cast<TSApproach&>(*link.mLinkApproach).mApproachVolDiagram)
            .DrawVolDiagram(scene, terrain.mLayers[miArrowDiagrams],
                            terrain.settings.visible[miBackground], terrain.mLayers[miBackground],
                            terrain.mDiagramTextStyle);
    };
    if (auto* parted = dynamic_cast<PartedScene*>(&scene))
        parted->DrawInset(link.mLinkApproachId, draw);
    else
        draw();
}

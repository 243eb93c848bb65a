#include "MapDiagrams.h"
#include "PonNodestUnit.h"
#include "PonNodeSUnit.h"
#include "PonVolDiagramUnit.h"
#include <algorithm>
#include <utility>

MapDiagrams::MapDiagrams(SIM_NetworkTerrain& terrain) : map(std::make_shared<SIM_NetworkTerrain* const>(&terrain)) {
    terrain.hooks = this;
}

MapDiagrams::~MapDiagrams() {
    (*map)->hooks = nullptr;
}

// ---- diagrams ----

const TVolDiagram* MapDiagrams::PlaceDiagram(TLink& link) {
    const SIM_NetworkTerrain& terrain = **map;
    auto& approach = static_cast<TSApproach&>(*link.mLinkApproach);
    if (!approach.mApproachVolDiagram) approach.mApproachVolDiagram = std::make_unique<TVolDiagram>(approach, map);
    auto& diagram = static_cast<TVolDiagram&>(*approach.mApproachVolDiagram);
    if (!terrain.settings.visible[miArrowDiagrams] || !diagram.IsShown() || !link.GetReverseLink()) return nullptr;
    bool reversed = false;
    diagram.SetVolDiagramPosition(link.FindVolDiagramLineInfo(-1, reversed), approach.mVolDiagramSwitchPosition);
    if (link.mBuiltOutgoingRTIsland)
        diagram.mVolDiagramSetBackDr = link.mLinkExitToNode - link.mDownRTIToNodeDist;
    else if (approach.Node().IsUnsig() && approach.mApproachUnsigType != UNSIGNAL_FREE)
        diagram.mVolDiagramSetBackDr = -2 * terrain.Sizes().TurnCurveSize; // the sign stands beside the stop bar
    return &diagram;
}

// Platoons carry an edit far beyond the nodes that it touches.
void MapDiagrams::RedrawChangedResults(TCNetwork& network) {
    drawnResults.resize(diagrams.size());
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TSSignal* signal = AsSignal(network.NetNode(id));
        TNode* node = (*map)->DrawnNode(id);
        if (!signal || !node) continue;
        unsigned& drawn = drawnResults[static_cast<std::size_t>(id)];
        if (std::exchange(drawn, signal->mSignal_ResultsAge) != signal->mSignal_ResultsAge) node->mNeedsRedrawing = true;
    }
}

void MapDiagrams::PrepareDiagrams(TCNetwork& network) {
    const int type = network.mMapDiagramType;
    diagrams.resize(static_cast<std::size_t>(network.mMaxNodeId) + 1);
    if (type == ttVC || type == ttDelay || type == ttLOS) network.CalcNetMOEs(0);
    if (type != ttNone && type != ttVolumes && type != ttLanes && type != ttSpeed) RedrawChangedResults(network);
    names.resize(diagrams.size());
    for (auto& boxes : names) boxes.clear();
    roomChanged.assign(diagrams.size(), true);
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TNode* node = (*map)->DrawnNode(id);
        auto& boxes = diagrams[static_cast<std::size_t>(id)];
        if (node && !node->mNeedsRedrawing) {
            roomChanged[static_cast<std::size_t>(id)] = false;
            continue;
        }
        boxes.clear();
        if (!node) continue;
        for (const auto& link : node->mNodeLinks)
            if (const TVolDiagram* diagram = link ? PlaceDiagram(*link) : nullptr)
                boxes.push_back(diagram->GetVolDiagramPolygon(diagram->mVolDiagramLineInfo, diagram->mVolDiagramOffsetDr));
    }
}

void MapDiagrams::DrawVolumeDiagram(TLink& link, SIM_Scene& scene) {
    const SIM_NetworkTerrain& terrain = **map;
    if (!terrain.settings.visible[miArrowDiagrams]) return;
    static_cast<const TVolDiagram&>(*static_cast<TSApproach&>(*link.mLinkApproach).mApproachVolDiagram)
        .DrawVolDiagram(scene, terrain.mLayers[miArrowDiagrams], terrain.settings.visible[miBackground],
                        terrain.mLayers[miBackground], terrain.mDiagramTextStyle);
}

// ---- names ----

namespace {

// Convex figures are apart when a side of one of them has the whole other one beyond it.
bool HasOtherBeyondASide(const std::array<PointInfo, 4>& box, const std::array<PointInfo, 4>& other) {
    const auto side = [](const PointInfo& a, const PointInfo& b, const PointInfo& p) {
        return (double(b.x) - a.x) * (double(p.y) - a.y) - (double(b.y) - a.y) * (double(p.x) - a.x);
    };
    for (std::size_t i = 0; i < 4; ++i) {
        const PointInfo &a = box[i], &b = box[(i + 1) % 4];
        const double inside = side(a, b, box[(i + 2) % 4]);
        if (std::ranges::all_of(other, [&](const PointInfo& p) { return side(a, b, p) * inside <= 0; })) return true;
    }
    return false;
}

bool Overlap(const std::array<PointInfo, 4>& a, const std::array<PointInfo, 4>& b) {
    return !HasOtherBeyondASide(a, b) && !HasOtherBeyondASide(b, a);
}

} // namespace

bool MapDiagrams::IsFree(const Box& box, const TLink& link) const {
    for (const int node : {link.mLinkNodeId, link.mLinkApproach->mAppSourceNodeId})
        for (const auto* taken : {&diagrams, &names})
            for (const Box& other : (*taken)[static_cast<std::size_t>(node)])
                if (Overlap(box, other)) return false;
    return true;
}

// A name stays where it was unless something has changed at an end of its street.
bool MapDiagrams::FindRoomForName(TLink& link) {
    const auto ends = {static_cast<std::size_t>(link.mLinkNodeId),
                       static_cast<std::size_t>(link.mLinkApproach->mAppSourceNodeId)};
    bool hasRoom = link.mNameHasRoom;
    if (std::ranges::any_of(ends, [this](std::size_t node) { return roomChanged[node]; })) {
        const Box before = link.mNameBox;
        hasRoom = LookForRoom(link);
        if (hasRoom != link.mNameHasRoom || link.mNameBox != before)
            for (const std::size_t node : ends) roomChanged[node] = true;
    }
    if (hasRoom)
        for (const std::size_t node : ends) names[node].push_back(link.mNameBox);
    return hasRoom;
}

bool MapDiagrams::LookForRoom(TLink& link) const {
    constexpr double kSteps[] = {0, -0.06, 0.06, -0.12, 0.12, -0.18, 0.18, -0.24, 0.24};
    link.mNameMove = {};
    TLink::NamePlace place;
    if (!link.FindNameCoords(-1, place)) return false;
    const bool placedByUser = link.mLinkApproach->mStreetNameRelStation != 0 || link.mLinkApproach->mStreetNameOverLink;
    const auto take = [&] {
        link.mNameBox = place.box;
        return true;
    };
    if (placedByUser) return take();
    // A name that has to move still ends before the street does; between two intersections every name does.
    const int length = LineBetween(place.box[0], place.box[3]).length;
    const double roomAlong = 0.5 - 0.5 * length / std::max(link.mLinkLength, 1);
    if (link.mOwnerTObject->IsIntersection() && link.UpstreamNode()->IsIntersection() && length > link.mLinkLength) return false;
    for (const bool across : {false, true})
        for (const double along : kSteps) {
            if (along != 0 && std::abs(along) > roomAlong) continue;
            link.mNameMove = {along, across};
            link.FindNameCoords(-1, place);
            if (IsFree(place.box, link)) return take();
        }
    link.mNameMove = {};
    return false;
}

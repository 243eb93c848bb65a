#include "PonNetworkTerrain.h"
#include "PonCircleUnit.h"
#include "PonSignalUnit.h"
#include "PonVirtualControllerUnit.h"
#include <ranges>

SIM_NetworkTerrain::SIM_NetworkTerrain(TCNetwork& network)
    : settings(network.mIsMetric), adjust(network.MetricCoeff()),
      influenceCircle(network.mIsMetric ? 6000 : 2000), mNetwork(&network) {}

SIM_NetworkTerrain::~SIM_NetworkTerrain() = default;

// A step that fails is still taken for all other nodes, so that one build finds all who fail at it.
template <typename Ids, typename Step> static void ForEachId(const Ids& ids, Step step) {
    std::vector<int> failed;
    std::string why;
    for (const int id : ids) {
        try {
            step(id);
        } catch (const ArithmeticError& problem) {
            failed.push_back(id);
            why = problem.Message;
        }
    }
    if (!failed.empty()) throw UndrawableNodes(why, std::move(failed));
}

template <typename Step> void SIM_NetworkTerrain::ForEachStored(Step step) const {
    ForEachId(std::views::iota(1, mNetwork->mMaxNodeId + 1), [&](int id) {
        if (TCNode* node = mNetwork->NetNode(id)) step(*node);
    });
}

template <typename Step> void SIM_NetworkTerrain::ForEachDrawn(Step step) const {
    ForEachStored([&](const TCNode& stored) {
        if (TNode* node = mNodes[stored.mNodeId].get()) step(*node);
    });
}

template <typename Step>
void SIM_NetworkTerrain::ForDrawn(const std::vector<int>& ids, Step step) const {
    ForEachId(ids, [&](int id) { step(*mNodes[id]); });
}

void SIM_NetworkTerrain::ReportUndrawable(int node, const std::exception& problem) {
    if (mReported.insert(node).second)
        mNetwork->Host().Log("Map", "Node #" + std::to_string(node) +
                                        " could not be drawn: " + problem.what());
}

namespace {

DrawnKind KindOf(const TCNode& node) {
    if (!node.IsIntersectionOrBend()) return DrawnKind::Plain;
    if (node.IsBend()) return DrawnKind::Bend;
    if (node.IsSignal()) return DrawnKind::Signalised;
    return node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE ? DrawnKind::Circle
                                                         : DrawnKind::Unsignalised;
}

} // namespace

std::unique_ptr<TNode> SIM_NetworkTerrain::MakeDrawnNode(const TCNode& node) {
    const int id = node.mNodeId;
    std::unique_ptr<TNode> drawn;
    switch (KindOf(node)) {
    case DrawnKind::Plain: drawn = std::make_unique<TNode>(*this, id); break;
    case DrawnKind::Bend: drawn = std::make_unique<TBend>(*this, id); break;
    case DrawnKind::Signalised: drawn = std::make_unique<TSignalized>(*this, id); break;
    case DrawnKind::Circle: drawn = std::make_unique<TCircle>(*this, id); break;
    case DrawnKind::Unsignalised: drawn = std::make_unique<TUnsig>(*this, id); break;
    }
    drawn->UpdateNode();
    return drawn;
}

// Before anything is drawn: streets without a control take their lanes from the next intersection.
static void FitBays(const TCNode* node) {
    for (int d = 1; node && d <= 9; ++d)
        if (TCApproach* approach = node->GetApproach(d)) approach->FitBaysIntoLanes();
}

void SIM_NetworkTerrain::MakeTerrainFromNetwork(bool checkErrors) {
    errorCheck = checkErrors;
    KeepHeadData(true);
    for (auto& node : mNodes) node.reset();
    mNotedChanges.clear();
    mNetworkTime = 0;
    adjust = mNetwork->MetricCoeff();
    influenceCircle = NetIsMetric() ? 6000 : 2000;
    mElevationsList.Clear();
    bool changed = false;
    mElevationsList.AddIntegerValueToSortedList(kNoElevation, changed);
    for (TCNode* node : mNetwork->Nodes()) FitBays(node);
    ForEachStored([this](const TCNode& node) {
        if (!leftOut.contains(node.mNodeId)) mNodes[node.mNodeId] = MakeDrawnNode(node);
    });

    FindLowest();
    ForEachDrawn([](TNode& node) { node.AddElevation(); });
    ForEachDrawn([](TNode& node) { node.SetMedian2(true); });
    ForEachDrawn([](TNode& node) { node.SetMedian3(); });
    ForEachDrawn([](TNode& node) { node.CalcAnglePoints(); });
    ForEachDrawn([](TNode& node) { node.SetCrosswalk(true); });
    ForEachDrawn([](TNode& node) { node.MakeLanePaths(true); });
    ForEachDrawn([](TNode& node) { node.CheckRTIslands(); });
    ForEachDrawn([](TNode& node) {
        node.CalcCurves(true);
        node.CalcOutlinePts(true);
    });
    ForEachDrawn([](TNode& node) {
        if (node.kind == DrawnKind::Signalised)
            static_cast<TSignalized&>(node).UpdateNodeSignalsBoxes();
    });
    formerHeadData.clear();
}

namespace {

const TSignalController* VirtualControllerOf(const TNode& node) {
    if (node.kind != DrawnKind::Signalised) return nullptr;
    const auto& signal = static_cast<const TSignalized&>(node);
    const VirtualControllerHeads* heads = signal.VirtualHeads();
    return heads && heads->mVirtualControllerNodeId == node.mNodeId ? signal.mSignalController.get()
                                                                    : nullptr;
}

} // namespace

// Entries stand only in the controller until the network is saved. In a network that was loaded
// anew every plan is another.
void SIM_NetworkTerrain::KeepHeadData(bool samePlans) {
    for (const auto& node : mNodes) {
        const TSignalController* controller = node ? VirtualControllerOf(*node) : nullptr;
        const TCNode* stored = controller ? mNetwork->NetNode(node->mNodeId) : nullptr;
        if (stored &&
            (!samePlans || controller->mControllerTimePlan.lock() == stored->GetTimePlan()))
            formerHeadData[node->mNodeId] = controller->mVirtualHeads->mVirtualControllerData;
    }
}

void SIM_NetworkTerrain::WriteVirtualControllers(const std::filesystem::path& network) const {
    ForEachDrawn([&](const TNode& node) {
        const TSignalController* controller = VirtualControllerOf(node);
        const std::string problem =
            controller ? controller->mVirtualHeads->WriteVirtualController(network) : "";
        if (!problem.empty())
            mNetwork->Host().Warn("The signal heads of node " + std::to_string(node.mNodeId) +
                                  " could not be saved. " + problem);
    });
}

namespace {

constexpr ChangeEnumsSet kReshapes{dirVol,    dirLane, dirExtFlow, dirSetPhases,
                                   dirNewInt, dirLoad, dirSetLGs};

// Where nothing is controlled, a street has the lanes that reach it, by however many bends they
// come.
bool HasOtherLanes(const TNode& drawn, const TCNode& node) {
    for (int d = 1; d <= 9 && !node.IsIntersection(); ++d)
        if (const TLink* link = drawn.GetLink(d);
            link && link->mLinkMainLanesNumber != node.GetLinkMainLanesNumber(d, false))
            return true;
    return false;
}

// Only a virtual controller has signal heads of its own.
bool HasOtherController(const TNode& drawn, const TCNode& node) {
    if (drawn.kind != DrawnKind::Signalised || !node.Plan()) return false;
    const bool isVirtual = node.Plan()->mTimePlanControlType == NTCIP_CONTROLLER_TYPE;
    return isVirtual != (static_cast<const TSignalized&>(drawn).VirtualHeads() != nullptr);
}

// Nodes whose drawing a transaction's changes touch: their own, their neighbours', and those that
// share a plan with them.
std::vector<bool> NodesToRedraw(const TCNetwork& network, const SIM_NetworkTerrain& terrain,
                                const std::vector<ChangeEnumsSet>& changes) {
    std::vector<bool> redraw(static_cast<std::size_t>(network.mMaxNodeId) + 1);
    std::vector<const TCTimePlan*> plans;
    std::vector<bool> reshapedNodes(redraw.size());
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TCNode* node = network.NetNode(id);
        const TNode* drawn = terrain.DrawnNode(id);
        reshapedNodes[static_cast<std::size_t>(id)] =
            node && (changes[static_cast<std::size_t>(id)].HasAny(kReshapes) || !drawn ||
                     drawn->kind != KindOf(*node) || HasOtherLanes(*drawn, *node) ||
                     HasOtherController(*drawn, *node));
    }
    const auto reshaped = [&](int id) {
        return id >= 1 && id <= network.mMaxNodeId && reshapedNodes[static_cast<std::size_t>(id)];
    };
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TCNode* node = network.NetNode(id);
        if (!node) continue;
        bool touched = reshaped(id);
        for (int d = 1; d <= 9 && !touched; ++d) touched = reshaped(node->GetAdjacentNodeId(d));
        if (touched && node->Plan() && node->Plan()->mTimePlanNodeNumber > 1)
            plans.push_back(node->Plan());
        redraw[static_cast<std::size_t>(id)] = touched;
    }
    for (const TCTimePlan* plan : plans)
        for (const int id : plan->NodeIds()) redraw[static_cast<std::size_t>(id)] = true;
    return redraw;
}

} // namespace

void SIM_NetworkTerrain::NoteNodeChanges() {
    mNotedChanges.resize(static_cast<std::size_t>(mNetwork->mMaxNodeId) + 1);
    for (int id = 1; id <= mNetwork->mMaxNodeId; ++id)
        if (const TCNode* node = mNetwork->NetNode(id))
            mNotedChanges[static_cast<std::size_t>(id)] += node->mNodeChangedFlags;
}

void SIM_NetworkTerrain::MakePartialNetwork() {
    NoteNodeChanges();
    errorCheck = false;
    KeepHeadData(false);
    const int last = mNetwork->mMaxNodeId;
    for (int id = 1; id <= last; ++id)
        if (!mNotedChanges[static_cast<std::size_t>(id)].Empty()) FitBays(mNetwork->NetNode(id));
    for (int id = 1; id <= kMaxNodeId; ++id)
        if (mNodes[id] && !mNetwork->NetNode(id)) mNodes[id].reset();
    const std::vector<bool> redraw = NodesToRedraw(*mNetwork, *this, mNotedChanges);
    for (int id = 1; id <= last; ++id) {
        TCNode* node = mNetwork->NetNode(id);
        if (!node) continue;
        const bool dirty = redraw[static_cast<std::size_t>(id)];
        if (dirty) mNodes[id] = MakeDrawnNode(*node);
        mNodes[id]->bDirty = dirty;
    }
    ForEachDrawn([](TNode& node) { node.UpdateReferences(); });
    FindLowest();
    UpdateElevations();
    const std::vector<int> touched = SpreadOverStreets();
    ForDrawn(touched, [](TNode& node) {
        if (node.bDirty) node.SetMedian3();
    });
    ForDrawn(touched, [](TNode& node) {
        if (node.bDirty) node.CalcAnglePoints();
    });
    ForDrawn(touched, [](TNode& node) { node.SetCrosswalk(false); });
    ForDrawn(touched, [](TNode& node) { node.MakeLanePaths(false); });
    ForDrawn(touched, [](TNode& node) { node.CheckRTIslands(); });
    ForDrawn(touched, [](TNode& node) { node.CalcCurves(false); });
    ForDrawn(touched, [](TNode& node) { node.CalcOutlinePts(false); });
    MarkForRedrawing();
    mNotedChanges.clear();
    ForEachDrawn([](TNode& node) {
        if (!node.mNeedsRedrawing) return;
        for (const auto& approach : node.mTCNode->mApproachs)
            if (approach) approach->UpdateSourceNodeAppReceivingLanes();
    });
    ForDrawn(touched, [](TNode& node) { // lanes lead to the heads, so a neighbour's shape counts
        if (node.kind == DrawnKind::Signalised)
            static_cast<TSignalized&>(node).UpdateNodeSignalsBoxes();
    });
    formerHeadData.clear();
}

// A street that moves away from below another one, or under it, changes the height at which that
// one is drawn.
void SIM_NetworkTerrain::UpdateElevations() {
    for (int id = 1; id <= mNetwork->mMaxNodeId; ++id) {
        if (!mNodes[id]) continue;
        const auto before = mNodes[id]->DrawnHeights();
        mNodes[id]->AddElevation();
        if (!mNodes[id]->bDirty && mNodes[id]->DrawnHeights() != before) Redraw(id);
    }
}

void SIM_NetworkTerrain::Redraw(int id) {
    mNodes[id] = MakeDrawnNode(*mNetwork->NetNode(id));
    mNodes[id]->bDirty = true;
    mNodes[id]->AddElevation();
}

// The lanes of one end shift the whole street, so that the corners at its other end are others.
std::vector<int> SIM_NetworkTerrain::SpreadOverStreets() {
    std::vector<int> touched, shifted;
    do {
        touched.clear();
        shifted.clear();
        ForEachDrawn([&touched](const TNode& node) {
            if (node.IsTouched()) touched.push_back(node.mNodeId);
        });
        ForDrawn(touched, [](TNode& node) { node.SetMedian2(false); });
        ForDrawn(touched, [&shifted](TNode& node) {
            if (!node.bDirty && node.StreetsHaveShifted()) shifted.push_back(node.mNodeId);
        });
        for (const int id : shifted) Redraw(id);
    } while (!shifted.empty());
    return touched;
}

// Corners and lane paths of a node reach into the drawing of its neighbours' neighbours.
void SIM_NetworkTerrain::MarkForRedrawing() {
    std::vector<TNode*> edge;
    const auto mark = [&edge](TNode& node) {
        node.mNeedsRedrawing = true;
        edge.push_back(&node);
    };
    ForEachDrawn([&](TNode& node) {
        if (node.bDirty ||
            !mNotedChanges[static_cast<std::size_t>(node.mNodeId)].Without(dirTrivial).Empty())
            mark(node);
    });
    for (int ring = 0; ring < 2; ++ring)
        for (const TNode* node : std::exchange(edge, {}))
            for (int d = 1; d <= 9; ++d)
                if (TNode* adjacent = DrawnNode(node->mTCNode->GetAdjacentNodeId(d)))
                    mark(*adjacent);
}

void SIM_NetworkTerrain::UpdateReferences(int node) {
    if (TNode* drawn = DrawnNode(node)) drawn->UpdateReferences();
}

void SIM_NetworkTerrain::UpdateNodesToNetworkTime() {
    ForEachDrawn([this](TNode& node) { node.SetNodeTime(mNetworkTime); });
}

// ---- scenes ----

void SIM_NetworkTerrain::SetupLayers(SIM_Scene& scene, bool print) {
    adjust = mNetwork->MetricCoeff();
    const auto& colours = settings.colours[print ? 1 : 0];
    for (int item = 0; item < miCount; ++item) {
        const bool shown = item == miBackground || settings.visible[item];
        mLayers[item] =
            scene.CreateAddLayer(std::to_string(item), shown ? colours[item] : NoColour);
    }
    mStreetNameTextStyle = scene.CreateAddStyle("Names", 40, "Arial", false, false);
    mDiagramTextStyle = scene.CreateAddStyle("Names", 0, "Arial Narrow", false, false);
}

// Those that SetupLayers made in the scene
void SIM_NetworkTerrain::FindLayers(const SIM_Scene& scene) {
    SIM_ListItem* layer = scene.FirstLayer();
    for (SceneRef& found : mLayers) {
        found = layer;
        layer = layer->GetNext();
    }
    mStreetNameTextStyle = scene.FirstStyle();
    mDiagramTextStyle = scene.FirstStyle()->GetNext();
}

void SIM_NetworkTerrain::ClearLayers() {
    mLayers.fill({});
    mStreetNameTextStyle = mDiagramTextStyle = {};
}

void SIM_NetworkTerrain::MakeNetworkScene(SIM_Scene& scene, bool print) {
    SetupLayers(scene, print);
    if (!print)
        ForEachDrawn([](TNode& node) {
            node.mNeedsRedrawing = true;
        }); // on paper diagrams stay where the screen has them
    if (hooks) hooks->PrepareDiagrams(*mNetwork);
    for (const int elevation : mElevationsList)
        MakeNetworkSceneAtElevation(scene, elevation, print);
    MarkLeftOut(scene);
    ClearLayers();
    NoteSceneCentre(scene);
}

void SIM_NetworkTerrain::UpdateNetworkScene(PartedScene& scene) {
    constexpr int kMarks = 0; // the part of what was left out
    if (scene.FirstLayer()) {
        FindLayers(scene);
        SetFarLayers(scene, false);
    } else {
        SetupLayers(scene, false);
        ForEachDrawn([](TNode& node) { node.mNeedsRedrawing = true; });
    }
    if (hooks) hooks->PrepareDiagrams(*mNetwork);
    scene.RemoveParts([this](int node) { return node != kMarks && !DrawnNode(node); });
    RedrawDiagrams(scene);
    for (const int elevation : mElevationsList)
        for (const bool back : {true, false})
            if (!back || HasSurfaces(false))
                ForEachDrawn([&](TNode& node) {
                    if (node.mNeedsRedrawing)
                        scene.DrawPart({elevation, !back, node.mNodeId},
                                       [&] { DrawNode(node, scene, back, elevation); });
                });
    ForEachDrawn([](TNode& node) { node.mNeedsRedrawing = node.mNeedsNewDiagrams = false; });
    if (!leftOut.empty()) scene.DrawPart({kNoElevation, true, kMarks}, [&] { MarkLeftOut(scene); });
    ClearLayers();
    NoteSceneCentre(scene);
}

// Where the whole network gets others, the former ones release their memory.
void SIM_NetworkTerrain::RedrawDiagrams(PartedScene& scene) {
    bool all = true;
    ForEachDrawn([&](const TNode& node) { all &= node.mNeedsRedrawing || node.mNeedsNewDiagrams; });
    if (all) scene.ClearInsets();
    ForEachDrawn([&](const TNode& node) {
        if (node.mNeedsRedrawing || !node.mNeedsNewDiagrams) return;
        for (const auto& link : node.mNodeLinks) try {
                if (link && link->GetReverseLink())
                    scene.RedrawInset({link->mLinkElevation, true, node.mNodeId},
                                      [&] { hooks->DrawVolumeDiagram(*link, scene); });
            } catch (const ArithmeticError& problem) { ReportUndrawable(node.mNodeId, problem); }
    });
}

void SIM_NetworkTerrain::DrawNode(TNode& node, SIM_Scene& scene, bool back, int elevation) {
    try {
        node.AddNodeToScene(scene, back, elevation);
    } catch (const ArithmeticError& problem) { ReportUndrawable(node.mNodeId, problem); }
}

// A red square on bare lines: enough to find the node, select it and mend it.
void SIM_NetworkTerrain::MarkLeftOut(SIM_Scene& scene) const {
    constexpr Colour kRed = 0x3030D0;
    const auto place = [](const TCNode& node) {
        const auto drawn = [](int value) {
            return std::clamp(value, -kWorldLimit, kWorldLimit) * 10;
        };
        return PointInfo{drawn(node.mCNodePoint.x), drawn(node.mCNodePoint.y), 0};
    };
    const int r = 300 * adjust;
    for (const int id : leftOut) {
        const TCNode* node = mNetwork->NetNode(id);
        if (!node) continue;
        const PointInfo at = place(*node);
        for (int d = 1; d <= 9; ++d)
            if (const TCNode* neighbour = mNetwork->NetNode(node->GetAdjacentNodeId(d)))
                scene.AddLine(mLayers[miTraveledWay], kRed, 0, at, place(*neighbour));
        const std::array<PointInfo, 4> square{{{at.x - r, at.y - r},
                                               {at.x + r, at.y - r},
                                               {at.x + r, at.y + r},
                                               {at.x - r, at.y + r}}};
        scene.AddPolygon(mLayers[miTraveledWay], kRed, square, 4);
    }
}

void SIM_NetworkTerrain::NoteSceneCentre(const SIM_Scene& scene) {
    RectInfo extent;
    if (scene.FindSceneExtent(extent))
        mNetwork->mSceneCenter = {extent.L / 2 + extent.r / 2, extent.b / 2 + extent.t / 2,
                                  mNetwork->mSceneCenter.z};
}

void SIM_NetworkTerrain::MakeNetworkSceneAtElevation(SIM_Scene& scene, int elevation, bool print) {
    if (HasSurfaces(print))
        ForEachDrawn([&](TNode& node) { DrawNode(node, scene, true, elevation); });
    ForEachDrawn([&](TNode& node) { DrawNode(node, scene, false, elevation); });
}

bool SIM_NetworkTerrain::HasSurfaces(bool print) const {
    const auto& colours = settings.colours[print ? 1 : 0];
    return colours[miBackground] != colours[miTraveledWay] || settings.bitmapVisible;
}

void SIM_NetworkTerrain::SetFarLayers(SIM_Scene& scene, bool far) const {
    for (const eMapItem item :
         {miLaneDividers, miCurbLine, miCenterLine, miStopBars, miLaneMarkings, miIntersectionPaths,
          miDetectors, miSignalPoles, miSignalHeads, miArrowDiagrams})
        scene.GetLayer(std::to_string(item))->mLayerIsHidden = far || !settings.visible[item];
}

// ---- queries ----

// Most networks are flat: what is as low as anything else passes over nothing.
void SIM_NetworkTerrain::FindLowest() {
    mLowest = std::numeric_limits<int32_t>::max();
    ForEachDrawn([this](const TNode& node) {
        mLowest = std::min(mLowest, node.mNodePoint.z);
        for (const auto& link : node.mNodeLinks)
            if (link) mLowest = std::min(mLowest, link->zCoord);
    });
}

bool SIM_NetworkTerrain::checkBoundingRect(const RectInfo& rect, int node1, int node2,
                                           int elevation) const {
    if (elevation <= mLowest) return false;
    for (int id = 1; id <= mNetwork->mMaxNodeId; ++id) {
        const TNode* node = mNodes[id].get();
        if (!node) continue;
        if (id != node1 && id != node2 && node->mNodePoint.z < elevation &&
            RectsOverlap(rect, node->boundingRect))
            return true;
        for (const auto& link : node->mNodeLinks) {
            if (!link || link->zCoord >= elevation || !RectsOverlap(rect, link->boundingRect))
                continue;
            const bool ownLink =
                node2 == 0 && (id == node1 || link->mLinkApproach->mAppSourceNodeId == node1);
            if (!ownLink) return true;
        }
    }
    return false;
}

bool SIM_NetworkTerrain::PointOnDetector(const PointInfo& point, DetectorHit& hit) const {
    for (int id = 1; id <= mNetwork->mMaxNodeId; ++id) {
        const TNode* node = mNodes[id].get();
        if (!node || node->kind != DrawnKind::Signalised) continue;
        for (int d = 1; d <= 9; ++d)
            if (const TLink* link = node->GetLink(d);
                link && link->PointOnDetector(point, hit.movement, hit.lane, hit.detector)) {
                hit.node = id;
                hit.approach = d;
                return true;
            }
    }
    return false;
}

bool SIM_NetworkTerrain::PointOnSignal(const PointInfo& point, int& node, int& approach) const {
    for (int id = 1; id <= mNetwork->mMaxNodeId; ++id) {
        const TNode* drawn = mNodes[id].get();
        if (!drawn || drawn->kind != DrawnKind::Signalised) continue;
        for (int d = 1; d <= 9; ++d)
            if (drawn->GetLink(d) &&
                static_cast<const TSignalized*>(drawn)->PointOnSignal(point, d)) {
                node = id;
                approach = d;
                return true;
            }
    }
    return false;
}

// ---- placement of street names and diagrams ----

namespace {

template <typename Change> void ChangeApproach(TCNode* node, int approach, Change change) {
    TCApproach* changed = node ? node->GetApproach(approach) : nullptr;
    if (!changed) return;
    node->SaveForUndo();
    change(*changed);
    node->AddToNodeCurrentChanges(dirLane);
}

// Both directions of a street agree.
template <typename Change>
void ChangeStreet(const SIM_NetworkTerrain& terrain, int node, int approach, Change change) {
    const TNode* drawn = terrain.DrawnNode(node);
    if (!drawn || !drawn->GetLink(approach)) return;
    ChangeApproach(drawn->mTCNode, approach, change);
    ChangeApproach(terrain.GetNet().NetNode(drawn->mTCNode->GetAdjacentNodeId(approach)),
                   drawn->mTCNode->GetReverseApproachId(approach), change);
}

} // namespace

void SIM_NetworkTerrain::SwitchStreetNameOverLink(int node, int approach) {
    ChangeStreet(*this, node, approach,
                 [](TCApproach& a) { a.mStreetNameOverLink = !a.mStreetNameOverLink; });
}
void SIM_NetworkTerrain::HideStreetName(int node, int approach) {
    ChangeStreet(*this, node, approach, [](TCApproach& a) {
        a.SetApproachFlag(AF_HIDE_STREET_NAME, !a.GetApproachFlag(AF_HIDE_STREET_NAME));
    });
}
void SIM_NetworkTerrain::SetLinkNameRelStation(int node, int approach, double station) {
    ChangeStreet(*this, node, approach,
                 [station](TCApproach& a) { a.mStreetNameRelStation = station; });
}
void SIM_NetworkTerrain::SwitchVolDiagramOverLink(int node, int approach) {
    if (const TNode* drawn = DrawnNode(node))
        ChangeApproach(drawn->mTCNode, approach, [](TCApproach& a) {
            a.mVolDiagramSwitchPosition = !a.mVolDiagramSwitchPosition;
        });
}
void SIM_NetworkTerrain::SetVolDiagramRelStation(int node, int approach, double station) {
    if (const TNode* drawn = DrawnNode(node))
        ChangeApproach(drawn->mTCNode, approach,
                       [station](TCApproach& a) { a.mVolDiagramRelStation = station; });
}

// ---- crossings on foot ----

std::optional<DrawnCrossing> SIM_NetworkTerrain::MeasureCrossing(int node, int approach) const {
    const TNode* drawn = DrawnNode(node);
    const TLink* link = drawn ? drawn->GetLink(approach) : nullptr;
    if (!link) return {};
    const auto distance = [](const PointInfo& a, const PointInfo& b) {
        const double run = std::hypot(a.x / 10.0 - b.x / 10.0, a.y / 10.0 - b.y / 10.0),
                     rise = a.z / 10.0 - b.z / 10.0;
        return std::abs(rise) > run ? run
                                    // nobody walks up a wall: the node is far above its neighbours
                                    : std::hypot(run, rise);
    };
    const PointInfo &left = link->mPedestrianPnts[0], &right = link->mPedestrianPnts[1];
    DrawnCrossing crossing{.wholeLength = distance(left, right)};
    const TLink* reverse = drawn->GetReverseLink(approach);
    if (!reverse) return crossing;
    const PointInfo &nearEdge = link->mOutlinePnts[8], &farEdge = reverse->mOutlinePnts[11];
    // Where bays for left turns are wider than the median, the two directions overlap.
    const LineInfo path = LineBetween(right, left);
    if (PointToStation(path, farEdge).station > PointToStation(path, nearEdge).station)
        crossing.medianWidth = distance(nearEdge, farEdge);
    crossing.nearLength = distance(nearEdge, right);
    crossing.farLength = distance(left, farEdge);
    crossing.farThroughLanes = static_cast<int>(std::ranges::count_if(
        reverse->mLanes, [](const auto& lane) { return lane && lane->Serves(LN_THRU); }));
    return crossing;
}

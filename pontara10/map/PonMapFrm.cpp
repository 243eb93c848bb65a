#include "PonMapFrm.h"
#include "DrawnNetwork.h"
#include "MapFigures.h"
#include "NetworkModes.h"
#include "NodeTools.h"
#include "OverlayColours.h"
#include "PonLinkUnit.h"
#include "PonNodestUnit.h"
#include "PonSignalUnit.h"
#include <QScopeGuard>
#include <QWheelEvent>

TMapWnd* MapWnd = nullptr;

TMapWnd::TMapWnd(IMainWindow& main)
    : TChildForm(main), MapPanel1(new TMapPanel6(this)),
      gNetworkTerrain(main.FLoadedNetwork->Drawn().AsLastDrawn()),
      moveNode(std::make_shared<MoveNode>(*this)) {
    MapWnd = this;
    MapPanel1->AddModes(NetworkModes(*this, moveNode));
    MapPanel1->setGeometry(rect());
    ShowStoredView();
    WirePanel();
    BuildMenus();
}

TMapWnd::~TMapWnd() {
    MapWnd = nullptr;
}

void TMapWnd::resizeEvent(QResizeEvent*) {
    MapPanel1->setGeometry(rect());
}

void TMapWnd::ShowStoredView() {
    const TSNetwork& net = Net();
    MapPanel1->SetPos(PointFrom2D(net.mNetworkScreenPoint), std::max<int>(net.mFeetPer4Points, 1));
    MapPanel1->SetRange(Net().Range());
}

void TMapWnd::FormPrepare(IMainWindow& main) {
    MapPanel1->SetLineStat(lsReady);
    TIntegerValuesList nodes;
    main.DoCopyIntList(nodes);
    if (nodes.Len() == 0)
        SetNodeApproachNetwork(main.DoGetCurrentI(), main.DoGetCurrentD(), main.FLoadedNetwork);
    else
        SetIMulti(nodes);
    main.DoSetCurFormType(cwMap);
    if (MapPanel1->FInvalid && !refreshing) PaintMap();
    MapPanel1->setFocus();
}

// ---- refresh after an edit, while the change flags still stand ----

void TMapWnd::InvalidateMapScenes(bool network, bool diagrams) {
    if (network) mNetworkScene.reset();
    if (diagrams) Net().mDiagramScene.reset();
    MapPanel1->FInvalid = true;
}

// Keeps the edge of the map away from the node.
bool TMapWnd::WidenExtents(const TCNode& node) {
    TSNetwork& net = Net();
    const int margin = net.mIsMetric ? 25000 : 10000;
    const RectInfo before = Net().Range();
    net.mNetMinX = std::min(net.mNetMinX, node.mCNodePoint.x - margin);
    net.mNetMaxX = std::max(net.mNetMaxX, node.mCNodePoint.x + margin);
    net.mNetMinY = std::min(net.mNetMinY, node.mCNodePoint.y - margin);
    net.mNetMaxY = std::max(net.mNetMaxY, node.mCNodePoint.y + margin);
    const RectInfo after = Net().Range();
    return before.p1 != after.p1 || before.p2 != after.p2;
}

// Files from elsewhere may carry a view of nothing.
bool TMapWnd::ViewMissesNetwork() const {
    WorldInfo view;
    MapPanel1->SetWorldInfoToScreen(view);
    bool anyNode = false;
    for (TCNode* node : Net().Nodes()) {
        const PointInfo& at = node->mCNodePoint;
        if (at.x >= view.mWorldLeft && at.x <= view.mWorldRight && at.y <= view.mWorldTop &&
            at.y >= view.mWorldBottom)
            return false;
        anyNode = true;
    }
    return anyNode;
}

bool TMapWnd::SelectionStands() const {
    const TCNode* node = SelectedNode();
    switch (mapSel) {
    case msNone:
    case msMulti: return true;
    case msNode: return node;
    default: return node && node->GetAdjacentNodeId(mSelectedApproachId) != 0;
    }
}

void TMapWnd::UpdateUI() {
    TSNetwork& net = Net();
    const NetworkChangeEnumsSet changes = net.mNetworkChangedFlags;
    const bool replaced = changes.Has(NET_CHANGED_NEW_OR_OLD);
    const bool unitsChanged = changes.HasAny({NET_CHANGED_ATTACHED_DXF, NET_CHANGED_UNITS});
    // one paint at the end, however often the view moves
    const bool wasRefreshing = std::exchange(refreshing, true);
    const auto refreshed = qScopeGuard([&] { refreshing = wasRefreshing; });

    if (changes.HasAny({NET_CHANGED_DELETED_NODE, NET_CHANGED_NEW_OR_OLD, NET_CHANGED_ATTACHED_DXF,
                        NET_CHANGED_UNITS})) {
        mapSel = msNone;
        SelectNodeID(0);
        imultiSels.Clear();
        Main.DoOpenPropertyForm(cwMap, 0, 0, false, fvUseCurrent);
    }
    if (changes.HasAny({NET_CHANGED_NEW_OR_OLD, NET_CHANGED_ATTACHED_DXF, NET_CHANGED_NET_SETTINGS,
                        NET_CHANGED_UNITS, NET_CHANGED_BMP}))
        InvalidateMapScenes(true, true);
    // Other figures stand on the same roads.
    if (changes.HasAny({NET_CHANGED_DELETED_NODE, NET_CHANGED_MAP_SETTINGS}))
        InvalidateMapScenes(!gNetworkTerrain.settings.LooksLike(sceneSettings), true);

    constexpr ChangeEnumsSet reshapes{dirNewInt, dirLoad, dirLane, dirMapView, dirSetLGs};
    // What means nothing to the timing may be an input of an analysis.
    const bool showsAnalyses =
        IsEditionLabel(net.mMapNodeInfoType) || IsEditionDiagram(net.mMapDiagramType);
    bool extentsChanged = false, reshaped = changes.Has(NET_CHANGED_DELETED_NODE);
    for (int id = 1; id <= net.mMaxNodeId && !replaced; ++id) {
        const TCNode* node = net.NetNode(id);
        if (!node || node->mNodeChangedFlags.Empty()) continue;
        if (node->mNodeChangedFlags.HasAny({dirNewInt, dirLoad, dirSetLGs}))
            extentsChanged |= WidenExtents(*node);
        reshaped |= node->mNodeChangedFlags.HasAny(reshapes);
        if (showsAnalyses || !node->mNodeChangedFlags.Without(dirTrivial).Empty())
            InvalidateMapScenes(false, true);
    }
    if (extentsChanged) MapPanel1->SetRange(Net().Range());

    if (replaced || unitsChanged) {
        net.FindExts();
        ShowStoredView();
    }
    // An empty network may be filled from a file, with intersections anywhere.
    const bool filled = std::exchange(wasEmpty, net.Nodes().empty()) && !wasEmpty;
    const bool showsNothing = (replaced || filled) && ViewMissesNetwork();
    if (showsNothing) {
        net.FindExts();
        MapPanel1->SetRange(net.Range());
    }
    if (unitsChanged || showsNothing) MapPanel1->ZoomAll();
    const bool factorsShown =
        net.mMapNodeInfoType == giCFCurrent || net.mMapNodeInfoType == giCFNatural;
    // they take long
    if (reshaped && factorsShown && changes.Has(NET_CHANGED_MAP_SETTINGS)) Main.GridInfoBtn(giNone);
    if (!SelectionStands()) mapSel = msNone;

    refreshing = wasRefreshing;
    if (!refreshing && (MapPanel1->FInvalid || !mNetworkScene || !net.mDiagramScene)) PaintMap();
    Main.SetGridInfoBtns();
}

// ---- selection ----

TCApproach* TMapWnd::SelectedApproach() const {
    const TCNode* node = SelectedNode();
    return node ? node->GetApproach(mSelectedApproachId) : nullptr;
}

TLink* TMapWnd::SelectedLink() const {
    const TNode* drawn = gNetworkTerrain.DrawnNode(FSelectedNodeId);
    return drawn ? drawn->GetLink(mSelectedApproachId) : nullptr;
}

void TMapWnd::SelectNodeID(int node) {
    FSelectedNodeId = node;
    OnNodeID.Fire(node);
}

void TMapWnd::Select(eMapSel kind, int node, int approach, int movement, int lane, int row) {
    ToggleSelectionHighlight();
    mapSel = kind;
    fSel = movement;
    lnSel = lane;
    rowSel = row;
    SelectNodeID(node);
    mSelectedApproachId = approach;
    ToggleSelectionHighlight();
}

static std::string Shown(int length, bool metric) {
    return std::to_string(metric ? Round(length / 10.0) : length);
}

// What is being dragged belongs to the selected link.
void TMapWnd::EndDragOfSelection() {
    if (MapPanel1->Mode().lasts == Lasts::WhileSelected) MapPanel1->SetLineStat(lsReady);
}

std::string TMapWnd::SetNodeApproachNetwork(int id, int approach, TSNetwork*) {
    if (id != FSelectedNodeId || approach != mSelectedApproachId) EndDragOfSelection();
    ToggleSelectionHighlight();
    imultiSels.Clear();
    const TSNetwork& net = Net();
    const bool metric = net.mIsMetric;
    const TCNode* node = net.NetNode(id);
    if (!node) {
        SelectNodeID(0);
        mapSel = msNone;
        Main.DoClearStatus();
    } else if (approach != 0) {
        if (id != FSelectedNodeId || approach != mSelectedApproachId) {
            SelectNodeID(id);
            mSelectedApproachId = approach;
            mapSel = msLink;
        }
        if (mapSel <= msMulti) mapSel = msLink; // what is marked beside the link stays so
        const TCApproach* link = node->GetApproach(approach);
        Main.DoSetStatus(node->GetApproachName(approach) + (metric ? " " : "") + " (length: " +
                             Shown(link ? link->InputApproachLinkDistance() : 0, metric) +
                             (metric ? " m.)" : " ft.)"),
                         clBlack);
    } else {
        SelectNodeID(id);
        mSelectedApproachId = 0;
        mapSel = msNode;
        Main.DoSetStatus(node->GetIntName(false) + " (" + Shown(node->mCNodePoint.x, metric) +
                             "  " + Shown(node->mCNodePoint.y, metric) + ")",
                         clBlack);
    }
    ToggleSelectionHighlight();
    return {};
}

void TMapWnd::SetIMulti(const TIntegerValuesList& nodes) {
    EndDragOfSelection();
    ToggleSelectionHighlight();
    SelectNodeID(0);
    mapSel = msNone;
    imultiSels.Clear();
    if (nodes.Len() == 0) {
        Main.DoOpenPropertyForm(cwMap, 0, 0, true, fvUseCurrent);
    } else {
        mapSel = msMulti;
        imultiSels.Assign(nodes);
        Main.DoSetStatus(std::to_string(nodes.Len()) + " Intersections selected", clBlack);
    }
    ToggleSelectionHighlight();
}

void TMapWnd::ToggleSelectionHighlight() {
    if (refreshing || MapPanel1->FInvalid) return; // the next paint shows it
    MapCanvas canvas(*MapPanel1);
    DrawSelection(canvas.world);
    MapPanel1->FinishDraw();
}

void TMapWnd::DrawSelectionHighlight(const WorldInfo& world) {
    MapPanel1->PaintHighlights(world);
    DrawSelection(world);
}

void TMapWnd::DrawSelection(const WorldInfo& world) const {
    const int radius = Net().mInrtersectionRadius;
    switch (mapSel) {
    case msNode: DrawNodeDisc(world, FSelectedNodeId, radius); break;
    case msMulti:
        for (const int node : imultiSels) DrawNodeDisc(world, node, radius * 3 / 2);
        break;
    case msLink:
        if (SelectedApproach()) DrawSelectedLink(world);
        break;
    case msDiagram:
        if (const auto* link = static_cast<const TSApproach*>(SelectedApproach());
            link && link->mApproachVolDiagram)
            static_cast<const TVolDiagram&>(*link->mApproachVolDiagram)
                .ShowHotSpot(static_cast<DirectionEnum>(fSel), world);
        break;
    case msSignal:
        if (const TNode* node = gNetworkTerrain.DrawnNode(FSelectedNodeId);
            node && node->kind == DrawnKind::Signalised)
            static_cast<const TSignalized*>(node)->HighlightLinkSignal(mSelectedApproachId, world);
        break;
    case msDetector:
        if (const TLink* link = SelectedLink(); link && lnSel < link->mLinkLanesNumberAtExit)
            link->HighlightDetector(lnSel, rowSel, world);
        break;
    default: break;
    }
}

void TMapWnd::DrawNodeDisc(const WorldInfo& world, int id, int radius) const {
    const TCNode* node = Net().NetNode(id);
    if (!node) return;
    const PointInfo& centre = node->mCNodePoint;
    RectInfo box;
    box.p1 = {centre.x - radius, centre.y + radius};
    box.p2 = {centre.x + radius, centre.y - radius};
    world.mWorldOutputHandle->SetPen({0, 1, PenStyle::Clear, RasterOp::Invert});
    world.mWorldOutputHandle->SetBrush(0);
    DrawWorldEllipse(world, box);
    world.mWorldOutputHandle->SetBrush(NoColour);
}

Bez TMapWnd::SelectedLinkGeometry() const {
    const TCApproach& link = *SelectedApproach();
    const TCNode* neighbour = Net().NetNode(link.mAppSourceNodeId);
    const PointInfo near = SelectedNode()->mCNodePoint,
                    far = neighbour ? neighbour->mCNodePoint : near;
    return {near, link.mBezierPoint1, link.mBezierPoint2, far};
}

// The half of the street that is nearer to the selected node, and the handles of a curve.
void TMapWnd::DrawSelectedLink(const WorldInfo& world) const {
    PaintDevice& device = *world.mWorldOutputHandle;
    const Bez link = SelectedLinkGeometry();
    const int width = world.mWorldToOutputMul * 7 * Net().widLink / (world.mWorldToOutputDiv * 4);
    device.SetBrush(NoColour);
    device.SetPen({kBlueOverlay, width, PenStyle::Solid, RasterOp::Xor});
    if (!SelectedApproach()->mApproachIsCurved) {
        const auto middle = [](int a, int b) { return static_cast<int>((int64_t{a} + b) / 2); };
        LineInfo half;
        half.p1 = link[0];
        half.p2 = {middle(link[0].x, link[3].x), middle(link[0].y, link[3].y)};
        DrawWorldLine(world, half);
        return;
    }
    std::array<PointInfo, 16> points{};
    int count = 0;
    AddBezierPoints(points, count, link);
    std::array<DevicePoint, 6> half;
    for (std::size_t i = 0; i < half.size(); ++i)
        half[i] = {WorldToDeviceX(world, points[i].x), WorldToDeviceY(world, points[i].y)};
    device.Polyline(half);

    device.SetPen({kBlueOverlay, 1, PenStyle::Clear, RasterOp::Xor});
    device.SetBrush(kBlueOverlay);
    const int r = Net().mInrtersectionRadius;
    for (const PointInfo& handle : {link[1], link[2]})
        DrawWorldPolygon(world, std::array<PointInfo, 4>{{{handle.x - r, handle.y - r},
                                                          {handle.x + r, handle.y - r},
                                                          {handle.x + r, handle.y + r},
                                                          {handle.x - r, handle.y + r}}});
    device.SetBrush(NoColour);
}

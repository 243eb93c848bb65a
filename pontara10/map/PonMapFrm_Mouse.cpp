#include "LabelRows.h"
#include "NodeTools.h"
#include "PonLinkUnit.h"
#include "PonMapFrm.h"
#include "PonNodestUnit.h"
#include "RibbonItem.h"
#include <QApplication>

namespace {

bool Within(const PointInfo& a, const PointInfo& b, int distance) {
    return std::abs(int64_t{a.x} - b.x) < distance && std::abs(int64_t{a.y} - b.y) < distance;
}

PointInfo TimesTen(const PointInfo& point) {
    return {MulChk(point.x, 10), MulChk(point.y, 10), 0};
}

} // namespace

void TMapWnd::WirePanel() {
    TMapPanel6& panel = *MapPanel1;
    panel.OnZoomMap = [this](const PointInfo& corner, int scale) {
        TSNetwork& net = Net();
        net.mFeetPer4Points = static_cast<int16_t>(std::clamp(scale, 1, 32767));
        net.mNetworkScreenPoint = {corner.x, corner.y};
        if (!refreshing && net.GetTimesIn() == 0) PaintMap();
    };
    panel.OnFindExts = [this](RectInfo& range, int& smallestView) {
        Net().FindExts();
        range = Net().Range();
        smallestView = Net().mIsMetric ? 20000 : 8000;
    };
    panel.OnMouseDown = [this](eLineStat mode, Qt::MouseButton button, Shift shift,
                               const PointInfo& point, QPoint pixel) {
        MapPanel1MouseDown(mode, button, shift, point, pixel);
    };
    panel.OnShowCoords = [this](const PointInfo& point) { Main.DoShowCoords(point); };
    panel.OnRubber = [this](const LineInfo& box, Shift shift) {
        if (std::exchange(bAddToViewport, false))
            Main.DoAddToViewport(box);
        else
            Main.DoSelectInts(box, shift.testFlag(Qt::ControlModifier));
    };
    panel.OnDblClick = [this] {
        const eLineStat mode = MapPanel1->LineStat();
        // else a click of the tool at work
        if (mode == lsReady || mode == lsCurvePoint) Image1DblClick();
    };
    panel.OnSetStatus = [this](eLineStat mode, const std::string& text, Colour colour, bool set) {
        MapPanel1SetStatus(mode, text, colour, set);
    };
    panel.OnCheckHotSpot = [this](const PointInfo& point, eLineStat& mode, bool off,
                                  std::string& text) {
        if (!off) MapPanel1CheckHotSpot(point, mode, text);
    };
}

// ---- clicks ----

void TMapWnd::MapPanel1MouseDown(eLineStat mode, Qt::MouseButton button, Shift shift,
                                 PointInfo point, QPoint pixel) {
    cellOfLabel = nullptr;
    if (mode != lsReady && mode != lsCurvePoint) return;
    const bool framesView = bAddToViewport;
    SelectAt(button, shift, point);
    MapPanel1->setFocus(); // a sheet that was opened has taken the keyboard
    if (button == Qt::RightButton && !framesView) ShowPopup(mode, pixel);
}

// What lies on top is hit first: labels, diagrams, signal heads, detectors, nodes, links.
void TMapWnd::SelectAt(Qt::MouseButton button, Shift shift, const PointInfo& point) {
    const bool ctrl = shift.testFlag(Qt::ControlModifier);
    const eLineStat band = ctrl ? lsRubberBand2 : lsRubberBand;
    if (bAddToViewport) return MapPanel1->SetLineStat(band, point);
    if (button == Qt::LeftButton && GrabCurvePoint(point)) return;
    if (ClickLabel(point, ctrl, button) || ClickDrawnObject(point)) return;

    const TSNetwork& net = Net();
    if (const int node = net.NodeInPoint(point)) return ClickNode(node, ctrl);
    int node = 0, approach = 0;
    PointInfo on;
    if (net.IsPointOnLink(point, node, on, approach))
        ClickLink(node, approach);
    else if (button == Qt::LeftButton)
        MapPanel1->SetLineStat(band, point);
}

// A label stands for its node or link. Beside a sheet a click on it opens the cell with its figure;
// the right button opens the menu alone.
bool TMapWnd::ClickLabel(const PointInfo& point, bool ctrl, Qt::MouseButton button) {
    const TSNetwork::InfoLabel* found = Net().LabelAt(point);
    if (!found) return false;
    const auto [node, approach] = std::pair(found->node, found->approach);
    const bool opens = Main.DoGetCurFormType() != cwMap && !ctrl && button == Qt::LeftButton &&
                       LabelRowOf(Net().mMapNodeInfoType).cell.sheet != cwNone;
    approach > 0 ? ClickLink(node, approach) : ClickNode(node, ctrl);
    if (opens) Image1DblClick();
    return true;
}

// The main window leaves the map alone when the link is current already, though a diagram or
// detector of it may be marked.
void TMapWnd::ClickLink(int node, int approach) {
    Main.DoOpenPropertyForm(Main.DoGetCurFormType(), node, approach, true, fvSidePanel);
    if (mapSel > msLink) Select(msLink, node, approach);
}

void TMapWnd::ClickNode(int node, bool ctrl) {
    if (ctrl) return Main.DoToggleInt(node);
    if (mapSel == msMulti && imultiSels.IntegerValueListIndex(node) >= 0) return;
    const eChildWindow kind = Main.DoGetCurFormType() == cwMap ? cwMap : cwNodeEdit;
    Main.DoOpenPropertyForm(kind, node, 0, true, fvSidePanel);
}

bool TMapWnd::ClickDrawnObject(const PointInfo& point) {
    const PointInfo drawn = TimesTen(point);
    const bool mapInFront = Main.DoGetCurFormType() == cwMap;
    // Commands and sheets work on the link of what is marked.
    const auto select = [&](eMapSel kind, int node, int approach, int movement = LN_NONE,
                            int lane = 0, int row = 0) {
        if (mapInFront) Main.DoOpenPropertyForm(cwMap, node, approach, true, fvSidePanel);
        Select(kind, node, approach, movement, lane, row);
    };
    const bool details = !IsFar(MapPanel1->GetScle() / 4.0);
    const auto isShown = [&](eMapItem item) {
        return details && gNetworkTerrain.settings.visible[item];
    };
    TVolDiagram* diagram = nullptr;
    DirectionEnum movement{};
    if (isShown(miArrowDiagrams) && Net().IsPointOnDiagram(point, diagram, movement)) {
        select(msDiagram, diagram->GetApp().mAppDestinNodeId, diagram->GetApp().mApproachId,
               movement);
        if (!mapInFront) DiagramSelect();
        return true;
    }
    int node = 0, approach = 0;
    if (isShown(miSignalHeads) && gNetworkTerrain.PointOnSignal(drawn, node, approach)) {
        select(msSignal, node, approach);
        if (!mapInFront) Main.DoOpenPropertyForm(cwPhase, node, approach, true, fvSidePanel);
        return true;
    }
    SIM_NetworkTerrain::DetectorHit hit{};
    if (!isShown(miDetectors) || !gNetworkTerrain.PointOnDetector(drawn, hit)) return false;
    select(msDetector, hit.node, hit.approach, hit.movement, hit.lane, hit.detector);
    if (!mapInFront) OpenDetector();
    return true;
}

int TMapWnd::CurvePointAt(const PointInfo& point) const {
    if (mapSel != msLink) return 0;
    const TCApproach* link = SelectedApproach();
    if (!link || !link->mApproachIsCurved) return 0;
    const int r = Net().mInrtersectionRadius;
    if (Within(point, link->mBezierPoint1, r)) return 1;
    return Within(point, link->mBezierPoint2, r) ? 2 : 0;
}

bool TMapWnd::GrabCurvePoint(const PointInfo& point) {
    const int handle = CurvePointAt(point);
    if (handle == 0) return false;
    const TCApproach& link = *SelectedApproach();
    MapPanel1->SetLineStat(handle == 1 ? lsSetCurve1 : lsSetCurve2,
                           handle == 1 ? link.mBezierPoint1 : link.mBezierPoint2);
    return true;
}

void TMapWnd::StartMove(int node) {
    moveNode->Start(node);
}

// ---- status ----

void TMapWnd::MapPanel1CheckHotSpot(const PointInfo& point, eLineStat& mode,
                                    std::string& text) const {
    if (CurvePointAt(point) == 0) return;
    text = "Click here to change line curvature.";
    mode = lsCurvePoint;
}

void TMapWnd::MapPanel1SetStatus(eLineStat mode, const std::string& text, Colour colour, bool set) {
    if (set && !text.empty()) Main.DoSetStatus(text, colour);
    if (set && mode == lsReady) Main.DoClearStatus();

    struct Button {
        const char* item;
        std::initializer_list<eLineStat> modes;
    };
    static const Button buttons[] = {{"dxbMoveNode", {lsMove1, lsMove2, lsMove1b}},
                                     {"dxbAddLink", {lsAddLink, lsAddLink2, lsAddLinkb}},
                                     {"dxbTransformMap", {lsTrans1}},
                                     {"dxbZoomWin", {lsZoomBox1, lsZoomBox2}},
                                     {"dxbHand", {lsPan, lsPanDrag}}};
    for (const Button& button : buttons)
        Main.Item(button.item)->SetDown(std::ranges::count(button.modes, mode) > 0);
}

#include "ActivityLog.h"
#include "PonLinkUnit.h"
#include "PonMapFrm.h"
#include "PonNodestUnit.h"
#include "PonTransFrm.h"
#include "RibbonItem.h"
#include <QApplication>

namespace {

constexpr Colour kBlue = 0xFF0000;

bool Within(const PointInfo& a, const PointInfo& b, int distance) {
    return std::abs(int64_t{a.x} - b.x) < distance && std::abs(int64_t{a.y} - b.y) < distance;
}

PointInfo TimesTen(const PointInfo& point) {
    return {MulChk(point.x, 10), MulChk(point.y, 10), 0};
}

// A corner of something drawn, in the network's units.
PointInfo Tenth(const PointInfo& point) {
    return {point.x / 10, point.y / 10, 0};
}

using Outline = std::array<PointInfo, 4>; // of something drawn, in its units

bool Encloses(const Outline& outline, const PointInfo& point) { // by its box
    const auto [left, right] =
        std::minmax_element(outline.begin(), outline.end(),
                            [](const PointInfo& a, const PointInfo& b) { return a.x < b.x; });
    const auto [bottom, top] =
        std::minmax_element(outline.begin(), outline.end(),
                            [](const PointInfo& a, const PointInfo& b) { return a.y < b.y; });
    return point.x >= left->x && point.x <= right->x && point.y >= bottom->y && point.y <= top->y;
}

void DrawDragged(const WorldInfo& world, Outline outline) {
    for (PointInfo& corner : outline) corner = Tenth(corner);
    PaintDevice& device = *world.mWorldOutputHandle;
    device.SetPen({kBlue, 4, PenStyle::Solid, RasterOp::NotXor});
    device.SetBrush(kBlue);
    DrawWorldPolygon(world, outline);
    device.SetBrush(NoColour);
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
    panel.OnXORHighLights = [this](const WorldInfo& world, eLineStat mode, const LineInfo& line) {
        MapPanel1XORHighLights(world, mode, line);
    };
    panel.OnLineStatus = [this](const WorldInfo&, eLineStat mode, const LineInfo& line) {
        MapPanel1LineStatus(mode, line);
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
    if (mode == lsReady || mode == lsCurvePoint) {
        const bool framesView = bAddToViewport;
        SelectAt(button, shift, point);
        if (button == Qt::RightButton && !framesView) ShowPopup(mode, pixel);
        return;
    }
    if (button != Qt::LeftButton) return;
    TSNetwork& net = Net();
    switch (mode) {
    case lsMove1:
    case lsMove1b:
        if (const int node = net.NodeInPoint(point); node == 0) {
            QApplication::beep();
        } else {
            mMoveNodeId = node;
            MapPanel1->SetLineStat(lsMove2, net.NetNode(node)->mCNodePoint);
        }
        break;
    case lsMove2:
        MapPanel1->SetLineStat(lsReady, point);
        Main.DoOpenPropertyForm(cwMap, 0, 0, true, fvSidePanel);
        if (net.NetNode(mMoveNodeId)) net.MoveNetworkNode(mMoveNodeId, point);
        break;
    case lsAddInt:
        SnapMapPoint(point);
        MapPanel1->SetLineStat(lsReady, point);
        if (net.NodeInPoint(point) == 0) {
            NetTrans trans(net);
            net.CreateNodeInPoint(point, true);
            trans.end();
        }
        break;
    case lsAddLink:
    case lsAddLinkb:
        SnapMapPoint(point);
        CopyPointXY(liAdd.p1, point);
        MapPanel1->SetLineStat(lsAddLink2, point);
        break;
    case lsAddLink2: FinishNewLink(point, shift.testFlag(Qt::ControlModifier)); break;
    case lsTrans1:
        SnapMapPoint(point);
        MapPanel1->SetLineStat(lsReady, point);
        Ttransfrm(net, point, this).Show();
        break;
    case lsSetCurve1:
    case lsSetCurve2: FinishCurvePoint(point, mode == lsSetCurve2); break;
    case lsMoveStreetName:
    case lsMoveVolDiagram: FinishDragAlongLink(mode, point); break;
    default: break;
    }
}

// Without a drag the click leaves things where they are.
void TMapWnd::FinishDragAlongLink(eLineStat mode, const PointInfo& point) {
    const bool name = mode == lsMoveStreetName,
               dragged = name ? mInDragStreetNameMode : mInDragVolDiagramMode;
    MapPanel1->SetLineStat(lsReady, point);
    if (!dragged) return;
    NetTrans trans(Net());
    if (name)
        gNetworkTerrain.SetLinkNameRelStation(FSelectedNodeId, mSelectedApproachId,
                                              mNewNameRelStation);
    else
        gNetworkTerrain.SetVolDiagramRelStation(FSelectedNodeId, mSelectedApproachId,
                                                mNewVolDiagramRelStation);
    trans.end();
}

// What lies on top is hit first: diagrams, signal heads, detectors, nodes, links.
void TMapWnd::SelectAt(Qt::MouseButton button, Shift shift, const PointInfo& point) {
    const bool ctrl = shift.testFlag(Qt::ControlModifier);
    const eLineStat band = ctrl ? lsRubberBand2 : lsRubberBand;
    if (bAddToViewport) return MapPanel1->SetLineStat(band, point);
    if (button == Qt::LeftButton && GrabCurvePoint(point)) return;
    if (ClickDrawnObject(point)) return;

    const TSNetwork& net = Net();
    if (const int node = net.NodeInPoint(point)) return ClickNode(node, ctrl);
    int node = 0, approach = 0;
    PointInfo on;
    if (net.IsPointOnLink(point, node, on, approach))
        ClickLink(node, approach);
    else if (button == Qt::LeftButton)
        MapPanel1->SetLineStat(band, point);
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

void TMapWnd::FinishCurvePoint(const PointInfo& point, bool second) {
    MapPanel1->SetLineStat(lsReady, point);
    TCApproach* link = SelectedApproach();
    if (!link) return;
    const int node = FSelectedNodeId, neighbour = link->mAppSourceNodeId;
    Main.DoFrameSaveData();
    link->SetCurvePoint(point, second);
    OpenLinkAgain(node, neighbour);
}

void TMapWnd::OpenLinkAgain(int node, int neighbour) {
    if (const TCNode* owner = Net().NetNode(node))
        Main.DoOpenPropertyForm(Main.DoGetCurFormType(), node,
                                owner->FindApproachIdFromNode(neighbour), false, fvSidePanel);
}

// A street joins a node at its middle, and another street at a round place.
void TMapWnd::SnapMapPoint(PointInfo& point) const {
    const TSNetwork& net = Net();
    int node = net.NodeInPoint(point), approach = 0;
    PointInfo on;
    if (node != 0) {
        point = net.NetNode(node)->mCNodePoint;
    } else if (net.IsPointOnLink(point, node, on, approach)) {
        point.x = Round(point.x / 10.0) * 10;
        point.y = Round(point.y / 10.0) * 10;
    }
}

void TMapWnd::FinishNewLink(PointInfo point, bool noBreak) {
    SnapMapPoint(point);
    CopyPointXY(liAdd.p2, point);
    CalcLineInfo(liAdd);
    MapPanel1->SetLineStat(lsReady, point);
    if (liAdd.length >= Net().mInrtersectionRadius * 3 / 2) Net().AddLine(liAdd, noBreak);
}

// ---- what follows the mouse ----

void TMapWnd::MapPanel1XORHighLights(const WorldInfo& world, eLineStat mode, const LineInfo& line) {
    switch (mode) {
    case lsMove2: DrawMoveNodeLines(world, line.p2); break;
    case lsAddLink2: DrawXorLine(world, line); break;
    case lsSetCurve1:
    case lsSetCurve2: DrawCurvePointDrag(world, line.p2, mode == lsSetCurve2); break;
    case lsMoveStreetName: DrawStreetNameDrag(world, line.p2); break;
    case lsMoveVolDiagram: DrawVolDiagramDrag(world, line.p2); break;
    default: break;
    }
}

void TMapWnd::DrawXorLine(const WorldInfo& world, const LineInfo& line, bool thin) const {
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    const int width =
        thin ? 1 : world.mWorldToOutputMul * 7 * Net().widLink / (world.mWorldToOutputDiv * 8);
    device.SetPen({0, width, PenStyle::Solid, RasterOp::Invert});
    DrawWorldLine(world, line);
    device.SetPen(former);
}

void TMapWnd::DrawMoveNodeLines(const WorldInfo& world, const PointInfo& mouse) const {
    const TSNetwork& net = Net();
    const TCNode* node = net.NetNode(mMoveNodeId);
    if (!node) return;
    for (int d = 1; d <= 9; ++d) {
        const TCNode* neighbour = net.NetNode(node->GetAdjacentNodeId(d));
        if (!neighbour) continue;
        LineInfo line;
        line.p1 = mouse;
        line.p2 = neighbour->mCNodePoint;
        // the ends of its streets move along
        if (!neighbour->IsIntersectionOrBend() && node->IsIntersection()) {
            line.x2 += mouse.x - node->mCNodePoint.x;
            line.y2 += mouse.y - node->mCNodePoint.y;
        }
        DrawXorLine(world, line);
    }
}

void TMapWnd::DrawCurvePointDrag(const WorldInfo& world, const PointInfo& mouse,
                                 bool second) const {
    if (!SelectedApproach()) return;
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    Bez curve = SelectedLinkGeometry();
    CopyPointXY(curve[second ? 2 : 1], mouse);
    const int width = world.mWorldToOutputMul * 7 * Net().widLink / (world.mWorldToOutputDiv * 8);
    device.SetPen({kBlue, width, PenStyle::Solid, RasterOp::NotXor});
    DrawWorldBezier(world, curve);
    LineInfo handle;
    handle.p1 = mouse;
    handle.p2 = curve[second ? 3 : 0];
    device.SetPen({kBlue, 1, PenStyle::Dash, RasterOp::NotXor});
    DrawWorldLine(world, handle);
    device.SetPen(former);
}

// The name's outline slides along its link once the mouse has reached it.
void TMapWnd::DrawStreetNameDrag(const WorldInfo& world, const PointInfo& mouse) {
    const TLink* own = SelectedLink();
    if (!own) return;
    const TLink* link = own;
    TLink::NamePlace place;
    const PointInfo drawn = TimesTen(mouse);
    if (!mInDragStreetNameMode) {
        mStreetNameOnReverceLink = !own->FindNameCoords(-1, place);
        if (mStreetNameOnReverceLink) {
            link = own->GetReverseLink();
            if (!link || !link->FindNameCoords(-1, place)) return;
        }
        mInitialMouseLinkStation = link->GetStraightLinkStation(drawn);
        mInDragStreetNameMode = Encloses(place.box, drawn);
        if (mInDragStreetNameMode) mNewNameRelStation = link->mLinkApproach->mStreetNameRelStation;
    } else {
        if (mStreetNameOnReverceLink) link = own->GetReverseLink();
        if (!link) return;
        const int length = link->GetStraightLinkLength();
        const double change =
            length > 0
                ? double(link->GetStraightLinkStation(drawn) - mInitialMouseLinkStation) / length
                : 0;
        mNewNameRelStation =
            std::clamp(link->mLinkApproach->mStreetNameRelStation + change, -0.5, 0.5);
        if (!link->FindNameCoords(mNewNameRelStation, place)) return;
    }
    DrawDragged(world, place.box);
}

// Diagrams stand at a share of the link from its end, so they move against the stations.
void TMapWnd::DrawVolDiagramDrag(const WorldInfo& world, const PointInfo& mouse) {
    const TLink* link = SelectedLink();
    const auto* approach = static_cast<const TSApproach*>(SelectedApproach());
    if (!link || !approach || !approach->mApproachVolDiagram) return;
    const auto& diagram = static_cast<const TVolDiagram&>(*approach->mApproachVolDiagram);
    const PointInfo drawn = TimesTen(mouse);
    const int station = link->GetStraightLinkStation(drawn);
    if (mInDragVolDiagramMode) {
        const int length = link->GetStraightLinkLength();
        const double change = length > 0 ? double(station - mInitialMouseLinkStation) / length : 0;
        mNewVolDiagramRelStation = std::clamp(approach->mVolDiagramRelStation - change, 0.0, 1.0);
    } else {
        mInitialMouseLinkStation = station;
        mNewVolDiagramRelStation = approach->mVolDiagramRelStation;
    }
    bool reversed = false;
    const LineInfo line = link->FindVolDiagramLineInfo(mNewVolDiagramRelStation, reversed);
    const Outline outline = diagram.GetVolDiagramPolygon(
        line, diagram.GetVolDiagramOffsetDr(approach->mVolDiagramSwitchPosition));
    if (!mInDragVolDiagramMode) mInDragVolDiagramMode = Encloses(outline, drawn);
    DrawDragged(world, outline);
}

// ---- status ----

void TMapWnd::MapPanel1CheckHotSpot(const PointInfo& point, eLineStat& mode,
                                    std::string& text) const {
    if (CurvePointAt(point) == 0) return;
    text = "Click here to change line curvature.";
    mode = lsCurvePoint;
}

void TMapWnd::MapPanel1LineStatus(eLineStat mode, LineInfo line) const {
    if (mode != lsAddLink2) return;
    CalcLineInfo(line);
    const int length = Net().mIsMetric ? line.length / 10 : line.length;
    Main.DoSetStatus("Add Link  Length:" + std::to_string(length) +
                         "  Angle:" + std::to_string(LineAngleDeg(line)),
                     clBlack);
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
    bool pressed = false;
    for (const Button& button : buttons) {
        const bool down =
            std::find(button.modes.begin(), button.modes.end(), mode) != button.modes.end();
        Main.Item(button.item)->SetDown(down);
        pressed |= down;
    }
    if (!pressed) mInDragStreetNameMode = mInDragVolDiagramMode = false;
}

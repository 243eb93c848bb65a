#include "PonTimeClusterFrm.h"
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "PictureStore.h"
#include "PonColorSelFrm.h"
#include "PonMapFrm.h"
#include "PonNodeSUnit.h"
#include "StoredText.h"
#include "TimingCluster.h"
#include <QApplication>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QMenu>
#include <QToolButton>

TTimingClusterWnd::TTimingClusterWnd(QWidget* owner, IMainWindow& main)
    : SuiteDialog(owner, "Cluster Editor"), MapPanel1(new TMapPanel6), ListBox1(new QListWidget),
      Main(main), net(*main.FLoadedNetwork) {
    auto* page = new QGridLayout(this);
    page->addWidget(new QLabel("Select Intersections Using This Controller"), 0, 1);
    page->addWidget(new QLabel("Intersections:"), 0, 2);
    page->addLayout(BuildTools(), 1, 0);
    page->addWidget(MapPanel1, 1, 1);
    page->addWidget(ListBox1, 1, 2);
    page->addWidget(OkCancelButtons(), 2, 0, 1, 3);
    page->setRowStretch(1, 1);
    page->setColumnStretch(1, 1);
    MapPanel1->setMinimumSize(320, 240);
    MapPanel1->setFocusPolicy(Qt::StrongFocus);
    ListBox1->setMinimumWidth(280);
    resize(920, 560);

    MapPanel1->OnZoomMap = [this](const PointInfo&, int) { DrawMap(); };
    MapPanel1->OnFindExts = [this](RectInfo& range, int& smallestView) {
        net.FindExts();
        range = net.Range();
        smallestView = net.mIsMetric ? 20000 : 8000;
    };
    MapPanel1->OnMouseDown = [this](eLineStat, Qt::MouseButton button, Shift,
                                    const PointInfo& point,
                                    QPoint pixel) { MapPanel1MouseDown(button, point, pixel); };
    MapPanel1->OnRubber = [this](const LineInfo& corners, Shift) { MapPanel1Rubber(corners); };
    MapPanel1->OnSetStatus = [this](eLineStat, const std::string&, Colour, bool) { ShowMode(); };

    ListBox1->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(ListBox1, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
        if (ListBox1->currentRow() >= 0)
            PopUp(nodes[ListBox1->currentRow()], ListBox1->viewport()->mapToGlobal(at));
    });
    connect(ListBox1, &QListWidget::doubleClicked, this, [this](const QModelIndex& item) {
        Guarded([&] { ToggleNode(nodes[item.row()], Removal::Allowed); });
    });
}

QVBoxLayout* TTimingClusterWnd::BuildTools() {
    auto* tools = new QVBoxLayout;
    const auto add = [&](const char* picture, const char* hint, std::function<void()> action) {
        auto* button = new QToolButton;
        button->setIcon(Picture(picture));
        button->setToolTip(hint);
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, this, [this, action] {
            Guarded(action);
            ShowMode();
        });
        tools->addWidget(button);
        return button;
    };
    TMapPanel6* map = MapPanel1;
    add("zoom-in", "Zoom In [Page Down]", [map] { map->ZoomInClick(); });
    add("zoom-out", "Zoom Out [Page Up]", [map] { map->ZoomOutClick(); });
    ZoomWin = add("zoom-window", "Zoom Window (W)", [map] { map->SetLineStat(lsZoomBox1); });
    HandTool = add("drag-map", "Drag Map [End]",
                   [map] { map->SetLineStat(map->LineStat() == lsPan ? lsReady : lsPan); });
    add("zoom-all", "Zoom All [Home]", [map] { map->ZoomAll(); });
    add("zoom-scale", "Zoom Scale [S]", [this] { AskForScale(*MapPanel1, net.mIsMetric); });
    for (QToolButton* mode : {ZoomWin, HandTool}) mode->setCheckable(true);
    tools->addStretch();
    return tools;
}

void TTimingClusterWnd::Show(TSTimePlan& plan) {
    const std::shared_ptr<TCTimePlan> kept = plan.shared_from_this();
    nodes.Clear();
    for (const int id : plan.NodeIds()) nodes.AddIntegerValueToList(id);
    FillList();
    MapPanel1->setFocus();
    net.Autosave();
    NetTrans whole(net); // the colours that the signals get on the way are part of it
    const bool changed = exec() == Accepted && SetTimingCluster(plan, nodes);
    whole.end();
    if (changed && jumpNode > 0)
        Main.DoOpenPropertyForm(Main.DoGetCurFormType(), jumpNode, 0, false, fvUseCurrent);
}

// ---- the map ----

void TTimingClusterWnd::showEvent(QShowEvent* event) {
    SuiteDialog::showEvent(event);
    if (!event->spontaneous() && nodes.Len() > 0) ShowCluster();
}

void TTimingClusterWnd::ShowCluster() {
    const int margin = net.mIsMetric ? 3000 : 1000;
    PointInfo low = net.NetNode(nodes[0])->mCNodePoint, high = low;
    for (const int id : nodes) {
        const PointInfo at = net.NetNode(id)->mCNodePoint;
        low = {std::min(low.x, at.x), std::min(low.y, at.y)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y)};
    }
    const int scale = std::max(MulDiv(high.x - low.x + 2 * margin, 4, MapPanel1->width()),
                               MulDiv(high.y - low.y + 2 * margin, 4, MapPanel1->height()));
    MapPanel1->SetPos({low.x - margin, high.y + margin}, std::max(scale, 1));
    MapPanel1->SetRange(net.Range());
    DrawMap();
}

void TTimingClusterWnd::DrawMap() {
    auto* map = dynamic_cast<TMapWnd*>(Main.ChildForm(cwMap));
    if (!map || MapPanel1->GetScle() <= 0) return;
    map->PaintNetwork(*MapPanel1);
    DrawClusterCircles();
}

void TTimingClusterWnd::DrawClusterCircles() {
    constexpr double kSmallest = 7; // pixels: a member is seen from afar too
    const double pixelsPerUnit = 4.0 / MapPanel1->GetScle();
    const double radius = std::max(net.mInrtersectionRadius * 3 / 2 * pixelsPerUnit, kSmallest);
    const PointInfo corner = MapPanel1->GetPoint();
    MapCanvas canvas(*MapPanel1, MapCanvas::Edges::Smooth);
    canvas.painter.scale(MapPanel1->Density() / 4.0, MapPanel1->Density() / 4.0);
    canvas.painter.setPen(Qt::NoPen);
    for (const int id : nodes) {
        const TCNode& node = *net.NetNode(id);
        canvas.painter.setBrush(QPainterDevice::ToColor(node.reprColor));
        canvas.painter.drawEllipse(
            QPointF(node.mCNodePoint.x - corner.x, corner.y - node.mCNodePoint.y) * pixelsPerUnit,
            radius, radius);
    }
}

void TTimingClusterWnd::ShowMode() {
    const eLineStat mode = MapPanel1->LineStat();
    ZoomWin->setChecked(mode == lsZoomBox1 || mode == lsZoomBox2);
    HandTool->setChecked(mode == lsPan || mode == lsPanDrag);
}

void TTimingClusterWnd::keyPressEvent(QKeyEvent* event) {
    uint16_t key = KeyCodeOf(*event);
    const Shift shift = ShiftOf(*event);
    if (key == Key::Enter || (key == Key::Escape && MapPanel1->LineStat() == lsReady))
        return SuiteDialog::keyPressEvent(event);
    if (key == Key::Escape) return MapPanel1->SetLineStat(lsReady);
    if (key == 'C' && shift == Qt::ControlModifier) MapPanel1->SetLineStat(lsGunshot);
    if (key == 'S' && shift == Qt::NoModifier) return AskForScale(*MapPanel1, net.mIsMetric);
    if (key == 'W') MapPanel1->SetLineStat(lsZoomBox1);
    MapPanel1->CheckKeyDown(key, shift);
}

void TTimingClusterWnd::wheelEvent(QWheelEvent* event) {
    if (MapPanel1->underMouse()) MapPanel1->ZoomByWheel(*event);
}

// ---- choosing ----

void TTimingClusterWnd::FillList() {
    nodes.Sort();
    ListBox1->clear();
    for (const int id : nodes) {
        auto* item = new QListWidgetItem(ShownText(net.NetNode(id)->GetIntNameEx(true)), ListBox1);
        item->setData(Qt::DecorationRole, QPainterDevice::ToColor(net.NetNode(id)->reprColor));
    }
}

void TTimingClusterWnd::ToggleNode(int node, Removal removal) {
    if (const int place = nodes.IntegerValueListIndex(node); place >= 0) {
        if (removal == Removal::Allowed) nodes.Delete(place);
    } else if (nodes.Len() < kMostClusterNodes) {
        GiveClusterColour(net, node, nodes);
        nodes.AddIntegerValueToList(node);
    } else {
        AddToActivityLog("Cluster", "Node #" + std::to_string(node) +
                                        " is not added: a controller runs eight signals at most.");
    }
    DrawMap();
    FillList();
}

void TTimingClusterWnd::MapPanel1MouseDown(Qt::MouseButton button, const PointInfo& point,
                                           QPoint pixel) {
    const int node = net.NodeInPoint(point);
    if (!AsSignal(net.NetNode(node)))
        MapPanel1->SetLineStat(lsRubberBand, point);
    else if (button == Qt::LeftButton)
        ToggleNode(node, Removal::Allowed);
    else
        PopUp(node, MapPanel1->mapToGlobal(pixel));
}

void TTimingClusterWnd::MapPanel1Rubber(const LineInfo& corners) {
    const auto [left, right] = std::minmax({corners.x1, corners.x2});
    const auto [bottom, top] = std::minmax({corners.y1, corners.y2});
    MapPanel1->SetLineStat(lsReady);
    for (int id = 1; id <= net.mMaxNodeId; ++id) {
        const TCNode* signal = AsSignal(net.NetNode(id));
        if (!signal) continue;
        const PointInfo at = signal->mCNodePoint;
        if (at.x >= left && at.x <= right && at.y >= bottom && at.y <= top)
            ToggleNode(id, Removal::NotAllowed);
    }
}

void TTimingClusterWnd::PopUp(int menuNode, QPoint menuPnt) {
    auto* PopupMenu1 = new QMenu(this);
    PopupMenu1->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [&](const char* caption, std::function<void()> action) {
        connect(PopupMenu1->addAction(caption), &QAction::triggered, this,
                [action] { Guarded(action); });
    };
    const bool listed = nodes.IntegerValueListIndex(menuNode) >= 0;
    add(listed ? "&Remove From Cluster" : "&Add To Cluster",
        [=, this] { ToggleNode(menuNode, Removal::Allowed); });
    add("&Set Color", [=, this] { PickNodeColor(menuNode, menuPnt); });
    add("&Jump to Intersection", [=, this] {
        jumpNode = menuNode;
        accept();
    });
    PopupMenu1->popup(menuPnt);
}

void TTimingClusterWnd::PickNodeColor(int id, QPoint at) {
    TCNode& node = *net.NetNode(id);
    Colour colour = node.reprColor;
    if (!TColorSel(this).Show2(colour, go13x24, at)) return;
    {
        const NodeEdit edit(node, dirTiming);
        node.reprColor = colour;
    }
    DrawMap();
    FillList();
}

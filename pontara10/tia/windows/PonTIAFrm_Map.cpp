// The map of the TIA window.
#include "CommonExceptionsUnit.h"
#include "PictureStore.h"
#include "PonMapFrm.h"
#include "PonTIAFrm.h"
#include <QKeyEvent>
#include <QMenu>
#include <QToolBar>
#include <QToolButton>

namespace {

constexpr struct {
    const char *caption, *hint;
    Colour TIAMapSettings::*colour;
} kColourMenus[] = {
    {"Origin Color", "Color of Origins", &TIAMapSettings::FOriginColor},
    {"Driveway Color", "Color used to draw driveways.", &TIAMapSettings::FDrivewayColor},
    {"Route Color", "Color used when drawing routes.", &TIAMapSettings::FRouteColor},
    {"Highlight Color", "Color used when highlighting a node.", &TIAMapSettings::FHighlightColor}};

constexpr std::pair<const char*, Colour> kNamedColours[] = {
    {"Black", 0x000000},  {"Gray", 0x808080},     {"Silver", 0xC0C0C0}, {"White", 0xFFFFFF},
    {"Maroon", 0x000080}, {"Red", 0x0000FF},      {"Orange", 0x0080FF}, {"Yellow", 0x00FFFF},
    {"Olive", 0x008080},  {"Lime", 0x00FF00},     {"Green", 0x008000},  {"Teal", 0x808000},
    {"Aqua", 0xFFFF00},   {"Sky Blue", 0xF0CAA6}, {"Blue", 0xFF0000},   {"Navy", 0x800000},
    {"Purple", 0x800080}, {"Fuchsia", 0xFF00FF}};

QIcon Swatch(Colour colour) {
    QPixmap picture(16, 16);
    picture.fill(Qt::gray);
    QPainter(&picture).fillRect(1, 1, 14, 14, QPainterDevice::ToColor(colour));
    return picture;
}

} // namespace

void TfrmTIA::ConnectMap() {
    MapPanel1->setFocusPolicy(Qt::StrongFocus);
    MapPanel1->OnZoomMap = [this](const PointInfo&, int) { MapPanel1ZoomMap(); };
    MapPanel1->OnFindExts = [this](RectInfo& range, int& smallestView) {
        MapPanel1FindExts(range, smallestView);
    };
    MapPanel1->OnSetStatus = [this](eLineStat, const std::string&, Colour, bool) {
        MapPanel1SetStatus();
    };
    MapPanel1->OnMouseDown = [this](eLineStat, Qt::MouseButton, Shift, const PointInfo& point,
                                    QPoint) { MapPanel1MouseDown(point); };
}

void TfrmTIA::MapPanel1ZoomMap() {
    networkPicture = {};
    DoDrawMap();
}

void TfrmTIA::MapPanel1FindExts(RectInfo& range, int& smallestView) {
    FNet.FindExts();
    range = FNet.Range();
    smallestView = FNet.mIsMetric ? 20000 : 8000;
}

void TfrmTIA::MapPanel1SetStatus() {
    const eLineStat mode = MapPanel1->LineStat();
    btnHandTool->setChecked(mode == lsPan || mode == lsPanDrag);
    btnZoomWindow->setChecked(mode == lsZoomBox1 || mode == lsZoomBox2);
}

void TfrmTIA::AddMapTools(QToolBar& bar) {
    auto* settings = new QToolButton;
    settings->setIcon(Picture("map-settings"));
    settings->setText("TIA Map Settings");
    settings->setToolTip("Define Map Settings");
    settings->setToolButtonStyle(bar.toolButtonStyle());
    settings->setPopupMode(QToolButton::InstantPopup);
    settings->setMenu(BuildMapSettings());
    bar.addWidget(settings);

    TMapPanel6* map = MapPanel1;
    const auto add = [&](const char* picture, const char* hint, std::function<void()> command) {
        QAction* tool = AddTool(bar, picture, hint, hint, std::move(command));
        static_cast<QToolButton*>(bar.widgetForAction(tool))
            ->setToolButtonStyle(Qt::ToolButtonIconOnly);
        return tool;
    };
    btnHandTool = add("drag-map", "Drag Map [End]",
                      [map] { map->SetLineStat(map->LineStat() == lsPan ? lsReady : lsPan); });
    add("zoom-out", "Zoom Out [Page Up]", [map] { map->ZoomOutClick(); });
    add("zoom-in", "Zoom In [Page Down]", [map] { map->ZoomInClick(); });
    add("zoom-all", "Zoom All [Home]", [map] { map->ZoomAll(); });
    btnZoomWindow = add("zoom-window", "Zoom Window (W)", [map] { map->SetLineStat(lsZoomBox1); });
    add("zoom-scale", "Zoom Scale [S]", [this] { AskForScale(*MapPanel1, FNet.mIsMetric); });
    for (QAction* mode : {btnHandTool, btnZoomWindow}) mode->setCheckable(true);
}

QMenu* TfrmTIA::BuildMapSettings() {
    auto* menu = new QMenu(this);
    menu->setToolTipsVisible(true);
    const auto changed = [this] { Command([this] { mapSettings.SaveColors(); }); };
    for (const auto& [caption, hint, field] : kColourMenus) {
        QMenu* colours = menu->addMenu(Swatch(mapSettings.*field), caption);
        colours->menuAction()->setToolTip(hint);
        for (const auto& [name, colour] : kNamedColours)
            colours->addAction(Swatch(colour), name, this, [=, this] {
                mapSettings.*field = colour;
                colours->setIcon(Swatch(colour));
                changed();
            });
    }
    menu->addSeparator();
    QAction* showNodes = menu->addAction("Show Node Numbers", this, [=, this](bool checked) {
        mapSettings.FShowNode = checked;
        changed();
    });
    showNodes->setCheckable(true);
    showNodes->setChecked(mapSettings.FShowNode);
    return menu;
}

void TfrmTIA::showEvent(QShowEvent* event) {
    SuiteDialog::showEvent(event);
    if (event->spontaneous()) return;
    Guarded([this] { MapPanel1->ZoomAll(); });
}

void TfrmTIA::PaintNetwork() {
    if (!networkPicture.isNull() && networkPicture.size() == MapPanel1->mMapPanelImage.size()) {
        MapPanel1->mMapPanelImage = networkPicture;
        return;
    }
    if (auto* map = dynamic_cast<TMapWnd*>(Main.ChildForm(cwMap)))
        map->PaintNetwork(*MapPanel1);
    else
        MapPanel1->mMapPanelImage.fill(Qt::white);
    networkPicture = MapPanel1->mMapPanelImage;
}

void TfrmTIA::DoDrawMap() {
    if (!isVisible() || MapPanel1->GetScle() <= 0) return;
    PaintNetwork();
    if (TIAPane* pane = OpenPane()) {
        TIAMapPainter painter(*MapPanel1, FNet, mapSettings);
        for (const int node : pane->HighlightedNodes()) painter.DrawHighlightRing(node);
        pane->DrawOverMap(painter);
    }
    MapPanel1->PaintHighlights(MapCanvas(*MapPanel1).world);
    MapPanel1->FinishDraw();
    MapPanel1->FInvalid = false;
}

void TfrmTIA::BringIntoView(const RouteList& nodes, const QRegion& panes) {
    const QRect map = MapPanel1->rect();
    const PointInfo& corner = MapPanel1->GetPoint();
    const double pixel = MapPanel1->GetScle() / 4.0; // in world units
    std::vector<int> x, y;
    QRegion rings;
    for (const int id : nodes)
        if (const TCNode* node = FNet.NetNode(id)) {
            x.push_back(node->mCNodePoint.x);
            y.push_back(node->mCNodePoint.y);
            rings += QRectF((x.back() - corner.x) / pixel - 12, (corner.y - y.back()) / pixel - 12,
                            24, 24)
                         .toRect();
        }
    const QRegion free = QRegion(map) - panes;
    if ((rings - free).isEmpty()) return;
    QRegion beside = free; // from top to bottom
    for (const QRect& pane : panes) beside -= QRect(pane.x(), 0, pane.width(), map.height());
    QRect room;
    for (const QRegion& region : {beside, free})
        for (const QRect& part : region)
            if (part.width() * part.height() > room.width() * room.height()) room = part;
    if (room.isEmpty()) return;
    const auto [west, east] = std::ranges::minmax(x);
    const auto [south, north] = std::ranges::minmax(y);
    // The scale is that of four pixels; a fifth of the room stays free around the nodes.
    const int scale = std::max({MapPanel1->GetScle(), 5 * (east - west) / room.width(),
                                5 * (north - south) / room.height()});
    const QPoint middle = room.center();
    MapPanel1->SetPos({(west + east) / 2 - middle.x() * scale / 4,
                       (south + north) / 2 + middle.y() * scale / 4, 0},
                      scale);
}

void TfrmTIA::MapPanel1MouseDown(const PointInfo& point) {
    TIAPane* pane = OpenPane();
    if (!pane) return;
    int node =
        TIAMapPainter(*MapPanel1, FNet, mapSettings).NodeInRing(pane->HighlightedNodes(), point);
    if (node == 0) node = FNet.NodeInPoint(point);
    if (node > 0) Command([&] { pane->NodeClicked(node); });
}

// Escape ends a mode of the map, never the window.
void TfrmTIA::keyPressEvent(QKeyEvent* event) {
    uint16_t key = KeyCodeOf(*event);
    Guarded([&] {
        if (key == Key::Escape) return MapPanel1->SetLineStat(lsReady);
        if (!MapPanel1->hasFocus()) return;
        if (key == 'S' && event->modifiers() == Qt::NoModifier)
            return AskForScale(*MapPanel1, FNet.mIsMetric);
        if (key == 'W') return MapPanel1->SetLineStat(lsZoomBox1);
        MapPanel1->CheckKeyDown(key, ShiftOf(*event));
    });
}

void TfrmTIA::wheelEvent(QWheelEvent* event) {
    if (MapPanel1->underMouse()) MapPanel1->ZoomByWheel(*event);
}

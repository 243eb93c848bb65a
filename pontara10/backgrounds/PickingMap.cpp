#include "PickingMap.h"
#include "CommonExceptionsUnit.h"
#include "DrawnNetwork.h"
#include "PictureStore.h"
#include "PonMapFrm.h"
#include "RangeEdit.h"
#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>

TRangeEdit* NewCoordinateEdit(int decimals) {
    auto* edit = new TRangeEdit;
    edit->SetRange(-999'999'999, 999'999'999);
    edit->SetDecimal(decimals);
    edit->setFixedWidth(100);
    return edit;
}

PickingMap::PickingMap(TSNetwork& network)
    : MapPanel1(new TMapPanel6), net(network), Panel1(new QLabel) {
    views[false] = {PointInfo{net.mNetworkScreenPoint.x, net.mNetworkScreenPoint.y},
                    std::max(net.mFeetPer4Points * 3, 1)};
    setFocusPolicy(Qt::StrongFocus);
    MapPanel1->setMinimumSize(640, 380);
    MapPanel1->OnZoomMap = [this](const PointInfo&, int) { PaintBitmapScale(); };
    MapPanel1->OnFindExts = [this](RectInfo& range, int& smallestView) {
        range = Extents();
        const int smallestOfNetwork = net.mIsMetric ? 20000 : 8000;
        smallestView = bShowBitmap ? 0 : smallestOfNetwork;
    };
    MapPanel1->OnMouseDown = [this](eLineStat mode, Qt::MouseButton button, Shift,
                                    const PointInfo& point, QPoint) {
        setFocus();
        if (button == Qt::LeftButton && (mode == lsReady || mode == lsGunshot)) Pick(point);
    };
    MapPanel1->OnSetStatus = [this](eLineStat mode, const std::string&, Colour, bool) {
        zoomWindow->setChecked(mode == lsZoomBox1 || mode == lsZoomBox2);
        dragMap->setChecked(mode == lsPan || mode == lsPanDrag);
    };
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addLayout(BuildTools());
    rows->addWidget(MapPanel1, 1);
}

PickingMap::~PickingMap() = default;

QLayout* PickingMap::BuildTools() {
    auto* row = new QHBoxLayout;
    const auto add = [&](const char* icon, const char* hint, std::function<void()> command) {
        auto* button = new QToolButton;
        button->setIcon(Picture(icon));
        button->setIconSize({20, 20});
        button->setToolTip(hint);
        button->setAutoRaise(true);
        connect(button, &QToolButton::clicked, this, [command] { Guarded(command); });
        row->addWidget(button);
        return button;
    };
    add("zoom-in", "Zoom In [Page Down]", [this] { MapPanel1->ZoomInClick(); });
    add("zoom-out", "Zoom Out [Page Up]", [this] { MapPanel1->ZoomOutClick(); });
    zoomWindow =
        add("zoom-window", "Zoom Window (W)", [this] { MapPanel1->SetLineStat(lsZoomBox1); });
    add("zoom-all", "Zoom All [Home]", [this] { MapPanel1->ZoomAll(); });
    add("zoom-scale", "Zoom Scale [S]", [this] { AskForScale(*MapPanel1, net.mIsMetric); });
    dragMap = add("drag-map", "Drag Map [End]", [this] {
        MapPanel1->SetLineStat(MapPanel1->LineStat() == lsPan ? lsReady : lsPan);
    });
    for (QToolButton* mode : {zoomWindow, dragMap}) mode->setCheckable(true);
    row->addSpacing(12);
    row->addWidget(Panel1, 1);
    return row;
}

TRangeEdit* PickingMap::NewLengthEdit() const {
    return NewCoordinateEdit(net.MetDec() + 1);
}

void PickingMap::SetPicture(const std::filesystem::path& file, QSize size) {
    picture.GetOrAddBackObj(file).SetBackObjBitmap(0, 0, size.width(), -size.height(), 1, 1);
}

void PickingMap::SetPrompt(const QString& text) {
    Panel1->setText("<b>" + text + "</b>");
    if (MapPanel1->LineStat() != lsReady) MapPanel1->SetLineStat(lsReady);
}

// ---- the views ----

RectInfo PickingMap::Extents() const {
    if (bShowBitmap) return picture.GetBackObj(0).GetBackObjRect();
    net.FindExts();
    return net.Range();
}

void PickingMap::ShowView(bool bitmap) {
    if (isVisible() && MapPanel1->GetScle() > 0)
        views[bShowBitmap] = {MapPanel1->GetPoint(), MapPanel1->GetScle()};
    bShowBitmap = bitmap;
    if (!isVisible()) return;
    const auto [corner, scale] = views[bitmap];
    MapPanel1->SetRange(Extents());
    scale > 0 ? MapPanel1->SetPos(corner, scale) : MapPanel1->ZoomAll();
    PaintBitmapScale();
}

void PickingMap::showEvent(QShowEvent*) {
    for (QWidget* control : window()->findChildren<QWidget*>())
        if (!isAncestorOf(control) && control->focusPolicy() != Qt::NoFocus)
            control->installEventFilter(this);
    Guarded([this] { ShowView(bShowBitmap); });
}

void PickingMap::PaintBitmapScale() {
    if (MapPanel1->GetScle() <= 0) return;
    SIM_NetworkTerrain& terrain = net.Drawn().Terrain();
    MapPanel1->mMapPanelImage.fill(
        QPainterDevice::ToColor(terrain.settings.colours[0][miBackground]));
    MapCanvas canvas(*MapPanel1, MapCanvas::Edges::Smooth);
    if (bShowBitmap) {
        pixels.Prepare(picture, canvas.world, {}, false, [](const std::string&) {});
        pixels.Paint(picture, canvas.world, canvas.painter);
    } else {
        if (!scene) terrain.MakeNetworkScene(*(scene = std::make_unique<SIM_Scene>()), false);
        canvas.device.FadeFineLines();
        scene->PaintScene(SceneWorld(canvas.world), canvas.device, RasterOp::Copy, NoColour);
    }
    MapPanel1->FInvalid = false;
    MapPanel1->FinishDraw();
}

// ---- mouse and keys ----

void PickingMap::Pick(PointInfo point) const {
    if (const TCNode* node = bShowBitmap ? nullptr : net.NetNode(net.NodeInPoint(point)))
        point = node->mCNodePoint;
    onPick(point);
}

// The zoom keys work in the whole dialog; an edit keeps those that move its cursor.
bool PickingMap::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress) return false;
    auto* press = static_cast<QKeyEvent*>(event);
    const uint16_t key = KeyCodeOf(*press);
    const bool zooms = key == 'W' || key == Key::PageUp || key == Key::PageDown ||
                       (key == 'S' && press->modifiers() == Qt::NoModifier);
    if (!zooms && (qobject_cast<QLineEdit*>(watched) || (key != Key::Home && key != Key::End)))
        return false;
    keyPressEvent(press);
    press->accept();
    return true;
}

void PickingMap::keyPressEvent(QKeyEvent* event) {
    const bool control = event->modifiers() == Qt::ControlModifier;
    uint16_t key = KeyCodeOf(*event);
    Guarded([&] {
        if (key == 'W') MapPanel1->SetLineStat(lsZoomBox1);
        if (key == 'S' && event->modifiers() == Qt::NoModifier)
            AskForScale(*MapPanel1, net.mIsMetric);
        if (key == 'C' && control) MapPanel1->SetLineStat(lsGunshot);
        MapPanel1->CheckKeyDown(key, ShiftOf(*event));
    });
    if (key != 0) event->ignore();
}

void PickingMap::wheelEvent(QWheelEvent* event) {
    MapPanel1->ZoomByWheel(*event);
}

#include "PonViewportFrm.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "PictureStore.h"
#include <QHBoxLayout>
#include <QWheelEvent>

TfrmViewport::TfrmViewport(IMainWindow& main, TMapWnd& map)
    : MapPanel(new TMapPanel6), map(map), _net(*main.FLoadedNetwork) {
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_QuitOnClose, false); // the program ends with its main window
    setMinimumSize(200, 225);
    resize(560, 420);

    auto* pnlTools = new QWidget;
    pnlTools->setFixedWidth(35);
    auto* tools = new QVBoxLayout(pnlTools);
    tools->setContentsMargins(4, 4, 4, 4);
    tools->setSpacing(2);
    sbZoomAll = AddTool("zoom-all", "Zoom All", [this] { MapPanel->ZoomAll(); });
    sbZoomIn = AddTool("zoom-in", "Zoom In", [this] { MapPanel->ZoomInClick(); });
    sbZoomOut = AddTool("zoom-out", "Zoom Out", [this] { MapPanel->ZoomOutClick(); });
    sbHand = AddTool("drag-map", "Drag", [this] {
        MapPanel->SetLineStat(MapPanel->LineStat() == lsPan ? lsReady : lsPan);
    });
    sbZoomWin =
        AddTool("zoom-window", "Zoom Window", [this] { MapPanel->SetLineStat(lsZoomBox1); });
    sbZoomScale =
        AddTool("zoom-scale", "Zoom Scale", [this] { AskForScale(*MapPanel, _net.mIsMetric); });
    sbPin = AddTool("pin", "Lock / Unlock viewport to stay on top.", [this] {
        setWindowFlag(Qt::WindowStaysOnTopHint, sbPin->isChecked());
        show(); // a change of its kind hides a window
    });
    for (QToolButton* button : {sbHand, sbZoomWin, sbPin}) button->setCheckable(true);
    for (QToolButton* button : {sbZoomAll, sbZoomIn, sbZoomOut, sbHand, sbZoomWin, sbZoomScale})
        tools->addWidget(button);
    tools->addStretch();
    tools->addWidget(sbPin);

    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(0);
    columns->addWidget(pnlTools);
    columns->addWidget(MapPanel, 1);

    MapPanel->OnZoomMap = [this](const PointInfo&, int) { Redraw(); };
    MapPanel->OnFindExts = [this](RectInfo& range, int& smallestView) {
        _net.FindExts();
        range = _net.Range();
        smallestView = _net.mIsMetric ? 20000 : 8000;
    };
    MapPanel->OnSetStatus = [this](eLineStat, const std::string&, Colour, bool) { ShowMode(); };
    mapPainted = map.OnPainted.Subscribe([this] {
        if (shown != this->map.TimesDrawn()) Redraw(); // the map may just have moved
    });
}

QToolButton* TfrmViewport::AddTool(const char* picture, const QString& hint,
                                   const std::function<void()>& action) {
    auto* button = new QToolButton;
    button->setIcon(Picture(picture));
    button->setToolTip(hint);
    button->setAutoRaise(true);
    button->setFixedSize(27, 27);
    connect(button, &QToolButton::clicked, this, [this, action] {
        Guarded(action);
        ShowMode();
    });
    return button;
}

void TfrmViewport::ShowMode() {
    const eLineStat mode = MapPanel->LineStat();
    sbHand->setChecked(mode == lsPan || mode == lsPanDrag);
    sbZoomWin->setChecked(mode == lsZoomBox1 || mode == lsZoomBox2);
}

void TfrmViewport::AddToViewport(const LineInfo& corners) {
    const int margin = _net.mIsMetric ? 300 : 100;
    const int left = std::min(corners.x1, corners.x2) - margin,
              right = std::max(corners.x1, corners.x2) + margin;
    const int top = std::max(corners.y1, corners.y2) + margin,
              bottom = std::min(corners.y1, corners.y2) - margin;
    const int scale = std::max(MulDiv(right - left, 4, MapPanel->width()),
                               MulDiv(top - bottom, 4, MapPanel->height()));
    MapPanel->SetPos({left, top}, std::max(scale, 1));
    MapPanel->SetRange(_net.Range());
}

void TfrmViewport::Redraw() {
    shown = map.TimesDrawn();
    map.PaintNetwork(*MapPanel);
}

void TfrmViewport::wheelEvent(QWheelEvent* event) {
    event->accept();
    MapPanel->ZoomByWheel(*event);
}

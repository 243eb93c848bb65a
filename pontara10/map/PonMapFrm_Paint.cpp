#include "CodePageText.h"
#include "PonMapFrm.h"
#include "Prompts.h"
#include "WindowHelpers.h"
#include <QGuiApplication>
#include <QPrinter>
#include <QScopeGuard>

namespace {

constexpr Colour kBlue = 0xFF0000;

// The drawn network counts in tenths of the network's unit.
int Tenfold(double value) {
    return static_cast<int>(std::clamp(std::floor(value * 10 + 0.5), -1.05e9, 1.05e9));
}

WorldInfo SceneWorld(const WorldInfo& world) {
    WorldInfo scene = world;
    scene.mWorldLeft = Tenfold(world.mWorldLeft);
    scene.mWorldTop = Tenfold(world.mWorldTop);
    scene.mWorldRight = Tenfold(world.mWorldRight);
    scene.mWorldBottom = Tenfold(world.mWorldBottom);
    scene.mWorldToOutputDiv = MulChk(world.mWorldToOutputDiv, 10);
    return scene;
}

} // namespace

void TMapWnd::RebuildScenes() {
    if (mNetworkScene) return;
    if (terrainIsStale) {
        Main.DoSetStatus("Generating Links", kBlue);
        gNetworkTerrain.MakeTerrainFromNetwork(false);
        Main.DoClearStatus();
    } else {
        gNetworkTerrain.MakePartialNetwork();
    }
    terrainIsStale = false;
    mNetworkScene = std::make_unique<SIM_Scene>();
    gNetworkTerrain.MakeNetworkScene(*mNetworkScene, false);
    painted.scale = 0;
}

// ---- screen ----

void TMapWnd::PaintMap() {
    const int scale = MapPanel1->GetScle();
    if (scale <= 0 || MapPanel1->size().isEmpty()) return;
    RebuildScenes();

    const QSize size = MapPanel1->mMapPanelImage.size();
    const PointInfo corner = MapPanel1->GetPoint();
    const auto pixels = [scale](int distance) { return Round(distance * 4.0 / scale); };
    const QPoint moved = painted.scale == scale && painted.picture.size() == size
                             ? QPoint(pixels(corner.x - painted.anchor.x), pixels(painted.anchor.y - corner.y)) - painted.moved
                             : QPoint(size.width(), size.height());
    if (std::abs(moved.x()) < size.width() && std::abs(moved.y()) < size.height()) {
        MovePicture(moved);
    } else {
        if (painted.picture.size() != size) painted.picture = QImage(size, QImage::Format_RGB32);
        painted.anchor = corner;
        painted.moved = {};
        painted.scale = scale;
        PaintPart(painted.picture.rect());
    }

    MapPanel1->mMapPanelImage = painted.picture;
    {
        MapCanvas canvas(*MapPanel1);
        DrawSelectionHighlight(canvas.world);
    }
    MapPanel1->FinishDraw();
    MapPanel1->FInvalid = false;
}

// The view moved over the same map: most of the picture stays, only the strips that came into view are painted.
void TMapWnd::MovePicture(QPoint pixels) {
    if (pixels.isNull()) return;
    QImage moved(painted.picture.size(), QImage::Format_RGB32);
    QPainter painter(&moved);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(-pixels, painted.picture);
    painter.end();
    painted.picture = std::move(moved);
    painted.moved += pixels;

    const QRect all = painted.picture.rect(), known = all.intersected(all.translated(-pixels));
    for (const QRect& strip : QRegion(all).subtracted(known)) PaintPart(strip);
}

void TMapWnd::PaintPart(const QRect& part) {
    const auto& colours = gNetworkTerrain.settings.colours[0];
    QPainter painter(&painted.picture);
    painter.setClipRect(part);
    painter.fillRect(part, QPainterDevice::ToColor(colours[miBackground]));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(part.topLeft());
    QPainterDevice device(painter);

    const double unitsPerPixel = painted.scale / 4.0;
    const QPoint corner = part.topLeft() + painted.moved;
    const double left = painted.anchor.x + corner.x() * unitsPerPixel, top = painted.anchor.y - corner.y() * unitsPerPixel;
    const WorldInfo world{Tenfold(left),
                          Tenfold(top),
                          Tenfold(left + part.width() * unitsPerPixel),
                          Tenfold(top - part.height() * unitsPerPixel),
                          4,
                          painted.scale * 10,
                          &device,
                          0};
    gNetworkTerrain.SetFarLayers(*mNetworkScene, unitsPerPixel > (Net().mIsMetric ? 30 : 10));
    mNetworkScene->PaintScene(world, device, RasterOp::Copy, NoColour);
}

// ---- paper ----

void TMapWnd::PaintMapForPrint(PaintDevice& canvas, const WorldInfo& world, QSize pixels, int dotsPerInch) {
    constexpr Colour white = 0xFFFFFF;
    const Colour background = gNetworkTerrain.settings.colours[1][miBackground];
    if (background != white) {
        canvas.SetPen({background, 1, PenStyle::Clear});
        canvas.SetBrush(background);
        canvas.Polygon(
            std::array<DevicePoint, 4>{{{0, 0}, {pixels.width(), 0}, {pixels.width(), pixels.height()}, {0, pixels.height()}}});
    }
    RebuildScenes();
    SIM_Scene scene;
    gNetworkTerrain.MakeNetworkScene(scene, true);
    const double unitsPerDot = double(world.mWorldToOutputDiv) / world.mWorldToOutputMul;
    gNetworkTerrain.SetFarLayers(scene, unitsPerDot > (Net().mIsMetric ? 4500.0 : 1500.0) / dotsPerInch);
    scene.PaintScene(SceneWorld(world), canvas, RasterOp::Copy, NoColour);
}

// The middle of the screen's view, as wide as the printed picture.
WorldInfo TMapWnd::PrintMapping(QSize pixels, int dotsPerInch) const {
    const TSNetwork& net = Net();
    const QSize screen = MapPanel1->size();
    const int scale = net.mFeetPer4Points;
    WorldInfo world;
    world.mWorldToOutputDiv = MulChk(scale, screen.width());
    world.mWorldToOutputMul = pixels.width() * 4;
    const int x = net.mNetworkScreenPoint.x + MulDiv(screen.width(), scale, 8);
    const int y = net.mNetworkScreenPoint.y - MulDiv(screen.height(), scale, 8);
    const int halfWidth = MulDiv(pixels.width(), world.mWorldToOutputDiv, 2 * world.mWorldToOutputMul);
    const int halfHeight = MulDiv(pixels.height(), world.mWorldToOutputDiv, 2 * world.mWorldToOutputMul);
    world.mWorldLeft = x - halfWidth;
    world.mWorldRight = x + halfWidth;
    world.mWorldTop = y + halfHeight;
    world.mWorldBottom = y - halfHeight;
    world.mWorldMinWidth = dotsPerInch < 200 ? 0 : 2;
    return world;
}

void TMapWnd::PrintMapWindow() {
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(QString::fromStdString(ToDisplay(Main.DoGetNetworkFileName())) + " - Map");
    if (!ShowPrinterSetup(printer, this)) return;
    Main.DoSetStatus("Printing Map", clBlack);
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto done = qScopeGuard([] { QGuiApplication::restoreOverrideCursor(); });
    QPainter painter;
    if (painter.begin(&printer))
        PrintPage(painter, printer.logicalDpiY());
    else
        Prompts().Message({"The map could not be printed.", mtError});
    Main.DoClearStatus();
}

// A frame around the map, above it what it is and what it shows.
void TMapWnd::PrintPage(QPainter& painter, int dotsPerInch) {
    const QRect page(0, 0, painter.device()->width(), painter.device()->height());
    QFont font("Arial");
    font.setPixelSize(dotsPerInch / 7);
    painter.setFont(font);
    const QRect head(0, 0, page.width(), dotsPerInch / 4);
    painter.drawText(head, Qt::AlignLeft | Qt::AlignTop, QString::fromStdString(ToDisplay(GetMapCaption())));
    painter.drawText(head, Qt::AlignRight | Qt::AlignTop, QString::fromStdString(ToDisplay(GetMapDescription())));

    const QRect frame = page.adjusted(0, head.height(), -1, -1);
    painter.save();
    painter.setClipRect(frame);
    painter.translate(frame.topLeft());
    QPainterDevice device(painter);
    WorldInfo world = PrintMapping(frame.size(), dotsPerInch);
    world.mWorldOutputHandle = &device;
    PaintMapForPrint(device, world, frame.size(), dotsPerInch);
    painter.restore();
    painter.setPen(QPen(Qt::black, dotsPerInch / 100));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(frame);
}

std::string TMapWnd::GetMapCaption() const {
    const TSNetwork& net = Net();
    if (!net.FileDesc.empty()) return "Map - " + net.FileDesc;
    if (!net.NetworkFileName.empty()) return "Map - " + net.NetworkFileName.string();
    return "Pontara Map";
}

std::string TMapWnd::GetMapDescription() const {
    struct Name {
        int shown;
        const char* text;
    };
    constexpr Name kDiagrams[] = {{ttSplit, "Maximum Green Times"},
                                  {ttGreen, "Start of Green Time"},
                                  {ttYellow, "Start of Yellow Time"},
                                  {ttVC, "Volume to Capacity Ratios"},
                                  {ttDelay, "Movement Delay"},
                                  {ttPhase, "Phases"},
                                  {ttSpeed, "Distance, Speed, and Travel Time"},
                                  {ttLanes, "Lane Diagrams"},
                                  {ttLOS, "Level of Service"}};
    constexpr Name kInformation[] = {{giNodeNumber, "Node Numbers"},
                                     {giCycles, "Cycle Lengths"},
                                     {giNatCycles, "Natural Cycle Lengths"},
                                     {giAverageDelay, "Average Delays"},
                                     {giLOS, "Levels of Service"},
                                     {giCFCurrent, "Current Coordinatability Factors"},
                                     {giCFNatural, "Natural Coordinatability Factors"},
                                     {giZones, "Zone Assignments"},
                                     {giLocks, "Locked Timings"},
                                     {giICU, "Intersection Capacity Utilization"},
                                     {giVolBal, "Volume Balance Between Intersections"}};
    const TSNetwork& net = Net();
    for (const Name& name : kDiagrams)
        if (name.shown == net.mMapDiagramType) return name.text;
    for (const Name& name : kInformation)
        if (name.shown == net.mMapNodeInfoType) return name.text;
    return net.mMapDiagramType == ttVolumes ? "Volumes" : "";
}

#include "DrawnNetwork.h"
#include "InParallel.h"
#include "MapPainting.h"
#include "PonMapFrm.h"
#include "TileCredit.h"
#include "Wrapping.h"
#include <cstring>

namespace {

constexpr Colour kBlue = 0xFF0000;

// What was at `by` comes to the upper left corner.
void ShiftPixels(QImage& picture, QPoint by) {
    const int height = picture.height();
    const std::ptrdiff_t line = picture.bytesPerLine(),
                         across = std::ptrdiff_t{std::abs(by.x())} * 4;
    uchar* const bits = picture.bits();
    for (int i = 0; i < height; ++i) {
        // away from the lines that are still needed
        const int to = by.y() >= 0 ? i : height - 1 - i, from = to + by.y();
        if (from < 0 || from >= height) break;
        const std::ptrdiff_t target = by.x() < 0 ? across : 0, source = by.x() < 0 ? 0 : across;
        std::memmove(bits + to * line + target, bits + from * line + source,
                     static_cast<std::size_t>(line - across));
    }
}

} // namespace

WorldInfo SceneWorld(const WorldInfo& world) {
    WorldInfo scene = world;
    for (int* edge : {&scene.mWorldLeft, &scene.mWorldTop, &scene.mWorldRight, &scene.mWorldBottom})
        *edge = Tenfold(*edge);
    scene.mWorldToOutputDiv = MulChk(world.mWorldToOutputDiv, 10);
    return scene;
}

void TMapWnd::RebuildScenes() {
    if (mNetworkScene && Net().mDiagramScene) return;
    UpdateNetworkScene();
    if (!Net().mDiagramScene)
        Net().MakeDiagramScene(gNetworkTerrain.settings.colours[0][miNodeNumbers]);
}

void TMapWnd::UpdateNetworkScene() {
    DrawnNetwork& drawn = Net().Drawn();
    const bool takesLong = drawn.NeedsBuilding();
    if (takesLong) Main.DoSetStatus("Generating Links", kBlue);
    drawn.Terrain();
    if (takesLong) Main.DoClearStatus();
    if (std::exchange(sceneOfBuild, drawn.TimesBuilt()) != drawn.TimesBuilt())
        mNetworkScene.reset();
    if (!mNetworkScene || mNetworkScene->IsMostlyReplaced()) {
        mNetworkScene = std::make_unique<PartedScene>();
        sceneSettings = gNetworkTerrain.settings;
    }
    gNetworkTerrain.UpdateNetworkScene(*mNetworkScene);
    ++timesDrawn;
    painted.isCurrent = false;
}

// ---- screen ----

void TMapWnd::PaintMap() {
    const int scale = MapPanel1->GetScle();
    if (scale <= 0 || MapPanel1->size().isEmpty()) return;
    WorldInfo view;
    MapPanel1->SetWorldInfoToScreen(view);
    PrepareBackgrounds(backgrounds, view);
    RebuildScenes();

    const QSize size = MapPanel1->mMapPanelImage.size();
    const PointInfo corner = MapPanel1->GetPoint();
    const auto pixels = [&](int distance) {
        return Round(double(distance) * MapPanel1->Density() / scale);
    };
    const QPoint moved =
        painted.scale == scale && painted.picture.size() == size
            ? QPoint(pixels(corner.x - painted.anchor.x), pixels(painted.anchor.y - corner.y)) -
                  painted.moved
            : QPoint(size.width(), size.height());
    if (std::abs(moved.x()) < size.width() && std::abs(moved.y()) < size.height()) {
        if (painted.isCurrent) {
            MovePicture(moved);
        } else { // an edit shifts nothing, not even by a part of a pixel
            painted.moved += moved;
            PaintPart(painted.picture.rect());
        }
    } else {
        if (painted.picture.size() != size) painted.picture = QImage(size, QImage::Format_RGB32);
        painted.anchor = corner;
        painted.moved = {};
        painted.scale = scale;
        PaintPart(painted.picture.rect());
    }
    painted.isCurrent = true;

    QImage& shown = MapPanel1->mMapPanelImage;
    std::memcpy(shown.bits(), painted.picture.constBits(),
                static_cast<std::size_t>(shown.sizeInBytes()));
    {
        MapCanvas canvas(*MapPanel1);
        DrawSelectionHighlight(canvas.world);
        if (gNetworkTerrain.settings.bitmapVisible && IsUsingBing(Net().mNetBackObjList))
            DrawTileLabel(canvas.painter, {0, size.height()}, MapPanel1->Density() / 4.0);
    }
    MapPanel1->FinishDraw();
    MapPanel1->FInvalid = false;
    OnPainted.Fire();
}

void TMapWnd::PaintNetwork(TMapPanel6& panel) {
    if (panel.GetScle() <= 0) return;
    if (!mNetworkScene) UpdateNetworkScene();
    {
        MapCanvas canvas(panel, MapCanvas::Edges::Smooth);
        panel.mMapPanelImage.fill(
            QPainterDevice::ToColor(gNetworkTerrain.settings.colours[0][miBackground]));
        gNetworkTerrain.SetFarLayers(*mNetworkScene, IsFar(panel.GetScle() / 4.0));
        canvas.device.FadeFineLines();
        PaintWhatFits(*mNetworkScene, SceneWorld(canvas.world));
    }
    panel.FinishDraw();
    panel.FInvalid = false;
}

// The view moved over the same map: most of the picture stays, only the strips that came into view
// are painted.
void TMapWnd::MovePicture(QPoint pixels) {
    if (pixels.isNull()) return;
    ShiftPixels(painted.picture, pixels);
    painted.moved += pixels;

    const QRect all = painted.picture.rect(), known = all.intersected(all.translated(-pixels));
    for (const QRect& strip : QRegion(all).subtracted(known)) PaintPart(strip);
}

// A large part is painted in bands, by as many threads as are free. They write straight into the
// picture: large allocations would cost more than the painting.
void TMapWnd::PaintPart(const QRect& part) {
    constexpr int lowestBand = 64;
    gNetworkTerrain.SetFarLayers(*mNetworkScene, IsFar(painted.scale / 4.0));
    {
        QPainter painter(&painted.picture);
        QPainterDevice device(painter);
        MeasureScenes(device);
    }
    uchar* const pixels = painted.picture.bits();
    const int bands = std::clamp(part.width() * part.height() / 50000, 1,
                                 std::max(part.height() / lowestBand, 1));
    InParallel(bands, [&](int i) {
        const int top = part.height() * i / bands, bottom = part.height() * (i + 1) / bands;
        PaintBand({part.left(), part.top() + top, part.width(), bottom - top}, pixels);
    });
}

void TMapWnd::PrepareBackgrounds(Backgrounds& read, const WorldInfo& world) {
    TSNetwork& net = Net();
    if (!gNetworkTerrain.settings.bitmapVisible || net.mNetBackObjList.Empty()) return;
    read.Prepare(net.mNetBackObjList, world, net.NetworkFileName.parent_path(), net.mIsMetric,
                 [this](const std::string& text) {
                     text.empty() ? Main.DoClearStatus() : Main.DoSetStatus(text, kBlue);
                 });
}

// `corner`, counted from the anchor, is the painter's 0, 0. Whole units and whole pixels meet at
// every fourth pixel of the window.
void TMapWnd::PaintBackgrounds(QPainter& painter, QPoint corner, QSize size) const {
    if (!gNetworkTerrain.settings.bitmapVisible || Net().mNetBackObjList.Empty()) return;
    const int density = MapPanel1->Density(), scale = painted.scale;
    const QPoint origin(corner.x() - ModCycle(corner.x(), density),
                        corner.y() - ModCycle(corner.y(), density));
    const int left = painted.anchor.x + origin.x() / density * scale,
              top = painted.anchor.y - origin.y() / density * scale;
    const int right = left + (size.width() / density + 2) * scale,
              bottom = top - (size.height() / density + 2) * scale;
    painter.save();
    painter.translate(origin - corner);
    backgrounds.Paint(Net().mNetBackObjList, {left, top, right, bottom, density, scale}, painter);
    painter.restore();
}

void TMapWnd::PaintBand(const QRect& band, uchar* pixels) const {
    constexpr int pixelSize = 4;
    // A wide line that runs just outside still shows. Every band begins on a whole unit, so that
    // all of them round alike.
    const int density = MapPanel1->Density();
    const auto margin = [density](int place) { return 4 * density + ModCycle(place, density); };
    const QPoint margins(margin(band.left() + painted.moved.x()),
                         margin(band.top() + painted.moved.y()));
    const auto bytesPerLine = painted.picture.bytesPerLine();
    QImage image(pixels + band.top() * bytesPerLine + band.left() * pixelSize, band.width(),
                 band.height(), bytesPerLine, QImage::Format_RGB32);
    image.fill(QPainterDevice::ToColor(gNetworkTerrain.settings.colours[0][miBackground]));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(-margins);
    const QRect drawn = band.adjusted(-margins.x(), -margins.y(), margins.x(), margins.y());
    const QPoint corner = drawn.topLeft() + painted.moved;
    PaintBackgrounds(painter, corner, drawn.size());
    QPainterDevice device(painter);
    device.FadeFineLines();
    const double unitsPerPixel = double(painted.scale) / density;
    const double left = painted.anchor.x + corner.x() * unitsPerPixel,
                 top = painted.anchor.y - corner.y() * unitsPerPixel;
    const WorldInfo world{Tenfold(left),
                          Tenfold(top),
                          Tenfold(left + drawn.width() * unitsPerPixel),
                          Tenfold(top - drawn.height() * unitsPerPixel),
                          density,
                          painted.scale * 10,
                          &device,
                          0};
    for (const SIM_Scene* scene : Scenes()) PaintWhatFits(*scene, world);
}

void TMapWnd::MeasureScenes(PaintDevice& device) const {
    for (const SIM_Scene* scene : Scenes()) MeasureScene(*scene, device);
}

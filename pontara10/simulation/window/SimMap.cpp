#include "SimMap.h"
#include "InParallel.h"
#include "MapPainting.h"
#include "SimSchedulerUnit.h"
#include "TileCredit.h"
#include <cstring>
#include <QThread>

namespace quillon {

SimMap::SimMap(TMapPanel6& mapPanel, TScheduler& simulation)
    : panel(mapPanel), scheduler(simulation) {}

SimMap::~SimMap() = default;

void SimMap::Clear() {
    mSchedulerScene.reset();
    ShowTraffic(nullptr);
}

void SimMap::RenewStreets() {
    mSchedulerScene = scheduler.MakeSchedulerScene();
}

void SimMap::ShowTraffic(std::unique_ptr<SIM_Scene> traffic) {
    ShowStatics({});
    mVehiclesScene = std::move(traffic);
}

void SimMap::ShowStatics(StaticGraphic wanted) {
    graphic = wanted;
    mTerrainScene.reset();
    if (graphic.display == mdNormal) return;
    mTerrainScene = std::make_unique<SIM_Scene>();
    scheduler.DrawStatics(*mTerrainScene, graphic.display, false, graphic.interval);
}

bool SimMap::PaintBackgrounds(Backgrounds& read, const WorldInfo& world, QPainter& painter) const {
    TSNetwork& net = scheduler.net;
    if (!scheduler.settings.bitmapVisible || net.mNetBackObjList.Empty()) return false;
    WorldInfo units = world; // of the network
    for (int* edge : {&units.mWorldLeft, &units.mWorldTop, &units.mWorldRight, &units.mWorldBottom})
        *edge = Round(*edge / 10.0);
    units.mWorldToOutputMul *= 10;
    read.Prepare(net.mNetBackObjList, units, net.NetworkFileName.parent_path(), net.mIsMetric,
                 [](const std::string&) {});

    // The corner was rounded to a whole unit, which may be many pixels.
    const double pixelsATenth = double(world.mWorldToOutputMul) / world.mWorldToOutputDiv;
    painter.save();
    painter.translate((units.mWorldLeft * 10 - world.mWorldLeft) * pixelsATenth,
                      (world.mWorldTop - units.mWorldTop * 10) * pixelsATenth);
    read.Paint(net.mNetBackObjList, units, painter);
    painter.restore();
    return IsUsingBing(net.mNetBackObjList);
}

MapSight SimMap::Sight() const {
    WorldInfo view;
    panel.SetWorldInfoToScreen(view);
    return {view.mWorldLeft, view.mWorldTop, view.mWorldRight, view.mWorldBottom,
            double(panel.GetScle()) / panel.Density()};
}

void SimMap::RedrawBackground() {
    QImage& picture = mMapBackgroundImage;
    if (picture.size() != panel.mMapPanelImage.size())
        picture = QImage(panel.mMapPanelImage.size(), QImage::Format_RGB32);
    picture.fill(QPainterDevice::ToColor(scheduler.settings.colours[0][miBackground]));
    if (!mSchedulerScene) return;
    WorldInfo world;
    panel.SetWorldInfoToScreen(world);
    bool mIsUsingBing = false;
    {
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        mIsUsingBing = PaintBackgrounds(backgrounds, world, painter);
    }
    const int unitsAPixel = panel.GetScle() / 4;
    scheduler.SetFarLayers(*mSchedulerScene, unitsAPixel > (scheduler.NetIsMetric() ? 300 : 100));
    PaintInBands(*mSchedulerScene, Layer::Streets);
    if (!mIsUsingBing) return;
    QPainter painter(&picture);
    DrawTileLabel(painter, {0, picture.height()}, panel.Density() / 4.0);
}

void SimMap::ComposeMap() {
    if (mMapBackgroundImage.size() != panel.mMapPanelImage.size()) RedrawBackground();
    static const SIM_Scene nothing{};
    const SIM_Scene* layer = mTerrainScene ? mTerrainScene.get() : mVehiclesScene.get();
    PaintInBands(layer ? *layer : nothing, Layer::AboveStreets);

    MapCanvas canvas(panel);
    panel.PaintHighlights(canvas.world);
    panel.FinishDraw();
    panel.FInvalid = false;
    if (graphic.display == mdNormal) return;
    canvas.painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    canvas.painter.scale(panel.Density() / 4.0, panel.Density() / 4.0);
    DrawStaticLegend(canvas.painter, panel.height(), graphic,
                     scheduler.settings.congestionColours[0], scheduler.NetIsMetric());
}

// As many threads as are free write straight into the picture. Bands begin where whole units and
// whole pixels meet, so that all of them round alike, and look a little beyond their edges, where a
// wide line may run.
void SimMap::PaintInBands(const SIM_Scene& scene, Layer layer) {
    constexpr int kMargin = 4, kLowestBand = 16; // in steps of four pixels of the window
    const bool above = layer == Layer::AboveStreets;
    const int fine =
        above
            ? 8
            : 1; // parts of a pixel: with its corners on whole ones, a moving vehicle would wobble
    QImage& picture = above ? panel.mMapPanelImage : mMapBackgroundImage;
    WorldInfo view;
    panel.SetWorldInfoToScreen(view);
    {
        QPainter painter(&picture);
        QPainterDevice device(painter);
        MeasureScene(scene, device);
    }
    const int step = panel.Density(), scale = panel.GetScle(),
              steps = (picture.height() + step - 1) / step;
    const int bands = std::clamp(steps / kLowestBand, 1, QThread::idealThreadCount());
    uchar* const pixels = picture.bits();
    const qsizetype line = picture.bytesPerLine();
    InParallel(bands, [&](int band) {
        const int from = steps * band / bands, to = steps * (band + 1) / bands;
        const int top = from * step, height = std::min(to * step, picture.height()) - top;
        if (above)
            std::memcpy(pixels + top * line, mMapBackgroundImage.constScanLine(top),
                        static_cast<std::size_t>(height * line));
        QImage image(pixels + top * line, picture.width(), height, line, QImage::Format_RGB32);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(-kMargin * step, -kMargin * step);
        painter.scale(1.0 / fine, 1.0 / fine);
        QPainterDevice device(painter);
        device.FadeFineLines();
        PaintWhatFits(scene,
                      {view.mWorldLeft - kMargin * scale, view.mWorldTop - (from - kMargin) * scale,
                       view.mWorldRight + kMargin * scale, view.mWorldTop - (to + kMargin) * scale,
                       step * fine, scale, &device, above ? fine : 0});
    });
}

} // namespace quillon

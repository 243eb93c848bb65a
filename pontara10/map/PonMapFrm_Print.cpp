#include "CommonExceptionsUnit.h"
#include "LabelRows.h"
#include "PonMapFrm.h"
#include "PonPrintSetupFrm.h"
#include "PonReportPreviewFrm.h"
#include "Printer.h"
#include "Prompts.h"
#include "StoredText.h"
#include "TileCredit.h"
#include "WindowPrintout.h"
#include <QScopeGuard>

// ---- what is printed, and how ----

void TMapWnd::PrintMapWindow() {
    const ShownMapScale scale{[this] { return Main.DoFrameScaleFactor() * 25; },
                              [this] { ZoomScaleClick(); }};
    for (;;) {
        TPrintInfo settings;
        IniFile network = Net().CreateNetIniFileObject();
        TPrintingSetup setup(this);
        if (!setup.ShowPrintingSetup(settings, network, Net().mIsMetric, scale)) return;
        if (!setup.mIsPrintPreview) return PrintMap(settings);

        SIM_PrintWindowPreview preview(window());
        preview.mShowPageCallback = [this](QImage* page, const TPrintInfo& shown) {
            page ? PreviewMap(*page, shown) : PrintMap(shown);
        };
        settings.mPagesFitOn = 1; // the stored number is that of time-space diagrams
        if (!preview.ShowPrintWindowPreview(settings)) return;
    }
}

void TMapWnd::PrintMap(const TPrintInfo& settings) {
    const QString name = QString::fromStdString(Main.DoGetNetworkFileName());
    try {
        const auto job =
            PrintJob::Begin(name.isEmpty() ? "Map" : name + " - Map", Main.DoGetNetworkFilePath());
        if (!job) return;
        const PrintingInProgress inProgress(Main, "Printing Map");
        TPrinterObject printer;
        printer.mPrintInfo.Assign(settings);
        PrintPage(job->Canvas(), printer);
        job->Finish();
    } catch (const EPrinter& e) {
        Prompts().Message({e.Message, mtError});
    } catch (std::exception& e) { RaisePreparedException(e, "TMapWnd.PrintMapWindow"); }
}

void TMapWnd::PreviewMap(QImage& page, const TPrintInfo& settings) {
    TPrinterObject printer;
    printer.mPrintInfo.Assign(settings);
    QPainter painter(&page);
    painter.setRenderHint(QPainter::Antialiasing);
    const QSize sheet = ChosenPrinter().Dots();
    painter.setWindow(QRect({0, 0}, sheet));
    painter.setViewport(page.rect());
    PrintPage(painter, printer);
}

// The canvas counts in the printer's dots, whatever it draws on.
void TMapWnd::PrintPage(QPainter& canvas, TPrinterObject& printer) {
    printer.SetPrintLayout(*window());
    printer.variables = HeaderVariablesOf(Net());
    const DeviceRect& image = printer.mImagePrintRect;
    canvas.save();
    canvas.setClipRect(image.left, image.top, image.Width(), image.Height());
    canvas.translate(image.left, image.top);
    PaperDevice device(canvas);
    WorldInfo world = SetPrintMapping(*canvas.device(), printer);
    world.mWorldOutputHandle = &device;
    // A preview's thinnest line is a pixel, which is several dots.
    if (world.mWorldMinWidth == 0)
        world.mWorldMinWidth = static_cast<int>(1 / canvas.combinedTransform().m11());
    PaintMapForPrint(canvas, device, world, printer);
    canvas.restore();
    if (gNetworkTerrain.settings.bitmapVisible && IsUsingBing(Net().mNetBackObjList))
        DrawTileCredit(canvas, {image.left, image.bottom}, printer.mPrinterPixelsPerLogInch.x);
    // the frame covers the picture's edge
    printer.PrintPageDecoration(canvas, GetMapCaption(), GetMapDescription());
}

// ---- the picture ----

WorldInfo TMapWnd::SetPrintMapping(const QPaintDevice& device,
                                   const TPrinterObject& printer) const {
    return MapOnPaper({Net().mNetworkScreenPoint, Net().mFeetPer4Points, MapPanel1->size()}, device,
                      printer);
}

void TMapWnd::PaintMapForPrint(QPainter& painter, PaintDevice& canvas, const WorldInfo& world,
                               const TPrinterObject& printer) {
    constexpr Colour white = 0xFFFFFF;
    const auto& colours = gNetworkTerrain.settings.colours[1];
    if (colours[miBackground] != white) {
        const int width = printer.mImagePrintRect.Width(),
                  height = printer.mImagePrintRect.Height();
        canvas.SetPen({colours[miBackground], 1, PenStyle::Clear});
        canvas.SetBrush(colours[miBackground]);
        canvas.Polygon(
            std::array<DevicePoint, 4>{{{0, 0}, {width, 0}, {width, height}, {0, height}}});
    }
    if (gNetworkTerrain.settings.bitmapVisible) {
        Backgrounds finer; // than the screen needs them
        PrepareBackgrounds(finer, world);
        finer.Paint(Net().mNetBackObjList, world, painter);
    }
    RebuildScenes();
    SIM_Scene network;
    gNetworkTerrain.MakeNetworkScene(network, true);
    const double unitsPerDot = double(world.mWorldToOutputDiv) / world.mWorldToOutputMul;
    const bool far =
        unitsPerDot > (Net().mIsMetric ? 4500.0 : 1500.0) / printer.mPrinterPixelsPerLogInch.y;
    gNetworkTerrain.SetFarLayers(network, far);
    if (far &&
        colours[miTraveledWay] == colours[miBackground]) // nothing would be left of the streets
        network.GetLayer(std::to_string(miCurbLine))->mLayerIsHidden =
            !gNetworkTerrain.settings.visible[miCurbLine];
    network.PaintScene(SceneWorld(world), canvas, RasterOp::Copy, NoColour);

    // The screen keeps its own, in its colours.
    auto onScreen = std::move(Net().mDiagramScene);
    const auto restore = qScopeGuard([&] { Net().mDiagramScene = std::move(onScreen); });
    Net().MakeDiagramScene(colours[miNodeNumbers]);
    Net().mDiagramScene->PaintScene(SceneWorld(world), canvas, RasterOp::Copy, NoColour);
}

// ---- texts ----

QString TMapWnd::GetMapCaption() const {
    const TSNetwork& net = Net();
    if (!net.FileDesc.empty()) return "Map - " + ShownText(net.FileDesc);
    if (!net.NetworkFileName.empty())
        return "Map - " + QString::fromStdString(net.NetworkFileName.string());
    return "Pontara Map";
}

QString TMapWnd::GetMapDescription() const {
    const int diagram = Net().mMapDiagramType;
    const char* const ofDiagram = DiagramRowOf(diagram).printed;
    const char* const ofLabels = LabelRowOf(Net().mMapNodeInfoType).printed;
    return *ofDiagram && (diagram != ttVolumes || !*ofLabels) ? ofDiagram : ofLabels;
}

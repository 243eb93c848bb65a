#include "ClockText.h"
#include "CommonExceptionsUnit.h"
#include "PonPrintSetupFrm.h"
#include "Printer.h"
#include "Prompts.h"
#include "SimMainFrm.h"
#include "SimSettings.h"
#include "StoredText.h"
#include "TileCredit.h"
#include "WindowPrintout.h"
#include <QScopeGuard>

namespace quillon {

void TQL7FrameWnd::PrintMapWindow() {
    const TSNetwork& net = mQuillonFrameNet;
    TPrinterObject printer;
    IniFile settings = net.CreateNetIniFileObject();
    const ShownMapScale scale{[this] { return FrameScaleFactor() * 25; },
                              [this] { ZoomScaleClick(); }, 1};
    if (!TPrintingSetup(this).ShowPrintingSetup(printer.mPrintInfo, settings, net.mIsMetric, scale))
        return;
    try {
        const auto job = PrintJob::Begin(
            QString::fromStdString(net.NetworkFileName.stem().string()) + " - Screen Print",
            net.NetworkFileName.parent_path());
        if (!job) return;
        const WaitCursor wait;
        const auto done = qScopeGuard([this] {
            ClearStatus();
            scheduler.SetInitialPlayTicks(); // playback goes on from the moment that was printed
        });
        SetStatus("Printing Map");
        repaint();
        PrintMapPage(job->Canvas(), printer);
        job->Finish();
    } catch (const EPrinter& error) {
        Prompts().Message({error.Message, mtError});
    } catch (std::exception& error) {
        RaisePreparedException(error, "TQL7FrameWnd.PrintMapWindow");
    }
}

void TQL7FrameWnd::PrintMapPage(QPainter& canvas, TPrinterObject& printer) {
    printer.SetPrintLayout(*this);
    printer.variables = HeaderVariablesOf(mQuillonFrameNet);
    const DeviceRect& image = printer.mImagePrintRect;
    const PointInfo& corner = MapPanel1->GetPoint();
    canvas.save();
    canvas.setClipRect(image.left, image.top, image.Width(), image.Height());
    canvas.translate(image.left, image.top);
    PrintMapContent(canvas,
                    MapOnPaper({{corner.x, corner.y}, FrameScaleFactor(), MapPanel1->size()},
                               *canvas.device(), printer),
                    printer);
    canvas.restore();
    // the frame covers the picture's edge
    printer.PrintPageDecoration(canvas, PrintWindowTitle(), PrintViewDescription());
}

void TQL7FrameWnd::PrintMapContent(QPainter& canvas, const WorldInfo& world,
                                   const TPrinterObject& printer) {
    const QSize size(printer.mImagePrintRect.Width(), printer.mImagePrintRect.Height());
    const QColor paper = QPainterDevice::ToColor(scheduler.settings.colours[1][miBackground]);
    if (paper != Qt::white) canvas.fillRect(QRect({}, size), paper);
    Backgrounds finer; // than the screen needs them
    const bool tiles = map.PaintBackgrounds(finer, world, canvas);

    const StaticGraphic& graphic = map.Graphic();
    SIM_Scene streets, above;
    scheduler.MakeNetworkScene(streets, true);
    if (graphic.display == mdNormal)
        scheduler.DrawScene(above, 100, true);
    else
        scheduler.DrawStatics(above, graphic.display, true, graphic.interval);
    PaperDevice device(canvas);
    WorldInfo onPaper = world;
    onPaper.mWorldOutputHandle = &device;
    for (const SIM_Scene* scene : {&streets, &above})
        scene->PaintScene(onPaper, device, RasterOp::Copy, NoColour);

    if (tiles) DrawTileCredit(canvas, {0, size.height()}, printer.mPrinterPixelsPerLogInch.x);
    if (graphic.display == mdNormal) return;
    const double dotsAPixel =
        double(printer.mPrinterPixelsPerLogInch.y) / printer.mScreenPixelsPerLogInch.y;
    canvas.scale(dotsAPixel, dotsAPixel);
    DrawStaticLegend(canvas, Round(size.height() / dotsAPixel), graphic,
                     scheduler.settings.congestionColours[1], scheduler.NetIsMetric());
}

QString TQL7FrameWnd::PrintWindowTitle() const {
    const TSNetwork& net = mQuillonFrameNet;
    const QString name = net.FileDesc.empty() ? QString::fromStdString(net.NetworkFileName.string())
                                              : ShownText(net.FileDesc);
    return kSimulationTitle + (name.isEmpty() ? name : " - " + name);
}

QString TQL7FrameWnd::PrintViewDescription() const {
    const eMapDisplay display = map.Graphic().display;
    return display == mdNormal ? "Network at time = " + ClockText(dispTime, "h:mm:ss A/P")
                               : MeasureOf(display).printed;
}

} // namespace quillon

#include "TimeSpacePrintout.h"
#include "PonNetworkUnit.h"
#include "PonPrintSetupFrm.h"
#include "PonReportPreviewFrm.h"
#include "Printer.h"
#include "Prompts.h"
#include "StoredText.h"
#include "TimeSpacePainter.h"
#include "WindowPrintout.h"

namespace {

constexpr int kHeader = TimeSpaceLayout::kHeaderHeight;

const char* BandsShown(sTSSetOpts options) {
    if (!options.HasAny({ShowUp, ShowDown})) return "Link-Link Bandwidths";
    return options.HasAny({showLinksUp, showLinksDown}) ? "Arterial and Link-Link Bandwidths"
                                                        : "Arterial Bandwidths";
}

} // namespace

TimeSpacePrintout::TimeSpacePrintout(const TimeSpaceRows& shown, const TPrintInfo& settings,
                                     const QPaintDevice& screen)
    : rows(shown) {
    printer.mPrintInfo.Assign(settings);
    printer.SetPrintLayout(screen);
    printer.variables = HeaderVariablesOf(rows.net);
    if (settings.mTimeSpaceMapScale == msFitVert) FitHeight();
    rows.RecalcDelays();
}

int TimeSpacePrintout::PageStep() const {
    const DevicePoint& page = printer.mImagePrintScreenSize;
    return std::max(page.y - TimeSpacePainter::LegendStripHeight(rows.net, page.x) - 2 * kHeader,
                    1);
}

// The finest scale with which the diagram fits. Bands, margins and short links keep their size, so
// it is searched for; where even the coarsest is too high, the whole picture shrinks.
void TimeSpacePrintout::FitHeight() {
    constexpr int kFinest = 100, kCoarsest = 10000;
    const int pages = std::max(printer.mPrintInfo.mPagesFitOn, 1);
    int scale = kFinest;
    for (int coarser = kCoarsest; scale < coarser;) {
        const int middle = (scale + coarser) / 2;
        rows.BuildRows(middle);
        if (Pages() > pages)
            scale = middle + 1;
        else
            coarser = middle;
    }
    rows.BuildRows(scale);
    while (Pages() > pages) {
        constexpr int kStep = 20; // a twentieth
        DevicePoint& page = printer.mImagePrintScreenSize;
        page = {page.x + page.x / kStep + 1, page.y + page.y / kStep + 1};
    }
}

int TimeSpacePrintout::Pages() const {
    constexpr int kMostPages = 51;
    return std::min(std::max(rows.DiagramHeight() - kHeader, 0) / PageStep() + 1, kMostPages);
}

void TimeSpacePrintout::PrintDiagramPage(QPainter& canvas, int page) const {
    const DeviceRect& image = printer.mImagePrintRect;
    const QSize size(printer.mImagePrintScreenSize.x, printer.mImagePrintScreenSize.y);
    canvas.save();
    canvas.translate(image.left, image.top);
    canvas.scale(static_cast<double>(image.Width()) / size.width(),
                 static_cast<double>(image.Height()) / size.height());
    TimeSpacePainter(canvas, rows, size, (page - 1) * PageStep(), TimeSpacePainter::Medium::Paper)
        .Draw();
    canvas.restore();
    printer.PrintPageDecoration(canvas, ShownText(rows.Caption()),
                                ShownText(DiagramDescription(rows.net)));
}

std::string DiagramDescription(const TCNetwork& net) {
    const auto options = sTSSetOpts::FromBits(net.TSShowOptions);
    const bool maximum = net.TSPercent == tsMax;
    const std::string percentile = ", " + std::to_string(10 + 20 * net.TSPercent) + "th Percentile";
    if (!options.Has(ShowBand))
        return "Traffic Flow Diagram" + (maximum ? "" : percentile + " Flow and Green Times");
    return BandsShown(options) + (maximum ? ", Maximum Green Times" : percentile + " Green Times");
}

// ---- the command ----

namespace {

bool AskForSettings(TCNetwork& net, TPrintingSetup& setup, TPrintInfo& settings) {
    const auto before = sTSSetOpts::FromBits(net.TSShowOptions);
    TimeSpacePrintOptions chosen{before.Has(tsPrintColor), before.Has(tsSquashShort),
                                 net.mTimeSpaceVertScale};
    IniFile ofNetwork = net.CreateNetIniFileObject();
    if (!setup.ShowPrintingSetup(settings, ofNetwork, net.mIsMetric, chosen)) return false;
    sTSSetOpts options = before.Without({tsPrintColor, tsSquashShort});
    if (chosen.tsPrintColor) options += tsPrintColor;
    if (chosen.tsSquashShort) options += tsSquashShort;
    if (options == before && chosen.mTimeSpaceVertScale == net.mTimeSpaceVertScale) return true;
    NetTrans trans(net);
    net.TSShowOptions = options.ToBits();
    net.mTimeSpaceVertScale = Narrow<int16_t>(chosen.mTimeSpaceVertScale);
    net.SaveCommonSettings();
    net.AddToNetworkCurChanges(NET_CHANGED_TS_SCALE);
    trans.end();
    return true;
}

void Print(IMainWindow& main, const QWidget& window, const TimeSpaceRows& shown,
           const TPrintInfo& settings) {
    const QString name = QString::fromStdString(main.DoGetNetworkFileName());
    try {
        const auto job = PrintJob::Begin(name.isEmpty() ? "Time Space" : name + " - Time Space",
                                         main.DoGetNetworkFilePath());
        if (!job) return;
        const PrintingInProgress inProgress(main, "Printing Time-Space ");
        const TimeSpacePrintout printout(shown, settings, window);
        for (int page = 1; page <= printout.Pages(); ++page) {
            if (page > 1) job->NewPage();
            printout.PrintDiagramPage(job->Canvas(), page);
        }
        job->Finish();
    } catch (const EPrinter& error) { Prompts().Message({error.Message, mtError}); }
}

} // namespace

void PrintTimeSpaceDiagram(IMainWindow& main, QWidget& window, const TimeSpaceRows& shown) {
    for (;;) {
        TPrintInfo settings;
        TPrintingSetup setup(&window);
        if (!AskForSettings(shown.net, setup, settings)) return;
        if (!setup.mIsPrintPreview) return Print(main, window, shown, settings);

        const TimeSpacePrintout printout(shown, settings, window);
        SIM_PrintWindowPreview preview(window.window());
        preview.mShowPageCallback = [&](QImage* image, const TPrintInfo& wanted) {
            if (!image) return Print(main, window, shown, settings);
            QPainter canvas(image);
            canvas.setWindow(QRect({0, 0}, ChosenPrinter().Dots()));
            canvas.setViewport(image->rect());
            printout.PrintDiagramPage(canvas, wanted.mPageToShow);
        };
        TPrintInfo allPages = settings;
        allPages.mPagesFitOn = printout.Pages();
        if (!preview.ShowPrintWindowPreview(allPages)) return;
    }
}

#include "BandedPreview.h"
#include "Folders.h"
#include "Printer.h"
#include "Prompts.h"
#include <QScopeGuard>

bool PrintBandedReport(QWidget* owner, const ReportRun& run, ReportTarget target,
                       const QString& title, const std::filesystem::path& folder) {
    if (run.PageCount() == 0) return false;
    PrinterChoice& choice = ChosenPrinter();
    // the report turns the paper for itself alone
    const auto putBack = qScopeGuard([&choice, target, before = choice] {
        if (target == ReportTarget::PdfFile) choice = before;
        choice.page.setOrientation(before.page.orientation());
    });
    const QSizeF size = run.PageSize(1);
    const auto orientation =
        size.width() > size.height() ? QPageLayout::Landscape : QPageLayout::Portrait;
    choice.page.setOrientation(orientation);
    if (target == ReportTarget::PdfFile)
        choice = {"", true, {QPageSize(QPageSize::Letter), orientation, {}}};
    else if (!ShowPrinterSetup(owner))
        return false;
    try {
        const auto job =
            PrintJob::Begin(title, folder.empty() ? GetDefaultDocumentsFolder() : folder);
        if (!job) return false;
        for (int page = 1; page <= run.PageCount(); ++page) {
            if (page > 1) job->NewPage();
            run.PaintPage(job->Canvas(), page, QRect({0, 0}, choice.Dots()));
        }
        job->Finish();
        return true;
    } catch (const EPrinter& e) {
        Prompts().Message({e.Message, mtError});
        return false;
    }
}

BandedPreview::BandedPreview(QWidget* owner, ReportRun pages, const QString& title,
                             const std::filesystem::path& folder)
    : TReportPreview(owner), run(std::move(pages)) {
    setWindowTitle(title + " - " + windowTitle());
    mPreviewMaxShowPage = std::max(run.PageCount(), 1);
    const auto to = [=, this](ReportTarget target) {
        return [=, this] { PrintBandedReport(this, run, target, title, folder); };
    };
    ReplaceCommands({{"&Print...", "Print all pages", to(ReportTarget::Printer)},
                     {"P&DF...", "Save all pages as a PDF file", to(ReportTarget::PdfFile)},
                     {"&Close", "Close the preview [Esc]", [this] { reject(); }}});
    SetZoom(ZOOM_100_PERCENT);
}

QSize BandedPreview::Sheet() const {
    return run.PageCount() ? (run.PageSize(1) * PrinterChoice::dotsPerInch / 72).toSize()
                           : TReportPreview::Sheet();
}

void BandedPreview::ShowPage(int page) {
    mCurShowPage = std::clamp(page, 1, mPreviewMaxShowPage);
    mReportPreviewImage.fill(Qt::white);
    if (run.PageCount()) {
        QPainter canvas(&mReportPreviewImage);
        run.PaintPage(canvas, mCurShowPage, mReportPreviewImage.rect());
    }
    PageShown();
}

#include "PonReportPreviewFrm.h"
#include "CommonExceptionsUnit.h"
#include "Printer.h"
#include "Prompts.h"
#include "WaitCursor.h"

// ---- reports ----

void PagedReportPreview::ShowPage(int page) {
    mCurShowPage = page;
    mReportPreviewImage.fill(Qt::white);
    int reached = page;
    try {
        const WaitCursor wait;
        QPainter canvas(&mReportPreviewImage);
        canvas.setWindow(QRect({0, 0}, ChosenPrinter().Dots()));
        canvas.setViewport(mReportPreviewImage.rect().adjusted(1, 1, -1, -1));
        reached = RunToPage(canvas, page);
    } catch (const EPrinter& e) {
        Prompts().Message({e.Message, mtError});
    } catch (std::exception& e) { RaisePreparedException(e, "SIM_ReportPreview.ShowPage"); }
    if (reached <= page) mPreviewMaxShowPage = reached;
    reached < page ? ShowPage(reached) : PageShown();
}

// ---- windows ----

bool SIM_PrintWindowPreview::ShowPrintWindowPreview(const TPrintInfo& settings) {
    mPreviewPrintInfo.Assign(settings);
    mPreviewMaxShowPage = std::max(mPreviewPrintInfo.mPagesFitOn, 1);
    return exec() == mrRetry;
}

void SIM_PrintWindowPreview::ShowPage(int page) {
    mCurShowPage = mPreviewPrintInfo.mPageToShow = std::clamp(page, 1, mPreviewMaxShowPage);
    mReportPreviewImage.fill(Qt::white);
    const WaitCursor wait;
    try {
        if (mShowPageCallback) mShowPageCallback(&mReportPreviewImage, mPreviewPrintInfo);
    } catch (std::exception& e) { RaisePreparedException(e, "SIM_PrintWindowPreview.ShowPage"); }
    PageShown();
}

void SIM_PrintWindowPreview::PrintReport() {
    mShowPageCallback(nullptr, mPreviewPrintInfo);
}

#pragma once
#include "PagePreview.h"
#include "PonPrintConUnit.h"

// The preview of a report, whose length is known only when its end has been laid out.
class PagedReportPreview : public TReportPreview {
public:
    using TReportPreview::TReportPreview;

protected:
    // Runs the report at least to the end of the page, which it draws in the printer's dots.
    // Answers the page it came to.
    virtual int RunToPage(QPainter& canvas, int page) = 0;
    void ShowPage(int page) override;
};

// The preview of a window: the window itself draws the page, or prints itself when there is no
// image.
using SIM_PrintWindowPreviewCallback =
    std::function<void(QImage* image, const TPrintInfo& settings)>;

class SIM_PrintWindowPreview : public TReportPreview {
public:
    using TReportPreview::TReportPreview;

    bool ShowPrintWindowPreview(const TPrintInfo& settings); // true: back to the print setup
    SIM_PrintWindowPreviewCallback mShowPageCallback;

protected:
    void PrintReport() override;
    void ShowPage(int page) override;

private:
    TPrintInfo mPreviewPrintInfo;
};

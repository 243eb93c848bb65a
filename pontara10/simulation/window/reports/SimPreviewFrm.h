#pragma once
#include "PonReportPreviewFrm.h"

namespace quillon {

class TReportWriter;

// The simulation's reports page by page, as they will be printed.
class SIM_ReportPreview : public PagedReportPreview {
public:
    SIM_ReportPreview(QWidget* owner, TReportWriter& writer)
        : PagedReportPreview(owner), reportWriter(writer) {}
    bool ShowReportPreview(); // true: the user went back

protected:
    int RunToPage(QPainter& canvas, int page) override;
    void PrintReport() override;

private:
    TReportWriter& reportWriter;
};

} // namespace quillon

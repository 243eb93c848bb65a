#pragma once
#include "PonReportPreviewFrm.h"
#include "PonReportUnit.h"

// The chosen reports page by page, as they will be printed.
class SIM_ReportPreview : public PagedReportPreview {
public:
    using PagedReportPreview::PagedReportPreview;

    // true: the user went back
    bool ShowReportPreview(TReportInfo& reportInfo, TSNetwork& net, IReportHost& host);

protected:
    int RunToPage(QPainter& canvas, int page) override;
    void PrintReport() override;

private:
    std::unique_ptr<TReportWriter> reportWriter;
};

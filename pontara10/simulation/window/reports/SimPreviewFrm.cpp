#include "SimPreviewFrm.h"
#include "Prompts.h"
#include "SimReportUnit.h"

namespace quillon {

bool SIM_ReportPreview::ShowReportPreview() {
    return exec() == mrRetry;
}

int SIM_ReportPreview::RunToPage(QPainter& canvas, int page) {
    reportWriter.DoSetPreviewPage(page);
    reportWriter.DoReport({}, &canvas);
    return reportWriter.DoCurOutputPage();
}

void SIM_ReportPreview::PrintReport() {
    reportWriter.DoReport();
}

} // namespace quillon

#include "ReportPreview.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"

bool SIM_ReportPreview::ShowReportPreview(TReportInfo& reportInfo, TSNetwork& net,
                                          IReportHost& host) {
    reportWriter = std::make_unique<TReportWriter>(reportInfo, net, host);
    reportWriter->DoSetPreview(true);
    const bool back = exec() == mrRetry;
    reportWriter.reset();
    return back;
}

int SIM_ReportPreview::RunToPage(QPainter& canvas, int page) {
    // what an analysis rewrites is no step of the user's
    NetTrans looking(reportWriter->FReportWriterNet, false);
    reportWriter->DoSetPreviewPage(page);
    reportWriter->DoRunReport({}, &canvas);
    looking.end(efInUndo);
    return reportWriter->DoCurOutputPage();
}

void SIM_ReportPreview::PrintReport() {
    reportWriter->DoSetPreview(false);
    reportWriter->DoRunReport();
}

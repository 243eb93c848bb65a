#pragma once
#include "PagePreview.h"
#include "ReportRun.h"

enum class ReportTarget { Printer, PdfFile };

// Prints all pages, asking first for the printer or for a file, which is offered in the folder
// under the title. False: cancelled, or failed with a message.
bool PrintBandedReport(QWidget* owner, const ReportRun& run, ReportTarget target,
                       const QString& title, const std::filesystem::path& folder);

// Shows the pages of a banded report, and prints them or saves them as PDF. Modal by exec(), or a
// window of its own by show().
class BandedPreview : public TReportPreview {
public:
    BandedPreview(QWidget* owner, ReportRun run, const QString& title,
                  const std::filesystem::path& folder = {});
    const ReportRun& Run() const { return run; }

protected:
    void ShowPage(int page) override;
    QSize Sheet() const override;

private:
    const ReportRun run;
};

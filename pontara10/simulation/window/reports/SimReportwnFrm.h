#pragma once
#include "SimReportInfo.h"
#include "SuiteDialog.h"
#include <map>

class CheckTree;
class QCheckBox;
class QComboBox;
class QListWidget;
class ReportGraphicsPanel;
class ReportHeaderPanel;
class ReportScopeBox;

namespace quillon {

class TScheduler;

// "Select Report(s)": which reports, of which runs and intersections, how they look, and where they
// go.
class TfrmSimReportSetup : public SuiteDialog {
public:
    enum class Wanted { Nothing = Rejected, Print, Preview, Text, RecordNow };

    TfrmSimReportSetup(QWidget* owner, TScheduler& scheduler);
    Wanted Show(); // until a report is made, the user cancels, or wants to record runs first

    std::map<eReportOption, QCheckBox*> boxes;
    QComboBox* const GroupList;
    CheckTree* const tvReport;
    QListWidget* const ArtList;
    ReportScopeBox* const scope;

private:
    QCheckBox* Box(const char* caption, eReportOption option);
    QPushButton* Button(const char* caption, const char* tip, Wanted result);
    QWidget* BuildReportsPage();
    QLayout* BuildButtons();
    void SetupControls();
    void GroupListClick();
    void Collect();
    void KeepSelection();
    bool ZoneStands() const; // or the user has been told which one there isn't
    bool AskForRuns();
    bool MakeReport(Wanted output); // false: back to the dialog

    TScheduler& scheduler;
    TReportInfo reportInfo;
    ReportHeaderPanel* const headerPanel;
    ReportGraphicsPanel* const graphicsPanel;
};

} // namespace quillon

#pragma once
#include "PonReportInfoUnit.h"
#include "ReportHost.h"
#include "SuiteDialog.h"

class CheckTree;
class QStackedWidget;
class ReportGraphicsPanel;
class ReportHeaderPanel;
class ReportOptionsPanel;
class ReportScopeBox;
class TSNetwork;

// "Create Report": which reports, what in them, how they look, of which intersections, and where
// they go.
class TfrmReportSetup : public SuiteDialog {
public:
    TfrmReportSetup(QWidget* owner, TSNetwork& net, IReportHost& host); // both must outlive it

    void Show(int node); // until a report is made or the user cancels; node 0: none is current
    void PrintHCMPedestrianReports(); // a preview of those of all two-way stops, without the dialog

    // the caption of the report or group that is chosen at first
    QString FReportSelectionParameters;

private:
    enum class Wanted { Nothing = Rejected, Print, Preview, Text };

    QLayout* BuildButtons();
    void LoadControls();
    void ShowOptionsOfChoice();
    void Choose(Wanted output);
    void KeepSelection();
    void TakeControls();
    std::string WhyEmpty(int report, Wanted output);
    bool HasPages(Wanted output); // false, and the user knows why, when nothing chosen has any
    bool AskComparisonFiles();
    bool MakeReport(Wanted output); // false: back to the dialog
    void LogUse() const;

    TSNetwork& FReportWnNetwork;
    IReportHost& host;
    TReportInfo FReportInfo;
    int FLocalI = 0;

    CheckTree* tvReport;
    QStackedWidget* panels;
    ReportOptionsPanel* options;
    ReportHeaderPanel* HeaderPanel;
    ReportGraphicsPanel* GraphicsPanel;
    ReportScopeBox* scope;
};

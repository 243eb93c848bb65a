#include "ReportCommands.h"
#include "Folders.h"
#include "PonMainFrm.h"
#include "PonReportSetupFrm.h"
#include "PonTIAReportFrm.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "PonTimeTrackerFrm.h"
#include "ReportPreview.h"
#include "TrafficImpactCommands.h"
#include "WindowPrintout.h"
#include "WorkingWindows.h"
#include <QApplication>

namespace {

class EditorReportHost : public IReportHost {
public:
    explicit EditorReportHost(TfrmPontaraMain& window) : main(window) {}

    void ShowProgress(const std::string& text) override {
        text.empty() ? main.DoClearStatus() : main.DoSetStatus(text, clBlue);
    }
    void DoReportTimeTracker(SIM_ReportRows& rows) override {
        TfrmTimeTracker::DoReportTimeTracker(rows, main.NetworkFile());
    }
    void ReportTrafficImpact(StudyReport which, Output output, const PageTexts& texts) override {
        QWidget* dialog = QApplication::activeModalWidget();
        TSNetwork& net = *main.FLoadedNetwork;
        TfrmTIAReport report(dialog ? dialog : &main, main.TrafficImpact()->study.dmTIA, net,
                             HeaderVariablesOf(net));
        const bool print = output == Output::Print;
        which == StudyReport::DrivewayDistribution ? report.DoDrivewayReport(print, texts)
                                                   : report.DoImpactedReport(print, texts);
    }

private:
    TfrmPontaraMain& main;
};

} // namespace

void ChooseReports(TfrmPontaraMain& main, const char* chosen) {
    EditorReportHost host(main);
    TfrmReportSetup dialog(&main, *main.FLoadedNetwork, host);
    dialog.FReportSelectionParameters = chosen;
    dialog.Show(main.DoGetCurrentD() > 0 ? 0 : main.DoGetCurrentI());
}

bool IsPrintableSheet(eChildWindow sheet) {
    const WorkingWindow* window = WorkingWindowOf(sheet);
    return window && window->report;
}

void PrintWindow(TfrmPontaraMain& main) {
    const eChildWindow inFront = main.DoGetCurFormType();
    if (auto* diagram = dynamic_cast<TTimeSpaceWnd*>(main.ChildForm(inFront)))
        return diagram->PrintTimeSpaceWindow();
    if (inFront != cwMap && main.FChildFormIsFullScreen) return PrintSheetAsReport(main);
    if (IMapWindow* map = main.Map()) map->PrintMapWindow();
}

void PrintSheetAsReport(TfrmPontaraMain& main) {
    const eChildWindow sheet = main.DoGetCurFormType();
    TReportInfo selection(*main.FLoadedNetwork);
    selection.ReadFromIni(TReportFormat::Source::Network);
    selection.FReportNodeId = main.DoGetCurrentI();
    selection.FReportApproachId = main.DoGetCurrentD();
    const WorkingWindow* window = WorkingWindowOf(sheet);
    if (window && window->report && !window->report->Empty())
        selection.FReportTypeSet = *window->report;
    if (sheet == cwTiming && !AsSignal(main.CurrentNode())) selection.FReportTypeSet = rptHCMUnsig;
    EditorReportHost host(main);
    TReportWriter(selection, *main.FLoadedNetwork, host).DoRunReport();
}

void PreviewCoordinatability(TfrmPontaraMain& main, LinkPlace link, bool naturalCycles) {
    TReportInfo selection(*main.FLoadedNetwork);
    selection.FReportNodeId = link.node;
    selection.FReportApproachId = link.approach;
    selection.Display =
        static_cast<eReportDisplay>(Settings("pontara.ini").ReadInteger("report70", "Display"));
    selection.FReportTypeSet =
        naturalCycles ? TReportSet{rptCoordinatability, rptNat} : rptCoordinatability;
    EditorReportHost host(main);
    SIM_ReportPreview(&main).ShowReportPreview(selection, *main.FLoadedNetwork, host);
}

void PreviewPedestrianReports(TfrmPontaraMain& main) {
    EditorReportHost host(main);
    TfrmReportSetup(&main, *main.FLoadedNetwork, host).PrintHCMPedestrianReports();
}

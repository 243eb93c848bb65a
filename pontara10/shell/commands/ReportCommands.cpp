#include "ReportCommands.h"
#include "Folders.h"
#include "PonMainFrm.h"
#include "PonReportSetupFrm.h"
#include "PonTIAReportFrm.h"
#include "PonTimeTrackerFrm.h"
#include "ReportPreview.h"
#include "TrafficImpactCommands.h"
#include "WindowPrintout.h"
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
        const TSNetwork& net = *main.FLoadedNetwork;
        TfrmTIAReport report(dialog ? dialog : &main, main.TrafficImpact()->study.dmTIA, net,
                             HeaderVariablesOf(net));
        const bool print = output == Output::Print;
        which == StudyReport::DrivewayDistribution ? report.DoDrivewayReport(print, texts)
                                                   : report.DoImpactedReport(print, texts);
    }

private:
    TfrmPontaraMain& main;
};

// Each command with the report that it chooses in the dialog.
constexpr std::pair<const char*, const char*> kCommands[] = {
    {"dxbCreateReport", ""},
    {"dxbReportIntersection", "Intersection"},
    {"dxbReportHCM2000", "HCM 2000"},
    {"dxbReportHCM2010", "HCM 2010 Signalized"},
    {"dxbReportHCM6th", "HCM 6th Signalized"},
    {"dxbReportTIA", "Traffic Impact Analysis"}};

constexpr std::pair<eChildWindow, TReportType> kSheetReports[] = {
    {cwLane, rptInt2},
    {cwVolume, rptInt3},
    {cwTiming, rptInt4},
    {cwPhase, rptInt5},
    {cwSimulate, rptInt7},
    {cwDetector, rptInt7},
    {cwHCM2010AutoForm, rptHCM2010SignalizedDetail},
    {cwHCM2010PedForm, rptHCM2010SignalizedPedestrians},
    {cwHCM2010RoundaboutPropertyForm, rptHCM2010RoundaboutDetail},
    {cwHCM6thAutoForm, rptHCM6thSignalizedDetail},
    {cwHCM6thPedForm, rptHCM6thSignalizedPedestrians},
    {cwHCM6thRoundaboutPropertyForm, rptHCM6thRoundaboutDetail}};

std::optional<TReportType> ReportOf(eChildWindow sheet) {
    for (const auto& [kind, report] : kSheetReports)
        if (kind == sheet) return report;
    return std::nullopt;
}

} // namespace

void ConnectReportCommands(TfrmPontaraMain& main) {
    for (const auto& [name, preselected] : kCommands)
        main.On(name, [&main, preselected] {
            EditorReportHost host(main);
            TfrmReportSetup dialog(&main, *main.FLoadedNetwork, host);
            dialog.FReportSelectionParameters = preselected;
            dialog.Show(main.DoGetCurrentD() > 0 ? 0 : main.DoGetCurrentI());
        });
}

bool IsPrintableSheet(eChildWindow sheet) {
    // which prints the reports that were chosen last
    return ReportOf(sheet) || sheet == cwVirtualController;
}

void PrintSheetAsReport(TfrmPontaraMain& main) {
    const eChildWindow sheet = main.DoGetCurFormType();
    TReportInfo selection(*main.FLoadedNetwork);
    selection.ReadFromIni(TReportFormat::Source::Network);
    selection.FReportNodeId = main.DoGetCurrentI();
    selection.FReportApproachId = main.DoGetCurrentD();
    if (const std::optional<TReportType> report = ReportOf(sheet))
        selection.FReportTypeSet =
            sheet == cwTiming && !AsSignal(main.CurrentNode()) ? rptHCMUnsig : *report;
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

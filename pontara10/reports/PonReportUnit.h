#pragma once
#include "MoeTable.h"
#include "ReportHost.h"

class TSNetwork;

// What the chosen intersections lack for this report to have a page; empty when it has some.
std::string ReasonForNoPages(TReportType type, const TReportInfo& selection, TSNetwork& net);

// Writes the reports of a selection to the printer, to a page of a preview or to a text file.
//
// A section clears the image, sets the page's titles, fills the image and renders it; it decides
// itself whether the node suits it. A new one is a function and a row of the table in
// PonReportUnit.cpp.
//   PonReportUnit.cpp                 the run
//   PonReportUnit_Columns.cpp         the columns of each kind of table
//   PonReportUnit_Intersection.cpp    lanes, volumes, timings, queues (rows: IntersectionRows.h)
//   PonReportUnit_Icu.cpp, _Hcm2000Signal.cpp, _Hcm2000Stop.cpp, _Phases.cpp, _Actuated.cpp
//   PonReportUnit_Moe.cpp, _Arterial.cpp, _Alternatives.cpp    of the whole network
//   HcmSections.h                     HCM 2010 and the 6th edition
class TReportWriter {
public:
    // All three must outlive it. Files that are to be compared are read now.
    TReportWriter(TReportInfo& a_reportInfo, TSNetwork& a_net, IReportHost& a_host);

    // One run: to the text file if one is named, to the canvas in a preview, else to the printer. A
    // run that fails prints nothing and leaves an older file whole.
    void DoRunReport(const std::filesystem::path& textFile = {}, QPainter* canvas = nullptr);
    // the network must not change between the pages of one preview
    void DoSetPreview(bool preview) { FIsPreview = preview; }
    void DoSetPreviewPage(int page) { FReportPreviewPage = page; }
    int DoCurOutputPage() const { return lastPage; } // how far the last run got

    // ---- for the sections ----
    void DoSetupColumns(TReportType type, TReportOptions options, const TCNode& node);
    void DoNodeDescription(const TCNode& node);
    static std::string BuildOffsetText(const TCTimePlan& plan);
    // An empty image without a title of its own, no footnotes, and the pages headed with the title
    // and the node's name.
    void BeginSection(const TCNode& node, const std::string& title);
    void RenderSection(TCNode& node); // with the standard tabs
    void Render() { FReportImage.Render(*FPrintContext, FReportInfo); }
    template <typename Column = MovementColumn> std::vector<Column> Columns() {
        return ColumnsOf<Column>(FReportImage, Net(), FFootNotes);
    }
    TCNetwork& Net() const;
    bool InScope(int node) const;

    TSNetwork& FReportWriterNet;
    TReportInfo& FReportInfo;
    TSReportImage FReportImage;
    std::unique_ptr<TPrintContext> FPrintContext; // during a run
    TFootNotes FFootNotes;

    // ---- sections of one intersection ----
    void DoIntReport(TReportType report, TCNode& node);
    void DoICUReport(TCNode& node);
    void DoCreateReportHCM2000Signalized(TCNode& node);
    void DoCreateReportHCM2000Unsignalized(TCNode& node);
    void DoTimingReport(TCNode& node);
    void DoActuatedReport(TCNode& node, TReportType report);
    void DoPermittedLeftWorksheet(TCNode& node);

private:
    bool StartContext(const std::filesystem::path& textFile, QPainter* canvas);
    void SetNetworkHeaderVars();
    void WriteSections();
    void WriteIntersection(TCNode& node);
    void WriteLinksOf(const TCNode& node);
    void WriteCoordinatability(int node, int approach);
    void WriteNetworkSection(TReportType type);
    bool PrintsUnderAnotherNode(const TCNode& signal) const; // a shared plan is printed once

    void WriteIntSummary(TReportOptions options, TCNode& node);
    void FinishIntReport(TReportType report, TCNode& node);
    void DoDiamondICUReport(TCNode& node);
    void PrintMOETable(TReportType report, MoeTable table);
    void DoMOEReport(TReportType report);
    void PrintIntersectionMOEs(TReportType report, const TCNode& node,
                               const std::vector<ApproachMeasures>& approaches);
    void DoArterialLOSReport();
    void PrintScenarioInformation();
    void DoCreateReportAlternatives(TReportType report);

    IReportHost& host;
    ComparedFiles compared;
    bool FIsPreview = false;
    int FReportPreviewPage = 1, lastPage = 1;
    // where each step of the run began in the preview so far
    std::vector<ReportPosition> stepStarts;
};

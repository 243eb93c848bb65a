#pragma once
#include "PonDirections.h"
#include "PonLinkLaneUnit.h"
#include "PonReportImgUnit.h"
#include "SimReportInfo.h"

class TCNode;

namespace quillon {

class TScheduler;
class TSNetwork;

// Writes the statistics of a run, or the average of several, to the printer, to a page of a preview
// or to a text file. Each section is a function in a file of its own: SimReportUnit_Summary.cpp,
// _Performance, _Arterial, _Queues, _Actuated.
class TReportWriter {
public:
    // both outlive it, and the scheduler stands still
    TReportWriter(const TReportInfo& a_reportInfo, TScheduler& scheduler);
    ~TReportWriter(); // gives the scheduler its own statistics back

    // For rptMultiple, the average of the chosen runs takes the place of the scheduler's
    // statistics. A file that is no whole run of this network is left out with a line in the log;
    // false when none remains.
    bool DoLoadMultiRunStats();

    // To the text file if one is named, to the canvas in a preview, else to the printer. A report
    // that fails prints nothing and leaves an older file whole.
    void DoReport(const std::filesystem::path& txtFile = {}, QPainter* canv = nullptr);
    void DoSetPreviewPage(int page) { PreviewPage = page; }
    int DoCurOutputPage() const { return lastPage; } // how far the last report got

    // ---- for the sections ----
    static constexpr int kWholeRun = -1;
    bool Wants(eReportOption option) const { return reportInfo.Options.Has(option); }
    bool InScope(const TCNode& node) const;
    bool ByInterval() const;
    // that get tables: the recorded ones if ByInterval, and then kWholeRun
    std::vector<int> Intervals() const;
    // "Interval #1 7:00", "Entire Run"; empty unless ByInterval
    std::string IntervalLabel(int interval) const;
    std::string IntervalSuffix(int interval) const; // ", Interval #1", ", All Intervals"; likewise
    int nRuns() const { return static_cast<int>(runNums.size()); }
    const std::string& RunLabel(int run) const {
        return runNums.at(static_cast<std::size_t>(run - 1));
    }

    // A table is built column by column, each from its heading down.
    using Column = std::vector<std::string>;
    void BeginSection(const std::string& title);
    void BeginTable(const std::string& title);
    void AddLabels(const Column& labels); // from the current row on
    void AddColumn(const Column& cells);
    void Render() { sa.Render(*pc, reportInfo); }

    const TReportInfo& reportInfo;
    TScheduler& scheduler;
    TSNetwork& net;
    TReportImage sa;
    std::unique_ptr<TPrintContext> pc; // during a report

private:
    bool StartContext(const std::filesystem::path& txtFile, QPainter* canv);
    void DoDoneMultiRunStats();

    std::vector<std::string> runNums;
    int PreviewPage = 1, lastPage = 1;
};

void DoSimulationSummary(TReportWriter& writer);
void DoPerformanceReport(TReportWriter& writer);
void DoArterialReports(TReportWriter& writer);
void DoQueueReport(TReportWriter& writer);
void DoActuatedReport(TReportWriter& writer);

// ---- cells ----

// Rounded to the nearest whole number, halves to the even one, which counts in units of its last
// decimal.
std::string Fixed(double value, int decimals = 0);
std::string MovementCodes(SIM_DirectionEnumSet movements); // "LT"

// The statistics' units
constexpr double kTicksAnHour = 36000, kLitresAGallon = 3.78;
constexpr double DistanceUnit(bool metric) {
    return metric ? 100000 : 52800; // a kilometre or a mile
}

} // namespace quillon

#include "SimReportUnit.h"
#include "CommonExceptionsUnit.h"
#include "NumberTexts.h"
#include "PonFileContextUnit.h"
#include "Printer.h"
#include "Prompts.h"
#include "SimHelpers.h"
#include "SimSchedulerUnit.h"
#include "WindowPrintout.h"
#include <QScopeGuard>

namespace quillon {

namespace {

constexpr std::pair<eReportOption, void (*)(TReportWriter&)> kSections[] = {
    {rptOverall, DoSimulationSummary},
    {rptMOE, DoPerformanceReport},
    {rptArterial, DoArterialReports},
    {rptQueue, DoQueueReport},
    {rptActuated, DoActuatedReport}};

} // namespace

TReportWriter::TReportWriter(const TReportInfo& a_reportInfo, TScheduler& simulation)
    : reportInfo(a_reportInfo), scheduler(simulation), net(simulation.net) {}

TReportWriter::~TReportWriter() {
    Guarded([this] { DoDoneMultiRunStats(); });
}

// ---- several runs ----

bool TReportWriter::DoLoadMultiRunStats() {
    if (!Wants(rptMultiple)) return true;
    TTrafHistoryManager& history = scheduler.mHistoryManager;
    std::string refused;
    for (const std::filesystem::path& file : reportInfo.fileNames) {
        if (nRuns() == kMaxRuns) break;
        if (history.ReadRunStatistics(file, nRuns() + 1))
            runNums.push_back(FromDisplay(history.GetRunNumber(file)));
        else
            refused += "\n" + FromDisplay(file.filename().string());
    }
    if (!refused.empty())
        Prompts().Message({"These files hold no whole run of the network as it is now, and are "
                           "left out. Record them again to report on them.\n" +
                               refused,
                           mtWarning});
    if (nRuns() > 0) scheduler.averageRuns(nRuns());
    return nRuns() > 0;
}

void TReportWriter::DoDoneMultiRunStats() {
    if (std::exchange(runNums, {}).empty()) return;
    const std::filesystem::path shown = scheduler.mHistoryManager.HistoryFileName();
    scheduler.mHistoryManager.OpenHistoryFile(SIM_READ_FILE, shown);
}

// ---- a report ----

void TReportWriter::DoReport(const std::filesystem::path& txtFile, QPainter* canv) {
    const auto release = qScopeGuard([this] { pc.reset(); });
    try {
        if (!StartContext(txtFile, canv)) return;
        const WaitCursor wait;
        for (const auto& [option, write] : kSections)
            if (Wants(option) && !pc->IsPastPreviewPage()) write(*this);
        lastPage = pc->mCurOutputPage;
        pc->FinishReport();
    } catch (std::exception& error) {
        const bool ofOutput = dynamic_cast<EPrinter*>(&error) || dynamic_cast<EInOutError*>(&error);
        if (!ofOutput) RaisePreparedException(error, "TReportWriter.DoReport");
        Prompts().Message({error.what(), mtError});
    }
}

bool TReportWriter::StartContext(const std::filesystem::path& txtFile, QPainter* canv) {
    if (!txtFile.empty() && SafeFileWriter(txtFile).Failed()) {
        AddToSimActivityLog(net, "Report",
                            "Can't create report file \"" + FromDisplay(txtFile.string()) + "\"!");
        return false;
    }
    pc = txtFile.empty() ? std::make_unique<TPrintContext>()
                         : std::make_unique<TFileContext>(txtFile);
    if (canv) pc->SetPreview(*canv, PreviewPage);
    pc->SetLook({.header = reportInfo.header}); // the chosen fonts are those of the tables
    pc->SetHeaderVars(HeaderVariablesOf(net), reportInfo.page1,
                      reportInfo.graphOptions.Has(goHLines));
    return pc->StartReport();
}

// ---- what sections share ----

bool TReportWriter::InScope(const TCNode& node) const {
    return net.IsIntInScope(node.mNodeId, reportInfo.curZone, reportInfo.IntSel);
}

bool TReportWriter::ByInterval() const {
    return Wants(rptByInterval) && scheduler.mIntervalsNumber - scheduler.nSeedIntvls() > 1;
}

std::vector<int> TReportWriter::Intervals() const {
    std::vector<int> intervals;
    for (int interval = scheduler.nSeedIntvls();
         ByInterval() && interval < scheduler.mIntervalsNumber; ++interval)
        intervals.push_back(interval);
    intervals.push_back(kWholeRun);
    return intervals;
}

std::string TReportWriter::IntervalLabel(int interval) const {
    if (interval == kWholeRun) return ByInterval() ? "Entire Run" : "";
    return "Interval #" + std::to_string(interval) + " " +
           TenthsToClockStr(scheduler.mScheduledIntervals[interval].mIntervalStartTime);
}

std::string TReportWriter::IntervalSuffix(int interval) const {
    if (interval == kWholeRun) return ByInterval() ? ", All Intervals" : "";
    return ", Interval #" + std::to_string(interval);
}

void TReportWriter::BeginSection(const std::string& title) {
    pc->StartNewPage();
    pc->SetTitle(title);
    pc->SetTitle2("");
    pc->StdTabs();
}

void TReportWriter::BeginTable(const std::string& title) {
    sa.clear();
    sa.title = title;
}

void TReportWriter::AddLabels(const Column& labels) {
    for (const std::string& label : labels) sa.AddRowString(label);
    sa.SetSectionBottom();
    sa.AddTabs6();
    sa.AddTabs6(); // the first stop is the labels' own
}

void TReportWriter::AddColumn(const Column& cells) {
    if (!sa.columns.empty()) sa.AddTabs6();
    sa.ToSectionTopRow();
    for (const std::string& cell : cells) sa.AddRowString(cell);
    sa.AddCol(0, 0, LN_NONE, 0);
}

// ---- cells ----

std::string Fixed(double value, int decimals) {
    // no "-0"
    return FloatToStrFixed(decimals, std::nearbyint(value) / std::pow(10.0, decimals) + 0.0);
}

std::string MovementCodes(SIM_DirectionEnumSet movements) {
    constexpr IndexedArray<char, LN_U_TURN, LN_RIGHT_TURN_2> kCodes{{'U', '<', 'L', 'T', 'R', '>'}};
    std::string codes;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
        if (movements.Has(static_cast<DirectionEnum>(movement))) codes += kCodes[movement];
    return codes;
}

} // namespace quillon

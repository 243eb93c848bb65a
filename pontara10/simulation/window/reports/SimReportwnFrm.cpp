#include "SimReportwnFrm.h"
#include "CommonExceptionsUnit.h"
#include "Printer.h"
#include "Prompts.h"
#include "ReportPanels.h"
#include "SimLogWindows.h"
#include "SimPreviewFrm.h"
#include "SimReportUnit.h"
#include "SimSchedulerUnit.h"
#include "StoredText.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QListWidget>
#include <QPushButton>
#include <QRegularExpression>
#include <QTabWidget>

namespace quillon {

namespace {

namespace fs = std::filesystem;

struct Moe {
    const char *group, *caption;
    eReportOption option;
};
constexpr Moe kMoes[] = {{"Delay", "Total Delay", rptTotDelay},
                         {"Delay", "Delay / Vehicle", rptDelayVeh},
                         {"Delay", "Stopped Delay", rptStopDelay},
                         {"Delay", "Stopped Delay / Vehicle", rptStopDelayVeh},
                         {"Stops", "Stops", rptStops},
                         {"Stops", "Stops / Vehicle", rptStopsVeh},
                         {"Network", "Vehicles Entered", rptVehEntered},
                         {"Network", "Vehicles Exited", rptVehsExited},
                         {"Network", "Denied Entry Before", rptWaitingBefore},
                         {"Network", "Denied Entry After", rptWaitingAfter},
                         {"Other", "Total Travel Distance", rptDist},
                         {"Other", "Total Travel Time", rptTime},
                         {"Other", "Avg Speed", rptSpeed},
                         {"Other", "Fuel Consumed", rptFuel},
                         {"Other", "Fuel Efficiency", rptFuelEcon},
                         {"Other", "Emissions", rptEmm},
                         {"Other", "Density", rptDensity},
                         {"Other", "Occupancy", rptOccupancy}};

const QStringList kOfferedTexts = {"%report_title%",
                                   "%filename%",
                                   "Page %page%",
                                   "%date%",
                                   "%description%",
                                   "%alternative%",
                                   "%data_date% %data_time%",
                                   "%analyst%",
                                   "%planid%"};

QWidget* Page(QWidget* panel) {
    auto* page = new QWidget;
    (new QVBoxLayout(page))->addWidget(panel);
    return page;
}

// "plan-am.pon" gives "plan*.hst", or "plan?am-[0-9].hst" and so on when several runs were
// recorded: the network's own history, which follows them for playback, is none of them, nor is
// "plan-am-2-1". A filter of a file dialog holds no blanks or round brackets.
std::vector<std::string> PatternsOfRuns(const fs::path& network, bool several) {
    static const QRegularExpression special("[^A-Za-z0-9_.]");
    QString name = QString::fromStdString(network.stem().string());
    if (!several) name = name.section('-', 0, 0);
    const std::string begin = name.replace(special, "?").toStdString();
    if (!several) return {begin + "*.hst"};
    return {begin + "-[0-9].hst", begin + "-[0-9][0-9].hst", begin + "-[0-9][0-9][0-9].hst"};
}

std::optional<fs::path> AskForTextFile(const fs::path& network) {
    FilePrompt prompt{.caption = "Save Report As",
                      .folder = network.parent_path(),
                      .name = network.stem().string() + "_simulation.txt",
                      .filters = {{"Text File", {"*.txt"}}},
                      .defaultExtension = "txt",
                      .isPlainText = true};
    return Prompts().SaveFile(prompt);
}

} // namespace

TfrmSimReportSetup::TfrmSimReportSetup(QWidget* owner, TScheduler& simulation)
    : SuiteDialog(owner, "Select Report(s)"), GroupList(new QComboBox), tvReport(new CheckTree),
      ArtList(new QListWidget), scope(new ReportScopeBox), scheduler(simulation),
      reportInfo(simulation.net), headerPanel(new ReportHeaderPanel(kOfferedTexts)),
      graphicsPanel(new ReportGraphicsPanel(ReportGraphicsPanel::Pictures::None)) {
    auto* pages = new QTabWidget;
    pages->addTab(BuildReportsPage(), "Reports");
    pages->addTab(Page(headerPanel), "Header");
    pages->addTab(Page(graphicsPanel), "&Graphics");
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(pages, 1);
    rows->addWidget(scope);
    rows->addLayout(BuildButtons());
    reportInfo.ReadFromIni(TReportFormat::Source::Network);
    SetupControls();
}

QCheckBox* TfrmSimReportSetup::Box(const char* caption, eReportOption option) {
    return boxes[option] = new QCheckBox(caption);
}

QPushButton* TfrmSimReportSetup::Button(const char* caption, const char* tip, Wanted result) {
    return CommandButton(caption, tip, [this, result] { done(static_cast<int>(result)); });
}

QWidget* TfrmSimReportSetup::BuildReportsPage() {
    auto* runs = new QHBoxLayout;
    runs->addWidget(Box("&Multiple Runs", rptMultiple), 1);
    runs->addWidget(Button("&Record Now", "Record several runs first", Wanted::RecordNow));
    auto* arterials = new QGroupBox("Arterial Report Options");
    auto* streets = new QVBoxLayout(arterials);
    ArtList->setSelectionMode(QAbstractItemView::MultiSelection);
    streets->addWidget(Box("Arterial Report", rptArterial));
    streets->addWidget(ArtList);
    streets->addWidget(Box("List Each Run", rptArterialRuns));
    auto* left = new QVBoxLayout;
    left->addWidget(Box("&Simulation Summary", rptOverall));
    left->addWidget(Box("Per&formance Report", rptMOE));
    left->addWidget(Box("&Queuing Information", rptQueue));
    left->addWidget(Box("&Actuated Timings", rptActuated));
    left->addLayout(runs);
    left->addWidget(arterials, 1);

    GroupList->addItems({"Intersection, Approach", "Intersection, Movement", "Intersection, Lane",
                         "Intersection, Run Number", "Approach, RunNumber",
                         "Totals Only, Run Number"});
    connect(GroupList, &QComboBox::currentIndexChanged, this, &TfrmSimReportSetup::GroupListClick);
    for (const Moe& moe : kMoes) tvReport->AddChoice(moe.group, moe.caption, moe.option);
    tvReport->setToolTip("A click chooses one measure alone; with Ctrl it is added or taken away");
    tvReport->setMinimumHeight(240);
    auto* performance = new QGroupBox("Performance Report Options");
    auto* right = new QFormLayout(performance);
    right->setRowWrapPolicy(QFormLayout::WrapAllRows);
    right->addRow("Section, Columns", GroupList);
    right->addRow(Box("&Detail Intervals", rptByInterval));
    right->addRow(Box("List Exits and Bends", rptShowBend));
    right->addRow("&MOEs to include", tvReport);
    right->addRow(new QLabel("Use CTRL for multi-select"));

    auto* page = new QWidget;
    auto* halves = new QHBoxLayout(page);
    halves->addLayout(left, 1);
    halves->addWidget(performance, 1);
    return page;
}

QLayout* TfrmSimReportSetup::BuildButtons() {
    auto* row = new QHBoxLayout;
    row->addWidget(CommandButton("Defaults", "Back to the program's own choices", [this] {
        reportInfo.ReadFromIni(TReportFormat::Source::Defaults);
        SetupControls();
    }));
    row->addWidget(
        CommandButton("Print Set&up", "Printer or PDF file, paper and orientation", [this] {
            try {
                ShowPrinterSetup(this);
            } catch (std::exception& error) {
                RaisePreparedException(error, "TfrmSimReportSetup.PrintSetup1_Click");
            }
        }));
    row->addStretch();
    row->addWidget(Button("Save &Text", "A file with tabs between the columns, for a spreadsheet",
                          Wanted::Text));
    row->addWidget(Button("Previe&w", "See the pages first", Wanted::Preview));
    QPushButton* print = Button("&Print", "Print the chosen reports [Enter]", Wanted::Print);
    print->setDefault(true);
    row->addWidget(print);
    row->addWidget(Button("&Cancel", "Close without a report [Esc]", Wanted::Nothing));
    return row;
}

// ---- between the controls and the selection ----

void TfrmSimReportSetup::SetupControls() {
    const TSNetwork& net = scheduler.net;
    std::vector<ReportScopeBox::Intersection> intersections;
    for (const auto& [name, node] : net.NodeNamesList(
             false, {UNSIG_STAT_TYPE, SIG_STAT_TYPE, NODE_NUM_STAT_TYPE}, TReportInfo::kAnyZone))
        intersections.push_back({name, node});
    scope->Show(intersections, net.ListZones(), reportInfo.IntSel,
                reportInfo.curZone == TReportInfo::kAnyZone ? "" : reportInfo.curZone);
    headerPanel->Show(reportInfo);
    graphicsPanel->Show(reportInfo);
    for (const auto& [option, box] : boxes) box->setChecked(reportInfo.Options.Has(option));
    GroupList->setCurrentIndex(reportInfo.section);
    tvReport->SetChosen(
        [this](int option) { return reportInfo.Options.Has(static_cast<eReportOption>(option)); });
    GroupListClick();
    ArtList->clear();
    for (const std::string& name : net.ListArterials())
        (new QListWidgetItem(ShownText(name), ArtList))
            ->setSelected(std::ranges::count(reportInfo.arts, name) > 0);
}

// Who waits to enter has no lane yet.
void TfrmSimReportSetup::GroupListClick() {
    for (const eReportOption denied : {rptWaitingBefore, rptWaitingAfter})
        tvReport->Offer(denied, GroupList->currentIndex() != sctLane);
}

void TfrmSimReportSetup::Collect() {
    reportInfo.IntSel = scope->Node();
    reportInfo.curZone = scope->Zone();
    reportInfo.section = static_cast<eReportSection>(GroupList->currentIndex());
    reportInfo.Options = {};
    for (const auto& [option, box] : boxes)
        if (box->isChecked()) reportInfo.Options += option;
    for (const int option : tvReport->Chosen())
        reportInfo.Options += static_cast<eReportOption>(option);
    reportInfo.arts.clear();
    for (int row = 0;
         row < ArtList->count() && reportInfo.arts.size() < TReportInfo::kMostArterials; ++row)
        if (ArtList->item(row)->isSelected())
            reportInfo.arts.push_back(StoredText(ArtList->item(row)->text()));
    headerPanel->Take(reportInfo);
    graphicsPanel->Take(reportInfo);
}

// ---- making the report ----

TfrmSimReportSetup::Wanted TfrmSimReportSetup::Show() {
    for (;;) {
        const auto wanted = static_cast<Wanted>(exec());
        if (wanted == Wanted::Nothing) return wanted;
        Collect();
        if (wanted != Wanted::RecordNow && !(ZoneStands() && AskForRuns())) continue;
        KeepSelection();
        if (wanted == Wanted::RecordNow || MakeReport(wanted)) return wanted;
    }
}

// A folder that can't be written does not cost the report.
void TfrmSimReportSetup::KeepSelection() {
    try {
        reportInfo.WriteToIni();
    } catch (const std::exception& error) {
        AddToSimActivityLog(scheduler.net, "Warning",
                            "The choice of reports could not be saved. " + MessageOf(error));
    }
}

bool TfrmSimReportSetup::ZoneStands() const {
    const auto missing = scheduler.net.MissingZone(reportInfo.curZone);
    if (missing) Prompts().Message({"There is no zone \"" + *missing + "\"."});
    return !missing;
}

bool TfrmSimReportSetup::AskForRuns() {
    if (!reportInfo.Options.Has(rptMultiple)) return true;
    const fs::path& network = scheduler.net.NetworkFileName;
    // beside the network, unless that can't be written
    const fs::path& shown = scheduler.mHistoryManager.HistoryFileName();
    const std::vector<int> runs = scheduler.mHistoryManager.ListRuns();
    const bool several = !runs.empty() && runs.back() > 0;
    FilePrompt prompt{
        .caption = "Select Files For Averaging",
        .folder = (shown.empty() ? network : shown).parent_path(),
        .filters = {{"Pontara Files", PatternsOfRuns(network, several)}, {"All Runs", {"*.hst"}}},
        .several = true};
    std::vector<fs::path>& files = reportInfo.fileNames = Prompts().OpenFiles(prompt);
    std::ranges::sort(files, {}, [](const fs::path& file) { // "net-2" before "net-10"
        return std::pair(file.string().size(), file.string());
    });
    if (std::ssize(files) > kMaxRuns) {
        files.resize(kMaxRuns);
        Prompts().Message({"Only the first " + std::to_string(kMaxRuns) + " files are averaged."});
    }
    return !files.empty();
}

bool TfrmSimReportSetup::MakeReport(Wanted output) {
    const auto textFile =
        output == Wanted::Text ? AskForTextFile(scheduler.net.NetworkFileName) : fs::path();
    TReportWriter writer(reportInfo, scheduler);
    if (!textFile || !writer.DoLoadMultiRunStats()) return false;
    if (output == Wanted::Preview)
        return !SIM_ReportPreview(parentWidget(), writer).ShowReportPreview();
    writer.DoReport(*textFile);
    return true;
}

} // namespace quillon

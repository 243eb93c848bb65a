#include "PonReportSetupFrm.h"
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "PonNetworkSUnit.h"
#include "Printer.h"
#include "Prompts.h"
#include "ReportOptionsPanel.h"
#include "ReportPanels.h"
#include "ReportPreview.h"
#include "StoredPaths.h"
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>

namespace {

// The two reports of a traffic-impact study are written by the study itself.
constexpr int kDistribution = kReportTypes, kImpacted = kReportTypes + 1;

struct ReportGroup {
    const char* caption;
    std::vector<std::pair<const char*, int>> reports;
};
const ReportGroup kGroups[] = {
    {"Intersection",
     {{"Lanes, Volumes, Timings", rptInt1},
      {"Lanes", rptInt2},
      {"Volumes", rptInt3},
      {"Timings", rptInt4},
      {"Phasings", rptInt5},
      {"Queues", rptInt6},
      {"Simulation Settings", rptInt7},
      {"Capacity (ICU)", rptICU}}},
    {"HCM 6th Signalized",
     {{"Summary", rptHCM6thSignalizedSummary},
      {"Detail", rptHCM6thSignalizedDetail},
      {"Pedestrians", rptHCM6thSignalizedPedestrians},
      {"Bicycles", rptHCM6thSignalizedBicycles}}},
    {"HCM 6th Roundabout", {{"Detail", rptHCM6thRoundaboutDetail}}},
    {"HCM 6th AWSC", {{"Detail", rptHCM6thAWSCDetail}}},
    {"HCM 6th TWSC", {{"Detail", rptHCM6thTWSCDetail}, {"Pedestrians", rptHCM6thTWSCPedestrians}}},
    {"HCM 2010 Signalized",
     {{"Summary", rptHCM2010SignalizedSummary},
      {"Detail", rptHCM2010SignalizedDetail},
      {"Pedestrians", rptHCM2010SignalizedPedestrians},
      {"Bicycles", rptHCM2010SignalizedBicycles}}},
    {"HCM 2010 Roundabout", {{"Detail", rptHCM2010RoundaboutDetail}}},
    {"HCM 2010 AWSC", {{"Detail", rptHCM2010AWSCDetail}}},
    {"HCM 2010 TWSC",
     {{"Detail", rptHCM2010TWSCDetail}, {"Pedestrians", rptHCM2010TWSCPedestrians}}},
    {"HCM 2000", {{"Signalized", rptHCMSig}, {"Unsignalized", rptHCMUnsig}}},
    {"Phases", {{"Timings", rptPhase}}},
    {"Actuated",
     {{"Green Bars", rptACSplit}, {"Greens and Starts", rptACStart}, {"Details", rptACDetail}}},
    {"Measures of Effectiveness", {{"Summary", rptNet1}, {"Detail", rptNet2}}},
    {"Multi File Comparisons", {{"Summary", rptFile1}, {"Detail", rptFile2}}},
    {"Other",
     {{"Arterial Level of Service", rptArt},
      {"Permitted Left Factors", rptLeft},
      {"Coordinatability Factors", rptCoordinatability},
      {"Time Tracker", rptTimeTracker}}},
    {"Traffic Impact Analysis",
     {{"Distribution", kDistribution}, {"Impacted Intersections", kImpacted}}}};

const QStringList kOfferedTexts = {"%report_title%",          "%report_title2%",      "%filename%",
                                   "%short_filename%",        "Page %page%",          "%date%",
                                   "%description%",           "%alternative%",        "%analyst%",
                                   "%data_time% %data_date%", "Timing Plan: %planid%"};

struct CountedReport {
    TReportType type;
    const char *name, *value;
};
constexpr CountedReport kCounted[] = {{rptHCMSig, "HCM2000Sig", "Printed Report"},
                                      {rptHCMUnsig, "HCM2000UnSig", "Printed Report"},
                                      {rptHCM2010SignalizedSummary, "HCM2010Sig", "Summary Report"},
                                      {rptHCM2010SignalizedDetail, "HCM2010Sig", "Detail Report"},
                                      {rptHCM6thSignalizedSummary, "HCM6thSig", "Summary Report"},
                                      {rptHCM6thSignalizedDetail, "HCM6thSig", "Detail Report"}};

std::optional<std::filesystem::path> AskTextFile(const std::filesystem::path& network) {
    FilePrompt prompt{.caption = "Save Report As",
                      .folder = network.parent_path(),
                      .name = network.stem().string() + "_report.txt",
                      .filters = {{"Text File", {"*.txt"}}},
                      .defaultExtension = "txt",
                      .isPlainText = true};
    return Prompts().SaveFile(prompt);
}

} // namespace

TfrmReportSetup::TfrmReportSetup(QWidget* owner, TSNetwork& net, IReportHost& reportHost)
    : SuiteDialog(owner, "Create Report"), FReportWnNetwork(net), host(reportHost),
      FReportInfo(net), tvReport(new CheckTree), panels(new QStackedWidget),
      options(new ReportOptionsPanel), HeaderPanel(new ReportHeaderPanel(kOfferedTexts)),
      GraphicsPanel(new ReportGraphicsPanel), scope(new ReportScopeBox) {
    for (const ReportGroup& group : kGroups)
        for (const auto& [caption, number] : group.reports)
            tvReport->AddChoice(group.caption, caption, number);
    tvReport->onChange = [this] { ShowOptionsOfChoice(); };
    tvReport->setMinimumSize(250, 440);
    for (QWidget* panel : std::initializer_list<QWidget*>{options, HeaderPanel, GraphicsPanel})
        panels->addWidget(panel);

    auto* select = new QLabel("&Select Reports");
    select->setBuddy(tvReport);
    auto* left = new QVBoxLayout;
    left->addWidget(select);
    left->addWidget(tvReport);
    left->addWidget(new QLabel("Use CTRL for multi-select"));
    auto* optionsBox = new QGroupBox("Options");
    (new QVBoxLayout(optionsBox))->addWidget(panels);
    auto* right = new QVBoxLayout;
    right->addWidget(optionsBox, 1);
    right->addWidget(scope);

    auto* places = new QGridLayout(this);
    places->addLayout(left, 0, 0);
    places->addLayout(right, 0, 1);
    places->addLayout(BuildButtons(), 1, 0, 1, 2);
    places->setColumnStretch(0, 2);
    places->setColumnStretch(1, 3);
    FReportInfo.ReadFromIni(TReportFormat::Source::Network);
}

QLayout* TfrmReportSetup::BuildButtons() {
    auto* row = new QHBoxLayout;
    const auto add = [&](const char* caption, const char* tip, std::function<void()> command) {
        QPushButton* button = CommandButton(caption, tip, std::move(command));
        row->addWidget(button);
        return button;
    };
    add("&Header...", "The texts above and below every page",
        [this] { panels->setCurrentWidget(HeaderPanel); });
    add("&Graphics...", "Shading, lines, fonts and pictures",
        [this] { panels->setCurrentWidget(GraphicsPanel); });
    add("Defaults", "Back to the program's own choices", [this] {
        FReportInfo.ReadFromIni(TReportFormat::Source::Defaults);
        LoadControls();
    });
    add("Print Set&up", "Printer or PDF file, paper and orientation", [this] {
        try {
            ShowPrinterSetup(this);
        } catch (std::exception& e) {
            RaisePreparedException(e, "TfrmReportSetup.PrintSetup1_Click");
        }
    });
    row->addStretch();
    add("Save &Text", "A file with tabs between the columns, for a spreadsheet",
        [this] { Choose(Wanted::Text); });
    add("Previe&w", "See the pages first", [this] { Choose(Wanted::Preview); });
    add("&Print", "Print the chosen reports [Enter]", [this] {
        Choose(Wanted::Print);
    })->setDefault(true);
    add("&Cancel", "Close without a report [Esc]", [this] { reject(); });
    return row;
}

// ---- between the controls and the selection ----

void TfrmReportSetup::LoadControls() {
    const TSNetwork& net = FReportWnNetwork;
    std::vector<ReportScopeBox::Intersection> intersections;
    for (const auto& [name, node] : net.NodeNamesList(
             false, {SIG_STAT_TYPE, UNSIG_STAT_TYPE, NODE_NUM_STAT_TYPE}, TReportInfo::kAnyZone))
        intersections.push_back({name, node});
    scope->Show(intersections, net.ListZones(), FLocalI, net.mNetworkCurZone);
    HeaderPanel->Show(FReportInfo);
    GraphicsPanel->Show(FReportInfo);
    options->Show(FReportInfo, rpt25, {});
    tvReport->SetChosen([&](int number) {
        if (number >= kReportTypes)
            return (number == kDistribution ? net.bDistReport : net.bImpacted) != 0;
        return FReportInfo.FReportTypeSet.Has(static_cast<TReportType>(number));
    });
}

void TfrmReportSetup::ShowOptionsOfChoice() {
    const std::vector<int> chosen = tvReport->Chosen();
    const bool one = chosen.size() == 1 && chosen.front() < kReportTypes;
    options->Take(FReportInfo);
    options->Show(FReportInfo, one ? static_cast<TReportType>(chosen.front()) : rpt25,
                  FReportWnNetwork.ListArterials());
    panels->setCurrentWidget(options);
}

void TfrmReportSetup::TakeControls() {
    options->Take(FReportInfo);
    HeaderPanel->Take(FReportInfo);
    GraphicsPanel->Take(FReportInfo);
    const std::vector<int> chosen = tvReport->Chosen();
    FReportInfo.FReportTypeSet = {};
    for (const int number : chosen)
        if (number < kReportTypes) FReportInfo.FReportTypeSet += static_cast<TReportType>(number);
    FReportWnNetwork.bDistReport = std::ranges::count(chosen, kDistribution);
    FReportWnNetwork.bImpacted = std::ranges::count(chosen, kImpacted);

    FReportInfo.FReportNodeId = scope->Node();
    FReportInfo.FReportApproachId = 0;
    FReportInfo.FCurZone = scope->Zone();
    FReportWnNetwork.RememberZones(scope->ZoneText());
}

// ---- making the report ----

void TfrmReportSetup::Show(int node) {
    FLocalI = node;
    LoadControls();
    tvReport->ChooseCaption(FReportSelectionParameters);
    for (Wanted output; (output = static_cast<Wanted>(exec())) != Wanted::Nothing;) {
        LogUse();
        KeepSelection();
        if (FReportInfo.FReportTypeSet.Empty() || (AskComparisonFiles() && MakeReport(output)))
            return;
    }
}

// A folder that can't be written does not cost the report.
void TfrmReportSetup::KeepSelection() {
    try {
        FReportInfo.WriteToIni();
    } catch (const std::exception& error) {
        AddToActivityLog("Report", "The choice of reports could not be saved. " + MessageOf(error));
    }
}

void TfrmReportSetup::Choose(Wanted output) {
    if (tvReport->Chosen().empty()) {
        Prompts().Message({output == Wanted::Preview ? "Please select a report to preview."
                                                     : "Please select a report to print."});
        return;
    }
    if (const auto missing = FReportWnNetwork.MissingZone(scope->Zone())) {
        Prompts().Message({"There is no zone \"" + *missing + "\"."});
        return;
    }
    TakeControls();
    if (!HasPages(output)) return;
    if (output != Wanted::Text) {
        using enum IReportHost::StudyReport;
        const auto how =
            output == Wanted::Print ? IReportHost::Output::Print : IReportHost::Output::Preview;
        if (FReportWnNetwork.bDistReport)
            host.ReportTrafficImpact(DrivewayDistribution, how, FReportInfo.header);
        if (FReportWnNetwork.bImpacted)
            host.ReportTrafficImpact(ImpactedIntersections, how, FReportInfo.header);
    }
    done(static_cast<int>(output));
}

bool TfrmReportSetup::HasPages(Wanted output) {
    const std::vector<int> chosen = tvReport->Chosen();
    std::size_t empty = 0;
    std::string reasons;
    for (const ReportGroup& group : kGroups)
        for (const auto& [caption, number] : group.reports) {
            if (std::ranges::count(chosen, number) == 0) continue;
            const std::string reason = WhyEmpty(number, output);
            if (reason.empty()) continue;
            ++empty;
            reasons += "\n" + std::string(group.caption) + ", " + caption + ": " + reason;
        }
    if (empty > 0) Prompts().Message({"Nothing to print for:\n" + reasons});
    return empty < chosen.size();
}

std::string TfrmReportSetup::WhyEmpty(int number, Wanted output) {
    constexpr int kDrawn[] = {rptACSplit, rptACStart, rptACDetail}; // bars over a scale of time
    const bool hasText = number < kReportTypes && std::ranges::count(kDrawn, number) == 0;
    if (output == Wanted::Text && !hasText) return "It can be printed, but not saved as text.";
    if (number >= kReportTypes) return {};
    return ReasonForNoPages(static_cast<TReportType>(number), FReportInfo, FReportWnNetwork);
}

void TfrmReportSetup::LogUse() const {
    for (const auto& [type, name, value] : kCounted)
        if (FReportInfo.FReportTypeSet.Has(type)) LogUsageMetric(0, name, value, "None");
}

// The alternatives of a project tend to begin with the same word.
bool TfrmReportSetup::AskComparisonFiles() {
    if (!FReportInfo.FReportTypeSet.HasAny({rptFile1, rptFile2})) return true;
    const std::filesystem::path& network = FReportWnNetwork.NetworkFileName;
    std::vector<std::filesystem::path>& names = FReportInfo.FReportFileNames;
    const std::filesystem::path former =
        names.empty() ? network : PlaceOfStored(names.front().string(), network.parent_path());
    const std::string stem = network.stem().string(),
                      pattern = stem.substr(0, stem.find_first_of(" -")) + "*.pon";
    FilePrompt prompt{.caption = "Select Files For Comparison Report",
                      .folder = former.parent_path(),
                      .filters = {{FromDisplay(pattern), {pattern}}, {"Pontara Files", {"*.pon"}}},
                      .several = true};
    std::vector<std::filesystem::path> chosen = Prompts().OpenFiles(prompt);
    if (chosen.empty()) return false;
    std::ranges::sort(chosen);
    chosen.resize(std::min(chosen.size(), TReportInfo::kMostFiles));
    names = std::move(chosen);
    return true;
}

bool TfrmReportSetup::MakeReport(Wanted output) {
    if (output == Wanted::Preview)
        return !SIM_ReportPreview(parentWidget())
                    .ShowReportPreview(FReportInfo, FReportWnNetwork, host);
    const auto textFile = output == Wanted::Text ? AskTextFile(FReportWnNetwork.NetworkFileName)
                                                 : std::filesystem::path();
    if (textFile) TReportWriter(FReportInfo, FReportWnNetwork, host).DoRunReport(*textFile);
    return textFile.has_value();
}

void TfrmReportSetup::PrintHCMPedestrianReports() {
    FReportInfo.FReportTypeSet = {rptHCM6thTWSCPedestrians, rptHCM2010TWSCPedestrians};
    FReportWnNetwork.mNetworkCurZone = "";
    MakeReport(Wanted::Preview);
}

// The measures of several networks' files side by side.
#include "Dates.h"
#include "PonGrapHelpUnit.h"
#include "PonReportUnit.h"
#include "StoredText.h"

namespace {

constexpr std::size_t kFilesPerTable = 7;

std::vector<std::string> ScenarioLines(const TStatTracker& file) {
    std::vector<std::string> lines = {"Filename: " + FromDisplay(file.filename.string()),
                                      "Location: " + StoredText(file.description)};
    const std::string when =
        (file.dataDate > 0 ? "Data Date: " + DateToDisplayText(false, file.dataDate) + "  " : "") +
        (file.dataTime >= 0 ? "Data Time: " + MinutesToTimeStr(file.dataTime) : "");
    if (!when.empty()) lines.push_back(when);
    if (!file.planId.isEmpty()) lines.push_back("Timing Plan ID: " + StoredText(file.planId));
    if (!file.alternative.isEmpty())
        lines.push_back("Alternative: " + StoredText(file.alternative));
    lines.push_back("Number of Signalized Intersections: " + IntToAnsiStr(file.sigInts));
    lines.push_back("Most Popular Cycle Length: " + TenthsToStr(file.popCycle));
    return lines;
}

} // namespace

void TReportWriter::PrintScenarioInformation() {
    constexpr std::size_t kFilesPerImage = 20; // of eight rows at most
    for (std::size_t first = 0; first < compared.size(); first += kFilesPerImage) {
        FReportImage.clear();
        FReportImage.title = "Scenario Information";
        FReportImage.NoColumnHeader();
        for (std::size_t i = first; i < std::min(first + kFilesPerImage, compared.size()); ++i) {
            FReportImage.AddLine("Scenario #" + std::to_string(i + 1), lfNewSection);
            for (const std::string& line : ScenarioLines(compared[i].stats))
                FReportImage.AddLine(line);
        }
        Render();
    }
}

void TReportWriter::DoCreateReportAlternatives(TReportType report) {
    if (compared.empty()) return;
    FPrintContext->StartNewPage();
    for (const ComparedFile& file : compared)
        FPrintContext->SetHeaderVarsST(&file == &compared.front(), file.stats);
    FPrintContext->SetTitle(ReportTitle(report));
    FPrintContext->SetTitle2("");
    PrintScenarioInformation();
    FPrintContext->StartNewPage();

    const auto printTables = [&](MoeTableKind kind, const std::string& title, auto measuresOf) {
        for (std::size_t first = 0; first < compared.size(); first += kFilesPerTable) {
            MoeTable table{kind, title};
            for (std::size_t i = first; i < std::min(first + kFilesPerTable, compared.size()); ++i)
                table.columns.push_back(
                    {std::to_string(i + 1), measuresOf(compared[i]), &compared[i].stats});
            PrintMOETable(report, table);
        }
    };
    const std::vector<std::string>& names = FReportInfo.FArterials[report];
    const TCNode* only = Net().NetNode(FReportInfo.FReportNodeId);
    if (FReportInfo.FMOEReportDetail[report].Has(MoeDetail::Arterial))
        for (std::size_t k = 0; k < names.size(); ++k) {
            const auto street = [&](const ComparedFile& file) { return file.arterials[report][k]; };
            if (std::ranges::any_of(compared, &MoeSum::hasNodes, street))
                printTables(MoeTableKind::ArterialByFile,
                            StreetTitle(names[k], FReportInfo.FCurZone, only), street);
        }
    if (FReportInfo.FMOEReportDetail[report].Has(MoeDetail::Total))
        printTables(MoeTableKind::TotalByFile,
                    only ? only->GetIntNameEx(true) : TotalsTitle(FReportInfo.FCurZone),
                    [](const ComparedFile& file) { return file.total; });
}

#include "WarrantReports.h"
#include "CountReports.h"
#include "OverviewReports.h"

namespace ostrel {
namespace {

template <typename... Reports> std::unique_ptr<Report> MakeOneOf(std::string_view stem) {
    std::unique_ptr<Report> all[] = {std::make_unique<Reports>()...};
    const auto named =
        std::ranges::find_if(all, [&](const auto& report) { return report->stem == stem; });
    return named == std::end(all) ? nullptr : std::move(*named);
}

} // namespace

std::unique_ptr<Report> MakeReport(std::string_view stem) {
    if (stem == "Warrant4" && GetWarrantRuleSet().pedestrianWarrant) stem = "Warrant4_2009";
    for (const auto& reports : {VolumeReports(), SiteReports()})
        for (const WarrantReportPlan& plan : reports)
            if (plan.stem == stem) return std::make_unique<WarrantReport>(plan);
    return MakeOneOf<MatrixReport, SummaryReport, RawVolumes4Report, WeekendVolumes4Report,
                     PedVolumesReport, BicycleVolumesReport, DelaysReport, GapsReport,
                     SiteInfoReport>(stem);
}

DataFiles WarrantReport::Begin(const Study&) {
    DataFiles files = {{stem + "Intersections.txt", TitlesOf(plan.columns)}};
    for (const DetailFile& detail : plan.details)
        files.emplace_back(stem + detail.suffix, detail.titles);
    return files;
}

void WarrantReport::Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) {
    if (plan.hasCharts) listeners.Fire(&intersection);
    rules.SetIntersection(&intersection);
    for (const Warrant warrant : plan.evaluated) rules.Evaluate(warrant);
    const Subject subject(intersection, rules);
    files[0].AddRow(CellsOf(plan.columns, subject));
    for (size_t detail = 0; detail < plan.details.size(); ++detail)
        plan.details[detail].write(subject, files[detail + 1]);
}

void AddHourRows(DataFile& file, const Intersection& intersection, const Times& starts,
                 const std::function<DataFile::Cells(Time)>& cellsOf, int tabsOfEmptyRow) {
    if (starts.empty()) file.AddEmptyRow(intersection, tabsOfEmptyRow);
    for (const Time start : starts)
        file.AddRow(DataFile::Cells{Text(intersection.id), FormatTimeOfDay(start)} +
                    cellsOf(start));
}

Times Merged(Times first, const Times& second) {
    first.insert(first.end(), second.begin(), second.end());
    std::ranges::sort(first);
    first.erase(std::unique(first.begin(), first.end()), first.end());
    return first;
}

} // namespace ostrel

#pragma once
#include "ReportColumns.h"

namespace ostrel {

// A file of the hours or approaches behind a warrant's result.
struct DetailFile {
    const char* suffix; // of its name, after the stem
    DataFile::Cells titles;
    void (*write)(const Subject& subject, DataFile& file);
};

struct WarrantReportPlan {
    const char *stem, *key = "";
    std::vector<Warrant> evaluated; // the last is the one reported
    bool hasCharts = false;
    Columns columns;
    std::vector<DetailFile> details{};
    bool (*isForm)(const WarrantRuleSet&) = nullptr; // of a warrant that has two forms
};

// The report of one warrant: a row for each intersection in the stem's "Intersections.txt", and its
// detail files.
class WarrantReport : public Report {
public:
    explicit WarrantReport(WarrantReportPlan planned)
        : Report(planned.stem, planned.key), plan(std::move(planned)) {}

protected:
    bool OfferedBy(const WarrantRuleSet& rules) const override {
        return rules.Has(plan.evaluated.back()) && (!plan.isForm || plan.isForm(rules));
    }

private:
    DataFiles Begin(const Study&) override;
    void Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) override;

    WarrantReportPlan plan;
};

std::vector<WarrantReportPlan> VolumeReports(); // of warrants 1 to 4 and 9
std::vector<WarrantReportPlan> SiteReports();   // of the others

// A row of the intersection's number, the time and these cells for each hour; the empty row where
// there is none.
void AddHourRows(DataFile& file, const Intersection& intersection, const Times& starts,
                 const std::function<DataFile::Cells(Time)>& cellsOf, int tabsOfEmptyRow = 5);
Times Merged(Times first, const Times& second = {}); // ascending, each once

} // namespace ostrel

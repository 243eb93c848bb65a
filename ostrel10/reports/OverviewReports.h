#pragma once
#include "Report.h"

namespace ostrel {

// Warrants 1 to 9 of each intersection in one row.
class MatrixReport : public Report {
public:
    MatrixReport() : Report("Matrix", "matrix") {}

private:
    DataFiles Begin(const Study&) override;
    void Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) override;
};

// A row for each included warrant, with its conditions.
class SummaryReport : public Report {
public:
    SummaryReport() : Report("Summary", "summary") {}

private:
    DataFiles Begin(const Study&) override;
    void Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) override;
};

class SiteInfoReport : public Report {
public:
    SiteInfoReport() : Report("SiteInfo") {}

private:
    DataFiles Begin(const Study&) override;
    void Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) override;
};

} // namespace ostrel

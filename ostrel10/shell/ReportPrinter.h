#pragma once
#include "OstrelDoc.h"
#include "Report.h"

namespace ostrel {

class TabFrame;

// From a report to its window: writes the data files and the charts, and shows the template only
// when all of them stand. Otherwise it tells the user why not.
class ReportPrinter {
public:
    ReportPrinter(COstrelDoc& document, TabFrame& pages) : document(document), pages(pages) {}

    // Of the current intersection.
    void PrintReport(std::string_view stem);
    void WriteCumulativeReports(); // the summary and every warrant of the standard, shown as one
    // Afterwards the current intersection is the same as before, and evaluated again.
    void PrintReport(Report& report, std::span<Intersection* const> intersections);

    static int StepsOfAnIntersection(const Report& report); // how often the rule set will fire

private:
    bool Write(Report& report, std::span<Intersection* const> intersections);
    std::string SaveChartBitmaps(const std::string& stem, Intersection& intersection);
    void OpenReport(const std::string& stem, const Intersection* only);

    COstrelDoc& document;
    TabFrame& pages;
};

} // namespace ostrel

#pragma once
#include "Report.h"

namespace ostrel {

enum class Listing { Vehicles, WeekendVehicles, Pedestrians, Bicycles, Delays, Gaps };

// What was counted, quarter hour by quarter hour: a file of the intersections, one of their column
// labels, one of the values.
class CountReport : public Report {
public:
    explicit CountReport(Listing listing);

private:
    DataFiles Begin(const Study& study) override;
    void Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) override;

    const struct CountListing& listing;
};

template <Listing listed> struct CountReportOf : CountReport {
    CountReportOf() : CountReport(listed) {}
};
using RawVolumes4Report = CountReportOf<Listing::Vehicles>;
using WeekendVolumes4Report = CountReportOf<Listing::WeekendVehicles>;
using PedVolumesReport = CountReportOf<Listing::Pedestrians>;
using BicycleVolumesReport = CountReportOf<Listing::Bicycles>;
using DelaysReport = CountReportOf<Listing::Delays>;
using GapsReport = CountReportOf<Listing::Gaps>;

} // namespace ostrel

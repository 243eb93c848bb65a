// Writes the sample project. All its rates and shares are made up.
#include "Prompts.h"
#include "xml.h"

using namespace harbek;

namespace {

constexpr Id kHomesGroup = 1, kOfficesGroup = 4, kShopsGroup = 5, kAmTime = 1, kPmTime = 4;
constexpr TimeSlot kDay{kWeekday}, kAm{kWeekday, kAmStreet}, kPm{kWeekday, kPmStreet};

struct MadeUpRate {
    TimeSlot time;
    double average;
    int entering;
    Id equation = 0;
    double coefficient = 0, intercept = 0, factor = 1;
};
struct Kind {
    Id title;
    const char* unit;
    std::vector<MadeUpRate> rates;
    double pmPassBy = 0;
};

const Kind kOffices{710,
                    "1000 Sq. Ft. Floor Area",
                    {{kDay, 9.4, 50}, {kAm, 1.38, 86}, {kPm, 1.27, 19, kLinear, 0.845, 61.3}}};
const Kind kShops{820,
                  "1000 Sq. Ft. Leasable Area",
                  {{kDay, 39.6, 50},
                   {kAm, 1.12, 61},
                   {kPm, 4.4, 47, kLogarithmic, 0.71, 2.95, 1.25},
                   {{kSaturday, kPeakGenerator}, 5.3, 52}},
                  0.31};
const Kind kHomes{220, "Dwelling Units", {{kDay, 5.9, 50}, {kAm, 0.44, 23}, {kPm, 0.57, 63}}};
const Kind kDayCare{
    565, "1000 Sq. Ft. Floor Area", {{kDay, 52, 50}, {kAm, 9.8, 54}, {kPm, 10.6, 44}}, 0.15};

TDateTime Day(int year, int month, int day) {
    return EncodeDateTime({year, month, day});
}

Id AddLandUse(TdmData& data, Id phase, const std::string& name, const Kind& kind, double size) {
    const Id version = data.DoInsertVersionRecord("Custom", "Example", false),
             id = data.DoAddLandUse(phase, name, size);
    for (const MadeUpRate& r : kind.rates) {
        const Id rate =
            data.StoreCustomRate({.VersionID = version,
                                  .TitleID = kind.title,
                                  .CategoryID = data.DoGetCategoryFromTitle(kind.title, version),
                                  .ICGroupID = data.CaptureGroupOfTitle(kind.title),
                                  .DOWID = r.time.dow,
                                  .PeriodID = r.time.period,
                                  .UnitID = data.DoGetUnitID(kind.unit),
                                  .EqTypeID = r.equation,
                                  .DistIn = r.entering,
                                  .DistOut = 100 - r.entering,
                                  .AvgRate = r.average,
                                  .Coefficient = r.coefficient,
                                  .Intercept = r.intercept});
        data.DoInsertRlRateRecord(id, {rate, r.factor, r.equation != 0});
    }
    if (kind.pmPassBy > 0)
        data.DoInsertLandUsePassByRecord(
            id, data.DoInsertPassByRecord({kind.title, version, kPm, kind.pmPassBy}));
    return id;
}

void AddCapture(TdmData& data, Id alt) {
    const std::tuple<GroupPair, CaptureRates, CaptureRates, double> links[] = {
        // morning, evening, feet
        {{kOfficesGroup, kShopsGroup}, {0.21, 0.19}, {0.09, 0.17}, 900},
        {{kOfficesGroup, kHomesGroup}, {0.01, 0.02}, {0.06, 0.03}, 0},
        {{kShopsGroup, kOfficesGroup}, {0.05, 0.23}, {0.27, 0.04}, 0},
        {{kShopsGroup, kHomesGroup}, {0.03, 0.11}, {0.41, 0.22}, 2000},
        {{kHomesGroup, kOfficesGroup}, {0.04, 0.05}, {0.33, 0.07}, 0},
        {{kHomesGroup, kShopsGroup}, {0.13, 0.03}, {0.12, 0.37}, 1800}};
    for (const auto& [pair, morning, evening, feet] : links) {
        data.DoInsertCustomICRate(pair, kAmTime, morning);
        data.DoInsertCustomICRate(pair, kPmTime, evening);
        data.DoICConfigHandleProximityAfterPost(alt, pair, feet);
    }
    for (const auto& [group, persons] :
         {std::pair{kOfficesGroup, 1.15}, {kShopsGroup, 1.4}, {kHomesGroup, 1.25}})
        data.DoInsertOccupancyRecord(alt, group, persons);
}

void AddMixedUse(TdmData& data) {
    const Id alt =
        data.DoInsertAlternativeRecord(data.FProject.ProjectID, "Mixed Use", Day(2034, 9, 15));
    const Id first = data.DoInsertPhaseRecord(alt, "Offices", Day(2031, 3, 4)),
             second = data.DoInsertPhaseRecord(alt, "Shops", Day(2032, 6, 1)),
             third = data.DoInsertPhaseRecord(alt, "Homes", Day(2034, 9, 15));
    AddLandUse(data, first, "Harbor House", kOffices, 142.5);
    const Id market = AddLandUse(data, second, "Market Hall", kShops, 64.25);
    AddLandUse(data, third, "Lofts, East & West", kHomes, 236);
    AddLandUse(data, third, "Little Sailors", kDayCare, 5.5);
    AddCapture(data, alt);

    const Id quay = data.DoAddDriveway(alt, first, "Quay Street", "Main entrance, full access");
    const Id dock = data.DoAddDriveway(alt, second, "Dock Road", "Right in, right out");
    for (const TimePeriod& time : data.DoSetupTimePeriodListAlt(alt)) {
        data.DoInsertDrivewayPctRecord(alt, first, quay, time, 100, 100);
        for (const Id phase : {second, third}) {
            data.DoInsertDrivewayPctRecord(alt, phase, quay, time, 63, 55);
            data.DoInsertDrivewayPctRecord(alt, phase, dock, time, 37, 45);
        }
    }
    data.DoInsertNote({alt, second, market},
                      "The evening trips are raised by a quarter\nfor the weekly market.\n",
                      "A. Planner", Day(2030, 2, 11), "Land Use");
}

} // namespace

int main(int argc, char** argv) {
    const std::filesystem::path folder = argc > 1 ? argv[1] : ".";
    SqlConnection database;
    TdmData data(database, Prompts(), folder / "catalogue");
    data.FProject = {.AnalDate = Day(2030, 2, 11),
                     .Analyst = "A. Planner",
                     .DataVersionName = data.DoGetVersionSource(kNinthEdition),
                     .Description = "A sample with made-up rates",
                     .IcID = kCustomSource,
                     .Name = "Quayside",
                     .OpenDate = Day(2030, 1, 7)};
    data.DoInsertProjectRecord();
    data.DoInsertNote(
        {}, "All rates and shares of this project are made up. Don't use them in a study.\n",
        "A. Planner", Day(2030, 1, 7), "Project");
    AddMixedUse(data);
    const Id homes =
        data.DoInsertAlternativeRecord(data.FProject.ProjectID, "Homes Only", Day(2033, 5, 2));
    AddLandUse(data, data.DoInsertPhaseRecord(homes, "All Blocks", Day(2033, 5, 2)),
               "Quayside Flats", kHomes, 540);
    DoXMLWriteProject(data, folder / "Quayside.hbf");
}

// The reports of warrants 5 to 8, the all-way stop and the bicycle warrant.
#include "WarrantReports.h"

namespace ostrel {
namespace {

using Cells = DataFile::Cells;

Columns MajorStreet() {
    return {"IntersectionID", "IntersectionName", "MajorStreetName", "MajorStreetDir"};
}

Columns FourApproaches() {
    return MajorStreet() + Columns{"MinorStreetDir", "MajorAppr1Dir", "MajorAppr2Dir",
                                   "MinorAppr1Dir", "MinorAppr2Dir"};
}

Cells OfMinorApproaches(const Subject& s, double (Approach::*volume)(Time) const, Time start) {
    const auto cell = [&](const Approach* approach) {
        return Whole(approach ? (approach->*volume)(start) : 0);
    };
    return {cell(s.minor.first), cell(s.minor.second)};
}

// ---- warrants 5 and 6 ----

const Approach* FirstBySignal(const Subject& s) {
    return s.major.first && s.major.first->adjCoordSignal.IsSet() ? s.major.first : nullptr;
}

const Approach* LastOtherBySignal(const Subject& s) {
    const Approach* last = nullptr;
    for (const Approach* approach : s.major.approaches)
        if (approach != s.major.first && approach->adjCoordSignal.IsSet()) last = approach;
    return last;
}

std::string DistanceOf(const Approach* approach) {
    return Whole(approach ? approach->adjIntDist.value : 0);
}

void WritePlatooning(const Subject& s, DataFile& file) {
    if (s.at.GetIncludedApproachCount() == 0) file.AddEmptyRow(s.at);
    for (const Approach* approach : s.at.ApproachesOf(Street::Both))
        file.AddRow({Text(s.at.id), approach->GetName().empty() ? "-" : approach->GetName(),
                     approach->GetDirectionText(), Text(approach->acceptablePlatooning),
                     Text(approach->adjCoordSignal), Text(approach->adjIntDist)});
}

// ---- warrants 7 and 8 ----

void WriteCrashHours(const Subject& s, DataFile& file) {
    AddHourRows(file, s.at, Merged(s.at.GetVehicleVolumeTimes(), s.at.GetMinorPedVolumeTimes()),
                [&](Time start) {
                    return Cells{Whole(s.rules.warrant7->MajorVolume(start)),
                                 Whole(s.rules.warrant7->MinorVolume(start))} +
                           OfMinorApproaches(s, &Approach::GetPedVolumeInHour, start);
                });
}

Columns FiveLargest(const std::string& title, std::vector<double> RoadwayNetworkCriterion::*list) {
    constexpr int kListed = 5;
    Columns columns;
    for (int rank = 0; rank < kListed; ++rank)
        columns.emplace_back(title + Text(rank + 1), [=](S s) {
            std::vector<double> volumes = *s.rules.warrant8.*list;
            std::ranges::sort(volumes, std::greater());
            return Whole(rank < std::ssize(volumes) ? volumes[rank] : 0);
        });
    return columns;
}

Columns GrowthColumns() {
    struct Movement {
        int32_t bit;
        char letter;
        DoubleProperty Approach::*growth;
    };
    constexpr Movement kGrowing[] = {{kLeft, 'L', &Approach::lYearlyGrowthPct},
                                     {kThrough, 'T', &Approach::tYearlyGrowthPct},
                                     {kRight, 'R', &Approach::rYearlyGrowthPct}};
    Columns directions, growths;
    for (int position = 0; position < kDirectionCount; ++position) {
        const std::string title = "Appr" + Text(position + 1);
        const auto included = [position](S s) {
            const Approach* approach = s.at.FindApproach(kDirectionBits[position]);
            return approach && approach->include.Get() ? approach : nullptr;
        };
        directions.emplace_back(
            title + "Dir", [=](S s) { return included(s) ? included(s)->GetDirectionText() : ""; });
        for (const Movement movement : kGrowing)
            growths.emplace_back(title + movement.letter, [=](S s) {
                return included(s) && included(s)->Includes(movement.bit)
                           ? Text(included(s)->*movement.growth)
                           : "";
            });
    }
    return directions + growths;
}

// ---- all-way stop and bicycles ----

void WriteStopHours(const Subject& s, DataFile& file) {
    AddHourRows(file, s.at, Merged(s.rules.awscWarrant->qualifyingHours), [&](Time start) {
        return Cells{Whole(s.at.GetMajorVolumeInHour(start)),
                     Whole(s.at.GetMinorVolumeInHour(start))} +
               OfMinorApproaches(s, &Approach::GetPedVolumeInHour, start) +
               OfMinorApproaches(s, &Approach::GetBicycleVolumeInHour, start) +
               Cells{Whole(s.at.GetMinorDelayInHour(start))};
    });
}

void WriteBicycleHours(const Subject& s, DataFile& file) {
    const Times starts = Merged(s.at.GetVehicleVolumeTimes(), s.at.GetMinorBicycleVolumeTimes());
    const auto peak = std::ranges::max_element(
        starts, {}, [&](Time start) { return s.at.GetTotalVolumeInHour(start); });
    AddHourRows(file, s.at, starts, [&](Time start) -> Cells {
        const double vehicles = s.at.GetTotalVolumeInHour(start),
                     bicycles = s.at.GetBicycleVolumeInHour(start);
        return {Whole(vehicles), Whole(bicycles), Whole(vehicles * bicycles),
                start == *peak && vehicles > 0 ? "1" : "0"};
    });
}

} // namespace

static WarrantReportPlan Warrant5Report() {
    return {
        .stem = "Warrant5",
        .evaluated = {Warrant::Five},
        .columns =
            MajorStreet() +
            Columns{"MajorApproach1Dir",
                    "MajorApproach2Dir",
                    {"XingTimeInterval",
                     [](S s) { return s.at.studentInfo.studentXingInterval.value; }},
                    "PedsDuringInterval",
                    {"GapsDuringInterval", [](S s) { return s.at.studentInfo.intervalGaps.value; }},
                    {"RemedialAttempted", [](S s) { return s.site.remMeasConsidered.IsSet(); }},
                    {"Approach1AdjSignal", [](S s) { return FirstBySignal(s) != nullptr; }},
                    {"Approach2AdjSignal", [](S s) { return LastOtherBySignal(s) != nullptr; }},
                    {"Approach1Distance", [](S s) { return DistanceOf(FirstBySignal(s)); }},
                    {"Approach2Distance", [](S s) { return DistanceOf(LastOtherBySignal(s)); }},
                    {"NewSignalRestrictFlow",
                     [](S s) { return s.site.newSignalRestrictTraffic.IsSet(); }},
                    {"Warrant5Met", [](S s) { return s.rules.warrant5->met; }}}};
}

static WarrantReportPlan Warrant6Report() {
    return {.stem = "Warrant6",
            .evaluated = {Warrant::Six},
            .columns = MajorStreet() +
                       Columns{Column("Warrant6Met", [](S s) { return s.rules.warrant6->met; })},
            .details = {{"Approaches.txt",
                         {"IntersectionID", "ApproachName", "ApproachDir", "AcceptablePlatooning",
                          "AdjCoordSignal", "AdjIntDist"},
                         WritePlatooning}}};
}

static WarrantReportPlan Warrant7Report() {
    return {.stem = "Warrant7",
            .key = "warrant7",
            .evaluated = {Warrant::One, Warrant::Seven},
            .columns =
                FourApproaches() +
                Columns{"LowPop",
                        "SpeedLimit",
                        "Speed85th",
                        {"Trials", [](S s) { return s.site.failReduceCrashes.IsSet(); }},
                        "Crashes",
                        {"MajorACutoff",
                         [](S s) { return Whole(s.rules.warrant1Combination->majorThresholdA); }},
                        {"MajorBCutoff",
                         [](S s) { return Whole(s.rules.warrant1Combination->majorThresholdB); }},
                        {"MinorACutoff",
                         [](S s) { return Whole(s.rules.warrant1Combination->minorThresholdA); }},
                        {"MinorBCutoff",
                         [](S s) { return Whole(s.rules.warrant1Combination->minorThresholdB); }},
                        {"VehHoursMet", [](S s) { return s.rules.warrant7->GetHoursMet(); }},
                        {"PedHoursMet", [](S s) { return s.rules.warrant7->pedestrianHours; }},
                        {"Warrant7Met", [](S s) { return s.rules.warrant7->met; }}},
            .details = {{"Volumes.txt",
                         {"IntersectionID", "Time", "MajorVehVolume", "MinorVehVolume",
                          "Approach1Peds", "Approach2Peds"},
                         WriteCrashHours},
                        {"LeftVolumes.txt",
                         {"IntersectionID"},
                         [](S s, DataFile& file) { // warrant 1's choice decides here, too
                             if (s.rules.warrant7->useLeftTurnVolumes) file.AddRow({Text(s.at.id)});
                         }}}};
}

static WarrantReportPlan Warrant8Report() {
    return {
        .stem = "Warrant8",
        .evaluated = {Warrant::Eight},
        .columns =
            MajorStreet() +
            Columns{
                "MinorStreetDir",
                {"TotalExistingVolume", [](S s) { return s.rules.warrant8->peakEnteringVolume; }},
                {"TotalProjectedVolume",
                 [](S s) { return Whole(s.rules.warrant8->projectedPeakEnteringVolume); }},
                {"TimePeriod", [](S s) { return Text(s.site.projectedTimeInYears); }},
                {"Warrant1Met", [](S s) { return s.rules.warrant8->warrant1Projected; }},
                {"Warrant2Met", [](S s) { return s.rules.warrant8->warrant2Projected; }},
                {"Warrant3Met", [](S s) { return s.rules.warrant8->warrant3Projected; }}} +
            FiveLargest("WeekendExisting", &RoadwayNetworkCriterion::weekendHourVolumes) +
            Columns{Column("TotalGrowthRate",
                           [](S s) { return Text(s.site.yearlyTotalGrowthFactor); })} +
            FiveLargest("WeekendProjected", &RoadwayNetworkCriterion::projectedWeekendHourVolumes) +
            Columns{{"CondAMet", [](S s) { return s.rules.warrant8->conditionAMet; }},
                    {"CondBMet", [](S s) { return s.rules.warrant8->conditionBMet; }},
                    {"Warrant8Met", [](S s) { return s.rules.warrant8->met; }}} +
            GrowthColumns()};
}

static WarrantReportPlan AWSCWarrantReport() {
    return {
        .stem = "AWSCWarrant",
        .key = "AWSCWarrant",
        .evaluated = {Warrant::AllWayStop},
        .columns =
            FourApproaches() +
            Columns{"LowPop",
                    "SpeedLimit",
                    "Speed85th",
                    {"Perc", [](S s) { return Whole(s.rules.awscWarrant->volumeFactor * 100); }},
                    "Crashes",
                    {"ConditionAMet", [](S s) { return s.rules.awscWarrant->signalWarrantMet; }},
                    {"ConditionBMet", [](S s) { return s.rules.awscWarrant->crashesMet; }},
                    {"ConditionCMet", [](S s) { return s.rules.awscWarrant->volumesMet; }},
                    {"VehHoursMet", [](S s) { return s.rules.awscWarrant->GetHoursMet(); }},
                    {"AWSCWarrantMet", [](S s) { return s.rules.awscWarrant->met; }}},
        .details = {{"Volumes.txt",
                     {"IntersectionID", "Time", "MajorVehVolume", "MinorVehVolume", "Approach1Peds",
                      "Approach2Peds", "Approach1Bicycles", "Approach2Bicycless", "Delay"},
                     WriteStopHours}}};
}

static WarrantReportPlan BicycleWarrantReport() {
    return {
        .stem = "BicycleWarrant",
        .key = "bicycleWarrant",
        .evaluated = {Warrant::One, Warrant::Bicycle},
        .columns =
            FourApproaches() +
            Columns{{"Collusion", [](S s) { return s.site.bicycleCollusion.value; }},
                    "SpeedLimit",
                    "Speed85th",
                    {"Path", [](S s) { return s.site.bicyclePath.IsSet(); }},
                    "Crashes",
                    {"BicycleHoursMet", [](S s) { return s.rules.bicycleWarrant->GetHoursMet(); }},
                    {"BicycleWarrantMet", [](S s) { return s.rules.bicycleWarrant->met; }}},
        .details = {{"Volumes.txt",
                     {"IntersectionID", "Time", "VehVolume", "BiclycleVolume", "W", "Met"},
                     WriteBicycleHours}}};
}

std::vector<WarrantReportPlan> SiteReports() {
    return {Warrant5Report(), Warrant6Report(),    Warrant7Report(),
            Warrant8Report(), AWSCWarrantReport(), BicycleWarrantReport()};
}

} // namespace ostrel

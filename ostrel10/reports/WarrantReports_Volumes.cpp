// The reports of warrants 1 to 4 and 9.
#include "CodePageText.h"
#include "WarrantReports.h"

namespace ostrel {
namespace {

using Cells = DataFile::Cells;

const Cells kCurveHourTitles = {"IntersectionID", "Time", "MajorVehVolume", "MinorVehVolume",
                                "Passed"};

Columns BothStreets(Column lowPopulation = "LowPopulation") {
    return {"IntersectionID", "IntersectionName", std::move(lowPopulation),   "MajorStreetName",
            "MajorStreetDir", "MajorStreetLanes", "MajorStreetApproachSpeed", "MinorStreetName",
            "MinorStreetDir", "MinorStreetLanes", "MinorStreetApproachSpeed", "Speed85th"};
}

Column Picture(const char* title, const char* stem, int chart = 0) {
    return {title, [=](S s) { return FromDisplay(ChartFile(stem, s.at, chart)); }};
}

std::string Notes(const WarrantCriterion& criterion) {
    return HoursMet(criterion.GetHoursMet(), criterion.GetHoursRequired());
}

const char* MetOrNot(bool met) {
    return met ? "Met" : "Not Met";
}

using PeakHourTests = PeakHourDelayCriterion::Tests;
Column PeakHourTest(const char* title, bool PeakHourTests::*test) {
    return {title,
            [test](S s) { return MetOrNot(s.rules.warrant3Delay->TestsOfBestHour().*test); }};
}

std::string HourRange(Time start) {
    return FormatTimeOfDay(start) + " - " + FormatTimeOfDay(start + kHour);
}

void WriteCurveHours(const VolumeCurveCriterion& criterion, const Subject& s, DataFile& file) {
    const auto add = [&](const HourPoints& hours, const char* verdict) {
        for (const HourPoint& hour : hours)
            file.AddRow({Text(s.at.id), FormatTimeOfDay(hour.time), Text(hour.majorVolume),
                         Text(hour.minorVolume), verdict});
    };
    add(criterion.metHours, "Warranted");
    add(criterion.unmetHours, "Unwarranted");
    if (criterion.metHours.empty() && criterion.unmetHours.empty()) file.AddEmptyRow(s.at);
}

void WriteWarrant1Hours(const Subject& s, DataFile& file) {
    const auto volumes = [&](Time start) -> Cells {
        if (s.at.includeLeftVolumeWarrant1.IsSet())
            return {Whole(s.rules.warrant1->GetLeftTurnMajorVolume(start)),
                    Whole(s.rules.warrant1->GetLeftTurnMinorVolume(start))};
        return {Whole(s.at.GetMajorVolumeInHour(start)),
                Whole(s.at.GetMaxMinorVolumeInHour(start))};
    };
    AddHourRows(file, s.at, s.at.GetVehicleVolumeTimes(), volumes, 3);
}

void WriteClockHours(const Subject& s, DataFile& file) {
    for (Time start = 0; start < kDay; start += kHour)
        file.AddRow({Text(s.at.id), HourRange(start), Decimals(s.at.GetMajorVolumeInHour(start), 6),
                     Decimals(s.at.GetMaxMinorVolumeInHour(start), 6)});
}

void WriteWarrant2Hours(const Subject& s, DataFile& file) {
    if (s.rules.warrant2->metHours.empty()) file.AddEmptyRow(s.at);
    for (const HourPoint& hour : s.rules.warrant2->metHours)
        file.AddRow(
            {Text(s.at.id), HourRange(hour.time), Text(hour.majorVolume), Text(hour.minorVolume)});
}

// Names the intersections whose hours are those of "Use Left Volume".
template <BoolProperty Intersection::*Option> DetailFile LeftVolumes() {
    return {"LeftVolumes.txt", {"IntersectionID"}, [](S s, DataFile& file) {
                if ((s.at.*Option).IsSet()) file.AddRow({Text(s.at.id)});
            }};
}

Cells PedestriansAndGaps(const Approach* approach, Time start) {
    if (!approach) return {"0", ""};
    const int32_t gaps = approach->GetGapCountInHour(start, false);
    return {Whole(approach->GetPedVolumeInHour(start)), gaps == -1 ? "" : Text(gaps)};
}

void WriteWarrant4Hours(const Subject& s, DataFile& file) {
    AddHourRows(file, s.at, s.at.GetMinorPedVolumeTimes(), [&](Time start) {
        return PedestriansAndGaps(s.minor.first, start) + PedestriansAndGaps(s.minor.second, start);
    });
}

// Each peak brings its own line of titles. The number comes last; without it the template could not
// tell whose peak it is.
void WritePedestrianPeak(const Subject& s, DataFile& file) {
    for (const HourPoint& peak : s.rules.pedestrianWarrant->GetPeakHourPart().peakHours) {
        file.AddRow({"Time", "VehicleVolume", "PedestrianVolume", "IntersectionID"});
        const Cells hour = {FormatTimeOfDay(peak.time), Text(peak.majorVolume),
                            Text(peak.minorVolume)};
        file.AddRow((peak.time == 0 ? Cells(3, "N/A") : hour) + Cells{Text(s.at.id)});
    }
}

template <typename Value> Column OfCrossing(const char* title, Value value) {
    return {title, [value](S s) {
                const Approach* crossing = s.at.FindGradeCrossingApproach();
                return crossing ? Text(value(*crossing)) : "";
            }};
}

} // namespace

static WarrantReportPlan Warrant1Report() {
    return {.stem = "Warrant1",
            .evaluated = {Warrant::One},
            .columns =
                {"IntersectionID",
                 "IntersectionName",
                 "MajorStreetName",
                 "MajorStreetDir",
                 {"MajorABigCutoff", [](S s) { return Whole(s.rules.warrant1->majorThresholdA); }},
                 {"MajorASmallCutoff",
                  [](S s) { return Whole(s.rules.warrant1Combination->majorThresholdA); }},
                 {"MajorBBigCutoff", [](S s) { return Whole(s.rules.warrant1->majorThresholdB); }},
                 {"MajorBSmallCutoff",
                  [](S s) { return Whole(s.rules.warrant1Combination->majorThresholdB); }},
                 "Speed85th",
                 "MinorStreetDir",
                 {"MinorABigCutoff", [](S s) { return Whole(s.rules.warrant1->minorThresholdA); }},
                 {"MinorASmallCutoff",
                  [](S s) { return Whole(s.rules.warrant1Combination->minorThresholdA); }},
                 {"MinorBBigCutoff", [](S s) { return Whole(s.rules.warrant1->minorThresholdB); }},
                 {"MinorBSmallCutoff",
                  [](S s) { return Whole(s.rules.warrant1Combination->minorThresholdB); }},
                 {"Warrant1Met", [](S s) { return s.rules.IsMet(Warrant::One); }},
                 {"Warrant1AMet", [](S s) { return s.rules.warrant1->met; }},
                 {"Warrant1ANotes", [](S s) { return Notes(*s.rules.warrant1); }},
                 {"Warrant1BMet", [](S s) { return s.rules.warrant1Combination->met; }},
                 {"Warrant1BNotes", [](S s) { return Notes(*s.rules.warrant1Combination); }}},
            .details = {{"Volumes.txt",
                         {"IntersectionID", "Time", "MajorVehicles", "MinorVehicles"},
                         WriteWarrant1Hours},
                        LeftVolumes<&Intersection::includeLeftVolumeWarrant1>()}};
}

static WarrantReportPlan Warrant2Report() {
    return {.stem = "Warrant2",
            .evaluated = {Warrant::Two},
            .hasCharts = true,
            .columns = BothStreets() +
                       Columns{{"Warrant2Met", [](S s) { return s.rules.warrant2->met; }},
                               {"Warrant2Notes", [](S s) { return Notes(*s.rules.warrant2); }},
                               Picture("ImageLocation", "Warrant2")},
            .details = {{"HourlyVolumes.txt", kCurveHourTitles, WriteClockHours},
                        {"WarrantedVolumes.txt",
                         {"IntersectionID", "Time", "MajorVehVolume", "MinorVehVolume"},
                         WriteWarrant2Hours},
                        LeftVolumes<&Intersection::includeLeftVolumeWarrant2>()}};
}

static WarrantReportPlan Warrant3Report() {
    return {.stem = "Warrant3",
            .evaluated = {Warrant::Three},
            .hasCharts = true,
            .columns =
                BothStreets() +
                Columns{{"Warrant3Met", [](S s) { return s.rules.IsMet(Warrant::Three); }},
                        {"Warrant3AMet", [](S s) { return s.rules.warrant3Delay->met; }},
                        {"Warrant3ANotes", [](S s) { return Notes(*s.rules.warrant3Delay); }},
                        PeakHourTest("ApproachVolumeMet", &PeakHourTests::approachVolumeMet),
                        PeakHourTest("DelayTimeMet", &PeakHourTests::delayMet),
                        PeakHourTest("IntersectionVolumeMet", &PeakHourTests::enteringVolumeMet),
                        {"Warrant3BMet", [](S s) { return s.rules.warrant3Volume->met; }},
                        {"Warrant3BNotes", [](S s) { return Notes(*s.rules.warrant3Volume); }},
                        Picture("ImageLocation", "Warrant3")},
            .details = {
                {"Volumes.txt", kCurveHourTitles,
                 [](S s, DataFile& file) { WriteCurveHours(*s.rules.warrant3Volume, s, file); }},
                LeftVolumes<&Intersection::includeLeftVolumeWarrant3>()}};
}

static WarrantReportPlan Warrant4Report() {
    return {.stem = "Warrant4",
            .evaluated = {Warrant::Four},
            .columns = {"IntersectionID",
                        "IntersectionName",
                        "MajorStreetName",
                        "MajorStreetDir",
                        "MinorApproach1Dir",
                        "MinorApproach2Dir",
                        {"MedianRefuge",
                         [](S s) {
                             return std::ranges::any_of(s.minor.approaches, &BoolProperty::IsSet,
                                                        &Approach::medianRefuge);
                         }},
                        "PedSpeed",
                        {"Warrant4Met", [](S s) { return s.rules.warrant4->met; }},
                        {"LowHoursMet", [](S s) { return s.rules.warrant4->fourHourCount; }},
                        {"HighHoursMet", [](S s) { return s.rules.warrant4->peakHourCount; }}},
            .details = {{"Volumes.txt",
                         {"IntersectionID", "Time", "Approach1Peds", "Approach1Gaps",
                          "Approach2Peds", "Approach2Gaps"},
                         WriteWarrant4Hours}},
            .isForm = [](const WarrantRuleSet& rules) { return rules.warrant4 != nullptr; }};
}

static WarrantReportPlan Warrant4_2009Report() {
    return {
        .stem = "Warrant4_2009",
        .evaluated = {Warrant::Four},
        .hasCharts = true,
        .columns =
            BothStreets({"LowPopulation",
                         [](S s) { return s.rules.pedestrianWarrant->IsReducedVolumeCase(); }}) +
            Columns{
                {"Warrant2Met", [](S s) { return s.rules.pedestrianWarrant->IsFourHourMet(); }},
                {"Warrant_A_Met", [](S s) { return s.rules.pedestrianWarrant->IsFourHourMet(); }},
                {"Warrant_B_Met", [](S s) { return s.rules.pedestrianWarrant->IsPeakHourMet(); }},
                {"Warrant2Notes",
                 [](S s) { return Notes(s.rules.pedestrianWarrant->GetFourHourPart()); }},
                Picture("ImageLocation", "Warrant4_2009"),
                Picture("ARM_SecondImageLocation", "Warrant4_2009", 1)},
        .details = {{"Volumes.txt", kCurveHourTitles,
                     [](S s, DataFile& file) {
                         WriteCurveHours(s.rules.pedestrianWarrant->GetFourHourPart(), s, file);
                     }},
                    {"PedPeak.txt", {}, WritePedestrianPeak}},
        .isForm = [](const WarrantRuleSet& rules) { return rules.pedestrianWarrant != nullptr; }};
}

static WarrantReportPlan Warrant9Report() {
    return {
        .stem = "Warrant9",
        .evaluated = {Warrant::Nine},
        .hasCharts = true,
        .columns =
            BothStreets() +
            Columns{
                {"Warrant9Met", [](S s) { return s.rules.warrant9->met; }},
                {"Warrant9Notes", [](S s) { return s.rules.warrant9->statusText; }},
                Picture("ImageLocation", "Warrant9"),
                OfCrossing("ApproachDirection",
                           [](const Approach& at) { return at.GetDirectionText(); }),
                OfCrossing("TrackDistance",
                           [](const Approach& at) { return at.trackDistance.value; }),
                OfCrossing("RailTraffic", [](const Approach& at) { return at.GetTrainsPerDay(); }),
                OfCrossing("RailTrafficFactor",
                           [](const Approach& at) {
                               return Decimals(RailTrafficFactor(at.GetTrainsPerDay()), 2);
                           }),
                OfCrossing("BusesPercentage",
                           [](const Approach& at) { return Text(at.busesPercentage); }),
                OfCrossing("BusesPercentageFactor",
                           [](const Approach& at) {
                               return Decimals(BusFactor(at.busesPercentage.value), 2);
                           }),
                OfCrossing("TrucksPercentage",
                           [](const Approach& at) { return Text(at.trucksPercentage); }),
                OfCrossing("TrucksPercentageFactor",
                           [](const Approach& at) {
                               return Decimals(
                                   TruckFactor(at.trucksPercentage.value, at.trackDistance.value),
                                   2);
                           }),
                OfCrossing("UnknownTrainArivalTimes",
                           [](const Approach& at) { return at.unknownTrainArrivalTimes.IsSet(); })},
        .details = {{"Volumes.txt", kCurveHourTitles,
                     [](S s, DataFile& file) { WriteCurveHours(*s.rules.warrant9, s, file); }}}};
}

std::vector<WarrantReportPlan> VolumeReports() {
    return {Warrant1Report(), Warrant2Report(),      Warrant3Report(),
            Warrant4Report(), Warrant4_2009Report(), Warrant9Report()};
}

} // namespace ostrel

#include "PonArtLOSUnit.h"
#include "ReportTable.h"
#include "UnsigAnalysis.h"

namespace {

constexpr double kFeetPerMile = 5280, kDecimetresPerKm = 10000, kFeetPerDecimetre = 0.328084,
                 kKmPerMile = 1.6;
constexpr double kTenthsPerHour = 36000;

// Seconds a mile, for segments of 0.05, 0.10, ... 0.50 miles.
struct RunningTimes {
    int arterialClass, mph;
    IndexedArray<int, 1, 10> perMile;
};
constexpr RunningTimes kRunningTimes[] = {
    {1, 45, {{104, 104, 104, 104, 104, 99, 97, 94, 91, 88}}},
    {1, 50, {{100, 100, 100, 100, 100, 95, 91, 86, 82, 78}}},
    {1, 55, {{97, 97, 97, 97, 97, 92, 87, 82, 78, 73}}},
    {2, 35, {{125, 125, 125, 125, 119, 110, 108, 105, 104, 103}}},
    {2, 40, {{115, 115, 115, 115, 110, 102, 99, 96, 95, 93}}},
    {2, 45, {{109, 109, 109, 109, 104, 99, 96, 94, 91, 88}}},
    {3, 30, {{155, 141, 134, 127, 127, 127, 127, 127, 127, 127}}},
    {3, 35, {{145, 135, 128, 120, 120, 120, 120, 120, 120, 120}}},
    {4, 25, {{265, 220, 180, 165, 153, 153, 153, 153, 153, 153}}},
    {4, 30, {{227, 180, 150, 140, 132, 132, 132, 132, 132, 132}}},
    {4, 35, {{165, 165, 140, 130, 122, 122, 122, 122, 122, 122}}}};

// By class: the speeds in mph above which the level of service is A, B, C, D, E.
constexpr IndexedArray<std::array<int, 5>, 1, 4> kLevelSpeeds{{std::array{42, 34, 27, 21, 16},
                                                               {35, 28, 22, 17, 13},
                                                               {30, 24, 18, 14, 10},
                                                               {25, 19, 13, 9, 7}}};

// The class nearest to the arterial's that has the speed.
const RunningTimes& RunningTimesFor(int arterialClass, int mph) {
    const RunningTimes* nearest = nullptr;
    for (const RunningTimes& times : kRunningTimes)
        if (times.mph == mph && (!nearest || std::abs(times.arterialClass - arterialClass) <
                                                 std::abs(nearest->arterialClass - arterialClass)))
            nearest = &times;
    return *nearest;
}

double KmOrMile(bool metric) {
    return metric ? kDecimetresPerKm : kFeetPerMile;
}

double Speed(int distance, int time, bool metric) { // km/h or mph
    return time > 0 ? distance * kTenthsPerHour / time / KmOrMile(metric) : 0;
}

double InMph(double speed, bool metric) {
    return metric ? speed / kKmPerMile : speed;
}

// Of the movement's lane group, or of the one that carries it along.
TMOEReportInfo MeasuresOf(TCNode& node, int approach, int movement) {
    if (node.IsUnsig()) PerformUnsigCalc(static_cast<TCUnsig&>(node));
    TMOEReportInfo measures;
    ForEachLaneGroup(*SApproach(node, approach), [&](TSLaneGroup& group) {
        const bool own = group.mLaneGroupDirection == movement;
        if (group.mAssignedSharedVolumes[movement] > 0 && (own || measures.unVolume == 0))
            group.UpdateMoeReportInfo(measures, false, true);
    });
    return measures;
}

} // namespace

int ArterialClass(int distance, int time, int signals, bool metric) {
    const int mph = Round(InMph(Speed(distance, time, metric), metric));
    if (mph < 0 || mph > 45) return 1;
    if (mph > 35) return 2;
    const int suburbanSpacing = metric ? 2000 : 660;
    return mph >= 30 && distance / std::max(signals, 1) >= suburbanSpacing ? 3 : 4;
}

void TArtLOSInfo::SetData(TCNode& node, int approach, int movement, int arterialClass) {
    const int cross = node.GetApproach(approach)->CrossLink();
    name = cross > 0 ? node.GetApproachName(cross) : "";
    aclass = arterialClass;
    time1 = node.GetTimeDistEx(approach, dist, false);
    spd = node.GetSpeedEx(approach, false);
    const TMOEReportInfo measures = MeasuresOf(node, approach, movement);
    lacksDelay = measures.lacksDelay;
    if (measures.unVolume > 0) delay = Round(measures.delayPerc * 10 / measures.unVolume);

    const int mph = std::clamp(Round(InMph(spd, bMetric) / 5) * 5, 25, 55);
    const double miles = dist * (bMetric ? kFeetPerDecimetre : 1) / kFeetPerMile;
    const int length = std::max(Round(miles * 20), 1);
    if (length > 10) return;
    time1 = Round(RunningTimesFor(aclass, mph).perMile[length] * miles * 10);
    if (spd > 0) // the table begins at 25 mph
        time1 = std::max(time1, Round(dist * kTenthsPerHour / spd / KmOrMile(bMetric)));
}

void TArtLOSInfo::Add(const TArtLOSInfo& segment) {
    name = "Total";
    if (dist == 0) aclass = segment.aclass;
    dist += segment.dist;
    time1 += segment.time1;
    delay += segment.delay;
    lacksDelay |= segment.lacksDelay;
    spd = 0;
}

// ---- the table ----

namespace {

double TravelSpeed(const TArtLOSInfo& row) {
    return row.time1 > 0 ? Speed(row.dist, row.time1 + row.delay, row.bMetric) : 0;
}

std::string LevelOfService(const TArtLOSInfo& row) {
    char level = 'F';
    if (row.aclass > 0 && !row.lacksDelay)
        for (const int least : kLevelSpeeds[row.aclass])
            level -= InMph(TravelSpeed(row), row.bMetric) > least;
    return std::string(1, level);
}

std::string ClassName(const TArtLOSInfo& row) {
    constexpr std::array kNames = {"", "I", "II", "III", "IV"};
    return kNames.at(row.aclass);
}

std::string Distance(const TArtLOSInfo& row) { // miles or kilometres
    return FixedToStr(Round(row.dist / (row.bMetric ? 100 : 52.8)), 2);
}

std::string WithDelay(const TArtLOSInfo& row, std::string cell) {
    return row.lacksDelay ? "Err" : cell;
}

struct LOSColumn {
    const char *heading, *secondHeading;
    std::string (*cell)(const TArtLOSInfo& row);
    std::string end = ColumnEnds(1);     // the tabs up to the next column
    const char* metricHeading = nullptr; // replaces the second heading in a metric network
};
const LOSColumn kColumns[] = {
    {"", "Cross Street", [](const TArtLOSInfo& row) { return row.name; }, "\t\t"},
    {"Arterial", "Class", ClassName, ColumnEnds(2)},
    {"Flow", "Speed", [](const TArtLOSInfo& row) { return Positive(row.spd); }},
    {"Running", "Time", [](const TArtLOSInfo& row) { return Tenths(row.time1); }},
    {"Signal", "Delay", [](const TArtLOSInfo& row) { return WithDelay(row, Tenths(row.delay)); }},
    {"Travel", "Time (s)",
     [](const TArtLOSInfo& row) { return WithDelay(row, Tenths(row.time1 + row.delay)); }},
    {"Dist", "(mi)", Distance, ColumnEnds(1), "(km)"},
    {"Arterial", "Speed",
     [](const TArtLOSInfo& row) { return WithDelay(row, Rounded(TravelSpeed(row), 1)); }},
    {"Arterial", "LOS", LevelOfService}};

template <typename Text> std::string Line(Text textOf) {
    std::string line;
    std::string gap;
    for (const LOSColumn& column : kColumns) {
        line += gap + textOf(column);
        gap = column.end;
    }
    return line;
}

} // namespace

std::string TArtLOSInfo::Heading() const {
    return Line([](const LOSColumn& column) { return column.heading; });
}

std::string TArtLOSInfo::SecondHeading() const {
    return Line([this](const LOSColumn& column) {
        return bMetric && column.metricHeading ? column.metricHeading : column.secondHeading;
    });
}

void TArtLOSInfo::outputLine(SIM_ReportRows& rows) const {
    rows.AddRowString(Line([this](const LOSColumn& column) { return column.cell(*this); }));
}

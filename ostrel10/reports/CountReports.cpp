#include "CountReports.h"
#include "ReportColumns.h"

namespace ostrel {

using Cells = DataFile::Cells;

struct CountListing {
    std::string name;      // begins the names of its files and its template
    const char* valueFile; // and ends that of the third
    bool byMovement;       // a column for each movement, not for each approach
    Columns intersectionColumns;
    Cells valueTitles;
    Times (Intersection::*times)() const;
    Cells (*values)(const Approach& approach, Time begin, int32_t movement);
};

namespace {

Cells Numbered(const std::string& title, int count) {
    Cells titles;
    for (int number = 1; number <= count; ++number) titles.push_back(title + Text(number));
    return titles;
}

Cells VolumeOf(const UnitVolume* count) {
    return {count ? Text(count->volume) : "0"};
}

Cells DelayAt(const Approach& approach, Time begin, int32_t) {
    const Delay* delay = approach.FindDelay(begin, begin + kQuarterHour);
    return {delay ? Decimals(delay->delayTime.value, 2) : ""};
}

Cells GapsAt(const Approach& approach, Time begin, int32_t) {
    const auto count = [&](bool secondList) {
        const Gap* gap = approach.FindGap(begin, begin + kQuarterHour, secondList);
        return gap ? Text(gap->count.value) : "";
    };
    return {count(false), count(true)};
}

const CountListing& ListingOf(Listing listing) {
    static const Columns kOfVehicles = {{"ID", [](S s) { return s.at.id.value; }},
                                        "IntersectionName"};
    static const Columns kNamed = {Column("IntersectionID"), Column("IntersectionName")};
    static const CountListing kListings[] = {
        {"RawVolumes", "Volumes.txt", true, kOfVehicles, Numbered("Vol", 24),
         &Intersection::GetVehicleVolumeTimes,
         [](const Approach& at, Time begin, int32_t movement) {
             return VolumeOf(at.FindVehicleVolume(begin, movement));
         }},
        {"WeekendVolumes", "Volumes.txt", true, kOfVehicles, Numbered("Vol", 24),
         &Intersection::GetWeekendVolumeTimes,
         [](const Approach& at, Time begin, int32_t movement) {
             return VolumeOf(at.FindWeekendVehicleVolume(begin, movement));
         }},
        {"PedVolumes", "Volumes.txt", false, kNamed + Columns{"PedsDuringInterval"},
         Numbered("Vol", 8), &Intersection::GetPedVolumeTimes,
         [](const Approach& at, Time begin, int32_t) {
             return VolumeOf(at.FindPedVolume(begin, begin + kQuarterHour));
         }},
        {"BicycleVolumes", "Volumes.txt", false,
         kNamed + Columns{Column("BicyclesDuringInterval", [](S) { return ""; })},
         Numbered("Vol", 8), &Intersection::GetBicycleVolumeTimes,
         [](const Approach& at, Time begin, int32_t) {
             return VolumeOf(at.FindBicycleVolume(begin, begin + kQuarterHour));
         }},
        {"Delays", "Amounts.txt", false, kNamed, Numbered("Delay", 8), &Intersection::GetDelayTimes,
         DelayAt},
        {"Gaps",
         "Amounts.txt",
         false,
         kNamed + Columns{Column("AcceptableGaps",
                                 [](S s) { return s.at.studentInfo.intervalGaps.value; })},
         {"Gap1-1", "Gap1-2", "Gap2-1", "Gap2-2", "Gap3-1", "Gap3-2", "Gap4-1", "Gap4-2", " Gap5-1",
          "Gap5-2", "Gap6-1", "Gap6-2", "Gap7-1", "Gap7-2", "Gap8-1", "Gap8-2"},
         &Intersection::GetGapTimes,
         GapsAt}};
    return kListings[static_cast<int>(listing)];
}

struct ListedColumn {
    const Approach& approach;
    int32_t movement;
    std::string label;
};

std::vector<ListedColumn> ListedColumns(const Intersection& intersection, bool byMovement) {
    constexpr std::pair<int32_t, char> kLetters[] = {{kLeft, 'L'}, {kThrough, 'T'}, {kRight, 'R'}};
    std::vector<ListedColumn> columns;
    for (const int32_t bit : kDirectionBits) {
        const Approach* approach = intersection.FindApproach(bit);
        if (!approach || !approach->include.Get()) continue;
        if (!byMovement) columns.push_back({*approach, 0, approach->GetDirectionText()});
        for (const auto& [movement, letter] : kLetters)
            if (byMovement && approach->Includes(movement))
                columns.push_back({*approach, movement, approach->GetDirectionText() + letter});
    }
    return columns;
}

} // namespace

CountReport::CountReport(Listing listed) : Report(""), listing(ListingOf(listed)) {
    stem = listing.name + (listing.byMovement ? "4" : "");
}

DataFiles CountReport::Begin(const Study& study) {
    if (listing.byMovement) {
        const bool wide = study.intersections.FindIf(
            [](const Intersection& each) { return each.GetIncludedApproachCount() > 4; });
        stem = listing.name + (wide ? "8" : "4");
    }
    return {
        {listing.name + "Intersections.txt", TitlesOf(listing.intersectionColumns)},
        {listing.name + "Headers.txt",
         Cells{"IntersectionID"} + Numbered("Column", listing.byMovement ? 24 : 8)},
        {listing.name + listing.valueFile, Cells{"IntersectionID", "Time"} + listing.valueTitles}};
}

void CountReport::Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) {
    const Cells closingTab = {""};
    rules.changed.Fire();
    files[0].AddRow(CellsOf(listing.intersectionColumns, {intersection, rules}));

    const std::vector<ListedColumn> columns = ListedColumns(intersection, listing.byMovement);
    Cells labels = {Text(intersection.id)};
    for (const ListedColumn& column : columns) labels.push_back(column.label);
    files[1].AddRow(labels + closingTab);

    const Times times = (intersection.*listing.times)();
    if (times.empty()) files[2].AddEmptyRow(intersection, listing.byMovement ? 1 : 0);
    for (const Time begin : times) {
        Cells row = {Text(intersection.id), FormatTimeOfDay(begin)};
        for (const ListedColumn& column : columns)
            row = std::move(row) + listing.values(column.approach, begin, column.movement);
        files[2].AddRow(row + closingTab);
    }
}

} // namespace ostrel

#include "ReportColumns.h"

namespace ostrel {
namespace {

std::string DirectionOf(const Approach* approach) {
    return approach ? approach->GetDirectionText() : "-";
}

const Columns& SharedColumns() {
    static const Columns kColumns = {
        {"IntersectionID", [](S s) { return s.at.id.value; }},
        {"IntersectionName", [](S s) { return Text(s.at.id) + ": " + s.at.GetName(); }},
        {"MajorStreetName", [](S s) { return s.major.name; }},
        {"MajorStreetDir", [](S s) { return s.major.directions; }},
        {"MajorStreetLanes", [](S s) { return s.at.GetMajorLaneCategory(); }},
        {"MajorStreetApproachSpeed", [](S s) { return s.at.GetMajorSpeedLimit(); }},
        {"MinorStreetName", [](S s) { return s.minor.name; }},
        {"MinorStreetDir", [](S s) { return s.minor.directions; }},
        {"MinorStreetLanes", [](S s) { return s.at.GetMinorLaneCategory(); }},
        {"MinorStreetApproachSpeed", [](S s) { return s.at.GetMinorSpeedLimit(); }},
        {"MajorAppr1Dir", [](S s) { return DirectionOf(s.major.first); }},
        {"MajorAppr2Dir", [](S s) { return DirectionOf(s.major.second); }},
        {"MinorAppr1Dir", [](S s) { return DirectionOf(s.minor.first); }},
        {"MinorAppr2Dir", [](S s) { return DirectionOf(s.minor.second); }},
        {"MajorApproach1Dir", [](S s) { return DirectionOf(s.major.first); }},
        {"MajorApproach2Dir", [](S s) { return DirectionOf(s.major.second); }},
        {"MinorApproach1Dir", [](S s) { return DirectionOf(s.minor.first); }},
        {"MinorApproach2Dir", [](S s) { return DirectionOf(s.minor.second); }},
        {"LowPopulation", [](S s) { return s.site.lowPopulation.IsSet(); }},
        {"LowPop", [](S s) { return s.site.lowPopulation.IsSet(); }},
        {"SpeedLimit", [](S s) { return s.at.GetMajorSpeedLimit(); }},
        {"Speed85th", [](S s) { return Decimals(s.at.GetMaxMajorPct85Speed(), 2); }},
        {"PedSpeed", [](S s) { return Decimals(s.site.pedSpeed.value, 1); }},
        {"Crashes", [](S s) { return s.site.accidents.value; }},
        {"PedsDuringInterval", [](S s) { return s.at.studentInfo.studentPeds.value; }}};
    return kColumns;
}

} // namespace

StreetDescription::StreetDescription(const Intersection& intersection, Street street)
    : approaches(intersection.ApproachesOf(street)) {
    for (const Approach* approach : approaches) {
        if (!approach->GetName().empty()) name = approach->GetName();
        directions += (first ? "/" : "") + approach->GetDirectionText();
        (first ? second : first) = approach;
    }
}

Column::Column(const char* sharedTitle) : title(sharedTitle) {
    const auto shared = std::ranges::find(SharedColumns(), title, &Column::title);
    if (shared == SharedColumns().end()) throw std::logic_error("No shared column " + title);
    text = shared->text;
}

DataFile::Cells TitlesOf(const Columns& columns) {
    DataFile::Cells titles;
    for (const Column& column : columns) titles.push_back(column.title);
    return titles;
}

DataFile::Cells CellsOf(const Columns& columns, const Subject& subject) {
    DataFile::Cells cells;
    for (const Column& column : columns) cells.push_back(column.text(subject));
    return cells;
}

Columns operator+(Columns left, const Columns& right) {
    left.insert(left.end(), right.begin(), right.end());
    return left;
}

DataFile::Cells operator+(DataFile::Cells left, const DataFile::Cells& right) {
    left.insert(left.end(), right.begin(), right.end());
    return left;
}

} // namespace ostrel

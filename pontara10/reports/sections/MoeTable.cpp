#include "MoeTable.h"
#include "PonGrapHelpUnit.h"
#include "StoredText.h"

namespace {

using Rows = std::vector<TableRow<MoeColumn>>;
using enum MoeTableKind;

constexpr double kSecondsPerHour = 3600;
constexpr const char* kFailed = "Err";

// Texts to their end, on as many lines as they take.
void AddTexts(Rows& rows, const char* label, std::function<std::string(const MoeColumn&)> text,
              const std::vector<MoeColumn>& columns, TPrintContext& context) {
    const int room = (context.tabPos.at(1) - context.tabPos.at(0)) * 9 / 10; // they stand apart
    const auto linesOf = [&context, text = std::move(text), room](const MoeColumn& column) {
        return context.LinesWithin(room, text(column));
    };
    std::size_t height = 1;
    for (const MoeColumn& column : columns) height = std::max(height, linesOf(column).size());
    for (std::size_t i = 0; i < height; ++i)
        rows.push_back({i == 0 ? label : "", [=](MoeColumn& c) {
                            const std::vector<std::string> lines = linesOf(c);
                            return i < lines.size() ? lines[i] : std::string();
                        }});
}

// The names of alternatives often begin alike.
void AddNames(Rows& rows, const char* label, QString HeaderVariables::*name,
              const std::vector<MoeColumn>& columns, TPrintContext& context) {
    AddTexts(
        rows, label,
        [name](const MoeColumn& c) { return StoredText((c.file->*name).simplified()); }, columns,
        context);
}

std::string NodesLeftOut(const MoeColumn& column) {
    std::string list;
    for (const auto& [node, moe] : column.moe.leftOut)
        list += (list.empty() ? "#" : ", #") + IntToAnsiStr(node);
    return list;
}

Rows HeadRows(MoeTableKind kind, const std::vector<MoeColumn>& columns, TPrintContext& context) {
    const auto name = [](MoeColumn& c) { return c.name; };
    const TableRow<MoeColumn> volume{"Future Volume (vph)",
                                     [](MoeColumn& c) { return Whole(c.moe.unVolume); }};
    const TableRow<MoeColumn> count{"Number of Intersections",
                                    [](MoeColumn& c) { return Whole(c.file->numInts); }};
    switch (kind) {
    case LaneGroups: return {{"Lane Group", name}, volume};
    case Approaches: return {{"Direction", name}, volume};
    case Directions: return {{"Direction", name}};
    case Total: return {count};
    case ArterialByFile: return {{"Scenario #", name}};
    case TotalByFile: break;
    }
    Rows rows = {{"Scenario #", name}, count, {"Most Popular Cycle (s)", [](MoeColumn& c) {
                                                   return TenthsToStr(c.file->popCycle);
                                               }}};
    AddNames(rows, "Alternative", &HeaderVariables::alternative, columns, context);
    AddNames(rows, "Timing Plan ID", &HeaderVariables::planId, columns, context);
    rows.push_back({"Data Time", [](MoeColumn& c) {
                        return c.file->dataTime < 0 ? "" : MinutesToTimeStr(c.file->dataTime);
                    }});
    return rows;
}

double TotalDelay(const MoeColumn& c) {
    return c.moe.delayPerc + c.moe.Blockdelays;
}

std::string PerVehicle(const MoeColumn& c, double total) {
    return c.moe.unVolume > 0 ? Rounded(total / c.moe.unVolume, 0) : "";
}

void AddMeasureRows(Rows& rows, MoeTableKind kind, EnumSet<Moe> measures, bool metric) {
    using Column = MoeColumn;
    const auto add = [&](Moe measure, const char* label, std::function<std::string(Column&)> cell) {
        if (measures.Has(measure)) rows.push_back({label, std::move(cell)});
    };
    // There is no figure where part of the traffic has none.
    const auto addKnown = [&](bool TMOEReportInfo::*lacks, Moe measure, const char* label,
                              std::function<std::string(Column&)> cell) {
        add(measure, label, [lacks, cell = std::move(cell)](Column& c) {
            return c.moe.*lacks ? std::string(kFailed) : cell(c);
        });
    };
    const auto addDelayed = [&](Moe measure, const char* label,
                                std::function<std::string(Column&)> cell) {
        addKnown(&TMOEReportInfo::lacksDelay, measure, label, std::move(cell));
    };
    const auto travelled = [metric](const Column& c) {
        return c.moe.dist / (metric ? 10000 : 5280);
    }; // kilometres or miles
    const auto kilograms = [](double grams) { return FixedToStr(Round(grams / 10), 2); };

    addDelayed(Moe::ControlDelay, "Control Delay / Veh (s/v)",
               [](Column& c) { return PerVehicle(c, c.moe.delayPerc); });
    add(Moe::QueueDelay, "Queue Delay / Veh (s/v)",
        [](Column& c) { return PerVehicle(c, c.moe.Blockdelays); });
    addDelayed(Moe::DelayPerVehicle, "Total Delay / Veh (s/v)",
               [](Column& c) { return PerVehicle(c, TotalDelay(c)); });
    addDelayed(Moe::TotalDelay, "Total Delay (hr)",
               [](Column& c) { return Rounded(TotalDelay(c) / kSecondsPerHour, 0); });
    addKnown(&TMOEReportInfo::lacksStops, Moe::StopsPerVehicle, "Stops / Veh", [](Column& c) {
        return c.moe.unVolume > 0 ? FixedToStr(MulDiv(c.moe.mMOEStops, 100, c.moe.unVolume), 2)
                                  : "";
    });
    addKnown(&TMOEReportInfo::lacksStops, Moe::TotalStops, "Stops  (#)",
             [](Column& c) { return Whole(c.moe.mMOEStops); });
    addDelayed(
        Moe::Speed, metric ? "Average Speed (km/hr)" : "Average Speed (mph)", [=](Column& c) {
            return Rounded(
                c.moe.travelTime > 0 ? travelled(c) / c.moe.travelTime * kSecondsPerHour : 0, 0);
        });
    addDelayed(Moe::Speed, "Total Travel Time (hr)",
               [](Column& c) { return Rounded(c.moe.travelTime / kSecondsPerHour, 0); });
    add(Moe::Speed, metric ? "Distance Traveled (km)" : "Distance Traveled (mi)",
        [=](Column& c) { return Rounded(travelled(c), 0); });
    addDelayed(Moe::Fuel, metric ? "Fuel Consumed (l)" : "Fuel Consumed (gal)",
               [](Column& c) { return Rounded(c.moe.fuel, 0); });
    addDelayed(Moe::Fuel, metric ? "Fuel Economy (km/l)" : "Fuel Economy (mpg)", [=](Column& c) {
        return c.moe.fuel > 1 ? Rounded(travelled(c) / c.moe.fuel, 1) : "NA";
    });
    addDelayed(Moe::Emissions, "CO Emissions (kg)", [=](Column& c) { return kilograms(c.moe.CO); });
    addDelayed(Moe::Emissions, "NOx Emissions (kg)",
               [=](Column& c) { return kilograms(c.moe.NOX); });
    addDelayed(Moe::Emissions, "VOC Emissions (kg)",
               [=](Column& c) { return kilograms(c.moe.VOC); });
    addKnown(&TMOEReportInfo::lacksUnserved, Moe::Unserved, "Unserved Vehicles (#)",
             [](Column& c) { return Rounded(c.moe.unservedVehs, 0); });
    add(Moe::DilemmaZone,
        kind == LaneGroups ? "Vehs dilemma zone (#)" : "Vehicles in dilemma zone (#)",
        [](Column& c) { return Rounded(c.moe.yellowCutoff, 0); });
    if (kind != LaneGroups && kind != Approaches)
        rows.push_back({"Performance Index", [](Column& c) {
                            if (c.moe.lacksDelay) return std::string(kFailed);
                            return Rounded(c.moe.MOEDelayScore() / kSecondsPerHour, 1);
                        }});
}

} // namespace

void MoeTable::Fill(TSReportImage& image, TPrintContext& context, EnumSet<Moe> measures,
                    bool metric) {
    for (MoeColumn& column : columns) // what is left out is better than nothing
        if (column.moe.unVolume == 0) column.moe.TakeBackAllBut({});
    Rows rows = HeadRows(kind, columns, context);
    if (!std::ranges::all_of(columns, [](const MoeColumn& c) { return c.moe.leftOut.empty(); }))
        AddTexts(rows, "Without Intersections", NodesLeftOut, columns, context);
    AddMeasureRows(rows, kind, measures, metric);
    image.clear();
    image.title = title;
    image.columns.resize(columns.size());
    AddTable(image, rows, columns);
}

std::string TotalsTitle(const std::string& zone) {
    return zone == TReportInfo::kAnyZone ? "Network Totals" : "Zone " + zone + " Totals";
}

std::string StreetTitle(const std::string& street, const std::string& zone, const TCNode* only) {
    if (only) return street + " at " + only->GetIntNameEx(true);
    return zone == TReportInfo::kAnyZone ? street : street + ", Zone " + zone;
}

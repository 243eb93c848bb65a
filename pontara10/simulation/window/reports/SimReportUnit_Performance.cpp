// The measures of effectiveness: a table for each node, then the totals.
#include "NumberTexts.h"
#include "PonArtListUnit.h"
#include "SimHelpers.h"
#include "SimNodestUnit.h"
#include "SimReportUnit.h"
#include "SimSchedulerUnit.h"
#include <set>

namespace quillon {

namespace {

using Column = TReportWriter::Column;
using Record = const TIntvlStatInfo&;

// ---- the rows ----

enum class InLaneTables { Shown, OnlyInAll, LeftOut };

struct MoeRow {
    eReportOption option;
    const char *label, *metricLabel;
    std::string (*cell)(Record, bool metric);
    InLaneTables inLaneTables = InLaneTables::Shown;
};

std::string Ratio(double part, double whole, int decimals) {
    return whole == 0 ? "" : Fixed(part / whole, decimals);
}

std::string Hours(double ticks) {
    return Fixed(ticks / 3600, 1);
}

std::string Density(Record r, bool metric) {
    const double counted = r.mIntvlStatInfoTimeCounted;
    if (r.linkDistPlus <= 0 || counted <= 0 || r.mIntvlOnLinkTime / counted < 0.5) return "";
    return FloatToStrFixed(0,
                           r.linkDistPlus / (metric ? 100.0 : 10.0) * counted / r.mIntvlOnLinkTime);
}

// Ticks are tenths of a second, so a time for each vehicle has its decimal already.
// clang-format off
constexpr MoeRow kMoeRows[] = {
    {rptTotDelay, "Denied Delay (hr)", nullptr, [](Record r, bool) { return Hours(r.mIntvlWaitToEnterDelay); }, InLaneTables::OnlyInAll},
    {rptDelayVeh, "Denied Del/Veh (s)", nullptr,
     [](Record r, bool) { return Ratio(r.mIntvlWaitToEnterDelay, r.mEnteredVehsNumber + r.mWaitingToEnterVehsNumber, 1); },
     InLaneTables::OnlyInAll},
    {rptTotDelay, "Total Delay (hr)", nullptr, [](Record r, bool) { return Hours(r.mIntvlMaxSpeedDelay); }},
    {rptDelayVeh, "Total Del/Veh (s)", nullptr, [](Record r, bool) { return Ratio(r.mIntvlMaxSpeedDelay, r.mServedVehsNumber, 1); }},
    {rptStopDelay, "Stop Delay (hr)", nullptr, [](Record r, bool) { return Hours(r.mIntvlStopDelay); }},
    {rptStopDelayVeh, "Stop Del/Veh (s)", nullptr, [](Record r, bool) { return Ratio(r.mIntvlStopDelay, r.mServedVehsNumber, 1); }},
    {rptStops, "Total Stops", nullptr, [](Record r, bool) { return Fixed(r.stops); }},
    {rptStopsVeh, "Stop/Veh", nullptr, [](Record r, bool) { return Ratio(r.stops * 100, r.mServedVehsNumber, 2); }},
    {rptDist, "Travel Dist (mi)", "Travel Dist (km)", [](Record r, bool metric) { return Fixed(r.mIntvlDist / (DistanceUnit(metric) / 10), 1); }},
    {rptTime, "Travel Time (hr)", nullptr, [](Record r, bool) { return Hours(r.mIntvlTime); }},
    {rptSpeed, "Avg Speed (mph)", "Avg Speed (kph)",
     [](Record r, bool metric) { return Ratio(r.mIntvlDist * kTicksAnHour, (r.mIntvlTime - r.mIntvlWaitToEnterDelay) * DistanceUnit(metric), 0); }},
    {rptFuel, "Fuel Used (gal)", "Fuel Used (l)",
     [](Record r, bool metric) { return Fixed((metric ? kLitresAGallon : 1) * r.fuel / (kFuelAGallon / 10), 1); }},
    {rptFuelEcon, "Fuel Eff. (mpg)", "Fuel Eff. (kpl)", [](Record r, bool metric) { return Ratio(r.mIntvlDist * 1e6, (metric ? 3780 : 528) * r.fuel, 1); }},
    {rptEmm, "HC Emissions (g)", nullptr, [](Record r, bool) { return Fixed(r.HC / kEmissionAGram); }},
    {rptEmm, "CO Emissions (g)", nullptr, [](Record r, bool) { return Fixed(r.CO / kEmissionAGram); }},
    {rptEmm, "NOx Emissions (g)", nullptr, [](Record r, bool) { return Fixed(r.NOx / kEmissionAGram); }},
    {rptVehEntered, "Vehicles Entered", nullptr, [](Record r, bool) { return Fixed(r.mEnteredVehsNumber); }},
    {rptVehsExited, "Vehicles Exited", nullptr, [](Record r, bool) { return Fixed(r.mExitedVehsNumber); }},
    {rptVehsExited, "Hourly Exit Rate", nullptr,
     [](Record r, bool) { return r.mIntvlStatInfoTimeCounted < 1 ? "" : Fixed(std::round(r.mExitedVehsNumber * kTicksAnHour / r.mIntvlStatInfoTimeCounted)); }},
    {rptVehsExited, "Input Volume", nullptr, [](Record r, bool) { return Fixed(r.inputVol); }, InLaneTables::LeftOut},
    {rptVehsExited, "% of Volume", nullptr,
     [](Record r, bool) { return Ratio(r.mExitedVehsNumber * 100 * kTicksAnHour, std::max(r.mIntvlStatInfoTimeCounted * r.inputVol, 0.0), 0); },
     InLaneTables::LeftOut},
    {rptWaitingBefore, "Denied Entry Before", nullptr, [](Record r, bool) { return Fixed(r.mInitWaitingToEnterVehsNumber); }, InLaneTables::LeftOut},
    {rptWaitingAfter, "Denied Entry After", nullptr, [](Record r, bool) { return Fixed(r.mWaitingToEnterVehsNumber); }, InLaneTables::LeftOut},
    {rptDensity, "Density (ft/veh)", "Density (m/veh)", Density},
    {rptOccupancy, "Occupancy (veh)", nullptr,
     [](Record r, bool) { return r.mIntvlStatInfoTimeCounted < 1 ? "" : FloatToStrFixed(0, r.mIntvlOnLinkTime / r.mIntvlStatInfoTimeCounted); }}};
// clang-format on

// One table, which is rendered when it is complete.
class MoeTable {
public:
    enum Kind { Plain, Lanes };

    MoeTable(TReportWriter& report, const std::string& title, const std::string& subtitle,
             const char* firstHeading, Kind kind = Plain)
        : writer(report), ofLanes(kind == Lanes) {
        Column labels{firstHeading};
        if (ofLanes) labels.emplace_back("Movements Served");
        for (const MoeRow& row : kMoeRows)
            if (Shows(row))
                labels.emplace_back(writer.net.mIsMetric && row.metricLabel ? row.metricLabel
                                                                            : row.label);
        writer.BeginTable(title + " " + subtitle);
        writer.AddLabels(labels);
    }

    void AddMOEColumn(const std::string& heading, Record record,
                      std::optional<SIM_DirectionEnumSet> lane = {}) {
        Column cells{heading};
        if (ofLanes) cells.push_back(lane ? MovementCodes(*lane) : "");
        for (const MoeRow& row : kMoeRows)
            if (Shows(row))
                cells.push_back(lane && row.inLaneTables == InLaneTables::OnlyInAll
                                    ? ""
                                    : row.cell(record, writer.net.mIsMetric));
        writer.AddColumn(cells);
    }

    void Finish(const std::string& heading, Record total) {
        AddMOEColumn(heading, total);
        writer.Render();
    }

    void FinishWithRuns(const TStatInfo& statistics, int interval) {
        for (int run = 1; run <= writer.nRuns(); ++run)
            AddMOEColumn(writer.RunLabel(run), statistics.GetRun(run).GetInterval(interval));
        Finish("Avg", statistics.GetInterval(interval));
    }

private:
    bool Shows(const MoeRow& row) const {
        return writer.Wants(row.option) && !(ofLanes && row.inLaneTables == InLaneTables::LeftOut);
    }

    TReportWriter& writer;
    const bool ofLanes;
};

// ---- a node ----

bool HasData(const TStatInfo& statistics, int interval) {
    return statistics.GetInterval(interval).mIntvlTime != 0;
}

class NodeTables {
public:
    NodeTables(TReportWriter& report, const TNode& traffic, int runs)
        : writer(report), node(traffic) {
        for (const TLink* link : node.Links()) {
            TStatInfo& approach = approaches[link->mLinkApproachId];
            for (const auto& movement : link->mDirectionsStatInfo)
                if (movement) approach.AddStatInfo(*movement, true, runs);
            double lanesLength = 0;
            for (int lane = 0; lane < link->mLinkLanesNumberAtExit; ++lane)
                lanesLength += link->mLanesStatInfo[lane]->mStatInfoSum.linkDistPlus;
            approach.SetLinkDistPlus(lanesLength);
            total.AddStatInfo(approach, true, runs);
            approach.AverageRuns(runs);
        }
        total.AverageRuns(runs);
    }

    void Write() {
        const TCNode& stored = node.Stored();
        eReportSection layout = writer.reportInfo.section;
        if (layout >= sctRun && !writer.Wants(rptMultiple)) layout = sctApp;
        if (!stored.IsIntersection() && layout == sctMove) layout = sctApp;
        if (!stored.IsIntersectionOrBend() && layout == sctAppRun) layout = sctRun;
        if (layout == sctTotal || (!stored.IsIntersection() && !writer.Wants(rptShowBend))) return;

        name = stored.GetIntNameEx(true);
        constexpr void (NodeTables::*kLayouts[])(int) = {
            &NodeTables::ByApproach, &NodeTables::ByMovement, &NodeTables::ByLane,
            &NodeTables::ByRun, &NodeTables::ApproachesByRun};
        for (const int interval : writer.Intervals())
            if (HasData(total, interval)) (this->*kLayouts[layout])(interval);
    }

    IndexedArray<TStatInfo, 1, 9> approaches;

private:
    template <typename Action> void ForEachLink(Action action) const {
        for (int column = 1; column <= 9; ++column)
            if (const TLink* link = node.GetLink(ApproachIdAtColumn(column)))
                action(*link, link->mLinkApproachId);
    }

    void ByApproach(int interval) {
        MoeTable table(writer, name + " Performance by approach", writer.IntervalLabel(interval),
                       "Approach");
        ForEachLink([&](const TLink&, int d) {
            if (HasData(approaches[d], interval))
                table.AddMOEColumn(kApproachNames[d], approaches[d].GetInterval(interval));
        });
        table.Finish("All", total.GetInterval(interval));
    }

    void ByMovement(int interval) {
        MoeTable table(writer, name + " Performance by movement", writer.IntervalLabel(interval),
                       "Movement");
        ForEachLink([&](const TLink& link, int d) {
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
                if (const auto& statistics = link.mDirectionsStatInfo[movement];
                    statistics && HasData(*statistics, interval))
                    table.AddMOEColumn(link.app().GetLaneGroup(movement)
                                           ? MovementName(d, movement)
                                           : kApproachNames[d] + std::string(" Mid"),
                                       statistics->GetInterval(interval));
        });
        table.Finish("All", total.GetInterval(interval));
    }

    void ByLane(int interval) {
        MoeTable table(writer, name + " Performance by lane", writer.IntervalLabel(interval),
                       "Lane", MoeTable::Lanes);
        ForEachLink([&](const TLink& link, int d) {
            for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane)
                if (const TStatInfo& statistics = *link.mLanesStatInfo[lane];
                    HasData(statistics, interval))
                    table.AddMOEColumn(kApproachNames[d], statistics.GetInterval(interval),
                                       link.Lane(lane).mLaneDirectionsSet);
        });
        table.Finish("All", total.GetInterval(interval));
    }

    void ByRun(int interval) {
        MoeTable(writer, name + " Performance by run number", writer.IntervalLabel(interval),
                 "Run Number")
            .FinishWithRuns(total, interval);
    }

    void ApproachesByRun(int interval) {
        ForEachLink([&](const TLink&, int d) {
            if (!HasData(approaches[d], interval)) return;
            MoeTable(writer, name + " " + kApproachNames[d] + ", Performance by run number",
                     writer.IntervalLabel(interval), "Run Number")
                .FinishWithRuns(approaches[d], interval);
        });
    }

    TReportWriter& writer;
    const TNode& node;
    TStatInfo total;
    std::string name;
};

// ---- the network or the zone ----

std::set<int> NodesOfArea(const TReportWriter& writer) {
    std::set<int> area;
    for (const TCNode* node : writer.net.Nodes())
        if (LiesInZone(writer.net, *node, writer.reportInfo.curZone)) area.insert(node->mNodeId);
    return area;
}

// Nothing for a link that does not touch it.
std::optional<AreaLink> PlaceInArea(const std::set<int>& area, const TLink& link) {
    const TCNode& node = link.node.Stored();
    const TCNode* upstream = node.GetNodeNet().NetNode(link.app().mAppSourceNodeId);
    const bool comesFromArea = upstream && area.contains(upstream->mNodeId);
    if (!area.contains(node.mNodeId))
        return comesFromArea ? std::optional(AreaLink::LeadsOut) : std::nullopt;
    return comesFromArea && upstream->IsIntersectionOrBend() ? AreaLink::Inside : AreaLink::LeadsIn;
}

void WriteTotals(TReportWriter& writer, const std::string& title, const TStatInfo& total,
                 bool byRun) {
    constexpr int kWholeRun = TReportWriter::kWholeRun;
    writer.pc->WideTabs();
    if (byRun) {
        for (const int interval : writer.Intervals())
            MoeTable(writer, title, writer.ByInterval() ? writer.IntervalLabel(interval) : "By Run",
                     "Run Number")
                .FinishWithRuns(total, interval);
    } else if (writer.ByInterval()) {
        MoeTable table(writer, title, "By Interval", "Interval Start");
        for (const int interval : writer.Intervals())
            if (interval != kWholeRun)
                table.AddMOEColumn(
                    TenthsToClockStr(
                        writer.scheduler.mScheduledIntervals[interval].mIntervalStartTime),
                    total.GetInterval(interval));
        table.Finish("All", total.GetInterval(kWholeRun));
    } else {
        MoeTable(writer, title, "", "").Finish("", total.GetInterval(kWholeRun));
    }
}

} // namespace

void DoPerformanceReport(TReportWriter& writer) {
    const TReportInfo& wanted = writer.reportInfo;
    const int runs = wanted.section >= sctRun ? writer.nRuns() : 0;
    writer.BeginSection("Quillon Performance Report");
    const std::set<int> area = NodesOfArea(writer);
    TStatInfo total;
    for (const TNode* node : writer.scheduler.Nodes()) {
        if (writer.pc->IsPastPreviewPage()) return;
        if (node->Links().empty()) continue;
        NodeTables tables(writer, *node, runs);
        for (const TLink* link : node->Links())
            if (const auto place = PlaceInArea(area, *link))
                total.AddToArea(tables.approaches[link->mLinkApproachId], *place, runs);
        if (writer.InScope(node->Stored())) tables.Write();
    }
    if (wanted.IntSel != 0) return;
    total.MakeNet();
    total.AverageRuns(runs);
    WriteTotals(writer,
                wanted.curZone == TReportInfo::kAnyZone
                    ? "Total Network Performance"
                    : "Total Zone Performance (" + wanted.curZone + ")",
                total, runs > 0);
}

} // namespace quillon

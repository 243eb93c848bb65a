// Delay, travel time and speed along a street, segment by segment.
#include "NumberTexts.h"
#include "PonArtListUnit.h"
#include "PonGrapHelpUnit.h"
#include "SimNodestUnit.h"
#include "SimReportUnit.h"
#include "SimSchedulerUnit.h"
#include <ranges>

namespace quillon {

namespace {

// A row of the table: the link that leads to a node, or all of them.
struct TArtLOSInfo {
    struct Times { // seconds for each vehicle
        double mArtLOSInfoDelay = 0, mArtLOSInfoTravelTime = 0;
        double mArtLOSInfoLinkTime = 0; // without the wait to enter
        int32_t length = 0;             // of the links that these vehicles drove
    };

    explicit TArtLOSInfo(int runs) : times(static_cast<std::size_t>(runs) + 1) {}

    // Of those who came by `fUp` and go on by `f`; where there were none, of all who go on by `f`.
    void ArtLOSInfoSetData(const TLink& lnk, int f, int fUp, int iv) {
        const TCNode& stored = lnk.node.Stored();
        node = stored.mNodeId;
        if (const int cross = lnk.app().CrossLink(); cross > 0)
            name = stored.GetApproachName(cross);
        mArtLOSInfoLinkLength = lnk.app().InputApproachLinkDistance();
        for (int run = 0; run < std::ssize(times); ++run)
            for (const auto* statistics :
                 {lnk.mChangeDirectionsStatInfo[fUp][f].get(), lnk.mDirectionsStatInfo[f].get()}) {
                if (!statistics) continue;
                const TIntvlStatInfo& r =
                    (run == 0 ? *statistics : statistics->GetRun(run)).GetInterval(iv);
                if (r.mServedVehsNumber <= 0) continue;
                const double ticks = 10.0 * r.mServedVehsNumber;
                times[static_cast<std::size_t>(run)] = {
                    r.mIntvlMaxSpeedDelay / ticks, r.mIntvlTime / ticks,
                    (r.mIntvlTime - r.mIntvlWaitToEnterDelay) / ticks, mArtLOSInfoLinkLength};
                break;
            }
    }

    void Add(const TArtLOSInfo& ai) {
        mArtLOSInfoLinkLength += ai.mArtLOSInfoLinkLength;
        for (std::size_t run = 0; run < times.size(); ++run) {
            times[run].mArtLOSInfoDelay += ai.times[run].mArtLOSInfoDelay;
            times[run].mArtLOSInfoTravelTime += ai.times[run].mArtLOSInfoTravelTime;
            times[run].mArtLOSInfoLinkTime += ai.times[run].mArtLOSInfoLinkTime;
            times[run].length += ai.times[run].length;
        }
    }

    std::string outputLine(bool bMetric) const {
        const double unit = DistanceUnit(bMetric) / 10;
        std::string line = name + SIM_ReportRows::kColumnEnd;
        const auto add = [&line](const std::string& cell) {
            line += SIM_ReportRows::kColumnEnd + cell;
        };
        const auto seconds = [](const Times& of, double value) {
            return of.mArtLOSInfoLinkTime > 0 ? FloatToStrErr(1, value) : "-";
        };
        const auto speed = [unit](const Times& of) {
            return of.mArtLOSInfoLinkTime > 0
                       ? FloatToStrErr(0, of.length / unit * 3600 / of.mArtLOSInfoLinkTime)
                       : "-";
        };
        add(node != 0 ? std::to_string(node) : "");
        add(seconds(times[0], times[0].mArtLOSInfoDelay));
        add(seconds(times[0], times[0].mArtLOSInfoTravelTime));
        add(FloatToStrErr(1, mArtLOSInfoLinkLength / unit));
        add(speed(times[0]));
        for (const Times& run : std::span(times).subspan(1)) {
            add(speed(run));
            add(seconds(run, run.mArtLOSInfoDelay));
        }
        return line;
    }

    std::string name; // of the cross street
    int32_t node = 0, mArtLOSInfoLinkLength = 0;
    std::vector<Times> times; // the average, then each run
};

using Stop = TArtList::Stop;
using Direction = std::vector<Stop>;

// That of the longest stretch
int MainApproach(const Direction& direction) {
    std::array<int, 10> distances{};
    for (const auto& [node, d] : direction)
        if (const TCApproach* approach = node->GetApproach(d))
            distances.at(static_cast<std::size_t>(d)) += approach->InputApproachLinkDistance();
    return static_cast<int>(std::max_element(distances.begin() + 1, distances.end()) -
                            distances.begin());
}

bool CarriesTraffic(const Direction& direction) {
    return std::ranges::any_of(direction, [](const Stop& stop) {
        const TCApproach* approach = stop.node->GetApproach(stop.approach);
        return approach && approach->ApproachExitVolume(true) > 0;
    });
}

// Eastbound before westbound, northbound before southbound; none for a street that no intersection
// of the zone has.
std::vector<Direction> DirectionsOf(TCNetwork& net, const std::string& name,
                                    const std::string& zone) {
    for (TCNode* start : net.Nodes()) {
        if (!start->IsIntersection() || !net.IsIntInScope(start->mNodeId, zone, 0)) continue;
        for (int d = 1; d <= 9; ++d) {
            if (start->GetAdjacentNodeId(d) <= 0 ||
                !StreetNameMatches(start->GetApproachName(d), name))
                continue;
            TArtList list(net);
            list.BuildArterialList(start->mNodeId, d, name, zone);
            const auto [forward, backward] = list.Directions();
            return MainApproach(forward) > 4 ? std::vector{backward, forward}
                                             : std::vector{forward, backward};
        }
    }
    return {};
}

// By which the arterial's traffic leaves that node for the next; through where it begins there.
int TurnAt(const Stop& stop, const std::string& arterial) {
    const int movement = stop.node->GetApproach(stop.approach)
                             ? GetArterialDirection(*stop.node, stop.approach, arterial)
                             : LN_NONE;
    return movement != LN_NONE ? movement : LN_THRU;
}

int MovementOnwards(const TLink& link, const std::string& arterial) {
    const TCNode& node = link.node.Stored();
    if (node.IsBend()) return link.app().LinkVol() != 0 ? LN_THRU : LN_NONE;
    return node.IsIntersection()
               ? node.GetArterialDirectionWithVolume(link.mLinkApproachId, arterial)
               : LN_NONE;
}

void BeginArterialTable(TReportWriter& writer, const std::string& title, int runs) {
    std::string above = "\t\6\6Delay\6Travel\6Dist\6Arterial";
    std::string below = std::string("Cross Street\t\6Node\6(s/veh)\6time (s)\6") +
                        (writer.net.mIsMetric ? "(km)" : "(mi)") + "\6Speed";
    for (int run = 1; run <= runs; ++run) {
        above += "\6Run " + writer.RunLabel(run) + "\6Run " + writer.RunLabel(run);
        below += "\6Speed\6Delay";
    }
    writer.pc->NewPageForLines(10);
    writer.BeginTable(title);
    writer.sa.NoColumnHeader();
    writer.sa.columns.resize(2 * static_cast<std::size_t>(runs) + 5);
    writer.sa.StartNewSection();
    writer.sa.AddLine(above, lfNewSection1);
    writer.sa.AddLine(below, lfNewSection2);
}

void DoArterial(TReportWriter& writer, const std::string& arterial, const Direction& direction,
                int interval) {
    const int runs = writer.Wants(rptArterialRuns) ? writer.nRuns() : 0;
    const std::string& zone = writer.reportInfo.curZone;
    const std::string title =
        "Arterial Level of Service: " + std::string(kApproachNames[MainApproach(direction)]) + " " +
        arterial + (zone == TReportInfo::kAnyZone ? "" : ", Zone " + zone) +
        (writer.ByInterval() ? ", " + writer.IntervalLabel(interval) : "");
    const auto render = [&writer] {
        writer.sa.SetSectionBottom();
        writer.Render();
    };
    BeginArterialTable(writer, title, runs);
    TArtLOSInfo total(runs);
    total.name = "Total";
    writer.pc->SelectFont(writer.reportInfo, kBodyFont);
    for (std::size_t j = 0; j < direction.size(); ++j) {
        const TLink* link =
            writer.scheduler.Link(direction[j].node->mNodeId, direction[j].approach);
        const int onwards = link ? MovementOnwards(*link, arterial) : LN_NONE;
        if (onwards == LN_NONE) continue;
        TArtLOSInfo row(runs);
        row.ArtLOSInfoSetData(*link, onwards, j > 0 ? TurnAt(direction[j - 1], arterial) : LN_THRU,
                              interval);
        total.Add(row);
        const std::vector<std::string> names =
            writer.pc->LinesWithin(writer.pc->tabPos.at(0), row.name);
        if (writer.sa.UsedRows() + std::ssize(names) >= SIM_ReportRows::kRows) {
            render();
            BeginArterialTable(writer, title, runs);
        }
        row.name = names.front();
        writer.sa.AddLine(row.outputLine(writer.net.mIsMetric));
        for (const std::string& rest : names | std::views::drop(1)) writer.sa.AddLine(rest);
    }
    writer.sa.AddLine(total.outputLine(writer.net.mIsMetric), lfLine);
    render();
}

} // namespace

void DoArterialReports(TReportWriter& writer) {
    bool begun = false;
    for (const std::string& arterial : writer.reportInfo.arts)
        for (const Direction& direction :
             DirectionsOf(writer.net, arterial, writer.reportInfo.curZone)) {
            if (!CarriesTraffic(direction)) continue;
            if (!std::exchange(begun, true)) writer.BeginSection("Arterial Level of Service");
            writer.pc->WideTabs();
            for (int interval = 0;
                 writer.ByInterval() && interval < writer.scheduler.mIntervalsNumber; ++interval)
                DoArterial(writer, arterial, direction, interval); // those that only seed, too
            DoArterial(writer, arterial, direction, TReportWriter::kWholeRun);
        }
    if (begun) return;
    writer.BeginSection("Arterial Level of Service");
    writer.pc->SelectFont(writer.reportInfo, kBodyFont);
    writer.pc->PrintLine(writer.reportInfo.arts.empty()
                             ? "No street is marked for this report."
                             : "None of the marked streets carries traffic in the chosen zone.",
                         eRptAlign::left);
}

} // namespace quillon

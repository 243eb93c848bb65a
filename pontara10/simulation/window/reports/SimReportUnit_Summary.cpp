// The whole network in a few figures: the run, then each interval with its settings.
#include "DataFilePlaces.h"
#include "Dates.h"
#include "NumberTexts.h"
#include "SimHelpers.h"
#include "SimLinkUnit.h"
#include "SimReportUnit.h"
#include "SimSchedulerUnit.h"
#include "SimTextDataUnit.h"

namespace quillon {

namespace {

using Column = TReportWriter::Column;
using Rows = std::vector<std::pair<std::string, std::string>>; // label and value

constexpr int32_t kMinute = 600;

std::string Quoted(const std::string& text) {
    return '"' + text + '"';
}

std::string QuotedFile(const TCNetwork& net, const std::string& stored) {
    return Quoted(FromDisplay(ShownDataFile(net, stored)));
}

std::string AdjustmentsText(const TInterval& interval) {
    const std::pair<eVolAdjust, std::string> kinds[] = {
        {vaPHF, " PHF,"},
        {vaGrowth, " Growth Factors,"},
        {vaAntiPHF, " Anti PHF,"},
        {vaPercentile, std::to_string(interval.mIntervalPercentile) + "%ile Adjustment,"}};
    std::string text;
    for (const auto& [kind, name] : kinds)
        if (interval.mIntervalVolAdjusts.Has(kind)) text += name;
    if (text.empty()) return text;
    text.back() = '.';
    return "Volumes adjusted by" + text;
}

class Summary {
public:
    explicit Summary(TReportWriter& report)
        : writer(report), schedule(report.scheduler), metric(report.net.mIsMetric) {
        if (schedule.bTimeData) timingFile = QuotedFile(report.net, schedule.dataTimeFile);
        for (const TLink* link : writer.scheduler.Links())
            for (const auto& movement : link->mDirectionsStatInfo)
                if (movement) network.AddStatInfo(*movement, true, writer.nRuns());
        network.MakeNet();
        network.AverageRuns(writer.nRuns());
    }

    void WriteRun() {
        BeginTable("Summary of All Intervals");
        AddSection(RunFacts(), TReportWriter::kWholeRun);
        writer.Render();
    }

    void WriteInterval(int index) {
        const TInterval& interval = schedule.mScheduledIntervals[index];
        const auto addFact = [this](const char* label, const std::string& value) {
            writer.sa.AddLine(label + (SIM_ReportRows::kColumnEnd + value));
        };
        BeginTable("Interval #" + std::to_string(index) + " Information  " +
                   interval.mIntvlComment);
        addFact("Start Time", TenthsToClockStr(interval.mIntervalStartTime));
        addFact("End Time", TenthsToClockStr(schedule.IntervalEndTime(index)));
        addFact("Total Time (min)", std::to_string(interval.mIntvlDuration / kMinute));
        if (const std::string adjustments = AdjustmentsText(interval); !adjustments.empty())
            writer.sa.AddLine(adjustments);
        if (schedule.bVolData)
            AddMissed(kReadVolumes, interval, [&](TDataAcc& data) {
                data.VolRead(interval, schedule, schedule.DateOfCounts(interval));
            });
        if (schedule.bTimeData) {
            writer.sa.AddLine("Timing data from " + timingFile + " data file, timing plan = " +
                              Quoted(schedule.PlanOf(interval)) + ".");
            AddMissed(kReadTimings, interval,
                      [&](TDataAcc& data) { data.TimeRead(interval, schedule); });
        }
        if (interval.mIsRecordIntvl)
            AddSection({}, index);
        else
            writer.sa.AddLine("No data recorded this interval.");
        writer.Render();
    }

private:
    void BeginTable(const std::string& title) {
        writer.BeginTable(title);
        writer.sa.NoColumnHeader();
    }

    Rows RunFacts() const {
        const int32_t start = schedule.ScheduleStartTime(), end = schedule.ScheduledFinishTime();
        Rows rows = {
            {"Start Time", TenthsToClockStr(start)},
            {"End Time", TenthsToClockStr(end)},
            {"Total Time (min)", std::to_string((end - start) / kMinute)},
            {"Time Recorded (min)", std::to_string((end - schedule.FirstRecordTime()) / kMinute)},
            {"# of Intervals", std::to_string(schedule.mIntervalsNumber)},
            {"# of Recorded Intervals",
             std::to_string(schedule.mIntervalsNumber - schedule.nSeedIntvls())}};
        if (schedule.bVolData) {
            rows.emplace_back("Volume counts from " + QuotedFile(writer.net, schedule.dataFile) +
                                  " data file(s)",
                              "");
            rows.emplace_back("Volume date = " + DateToDisplayText(false, schedule.dataDate), "");
        }
        return rows;
    }

    // Those intersections kept the network's own volumes or timings.
    void AddMissed(const char* what, const TInterval& interval, const TDataAcc::Reading& read) {
        const std::string missed = writer.scheduler.DataAccess().Missed(what, interval, read);
        if (!missed.empty()) writer.sa.AddLine(missed);
    }

    Rows Totals(const TIntvlStatInfo& total) const {
        Rows rows = {{"Vehs Entered", Fixed(total.mEnteredVehsNumber)},
                     {"Vehs Exited", Fixed(total.mExitedVehsNumber)},
                     {"Starting Vehs", Fixed(total.mInitVehsNumber)},
                     {"Ending Vehs", Fixed(total.mCurVehsNumber)}};
        if (writer.Wants(rptWaitingBefore))
            rows.emplace_back("Denied Entry Before", Fixed(total.mInitWaitingToEnterVehsNumber));
        if (writer.Wants(rptWaitingAfter))
            rows.emplace_back("Denied Entry After", Fixed(total.mWaitingToEnterVehsNumber));
        rows.insert(
            rows.end(),
            {{metric ? "Travel Distance (km)" : "Travel Distance (mi)",
              Fixed(total.mIntvlDist / DistanceUnit(metric))},
             {"Travel Time (hr)", FloatToStrFixed(1, total.mIntvlTime / kTicksAnHour)},
             {"Total + Denied Delay (hr)",
              FloatToStrFixed(1, (total.mIntvlMaxSpeedDelay + total.mIntvlWaitToEnterDelay) /
                                     kTicksAnHour)},
             {"Total Stops", Fixed(total.stops)},
             {metric ? "Fuel Used (l)" : "Fuel Used (gal)",
              FloatToStrFixed(1, (metric ? kLitresAGallon : 1) * total.fuel / kFuelAGallon)}});
        return rows;
    }

    // The facts, then the totals: of each run, and their average.
    void AddSection(const Rows& facts, int interval) {
        const bool ofRuns = writer.Wants(rptMultiple);
        const auto column = [&](const std::string& heading, const TStatInfo& statistics,
                                std::string Rows::value_type::*part) {
            Column cells(ofRuns, heading);
            for (const Rows& rows : {facts, Totals(statistics.GetInterval(interval))})
                for (const auto& row : rows) cells.push_back(row.*part);
            return cells;
        };
        writer.sa.StartNewSection();
        // its first row is no heading
        if (!ofRuns) writer.sa.AddCurRowFormat(facts.empty() ? lf50Space : lfNone);
        writer.AddLabels(column("Run Number", network, &Rows::value_type::first));
        for (int run = 1; run <= writer.nRuns(); ++run)
            writer.AddColumn(
                column(writer.RunLabel(run), network.GetRun(run), &Rows::value_type::second));
        writer.AddColumn(column("Avg", network, &Rows::value_type::second));
    }

    TReportWriter& writer;
    const SimSchedule& schedule;
    const bool metric;
    std::string timingFile; // looked for once: its server may be away
    TStatInfo network;
};

} // namespace

void DoSimulationSummary(TReportWriter& writer) {
    writer.BeginSection("Quillon Simulation Summary");
    writer.pc->WideTabs();
    Summary summary(writer);
    summary.WriteRun();
    for (int interval = 0; interval < writer.scheduler.mIntervalsNumber; ++interval)
        summary.WriteInterval(interval);
}

} // namespace quillon

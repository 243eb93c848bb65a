#include "ParameterRows.h"
#include "ClockText.h"
#include "ClockTimes.h"
#include "SimSchedule.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

using Cell = ParameterRow::Cell;

constexpr int32_t kMinute = 600;

struct Limits {
    int decimals, least, most; // of the stored integer
};

TRowInfo Number(const std::string& label, Limits limits, const std::string& tip) {
    return {.RowType = limits.decimals > 0 ? riDecimal : riNumber,
            .lMin = limits.least,
            .lMax = limits.most,
            .nDecimals = limits.decimals,
            .RowTip = tip,
            .RowLabel = label};
}

TRowInfo Text(const char* label, int longest, const char* tip) {
    return {.RowType = riString, .lMax = longest, .RowTip = tip, .RowLabel = label};
}

TRowInfo Choice(const char* label, const std::vector<std::string>& choices, const char* tip) {
    return {.RowType = riCombo,
            .lMax = static_cast<int>(choices.size()),
            .ComboValues = choices,
            .RowTip = tip,
            .RowLabel = label};
}

TRowInfo YesNo(const char* label, const char* tip) {
    return Choice(label, {"No", "Yes"}, tip);
}

// A row that is a field of each record: a text, a whole number, or a real one that is entered in
// tenths.
template <typename Records, typename Record, typename Value>
ParameterRow Field(Records& records, Value Record::*field, TRowInfo info) {
    const auto read = [&records, field](int index) -> Cell {
        if constexpr (std::is_same_v<Value, std::string>)
            return {.text = records[index].*field};
        else
            return {Round(records[index].*field * (std::is_same_v<Value, double> ? 10.0 : 1.0))};
    };
    const auto write = [&records, field](int index, const Cell& entered) {
        if constexpr (std::is_same_v<Value, std::string>)
            records[index].*field = entered.text;
        else if constexpr (std::is_same_v<Value, double>)
            records[index].*field = entered.value / 10.0;
        else
            records[index].*field = entered.value;
    };
    return {std::move(info), read, write};
}

// ---- intervals ----

ParameterRow StartTimeRow(SimSchedule& schedule) {
    auto& intervals = schedule.mScheduledIntervals;
    return {Text("Start time (hhmm)", 2399, "Start time for interval as hhmm in 24 hour format."),
            [&](int k) {
                return Cell{
                    .text = ClockText(intervals[k].mIntervalStartTime, "hh:mm A/P").toStdString()};
            },
            [&](int k, const Cell& entered) {
                const auto minutes = TypedTime(entered.text);
                if (!minutes) return;
                intervals[0].mIntervalStartTime +=
                    *minutes * kMinute - intervals[k].mIntervalStartTime;
                RefreshIntervalTimes(schedule);
            }};
}

ParameterRow DurationRow(SimSchedule& schedule) {
    return {Number("Duration (min)", {0, 1, 120}, "Duration of interval in minutes."),
            [&](int k) { return Cell{schedule.mScheduledIntervals[k].mIntvlDuration / kMinute}; },
            [&](int k, const Cell& entered) {
                schedule.mScheduledIntervals[k].mIntvlDuration = entered.value * kMinute;
                RefreshIntervalTimes(schedule);
            }};
}

// The recorded intervals are always the last ones.
ParameterRow RecordRow(SimSchedule& schedule) {
    return {YesNo("Record Statistics",
                  "Enter Yes to record statistics for report, Enter No for seed interval."),
            [&](int k) { return Cell{schedule.mScheduledIntervals[k].mIsRecordIntvl}; },
            [&](int k, const Cell& entered) {
                const bool record = entered.value != 0;
                for (int i = record ? k : 0; i < (record ? schedule.mIntervalsNumber : k + 1); ++i)
                    schedule.mScheduledIntervals[i].mIsRecordIntvl = record;
            }};
}

ParameterRow AdjustRow(SimSchedule& schedule, eVolAdjust adjust, const char* label,
                       const char* tip) {
    return {YesNo(label, tip),
            [&schedule, adjust](int k) {
                return Cell{schedule.mScheduledIntervals[k].mIntervalVolAdjusts.Has(adjust)};
            },
            [&schedule, adjust](int k, const Cell& entered) {
                sVolAdjusts& adjusts = schedule.mScheduledIntervals[k].mIntervalVolAdjusts;
                entered.value ? adjusts += adjust : adjusts -= adjust;
            }};
}

ParameterRow PercentileRow(SimSchedule& schedule) {
    ParameterRow row = Field(schedule.mScheduledIntervals, &TInterval::mIntervalPercentile,
                             Number("Percentile Adjust (%ile)", {0, 1, 99},
                                    "Enter percentile to adjust traffic by, 50 = no adjustment."));
    row.read = [&schedule](int k) {
        const TInterval& interval = schedule.mScheduledIntervals[k];
        return interval.mIntervalVolAdjusts.Has(vaPercentile) ? Cell{interval.mIntervalPercentile}
                                                              : Cell{.state = csDisabled};
    };
    return row;
}

// A choice among the values that a data file holds. A value that is none of them shows as
// "(other)", and stays.
template <typename Value> struct DataRow {
    const char *label, *tip;
    bool enabled;
    Value TInterval::*field;
    std::vector<std::pair<std::string, Value>> choices; // the first one is that of no choice

    ParameterRow For(SimSchedule& schedule) const {
        std::vector<std::string> texts;
        for (const auto& choice : choices) texts.push_back(choice.first);
        texts.emplace_back("(other)");
        const auto read = [&schedule, *this](int k) {
            const auto found = std::ranges::find(choices, schedule.mScheduledIntervals[k].*field,
                                                 &std::pair<std::string, Value>::second);
            return enabled ? Cell{static_cast<int>(found - choices.begin())}
                           : Cell{.state = csDisabled};
        };
        const auto write = [&schedule, *this](int k, const Cell& entered) {
            if (entered.value >= 0 && entered.value < std::ssize(choices))
                schedule.mScheduledIntervals[k].*field =
                    choices[static_cast<std::size_t>(entered.value)].second;
        };
        return {Choice(label, texts, tip), read, write};
    }
};

} // namespace

std::vector<ParameterRow> VehicleRows(TVehicleTypes& types, bool metric) {
    using Type = TVehTypeInfo;
    auto& all = types.vehTypes;
    const TRowInfo acceleration{.RowType = riOutput,
                                .RowTip =
                                    "Vehicle Acceleration Rates, edit file accels.csv (ft/^2)",
                                .RowLabel = "Acceleration"};
    return {
        Field(all, &Type::name, Text("Vehicle Name", 8, "Name of Vehicle Type")),
        Field(all, &Type::occurance,
              Number("Vehicle Occurrence (%)", {2, 0, 100}, "Percent of total vehicle fleet")),
        {acceleration, [](int) { return Cell{.text = "File", .state = csOutput}; }},
        Field(all, &Type::length10,
              metric ? Number("Vehicle Length (m)", {2, 100, 3600}, "Length of Vehicle (m)")
                     : Number("Vehicle Length (ft)", {1, 3, 1200}, "Length of Vehicle (ft)")),
        Field(all, &Type::width10,
              metric ? Number("Vehicle Width (m)", {2, 100, 500}, "Width of Vehicle (m)")
                     : Number("Vehicle Width (ft)", {1, 3, 160}, "Width of Vehicle (ft)")),
        Field(all, &Type::fleet,
              Choice("Vehicle Fleet", {"Car", "Trk", "Bus", "Pool"},
                     "Fleet classification for type of vehicle")),
        Field(all, &Type::occupancy10,
              Number("Occupancy (# people)", {1, 0, 500}, "Average Number of people per vehicle")),
        Field(all, &Type::shape,
              Text("Graphics Shape", 8, "Vehicle Graphics Shape Name, cars.dat file")),
        Field(all, &Type::tableIndex,
              Number("Table Index (1 to 7)", {0, 1, 7},
                     "Index to acceleration, fuel, and emissions table"))};
}

std::vector<ParameterRow> DriverRows(TVehicleTypes& types, bool metric) {
    using Type = TDriverTypeInfo;
    auto& all = types.mDriverTypes;
    const Limits deceleration = metric ? Limits{2, 60, 360} : Limits{1, 20, 120};
    const std::string unit = metric ? "(m/s^2)" : "(ft/s^2)";
    const auto headway = [&](int32_t Type::*field, const char* mph, const char* kph) {
        const std::string speed = metric ? kph : mph;
        return Field(all, field,
                     Number("Headway @ " + speed + " (s)", {2, 10, 300},
                            "Headway between vehicles at " + speed + " (s)"));
    };
    // clang-format off
    return {
        Field(all, &Type::YellowDecel, Number("Yellow Decel " + unit, deceleration, "Maximum deceleration rate for yellow light " + unit + ".")),
        Field(all, &Type::speedFactor, Number("Speed Factor (%)", {2, 50, 150}, "Max speed as percentage of link speed.")),
        Field(all, &Type::yieldDecel, Number("Courtesy Decel " + unit, deceleration, "Deceleration rate to allow lane changer. " + unit)),
        Field(all, &Type::yellowReact, Number("Yellow React (s)", {1, 2, 20}, "Reaction time for yellow light (s)")),
        Field(all, &Type::greenReact, Number("Green React (s)", {1, 2, 20}, "Reaction time at start of green (s)")),
        headway(&Type::headway0, "0 mph", "0 km/h"),
        headway(&Type::headway20, "20 mph", "30 km/h"),
        headway(&Type::headway50, "50 mph", "80 km/h"),
        headway(&Type::headway80, "80 mph", "130 km/h"),
        Field(all, &Type::gapFactor, Number("Gap Acceptance Factor", {2, 75, 140},
                                            "Adjustment of gaps for unsignalized and permitted lefts.")),
        Field(all, &Type::PositioningAdvantage, Number("Positioning Advantage (veh)", {1, 12, 200},
                                                       "Difference in Vehicles Ahead to ignore Positioning Lane Change. (veh)")),
        Field(all, &Type::DesiredAdvantage, Number("Optional Advantage (veh)", {1, 5, 200},
                                                   "Difference in Vehicles Ahead to try Optional Lane Change. (veh)")),
        Field(all, &Type::MandFactor, Number("Mandatory Dist Adj (%)", {0, 10, 400},
                                             "Driver based adjustment to mandatory lane change distance. ")),
        Field(all, &Type::PositFactor, Number("Positioning Dist Adj (%)", {0, 10, 400},
                                              "Driver based adjustment to positioning lane change distance.")),
        Field(all, &Type::AvgLaneChangeTime, Number("Avg Lane Change Time (s)", {0, 10, 600}, "Average time between lane changes.")),
        Field(all, &Type::LaneChangeVariance, Number("Lane Change Variance +/- (%)", {0, 10, 100}, "Variance in lane change time."))};
    // clang-format on
}

std::vector<ParameterRow> IntervalRows(SimSchedule& schedule, const DataChoices& data) {
    DataRow<std::string> plans{"Timing Plan ID",
                               "Enter timing Plan ID for reading timing data from data file.",
                               data.timeDataOn,
                               &TInterval::PlanID,
                               {{"(default)", ""}}};
    for (const std::string& plan : data.planList) plans.choices.emplace_back(plan, plan);
    DataRow<int32_t> times{"Data Start Time (hhmm)",
                           "Enter time for volume data in data file.",
                           data.volDataOn,
                           &TInterval::dataTime,
                           {{"(Same)", -1}}};
    for (const int32_t minutes : data.timeList)
        times.choices.emplace_back(MinutesToHHMMStr(minutes), minutes * kMinute);

    return {Field(schedule.mScheduledIntervals, &TInterval::mIntvlComment,
                  Text("Interval Name", 36,
                       "Description of interval such as \"seeding\" or \"15 Min Peak\".")),
            StartTimeRow(schedule),
            DurationRow(schedule),
            RecordRow(schedule),
            AdjustRow(schedule, vaGrowth, "Growth Factor Adjust",
                      "Enter Yes to adjust volumes by growth factor."),
            AdjustRow(schedule, vaPHF, "PHF Adjust",
                      "Enter Yes to adjust volumes by Peak Hour Factor factor."),
            AdjustRow(schedule, vaAntiPHF, "AntiPHF Adjust",
                      "Enter Yes to adjust volumes by Inverse Peak Hour Factor factor."),
            AdjustRow(schedule, vaPercentile, "Percentile Adjust",
                      "Enter Yes to adjust volumes by percentile scaling."),
            PercentileRow(schedule),
            plans.For(schedule),
            times.For(schedule)};
}

void RefreshIntervalTimes(SimSchedule& schedule) {
    for (int i = 1; i < schedule.mIntervalsNumber; ++i)
        schedule.mScheduledIntervals[i].mIntervalStartTime = schedule.IntervalEndTime(i - 1);
}

} // namespace quillon

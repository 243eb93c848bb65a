#include "RoundaboutTable.h"
#include "PonCircleUnit.h"
#include "PonNodeUnit.h"

using enum Input;

namespace {

using Leg = HCM2010_SIM_RoundaboutLeg;
using Lane = HCM2010_SIM_RoundaboutLane;
template <typename Value> using ByLane = IndexedArray<Value, RB_LEFT_LANE, RB_BYPASS_LANE>;

constexpr int kLongestHeadway = 32000; // milliseconds, in 16 bits
constexpr int kYield = 1, kFree = 2;   // channels

std::string MoveLetters(RoundaboutMoves moves) {
    return std::string(moves & rmL ? "L" : "") + (moves & rmT ? "T" : "") +
           (moves & rmR ? "R" : "");
}

RowFormat FollowUpFormat(int highest) {
    return {"Follow-Up Headway (s)",
            "Follow-Up Headway, s",
            "Follow-up headway, seconds",
            3,
            Overridable,
            0,
            highest};
}

template <class E> struct Table {
    using Column = const RoundaboutColumn<E>&;
    using Row = ResultRow<RoundaboutColumn<E>>;

    static int Id(Column c) { return c.approach.mApproachId; }
    static const Leg& LegOf(Column c) { return c.calculator.mRoundaboutLegs[Id(c)]; }
    static const Lane& LaneOf(Column c) { return LegOf(c).mRoundaboutLanes[c.lane]; }
    static bool IsBypass(Column c) { return c.lane == RB_BYPASS_LANE; }
    static bool HasLane(Column c) {
        return IsBypass(c) ? LaneOf(c).mDesignatedMoves == rmBypass
                           : LaneOf(c).mDesignatedMoves != rmNone;
    }

    template <typename Record, typename Value>
    static Row Field(RowFormat format, Value Record::*field) {
        return {format, [field, decimals = format.decimals](Column c) -> Figure {
                    const auto read = [&] {
                        if constexpr (std::is_same_v<Record, Leg>)
                            return LegOf(c).*field;
                        else
                            return LaneOf(c).*field;
                    };
                    if constexpr (std::is_floating_point_v<Value>)
                        return Scaled(read(), decimals);
                    else
                        return read();
                }};
    }

    static Row Only(std::function<bool(Column)> applies, Row row, Figure elsewhere = {}) {
        row.figure = [=, figure = row.figure](Column c) {
            return applies(c) ? figure(c) : elsewhere;
        };
        return row;
    }

    // ---- headways: the 6th edition stores them as they are, HCM 2010 as differences from its
    // defaults ----

    static Row LegFollowUp() {
        return {FollowUpFormat(100000),
                [](Column c) { return c.calculator.GetRoundaboutFollowUpHeadway(Id(c)); },
                [](Column c, int value) {
                    c.approach.SetData(value ? value - c.calculator.kUsualFollowUpHeadway : 0,
                                       itHCM2010RoundaboutFollowUpHeadway);
                }};
    }

    static Row LaneFollowUp() {
        static constexpr ByLane<eAprItem> kItems{{itHCM6thRoundaboutFollowUpHeadwayLeft,
                                                  itHCM6thRoundaboutFollowUpHeadwayRight,
                                                  itHCM6thRoundaboutFollowUpHeadwayByPass}};
        return {FollowUpFormat(kLongestHeadway),
                [](Column c) { return c.calculator.GetRoundaboutFollowUpHeadway(Id(c), c.lane); },
                [](Column c, int value) { c.approach.SetData(value, kItems[c.lane]); }};
    }

    static Row CriticalHeadway() {
        static constexpr ByLane<eAprItem> kItems{{E::fields.roundaboutCriticalHeadwayLeftItem,
                                                  E::fields.roundaboutCriticalHeadwayRightItem,
                                                  itHCM6thRoundaboutCriticalHeadwayByPass}};
        return {{"Critical Headway (s)", "Critical Headway, s", "Critical headway, seconds", 3,
                 Overridable, 0, kLongestHeadway},
                [](Column c) { return c.calculator.GetRoundaboutCriticalHeadway(Id(c), c.lane); },
                [](Column c, int value) {
                    if constexpr (!E::is6th)
                        value -= value ? c.calculator.DefaultCriticalHeadway(Id(c), c.lane) : 0;
                    c.approach.SetData(value, kItems[c.lane]);
                }};
    }

    static std::vector<Row> Headways(Medium medium) {
        const auto yields = [medium](Column c) {
            return !IsBypass(c) ||
                   (E::is6th && medium == Medium::Sheet && c.approach.mRightChannelType == kYield);
        };
        if (E::is6th) return {Only(yields, LaneFollowUp()), Only(yields, CriticalHeadway())};
        return {Only(yields, CriticalHeadway())};
    }

    // ---- rows ----

    // clang-format off
    static std::vector<Row> OfLeg() {
        std::vector<Row> rows = {
            Field({"Entry Lanes", "", "Number of entry lanes"}, &Leg::mRoundaboutEntryLanes),
            {{"Conflicting Circle Lanes", "", "Number of conflicting circle lanes", 0, Number, 0, 3},
             [](Column c) { return c.calculator.mRoundaboutCircle->CirculatingLanesNumber(Id(c)); },
             [](Column c, int lanes) { c.approach.SetData(c.approach.Node().mCircleLanesNumber - lanes, itConflictingCircleLanes); }},
            {{.label = "Exit Lanes", .tip = "Number of exit lanes.  (2+ are forced exits)", .printed = false},
             [](Column c) { return c.calculator.mRoundaboutCircle->mCircleExitLanesNumber[Id(c)]; }},
            Field({"Adjusted Approach Flow (vph)", "Adj Approach Flow, veh/h", "Adjusted approach traffic flow, vehicles per hour"},
                  &Leg::mLegAdjVehFlowRate),
            Field({"Demand Flow Rate (pc/h)", "Demand Flow Rate, veh/h", "Demand flow rate, passenger cars per hour"},
                  &Leg::mLegPassCarFlowRate),
            Field({"Vehicles Circulating (pc/h)", "Vehicles Circulating, veh/h", "Vehicles circulating, passenger cars per hour"},
                  &Leg::mCirculatingFlowRate),
            Field({"Vehicles Exiting (pc/h)", "Vehicles Exiting, veh/h", "Vehicles exiting, passenger cars per hour"},
                  &Leg::mExitingFlowRate)};
        if (!E::is6th) rows.push_back(LegFollowUp());
        rows.insert(rows.end(), {
            Field({"Ped Vol. Crossing Leg (#/hr)", "Ped Vol Crossing Leg, #/h", "Number of pedestrians per hour crossing the leg"},
                  &Leg::mPedFlowRate),
            Field({"Ped Capacity Adjustment", "Ped Cap Adj", "Ped capacity adjustment", 3}, &Leg::mPedCapacityAdjustment),
            Field({"Approach Delay (sec/veh)", "Approach Delay, s/veh", "Approach delay, seconds per vehicle", 1}, &Leg::mApproachDelay),
            Field({"Approach LOS", "", "Approach level of service"}, &Leg::mApproachLOS)});
        return rows;
    }

    static std::vector<Row> Moves(Medium medium) {
        const Figure ofBypass = medium == Medium::Report ? Figure("R") : Figure();
        return {
            {{"Designated Moves"}, [](Column c) { return IsBypass(c) ? "R" : MoveLetters(LaneOf(c).mDesignatedMoves); }},
            {{"Assumed Moves"}, [ofBypass](Column c) { return IsBypass(c) ? ofBypass : MoveLetters(LaneOf(c).mAssumedMoves); }},
            Only(IsBypass, {{"Right Turn Channelized", "RT Channelized", "Type of right turn channelization.", 0, Choice, 0, 0,
                             {"None", "Yield", "Free"}},
                            [](Column c) { return std::min<int>(c.approach.mRightChannelType, kFree); },
                            [](Column c, int channel) { c.approach.SetData(channel, itChannel); }}),
            Only(std::not_fn(IsBypass), Field({"Lane Utilization", "Lane Util", "Lane utilization", 3}, &Lane::mLaneUtilization))};
    }

    static std::vector<Row> Results() {
        return {
            Field({"Entry Flow Rate (pc/h)", "Entry Flow, veh/h", "Entry flow rate, passenger cars per hour"}, &Lane::mPasCarFlowRate),
            Field({"Capacity, Entry Lane (pc/h)", "Cap Entry Lane, veh/h", "Capacity, entry lane, passenger cars per hour"},
                  &Lane::mPasCarCapacity),
            Field({"Entry HV Adjustment Factor", "Entry HV Adj Factor", "Entry HV adjustment factor", 3}, &Lane::mLaneHeavyVehAdjustFactor),
            Field({"Flow Rate, Entry (vph)", "Flow Entry, veh/h", "Flow rate, entry, vehicles per hour"}, &Lane::mVehFlowRate),
            Field({"Capacity, Entry (vph)", "Cap Entry, veh/h", "Capacity, entry, vehicles per hour"}, &Lane::mVehCapacity),
            Field({"Volume to Capacity Ratio", "V/C Ratio", "Volume to capacity ratio", 3}, &Lane::mVolumeToCapacity),
            Field({"Control Delay (sec/veh)", "Control Delay, s/veh", "Control delay, seconds per vehicle", 1}, &Lane::mControlDelay),
            Field({"Level of Service", "LOS", "Level of service"}, &Lane::mLegLaneLOS),
            Field({"95th-Percentile Queue (veh)", "95th %tile Queue, veh", "Lane 95th-Percentile Queue, veh"},
                  &Lane::mLane95PercentileQueue)};
    }
    // clang-format on
};

} // namespace

template <class E> ResultRows<RoundaboutColumn<E>> RoundaboutLegRows() {
    auto rows = Table<E>::OfLeg();
    for (auto& row : rows)
        row = Table<E>::Only([](const RoundaboutColumn<E>& c) { return c.lane == RB_RIGHT_LANE; },
                             row, "");
    return rows;
}

template <class E> ResultRows<RoundaboutColumn<E>> RoundaboutLaneRows(Medium medium) {
    ResultRows<RoundaboutColumn<E>> rows = {
        {{"Lane"}, [](const RoundaboutColumn<E>& c) { return kRoundaboutLaneNames[c.lane]; }}};
    const auto headways = Table<E>::Headways(medium), moves = Table<E>::Moves(medium);
    const bool headwaysFirst = medium == Medium::Sheet;
    for (const auto& part :
         {headwaysFirst ? headways : moves, headwaysFirst ? moves : headways, Table<E>::Results()})
        rows.insert(rows.end(), part.begin(), part.end());
    for (auto& row : rows) row = Table<E>::Only(Table<E>::HasLane, row);
    return rows;
}

template ResultRows<RoundaboutColumn<Hcm2010>> RoundaboutLegRows();
template ResultRows<RoundaboutColumn<Hcm6th>> RoundaboutLegRows();
template ResultRows<RoundaboutColumn<Hcm2010>> RoundaboutLaneRows(Medium);
template ResultRows<RoundaboutColumn<Hcm6th>> RoundaboutLaneRows(Medium);

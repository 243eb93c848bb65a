#include "SidewalkTables.h"
#include "DrawnNetwork.h"
#include "PonNetworkSUnit.h"
#include "PonSignalUnit.h"
#include "SidewalkInputs.h"

using enum Input;

namespace {

struct UnitTexts {
    std::string length, lengthInFull, area, areaInFull, speed;
    int decimals; // of lengths
};

UnitTexts UnitsOf(bool metric) {
    return metric ? UnitTexts{"(m)", "(meters)", "(sq.m)", "(sq.meters)", "(km/h)", 2}
                  : UnitTexts{"(ft)", "(feet)", "(sq.ft)", "(sq.feet)", "(mph)", 1};
}

SIM_Overridable EnteredOrComputed(int value, int computed) {
    return value > 0 ? MakeOverridden(value) : OverridableRaw(computed);
}

// ---- crosswalks ----

using Crosswalk = HCM2010_SIM_Crosswalk;
using Corner = HCM2010_SIM_Corner;
using Walk = const CrosswalkColumn&;

Crosswalk& RecordOf(Walk c) {
    return c.calculator.mCrosswalks[c.approach];
}

TCApproach& ApproachOf(Walk c) {
    return *c.signal.GetLink(c.approach)->mLinkApproach;
}

ResultRow<CrosswalkColumn> CrosswalkInput(RowFormat format, std::function<Figure(Walk)> figure,
                                          std::function<void(Walk, int)> set) {
    return {std::move(format), std::move(figure), [set](Walk c, int value) {
                set(c, value);
                c.calculator.WriteCrosswalkParameters(&c.signal, c.approach);
            }};
}

ResultRow<CrosswalkColumn> Plain(RowFormat format, int32_t Crosswalk::*field) {
    return CrosswalkInput(
        std::move(format), [field](Walk c) { return RecordOf(c).*field; },
        [field](Walk c, int value) { RecordOf(c).*field = value; });
}

ResultRow<CrosswalkColumn> PedestrianFlow(const char* label, const char* tip, SIM_SideEnum from) {
    return CrosswalkInput(
        {label, "", tip, 0, Number, 0, 50000},
        [from](Walk c) { return RecordOf(c).mWaitingAreas[from]; },
        [from](Walk c, int value) { RecordOf(c).mWaitingAreas[from] = value; });
}

void EnterCornerArea(Walk c, int value) {
    RecordOf(c).mRightCorner.mCornerArea =
        EnteredOrComputed(value, c.calculator.CalculateCrosswalkRightCornerArea(c.approach));
}

// The corner's area follows its measures, also one that was entered.
ResultRow<CrosswalkColumn> CornerMeasure(RowFormat format, int32_t Corner::*field) {
    return CrosswalkInput(
        std::move(format), [field](Walk c) { return RecordOf(c).mRightCorner.*field; },
        [field](Walk c, int value) {
            RecordOf(c).mRightCorner.*field = value;
            EnterCornerArea(c, 0);
        });
}

void EnterCrosswalkLength(const HcmEdition& edition, TCApproach& approach, int length) {
    const auto stored =
        static_cast<float>(SidewalkUnits(approach.ApproachNet().mIsMetric).TenthsOfFoot(length));
    const bool isEntered = length > 0;
    if (isEntered ? stored == edition.crosswalkWidthInFeet.get(approach)
                  : !(approach.*edition.crosswalkWidthByUser))
        return;
    const NodeEdit edit(approach.Node(), NODE_CHANGE_PED);
    edition.crosswalkWidthInFeet.set(approach, stored);
    approach.*edition.crosswalkWidthByUser = isEntered;
}

void EnterLanesCrossed(Walk c, int lanes) {
    RecordOf(c).mCrossVehLanesNumber = EnteredOrComputed(
        lanes, PedCalcBase::CalculateCrosswalkVehLanesNumber(c.signal.GetLink(c.approach)));
}

void EnterPhase(Walk c, int phase) {
    RecordOf(c).mCrosswalkPhase =
        phase != 0 ? phase : PedCalcBase::CalculateCrosswalkPhase(&c.signal, c.approach);
}

void EnterSpeed(Walk c, int speed) {
    RecordOf(c).mVeh85thPercentileSpeed = EnteredOrComputed(speed, ApproachOf(c).mApproachSpeed);
}

} // namespace

const TSignalized* DrawnSignal(TSNetwork& net, int node) {
    const TNode* drawn = net.NetNode(node) ? net.Drawn().Node(node) : nullptr;
    return drawn && drawn->kind == DrawnKind::Signalised ? static_cast<const TSignalized*>(drawn)
                                                         : nullptr;
}

ResultRows<CrosswalkColumn> CrosswalkRows(const HcmEdition& edition, bool metric) {
    const UnitTexts in = UnitsOf(metric);
    // clang-format off
    return {
        {{"Crosswalk Length " + in.length, "", "Crosswalk Length " + in.lengthInFull, in.decimals, Overridable, 0, 9000},
         [](Walk c) { return RecordOf(c).mCrosswalkLength; },
         [&edition](Walk c, int length) { EnterCrosswalkLength(edition, ApproachOf(c), length); }},
        Plain({"Crosswalk Width " + in.length, "", "Crosswalk Width " + in.lengthInFull, in.decimals, Number, 0, 1000},
              &Crosswalk::mCrosswalkWidth),
        CrosswalkInput({"Total Number of Lanes Crossed", "", "", 0, Overridable, 0, 20},
                       [](Walk c) { return RecordOf(c).mCrossVehLanesNumber; }, EnterLanesCrossed),
        Plain({"Number of Right-Turn Islands", "", "Number of Right-Turn Islands (0, 1, or 2)", 0, Number, 0, 2},
              &Crosswalk::mRTIslandsNumber),
        Plain({.label = "Type of Control", .input = Choice, .choices = {kCrosswalkControlNames.begin(), kCrosswalkControlNames.end()}},
              &Crosswalk::mCrosswalkControlType),
        CrosswalkInput({"Corresponding Signal Phase", "", "", 0, Number, 0, 16},
                       [](Walk c) { return RecordOf(c).mCrosswalkPhase; }, EnterPhase),
        {{"Effective Walk Time (s)", "", "Effective Walk Time (Gwalk) (sec)", 1},
         [](Walk c) { return RecordOf(c).mEffectiveWalkTime; }},
        CornerMeasure({"Right Corner Size A " + in.length, "", "Right Corner Width of Sidewalk A (Wa) " + in.lengthInFull,
                       in.decimals, Number, 1, 2550}, &Corner::mCornerSizeA),
        CornerMeasure({"Right Corner Size B " + in.length, "", "Right Corner Width of Sidewalk B (Wb) " + in.lengthInFull,
                       in.decimals, Number, 1, 2550}, &Corner::mCornerSizeB),
        CornerMeasure({"Right Corner Curb Radius " + in.length, "", "Right Corner Curb Radius (R) " + in.lengthInFull,
                       in.decimals, Number, 0, 2550}, &Corner::mCornerRadius),
        CrosswalkInput({"Right Corner Total Area " + in.area, "", "Right Corner Total Area " + in.areaInFull, 2, Overridable, 0, 65535},
                       [](Walk c) { return RecordOf(c).mRightCorner.mCornerArea; }, EnterCornerArea),
        PedestrianFlow("Ped. Left-Right Flow Rate (p/h)", "Pedestrian Left-Right Flow Rate (ped/hour)", SIM_LEFT),
        PedestrianFlow("Ped. Right-Left Flow Rate (p/h)", "Pedestrian Right-Left Flow Rate (ped/hour)", SIM_RIGHT),
        CrosswalkInput({"Ped. R. Sidewalk Flow Rate (p/h)", "", "Pedestrian Right Sidewalk Flow Rate (ped/hour)", 0, Number, 0, 50000},
                       [](Walk c) { return RecordOf(c).mRightCorner.mSidewalkPedFlow; },
                       [](Walk c, int flow) { RecordOf(c).mRightCorner.mSidewalkPedFlow = flow; }),
        Plain({"Veh. Perm. L. Flow in Ped Ph (v/h)", "Veh. Perm. L. Flow in Walk (v/h)",
               "Vehicle Permitted Left Exit Flow Rate During Crosswalk Green (veh/hour)", 0, Number, 0, 20000},
              &Crosswalk::mWalkExitPermLTurnVehFlow),
        Plain({"Veh. Perm. R. Flow in Ped Ph (v/h)", "Veh. Perm. R. Flow in Walk (v/h)",
               "Vehicle Permitted Right Exit Flow Rate During Crosswalk Green (veh/hour)", 0, Number, 0, 20000},
              &Crosswalk::mWalkExitPermRTurnVehFlow),
        Plain({"Veh. RTOR Flow (v/h)", "Veh. RTOR Flow in Walk (v/h)",
               "Vehicle RTOR Entry Flow Rate During Crosswalk Green (veh/hour)", 0, Number, 0, 20000},
              &Crosswalk::mWalkEnterRTORVehFlow),
        CrosswalkInput({"85th percentile speed " + in.speed, "", "Vehicle 85th percentile speed " + in.speed, 0, Overridable, 0, 250},
                       [](Walk c) { return RecordOf(c).mVeh85thPercentileSpeed; }, EnterSpeed),
        {{"Right Corner Area per Ped " + in.area, "", "Right Corner Area per Ped. " + in.areaInFull, 1},
         [](Walk c) { return Scaled(RecordOf(c).mRightCorner.mCornerCirculationAreaPerPed, 1); }},
        {{"Right Corner Quality of Service", "", "Right Corner Quality of Service Code"},
         [](Walk c) { return RecordOf(c).mRightCorner.mCornerQualityOfService; }},
        {{"Ped. Circulation Area " + in.area, "", "Crosswalk Circulation Area per Pedestrian " + in.areaInFull, 1},
         [](Walk c) { return Scaled(RecordOf(c).mPedCirculationArea, 1); }},
        {{"Crosswalk Circulation Code"}, [](Walk c) { return RecordOf(c).mPedCirculationAreaCode; }},
        {{"Pedestrian Delay (s/p)", "", "Pedestrian Delay (seconds per ped)", 1},
         [](Walk c) { return Scaled(RecordOf(c).mPedestrianDelay, 1); }},
        {{"Pedestrian Compliance Code"}, [](Walk c) { return RecordOf(c).mPedestrianComplianceCode; }},
        {{.label = "Pedestrian Crosswalk Score", .decimals = 2}, [](Walk c) { return Scaled(RecordOf(c).mPedestrianCrosswalkScore, 2); }},
        {{"Pedestrian Crosswalk LOS"}, [](Walk c) { return RecordOf(c).mPedestrianCrosswalkLOS; }},
    };
    // clang-format on
}

// ---- bicycles ----

template <class E> ResultRows<BicycleColumn<E>> BicycleRows(bool metric) {
    using Lane = HCM2010_SIM_BicycleLane;
    using Ride = const BicycleColumn<E>&;
    using Row = ResultRow<BicycleColumn<E>>;
    const UnitTexts in = UnitsOf(metric);
    const int widest = metric ? 777 : 255; // 25.5 ft

    const auto output = [](RowFormat format, auto field) {
        return Row{std::move(format),
                   [field](Ride c) { return c.calculator.mBicycleLanes[c.approach].*field; }};
    };
    const auto real = [](RowFormat format, float Lane::*field) {
        return Row{format, [=](Ride c) {
                       return Scaled(c.calculator.mBicycleLanes[c.approach].*field,
                                     format.decimals);
                   }};
    };
    const auto input = [&]<typename Value>(RowFormat format, Value Lane::*field) {
        Row row = output(std::move(format), field);
        row.enter = [field](Ride c, int value) {
            Lane& lane = c.calculator.mBicycleLanes[c.approach];
            if constexpr (std::is_same_v<Value, SIM_Overridable>)
                lane.*field = EnteredOrComputed(
                    value, c.calculator.GetCrossStreetWidth(&c.signal, c.approach));
            else
                lane.*field = static_cast<Value>(value);
            c.calculator.WriteBikeLaneParameters(c.signal.GetLink(c.approach));
        };
        return row;
    };
    const auto width = [&](const std::string& label, const std::string& tip, Input kind,
                           int highest) {
        return RowFormat{label + " " + in.length,
                         "",
                         tip + " " + in.lengthInFull,
                         in.decimals,
                         kind,
                         0,
                         highest};
    };

    // clang-format off
    ResultRows<BicycleColumn<E>> rows = {
        input({"Bicycle Flow Rate (bike/h)", "", "Bicycle Flow Rate (bicycles/hour)", 0, Number, 0, 3000}, &Lane::mBicycleFlowRate),
        output({"Total Flow Rate (veh/h)", "", "Total Flow Rate (vehicles/hour)"}, &Lane::mVehTotalFlowRate),
        output({"Effct. Green for Bike (s)", "", "Effective Green Time for the Bicycle Lane (sec)", 1}, &Lane::mBicycleEffGreenTime),
        input(width("Cross Street Width", "Curb to Curb Width of the Cross Street", Overridable, 9000), &Lane::mCrossStreetWidth),
        output({"Through Lanes Number", "", "Number of Through Lanes (Shared or Exclusive)"}, &Lane::mThroughLanesNumber),
        output(width("Through Lane Width", "Width of the Outside Through Lane", None, 0), &Lane::mThroughLaneWidth),
        input(width("Bicycle Lane Width", "Width of the Bicycle Lane, 0.0 If Bicycle Lane Not Provided", Number, widest),
              &Lane::mBicycleLaneWidth)};
    if (E::is6th)
        rows.push_back(input({"Striped Parking Lane Width " + in.length, "", "", in.decimals, Number, 0, 1000}, &Lane::mStripedParkingWidth));
    rows.insert(rows.end(), {
        input(width("Paved Shoulder Width", "Width of Paved Outside Shoulder", Number, widest), &Lane::mPavedShoulderWidth),
        input({"Curb Is Present?", "", "Checked if a Curb Is Present", 0, Check}, &Lane::mCurbIsPresent),
        input({"On Street Parking?", "", "Checked if On-Street Parking Occupancy Is Present", 0, Check}, &Lane::mOnStreetParking),
        output({"Bicycle Lane Capacity (bike/h)", "", "Capacity of the Bicycle Lane (bicycles/hour)"}, &Lane::mBicycleLaneCapacity),
        real({"Bicycle Delay (s/bike)", "", "Bicycle Delay (sec/bicycle)", 1}, &Lane::mBicycleDelay),
        output({"Bicycle Compliance"}, &Lane::mBicycleCompliance),
        real({.label = "Bicycle LOS Score", .decimals = 2}, &Lane::mBicycleLOSScore),
        output({"Bicycle LOS"}, &Lane::mBicycleLOS)});
    // clang-format on
    return rows;
}

template ResultRows<BicycleColumn<Hcm2010>> BicycleRows(bool);
template ResultRows<BicycleColumn<Hcm6th>> BicycleRows(bool);

#include "NetworkDefaults.h"
#include "Arithmetic.h"
#include "PonNetworkSUnit.h"
#include "TimingRules.h"
#include "UsUnits.h"

namespace {

using enum DefaultKind;
using Field = NetworkDefault::Field;
using Zones = const std::string&;

// ---- where a default is kept ----

template <typename Type> Field Stored(Type NetworkBlock::*member) {
    return {[member](const TSNetwork& net) { return static_cast<int>(net.*member); },
            [member](TSNetwork& net, int value) { net.*member = static_cast<Type>(value); }};
}

Field Scaled(float (TCNetwork::*get)() const, void (TCNetwork::*update)(float), int factor) {
    return {[=](const TSNetwork& net) { return Round(double{(net.*get)()} * factor); },
            [=](TSNetwork& net, int value) {
                (net.*update)(static_cast<float>(value) / static_cast<float>(factor));
            }};
}

Field TurningSpeed(SIM_MovementType turn) {
    return {
        [turn](const TSNetwork& net) { return net.defSpeed[turn]; },
        [turn](TSNetwork& net, int value) { net.defSpeed[turn] = static_cast<int16_t>(value); }};
}

const Field kHeavyVehicleLength = {&TCNetwork::GetStoredHeavyVehicleLength,
                                   &TCNetwork::UpdateStoredHeavyVehicleLength};
// Trucks are stored as so many cars, and keep their length when that of the cars changes.
const Field kCarLength = {[](const TSNetwork& net) { return int{net.mVehLength}; },
                          [](TSNetwork& net, int length) {
                              const int ofTrucks = net.GetStoredHeavyVehicleLength();
                              net.mVehLength = static_cast<int16_t>(length);
                              net.UpdateStoredHeavyVehicleLength(ofTrucks);
                          }};
// Shown in the network's units, kept in miles an hour.
const Field kStopThresholdSpeed = {
    [](const TSNetwork& net) { return Round(double{net.GetStopThresholdSpeed()} * 10); },
    [](TSNetwork& net, int tenths) {
        const double speed = tenths / 10.0;
        net.UpdateStopThresholdSpeed(
            static_cast<float>(net.mIsMetric ? speed * us_units::kMphPerKmh : speed));
    }};
const Field kTurnsOnRed = {[](const TSNetwork& net) { return !net.defNoRTOR; },
                           [](TSNetwork& net, int allowed) { net.defNoRTOR = !allowed; }};
const Field kWalkingSpeed = {[](const TSNetwork& net) { return Round(net.mPedSpeed * 10); },
                             [](TSNetwork& net, int value) { net.mPedSpeed = value / 10.0; }};

constexpr int kReferencePhases[] = {1, 2, 206, 3, 4, 408, 6, 8};
const Field kReferencePhase = {[](const TSNetwork& net) {
                                   const int* found =
                                       std::ranges::find(kReferencePhases, net.defRefPhase);
                                   return found == std::end(kReferencePhases)
                                              ? -1
                                              : static_cast<int>(found - kReferencePhases);
                               },
                               [](TSNetwork& net, int place) {
                                   if (place >= 0) net.defRefPhase = kReferencePhases[place];
                               }};

// "Multiple" is in the list, and no kind of control.
bool IsControlType(int place) {
    return place >= 0 && ListIndexToControlType(place) != MULTIPLE_CONTROLLER_TYPE;
}
const Field kControlType = {
    [](const TSNetwork& net) { return ControlTypeToListIndex(net.mDefaultControl); },
    [](TSNetwork& net, int place) {
        if (IsControlType(place)) net.mDefaultControl = ListIndexToControlType(place);
    }};

// ---- who gets it ----

auto ToAll(SIM_DataTypeEnum item) {
    return [item](TSNetwork& net, int value, Zones zones) {
        return net.SetAllInts(value, item, zones);
    };
}

auto ToAll(eAprItem item) {
    return [item](TSNetwork& net, int value, Zones zones) {
        return net.SetAllApps(value, item, zones);
    };
}

auto ToAll(eLGItem item, sSetAllOpts which = {}) {
    return [=](TSNetwork& net, int value, Zones zones) {
        return net.SetAllLnGrps(value, item, zones, which);
    };
}

auto ToAll(ePhItem item, sSetAllOpts which = {}) {
    return [=](TSNetwork& net, int value, Zones zones) {
        return net.SetAllPhases(value, item, zones, which);
    };
}

int SetAllReferencePhases(TSNetwork& net, int place, Zones zones) {
    return place >= 0 ? net.SetAllInts(kReferencePhases[place], itRefPhase, zones) : 0;
}

int SetAllControlTypes(TSNetwork& net, int place, Zones zones) {
    return IsControlType(place)
               ? net.SetAllInts(ListIndexToControlType(place), itControlType, zones)
               : 0;
}

int SetAllTapers(TSNetwork& net, int length, Zones zones) {
    return std::max(net.SetAllApps(length, itTaper, zones),
                    net.SetAllApps(length, itTaperRt, zones));
}

// ---- the pages ----

std::vector<NetworkDefault> Lanes() {
    return {
        {.name = "WidthTxt",
         .caption = "Lane Width (ft):",
         .limits = {8, 16},
         .metric = {.label = "Lane Width (m):", .decimals = 1, .limits = {8, 48}},
         .field = Stored(&NetworkBlock::DefWidth),
         .setAll = ToAll(itLaneWidth)},
        {.name = "FlowTxt",
         .caption = "Flow Rate (vphpl):",
         .limits = {1200, 2400},
         .field = Stored(&NetworkBlock::mBaseSaturationFlowRate),
         .setAll = ToAll(itIdealFlow)},
        {.name = "LengthTxt",
         .caption = "Stored Passenger Car Length (ft):",
         .limits = {1, 40},
         .metric = {.label = "Stored Passenger Car Length (m):", .decimals = 1, .limits = {1, 120}},
         .field = kCarLength},
        {.name = "mHeavyVehLenEdit",
         .caption = "Stored Heavy Vehicle Length (ft):",
         .limits = {15, 80},
         .metric = {.label = "Stored Heavy Vehicle Length (m):",
                    .decimals = 1,
                    .limits = {15, 240}},
         .field = kHeavyVehicleLength},
        {.name = "mHeavyVehEquivalencyFactorEdit",
         .caption = "Passenger Car Equivalent for Heavy Vehicle:",
         .limits = {100, 1000},
         .decimals = 2,
         .field = Scaled(&TCNetwork::GetHeavyVehEquivalencyFactor,
                         &TCNetwork::UpdateHeavyVehEquivalencyFactor, 100)},
        {.name = "RTOR",
         .caption = "Allow Right Turns On Red",
         .kind = Check,
         .field = kTurnsOnRed,
         .setAll = ToAll(itRTOR)},
        {.name = "SpeedTxt",
         .caption = "Travel Speed (mph):",
         .limits = {20, 90},
         .metric = {.label = "Travel Speed (km/h):"},
         .field = Stored(&NetworkBlock::mTravelSpeed),
         .setAll = ToAll(itSpeed)},
        {.name = "mCriticalGapEdit",
         .caption = "Critical gap for permitted left turn (s):",
         .limits = {0, 200},
         .decimals = 1,
         .field = Scaled(&TCNetwork::GetCriticalGap, &TCNetwork::UpdateCriticalGap, 10)},
        {.name = "mFollowUpTimeEdit",
         .caption = "Follow-up time for permitted left turn (s):",
         .limits = {0, 200},
         .decimals = 1,
         .field = Scaled(&TCNetwork::GetFollowUpTime, &TCNetwork::UpdateFollowUpTime, 10)},
        {.name = "mStopThresholdSpeedEdit",
         .caption = "Stop threshold speed (mph):",
         .limits = {0, 200},
         .decimals = 1,
         .metric = {.label = "Stop threshold speed (km/h):"},
         .field = kStopThresholdSpeed},
        {.name = "mCriticalMergeGapEdit",
         .caption = "Critical merge gap (s)",
         .limits = {0, 200},
         .decimals = 1,
         .field = Scaled(&TCNetwork::GetCriticalMergeGap, &TCNetwork::UpdateCriticalMergeGap, 10)},
        {.name = "ckCBD",
         .caption = "Area Type CBD",
         .kind = Check,
         .field = Stored(&NetworkBlock::bDefaultCBD),
         .setAll = &TSNetwork::SetAllCBD},
    };
}

std::vector<NetworkDefault> Volumes() {
    return {
        {.name = "PHFTxt",
         .caption = "Peak Hour Factor:",
         .limits = {75, 100},
         .decimals = 2,
         .field = Stored(&NetworkBlock::mDefaultPeakHourFactor),
         .setAll = ToAll(itPhf)},
        {.name = "GrowthEdt",
         .caption = "Growth Factor:",
         .limits = {50, 300},
         .decimals = 2,
         .field = Stored(&NetworkBlock::defgrowth),
         .setAll = ToAll(itGrowth)},
        {.name = "HVTxt",
         .caption = "Heavy Vehicles (%):",
         .limits = {0, 50},
         .field = Stored(&NetworkBlock::DefHV),
         .setAll = ToAll(itHeavyVehicles)},
        {.name = "PedTxt",
         .caption = "Conflicting Pedestrians (#/hr):",
         .limits = {0, 500},
         .field = Stored(&NetworkBlock::DefPeds),
         .setAll = ToAll(itPeds)},
        {.name = "PedSpeed",
         .caption = "Pedestrian Walking Speed (ft/s):",
         .limits = {5, 50},
         .decimals = 1,
         .metric = {.label = "Pedestrian Walking Speed (m/s):"},
         .field = kWalkingSpeed},
        {.name = "AnalPeriod",
         .caption = "Analysis Period (min):",
         .limits = {5, 180},
         .tip = "Duration of analysis period in minutes",
         .field = Stored(&NetworkBlock::mAnalysisPeriodMins)},
        {.name = "ckAdjParking",
         .caption = "Adj. Parking Lanes?",
         .kind = Check,
         .field = Stored(&NetworkBlock::bDefaultAdjParking),
         .setAll = &TSNetwork::SetAllAdjParking},
    };
}

std::vector<NetworkDefault> Timings() {
    return {
        {.name = "CycleTxt",
         .caption = " Cycle Length (s):",
         .limits = {400, 9000},
         .decimals = 1,
         .field = Stored(&NetworkBlock::netCycle),
         .setAll = ToAll(itCycle)},
        {.name = "MaxCycleTxt",
         .caption = "Maximum Cycle Length (s):",
         .limits = {400, 9000},
         .decimals = 1,
         .field = Stored(&NetworkBlock::maxCycle),
         .setAll = ToAll(itMaxCycle)},
        {.name = "SwapChk",
         .caption = "Allow Lead/Lag Optimization",
         .kind = Check,
         .field = Stored(&NetworkBlock::defSwappable),
         .setAll = ToAll(itSwappable)},
        {.name = "YellowTxt",
         .caption = "Yellow Time (s):",
         .limits = {20, 100},
         .decimals = 1,
         .field = Stored(&NetworkBlock::yellowTime),
         .setAll = ToAll(ityellowTime)},
        {.name = "AllRedTxt",
         .caption = "All Red Time (s):",
         .limits = {0, 1200},
         .decimals = 1,
         .field = Stored(&NetworkBlock::allRedTime),
         .setAll = ToAll(itAllRedTime)},
        {.name = "LostTxt",
         .caption = "Lost Time Adjust (s):",
         .limits = {-30, 40},
         .decimals = 1,
         .field = Stored(&NetworkBlock::defLostTimeAdjust),
         .setAll = ToAll(itLostAdjust)},
        {.name = "refPhase",
         .caption = "Reference Phase:",
         .kind = List,
         .choices = {"1", "2", "2+6", "3", "4", "4+8", "6", "8"},
         .field = kReferencePhase,
         .setAll = SetAllReferencePhases},
        {.name = "RefToCombo",
         .caption = "Offset Style:",
         .kind = List,
         .choices = OffsetReferenceNames(),
         .field = Stored(&NetworkBlock::DefRefTo),
         .setAll = ToAll(itRefPos)},
        {.name = "MinSplitTxt",
         .caption = "Minimum Split Thru (s):",
         .limits = {60, 8400},
         .decimals = 1,
         .field = Stored(&NetworkBlock::minSplitThru),
         .setAll = ToAll(itMinSplit, soEven)},
        {.name = "MinSplitLeftTxt",
         .caption = "Minimum Split Left (s):",
         .limits = {60, 8400},
         .decimals = 1,
         .field = Stored(&NetworkBlock::minSplit),
         .setAll = ToAll(itMinSplit, soOdd)},
        {.name = "ControlCombo",
         .caption = "Control Type:",
         .kind = List,
         .choices = {"Reserved", "Pretimed", "Actuated-Uncoordinated", "Semi Act-Uncoord",
                     "Actuated-Coordinated", "Unsignalized", "Roundabout", "Multiple"},
         .field = kControlType,
         .setAll = SetAllControlTypes},
        {.name = "ICUCycle",
         .caption = "ICU Reference Cycle Length (s):",
         .limits = {60, 300},
         .field = Stored(&NetworkBlock::refCycle)},
    };
}

std::vector<NetworkDefault> Phases() {
    return {
        {.name = "MinGreenTxt",
         .caption = "Minimum Initial (s):",
         .limits = {30, 600},
         .decimals = 1,
         .field = Stored(&NetworkBlock::mingreen),
         .setAll = ToAll(itMinGreen)},
        {.name = "InitExtEdit",
         .caption = "Vehicle Extension (s):",
         .limits = {2, 80},
         .decimals = 1,
         .field = Stored(&NetworkBlock::DefaultMaxExt10),
         .setAll = ToAll(itMaxExt10)},
        {.name = "MinExtEdit",
         .caption = "Minimum Gap (s):",
         .limits = {0, 80},
         .decimals = 1,
         .field = Stored(&NetworkBlock::DefaultMinExt10),
         .setAll = ToAll(itMinExt10)},
        {.name = "TimeBeforeEdit",
         .caption = "Time Before Reduce (s):",
         .limits = {0, 800},
         .decimals = 1,
         .field = Stored(&NetworkBlock::DefaultTimeBefore),
         .setAll = ToAll(itTimeBeforeReduce)},
        {.name = "TimeToEdit",
         .caption = "Time To Reduce (s):",
         .limits = {0, 800},
         .decimals = 1,
         .field = Stored(&NetworkBlock::DefaultTimeToReduce),
         .setAll = ToAll(itTimeToReduce)},
        {.name = "PedChk",
         .caption = "Pedestrian Phase (Through Phases):",
         .kind = Check,
         .field = Stored(&NetworkBlock::defPedPhases),
         .setAll = ToAll(itPedPhase, soEven)},
        {.name = "WalkEdit",
         .caption = "Walk Time (s):",
         .limits = {10, 300},
         .decimals = 1,
         .field = Stored(&NetworkBlock::DefaultWalk),
         .setAll = ToAll(itWalkTime)},
        {.name = "DontWalkEdit",
         .caption = "Flash Don't Walk Time (s):",
         .limits = {10, 300},
         .decimals = 1,
         .field = Stored(&NetworkBlock::DefaultDontWalk),
         .setAll = ToAll(itDontWalkTime)},
        {.name = "PedCallEdit",
         .caption = "Pedestrian Calls (ped/hr):",
         .limits = {0, 500},
         .field = Stored(&NetworkBlock::DefNumPeds),
         .setAll = ToAll(itNumPeds, soEven)},
        {.name = "InhibitChk",
         .caption = "Fixed Forceoffs",
         .kind = Check,
         .field = Stored(&NetworkBlock::defInhibit),
         .setAll = ToAll(itInhibitMax)},
        {.name = "YieldCombo",
         .caption = "Yield Point",
         .kind = List,
         .choices = YieldPointNames(),
         .field = Stored(&NetworkBlock::defYield),
         .setAll = ToAll(itYield)},
    };
}

std::vector<NetworkDefault> Simulation() {
    return {
        {.name = "Taper",
         .caption = "Taper Length:",
         .limits = {0, 100},
         .metric = {.decimals = 1, .limits = {0, 300}},
         .field = Stored(&NetworkBlock::defTaper),
         .setAll = SetAllTapers},
        {.name = "BlockChk",
         .caption = "Enter Blocked Intersection",
         .kind = Check,
         .field = Stored(&NetworkBlock::mDefEnterBlockedIntersection),
         .setAll = ToAll(itGridlock)},
        {.name = "Cross",
         .caption = "Crosswalk Width:",
         .limits = {0, 30},
         .metric = {.decimals = 1, .limits = {0, 90}},
         .field = Stored(&NetworkBlock::defCross),
         .setAll = ToAll(itCWWidth)},
        {.name = "SpdLeft",
         .caption = "Simulation Left Turn Speed (mph):",
         .limits = {3, 100},
         .metric = {.label = "Simulation Left Turn Speed (km/h):"},
         .field = TurningSpeed(SIM_LEFT_MOVEMENT),
         .setAll = ToAll(itTurnSpeed, soLeft)},
        {.name = "SpdRight",
         .caption = "Simulation Right Turn Speed (mph):",
         .limits = {3, 100},
         .metric = {.label = "Simulation Right Turn Speed (km/h):"},
         .field = TurningSpeed(SIM_RIGHT_MOVEMENT),
         .setAll = ToAll(itTurnSpeed, soRight)},
    };
}

} // namespace

const std::vector<DefaultsPage>& NetworkDefaultPages() {
    static const std::vector<DefaultsPage> pages = {{"Lanes", Lanes()},
                                                    {"Volumes", Volumes()},
                                                    {"Timings", Timings()},
                                                    {"Phases", Phases()},
                                                    {"Simulation", Simulation()}};
    return pages;
}

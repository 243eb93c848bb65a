// The fields of the 6th edition's screen, in their order.
#include "CellText.h"
#include "HcmSignalFields.h"
#include "LanesAndSharing.h"
#include "PonMainWindow.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "ResultRow.h"
#include "TimingRules.h"
#include "viewModelHCM6th.h"
#include "WorkZone.h"

using enum TColInputType;
using namespace hcm6th;

namespace {

using Group = const TCLaneGroup&;
template <typename Value> using Getter = std::optional<Value> (*)(Group);

template <typename Value> GridValue ToGrid(const Value& value) {
    if constexpr (std::is_same_v<Value, int>)
        return int64_t{value};
    else
        return value;
}

template <typename Value> Value FromGrid(const GridValue& value) {
    if constexpr (std::is_same_v<Value, bool> || std::is_same_v<Value, std::string>) {
        return std::get<Value>(value);
    } else {
        const double number = std::holds_alternative<double>(value)
                                  ? std::get<double>(value)
                                  : static_cast<double>(std::get<int64_t>(value));
        if constexpr (std::is_same_v<Value, int>) return Scaled(number, 0);
        return static_cast<Value>(number);
    }
}

struct Caption {
    const char *name, *label, *tip;
    const char* format = ""; // of a real number
};

// One field while it is being described. Its kind follows from its getter; it is read-only until it
// has a setter.
class Parameter {
public:
    template <typename Value>
    Parameter(TviewModelHCM6th& screen, TGridColumn& built, const Caption& caption,
              Getter<Value> get)
        : model(screen), column(built) {
        column = {.fName = caption.name,
                  .fLabel = caption.label,
                  .fTip = caption.tip,
                  .fColInputType = itEdit,
                  .fIsReadOnly = true};
        if (std::is_same_v<Value, int>) column.fClass = tNumberColumn{};
        if (std::is_same_v<Value, double>) column.fClass = tFloatColumn{caption.format};
        if (std::is_same_v<Value, std::string>) column.fClass = tStringColumn{};
        if (std::is_same_v<Value, bool>)
            std::tie(column.fClass, column.fColInputType) = std::pair(tBooleanColumn{}, itCheck);
        column.OnGetData = [&screen, get](TGridColumn& sender, const TGridRow& row, bool&) {
            const TCLaneGroup* group = screen.GetLaneGroup(row);
            const std::optional<Value> value = group ? get(*group) : std::nullopt;
            sender.fCellList[row.fRowID].fDisabled = !value;
            return value ? ToGrid(*value) : GridValue();
        };
    }

    template <typename Value> Parameter& Set(Refusal (*set)(TCLaneGroup&, std::optional<Value>)) {
        return Take<Value>(set);
    }
    // it has no default
    template <typename Value> Parameter& Set(Refusal (*set)(TCLaneGroup&, Value)) {
        return Take<Value>([set](TCLaneGroup& group, std::optional<Value> value) {
            return value ? set(group, *value) : "";
        });
    }

    Parameter& Under(const char* parent) {
        column.fParent = parent;
        return *this;
    }
    Parameter& Blue() {
        column.fIsBlue = true;
        return *this;
    }
    Parameter& RedWhen(bool (*entered)(Group)) {
        column.OnGetData = [&screen = model, get = column.OnGetData,
                            entered](TGridColumn& sender, const TGridRow& row, bool& aDefault) {
            const GridValue value = get(sender, row, aDefault);
            aDefault =
                sender.fCellList[row.fRowID].fDisabled || !entered(*screen.GetLaneGroup(row));
            return value;
        };
        return *this;
    }
    Parameter& Choices(const char* fixed, std::string (*ofGroup)(Group) = nullptr) {
        column.fColInputType = itCombo;
        column.fSelectionList = fixed;
        if (ofGroup)
            column.OnGetComboList = [&screen = model, ofGroup](const TGridRow& row) {
                const TCLaneGroup* group = screen.GetLaneGroup(row);
                return group ? ofGroup(*group) : "";
            };
        return *this;
    }

private:
    template <typename Value>
    Parameter& Take(std::function<Refusal(TCLaneGroup&, std::optional<Value>)> set) {
        column.fIsReadOnly = false;
        column.OnSetData = [&screen = model, set](const TGridColumn& sender, const TGridRow& row,
                                                  GridValue aValue, bool aDefault) {
            std::string message;
            TCLaneGroup* group = screen.GetLaneGroup(row);
            if (!group || (!aDefault && !screen.DoValidateInputValue(sender, aValue, message)))
                return message;
            return set(*group, aDefault ? std::nullopt : std::optional(FromGrid<Value>(aValue)));
        };
        return *this;
    }

    TviewModelHCM6th& model;
    TGridColumn& column;
};

// ---- choices ----

std::string Listed(const std::vector<std::string>& choices) {
    std::string list;
    for (const std::string& choice : choices) list += (list.empty() ? "" : ",") + choice;
    return list;
}

std::string NumbersUpTo(int last) {
    std::vector<std::string> numbers;
    for (int number = 0; number <= last; ++number) numbers.push_back(std::to_string(number));
    return Listed(numbers);
}

ShareDirections SharesOf(Group group) {
    return ShareDirectionsOf(&group.LaneGroupApproach(), group.mLaneGroupDirection);
}

std::string LanesAndSharingChoiceList(Group group) {
    return NumbersUpTo(CountLanesAndSharing(SharesOf(group)) - 1);
}

std::string TurnTypeList(Group group) {
    return group.mLaneGroupDirection == LN_THRU
               ? " "
               : Listed(TurnTypeChoices(group.mLaneGroupDirection));
}

std::string GetRecallSelectionList(Group group) {
    const TCPhase* phase = THCM6thController::GetPhaseObject(&group);
    return phase ? Listed(RecallChoices(*group.GetNode().Plan(), phase->mPhaseId)) : "";
}

std::string OpenLanesList(Group group) {
    const int lanes = GetAdjNumberOfLanes(group).value_or(0);
    return lanes >= 1 ? NumbersUpTo(lanes) : "";
}

// ---- values that may be no defaults ----

Real WalkPedClearAnalysed(Group group) {
    return GetWalkPedClear(group) ? std::min(GetWalkPedClear(group), GetPhasePedGreen(group))
                                  : std::nullopt;
}

bool WalkWasChanged(Group group) {
    return GetWalkPedClear(group) != GetPhasePedGreen(group);
}

bool WorkZoneIsNarrower(Group group) {
    constexpr double kRoundingSlack = 0.001;
    return PresentApproachWidth(group.LaneGroupApproach()) -
               WorkZoneWidth(group.LaneGroupApproach()) >
           kRoundingSlack;
}

// ---- the list ----

class ParameterList {
public:
    ParameterList(TviewModelHCM6th& screen, bool isMetric)
        : model(screen), columns(screen.fGridController.fColumnList), metric(isMetric) {}

    // clang-format off
    void AddLanesAndPhases() {
        Add({"Lane", "Lanes and Sharing (#RL)", "Number of lanes and sharing (0 to 8, L, R)"}, GetLanesAndSharing)
            .Set(hcm6th::SetLanesAndSharing).Choices("", LanesAndSharingChoiceList);
        columns.back().OnDrawComboCell = [&screen = model](const TGridRow& row, QPainter& canvas, int index, const QRect& place, bool selected) {
            if (const TCLaneGroup* group = screen.GetLaneGroup(row))
                DrawLanesAndSharing(canvas, place, row.fDirection, DecodeLanesAndSharing(SharesOf(*group), index), selected);
        };
        columns.back().OnComboKey = [&screen = model](const TGridRow& row, int index, char character) {
            const TCLaneGroup* group = screen.GetLaneGroup(row);
            return group ? LanesAndSharingAfterKey(SharesOf(*group), index, character) : std::nullopt;
        };
        columns.back().OnComboText = [&screen = model](const TGridRow& row, int index) {
            const TCLaneGroup* group = screen.GetLaneGroup(row);
            return group ? LanesAndSharingText(DecodeLanesAndSharing(SharesOf(*group), index)) : std::string();
        };
        Add({"Volume", "Traffic Volume (vph)", "Movement Volume, in vehicles per hour"}, GetVolume).Set(SetVolume);
        Add({"FutureVol", "Future Volume (vph)", "Combined volume projected for future year"}, GetFutureVolume).Blue();
        Add({"Phase", "Turn Type", "Left or Right Turn Treatment"}, GetTurnType).Set(SetTurnType).Choices("", TurnTypeList);
        Add({"PermPhase", "Protected Phases", "Enter Protected Phase Number(s) for movement"}, GetProtectedPhase).Set(SetProtectedPhase);
        Add({"ExtendPhase", "Permitted Phases", "Enter Permitted Phase Number(s) for movement"}, GetPermittedPhase).Set(SetPermittedPhase);
        Add({"TurnType", "Lagging Phase?", "Check On to have this phase come after its phase partner."}, GetLaggingPhase)
            .Set(SetLaggingPhase);
        Add({"RightTurnLaneInfluence", "Opposing right-turn lane influence", "Opposing right-turn lane influence"},
            GetOpposingRightTurnLaneInfluence).Set(SetOpposingRightTurnLaneInfluence).Choices("Yes,No");
    }

    void AddTiming() {
        constexpr char kTiming[] = "SignalTimingCategory";
        columns.push_back({.fName = kTiming, .fLabel = "Signal Timing Details", .fTip = "Signal Timing", .fIsReadOnly = true});
        const auto seconds = [&](const char* name, const char* label, const char* tip, Getter<double> get) {
            return Add({name, label, tip, "0.0"}, get).Under(kTiming);
        };
        seconds("MaxExt", "Passage Time (s)", "Passage time (s) equals Vehicle Extension or Maximum Gap (Time Detector extends green.)",
                GetPassageTime).Set(SetPassageTime);
        seconds("MinGreen", "Minimum Green (s)", "Minimum Green Time also called Minimum Initial Green Time,  ",
                GetMinimumGreen).Set(SetMinimumGreen);
        seconds("MaxSplit", "Maximum Split (s)", "Maximum Split, includes Green+Y+AR", GetMaximumSplit).Set(SetMaximumSplit);
        seconds("MaxGreen", "Maximum Green (s)", "Maximum Green (s) equals (\"Maximum Split\" - \"Yellow Time\" - \"All-Red Time\")",
                GetMaximumGreen).Blue();
        seconds("Yellow", "Yellow Time (s)", "Yellow time for phase(s). (2 to 10 s)", GetYellowTime).Set(SetYellowTime);
        seconds("AllRed", "All-Red Time (s)", "All-Red time for phase(s). (0 to 120 s)", GetAllRedTime).Set(SetAllRedTime);
        seconds("LostAdjust", "Lost Time Adjust (s)", "Sum of Startup Lost time less Extension into Yellow time (s). (-5 to +3 s)",
                GetLostTimeAdjust).Set(SetLostTimeAdjust);
        seconds("StartUpLostTime", "Startup Lost Time (s)", "Startup Lost Time (s)", GetStartupLostTime).Blue();
        seconds("ExtensionEffectiveGreenTime", "Extension of Effect.Green Time (s)", "Extension of Effective Green Time (s)",
                GetExtensionOfEffectiveGreenTime).Blue();
        seconds("Walk", "Walk Time (s)", "The time required for a pedestrian walk interval.", GetWalkTime).Set(SetWalkTime);
        seconds("DontWalk", "Flash Don't Walk (s)", "The time required for a pedestrian flashing don't walk interval.",
                GetFlashDontWalk).Set(SetFlashDontWalk);
        seconds("WalkPedClear", "Walk+ ped. clear (s)", "Sum of \"Walk Time\" plus \"Flash Don't Walk\".", WalkPedClearAnalysed)
            .Blue().RedWhen(WalkWasChanged);
        Add({"Recall", "Recall Mode", "Determines if the phase will appear every cycle and for how long."}, GetRecallMode)
            .Set(SetRecallMode).Choices("None,Min,Ped,Max", GetRecallSelectionList);
    }

    void AddFlows() {
        Add({"AdjFlowRate", "Adjusted Flow Rate (veh/h)", "Movement vehicle volume minus RTOR volume, vehicles per hour"},
            GetAdjFlowRate).Blue();
        Add({"PHF", "Peak Hour Factor", "Peak Hour Factor (0.25 to 1.0)  PHF is fixed at 1 when Analysis Period >= 30 minutes.", "0.00"},
            GetPeakHourFactor).Set(SetPeakHourFactor).Under("AdjFlowRate");
        Add({"GrowthRate", "Growth Factor", "Adjustment for Growth (0.5 to 3.0)", "0.00"}, GetGrowthFactor).Under("AdjFlowRate").Blue();
        Add({"AdjLanes", "Adjusted No of Lanes", "Number of lanes used to perform computation."}, GetAdjNumberOfLanes).Blue();
        Add({"PED", "Pedestrian volume (p/h)", "Conflicting peds for right turn, peds per hour"}, GetPedestrianVolume)
            .Set(SetPedestrianVolume);
        Add({"Bicycle", "Bicycle volume (bicycles/h)", "Conflicting Bicycles for right turn, bicycles per hour"}, GetBicycleVolume)
            .Set(SetBicycleVolume);
        Add({"RTORVolume", "Right Turn on Red Volume (vph)", "Right Turn on Red Volume (vph)"}, GetRTORVolume).Set(SetRTORVolume);
    }

    void AddSaturationFlow() {
        Add({"Ideal", "Ideal Satd. Flow (vphpl)", "Ideal Saturated Flow,  unadjusted (1000 to 2500 vphpl)"}, GetIdealSatdFlow)
            .Set(SetIdealSatdFlow).Blue();
        Add({"HV", "Percent Heavy Vehicles (%)", "Percentage truck, busses, etc (0% to 100%)"}, GetPercHeavyVeh)
            .Set(SetPercHeavyVeh).Under("Ideal");
        Add({"LaneUtil", "Lane Utilization Adj.Factor", "Lane Utilization Factor for multi-lane approaches (0.20 to 1.00)", "0.00"},
            GetLaneUtilAdjFactor).Under("Ideal").Blue();
        Add(metric ? Caption{"Width", "Lane Width (m)", "Average lane width (2.4 m to 4.8 m)", "0.0"}
                   : Caption{"Width", "Lane Width (ft)", "Average lane width (8 ft to 16 ft)", "0"},
            GetLaneWidth).Set(SetLaneWidth).Under("Ideal");
        Add({"Park", "Parking present?", "Is there an adjacent parking lane?"}, GetParkingPresent).Set(SetParkingPresent).Under("Ideal");
        Add({"NumPark", "Parking Maneuvers (#/hr)", "Number of on street parking maneuvers per hour"}, GetParkingManeuvers)
            .Set(SetParkingManeuvers).Under("Ideal");
        Add({"Bus", "Bus Stopping Rate, (#/hr)", "Bus Blockages - Number of busses stopping per hour (0 to 100)"}, GetBusStoppingRate)
            .Set(SetBusStoppingRate).Under("Ideal");
    }

    void AddConditions() {
        Add({"WorkZone", "Work zone on approach?", "Description undefined."}, GetWorkZoneOnApproach).Set(SetWorkZoneOnApproach);
        Add({"TotalApproachLaneWidth", "Total Approach Width", "Description undefined", metric ? "0.0" : "0"}, GetTotalApproachLaneWidth)
            .Set(SetTotalApproachLaneWidth).RedWhen(WorkZoneIsNarrower);
        Add({"WorkLanesLanesOpen", "Lanes open during work zone", "Description undefined"}, GetLanesOpenDuringWorkZone)
            .Set(SetLanesOpenDuringWorkZone).Choices("", OpenLanesList).Blue()
            .RedWhen([](Group group) { return IsOverridden(group.mHCM6thNumberOfLanesOpenDuringWorkZone); });
        Add({"HCMPlatoonRatio", "HCM Platoon Ratio", "HCM Platoon Ratio, 0 (poor progression) to 2 (exceptional progression)", "0.00"},
            GetHCMPlatoonRatio).Set(SetHCMPlatoonRatio).Blue().RedWhen([](Group group) { return group.mHCM6thFlagDidUserChangeValue != 0; });
        Add({"UpstreamFilteringFactor", "HCM Upstream Filtering Factor", "HCM Upstream Filtering Factor", "0.00"},
            GetHCMUpstreamFilteringFactor).Blue();
        Add({"InitialQueue", "Initial Queue (veh)", "Initial number of vehicles in the queue"}, GetInitialQueue).Set(SetInitialQueue);
        Add({"HCM6thUnsigDelayChooseToInclude", "Include Unsignalized Delay?", "Include Unsignalized Delay?"}, GetUnsigDelayChooseToInclude)
            .Set(SetUnsigDelayChooseToInclude);
        Add({"HCMUnsigMovementDelay", "Unsig. Movement Delay (s/veh)", "Delay of the movement where no signal controls it, in seconds per vehicle.", "0.00"},
            GetUnsignalizedMovementDelay).Set(SetUnsignalizedMovementDelay);
        Add({"Channelized", "Right Turn Channelized", "Type of right turn channelization"}, GetRightTurnChannelized);
    }

    void AddResults() {
        Add({"HCMCapacity", "HCM 6th Capacity (veh/h)", "HCM 6th capacity, vehicles per hour"}, GetHCM6thCapacity).Blue();
        Add({"VolumeToCapacity", "HCM Volume/Capacity", "HCM volume to capacity ratio", "0.000"}, GetHCMVolumeByCapacity).Blue();
        Add({"HCMDelay", "HCM Lane Group Delay(s/veh)", "HCM average delay per vehicle for movement.", "0.0"}, GetHCMLaneGroupDelay).Blue();
        Add({"HCMLOS", "HCM Lane Group LOS", "HCM Level Of Service for movement."}, GetHCMLaneGroupLOS).Blue();
        Add({"HCMAppDelay", "HCM Approach Delay (s/veh)", "HCM average delay per vehicle for approach.", "0.0"}, GetHCMApproachDelay).Blue();
        Add({"HCMAppLOS", "HCM Approach LOS", "HCM Level Of Service for approach."}, GetHCMApproachLOS).Blue();
    }
    // clang-format on

private:
    template <typename Value> Parameter Add(const Caption& caption, Getter<Value> get) {
        return {model, columns.emplace_back(), caption, get};
    }

    TviewModelHCM6th& model;
    std::vector<TGridColumn>& columns;
    const bool metric;
};

} // namespace

void TviewModelHCM6th::DoBuildGridColumns() {
    constexpr int kLabelTop = 27;
    const auto DrawCellFieldLabel = [this](const TGridRow& row, QPainter& canvas,
                                           const QRect& place) {
        Main.DoCopyPic(place, canvas, row.fPicIndex, true, QPainter::CompositionMode_SourceOver);
        DrawCellText(canvas, place.adjusted(0, kLabelTop, 0, 0), Qt::AlignHCenter, row.fLabel);
    };
    fGridController.fColumnList = {{.fName = "Label",
                                    .fLabel = "HCM 6th Settings",
                                    .fTip = "HCM 6th Settings",
                                    .fClass = tStringColumn{},
                                    .fIsReadOnly = true,
                                    .fIsHeader = true,
                                    .fColumnHeight = kHeaderHeight,
                                    .OnDrawCell = DrawCellFieldLabel}};
    ParameterList list(*this, fNetwork->mIsMetric);
    list.AddLanesAndPhases();
    list.AddTiming();
    list.AddFlows();
    list.AddSaturationFlow();
    list.AddConditions();
    list.AddResults();
}

#include "HcmSignalFields.h"
#include "controllerHCM6th.h"
#include "LanesAndSharing.h"
#include "NumberTexts.h"
#include "PhaseLists.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "ResultRow.h"
#include "SignalMovement.h"
#include "TimingRules.h"
#include "UsUnits.h"
#include "WorkZone.h"

namespace hcm6th {
namespace {

using Group = const TCLaneGroup&;

template <typename Value> std::optional<Value> If(bool exists, Value value) {
    return exists ? std::optional(value) : std::nullopt;
}

bool HasLanes(Group group) {
    return group.mLaneGroupLanesNumber > 0;
}
bool HasLostTime(Group group) {
    return HasLanes(group) && group.mLaneGroupDirection != LN_U_TURN;
}
bool IsRightTurn(Group group) {
    return group.mLaneGroupDirection >= LN_RIGHT_TURN;
}
bool IsPrime(Group group) {
    return group.mLaneGroupDirection == group.LaneGroupApproach().FindPrimeDirection();
}
bool HasWorkZone(Group group) {
    return group.LaneGroupApproach().mHCM6thWorkZonePresentOnIntersectionApproach;
}
double FeetPerUnit(Group group) {
    return group.LaneGroupNet().mIsMetric ? us_units::kFeetPerMetre : 1;
}

// What an entry may be, and how many decimals the network keeps of it. Without an entry the
// network's default counts, as it is stored.
struct Range {
    double lowest, highest;
    int decimals = 0;

    int Stored(Real value, int usual = 0) const {
        return value ? Scaled(std::clamp(*value, lowest, highest), decimals) : usual;
    }
};

const TCNetwork& Defaults(Group group) {
    return group.LaneGroupNet();
}

Refusal Store(TCLaneGroup& group, eLGItem item, int value) {
    const NodeEdit edit(group.GetNode(), dirVol);
    group.SetData(value, item);
    return {};
}

// ---- its phase ----

TSPhase* PhaseOf(Group group) {
    return static_cast<TSPhase*>(THCM6thController::GetPhaseObject(&group));
}

Real Seconds(Group group, int16_t PhaseBlock::*time) {
    return PhaseOf(group) ? Real(PhaseOf(group)->*time / 10.0) : std::nullopt;
}

Real PedestrianSeconds(Group group, int16_t PhaseBlock::*time) {
    return PhaseOf(group) && PhaseOf(group)->mIsPedestrianPhase ? Seconds(group, time)
                                                                : std::nullopt;
}

Refusal Store(TCLaneGroup& group, ePhItem item, int value) {
    TSPhase* phase = PhaseOf(group);
    if (!phase) return {};
    const NodeEdit edit(group.GetNode(), dirTiming);
    phase->SetPhaseData(value, item);
    return {};
}

Text PhaseList(Group group, SIM_ProtPermPhaseType use) {
    return If(group.LaneGroupApproach().IsPhaseable(group.mLaneGroupDirection),
              PhaseListToStr(group.mControlPhaseIds[use].ids.items, " "));
}

Refusal StorePhaseList(TCLaneGroup& group, SIM_ProtPermPhaseType use, const Text& list) {
    SIM_ControlPhaseIds phases = group.mControlPhaseIds;
    if (!ReadPhaseList(list.value_or(""), phases[use].ids.items)) return {};
    const NodeEdit edit(group.GetNode(), dirTiming);
    group.SetPhases(phases[SIM_PROTECTED], phases[SIM_PERMITTED], group.mIsFlashingYellowArrow);
    return {};
}

// ---- its results ----

template <typename Read>
auto Result(Group group, Read read)
    -> std::optional<std::invoke_result_t<Read, const SignalMovement&>> {
    const std::optional<SignalMovement> movement = SignalMovement::Of<Hcm6th>(group);
    if (!movement) return std::nullopt;
    return std::invoke(read, *movement);
}

} // namespace

// ---- lanes and traffic ----

Whole GetLanesAndSharing(Group group) {
    return LanesAndSharingOf(group.LaneGroupApproach(), group.mLaneGroupDirection);
}
Refusal SetLanesAndSharing(TCLaneGroup& group, int index) {
    ::SetLanesAndSharing(group.LaneGroupApproach(), group.mLaneGroupDirection, index);
    return {};
}

Whole GetVolume(Group group) {
    return group.mLaneGroupVolume;
}
Refusal SetVolume(TCLaneGroup& group, Whole value) {
    constexpr int kMost = 20000; // as in the other sheets
    return value.value_or(0) < 0 ? "Volume cannot be less than 0"
                                 : Store(group, itVolume, std::min(value.value_or(0), kMost));
}

Whole GetFutureVolume(Group group) {
    return GetTIAFutureVolume(&group);
}

Real GetPeakHourFactor(Group group) {
    return group.GetPeakHourFactor() / 100.0;
}
Refusal SetPeakHourFactor(TCLaneGroup& group, Real value) {
    return Store(group, itPhf,
                 Range{0.25, 1, 2}.Stored(value, Defaults(group).mDefaultPeakHourFactor));
}

Real GetGrowthFactor(Group group) {
    return group.growthFactor / 100.0;
}

Whole GetPedestrianVolume(Group group) {
    return If<int>(IsRightTurn(group), group.mLaneGroupConflictPeds);
}
Refusal SetPedestrianVolume(TCLaneGroup& group, Whole value) {
    return Store(group, itPeds, Range{0, 3000}.Stored(value, Defaults(group).DefPeds));
}

Whole GetBicycleVolume(Group group) {
    return If<int>(IsRightTurn(group), group.mLGConflictingBicycles);
}
Refusal SetBicycleVolume(TCLaneGroup& group, Whole value) {
    return Store(group, itBikes, Range{0, 1700}.Stored(value));
}

Whole GetRTORVolume(Group group) {
    return If(THCM6thController::IsLaneGroupRightMost(group.LaneGroupApproach(), &group),
              OverridableValue(group.mHCM6thRTORVolume));
}
Refusal SetRTORVolume(TCLaneGroup& group, Whole value) {
    if (group.mLaneGroupDirection != group.LaneGroupApproach().FindRightestDirection())
        return "Right turn on red volume can only be set for right most movement.";
    return Store(group, itHCM6thRTORVolume,
                 std::min<int>(Range{0, 10000}.Stored(value), GetTIAFutureVolume(&group)));
}

Whole GetInitialQueue(Group group) {
    return If(HasLanes(group), group.mInitialQueue);
}
Refusal SetInitialQueue(TCLaneGroup& group, Whole value) {
    // the item keeps three digits
    return Store(group, itInitialQueue, Range{0, 999}.Stored(value));
}

Real GetHCMPlatoonRatio(Group group) {
    return Result(group, &SignalMovement::PlatoonRatio).value_or(100) / 100.0;
}
Refusal SetHCMPlatoonRatio(TCLaneGroup& group, Real value) {
    const NodeEdit edit(group.GetNode(), dirTiming);
    group.mHCM6thFlagDidUserChangeValue = value.has_value();
    group.SetData(Range{0, 2, 2}.Stored(value, kBackToComputed), itHCM6thPlatoonRatio);
    return {};
}

Real GetHCMUpstreamFilteringFactor(Group group) {
    return SIM_HCM6th::UpstreamFilteringFactor(group.GetNode(), group.mLaneGroupApproachId);
}

// ---- phasing ----

Text GetTurnType(Group group) {
    constexpr int kProhibited = 6;
    return If<std::string>(TurnTypeOf(group) != kProhibited,
                           TCSignal::TurnTypeName(TurnTypeOf(group)));
}
Refusal SetTurnType(TCLaneGroup& group, std::string name) {
    const NodeEdit edit(group.GetNode(), dirTiming);
    AsSignal(&group.GetNode())
        ->SetLaneGroupTurnType(group.mLaneGroupApproachId, group.mLaneGroupDirection, name);
    return {};
}

Text GetProtectedPhase(Group group) {
    return PhaseList(group, SIM_PROTECTED);
}
Refusal SetProtectedPhase(TCLaneGroup& group, Text phases) {
    return StorePhaseList(group, SIM_PROTECTED, phases);
}

Text GetPermittedPhase(Group group) {
    return PhaseList(group, SIM_PERMITTED);
}
Refusal SetPermittedPhase(TCLaneGroup& group, Text phases) {
    return StorePhaseList(group, SIM_PERMITTED, phases);
}

Flag GetLaggingPhase(Group group) {
    return PhaseOf(group) ? Flag(group.GetNode().Plan()->GetLagging(PhaseOf(group)->mPhaseId))
                          : std::nullopt;
}
Refusal SetLaggingPhase(TCLaneGroup& group, bool lagging) {
    return Store(group, itLagging, lagging);
}

Text GetOpposingRightTurnLaneInfluence(Group group) {
    const Text type = GetTurnType(group);
    return If<std::string>(group.mLaneGroupDirection < LN_THRU && type && type != "Prot" &&
                               type != "Split",
                           group.mHCM6thRightTurnLaneInfluence ? "Yes" : "No");
}
Refusal SetOpposingRightTurnLaneInfluence(TCLaneGroup& group, std::string answer) {
    return Store(group, itHCM6thRightTurnInfluence, answer == "No");
}

// ---- timing ----

Real GetPassageTime(Group group) {
    return Seconds(group, &PhaseBlock::mVehicleExtension10);
}
Refusal SetPassageTime(TCLaneGroup& group, Real value) {
    return Store(group, itMaxExt10,
                 Range{0.2, 8, 1}.Stored(value, Defaults(group).DefaultMaxExt10));
}

Real GetMinimumGreen(Group group) {
    return Seconds(group, &PhaseBlock::mPhaseMinGreen);
}
Refusal SetMinimumGreen(TCLaneGroup& group, Real value) {
    constexpr Range kGreen{2, 840, 1};
    if (value && *value < kGreen.lowest) return "Min green cannot be less than 2 seconds.";
    return Store(group, itMinGreen, kGreen.Stored(value, Defaults(group).mingreen));
}

Real GetMaximumSplit(Group group) {
    return Seconds(group, &PhaseBlock::maxSplit);
}
Refusal SetMaximumSplit(TCLaneGroup& group, Real value) {
    const TSPhase* phase = PhaseOf(group);
    if (!phase) return {};
    const int DefaultMaximumSplit = std::max<int>(phase->minSplit, SplitFloor(*phase));
    return Store(group, itmaxSplit, Range{3, 3000, 1}.Stored(value, DefaultMaximumSplit));
}

Real GetMaximumGreen(Group group) {
    const TSPhase* phase = PhaseOf(group);
    return phase ? Real((phase->maxSplit - phase->PhaseYelPlusRedTime()) / 10.0) : std::nullopt;
}

Real GetYellowTime(Group group) {
    return Seconds(group, &PhaseBlock::mPhaseYellowTime);
}
// What the analysis doesn't support would close its own screen.
Refusal SetYellowTime(TCLaneGroup& group, Real value) {
    constexpr Range kYellow{3, 6, 1};
    if (value && *value > kYellow.highest) return "Yellow time cannot be more than 6 seconds.";
    return Store(group, ityellowTime, kYellow.Stored(value, Defaults(group).yellowTime));
}

Real GetAllRedTime(Group group) {
    return Seconds(group, &PhaseBlock::mPhaseAllRedtime);
}
Refusal SetAllRedTime(TCLaneGroup& group, Real value) {
    constexpr Range kAllRed{0, 6, 1};
    if (value && *value > kAllRed.highest) return "All red time cannot be more than 6 seconds.";
    return Store(group, itAllRedTime, kAllRed.Stored(value, Defaults(group).allRedTime));
}

Real GetWalkTime(Group group) {
    return PedestrianSeconds(group, &PhaseBlock::mWalkTime);
}
Refusal SetWalkTime(TCLaneGroup& group, Real value) {
    return Store(group, itWalkTime, Range{0, 90, 1}.Stored(value, Defaults(group).DefaultWalk));
}

Real GetFlashDontWalk(Group group) {
    return PedestrianSeconds(group, &PhaseBlock::mFlashDontWalkTime);
}
Refusal SetFlashDontWalk(TCLaneGroup& group, Real value) {
    return Store(group, itDontWalkTime,
                 Range{0, 90, 1}.Stored(value, Defaults(group).DefaultDontWalk));
}

Real GetWalkPedClear(Group group) {
    if (!GetWalkTime(group) || !GetPhasePedGreen(group)) return std::nullopt;
    return (PhaseOf(group)->mWalkTime + PhaseOf(group)->mFlashDontWalkTime) / 10.0;
}

Real GetPhasePedGreen(Group group) {
    return Result(group,
                  [](const SignalMovement& movement) { return movement.PedestrianGreen() / 10.0; });
}

Text GetRecallMode(Group group) {
    return PhaseOf(group) ? Text(RecallText(*group.GetNode().Plan(), PhaseOf(group)->mPhaseId))
                          : std::nullopt;
}
Refusal SetRecallMode(TCLaneGroup& group, std::string name) {
    return RecallByName(name) ? Store(group, itRecall, *RecallByName(name)) : "";
}

Real GetLostTimeAdjust(Group group) {
    return If(HasLostTime(group), group.mLostTimeAdjust / 10.0);
}
Refusal SetLostTimeAdjust(TCLaneGroup& group, Real value) {
    return Store(group, itLostAdjust,
                 Range{-5, 3, 1}.Stored(value, Defaults(group).defLostTimeAdjust));
}

Real GetStartupLostTime(Group group) {
    return If(HasLostTime(group), (group.mStartUpLostTimeDiff + kUsualStartUpLoss) / 10.0);
}

Real GetExtensionOfEffectiveGreenTime(Group group) {
    return If(HasLostTime(group), group.GetExtEffGreenTimes() / 10.0);
}

// ---- saturation flow ----

Whole GetIdealSatdFlow(Group group) {
    return group.mIdealFlow;
}
Refusal SetIdealSatdFlow(TCLaneGroup& group, Whole value) {
    return Store(group, itIdealFlow, Range{1000, 2500}.Stored(value, kBackToComputed));
}

Whole GetPercHeavyVeh(Group group) {
    return If(HasLanes(group), group.mHeavyVehicles);
}
Refusal SetPercHeavyVeh(TCLaneGroup& group, Whole value) {
    return Store(group, itHeavyVehicles, Range{0, 100}.Stored(value, Defaults(group).DefHV));
}

Real GetLaneUtilAdjFactor(Group group) {
    return If(group.mLaneGroupLanesNumber > 1, OverridableValue(group.mLaneUtilFactorOv) / 100.0);
}

Real GetLaneWidth(Group group) {
    return group.mLaneWidth / (group.LaneGroupNet().mIsMetric ? 10.0 : 1.0);
}
Refusal SetLaneWidth(TCLaneGroup& group, Real value) {
    const TCNetwork& net = group.LaneGroupNet();
    return Store(group, itLaneWidth,
                 (net.mIsMetric ? Range{2.4, 4.8, 1} : Range{8, 16}).Stored(value, net.DefWidth));
}

Flag GetParkingPresent(Group group) {
    return group.mIsParking == 1;
}
Refusal SetParkingPresent(TCLaneGroup& group, bool present) {
    return Store(group, itIsParking, present);
}

Whole GetParkingManeuvers(Group group) {
    return If<int>(group.mIsParking, group.mParkingNumber);
}
Refusal SetParkingManeuvers(TCLaneGroup& group, Whole value) {
    return Store(group, itNumParking, Range{0, 100}.Stored(value));
}

Whole GetBusStoppingRate(Group group) {
    return group.mBusStops;
}
Refusal SetBusStoppingRate(TCLaneGroup& group, Whole value) {
    return Store(group, itBusStops, Range{0, 100}.Stored(value));
}

// ---- work zones ----

static void DoInitWorkZoneLanesOpen(const TCApproach& approach) {
    for (const int movement : {LN_LEFT_TURN_2, LN_LEFT_TURN, LN_THRU})
        if (TCLaneGroup* group = approach.GetLaneGroup(movement);
            group && !IsOverridden(group->mHCM6thNumberOfLanesOpenDuringWorkZone))
            group->mHCM6thNumberOfLanesOpenDuringWorkZone =
                OverridableRaw(GetAdjNumberOfLanes(*group).value_or(0));
}

Flag GetWorkZoneOnApproach(Group group) {
    return If(IsPrime(group), HasWorkZone(group));
}
Refusal SetWorkZoneOnApproach(TCLaneGroup& group, bool present) {
    const NodeEdit edit(group.GetNode(), dirVol);
    group.LaneGroupApproach().mHCM6thWorkZonePresentOnIntersectionApproach = present;
    if (present) DoInitWorkZoneLanesOpen(group.LaneGroupApproach());
    return {};
}

Real GetTotalApproachLaneWidth(Group group) {
    return If(IsPrime(group) && HasWorkZone(group),
              WorkZoneWidth(group.LaneGroupApproach()) / FeetPerUnit(group));
}
Refusal SetTotalApproachLaneWidth(TCLaneGroup& group, Real value) {
    constexpr double kRoundingSlack = 0.001;
    TCApproach& approach = group.LaneGroupApproach();
    const Real feet = value ? Real(std::max(*value, 0.0) * FeetPerUnit(group)) : std::nullopt;
    if (feet > PresentApproachWidth(approach) + kRoundingSlack)
        return "Total workzone approach width cannot exceed present approach width.";
    SetWorkZoneWidth(approach, feet);
    return {};
}

Whole GetLanesOpenDuringWorkZone(Group group) {
    return If(HasWorkZone(group) && HasLanes(group) && !IsRightTurn(group),
              LanesOpenDuringWorkZone(group));
}
Refusal SetLanesOpenDuringWorkZone(TCLaneGroup& group, Whole value) {
    constexpr int kMostLanes = 4;
    const int lanes = group.mLaneGroupLanesNumber;
    if (value && (*value < 0 || *value > kMostLanes))
        return "Lanes open during work zone must be between 0 and 4.";
    if (value && *value > lanes)
        return "There are only " + IntToAnsiStr(lanes) + " lanes available in this lane group.";
    const NodeEdit edit(group.GetNode(), dirVol);
    group.mHCM6thNumberOfLanesOpenDuringWorkZone =
        value ? MakeOverridden(*value) : OverridableRaw(lanes);
    return {};
}

// ---- right turns round an island ----

Flag GetUnsigDelayChooseToInclude(Group group) {
    return If(group.IsUnsigVolumeApplicable(), group.mHCM6thUnsigDelayChooseToInclude != 0);
}
Refusal SetUnsigDelayChooseToInclude(TCLaneGroup& group, Flag include) {
    const NodeEdit edit(group.GetNode(), dirVol);
    group.mHCM6thUnsigDelayChooseToInclude = include.value_or(false);
    return {};
}

Real GetUnsignalizedMovementDelay(Group group) {
    return If(GetUnsigDelayChooseToInclude(group).value_or(false),
              group.mHCM6thIntUnsigDelayN / 100.0);
}
Refusal SetUnsignalizedMovementDelay(TCLaneGroup& group, Real value) {
    constexpr Range kDelay{0, 60, 2};
    if (value && (*value < kDelay.lowest || *value > kDelay.highest))
        return "Unsignalized Movement Delay must be between 0 and 60";
    return Store(group, itHCM6thUnSigDelay, kDelay.Stored(value));
}

Text GetRightTurnChannelized(Group group) {
    const TCApproach& approach = group.LaneGroupApproach();
    return If<std::string>(group.mLaneGroupDirection == approach.FindRightestDirection(),
                           RightChannelName(approach));
}

// ---- results ----

Whole GetAdjFlowRate(Group group) {
    return Result(group, &SignalMovement::FlowRate);
}

Whole GetAdjNumberOfLanes(Group group) {
    return Result(group, &SignalMovement::Lanes);
}

Whole GetHCM6thCapacity(Group group) {
    return group.IsUnsigVolumeApplicable() ? std::nullopt
                                           : Result(group, &SignalMovement::Capacity);
}

Real GetHCMVolumeByCapacity(Group group) {
    if (!GetHCM6thCapacity(group)) return std::nullopt;
    return *Result(group, &SignalMovement::VolumeToCapacity) / 1000.0;
}

Real GetHCMLaneGroupDelay(Group group) {
    return Result(group, [&](const SignalMovement& movement) {
        return GetUnsignalizedMovementDelay(group).value_or(Scaled(movement.Delay(), 1) / 10.0);
    });
}

Text GetHCMLaneGroupLOS(Group group) {
    if (GetUnsigDelayChooseToInclude(group) == false) return std::nullopt;
    if (const Real entered = GetUnsignalizedMovementDelay(group))
        return SIM_HCM6th::LOSByDelay(static_cast<float>(*entered));
    return Result(group, &SignalMovement::Level);
}

Real GetHCMApproachDelay(Group group) {
    constexpr double kLongestDelay = 9999.9;
    const auto through = SignalMovement::ThroughOf<Hcm6th>(group.LaneGroupApproach());
    if (!IsPrime(group) || !through) return std::nullopt;
    return std::min<double>(through->ApproachDelay(), kLongestDelay);
}

Text GetHCMApproachLOS(Group group) {
    const Real delay = GetHCMApproachDelay(group);
    return If(IsPrime(group), delay ? SIM_HCM6th::LOSByDelay(static_cast<float>(*delay)) : "N/A");
}

} // namespace hcm6th

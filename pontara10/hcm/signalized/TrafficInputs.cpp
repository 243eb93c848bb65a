#include "TrafficInputs.h"
#include "InUsUnits.h"
#include "PonNodeSUnit.h"
#include "SignalResults.h"
#include "WorkZone.h"

namespace {

template <typename Number> float Single(Number value) {
    return static_cast<float>(value);
}

bool HasLanes(const TCLaneGroup* group) {
    return group && group->mLaneGroupLanesNumber > 0;
}

// The lane group in whose lanes a movement travels, and whose detectors see it there; null for
// none.
const TCLaneGroup* CarrierOf(const ApproachSlots& slots, int movement) {
    const int k = LookupLocalApproachIndex(movement);
    for (const TCLaneGroup* group : {slots.LaneGroupOf(movement), slots.ColumnThruLaneGroups[k],
                                     slots.ColumnLeftLaneGroups[k], slots.ColumnRightLaneGroups[k]})
        if (HasLanes(group)) return group;
    return nullptr;
}

int FlowOf(const TCLaneGroup* group, int16_t LaneGroupBlock::*flow) {
    return group ? group->*flow : 0;
}

// Pedestrians on the crosswalk beside a through movement: its right turn and the left turn from the
// opposite approach meet them.
int PedestriansBeside(const ApproachSlots& slots, int k) {
    const int opposite = GetCorrespondingOppositeLocalApproachIndex(k);
    return std::max(
        FlowOf(slots.ColumnRightLaneGroups[k], &LaneGroupBlock::mLaneGroupConflictPeds),
        FlowOf(slots.ColumnLeftLaneGroups[opposite], &LaneGroupBlock::mLaneGroupConflictPeds));
}

struct Kerb {
    bool isParking = false;
    int manoeuvres = 0, buses = 0; // an hour
};

// What holds up the lane beside the right-hand kerb. Where right turns have none of their own, it
// may have been entered at either movement of that lane.
Kerb RightKerb(const ApproachSlots& slots, int k) {
    const TCLaneGroup *right = slots.ColumnRightLaneGroups[k],
                      *thru = HasLanes(right) ? nullptr : slots.ColumnThruLaneGroups[k];
    Kerb kerb;
    for (const TCLaneGroup* group : {right, thru}) {
        if (!group) continue;
        kerb.buses = std::max<int>(kerb.buses, group->mBusStops);
        if (!group->mIsParking) continue;
        kerb.isParking = true;
        kerb.manoeuvres = std::max<int>(kerb.manoeuvres, group->mParkingNumber);
    }
    return kerb;
}

SIM_StorageType StorageOf(int movement) {
    if (IsRightMovement(movement)) return STORAGE_RIGHT;
    return IsLeftMovement(movement) ? STORAGE_LEFT : STORAGE_THRU;
}

// ---- factors of the saturation flow ----

double LaneWidthFactor(double feet) {
    if (feet < 10) return 0.96;
    return feet <= 12.9 ? 1.0 : 1.04;
}

double HeavyVehicleAndGradeFactor(double percentHeavy, double grade) {
    const double percent = grade < 0 ? 100 - 0.79 * percentHeavy - 2.07 * grade
                                     : 100 - 0.78 * percentHeavy - 0.31 * grade * grade;
    return std::max(percent, 0.0) / 100;
}

double WorkZoneFactor(const TCApproach& approach, SignalCaller caller) {
    double width = WorkZoneWidth(approach);
    if (!approach.mHCM6thWorkZonePresentOnIntersectionApproach || !(width > 0)) return 1;
    if (caller.IsModel()) width = std::nearbyint(width); // whole feet
    int closedLanes = 0;
    for (const int direction : {LN_LEFT_TURN_2, LN_LEFT_TURN, LN_THRU})
        if (const TCLaneGroup* group = approach.GetLaneGroup(direction))
            closedLanes += group->mLaneGroupLanesNumber - LanesOpenDuringWorkZone(*group);
    constexpr double kWorkZone = 0.858;
    return kWorkZone /
           std::max((1 + 0.0402 * closedLanes) * (1 - 0.0057 * (width - 12)), kWorkZone);
}

// A turn round an island does not wait for the signal. Its delay is the user's, and counts only if
// they say so.
void TakeOutUnsignalised(T_HCM6th_SIGNAL_IN& in, int movement, const TCLaneGroup& group) {
    in.IntUnsigDelayN[1][movement] = Single(group.mHCM6thIntUnsigDelayN / 100.0);
    if (!group.IsUnsigVolumeApplicable()) return;
    const float volume = std::exchange(in.IntVolumeN[1][movement], 0.0F);
    in.IntUnsigVolumeN[1][movement] = group.mHCM6thUnsigDelayChooseToInclude ? volume : 0;
}

} // namespace

template <class E>
double TrafficCharacteristics<E>::GetSatFlow(const TCLaneGroup& group, const TCLaneGroup& carrier,
                                             SignalCaller caller) {
    const TCNetwork& net = group.LaneGroupNet();
    const TCApproach& approach = group.LaneGroupApproach();
    const double flow = (net.mUseBaseSatFlowRate ? net.mBaseSaturationFlowRate : group.mIdealFlow) *
                        LaneWidthFactor(LengthInFeet(net, group.mLaneWidth));
    if constexpr (E::is6th) {
        return flow * HeavyVehicleAndGradeFactor(carrier.mHeavyVehicles, approach.mGrade) *
               (approach.Node().bCBD ? 0.9 : 1.0) * WorkZoneFactor(approach, caller);
    } else {
        // of all the traffic in its lanes; the factor counts each as two cars
        const double percentInLanes = 100 / carrier.mHeavyVehFactor - 100;
        return flow * net.HeavyVehAdjustmentFactor(percentInLanes) * group.mApproachGradeFactor *
               group.mAreaTypeFactor;
    }
}

template <class E>
void TrafficCharacteristics<E>::GetTrafficCharacteristics(const SignalReading<E>& reading) {
    const auto& [node, slots, caller, in] = reading;
    for (const int k : kLocalApproaches) {
        // a leg that only leads away has a crosswalk too
        in.IntPedVolumeN[1][ThruMovement(k)] = Single(PedestriansBeside(slots, k));
        in.IntBikeVolumeN[1][ThruMovement(k)] =
            Single(FlowOf(slots.ColumnRightLaneGroups[k], &LaneGroupBlock::mLGConflictingBicycles));
        const TCApproach* approach = slots.ColumnApproaches[k];
        if (!approach) continue;
        const float platoonRatio = SignalValues::PlatoonRate(node, approach->mApproachId, LN_THRU);
        const float filtering = SignalValues::UpstreamFilteringFactor(node, approach->mApproachId);
        const double speed =
            std::clamp(SpeedInMph(node.GetNodeNet(), approach->mApproachSpeed), 25.0, 55.0);

        for (const int m : {LeftMovement(k), ThruMovement(k), RightMovement(k)}) {
            if (!slots.LaneGroupOf(m)) continue;
            const TCLaneGroup& group = *slots.LaneGroupOf(m);
            const TCLaneGroup* carrier = CarrierOf(slots, m);
            const TCLaneGroup& lane = carrier ? *carrier : group;
            if (IsRightMovement(m))
                in.IntRTORVolumeN[1][m] = Single(OverridableValue(group.*E::fields.rtorVolume));
            if constexpr (E::is6th) TakeOutUnsignalised(in, m, group);
            in.IntPctHeavyVehN[1][m] = carrier ? Single(carrier->mHeavyVehicles) : 0;
            in.IntStartUpLostTimeN[1][m] = Single((lane.mStartUpLostTimeDiff + 20.0) / 10);
            in.IntEndUseN[1][m] = Single(lane.GetExtEffGreenTimes() / 10.0);
            in.IntPlatoonRatioN[1][m] =
                group.*E::fields.didUserChangeValue
                    ? Single(OverridableValue(group.*E::fields.blockageTimeOrPlatoonRatio) / 100.0)
                    : platoonRatio;
            in.IntFilterFactorN[1][m] = filtering;
            in.IntRightLaneInfluenceN[1][m] =
                group.*E::fields.rightTurnInfluence == 1 ? "Yes" : "No";
            in.IntInitialQueN[1][m] = Single(group.mInitialQueue);
            in.IntSpeedLimitN[1][m] = Single(speed);
            in.IntSatFlowN[1][m] = Single(GetSatFlow(group, lane, caller));
            in.IntLaneGroupVolumeUseN[1][m] = "Not used";
            in.IntLaneGroupVolumeN[1][m][2] = in.IntLanesN[1][m] == 1 ? 0 : in.IntVolumeN[1][m];
        }
    }
}

template <class E>
void ApproachCharacteristics<E>::GetApproachCharacteristics(const SignalReading<E>& reading) {
    const auto& [node, slots, caller, in] = reading;
    for (int m = 1; m <= kLastMovement; ++m) {
        const TCLaneGroup* group = slots.LaneGroupOf(m);
        if (!group) continue;
        if (!IsThruMovement(m)) // that is where the engine looks, whichever way round they stand
            in.IntReceivedLanesN[1][ThruMovementInExitOf(m)] = Single(group->mReceivingLanes);
        if (HasLanes(group)) { // these are feet in every network
            const TCApproach& approach = group->LaneGroupApproach();
            const SIM_StorageType type = StorageOf(m);
            const SIM_Overridable bay = (approach.*E::fields.bayLength)[type];
            in.IntBayLengthN[1][m] =
                Single(IsOverridden(bay) ? OverridableValue(bay) : approach.DefaultBayLength(type));
        }
        if (group->mLaneGroupDirection != LN_THRU)
            in.IntParkingPresenceN[1][m] = group->mIsParking ? "Yes" : "No";
        in.IntParkingManeuversN[1][m] = group->mIsParking ? group->mParkingNumber : 0;
        in.IntBusStopRateN[1][m] = group->mBusStops;
        if (const TCLaneGroup* detected = CarrierOf(slots, m)) {
            // The engine takes 1 foot for a detector that gives a pulse, as those do that only
            // call. Without any, too, somebody has to call: it would never serve the movement.
            const double zone =
                LengthInFeet(node.GetNodeNet(), detected->mLeadingDetectorPositionPlusSize);
            in.IntDetectorLengthN[1][m] = Single(std::max(zone, 1.0));
        }
    }
    // The engine asks for the kerb at the right turn, also where nobody turns right.
    for (const int k : kLocalApproaches) {
        const Kerb kerb = RightKerb(slots, k);
        const int right = RightMovement(k);
        in.IntParkingPresenceN[1][right] = kerb.isParking ? "Yes" : "No";
        in.IntParkingManeuversN[1][right] = Single(kerb.manoeuvres);
        in.IntBusStopRateN[1][right] = Single(kerb.buses);
    }
}

template <class E>
void CalibrationParameters<E>::GetCalibrationParameters(const SignalReading<E>& reading) {
    auto& in = reading.parameters;
    const TCNetwork& net = reading.node.GetNodeNet();
    const auto fromMetres = [&](float value) {
        return Single(net.mIsMetric ? value * us_units::kFeetPerMetre : value);
    };

    in.AnalysisTime = Single(net.mAnalysisPeriodMins / 60.0);
    in.SatFlowRate = net.mBaseSaturationFlowRate;
    in.Sneakers = reading.node.mSneakersPerCycleDiff + 2;
    in.PortionPushingButton = reading.node.mPortionPedsPushingButtonDiff + 0.51F;
    in.QueLengthPercent =
        static_cast<decltype(in.QueLengthPercent)>(net.GetQueueLengthPercentile());
    in.LeftTurnEquivalency = net.GetLeftTurnEquivalencyFactor();
    in.RightTurnEquivalency = net.GetRightTurnEquivalencyFactor();
    in.HeavyVehEquivalency = net.GetHeavyVehEquivalencyFactor();
    in.CriticalLeftTurnGap = net.GetCriticalGap();
    in.FollowUpLeftTurnGap_excl = net.GetFollowUpTime();
    if constexpr (!E::is6th) in.FollowUpLeftTurnGap_shrd = kSharedLaneFollowUpTime;
    in.CriticalMergeGap = net.GetCriticalMergeGap();
    in.StoredCarLength = Single(LengthInFeet(net, net.mVehLength));
    in.StoredTruckLength = Single(LengthInFeet(net, net.GetStoredHeavyVehicleLength()));
    in.StopSpeed = Single(SpeedInMph(net, net.GetStopThresholdSpeed()));

    const int iterations =
        E::is6th ? net.GetHCM6thIterationNumber() : net.GetHCM2010IterationNumber();
    in.maxIterations = iterations <= 0 ? 35 : std::min(iterations, 100);
    in.DistBetweenStoredVeh = fromMetres(E::is6th ? net.GetHCM6thDistBetweenStoredVeh()
                                                  : net.GetHCM2010DistBetweenStoredVeh());
    in.DecelRate =
        fromMetres(E::is6th ? net.GetHCM6thDecelerationRate() : net.GetHCM2010DecelerationRate());
    in.AccelRate =
        fromMetres(E::is6th ? net.GetHCM6thAccelerationRate() : net.GetHCM2010AccelerationRate());
}

template struct TrafficCharacteristics<Hcm2010>;
template struct TrafficCharacteristics<Hcm6th>;
template struct ApproachCharacteristics<Hcm2010>;
template struct ApproachCharacteristics<Hcm6th>;
template struct CalibrationParameters<Hcm2010>;
template struct CalibrationParameters<Hcm6th>;

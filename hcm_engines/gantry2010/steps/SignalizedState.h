#pragma once
#include "HcmSignalRecord.h"
#include <type_traits>

// How the phase's left turn is served; the record says it in words.
enum class LeftMode : uint8_t { Protected, Permitted, ProtectedPermitted, Split, None, Unknown };
// Whether a left-turn phase runs before or after the opposing through phase.
enum class Sequence : uint8_t { None, Lead, Lag, Unknown };

LeftMode LeftModeOf(std::string_view text);
Sequence SequenceOf(std::string_view text);

// What the steps of the analysis read and write: a working copy of the caller's record, whose one
// live row is reached by the fields' own names, and a few values that the record does not carry.
class SignalizedState {
public:
    explicit SignalizedState(const T_HCM_SIGNAL_IN& input) { LoadInput(input); }
    void LoadInput(const T_HCM_SIGNAL_IN& input);
    SignalizedState(const SignalizedState&) = delete;
    SignalizedState& operator=(const SignalizedState&) = delete;

    T_HCM_SIGNAL_IN record;

#define LIVE_ROW(field)                                                                            \
    std::remove_extent_t<decltype(T_HCM_SIGNAL_IN::field)>& field = record.field[1]
#define SCALAR(field) const decltype(T_HCM_SIGNAL_IN::field)& field = record.field
    SCALAR(MultiPeriod);
    SCALAR(AnalysisTime);
    SCALAR(SatFlowRate);
    SCALAR(Sneakers);
    SCALAR(maxIterations);
    SCALAR(DistBetweenStoredVeh);
    SCALAR(QueLengthPercent);
    SCALAR(LeftTurnEquivalency);
    SCALAR(RightTurnEquivalency);
    SCALAR(CriticalLeftTurnGap);
    SCALAR(FollowUpLeftTurnGap_excl);
    SCALAR(StoredCarLength);
    SCALAR(StoredTruckLength);
    SCALAR(PortionPushingButton);
    SCALAR(DecelRate);
    SCALAR(AccelRate);
    SCALAR(StopSpeed);
    SCALAR(CriticalMergeGap);
    SCALAR(IsActCoord);
    SCALAR(ActCoordCycleLength);
    SCALAR(RefPhase);
    SCALAR(IsIntersectionGeometryInClockwiseOrientation);

    // phases 1 to 8
    LIVE_ROW(PhaseProtRightN);
    LIVE_ROW(PhasePassTimeN);
    LIVE_ROW(PhaseMaxGreenN);
    LIVE_ROW(PhaseMinGreenN);
    LIVE_ROW(PhaseYellowN);
    LIVE_ROW(PhaseRedClearN);
    LIVE_ROW(PhasePedGreenN);
    LIVE_ROW(PhaseRecall2MaxN);
    LIVE_ROW(PhaseRecall2PedN);
    LIVE_ROW(PhaseRecallOnN);
    LIVE_ROW(PhaseDualEntryN);
    LIVE_ROW(PhaseGapOutN);
    LIVE_ROW(PhaseDallasN);
    LIVE_ROW(PhaseIntergreenN);
    LeftMode PhaseLeftMode[9];
    Sequence PhaseSequence[9];

    // movements 1 to 18
    LIVE_ROW(IntVolumeN);
    LIVE_ROW(IntPctHeavyVehN);
    LIVE_ROW(IntLaneUseFactorN);
    LIVE_ROW(IntStartUpLostTimeN);
    LIVE_ROW(IntEndUseN);
    LIVE_ROW(IntPlatoonRatioN);
    LIVE_ROW(IntFilterFactorN);
    LIVE_ROW(IntPedVolumeN);
    LIVE_ROW(IntBikeVolumeN);
    LIVE_ROW(IntRightLaneInfluenceN);
    LIVE_ROW(IntInitialQueN);
    LIVE_ROW(IntSpeedLimitN);
    LIVE_ROW(IntSatFlowN);
    LIVE_ROW(IntMultiPeriodCountN);
    LIVE_ROW(IntLaneGroupVolumeUseN);
    LIVE_ROW(IntLaneGroupVolumeN);
    LIVE_ROW(IntLanesN);
    LIVE_ROW(IntReceivedLanesN);
    LIVE_ROW(IntBayLengthN);
    LIVE_ROW(IntParkingPresenceN);
    LIVE_ROW(IntParkingManeuversN);
    LIVE_ROW(IntBusStopRateN);
    LIVE_ROW(IntDetectorLengthN);
    LIVE_ROW(IntCapacityN);
    LIVE_ROW(IntPortionOnGreenN);
    LIVE_ROW(IntPedBikeSatFlowAdjN);
    LIVE_ROW(IntParkBusSatFlowAdjN);
    // the caller's, for movements whose factor no lane group computes
    float GivenParkBusFactorN[19];
    LIVE_ROW(IntLaneGradeHVAreaFactorsN);
    LIVE_ROW(IntOriginalVolumeN); // the period's demand, also where a queue lasts
    LIVE_ROW(IntSaturatedCapacityN);

    // approaches 2, 4, 6 and 8
    LIVE_ROW(IntApproachDelay);
    LIVE_ROW(IntApproachVolume);
    float IntApproachStopRate[9] = {}; // stops per vehicle

    // timers 1 to 8
    LIVE_ROW(TimerProtPermWithShared);
    LIVE_ROW(TimerPhaseAssign);
    LIVE_ROW(TimerDuration);
    LIVE_ROW(TimerIntergreen);
    LIVE_ROW(TimerMaxGreen);
    LIVE_ROW(TimerGreenExtension);
    LIVE_ROW(TimerProbOfPhaseCall);
    float CalledCycles[9] = {}; // share of the cycles in which the phase runs
    LIVE_ROW(TimerProbMaxOut);
    LIVE_ROW(TimerPermSatFlow);
    LIVE_ROW(TimerGdiffSatFlow);
    LIVE_ROW(TimerSharedSatFlowS_in);
    LIVE_ROW(TimerSharedSatFlowS_out);
    LIVE_ROW(TimerSharedSatFlowS_in_prot);
    LIVE_ROW(TimerPermEffGreen);
    LIVE_ROW(TimerPermServeTime);
    LIVE_ROW(TimerPermL1_LT);
    LIVE_ROW(TimerPermEU_LT);
    LIVE_ROW(TimerPermQueServeTime);
    LIVE_ROW(TimerTimeToFirstBlk);
    LIVE_ROW(TimerQueServeTimeBeforeBlk);
    LIVE_ROW(TimerPortionLeftsInsideLane);
    LIVE_ROW(TimerPortionRightsOutsideLane);
    LIVE_ROW(TimerMaxAllowHdwy);
    LIVE_ROW(TimerProtRTSatFlow);
    LIVE_ROW(TimerProtRTEffGreen);
    LIVE_ROW(caseNo);

    // lane groups of a timer: 1 left, 2 through, 3 right
    LIVE_ROW(TimerMvmtSatFlow);
    LIVE_ROW(TimerQueServeTime);
    LIVE_ROW(TimerQueClearTime);
    LIVE_ROW(TimerGroupInitialQue);
    LIVE_ROW(TimerGroupFilterFactor);
    LIVE_ROW(TimerGroupCapacity);
    LIVE_ROW(TimerGroupAvailCapacity);
    LIVE_ROW(TimerGroupUniformDelay);
    LIVE_ROW(TimerGroupIncDelay);
    LIVE_ROW(TimerGroupD3Delay);
    LIVE_ROW(TimerGroupSatFlow);
    LIVE_ROW(TimerGroupLanes);
    LIVE_ROW(TimerGroupAssignedLanes);
    LIVE_ROW(TimerGroupVolume);
    LIVE_ROW(TimerGroupUniformQueue);
    LIVE_ROW(TimerGroupIncQueue);
    LIVE_ROW(TimerGroupQ3Queue);
    LIVE_ROW(TimerGroupSaturatedDelay);
    LIVE_ROW(TimerGroupSaturatedQueue);
    LIVE_ROW(TimerGroupSaturatedCapacity);
    LIVE_ROW(TimerGroupFinalQue);
    LIVE_ROW(TimerGroupQueClearTime);
    LIVE_ROW(TimerGroupStorageRatio);
    LIVE_ROW(TimerGroupQueFactor);
    // stops per vehicle: uniform, incremental and initial-queue terms
    float TimerGroupStopRate[9][4] = {};
    float TimerGroupIncStopRate[9][4] = {};
    float TimerGroupQ3StopRate[9][4] = {};

    LIVE_ROW(CycleLength);
#undef LIVE_ROW
#undef SCALAR
};

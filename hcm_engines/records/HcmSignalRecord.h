#pragma once
#include "RecordText.h"
#include <cstddef>
#include <cstdint>

// One signalised intersection as the HCM 2010 engine takes it and gives it back. Foreign programs
// fill it too, so every field keeps its place and width.
//
// [2]   the engine knows row 1 only
// [19]  movements: 1 to 8 left turns (odd) and through movements (even)
//       12, 14, 16, 18 the right turns; 0 is none
// [9]   phases, timers or approaches 1 to 8; timers 1 to 4 are ring 1, 5 to 8 ring 2
// [4]   lane groups of a timer: 1 left, 2 through, 3 right
struct T_HCM_SIGNAL_IN {
    // The intersection
    RecordText AreaType[2];        // "CBD" or "Other"
    RecordText Phase2Direction[2]; // direction of travel, such as "NB"
    int32_t MultiPeriod;           // number of analysis periods, 0 for one
    int32_t PrintOutput;           // carried through

    // Phases, as the controller is set
    RecordText PhaseMovementN[2][9]; // carried through
    RecordText PhaseSequenceN[2][9]; // "Lead" or "Lag" against the opposing through phase
    RecordText PhaseLeftModeN[2][9]; // "Prot.", "Perm.", "Pr/Pm", "Split" or "--"
    int32_t PhaseProtRightN[2][9];   // 1: a right turn runs protected in this phase
    float PhasePassTimeN[2][9];      // s
    float PhaseMaxGreenN[2][9];      // s
    float PhaseMinGreenN[2][9];      // s
    float PhaseYellowN[2][9];        // s
    float PhaseRedClearN[2][9];      // s
    float PhasePedGreenN[2][9];      // walk and clearance, s
    int32_t PhaseRecall2MaxN[2][9];  // 1: recall to maximum
    int32_t PhaseRecall2PedN[2][9];  // 1: pedestrian recall
    int32_t PhaseRecallOnN[2][9];    // 1: minimum recall
    int32_t PhaseDualEntryN[2][9];   // 1: dual entry
    int32_t PhaseGapOutN[2][9];      // 1: simultaneous gap-out
    int32_t PhaseDallasN[2][9];      // 1: Dallas left-turn phasing

    // Timers: what runs in each ring position
    int32_t TimerProtPermWithShared[2][9]; // timer that holds the protected part of a left turn in
                                           // a shared lane
    int32_t TimerPhaseAssign[2][9][4];     // phase, then left, through and right movement

    // Movements: demand
    float IntVolumeN[2][19];      // veh/h
    float IntRTORVolumeN[2][19];  // right turns on red, veh/h
    float IntPctHeavyVehN[2][19]; // percent
    float IntLaneUseFactorN[2][19];
    float IntPeakHourFactorN[2][19];  // not used: demand comes adjusted to the peak
    float IntStartUpLostTimeN[2][19]; // s
    float IntEndUseN[2][19];          // extension of effective green, s
    float IntPlatoonRatioN[2][19];
    float IntFilterFactorN[2][19];            // upstream filtering
    float IntPedVolumeN[2][19];               // conflicting pedestrians, p/h
    float IntBikeVolumeN[2][19];              // conflicting bicycles/h
    RecordText IntRightLaneInfluenceN[2][19]; // "Yes" or "No"
    float IntInitialQueN[2][19];              // vehicles
    float IntSpeedLimitN[2][19];              // mi/h
    float IntSatFlowN[2][19];                 // veh/h/ln
    float IntMultiPeriodCountN[2][5][19];     // vehicles counted in periods 1 to 4
    RecordText IntLaneGroupVolumeUseN[2][19]; // "Yes": the volumes below are given by the user
    float IntLaneGroupVolumeN[2][19][4];      // lanes 1 to 3, veh/h

    // Movements: lanes
    int32_t IntLanesN[2][19];         // 0: the movement shares another one's lanes
    RecordText IntLaneAssignN[2][19]; // carried through
    float IntReceivedLanesN[2][19];
    float IntBayLengthN[2][19];            // ft
    RecordText IntParkingPresenceN[2][19]; // "Yes" or "No"
    float IntParkingManeuversN[2][19];     // per hour
    float IntBusStopRateN[2][19];          // buses/h
    float IntDetectorLengthN[2][19];       // ft

    // Calibration
    float AnalysisTime;         // hours
    float SatFlowRate;          // base rate, veh/h/ln
    float Sneakers;             // vehicles per cycle
    int32_t maxIterations;      // 1 to 100
    float DistBetweenStoredVeh; // ft
    int32_t QueLengthPercent;   // percentile: 85, 90 or 95
    float LeftTurnEquivalency;
    float RightTurnEquivalency;
    float HeavyVehEquivalency;
    float CriticalLeftTurnGap;      // s
    float FollowUpLeftTurnGap_excl; // exclusive lane, s
    float FollowUpLeftTurnGap_shrd; // shared lane, s
    float StoredCarLength;          // ft
    float StoredTruckLength;        // ft
    float PortionPushingButton;     // pedestrians, 0 to 1
    float DecelRate;                // ft/s2
    float AccelRate;                // ft/s2
    float StopSpeed;                // mi/h
    float CriticalMergeGap;         // s

    // Results, which are also the state that a repeated call starts from
    int32_t IterationNbr;
    int32_t H2N[13];                 // carried through
    int32_t C2N[9];                  // carried through
    float PhaseIntergreenN[2][19];   // s; only 0 to 8 are phases
    float IntCapacityN[2][19];       // veh/h
    float IntPortionOnGreenN[2][19]; // arrivals on green, 0 to 1
    float IntApproachDelay[2][9];    // s/veh
    float IntApproachVolume[2][9];   // veh/h
    float IntPedBikeSatFlowAdjN[2][19];
    float IntParkBusSatFlowAdjN[2][19];
    float IntLaneGradeHVAreaFactorsN[2][19]; // input: width, grade, heavy vehicles, area type
    float IntOriginalVolumeN[2][19];         // veh/h
    float IntSaturatedCapacityN[2][19];      // veh/h
    float TimerDuration[2][9];               // s
    float TimerIntergreen[2][9];             // s
    float TimerMaxGreen[2][9];               // s
    float TimerGreenExtension[2][9];         // s
    float TimerProbOfPhaseCall[2][9];
    float TimerProbMaxOut[2][9];
    float TimerPermSatFlow[2][9];
    float TimerGdiffSatFlow[2][9];
    float TimerSharedSatFlowS_in[2][9];
    float TimerSharedSatFlowS_out[2][9];
    float TimerSharedSatFlowS_in_prot[2][9];
    float TimerPermEffGreen[2][9];  // s
    float TimerPermServeTime[2][9]; // unblocked part of the permitted green, s
    float TimerPermL1_LT[2][9];
    float TimerPermEU_LT[2][9];
    float TimerPermQueServeTime[2][9];
    float TimerTimeToFirstBlk[2][9];
    float TimerQueServeTimeBeforeBlk[2][9];
    float TimerPortionLeftsInsideLane[2][9];
    float TimerPortionRightsOutsideLane[2][9];
    float TimerMaxAllowHdwy[2][9]; // s
    float TimerProtRTSatFlow[2][9];
    float TimerProtRTEffGreen[2][9];
    float TimerMvmtSatFlow[2][9][4];
    float TimerQueServeTime[2][9][4];
    float TimerQueClearTime[2][9][4];
    float TimerGroupInitialQue[2][9][4];
    float TimerGroupFilterFactor[2][9][4];
    float TimerGroupCapacity[2][9][4]; // veh/h
    float TimerGroupAvailCapacity[2][9][4];
    float TimerGroupUniformDelay[2][9][4]; // s/veh
    float TimerGroupIncDelay[2][9][4];     // s/veh
    float TimerGroupD3Delay[2][9][4];      // from the initial queue, s/veh
    float TimerGroupSatFlow[2][9][4];
    int32_t TimerGroupLanes[2][9][4];
    RecordText TimerGroupAssignedLanes[2][9][4]; // "L+T+R", "T" and the like
    float TimerGroupVolume[2][9][4];             // veh/h
    float TimerGroupUniformQueue[2][9][4];
    float TimerGroupIncQueue[2][9][4];
    float TimerGroupQ3Queue[2][9][4];
    float TimerGroupSaturatedDelay[2][9][4];
    float TimerGroupSaturatedQueue[2][9][4];
    float TimerGroupSaturatedCapacity[2][9][4];
    float TimerGroupFinalQue[2][9][4];
    float TimerGroupQueClearTime[2][9][4];
    float TimerGroupStorageRatio[2][9][4];
    float TimerGroupQueFactor[2][9][4];
    float caseNo[2][9];   // the left turn's case, such as 1.1 or 4.3
    float CycleLength[2]; // s; the second entry counts

    // Coordination
    int32_t IsActCoord;          // 1: actuated and coordinated
    int32_t ActCoordCycleLength; // s
    int32_t RefPhase[2];         // of ring 1 and ring 2, -1 for none
    int32_t IsIntersectionGeometryInClockwiseOrientation;
};
static_assert(sizeof(T_HCM_SIGNAL_IN) == 43820);
static_assert(offsetof(T_HCM_SIGNAL_IN, Phase2Direction) == 200);
static_assert(offsetof(T_HCM_SIGNAL_IN, MultiPeriod) == 400);
static_assert(offsetof(T_HCM_SIGNAL_IN, PhaseMovementN) == 408);
static_assert(offsetof(T_HCM_SIGNAL_IN, PhaseProtRightN) == 5808);
static_assert(offsetof(T_HCM_SIGNAL_IN, TimerPhaseAssign) == 6816);
static_assert(offsetof(T_HCM_SIGNAL_IN, IntVolumeN) == 7104);
static_assert(offsetof(T_HCM_SIGNAL_IN, IntMultiPeriodCountN) == 13032);
static_assert(offsetof(T_HCM_SIGNAL_IN, IntLanesN) == 18200);
static_assert(offsetof(T_HCM_SIGNAL_IN, AnalysisTime) == 26712);
static_assert(offsetof(T_HCM_SIGNAL_IN, maxIterations) == 26724);
static_assert(offsetof(T_HCM_SIGNAL_IN, IterationNbr) == 26788);
static_assert(offsetof(T_HCM_SIGNAL_IN, PhaseIntergreenN) == 26880);
static_assert(offsetof(T_HCM_SIGNAL_IN, IntApproachDelay) == 27336);
static_assert(offsetof(T_HCM_SIGNAL_IN, TimerDuration) == 28240);
static_assert(offsetof(T_HCM_SIGNAL_IN, TimerGroupAssignedLanes) == 33352);
static_assert(offsetof(T_HCM_SIGNAL_IN, TimerGroupVolume) == 40552);
static_assert(offsetof(T_HCM_SIGNAL_IN, caseNo) == 43720);
static_assert(offsetof(T_HCM_SIGNAL_IN, CycleLength) == 43792);
static_assert(offsetof(T_HCM_SIGNAL_IN, RefPhase) == 43808);

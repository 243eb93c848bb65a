#pragma once
#include "RecordBool.h"
#include "RecordText.h"

// The record of HCM_TwoWayStopControl. The main program fills the list of approaches, the engine
// copies them into the four role slots and leaves its results there. Lengths in feet, flows in
// vehicles per hour, times in seconds, the analysis period in hours, peak-hour and growth factors
// in percent.
//
// Results: -1.0 not computed, -2.0 a volume above its capacity; a level of service never set is a
// space.

#pragma pack(push, 1)

struct HCM6thMovementInformationT {
    CompassName recordName; // compass name and "U", "L2", "L", "T", "R" or "R2"
    std::uint8_t _alignBytes7[3];
    std::int32_t numberOfLanes;
    std::int32_t volume;
    std::int32_t peds; // conflicting pedestrians per hour
    std::uint8_t _alignBytes8[4];
    double peakHourFactor;
    double growthFactor;
    double proportionOfHeavyVehicles; // percent
    std::int32_t sharedCode; // shares lanes with the movement on its left 1, right 2, both 3
    std::int32_t width;
    double storage;
    std::int32_t grade; // percent
    std::int32_t rightChannelized;
    std::int32_t rightRadius;
    std::uint8_t _alignBytes9[4];
    double trafficInSharedLane; // percent
    std::int32_t destinationNode;
    CompassName destinationApproachRecordName;
    std::uint8_t _alignBytes10[7];
    double _flowRate;
    double _conflictingFlowRate;
    double _conflictingFlowRate_stage1;
    double _conflictingFlowRate_stage2;
    double _criticalHeadway; // the user's where the flag behind it is set, else computed; so are
                             // the next three
    RecordBool didUserChangeCriticalHeadway;
    std::uint8_t alignBytesCriticalHeadway[7];
    double _criticalHeadway_stage1;
    RecordBool didUserChangeCriticalHeadwayStage1;
    std::uint8_t alignBytesCriticalHeadwayStage1[7];
    double _criticalHeadway_stage2;
    RecordBool didUserChangeCriticalHeadwayStage2;
    std::uint8_t alignBytesCriticalHeadwayStage2[7];
    double _followUpHeadway;
    RecordBool didUserChangeFollowUpHeadway;
    std::uint8_t alignBytesFollowUpHeadway[7];
    double _potentialCapacity;
    double _potentialCapacity_stage1;
    double _potentialCapacity_stage2;
    double proportionTimeBlockedByPlatoon; // 0 to 1
    double proportionTimeBlockedByPlatoon_stage1;
    double proportionTimeBlockedByPlatoon_stage2;
    RecordBool hasPropTimeBlockedBeenOverWritten;
    RecordBool isAllConflictingVolumeInPlatoon;
    std::uint8_t _alignBytes11[6];
    double _movementCapacity;
    double _movementCapacity_stage1;
    double _movementcapacity_stage2;
    double _movementCapacity_TwoStage;
    double delay_Movement;
    char LOS_Movement;
    std::uint8_t _alignBytes12[7];
    double QueueLength_Movement;
    double volumeToCapacityRatio;
};

struct HCM6thApproachInformationT {
    std::int32_t numberOfLanes;
    std::int32_t numberOfMovements;
    CompassName recordName; // compass name by direction of travel, "NB"
    std::uint8_t _alignBytes3[3];
    std::int32_t signControl; // 0 free, 1 stop, 2 yield
    std::int32_t median;
    std::int32_t pedVolume; // pedestrians per hour that cross this leg
    std::int32_t twoWayLeftTurnLane;
    std::int32_t numberOfVehiclesInMedianStorage;
    RecordBool flagDidUserOverrideNumberOfVehiclesInMedianStorage;
    RecordBool isUpstreamSignalPresent;
    RecordBool isDownstreamSignalPresent;
    std::uint8_t _alignBytes4;
    double lengthOfUpstreamSignalSegment;
    double speedOfUpstreamSignalSegment; // miles per hour
    double cycleLengthOfUpstreamSignal;
    std::int32_t numberOfVehiclesInPlatoon;
    RecordBool doesUpstreamRefPhasePointToNode;
    std::uint8_t _alignBytes5[3];
    double offsetCoordinatedUpstreamPhase;
    RecordBool table_MovementsPresentInLane[10][3]; // left, through, right
    RecordBool table_PrimaryMovementInLane[10][3];
    std::uint8_t _alignBytes6[4];
    double table_ProportionMovementInLane[10][3];
    double controlDelay_approach;
    char levelOfService_approach;
    std::uint8_t _alignBytes7[7];
    HCM6thMovementInformationT movementsAtIntersection[8];
    HCM6thMovementInformationT movementU;
    HCM6thMovementInformationT movementLeft;
    HCM6thMovementInformationT movementThru;
    HCM6thMovementInformationT movementRight;
    double actualCapacity_Lane[10]; // minor approaches only, as the next four
    double delayMinorApproach_Lane[10];
    double queueLength_Lane[10];
    char levelOfService_lane[10];
    std::uint8_t _alignBytes14[6];
    double volumeToCapacityRatio[10];
};

struct HCM6thIntersectionInformationT {
    std::uint8_t _alignBytes1[4];
    double lenghtOfAnalysisPeriod; // hours
    std::int32_t numberOfApproaches;
    std::int32_t nodeType; // 3 is unsignalised
    double vehicleLength;
    double pedSpeed;                  // feet per second
    RecordBool doesMovementExist[18]; // U, L, T, R of both major slots; L, T, R of both minor ones;
                                      // four crosswalks
    RecordBool isUpstreamSignalIncludedInAnalysis;
    std::uint8_t _alignBytes2[5];
    double controlDelay_intersection;
    HCM6thApproachInformationT approachesAtIntersection[10];
    HCM6thApproachInformationT majorApproach1;
    HCM6thApproachInformationT majorApproach2;
    HCM6thApproachInformationT minorApproach1;
    HCM6thApproachInformationT minorApproach2;
};

struct HCM6th_TWSC_IN {
    std::int32_t concernedIntersectionID;
    std::int32_t isIntersectionCompliant; // 0 computed, 2 refused
    RecordText errorMessage;
    HCM6thIntersectionInformationT IntersectionInformation;
};

#pragma pack(pop)

using HCM2010_MovementInformationT = HCM6thMovementInformationT;
using HCM2010_ApproachInformationT = HCM6thApproachInformationT;
using HCM2010_IntersectionInformationT = HCM6thIntersectionInformationT;
using HCM2010_TWSC_IN = HCM6th_TWSC_IN;

static_assert(sizeof(HCM6thMovementInformationT) == 320);
static_assert(sizeof(HCM6thApproachInformationT) == 4576);
static_assert(sizeof(HCM6th_TWSC_IN) == 64240);
static_assert(offsetof(HCM6thMovementInformationT, _flowRate) == 104);
static_assert(offsetof(HCM6thMovementInformationT, _potentialCapacity) == 200);
static_assert(offsetof(HCM6thMovementInformationT, _movementCapacity) == 256);
static_assert(offsetof(HCM6thMovementInformationT, volumeToCapacityRatio) == 312);
static_assert(offsetof(HCM6thApproachInformationT, table_ProportionMovementInLane) == 144);
static_assert(offsetof(HCM6thApproachInformationT, controlDelay_approach) == 384);
static_assert(offsetof(HCM6thApproachInformationT, movementU) == 2960);
static_assert(offsetof(HCM6thApproachInformationT, levelOfService_lane) == 4480);
static_assert(offsetof(HCM6th_TWSC_IN, IntersectionInformation) == 108);
static_assert(offsetof(HCM6thIntersectionInformationT, doesMovementExist) == 36);
static_assert(offsetof(HCM6thIntersectionInformationT, approachesAtIntersection) == 68);
static_assert(offsetof(HCM6thIntersectionInformationT, majorApproach1) == 45936 - 108);
static_assert(offsetof(HCM6thIntersectionInformationT, minorApproach2) == 59664 - 108);

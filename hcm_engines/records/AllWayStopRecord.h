#pragma once
#include "RecordBool.h"
#include "RecordText.h"

// The record of HCM_AllWayStopControl. The main program fills approaches and movements, the engine
// computes in place. Volumes in vehicles per hour, times in seconds, the analysis period in
// minutes, peak-hour factors as 0.92.
//
// The tables of an approach are indexed by direction: the position of a leg in the clockwise list
// that starts with the approach's own leg. 0 is the U-turn, 2 the left turn, 4 through, 6 the right
// turn; odd numbers are diagonal legs.

#pragma pack(push, 1)

struct AWSCMovementRecord {
    CompassName recordName; // compass name and "U", "L2", "L", "T", "R" or "R2"
    std::uint8_t _alignBytes1[3];
    std::int32_t numberOfLanes;
    std::int32_t volume;
    double peakHourFactor;
    double growthFactor;     // percent, 100 is no growth
    std::int32_t sharedCode; // shares lanes with the movement on its left 1, right 2, both 3
    float proportionHeavyVehicles;
    double trafficInSharedLane; // percent
    std::int32_t destinationNode;
    CompassName destinationApproachRecordName; // the leg by which the movement leaves
    std::uint8_t _alignBytes3[7];
};

struct AWSCLaneRecord {
    char reservedText1[5];
    std::uint8_t _alignBytes1[3];
    std::int32_t reservedNumber;
    char reservedText2[5];
    std::uint8_t _alignBytes2[7];
    double laneFlowRate;
    std::int32_t laneVolume;
    std::uint8_t _alignBytes3[4];
    double proportionLeft;
    double proportionRight;
    double proportionThrough;
    double proportionHeavyVehicles; // that of its movements where it is negative
    double previousDepartureHeadway;
    RecordBool headwayConverged;
    std::uint8_t _alignBytes4[7];
    double headwayAdjustment;
    double departureHeadway;
    double degreeOfUtilization;
    double laneCapacity;
    double serviceTime;
    double laneControlDelay;
    char laneLevelOfService; // "N" for a lane without capacity
    std::uint8_t _alignBytes5[7];
    double queueLength95th; // vehicles
};

struct HCM6thApproachInformation {
    std::int32_t numberOfLanes;
    std::int32_t numberOfMovements;
    CompassName recordName; // compass name by direction of travel, "NB"
    std::uint8_t _alignBytes[3];
    std::int32_t signControl; // 0 free, 1 stop, 2 yield
    std::int32_t GeometryGroupCode;
    double controlDelay_approach;
    char levelOfService_approach;
    std::uint8_t _alignBytes3[3];
    std::int32_t numberOfLanes_Opposing;
    std::int32_t numberOfLanes_ConflictingLeft;
    std::int32_t numberOfLanes_ConflictingRight;
    CompassName ApproachRecordName_Opposing; // five spaces when there is none
    CompassName ApproachRecordName_conflictingLeft;
    CompassName ApproachRecordName_conflictingRight;
    RecordBool table_DoMovementsExistAtApproach[8];
    std::uint8_t _alignBytes4;
    std::int32_t table_SharedCode[8];
    std::int32_t table_NumberOfLanes[8];
    double table_PeakHourFactor[8];
    double table_GrowthRate[8];
    double table_TrafficInSharedLane[8];
    RecordBool table_Relationship_Movement_Lane[10][8];
    double table_Volumes_Movement_Lane[10][8];
    RecordBool table_PrimaryMovement_Lane[10][8];
    CompassName sortedApproachesRecordNames[8];
    AWSCMovementRecord movementsAtIntersection[8];
    AWSCLaneRecord lanesAtIntersection[10]; // from the left
};

struct HCM6thIntersectionInformation {
    double threshold; // seconds by which a departure headway may still change when it counts as
                      // converged
    double alpha;
    double lenghtOfAnalysisPeriod; // minutes
    std::int32_t numberOfApproaches;
    std::int32_t nodeType; // 3 is unsignalised
    std::int32_t numberOfItererationsForConvergence;
    std::int32_t capacity; // not computed
    double controlDelay_intersection;
    char levelOfService_intersection;
    std::uint8_t _alignBytes[7];
    HCM6thApproachInformation approachesAtIntersection[10];
};

struct HCM6th_AWSC_IN {
    std::int32_t concernedIntersectionID;
    std::int32_t isIntersectionCompliant; // 0 computed, 1 computed with a warning, 2 refused
    RecordText errorMessage;
    std::uint8_t _alignBytes[4];
    HCM6thIntersectionInformation IntersectionInformation;
};

#pragma pack(pop)

using HCM2010_ApproachInformation = HCM6thApproachInformation;
using HCM2010_IntersectionInformation = HCM6thIntersectionInformation;
using HCM2010_AWSC_IN = HCM6th_AWSC_IN;

static_assert(sizeof(AWSCMovementRecord) == 64);
static_assert(sizeof(AWSCLaneRecord) == 152);
static_assert(sizeof(HCM6thApproachInformation) == 3200);
static_assert(sizeof(HCM6th_AWSC_IN) == 32168);
static_assert(offsetof(AWSCMovementRecord, trafficInSharedLane) == 40);
static_assert(offsetof(AWSCMovementRecord, destinationApproachRecordName) == 52);
static_assert(offsetof(AWSCLaneRecord, previousDepartureHeadway) == 72);
static_assert(offsetof(AWSCLaneRecord, laneLevelOfService) == 136);
static_assert(offsetof(HCM6thApproachInformation, table_DoMovementsExistAtApproach) == 63);
static_assert(offsetof(HCM6thApproachInformation, table_Volumes_Movement_Lane) == 408);
static_assert(offsetof(HCM6thApproachInformation, movementsAtIntersection) == 1168);
static_assert(offsetof(HCM6thApproachInformation, lanesAtIntersection) == 1680);
static_assert(offsetof(HCM6th_AWSC_IN, IntersectionInformation) == 112);
static_assert(offsetof(HCM6thIntersectionInformation, controlDelay_intersection) == 40);
static_assert(offsetof(HCM6thIntersectionInformation, approachesAtIntersection) == 56);

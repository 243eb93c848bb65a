#pragma once
#include "PonNetworkBlock.h"
#include "PonNodeBlocks.h"

// Both editions of the Highway Capacity Manual that the suite follows keep the same values of their
// own in the stored blocks. Code that does the same for both takes the edition and finds its fields
// here.

// A field that may lie unaligned in its block, where no reference to it may be taken: read and
// written by value.
template <typename Block, typename Value> struct PackedField {
    Value (*get)(const Block&);
    void (*set)(Block&, Value);
};

// A headway at a stop sign
struct HeadwayFields {
    PackedField<LaneGroupBlock, double> seconds;
    uint8_t LaneGroupBlock::*byUser;
    eLGItem item;
};

// What the user has agreed to, so that a signal can be analysed
struct ApprovalFields {
    uint8_t NodeBlock::*reducedPedGreen;
    uint8_t NodeBlock::*volumeAdjustments;
    uint8_t NodeBlock::*sharedLaneProtected; // a permitted and protected turn from a shared lane
                                             // counts as protected
    uint8_t NodeBlock::*ignoreUTurns;
    uint8_t NodeBlock::*overlapModification;
    uint8_t ApproachBlock::*thruOnSharedLR;
};

// The network's settings for signals, each stored as the difference from its default
struct SignalSettingFields {
    int16_t NetworkBlock::*iterationsDiff;
    PackedField<NetworkBlock, float> decelerationDiff, accelerationDiff, storedVehicleDistanceDiff;
};

// One of the two crosswalks over a free leg of a two-way stop; "ByUser" marks what a user entered.
struct CrosswalkFields {
    int16_t ApproachBlock::*length;
    uint8_t ApproachBlock::*lengthByUser;
    int16_t ApproachBlock::*lanesCrossed;
    int16_t ApproachBlock::*volumeCrossed;
    int16_t ApproachBlock::*pedestrians;
    uint8_t ApproachBlock::*pedestriansByUser;
    int16_t ApproachBlock::*yieldRate; // percent of the drivers
    uint8_t ApproachBlock::*yieldRateByUser;
    uint8_t ApproachBlock::*platooning;
    uint8_t ApproachBlock::*platooningByUser;
};

struct HcmEdition {
    std::size_t index; // its place in tables of results
    const char* name;
    const char* key; // as the names of its operations have it
    uint8_t ApproachBlock::*medianPresent;
    CrosswalkFields mainCrosswalk;
    CrosswalkFields additionalCrosswalk; // the second stage behind a median
    // Of the node: how its pedestrians walk, and the seconds that they need besides
    float NodeBlock::*walkSpeed;
    uint8_t NodeBlock::*walkSpeedByUser;
    float NodeBlock::*clearanceTime;
    uint8_t NodeBlock::*clearanceTimeByUser;

    // Of a lane group. An item is the setter's name for the field before it.
    HeadwayFields criticalHeadway, criticalHeadwayStage1, criticalHeadwayStage2, followUpHeadway;
    SIM_Overridable LaneGroupBlock::*rtorVolume;
    eLGItem rtorVolumeItem;
    SIM_Overridable LaneGroupBlock::*blockageTimeOrPlatoonRatio;
    eLGItem platoonRatioItem;
    uint8_t LaneGroupBlock::*didUserChangeValue;
    uint8_t LaneGroupBlock::*rightTurnInfluence;
    eLGItem rightTurnInfluenceItem;

    // Of an approach
    IndexedArray<SIM_Overridable, 1, 3> ApproachBlock::*bayLength; // by SIM_StorageType
    SIM_Overridable ApproachBlock::*vehiclesInMedian;
    eAprItem vehiclesInMedianItem;
    int16_t ApproachBlock::*roundaboutCriticalHeadwayLeft;
    eAprItem roundaboutCriticalHeadwayLeftItem;
    int16_t ApproachBlock::*roundaboutCriticalHeadwayRight;
    eAprItem roundaboutCriticalHeadwayRightItem;
    PackedField<ApproachBlock, float> crosswalkWidthInFeet;
    uint8_t ApproachBlock::*crosswalkWidthByUser;

    ApprovalFields approved;
    SignalSettingFields signalSettings;
};

#define PACKED_FIELD(Block, field)                                                                 \
    {                                                                                              \
        [](const Block& block) { return block.field; },                                            \
            [](Block& block, decltype(Block::field) value) { block.field = value; }                \
    }
#define HEADWAY_FIELDS(Edition, Which)                                                             \
    {                                                                                              \
        PACKED_FIELD(LaneGroupBlock, m##Edition##TWSC_##Which),                                    \
            &LaneGroupBlock::m##Edition##TWSC_UserChanged##Which, it##Edition##Which               \
    }
#define CROSSWALK_FIELDS(Edition, Which)                                                           \
    {                                                                                              \
        &ApproachBlock::i##Edition##TWSC##Which##CrossWalkLength,                                  \
            &ApproachBlock::b##Edition##TWSC##Which##CrossWalkLengthUserChanged,                   \
            &ApproachBlock::i##Edition##TWSC##Which##CrosswalkThroughLanesCrossed,                 \
            &ApproachBlock::i##Edition##TWSC##Which##CrosswalkVehicularVolumeCrossed,              \
            &ApproachBlock::i##Edition##TWSC##Which##PedestrianVolume,                             \
            &ApproachBlock::b##Edition##TWSC##Which##PedestrianVolumeUserChanged,                  \
            &ApproachBlock::i##Edition##TWSC##Which##YieldRate,                                    \
            &ApproachBlock::b##Edition##TWSC##Which##YieldRateUserChanged,                         \
            &ApproachBlock::b##Edition##TWSC##Which##PedestrianPlatooning,                         \
            &ApproachBlock::b##Edition##TWSC##Which##PedestrianPlatooningUserChanged               \
    }
// clang-format off
#define HCM_EDITION(Edition, place, text) { \
    .index = place, \
    .name = text, \
    .key = #Edition, \
    .medianPresent = &ApproachBlock::b##Edition##TWSCMedianPresent, \
    .mainCrosswalk = CROSSWALK_FIELDS(Edition, Main), \
    .additionalCrosswalk = CROSSWALK_FIELDS(Edition, Additional), \
    .walkSpeed = &NodeBlock::d##Edition##TWSCPedWalkSpeed, \
    .walkSpeedByUser = &NodeBlock::b##Edition##TWSCPedWalkSpeedUserChanged, \
    .clearanceTime = &NodeBlock::d##Edition##TWSCPedClearanceTime, \
    .clearanceTimeByUser = &NodeBlock::b##Edition##TWSCPedClearanceTimeUserChanged, \
    .criticalHeadway = HEADWAY_FIELDS(Edition, CriticalHeadway), \
    .criticalHeadwayStage1 = HEADWAY_FIELDS(Edition, CriticalHeadwayStage1), \
    .criticalHeadwayStage2 = HEADWAY_FIELDS(Edition, CriticalHeadwayStage2), \
    .followUpHeadway = HEADWAY_FIELDS(Edition, FollowUpHeadway), \
    .rtorVolume = &LaneGroupBlock::m##Edition##RTORVolume, \
    .rtorVolumeItem = it##Edition##RTORVolume, \
    .blockageTimeOrPlatoonRatio = &LaneGroupBlock::m##Edition##BlockageTimeOrPlatoonRatio, \
    .platoonRatioItem = it##Edition##PlatoonRatio, \
    .didUserChangeValue = &LaneGroupBlock::m##Edition##FlagDidUserChangeValue, \
    .rightTurnInfluence = &LaneGroupBlock::m##Edition##RightTurnLaneInfluence, \
    .rightTurnInfluenceItem = it##Edition##RightTurnInfluence, \
    .bayLength = &ApproachBlock::m##Edition##BaySegmentLength, \
    .vehiclesInMedian = &ApproachBlock::m##Edition##NumberOfVehiclesInMedianStorage, \
    .vehiclesInMedianItem = it##Edition##NumberVehiclesInMedianStorage, \
    .roundaboutCriticalHeadwayLeft = &ApproachBlock::m##Edition##RoundaboutCriticalHeadwayLeft, \
    .roundaboutCriticalHeadwayLeftItem = it##Edition##RoundaboutCriticalHeadwayLeft, \
    .roundaboutCriticalHeadwayRight = &ApproachBlock::m##Edition##RoundaboutCriticalHeadwayRight, \
    .roundaboutCriticalHeadwayRightItem = it##Edition##RoundaboutCriticalHeadwayRight, \
    .crosswalkWidthInFeet = PACKED_FIELD(ApproachBlock, m##Edition##CrosswalkWidthInFeet), \
    .crosswalkWidthByUser = &ApproachBlock::m##Edition##CrosswalkWidthChangedByUser, \
    .approved = {&NodeBlock::m##Edition##_flagUserApprovedReducingPedGreenToBeLessThanMaxGreen, \
                 &NodeBlock::m##Edition##TurningMovementVolumeAdjustmentsApprovedByUser, \
                 &NodeBlock::m##Edition##PermittedProtectedFromSharedLaneConvertedToProtected, \
                 &NodeBlock::m##Edition##UserApproavedIgnoreUTurns, \
                 &NodeBlock::m##Edition##UserApprovedOverlapModification, \
                 &ApproachBlock::m##Edition##FlagUserApprovedThruOnSharedLR}, \
    .signalSettings = {&NetworkBlock::m##Edition##IterationNumberDiff, \
                       PACKED_FIELD(NetworkBlock, m##Edition##DecelerationRateDiff), \
                       PACKED_FIELD(NetworkBlock, m##Edition##AccelerationRateDiff), \
                       PACKED_FIELD(NetworkBlock, m##Edition##DistBetweenStoredVehDiff)}, \
}
// clang-format on
inline constexpr HcmEdition kHcm2010 = HCM_EDITION(HCM2010, 0, "HCM 2010");
inline constexpr HcmEdition kHcm6th = HCM_EDITION(HCM6th, 1, "HCM 6th Edition");
inline constexpr const HcmEdition* kHcmEditions[] = {&kHcm2010, &kHcm6th};
#undef HCM_EDITION
#undef CROSSWALK_FIELDS
#undef HEADWAY_FIELDS
#undef PACKED_FIELD

#pragma once
#include "PonNodeBlocks.h"

// Both editions of the Highway Capacity Manual that the suite follows keep the same values of their own in the stored
// blocks. Code that does the same for both takes the edition and finds its fields here.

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
};

#define CROSSWALK_FIELDS(Edition, Which)                                                                                         \
    {                                                                                                                            \
        &ApproachBlock::i##Edition##TWSC##Which##CrossWalkLength,                                                                \
            &ApproachBlock::b##Edition##TWSC##Which##CrossWalkLengthUserChanged,                                                 \
            &ApproachBlock::i##Edition##TWSC##Which##CrosswalkThroughLanesCrossed,                                               \
            &ApproachBlock::i##Edition##TWSC##Which##CrosswalkVehicularVolumeCrossed,                                            \
            &ApproachBlock::i##Edition##TWSC##Which##PedestrianVolume,                                                           \
            &ApproachBlock::b##Edition##TWSC##Which##PedestrianVolumeUserChanged,                                                \
            &ApproachBlock::i##Edition##TWSC##Which##YieldRate, &ApproachBlock::b##Edition##TWSC##Which##YieldRateUserChanged,   \
            &ApproachBlock::b##Edition##TWSC##Which##PedestrianPlatooning,                                                       \
            &ApproachBlock::b##Edition##TWSC##Which##PedestrianPlatooningUserChanged                                             \
    }
#define HCM_EDITION(Edition, index, text)                                                                                        \
    {                                                                                                                            \
        index, text, #Edition, &ApproachBlock::b##Edition##TWSCMedianPresent, CROSSWALK_FIELDS(Edition, Main),                   \
            CROSSWALK_FIELDS(Edition, Additional), &NodeBlock::d##Edition##TWSCPedWalkSpeed,                                     \
            &NodeBlock::b##Edition##TWSCPedWalkSpeedUserChanged, &NodeBlock::d##Edition##TWSCPedClearanceTime,                   \
            &NodeBlock::b##Edition##TWSCPedClearanceTimeUserChanged                                                              \
    }
constexpr HcmEdition kHcm2010 = HCM_EDITION(HCM2010, 0, "HCM 2010");
constexpr HcmEdition kHcm6th = HCM_EDITION(HCM6th, 1, "HCM 6th Edition");
#undef HCM_EDITION
#undef CROSSWALK_FIELDS

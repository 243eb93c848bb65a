#pragma once
#include "PonDirections.h"
#include <cstdint>

enum SIM_PriorityEnum : uint8_t {
    NONE_PRIORITY,
    RTOR_PRIORITY,
    MINOR_PRIORITY,
    MAIN_LEFT_PRIORITY,
    MAIN_PRIORITY,
    SNEAK_LEFT_RED_PRIORITY,
};

// A vehicle's place on a link or in a roundabout.
struct TVehInfo {
    int32_t vehID = 0, mVehRouteStep = 0;
    SIM_PriorityEnum priority = NONE_PRIORITY;
    DirectionEnum mVehDirection = LN_NONE;
    int32_t mVehListItemLane = 0;
    double speed = 0;
    int32_t mVehLaneChange = 0, length = 0;
    bool bInExit = false, bTailInExit = false;
    double angle = 0;
    int32_t mCircleEntryApproachId = 0, mCircleExitApproachId = 0;
    bool bInEntry = false, bTailInEntry = false;
};

#pragma once
#include "PonDirections.h"
#include <cstdint>
#include <vector>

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

// No vehicles drive in the editor: its lists stay empty whatever is added. The simulation brings its own.
class TVehInfoList {
public:
    virtual ~TVehInfoList() = default;
    virtual void AddListVehInfo(int /*vehicle*/, int /*routeStep*/, int /*lane*/) {}
    void Clear() { vehicles.clear(); }
    const TVehInfo& GetListVehInfo(int index) const { return vehicles.at(static_cast<size_t>(index)); }

protected:
    std::vector<TVehInfo> vehicles;
};

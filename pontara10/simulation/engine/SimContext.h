#pragma once
#include "SimNames.h"
#include "SimRandom.h"
#include "SimUnits.h"
#include <string>

namespace quillon {

class ISimWindow;
class SIM_NetworkTerrain;
class TScheduler;
class TVehicleTypes;

// What the nodes, links, vehicles and controllers of one simulation share. Several simulations, in
// either unit, may live in one process, so none of this is global. It belongs to the scheduler and
// outlives all traffic.
struct SimContext {
    TSNetwork& net;
    SIM_NetworkTerrain& gSimTerrain; // nodes, vehicles, the time: SimNetManagerUnit.h
    TScheduler& gScheduler; // the same object with its modes and schedule: SimSchedulerUnit.h
    TVehicleTypes& gVehicleTypes;
    ISimWindow& window;
    MotionConstants motion = kFeetMotion; // in the network's unit
    SimRandom random{};

    // into the simulation's activity log
    void Log(const std::string& kind, const std::string& message) const;
};

} // namespace quillon

#pragma once
#include "FreeSignals.h"
#include "PonMOECalcUnit.h"
#include <exception>
#include <string>

class TCNode;
class TSNetwork;
class TSTimePlan;

// Prepares the signals of some zones for a cycle length that is to be tried: which of them run at
// it, at half of it or on their own, each with splits to match. Locked plans stay. The steps run in
// their order, inside the caller's transaction; natural cycles must be up to date.
class ZoneCycles {
public:
    ZoneCycles(TSNetwork& network, std::string zoneList, int seconds);

    void UpdateZoneNodesControlTypes(); // all coordinated
    void SetZoneNodesMoeTypes();        // all at the cycle that can be
    // Signals whose links all have a coordinatability factor of at most the allowance go free; 0
    // frees none.
    void OptimizeZoneNodesCycles(int allow_un_coord_factor, bool half_cycle_checked);

private:
    bool IsInScope(const TCNode& signal) const;
    bool SharesItsZone(const TCNode& signal) const;
    bool GainsLittleFromCoordination(const TCNode& signal, int allowance);
    bool FitsHalfCycle(const TCNode& signal) const;
    void MakeUncoordinated(TCNode& signal);
    SIM_NodeMOEType TypeOfLocked(const TSTimePlan& plan) const;

    TSNetwork& net;
    const FreeSignals free;
    const std::string zones;
    const int cycle; // tenths of a second
    IndexedArray<SIM_NodeMOEType, 0, 9999> nodes_moe_type{};
};

void LogCycleFailure(const std::exception& error);

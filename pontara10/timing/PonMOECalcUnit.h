#pragma once
#include "IndexedArray.h"
#include <array>
#include <cstdint>
#include <memory>
#include <string>

// Fuel used in an hour: US gallons from miles per hour and feet, litres from km/h and decimetres.
// -1 for a negative delay.
double CalcFuelUsed(int32_t stops, int32_t volume, int32_t speed, bool metric, int32_t distance,
                    double delayHours);

// Measures of effectiveness of one hour. Delays and travel times in vehicle-seconds, distances in
// vehicle-feet (vehicle-decimetres in a metric network).
class TMOEReportInfo {
public:
    int32_t unVolume = 0;
    double delayPerc = 0;   // from the percentile delay model
    double Blockdelays = 0; // queues that reach into other queues
    int32_t mMOEStops = 0;
    double fuel = 0;
    double NOX = 0, VOC = 0, CO = 0;
    double yellowCutoff = 0; // vehicles cut off by the yellow
    double unservedVehs = 0; // vehicles beyond the capacity
    double travelTime = 0;
    double dist = 0;
    // Some of the traffic has no capacity, and so no delay. What depends on delays then speaks only
    // for the rest.
    bool lacksDelay = false;
    bool lacksStops = false, lacksUnserved = false; // nor does any method tell these

    void ClearMOEReportInfo() { *this = {}; }
    void AddMOEReportInfo(const TMOEReportInfo& moe);
    double MOEDelayScore() const; // a stop weighs as much as ten seconds of delay
};

enum SIM_NodeMOEType : uint8_t {
    isNormal,  // runs at the evaluated cycle
    isUncoord, // free of it
    isHalf,    // runs at half of it
    isOther,
    isLockedOther, // keeps its own cycle because its plan is locked
};

// The totals of a zone evaluated at one cycle length.
class TZoneMOEInfo : public TMOEReportInfo {
public:
    TZoneMOEInfo() = default;
    TZoneMOEInfo(std::string a_zone, int32_t cyc)
        : mMOECycleLength(cyc), mMOEZoneName(std::move(a_zone)) {}

    int32_t mMOECycleLength = 0; // tenths of a second; 0 for a sum over different cycles
    int32_t numCycle = 0;
    int32_t numUnCoord = 0;
    int32_t numHalf = 0;
    int32_t numOther = 0;
    int32_t numOtherLocked = 0;
    std::string mMOEZoneName; // empty for a total

    void ClearZoneMOEInfo() { *this = {}; }
    void AddZ(const TZoneMOEInfo& moe);
    void AddType(SIM_NodeMOEType ie);
};

// Delay scores of an intersection's approaches: as computed, and as if the link from another zone
// were cut.
class TMOEIntPIStore {
public:
    IndexedArray<std::array<double, 2>, 1, 9> perfIndexs{};
    void clear() { perfIndexs.fill({}); }
};

// What one candidate cycle gives: the whole scope, its zones in the order of their first
// appearance, its intersections.
class TCicleOptimizationMOEInfo {
public:
    TZoneMOEInfo mBaseZoneInfo;
    int32_t mCicleOptimizeZonesNumber = 0;
    IndexedArray<std::unique_ptr<TZoneMOEInfo>, 0, 9999> mZonesMoeInfos;
    IndexedArray<std::unique_ptr<TMOEIntPIStore>, 0, 9999> intPIs; // by node id

    void clear();
    int32_t AddZoneMOEInfo(const std::string& zne, int32_t cyc); // answers its index
    int32_t OptimizeZoneIdByName(const std::string& zne) const;  // -1 when there is none
    TZoneMOEInfo* GetZoneMOEInfo(int32_t z) const { return mZonesMoeInfos[z].get(); }
};

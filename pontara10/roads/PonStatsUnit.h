#pragma once
#include "IndexedArray.h"
#include <cstdint>
#include <iosfwd>

struct TVehStatInfo; // what a vehicle tells of one tenth of a second

// What the simulation counts on a lane in one reporting interval.
struct TIntvlStatInfo {
    void AddVehStatInfo(const TVehStatInfo&) {}

    double fuel = 0, inputVol = 0;
    int32_t linkDist = 0, linkDistPlus = 0, maxQueue = 0, maxQueue120 = 0;
    double mIntvlDist = 0, mIntvlMaxSpeedDelay = 0, mIntvlOnLinkTime = 0;
    int32_t mIntvlStatInfoTimeCounted = 0;
    double mIntvlStopDelay = 0, mIntvlTime = 0, mIntvlWaitToEnterDelay = 0;
    int32_t mServedVehsNumber = 0, mWaitingToEnterVehsNumber = 0, numQueue120 = 0, stops = 0, storeBlock = 0, storeDist = 0;
    double storeVol = 0;
    int32_t sumQueue120 = 0;
    double sumQueueSq120 = 0;
    int32_t upBlock = 0;
    bool upExternal = false;
    double upstreamVol = 0;
    int32_t vehsCurrent = 0, vehsEntered = 0, vehsEnteredNet = 0, vehsExited = 0, vehsExitedNet = 0, vehsStart = 0;
    int32_t vehsWaitingStart = 0;
};

// The intervals of a run and their total. The editor counts nothing: its references stay empty, and it stores none of them.
// The simulation brings its own.
class TStatInfo {
public:
    virtual ~TStatInfo() = default;
    virtual void Clear() {}
    virtual void BeginStatInfoInterval(int /*interval*/) {}
    virtual void AddCurIntervalStatInfo(int /*interval*/, bool /*first*/, int /*waiting*/, int /*vehicles*/) {} // and ends it
    virtual void BeginStatInfoTick(int /*interval*/) {}
    virtual void EndStatInfoTick(int /*interval*/) {}
    virtual void IncrementVehicleNumber(int /*interval*/, bool /*waitsToEnter*/) {}
    virtual void AddStatInfoQueue(int /*interval*/, double /*length*/, double /*distance*/) {}
    virtual void AddStatInfo(const TStatInfo& /*other*/, bool /*addExits*/, int /*runs*/) {}
    virtual void WriteStatInfo(std::ostream&) const {}
    virtual void ReadStatInfo(std::istream&, int /*run*/) {}
    virtual void AverageRuns(int /*runs*/) {}

    const TIntvlStatInfo* GetInterval(int interval) const { // the total for an interval that the run does not have
        return interval < 0 || interval > nIntervals ? statTot : mIntvlStatInfoArray[interval];
    }

    IndexedArray<const TIntvlStatInfo*, 0, 20> mIntvlStatInfoArray{};
    int32_t nIntervals = 0;
    const TIntvlStatInfo* statTot = nullptr;
};

// Fuel and emissions of a vehicle, from the simulation's tables.
class TFuelInfoManager {
public:
    virtual ~TFuelInfoManager() = default;
    virtual void LoadInfo() {}
    virtual void addFuelEmm(TVehStatInfo&, bool /*metric*/) {}
};

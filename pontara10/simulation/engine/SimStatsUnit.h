#pragma once
#include "IndexedArray.h"
#include "SimUnits.h"
#include <iosfwd>
#include <memory>
#include <vector>

// The measures of effectiveness of a run. Times are ticks, distances the simulation's unit.
namespace quillon {

enum eMapDisplay : uint8_t {
    mdNormal,
    mdDelay,
    mdStopDelay,
    mdStops,
    mdSpeed,
    mdFuel,
    mdQueue,
    mdBackLog,
    mdQueueLength
};

// the units of the tables and of their sums
constexpr double kFuelAGallon = 1e7, kEmissionAGram = 1e4;

// What a vehicle tells of one tick.
struct TVehStatInfo {
    double tickVehCurSpeed = 0, tickVehMaxSpeed = 0, tickMovedDistance = 0, tickVehAccel = 0;
    int32_t tickVehType = 0;
    bool tickWaitToEnter = false, tickExitLink = false, tickJustEntered = false,
         tickExitNet = false, tickAddStop = false;
    double tickFuel = 0, tickHC = 0, tickCO = 0, tickNOX = 0; // the link fills these
};

// The same with its delays, each 0 to 1 tick.
struct TickMeasures {
    TickMeasures(const TVehStatInfo& told, const MotionConstants& motion)
        : sti(told), waited(told.tickWaitToEnter) {
        if (sti.tickWaitToEnter) return;
        const double speed = sti.tickVehCurSpeed;
        if (speed <= 0)
            lost = 1;
        else if (speed < sti.tickVehMaxSpeed)
            lost = 1 - speed / sti.tickVehMaxSpeed;
        stood = speed < motion.STOP_SPEED;
    }
    const TVehStatInfo& sti;
    double waited, lost = 0, stood = 0;
};

// A vehicle that stands in a lane's queue.
struct QueueSample {
    double frontToLinkEnd, vehicleLength;
};

struct VehicleCounts {
    int waiting = 0, onLink = 0;
};

// How a link lies to the network or zone whose total is made. That counts who comes into it or
// leaves it, not who goes from link to link, and as input the volumes of the links that lead in.
enum class AreaLink { LeadsIn, Inside, LeadsOut };

// Of one movement or lane in one interval. Vehicles and stops are whole numbers but in the average
// of several runs, where small movements would not survive rounding.
struct TIntvlStatInfo {
    void ClearIntvlStatInfo();
    void ReadIntvlStatInfo(std::istream& file);
    void WriteIntvlStatInfo(std::ostream& file) const;
    double ServedVehs() const { // have left, or are still there
        return mExitedVehsNumber + mCurVehsNumber;
    }

    // While the interval runs
    void CarryVehicleCounts(const TIntvlStatInfo* prev);
    void CountVehicle(bool bEnterWaiting);
    void BeginTickFlags() { upBlockNow = stBlockNow = occupiedNow = false; }
    inline void AddVehStatInfo(const TickMeasures& tick);
    void CountPassage(const TVehStatInfo& sti);
    void AddQueue(QueueSample sample, const MotionConstants& motion);
    void EndTickCounts();
    void CountTicksWithoutQueue(int ticks); // as many of them at once
    void CloseInterval(VehicleCounts counts);

    void AccumulateInterval(const TIntvlStatInfo& iv, bool bFirst); // intervals into their run
    // movements or lanes into a total
    void AddIntvlStatInfo(const TIntvlStatInfo& other, bool bAddExit);
    void AddToArea(const TIntvlStatInfo& link, AreaLink place);
    void AddForAverage(const TIntvlStatInfo& other); // runs into their total
    void DivideIntvlStatInfo(int n);
    void MakeNetCounts(); // only those count who enter or leave the network

    double mInitVehsNumber = 0, mCurVehsNumber = 0;
    double mInitWaitingToEnterVehsNumber = 0, mWaitingToEnterVehsNumber = 0;
    double mEnteredVehsNumber = 0, mExitedVehsNumber = 0, mEnteredNetVehNumber = 0,
           mExitedNetVehNumber = 0;
    double mServedVehsNumber = 0;
    double mIntvlDist = 0, mIntvlTime = 0, mIntvlOnLinkTime = 0;
    double mIntvlMaxSpeedDelay = 0, mIntvlWaitToEnterDelay = 0, mIntvlStopDelay = 0;
    double stops = 0;
    double fuel = 0;
    double HC = 0, CO = 0, NOx = 0;
    int32_t mIntvlStatInfoTimeCounted = 0;
    int32_t linkDist = 0, linkDistPlus = 0; // without and with the way through the node upstream
    // of the longest queue of every two minutes
    int32_t maxQueue120 = 0, numQueue120 = 0, sumQueue120 = 0;
    double sumQueueSq120 = 0;
    int32_t maxQueue = 0;
    // ticks in which a queue blocks the link's entry, or its bay
    int32_t upBlock = 0, storeDist = 0, storeBlock = 0;
    uint8_t upBlockNow = 0, stBlockNow = 0;
    double upstreamVol = 0;
    uint8_t upExternal = 0; // no intersection lies at the link's entry
    double inputVol = 0, storeVol = 0, storePenalty = 0, upPenalty = 0;
    int32_t timeOccupied = 0;
    uint8_t occupiedNow = 0;
};

inline void TIntvlStatInfo::AddVehStatInfo(const TickMeasures& tick) {
    const TVehStatInfo& sti = tick.sti;
    if (sti.tickExitNet || sti.tickJustEntered || sti.tickExitLink) CountPassage(sti);
    mIntvlDist += sti.tickMovedDistance;
    mIntvlTime += 1;
    mIntvlOnLinkTime += 1 - tick.waited;
    mIntvlMaxSpeedDelay += tick.lost;
    mIntvlWaitToEnterDelay += tick.waited;
    mIntvlStopDelay += tick.stood;
    stops += sti.tickAddStop;
    fuel += sti.tickFuel;
    HC += sti.tickHC;
    CO += sti.tickCO;
    NOx += sti.tickNOX;
}

// The intervals of a run and their sum; for a report of several runs also each run, and then their
// average. An interval outside 0 to 20 or a run outside 1 to 200 is a RangeError.
class TStatInfo {
public:
    void Clear();

    void BeginStatInfoInterval(int interval);
    void IncrementVehicleNumber(int interval, bool bEnterWaiting) {
        Record(interval).CountVehicle(bEnterWaiting);
    }
    void BeginStatInfoTick(int interval) { Record(interval).BeginTickFlags(); }
    void AddStatInfoQueue(int interval, QueueSample sample, const MotionConstants& motion) {
        Record(interval).AddQueue(sample, motion);
    }
    void EndStatInfoTick(int interval) { Record(interval).EndTickCounts(); }
    // ends it; the first recorded starts the sum
    void AddCurIntervalStatInfo(int interval, bool bFirst, VehicleCounts counts);

    // For reports
    void SetLinkDistPlus(double ldp);
    void MakeNet();
    void AddStatInfo(const TStatInfo& si2, bool bAddExit, int runs);
    void AddToArea(const TStatInfo& link, AreaLink place, int runs); // then MakeNet
    void AverageRuns(int nRuns);
    // The sum for an interval that lies outside the run; zeros for one that was left out.
    const TIntvlStatInfo& GetInterval(int iv) const;
    const TStatInfo& GetRun(int run) const; // an empty one when it was not read

    void WriteStatInfo(std::ostream& file) const;
    // run 0 into this one itself; EInOutError for what is damaged
    void ReadStatInfo(std::istream& file, int run);

    TIntvlStatInfo& Record(int interval) { // made on demand, and then stays where it is
        auto& record = mIntvlStatInfoArray[interval];
        if (!record) record = std::make_unique<TIntvlStatInfo>();
        return *record;
    }

    int32_t mStatInfoMaxIntvl = 0;
    IndexedArray<std::unique_ptr<TIntvlStatInfo>, 0, kMaxIntervals - 1> mIntvlStatInfoArray;
    TIntvlStatInfo mStatInfoSum;

private:
    void ClearRecords();
    TStatInfo& Run(int run);

    std::vector<std::unique_ptr<TStatInfo>> runStats; // from run 1 on
};

} // namespace quillon

#pragma once
#include "LinkPedestrians.h"
#include "PonSignalControllerUnit.h"
#include "PonStatsUnit.h"
#include "PonVehListUnit.h"

// What counts the traffic of a recorded run and lists its vehicles. The default keeps nothing.
struct TrafficClasses {
    std::unique_ptr<TStatInfo> (*makeStatistics)() = [] { return std::make_unique<TStatInfo>(); };
    std::unique_ptr<TVehInfoList> (*makeVehicleList)() = [] { return std::make_unique<TVehInfoList>(); };
};

// The vehicles that have just left a lane for the node: the last five of them, or fewer.
class DownLaneVehicles {
public:
    struct Vehicle {
        double position = 0, speed = 0; // beyond the stop bar
        int32_t onIsland = 0;           // turns right on an island's own way
        int32_t id = -1;
        bool operator==(const Vehicle&) const = default;
    };
    void Clear() { mDownLaneVehNumber = 0; }
    void AddDownLaneList(const Vehicle& vehicle);   // the farthest makes room
    Vehicle GetDownLaneList(double position) const; // the nearest one beyond a position; id -1 for none

private:
    IndexedArray<Vehicle, 0, 4> mVehicles{};
    int32_t mDownLaneVehNumber = 0;
};

// The traffic of a drawn link while a run is recorded. It stands beside the link and ends before it.
class LinkTraffic {
public:
    explicit LinkTraffic(const TLink& link, const TrafficClasses& classes = {});

    void ClearVehicleLists();
    void UpdateLinkDetectors(TActuatedController& controller) const; // by vehicles that have left their lane

    // In the files of a run
    void WriteStats(std::ostream& file) const;
    void ReadStats(std::istream& file, int run);
    void AverageRuns(int runs);
    void WriteLinkInfos(std::ostream& file) const;

    const TLink& mLink;
    LinkPedestrians mPedestrians;
    IndexedArray<DownLaneVehicles, 0, kMaxLanes - 1> mDownLanes;
    // At the node: waiting for a gap, let in, and turning right on an island
    std::unique_ptr<TVehInfoList> mPendingVehList, mApprovedVehList, mPorkChopVehList;
    // By movement, where the link has it; the same by the turn that led into the link; by lane
    IndexedArray<std::unique_ptr<TStatInfo>, LN_U_TURN, LN_RIGHT_TURN_2> mDirectionsStatInfo;
    IndexedArray<IndexedArray<std::unique_ptr<TStatInfo>, LN_U_TURN, LN_RIGHT_TURN_2>, LN_LEFT_TURN, LN_RIGHT_TURN>
        mChangeDirectionsStatInfo;
    IndexedArray<std::unique_ptr<TStatInfo>, 0, kMaxLanes - 1> mLanesStatInfo;

private:
    std::vector<TStatInfo*> Statistics() const; // in the order of the files
};

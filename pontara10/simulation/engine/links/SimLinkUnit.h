#pragma once
#include "LinkPedestrians.h"
#include "LinkVolumes.h"
#include "PonLinkUnit.h"
#include "SimContext.h"
#include "SimStatsUnit.h"
#include "SimVehListUnit.h"
#include <bit>

namespace quillon {

// In the same lane, and reaching into it from the lane to the right and from the lane to the left
using SIM_NeighborVehArray = IndexedArray<TVehicle*, 1, 3>;

// The vehicles that have just left a lane for the node: five of them, or fewer.
class DownLaneVehicles {
public:
    struct Vehicle {
        double position = 0, speed = 0; // of its rear, from the lane's entry
        int32_t onIsland = 0;           // turns right on an island's own way
        int32_t id = -1;
        bool operator==(const Vehicle&) const = default;
    };
    void Clear() { mDownLaneVehNumber = 0; }
    void AddDownLaneList(const Vehicle& vehicle); // the farthest makes room
    // the nearest one beyond a position; id -1 for none
    Vehicle GetDownLaneList(double position) const;

private:
    int32_t mDownLaneVehNumber = 0;
    IndexedArray<Vehicle, 0, 4> mVehicles{};
};

struct AheadSearch {
    int lane;
    double minDistance, maxDistance;
    int ignoredId;
    TVehicle* first = nullptr; // where to begin, if not at the link's upstream end
    bool inDirectionToRTI = false;
    int pathId = -1;
    double linkLength = 0; // above 0: vehicles that are still on the node's path count as ahead
};

struct BehindSearch {
    double distance;
    int lane;
    int ignoredId;
    TVehicle* first = nullptr; // where to begin, if not at the link's downstream end
    bool onRTI = false, useDetail = false, vehBehind = false;
};

// Under which of a link's statistics a vehicle's tick is booked.
struct StatPlace {
    int direction;  // at the link's end, 1 to 6
    int lastLinkId; // the approach that it came by
    int lane;       // less than 0 while it waits to enter
};

// The traffic of a drawn link: the vehicles on its lanes from upstream to downstream, those that
// wait to enter, its demand, its pedestrians and its statistics. It stands beside the drawn link
// and ends before it.
class alignas(kCacheLine) TLink : public TVehSortedList {
public:
    TLink(SimContext& context, TNode& owner, ::TLink& drawn);
    TLink(const TLink&) = delete;
    TLink& operator=(const TLink&) = delete;
    void Connect(); // the terrain's call once all nodes have their traffic, and after the stored
                    // network was read anew

    TCApproach& app() const { return *road.mLinkApproach; }
    // one of mLinkLanesNumberAtExit
    const TLane& Lane(int lane) const { return *road.mLanes[lane]; }
    bool HasLane(int lane) const { return lane >= 0 && lane < mLinkLanesNumberAtExit; }
    TLink* NextLinkByDirection(int movement) const {
        return mNextLinks.Holds(movement) ? mNextLinks[movement] : nullptr;
    }
    TLink* GetReverseLink() const { return mReverseLink; }
    TNode* UpstreamNode() const;

    // Vehicles
    void AddVehicleToLInk(int lane, TVehicle& vehicle);
    void RemoveVehicle(int lane, TVehicle& vehicle);
    void ClearLinkVehLists();
    void ClearNodeLists(); // pending, approved, on the island
    void AddDownLaneList(int lane, const DownLaneVehicles::Vehicle& vehicle);
    DownLaneVehicles::Vehicle GetDownLaneList(int lane, double position) const {
        return mLanesWithDownList >> lane & 1 ? Traffic(lane).leaving.GetDownLaneList(position)
                                              : DownLaneVehicles::Vehicle{};
    }
    void ClearDownLaneList() { mLanesWithDownList = mLanesWantingLeft = mLanesWantingRight = 0; }
    void GetLinkVehicleAhead(SIM_NeighborVehArray& found, const AheadSearch& search) const;
    void GetVehicleBehind(SIM_NeighborVehArray& found, const BehindSearch& search) const;

    bool EntryPathBeforeRTStop(int lane, int path, double distance) const;
    double DistanceToPathCurveEntry(int lane, bool useRTExit, double distance) const {
        return mInputLinkLength - (useRTExit ? mSetbacks[lane].island : mSetbacks[lane].node) -
               distance;
    }
    double GetLinkSpeed() const { return mLinkSpeed; }
    double GetTurnSpeed(DirectionEnum direction, int driverType) const;

    // Demand
    void SetVol();
    // a tick's arrivals, of pedestrians too; then those who wait try to enter
    void AddLinkTraffic(int interval);
    DirectionEnum DiceLinkLaneEnum(eFleet fleet, int origin, int randomValue,
                                   int randomInterval) const {
        return mVolumes.DiceLinkLaneEnum(fleet, origin, randomValue, randomInterval);
    }

    void UpdateLinkDetectors(TActuatedController& controller) const;
    // whose lanes have no detector at the stop bar; a bit each
    uint32_t PhasesCalledFromAfar() const { return mPhasesCalledFromAfar; }

    // Statistics; ticks count only while a run is recorded.
    void BeginLinkSimulationInterval(int interval, bool bClear);
    void AddLinkVehicleStat(int interval, TVehStatInfo& sti, const StatPlace& place);
    // who makes no turn that the link has counts as through
    int CountedMovement(int direction) const {
        return mDirectionsStatInfo.Holds(direction) && mDirectionsStatInfo[direction] ? direction
                                                                                      : LN_THRU;
    }
    // left, straight on or right: how they turned who came by that approach of the node upstream
    DirectionEnum TurnIn(int lastLinkId) const { return mOrigDirections[lastLinkId]; }
    void AddLaneQueue(int interval, int lane, QueueSample sample);
    void EndLinkTick(int interval); // and begins the next
    void EndLinkSimulationInterval(int interval);
    void DrawLinkStatics(SIM_Scene& scene, eMapDisplay display, int interval, bool print) const;

    // In the files of a run
    void WriteStats(std::ostream& file) const;
    void ReadStats(std::istream& file, int run);
    void AverageRuns(int runs);
    void WriteLinkInfos(std::ostream& file) const;

    // Ask for memory ahead of its use (TickPasses.h)
    void PrefetchHead() const { Prefetch(this, 3 * kCacheLine); }
    void PrefetchNodeLists() const { Prefetch(&mPendingVehList, 2 * kCacheLine); }
    void PrefetchDownLaneList(int lane) const { // after the head
        if (mLanesWithDownList >> lane & 1) Prefetch(&Traffic(lane).leaving, 2 * kCacheLine);
    }
    void PrefetchDetectors() const { // likewise
        for (const LaneTraffic& lane : mLaneTraffic) Prefetch(&lane.detectors, 2 * kCacheLine);
    }
    void PrefetchRecordIndex(int direction) const {
        Prefetch(&mCountedInterval, 2 * kCacheLine);
        Prefetch(&mMovementRecords[direction].byTurnIn[LN_THRU]);
    }
    void PrefetchRecords(const StatPlace& place) const { // after their index
        const MovementRecords& records = mMovementRecords[place.direction];
        for (const TIntvlStatInfo* record :
             {records.all, records.byTurnIn[TurnIn(place.lastLinkId)], mLaneRecords[place.lane]})
            if (record) Prefetch(&record->mServedVehsNumber, 3 * kCacheLine);
    }

    // Of the drawn link: what is read for every vehicle in every tick
    const double mInputLinkLength;
    const int32_t mLinkNodeId, mLinkApproachId, mLinkLanesNumberAtExit;
    const int32_t mLinkExitToNode, mDownRTIToNodeDist, mUpNodeToRTIDist, RTSplitDist;
    const bool mExitingCircle, mBuiltOutgoingRTIsland;
    // Between two intersections, and too short for the longest vehicle to stand there without being
    // in anybody's way
    bool mIsInsideCrossing = false;

    // by every vehicle on it; not by one who has come or changed lanes since
    bool mLampsAreSeen = false;
    // a bit for each lane that somebody wants to leave in this tick
    uint32_t mLanesWantingLeft = 0, mLanesWantingRight = 0;

    ::TLink& road;
    TNode& node; // at its downstream end
    SimContext& sim;

private:
    struct Setback { // of a lane's paths, from the link's end
        int32_t node, island;
    };
    double mLinkSpeed = 0;
    uint32_t mLanesWithDownList = 0; // a bit each; what the others' lists hold is of former ticks
    uint32_t mPhasesCalledFromAfar = 0;
    float mDetectorsBegin = 0; // no vehicle that has not come so far is on a detector
    struct LaneTraffic {
        LaneDetectInfo detectors;
        DownLaneVehicles leaving;
    };
    std::vector<LaneTraffic> mLaneTraffic;
    IndexedArray<Setback, 0, kMaxLanes - 1> mSetbacks{};
    IndexedArray<TLink*, LN_U_TURN, LN_RIGHT_TURN_2> mNextLinks{};
    TLink* mReverseLink = nullptr;

public:
    TVehSortedList mWaitingTopVehicles, mWaitingMidVehicles;
    // At the node: waiting for a gap, let in, and turning right on an island
    TVehInfoList mPendingVehList, mApprovedVehList, mPorkChopVehList;

private:
    // The records of the interval that is counted, so that a tick need not look for them
    int32_t mCountedInterval = -1, mMovementTicks = 0;
    IndexedArray<DirectionEnum, 1, 9> mOrigDirections;
    IndexedArray<TIntvlStatInfo*, 0, kMaxLanes - 1> mLaneRecords{};
    struct MovementRecords {
        TIntvlStatInfo* all;
        IndexedArray<TIntvlStatInfo*, LN_LEFT_TURN, LN_RIGHT_TURN> byTurnIn;
    };
    IndexedArray<MovementRecords, LN_U_TURN, LN_RIGHT_TURN_2> mMovementRecords{};

public:
    LinkVolumes mVolumes;
    LinkPedestrians mPedestrians;

    // By movement, where the link has it; the same by the turn that led into the link; by lane
    using StatsByMovement = IndexedArray<std::unique_ptr<TStatInfo>, LN_U_TURN, LN_RIGHT_TURN_2>;
    StatsByMovement mDirectionsStatInfo;
    IndexedArray<StatsByMovement, LN_LEFT_TURN, LN_RIGHT_TURN> mChangeDirectionsStatInfo;
    IndexedArray<std::unique_ptr<TStatInfo>, 0, kMaxLanes - 1> mLanesStatInfo;

private:
    friend class LaneDetection;
    const LaneTraffic& Traffic(int lane) const {
        return mLaneTraffic[static_cast<std::size_t>(lane)];
    }
    void TakeDetectors();
    void FindRecords(int interval);
    TVehSortedList& ListOf(int lane);
    void MakeStatistics();
    TLink& WithRoomMidBlock();
    bool Arrive(int interval, eFleet fleet, int lane);
    void TryEnterWaitingVehicles();
    void SetLaneReferences(int interval);

    std::vector<TStatInfo*> mStatistics; // all of them, in the order of the files
};

} // namespace quillon

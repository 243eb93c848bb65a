#pragma once
#include "HistoryRecords.h"
#include "PonLinkUnit.h"
#include "SimContext.h"
#include "SimVehShapesUnit.h"
#include <vector>

namespace quillon {

class TTrafHistoryManager;

// two who walk, one who waits at the curb
enum SIM_PedestrianType { SIM_FIRST_PED, SIM_LAST_PED, SIM_READY_PED };
// as the link's traffic sees them
enum SIM_PedestrianDirection { SIM_LEFT_TO_RIGHT, SIM_RIGHT_TO_LEFT };

// Those who cross a drawn link before its stop bar. A recorded run holds them beside the link,
// which itself knows only how many they are an hour and with which phase they walk. Times are
// tenths of a second.
class LinkPedestrians {
public:
    LinkPedestrians(SimContext& sim, const ::TLink& link);

    void SetPedestrianTimes(); // how long the crosswalk takes, and when each lane is reached
    void Step(); // a tick: who may starts, who walks goes on, and somebody may come to the curb

    void ClearPeds() {
        mPedestrianRemainLife = {};
        mPedestrianIsReady = mPedestrianIsWaiting = {};
    }
    void SetPedestrianReadiness();
    void ForgetIds() { // of the last run's 3D graphics file
        for (auto& ids : mLinkPedestrianIndex) ids.fill(-1);
    }

    // From now until the lane is entered and free again: less than 0 for what has passed, both -1
    // for nobody.
    struct ClearTimes {
        int entry = -1, exit = -1;
        bool operator==(const ClearTimes&) const = default;
    };
    // A waiting pedestrian counts only when the walk signal is on, or at the start of a walk.
    ClearTimes GetPedEnterExitLaneTime(int direction, int type, int lane, bool reverseLink,
                                       bool checkStart) const;
    // Whether a vehicle that is in a lane between two times, counted from now, meets somebody
    // there. With bReceive the lane is one of the other direction; with bCheckNew those count who
    // are about to start.
    bool ConflictingWithPedestrian(int tVehMin, int tVehMax, int lane, bool bReceive,
                                   bool bCheckNew) const;
    bool newPedApproved() const; // somebody has just been let onto the crosswalk

    // Between two recorded moments, in percent of the way from one to the next
    PedestrianFigure GetPedestrianFigure(int type, int direction, int interpolation) const;
    PedestrianFigure GetPedestrianFigure3D(int type, int direction) const;
    std::vector<PedestrianFigure> Figures(int interpolation) const; // of everybody
    void LinkPaintDynamic(SIM_Scene& scene, int interpolation, bool print) const;

    void WriteLinkHistoryRecord(TTrafHistoryManager& history, bool for3d);
    void ReadLinkHistoryRecord(const SIM_PedestrianRecord& record);

    template <typename T> using ByDirection = IndexedArray<T, SIM_LEFT_TO_RIGHT, SIM_RIGHT_TO_LEFT>;
    using PedTime = IndexedArray<int32_t, 0, kMaxLanes - 1>;

private:
    SimContext& mSim;
    const ::TLink& mLink;

public:
    int32_t mPedestrianWalkDuration = 150; // at least 1
    // 0 for nobody
    IndexedArray<ByDirection<int32_t>, SIM_FIRST_PED, SIM_READY_PED> mPedestrianRemainLife{};
    ByDirection<bool> mPedestrianIsReady{}, mPedestrianIsWaiting{}; // at the curb; for the signal
    // to who is slow in a roundabout; others don't wait for him meanwhile, or nobody would move
    ByDirection<bool> mPedestrianYields{};
    // ids in the 3D graphics file, -1 for none
    IndexedArray<ByDirection<int32_t>, 0, 1> mLinkPedestrianIndex;
    // from the start of a walk; of the link's own lanes
    PedTime mPedEnterLaneTime{}, mPedExitLaneTime{};
    // and of those of the other direction
    PedTime mPedEnterReverceLaneTime{}, mPedExitReverceLaneTime{};

private:
    double PathStation(double twentieths) const;
    PedestrianFigure Figure(int direction, double from, double to, bool stands) const;
    int TakeId(int type, int direction, TTrafHistoryManager& history);
    void Write3DRecords(TTrafHistoryManager& history);

    double PED_WALK_SPEED() const; // the network's, in the simulation's unit
};

} // namespace quillon

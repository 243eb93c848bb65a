#pragma once
#include "SimNodestUnit.h"
#include "SimVehicleUnit.h"

namespace quillon {

enum eGapType : uint8_t { LEFT_MAIN_GAP_TYPE, LEFT_GAP_TYPE, THRU_GAP_TYPE, RIGHT_GAP_TYPE };

// For each path through an intersection, of what vehicles have reported in this tick: how many
// ticks the next approved one needs to the stop bar, and how many percent of the path the last one
// inside has cleared. 100 while nobody has reported.
struct PathGaps {
    PathGaps() { Clear(); }
    void Clear() {
        for (auto* table : {&mPathPercCleared, &mPathVehGapTimes})
            for (auto& movements : *table) movements.fill(100);
    }
    void UpdateNodePathTime(int approach_id, int direction, int gap_time) {
        int32_t& smallest = mPathVehGapTimes[approach_id][direction];
        smallest = std::min(smallest, gap_time);
    }
    void UpdatePathPercCleared(int approach_id, int direction, int perc_cleared) {
        int32_t& smallest = mPathPercCleared[approach_id][direction];
        smallest = std::min(smallest, perc_cleared);
    }
    int GetPathPercCleared(int d, int lg) const { return mPathPercCleared[d][lg]; }

    IndexedArray<IndexedArray<int32_t, 1, 6>, 1, 9> mPathPercCleared, mPathVehGapTimes;
};

// The movements that a vehicle about to be approved will cross.
struct SIM_IntersectionCondApproveDirections {
    void ClearCondApproveDirections() { *this = {}; }
    void AddCondApproveDirection(int approach, DirectionEnum movement) {
        mCondApproveDirections[approach] += movement;
        mNoApprovedDirections = false;
    }

    bool mNoApprovedDirections = true;
    IndexedArray<SIM_DirectionEnumSet, 1, 9> mCondApproveDirections{};
};

// What a vehicle needs of the others to make its movement.
struct GapRequest {
    int route_step;
    int required_gap_time;              // ticks
    SIM_PriorityEnum required_priority; // it gives way to those who wait with a higher one
    bool bPedApprove = false;           // pedestrians have just started, and hold those back
    bool update_app_dir = true;         // note the movements that it crosses, for CondApprove
};

// What signals, stop signs and roundabouts have in common: who would meet whom, and the right-turn
// islands.
class TIntersection : public TNode {
public:
    TIntersection(SimContext& context, ::TNode& drawn);

    void ClearGapTimes() override;

    // The ticks that this driver wants; with a link, for the island's way that leads into it.
    int GetGap(const TVehicle& veh, eGapType gt, const TLink* CurveLink = nullptr) const;
    bool VehHasConflict(TVehicle& veh, const GapRequest& request); // then it must wait
    // The percentage of its path that `other` must have cleared before the first movement can pass
    int PercToClear(const TLink& from, DirectionEnum direction, const TLink& other,
                    DirectionEnum otherDirection) const;
    void CondApprove(); // those whom the last vehicle tested will cross
    // Approves an entry of a link's pending list, and then CondApprove; one without room beyond the
    // node loses its priority.
    bool ApprovePending(TLink& link, int index);

    void ApproveVehsOnPorkchops();
    void ManageVehiclesOnRTI();
    virtual bool VehNoticesGreen(const TVehicle&, int /*approach*/, int /*direction*/) const {
        return false;
    }

    void AddToHistory2(TTrafHistoryManager& hist, bool b3d); // the pedestrians' records

    TVehicle& Vehicle(const TVehInfo& entry) const;

    bool mPedestriansAreReady = false; // at some curb, when the tick began
    PathGaps mGaps;
    SIM_IntersectionCondApproveDirections mIntersectionCondApproveDirections;

private:
    friend class ConflictTest;

    // A movement that crosses or joins another's path
    struct Conflict {
        TLink* link;
        DirectionEnum direction;
        uint8_t percCleared; // of its path, before the other may go
        uint8_t steps;       // round the compass, from its approach to its exit
        bool sameExit;
    };
    int PercToClear(const Conflict& conflict) const;
    void FindConflicts(int approach, int exit);
    // by approach and steps to the exit
    IndexedArray<IndexedArray<std::vector<Conflict>, 0, 7>, 1, 9> mConflicts;
};

} // namespace quillon

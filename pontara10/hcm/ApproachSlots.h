#pragma once
#include "NemaMovements.h"
#include "PonNodeUnit.h"
#include "SignalMethod.h"

// A local approach in a form that outlives the network's objects: its leg, and the directions of
// its three lane groups.
struct ApproachSlotIds {
    int approach = 0; // 0: none
    DirectionEnum left = LN_NONE, thru = LN_NONE, right = LN_NONE;
    DirectionEnum joined = LN_NONE; // one of two turns to one side: see MovementJoinedBy
};
using SlotIds = IndexedArray<ApproachSlotIds, 1, 4>;

// The outer of two turns to one side is analysed with the inner one. Where only the outer one has a
// lane, the inner one is analysed with the way straight on, in whose lanes it travels.
constexpr int MovementJoinedBy(DirectionEnum joined, int k) {
    if (joined == LN_LEFT_TURN_2) return LeftMovement(k);
    return joined == LN_RIGHT_TURN_2 ? RightMovement(k) : ThruMovement(k);
}

// The legs and lane groups of one signal as the four local approaches of NemaMovements.h. It points
// into the node, so it is good until the next edit; what has to last is Ids(). The node itself is
// never changed.
class ApproachSlots {
public:
    ApproachSlots() = default;
    ApproachSlots(const TCSignal& node, const SlotIds& ids); // what the node has lost since is none

    // Empty, or why the node's phasing or movements fit no such table.
    std::string IdentifyApproachesAndLaneGroupsAtCurrentIntersection(const TCSignal& node,
                                                                     SignalMethod method);
    SlotIds Ids() const;

    // By local approach; null for none
    IndexedArray<TCApproach*, 1, 4> ColumnApproaches{};
    IndexedArray<TCLaneGroup*, 1, 4> ColumnLeftLaneGroups{}, ColumnThruLaneGroups{},
        ColumnRightLaneGroups{};

    int GetApproachIndex(int k) const; // the leg's id, -1 for none; k is counted round
    int CountLocalApproaches() const;
    bool IsCurrentNodeThreeLegged() const { return CountLocalApproaches() == 3; }
    bool IsCurrentApproachTerminating(int k) const {
        return !ColumnApproaches[GetCorrespondingOppositeLocalApproachIndex(k)];
    }
    // of a T, also where the other street is one-way and so has only one approach
    bool IsStem(int k) const;
    bool JoinsTurns(int k) const { return joined[k]; } // two to one side are analysed as one
    const TCLaneGroup* JoinedTurn(int k) const { return joined[k]; } // see MovementJoinedBy

    // The order of the local approaches round the node, looking from k to the next one that exists
    enum class Turning { Clockwise, CounterClockwise };
    bool FollowsInOrder(int k, Turning turning) const; // k exists
    bool AreCurrentNodeApproachesCounterClockwise() const;

    // By movement number; a number that is no movement finds nothing
    TCLaneGroup* LaneGroupOf(int movement) const;
    int GetCurrentLocalIndex(const TCLaneGroup* group) const; // its movement, -1 for none

    // The first phases of an approach's left and through lane groups, 0 for none
    struct Phases {
        int LeftPerm = 0, LeftProt = 0, ThruProt = 0;
    };
    Phases AssignPhases(int k) const;
    bool IsApproachSplitPhased(int k) const;
    bool IsLocalApproachSplit(int k) const; // has no traffic against it

    // The engine knows a single lane for left and right turns only as a through lane that both
    // share. From here on this table shows approach k that way, with lane groups of its own.
    void SplitSharedLeftRightLane(int k);

    // By movement: the turn that counts its traffic, since it has taken the lane that they shared;
    // 0 for none
    IndexedArray<int, 1, kLastMovement> CountedWith{};

private:
    bool PlaceLaneGroups(int k);
    TCLaneGroup* JoinTurns(const TCLaneGroup& besideThru, const TCLaneGroup& outer);
    TCLaneGroup* CopyLaneGroupFields(const TCLaneGroup& source);

    std::vector<std::unique_ptr<TCLaneGroup>> standIns;
    IndexedArray<bool, 1, 4> laneIsSplit{};
    IndexedArray<TCLaneGroup*, 1, 4> joined{};
};

bool AreLaneGroupsEqual(const TCLaneGroup* a, const TCLaneGroup* b); // false when one is null
int TurnTypeOf(const TCLaneGroup& group); // of a signal's: a SIM_TurnTypeEnum
bool IsOverlapTurn(const TCLaneGroup& group);
int TurningLanes(const TCApproach& approach); // all but those for U-turns

// The next lane group of an approach to either side of a direction, U-turns aside; null for none
TCLaneGroup* GetLeftNeighbor(const TCApproach& approach, int direction);
TCLaneGroup* GetRightNeighbor(const TCApproach& approach, int direction);
// carries some of its traffic
bool IsCurrentMovementSharedWithNeighbor(const TCLaneGroup* current, const TCLaneGroup* neighbour);
// round an island
bool IsCurrentLaneGroupRightTurningWithRTI(const TCApproach* approach, int direction);

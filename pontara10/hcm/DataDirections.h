#pragma once
#include "PonApproachsUnit.h"
#include <array>
#include <vector>

// An intersection as the HCM 2000 methods and the HCS files see it: four legs, each with a left, a
// through and a right movement (SIM_MovementType). Two-way stops number their movements 1 to 12 and
// their crosswalks 13 to 16 by the legs' positions:
//
//                  minor 2: 10, 11, 12; 16
//      major 1: 1, 2, 3; 13      +      major 2: 4, 5, 6; 14
//                  minor 1: 7, 8, 9; 15
class DataDirections {
public:
    enum Slot { Northbound, Southbound, Eastbound, Westbound };
    static constexpr std::array kSlots{Northbound, Southbound, Eastbound, Westbound};
    static constexpr std::array kTurns{SIM_LEFT_MOVEMENT, SIM_THRU_MOVEMENT, SIM_RIGHT_MOVEMENT};
    enum class MajorStreet { EastWest, NorthSouth };

    DataDirections() = default;
    explicit DataDirections(const TCNode& node); // whose legs and lane groups must outlive it

    TSApproach* Approach(Slot slot) const { return approaches[slot]; }
    TSLaneGroup* Group(Slot slot, SIM_MovementType turn) const { return lgMap[slot][turn]; }
    bool HasFifthLeg() const { return hasFifthLeg; }
    // The sign counts only where somebody arrives; where nobody does yet, at every leg.
    bool HasSign(Slot slot) const { return hasSign[slot]; }
    bool IsFree(Slot slot) const {
        return hasSign[slot] && approaches[slot]->mApproachUnsigType == UNSIGNAL_FREE;
    }
    bool IsNorthSouthFree() const { return IsFree(Northbound) || IsFree(Southbound); }
    bool IsEastWestFree() const { return IsFree(Eastbound) || IsFree(Westbound); }

    // the leg by which the movement leaves
    static Slot Destination(Slot from, SIM_MovementType turn);
    static int Position(Slot slot, MajorStreet major); // 0 and 1 major, 2 and 3 minor
    static int MovementNumber(int position, SIM_MovementType turn) {
        return 3 * position + turn + 1;
    }

    template <typename Action> void ForEachLeg(Action action) const { // (slot, approach)
        for (const Slot slot : kSlots)
            if (approaches[slot]) action(slot, *approaches[slot]);
    }
    // (turn, lane group)
    template <typename Action> void ForEachTurn(Slot slot, Action action) const {
        for (const SIM_MovementType turn : kTurns)
            if (lgMap[slot][turn]) action(turn, *lgMap[slot][turn]);
    }

private:
    std::array<TSApproach*, 4> approaches{};
    std::array<std::array<TSLaneGroup*, 3>, 4> lgMap{};
    std::array<bool, 4> hasSign{};
    bool hasFifthLeg = false;
};

// The signal near enough upstream of an approach for its platoons to matter at a two-way stop.
struct NearSignal {
    static std::optional<NearSignal> Of(const TSApproach& approach);

    TSLaneGroup* GroupFrom(int approach) const; // that enters the link; null for none
    int StraightApproach() const;               // 0 for none
    // The lane groups with traffic that turn into the link, clockwise from this approach of the
    // signal.
    std::vector<TSLaneGroup*> TurningGroups(int straightApproach) const;

    TSSignal* signal;
    int entry;      // the link's leg at the signal
    int feet;       // to it
    int travelTime; // tenths of a second
};

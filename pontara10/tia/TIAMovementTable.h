#pragma once
#include "PonDirections.h"
#include <ranges>
#include <span>
#include <unordered_map>
#include <vector>

class TSNetwork;

using RouteList = std::vector<int>; // node ids in the order of travel

// One way through an intersection or a bend.
struct PossibleMovements {
    int FromNode = 0, ThruNode = 0, ToNode = 0;
    int Appr = 0; // of ThruNode, on which it enters
    DirectionEnum Move = LN_NONE;
    double Time = 0, Dist = 0; // of the link on which it enters: seconds, and the network's unit
    int PHFVol = 0;            // of its lane group, without developments
    bool IsBend = false;
};

// Every movement that the lanes of a network allow, each triple of nodes once, by node and
// approach.
class MovementTable {
public:
    void Add(const PossibleMovements& movement); // passed over when its three nodes are known

    std::span<const PossibleMovements> All() const { return movements; }
    auto Through(int node) const { // a view of pointers to them
        const auto found = byNode.find(node);
        const std::span<const int> places =
            found == byNode.end() ? std::span<const int>() : found->second;
        return places | std::views::transform([this](int place) { return &movements[place]; });
    }
    std::span<const int> After(int from, int through) const; // places in All()
    // null where there is none
    const PossibleMovements* FindMovement(int from, int through, int to) const;
    bool IsMovePossible(int from, int through, int to) const {
        return FindMovement(from, through, to) != nullptr;
    }
    bool Allows(const RouteList& path) const; // each three nodes in a row
    // The next node of a vehicle that doesn't turn; 0 where nothing leads straight on.
    int StraightOn(int from, int through) const;

private:
    std::vector<PossibleMovements> movements;
    std::unordered_map<uint64_t, std::vector<int>> byLink;
    std::unordered_map<int, std::vector<int>> byNode;
};

inline uint64_t LinkKey(int from, int to) {
    return uint64_t{static_cast<uint32_t>(from)} << 32 | static_cast<uint32_t>(to);
}

// from the lanes as they are drawn; recalculates nothing
MovementTable DoBuildMovementTable(TSNetwork& net);

#pragma once
#include "AllWayStopRecord.h"
#include <algorithm>
#include <array>
#include <span>

namespace stilt {

using Intersection = HCM6thIntersectionInformation;
using Approach = HCM6thApproachInformation;
using Movement = AWSCMovementRecord;
using Lane = AWSCLaneRecord;

// The legs in clockwise order; two of them face each other when they are 4 apart.
constexpr std::array<std::string_view, 8> ring = {"NB", "NE", "EB", "SE", "SB", "SW", "WB", "NW"};

inline std::span<Approach> approachesOf(Intersection& node) {
    return {node.approachesAtIntersection,
            static_cast<std::size_t>(std::clamp(int{node.numberOfApproaches}, 0, 10))};
}
inline int laneCount(const Approach& approach) {
    return std::clamp(int{approach.numberOfLanes}, 0, 10);
}
inline std::span<Lane> lanesOf(Approach& approach) {
    return {approach.lanesAtIntersection, static_cast<std::size_t>(laneCount(approach))};
}

// The first approach of the record with the name, or none.
inline Approach* FindApproachByName(Intersection& node, std::string_view name) {
    for (Approach& approach : approachesOf(node))
        if (approach.recordName == name) return &approach;
    return nullptr;
}

// The demand of every lane, the approaches it meets and how its turns and heavy vehicles slow it
// down. Answers whether some movement leads to a diagonal leg, which the method doesn't know.
bool prepareLanes(Intersection& node);

// Departure headways, then capacity, delay, level of service and queue of lanes, approaches and
// intersection.
void iterateHeadways(Intersection& node);
void computeResults(Intersection& node);

} // namespace stilt

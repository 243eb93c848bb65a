#pragma once
#include "TIAMovementTable.h"
#include <optional>
#include <span>
#include <string>

class TCNetwork;
class TCNode;

// Pass-by trips are on the street already: they turn in at a driveway's intersection and go on as
// they were heading.

// Where a driveway meets the street:   driveway o---o---o nodeBefore ---X intersection
struct DrivewayConnection {
    const TCNode* intersection;
    int nodeBefore; // the driveway's own node, or the last bend
    int approach; // of the intersection, on which traffic from the driveway arrives; 0 without one
};
// none at a dead end or in a loop
std::optional<DrivewayConnection> DoFindFirstIntersection(const TCNetwork& net, int node);

// from which the street feeds it: "N,S", or "NA"; beside it the others of the development
std::string GetDrivewayApproaches(const MovementTable& table, const TCNetwork& net, int node,
                                  std::span<const DrivewayConnection> driveways = {});

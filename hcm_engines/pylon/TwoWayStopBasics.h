#pragma once
#include "HcmRounding.h"
#include "TwoWayStopRecord.h"

// What every step of the two-way-stop engine asks of the record.

namespace pylon {

using Intersection = HCM6thIntersectionInformationT;
using Approach = HCM6thApproachInformationT;
using Movement = HCM6thMovementInformationT;

constexpr double notComputed = -1.0;
// a volume, or that of an impeding movement, exceeds its capacity
constexpr double overCapacity = -2.0;

constexpr int freeControl = 0, stopControl = 1;

// Compass names, counter-clockwise from east in steps of 45 degrees, by direction of travel.
enum Compass { EB, NE, NB, NW, WB, SW, SB, SE };
constexpr std::string_view compassNames[8] = {"EB", "NE", "NB", "NW", "WB", "SW", "SB", "SE"};

struct Occupancy {
    bool free[8]{};
    bool stop[8]{};
};
Occupancy directionOccupancy(const Intersection& node);

struct ControlCounts {
    int free = 0;
    int stop = 0;
};
ControlCounts countFreeAndStopApproaches(const Intersection& node);

bool hasName(const CompassName& name); // begins with a letter or a digit
char suffixLetter(const Movement& movement);

// The entries of approachesAtIntersection that count.
int listedApproaches(const Intersection& node);
// Lanes that the approach's tables can hold.
int laneCount(const Approach& approach);

bool approachNamed(const Approach& approach);
bool approachPresent(const Approach& approach);
// A movement with volume or lanes, or one that a neighbour takes into its lanes.
bool movementExists(const Approach& approach, const Movement& movement);

// A single minor approach that ends at the major street. Once the role slots are filled.
bool isTee(const Intersection& node);

void resetMovement(Movement& movement); // its results
void resetRoleSlot(Approach& slot);

} // namespace pylon

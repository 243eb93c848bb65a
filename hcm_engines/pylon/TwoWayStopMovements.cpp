#include "TwoWayStopMovements.h"
#include <algorithm>

namespace pylon {

static bool isFirstMajor(int direction, const bool (&free)[8]) {
    switch (direction) {
    case EB:
    case NE: return true;
    case NB: return !free[EB] && !free[NE] && !free[SE];
    case NW: return free[WB] || free[SW];
    case SB: return free[NW] || free[WB] || free[SW];
    case SE: return !free[EB] && !free[NE] && !free[NB];
    default: return false; // WB, SW
    }
}

// Where several approaches have the name, the last one stays.
static void copyApproachNamed(const Intersection& node, std::string_view name, Approach& target) {
    for (int i = 0; i < listedApproaches(node); ++i)
        if (node.approachesAtIntersection[i].recordName == name)
            target = node.approachesAtIntersection[i];
}

void assignApproachRoles(Intersection& node) {
    const Occupancy at = directionOccupancy(node);
    int major1 = -1, major2 = -1;
    for (int k = 0; k < 8; ++k) {
        if (!at.free[k]) continue;
        const bool first = isFirstMajor(k, at.free);
        copyApproachNamed(node, compassNames[k], first ? node.majorApproach1 : node.majorApproach2);
        (first ? major1 : major2) = k;
    }

    // A missing major approach stands opposite the other one.
    if (major1 == -1)
        major1 = (major2 + 4) % 8;
    else if (major2 == -1)
        major2 = (major1 + 4) % 8;
    // Counted on from below east, so that the first minor approach lies between the two.
    if (major1 == SB || major1 == SE) major1 -= 8;

    for (int k = 0; k < 8; ++k)
        if (at.stop[k])
            copyApproachNamed(node, compassNames[k],
                              major1 < k && k < major2 ? node.minorApproach1 : node.minorApproach2);
}

double flowRate(const Movement& movement) {
    const double peakHourFactor = movement.peakHourFactor / 100,
                 growth = movement.growthFactor / 100;
    if (!(peakHourFactor > 0 && growth > 0)) return movement.volume;
    return std::max(double(movement.volume), 0.0) / std::min(1.0, peakHourFactor) * growth;
}

static void addTraffic(Movement& to, const Movement& from) {
    const double together = to._flowRate + from._flowRate;
    if (together > 0)
        to.proportionOfHeavyVehicles = (from._flowRate * from.proportionOfHeavyVehicles +
                                        to._flowRate * to.proportionOfHeavyVehicles) /
                                       together;
    to._flowRate = together;
    to.volume += from.volume;
}

// The list is taken in order, from left to right. Beside a way straight on, two turns to one side
// are one movement; where there is none, the nearer one takes the through slot.
void assignMovementSlots(Approach& slot) {
    if (!approachNamed(slot)) return;
    const Movement* next = slot.movementsAtIntersection;
    const auto place = [&next](Movement& target) {
        target = *next++;
        target._flowRate = flowRate(target);
    };

    const auto join = [&](Movement& nearer, bool nextIsNearer) {
        Movement outer;
        place(outer);
        if (nextIsNearer) std::swap(nearer, outer);
        addTraffic(nearer, outer);
        nearer.numberOfLanes += outer.numberOfLanes;
        nearer.peds = std::max(int{nearer.peds}, int{outer.peds});
    };

    bool anyGoesOn = false;
    int rights = 0;
    for (const Movement& movement : slot.movementsAtIntersection) {
        if (!hasName(movement.recordName)) break;
        anyGoesOn |= suffixLetter(movement) == 'T';
        rights += suffixLetter(movement) == 'R';
    }
    const auto nextIs = [&next](char letter) { return suffixLetter(*next) == letter; };

    if (nextIs('U')) place(slot.movementU);
    if (nextIs('L')) place(slot.movementLeft);
    if (nextIs('L') && anyGoesOn) join(slot.movementLeft, true);
    if (nextIs('T') || nextIs('L') || (nextIs('R') && rights == 2 && !anyGoesOn))
        place(slot.movementThru);
    if (nextIs('R')) place(slot.movementRight);
    if (nextIs('R') && anyGoesOn) join(slot.movementRight, false);
}

// How they turn and what they wait for is then that of a left turn.
static void countUTurnsAsLeftTurns(Approach& slot, bool major) {
    Movement &uTurn = slot.movementU, &left = slot.movementLeft;
    if (uTurn.volume > 0 && !hasName(left.recordName)) {
        left = uTurn;
        left.recordName.bytes[2] = 'L';
        left.peds = 0;
        if (!major) left.numberOfLanes = 0; // the approach's lanes are counted without it
    } else if (uTurn.volume > 0) {
        addTraffic(left, uTurn);
        if (major) left.numberOfLanes = std::max(int{left.numberOfLanes}, int{uTurn.numberOfLanes});
    }
    uTurn = {};
    resetMovement(uTurn);
}

static bool turnsBackAcrossSeveralLanes(const Approach& opposing) {
    const auto isKnown = [](int lanes) { return lanes == 2 || lanes == 3; };
    return approachPresent(opposing) && isKnown(opposing.numberOfLanes) &&
           isKnown(opposing.movementThru.numberOfLanes);
}

void settleUTurns(Intersection& node) {
    Approach &major1 = node.majorApproach1, &major2 = node.majorApproach2;
    if (!turnsBackAcrossSeveralLanes(major2)) countUTurnsAsLeftTurns(major1, true);
    if (!turnsBackAcrossSeveralLanes(major1)) countUTurnsAsLeftTurns(major2, true);
    countUTurnsAsLeftTurns(node.minorApproach1, false);
    countUTurnsAsLeftTurns(node.minorApproach2, false);
}

static int movementPedestrians(const Approach& approach, const Movement& movement) {
    return movementExists(approach, movement) ? movement.peds : 0;
}

void setCrossingPedestrianVolumes(Intersection& node) {
    const auto rightTurn = [](const Approach& from) {
        return movementPedestrians(from, from.movementRight);
    };
    const auto leftTurn = [](const Approach& from) {
        return movementPedestrians(from, from.movementLeft);
    };
    node.majorApproach1.pedVolume =
        std::max(leftTurn(node.minorApproach1), rightTurn(node.minorApproach2));
    node.majorApproach2.pedVolume =
        std::max(rightTurn(node.minorApproach1), leftTurn(node.minorApproach2));
    node.minorApproach1.pedVolume =
        std::max(rightTurn(node.majorApproach1), leftTurn(node.majorApproach2));
    node.minorApproach2.pedVolume =
        std::max(leftTurn(node.majorApproach1), rightTurn(node.majorApproach2));
}

void setMovementExistence(Intersection& node) {
    std::fill(std::begin(node.doesMovementExist), std::end(node.doesMovementExist),
              RecordBool{false});
    RecordBool* flag = node.doesMovementExist;
    for (const Approach* major : {&node.majorApproach1, &node.majorApproach2})
        for (const Movement* m :
             {&major->movementU, &major->movementLeft, &major->movementThru, &major->movementRight})
            *flag++ = approachPresent(*major) && movementExists(*major, *m);
    for (const Approach* minor : {&node.minorApproach1, &node.minorApproach2})
        for (const Movement* m :
             {&minor->movementLeft, &minor->movementThru, &minor->movementRight})
            *flag++ = approachPresent(*minor) && movementExists(*minor, *m);
    for (const Approach* leg :
         {&node.majorApproach1, &node.majorApproach2, &node.minorApproach1, &node.minorApproach2})
        *flag++ = leg->pedVolume != -1;
}

double approachPedestrians(const Approach& approach) {
    return std::max(double(approach.pedVolume), 0.0);
}

} // namespace pylon

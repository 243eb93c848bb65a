#include "TwoWayStopCapacities.h"
#include "TwoWayStopCapacitySupport.h"
#include "TwoWayStopMovements.h"
#include <algorithm>
#include <cmath>

namespace pylon {

void clearCapacities(Movement& movement) {
    movement._movementCapacity = movement._movementCapacity_stage1 =
        movement._movementcapacity_stage2 = notComputed;
    movement._movementCapacity_TwoStage = notComputed;
}

double reduced(double capacity, double factor) {
    return capacity == notComputed ? notComputed : std::max(roundHalfUp(capacity * factor), 0.0);
}

static double crossingWidth(const Approach& leg) {
    for (const Movement* m : {&leg.movementThru, &leg.movementLeft, &leg.movementRight})
        if (movementExists(leg, *m)) return m->width;
    return 0;
}

// The share of time in which nobody is on the crosswalk. So many pedestrians that they never leave
// it make it 0.
double pedestrianImpedance(const Approach& leg, double pedSpeed) {
    if (!approachPresent(leg) || !(pedSpeed > 0)) return 1;
    return std::max(1 - approachPedestrians(leg) * (crossingWidth(leg) / pedSpeed) / 3600, 0.0);
}

double leftUTurnFlow(const Approach& major) {
    double flow = 0;
    if (movementExists(major, major.movementU)) flow += major.movementU._flowRate;
    if (movementExists(major, major.movementLeft)) flow += major.movementLeft._flowRate;
    return roundHalfUp(flow);
}

double leftUTurnCapacity(const Approach& major) {
    double flow = 0, load = 0;
    for (const Movement* turn : {&major.movementU, &major.movementLeft}) {
        if (!movementExists(major, *turn) || turn->_flowRate == 0) continue;
        if (!(turn->_movementCapacity > 0))
            return turn->_movementCapacity == overCapacity ? overCapacity : notComputed;
        flow += turn->_flowRate;
        load += turn->_flowRate / turn->_movementCapacity;
    }
    return flow / load;
}

static double leftUTurnLanes(bool withUTurn, bool withLeft, const Approach& major) {
    return (withUTurn ? double(major.movementU.numberOfLanes) : 0) +
           (withLeft ? double(major.movementLeft.numberOfLanes) : 0);
}

// The turns wait in the through lane: how much traffic arrives behind them decides how far their
// queue reaches.
static double sharedLaneQueueFree(const Approach& major, double ownQueueFree,
                                  double vehicleLength) {
    const double throughLoad =
        major.movementThru._flowRate / 1800 + major.movementRight._flowRate / 1500;
    const double bay = vehicleLength > 0
                           ? std::max(roundHalfUp(major.movementLeft.storage / vehicleLength), 0.0)
                           : 0;
    if (throughLoad >= 1) return 0;
    const double queued = 1 - ownQueueFree;
    const double probability =
        bay == 0 ? 1 - queued / (1 - throughLoad)
                 : 1 - (bay + 1) * std::sqrt(1 / (1 - std::pow(throughLoad, bay + 1))) * queued;
    return std::clamp(round3(probability), 0.0, 1.0);
}

double majorQueueFreeProbability(const Approach& major, double vehicleLength) {
    const bool withUTurn = movementExists(major, major.movementU),
               withLeft = movementExists(major, major.movementLeft);
    if (!withUTurn && !withLeft) return notComputed;
    const double flow = leftUTurnFlow(major);
    if (flow == 0) return 1;
    const double capacity = leftUTurnCapacity(major);
    if (!(capacity > 0)) return overCapacity; // they wait for ever, and block whoever meets them
    const double queueFree = 1 - flow / capacity;
    if (queueFree < 0) return overCapacity;

    return leftUTurnLanes(withUTurn, withLeft, major) > 0
               ? queueFree
               : sharedLaneQueueFree(major, queueFree, vehicleLength);
}

static void majorLeftCapacity(Approach& major, const Approach& crossed, double pedSpeed) {
    Movement& left = major.movementLeft;
    clearCapacities(left);
    if (movementExists(major, left))
        left._movementCapacity =
            reduced(left._potentialCapacity, pedestrianImpedance(crossed, pedSpeed));
}

static void minorRightCapacity(Approach& minor, const Approach& entered, double pedSpeed) {
    Movement& right = minor.movementRight;
    clearCapacities(right);
    if (movementExists(minor, right))
        right._movementCapacity =
            reduced(right._potentialCapacity,
                    pedestrianImpedance(minor, pedSpeed) * pedestrianImpedance(entered, pedSpeed));
}

// Minor right turns into the same road go before the U-turn.
static void majorUTurnCapacity(Approach& major, const Approach& minor) {
    Movement& uTurn = major.movementU;
    clearCapacities(uTurn);
    if (!movementExists(major, uTurn)) return;
    double free = 1;
    const Movement& right = minor.movementRight;
    if (movementExists(minor, right) && right._movementCapacity != notComputed &&
        right.volume > 0) {
        if (right.volume > right._movementCapacity) {
            uTurn._movementCapacity = overCapacity;
            return;
        }
        free = 1 - right.volume / right._movementCapacity;
    }
    uTurn._movementCapacity = reduced(uTurn._potentialCapacity, free);
}

QueueFree computeRankTwoCapacities(Intersection& node) {
    const double pedSpeed = node.pedSpeed;
    majorLeftCapacity(node.majorApproach1, node.minorApproach2, pedSpeed);
    majorLeftCapacity(node.majorApproach2, node.minorApproach1, pedSpeed);
    minorRightCapacity(node.minorApproach1, node.majorApproach2, pedSpeed);
    minorRightCapacity(node.minorApproach2, node.majorApproach1, pedSpeed);
    majorUTurnCapacity(node.majorApproach1, node.minorApproach2);
    majorUTurnCapacity(node.majorApproach2, node.minorApproach1);
    return {majorQueueFreeProbability(node.majorApproach1, node.vehicleLength),
            majorQueueFreeProbability(node.majorApproach2, node.vehicleLength)};
}

} // namespace pylon

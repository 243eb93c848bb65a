#include "TwoWayStopCapacities.h"
#include "TwoWayStopCapacitySupport.h"
#include <algorithm>
#include <cmath>

namespace pylon {

// A minor approach with the major traffic that it meets first (near, from the left) and last (far).
struct MinorSide {
    Approach& own;
    const Approach& opposite;
    const Approach& near;
    double leftByNear, leftByFar; // by the queues of those who turn there
};

// What queues of turning traffic on a major approach leave to those who cross it.
static double leftByQueues(double queueFree) {
    if (queueFree == notComputed) return 1;
    return queueFree == overCapacity ? 0 : queueFree;
}

static bool anyoneTurnsLeft(const Approach& major) {
    return std::any_of(std::begin(major.movementsAtIntersection),
                       std::end(major.movementsAtIntersection), [&](const Movement& listed) {
                           return suffixLetter(listed) == 'L' && movementExists(major, listed);
                       });
}

// A two-way left-turn lane of the major street that nobody there turns left from has room for one
// vehicle. Who turns back there takes room by the flow, as in any median.
static int medianStorageVehicles(const Intersection& node, const Approach& minor) {
    if (!approachPresent(minor)) return 0;
    const auto freeTurnLane = [](const Approach& major) {
        return approachPresent(major) && major.twoWayLeftTurnLane == 1 && !anyoneTurnsLeft(major);
    };
    const int storage = minor.numberOfVehiclesInMedianStorage;
    if (storage != 0) return storage;
    return freeTurnLane(node.majorApproach1) || freeTurnLane(node.majorApproach2);
}

double twoStageCapacity(int storage, double stage1, double stage2, double majorLeft,
                        double oneStage) {
    const double second = stage2 - majorLeft;
    if (second <= oneStage) return oneStage; // nobody has to wait in the median
    const double factor = round3(1 - 0.32 * std::exp(-1.3 * std::sqrt(storage)));
    const double y = round3(std::max(stage1 - oneStage, 0.0) / (second - oneStage));
    double staged = factor / (storage + 1.0) * (storage * second + oneStage);
    if (y != 1)
        staged = factor / (std::pow(y, storage + 1.0) - 1) *
                 (y * (std::pow(y, storage) - 1) * second + (y - 1) * oneStage);
    return std::max(oneStage, staged);
}

static void setTwoStageCapacity(Movement& movement, int storage, double majorLeft) {
    const double oneStage = movement._movementCapacity;
    const double stage1 = movement._movementCapacity_stage1,
                 stage2 = movement._movementcapacity_stage2;
    const bool staged =
        storage > 0 && oneStage != notComputed && stage1 != notComputed && stage2 != notComputed;
    movement._movementCapacity_TwoStage =
        staged ? roundHalfUp(twoStageCapacity(storage, stage1, stage2, majorLeft, oneStage))
               : oneStage;
}

static void rankThreeCapacity(const Intersection& node, const MinorSide& side, bool tee) {
    Movement& movement = tee ? side.own.movementLeft : side.own.movementThru;
    clearCapacities(movement);
    if (!movementExists(side.own, movement)) return;

    const Approach& entered = tee ? side.near : side.opposite;
    const double ownCrosswalk = round3(pedestrianImpedance(side.own, node.pedSpeed));
    const double farCrosswalk = round3(pedestrianImpedance(entered, node.pedSpeed));
    const double near = round3(side.leftByNear), far = round3(side.leftByFar);

    movement._movementCapacity =
        reduced(movement._potentialCapacity, round3(farCrosswalk * ownCrosswalk * near * far));
    movement._movementCapacity_stage1 =
        reduced(movement._potentialCapacity_stage1,
                round3(tee ? ownCrosswalk * near * far : ownCrosswalk * near));
    movement._movementcapacity_stage2 = reduced(movement._potentialCapacity_stage2,
                                                tee ? farCrosswalk : round3(farCrosswalk * far));
    setTwoStageCapacity(movement, medianStorageVehicles(node, side.own), leftUTurnFlow(side.near));
}

static double minorRightQueueFree(const Approach& minor) {
    const Movement& right = minor.movementRight;
    if (!movementExists(minor, right)) return 1;
    if (!(right._movementCapacity > 0)) return 0;
    return std::max(1 - right._flowRate / right._movementCapacity, 0.0);
}

// What the traffic of an opposing minor movement leaves of a crossing or of a stage of it; one
// without a capacity takes nothing.
static double leftBy(const Approach& minor, const Movement& movement, double capacity) {
    return movementExists(minor, movement) && capacity > 0
               ? std::max(1 - movement._flowRate / capacity, 0.0)
               : 1;
}

static double rankFourImpedance(const MinorSide& side, double pedSpeed) {
    const Movement& through = side.opposite.movementThru;
    const double free = side.leftByNear * side.leftByFar *
                        leftBy(side.opposite, through, through._movementCapacity_TwoStage);
    // Queues of major left turns and of the minor through movement depend on one another.
    const double adjusted = 0.65 * free - free / (free + 3) + 0.6 * std::sqrt(free);
    return adjusted * minorRightQueueFree(side.opposite) * pedestrianImpedance(side.own, pedSpeed) *
           pedestrianImpedance(side.near, pedSpeed);
}

static void rankFourCapacity(const Intersection& node, const MinorSide& side) {
    Movement& left = side.own.movementLeft;
    clearCapacities(left);
    if (!movementExists(side.own, left)) return;

    const auto crosswalk = [&](const Approach& leg) {
        const double free = pedestrianImpedance(leg, node.pedSpeed);
        return free > 0 ? free : 1;
    };
    left._movementCapacity =
        reduced(left._potentialCapacity, round3(rankFourImpedance(side, node.pedSpeed)));

    const double stage1 = crosswalk(side.own) * side.leftByNear;
    if (stage1 > 0)
        left._movementCapacity_stage1 = reduced(left._potentialCapacity_stage1, round3(stage1));

    const Approach& opposite = side.opposite;
    const double stage2 =
        crosswalk(side.near) * side.leftByFar *
        leftBy(opposite, opposite.movementThru, opposite.movementThru._movementCapacity_stage1) *
        leftBy(opposite, opposite.movementRight, opposite.movementRight._movementCapacity);
    if (stage2 > 0) left._movementcapacity_stage2 = reduced(left._potentialCapacity_stage2, stage2);

    setTwoStageCapacity(left, medianStorageVehicles(node, side.own), leftUTurnFlow(side.near));
}

QueueFree computeMovementCapacities(Intersection& node) {
    for (Approach* major : {&node.majorApproach1, &node.majorApproach2}) {
        clearCapacities(major->movementThru);
        clearCapacities(major->movementRight);
    }
    const QueueFree queueFree = computeRankTwoCapacities(node);

    const double leftBy1 = leftByQueues(queueFree.major1), leftBy2 = leftByQueues(queueFree.major2);
    const MinorSide sides[] = {
        {node.minorApproach1, node.minorApproach2, node.majorApproach1, leftBy1, leftBy2},
        {node.minorApproach2, node.minorApproach1, node.majorApproach2, leftBy2, leftBy1}};
    const bool tee = isTee(node);
    for (const MinorSide& side : sides) rankThreeCapacity(node, side, tee);
    if (!tee)
        for (const MinorSide& side : sides) rankFourCapacity(node, side);
    return queueFree;
}

} // namespace pylon

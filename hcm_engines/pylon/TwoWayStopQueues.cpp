#include "TwoWayStopResults.h"
#include <algorithm>
#include <cmath>

namespace pylon {

double queue95(double flow, double capacity, double hours) {
    if (flow == 0) return 0;
    if (capacity == 0 || !(hours > 0)) return notComputed;
    const double x = flow / capacity;
    if (x < 0) return notComputed;
    const double root = std::max((x - 1) * (x - 1) + 3600 / capacity * x / (150 * hours), 0.0);
    return round3(900 * hours * ((x - 1) + std::sqrt(root)) * capacity / 3600);
}

namespace {

struct QueueAndRatio {
    double queue = notComputed;
    double ratio = notComputed;
};

QueueAndRatio queueAndRatio(double flow, double capacity, double hours) {
    if (capacity == overCapacity) return {overCapacity, overCapacity};
    if (capacity == notComputed || capacity == 0) return {};
    const double ratio = flow / capacity;
    return {queue95(flow, capacity, hours), ratio > 0 ? round3(ratio) : notComputed};
}

void setQueueAndRatio(Movement& movement, const QueueAndRatio& values) {
    movement.QueueLength_Movement = values.queue;
    movement.volumeToCapacityRatio = values.ratio;
}

void movementQueueAndRatio(Movement& movement, const Approach& approach, double hours) {
    if (movementExists(approach, movement))
        setQueueAndRatio(movement,
                         queueAndRatio(movement._flowRate, movement._movementCapacity, hours));
}

void computeMajorQueues(Approach& major, double hours) {
    Movement &uTurn = major.movementU, &left = major.movementLeft;
    const bool uTurnsInLeftLane = movementExists(major, uTurn) && movementExists(major, left) &&
                                  uTurn.numberOfLanes == 0 && left.numberOfLanes != 0;
    if (uTurnsInLeftLane) {
        setQueueAndRatio(
            left, queueAndRatio(left._flowRate + uTurn._flowRate, left._movementCapacity, hours));
        return;
    }
    movementQueueAndRatio(uTurn, major, hours);
    movementQueueAndRatio(left, major, hours);
}

} // namespace

void computeQueuesAndRatios(Approach& slot, bool minor, double hours) {
    if (!approachPresent(slot)) return;
    for (Movement* movement :
         {&slot.movementU, &slot.movementLeft, &slot.movementThru, &slot.movementRight})
        setQueueAndRatio(*movement, {});
    if (!minor) {
        computeMajorQueues(slot, hours);
        return;
    }
    for (int lane = 0; lane < laneCount(slot); ++lane) {
        const QueueAndRatio values =
            queueAndRatio(laneFlow(lane, slot), slot.actualCapacity_Lane[lane], hours);
        slot.queueLength_Lane[lane] = values.queue;
        slot.volumeToCapacityRatio[lane] = values.ratio;
    }
}

} // namespace pylon

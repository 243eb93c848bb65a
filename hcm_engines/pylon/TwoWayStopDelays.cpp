#include "TwoWayStopCapacitySupport.h"
#include "TwoWayStopResults.h"
#include <algorithm>
#include <cmath>

namespace pylon {

// From here on a period is taken for minutes. An analysis may last three hours, and none is shorter
// than five minutes.
constexpr double shortestMinutes = 5;

double controlDelay(double flow, double capacity, double period) {
    const double hours = period >= shortestMinutes ? period / 60 : period;
    if (flow == 0) return 0;
    if (capacity == notComputed || capacity == 0) return notComputed;
    if (capacity == overCapacity) return overCapacity;
    if (!(hours > 0)) return notComputed;
    const double x = flow / capacity;
    const double root = (x - 1) * (x - 1) + 3600 / capacity * x / (450 * hours);
    if (root < 0) return notComputed;
    const double delay = round3(3600 / capacity + 900 * hours * ((x - 1) + std::sqrt(root)) + 5);
    return delay < 0 ? notComputed : delay;
}

char levelOfServiceLetter(double delay) {
    if (delay == notComputed || delay == overCapacity) return '-';
    if (!(delay >= 0)) return 'N';
    constexpr double upperBounds[] = {10, 15, 25, 35, 50};
    return static_cast<char>(
        'A' +
        (std::upper_bound(std::begin(upperBounds), std::end(upperBounds), delay) - upperBounds));
}

namespace {

void setDelay(Movement& movement, double delay) {
    movement.delay_Movement = delay;
    movement.LOS_Movement = levelOfServiceLetter(delay);
}

void majorLeftUTurnDelays(Approach& major, double period) {
    if (!approachPresent(major)) return;
    Movement &uTurn = major.movementU, &left = major.movementLeft;
    const bool hasUTurn = movementExists(major, uTurn), hasLeft = movementExists(major, left);
    const auto setOwnDelay = [&](Movement& turn) {
        setDelay(turn, controlDelay(turn._flowRate, turn._movementCapacity, period));
    };

    const bool onlyUTurnsInLane =
        uTurn.numberOfLanes > 0 && left.numberOfLanes == 0 && left.volume == 0;
    const bool oneLane =
        uTurn.numberOfLanes == 0 || double(uTurn.numberOfLanes) + left.numberOfLanes == 1;
    if (!hasUTurn || !hasLeft || !(onlyUTurnsInLane || oneLane)) {
        if (hasUTurn) setOwnDelay(uTurn);
        if (hasLeft) setOwnDelay(left);
        return;
    }
    const double flow = uTurn._flowRate + left._flowRate;
    double delay = 0;
    if (flow != 0) {
        const double capacity = leftUTurnCapacity(major);
        delay = controlDelay(flow, capacity, period);
        uTurn._movementCapacity = roundHalfUp(capacity);
        if (!onlyUTurnsInLane) left._movementCapacity = roundHalfUp(capacity);
    }
    setDelay(uTurn, delay);
    setDelay(left, onlyUTurnsInLane ? notComputed : delay);
}

void minorLaneDelays(Approach& minor, double period) {
    if (!approachPresent(minor)) return;
    for (Movement* movement :
         {&minor.movementU, &minor.movementLeft, &minor.movementThru, &minor.movementRight}) {
        movement->delay_Movement = notComputed; // minor results are given by lane
        movement->LOS_Movement = ' ';
    }
    for (int lane = 0; lane < laneCount(minor); ++lane) {
        const double delay =
            round1(controlDelay(laneFlow(lane, minor), minor.actualCapacity_Lane[lane], period));
        minor.delayMinorApproach_Lane[lane] = delay;
        minor.levelOfService_lane[lane] = levelOfServiceLetter(delay);
    }
}

// Left turns and U-turns that through traffic meets in its lane are one queue.
double delayOfTurnsInLane(const Approach& major) {
    double delay = 0;
    for (const Movement* turn : {&major.movementLeft, &major.movementU})
        if (movementExists(major, *turn)) delay = std::max(delay, double{turn->delay_Movement});
    return delay;
}

bool sharesWithLeft(int sharedCode) {
    return sharedCode == 1 || sharedCode == 3;
}
bool sharesWithRight(int sharedCode) {
    return sharedCode == 2 || sharedCode == 3;
}

bool throughSharesLeftLane(const Approach& major) {
    const Movement& through = major.movementThru;
    return movementExists(major, through) && through.numberOfLanes > 0 &&
           sharesWithLeft(through.sharedCode) &&
           (major.movementLeft._flowRate > 0 ||
            (major.movementU._flowRate > 0 && major.movementU.numberOfLanes == 0));
}

bool rightTurnSharesLeftLane(const Approach& major) {
    const Movement &through = major.movementThru, &right = major.movementRight;
    return movementExists(major, right) &&
           ((through.numberOfLanes == 0 && sharesWithRight(right.sharedCode)) ||
            (right.numberOfLanes > 0 && through.numberOfLanes == 1 && through.sharedCode == 3));
}

// What through traffic waits behind turning traffic in its lane.
double throughDelay(const Approach& major, double turnDelay, double queueFree) {
    const double queued = 1 - std::max(queueFree, 0.0);
    if (major.movementThru.numberOfLanes == 1) return round1(queued * turnDelay);
    const double lanes = major.numberOfLanes, through = major.movementThru._flowRate;
    const double besideTurns = through / lanes + major.movementLeft._flowRate;
    return besideTurns > 0 ? round1(queued * turnDelay * (through / (lanes * lanes)) / besideTurns)
                           : 0;
}

void majorThroughRightDelays(Approach& major, double queueFree) {
    if (!approachPresent(major)) return;
    if (!(major.movementU.delay_Movement > 0 || major.movementLeft.delay_Movement > 0)) return;
    const double turnDelay = delayOfTurnsInLane(major);
    Movement &through = major.movementThru, &right = major.movementRight;
    if (rightTurnSharesLeftLane(major))
        right.delay_Movement = right.numberOfLanes > 0 && right._flowRate != 0 ? turnDelay : 0;
    if (throughSharesLeftLane(major))
        through.delay_Movement = throughDelay(major, turnDelay, queueFree);
    setDelay(through, through.delay_Movement);
    setDelay(right, right.delay_Movement);
}

// Through and right movements that nothing holds up count with their flow and no delay.
double majorApproachDelay(const Approach& major) {
    const Movement* const turns[] = {&major.movementU, &major.movementLeft};
    const Movement* const movements[] = {&major.movementU, &major.movementLeft, &major.movementThru,
                                         &major.movementRight};
    const auto fails = [&](const Movement* m, double as) {
        return movementExists(major, *m) && m->_flowRate > 0 && m->delay_Movement == as;
    };
    if (std::any_of(std::begin(movements), std::end(movements),
                    [&](auto m) { return fails(m, overCapacity); }))
        return overCapacity;
    if (std::any_of(std::begin(turns), std::end(turns),
                    [&](auto m) { return fails(m, notComputed); }))
        return notComputed;

    double delays = 0, flows = 0;
    for (const Movement* m : movements) {
        if (!movementExists(major, *m)) continue;
        flows += m->_flowRate;
        if (m->delay_Movement != notComputed) delays += m->delay_Movement * m->_flowRate;
    }
    return flows == 0 ? 0 : delays / flows;
}

double minorApproachDelay(const Approach& minor) {
    double delays = 0, flows = 0;
    for (int lane = 0; lane < laneCount(minor); ++lane) {
        const double delay = minor.delayMinorApproach_Lane[lane], flow = laneFlow(lane, minor);
        if (delay == notComputed || delay == overCapacity) return delay;
        delays += delay * flow;
        flows += flow;
    }
    return flows == 0 ? 0 : delays / flows;
}

void setApproachDelay(Approach& approach, bool major) {
    approach.controlDelay_approach = notComputed;
    if (approachPresent(approach))
        approach.controlDelay_approach =
            round1(major ? majorApproachDelay(approach) : minorApproachDelay(approach));
    approach.levelOfService_approach = levelOfServiceLetter(approach.controlDelay_approach);
}

double approachFlow(const Approach& approach) {
    double flow = 0;
    for (const Movement* m : {&approach.movementU, &approach.movementLeft, &approach.movementThru,
                              &approach.movementRight})
        if (movementExists(approach, *m)) flow += m->_flowRate;
    return flow;
}

double intersectionDelay(const Intersection& node) {
    double delays = 0, flows = 0;
    for (const Approach* approach :
         {&node.majorApproach1, &node.majorApproach2, &node.minorApproach1, &node.minorApproach2}) {
        if (!approachPresent(*approach)) continue;
        const double delay = approach->controlDelay_approach, flow = approachFlow(*approach);
        if (flow == 0) continue;
        if (delay < 0) return notComputed; // without this approach the others would look like all
        delays += delay * flow;
        flows += flow;
    }
    return flows == 0 ? notComputed : round1(delays / flows);
}

} // namespace

void computeDelaysAndLevelsOfService(Intersection& node, const QueueFree& queueFree) {
    const double period = node.lenghtOfAnalysisPeriod;
    Approach &major1 = node.majorApproach1, &major2 = node.majorApproach2;
    for (Approach* major : {&major1, &major2}) {
        if (!approachPresent(*major)) continue;
        for (Movement* m :
             {&major->movementU, &major->movementLeft, &major->movementThru, &major->movementRight})
            setDelay(*m, notComputed);
        majorLeftUTurnDelays(*major, period);
    }
    minorLaneDelays(node.minorApproach1, period);
    minorLaneDelays(node.minorApproach2, period);
    majorThroughRightDelays(major1, queueFree.major1);
    majorThroughRightDelays(major2, queueFree.major2);

    setApproachDelay(major1, true);
    setApproachDelay(major2, true);
    setApproachDelay(node.minorApproach1, false);
    setApproachDelay(node.minorApproach2, false);
    node.controlDelay_intersection = intersectionDelay(node);
}

} // namespace pylon

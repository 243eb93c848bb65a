#include "TwoWayStopMovements.h"

// Conflicting flow rates. Every term becomes a whole number of vehicles before it is weighted and
// added.

namespace pylon {

static double flow(const Approach& from, const Movement& movement) {
    return movementExists(from, movement) ? movement._flowRate : 0;
}
static double uTurn(const Approach& from) {
    return roundHalfUp(flow(from, from.movementU));
}
static double left(const Approach& from) {
    return roundHalfUp(flow(from, from.movementLeft));
}
static double through(const Approach& from) {
    return roundHalfUp(flow(from, from.movementThru));
}
static double pedestrians(const Approach& leg) {
    return roundHalfUp(approachPedestrians(leg));
}

// A channelised right turn meets nobody who turns into its road ...
static double unchannelizedRight(const Approach& from) {
    return from.movementRight.rightChannelized != 0 ? 0
                                                    : roundHalfUp(flow(from, from.movementRight));
}
// ... and one in a lane of its own is out of the way of those who wait to cross behind it.
static double rightFromSharedLane(const Approach& from) {
    return from.movementRight.numberOfLanes > 0 ? 0 : roundHalfUp(flow(from, from.movementRight));
}

static void setConflicts(Movement& movement, double total, double stage1 = notComputed,
                         double stage2 = notComputed) {
    movement._conflictingFlowRate = total;
    movement._conflictingFlowRate_stage1 = stage1;
    movement._conflictingFlowRate_stage2 = stage2;
}
static void setStagedConflicts(Movement& movement, double stage1, double stage2) {
    setConflicts(movement, stage1 + stage2, stage1, stage2);
}

static double uTurnConflict(const Approach& opposing) {
    if (!approachPresent(opposing)) return notComputed;
    const double straight = flow(opposing, opposing.movementThru);
    const double right =
        opposing.movementRight.numberOfLanes > 0 ? 0 : flow(opposing, opposing.movementRight);
    if (opposing.numberOfLanes == 2) return roundHalfUp(straight + right);
    if (opposing.numberOfLanes == 3) return roundHalfUp(0.73 * straight + 0.73 * right);
    return notComputed;
}

// exists: whether the U-turn, left, through and right movements take part.
static void setMajorConflicts(Approach& own, const Approach& opposing, const Approach& crossedMinor,
                              const RecordBool* exists) {
    setConflicts(own.movementU, exists[0] ? uTurnConflict(opposing) : notComputed);
    setConflicts(own.movementLeft, exists[1] ? through(opposing) + unchannelizedRight(opposing) +
                                                   pedestrians(crossedMinor)
                                             : notComputed);
    setConflicts(own.movementThru, exists[2] ? 0 : notComputed);
    setConflicts(own.movementRight, exists[3] ? 0 : notComputed);
}

// near is the major approach whose traffic passes first, coming from the left; far the other one.
struct MinorView {
    const Approach& own;
    const Approach& opposite;
    const Approach& near;
    const Approach& far;
};

static double rightTurnConflict(const MinorView& view) {
    const double crossing = pedestrians(view.own) + pedestrians(view.far);
    const int lanes = view.near.movementThru.numberOfLanes;
    // of the through traffic that keeps to the lane entered
    const double share = lanes <= 1 ? 1 : 0.5;
    const double uTurns = lanes == 0 ? uTurn(view.far) : 0;
    return roundHalfUp(share * through(view.near) + 0.5 * rightFromSharedLane(view.near) + uTurns +
                       crossing);
}

static double throughStage1(const MinorView& view) {
    return roundHalfUp(2 * (left(view.near) + uTurn(view.near)) + through(view.near) +
                       0.5 * rightFromSharedLane(view.near) + pedestrians(view.own));
}
static double throughStage2(const MinorView& view) {
    return roundHalfUp(2 * (left(view.far) + uTurn(view.far)) + through(view.far) +
                       unchannelizedRight(view.far) + pedestrians(view.opposite));
}

static double leftStage1(const MinorView& view) {
    const int lanes = view.near.movementThru.numberOfLanes;
    if (lanes < 0) return 0;
    const double uTurns = lanes == 1 ? 0 : uTurn(view.near);
    return roundHalfUp(2 * (left(view.near) + uTurns) + through(view.near) +
                       0.5 * rightFromSharedLane(view.near) + pedestrians(view.own));
}
static double leftStage2(const MinorView& view) {
    const int lanes = view.far.movementThru.numberOfLanes;
    if (lanes < 0) return 0;
    const double opposite = 0.5 * through(view.opposite),
                 oppositeRight = 0.5 * unchannelizedRight(view.opposite);
    const double crossing = pedestrians(view.near);
    if (lanes <= 1)
        return roundHalfUp(2 * left(view.far) + through(view.far) +
                           0.5 * unchannelizedRight(view.far) + opposite + oppositeRight +
                           crossing);
    const double share = lanes == 2 ? 0.5 : 0.4;
    return roundHalfUp(2 * (left(view.far) + uTurn(view.far)) + share * through(view.far) +
                       opposite + crossing);
}

// exists: whether the left, through and right movements take part.
static void setMinorConflicts(Approach& own, const Approach& opposite, const Approach& near,
                              const Approach& far, const RecordBool* exists) {
    const MinorView view{own, opposite, near, far};
    setConflicts(own.movementU, notComputed);
    if (exists[0])
        setStagedConflicts(own.movementLeft, leftStage1(view), leftStage2(view));
    else
        setConflicts(own.movementLeft, notComputed);
    if (exists[1])
        setStagedConflicts(own.movementThru, throughStage1(view), throughStage2(view));
    else
        setConflicts(own.movementThru, notComputed);
    setConflicts(own.movementRight, exists[2] ? rightTurnConflict(view) : notComputed);
}

void computeConflictingFlows(Intersection& node) {
    Approach &major1 = node.majorApproach1, &major2 = node.majorApproach2;
    Approach &minor1 = node.minorApproach1, &minor2 = node.minorApproach2;
    const RecordBool* const exists = node.doesMovementExist;
    setMajorConflicts(major1, major2, minor2, exists);
    setMajorConflicts(major2, major1, minor1, exists + 4);
    setMinorConflicts(minor1, minor2, major1, major2, exists + 8);
    setMinorConflicts(minor2, minor1, major2, major1, exists + 11);
}

} // namespace pylon

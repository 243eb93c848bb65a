#pragma once
#include "PonApproachIds.h"
#include "PonNodeUnit.h"

// Whether two movements of one intersection cross or enter the same leg.
inline bool PathsMeet(const TCLaneGroup& one, const TCLaneGroup& other) {
    const int from = one.mLaneGroupApproachId;
    const int exit = ApproachStepsBetween(from, one.mDestinationApproachId);
    const int otherEntry = ApproachStepsBetween(from, other.mLaneGroupApproachId);
    const int otherExit = ApproachStepsBetween(from, other.mDestinationApproachId);
    return otherEntry <= exit ? otherEntry > 0 && otherExit >= exit : otherExit <= exit;
}

// Whether a turn that is only permitted waits for another movement that it meets: for who comes
// towards it, and where both enter one leg, for who turns less to the right. Who turns back also
// waits for right turns.
inline bool WaitsFor(const TCLaneGroup& turn, const TCLaneGroup& other) {
    const int from = turn.mLaneGroupApproachId;
    const int exit = ApproachStepsBetween(from, turn.mDestinationApproachId);
    const int otherEntry = ApproachStepsBetween(from, other.mLaneGroupApproachId);
    const bool comesTowards = otherEntry >= (exit == 0 ? 1 : 3) && otherEntry <= 5;
    return (comesTowards && exit <= 4 && exit < otherEntry) ||
           (turn.mDestinationApproachId == other.mDestinationApproachId &&
            exit > ApproachStepsBetween(other.mLaneGroupApproachId, other.mDestinationApproachId));
}

// Whether two movements run into each other when they have green together, each a protected or a
// permitted one.
inline bool Collide(const TCLaneGroup& one, SIM_ProtPermPhaseType green, const TCLaneGroup& other,
                    SIM_ProtPermPhaseType otherGreen) {
    return PathsMeet(one, other) && !(green == SIM_PERMITTED && WaitsFor(one, other)) &&
           !(otherGreen == SIM_PERMITTED && WaitsFor(other, one));
}

// The phase that a movement usually gets; the first other one of the plan's rings where it would be
// green together with what it crosses.
template <typename Test>
int UsualOrFreePhase(const TCTimePlan& plan, int usual, const Test& isFree) {
    if (isFree(usual)) return usual;
    for (const int phase : {2, 6, 4, 8, 1, 5, 3, 7})
        if (plan.mTimePlanRings[phase] != 0 && isFree(phase)) return phase;
    return usual;
}

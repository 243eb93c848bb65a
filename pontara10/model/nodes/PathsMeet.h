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

// The phase that a movement usually gets; the first other one of the plan's rings where it would be
// green together with what it crosses.
template <typename Test>
int UsualOrFreePhase(const TCTimePlan& plan, int usual, const Test& isFree) {
    if (isFree(usual)) return usual;
    for (const int phase : {2, 6, 4, 8, 1, 5, 3, 7})
        if (plan.mTimePlanRings[phase] != 0 && isFree(phase)) return phase;
    return usual;
}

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

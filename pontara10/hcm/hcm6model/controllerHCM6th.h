#pragma once
#include "ApproachSlots.h"
#include <limits>

class TSSignal;

// Which phase serves a lane group of a signal, and which movement it was in that signal's last HCM
// 6th analysis.
class THCM6thController {
public:
    static constexpr int kNoMovement = std::numeric_limits<int32_t>::min();

    // null for none, or more than one
    static TCPhase* GetPhaseObject(const TCLaneGroup* aLaneGroup);
    static int GetPrimePhaseId(const TSSignal& aNode, const TCLaneGroup& aLaneGroup);
    static int GetMovementIndex(const TCLaneGroup* aLaneGroup);
    // the through movement of its approach
    static int GetPrimeMovementIndex(const TCLaneGroup* aLaneGroup);
    // of its right turns
    static bool IsLaneGroupRightMost(const TCApproach& oApproach, const TCLaneGroup* oLaneGroup);
};

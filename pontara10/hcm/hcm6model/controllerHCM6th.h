#pragma once
#include "ApproachSlots.h"
#include <limits>

class TSSignal;

// Which phase serves a lane group of a signal, and which movement it was in that signal's last HCM
// 6th analysis.
class THCM6thController {
public:
    static constexpr int kNoMovement = std::numeric_limits<int32_t>::min();

    static TCPhase*
    GetPhaseObject(const TCLaneGroup* aLaneGroup); // null for none, or more than one
    static int GetPrimePhaseId(const TSSignal& aNode, const TCLaneGroup& aLaneGroup);
    static int GetMovementIndex(const TCLaneGroup* aLaneGroup);
    static int
    GetPrimeMovementIndex(const TCLaneGroup* aLaneGroup); // the through movement of its approach
    static bool IsLaneGroupRightMost(const TCApproach& oApproach,
                                     const TCLaneGroup* oLaneGroup); // of its right turns
};

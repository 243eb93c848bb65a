#pragma once
#include "SignalizedState.h"

// How drivers spread over the lanes of an approach whose turns share lanes with the through
// movement: each lane comes to carry flow in proportion to what it can discharge. The answer is the
// share of turns in the shared lanes.
class LaneVolumeBalance {
public:
    struct Movements {
        int L, T, R;
    };
    struct Lanes {
        int left, sharedLeft, through, sharedRight, right;
    };
    struct Green { // s
        float protectedLefts, permitted, beforeBlock, unblocked;
    };
    struct Equivalents { // through cars per left turn; blocked 0: the lane is never blocked
        float permitted, blocked;
    };

    LaneVolumeBalance(const SignalizedState& state, Movements movements, Lanes lanes, Green green,
                      Equivalents equivalents, float sneakers)
        : s(state), m(movements), lanes(lanes), green(green), equivalents(equivalents),
          sneakers(sneakers) {}

    // Leaves the shares alone when a movement with demand has no lane.
    void Solve(float& shareL, float& shareR);

private:
    enum Kind { Left, SharedLeft, Through, SharedRight, Right, Kinds };

    void SolveFromUserVolumes(float& shareL, float& shareR) const;
    bool EveryMovementHasLanes() const;
    void WeighEquivalents();
    void SetLaneSatFlows(float shareL, float shareR);

    const SignalizedState& s;
    const Movements m;
    const Lanes lanes;
    Green green;
    Equivalents equivalents;
    const float sneakers;

    float startFlow = 0; // veh/h/ln
    float blockedTime = 0;
    float equivalentL = 1, equivalentR = 1;
    float satFlow[Kinds] = {}; // veh/h/ln
};

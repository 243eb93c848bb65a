#pragma once
#include "host/Routines.h"
#include "timing/PhaseSet.h"

// The stages of the coordination task, and what other tasks call of it.
namespace caldrin {

void DiamondSequenceChange(Controller& c);
void UpdateWalkRecyclePermission(Controller& c);
void DecideFreeStatus(Controller& c);
bool CalculateForceOffs(Controller& c); // false: no pattern is in effect
void CalculatePermissives(Controller& c);
void DecideCorrection(Controller& c);

// by how many seconds the local counter lags the master's
int CycleOffsetError(const CoordState& coord);
void UpdateExternalPlanSelect(Controller& c); // once in a pass of the field input task
void DiamondCallsAndOmits(Controller& c);     // once in a pass of the phase control task

inline bool AnyRingStopTime(const Working& work) {
    return AnySet(work.calls.ringStopTime);
}
// The phase by which a ring keeps its place in the cycle; 0: none.
inline int KeyPhaseOf(const CoordState& coord, int ring) {
    for (const int phase :
         {coord.ringCoordPhase[ring], coord.ringReferencePhase[ring], coord.ringLagReference[ring]})
        if (IsPhaseNumber(phase)) return phase;
    return 0;
}
inline void ClearCoordinatorOmits(CoordState& coord) {
    for (auto* omits : {&coord.coordPhaseOmit, &coord.coordPedOmit, &coord.coordPedOmit2})
        Clear(*omits);
}

} // namespace caldrin

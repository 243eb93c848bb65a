#pragma once
#include "host/Routines.h"

// From the pattern that is asked for to the tables that the timing runs on: loaded, pending, and
// then in effect.
namespace caldrin {

void SelectPattern(Controller& c);
void LoadActivePattern(Controller& c);
void LoadPreemptTables(Controller& c);

void BuildPendingTimingSet(Controller& c);
void ApplyPendingTimingSet(Controller& c);
void TakeLoadedSequence(PlanState& plan);
void ApplyPendingSequence(Working& work); // at a barrier, while the controller runs free
void BuildRingPositions(PlanState& plan);
void FlagPhasesOutOfSequence(PlanState& plan);

// Changes of the running tables, made anew in every pass.
void ApplyDiamondTables(PlanState& plan);
void ApplyTimingOverrides(Controller& c);
void ApplyWalk2(Working& work);

inline bool InDiamondMode(const Working& work) {
    return work.now.unit.sequenceModeSetting == kDiamondSequenceMode;
}
// In the four-phase diamond, the green of phase 2 or 6 waits while the other ring times its
// interior clearance phases; but not once that ring waits for it in turn, as it does when a preempt
// omits the phase that would follow.
inline bool WaitsForDiamondPartner(const Working& work, int ring) {
    if (!InDiamondMode(work) || work.plan.diamondModeNow != kFourPhase) return false;
    if (ring > 1 || work.rings.ringBarrierReady[1 - ring]) return false;
    const uint8_t first = work.rings.ringCurrentPhase[0], second = work.rings.ringCurrentPhase[1];
    return ring == 0
               ? first == 2 && work.rings.phaseGreenOn[2 - 1] && (second == 15 || second == 16)
               : second == 6 && work.rings.phaseGreenOn[6 - 1] && (first == 11 || first == 12);
}
inline void ChangeOptions(PhaseRecord& phase, unsigned set, unsigned cleared = 0) {
    phase.phaseOptions = uint16_t((phase.phaseOptions & ~cleared) | set);
}

constexpr uint8_t kShortestYellow = 30; // tenths, unless short yellows are allowed

} // namespace caldrin

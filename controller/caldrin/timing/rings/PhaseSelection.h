#pragma once
#include "state/ControllerState.h"

// Which phase may follow, and with which. Rings count from 0; phases count from 1, and 0 is none.
namespace caldrin {

ConstBytes SequenceOf(const Working& work, int ring); // with its empty places
bool PhasesConcurrent(const Working& work, int a, int b);
bool SameConcurrencySet(const Working& work, int a, int b);
bool TwoRingsActive(const Working& work);
bool AllRingsAtBarrier(const RingState& rings);

uint8_t NextCalledPhaseInRing(const Working& work, int ring);
uint8_t NextCalledPhaseBeforeWrap(const Working& work, int ring);
uint8_t PhaseAfterInRing(const Working& work, int ring, int phase);
uint8_t PhaseBeforeInRing(const Working& work, int ring, int phase); // 0 for the first

bool CandidateFitsNextPhases(const Working& work, int ring, int candidate);
bool CandidateFitsCurrentPhases(const Working& work, int ring, int candidate);
// an idle ring waits to start beside it
bool CandidateConflictsIdleRing(const Working& work, int ring, int candidate);
bool ConflictingCallExists(const Working& work, int ring);
bool OtherRingHasConflictingCall(const Working& work, int ring);
bool UnservedCallExists(const Working& work);

// These set ringNextPhase.
void SelectDualEntryPhase(Working& work, int ring);
void SelectFromRedRest(Working& work, int ring);
// for all rings, and sets their crossing flags when there is a reason to cross
void SelectNextPhaseGroup(Working& work);
bool PrepareConditionalService(Working& work, int ring);
bool PrepareEarlyNextPhase(Working& work, int ring);

// An overlap that is green or clearing keeps conflicting movements waiting.
bool OverlapHoldsNextPhase(const Working& work);
bool OverlapHoldsPhase(const Working& work, int ring); // the walk of its current phase
// the walk that is called for its next
bool OverlapHoldsRingNextPhase(const Working& work, int ring);

} // namespace caldrin

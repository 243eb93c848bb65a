#pragma once
#include "SheetRow.h"

// Rows that the sheets of a signal's timing share. A sheet that words one otherwise changes its
// copy.
namespace rows {

// Of a movement; the protected phases of PED and HOLD too
SheetRow TurnType();
SheetRow ProtectedPhases();
SheetRow PermittedPhases();
SheetRow DetectorPhases();
SheetRow SwitchPhase();
SheetRow LeadingDetector();
SheetRow TrailingDetector();
SheetRow LostTimeAdjust();

// Of the cell's phase
SheetRow MinimumInitial();
SheetRow MinimumSplit();
SheetRow MaximumSplit();
SheetRow YellowTime();
SheetRow AllRedTime();
SheetRow LaggingPhase();
SheetRow AllowLeadLagOptimize();
SheetRow PhaseWeight();
SheetRow VehicleExtension();
SheetRow MinimumGap();
SheetRow TimeBeforeReduce();
SheetRow TimeToReduce();
SheetRow RecallMode();
SheetRow WalkTime();
SheetRow FlashDontWalk();
SheetRow DualEntry();
SheetRow FixedForceOff();

} // namespace rows

constexpr int kPhaseListLength = 11; // "10 11 12 13"

bool AtPhaseable(Cell c); // of a signal: a movement that can have phases, PED or HOLD
bool AtPedestrianPhase(Cell c);
// the last protected phase of the column, else the last permitted one; null for none
TSPhase* PrimePhaseOf(Cell c);

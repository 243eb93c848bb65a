#pragma once

class TSPhase;

// When a coordinated controller ends a phase's green: tenths of a second within the cycle.
int ForceOff(const TSPhase& phase);
int ForceOff170(const TSPhase& phase); // of a type 170, which ends it before "flashing don't walk"

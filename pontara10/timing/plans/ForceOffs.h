#pragma once

class TSPhase;

// When a coordinated controller ends a phase's green: tenths of a second within the cycle.
int ForceOff(const TSPhase& phase);
int ForceOff170(const TSPhase& phase); // older ones do so before the flashing don't walk

#pragma once
#include <vector>

class TSLaneGroup;
class TSTimePlan;

// A left turn that waits for a gap sees yellow, and takes it that the oncoming traffic stops as
// well. That runs on where its own left turn has its phase behind it: this one is the trap.
bool IsYellowTrap(const TSLaneGroup& leftTurn);
std::vector<const TSLaneGroup*> YellowTraps(const TSTimePlan& plan);

#pragma once
#include "PonModelTypes.h"
#include <optional>
#include <span>
#include <string>
#include <vector>

class TCNode;
class TCPhase;
class TCTimePlan;
class TSSignal;

// What the windows that time a signal have in common, without any window. Times are tenths of a
// second.

std::vector<std::string> TurnTypeChoices(int movement);
std::vector<std::string> OffsetReferenceNames(); // by eRefPos
std::vector<std::string> YieldPointNames();      // by eYieldPoint

// "C-Max" or "C-Min" for a coordinated one
std::string RecallText(const TCTimePlan& plan, int phase);
std::vector<std::string> RecallChoices(const TCTimePlan& plan, int phase);
std::optional<int> RecallByName(const std::string& name);

int SplitFloor(const TCPhase& phase); // the least minimum split: clearance, and the minimum green
                                      // or the crossing

// Phases as typed, "2 6" or "Free"; false, with a beep, for a text that is no such list. Empty and
// "None" are no phases.
bool ReadPhaseList(const std::string& text, std::span<int32_t> phases);

struct PlanWarnings {
    bool capacity = false; // some movement has more traffic than it can serve
    bool minimum = false;  // some split is shorter than it must be
    bool conflict = false; // crossing movements are green together
};
PlanWarnings WarningsOf(TSSignal& signal);
PlanWarnings WarningsOfPlan(TSSignal& signal); // of all signals that share its plan

// True, with a line in the activity log, when the node's timings are locked.
bool RefusedAsLocked(const TCNode* node);

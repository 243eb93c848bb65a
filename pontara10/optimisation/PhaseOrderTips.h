#pragma once
#include <string>

class IProgress;
class TErrorCheckBase;
class TSNetwork;

constexpr const char* kPhaseOrderTipsTitle = "Pontara Optimization: Errors and Warnings";

// Whether the optimisation before it could swap leading and lagging phases.
enum class PhaseOrderWas { Kept, Optimised };

// Tries, plan by plan, the phase orders that the optimisation was not allowed to, and tells of
// those that would save delay. It leaves every timing as it was. True when there was something to
// tell. Inside the caller's transaction.
bool ImprovementOpt(TSNetwork& net, IProgress& progress, const std::string& curZone,
                    PhaseOrderWas before, TErrorCheckBase& log);

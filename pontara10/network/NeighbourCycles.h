#pragma once
class TSTimePlan;

// What the coordinated signals next to those of a plan run at: a cycle that fits its own, or only
// others.
enum class NeighbourCycles { None, Fitting, Other };
NeighbourCycles CyclesAround(const TSTimePlan& plan);

#pragma once
class TSTimePlan;

// Takes time from the phases that have most of it beyond their minimum splits, until all fit into
// the cycle (tenths of a second) again; false, and nothing changed, when not even these do. Start
// times follow with the next calculation.
bool FitSplitsInto(TSTimePlan& plan, int cycle);

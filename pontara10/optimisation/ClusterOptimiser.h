#pragma once
#include <string>

class OffsetOptimiser;

// Shifts groups of signals as blocks: first what lies beyond each link that cuts the network in
// two, then the groups that coordinatability factors of at least `mincf` tie together. A group with
// a signal that is locked or outside the zones stays.
void ClusterOptimize(OffsetOptimiser& optimiser, int mincf, const std::string& curZone,
                     int time_step);

#pragma once
#include "PonMOECalcUnit.h"
#include "ZoneInfo.h"
#include <vector>

class TSNetwork;

// A cycle length that has been tried: what it gives, and the timings of all signals at it.
struct CycleCandidate {
    std::unique_ptr<TCicleOptimizationMOEInfo> moe;
    std::unique_ptr<TNetNodesTimePlans> plans;
};
// at least one; all list the same zones in the same order
using CycleCandidates = std::vector<CycleCandidate>;
using ZoneChoices = std::vector<int>; // a candidate for each of these zones

// The best candidate of each zone. Neighbours, the most closely tied first, take a common one where
// the platoons between them are worth more than their own best cycles.
ZoneChoices findCycle2(TSNetwork& net, const CycleCandidates& optimize_infos,
                       const std::string& zones_scope);

// Gives each zone the timings of its candidate, and frees the signals of the scope that have nobody
// to be coordinated with.
void UpdatePlans(TSNetwork& net, const ZoneChoices& bestCycs, const CycleCandidates& candidates,
                 const std::string& curZone);

// The sum over the zones, each at its candidate.
TZoneMOEInfo CombinedMeasures(const CycleCandidates& candidates, const ZoneChoices& choices);

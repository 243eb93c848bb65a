#pragma once
#include "PonModelTypes.h"
#include <vector>

class TCNode;

// The way up a street to whatever sends its traffic in platoons or breaks them up. Bends and the
// free legs of stop-controlled intersections are passed. A walk that comes to a node twice finds
// nothing.

// A signal, a roundabout, a stop or yield sign, or the end of the street; null for none.
const TCNode* FindUpstreamNode(const TCNode& node, int approach);
std::vector<int> NodesOnWayUpstream(const TCNode& node, int approach); // all that the walk looks at
int GetUpstreamDistance(const TCNode& node, int approach);             // to it, feet

// Whether traffic that leaves `from` towards its neighbour `next` comes to the target without
// meeting a signal or a sign.
bool ReachesNodeAlongFreeRoute(int target, const TCNode& from, int next);
bool PhaseLeadsToNode(int target, const TCNode& signal, int phase);
// only coordinated signals have one
bool ReferencePhaseLeadsToNode(int target, const TCNode& signal);

// The signal upstream whose platoons come to a coordinated signal at the same time in every cycle;
// null for none.
const TCNode* FindCoordinatedUpstreamSignal(const TCNode& node, int approach);

int CountApproaches(const TCNode& node, SIM_UnsigAproachType control);
int CycleSeconds(const TCNode& signal); // 0 without a plan

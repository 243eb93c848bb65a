#pragma once
#include "IntegerValuesList.h"

class TCNetwork;
class TSTimePlan;

// A cluster is the signals that share one plan: one controller runs them all.
constexpr int kMostClusterNodes = 8;

// Afterwards just these signals share a plan: this one, or another cluster's that has more of them.
// Those that leave get a copy of their own. One step to undo; nothing but a line in the activity
// log when the timings of one of them are locked.
bool SetTimingCluster(TSTimePlan& plan, const TIntegerValuesList& signalIds);

// Gives the node a colour that none of the others has, unless it has one already.
void GiveClusterColour(TCNetwork& net, int node, const TIntegerValuesList& others);

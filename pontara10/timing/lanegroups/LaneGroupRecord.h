#pragma once
#include "PonCalcNetworkUnit.h"

// Queues, greens, phases and weight of a signal's lane group, as the records of a run keep them.
TNonMOEData DataBesideMeasures(TSLaneGroup& group, const OptRunState& run);

// How many times the delay of a signal's lane group counts in the score of an offset optimisation.
int OffsetDelayWeight(const TSLaneGroup& group);

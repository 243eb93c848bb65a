#include "NeighbourCycles.h"
#include "PonNodeSUnit.h"

NeighbourCycles CyclesAround(const TSTimePlan& plan) {
    NeighbourCycles found = NeighbourCycles::None;
    for (const TSSignal* signal : plan.Signals())
        ForEachApproach(*signal, [&](const TSApproach& link) {
            int entry = 0;
            const int next = signal->FindNextIntersection(link.mApproachId, entry, false);
            const TCNode* node = signal->GetNodeNet().NetNode(next);
            const TCTimePlan* other = node ? node->Plan() : nullptr;
            if (!other || other == &plan || other->TimePlanControlTypeIsActuated()) return;
            if (other->IsIntCompatCycle(plan.mTimePlanCycle))
                found = NeighbourCycles::Fitting;
            else if (found == NeighbourCycles::None)
                found = NeighbourCycles::Other;
        });
    return found;
}

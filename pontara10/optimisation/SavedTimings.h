#pragma once
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "ZoneInfo.h"
#include <functional>

// The signals that have a plan, by id; and the plans, each once.
std::vector<TSSignal*> SignalsOf(const TCNetwork& net);
std::vector<TSTimePlan*> PlansOf(const TCNetwork& net);
inline int FirstNodeOf(const TCTimePlan& plan) {
    return plan.mTimePlanNodesIds[1];
}

// Timings are put back inside the caller's transaction, whose end recalculates them.
std::unique_ptr<TNetNodesTimePlans> SaveNetNodesTimePlans(TCNetwork& net);
void RestoreNetNodesTimePlans(TCNetwork& net, const TNetNodesTimePlans& time_plans);
void RestoreZoneTimePlans(TCNetwork& net, const std::string& zones,
                          const TNetNodesTimePlans& time_plans);
void TakeTiming(TSTimePlan& plan, const TSTimePlan& from); // which may be of a copy
void RestoreNodeTimePlan(TSTimePlan& plan, const TNetNodesTimePlans& time_plans);

// Work that tries timings, as one step to undo. When it fails, the timings are those from before
// and the error goes on.
void OptimiseInOneStep(TSNetwork& net, const std::function<void()>& work);

// Calculates what has been changed so far in the open transaction.
void RecalculateNow(TCNetwork& net);

// The network's optimisation state for a while.
class OptimisationState {
public:
    OptimisationState(TCalcNetwork& network, SIM_NetOptimizationState state)
        : net(network), former(std::exchange(net.mNetOptimizationState, state)) {}
    ~OptimisationState() { net.mNetOptimizationState = former; }
    OptimisationState(const OptimisationState&) = delete;
    OptimisationState& operator=(const OptimisationState&) = delete;

private:
    TCalcNetwork& net;
    const SIM_NetOptimizationState former;
};

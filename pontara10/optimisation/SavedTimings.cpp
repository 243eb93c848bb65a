#include "SavedTimings.h"

std::vector<TSSignal*> SignalsOf(const TCNetwork& net) {
    std::vector<TSSignal*> found;
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (TSSignal* signal = AsSignal(net.NetNode(id)); signal && signal->SPlan())
            found.push_back(signal);
    return found;
}

std::vector<TSTimePlan*> PlansOf(const TCNetwork& net) {
    std::vector<TSTimePlan*> plans;
    for (const TSSignal* signal : SignalsOf(net))
        if (FirstNodeOf(*signal->SPlan()) == signal->mNodeId) plans.push_back(signal->SPlan());
    return plans;
}

std::unique_ptr<TNetNodesTimePlans> SaveNetNodesTimePlans(TCNetwork& net) {
    auto saved = std::make_unique<TNetNodesTimePlans>();
    for (const TSTimePlan* plan : PlansOf(net)) {
        auto& copy = saved->mNodesTimePlans[FirstNodeOf(*plan)];
        copy.reset(static_cast<TSTimePlan*>(net.Make(OT_TIME_PLAN).release()));
        copy->Assign(net, *plan);
        copy->LeaveNetwork();
    }
    return saved;
}

void TakeTiming(TSTimePlan& plan, const TSTimePlan& from) {
    plan.Assign(plan.GetTimePlanNet(), from);
    plan.mFactorsRead = plan.mInputsRead = {}; // another network counts its changes for itself
    plan.AddToTimePlanChanges(dirTiming);
    plan.FindPhaseLgLists();
}

void RestoreNodeTimePlan(TSTimePlan& plan, const TNetNodesTimePlans& time_plans) {
    const TSTimePlan* saved = time_plans.mNodesTimePlans[FirstNodeOf(plan)].get();
    if (!saved) return;
    plan.saveForUndo();
    TakeTiming(plan, *saved);
}

void RestoreNetNodesTimePlans(TCNetwork& net, const TNetNodesTimePlans& time_plans) {
    for (TSTimePlan* plan : PlansOf(net)) RestoreNodeTimePlan(*plan, time_plans);
}

void RestoreZoneTimePlans(TCNetwork& net, const std::string& zones,
                          const TNetNodesTimePlans& time_plans) {
    for (TSTimePlan* plan : PlansOf(net))
        if (net.NodeInZone(FirstNodeOf(*plan), zones)) RestoreNodeTimePlan(*plan, time_plans);
}

void OptimiseInOneStep(TSNetwork& net, const std::function<void()>& work) {
    NetTrans trans(net);
    const auto before = SaveNetNodesTimePlans(net);
    try {
        work();
    } catch (...) {
        RestoreNetNodesTimePlans(net, *before);
        trans.end(efRecalc);
        throw;
    }
    trans.end(efRecalc);
}

void RecalculateNow(TCNetwork& net) {
    NetTrans(net, false).end({efRecalc, efNoUpdate});
}

#include "FreeSignals.h"
#include "SavedTimings.h"

FreeSignals::FreeSignals(const TCNetwork& net) {
    for (const TSTimePlan* plan : PlansOf(net)) {
        if (!plan->TimePlanControlTypeIsActuated()) continue;
        Control& control = former[FirstNodeOf(*plan)];
        control.type = plan->mTimePlanControlType;
        for (int id = 1; id <= kMaxPhaseId; ++id)
            if (const TSPhase* phase = plan->GetPhaseObject(id))
                control.recalls[id] = phase->mPhaseRecall;
    }
}

void FreeSignals::Free(TSTimePlan& plan) const {
    plan.UpdateTimePlanControllerType(false);
    const auto found = former.find(FirstNodeOf(plan));
    if (found == former.end()) return;
    plan.saveForUndo();
    plan.mTimePlanControlType = found->second.type;
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (TSPhase* phase = plan.GetPhaseObject(id))
            phase->mPhaseRecall = found->second.recalls[id];
    plan.AddToTimePlanChanges({dirTiming, dirAct});
}

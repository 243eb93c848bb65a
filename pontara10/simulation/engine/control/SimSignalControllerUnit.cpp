#include "SimSignalControllerUnit.h"
#include "SimCIActuateUnit.h"
#include "SimPretimedUnit.h"
#include "SimSchedulerUnit.h"
#include "SimVirtualControllerUnit.h"

namespace quillon {

MomentOfSplit AtMomentOfSplit(int elapsed, int yellowFrom, int redFrom) {
    if (elapsed >= redFrom) return {INDICATION_RED, redFrom};
    if (elapsed >= yellowFrom) return {INDICATION_YELLOW, yellowFrom};
    return {INDICATION_GREEN, 0};
}

void TActStat::SetPedestrianTime(int ring, int elapsed, int walk, int dontWalk) {
    if (elapsed > walk + dontWalk) return;
    pedItvl[ring] = elapsed <= walk ? pedWalk : pedFlashingDontWalk;
    pedTime10[ring] = elapsed <= walk ? walk - elapsed : walk + dontWalk - elapsed;
}

TSignalController::TSignalController(SimContext& context, const TCNode& node)
    : ::TSignalController(node), sim(context),
      mPlan(std::static_pointer_cast<TQuillonSTimePlan>(node.GetTimePlan())) {
    mSignalControllerNodeIds.items = mPlan->mTimePlanNodesIds.items;
    mControllerNodeNumber = mPlan->mTimePlanNodeNumber;
    mSignalControllerCycle = mPlan->mTimePlanCycle;
}

bool TSignalController::HasPhase(int phase) const {
    return ByPhase<int>::Holds(phase) && mPlan->GetCPhaseObject(phase) &&
           mPlan->mTimePlanRings[phase] > 0;
}

std::shared_ptr<::TSignalController> MakeSignalController(SimContext& context, TCNode& node) {
    const SIM_ControlTypeEnum control = node.Plan()->mTimePlanControlType;
    if (control == PRETIMED_CONTROLLER_TYPE)
        return std::make_shared<TPretimedController>(context, node);
    if (control == NTCIP_CONTROLLER_TYPE)
        return std::make_shared<TVirtualController>(context, node);
    if (control == ACT_COORDINATED_CONTROLLER_TYPE) {
        int type = 0, map = 0;
        const int port = context.gScheduler.NodeCIRecordId(node.mNodeId, type, map);
        if (auto real = port > 0 ? TActuatedCI::Create(context, node, port, type, map) : nullptr)
            return real;
    }
    return std::make_shared<TActuatedController>(context, node);
}

} // namespace quillon

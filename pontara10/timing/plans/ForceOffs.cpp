#include "ForceOffs.h"
#include "PonPhasesUnit.h"
#include "PonTimePlansUnit.h"
#include "Wrapping.h"

int ForceOff(const TSPhase& phase) {
    return ModCycle(phase.GetExtendedSplitFinishTime() - phase.PhaseYelPlusRedTime(),
                    phase.SPlan()->mTimePlanCycle);
}

int ForceOff170(const TSPhase& phase) {
    const TSTimePlan& plan = *phase.SPlan();
    const bool reference = plan.mTimePlanControlType == ACT_COORDINATED_CONTROLLER_TYPE &&
                           plan.IsRefPhase(phase.mPhaseId);
    const bool clears = phase.mIsPedestrianPhase && (reference || phase.mPhaseRecall > MIN_RECALL);
    return ModCycle(ForceOff(phase) - (clears ? phase.mFlashDontWalkTime : 0), plan.mTimePlanCycle);
}

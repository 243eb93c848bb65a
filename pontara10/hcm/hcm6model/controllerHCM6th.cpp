#include "controllerHCM6th.h"
#include "HcmSignalAnalysis.h"
#include "PhaseSettings.h"
#include "PonNodeSUnit.h"

TCPhase* THCM6thController::GetPhaseObject(const TCLaneGroup* aLaneGroup) {
    const bool hasPhase =
        aLaneGroup && aLaneGroup->GetNode().IsSignal() &&
        aLaneGroup->LaneGroupApproach().IsPhaseable(aLaneGroup->mLaneGroupDirection);
    return hasPhase ? SinglePrimePhase(*aLaneGroup) : nullptr;
}

int THCM6thController::GetPrimePhaseId(const TSSignal& aNode, const TCLaneGroup& aLaneGroup) {
    return aNode.GetPrimePhaseId(aLaneGroup.mLaneGroupApproachId, aLaneGroup.mLaneGroupDirection)
        .phase;
}

int THCM6thController::GetMovementIndex(const TCLaneGroup* aLaneGroup) {
    if (!aLaneGroup) return kNoMovement;
    const int movement = SignalHCM6thSupportParseData::GetCurrentLocalIndex(
        AsSignal(&aLaneGroup->GetNode()), aLaneGroup);
    return movement > 0 ? movement : kNoMovement;
}

int THCM6thController::GetPrimeMovementIndex(const TCLaneGroup* aLaneGroup) {
    const int k = LookupLocalApproachIndex(GetMovementIndex(aLaneGroup));
    return k > 0 ? ThruMovement(k) : kNoMovement;
}

bool THCM6thController::IsLaneGroupRightMost(const TCApproach& oApproach,
                                             const TCLaneGroup* oLaneGroup) {
    const TCLaneGroup* second = oApproach.GetLaneGroup(LN_RIGHT_TURN_2);
    return AreLaneGroupsEqual(second ? second : oApproach.GetLaneGroup(LN_RIGHT_TURN), oLaneGroup);
}

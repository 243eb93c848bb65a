#include "YellowTraps.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"

namespace {

// The left turn of the oncoming approach, where it may go through gaps.
bool WaitsForGaps(const TSSignal& signal, const TSApproach& oncoming, int towards) {
    const int movement = oncoming.FindDirectionToApproach(towards) - 1;
    const TSLaneGroup* left = SLaneGroup(signal, oncoming.mApproachId, movement);
    if (!left && movement == LN_THRU) left = oncoming.GetLG(LN_LEFT_TURN);
    if (!left || !CarriesTraffic(*left)) return false;
    const std::string type = TCSignal::TurnTypeName(
        signal.GetLaneGroupTurnType(oncoming.mApproachId, left->mLaneGroupDirection));
    return type == "Perm" || type == "pm+pt";
}

} // namespace

bool IsYellowTrap(const TSLaneGroup& leftTurn) {
    const TSApproach& leg = leftTurn.SLaneGroupSApproach();
    if (leftTurn.mLaneGroupDirection >= leg.GetConjMovement()) return false; // no left turn
    const TSSignal& signal = *leftTurn.Signal();
    const TSApproach* oncoming = SApproach(signal, leg.OncomingFlowAppId());
    const int phase = leftTurn.PhaseId(SIM_PROTECTED, 0);
    return oncoming && phase > 0 && signal.SPlan()->GetLagging(phase) &&
           WaitsForGaps(signal, *oncoming, leg.mApproachId);
}

std::vector<const TSLaneGroup*> YellowTraps(const TSTimePlan& plan) {
    std::vector<const TSLaneGroup*> traps;
    for (const TSSignal* signal : plan.Signals())
        ForEachLaneGroup(*signal, [&](const TSLaneGroup& group) {
            if (IsYellowTrap(group)) traps.push_back(&group);
        });
    return traps;
}

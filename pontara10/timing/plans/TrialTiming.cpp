#include "TrialTiming.h"

TrialTiming::TrialTiming(TSTimePlan& timePlan, Departures departures)
    : plan(timePlan), planBlock(timePlan), planResults(timePlan) {
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (const TSPhase* object = plan.GetPhaseObject(phase))
            phases.push_back({phase, *object, object->actinfo});
    for (TSSignal* signal : plan.Signals()) {
        signals.push_back({signal, signal->mNodeCurChanges, signal->mSignal_NeedsMOE,
                           signal->mSignal_NeedsRecalc});
        ForEachApproach(*signal, [&](TSApproach& approach) {
            approaches.push_back({&approach, approach});
        });
        ForEachLaneGroup(*signal, [&](TSLaneGroup& group) {
            groups.emplace_back(&group, LaneGroupState(group));
            if (departures == Departures::Change) departed.emplace_back(&group, group.depFlows);
        });
    }
}

TrialTiming::~TrialTiming() {
    if (kept) return;
    static_cast<TimePlanBlock&>(plan) = planBlock;
    static_cast<TimePlanResults&>(plan) = planResults;
    for (const Phase& former : phases)
        if (TSPhase* object = plan.GetPhaseObject(former.id)) {
            static_cast<PhaseBlock&>(*object) = former.block;
            object->actinfo = former.actinfo;
        }
    for (const Signal& former : signals) {
        former.signal->mNodeCurChanges = former.changes;
        former.signal->mSignal_NeedsMOE = former.needsMOE;
        former.signal->mSignal_NeedsRecalc = former.needsRecalc;
    }
    for (const Approach& former : approaches)
        static_cast<ApproachBlock&>(*former.approach) = former.block;
    for (const auto& [group, state] : groups) state.RestoreTo(*group);
    for (auto& [group, flows] : departed) group->depFlows = flows;
}

#include "TrialTiming.h"

TrialTiming::TrialTiming(TSTimePlan& timePlan, Departures departures)
    : plan(timePlan), planBlock(timePlan), planResults(timePlan) {
    for (int phase = 1; phase <= kMaxPhaseId; ++phase)
        if (const TSPhase* object = plan.GetPhaseObject(phase)) phases.push_back({phase, *object, object->actinfo});
    for (TSSignal* signal : plan.Signals()) {
        signals.push_back({signal, signal->mNodeCurChanges, signal->mSignal_NeedsMOE, signal->mSignal_NeedsRecalc});
        ForEachApproach(*signal, [&](TSApproach& approach) { approaches.push_back({&approach, approach}); });
        ForEachLaneGroup(*signal, [&](TSLaneGroup& group) {
            groups.emplace_back(&group, LaneGroupState(group));
            if (departures == Departures::Change) departed.emplace_back(&group, group.depFlows);
        });
    }
}

TrialTiming::~TrialTiming() {
    static_cast<TimePlanBlock&>(plan) = planBlock;
    static_cast<TimePlanResults&>(plan) = planResults;
    for (const Phase& kept : phases)
        if (TSPhase* object = plan.GetPhaseObject(kept.id)) {
            static_cast<PhaseBlock&>(*object) = kept.block;
            object->actinfo = kept.actinfo;
        }
    for (const Signal& kept : signals) {
        kept.signal->mNodeCurChanges = kept.changes;
        kept.signal->mSignal_NeedsMOE = kept.needsMOE;
        kept.signal->mSignal_NeedsRecalc = kept.needsRecalc;
    }
    for (const Approach& kept : approaches) static_cast<ApproachBlock&>(*kept.approach) = kept.block;
    for (const auto& [group, state] : groups) state.RestoreTo(*group);
    for (auto& [group, flows] : departed) group->depFlows = flows;
}

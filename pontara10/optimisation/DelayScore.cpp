#include "DelayScore.h"
#include "LaneGroupRecord.h"
#include "SavedTimings.h"

int64_t TotalSignalDelay(const TCNetwork& net) {
    int64_t total = 0;
    for (const TSSignal* signal : SignalsOf(net)) total += signal->CalcSignalNodeDelay();
    return total;
}

DelayScore::DelayScore(const TCNetwork& network) : net(network) {
    for (const TSSignal* signal : SignalsOf(net))
        ForEachLaneGroup(*signal, [&](TSLaneGroup& group) {
            if (group.mLGTotalVolume != 0)
                groups.emplace(&group, Group{&group, OffsetDelayWeight(group)});
        });
    for (auto& [group, entry] : groups)
        for (int input = 1; input < group->inpFlow.numFlows(); ++input)
            if (const auto source = groups.find(group->inpFlow.GetLGInp(input));
                source != groups.end())
                source->second.fed.push_back(&entry);
    Reread();
}

int64_t DelayScore::Reread() {
    return total = TotalSignalDelay(net);
}

int64_t DelayScore::RecalcTotalSignalDelay(std::span<TSTimePlan* const> changed) {
    // The mark tells a signal's lane groups that their own greens have changed, whatever their
    // arrivals do.
    const auto mark = [&](bool greensChanged) {
        for (const TSTimePlan* plan : changed)
            for (const int id : plan->NodeIds())
                if (TSSignal* signal = AsSignal(net.NetNode(id)))
                    signal->mSignal_NeedsRecalc = greensChanged;
    };
    mark(true);
    for (const int scenario : {SIM_50_TH_PERCENTILE, SIM_90_TH_PERCENTILE})
        Propagate(changed, scenario);
    mark(false);
    return total;
}

void DelayScore::List(Group& group) {
    if (std::exchange(group.listedIn, round) != round) listed.push_back(&group);
}

// Each pass carries the platoons one signal further. Who is on the list stays there, since a pass
// builds on the one before.
void DelayScore::Propagate(std::span<TSTimePlan* const> changed, int scenario) {
    ++round;
    listed.clear();
    for (const TSTimePlan* plan : changed)
        for (const int id : plan->NodeIds())
            ForEachLaneGroup(*net.NetNode(id), [&](const TSLaneGroup& group) {
                if (const auto found = groups.find(&group); found != groups.end())
                    List(found->second);
            });

    const int kept = scenario == SIM_50_TH_PERCENTILE ? 0 : 1;
    for (int pass = 1; pass <= kFlowPasses; ++pass)
        for (size_t i = 0, count = listed.size(); i < count; ++i) {
            const Group& entry = *listed[i];
            TSLaneGroup& group = *entry.group;
            const auto departures = [&] {
                return std::pair(group.depFlowsVer[scenario][pass],
                                 group.bDepartsChanged[scenario][pass]);
            };
            const auto departuresBefore = departures();
            const int64_t delayBefore = group.mDelayLG[kept][kFlowPasses];
            TSSignal& signal = *group.Signal();
            group.SetDeparts(signal.SPlan()->actCycles[scenario], signal, scenario, pass);
            total += entry.weight * (group.mDelayLG[kept][kFlowPasses] - delayBefore);
            if (pass < kFlowPasses && departures() != departuresBefore)
                for (Group* downstream : entry.fed) List(*downstream);
        }
}

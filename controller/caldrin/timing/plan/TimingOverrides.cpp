#include "timing/plan/NumberedEntry.h"
#include "timing/plan/Plan.h"
#include <algorithm>

// What preemption, priority and the second walk change in the running phase table.
namespace caldrin {
namespace {

void Lower(uint8_t& time, uint8_t limit) {
    time = std::min(time, limit);
}
void ReplaceUnlessZero(uint8_t& time, uint8_t replacement) {
    if (replacement) time = replacement;
}

void RestoreTimes(PhaseRecord& phase, const PhaseRecord& saved) {
    for (const auto time : {&PhaseRecord::phaseWalk, &PhaseRecord::phasePedestrianClear,
                            &PhaseRecord::phaseMinimumGreen, &PhaseRecord::phaseYellowChange,
                            &PhaseRecord::phaseRedClear, &PhaseRecord::phaseMaximumInitial})
        phase.*time = saved.*time;
    for (const auto time : {&PhaseRecord::phaseMaximum1, &PhaseRecord::phaseMaximum2,
                            &PhaseRecord::phaseDynamicMaxLimit})
        phase.*time = saved.*time;
}

void OverrideTimes(Working& work, int p) {
    PhaseRecord& phase = work.plan.phaseTableNow[p];
    const PreemptTimingValues& values = work.preempt.preemptTimingValues;
    const auto hurry = [&] {
        if (values.yellow >= kShortestYellow || work.now.unit.allowShortYellow)
            Lower(phase.phaseYellowChange, values.yellow);
        Lower(phase.phaseRedClear, values.red);
        phase.phaseMaximumInitial = 0;
    };
    switch (work.preempt.preemptTimingCode) {
    case kEntryTiming:
        Lower(phase.phaseMinimumGreen, values.minimumGreen);
        Lower(phase.phaseWalk, values.walk);
        Lower(phase.phasePedestrianClear, values.pedClear);
        return hurry();
    case kTrackTiming:
        ReplaceUnlessZero(phase.phaseMinimumGreen, values.minimumGreen);
        return hurry();
    case kExitTiming:
        ReplaceUnlessZero(phase.phasePedestrianClear, values.pedClear);
        ReplaceUnlessZero(phase.phaseYellowChange, values.yellow);
        return ReplaceUnlessZero(phase.phaseRedClear, values.red);
    case kPriorityMaximumTiming:
        if (!work.preempt.priorityMaximum) return;
        phase.phaseMaximum1 = phase.phaseMaximum2 = work.preempt.priorityMaximum;
        if (phase.phaseDynamicMaxLimit) phase.phaseDynamicMaxLimit = work.preempt.priorityMaximum;
        return;
    case kRestoreTiming:
        work.plan.walk2SavedWalk[p] = 0; // it may be a walk that the entry had shortened
        return RestoreTimes(phase, work.plan.phaseTableSaved[p]);
    }
}

void ApplyTimingCode(Controller& c) {
    PreemptState& preempt = c.work.preempt;
    for (int p = 0; p < kPhases; ++p) OverrideTimes(c.work, p);
    if (preempt.preemptTimingCode == kRestoreTiming) preempt.preemptTimingCode = 0;
    const auto* set = NumberedEntry(c.db.alternateTimes, preempt.priorityTimingSet);
    if (preempt.preemptTimingCode != kPriorityAlternateTiming || !set) return;
    for (const AlternatePhaseTimes& times : *set)
        if (PhaseRecord* phase = NumberedEntry(c.work.plan.phaseTableNow, times.phase))
            ReplaceUnlessZero(phase->phaseMinimumGreen, times.phaseMinimumGreen);
}

void EnablePhases(PlanState& plan, ConstBytes phases) {
    for (const uint8_t number : phases)
        if (PhaseRecord* phase = NumberedEntry(plan.phaseTableNow, number))
            ChangeOptions(*phase, kPhaseEnabled);
}

void RestoreEnables(PlanState& plan) {
    for (int p = 0; p < kPhases; ++p)
        ChangeOptions(plan.phaseTableNow[p], plan.phaseTableSaved[p].phaseOptions & 0xFF, 0xFF);
}

void EnablePriorityPhases(PlanState& plan, PreemptState& preempt) {
    const PriorityRecord* request =
        NumberedEntry(plan.priorityRecord, preempt.preemptSelected - kPreempts);
    // it is asked for also when a preempt takes over
    if (!request && preempt.priorityPhaseEnable != kRestoreTiming) return;
    if (request && preempt.priorityPhaseEnable == 1)
        return EnablePhases(plan, {request->priorityPhases, 4});
    RestoreEnables(plan);
    Clear(preempt.priorityWaiting);
    Clear(preempt.priorityServed);
    preempt.priorityPhaseEnable = 0;
}

void EnableTrackPhases(PlanState& plan, PreemptState& preempt) {
    const PreemptRecord* running = NumberedEntry(plan.preempt, preempt.preemptSelected);
    if (running && preempt.trackPhaseEnable == 1) EnablePhases(plan, running->preemptTrackPhase);
    if (running && preempt.trackPhaseEnable == 2) EnablePhases(plan, running->preemptCyclingPhase);
    if (preempt.trackPhaseEnable != kRestoreTiming) return;
    RestoreEnables(plan);
    preempt.trackPhaseEnable = 0;
}

} // namespace

void ApplyTimingOverrides(Controller& c) {
    PlanState& plan = c.work.plan;
    PreemptState& preempt = c.work.preempt;
    if (preempt.preemptTimingCode) ApplyTimingCode(c);
    for (int overlap = 1; overlap <= kOverlaps && preempt.applyAllowedOverlaps; ++overlap)
        if (!std::ranges::count(preempt.allowedOverlapList, overlap))
            std::ranges::fill(BytesOf(c.work.now.overlap[overlap - 1])
                                  .first(8 + c.work.overlaps.overlapExtraIncluded),
                              0);
    EnablePriorityPhases(plan, preempt);
    EnableTrackPhases(plan, preempt);
    for (int p = 0; p < kPhases; ++p)
        ReplaceUnlessZero(plan.phaseTableNow[p].phaseMinimumGreen, preempt.minimumGreenOverride[p]);
    if (std::ranges::count(preempt.minimumGreenOverride, 0) == kPhases)
        preempt.minimumGreenOverridden = 0;
}

void ApplyWalk2(Working& work) {
    PlanState& plan = work.plan;
    for (int p = 0; p < kPhases; ++p) {
        uint8_t& walk = plan.phaseTableNow[p].phaseWalk;
        uint8_t& saved = plan.walk2SavedWalk[p];
        const uint8_t walk2 = plan.phaseWalkRecord[p].walk2Time;
        plan.walk2InEffect[p] = work.detectors.walk2Request[p] && walk2;
        // no walk is shorter, and 0 would never be put back
        if (plan.walk2InEffect[p] && !saved)
            saved = std::max<uint8_t>(std::exchange(walk, walk2), 1);
        else if (!plan.walk2InEffect[p] && saved)
            walk = std::exchange(saved, 0);
    }
}

} // namespace caldrin

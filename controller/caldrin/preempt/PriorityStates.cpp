#include "preempt/PreemptSequence.h"

namespace caldrin {

PreemptSequence::Next PreemptSequence::RunPriorityState() {
    switch (preempt.preemptSeqState) {
    case kSeqEntry:
        StartEntry();
        if (Priority().options & kPriorityCoordinated)
            preempt.preemptCoordState = kCoordinationContinues;
        masks.SetTargets(SetOf(Priority().priorityPhases) & Enableable());
        preempt.priorityPhaseEnable = 1;
        ApplyPriorityMasks();
        return kSeqTrack;
    case kSeqTrack: return AwaitPriorityPhases();
    case kSeqDwell: return ServePriority();
    case kSeqDwellEnded: return EndPriority();
    default:
        RestoreTiming();
        StartExit();
        return kSeqEnd;
    }
}

void PreemptSequence::ApplyPriorityMasks() {
    PhaseSet served = MainPriorityPhases();
    if (Priority().options & kSingleRingService) return Flag(preempt.preemptPhaseServe, served);
    PhaseSet alongside = 0;
    for (int ring = 0; ring < kRings; ++ring)
        if (!preempt.preemptTargets[ring])
            alongside |= PhasesOfRing(work, ring) & ConcurrentWithAny(work.plan, served);
    if (work.coord.coordActive && Priority().options & kPriorityCoordinated)
        served |= SetOf(work.coord.ringCoordPhase);
    masks.ServeOnly(served, alongside);
}

PreemptSequence::Next PreemptSequence::AwaitPriorityPhases() {
    const PriorityRecord& record = Priority();
    const bool free = work.coord.patternInEffect == 0 || work.coord.patternInEffect > kPatterns;
    if ((record.options & kPriorityModeBits) != kPriorityConditional ||
        (record.furtherOptions & kAlternateTimingWhenFree && free)) {
        preempt.preemptTimingCode = kPriorityAlternateTiming;
        preempt.priorityTimingSet = record.alternateTiming;
    }
    ApplyPriorityMasks();

    const PhaseSet green = Flagged(rings.phaseGreenOn), main = MainPriorityPhases();
    const bool showsStatus = record.furtherOptions & kPriorityStatusFlags;
    if (showsStatus) {
        preempt.priorityWaiting[Request()] = main & green ? 0 : kOn;
        preempt.priorityServed[Request()] = main & green ? kOn : 0;
    }
    if (record.options & kSingleRingService) {
        if (main & ~green && !(showsStatus && main & green)) return {};
    } else {
        for (const PhaseSet targets : preempt.preemptTargets)
            if (targets & main && !(targets & green)) return {};
    }
    preempt.preemptDwellTimer = record.serviceTime;
    preempt.preemptTimingCode = kPriorityMaximumTiming;
    preempt.priorityMaximum = record.maximumGreen;
    preempt.priorityRequestState[Request()] = kPriorityCalling;
    Clear(preempt.preemptRingForceOff);
    Clear(preempt.preemptRingEntry);
    return kSeqDwell;
}

// A request that has ended is still served for its service time.
PreemptSequence::Next PreemptSequence::ServePriority() {
    for (const uint8_t phase : preempt.preemptGreenSnapshot)
        if (BitOf(phase)) preempt.preemptPhaseServe[phase - 1] = kOn;
    preempt.preemptStep = preempt.preemptDwellTimer ? kDwellStep : kPriorityServedStep;
    for (uint8_t& state : preempt.priorityRequestState)
        if (state == kPriorityRemembered && !preempt.preemptDwellTimer) state = 0;
    return IsTheCandidate() ? Next() : Next(kSeqDwellEnded);
}

PreemptSequence::Next PreemptSequence::EndPriority() {
    const PriorityRecord& record = Priority();
    if (!std::exchange(preempt.exitPlanned, kOn)) {
        preempt.priorityHoldoff = record.options & kHoldoffByTimeOnly ? kHoldoffUntilTimeIsUp : kOn;
        preempt.priorityHoldoffTimer = record.holdOffTime;
        preempt.priorityHoldoffPhases = ~Flagged(work.plan.phaseOutOfSequence);
        preempt.priorityRequestState[Request()] = 0;
    }
    if (!(record.furtherOptions & kPriorityStatusFlags)) return kSeqExitStart;
    masks.ClearMasks();
    const bool stillServed = masks.Targets() & SetOf(rings.ringCurrentPhase);
    preempt.priorityWaiting[Request()] = 0;
    preempt.priorityServed[Request()] = stillServed ? kOn : 0;
    return stillServed ? Next() : Next(kSeqExitStart);
}

} // namespace caldrin

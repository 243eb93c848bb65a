#include "preempt/PreemptSequence.h"
#include <algorithm>

namespace caldrin {

void RunPreemptSequence(Controller& c) {
    PreemptSequence(c).Run();
}

void PreemptSequence::Run() {
    constexpr int kMostStatesInATick = 2 * kSeqExit;
    for (int run = 0;
         run < kMostStatesInATick && (preempt.preemptKind || preempt.preemptCandidateKind); ++run) {
        ChooseState();
        const Next next = RunState();
        preempt.preemptHold = next ? 0 : kOn;
        preempt.preemptNextState = next.value_or(PreemptSeqState(preempt.preemptSeqState));
        for (int ring = 0; ring < kRings; ++ring)
            if (masks.RingIsFree(ring)) CountDown(preempt.preemptRingCountdown[ring]);
        if (!next || preempt.preemptSeqState == kSeqDwell) return;
    }
    if (!preempt.preemptKind) Clear(preempt.preemptLinkCall);
}

bool PreemptSequence::IsTheCandidate() const {
    return preempt.preemptKind == preempt.preemptCandidateKind &&
           preempt.preemptSelected == preempt.preemptCandidate;
}

void PreemptSequence::ChooseState() {
    uint8_t& state = preempt.preemptSeqState;
    if (IsTheCandidate() && state < kSeqExitStart) {
        if (state == kSeqDwell) return;
    } else if (preempt.preemptCandidateKind) {
        if (!preempt.preemptBusy) return TakeCandidate();
        preempt.preemptMinDurationTimer = preempt.preemptDwellTimer = 0;
    } else if (state != kSeqEnd && state < kSeqDwell && !preempt.preemptBusy &&
               !preempt.preemptMinDurationTimer) {
        RestoreTiming();
        state = kSeqEnd;
        return;
    }
    if (!preempt.preemptHold) state = preempt.preemptNextState;
}

void PreemptSequence::TakeCandidate() {
    preempt.previousKind = std::exchange(preempt.preemptKind, preempt.preemptCandidateKind);
    preempt.previousSelected = std::exchange(preempt.preemptSelected, preempt.preemptCandidate);
    preempt.previousState = std::exchange(preempt.preemptSeqState, kSeqEntry);
    preempt.preemptSelectedType = preempt.preemptCandidateType;
    preempt.preemptCallEnded = preempt.exitPlanned = preempt.autoFlashActive = preempt.allRedStage =
        0;
    preempt.afterExitTimer = 0;
    if (preempt.priorityPhaseEnable) preempt.priorityPhaseEnable = kRestoreTiming;
    Clear(preempt.priorityWaiting);
    Clear(preempt.priorityServed);
}

PreemptSequence::Next PreemptSequence::RunState() {
    if (preempt.preemptSeqState != kSeqEnd) {
        if (IsPreemptKind(preempt.preemptKind) && IsPreemptNumber(preempt.preemptSelected))
            return RunPreemptState();
        if (preempt.preemptKind == kAutoFlashKind) return RunAutoFlashState();
        if (preempt.preemptKind == kPriorityKind && IsPriorityNumber(preempt.preemptSelected))
            return RunPriorityState();
    }
    if (preempt.preemptTimingCode == kRestoreTiming) return {};
    Reset();
    return kSeqEnd;
}

void PreemptSequence::StartEntry() {
    preempt.preemptCoordState = kFullPreemption;
    preempt.preemptStep = kEntryStep;
    masks.ClearMasks();
    for (int ring = 0; ring < kRings; ++ring) {
        preempt.preemptRingEntry[ring] = kOn;
        preempt.preemptGreenSnapshot[ring] = FirstOf(GreenOfRing(rings, ring));
        preempt.preemptRingCountdown[ring] = 2;
        preempt.preemptRingStatus[ring] = 0;
    }
    preempt.preemptDwellPatternNow = preempt.preemptTrackMode = 0;
    preempt.preemptTrackResult = preempt.preemptTrackStable = preempt.preemptTrackDebounce = 0;
}

void PreemptSequence::StartExit() {
    preempt.preemptBusy = preempt.preemptDwellPatternNow = 0;
    preempt.preemptStep = kExitStep;
    for (int ring = 0; ring < kRings && work.coord.coordActive; ++ring)
        if (rings.ringCurrentPhase[ring]) work.coord.ringForceOff[ring] = kOn;
}

PreemptSequence::Next PreemptSequence::Exit() {
    const bool ofPreempt = IsPreemptKind(preempt.preemptKind);
    if (!std::exchange(preempt.exitPlanned, kOn)) {
        masks.SetTargets(ofPreempt ? ExitPhases() : FirstOfEachRing(kFlashExit));
        preempt.preemptDwellPeds = kEveryNumber;
        if (ofPreempt) {
            const auto [pedClear, yellow, red] = Options().preemptExitClearance;
            preempt.preemptTimingCode = kExitTiming;
            preempt.preemptTimingValues = {.pedClear = pedClear, .yellow = yellow, .red = red};
        }
    }
    if (masks.Targets()) {
        masks.ApplyTrackMasks();
        if (!masks.TargetsShown()) return {};
    } else if (ofPreempt && Has(kKeepsCoordination) && work.coord.coordActive) {
        RealignRings();
    }
    if (ofPreempt) ArmAfterValue();
    RestoreTiming();
    return kSeqEnd;
}

// A ring keeps its green only when the cycle is within that phase's split.
void PreemptSequence::RealignRings() {
    CoordState& coord = work.coord;
    for (int ring = 0; ring < kRings && coord.cycleNow; ++ring) {
        const int phase = FirstOf(GreenOfRing(rings, ring));
        if (!phase) continue;
        const int untilForceOff =
            (coord.phaseForceOff[phase - 1] - coord.localTime + coord.cycleNow) % coord.cycleNow;
        coord.ringForceOff[ring] =
            untilForceOff > 0 && untilForceOff <= coord.phaseSplitNow[phase - 1] ? 0 : kOn;
    }
}

void PreemptSequence::RestoreTiming() {
    preempt.preemptTimingCode = kRestoreTiming;
    if (preempt.trackPhaseEnable) preempt.trackPhaseEnable = kRestoreTiming;
    if (preempt.priorityPhaseEnable) preempt.priorityPhaseEnable = kRestoreTiming;
}

void PreemptSequence::Reset() {
    masks.ClearMasks();
    ClearFlash();
    preempt.preemptKind = preempt.preemptSelected = preempt.preemptSelectedType = 0;
    preempt.preemptSeqState = preempt.preemptStep = preempt.preemptCoordState =
        preempt.preemptBusy = 0;
    preempt.preemptMinDurationTimer = preempt.preemptDwellTimer = preempt.preemptExitTimer =
        preempt.preemptExitCountdown = 0;
    preempt.preemptTimingCode = preempt.preemptDwellPatternNow = preempt.autoFlashActive =
        preempt.applyAllowedOverlaps = 0;
    for (auto* flags : {&preempt.preemptRingEntry, &preempt.preemptRingCountdown,
                        &preempt.priorityWaiting, &preempt.priorityServed})
        Clear(*flags);
    Clear(preempt.preemptTargets);
    Clear(preempt.preemptOverlapsAllowed);
    Clear(preempt.allowedOverlapList);
}

} // namespace caldrin

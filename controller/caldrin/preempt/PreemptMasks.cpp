#include "preempt/PreemptMasks.h"
#include <algorithm>

namespace caldrin {

void PreemptMasks::SetTargets(PhaseSet phases) {
    for (int index = 0; index < 8; ++index)
        if (work.io.input[kInPhaseOmit + index]) phases &= ~BitOf(index + 1);
    for (int ring = 0; ring < kRings; ++ring)
        preempt.preemptTargets[ring] = phases & PhasesOfRing(work, ring);
}

PhaseSet PreemptMasks::Targets() const {
    PhaseSet all = 0;
    for (const PhaseSet targets : preempt.preemptTargets) all |= targets;
    return all;
}

void PreemptMasks::ServeOnly(PhaseSet served, PhaseSet alsoAllowed) {
    Flag(preempt.preemptPhaseOmit, ~(served | alsoAllowed));
    Flag(preempt.preemptPhaseServe, served);
    for (int ring = 0; ring < kRings; ++ring) {
        const bool stays =
            GreenOfRing(rings, ring) & (served | alsoAllowed) || preempt.preemptRingCountdown[ring];
        preempt.preemptRingForceOff[ring] = stays ? 0 : kOn;
    }
}

void PreemptMasks::ApplyTrackMasks() {
    const PhaseSet shown = Targets() & Flagged(rings.phaseGreenOn);
    ServeOnly(Targets() & ~shown, shown);
    Flag(preempt.preemptPedOmit, ~preempt.preemptDwellPeds);
    ReleaseCoordinatorOmits(Targets());
}

void PreemptMasks::ApplyDwellMasks() {
    ServeOnly(Targets());
    Flag(preempt.preemptPedOmit, ~preempt.preemptDwellPeds);
    if (preempt.preemptSeqState != kSeqDwell || preempt.preemptCoordState != kCoordinationContinues)
        ReleaseCoordinatorOmits(Targets());
}

void PreemptMasks::ReleaseCoordinatorOmits(PhaseSet phases) {
    for (; phases; phases &= phases - 1) work.coord.coordPhaseOmit[FirstOf(phases) - 1] = 0;
}

void PreemptMasks::OmitAll() {
    Flag(preempt.preemptPhaseOmit, kEveryNumber);
    Flag(preempt.preemptPedOmit, kEveryNumber);
    Clear(preempt.preemptPhaseServe);
    std::ranges::fill(preempt.preemptRingForceOff, kOn);
}

void PreemptMasks::ClearMasks() {
    for (auto* mask :
         {&preempt.preemptPhaseOmit, &preempt.preemptPedOmit, &preempt.preemptPhaseServe})
        Clear(*mask);
    Clear(preempt.preemptRingForceOff);
    // a trailing green that was held for the preempt ends, and the next greens wait for it
    std::ranges::replace(work.overlaps.overlapTerminating, kTrailFrozen, kOn);
}

void PreemptMasks::AllowOverlaps(PhaseSet overlaps) {
    Flag(preempt.preemptOverlapsAllowed, overlaps);
    for (uint8_t& entry : preempt.allowedOverlapList) {
        entry = FirstOf(overlaps);
        overlaps &= overlaps - 1;
    }
    preempt.applyAllowedOverlaps = kOn;
}

// An overlap that was held off stays off while a phase is on its way out: it would show a green of
// a few tenths with it.
void PreemptMasks::PublishStepOverlaps() {
    const bool leaving = Flagged(rings.phaseGreenOn) & Flagged(preempt.preemptPhaseOmit);
    const PhaseSet before = preempt.applyAllowedOverlaps && leaving
                                ? Flagged(preempt.preemptOverlapsAllowed)
                                : kEveryNumber;
    AllowOverlaps(preempt.preemptStepOverlaps & before);
}

bool PreemptMasks::RingIsFree(int ring) const {
    const int phase = rings.ringCurrentPhase[ring];
    if (GreenOfRing(rings, ring) && rings.own[ring].ringTimerA.count < rings.own[ring].ringLimitA)
        return false;
    return !IsFlagged(rings.phaseWalkOn, phase) && !IsFlagged(rings.phasePedClearOn, phase);
}

bool PreemptMasks::EveryRingIsFree() const {
    for (int ring = 0; ring < kRings; ++ring)
        if (!RingIsFree(ring)) return false;
    return true;
}

PreemptMasks::Readiness PreemptMasks::RingReadiness() {
    Readiness least = kAtTargetAndFree;
    for (int ring = 0; ring < kRings; ++ring) {
        const PhaseSet targets = preempt.preemptTargets[ring];
        Readiness status = !targets && !rings.ringCurrentPhase[ring] ? kIdle : kNotReady;
        if (targets & GreenOfRing(rings, ring))
            status = RingIsFree(ring) ? kAtTargetAndFree : kAtTarget;
        preempt.preemptRingStatus[ring] = status;
        least = std::min(least, status);
    }
    return least;
}

PreemptMasks::Readiness PreemptMasks::TrackReadiness() {
    const OverlapState& overlaps = work.overlaps;
    const PhaseSet moving = Flagged(overlaps.overlapGreen) | Flagged(overlaps.fyaFlashing);
    const Readiness ofRings = RingReadiness();
    return moving & ~preempt.preemptStepOverlaps || Flagged(overlaps.overlapTerminating) ? kNotReady
                                                                                         : ofRings;
}

bool PreemptMasks::TargetsShown() {
    if (RingReadiness()) return true;
    const PhaseSet shown = Targets() & Flagged(rings.phaseGreenOn),
                   couldJoin = ConcurrentWithAny(work.plan, shown);
    for (int ring = 0; ring < kRings; ++ring)
        if (!preempt.preemptRingStatus[ring] &&
            (rings.ringCurrentPhase[ring] || preempt.preemptTargets[ring] & couldJoin))
            return false;
    return shown;
}

bool PreemptMasks::AllCleared() const {
    const OverlapState& overlaps = work.overlaps;
    return !SetOf(rings.ringCurrentPhase) && !SetOf(rings.ringNextPhase) &&
           !Flagged(overlaps.overlapTerminating) && !Flagged(overlaps.overlapGreen) &&
           !Flagged(overlaps.overlapYellow);
}

bool PreemptMasks::RedTimersRanOut() const {
    for (int ring = 0; ring < kRings; ++ring)
        if (rings.own[ring].ringTimerG.count < rings.own[ring].ringLimitG) return false;
    return true;
}

void PreemptMasks::RestartMinimumGreens(uint8_t seconds) {
    for (int ring = 0; ring < kRings; ++ring) {
        rings.own[ring].ringTimerA.Start(kInSeconds);
        rings.own[ring].ringLimitA = seconds;
    }
}

} // namespace caldrin

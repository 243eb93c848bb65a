#include "preempt/PreemptSequence.h"
#include <algorithm>

// Automatic flash, and the flash of a preempt's dwell. While the signals flash the sequence is
// busy: whatever comes next waits for the clearance.
namespace caldrin {

PreemptSequence::Next PreemptSequence::RunAutoFlashState() {
    switch (preempt.preemptSeqState) {
    case kSeqEntry: return ReachFlashEntryPhases();
    case kSeqTrack:
        masks.OmitAll();
        preempt.preemptCoordState = kNoPreemption;
        return masks.AllCleared() ? Next(kSeqFlashStart) : Next();
    case kSeqFlashStart: return StartFlash();
    case kSeqDwell:
        return IsTheCandidate() || preempt.preemptDwellTimer ? Next() : Next(kSeqDwellEnded);
    case kSeqExitStart: StartExit(); return kSeqExit;
    case kSeqExit: preempt.autoFlashActive = 0; return Exit();
    default: return EndFlash();
    }
}

PhaseSet PreemptSequence::FirstOfEachRing(PhaseOption option) const {
    const PhaseSet marked = PhasesWithOption(work.plan.phaseTableNow, option) & EnabledByPattern();
    PhaseSet first = 0;
    for (const auto& sequence : work.plan.sequenceNow.sequenceData) {
        const auto found = std::ranges::find_if(
            sequence, [marked](uint8_t phase) { return marked & BitOf(phase); });
        if (found != std::end(sequence)) first |= BitOf(*found);
    }
    return first;
}

PreemptSequence::Next PreemptSequence::ReachFlashEntryPhases() {
    masks.ClearMasks();
    if (preempt.previousKind) return kSeqTrack;
    masks.SetTargets(FirstOfEachRing(kFlashEntry));
    const PhaseSet waiting = masks.Targets() & ~Flagged(rings.phaseGreenOn);
    PhaseSet omitted = 0;
    for (int ring = 0; ring < kRings; ++ring)
        if (preempt.preemptTargets[ring] & ~waiting)
            omitted |= PhasesOfRing(work, ring) & ~masks.Targets();
    Flag(preempt.preemptPhaseServe, masks.Targets());
    Flag(preempt.preemptPhaseOmit, omitted);
    Flag(preempt.preemptPedOmit, omitted);
    return waiting ? Next() : Next(kSeqTrack);
}

PreemptSequence::Next PreemptSequence::StartFlash() {
    constexpr uint8_t kShortestAutoFlash = 4; // seconds
    const FlashSettings& settings = work.now.flash;
    const auto flashByLists = [this](ConstBytes phases, ConstBytes overlaps) {
        preempt.preemptPhaseFlash = kOn;
        Flag(preempt.preemptFlashPhases, SetOf(phases), 1);
        Flag(preempt.preemptFlashOverlaps, SetOf(overlaps), 1);
    };
    preempt.preemptCoordState = kFullPreemption;
    preempt.preemptBusy = preempt.preemptFlashActive = kOn;
    Clear(preempt.preemptRingEntry);
    if (preempt.preemptKind == kFlashDwellKind) {
        flashByLists(Record().preemptCyclingPhase, Options().preemptCyclingOverlap);
        masks.AllowOverlaps(0);
        preempt.preemptDwellTimer = Record().preemptDwellGreen;
        return kSeqDwell;
    }
    if (settings.autoFlashMode == kPhaseFlashMode)
        flashByLists(settings.autoFlashYellowPhases, settings.autoFlashYellowOverlaps);
    else
        preempt.preemptChannelFlash = kOn;
    preempt.voltageMonitorFlash = settings.autoFlashMode == kVoltageMonitorFlashMode ? kOn : 0;
    preempt.autoFlashActive = kOn;
    preempt.preemptDwellTimer = kShortestAutoFlash;
    return kSeqDwell;
}

PreemptSequence::Next PreemptSequence::EndFlash() {
    enum Clearance : uint8_t { kClearingInYellow = 1, kClearingInRed };
    const bool automatic = preempt.preemptKind == kAutoFlashKind;
    const FlashSettings& settings = work.now.flash;
    const auto clear = [this](Clearance clearance, uint8_t tenths) {
        preempt.preemptFlashClearance = clearance;
        preempt.preemptExitTimer = tenths;
    };
    if (preempt.preemptSeqState == kSeqDwellEnded) {
        preempt.preemptStep = kExitStep;
        preempt.preemptDwellPatternNow = preempt.preemptFlashActive = preempt.voltageMonitorFlash =
            0;
        if (Flagged(preempt.preemptFlashPhases) || Flagged(preempt.preemptFlashOverlaps))
            clear(kClearingInYellow, automatic ? settings.autoFlashClearYellow
                                               : Options().preemptExitClearance.yellow);
        return kSeqFlashYellow;
    }
    if (preempt.preemptExitTimer) return {};
    if (preempt.preemptSeqState == kSeqFlashYellow) {
        clear(kClearingInRed,
              automatic ? settings.autoFlashClearRed : Options().preemptExitClearance.red);
        return kSeqFlashRed;
    }
    ClearFlash();
    preempt.preemptExitCountdown = 3;
    return kSeqExitStart;
}

void PreemptSequence::ClearFlash() {
    preempt.preemptChannelFlash = preempt.preemptPhaseFlash = preempt.voltageMonitorFlash = 0;
    preempt.preemptFlashClearance = preempt.preemptFlashActive = 0;
    Clear(preempt.preemptFlashPhases);
    Clear(preempt.preemptFlashOverlaps);
}

} // namespace caldrin

#include "preempt/PreemptSequence.h"
#include <algorithm>

namespace caldrin {

namespace {

enum TrackPlan : uint8_t { kTrackToServe = 1, kTrackSkipped, kNoTrack };
enum PhasesToEnable : uint8_t { kEnableTrackPhases = 1, kEnableCyclingPhases };
enum AllRedStage : uint8_t { kNoAllRed, kAllRedAwaitsFreeRings, kAllRedClearing };
constexpr uint8_t kDwellExitTicks = 5;

} // namespace

PreemptSequence::Next PreemptSequence::RunPreemptState() {
    switch (preempt.preemptSeqState) {
    case kSeqEntry: return Enter();
    case kSeqTrack: return ServeTrack();
    case kSeqTrackEnded: return kSeqToDwell;
    case kSeqToDwell: return GoToDwell();
    case kSeqFlashStart: return StartFlash();
    case kSeqDwell: return Dwell();
    case kSeqExitStart:
        if (Has(kLinkAtExit)) Link();
        CountDown(preempt.preemptExitCountdown);
        if (preempt.preemptExitCountdown) return {};
        StartExit();
        return kSeqExit;
    case kSeqExit: return Exit();
    default: return EndFlash();
    }
}

PreemptSequence::Next PreemptSequence::Enter() {
    const bool overrides = preempt.preemptKind == kPreemptKind &&
                           IsPreemptKind(preempt.previousKind) &&
                           preempt.previousSelected != preempt.preemptSelected;
    StartEntry();
    preempt.preemptTimingCode = kEntryTiming;
    preempt.preemptTimingValues = {
        Record().preemptMinimumGreen, Record().preemptMinimumWalk, Record().preemptEnterPedClear,
        DwellRecord().preemptEnterYellowChange, DwellRecord().preemptEnterRedClear};
    preempt.preemptMinDurationTimer = Record().preemptMinimumDuration;
    if (overrides && Has(kSkipTrackOnOverride)) preempt.preemptTrackMode = kTrackSkipped;
    PlanTargets();

    const bool hasTrack = preempt.preemptTrackPlan == kTrackToServe;
    if (!hasTrack && Has(kKeepsCoordination)) preempt.preemptCoordState = kCoordinationContinues;
    if (DwellRecord().preemptAllRedOption & 1 && (hasTrack || !masks.RingReadiness()))
        preempt.allRedStage = kAllRedAwaitsFreeRings;
    hasTrack ? masks.ApplyTrackMasks() : masks.ApplyDwellMasks();
    const bool onlyCommon = overrides && !Has(kSkipTrackOnOverride);
    masks.AllowOverlaps(preempt.preemptStepOverlaps &
                        (onlyCommon ? Flagged(preempt.preemptOverlapsAllowed) : kEveryNumber));
    return hasTrack ? kSeqTrack : kSeqToDwell;
}

void PreemptSequence::PlanTargets() {
    masks.SetTargets(preempt.preemptTrackMode || !Record().preemptTrackGreen
                         ? 0
                         : SetOf(Record().preemptTrackPhase) & Enableable());
    if (!masks.Targets()) return PlanDwell();
    preempt.preemptTrackPlan = kTrackToServe;
    preempt.trackPhaseEnable = kEnableTrackPhases;
    preempt.preemptDwellPeds = 0;
    preempt.preemptStepOverlaps = SetOf(Options().preemptTrackOverlap);
}

void PreemptSequence::PlanDwell() {
    preempt.preemptTrackPlan = kNoTrack;
    const PreemptDwellRecord& own = DwellRecord();
    if (preempt.preemptKind == kFlashDwellKind) {
        masks.SetTargets(0);
        preempt.preemptDwellPeds = preempt.preemptStepOverlaps = 0;
    } else if (SetOf(own.preemptDwellPhase)) {
        masks.SetTargets(SetOf(own.preemptDwellPhase) & EnabledByPattern());
        preempt.preemptDwellPeds = SetOf(own.preemptDwellPed);
        preempt.preemptStepOverlaps = SetOf(own.preemptDwellOverlap);
    } else {
        masks.SetTargets(SetOf(Record().preemptCyclingPhase) & Enableable());
        preempt.preemptDwellPeds = SetOf(Record().preemptCyclingPed);
        preempt.preemptStepOverlaps = SetOf(Options().preemptCyclingOverlap);
        preempt.trackPhaseEnable = kEnableCyclingPhases;
    }
}

// True: the result has stood for that many ticks.
bool PreemptSequence::Steady(uint8_t result, uint8_t ticks) {
    if (std::exchange(preempt.preemptTrackResult, result) != result)
        preempt.preemptTrackDebounce = ticks;
    CountDown(preempt.preemptTrackDebounce);
    return !preempt.preemptTrackDebounce;
}

PreemptSequence::Next PreemptSequence::ServeTrack() {
    masks.ApplyTrackMasks();
    const auto readiness = masks.TrackReadiness();
    const bool steady = Steady(readiness, 2);
    if (!preempt.preemptTrackStable) {
        if (!steady || !readiness) return {};
        preempt.preemptTrackStable = kOn;
        preempt.preemptStep = kTrackStep;
        preempt.preemptTimingCode = kTrackTiming;
        preempt.preemptTimingValues = {.minimumGreen = Record().preemptTrackGreen,
                                       .yellow = DwellRecord().preemptTrackYellowChange,
                                       .red = DwellRecord().preemptTrackRedClear};
        masks.RestartMinimumGreens(Record().preemptTrackGreen);
        masks.PublishStepOverlaps();
        Clear(preempt.preemptRingEntry);
        return {};
    }
    if (readiness && !(steady && readiness == PreemptMasks::kAtTargetAndFree)) return {};
    preempt.preemptTrackMode = kTrackToServe;
    PlanDwell();
    std::ranges::fill(preempt.preemptRingCountdown, 3);
    return preempt.preemptKind == kFlashDwellKind ? kSeqTrackEnded : kSeqToDwell;
}

// True: every signal has been red, or need not be.
bool PreemptSequence::ClearToAllRed() {
    if (preempt.allRedStage == kNoAllRed) return true;
    masks.OmitAll();
    if (masks.EveryRingIsFree()) preempt.allRedStage = kAllRedClearing;
    if (preempt.allRedStage != kAllRedClearing) Clear(preempt.preemptRingForceOff);
    if (!masks.AllCleared() || !masks.RedTimersRanOut()) return false;
    preempt.allRedStage = kNoAllRed;
    return true;
}

PreemptSequence::Next PreemptSequence::GoToDwell() {
    if (preempt.preemptKind == kFlashDwellKind) {
        masks.OmitAll();
        return masks.AllCleared() ? Next(kSeqFlashStart) : Next();
    }
    const bool cleared = ClearToAllRed();
    if (cleared) masks.ApplyDwellMasks();
    masks.PublishStepOverlaps();
    const bool shown = cleared && masks.TargetsShown(), steady = Steady(shown, 4);
    if (!shown) return {};
    const bool pedsCleared = preempt.preemptDwellPeds ||
                             !(PhasesInWalkOrClearance(rings) & SetOf(rings.ringCurrentPhase));
    if (!preempt.preemptTrackMode && !(steady && pedsCleared)) return {};
    preempt.preemptTimingCode = kRestoreTiming;
    preempt.preemptDwellTimer = Record().preemptDwellGreen;
    Clear(preempt.preemptRingEntry);
    return kSeqDwell;
}

PreemptSequence::Next PreemptSequence::Dwell() {
    preempt.preemptStep = kDwellStep;
    preempt.preemptExitCountdown = kDwellExitTicks;
    preempt.preemptDwellPatternNow = Options().preemptDwellPattern;
    const bool flashes = preempt.preemptKind == kFlashDwellKind;
    if (flashes) {
        masks.OmitAll();
        preempt.voltageMonitorFlash =
            work.now.flash.autoFlashMode == kVoltageMonitorFlashMode ? kOn : 0;
    } else {
        preempt.preemptCoordState =
            Has(kKeepsCoordination) ? kCoordinationContinues : kFullPreemption;
        masks.ApplyDwellMasks();
        if (const PhaseSet own = SetOf(DwellRecord().preemptDwellPhase),
            green = Flagged(rings.phaseGreenOn);
            own && green)
            preempt.preemptStepOverlaps = own & green ? SetOf(DwellRecord().preemptDwellOverlap)
                                                      : SetOf(Options().preemptCyclingOverlap);
        masks.PublishStepOverlaps();
    }

    const bool called =
        IsTheCandidate() && preempt.preemptInput[preempt.preemptSelected - 1].state == kCallActive;
    if (!std::exchange(preempt.preemptCallEnded, called ? 0 : kOn) && !called)
        preempt.preemptDwellTimer =
            std::max(preempt.preemptDwellTimer, Options().preemptExtendCall);
    if (called && !Has(kLinkAtExit) && Record().preemptLink < preempt.preemptSelected) Link();
    if (preempt.preemptMinDurationTimer || preempt.preemptDwellTimer) return {};
    ReleaseServedCalls();
    if (called && Options().preemptExtendCall) return {};
    return flashes ? kSeqDwellEnded : kSeqExitStart;
}

void PreemptSequence::ReleaseServedCalls() {
    const int own = preempt.preemptSelected - 1;
    for (PreemptInput& input : std::span(preempt.preemptInput).subspan(own))
        if (input.state == kCallEnded) input.state = kCallIdle;
    uint8_t& linkedBy = preempt.preemptLinkCall[own];
    if (IsPreemptNumber(linkedBy) && preempt.preemptInput[linkedBy - 1].state != kCallActive)
        linkedBy = 0;
}

void PreemptSequence::Link() {
    const int linked = Record().preemptLink;
    if (!IsPreemptNumber(linked) || linked == preempt.preemptSelected || preempt.preemptDwellTimer)
        return;
    if (preempt.preemptLinkCall[linked - 1] ||
        work.plan.preempt[linked - 1].preemptControl & kYieldsToRunning)
        return;
    preempt.preemptLinkCall[linked - 1] = preempt.preemptSelected;
    preempt.preemptDwellTimer = 1;
}

PhaseSet PreemptSequence::ExitPhases() const {
    if (work.coord.coordActive && !SetOf(Record().preemptTrackPhase)) return 0;
    return SetOf(Record().preemptExitPhase) & EnabledByPattern();
}

void PreemptSequence::ArmAfterValue() {
    const uint8_t seconds = Options().preemptAfterValue;
    if (!seconds) return;
    if (!Has(kAfterValueIsMinimum)) {
        preempt.afterExitTimer = 10 * seconds;
        return;
    }
    Flag(preempt.minimumGreenOverride, SetOf(rings.ringCurrentPhase), seconds);
    preempt.minimumGreenOverridden = kOn;
    masks.RestartMinimumGreens(seconds);
}

} // namespace caldrin

#include "timing/plan/Plan.h"
#include "timing/rings/Ring.h"

namespace caldrin {

Ring::Visit Ring::StartGreen() {
    if (OutputsAreSet()) return kDoneForTick;
    const uint8_t phase = rings.ringNextPhase[ring];
    if (!IsPhaseNumber(phase) || PreemptOmits(phase))
        return StartRedRest(); // an overlap may stay green for the preempt
    for (int other = 0; other < kRings;
         ++other) { // the tables may have changed since the phase was chosen
        if (other == ring || PhasesConcurrent(work, phase, rings.ringCurrentPhase[other])) continue;
        if (ClearsPhase(rings.ringIntervalState[other])) return kDoneForTick;
        if (TimesGreen(rings.ringIntervalState[other])) return StartRedRest();
    }
    if (rings.ringCarriedPedPhase[ring]) ShowPedestrians(nullptr);
    rings.ringCurrentPhase[ring] = phase;
    for (uint8_t* flags : {rings.ringNextPhase, rings.ringRecordedPhase, rings.ringMaxedOut,
                           rings.ringTermination, rings.ringStatusCode, rings.ringPedReservice,
                           rings.ringSkipsRedClear, rings.ringRedClearHold, rings.ringManualAdvance,
                           calls.ringCtlAdvance, work.coord.ringWalkRecycle})
        flags[ring] = 0;
    rings.phaseNotYetServed[Index()] = 0;
    SetLeadingPedestrianInterval();
    if (!rings.ringDelayedGreenPhase[ring]) ShowVehicles(rings.phaseGreenOn);

    rings.ringTimerA[ring].Start(kInSeconds);
    rings.ringTimerB[ring].Start(kInSeconds);
    rings.ringTimerG[ring].Start(kInTenths);
    Clear(rings.ringTenthsDownA[ring]);
    rings.ringExtendCount[ring] = 0;
    rings.ringExtendPrescale[ring] = kInSeconds;
    rings.ringPassageState[ring] = kPassageRuns;
    const int actuations = std::exchange(calls.phaseAddedInitialCount[Index()], 0) + 1;
    rings.ringActuations[ring] = uint8_t(std::min(actuations, 255));
    rings.gapReduction[ring].atOnce =
        Phase().phaseCarsBeforeReduction && Phase().phaseCarsBeforeReduction < actuations;
    SetUpGapReduction();
    KeepGreenTimers();

    const bool walks = WalkIsCalled() || (NonActuated() && !calls.phasePedOmit[Index()]);
    return walks && !OverlapHoldsPhase(work, ring) ? StartWalk() : Enter(kVehicleGreen);
}

bool Ring::ReasonToLeave() const {
    return ConflictingCallExists(work, ring) || NextCalledPhaseInRing(work, ring) ||
           calls.ringCtlRedRest[ring] || work.detectors.detectorRevertRequest ||
           Private().options & kNeverRests;
}

Ring::Visit Ring::TimeGreen() {
    KeepGreenTimers();
    if (TakeAdvance() && !WaitsForDiamondPartner(work, ring)) {
        rings.ringTermination[ring] = kAdvanced;
        return Enter(kGreenForcedOff, kAgain);
    }
    if (Stopped() || calls.manualControlEnable) return kDoneForTick;
    if (GreenIsOver()) return Decide();
    const bool gapped = rings.ringStatusCode[ring] != kInMinimum &&
                        (rings.ringPassageState[ring] == kGapped || rings.ringMaxedOut[ring]);
    const bool mayWalk = gapped || (!ReasonToLeave() && !calls.ringCtlForceOff[ring] &&
                                    (rings.ringStatusCode[ring] == kInMinimum || !Coordinated()));
    return mayWalk && MayRecycleWalk() ? StartWalk() : kDoneForTick;
}

// Keeps the status and the reason of the termination up to date.
bool Ring::GreenIsOver() {
    uint8_t &status = rings.ringStatusCode[ring], &termination = rings.ringTermination[ring];
    status = kInMinimum;
    if (TimesAddedInitial() || rings.ringTimerA[ring].count < rings.ringLimitA[ring]) return false;
    status = kInExtension;
    const bool reason = ReasonToLeave();
    if ((reason && calls.ringCtlForceOff[ring]) ||
        (work.preempt.preemptRingForceOff[ring] && PreemptOmits(Current()))) {
        termination = kForcedOff;
        return true;
    }
    const bool maximumRuns = MaximumTimerRuns(),
               gapped = NonActuated() || rings.ringPassageState[ring] == kGapped;
    rings.ringMaxedOut[ring] = MaxedOut();
    termination = rings.ringMaxedOut[ring] && maximumRuns ? kMaxOut : kGapOut;
    if (gapped) status = maximumRuns && !rings.ringMaxedOut[ring] ? kInMaximum : kInGreenRest;
    return (gapped || rings.ringMaxedOut[ring]) && !Held();
}

bool Ring::MayFollowWithinGroup(int candidate) const {
    if (!TwoRingsActive(work)) return true;
    return CandidateFitsCurrentPhases(work, ring, candidate) &&
           CandidateFitsNextPhases(work, ring, candidate) &&
           !CandidateConflictsIdleRing(work, ring, candidate) &&
           (candidate == NextCalledPhaseBeforeWrap(work, ring) ||
            !OtherRingHasConflictingCall(work, ring));
}

Ring::Visit Ring::Decide() {
    const auto endFor = [this](uint8_t next) {
        rings.ringNextPhase[ring] = next;
        rings.ringConditionalMaximum[ring] = 0;
        return Enter(kGreenEnd, kAgain);
    };
    rings.ringBarrierReady[ring] = 0;
    if (!Lists(SequenceOf(work, ring), Current())) {
        rings.sequenceFault = rings.ringSequenceFault[ring] = kOn;
        return endFor(0);
    }
    if (rings.ringStartClearance[ring]) return endFor(rings.ringStartNextPhase[ring]);

    const uint8_t candidate = NextCalledPhaseInRing(work, ring);
    if (candidate && MayFollowWithinGroup(candidate)) return endFor(candidate);
    const bool preempted = work.preempt.preemptRingForceOff[ring] && PreemptOmits(Current());
    if (candidate || work.detectors.detectorRevertRequest || ConflictingCallExists(work, ring)) {
        if (preempted && AnySet(rings.ringNextPhase)) return endFor(0);
        if (PrepareConditionalService(work, ring) || PrepareEarlyNextPhase(work, ring))
            return Enter(kGreenEnd, kAgain);
        rings.ringBarrierReady[ring] = kOn;
        return rings.ringIntervalState[ring] == kGreenAtBarrier ? Wait(3)
                                                                : EnterWait(kGreenAtBarrier, 3);
    }
    if (preempted || calls.ringCtlRedRest[ring]) return endFor(0);
    const bool walksAgain =
        NonActuated() && (calls.walkRestModifier || calls.ringCtlPedRecycle[ring]) &&
        !Preempted() && !calls.phasePedOmit[Index()] && !OverlapHoldsPhase(work, ring);
    if (walksAgain || MayRecycleWalk()) return StartWalk();
    rings.ringStatusCode[ring] = kInGreenRest;
    return Enter(kGreenAfterPeds);
}

// Until all rings are ready the phase may be extended again, unless it was ended from outside or
// need not gap with the others.
Ring::Visit Ring::WaitAtBarrier() {
    if (!rings.ringCrossing[ring]) {
        KeepGreenTimers();
        uint8_t& termination = rings.ringTermination[ring];
        if (TakeAdvance()) termination = kAdvanced;
        const bool frozen = Stopped() || calls.manualControlEnable;
        if (termination != kAdvanced && (frozen || (termination != kForcedOff && !GreenIsOver()))) {
            rings.ringBarrierReady[ring] = 0;
            return Enter(kVehicleGreen);
        }
        const Visit visit = Decide();
        if (!rings.ringBarrierReady[ring]) return visit;
        BeginCrossing();
        if (!rings.ringCrossing[ring]) return visit;
    }
    rings.crossingHoldArmed = 0;
    if (!rings.ringNextPhase[ring] && AnySet(rings.ringNextPhase)) SelectDualEntryPhase(work, ring);
    return Enter(kGreenEnd, kAgain);
}

Ring::Visit Ring::EndGreen() {
    if (OutputsAreSet()) return kDoneForTick;
    StepDynamicMaximum();
    rings.ringDelayedGreenPhase[ring] = rings.ringPedReservice[ring] = 0;
    if (rings.ringStartClearance[ring] == kStartsInRedClearance) return StartRedClearance();
    if (rings.ringStartClearance[ring] || !ExtraGreenSeconds()) return StartYellow();
    rings.ringLimitA[ring] = ExtraGreenSeconds();
    rings.ringTimerA[ring].Start(kInSeconds);
    rings.ringManualAdvance[ring] = kOn;
    return Enter(kExtraGreen);
}

Ring::Visit Ring::TimeExtraGreen() {
    return TakeAdvance() || rings.ringTimerA[ring].count >= rings.ringLimitA[ring] ? StartYellow()
                                                                                   : kDoneForTick;
}

} // namespace caldrin

#include "timing/plan/Plan.h"
#include "timing/rings/Ring.h"

namespace caldrin {

Ring::Visit Ring::StartGreen() {
    if (OutputsAreSet()) return kDoneForTick;
    const uint8_t phase = rings.ringNextPhase[ring];
    // an overlap may stay green for the preempt
    if (!IsPhaseNumber(phase) || PreemptOmits(phase)) return StartRedRest();
    for (int other = 0; other < kRings;
         ++other) { // the tables may have changed since the phase was chosen
        if (other == ring || PhasesConcurrent(work, phase, rings.ringCurrentPhase[other])) continue;
        if (ClearsPhase(rings.own[other].ringIntervalState)) return kDoneForTick;
        if (TimesGreen(rings.own[other].ringIntervalState)) return StartRedRest();
    }
    if (own.ringCarriedPedPhase) ShowPedestrians(nullptr);
    rings.ringCurrentPhase[ring] = phase;
    own.ringMaxedOut = own.ringTermination = own.ringStatusCode = own.ringPedReservice = 0;
    own.ringSkipsRedClear = own.ringRedClearHold = own.ringManualAdvance = 0;
    rings.ringNextPhase[ring] = rings.ringRecordedPhase[ring] = 0;
    calls.ringCtlAdvance[ring] = work.coord.ringWalkRecycle[ring] = 0;
    rings.phaseNotYetServed[Index()] = 0;
    SetLeadingPedestrianInterval();
    if (!rings.ringDelayedGreenPhase[ring]) ShowVehicles(rings.phaseGreenOn);

    own.ringTimerA.Start(kInSeconds);
    own.ringTimerB.Start(kInSeconds);
    own.ringTimerG.Start(kInTenths);
    Clear(own.ringTenthsDownA);
    own.ringExtendCount = 0;
    own.ringExtendPrescale = kInSeconds;
    own.ringPassageState = kPassageRuns;
    const int actuations = std::exchange(calls.phaseAddedInitialCount[Index()], 0) + 1;
    own.ringActuations = uint8_t(std::min(actuations, 255));
    own.gapReduction.atOnce =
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
        own.ringTermination = kAdvanced;
        return Enter(kGreenForcedOff, kAgain);
    }
    if (Stopped() || calls.manualControlEnable) return kDoneForTick;
    if (GreenIsOver()) return Decide();
    const bool gapped =
        own.ringStatusCode != kInMinimum && (own.ringPassageState == kGapped || own.ringMaxedOut);
    // an extended green may have to end at its force-off: who walks along it waits for that
    const bool extendedToForceOff = Coordinated() && own.ringStatusCode != kInMinimum,
               forcedOff = calls.ringCtlForceOff[ring],
               fits = extendedToForceOff ? forcedOff && WalkIsCalled() : !forcedOff;
    const bool mayWalk = gapped || (fits && !ReasonToLeave());
    return mayWalk && MayRecycleWalk() ? StartWalk() : kDoneForTick;
}

// Keeps the status and the reason of the termination up to date.
bool Ring::GreenIsOver() {
    uint8_t &status = own.ringStatusCode, &termination = own.ringTermination;
    status = kInMinimum;
    if (TimesAddedInitial() || own.ringTimerA.count < own.ringLimitA) return false;
    status = kInExtension;
    const bool reason = ReasonToLeave();
    if ((reason && calls.ringCtlForceOff[ring]) ||
        (work.preempt.preemptRingForceOff[ring] && PreemptOmits(Current()))) {
        termination = kForcedOff;
        return true;
    }
    const bool maximumRuns = MaximumTimerRuns(),
               gapped = NonActuated() || own.ringPassageState == kGapped;
    own.ringMaxedOut = MaxedOut();
    termination = own.ringMaxedOut && maximumRuns ? kMaxOut : kGapOut;
    if (gapped) status = maximumRuns && !own.ringMaxedOut ? kInMaximum : kInGreenRest;
    return (gapped || own.ringMaxedOut) && !Held();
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
        rings.sequenceFault = own.ringSequenceFault = kOn;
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
        return own.ringIntervalState == kGreenAtBarrier ? Wait(3) : EnterWait(kGreenAtBarrier, 3);
    }
    if (preempted || calls.ringCtlRedRest[ring]) return endFor(0);
    const bool walksAgain =
        NonActuated() && (calls.walkRestModifier || calls.ringCtlPedRecycle[ring]) &&
        !Preempted() && !calls.phasePedOmit[Index()] && !OverlapHoldsPhase(work, ring);
    if (walksAgain || MayRecycleWalk()) return StartWalk();
    own.ringStatusCode = kInGreenRest;
    return Enter(kGreenAfterPeds);
}

// Until all rings are ready the phase may be extended again, unless it was ended from outside or
// need not gap with the others.
Ring::Visit Ring::WaitAtBarrier() {
    if (!rings.ringCrossing[ring]) {
        KeepGreenTimers();
        uint8_t& termination = own.ringTermination;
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
    rings.ringDelayedGreenPhase[ring] = own.ringPedReservice = 0;
    if (rings.ringStartClearance[ring] == kStartsInRedClearance) return StartRedClearance();
    if (rings.ringStartClearance[ring] || !ExtraGreenSeconds()) return StartYellow();
    own.ringLimitA = ExtraGreenSeconds();
    own.ringTimerA.Start(kInSeconds);
    own.ringManualAdvance = kOn;
    return Enter(kExtraGreen);
}

Ring::Visit Ring::TimeExtraGreen() {
    return TakeAdvance() || own.ringTimerA.count >= own.ringLimitA ? StartYellow() : kDoneForTick;
}

} // namespace caldrin

#include "timing/rings/Ring.h"

namespace caldrin {

// Walk or clearance for the current phase's crossing; null: whatever the ring showed gives way to
// steady don't walk.
void Ring::ShowPedestrians(uint8_t* indication) {
    uint8_t& shown = rings.ringPedPhase[ring];
    if (IsPhaseNumber(shown)) {
        rings.phaseWalkOn[shown - 1] = rings.phasePedClearOn[shown - 1] = 0;
        rings.phaseDontWalkOn[shown - 1] = shown;
    }
    shown = rings.ringCarriedPedPhase[ring] = rings.ringWalkPending[ring] = 0;
    rings.ringTimerCOnly[ring] = indication == rings.phasePedClearOn;
    if (!indication) return;
    shown = IsPhaseNumber(Private().pedestrianPhase) ? Private().pedestrianPhase : Current();
    rings.phaseDontWalkOn[shown - 1] = 0;
    indication[shown - 1] = shown;
}

bool Ring::WalkIsCalled() const {
    return calls.phasePedCall[Index()] && !calls.phasePedOmit[Index()];
}

void Ring::SetLeadingPedestrianInterval() {
    const uint8_t delay = Preempted() || calls.manualControlEnable ? 0 : Private().addedStartTime;
    const bool walkLags = Private().options & addedStartTimeOn;
    rings.ringWalkDelay[ring] = walkLags ? delay : 0;
    rings.ringGreenDelay[ring] = !walkLags && WalkIsCalled() ? delay : 0;
    rings.ringDelayedGreenPhase[ring] = rings.ringGreenDelay[ring] ? Current() : 0;
}

void Ring::ReleaseDelays() {
    const bool atOnce = calls.ringCtlAdvance[ring] || calls.manualControlEnable;
    if (rings.ringDelayedGreenPhase[ring] &&
        (atOnce || rings.ringTimerA[ring].count >= rings.ringGreenDelay[ring])) {
        rings.ringDelayedGreenPhase[ring] = 0;
        ShowVehicles(rings.phaseGreenOn);
    }
    if (rings.ringWalkPending[ring] &&
        (atOnce || rings.ringTimerC[ring].count >= rings.ringWalkDelay[ring]))
        ShowPedestrians(rings.phaseWalkOn);
}

// While only an overlap stands in the way, it is asked to end.
bool Ring::MayRecycleWalk() {
    enum { kAlways = 1, kUnlessOmitted = 4 };
    const bool free = !calls.phasePedOmit[Index()] && !rings.ringCarriedPedPhase[ring];
    bool wanted = calls.phasePedCall[Index()] && !work.preempt.preemptRingForceOff[ring] && free;
    if (!Coordinated() && Held()) wanted = wanted && calls.ringCtlPedRecycle[ring];
    if (Coordinated() && calls.ringCtlForceOff[ring] && Has(kRestInWalk)) {
        const int mode = work.walkRecycleModeNow();
        wanted = mode == kAlways ||
                 (mode == kUnlessOmitted ? free : mode && work.coord.ringWalkRecycle[ring]);
    }
    wanted = wanted && (!Preempted() || work.preempt.preemptSeqState == kSeqDwell);
    rings.ringPedReservice[ring] = wanted && OverlapHoldsPhase(work, ring) ? kOn : 0;
    return wanted && !rings.ringPedReservice[ring];
}

Ring::Visit Ring::StartWalk() {
    calls.phasePedCall[Index()] = rings.ringPedReservice[ring] = 0;
    rings.ringStatusCode[ring] = kInMinimum;
    ShowPedestrians(rings.ringWalkDelay[ring] ? nullptr : rings.phaseWalkOn);
    rings.ringWalkPending[ring] = rings.ringWalkDelay[ring] != 0;
    rings.ringLimitC[ring] = AdjustedLimit(Phase().phaseWalk + rings.ringWalkDelay[ring]);
    rings.ringTimerC[ring].Start(kInSeconds);
    return Enter(NonActuated() ? kNonActuatedWalk : kWalk);
}

bool Ring::RestsInWalk() {
    if (Preempted() || work.preempt.preemptRingForceOff[ring])
        return false; // automatic flash only forces off
    if (rings.ringIntervalState[ring] == kNonActuatedWalk) {
        if (!ReasonToLeave())
            return (Has(kRestInWalk) || calls.walkRestModifier) && calls.phaseHold[Index()];
        if (calls.ringCtlForceOff[ring]) rings.ringTermination[ring] = kForcedOff;
        return false;
    }
    const bool mustClear =
        Coordinated() && work.coord.localTime == work.coord.phaseWalkEnd[Index()];
    return Has(kRestInWalk) && !calls.ringCtlForceOff[ring] && !mustClear && !ReasonToLeave();
}

Ring::Visit Ring::TimeWalk() {
    KeepGreenTimers();
    rings.ringLimitC[ring] = AdjustedLimit(Phase().phaseWalk + rings.ringWalkDelay[ring]);
    const bool timed = rings.ringTimerC[ring].count >= rings.ringLimitC[ring] && !Stopped() &&
                       !calls.manualControlEnable;
    if (!TakeAdvance() && (!timed || RestsInWalk())) return kDoneForTick;
    rings.ringWalkDelay[ring] = 0; // a recycled walk starts at once
    ShowPedestrians(rings.phasePedClearOn);
    rings.ringLimitC[ring] = Phase().phasePedestrianClear;
    rings.ringTimerC[ring].Start(kInSeconds);
    return Enter(rings.ringIntervalState[ring] == kWalk ? kPedClearance : kNonActuatedPedClearance);
}

// A crossing that is watched may have a shorter clearance, which runs on towards the whole one
// while somebody is still on it.
uint8_t Ring::PedClearanceLimit() const {
    const uint8_t whole = Phase().phasePedestrianClear,
                  shortened = work.plan.phaseWalkRecord[Index()].phasePedClearTime;
    const bool occupied = Current() <= 8 && work.io.input[kInPedExtend + Index()];
    return shortened && !occupied && rings.ringTimerC[ring].count >= shortened
               ? std::min(shortened, whole)
               : whole;
}

Ring::Visit Ring::TimePedClearance() {
    KeepGreenTimers();
    rings.ringLimitC[ring] = PedClearanceLimit();
    const int remaining = rings.ringLimitC[ring] - rings.ringTimerC[ring].count;
    const bool timesItself = calls.manualControlEnable && rings.timerCOnlyEnable;
    if ((TakeAdvance() && !timesItself) || remaining <= 0) {
        ShowPedestrians(nullptr);
        return Enter(kGreenAfterPeds, kAgain);
    }
    const bool fitsIntoYellow = Private().options & pedClearIntoYellow &&
                                remaining <= std::min(5, Phase().phaseYellowChange / 10);
    if (!fitsIntoYellow || Preempted() || rings.ringIntervalState[ring] != kPedClearance)
        return kDoneForTick;
    rings.ringCarriedPedPhase[ring] = Current();
    return Enter(kVehicleGreen, kAgain);
}

void Ring::TimeCarriedClearance() {
    if (rings.ringCarriedPedPhase[ring] && rings.ringTimerC[ring].count >= rings.ringLimitC[ring])
        ShowPedestrians(nullptr);
}

} // namespace caldrin

#include "timing/rings/Ring.h"

namespace caldrin {

// Walk or clearance for the current phase's crossing; null: whatever the ring showed gives way to
// steady don't walk.
void Ring::ShowPedestrians(uint8_t* indication) {
    uint8_t& shown = own.ringPedPhase;
    if (IsPhaseNumber(shown)) {
        rings.phaseWalkOn[shown - 1] = rings.phasePedClearOn[shown - 1] = 0;
        rings.phaseDontWalkOn[shown - 1] = shown;
    }
    shown = own.ringCarriedPedPhase = own.ringWalkPending = 0;
    own.ringTimerCOnly = indication == rings.phasePedClearOn;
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
    own.ringWalkDelay = walkLags ? delay : 0;
    own.ringGreenDelay = !walkLags && WalkIsCalled() ? delay : 0;
    rings.ringDelayedGreenPhase[ring] = own.ringGreenDelay ? Current() : 0;
}

void Ring::ReleaseDelays() {
    const bool atOnce = calls.ringCtlAdvance[ring] || calls.manualControlEnable;
    if (rings.ringDelayedGreenPhase[ring] &&
        (atOnce || own.ringTimerA.count >= own.ringGreenDelay)) {
        rings.ringDelayedGreenPhase[ring] = 0;
        ShowVehicles(rings.phaseGreenOn);
    }
    if (own.ringWalkPending && (atOnce || own.ringTimerC.count >= own.ringWalkDelay))
        ShowPedestrians(rings.phaseWalkOn);
}

// While only an overlap stands in the way, it is asked to end.
bool Ring::MayRecycleWalk() {
    enum { kAlways = 1, kUnlessOmitted = 4 };
    const bool free = !calls.phasePedOmit[Index()] && !own.ringCarriedPedPhase;
    bool wanted = calls.phasePedCall[Index()] && !work.preempt.preemptRingForceOff[ring] && free;
    if (!Coordinated() && Held()) wanted = wanted && calls.ringCtlPedRecycle[ring];
    if (Coordinated() && calls.ringCtlForceOff[ring] && Has(kRestInWalk)) {
        const int mode = work.walkRecycleModeNow();
        wanted = wanted || mode == kAlways ||
                 (mode == kUnlessOmitted ? free : mode && work.coord.ringWalkRecycle[ring]);
    }
    wanted = wanted && (!Preempted() || work.preempt.preemptSeqState == kSeqDwell);
    own.ringPedReservice = wanted && OverlapHoldsPhase(work, ring) ? kOn : 0;
    return wanted && !own.ringPedReservice;
}

Ring::Visit Ring::StartWalk() {
    calls.phasePedCall[Index()] = own.ringPedReservice = 0;
    own.ringStatusCode = kInMinimum;
    ShowPedestrians(own.ringWalkDelay ? nullptr : rings.phaseWalkOn);
    own.ringWalkPending = own.ringWalkDelay != 0;
    own.ringLimitC = WalkLimit();
    own.ringTimerC.Start(kInSeconds);
    return Enter(NonActuated() ? kNonActuatedWalk : kWalk);
}

bool Ring::RestsInWalk() {
    // automatic flash only forces off
    if (Preempted() || work.preempt.preemptRingForceOff[ring]) return false;
    if (own.ringIntervalState == kNonActuatedWalk) {
        if (!ReasonToLeave())
            return (Has(kRestInWalk) || calls.walkRestModifier) && calls.phaseHold[Index()];
        if (calls.ringCtlForceOff[ring]) own.ringTermination = kForcedOff;
        return false;
    }
    const bool mustClear =
        Coordinated() && work.coord.localTime == work.coord.phaseWalkEnd[Index()];
    return Has(kRestInWalk) && !calls.ringCtlForceOff[ring] && !mustClear && !ReasonToLeave();
}

Ring::Visit Ring::TimeWalk() {
    KeepGreenTimers();
    own.ringLimitC = WalkLimit();
    const bool timed =
        own.ringTimerC.count >= own.ringLimitC && !Stopped() && !calls.manualControlEnable;
    if (!TakeAdvance() && (!timed || RestsInWalk())) return kDoneForTick;
    own.ringWalkDelay = 0; // a recycled walk starts at once
    ShowPedestrians(rings.phasePedClearOn);
    own.ringLimitC = Phase().phasePedestrianClear;
    own.ringTimerC.Start(kInSeconds);
    return Enter(own.ringIntervalState == kWalk ? kPedClearance : kNonActuatedPedClearance);
}

uint8_t Ring::WalkLimit() const {
    return uint8_t(std::clamp(Phase().phaseWalk + own.ringWalkDelay, 1, 255));
}

// A crossing that is watched may have a shorter clearance, which runs on towards the whole one
// while somebody is still on it.
uint8_t Ring::PedClearanceLimit() const {
    const uint8_t whole = Phase().phasePedestrianClear,
                  shortened = work.plan.phaseWalkRecord[Index()].phasePedClearTime;
    const bool occupied = Current() <= 8 && work.io.input[kInPedExtend + Index()];
    return shortened && !occupied && own.ringTimerC.count >= shortened ? std::min(shortened, whole)
                                                                       : whole;
}

Ring::Visit Ring::TimePedClearance() {
    KeepGreenTimers();
    own.ringLimitC = PedClearanceLimit();
    const int remaining = own.ringLimitC - own.ringTimerC.count;
    const bool timesItself = calls.manualControlEnable && rings.timerCOnlyEnable;
    if ((TakeAdvance() && !timesItself) || remaining <= 0) {
        ShowPedestrians(nullptr);
        return Enter(kGreenAfterPeds, kAgain);
    }
    const bool fitsIntoYellow = Private().options & pedClearIntoYellow &&
                                remaining <= std::min(5, Phase().phaseYellowChange / 10);
    if (!fitsIntoYellow || Preempted() || own.ringIntervalState != kPedClearance)
        return kDoneForTick;
    own.ringCarriedPedPhase = Current();
    return Enter(kVehicleGreen, kAgain);
}

void Ring::TimeCarriedClearance() {
    if (own.ringCarriedPedPhase && own.ringTimerC.count >= own.ringLimitC) ShowPedestrians(nullptr);
}

} // namespace caldrin

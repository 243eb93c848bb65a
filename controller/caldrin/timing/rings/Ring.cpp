#include "timing/rings/Ring.h"

namespace caldrin {

Ring::Visit Ring::RingIntervalStep() {
    const uint8_t interval = own.ringIntervalState;
    if ((TimesGreen(interval) || ClearsPhase(interval)) && !IsPhaseNumber(Current()))
        return StartRedRest();
    TimeCarriedClearance();
    switch (interval) {
    case kGreenStart: return StartGreen();
    case kWalk:
    case kNonActuatedWalk: return TimeWalk();
    case kPedClearance:
    case kNonActuatedPedClearance: return TimePedClearance();
    case kVehicleGreen:
    case kGreenAfterPeds: return TimeGreen();
    case kGreenForcedOff:
    case kGreenDecision: return Decide();
    case kGreenAtBarrier: return WaitAtBarrier();
    case kGreenEnd: return EndGreen();
    case kExtraGreen: return TimeExtraGreen();
    case kYellowChange: return TimeYellow();
    case kRedClearance: return TimeRedClearance();
    case kRedClearanceEnd: return EndRedClearance();
    case kAwaitingClearances:
        return AnySet(rings.ringCrossing) || AnySet(rings.ringStartClearance)
                   ? Wait(4)
                   : EnterWait(kAwaitingOverlaps, 6);
    case kAwaitingOverlaps: return AwaitOverlaps();
    case kCrossingToGreen: return AnySet(rings.ringCrossing) ? Wait(3) : CheckGreenStart();
    case kCrossingToRest: return AnySet(rings.ringCrossing) ? Wait(3) : ChooseFromRedRest();
    case kRedRevert: {
        const bool advanced = TakeAdvance() && Stopped();
        return own.ringTimerG.count < own.ringLimitG && !advanced ? kDoneForTick
                                                                  : Enter(kInhibitWait, kAgain);
    }
    case kInhibitWait:
        if (PreemptOmits(rings.ringNextPhase[ring])) return StartRedRest();
        return OverlapsDelayGreen() || OverlapHoldsRingNextPhase(work, ring)
                   ? kDoneForTick
                   : Enter(kGreenStart, kAgain);
    case kRedAtBarrier:
    case kCrossingPending: return RestAtBarrier();
    case kDualEntryWait:
        if (SomeRingChangesPhase()) return kDoneForTick;
        if (Preempted()) rings.ringNextPhase[ring] = 0;
        return Preempted() ? ChooseFromRedRest() : CheckGreenStart();
    case kDelayedRedRest: return own.ringWaitCount ? Wait(0) : StartRedRest();
    default: return StartRedRest();
    }
}

Ring::Visit Ring::Enter(RingInterval interval, Visit visit) {
    own.ringIntervalState = interval;
    return visit;
}

Ring::Visit Ring::EnterWait(RingInterval interval, uint8_t visits) {
    own.ringWaitCount = visits;
    return Enter(interval, kAgain);
}

// A waiting ring looks several times in a tick, so that it moves in the same tick as the ring that
// it waits for.
Ring::Visit Ring::Wait(uint8_t visits) {
    const bool again = own.ringWaitCount;
    own.ringWaitCount = again ? own.ringWaitCount - 1 : visits;
    return again ? kAgain : kDoneForTick;
}

// By the phase and not by the ring's sequence, which may have changed since the green began.
void Ring::ShowVehicles(uint8_t* indication) {
    rings.phaseGreenOn[Index()] = rings.phaseYellowOn[Index()] = rings.phaseRedOn[Index()] = 0;
    indication[Index()] = Current();
}

void RingTimingTask(Controller& c) {
    const int ring = c.tasks.Current().parameter - 1;
    const bool again =
        ring >= 0 && ring < kRings && Ring(c.work, ring).RingIntervalStep() == Ring::kAgain;
    again ? c.tasks.TaskComplete() : c.tasks.Finish();
}

} // namespace caldrin

#include "timing/PhaseSet.h"
#include "timing/plan/Plan.h"
#include "timing/rings/Ring.h"

// From the yellow to the next green: clearances, red rest and the barrier.
namespace caldrin {

bool Ring::AdvanceEndsClearance() {
    return TakeAdvance() && (!calls.manualControlEnable || Stopped());
}

Ring::Visit Ring::StartYellow() {
    own.ringStatusCode = kInYellow;
    ShowVehicles(rings.phaseYellowOn);
    own.ringTimerG.Start(kInTenths);
    Enter(kYellowChange);
    return TimeYellow();
}

Ring::Visit Ring::TimeYellow() {
    const PhaseRecord& phase = Phase();
    const bool forVehicles = phase.phasePassage || phase.phaseMinimumGreen ||
                             (!phase.phaseWalk && !phase.phasePedestrianClear);
    own.ringLimitG =
        std::max<uint8_t>(phase.phaseYellowChange,
                          forVehicles && !work.now.unit.allowShortYellow ? kShortestYellow : 0);
    const int remaining = own.ringLimitG - own.ringTimerG.count;
    if (remaining <= 10 && Private().options & kSkipsRedWithoutCall &&
        !Has(kMinimumRecall | kMaximumRecall) && !calls.phaseVehCall[Index()])
        own.ringSkipsRedClear = kOn;
    return AdvanceEndsClearance() || remaining <= 0 ? StartRedClearance() : kDoneForTick;
}

bool Ring::ClearsSlowly() const {
    return rings.timerGSlowEnable && Lists(work.plan.slowClearancePhases, Current());
}

Ring::Visit Ring::StartRedClearance() {
    own.ringStatusCode = kInRedClearance;
    ShowVehicles(rings.phaseRedOn);
    own.ringTimerG.Start(ClearsSlowly() ? kAtHalfSpeed : kInTenths);
    if (calls.ringCtlOmitRedClear[ring] || own.ringSkipsRedClear) return Enter(kRedClearanceEnd);
    Enter(kRedClearance);
    return TimeRedClearance();
}

Ring::Visit Ring::TimeRedClearance() {
    own.ringLimitG = Phase().phaseRedClear;
    const bool cyclistCrosses =
        work.detectors.ringBikeClearance[ring] && !calls.manualControlEnable && !Preempted();
    const bool stays =
        own.ringTimerG.count < own.ringLimitG || cyclistCrosses || own.ringRedClearHold;
    const bool over = AdvanceEndsClearance() || !stays;
    own.ringTimerGSlow = !over && ClearsSlowly() ? kOn : 0;
    return over ? Enter(kRedClearanceEnd) : kDoneForTick;
}

Ring::Visit Ring::EndRedClearance() {
    enum { kWhenCallsHaveGone = 1, kAlways };
    rings.ringStartClearance[ring] = 0;
    const auto stillCalled = [this](int phase) {
        return IsPhaseNumber(phase) && calls.phaseVehCall[phase - 1];
    };
    // Its time in the cycle has run out since it was chosen: once given up, it would be skipped.
    const auto nowOrNever = [this](int phase) {
        return IsPhaseNumber(phase) && calls.phaseDemand[phase - 1] &&
               work.coord.coordPhaseOmit[phase - 1];
    };
    const bool callsHaveGone =
        AnySet(rings.ringNextPhase) && std::ranges::none_of(rings.ringNextPhase, stillCalled);
    const bool goesOn = Preempted() || std::ranges::any_of(rings.ringNextPhase, nowOrNever);
    const uint8_t holdsBack = goesOn ? 0 : work.now.unit.clearanceDecision;
    if (holdsBack == kAlways || (holdsBack == kWhenCallsHaveGone && callsHaveGone)) {
        rings.ringRecordedPhase[ring] = Current();
        const Visit visit = StartRedRest();
        // before another ring takes it for idle and leaves
        return AnySet(rings.ringCrossing) ? visit : ChooseFromRedRest();
    }
    if (!rings.ringNextPhase[ring]) return StartRedRest();
    rings.ringCrossing[ring] = 0;
    return EnterWait(kAwaitingClearances, 4);
}

// The rings move several times in a tick, the overlaps once: one may still be green for a next
// phase that has been given up.
bool Ring::OverlapHasLostItsParent() const {
    const PhaseSet coming = SetOf(rings.ringNextPhase) | SetOf(rings.ringDelayedGreenPhase) |
                            Flagged(rings.phaseGreenOn);
    return std::ranges::any_of(work.overlaps.overlapAwaitedParents, [coming](PhaseSet awaited) {
        return awaited && !(awaited & coming);
    });
}

bool Ring::OverlapsDelayGreen() const {
    const OverlapSettings& settings = work.now.overlapSettings;
    if (settings.overlapLockInhibit)
        return settings.overlapConflictLock && OverlapHoldsNextPhase(work);
    const auto terminating = [](uint8_t flag) { return flag && flag != kTrailFrozen; };
    return std::ranges::any_of(work.overlaps.overlapTerminating, terminating) ||
           OverlapHasLostItsParent() || OverlapHoldsNextPhase(work);
}

Ring::Visit Ring::AwaitOverlaps() {
    if (OverlapsDelayGreen()) return Wait(6);
    if (!Preempted() || !PreemptOmits(rings.ringNextPhase[ring])) return Enter(kGreenStart, kAgain);
    rings.ringNextPhase[ring] = 0;
    return EnterWait(kDelayedRedRest, 5);
}

Ring::Visit Ring::StartRedRest() {
    own.ringStatusCode = kInRedRest;
    DropConditionalService();
    if (IsPhaseNumber(Current())) {
        own.ringLimitG = std::max(Phase().phaseRedRevert, work.now.unit.unitRedRevert);
        own.ringTimerG.Start(kInTenths);
        rings.ringLastPhase[ring] = Current();
    }
    rings.ringCurrentPhase[ring] = rings.ringNextPhase[ring] = rings.ringCrossing[ring] = 0;
    return EnterWait(kCrossingToRest, 3);
}

Ring::Visit Ring::ChooseFromRedRest() {
    SelectFromRedRest(work, ring);
    if (rings.ringNextPhase[ring]) return CheckGreenStart();
    rings.ringBarrierReady[ring] = kOn;
    return Enter(kRedAtBarrier);
}

Ring::Visit Ring::CheckGreenStart() {
    const uint8_t next = rings.ringNextPhase[ring];
    if (!next || PreemptOmits(next)) return StartRedRest();
    TakeAdvance(); // one given while the ring rested is not for the red revert
    return Enter(next == rings.ringLastPhase[ring] ? kRedRevert : kInhibitWait, kAgain);
}

bool Ring::SomeRingChangesPhase() const {
    for (int other = 0; other < kRings; ++other)
        if (rings.ringCurrentPhase[other] && rings.ringNextPhase[other]) return true;
    return false;
}

// A ring that finds the others not ready sets its flag again in the same visit, or four rings would
// never meet.
Ring::Visit Ring::RestAtBarrier() {
    if (!rings.ringCrossing[ring]) BeginCrossing();
    if (rings.ringCrossing[ring]) return Cross();
    if (work.coord.coordCalcState == kPlanDue) return kDoneForTick;
    rings.ringBarrierReady[ring] = 0;
    if (!Preempted() && SomeRingChangesPhase()) SelectDualEntryPhase(work, ring);
    return rings.ringNextPhase[ring] ? Enter(kDualEntryWait) : ChooseFromRedRest();
}

Ring::Visit Ring::Cross() {
    if (!rings.ringNextPhase[ring] && AnySet(rings.ringNextPhase)) SelectDualEntryPhase(work, ring);
    rings.ringCrossing[ring] = rings.crossingHoldArmed = 0;
    return EnterWait(rings.ringNextPhase[ring] ? kCrossingToGreen : kCrossingToRest, 3);
}

// The ring that finds all of them ready chooses for all.
void Ring::BeginCrossing() {
    if (work.coord.coordCalcState == kPlanDue || !AllRingsAtBarrier(rings)) return;
    ApplyPendingSequence(work);
    SelectNextPhaseGroup(work);
    if (!AnySet(rings.ringCrossing) || CoordinationHoldsCrossing()) return;
    Clear(rings.ringBarrierReady);
    Clear(rings.ringCallSuppress);
    Clear(rings.ringConditionalMaximum);
}

// With a return hold, a new pattern is taken up at a barrier instead of at local zero: the rings
// wait for its points once.
bool Ring::CoordinationHoldsCrossing() {
    CoordState& coord = work.coord;
    const bool toCoordPhase = std::ranges::any_of(
        rings.ringNextPhase, [&](int next) { return Lists(coord.ringCoordPhase, next); });
    if (rings.crossingHoldArmed) {
        if (rings.crossingHoldByCycle || !toCoordPhase)
            coord.coordActive = rings.crossingHoldByCycle = 0;
        return false;
    }
    if (!coord.coordActive || !work.plan.returnHoldNow() ||
        work.plan.patternCommand == coord.patternInEffect)
        return false;
    if (!toCoordPhase && coord.localTime > coord.cycleNow - coord.cycleNow / 4) return false;
    if (!toCoordPhase) rings.crossingHoldByCycle = kOn;
    Clear(rings.ringCrossing);
    Clear(rings.ringNextPhase);
    ClearCoordinatorOmits(coord);
    coord.coordCalcState = kPlanDue;
    rings.crossingHoldArmed = coord.cycleStartHold = 3;
    return true;
}

} // namespace caldrin

#pragma once
#include "timing/coord/Coordination.h"
#include "timing/rings/PhaseSelection.h"

namespace caldrin {

// One visit of the scheduler to one ring: it does the work of the ring's interval and may move on
// to the next.
//
//   green start -> walk -> pedestrian clearance -> green -> decision -> (barrier) -> yellow
//        ^                                                                             |
//        '---- waits for other rings and overlaps <- (red rest) <- red clearance <-----'
class Ring {
public:
    enum Visit : bool { kDoneForTick, kAgain }; // again: in this tick, after the other rings

    Ring(Working& work, int ring)
        : work(work), rings(work.rings), own(rings.own[ring]), calls(work.calls), ring(ring) {}

    Visit RingIntervalStep();

private:
    // Ring_Green.cpp
    Visit StartGreen();
    Visit TimeGreen();
    Visit Decide();
    Visit WaitAtBarrier();
    Visit EndGreen();
    Visit TimeExtraGreen();
    bool GreenIsOver();
    bool MaxedOut() const;
    bool ReasonToLeave() const;
    bool MayFollowWithinGroup(int candidate) const;

    // Ring_GreenTimers.cpp
    void KeepGreenTimers();
    bool MaximumTimerRuns() const;
    bool TimesAddedInitial();
    void SetUpGapReduction();
    void ReduceGap();
    void TimePassage();
    void ChooseMaximum();
    void StepDynamicMaximum();
    uint8_t AdjustedLimit(int seconds) const;
    uint8_t ExtraGreenSeconds() const;

    // Ring_Pedestrians.cpp
    void SetLeadingPedestrianInterval();
    void ReleaseDelays();
    bool WalkIsCalled() const;
    bool MayRecycleWalk();
    Visit StartWalk();
    Visit TimeWalk();
    Visit TimePedClearance();
    bool RestsInWalk();
    uint8_t WalkLimit() const;
    uint8_t PedClearanceLimit() const;
    void TimeCarriedClearance();
    void ShowPedestrians(uint8_t* indication);

    // Ring_Clearance.cpp
    Visit StartYellow();
    Visit TimeYellow();
    Visit StartRedClearance();
    Visit TimeRedClearance();
    Visit EndRedClearance();
    Visit AwaitOverlaps();
    Visit StartRedRest();
    Visit ChooseFromRedRest();
    Visit CheckGreenStart();
    Visit RestAtBarrier();
    Visit Cross();
    bool AdvanceEndsClearance();
    bool ClearsSlowly() const;
    bool OverlapHasLostItsParent() const;
    bool OverlapsDelayGreen() const;
    bool SomeRingChangesPhase() const;
    void BeginCrossing();
    bool CoordinationHoldsCrossing();

    // Ring.cpp
    Visit Enter(RingInterval interval, Visit visit = kDoneForTick);
    Visit EnterWait(RingInterval interval, uint8_t visits);
    Visit Wait(uint8_t visits);
    void ShowVehicles(uint8_t* indication);
    bool TakeAdvance() { return std::exchange(calls.ringCtlAdvance[ring], 0); }
    void DropConditionalService() {
        rings.ringConditionalMaximum[ring] = rings.ringCallSuppress[ring] = 0;
    }

    // The current phase; those below it only while there is one.
    uint8_t Current() const { return rings.ringCurrentPhase[ring]; }
    int Index() const { return Current() - 1; }
    const PhaseRecord& Phase() const { return work.plan.phaseTableNow[Index()]; }
    const PhasePrivateRecord& Private() const { return work.plan.phasePrivateNow[Index()]; }
    bool Has(unsigned options) const { return Phase().phaseOptions & options; }
    bool NonActuated() const {
        return (calls.callNonActuated1 && Has(kNonActuated1)) ||
               (calls.callNonActuated2 && Has(kNonActuated2));
    }
    bool Held() const {
        return calls.phaseHold[Index()] || (Coordinated() && work.coord.ringHold[ring]);
    }

    bool Coordinated() const { return work.coord.coordActive; }
    bool Preempted() const { return work.preempt.preemptCoordState; }
    bool PreemptOmits(int phase) const {
        return IsPhaseNumber(phase) && work.preempt.preemptPhaseOmit[phase - 1];
    }
    bool Stopped() const { return calls.ringStopTime[ring] || calls.globalStopTime; }
    // The outputs are set in a tick's first pass. An interval begun in a later one would show a
    // tenth short.
    bool OutputsAreSet() const {
        return work.frame.scheduler.pendingSubTicks % TaskScheduler::kStepsPerTick;
    }

    Working& work;
    RingState& rings;
    OwnRingState& own;
    CallState& calls;
    const int ring;
};

constexpr bool TimesGreen(uint8_t interval) {
    return interval >= kVehicleGreen && interval <= kGreenAtBarrier;
}
constexpr bool ClearsPhase(uint8_t interval) {
    return interval == kGreenEnd || interval == kExtraGreen || interval == kYellowChange ||
           interval == kRedClearance;
}

} // namespace caldrin

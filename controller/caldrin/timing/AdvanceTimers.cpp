#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

void AdvanceGreenTimers(OwnRingState& own) {
    own.ringTimerA.CountUp(own.ringLimitA, kInSeconds);
    own.ringTimerB.CountUp(own.ringLimitB, kInSeconds);
    if (own.ringExtendCount < own.ringExtendLimit &&
        IntervalTimer::StepIsDue(own.ringExtendPrescale, kInSeconds))
        ++own.ringExtendCount;
    own.ringExtendDown.CountDown(kInSeconds);
    own.ringTimerC.CountUp(own.ringLimitC, kInSeconds);
    own.ringTenthsDownA.CountDown(kInTenths);
    own.ringTenthsDownB.CountDown(kInTenths);
    own.ringTimerG.CountUp(own.ringLimitG, kInTenths);
}

void AdvanceRing(Working& work, int ring) {
    RingState& rings = work.rings;
    OwnRingState& own = rings.own[ring];
    const auto advancePedestrians = [&] { own.ringTimerC.CountUp(own.ringLimitC, kInSeconds); };
    const uint8_t phase = rings.ringCurrentPhase[ring];
    const bool inGreen =
        BitOf(phase) && (rings.ringDelayedGreenPhase[ring] || rings.phaseGreenOn[phase - 1]);
    CountDown(work.detectors.ringBikeClearance[ring]);
    if (!inGreen) {
        const bool slow = rings.timerGSlowEnable && own.ringTimerGSlow;
        own.ringTimerG.CountUp(own.ringLimitG, slow ? kAtHalfSpeed : kInTenths);
        if (own.ringTimerCOnly) advancePedestrians();
    } else if (!work.calls.manualControlEnable) {
        AdvanceGreenTimers(own);
    } else if (own.ringTimerCOnly && rings.timerCOnlyEnable) {
        advancePedestrians();
    } else if (own.ringManualAdvance || (ring < 2 && WaitsForDiamondPartner(work, 1 - ring))) {
        AdvanceGreenTimers(own);
    }
}

} // namespace

void AdvanceTimers(Controller& c) {
    Working& work = c.work;
    bool anyStopped = false;
    for (int ring = 0; ring < kRings; ++ring) {
        const bool stopped = work.calls.globalStopTime || work.calls.ringStopTime[ring];
        anyStopped |= stopped;
        if (!stopped && !WaitsForDiamondPartner(work, ring)) AdvanceRing(work, ring);
    }
    for (int overlap = 0; overlap < kOverlaps && !anyStopped; ++overlap) {
        const IntervalTimer end = work.overlaps.own[overlap].overlapTimerEnd;
        work.overlaps.own[overlap].overlapTimer.CountUp(end.count, end.prescaler);
    }
    for (IntervalTimer& timer : work.rings.statusCountdown) timer.CountDown(kInSeconds);
    for (IntervalTimer& timer : work.rings.statusCountup) timer.CountUp(255, kInSeconds);
    if (IntervalTimer::StepIsDue(work.rings.secondPrescale, kInSeconds) && !anyStopped &&
        !work.calls.manualControlEnable)
        for (uint16_t& seconds : work.monitor.phaseSecondCounter) CountDown(seconds);
}

void DecrementMinSecTimer(uint16_t& minutesAndSeconds) {
    CountDown(minutesAndSeconds, minutesAndSeconds & 0xFF ? 1 : 0x100 - 59);
}

} // namespace caldrin

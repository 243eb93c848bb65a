#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

void AdvanceGreenTimers(RingState& rings, int ring) {
    rings.ringTimerA[ring].CountUp(rings.ringLimitA[ring], kInSeconds);
    rings.ringTimerB[ring].CountUp(rings.ringLimitB[ring], kInSeconds);
    if (rings.ringExtendCount[ring] < rings.ringExtendLimit[ring] &&
        IntervalTimer::StepIsDue(rings.ringExtendPrescale[ring], kInSeconds))
        ++rings.ringExtendCount[ring];
    rings.ringExtendDown[ring].CountDown(kInSeconds);
    rings.ringTimerC[ring].CountUp(rings.ringLimitC[ring], kInSeconds);
    rings.ringTenthsDownA[ring].CountDown(kInTenths);
    rings.ringTenthsDownB[ring].CountDown(kInTenths);
    rings.ringTimerG[ring].CountUp(rings.ringLimitG[ring], kInTenths);
}

void AdvanceRing(Working& work, int ring) {
    RingState& rings = work.rings;
    const auto advancePedestrians = [&] {
        rings.ringTimerC[ring].CountUp(rings.ringLimitC[ring], kInSeconds);
    };
    const uint8_t phase = rings.ringCurrentPhase[ring];
    const bool inGreen =
        BitOf(phase) && (rings.ringDelayedGreenPhase[ring] || rings.phaseGreenOn[phase - 1]);
    CountDown(work.detectors.ringBikeClearance[ring]);
    if (!inGreen) {
        const bool slow = rings.timerGSlowEnable && rings.ringTimerGSlow[ring];
        rings.ringTimerG[ring].CountUp(rings.ringLimitG[ring], slow ? kAtHalfSpeed : kInTenths);
        if (rings.ringTimerCOnly[ring]) advancePedestrians();
    } else if (!work.calls.manualControlEnable) {
        AdvanceGreenTimers(rings, ring);
    } else if (rings.ringTimerCOnly[ring] && rings.timerCOnlyEnable) {
        advancePedestrians();
    } else if (rings.ringManualAdvance[ring] ||
               (ring < 2 && WaitsForDiamondPartner(work, 1 - ring))) {
        AdvanceGreenTimers(rings, ring);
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
        const IntervalTimer end = work.overlaps.overlapTimerEnd[overlap];
        work.overlaps.overlapTimer[overlap].CountUp(end.count, end.prescaler);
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

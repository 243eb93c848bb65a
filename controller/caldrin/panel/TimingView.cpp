#include "panel/TimingView.h"
#include "monitor/Monitors.h"

namespace caldrin {
namespace {

constexpr uint8_t kFloatingForceMode = 2;

RingView ViewRing(const Working& work, int r) {
    const RingState& rings = work.rings;
    const OwnRingState& own = rings.own[r];
    const int phase = BitOf(rings.ringCurrentPhase[r]) ? rings.ringCurrentPhase[r] : 0;
    const bool crosswalkOccupied =
        phase >= 1 && phase <= kPedDetectors && work.io.input[kInPedExtend + phase - 1];
    return {
        .ringActivePhase = phase,
        .ringNextPhase = BitOf(rings.ringNextPhase[r]) ? rings.ringNextPhase[r] : 0,
        .ringPedService = rings.ringDelayedGreenPhase[r] != 0,
        .ringPedPending = own.ringCarriedPedPhase != 0,
        .ringPedClearExtended = crosswalkOccupied && own.ringTimerC.count >= own.ringLimitC,
        .ringDelayWalk = own.ringWalkPending != 0,
        .ringPedTimer = own.ringTimerC.count,
        .ringPedTime = own.ringLimitC,
        .ringMinTimer = own.ringTimerA.count,
        .ringMinTime = own.ringLimitA,
        .ringMaxElapsed = own.ringExtendCount,
        .ringMaxTime = own.ringExtendLimit,
        .ringMinHold = own.ringStatusCode == kInMinimum,
        .ringWarning = own.ringIntervalState == kExtraGreen,
        .ringMax2 = work.calls.ringCtlMax2[r] != 0,
        .ringTermReason = own.ringTermination,
        .ringGapTimer = own.ringTimerB.count,
        .ringGapTime = own.ringLimitB,
        .ringActuatedTime =
            own.ringActuations && phase && work.plan.phaseTableNow[phase - 1].phaseAddedInitial,
        .ringTimeToActuate = own.ringTenthsDownA.count,
        .ringChangeTimer = own.ringTimerG.count,
        .ringChangeTime = own.ringLimitG,
        .ringBikeClear = work.detectors.ringBikeClearance[r],
        .ringRestState = own.ringStatusCode,
        .ringLastCar = own.ringPassageState,
        .ringForce1 = work.calls.ringCtlForceOff[r] != 0,
        .ringForce2 = work.preempt.preemptRingForceOff[r] != 0,
        .ringStopTime = work.calls.ringStopTime[r] || work.calls.globalStopTime,
    };
}

PhaseView ViewPhase(const Working& work, int p) {
    const RingState& rings = work.rings;
    const CallState& calls = work.calls;
    const PhaseRecord& record = work.plan.phaseTableNow[p];
    return {
        .phaseOmit = !(record.phaseOptions & kPhaseEnabled),
        .phaseGreen = rings.phaseGreenOn[p] != 0,
        .phaseTerminating = rings.phaseYellowOn[p] != 0,
        .phaseWalk = rings.phaseWalkOn[p] != 0,
        .phaseWalk2 = work.plan.walk2InEffect[p] != 0,
        .phasePedClear = rings.phasePedClearOn[p] != 0,
        .phasePedClearTime = work.plan.phaseWalkRecord[p].phasePedClearTime,
        .phaseMaxExtensionTime = record.phaseDynamicMaxStep,
        .phaseMaxExtension = rings.dynamicMaximum[p].rises != 0,
        .vehRedState = calls.phaseRecallKind[p],
        .vehInhibit = calls.phaseUnavailable[p] != 0,
        .vehExtend = calls.phaseMaxRecall[p] != 0,
        .vehExtend2 = work.detectors.switchPhaseExtend[p + 1] != 0,
        .vehLock1 = calls.phaseCallMemory[p] != 0,
        .vehLock2 = rings.phaseNotYetServed[p] != 0,
        .vehCallView0 = calls.phaseDemand[p] != 0,
        .vehCallView1 = calls.phaseVehCall[p] != 0,
        .pedInhibit = calls.phasePedOmit[p] != 0,
        .pedRed = record.phaseOptions & kPedRecall && calls.phasePedCall[p],
        .pedActive = rings.phaseWalkOn[p] != 0,
        .pedLock = calls.phasePedCall[p] && !calls.phasePedDetector[p],
        .pedCall = calls.phasePedCall[p] != 0,
    };
}

void ViewPreemption(const PreemptState& preempt, TimingView& view) {
    view.activePreempt = preempt.preemptKind == kNoRequest || preempt.preemptKind == kAutoFlashKind
                             ? 0
                             : preempt.preemptSelected;
    view.preemptState = preempt.preemptStep;
    view.preemptMinTimer = preempt.preemptDwellTimer;
    view.preemptDuration = preempt.preemptMinDurationTimer;
    view.flashState = preempt.preemptKind;
    view.flashReason = preempt.preemptSeqState;
    view.leadTrailActive = preempt.transitPriorityActive;
    if (view.activePreempt < 1 || view.activePreempt > kPreempts) return;
    view.preemptBusRemap = preempt.preemptInput[view.activePreempt - 1].direct.call;
    view.preemptBusFlag = preempt.preemptInput[view.activePreempt - 1].fromPriority.call;
}

} // namespace

TimingView ViewTiming(const Working& work) {
    const CoordState& coord = work.coord;
    const OverlapState& overlaps = work.overlaps;
    TimingView view{
        .walkStatusSuppress = !UnitIsTiming(work),
        .activeSequence = work.plan.sequenceInEffect,
        .sequenceKind = work.rings.sequenceMode,
        .diamondMode = work.plan.diamondModeNow,
        .diamondNext = work.plan.diamondModeLoaded,
        .coordActive = coord.coordActive != 0,
        .maximumFloats = work.coordForceModeNow() == kFloatingForceMode ||
                         work.plan.patternFlagsNow() & kMaximumIsSplit,
        .stopTimeInput = work.io.input[kInR1StopTime] || work.io.input[kInR2StopTime] ||
                         work.io.input[kInCompStopTime],
        .transLonger = coord.correctLong != 0,
        .transShorter = coord.correctShort != 0,
        .transDwell = coord.dwellActive != 0,
        .localCycleTimer = coord.localUp,
        .coordState = coord.localFreeStatus,
        .coordFault = coord.coordFault,
        .coordFaultValue = coord.coordFaultData,
        .manualEnable = work.calls.manualControlEnable != 0,
    };
    for (int r = 0; r < kRings; ++r) view.ring[r] = ViewRing(work, r);
    for (int p = 0; p < kPhases; ++p) view.phase[p] = ViewPhase(work, p);
    for (int n = 0; n < kOverlaps; ++n)
        view.overlap[n] = {overlaps.overlapGreen[n] != 0, overlaps.overlapYellow[n] != 0,
                           overlaps.own[n].overlapTimer.count,
                           overlaps.own[n].overlapTimerEnd.count};
    ViewPreemption(work.preempt, view);
    return view;
}

} // namespace caldrin

#include "database/EventLogs.h"
#include "preempt/Preemption.h"
#include <algorithm>

namespace caldrin {

namespace {

enum ReportedState : uint8_t {
    kNotActive = 2,
    kNotActiveWithCall,
    kEntryStarted,
    kTrackService,
    kDwelling,
    kLinkActive,
    kExitStarted,
    kMaxPresence
};
enum OutputMode : uint8_t { kOutputFromDelay = 1, kOutputInDwell, kNoOutput };

// What a preempt leaves behind lasts for the greens that it ended in.
void TimeAfterExit(Working& work) {
    PreemptState& preempt = work.preempt;
    const bool due = preempt.afterExitTimer && --preempt.afterExitTimer == 0;
    for (int ring = 0; ring < kRings; ++ring)
        preempt.postPreemptForceOff[ring] =
            (due || preempt.postPreemptForceOff[ring]) && GreenOfRing(work.rings, ring) ? kOn : 0;
    const bool newRequest = preempt.preemptSeqState != kSeqEnd;
    for (int index = 0; index < kPhases && preempt.minimumGreenOverridden; ++index) {
        if (!preempt.minimumGreenOverride[index] || (work.rings.phaseGreenOn[index] && !newRequest))
            continue;
        preempt.minimumGreenOverride[index] = 0;
        work.plan.phaseTableNow[index].phaseMinimumGreen =
            work.plan.phaseTableSaved[index].phaseMinimumGreen;
    }
}

void TimePriorityHoldoff(Working& work) {
    PreemptState& preempt = work.preempt;
    if (!preempt.priorityHoldoff) return;
    preempt.priorityHoldoffPhases &=
        (Flagged(work.calls.phaseCallAny) | Flagged(work.calls.phaseRecallAny)) &
        ~Flagged(work.rings.phaseGreenOn);
    if (!preempt.priorityHoldoffTimer ||
        (preempt.priorityHoldoff != kHoldoffUntilTimeIsUp && !preempt.priorityHoldoffPhases))
        preempt.priorityHoldoff = 0;
}

bool HeldByStopTime(const Working& work) {
    if (!work.now.unit.stopTimeOverPreempt ||
        std::ranges::count(work.calls.ringStopTime, 0) == kRings)
        return false;
    // that flash itself stops the time
    return !(work.preempt.preemptSeqState == kSeqDwell && work.preempt.voltageMonitorFlash);
}

int RunningPreempt(const PreemptState& preempt) {
    return IsPreemptKind(preempt.preemptKind) && IsPreemptNumber(preempt.preemptSelected)
               ? preempt.preemptSelected
               : 0;
}

ReportedState WhileNotRunning(uint8_t call) {
    switch (call) {
    case kCallIdle: return kNotActive;
    case kCallTooLong: return kMaxPresence;
    default: return kNotActiveWithCall;
    }
}

void ReportStates(PreemptState& preempt) {
    for (int index = 0; index < kPreempts; ++index)
        preempt.preemptState[index] = WhileNotRunning(preempt.preemptInput[index].state);
    const int running = RunningPreempt(preempt);
    if (!running || preempt.preemptStep < kEntryStep || preempt.preemptStep > kExitStep) return;
    constexpr ReportedState kOfStep[] = {kEntryStarted, kTrackService, kDwelling, kExitStarted};
    preempt.preemptState[running - 1] = kOfStep[preempt.preemptStep - kEntryStep];
    if (const int linkedBy = preempt.preemptLinkCall[running - 1]; IsPreemptNumber(linkedBy))
        preempt.preemptState[linkedBy - 1] = kLinkActive;
}

void DriveOutputs(Working& work) {
    PreemptState& preempt = work.preempt;
    Clear(preempt.preemptOutput);
    preempt.preemptOutputAny = 0;
    const int running = RunningPreempt(preempt),
              number = running ? running : FirstOf(preempt.preemptActiveMask);
    if (!IsPreemptNumber(number)) return;
    const uint8_t mode = work.plan.preemptOptions[number - 1].preemptOutputMode;
    const bool on = running ? mode != kNoOutput &&
                                  (mode != kOutputInDwell || preempt.preemptSeqState == kSeqDwell)
                            : mode == kOutputFromDelay;
    preempt.preemptOutput[number - 1] = preempt.preemptOutputAny = on ? kOn : 0;
}

PreemptStatusOutputs StatusOutputs(const Working& work) {
    const PreemptState& preempt = work.preempt;
    if (!RunningPreempt(preempt))
        return {.callPending =
                    std::ranges::count(preempt.preemptInput, kCallDelay, &PreemptInput::state) > 0};
    const PhaseSet current = SetOf(work.rings.ringCurrentPhase),
                   green = Flagged(work.rings.phaseGreenOn);
    const bool yellow = current & Flagged(work.rings.phaseYellowOn), clearing = current & ~green;
    const bool track = preempt.preemptStep == kTrackStep,
               flashes = preempt.preemptKind == kFlashDwellKind;
    const uint8_t state = preempt.preemptSeqState;
    return {.entry = preempt.preemptStep == kEntryStep,
            .trackGreen = track && !clearing,
            .trackClearance = track && clearing,
            .dwell = state >= kSeqDwell,
            .exitYellow = flashes ? state == kSeqFlashYellow : state == kSeqExit && yellow,
            .exitRed = flashes ? state == kSeqFlashRed
                               : state == kSeqExit && !yellow && !(current & green)};
}

void NoteChangeOfRequest(Controller& c) {
    PreemptState& preempt = c.work.preempt;
    const bool otherNumber =
        std::exchange(preempt.reportedSelected, preempt.preemptSelected) != preempt.preemptSelected;
    const bool otherKind =
        std::exchange(preempt.reportedKind, preempt.preemptKind) != preempt.preemptKind;
    if (!c.work.now.eventSettings.preemptEventLogEnable || !(otherNumber || otherKind)) return;
    for (size_t number = 1; number < std::size(preempt.requestRunning); ++number)
        preempt.requestRunning[number] = number == preempt.preemptSelected;
    preempt.requestRunning[0] = preempt.preemptSelected;
    preempt.pendingEvent =
        MakeEventRecord(c, kPreemptEvent,
                        {preempt.preemptSelected, preempt.preemptSelectedType, preempt.preemptKind,
                         preempt.preemptActiveMask, c.work.coord.patternInEffect});
    preempt.eventPending = kOn;
}

} // namespace

void PreemptionTask(Controller& c) {
    Working& work = c.work;
    CountDown(work.preempt.preemptExitTimer);
    DecodePriorityInputs(work);
    if (std::exchange(work.preempt.eventPending, 0))
        AppendEventLogRecord(c, work.preempt.pendingEvent);
    if (!HeldByStopTime(work)) {
        TimeAfterExit(work);
        TimePriorityHoldoff(work);
        UpdatePreemptCalls(work);
        SelectPreemptCandidate(work);
        RunPreemptSequence(c);
        ReportStates(work.preempt);
        DriveOutputs(work);
        work.preempt.statusOutputs = StatusOutputs(work);
        NoteChangeOfRequest(c);
    }
    c.tasks.Finish();
}

void DecrementTimers(Controller& c, uint8_t elapsed) {
    for (PreemptInput& input : c.work.preempt.preemptInput) {
        CountDown(input.direct.debounce, elapsed);
        CountDown(input.fromPriority.debounce, elapsed);
    }
    for (uint8_t& window : c.work.preempt.priorityInputWindow) CountDown(window, elapsed);
}

void DecrementSecondTimers(Controller& c) {
    PreemptState& preempt = c.work.preempt;
    MonitorState& monitor = c.work.monitor;
    for (PreemptInput& input : preempt.preemptInput)
        for (uint16_t* timer :
             {&input.delayTimer, &input.direct.presenceTimer, &input.fromPriority.presenceTimer})
            CountDown(*timer);
    CountDown(preempt.preemptDwellTimer);
    for (uint16_t* timer :
         {&preempt.preemptMinDurationTimer, &preempt.priorityHoldoffTimer,
          &monitor.preemptStepTimer, &monitor.coordFailTimer, &monitor.coordRecoverTimer})
        CountDown(*timer);
}

} // namespace caldrin

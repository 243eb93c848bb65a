#include "preempt/Preemption.h"

// From the inputs to the request that is to control the intersection.
namespace caldrin {

namespace {

constexpr uint8_t kDebounce = 24, kPulseWindow = 32; // a tick takes 12 off

// A priority input carries pulses for a priority request, and stands steady for a preempt.
enum PulseState : uint8_t { kNoPulse, kFirstGap, kPulsing, kPulsingGap, kSteady = 5 };

int FirstPulseCodedInput(const Working& work) {
    return work.now.monitorSettings.preemptInputMode ? 0 : 2;
}

bool FieldInputActive(const Working& work, int index) {
    return bool(work.io.input[kInPreempt + index]) !=
           (index < 2 && work.now.monitorSettings.preemptInvertInputs);
}

int ModeOf(const Working& work, int request) {
    return work.plan.priorityRecord[request].options & kPriorityModeBits;
}

bool RawCall(const Working& work, int index) {
    const PreemptState& preempt = work.preempt;
    const int pulseCoded = index - FirstPulseCodedInput(work);
    const bool byInput = pulseCoded >= 0 && pulseCoded < kPriorityRequests
                             ? preempt.priorityInputState[pulseCoded] == kSteady
                             : FieldInputActive(work, index);
    return byInput || work.panel.panelPreemptCalls[index] || preempt.preemptLinkCall[index] ||
           work.remote.remotePreempt == index + 1 ||
           work.remote.controls.preemptControlState[index];
}

// True: a call that was off has been taken.
bool Debounce(DebouncedCall& source, bool raw) {
    if (raw != bool(source.rawCall)) source.debounce = kDebounce;
    source.rawCall = raw ? kOn : 0;
    return !source.debounce && !std::exchange(source.call, source.rawCall) && raw;
}

bool DebouncedCallOf(Working& work, int index) {
    PreemptInput& input = work.preempt.preemptInput[index];
    const bool enabled = work.plan.preemptOptions[index].preemptOptions & kPreemptEnabled;
    const uint16_t presence = work.plan.preempt[index].preemptMaximumPresence;
    if (Debounce(input.direct, enabled && RawCall(work, index)))
        input.direct.presenceTimer = presence;
    const int request = index - 2;
    if (input.direct.call || request < 0) return input.direct.call;
    if (Debounce(input.fromPriority, enabled && ModeOf(work, request) == kPriorityCallsPreempt &&
                                         work.preempt.priorityRequest[request]))
        input.direct.presenceTimer = input.fromPriority.presenceTimer = presence;
    return input.fromPriority.call;
}

PreemptCallState NextCallState(Working& work, int index, bool call) {
    PreemptInput& input = work.preempt.preemptInput[index];
    const PreemptRecord& record = work.plan.preempt[index];
    const bool dropped = !call && record.preemptControl & kNotLocked;
    switch (input.state) {
    case kCallIdle: input.delayTimer = record.preemptDelay; return call ? kCallDelay : kCallIdle;
    case kCallDelay:
        if (dropped) return kCallIdle;
        return input.delayTimer ? kCallDelay : kCallActive;
    case kCallTooLong: return call ? kCallTooLong : kCallIdle;
    }
    if (record.preemptMaximumPresence && !input.direct.presenceTimer) return kCallTooLong;
    if (call || dropped) return call ? kCallActive : kCallIdle;
    if (!IsPreemptNumber(record.preemptLink) ||
        work.preempt.preemptLinkCall[record.preemptLink - 1] != index + 1)
        return kCallEnded;
    work.preempt.preemptLinkCall[record.preemptLink - 1] = 0;
    return kCallIdle;
}

void UpdatePriorityCall(Working& work, int request) {
    PreemptState& preempt = work.preempt;
    const int mode = ModeOf(work, request);
    const bool call = (mode == kPriorityAlways || mode == kPriorityConditional) &&
                      (preempt.priorityRequest[request] ||
                       work.remote.remotePreempt == kFirstPriorityNumber + request);
    preempt.priorityCall[request] = call ? kOn : 0;
    uint8_t& state = preempt.priorityRequestState[request];
    if (call)
        state = kPriorityCalling;
    else if (state)
        state = preempt.priorityHoldoff ? 0 : kPriorityRemembered;
}

void SelectPreempt(Working& work) {
    PreemptState& preempt = work.preempt;
    const int running = preempt.preemptSelected;
    if (IsPreemptNumber(running) && preempt.preemptInput[running - 1].state > kCallDelay)
        preempt.preemptCandidate = running;
    preempt.preemptActiveMask = 0;
    for (int index = 0; index < kPreempts; ++index) {
        const uint8_t state = preempt.preemptInput[index].state,
                      control = work.plan.preempt[index].preemptControl;
        if (state != kCallIdle) preempt.preemptActiveMask |= 1 << index;
        if (preempt.preemptCandidateKind || (state != kCallActive && state != kCallEnded)) continue;
        if (preempt.preemptCandidate && preempt.preemptCandidate != index + 1 &&
            control & kYieldsToRunning)
            continue;
        preempt.preemptCandidate = index + 1;
        preempt.preemptCandidateKind = control & kFlashInDwell ? kFlashDwellKind : kPreemptKind;
        preempt.preemptCandidateType =
            work.plan.preemptOptions[index].preemptOptions & kEmergencyType ? 1 : 0;
    }
    if (!preempt.preemptCandidateKind) preempt.preemptCandidate = 0;
}

bool RunningPriorityHolds(const Working& work) {
    const PreemptState& preempt = work.preempt;
    if (!IsPriorityNumber(preempt.preemptSelected) ||
        !preempt.priorityRequestState[preempt.preemptSelected - kFirstPriorityNumber])
        return false;
    if (preempt.preemptSeqState != kSeqDwell)
        return preempt.preemptSeqState == kSeqEntry || preempt.preemptSeqState == kSeqTrack;
    for (int ring = 0; ring < kRings; ++ring)
        if (preempt.preemptTargets[ring])
            return preempt.preemptTargets[ring] & GreenOfRing(work.rings, ring);
    return false;
}

int PriorityCandidate(const Working& work) {
    const PreemptState& preempt = work.preempt;
    if (preempt.preemptKind)
        return preempt.preemptKind == kPriorityKind && RunningPriorityHolds(work)
                   ? preempt.preemptSelected
                   : 0;
    for (int request = 0; request < kPriorityRequests && !preempt.priorityHoldoff; ++request)
        if (preempt.priorityRequestState[request]) return kFirstPriorityNumber + request;
    return 0;
}

} // namespace

void DecodePriorityInputs(Working& work) {
    PreemptState& preempt = work.preempt;
    for (int request = 0; request < kPriorityRequests; ++request) {
        const bool on = work.io.input[kInPreempt + FirstPulseCodedInput(work) + request];
        uint8_t &state = preempt.priorityInputState[request],
                &window = preempt.priorityInputWindow[request];
        if (on == std::exchange(preempt.priorityInputLast[request], on)) {
            if (!window) state = on ? kSteady : kNoPulse;
        } else if (on || state % 2 == 0) {
            const bool afterGap = state == kFirstGap || state == kPulsingGap;
            if (on)
                state = afterGap ? kPulsing : kNoPulse;
            else
                ++state;
            window = kPulseWindow;
        }
        preempt.priorityRequest[request] = state == kPulsing || state == kPulsingGap ? kOn : 0;
    }
}

void UpdatePreemptCalls(Working& work) {
    PreemptState& preempt = work.preempt;
    preempt.preemptCallAny = 0;
    for (int index = 0; index < kPreempts; ++index) {
        PreemptInput& input = preempt.preemptInput[index];
        input.state = NextCallState(work, index, DebouncedCallOf(work, index));
        if (input.state == kCallIdle) input.delayTimer = 0;
        preempt.preemptCallAny |= input.direct.rawCall;
    }
    for (int request = 0; request < kPriorityRequests; ++request) UpdatePriorityCall(work, request);
}

void SelectPreemptCandidate(Working& work) {
    PreemptState& preempt = work.preempt;
    preempt.preemptCandidate = preempt.preemptCandidateKind = preempt.preemptCandidateType = 0;
    SelectPreempt(work);

    preempt.flashPatternActive = work.plan.patternCommand == kPatternFlash ? kOn : 0;
    const bool flashMayRun = !work.calls.manualControlEnable &&
                             (!preempt.preemptKind || preempt.preemptKind == kAutoFlashKind);
    if (preempt.flashPatternActive && flashMayRun &&
        (!preempt.preemptCandidate ||
         work.plan.preempt[preempt.preemptCandidate - 1].preemptControl & kYieldsToFlash)) {
        preempt.preemptCandidate = preempt.preemptCandidateType = 0;
        preempt.preemptCandidateKind = kAutoFlashKind;
    }
    if (preempt.preemptCandidateKind) return;
    preempt.preemptCandidate = PriorityCandidate(work);
    if (preempt.preemptCandidate) preempt.preemptCandidateKind = kPriorityKind;
}

bool AnyPreemptInputActive(Controller& c) {
    for (int index = 0; index < kPreempts; ++index)
        if (c.work.plan.preemptOptions[index].preemptOptions & kPreemptEnabled &&
            FieldInputActive(c.work, index))
            return true;
    return false;
}

} // namespace caldrin

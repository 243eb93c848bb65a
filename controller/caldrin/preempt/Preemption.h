#pragma once
#include "host/Routines.h"
#include "timing/PhaseSet.h"

// The stages of the preemption task.
namespace caldrin {

void DecodePriorityInputs(Working& work);
void UpdatePreemptCalls(Working& work);
void SelectPreemptCandidate(Working& work);
void RunPreemptSequence(Controller& c);

enum PriorityOption : uint8_t {
    kPriorityModeBits = 3,
    kHoldoffByTimeOnly = 4,
    kPriorityCoordinated = 16,
    kSingleRingService = 128
};
enum FurtherPriorityOption : uint8_t { kPriorityStatusFlags = 2, kAlternateTimingWhenFree = 4 };
enum PriorityMode : uint8_t {
    kPriorityOff,
    kPriorityAlways,
    kPriorityCallsPreempt,
    kPriorityConditional
};
enum PriorityRequestState : uint8_t { kPriorityCalling = 2, kPriorityRemembered };
constexpr uint8_t kHoldoffUntilTimeIsUp = 255;                       // of priorityHoldoff
constexpr uint8_t kVoltageMonitorFlashMode = 1, kPhaseFlashMode = 2; // of autoFlashMode

constexpr bool IsPreemptNumber(int number) {
    return number >= 1 && number <= kPreempts;
}
constexpr bool IsPriorityNumber(int number) {
    return number >= kFirstPriorityNumber && number < kFirstPriorityNumber + kPriorityRequests;
}
constexpr bool IsPreemptKind(int kind) {
    return kind == kPreemptKind || kind == kFlashDwellKind;
}
inline PhaseSet PhasesOfRing(const Working& work, int ring) {
    return SetOf(work.plan.sequenceNow.sequenceData[ring]);
}
inline PhaseSet GreenOfRing(const RingState& rings, int ring) {
    return IsFlagged(rings.phaseGreenOn, rings.ringCurrentPhase[ring])
               ? BitOf(rings.ringCurrentPhase[ring])
               : 0;
}

} // namespace caldrin

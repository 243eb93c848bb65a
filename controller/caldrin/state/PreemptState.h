#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// requests are numbered 1-6 (preempts) and 7-10 (priority)
constexpr int kFirstPriorityNumber = kPreempts + 1;

enum PreemptKind : uint8_t {
    kNoRequest,
    kPreemptKind,
    kFlashDwellKind,
    kAutoFlashKind,
    kPriorityKind = 5
};
enum PreemptStep : uint8_t {
    kEntryStep = 1,
    kTrackStep,
    kDwellStep,
    kExitStep,
    kPriorityServedStep
};
enum PreemptControlLevel : uint8_t { kNoPreemption, kCoordinationContinues, kFullPreemption };
enum PreemptCallState : uint8_t { kCallIdle, kCallDelay, kCallActive, kCallEnded, kCallTooLong };

enum PreemptSeqState : uint8_t {
    kSeqEnd,
    kSeqEntry,
    kSeqTrack, // automatic flash clears the rings here, a priority request waits for its phases
    kSeqTrackEnded,
    kSeqToDwell,
    kSeqFlashStart = 6,
    kSeqDwell,
    kSeqDwellEnded,
    kSeqFlashYellow,
    kSeqFlashRed,
    kSeqExitStart,
    kSeqExit,
};

enum PreemptTimingCode : uint8_t {
    kEntryTiming = 1,
    kTrackTiming,
    kExitTiming = 8,
    kPriorityMaximumTiming,
    kPriorityAlternateTiming,
    kRestoreTiming = 99, // also as a request to enable phases
};

enum PreemptControlBit : uint8_t {
    kNotLocked = 1,
    kYieldsToFlash = 2,
    kYieldsToRunning = 4,
    kFlashInDwell = 8
};
enum PreemptOptionBit : uint8_t {
    kPreemptEnabled = 1,
    kEmergencyType = 2,
    kSkipTrackOnOverride = 4,
    kKeepsCoordination = 16,
    kAfterValueIsMinimum = 64,
    kLinkAtExit = 128,
};

struct DebouncedCall {
    uint8_t call, rawCall, debounce;
    uint16_t presenceTimer; // seconds
};
struct PreemptInput {
    uint8_t state;       // PreemptCallState
    uint16_t delayTimer; // seconds
    DebouncedCall direct, fromPriority;
};

struct PreemptTimingValues {
    uint8_t minimumGreen, walk, pedClear; // seconds
    uint8_t yellow, red;                  // tenths
};

struct PreemptStatusOutputs {
    uint8_t callPending, entry, trackGreen, trackClearance, dwell, exitYellow, exitRed;
};

// Sets of phases and overlaps are 16-bit masks (BitOf).
struct PreemptState {
    // Calls and the choice among them
    PreemptInput preemptInput[kPreempts];
    uint8_t preemptActiveMask, preemptCallAny, preemptLinkCall[kPreempts];
    uint8_t priorityInputState[kPriorityRequests], priorityInputLast[kPriorityRequests],
        priorityInputWindow[kPriorityRequests];
    uint8_t priorityRequest[kPriorityRequests], priorityCall[kPriorityRequests],
        priorityRequestState[kPriorityRequests];
    uint8_t flashPatternActive, preemptCandidate, preemptCandidateKind, preemptCandidateType;

    // The running sequence
    uint8_t preemptSelected, preemptKind, preemptSelectedType, previousSelected, previousKind,
        previousState;
    uint8_t preemptSeqState, preemptNextState, preemptBusy, preemptHold, preemptStep,
        preemptCoordState;
    uint16_t preemptTargets[kRings], preemptDwellPeds, preemptStepOverlaps;
    uint8_t preemptRingStatus[kRings], preemptRingCountdown[kRings], preemptGreenSnapshot[kRings];
    uint8_t preemptTrackResult, preemptTrackStable, preemptTrackDebounce, preemptTrackMode,
        preemptTrackPlan;
    uint8_t allRedStage, preemptCallEnded, exitPlanned, autoFlashActive;
    uint16_t afterExitTimer;                        // ticks
    uint16_t preemptMinDurationTimer;               // seconds
    uint8_t preemptDwellTimer;                      // seconds
    uint8_t preemptExitTimer, preemptExitCountdown; // ticks
    uint8_t transitPriorityActive, priorityHoldoff;
    uint16_t priorityHoldoffTimer, priorityHoldoffPhases;
    uint8_t priorityWaiting[kPriorityRequests], priorityServed[kPriorityRequests];

    // For the phase calls and the rings
    uint8_t preemptPhaseOmit[kPhases], preemptPedOmit[kPhases], preemptPhaseServe[kPhases];
    uint8_t preemptRingForceOff[kRings], preemptRingEntry[kRings], postPreemptForceOff[kRings];

    // For the plan task
    uint8_t preemptDwellPatternNow, preemptTimingCode, priorityMaximum, priorityTimingSet;
    PreemptTimingValues preemptTimingValues;
    uint8_t preemptOverlapsAllowed[kOverlaps], allowedOverlapList[12], applyAllowedOverlaps;
    uint8_t trackPhaseEnable;    // 1 the track phases, 2 the cycling phases, 99 restore
    uint8_t priorityPhaseEnable; // 1 the priority phases, 99 restore
    uint8_t minimumGreenOverride[kPhases], minimumGreenOverridden;

    // For the channels; the lists are indexed from 0 and say which flash yellow
    uint8_t preemptChannelFlash, preemptPhaseFlash, voltageMonitorFlash, preemptFlashClearance,
        preemptFlashActive;
    uint8_t preemptFlashPhases[kPhases], preemptFlashOverlaps[kOverlaps];

    // Reports
    uint8_t preemptState[kPreempts], preemptOutput[kPreempts], preemptOutputAny;
    PreemptStatusOutputs statusOutputs;
    uint8_t reportedSelected, reportedKind, requestRunning[1 + kPreempts + kPriorityRequests],
        eventPending;
    EventRecord pendingEvent;
};

} // namespace caldrin

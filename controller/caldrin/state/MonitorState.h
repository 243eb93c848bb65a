#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// The order in which the rings served their phases in one cycle. Steps are ticks, and wrap.
struct CycleRecord {
    BcdTime time;
    uint8_t cycleCount, pattern, stepCount, offset, spare;
    uint8_t firstMasks[3][2], secondMasks[3][2]; // by ring group: phases 9-16, then 1-8
    uint8_t firstStart[kPhases], firstEnd[kPhases], secondStart[kPhases], secondEnd[kPhases];
};
static_assert(sizeof(CycleRecord) == 88);

// Records behind a header of nine octets, the first of which is 238. When it is full it starts
// over.
template <class Record, int kRecords> struct UploadArea {
    uint8_t header[9];
    Record record[kRecords];
    uint16_t written; // records since it started over
};

struct CycleRecorder {
    CycleRecord record, summary;
    uint8_t collecting, cycleCount, ringMax[kRings], servedSteps[kPhases], lastMasks[3][2],
        lastLength;
    uint16_t cycleStep;
    UploadArea<CycleRecord, 65> log;
};

// Area 5 of the memory window. Masks have a bit for each phase, overlap or detector, the lowest
// first.
struct StatusSnapshot {
    BcdTime time;
    Le16 green, yellow, walk, pedClear, vehicleCall, pedCall, overlapGreen, overlapYellow;
    uint8_t detectors[kDetectors / 8], statusPoints[16];
    struct {
        uint8_t phase, nextPhase, statusCode, minimumTimer, pedTimer, changeTimer;
        Le16 maximumTimer;
    } ring[kRings];
    Le16 localCounter, cycle, offset;
    uint8_t pattern, patternSource, preempt, controlStatus, flashStatus, alarmStatus1, alarmStatus2,
        shortAlarmStatus;
    uint8_t signature[4];
};

enum SignatureStep : uint8_t { kSignatureIdle, kSignatureStart, kSignatureSum, kSignatureFinish };

// The watch over phase service, and the unit's status for a central system.
struct MonitorState {
    // Phase service; times are seconds
    uint8_t monitorStep, snapPreemptSelected, snapPreemptKind, snapCoordActive, coordActiveSeen;
    uint16_t cycleLimit, cycleLimitPrev, phaseDuration[kPhases];
    uint16_t phaseSecondCounter[kPhases]; // until the phase counts as unserved
    uint16_t coordFailTimer, coordRecoverTimer, preemptStepTimer, trackClearLimit;
    uint8_t preemptWatchStep, preemptSeen, phaseFault, phaseFaultPrev, preemptFault;
    uint8_t cycleFailFlag, coordFailure, coordFailLatch, alarmServiceFault, alarmCycleFail,
        alarmCoordFail;
    CycleRecorder cycles;

    // The status monitor
    uint8_t monitorTick, monitorTenths, minuteSeen, imageCursor, pointImage[16];
    uint8_t signatureStep, reportGroupSeen[8];
    uint16_t alarmEvents, linkEvents; // of the operating system
    uint16_t signatureCrc, signaturePosition;
    uint8_t remoteOverridePattern, systemFreeCommand;

    // The unit's status
    uint8_t unitControlStatus, unitFlashStatus, unitAlarmStatus1, unitAlarmStatus2,
        shortAlarmStatus, coordPatternStatus;
    uint8_t inTransition, transitionCyclesLeft;
    uint16_t localUpSeen;
    StatusSnapshot statusSnapshot;
    UploadArea<StatusSnapshot, 32> statusTrace;
};

} // namespace caldrin

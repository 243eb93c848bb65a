#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

enum DetectorOption : uint8_t {
    kCountsVolume = 1,
    kCountsOccupancy = 2,
    kYellowLock = 4,
    kRedLock = 8,
    kPassage = 16,
    kAddsInitial = 32,
    kQueue = 64,
    kCalls = 128,
};
enum DetectorMode : uint8_t { // the high half of detectorModeAndIntervals
    kNormalDetector = 0x00,
    kStopBarA = 0x10,
    kStopBarB = 0x20,
    kRedRevertDetector = 0x30,
    kBikeDetector = 0x40,
    kQueueAlarmDetector = 0x50,
    kAdaptiveDetector = 0x60,
    kCentralFeedDetector = 0x70,
};
enum DetectorAlarm : uint8_t { kNoActivityAlarm = 1, kMaxPresenceAlarm = 2, kErraticAlarm = 4 };

// Timers count tenths unless they say otherwise.
struct DetectorStatus {
    uint16_t delayTimer, extendTimer, queueTimer;
    uint16_t noActivityTimer, maxPresenceTimer; // seconds
    uint8_t erraticRemaining, failTimer;        // actuations of this minute; seconds
    uint16_t occupancyTenths, volumeCount;
    uint8_t alarms, reportedFaults;
    uint8_t occupancy; // half percent, or a fault code
    uint8_t resetRequest, resetPulseTimer, resetHoldoff;
    uint8_t driveSource; // 0 no phase, 1 the switch phase, 2 the call phase
    uint8_t colourChange, greenOnVacant, inputState, inputEdge;
    uint8_t callActive, queueExtend, passageExtend, yellowLock, redLock, actuationCount,
        delayRunning, extendActive, failed;
    uint8_t prevColour, prevDriveSource;
    // while the lock phase has no call, extending is allowed again
    uint8_t lockPhase, extendAllowed;
    uint8_t loggedCode, faultCode, lastCall, queueGapTimer;
    uint32_t queueAlarmTimer;
};

struct PedDetectorStatus {
    uint16_t noActivityTimer, maxPresenceTimer; // seconds
    uint8_t erraticRemaining, alarms, loggedAlarms, holdTimer;
};

struct PhaseDetectorOutput {
    uint8_t vehicleCall, extension, largestActuationCount, actuationSum;
};

struct DetectorGroupStatus { // a bit for each of eight detectors
    uint8_t groupActive, groupAlarm, groupInput;
};

struct DetectorSample {
    Le16 volume;
    uint8_t occupancy;
};

// When in the cycle vehicles arrive, in bins of two seconds, summed over up to 50 cycles.
struct CycleProfile {
    struct Bin {
        uint8_t number, cycles, actuations[16], greenPasses[8];
    };
    Le16 controllerAddress;
    BcdTime start;
    Bin bin[128];
    uint8_t spare;
};
static_assert(sizeof(CycleProfile) == 3338);

struct SpeedTrapStatus { // times are the detectors' stamps
    uint8_t sequenceFlags, speed, vehicleLength, newSample, sampleError, detectorFault;
    uint16_t feetPerSecond, upOnTime, upOffTime, downOnTime, downOffTime, lastUpStamp,
        lastDownStamp;
    uint32_t travelTime, occupancyTime;
};

struct SpeedTrapState {
    SpeedTrapStatus trap[16];
    // each active trap takes 50 counters, two units of speed wide
    uint8_t histogram[807], smoothedSpeed[16];
    uint16_t activeTraps, countersInUse;
    uint8_t report[807]; // the histogram of the last period
    uint16_t reportLength;
    BcdTime periodStart;
};

// What a central system supplies and reads.
struct CentralDetectorFeed {
    uint32_t mirrorChannelGreens, mirrorChannelYellows, mirrorChannelReds;
    uint8_t commDetectorBits[16], commDetectorWatchdog, commDetectorValid;
};

struct DetectorState {
    DetectorStatus status[kDetectors];
    PhaseDetectorOutput phaseDetectorOutputs[kPhases];
    DetectorGroupStatus detectorGroupStatus[8];
    uint8_t switchPhaseExtend[kPhases + 1]; // by the phase's number
    uint8_t detectorResetBits[8], detectorUnitResetBits[4], detectorRevertRequest;
    uint8_t ringBikeClearance[kRings]; // tenths that the last cyclist still needs; the red
                                       // clearance waits for them
    uint16_t queueAlarmBits, queueAlarmBitsSeen; // seen: by the status monitor
    uint8_t vehicleAlarmPresent, lastAlarmedDetector, vehicleFaultPresent, lastFaultedDetector,
        pedAlarmPresent, lastAlarmedPedDetector;

    PedDetectorStatus pedStatus[kPedDetectors];
    uint8_t pedPhaseCall[kPhases], pedPhaseHasDetector[kPhases], walk2Request[kPhases],
        pedActuatedInWalk[kPhases], pedCallBits, pedAlarmBits;
    uint8_t pedDetectorPrevInputs[kPedDetectors], pedActuationCount[kPedDetectors],
        pedServedLatch[kPedDetectors], pedWalkSeen[kPedDetectors];

    uint16_t volOccCountdown, volOccElapsed, volOccReportSeconds, volOccReportLength;
    uint8_t volumeOccupancySequence, activeVolumeOccupancyDetectors, volOccReportReady,
        volOccActiveBits[8], pedVolume[kPedDetectors];
    uint8_t detectorVolume[kDetectors], detectorOccupancy[kDetectors], volumeValid[kDetectors],
        occupancyValid[kDetectors];
    // the report has the active detectors alone
    DetectorSample volOccLastSample[kDetectors], volOccReport[kDetectors];

    CycleProfile cycleProfile;
    uint16_t profileLength, profileBin, profilePrevBin, profileMaxBin;
    uint8_t profileCycleDone, profileReady, profileRestart, profileHoldCycles,
        profileLastCycleSecond;

    SpeedTrapState speedTraps;
    CentralDetectorFeed feed;
};

} // namespace caldrin

#pragma once
#include <cstdint>

// Adaptive operation: a master for each section (SSM) and a record for each of its member
// intersections (SSL). Times are the station's local seconds since 1970; cycles, splits and bands
// are seconds. Phases are indexed from 0.
namespace feyland {

constexpr int kSslsOfSection = 20, kSslPhases = 8, kPlanSlots = 16, kArrivalSamples = 128;

enum AdaptiveMode : uint8_t {
    kAdaptiveOff,
    kByTimeOfDay,
    kProgression,
    kBalanced,
    kDataCollection,
    kCriticalMovement
};

enum SsmState : uint8_t {
    SG_STATE_INIT,
    SG_STATE_FAIL,
    SG_STATE_CMDSETUP,
    SG_STATE_POLLCONFIG,
    SG_STATE_POLLSTATUS,
    SG_STATE_VERIFYSTATUS,
    SG_STATE_WAITPLANCALC,
    SG_STATE_PLANCALC,
    SG_STATE_CMDPATTERN,
    SG_STATE_RESET,
    SG_STATE_BUILDCMDPATTERN,
    SG_STATE_COLLECTDATA,
};

enum SsmError : uint8_t {
    kExchangeFailed = 6,
    kVerificationFailed = 9,
    kNoSinglePath = 10,
    kNoProgression = 11,
    kNoPlanWindow = 12,
    kEmptyList = 13,
    kListChanged = 14,
    kNoPathHead = 17,
    kEndlessChain = 18,
    kGreenBandReversed = 20,
    kCycleBoundsReversed = 21,
    kNoCoordinatedPhase = 22,
    kNoPatternMade = 24,
    kNoBalance = 25,
    kLongOutOfStep = 27,
    kCycleSearchBelowZero = 29,
    kBandSearchBelowZero = 30,
};

enum SslError : uint8_t {
    kPatternCommandFailed = 1,
    kDetectorSetupFailed = 2,
    kConfigPollFailed = 3,
    kStatusPollFailed = 4,
    kUndefinedPollType = 5,
    kIndexMismatch = 7,
    kNotCoordinated = 8,
    kStatusError = 16,
    kNoSplitAllocation = 23,
    kCommandNotRunning = 26,
    kRetriesSpent = 28,
};

enum SslStatusFlag : uint8_t { kNotInStep = 0x01, kReadyForCommands = 0x10, kSslFaults = 0x2C };

struct ErrorMoment {
    uint32_t errorTime;
    uint8_t errorHour, errorMinute;
};

struct PlanRecord {
    uint8_t valid;
    uint32_t startTime;
    uint8_t cycleLength, greenBand, configEcho, coordPhase;
};

struct SslPattern {
    uint8_t activeCycleLength, activeOffset;
    uint32_t activeCycleStartTime; // of its first cycle
    uint32_t activeStartTime;      // when the SSL is to take it
    uint8_t splits[kSslPhases];
    uint8_t sentPatternIndex;
};

struct SslErrors { // they outlive a restart of the master
    uint8_t sslError, ssmErrorCopy;
    ErrorMoment moment;
};

struct SslRecord {
    uint8_t sslIndex; // also of its SslArea and of its configuration

    // As the SSL reports them.
    uint8_t configSeq, minSplit[kSslPhases]; // 0: the phase is not used
    uint8_t statusSeq, configEcho, setupEcho, patternEcho, statusFlags, reportedCoordPhase;
    uint32_t controllerTime;
    uint8_t reportedCycle, cycleTimer, statusByte13;
    uint8_t phaseTopBits[kSslPhases], sampleSeq[kSslPhases], rawGreenUtil[kSslPhases];
    uint8_t arrivalSeq, arrivalOldest, arrivalNewest;
    uint8_t packedVolume[kArrivalSamples / 4], packedOccupancy[kArrivalSamples / 4];

    // Worked out from the reports.
    uint8_t lastSampleSeq[kSslPhases], lastArrivalSeq;
    uint8_t arrivalVolume[kArrivalSamples], arrivalOccupancy[kArrivalSamples]; // the newest first
    uint8_t arrivalCount, arrivalNew;
    int16_t offsetStepOwn, offsetAccum; // their limits go to 255
    uint8_t smoothedGreenUtil[kSslPhases], demandSplit[kSslPhases], calcSplits[kSslPhases];
    uint8_t ready;
    uint32_t timeAdjust; // 3600 while the SSL's clock is an hour behind

    // Sent, and to be sent.
    uint8_t msgSeq, setupSeq, sentGreenDets[32], sentArrivalDets[32];
    uint8_t patternActive, patternIndex;
    SslPattern pattern, sentPattern;
    PlanRecord planSlots[kPlanSlots];

    SslErrors errors;
};

struct SsmContext {
    SslRecord ssl[kSslsOfSection];   // by SSL number
    uint8_t sslList[kSslsOfSection]; // SSL numbers; 0: an empty position
    uint8_t activePath, inStep;      // the path from 1
    int16_t offsetStep[kSslsOfSection];
    PlanRecord plan;
    uint8_t planSlot;
    uint32_t lastWindow; // the head's cycle boundary of the last calculation
    uint8_t outOfStepCount, planCalculated, mode, dataTicks, dataPolls;
    uint8_t lastError;
    ErrorMoment errorMoment;
    uint32_t lastTick;
    uint8_t ssmIndex, state;
};

enum ExchangeStep : uint8_t {
    kExchangeIdle,
    kExchangeRequested,
    kExchangeSent,
    kExchangeAnswered,
    kExchangeRefused
};

// A managed object, a counted text, that a command slot fills or sends.
struct SslMessage {
    uint8_t length, content[129];
    uint8_t state; // an ExchangeStep
};

struct SslArea {
    SslMessage status, configuration, command; // of command slots 7, 8 and 9
    uint8_t retries;
};
static_assert(sizeof(SslArea) == 394);

struct AdaptiveState {
    SsmContext context[3];
    SslArea areas[48];
};

// SQL statements for a database client. A slot is never given back.
struct HistoryOutbox {
    struct Slot {
        uint8_t inUse;
        char text[2048];
    } slot[20];
};

} // namespace feyland

#pragma once
#include "FirmwareBasics.h"
#include "state/AdaptiveState.h"

// The contents of the three adaptive objects, as they travel.
namespace feyland {

struct SslStatusContent {
    uint8_t unused, statusSeq, configEcho, patternEcho, setupEcho, statusFlags, reportedCoordPhase;
    Le32 controllerTime;
    uint8_t reportedCycle, cycleTimer, statusByte13;
    uint8_t sample[kSslPhases]; // two top bits, then the sequence number of the phase's sample
    uint8_t rawGreenUtil[kSslPhases];
    uint8_t arrivalSeq, arrivalOldest, arrivalNewest;
    // two bits a sample, the lowest first
    uint8_t packedVolume[kArrivalSamples / 4], packedOccupancy[kArrivalSamples / 4];
};

struct SslConfigurationContent {
    uint8_t unused, configSeq, minSplit[kSslPhases], notRead[3 * kSslPhases];
};

struct PatternCommandContent {
    uint8_t unused = 0, msgSeq, type = 0, patternIndex, cycleLength, offset, splits[kSslPhases];
    Le32 implementTime; // by the SSL's own clock
};

struct DetectorSetupContent {
    uint8_t unused = 0, msgSeq, type = 1, setupSeq, greenUtilDets[32], arrivalDets[32],
            maxUtilization;
};

static_assert(sizeof(SslStatusContent) == 97 && sizeof(SslConfigurationContent) == 34);
static_assert(sizeof(PatternCommandContent) == 18 && sizeof(DetectorSetupContent) == 69);

} // namespace feyland

#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

struct DetectorStatus {
    uint8_t alarms, reportedFaults, resetRequest;
};

struct PedDetectorStatus {
    uint8_t alarms;
};

struct PhaseDetectorOutput {
    uint8_t vehicleCall, extension, largestActuationCount, actuationSum;
};

struct DetectorGroupStatus { // a bit for each of eight detectors
    uint8_t groupActive, groupAlarm, groupInput;
};

struct DetectorState {
    DetectorStatus status[kDetectors];
    PedDetectorStatus pedStatus[kPedDetectors];
    PhaseDetectorOutput phaseDetectorOutputs[kPhases];
    DetectorGroupStatus detectorGroupStatus[8];
    uint8_t pedPhaseCall[kPhases], walk2Request[kPhases];
    uint16_t queueAlarmBits;

    uint8_t volumeOccupancySequence, activeVolumeOccupancyDetectors;
    uint8_t detectorVolume[kDetectors], detectorOccupancy[kDetectors], volumeValid[kDetectors], occupancyValid[kDetectors];
};

} // namespace caldrin

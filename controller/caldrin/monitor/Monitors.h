#pragma once
#include "host/Routines.h"
#include "monitor/UploadDirectory.h"
#include "timing/PhaseSet.h"

// The stages of the monitor task.
namespace caldrin {

void StatusMonitorTask(Controller& c);
void PhaseServiceMonitor(Controller& c);
void UpdateCycleRecord(Controller& c);
void ApplyRemoteCommands(Controller& c);
void StepRemoteCommandMinutes(RemoteState& remote);
void UpdateUnitStatus(Controller& c);
void ComputeOperatingModes(Controller& c); // of these, the flash and the control status alone

// Offsets in the remote command block.
enum CommandOffset {
    kCommandBitsMinutesLeft = 10,
    kCommandBitsDuration,
    kSpecialSetMask,
    kSpecialClearMask,
    kAuxSetMask,
    kAuxClearMask,
    kOverrideDuration = 20,
    kOverridePattern,
    kPreemptDuration,
    kPreemptNumber,
    kTraceRequest,
    kSkippedPhasesTrigger = 28,
    kPedCallBits = 35,
    kVehicleCallDuration = 41,
    kVehicleCallBits,
    kReportEnables = 44, // an octet for each report group
};

enum StatusPoint {
    kStopTimePoint = 1,
    kCoordFailurePoint = 3,
    kSystemDisabledPoint = 8,
    kLocalFlashPoint = 13,
    kMonitorFlashPoint,
    kServiceFaultPoint = 16,
    kCycleFailPoint,
    kCoordFaultPoint,
    kFaultPoint,
    kResponseFaultPoint = 22,
    kSignaturePoint = 24,
    kQueueAlarmPoint = 27,
};

// An area whose buffer has been acknowledged starts over as a full one does.
template <class Record, int kRecords>
void Append(UploadArea<Record, kRecords>& area, UploadBuffer& buffer, const Record& record) {
    if (!buffer.count || area.written >= kRecords) area.written = 0;
    area.header[0] = 238;
    area.record[area.written++] = record;
    buffer.count =
        std::max<uint16_t>(buffer.count, sizeof area.header + area.written * sizeof record);
}

inline bool UnitIsTiming(const Working& work) {
    return !work.unit.unitNotRunning && work.unit.unitFlashState == kUnitRunning &&
           !work.unit.startupFlashTimer && !work.unit.allRedTimer;
}

} // namespace caldrin

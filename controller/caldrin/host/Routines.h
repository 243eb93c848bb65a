#pragma once
#include "host/ControllerInstance.h"

// What the start-up, the tick and the scheduler call in the firmware's topics. A task ends with
// `c.tasks.Finish()` to wait for its next arming, or with `c.tasks.TaskComplete()` to keep its
// record and run again in the next pass.
namespace caldrin {

// The unit
void TickTask(Controller& c);
void StartTiming(Controller& c);
void ResetOutputsAndDetectors(Controller& c);
void LoadUnitParameters(Controller& c);
void LoadPortParameters(Controller& c);
void AdvanceTimers(Controller& c);
void DecrementMinSecTimer(uint16_t& minutesAndSeconds); // minutes in the high byte

// Plans, rings and the cabinet
void PlanTask(Controller& c);
void PhaseControlTask(Controller& c);
void RingTimingTask(Controller& c); // of the ring in `c.tasks.Current().parameter`
void FieldInputTask(Controller& c);
void FieldOutputTask(Controller& c);
void PlanSetUp(Controller& c);
void RingTimingStartup(Controller& c); // sets ringStartupResult
void StartRingsAllRed(Controller& c);  // for the all-red start
void ResetFieldIo(Controller& c);
void ClearCabinetFaultState(Controller& c);
void SetAllChannelsRed(Controller& c);

// Detectors, coordination and the time base
void DetectorTask(Controller& c);
void CoordinationTask(Controller& c);
void CoordRingControl(Controller& c);
void TimeBaseTask(Controller& c);
void ResetDetectorDiagnostics(Controller& c);
void ResetPedDetectorDiagnostics(Controller& c);
void UpdateCoordTimers(Controller& c);     // every tick
void SyncMasterToTimeOfDay(Controller& c); // every second of the clock

// Overlaps, preemption and the monitors
void OverlapTask(Controller& c);
void PreemptionTask(Controller& c);
void MonitorTask(Controller& c);
void UnitStatusTask(Controller& c);
void ResetOverlapStates(Controller& c);
void InitOverlapStates(Controller& c);
void ResetServiceCounters(Controller& c);
bool AnyPreemptInputActive(Controller& c);
void DecrementTimers(Controller& c, uint8_t elapsed); // every tick
void DecrementSecondTimers(Controller& c);            // every second of the clock, as the next
void DecrementMinSecTimers(Controller& c);
void StatusMonitorStartUp(Controller& c); // before the database is loaded

// Events of an operating system; the emulation sends none
enum OsEvent {
    kInterruptEvent = 2,
    kHangUpEvent = 21,
    kAlarmEvent = 2005,
    kTickEvent,
    kLinkEvent = 2009
};
void OsEventCallback(Controller& c, int event);

// The front panel
void PanelTask(Controller& c);
void PanelStartUp(Controller& c); // before the database is loaded
void CheckImageDumpTriggers(Controller& c);
void GpsTimeSyncStep(Controller& c); // every tick

// Management
void SnmpTask(Controller& c);
void SnmpInitDefaults(Controller& c);
void SystemMasterTask(Controller& c);
void SystemTimeBaseTask(Controller& c);
void ClearModemState(Controller& c);
void MasterReset(Controller& c);

} // namespace caldrin

#include "host/Routines.h"
#include "host/Tasks.h"
#include "PlatformHooks.h"

namespace caldrin {
namespace {

// Dark, start-up flash, all-red start, running: one step a tick, which arms the tasks of that
// state.
class UnitSequence {
public:
    explicit UnitSequence(Controller& c)
        : c(c), unit(c.work.unit), settings(c.work.now.unit), input(c.work.io.input) {}

    void Step() {
        settings.unitRunEnable ? StepEnabled() : StayDark();
        unit.unitRunPrev = restartThroughFlash ? 0 : settings.unitRunEnable;
        unit.extStartPrev = input[kInExtStart];
        unit.flashInputsPrev = FlashInputs();
    }

private:
    static constexpr uint8_t kRestartThroughFlash = 3; // a localFlashMode

    uint8_t FlashInputs() const { return input[kInLocalFlash] | input[kIn33xFlashSense]; }
    bool CabinetFault() const { return c.work.io.cabinetFlashCause; }
    bool ConfigurationFault() const { return c.work.rings.ringStartupResult; }
    void EnableOutputs(bool on) { unit.outputEnableA = unit.outputEnableB = on ? kOn : 0; }

    void StayDark() {
        unit.unitNotRunning = kOn;
        ArmFlashTasks(c);
        unit.unitFlashHold = 0;
        unit.startupFlashTimer = 10;
    }

    void StepEnabled() {
        unit.unitNotRunning = 0;
        CountDown(unit.unitFlashHold);
        CountDown(unit.flashHoldShort);
        if (!unit.unitRunPrev) return BeginStartupFlash();
        if (unit.startupFlashTimer || unit.startupFlashFromZero) return TimeStartupFlash();
        if (unit.startupFlashActive) return EndStartupFlash();
        if (unit.allRedTimer) return TimeAllRed();
        if (std::exchange(unit.allRedEnding, 0)) return BeginRunning();
        KeepRunning();
    }

    void BeginStartupFlash() {
        if (settings.unitStartupFlash) {
            unit.startupFlashTimer = 10 * settings.unitStartupFlash;
            unit.startupFlashActive = kOn;
        } else {
            unit.startupFlashFromZero = kOn;
        }
        EnableOutputs(false);
        unit.watchdogEnable = 0;
        ArmReducedTasks(c);
    }

    void TimeStartupFlash() {
        unit.startupFlashFromZero = 0;
        if (unit.startupFlashTimer) {
            --unit.startupFlashTimer;
            unit.unitFlashHold = 4;
        }
        unit.flashHoldShort = 4;
        EnableOutputs(false);
        unit.preemptInputSeen = AnyPreemptInputActive(c);
        const bool fault = CabinetFault() || ConfigurationFault();
        if (fault || unit.preemptInputSeen)
            unit.startupFlashTimer = settings.unitStartupFlash ? 10 * settings.unitStartupFlash : 2;
        unit.unitFlashState = unit.preemptInputSeen ? kFlashHeldByPreempt : kStartupFlash;
        if (fault) unit.unitFlashState = kFlashHeldByFault;
        unit.watchdogEnable = !fault;
        ArmReducedTasks(c);
        unit.startupFlashActive = kOn;
    }

    void EndStartupFlash() {
        unit.startupFlashActive = 0;
        if (!settings.allRedStartTime) return BeginRunning();
        unit.allRedTimer = settings.allRedStartTime;
        unit.watchdogEnable = 1;
        StartRingsAllRed(c);
        InitOverlapStates(c);
        ArmReducedTasks(c);
    }

    void TimeAllRed() {
        if (LeaveFlash()) ArmReducedTasks(c);
        if (!input[kInR1StopTime] && !input[kInR2StopTime]) --unit.allRedTimer;
        unit.allRedEnding = kOn;
    }

    void BeginRunning() {
        unit.unitFlashState = kUnitRunning;
        unit.watchdogEnable = 1;
        StartTiming(c);
        ArmNormal();
    }

    void KeepRunning() {
        if (!LeaveFlash()) return;
        const bool externalStart = input[kInExtStart] && !unit.extStartPrev;
        const bool localFlashEnded =
            settings.localFlashMode && unit.flashInputsPrev && !FlashInputs();
        if (externalStart || localFlashEnded) {
            restartThroughFlash = settings.localFlashMode == kRestartThroughFlash;
            if (!restartThroughFlash) StartTiming(c);
        }
        ArmNormal();
    }

    // False: a cabinet fault sends the unit back to flash.
    bool LeaveFlash() {
        unit.watchdogEnable = !CabinetFault();
        EnableOutputs(!CabinetFault() && !unit.flashHoldShort &&
                      !c.work.preempt.voltageMonitorFlash);
        if (CabinetFault())
            BackToFlash();
        else
            unit.unitFlashState = kUnitRunning;
        return !CabinetFault();
    }

    void ArmNormal() { ConfigurationFault() ? BackToFlash() : ArmRunningTasks(c); }

    void BackToFlash() {
        unit.startupFlashTimer = 5;
        ArmReducedTasks(c);
    }

    Controller& c;
    UnitState& unit;
    const UnitRecord& settings;
    const uint8_t* input;
    bool restartThroughFlash = false;
};

void UpdateClock(Controller& c) {
    // set, or a new hour: perhaps of daylight saving
    if (c.work.frame.clock.hourChangePending) c.work.coord.clockChanged = kOn;
    if (!c.clock.UpdateClock()) return;
    SyncMasterToTimeOfDay(c);
    DecrementSecondTimers(c);
    DecrementMinSecTimers(c);
}

void SaveDatabase(Controller& c) {
    const uint32_t changes = c.frame.database.dbChangeMask;
    if (changes & kIoMapChanged) c.work.io.ioMapRebuildRequest = kOn;
    if (changes & kConfigurationChanged) {
        c.work.unit.timeBaseRefreshRequest = 0;
        c.work.unit.timeBaseRestartRequest = kOn;
    }
    c.RequestSave();
}

void SecondPassed(Controller& c) {
    CountDown(c.frame.panel.prefixSeconds);
    CountDown(c.work.plan.planReloadCountdown);
    CountDown(c.work.plan.masterPatternTimer);
    if (c.database.SaveIsDue()) SaveDatabase(c);
    c.frame.runTenths = 10;
    if (--c.frame.runSeconds != 0) return;
    c.frame.panel.MinutePassed(c.display);
    c.frame.runSeconds = 60;
}

void SetUpFirstTick(Controller& c) {
    EnableStartTasks(c);
    ResetOutputsAndDetectors(c);
    ClearCabinetFaultState(c);
    c.work.unit.firstTickDone = kOn;
}

} // namespace

void TickTask(Controller& c) {
    FrameState& frame = c.frame;
    ++c.work.unit.tickCount;
    CheckImageDumpTriggers(c);
    if (frame.runTenths == 1) UpdateClock(c);
    c.transparentPort.Tick();
    UpdateCoordTimers(c);
    DecrementTimers(c, 12);
    CountDown(frame.panel.refreshTicks);
    if (--frame.runTenths == 0) SecondPassed(c);
    if (frame.runTenths % 5 == 0) StatusLightHook(frame.runTenths == 10);
    if (!c.work.unit.firstTickDone) SetUpFirstTick(c);
    LoadUnitParameters(c);
    LoadPortParameters(c);
    UnitSequence(c).Step();
    c.clock.UpdateTickFlags();
    c.tasks.Finish();
}

void StartTiming(Controller& c) {
    Working& work = c.work;
    Clear(work.rings);
    Clear(work.calls);
    Clear(work.coord);
    Clear(work.preempt);
    work.plan.masterPatternTimer = 0;
    PlanSetUp(c);
    RingTimingStartup(c);
    ResetOverlapStates(c);
    ResetServiceCounters(c);
    work.io.localFlashLatched = 0;
}

void ResetOutputsAndDetectors(Controller& c) {
    c.work.unit.unitFlashHold = 0;
    c.work.io.localFlashLatched = c.work.io.dimmingActive = 0;
    ResetFieldIo(c);
    ResetDetectorDiagnostics(c);
    ResetPedDetectorDiagnostics(c);
    SetAllChannelsRed(c);
}

} // namespace caldrin

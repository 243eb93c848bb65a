#include "monitor/Monitors.h"

// The unit's status objects, with the values of NTCIP 1202.
namespace caldrin {

namespace {

enum FlashStatus : uint8_t {
    kNotFlash = 2,
    kAutomatic,
    kLocalManual,
    kFaultMonitor,
    kMmu,
    kStartup,
    kByPreempt
};
enum ControlStatus : uint8_t {
    kOtherControl = 1,
    kSystemControl,
    kSystemStandby,
    kBackupMode,
    kManual,
    kTimebase,
    kInterconnect,
    kInterconnectBackup
};

// The first flag is the lowest bit.
uint8_t PackFlagBits(std::initializer_list<bool> flags) {
    uint8_t octet = 0, bit = 0;
    for (const bool flag : flags) octet |= flag << bit++;
    return octet;
}

FlashStatus FlashStatusOf(const Working& work) {
    const uint8_t* point = work.log.pointState;
    if (work.unit.unitFlashState == kStartupFlash ||
        work.unit.unitFlashState == kFlashHeldByPreempt)
        return kStartup;
    if (work.unit.unitFlashState == kFlashHeldByFault) return kFaultMonitor;
    if (point[kMonitorFlashPoint]) return kMmu;
    if (point[kLocalFlashPoint]) return kLocalManual;
    if (work.preempt.preemptKind == kFlashDwellKind && work.preempt.preemptSeqState == kSeqDwell)
        return kByPreempt;
    return work.coord.patternInEffect == kPatternFlash ? kAutomatic : kNotFlash;
}

ControlStatus ControlStatusOf(const Working& work) {
    constexpr ControlStatus kOfSource[] = {
        kOtherControl,  kManual,     kOtherControl, kSystemControl, kSystemStandby,
        kSystemStandby, kBackupMode, kBackupMode,   kTimebase,      kInterconnect};
    const size_t source = work.plan.patternSourceApplied;
    const ControlStatus status = source < std::size(kOfSource) ? kOfSource[source] : kOtherControl;
    const bool interconnectWaits = work.now.coordOptions.interconnectSelectEnable &&
                                   work.coord.interconnectPattern < kPatternFree;
    return status == kTimebase && interconnectWaits ? kInterconnectBackup : status;
}

bool InTransition(const CoordState& coord) {
    return coord.coordActive && (coord.correctShort || coord.correctLong);
}

// Four cycles have not been enough to get into step. A ring that holds the cycle for its
// pedestrians starts the count anew.
bool CoordinationAlarm(Working& work) {
    MonitorState& monitor = work.monitor;
    const CoordState& coord = work.coord;
    const bool localZero = std::exchange(monitor.localUpSeen, coord.localUp) && !coord.localUp;
    const bool wasInTransition = std::exchange(monitor.inTransition, InTransition(coord));
    if (!wasInTransition || std::ranges::count(coord.ringPedActive, 0) != kRings)
        monitor.transitionCyclesLeft = 4;
    if (localZero) CountDown(monitor.transitionCyclesLeft);
    return monitor.inTransition && !monitor.transitionCyclesLeft;
}

void BuildStatusSnapshot(Controller& c) {
    const Working& work = c.work;
    const RingState& rings = work.rings;
    const MonitorState& monitor = work.monitor;
    StatusSnapshot& snapshot = c.work.monitor.statusSnapshot = {
        .time = c.frame.clock.clockBcd,
        .green = Flagged(rings.phaseGreenOn),
        .yellow = Flagged(rings.phaseYellowOn),
        .walk = Flagged(rings.phaseWalkOn),
        .pedClear = Flagged(rings.phasePedClearOn),
        .vehicleCall = Flagged(work.calls.phaseVehCall),
        .pedCall = Flagged(work.calls.phasePedCall),
        .overlapGreen = Flagged(work.overlaps.overlapOutGreen),
        .overlapYellow = Flagged(work.overlaps.overlapOutYellow),
        .localCounter = work.coord.localUp,
        .cycle = work.coord.cycleNow,
        .offset = work.coord.offsetNow,
        .pattern = monitor.coordPatternStatus,
        .patternSource = work.plan.patternSourceApplied,
        .preempt = work.preempt.preemptSelected,
        .controlStatus = monitor.unitControlStatus,
        .flashStatus = monitor.unitFlashStatus,
        .alarmStatus1 = monitor.unitAlarmStatus1,
        .alarmStatus2 = monitor.unitAlarmStatus2,
        .shortAlarmStatus = monitor.shortAlarmStatus,
        .signature = {120, 76, 146, 7},
    };
    for (int group = 0; group < kDetectors / 8; ++group)
        snapshot.detectors[group] = work.detectors.detectorGroupStatus[group].groupActive;
    Copy(snapshot.statusPoints, monitor.pointImage);
    for (int r = 0; r < kRings; ++r)
        snapshot.ring[r] = {rings.ringCurrentPhase[r],     rings.ringNextPhase[r],
                            rings.own[r].ringStatusCode,   rings.own[r].ringTimerA.count,
                            rings.own[r].ringTimerC.count, rings.own[r].ringTimerG.count,
                            rings.own[r].ringExtendCount};
}

} // namespace

void ComputeOperatingModes(Controller& c) {
    c.work.monitor.unitFlashStatus = FlashStatusOf(c.work);
    c.work.monitor.unitControlStatus = ControlStatusOf(c.work);
}

void UpdateUnitStatus(Controller& c) {
    Working& work = c.work;
    MonitorState& monitor = work.monitor;
    const CoordState& coord = work.coord;
    const auto on = [&work](int point) { return work.log.pointState[point] != 0; };
    const bool flashInput = on(kLocalFlashPoint) || on(kMonitorFlashPoint);
    const bool detectorFault = work.detectors.vehicleAlarmPresent || work.detectors.pedAlarmPresent;
    const bool nonCritical =
        std::ranges::any_of(std::span(work.io.input + kInAlarm, 6), std::identity());
    const bool localFree =
        coord.localFreeStatus < kNotFree || coord.localFreeStatus > kFreeInTransition;

    ComputeOperatingModes(c);
    monitor.shortAlarmStatus =
        PackFlagBits({work.preempt.preemptSelected != 0, flashInput, coord.syncPulse != 0,
                      flashInput || on(kSystemDisabledPoint), CoordinationAlarm(work),
                      detectorFault, nonCritical, on(kStopTimePoint)});
    monitor.unitAlarmStatus1 =
        PackFlagBits({on(kServiceFaultPoint), on(kCoordFaultPoint), on(kCoordFailurePoint),
                      on(kCycleFailPoint), on(kMonitorFlashPoint),
                      monitor.unitFlashStatus == kLocalManual, localFree, coord.coordActive != 0});
    monitor.unitAlarmStatus2 =
        PackFlagBits({!work.log.powerEventLogged, false, on(kResponseFaultPoint),
                      work.io.input[kInExtStart] != 0, on(kStopTimePoint), InTransition(coord)});
    monitor.coordPatternStatus = coord.patternInEffect;
}

void UnitStatusTask(Controller& c) {
    UpdateUnitStatus(c);
    BuildStatusSnapshot(c);
    c.tasks.TaskComplete();
}

} // namespace caldrin

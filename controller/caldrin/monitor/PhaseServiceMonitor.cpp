#include "monitor/Monitors.h"
#include "preempt/Preemption.h"
#include <algorithm>

namespace caldrin {

namespace {

constexpr uint16_t kFallbackLimit = 300; // seconds, as all times here
constexpr uint16_t kShortCycle = 46;
enum MonitorStep : uint8_t { kComputeLimits = 8, kReloadAndCheck, kEvaluate };
enum WatchStep : uint8_t { kWatchEntry, kWatchTrack, kWatchDwellEntry, kWatchDwell, kWatchExit };

constexpr int ToSeconds(int tenths) {
    return (tenths + 5) / 10;
}

// Every called phase must be served, and every step of a preemption made, within a limit.
class ServiceWatch {
public:
    explicit ServiceWatch(Controller& c)
        : c(c), work(c.work), monitor(work.monitor), preempt(work.preempt) {}

    void ComputeLimits() {
        monitor.cycleLimitPrev = monitor.cycleLimit;
        monitor.snapPreemptSelected = preempt.preemptSelected;
        monitor.snapPreemptKind = preempt.preemptKind;
        monitor.snapCoordActive = work.coord.coordActive;
        if (IsPreemptNumber(preempt.preemptSelected))
            WatchPreempt(preempt.preemptSelected - 1);
        else if (work.coord.coordActive)
            monitor.cycleLimit = Cycles(3, 120);
        else
            ComputeFreeCycleLimit();
        monitor.preemptSeen = preempt.preemptSelected;
    }

    // False: what the limits stand on has changed meanwhile.
    bool ReloadAndCheck() {
        if (monitor.cycleLimit < 30) monitor.cycleLimit = kFallbackLimit;
        if (!preempt.preemptSelected) monitor.preemptWatchStep = kWatchEntry;
        const bool coordChanged = std::exchange(monitor.coordActiveSeen, work.coord.coordActive) !=
                                  work.coord.coordActive;
        if (monitor.cycleLimit != monitor.cycleLimitPrev || coordChanged || preempt.preemptKind) {
            Reload(~UnservedPhases());
            if (monitor.coordRecoverTimer && monitor.cycleLimit > monitor.cycleLimitPrev)
                monitor.coordRecoverTimer += monitor.cycleLimit - monitor.cycleLimitPrev;
        }
        if (monitor.snapPreemptSelected != preempt.preemptSelected ||
            monitor.snapPreemptKind != preempt.preemptKind ||
            monitor.snapCoordActive != work.coord.coordActive)
            return false;
        Reload(~Flagged(work.calls.phaseServiceCall));
        monitor.phaseFaultPrev = std::exchange(monitor.phaseFault, UnservedPhases() ? kOn : 0);
        return true;
    }

    void Evaluate() {
        if (work.io.cabinetFlashCause || !UnitIsTiming(work)) return;
        if (!monitor.preemptFault && !monitor.phaseFault) return Recover();
        monitor.alarmServiceFault = 1;
        if (monitor.preemptFault)
            monitor.cycleFailFlag = 1;
        else if (!monitor.phaseFaultPrev && work.coord.coordActive)
            FailCoordination();
        else if (!monitor.phaseFaultPrev || !monitor.coordFailTimer)
            monitor.cycleFailFlag = monitor.alarmCycleFail = 1;
    }

private:
    uint16_t Cycles(int count, uint16_t whenShort) const {
        return work.coord.cycleNow < kShortCycle ? whenShort
                                                 : uint16_t(count * work.coord.cycleNow);
    }

    PhaseSet UnservedPhases() const {
        PhaseSet unserved = 0;
        for (int index = 0; index < kPhases; ++index)
            if (work.calls.phaseServiceCall[index] && !monitor.phaseSecondCounter[index])
                unserved |= BitOf(index + 1);
        return unserved;
    }

    void Reload(PhaseSet phases) {
        for (; phases; phases &= phases - 1)
            monitor.phaseSecondCounter[FirstOf(phases) - 1] = monitor.cycleLimit;
    }

    void ComputeFreeCycleLimit() {
        for (int index = 0; index < kPhases; ++index) {
            const PhaseRecord& phase = work.plan.phaseTableNow[index];
            const int green =
                std::max<int>({phase.phaseMaximum1, phase.phaseMaximum2, phase.phaseDynamicMaxLimit,
                               phase.phaseWalk + phase.phasePedestrianClear});
            const int duration =
                green + ToSeconds(phase.phaseYellowChange) + ToSeconds(phase.phaseRedClear);
            monitor.phaseDuration[index] = phase.phaseOptions & kPhaseEnabled ? duration : 0;
        }
        if (const uint16_t set = work.now.monitorSettings.cycleFaultTime)
            monitor.cycleLimit = set;
        else if (work.now.unit.sequenceModeSetting == 0)
            monitor.cycleLimit = 420;
        else if (const std::optional<int> cycle = LongestCycle())
            monitor.cycleLimit = std::min(2 * *cycle, 0xFFFF);
    }

    std::optional<int> LongestCycle() const {
        const auto sum = [this](auto... phase) {
            return (0 + ... + monitor.phaseDuration[phase - 1]);
        };
        switch (work.now.unit.sequenceModeSetting) {
        case 1: return std::max(sum(1, 2), sum(5, 6)) + std::max(sum(3, 4), sum(7, 8));
        case 2: return std::max(sum(1, 2), sum(5, 6)) + sum(3, 4, 7, 8);
        case 3: return sum(1, 2, 3, 4, 5, 6, 7, 8);
        case kDiamondSequenceMode:
            switch (work.now.unit.diamondModeSetting) {
            case 0: return sum(2, 3, 4, 6, 7, 8);
            case 1: return std::max(sum(1, 3, 4), sum(5, 7, 8));
            case 2: return std::max(sum(1, 2, 3, 4), sum(5, 6, 7, 8));
            }
        }
        return {};
    }

    void WatchPreempt(int index) {
        const uint8_t state = preempt.preemptSeqState;
        const bool restarted =
            monitor.preemptWatchStep == kWatchExit && state != kSeqEnd && state < kSeqDwellEnded;
        if (preempt.preemptSelected != monitor.preemptSeen || restarted)
            monitor.preemptWatchStep = kWatchEntry;
        const PreemptRecord& record = work.plan.preempt[index];
        switch (monitor.preemptWatchStep) {
        case kWatchEntry: return LimitEntry(record);
        case kWatchTrack: // the track green times only once all rings are ready; one that was
                          // skipped is no fault
            if (state == kSeqTrack && preempt.preemptStep == kEntryStep) return FaultWhenLate(1);
            monitor.preemptStepTimer = monitor.trackClearLimit;
            break;
        case kWatchDwellEntry:
            if (state < kSeqDwell) return FaultWhenLate(2);
            break;
        case kWatchDwell:
            if (state < kSeqDwellEnded) return;
            monitor.preemptStepTimer = LimitExit(work.plan.preemptOptions[index]);
            break;
        default: return FaultWhenLate(3);
        }
        ++monitor.preemptWatchStep;
    }

    void FaultWhenLate(uint8_t fault) {
        if (!monitor.preemptStepTimer) monitor.preemptFault = fault;
    }

    int LongestClearance() const {
        int tenths = 0;
        for (const PhaseRecord& phase : work.plan.phaseTableNow)
            if (phase.phaseOptions & kPhaseEnabled)
                tenths = std::max(tenths, phase.phaseYellowChange + phase.phaseRedClear);
        for (int index = 0; index < kOverlaps; ++index)
            if (const OverlapRecord& overlap = work.now.overlap[index];
                work.overlaps.own[index].overlapInUse)
                tenths = std::max(tenths, overlap.overlapTrailYellow + overlap.overlapTrailRed +
                                              10 * overlap.overlapTrailGreen);
        return ToSeconds(tenths);
    }

    void LimitEntry(const PreemptRecord& record) {
        const MonitorSettings& settings = work.now.monitorSettings;
        const auto limit = [this](uint8_t set, int green) {
            return uint16_t(set ? set : green + 5 + LongestClearance());
        };
        const int entry = std::max<int>(record.preemptMinimumWalk + record.preemptEnterPedClear,
                                        record.preemptMinimumGreen);
        const bool hasTrack = record.preemptTrackGreen && SetOf(record.preemptTrackPhase);
        monitor.preemptWatchStep = hasTrack ? kWatchTrack : kWatchDwellEntry;
        monitor.preemptStepTimer =
            limit(hasTrack ? settings.trackClearTime : settings.dwellEntryTime, entry);
        monitor.trackClearLimit =
            limit(settings.dwellEntryTime, hasTrack ? record.preemptTrackGreen : entry);
    }

    uint16_t LimitExit(const PreemptOptionsRecord& options) {
        if (preempt.preemptKind != kPreemptKind)
            return std::max(10, ToSeconds(2 * (options.preemptExitClearance.yellow +
                                               options.preemptExitClearance.red)));
        if (work.coord.coordActive) {
            monitor.cycleLimit = Cycles(3, 120);
            return Cycles(2, 90);
        }
        ComputeFreeCycleLimit();
        const int trailGreen =
            std::ranges::max(work.now.overlap, {}, &OverlapRecord::overlapTrailGreen)
                .overlapTrailGreen;
        return 2 * (std::ranges::max(monitor.phaseDuration) + trailGreen);
    }

    void FailCoordination() {
        if (monitor.coordFailLatch && BitAt(work.now.eventLogEnableMask, kCoordFailurePoint)) {
            monitor.coordFailLatch = 2;
            if (!c.db.skippedPhases[0] && !c.db.skippedPhases[1]) RecordSkippedPhases();
            return;
        }
        monitor.coordFailLatch = monitor.alarmCoordFail = 1;
        monitor.coordFailure = kOn;
        ComputeFreeCycleLimit();
        monitor.coordFailTimer = monitor.cycleLimit;
    }

    void RecordSkippedPhases() {
        const PhaseSet skipped = UnservedPhases();
        if (!skipped) return;
        c.db.skippedPhases[0] = skipped >> 8;
        c.db.skippedPhases[1] = skipped & 0xFF;
        c.db.skippedPattern = work.coord.patternInEffect;
        c.database.DatabaseNoteChange(kLogChanged);
    }

    void Recover() {
        if (std::exchange(monitor.coordFailure, 0)) monitor.coordRecoverTimer = Cycles(4, 180);
        if (monitor.coordFailLatch == 1 && !monitor.coordRecoverTimer) monitor.coordFailLatch = 0;
        monitor.alarmServiceFault = monitor.alarmCycleFail = monitor.alarmCoordFail = 0;
    }

    Controller& c;
    Working& work;
    MonitorState& monitor;
    const PreemptState& preempt;
};

} // namespace

void PhaseServiceMonitor(Controller& c) {
    uint8_t& step = c.work.monitor.monitorStep;
    if (step < kComputeLimits) {
        ++step;
    } else if (step == kComputeLimits) {
        ServiceWatch(c).ComputeLimits();
        step = kReloadAndCheck;
    } else if (step == kReloadAndCheck) {
        step = ServiceWatch(c).ReloadAndCheck() ? kEvaluate : kComputeLimits;
    } else {
        ServiceWatch(c).Evaluate();
        step = 0;
    }
}

void ResetServiceCounters(Controller& c) {
    MonitorState& monitor = c.work.monitor;
    std::ranges::fill(monitor.phaseSecondCounter, kFallbackLimit);
    monitor.phaseFault = monitor.preemptFault = monitor.preemptSeen = 0;
}

void MonitorTask(Controller& c) {
    StatusMonitorTask(c);
    PhaseServiceMonitor(c);
    c.tasks.Finish();
}

} // namespace caldrin

#include "timing/coord/Coordination.h"
#include <optional>

// Whether the controller may run the pattern that is asked for, and if not, why.
namespace caldrin {

namespace {

constexpr int kLeastCycle = 30, kMostFastPercent = 25, kSplitSumLimit = 1000;

class PatternChecks {
public:
    explicit PatternChecks(Controller& c)
        : work(c.work), db(c.db), coord(c.work.coord), plan(c.work.plan) {}

    void Decide() {
        const uint8_t pattern = plan.patternCommand;
        coord.cycleZeroFlag = 0;
        if (pattern >= kPatternFree) {
            if (coord.cycleCandidate == 0) coord.cycleCandidate = kLeastCycle;
            return Refuse(kFreeByCommand);
        }
        if (const auto status = WithoutCycle(pattern)) {
            coord.cycleCandidate = kLeastCycle;
            return Refuse(*status);
        }
        const bool offsetFits = plan.loadedOffset < plan.loadedCycle;
        coord.cycleCandidate = int16_t(plan.loadedCycle);
        coord.offsetCandidate =
            int16_t(offsetFits ? plan.loadedOffset : plan.loadedOffset - plan.loadedCycle);
        if (!offsetFits) return Refuse(kFreeBadOffset);

        const bool known = std::exchange(coord.patternCandidate, pattern) == pattern;
        if (known && coord.diamondChangeActive) return RunFree(kFreeInTransition);
        if (!known || coord.patternRecheck || !coord.coordActive)
            if (const auto status = CheckPlan()) return Refuse(*status);
        if (const auto status = CheckOperation()) return RunFree(*status);
        Accept();
    }

private:
    using Verdict = std::optional<LocalFreeStatus>; // none: passed

    void RunFree(LocalFreeStatus status) {
        coord.localFreeStatus = status;
        coord.coordActive = coord.coordStartPending = 0;
    }
    void Refuse(LocalFreeStatus status) {
        RunFree(status);
        coord.patternCandidate = 0;
    }
    void Accept() {
        coord.localFreeStatus = kNotFree;
        if (coord.coordActive || coord.coordStartPending) return;
        coord.coordStartPending = 3;
        coord.coordCalcState = kPlanDue;
        coord.patternChangeCount = 2;
        coord.correctShort = coord.correctLong = 0;
    }
    LocalFreeStatus Fault(CoordFault fault, int data, LocalFreeStatus status = kFreeBadPlan) {
        coord.coordFault = fault;
        coord.coordFaultData = uint8_t(data);
        return status;
    }

    Verdict WithoutCycle(uint8_t pattern) {
        if (pattern == 0) return kFreeByPattern;
        if (pattern > kPatterns) return kFreeBadPlan;
        if (plan.loadedCycle >= kLeastCycle) return {};
        if (plan.loadedCycle > 0) return kFreeBadCycle;
        coord.cycleZeroFlag = kOn;
        return kFreeByCommand;
    }

    Verdict CheckPlan() {
        coord.coordFault = coord.coordFaultData = coord.patternRecheck = 0;
        const uint8_t mode = work.rings.sequenceMode;
        if (mode >= kDiamondSequenceMode) return kFreeBadPlan;
        if (const auto status = CheckSums(mode)) return status;
        for (int phase = 1; phase <= (mode == kUserSequenceMode ? kPhases : 8); ++phase)
            if (const auto status = CheckPhase(phase)) return status;
        return CheckCoordinatedPhases();
    }

    // ---- sums of splits ----

    int SplitOf(int phase) const { return plan.loadedSplits.phase[phase - 1].splitTime; }

    uint8_t AddPhaseSplit(int phase, int& sum) {
        if (plan.loadedSplitNumber == 0 || plan.loadedSplitNumber > kSplits)
            Fault(kBadSplitNumber, plan.loadedSplitNumber);
        else if (SplitOf(phase) == 0 && !coord.phaseDisabled[phase - 1])
            Fault(kSplitIsZero, phase);
        else if (sum + SplitOf(phase) >= kSplitSumLimit)
            coord.coordFault = kSumTooLarge;
        else
            sum += SplitOf(phase), coord.coordFault = kCoordOk;
        return coord.coordFault;
    }

    std::optional<int> Sum(std::initializer_list<int> phases, uint8_t ring) {
        int sum = 0;
        coord.coordFaultData = ring;
        for (const int phase : phases)
            if (AddPhaseSplit(phase, sum) != kCoordOk) return {};
        return sum;
    }

    Verdict FillsTheCycle(std::optional<int> sum, int dataWhenZero) {
        if (!sum) return kFreeBadPlan;
        if (*sum == 0) return Fault(kSumIsZero, dataWhenZero);
        return *sum == coord.cycleCandidate ? Verdict() : Fault(kSumIsNotCycle, *sum);
    }

    Verdict CheckBarrier(int barrier) {
        const int first = 2 * barrier - 1;
        return SplitOf(first) + SplitOf(first + 1) == SplitOf(first + 4) + SplitOf(first + 5)
                   ? Verdict()
                   : Fault(kBarrierDiffers, barrier);
    }

    Verdict CheckSums(uint8_t mode) {
        if (mode == kUserSequenceMode) return {};
        if (mode == kEightInSequenceMode) return FillsTheCycle(Sum({1, 2, 3, 4, 5, 6, 7, 8}, 0), 0);
        if (const auto status = FillsTheCycle(
                mode == kStandardEightMode ? Sum({1, 2, 3, 4}, 1) : Sum({1, 2, 3, 4, 7, 8}, 1),
                coord.cycleCandidate))
            return status;
        if (mode == kStandardEightMode) {
            const auto second = Sum({5, 6, 7, 8}, 2);
            if (second == 0) return {};
            if (const auto status = FillsTheCycle(second, 0)) return status;
            if (const auto status = CheckBarrier(2)) return status;
        }
        return CheckBarrier(1);
    }

    // ---- phases ----

    Verdict CheckPhase(int phase) {
        int available = 0;
        AddPhaseSplit(phase, available);
        if (available == 0)
            return coord.phaseDisabled[phase - 1] ? Verdict()
                                                  : Fault(kSplitIsZero, phase, kFreeBadSplit);
        const PatternOptionsRecord& options = plan.loadedPatternOptions;
        if (options.fastPercent > kMostFastPercent)
            return Fault(kTooFastCorrection, options.fastPercent);
        if (!Lists(options.fastDisablePhases, phase))
            available = available * (100 - options.fastPercent) / 100;
        const auto needed = MinimumServiceTime(plan.phaseTablePending[phase - 1],
                                               plan.phasePrivatePending[phase - 1]);
        return needed && available >= *needed ? Verdict()
                                              : Fault(kSplitTooShort, phase, kFreeByPattern);
    }

    std::optional<int> MinimumServiceTime(const PhaseRecord& times,
                                          const PhasePrivateRecord& extra) const {
        int green = std::max(times.phaseMinimumGreen, times.phaseMaximumInitial);
        if (times.phaseOptions & kRestInWalk || !work.stopInWalkNow()) {
            const int walking =
                times.phaseWalk + times.phasePedestrianClear -
                (extra.options & pedClearIntoYellow ? times.phaseYellowChange / 10 : 0);
            if (walking > 255) return {};
            green = std::max(green, walking);
        }
        const int clearance = std::min(times.phaseYellowChange + times.phaseRedClear, 255);
        return green + (clearance + 9) / 10 +
               (extra.options & addedStartTimeOn ? extra.addedStartTime : 0);
    }

    Verdict CheckCoordinatedPhases() {
        int coordinated[kRings] = {};
        for (int ring = 0; ring < kRings; ++ring)
            for (const int phase : plan.loadedSequence.sequenceData[ring])
                if (IsPhaseNumber(phase) && plan.loadedSplits.phase[phase - 1].splitCoordPhase &&
                    std::exchange(coordinated[ring], phase))
                    return Fault(kTwoCoordPhases, ring);
        int reference = 0;
        for (const int phase : coordinated) {
            if (reference == 0)
                reference = phase;
            else if (phase && !Lists(plan.phaseTablePending[reference - 1].phaseConcurrency, phase))
                return Fault(kNotConcurrent, phase);
        }
        return reference ? Verdict() : Fault(kNoCoordPhase, 0);
    }

    Verdict CheckOperation() {
        if (AnyRingStopTime(work)) return Fault(kStopTimeActive, coord.coordFaultData, kFreeOther);
        if (work.calls.manualControlEnable)
            return Fault(kManualControlActive, coord.coordFaultData, kFreeOther);
        if (work.externalFreeInput() || work.monitor.systemFreeCommand) return kFreeByInput;
        if (work.monitor.coordFailure || AnySet(db.skippedPhases)) return kFreeAfterFailure;
        const PreemptState& preempt = work.preempt;
        return preempt.transitPriorityActive || preempt.preemptCoordState == 2 ||
                       preempt.preemptExitTimer
                   ? Verdict(kFreeOther)
                   : Verdict();
    }

    const Working& work;
    const ControllerDatabase& db;
    CoordState& coord;
    const PlanState& plan;
};

} // namespace

void DecideFreeStatus(Controller& c) {
    PatternChecks(c).Decide();
}

} // namespace caldrin

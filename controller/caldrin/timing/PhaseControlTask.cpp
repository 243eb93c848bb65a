#include "io/FieldIo.h"
#include "timing/coord/Coordination.h"
#include "timing/PhaseSet.h"
#include "timing/plan/Plan.h"

// Gathers every source of calls, omits, holds and ring controls into the one set that the rings
// obey.
namespace caldrin {
namespace {

enum UnitControlBit : uint8_t {
    kExternalRecall = 4,
    kCallsNonActuated2 = 8,
    kCallsNonActuated1 = 16,
    kModifiesWalkRest = 32
};
enum CoordMaximumMode : uint8_t { kCoordMaximum1 = 2, kCoordMaximum2, kCoordMaxInhibit };

class PhaseControl {
public:
    explicit PhaseControl(Working& work)
        : work(work), calls(work.calls), rings(work.rings), remote(work.remote.controls),
          input(work.io.input), coordinated(work.coord.coordActive), diamond(InDiamondMode(work)),
          direct(work.coord.direct.controlSource == kDirectControlSource ? &work.coord.direct
                                                                         : nullptr) {}

    void Gather() {
        GatherUnitControls();
        GatherDetectorCalls();
        RunPhasePrograms();
        for (int p = 0; p < kPhases; ++p) GatherPhase(p);
        GatherIntervalAdvance();
        for (int ring = 0; ring < kRings; ++ring) GatherRing(ring);
    }

private:
    bool Has(int p, unsigned options) const {
        return work.plan.phaseTableNow[p].phaseOptions & options;
    }
    bool Green(int p) const { return work.io.phaseSignals[p].green; }
    // Only phases 1-8 have such inputs.
    bool Asked(int p, InputFunction first, ConstBytes group) const {
        return (p < 8 && input[first + p]) || BitAt(group, p);
    }

    void GatherUnitControls() {
        calls.callNonActuated1 = input[kInNonActuated1] ||
                                 work.plan.patternFlagsNow() & kPatternNonActuated1 ||
                                 remote.unitControl & kCallsNonActuated1;
        calls.callNonActuated2 = input[kInNonActuated2] || remote.unitControl & kCallsNonActuated2;
        calls.walkRestModifier =
            input[kInWalkRestModifier] || remote.unitControl & kModifiesWalkRest;
        calls.manualControlEnable = input[kInManualControlEnable];
        calls.globalStopTime = input[kInCompStopTime] && !StopTimeIsIgnored(work);
    }

    void GatherDetectorCalls() {
        for (int p = 0; p < kPhases; ++p) {
            const PhaseDetectorOutput& detected = work.detectors.phaseDetectorOutputs[p];
            const bool placed = BitAt(remote.phaseControlGroupVehCall, p) ||
                                work.panel.panelPhaseCalls[p] || work.panel.panelVehicleCalls[p] ||
                                work.remote.remoteVehicleCalls & BitOf(p + 1);
            const bool nonActuated = (calls.callNonActuated1 && Has(p, kNonActuated1)) ||
                                     (calls.callNonActuated2 && Has(p, kNonActuated2));
            if (detected.vehicleCall || placed || nonActuated) called |= BitOf(p + 1);
            calls.phaseMaxRecall[p] = Has(p, kMaximumRecall) || detected.extension || placed;
            calls.phaseAddedInitialCount[p] = Has(p, kAddedInitialCalculation)
                                                  ? detected.largestActuationCount
                                                  : detected.actuationSum;
        }
        for (uint8_t& phase : rings.ringRecordedPhase)
            if (!IsPhaseNumber(phase)) phase = 0;
        // these call, but do not extend
        const PhaseSet ph1_temp_call = SetOf(rings.ringRecordedPhase);
        called |= ph1_temp_call;
        suppressed = SetOf(rings.ringCallSuppress);
        timing = SetOf(rings.ringCurrentPhase);
    }

    void RunPhasePrograms() {
        // calls that are added, and that are given away
        PhaseSet VehCallPlus = 0, VehCallPlusInh = 0;
        for (int p = 0; p < kPhases; ++p) {
            const CallInhibitProgram& program = work.plan.phasePrivateNow[p].program;
            if (Green(p))
                for (const uint8_t phase : program.callPhases) VehCallPlus |= BitOf(phase);
            if (!(timing & BitOf(p + 1))) continue;
            for (const auto& [from, to] : program.redirect) {
                if (!to || !(called & BitOf(from))) continue;
                VehCallPlus |= BitOf(to);
                VehCallPlusInh |= BitOf(from);
            }
            if (!work.io.phaseSignals[p].red) VehInhPlus |= program.omitPhases;
        }
        called = (called & ~VehCallPlusInh) | VehCallPlus;
    }

    bool ManualControlCallsPeds(int p) const {
        return calls.manualControlEnable && (!diamond || (p < 8 && p % 4 != 0));
    }

    // By its own times: a preemption may leave none for a while.
    bool ServesPedestrians(int p) const {
        const PhaseRecord& times = work.plan.phaseTablePending[p];
        return Has(p, kPhaseEnabled) && (times.phaseWalk || times.phasePedestrianClear);
    }

    void GatherPedestrians(int p) {
        const bool omitAsked =
            !coordinated && Asked(p, kInPedOmit, remote.phaseControlGroupPedOmit);
        calls.phasePedOmit[p] = omitAsked || work.coord.coordPedOmit[p] ||
                                work.preempt.preemptPedOmit[p] || (direct && direct->omit[p]);
        calls.phasePedDetector[p] = work.detectors.pedPhaseCall[p];
        const bool pushed = calls.phasePedDetector[p] || work.panel.panelPedCalls[p] ||
                            BitAt(remote.phaseControlGroupPedCall, p) ||
                            work.remote.remotePedCalls & BitOf(p + 1);
        // a leading walk must not call itself again
        const bool served = Green(p) || Lists(rings.ringDelayedGreenPhase, p + 1);
        const bool walking = served && work.io.phaseSignals[p].walk;
        const bool newCall = (pushed && !walking && !omitAsked) ||
                             (Has(p, kPedRecall) && !served) || ManualControlCallsPeds(p) ||
                             (direct && !diamond && direct->pedCall[p]);
        calls.phasePedCall[p] = (calls.phasePedCall[p] || newCall) && ServesPedestrians(p);
    }

    bool AllRingsRest() const {
        return std::ranges::all_of(rings.own, [](const OwnRingState& ring) {
            return ring.ringStatusCode == kInGreenRest || ring.ringStatusCode == kInRedRest;
        });
    }

    uint8_t RecallKind(int p) const {
        if (Green(p)) return 0;
        return Has(p, kMaximumRecall) ? 2 : Has(p, kMinimumRecall);
    }

    bool VehicleCall(int p) {
        const bool detected = called & BitOf(p + 1);
        calls.phaseCallMemory[p] =
            (calls.phaseCallMemory[p] || detected) && !Has(p, kNonLockMemory) && !Green(p);
        calls.phaseRecallKind[p] = RecallKind(p);
        calls.phaseRecallAny[p] =
            (calls.phaseRecallKind[p] || input[kInMinRecall]) && Has(p, kPhaseEnabled);
        const bool byUnit = diamond
                                ? calls.manualControlEnable && p < 8
                                : calls.manualControlEnable || remote.unitControl & kExternalRecall;
        const bool byPedestrian =
            calls.phasePedCall[p] && (diamond || !coordinated || !work.coord.coordPedOmit2[p]);
        const bool bySoftRecall = Has(p, kSoftRecall) && !(timing & BitOf(p + 1)) && AllRingsRest();
        const bool byCoordinator =
            work.coord.coordPhaseRecall[p] || (direct && !diamond && direct->vehicleCall[p]);
        return detected || calls.phaseCallMemory[p] || calls.phaseRecallAny[p] || byUnit ||
               byPedestrian || bySoftRecall || byCoordinator || rings.phaseNotYetServed[p] ||
               work.preempt.preemptPhaseServe[p];
    }

    void GatherPhase(int p) {
        GatherRemoteForceOff(p);
        GatherPedestrians(p);
        calls.phaseHold[p] = direct
                                 ? direct->hold[p]
                                 : !coordinated && Asked(p, kInHold, remote.phaseControlGroupHold);
        calls.phaseNotInUse[p] = !Has(p, kPhaseEnabled);
        const bool call = VehicleCall(p), preempted = work.preempt.preemptPhaseOmit[p];
        const bool omit =
            (!coordinated && Asked(p, kInPhaseOmit, remote.phaseControlGroupPhaseOmit)) ||
            VehInhPlus & BitOf(p + 1) || calls.phaseNotInUse[p];
        calls.phaseCallAny[p] = (call || calls.phasePedCall[p]) && !calls.phaseNotInUse[p];
        calls.phaseDemand[p] = call && !omit;
        const bool waiting = calls.phaseDemand[p] && !Green(p);
        calls.phaseServiceCall[p] = (waiting || calls.phasePedCall[p]) && !preempted;
        calls.phaseOmit[p] = omit || preempted || work.coord.coordPhaseOmit[p] ||
                             work.plan.phaseOutOfSequence[p] || (direct && direct->omit[p]);
        calls.phaseVehCall[p] = waiting && !calls.phaseOmit[p] && !(suppressed & BitOf(p + 1));
    }

    // The force-off of a phase acts as that of its ring, and lapses when the phase does not time.
    void GatherRemoteForceOff(int p) {
        const int ring = work.plan.phaseTableNow[p].phaseRing - 1;
        if (ring < 0 || ring >= kRings || !BitAt(remote.phaseControlGroupForceOff, p)) return;
        if (rings.ringCurrentPhase[ring] == p + 1)
            forcedByPhase |= 1 << ring;
        else
            remote.phaseControlGroupForceOff[p / 8] &= ~(1 << p % 8);
    }

    void GatherIntervalAdvance() {
        constexpr uint8_t kLockoutTicks = 5;
        if (calls.advanceLockout < kLockoutTicks) ++calls.advanceLockout;
        const bool released = std::exchange(calls.advanceInputPrev, input[kInIntervalAdvance]) &&
                              !input[kInIntervalAdvance];
        if (!released || calls.advanceLockout < kLockoutTicks) return;
        calls.advanceLockout = 0;
        std::ranges::fill(calls.ringCtlAdvance, kOn);
        std::ranges::fill(work.overlaps.overlapAdvance, kOn);
    }

    void GatherRing(int ring) {
        const int set = work.now.ringControlSet[ring] != 0, p = rings.ringCurrentPhase[ring] - 1;
        const auto asked = [&](InputFunction ofSetA, unsigned group = 0) {
            return input[ofSetA + set * (kInR2ForceOff - kInR1ForceOff)] || group >> set & 1;
        };
        calls.ringCtlPedRecycle[ring] = asked(kInR1PedRecycle, remote.ringControlGroupPedRecycle);
        calls.ringCtlRedRest[ring] = asked(kInR1RedRest, remote.ringControlGroupRedRest);
        calls.ringStopTime[ring] = asked(kInR1StopTime, remote.ringControlGroupStopTime);
        calls.ringCtlOmitRedClear[ring] =
            asked(kInR1OmitRedClear, remote.ringControlGroupOmitRedClear);
        calls.ringCtlForceOff[ring] =
            (!coordinated &&
             asked(kInR1ForceOff, remote.ringControlGroupForceOff | forcedByPhase)) ||
            work.coord.ringForceOff[ring] || work.coord.ringMaxInhibit[ring] ||
            work.preempt.postPreemptForceOff[ring] || (direct && direct->ringForceOff[ring]);

        const uint8_t mode = work.now.coordModes.coordMaximumMode;
        const bool rgPhMaxInhbit = IsPhaseNumber(p + 1) && Green(p) &&
                                   work.plan.phasePrivateNow[p].options & kInhibitsMaximum;
        calls.ringCtlMaxInhibit[ring] = asked(kInR1InhibitMax, remote.ringControlGroupMaxInhibit) ||
                                        (coordinated && mode == kCoordMaxInhibit) || rgPhMaxInhbit;
        const bool byPattern = work.plan.patternFlagsNow() & kPatternMaximum2;
        calls.ringCtlMax2[ring] = coordinated
                                      ? asked(kInR1Max2) || (mode == kCoordMaximum1 && byPattern) ||
                                            mode == kCoordMaximum2
                                      : asked(kInR1Max2, remote.ringControlGroupMax2) || byPattern;
        if (IsPhaseNumber(p + 1) && work.coord.ringHold[ring]) calls.phaseHold[p] = 1;
    }

    Working& work;
    CallState& calls;
    RingState& rings;
    RemoteControls& remote;
    const uint8_t* input;
    const bool coordinated, diamond;
    const DirectControl* direct; // null unless it is the control source
    PhaseSet called = 0, suppressed = 0, timing = 0;
    PhaseSet VehInhPlus = 0;    // omitted by the program of a phase that times
    unsigned forcedByPhase = 0; // a bit for each ring
};

} // namespace

void PhaseControlTask(Controller& c) {
    Working& work = c.work;
    PhaseControl(work).Gather();
    DiamondCallsAndOmits(c);
    for (int p = 0; p < kPhases; ++p)
        work.calls.phaseUnavailable[p] =
            work.calls.phaseOmit[p] || work.coord.diamondChangeOmit[p] || work.coord.diamondOmit[p];
    c.tasks.Finish();
}

} // namespace caldrin

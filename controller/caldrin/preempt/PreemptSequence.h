#pragma once
#include "preempt/PreemptMasks.h"
#include <optional>

namespace caldrin {

// The states that the four kinds of request go through.
class PreemptSequence {
public:
    explicit PreemptSequence(Controller& c)
        : db(c.db), work(c.work), preempt(work.preempt), rings(work.rings), masks(work) {}

    void Run();

private:
    using Next = std::optional<PreemptSeqState>; // what a state answers: none while it holds

    // PreemptSequence.cpp: the driver, and what all kinds share
    void ChooseState();
    void TakeCandidate();
    Next RunState();
    void StartEntry();
    void StartExit();
    Next Exit();
    void RealignRings();
    void RestoreTiming();
    void Reset();
    bool IsTheCandidate() const;
    PhaseSet EnabledByPattern() const {
        return PhasesWithOption(work.plan.phaseTableSaved, kPhaseEnabled);
    }
    PhaseSet Enableable() const {
        return EnabledByPattern() | PhasesWithOption(db.phase, kPhaseEnabled);
    }

    // PreemptStates.cpp
    Next RunPreemptState();
    Next Enter();
    void PlanTargets();
    void PlanDwell();
    Next ServeTrack();
    bool Steady(uint8_t result, uint8_t ticks);
    Next GoToDwell();
    bool ClearToAllRed();
    Next Dwell();
    void ReleaseServedCalls();
    void Link();
    PhaseSet ExitPhases() const;
    void ArmAfterValue();
    const PreemptRecord& Record() const { return work.plan.preempt[preempt.preemptSelected - 1]; }
    const PreemptOptionsRecord& Options() const {
        return work.plan.preemptOptions[preempt.preemptSelected - 1];
    }
    const PreemptDwellRecord& DwellRecord() const {
        return work.plan.preemptDwell[preempt.preemptSelected - 1];
    }
    bool Has(PreemptOptionBit option) const { return Options().preemptOptions & option; }

    // FlashStates.cpp
    Next RunAutoFlashState();
    Next ReachFlashEntryPhases();
    PhaseSet FirstOfEachRing(PhaseOption option) const;
    Next StartFlash();
    Next EndFlash();
    void ClearFlash();

    // PriorityStates.cpp
    Next RunPriorityState();
    void ApplyPriorityMasks();
    Next AwaitPriorityPhases();
    Next ServePriority();
    Next EndPriority();
    int Request() const { return preempt.preemptSelected - kFirstPriorityNumber; }
    const PriorityRecord& Priority() const { return work.plan.priorityRecord[Request()]; }
    PhaseSet MainPriorityPhases() const {
        return SetOf(std::span(Priority().priorityPhases, 4)) & masks.Targets();
    }

    const ControllerDatabase& db;
    Working& work;
    PreemptState& preempt;
    RingState& rings;
    PreemptMasks masks;
};

} // namespace caldrin

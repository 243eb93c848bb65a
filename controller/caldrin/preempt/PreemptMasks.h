#pragma once
#include "preempt/Preemption.h"

namespace caldrin {

// How a sequence steers the rings, and what it sees of them. It times nothing itself.
class PreemptMasks {
public:
    explicit PreemptMasks(Working& work) : work(work), preempt(work.preempt), rings(work.rings) {}

    enum Readiness : uint8_t { kNotReady, kAtTarget, kAtTargetAndFree, kIdle };

    // Those of `phases` that are in a ring's sequence and not omitted by their input become the
    // targets.
    void SetTargets(PhaseSet phases);
    PhaseSet Targets() const;

    void ApplyTrackMasks();
    void ApplyDwellMasks();
    void OmitAll();
    void ClearMasks();
    void ServeOnly(PhaseSet served, PhaseSet alsoAllowed = 0);
    void ReleaseCoordinatorOmits(PhaseSet phases);
    void AllowOverlaps(PhaseSet overlaps);
    void PublishStepOverlaps();

    bool RingIsFree(int ring) const;
    bool EveryRingIsFree() const;
    Readiness RingReadiness(); // of the least ready ring; notes each ring's
    Readiness TrackReadiness();
    bool TargetsShown(); // as far as they can time together
    bool AllCleared() const;
    bool RedTimersRanOut() const;

    void RestartMinimumGreens(uint8_t seconds);

private:
    Working& work;
    PreemptState& preempt;
    RingState& rings;
};

} // namespace caldrin

#pragma once
#include "timing/PhaseSet.h"

namespace caldrin {

// What the rings show in this tick.
struct RingView {
    explicit RingView(const RingState& rings);
    PhaseSet current, next, green, yellow, walk, pedClear;
};

// One overlap for one tick: its settings as sets, and the rules that move its state.
class Overlap {
public:
    Overlap(Working& work, const RingView& shown, const OverlapOptionsRecord& options, int index);

    bool Time(); // true: the overlap is in use
    void MatchStartIntervals();

private:
    enum class Colour { Dark, Red, Yellow, Green };

    // Overlap.cpp: vehicle overlaps
    bool TimeVehicles();
    void FreezeOrThaw();
    bool TimeOwnInterval(); // false: the red has ended
    void FollowParents();
    bool Blocked();
    void StartGreen();
    void StartTerminating();
    void StartYellow(uint8_t tenths);
    void StartOverlapYellow();
    void StartTimer(uint8_t duration, uint8_t reload);
    bool IntervalOver(bool advanceIsDropped);
    void SetBase(Colour colour);
    void Show(Colour colour);
    bool ConflictingPhaseTimes() const {
        return SetOf(conflicts.overlapConflictPhases) & (shown.current | shown.next);
    }
    bool AnyOverlapActive(PhaseSet overlaps) const;
    bool OffByPattern() const { return n < 8 && work.plan.overlapsOffNow >> n & 1; }
    bool InPreemptionEntry() const {
        return work.preempt.preemptCoordState && work.preempt.preemptStep == kEntryStep;
    }
    bool ManualWithoutStopTime() const;

    // OverlapTypes.cpp: what the type makes of the base state
    void ApplyTypeRule();
    bool RightTurnHeldRed();
    bool MinusGreenYellowHeldRed();
    bool LeftPermissiveHeldRed();
    void FlashRed();
    void FlashYellowArrow();
    void FyaPermissiveCheck();
    int ModifierPhaseTiming() const;
    bool ModifierPhaseGreen() const { return modifiers & shown.current & shown.green; }
    bool ModifierPhaseYellow() const { return modifiers & shown.current & shown.yellow; }
    bool IncludedNonModifierGreen() const { return included & ~modifiers & shown.green; }
    bool OverlapIncludesPhase(int phase) const { return included & BitOf(phase); }
    bool OverlapHasIncludedPhases() const { return included; }

    // PedOverlap.cpp
    void TimePedestrians();
    bool WalkGoesOn();
    bool WalkCarriesIntoNextPhase(int ring, int parent) const;
    int NextPhaseInRingSequence(int ring, int phase) const;
    uint8_t PedClearance() const;

    Working& work;
    OverlapState& state;
    OwnOverlapState& own;
    const RingView& shown;
    const int n;
    const OverlapRecord& record;
    const OverlapConflictRecord& conflicts;
    const OverlapOptionsRecord& options;
    const ConstBytes includedList;
    const PhaseSet included, modifiers;
};

} // namespace caldrin

#include "timing/rings/PhaseSelection.h"
#include "timing/PhaseSet.h"
#include <ranges>

namespace caldrin {
namespace {

constexpr int kPositions = 8; // of a ring's sequence
constexpr uint8_t kCrossingToRevert = 255;
constexpr uint8_t kEveryPhase[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};

bool Called(const Working& work, int phase) {
    return IsPhaseNumber(phase) && work.calls.phaseVehCall[phase - 1];
}

template <class Test> uint8_t FirstPhase(ConstBytes phases, Test test) {
    for (const uint8_t phase : phases)
        if (IsPhaseNumber(phase) && test(phase)) return phase;
    return 0;
}

// The place of a phase in a list; its length when it is not there.
size_t PlaceOf(ConstBytes phases, int phase) {
    return phase ? std::ranges::find(phases, phase) - phases.begin() : phases.size();
}
ConstBytes After(ConstBytes phases, int phase) {
    return phases.subspan(std::min(PlaceOf(phases, phase) + 1, phases.size()));
}

bool FitsOtherRings(const Working& work, const uint8_t (&phases)[kRings], int ring, int candidate) {
    for (int other = 0; other < kRings; ++other)
        if (other != ring && phases[other] && !PhasesConcurrent(work, candidate, phases[other]))
            return false;
    return true;
}

bool HasCallAgainst(const Working& work, ConstBytes phases, int current) {
    return FirstPhase(phases, [&](int phase) {
        return Called(work, phase) && phase != current && !PhasesConcurrent(work, phase, current);
    });
}

uint8_t ReferencePhase(const Working& work) {
    for (const ConstBytes phases :
         {ConstBytes(work.rings.ringCurrentPhase), ConstBytes(work.rings.ringLastPhase),
          BytesOf(work.plan.sequenceNow)})
        if (const uint8_t phase = FirstPhase(phases, [](int) { return true; })) return phase;
    return 0;
}

// All phases in the order of the sequences, the first ring's first; but those that may time side by
// side stand together, so that a street has its turn though the first ring has no phase for it.
class Turns {
public:
    explicit Turns(const Working& work) {
        for (const auto& sequence : work.plan.sequenceNow.sequenceData) {
            size_t place = count;
            for (const uint8_t phase : std::views::reverse(sequence)) {
                if (!IsPhaseNumber(phase)) continue;
                size_t beside = place;
                while (beside > 0 && !PhasesConcurrent(work, phases[beside - 1], phase)) --beside;
                if (beside > 0) place = beside;
                std::copy_backward(phases + place, phases + count, phases + count + 1);
                phases[place] = phase;
                ++count;
            }
        }
    }
    // The first that passes the test, beginning behind the given one
    template <class Test> uint8_t Next(int phase, Test test) const {
        const ConstBytes all(phases, count);
        const size_t from = std::min(PlaceOf(all, phase) + 1, count);
        if (const uint8_t found = FirstPhase(all.subspan(from), test)) return found;
        return FirstPhase(all.first(from), test);
    }

private:
    uint8_t phases[kRings * kPositions] = {};
    size_t count = 0;
};

// A phase that may time beside the reference belongs to the group that has just been served and
// comes last, or steady calls there would keep the other streets waiting for ever. One that runs
// alone is a group of its own.
uint8_t FirstPhaseOfNextGroup(const Working& work) {
    const Turns turns(work);
    const uint8_t reference = ReferencePhase(work);
    const bool runsAlone =
        !reference || !AnySet(work.plan.phaseTableNow[reference - 1].phaseConcurrency);
    const auto isCalled = [&](int phase) { return Called(work, phase); };
    const uint8_t next = turns.Next(reference, [&](int phase) {
        return isCalled(phase) && phase != reference &&
               (runsAlone || !SameConcurrencySet(work, reference, phase)) &&
               !PhasesConcurrent(work, reference, phase);
    });
    return next ? next : turns.Next(reference, isCalled);
}

// Serves the candidate in the time that another ring's maximum leaves.
bool PrepareServiceWithinMaximum(Working& work, int ring, uint8_t candidate) {
    RingState& rings = work.rings;
    const PhaseRecord& current = work.plan.phaseTableNow[rings.ringCurrentPhase[ring] - 1];
    const bool gappedOrMaxed =
        rings.own[ring].ringTermination == kGapOut || rings.own[ring].ringTermination == kMaxOut;
    if (!(current.phaseOptions & kConditionalService) || !gappedOrMaxed || !Called(work, candidate))
        return false;
    if (!CandidateFitsCurrentPhases(work, ring, candidate) ||
        !CandidateFitsNextPhases(work, ring, candidate))
        return false;

    const PhaseRecord& served = work.plan.phaseTableNow[candidate - 1];
    const int pedTime =
        work.calls.phasePedCall[candidate - 1] ? served.phaseWalk + served.phasePedestrianClear : 0;
    const int clearance = (current.phaseYellowChange + current.phaseRedClear) / 10;
    const int needed = std::max<int>(pedTime, served.phaseMinimumGreen) + clearance;
    for (int other = 0; other < kRings && needed < 256; ++other) {
        const int phase = rings.ringCurrentPhase[other],
                  remaining = rings.own[other].ringExtendLimit - rings.own[other].ringExtendCount;
        if (other == ring || !IsPhaseNumber(phase) || !rings.phaseGreenOn[phase - 1]) continue;
        if (rings.ringBarrierReady[other] || needed > remaining) continue;
        rings.ringConditionalMaximum[ring] = uint16_t(remaining - clearance);
        rings.ringNextPhase[ring] = candidate;
        return true;
    }
    return false;
}

bool LiveOverlapLists(const Working& work, uint8_t (OverlapConflictRecord::*list)[8], int phase) {
    const OverlapState& overlaps = work.overlaps;
    for (int o = 0; o < kOverlaps && phase; ++o) {
        const bool live =
            overlaps.overlapGreen[o] || overlaps.overlapYellow[o] || overlaps.overlapTerminating[o];
        if (live && Lists(work.now.overlapConflicts[o].*list, phase)) return true;
    }
    return false;
}

} // namespace

ConstBytes SequenceOf(const Working& work, int ring) {
    return work.plan.sequenceNow.sequenceData[ring];
}

bool PhasesConcurrent(const Working& work, int a, int b) {
    const auto& phases = work.plan.phaseTableNow;
    return IsPhaseNumber(a) && IsPhaseNumber(b) && Lists(phases[a - 1].phaseConcurrency, b) &&
           Lists(phases[b - 1].phaseConcurrency, a);
}

bool SameConcurrencySet(const Working& work, int a, int b) {
    const auto others = [&](int phase) {
        unsigned set = 0;
        for (const uint8_t listed : work.plan.phaseTableNow[phase - 1].phaseConcurrency)
            set |= BitOf(listed);
        return set & ~(BitOf(a) | BitOf(b));
    };
    return IsPhaseNumber(a) && IsPhaseNumber(b) && others(a) == others(b);
}

bool TwoRingsActive(const Working& work) {
    return std::ranges::count_if(work.plan.sequenceNow.sequenceData,
                                 [](const auto& ring) { return AnySet(ring); }) >= 2;
}

bool AllRingsAtBarrier(const RingState& rings) {
    return !std::ranges::count(rings.ringBarrierReady, 0);
}

uint8_t NextCalledPhaseBeforeWrap(const Working& work, int ring) {
    return FirstPhase(After(SequenceOf(work, ring), work.rings.ringCurrentPhase[ring]),
                      [&](int phase) { return Called(work, phase); });
}

uint8_t NextCalledPhaseInRing(const Working& work, int ring) {
    if (const uint8_t phase = NextCalledPhaseBeforeWrap(work, ring)) return phase;
    return FirstPhase(SequenceOf(work, ring), [&](int phase) {
        return Called(work, phase) && phase != work.rings.ringCurrentPhase[ring];
    });
}

uint8_t PhaseAfterInRing(const Working& work, int ring, int phase) {
    const auto any = [](int) { return true; };
    const uint8_t following = FirstPhase(After(SequenceOf(work, ring), phase), any);
    return following ? following : FirstPhase(SequenceOf(work, ring), any);
}

uint8_t PhaseBeforeInRing(const Working& work, int ring, int phase) {
    const ConstBytes sequence = SequenceOf(work, ring);
    const size_t place = PlaceOf(sequence, phase);
    return place > 0 && place < sequence.size() ? sequence[place - 1] : 0;
}

bool CandidateFitsNextPhases(const Working& work, int ring, int candidate) {
    return FitsOtherRings(work, work.rings.ringNextPhase, ring, candidate);
}

bool CandidateFitsCurrentPhases(const Working& work, int ring, int candidate) {
    return FitsOtherRings(work, work.rings.ringCurrentPhase, ring, candidate);
}

bool CandidateConflictsIdleRing(const Working& work, int ring, int candidate) {
    const auto waitsBeside = [&](int phase) {
        return Called(work, phase) && PhasesConcurrent(work, phase, candidate);
    };
    for (int other = 0; other < kRings; ++other)
        if (other != ring && !work.rings.ringCurrentPhase[other] &&
            FirstPhase(SequenceOf(work, other), waitsBeside))
            return true;
    return false;
}

bool ConflictingCallExists(const Working& work, int ring) {
    return HasCallAgainst(work, kEveryPhase, work.rings.ringCurrentPhase[ring]);
}

bool OtherRingHasConflictingCall(const Working& work, int ring) {
    for (int other = 0; other < kRings; ++other)
        if (other != ring &&
            HasCallAgainst(work, SequenceOf(work, other), work.rings.ringCurrentPhase[ring]))
            return true;
    return false;
}

bool UnservedCallExists(const Working& work) {
    for (int phase = 1; phase <= kPhases; ++phase)
        if (Called(work, phase) && !Lists(work.rings.ringCurrentPhase, phase) &&
            !Lists(work.rings.ringNextPhase, phase))
            return true;
    return false;
}

void SelectDualEntryPhase(Working& work, int ring) {
    work.rings.ringNextPhase[ring] = FirstPhase(SequenceOf(work, ring), [&](int phase) {
        return work.plan.phaseTableNow[phase - 1].phaseOptions & kDualEntry &&
               !work.calls.phaseUnavailable[phase - 1] &&
               phase != work.rings.ringCurrentPhase[ring] &&
               CandidateFitsNextPhases(work, ring, phase);
    });
}

// A ring that gave up its next phase at the end of the clearance goes on from where it was, and
// returns to the phase that it ended only when nobody waits against that: else the phases behind it
// would never be served.
void SelectFromRedRest(Working& work, int ring) {
    const int ended = work.rings.ringRecordedPhase[ring];
    const auto mayStart = [&](int phase) {
        return Called(work, phase) && CandidateFitsNextPhases(work, ring, phase) &&
               CandidateFitsCurrentPhases(work, ring, phase);
    };
    uint8_t& next = work.rings.ringNextPhase[ring];
    next = FirstPhase(After(SequenceOf(work, ring), ended), [&](int phase) {
        return SameConcurrencySet(work, ended, phase) && mayStart(phase);
    });
    if (next || !AnySet(work.rings.phaseGreenOn)) return;
    next = FirstPhase(SequenceOf(work, ring), [&](int phase) {
        return mayStart(phase) && !(phase == ended && HasCallAgainst(work, kEveryPhase, ended));
    });
}

void SelectNextPhaseGroup(Working& work) {
    RingState& rings = work.rings;
    Clear(rings.ringNextPhase);
    if (!AnySet(work.calls.phaseVehCall)) {
        if (std::exchange(work.detectors.detectorRevertRequest, 0))
            std::ranges::fill(rings.ringCrossing, kCrossingToRevert);
        return;
    }
    const uint8_t leading = FirstPhaseOfNextGroup(work);
    if (!leading) return;
    int leadingRing = 0;
    while (!Lists(SequenceOf(work, leadingRing), leading)) ++leadingRing;
    rings.ringNextPhase[leadingRing] = leading;
    for (int ring = 0; ring < kRings; ++ring)
        if (ring != leadingRing)
            rings.ringNextPhase[ring] = FirstPhase(SequenceOf(work, ring), [&](int phase) {
                return Called(work, phase) && CandidateFitsNextPhases(work, ring, phase);
            });
    std::ranges::fill(rings.ringCrossing, kOn);
}

bool PrepareConditionalService(Working& work, int ring) {
    const uint8_t current = work.rings.ringCurrentPhase[ring];
    if (!PrepareServiceWithinMaximum(work, ring, PhaseBeforeInRing(work, ring, current)))
        return false;
    work.rings.ringCallSuppress[ring] = current;
    return true;
}

bool PrepareEarlyNextPhase(Working& work, int ring) {
    return PrepareServiceWithinMaximum(
        work, ring, PhaseAfterInRing(work, ring, work.rings.ringCurrentPhase[ring]));
}

bool OverlapHoldsNextPhase(const Working& work) {
    const bool entering = work.preempt.preemptCoordState && work.preempt.preemptStep == kEntryStep;
    return FirstPhase(work.rings.ringNextPhase, [&](int phase) {
        return !(entering && work.preempt.preemptPhaseOmit[phase - 1]) &&
               LiveOverlapLists(work, &OverlapConflictRecord::overlapConflictPhases, phase);
    });
}

bool OverlapHoldsPhase(const Working& work, int ring) {
    return LiveOverlapLists(work, &OverlapConflictRecord::overlapConflictPeds,
                            work.rings.ringCurrentPhase[ring]);
}

bool OverlapHoldsRingNextPhase(const Working& work, int ring) {
    const int next = work.rings.ringNextPhase[ring];
    return IsPhaseNumber(next) && work.calls.phasePedCall[next - 1] &&
           !work.calls.phasePedOmit[next - 1] &&
           LiveOverlapLists(work, &OverlapConflictRecord::overlapConflictPeds, next);
}

} // namespace caldrin

#include "timing/overlap/Overlap.h"
#include <algorithm>

// Green is walk, red with yellow is the flashing clearance, red alone is don't walk.
namespace caldrin {

void Overlap::TimePedestrians() {
    for (const uint8_t next : work.rings.ringNextPhase)
        if (OverlapIncludesPhase(next) && work.calls.phasePedCall[next - 1])
            own.overlapPedNextParent = next;
    state.overlapTerminating[n] = 0;

    if (state.overlapYellow[n]) {
        if (work.preempt.preemptCoordState) own.overlapTimerEnd.count = PedClearance();
        if (IntervalOver(ManualWithoutStopTime() && work.now.unit.unitAutoPedestrianClear))
            SetBase(Colour::Red);
    } else {
        state.overlapAdvance[n] = 0;
        const bool wasWalking = state.overlapGreen[n];
        SetBase(WalkGoesOn() ? Colour::Green : Colour::Red);
        if (wasWalking && !state.overlapGreen[n]) {
            state.overlapYellow[n] = kOn;
            StartTimer(PedClearance(), kInSeconds);
        }
    }
    if (!state.overlapGreen[n] && !state.overlapYellow[n]) own.overlapParentPhase = 0;
    state.overlapOutGreen[n] = state.overlapGreen[n];
    state.overlapOutYellow[n] = own.overlapFlash = state.overlapYellow[n];
    state.overlapOutRed[n] = state.overlapRed[n];
}

bool Overlap::WalkGoesOn() {
    int parent = 0, parentRing = 0;
    for (int ring = 0; ring < kRings && !(shown.walk & BitOf(parent)); ++ring) {
        if (!OverlapIncludesPhase(work.rings.ringCurrentPhase[ring])) continue;
        parent = own.overlapParentPhase = work.rings.ringCurrentPhase[ring];
        parentRing = ring;
    }
    if (!parent) return false;
    if (!(shown.walk & BitOf(parent)) &&
        !(state.overlapGreen[n] && WalkCarriesIntoNextPhase(parentRing, parent)))
        return false;
    const PhaseSet others =
        (SetOf(conflicts.overlapConflictOverlaps) | SetOf(conflicts.overlapConflictPeds)) &
        ~BitOf(n + 1);
    return !ConflictingPhaseTimes() && !AnyOverlapActive(others);
}

bool Overlap::WalkCarriesIntoNextPhase(int ring, int parent) const {
    if (*std::find_if(includedList.rbegin(), includedList.rend(),
                      [](uint8_t phase) { return phase != 0; }) == parent)
        return false;
    const int next = NextPhaseInRingSequence(ring, parent);
    if (!OverlapIncludesPhase(next) || !work.calls.phasePedCall[next - 1]) return false;
    const bool coordinated = work.coord.coordActive && !work.preempt.preemptCoordState &&
                             SetOf(work.coord.ringCoordPhase) & BitOf(parent);
    return coordinated || !work.calls.phasePedOmit[next - 1];
}

int Overlap::NextPhaseInRingSequence(int ring, int phase) const {
    const auto& sequence = work.plan.sequenceNow.sequenceData[ring];
    const size_t position = std::ranges::find(sequence, phase) - sequence;
    for (size_t step = 1; step <= std::size(sequence) && position < std::size(sequence); ++step) {
        const int next = sequence[(position + step) % std::size(sequence)];
        if (BitOf(next) && work.plan.phaseTableNow[next - 1].phaseOptions & kPhaseEnabled)
            return next;
    }
    return 0;
}

uint8_t Overlap::PedClearance() const {
    constexpr uint8_t kWithoutOwnTime = 5;
    const int parent = own.overlapParentPhase;
    const uint8_t seconds =
        BitOf(parent) ? work.plan.phaseTableNow[parent - 1].phasePedestrianClear : 0;
    return seconds ? seconds : kWithoutOwnTime;
}

} // namespace caldrin

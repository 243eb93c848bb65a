#pragma once
#include "state/ControllerState.h"
#include <algorithm>
#include <bit>

namespace caldrin {

constexpr bool IsPhaseNumber(int phase) {
    return phase >= 1 && phase <= kPhases;
}
template <class Table> bool AnySet(const Table& flags) {
    return std::ranges::any_of(flags, [](uint8_t flag) { return flag != 0; });
}
inline bool Lists(std::span<const uint8_t> phases, int phase) {
    return phase != 0 && std::ranges::count(phases, phase);
}

// Phases or overlaps 1-16, a bit each. Any other number, as a damaged list may hold it, is in no
// set.
using PhaseSet = uint16_t;
constexpr PhaseSet kEveryNumber = 0xFFFF;

constexpr PhaseSet SetOf(ConstBytes numbers) {
    PhaseSet set = 0;
    for (const uint8_t number : numbers) set |= BitOf(number);
    return set;
}

// Of a table of flags indexed from 0.
constexpr PhaseSet Flagged(const uint8_t (&flags)[16]) {
    PhaseSet set = 0;
    for (int index = 0; index < 16; ++index) set |= PhaseSet(flags[index] != 0) << index;
    return set;
}
constexpr void Flag(uint8_t (&flags)[16], PhaseSet set, uint8_t on = kOn) {
    for (int index = 0; index < 16; ++index) flags[index] = set >> index & 1 ? on : 0;
}
constexpr bool IsFlagged(const uint8_t (&flags)[16], unsigned number) {
    return BitOf(number) && flags[number - 1];
}

// The set's lowest number, for walking it: `for (PhaseSet left = set; left; left &= left - 1)`.
constexpr int FirstOf(PhaseSet set) {
    return set ? std::countr_zero(set) + 1 : 0;
}

inline PhaseSet PhasesInWalkOrClearance(const RingState& rings) {
    return Flagged(rings.phaseWalkOn) | Flagged(rings.phasePedClearOn);
}

// The phases that may time together with at least one of `phases`.
inline PhaseSet ConcurrentWithAny(const PlanState& plan, PhaseSet phases) {
    PhaseSet concurrent = 0;
    for (; phases; phases &= phases - 1)
        concurrent |= SetOf(plan.phaseTableNow[FirstOf(phases) - 1].phaseConcurrency);
    return concurrent;
}

inline PhaseSet PhasesWithOption(const PhaseRecord (&table)[kPhases], PhaseOption option) {
    PhaseSet set = 0;
    for (int index = 0; index < kPhases; ++index)
        if (table[index].phaseOptions & option) set |= BitOf(index + 1);
    return set;
}

} // namespace caldrin

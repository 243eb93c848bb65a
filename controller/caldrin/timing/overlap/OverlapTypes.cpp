#include "timing/overlap/Overlap.h"

namespace caldrin {

namespace {

enum ArrowState : uint8_t {
    kArrowOff = 1,
    kArrowSuppressed,
    kArrowAwaitsCleanStart,
    kArrowRunning,
    kArrowEnding
};
constexpr uint8_t kShortestArrow = 21, kMinusHold = 4; // ticks

} // namespace

void Overlap::ApplyTypeRule() {
    const bool dark =
        !state.overlapOutGreen[n] && !state.overlapOutYellow[n] && !state.overlapOutRed[n];
    if (dark && state.overlapYellow[n]) return;
    const Colour clearing = state.overlapYellow[n] ? Colour::Yellow : Colour::Red;
    Show(state.overlapGreen[n] ? Colour::Green : clearing);
    if (!state.overlapOutRed[n]) state.fyaFlashing[n] = 0;
    own.overlapFlash = state.fyaFlashOut[n] = 0;

    bool heldRed = own.overlapDisabled;
    switch (record.overlapType) {
    case kRightTurnOverlap: heldRed = heldRed || RightTurnHeldRed(); break;
    case kMinusGreenYellowOverlap: heldRed = heldRed || MinusGreenYellowHeldRed(); break;
    case kLeftPermissiveOverlap: heldRed = heldRed || LeftPermissiveHeldRed(); break;
    case kNormalOverlap:
    case kMinimumGreenOverlap:
        if (ModifierPhaseGreen() || ModifierPhaseYellow()) return Show(Colour::Dark);
        break;
    case kFlashingRedOverlap: return FlashRed();
    case kFlashingArrowOverlap: return FlashYellowArrow();
    default: return;
    }
    if (heldRed) Show(Colour::Red);
}

bool Overlap::RightTurnHeldRed() {
    uint8_t& latch = own.overlapModLatch;
    if (state.overlapGreen[n]) return std::exchange(latch, ModifierPhaseGreen() ? kOn : 0) || latch;
    if (ModifierPhaseYellow()) latch = kOn;
    if (state.overlapRed[n]) latch = 0;
    return latch;
}

bool Overlap::MinusGreenYellowHeldRed() {
    const bool green = state.overlapGreen[n];
    if (!green && !(state.overlapYellow[n] && OverlapHasIncludedPhases())) return false;
    uint8_t& count = own.overlapMinusCount;
    const bool modified = green ? ModifierPhaseGreen() : ModifierPhaseYellow();
    if (!modified && !count) return false;
    count = modified || state.overlapTerminating[n] ? kMinusHold : count - 1;
    return true;
}

bool Overlap::LeftPermissiveHeldRed() {
    uint8_t& latch = state.overlapPermLatch[n];
    if (state.overlapRed[n]) latch = kOn;
    if (state.overlapGreen[n] &&
        (!ModifierPhaseTiming() || (ModifierPhaseGreen() && IncludedNonModifierGreen())))
        latch = 0;
    return latch;
}

void Overlap::FlashRed() {
    if (work.preempt.preemptCoordState || !state.overlapOutRed[n]) return;
    if (BitOf(ModifierPhaseTiming()) & shown.green & ~(shown.walk | shown.pedClear))
        own.overlapFlash = kOn;
    else
        Show(Colour::Dark);
}

int Overlap::ModifierPhaseTiming() const {
    for (const uint8_t phase : work.rings.ringCurrentPhase)
        if (modifiers & BitOf(phase)) return phase;
    return 0;
}

void Overlap::FlashYellowArrow() {
    const PreemptState& preempt = work.preempt;
    const bool off = OffByPattern(),
               suppressed = preempt.preemptCoordState && !preempt.preemptOverlapsAllowed[n];
    const auto unlessHeld = [&](ArrowState next) {
        if (off) return kArrowOff;
        return suppressed ? kArrowSuppressed : next;
    };
    uint8_t &arrow = own.fyaState, &flashing = state.fyaFlashing[n];
    switch (arrow) {
    case kArrowOff:
        flashing = 0;
        arrow = unlessHeld(kArrowAwaitsCleanStart);
        break;
    case kArrowSuppressed:
        flashing = 0;
        if (suppressed && preempt.preemptSeqState) state.fyaPreemptState = preempt.preemptSeqState;
        arrow = unlessHeld(state.fyaPreemptState < kSeqDwellEnded ? kArrowAwaitsCleanStart
                                                                  : kArrowRunning);
        break;
    case kArrowAwaitsCleanStart:
        flashing = 0;
        if (state.overlapOutGreen[n] || !ModifierPhaseTiming()) arrow = kArrowRunning;
        break;
    case kArrowRunning:
        FyaPermissiveCheck();
        if (off || suppressed) arrow = kArrowEnding;
        break;
    case kArrowEnding:
        if (flashing && own.fyaCount < kShortestArrow) {
            ++own.fyaCount;
            break;
        }
        own.fyaCount = 0;
        if (flashing) StartOverlapYellow();
        [[fallthrough]];
    default: arrow = unlessHeld(kArrowRunning);
    }
    if (!flashing) return;
    state.fyaFlashOut[n] = kOn;
    state.overlapOutRed[n] = 0;
}

void Overlap::FyaPermissiveCheck() {
    uint8_t &flashing = state.fyaFlashing[n], &count = own.fyaCount;
    flashing = 0;
    if (state.overlapOutRed[n]) {
        const int modifier = ModifierPhaseTiming();
        PhaseSet& awaited = state.overlapAwaitedParents[n]; // should the ring give it up, other
                                                            // greens wait for the yellow
        // it flashes on for a next phase, but doesn't begin for one
        for (int ring = 0; ring < kRings && modifier && count; ++ring)
            if (work.rings.ringCurrentPhase[ring] == modifier &&
                OverlapIncludesPhase(work.rings.ringNextPhase[ring]))
                awaited = BitOf(work.rings.ringNextPhase[ring]);
        if (shown.green & BitOf(modifier) || awaited || (count && count < kShortestArrow))
            flashing = kOn;
        else if (count)
            StartOverlapYellow();
    }
    count = flashing ? count + (count < 255) : 0;
}

} // namespace caldrin

#include "timing/coord/Coordination.h"
#include "timing/plan/BuiltInLayouts.h"
#include "timing/plan/Plan.h"
#include "timing/rings/PhaseSelection.h"

namespace caldrin {
namespace {

void ClearPhaseIndications(RingState& rings) {
    for (auto* off :
         {&rings.phaseGreenOn, &rings.phaseYellowOn, &rings.phaseWalkOn, &rings.phasePedClearOn})
        Clear(*off);
    for (uint8_t phase = 1; phase <= kPhases; ++phase)
        rings.phaseRedOn[phase - 1] = rings.phaseDontWalkOn[phase - 1] = phase;
}

bool SequencesMatch(ConstBytes builtIn, ConstBytes stored) {
    return std::ranges::all_of(
        builtIn, [&](uint8_t phase) { return !phase || std::ranges::count(stored, phase) == 1; });
}

// The user may change the order of the phases on one side of a barrier.
bool FollowsLayout(uint8_t mode, int ring, ConstBytes builtIn, ConstBytes stored) {
    const auto bothSides = [&](size_t secondSide) {
        return SequencesMatch(builtIn.first(2), stored.first(2)) &&
               SequencesMatch(builtIn.subspan(secondSide), stored.subspan(secondSide));
    };
    switch (mode) {
    case kStandardEightMode: return bothSides(2);
    case kQuadSequenceMode:
        return ring == 0 ? stored[2] == 0 && bothSides(3)
                         : ring == 1 && SequencesMatch(builtIn, stored);
    case kEightInSequenceMode: return SequencesMatch(builtIn, stored);
    default: return false;
    }
}

void TakeBuiltInLayout(Controller& c, uint8_t mode) {
    PlanState& plan = c.work.plan;
    const RingLayout& layout = InDiamondMode(c.work) ? DiamondLayoutOf(plan.diamondModeNow).rings
                                                     : BuiltInLayout(SequenceMode(mode));
    layout.ApplyTo(plan.phaseTableNow);
    layout.ApplyTo(c.db.phase);
    for (int ring = 0; ring < kRings; ++ring) {
        const auto& builtIn = layout.sequence.sequenceData[ring];
        auto& stored = c.db.sequence[0].sequenceData[ring];
        const auto isOfAnother = [&](uint8_t phase) { // as a mode tried before may have left it
            const int own = IsPhaseNumber(phase) ? layout.ring[phase - 1] : 0;
            return own && own != ring + 1;
        };
        if (FollowsLayout(mode, ring, builtIn, stored) && std::ranges::none_of(stored, isOfAnother))
            continue;
        Copy(stored, builtIn);
        Copy(plan.sequenceNow.sequenceData[ring], builtIn);
    }
    FlagPhasesOutOfSequence(plan);
}

bool TakeUserLayout(Controller& c) {
    for (int phase = 1; phase <= kPhases; ++phase)
        for (const uint8_t listed : c.db.phase[phase - 1].phaseConcurrency)
            if (listed &&
                !(IsPhaseNumber(listed) && Lists(c.db.phase[listed - 1].phaseConcurrency, phase)))
                return false;
    for (int p = 0; p < kPhases; ++p) {
        Copy(c.work.plan.phaseTableNow[p].phaseConcurrency, c.db.phase[p].phaseConcurrency);
        c.work.plan.phaseTableNow[p].phaseRing = c.db.phase[p].phaseRing;
    }
    return true;
}

// Whoever waited while the signals flashed is served once.
void CallEveryPhase(Working& work) {
    const bool withPeds = !std::exchange(work.now.unit.startWithoutPedCalls, 0),
               diamond = InDiamondMode(work);
    for (int p = 0; p < kPhases; ++p) {
        const bool enabled = work.plan.phaseTableNow[p].phaseOptions & kPhaseEnabled;
        work.coord.phaseDisabled[p] = !enabled;
        work.rings.phaseNotYetServed[p] = enabled && !(diamond && p >= 8);
        work.calls.phasePedCall[p] =
            work.rings.phaseNotYetServed[p] && withPeds && !(diamond && p % 4 == 0);
    }
}

bool PlaceRing(Working& work, int ring) {
    RingState& rings = work.rings;
    for (const uint8_t phase : SequenceOf(work, ring)) {
        if (!IsPhaseNumber(phase)) continue;
        switch (const uint8_t startup = work.plan.phaseTableNow[phase - 1].phaseStartup) {
        case kStartNotOn: continue;
        case kStartGreenNoWalk: work.calls.phasePedCall[phase - 1] = 0; [[fallthrough]];
        case kStartGreenWalk:
            rings.ringNextPhase[ring] = phase;
            rings.own[ring].ringIntervalState = kGreenStart;
            return true;
        case kStartYellow:
        case kStartRedClear:
            rings.ringCurrentPhase[ring] = phase;
            rings.own[ring].ringIntervalState = kGreenDecision;
            rings.ringStartClearance[ring] =
                startup == kStartYellow ? kStartsInYellow : kStartsInRedClearance;
            rings.ringStartNextPhase[ring] = work.plan.phasePrivateNow[phase - 1].startNextPhase;
            return true;
        default: return false;
        }
    }
    return true;
}

RingStartupResult CheckStartPhases(const Working& work) {
    const RingState& rings = work.rings;
    for (int ring = 0; ring < kRings; ++ring)
        if (const int next = rings.ringStartNextPhase[ring];
            next && !(IsPhaseNumber(next) && Lists(SequenceOf(work, ring), next)))
            return kStartNextNotInSequence;
    const auto shown = [&](int ring) {
        return rings.ringNextPhase[ring] | rings.ringCurrentPhase[ring];
    };
    const auto coming = [&](int ring) {
        return rings.ringNextPhase[ring] | rings.ringStartNextPhase[ring];
    };
    const auto conflict = [&](int a, int b) { return a && b && !PhasesConcurrent(work, a, b); };
    for (int a = 0; a < kRings; ++a)
        for (int b = 0; b < a; ++b)
            if (conflict(shown(a), shown(b)) || conflict(coming(a), coming(b)))
                return kStartPhasesConflict;
    return kRingsStarted;
}

RingStartupResult StartRings(Controller& c) {
    const uint8_t mode = c.work.rings.sequenceMode = c.work.now.unit.sequenceModeSetting;
    if (mode > kDiamondSequenceMode) return kBadSequenceMode;
    if (mode != kUserSequenceMode)
        TakeBuiltInLayout(c, mode);
    else if (!TakeUserLayout(c))
        return kConcurrencyNotMutual;
    CallEveryPhase(c.work);
    for (int ring = 0; ring < kRings; ++ring)
        if (!PlaceRing(c.work, ring)) return kBadPhaseStartup;
    return CheckStartPhases(c.work);
}

} // namespace

void StartRingsAllRed(Controller& c) {
    RingState& rings = c.work.rings;
    for (auto* none : {&rings.ringCurrentPhase, &rings.ringNextPhase, &rings.ringStartClearance,
                       &rings.ringStartNextPhase})
        Clear(*none);
    for (OwnRingState& own : rings.own) own.ringIntervalState = kRedClearanceEnd;
    ClearPhaseIndications(rings);
}

void RingTimingStartup(Controller& c) {
    StartRingsAllRed(c);
    c.work.rings.ringStartupResult = StartRings(c);
}

} // namespace caldrin

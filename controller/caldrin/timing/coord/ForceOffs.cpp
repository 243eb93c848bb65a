#include "timing/coord/Coordination.h"
#include <array>

// Where in the local cycle each phase must end, and from when on the phases after the coordinated
// one may begin.
namespace caldrin {

namespace {

constexpr int kPositions = 8;

class ForceOffs {
public:
    explicit ForceOffs(Working& work)
        : work(work), coord(work.coord), plan(work.plan), cycle(coord.cycleNow) {
        for (int ring = 0; ring < kRings; ++ring)
            for (int at = 0; at < kPositions; ++at)
                if (const int phase = plan.sequenceNow.sequenceData[ring][at]; IsPhaseNumber(phase))
                    rings[ring][at] = phase;
    }

    void Calculate() {
        TakeSplits();
        FindCoordinatedPhases();
        BuildCompatibilityMasks();
        const bool standard8 = work.rings.sequenceMode == kStandardEightMode;
        for (int ring = 0; ring < kRings; ++ring) {
            if (coord.ringCoordPhase[ring])
                LayOutFromCoordinatedPhase(ring);
            else if (standard8)
                FindStandardReference(ring);
        }
        MeetFirstRingAtItsBarriers();
        if (!standard8) AssignReferencePhases();
        for (int ring = 0; ring < kRings; ++ring)
            if (!coord.ringCoordPhase[ring] && !coord.ringAligned[ring]) FollowRingBefore(ring);
        LeaveEachPhaseItsOwnClearance();
        for (int ring = 0; ring < kRings; ++ring)
            if (const int key = KeyPhaseOf(coord, ring); key && ringPhaseMask[ring])
                groupEnd[ring] = YieldWithinGroup(ring, key);
        for (int ring = 0; ring < kRings; ++ring)
            if (groupEnd[ring]) SetYields(ring, KeyPhaseOf(coord, ring));
        Finish();
    }

private:
    int16_t& ForceOff(int phase) { return coord.phaseForceOff[phase - 1]; }
    int16_t& Yield(int phase) { return coord.phaseYield[phase - 1]; }
    int Split(int phase) const { return coord.phaseSplitNow[phase - 1]; }
    bool Enabled(int phase) const { return phase && !coord.phaseDisabled[phase - 1]; }
    bool Concurrent(int phase, int other) const { return phaseCompatMask[phase] & BitOf(other); }
    int PositionOf(int phase, int ring) const {
        return int(std::ranges::find(rings[ring], phase) - rings[ring].begin());
    }
    int16_t Wrapped(int time) const {
        if (time < 0) return int16_t(time + cycle);
        return int16_t(time >= cycle ? time - cycle : time);
    }
    int16_t Earlier(int time, int by) const {
        return int16_t(((time - by) % cycle + cycle) % cycle);
    }

    void TakeSplits() {
        coord.coordClearance = 0;
        coord.minClearance = 255;
        for (int p = 0; p < kPhases; ++p) {
            const PhaseRecord& times = plan.phaseTableNow[p];
            const auto clearance = uint8_t(
                (std::clamp(times.phaseYellowChange + times.phaseRedClear, 1, 255) + 9) / 10);
            coord.phaseClearanceSecs[p] = clearance;
            coord.phaseForceOff[p] = coord.phaseSplitNow[p] =
                int16_t(plan.loadedSplits.phase[p].splitTime);
            coord.phaseSplitGreen[p] = int16_t(std::max(coord.phaseSplitNow[p] - clearance, 0));
            coord.phaseYield[p] = 0;
            if (!Enabled(p + 1)) continue;
            coord.coordClearance = std::max(coord.coordClearance, clearance);
            coord.minClearance = std::min(coord.minClearance, clearance);
        }
    }

    void FindCoordinatedPhases() {
        for (int ring = 0; ring < kRings; ++ring) {
            const auto found = std::ranges::find_if(rings[ring], [this](int p) {
                return p && plan.loadedSplits.phase[p - 1].splitCoordPhase;
            });
            coord.ringCoordPhase[ring] = found == rings[ring].end() ? 0 : uint8_t(*found);
            coord.ringCoordPosition[ring] = uint8_t((found - rings[ring].begin()) % kPositions);
            coord.ringLagReference[ring] = coord.ringAligned[ring] =
                coord.ringReferencePhase[ring] = 0;
        }
    }

    // ---- which phases may time together ----

    void BuildCompatibilityMasks() {
        for (int ring = 0; ring < kRings; ++ring) {
            ringCompatMask[ring] = 0xFFFF;
            for (const int phase : rings[ring]) {
                if (!phase) continue;
                for (const uint8_t other : plan.phaseTableNow[phase - 1].phaseConcurrency)
                    phaseCompatMask[phase] |= BitOf(other);
                ringPhaseMask[ring] |= BitOf(phase);
                ringCompatMask[ring] &= phaseCompatMask[phase];
            }
        }
        for (int i = 0; i < kRings; ++i)
            for (int j = i + 1; j < kRings; ++j)
                if (!RingsMutuallyCompatible(i, j))
                    ringCompatMask[i] &= ~ringPhaseMask[j], ringCompatMask[j] &= ~ringPhaseMask[i];
    }

    bool RingsMutuallyCompatible(int i, int k) const {
        return !(ringPhaseMask[i] & ~ringCompatMask[k]) && !(ringPhaseMask[k] & ~ringCompatMask[i]);
    }
    unsigned SharedPartners(int a, int b, int ring) const {
        return phaseCompatMask[a] & phaseCompatMask[b] & ~ringCompatMask[ring];
    }
    bool PhasesShareCompatible(int a, int b, int ring) const {
        return SharedPartners(a, b, ring) != 0;
    }

    int FindCompatibleForward(int phase, int ring) const {
        const auto found = std::ranges::find_if(
            rings[ring], [=, this](int own) { return Concurrent(own, phase); });
        return found == rings[ring].end() ? 0 : *found;
    }
    int FindCompatibleBackward(int phase, int ring) const {
        const auto found = std::find_if(rings[ring].rbegin(), rings[ring].rend(),
                                        [=, this](int own) { return Concurrent(own, phase); });
        return found == rings[ring].rend() ? 0 : *found;
    }

    // ---- force-offs: so far all with the clearance of the phase that the ring goes by ----

    void LayOutFromCoordinatedPhase(int ring) {
        const int key = coord.ringCoordPhase[ring], position = coord.ringCoordPosition[ring];
        const bool fromEndOfGreen = plan.loadedPatternFlags() & kOffsetAtEndOfGreen;
        keyClearance[ring] = coord.coordClearance = coord.phaseClearanceSecs[key - 1];
        int running = ForceOff(key) = fromEndOfGreen ? 0 : coord.phaseSplitGreen[key - 1];
        for (int at = position + 1; at < kPositions; ++at)
            if (const int phase = rings[ring][at])
                ForceOff(phase) = int16_t(running += Split(phase));

        const auto before = [this](int time, int phase) {
            return time - Split(phase) + (Split(phase) >= time ? cycle : 0);
        };
        running = before(fromEndOfGreen ? cycle : ForceOff(key), key);
        for (int at = position - 1; at >= 0; --at)
            if (const int phase = rings[ring][at])
                ForceOff(phase) = int16_t(running), running = before(running, phase);
    }

    // Behind the coordinated phase. In a ring whose phases all lie on one side it is where the
    // sequence ends.
    int NextBarrier(int ring) {
        const int key = coord.ringCoordPhase[ring];
        int barrier = ForceOff(key) + keyClearance[ring], sequenceEnd = barrier;
        for (int step = 1; step < kPositions; ++step) {
            const int at = coord.ringCoordPosition[ring] + step,
                      phase = rings[ring][at % kPositions];
            if (!phase) continue;
            if (!PhasesShareCompatible(phase, key, ring)) return barrier;
            barrier += Split(phase);
            if (at < kPositions) sequenceEnd = barrier;
        }
        return sequenceEnd;
    }

    // Only the first coordinated phase stands at local zero. With other splits or another order
    // before the barrier, that of a later ring begins or ends sooner or later.
    void MeetFirstRingAtItsBarriers() {
        const int first =
            int(std::ranges::find_if(coord.ringCoordPhase, std::identity()) - coord.ringCoordPhase);
        for (int ring = first + 1; ring < kRings; ++ring) {
            if (!coord.ringCoordPhase[ring] || RingsMutuallyCompatible(first, ring)) continue;
            const int ahead = NextBarrier(ring) - NextBarrier(first);
            for (const int phase : rings[ring])
                if (phase) ForceOff(phase) = Earlier(ForceOff(phase), ahead);
        }
    }

    void FindStandardReference(int ring) {
        for (int other = 0; other < kRings; ++other) {
            if (!coord.ringCoordPhase[other]) continue;
            int own = coord.ringCoordPosition[other];
            while (own >= 0 && !rings[ring][own]) --own;
            if (own < 0) return;
            for (int at = coord.ringCoordPosition[other]; at >= 0; --at) {
                if (!Concurrent(rings[ring][own], rings[other][at])) continue;
                coord.ringReferencePhase[ring] = uint8_t(rings[ring][std::min(at, own)]);
                coord.ringCoordPosition[ring] = uint8_t(at);
                return;
            }
        }
    }

    void AssignReferencePhases() {
        for (int ring = 0; ring < kRings; ++ring) {
            if (coord.ringCoordPhase[ring] ||
                std::ranges::none_of(rings[ring], [this](int phase) { return Enabled(phase); }))
                continue;
            int leader = 0;
            while (leader < kRings &&
                   (!coord.ringCoordPhase[leader] || RingsMutuallyCompatible(ring, leader)))
                ++leader;
            if (leader == kRings)
                leader = int(std::ranges::find(coord.ringAligned, kOn) - coord.ringAligned);
            if (leader < kRings) AlignRingToReference(ring, leader);
        }
    }

    // The ring's phase that times beside the leader's coordinated one.
    int PartnerOfCoordinatedPhase(int ring, int leader) const {
        const auto& led = rings[leader];
        int at = coord.ringCoordPosition[leader];
        const bool backward =
            at == kPositions - 1 || (at > 0 && PhasesShareCompatible(led[at], led[at - 1], leader));
        while (backward && at + 1 < kPositions &&
               PhasesShareCompatible(led[at], led[at + 1], leader))
            ++at;
        const int partner =
            backward ? FindCompatibleBackward(led[at], ring) : FindCompatibleForward(led[at], ring);
        return partner ? partner : coord.ringCoordPhase[leader];
    }

    void AlignRingToReference(int ring, int leader) {
        const int first = FindCompatibleForward(rings[ring][0], leader);
        if (!first) return;
        coord.ringReferencePhase[ring] =
            uint8_t(coord.ringCoordPhase[leader] ? PartnerOfCoordinatedPhase(ring, leader) : first);
        coord.ringAligned[ring] = kOn;
        keyClearance[ring] = keyClearance[leader];
        int previous = 0, previousPartner = 0;
        for (const int phase : rings[ring]) {
            if (!phase) continue;
            int partner = FindCompatibleForward(phase, leader);
            if (Concurrent(previous, partner)) partner = previousPartner;
            const bool afterBarrier = partner && partner != previousPartner;
            int begin = previous ? ForceOff(previous) : 0;
            if (afterBarrier) begin = ForceOff(partner) - Split(partner);
            ForceOff(phase) = Wrapped(begin + Split(phase));
            previous = phase, previousPartner = partner;
        }
    }

    void FollowRingBefore(int ring) {
        for (int back = 1; back < kRings; ++back) {
            const int leader = (ring + kRings - back) % kRings;
            if (!coord.ringCoordPhase[leader]) continue;
            coord.ringLagReference[ring] = coord.ringCoordPhase[leader];
            keyClearance[ring] = keyClearance[leader];
            int running = 0;
            for (int at = coord.ringCoordPosition[leader]; at < kPositions; ++at)
                if (rings[leader][at])
                    running = std::max<int>(running, ForceOff(rings[leader][at]));
            for (const int phase : rings[ring])
                if (phase) running = ForceOff(phase) = Wrapped(running + Split(phase));
            return;
        }
    }

    void LeaveEachPhaseItsOwnClearance() {
        for (int ring = 0; ring < kRings; ++ring)
            for (const int phase : rings[ring])
                if (phase)
                    ForceOff(phase) = Earlier(ForceOff(phase), coord.phaseClearanceSecs[phase - 1] -
                                                                   keyClearance[ring]);
    }

    // ---- yields ----

    void SetYields(int ring, int key) {
        const int end = groupEnd[ring], barrier = FirstForceOffAtBarrier(ring);
        for (const int phase : rings[ring]) {
            if (!phase || Yield(phase) != 0) continue;
            Yield(phase) = PhasesShareCompatible(phase, key, ring) ? ForceOff(end) : barrier;
            if (phase == key || FollowsReferencePhase(phase, ring))
                Yield(phase) = Wrapped(ForceOff(end) + KeyYieldShift());
            if (Yield(phase) == ForceOff(phase)) Yield(phase) = Wrapped(Yield(phase) + 1);
        }
        for (const int phase : rings[ring])
            if (phase && Yield(phase) == cycle) Yield(phase) = 0;
        if (cycle > 0 && plan.earlyYieldNow()) YieldEarly(ring, key, end);
    }

    // Before the barrier. If it came up first, the reference phase would have lost its turn.
    bool FollowsReferencePhase(int phase, int ring) const {
        const int reference = coord.ringReferencePhase[ring], place = PositionOf(phase, ring);
        return reference && place > PositionOf(reference, ring) &&
               place <= PositionOf(groupEnd[ring], ring);
    }

    // A ring may leave with the first, and must find its phases behind the barrier available.
    int16_t FirstForceOffAtBarrier(int ring) {
        const auto clearance = [this](int phase) { return coord.phaseClearanceSecs[phase - 1]; };
        const int own = groupEnd[ring];
        int longest = clearance(own);
        for (const int other : groupEnd)
            if (other && Concurrent(own, other)) longest = std::max<int>(longest, clearance(other));
        return Earlier(ForceOff(own), longest - clearance(own));
    }

    // The phases that follow the key phase before the barrier may begin when it ends. Answers the
    // last of them.
    int YieldWithinGroup(int ring, int key) {
        unsigned enabled = 0;
        for (int phase = 1; phase <= kPhases; ++phase) enabled |= Enabled(phase) ? BitOf(phase) : 0;
        int last = key;
        for (int at = PositionOf(key, ring) + 1; at < kPositions; ++at) {
            const int phase = rings[ring][at];
            if (!Enabled(phase)) continue;
            if (!(SharedPartners(phase, key, ring) & enabled)) break;
            if (key != coord.ringReferencePhase[ring])
                Yield(phase) = ForceOff(key) ? ForceOff(key) : int16_t(cycle);
            last = phase;
        }
        return last;
    }

    int KeyYieldShift() const {
        const uint8_t options = work.yieldOptionsNow();
        const int seconds = options & 0x0F;
        if (seconds == 0) return 10;
        return options & 0x80 ? -seconds : seconds;
    }

    void YieldEarly(int ring, int key, int end) {
        const int early = plan.earlyYieldNow();
        coord.earlyYieldStart[ring] = Yield(key);
        coord.earlyYieldEnd[ring] = Earlier(ForceOff(end), early);
        for (const int phase : rings[ring]) {
            const bool stays =
                !phase || (!coord.ringCoordPhase[ring] && phase == end && phase != key);
            if (!stays)
                Yield(phase) = Earlier(Yield(phase), phase == key ? std::min(early, 9) : early);
        }
    }

    void Finish() {
        for (int phase = 1; phase <= kPhases; ++phase)
            if (!Enabled(phase)) Yield(phase) = kNever;
        Copy(coord.phasePedYield, coord.phaseYield);
        Copy(coord.phaseForceOffCopy, coord.phaseForceOff);
        if (!plan.returnHoldNow()) Clear(coord.ringHold);
    }

    const Working& work;
    CoordState& coord;
    const PlanState& plan;
    const int cycle;
    std::array<int, kPositions> rings[kRings] = {}; // 0 where a position is empty
    int keyClearance[kRings] = {};
    int groupEnd[kRings] = {}; // the last phase before the barrier behind the ring's key phase
    unsigned phaseCompatMask[kPhases + 1] = {}; // by the phase's number
    unsigned ringPhaseMask[kRings] = {}, ringCompatMask[kRings] = {};
};

void NoteChangeOfPattern(Controller& c) {
    CoordState& coord = c.work.coord;
    if (std::exchange(coord.patternInEffectPrev, coord.patternInEffect) != coord.patternInEffect) {
        c.work.detectors.profileRestart = kOn;
        ClearCoordinatorOmits(coord);
        coord.patternChangeCount = 3;
        if (c.work.autoErrorResetNow()) Clear(c.db.skippedPhases), c.work.monitor.coordFailure = 0;
    }
    CountDown(coord.patternChangeCount);
}

} // namespace

bool CalculateForceOffs(Controller& c) {
    CoordState& coord = c.work.coord;
    if (coord.calcsSinceResync < 3) ++coord.calcsSinceResync;
    if (coord.calcsSinceResync == 3) coord.resyncSettled = kOn;
    coord.cyclePrev = std::exchange(coord.cycleNow, coord.cycleCandidate);
    coord.offsetNow = coord.offsetCandidate;
    coord.patternInEffect = c.work.plan.patternCommand;
    coord.coordCalcState = kPointsStand;
    if (coord.patternInEffect == 0 || coord.patternInEffect > kPatterns) return false;

    NoteChangeOfPattern(c);
    coord.localMax = coord.cycleNow - 1;
    if (!std::exchange(coord.cycleStartHold, 0) && !coord.coordStartPending)
        coord.localCount = coord.localStart = coord.localMax;
    ForceOffs(c.work).Calculate();
    coord.coordCalcState = kPermissivesDue;
    return true;
}

} // namespace caldrin

// The layout of a plan's phases in rings and barriers, and the point at which its offset is
// measured.
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"

namespace {

//            ring 1            ring 2                 all in ring 1
// barrier 1    1  2              5  6                   1  2  5  6
// barrier 2    3  4              7  8                   3  4  7  8   ...
int StandardPhase(bool singleRing, int barrier, int ring, int position) {
    constexpr int first[] = {1, 3, 9, 11};
    const int phase = first[barrier - 1];
    if (singleRing) {
        constexpr int steps[] = {0, 1, 4, 5};
        return ring == 1 ? phase + steps[position - 1] : 0;
    }
    return ring <= 2 && position <= 2 ? phase + 4 * (ring - 1) + position - 1 : 0;
}

int Partner(int position) {
    if (position == 0) return 0;
    return position % 2 == 1 ? position + 1 : position - 1;
}

using Ring = IndexedArray<int16_t, 1, 4>;

// Whether a pair of positions holds the standard's pair, in order or swapped.
bool HoldsPair(const Ring& ring, int position, int a, int b) {
    const int first = ring[position], second = ring[position + 1];
    return first < second ? first == a && second == b : first == b && second == a;
}

bool MatchesStandard(const IndexedArray<Ring, 1, 4>& barrierRings, bool singleRing, int barrier) {
    for (int r = 1; r <= 4; ++r)
        for (const int k : {1, 3})
            if (!HoldsPair(barrierRings[r], k, StandardPhase(singleRing, barrier, r, k),
                           StandardPhase(singleRing, barrier, r, k + 1)))
                return false;
    return true;
}

} // namespace

int LayOutRings(const BarRingPosPhases& table, RingPhases& phases, EmptyRings emptyRings) {
    int start = 0;
    for (int b = 1; b <= 4; ++b) {
        int end = start;
        IndexedArray<int, 1, 4> ringEnd;
        IndexedArray<int, 1, 4> last{};
        for (int r = 1; r <= 4; ++r) {
            ringEnd[r] = start;
            for (const int p : table[b][r]) {
                if (p == 0 || !phases[p].exists) continue;
                phases[p].start = ringEnd[r];
                phases[p].length = phases[p].split;
                ringEnd[r] = AddChk(ringEnd[r], phases[p].split);
                last[r] = p;
            }
            end = std::max(end, ringEnd[r]);
        }
        for (int r = 1; r <= 4; ++r) {
            const bool waits =
                emptyRings == EmptyRings::WaitAtBarrier ? last[r] != 0 : ringEnd[r] > start;
            if (waits) phases[last[r]].length += end - ringEnd[r];
        }
        start = end;
    }
    return start;
}

void TCTimePlan::setPhaseSeq(std::span<const bool> exceptions, bool automatic) {
    if (exceptions.size() < 3) ThrowRangeError("sequence of the barriers");
    sSequencePlan sequence;
    if (automatic) sequence += spAuto;
    if (exceptions[1]) sequence += sp1256;
    if (exceptions[2]) sequence += sp3478;
    SequencePlan = sequence.ToBits();

    for (int b = 1; b <= 4; ++b) {
        const bool single =
            b < static_cast<int>(exceptions.size()) && exceptions[static_cast<std::size_t>(b)];
        for (int r = 1; r <= 4; ++r) {
            Ring& ring = mTimePlaneBarRingPosPhases[b][r];
            for (const int k : {1, 3}) {
                const auto first = static_cast<int16_t>(StandardPhase(single, b, r, k));
                const auto second = static_cast<int16_t>(StandardPhase(single, b, r, k + 1));
                // A pair that users swapped stays swapped.
                const bool swapped = ring[k] == second && ring[k + 1] == first;
                if (swapped && (k == 1 || single)) continue;
                ring[k] = first;
                ring[k + 1] = second;
            }
        }
    }
}

void TCTimePlan::FindPhasePlaces() {
    mTimePlanRings.fill(0);
    mTimePlanBarriers.fill(0);
    mTimePlanPhasePosn.fill(0);
    for (int b = 1; b <= 4; ++b)
        for (int r = 1; r <= 4; ++r)
            for (int k = 1; k <= 4; ++k)
                if (const int phase = mTimePlaneBarRingPosPhases[b][r][k]) {
                    mTimePlanRings[phase] = r;
                    mTimePlanBarriers[phase] = b;
                    mTimePlanPhasePosn[phase] = k;
                }
}

void TCTimePlan::UpdRingBarrs() {
    FindPhasePlaces();

    bool freed = false;
    for (int p = 1; p <= kMaxPhaseId; ++p)
        if (mTimePlanPhases[p] && mTimePlanRings[p] == 0) {
            mTimePlanPhases[p].reset();
            freed = true;
        }
    if (freed) {
        PrunePedHoldPhases();
        for (const int id : NodeIds())
            if (TCNode* node = mTimePlanNet->NetNode(id); node && node->IsSignal())
                static_cast<TCSignal*>(node)->RemoveInactivePhases();
    }

    // Reference phases stand in one barrier, each in its own ring.
    const auto exists = [this](int phase) {
        return phase > 0 && mTimePlanPhases[phase] != nullptr;
    };
    int barrier = 0;
    for (int r = 1; r <= 4; ++r)
        if (exists(mRingsRefPhaseIds[r])) barrier = mTimePlanBarriers[mRingsRefPhaseIds[r]];
    bool confirmed = false;
    for (int r = 1; r <= 4; ++r) {
        const int phase = mRingsRefPhaseIds[r];
        if (!exists(phase)) continue;
        const int ownRing = mTimePlanRings[phase];
        if (mTimePlanBarriers[phase] != barrier) {
            mRingsRefPhaseIds[r] = 0;
        } else if (ownRing == r) {
            confirmed = true;
        } else {
            if (!exists(mRingsRefPhaseIds[ownRing]))
                mRingsRefPhaseIds[ownRing] = static_cast<int16_t>(phase);
            mRingsRefPhaseIds[r] = 0;
        }
    }
    if (confirmed) return;
    const int reference = mTimePlanNet->defRefPhase;
    const int both[] = {reference / 100, reference % 100};
    SetRefPhases(reference < 100 ? std::span(both + 1, 1) : std::span(both));
}

void TCTimePlan::SetRefPhases(std::span<const int> phases) {
    mRingsRefPhaseIds.fill(0);
    int barrier = 0;
    for (const int phase : phases) {
        if (phase < 1 || phase > kMaxPhaseId) continue;
        for (int b = 1; b <= 4; ++b)
            for (int r = 1; r <= 4; ++r)
                for (const int placed : mTimePlaneBarRingPosPhases[b][r])
                    if (placed == phase && (barrier == 0 || b == barrier)) {
                        mRingsRefPhaseIds[r] = static_cast<int16_t>(phase);
                        barrier = b;
                    }
    }
}

sSequencePlan TCTimePlan::ClassifyPhaseSequence(const BarRingPosPhases& table) {
    sSequencePlan sequence;
    bool standard = true;
    for (int b = 1; b <= 4; ++b) {
        if (MatchesStandard(table[b], true, b)) {
            if (b == 1) sequence += sp1256;
            if (b == 2) sequence += sp3478;
            if (b > 2) standard = false;
        } else if (!MatchesStandard(table[b], false, b)) {
            standard = false;
        }
    }
    sequence += standard ? spAuto : spNonStandard;
    return sequence;
}

int TCTimePlan::SwappedPositionPhaseId(int phase) const {
    if (phase < 1) return 0;
    const int barrier = mTimePlanBarriers[phase];
    if (barrier == 0) return 0;
    const int partner = mTimePlaneBarRingPosPhases[barrier][mTimePlanRings[phase]]
                                                  [Partner(mTimePlanPhasePosn[phase])];
    return partner > 0 && mTimePlanPhases[partner] ? partner : 0;
}

bool TCTimePlan::GetLagging(int phase) const {
    return IsEven(mTimePlanPhasePosn[phase]);
}

void TCTimePlan::SwapPhasePosition(int phase) {
    const int partner = SwappedPositionPhaseId(phase);
    if (partner == 0) return;
    saveForUndo();
    Ring& ring = mTimePlaneBarRingPosPhases[mTimePlanBarriers[phase]][mTimePlanRings[phase]];
    std::swap(ring[mTimePlanPhasePosn[phase]], ring[mTimePlanPhasePosn[partner]]);
    std::swap(mTimePlanPhasePosn[phase], mTimePlanPhasePosn[partner]);
    AddToTimePlanChanges(dirStartsCycle);
}

int TCTimePlan::GetFirstPhase() const {
    for (const auto& barrier : mTimePlaneBarRingPosPhases)
        for (const auto& ring : barrier)
            for (const int phase : ring)
                if (phase > 0 && mTimePlanPhases[phase]) return phase;
    return 0;
}

int TCTimePlan::GetFirstPhaseOffset() const {
    const int first = GetFirstPhase();
    return first > 0 ? mTimePlanPhases[first]->mPhaseOffset : 0;
}

int TCTimePlan::ClearanceFrom(eRefPos point, const TCPhase& phase) {
    if (point != refYellow && point != ref170) return 0;
    int clearance = phase.PhaseYelPlusRedTime();
    if (point == ref170 && phase.mIsPedestrianPhase && phase.mPhaseRecall != MIN_RECALL)
        clearance += phase.mFlashDontWalkTime;
    return clearance;
}

int TCTimePlan::GetReferenceClearance() const {
    const int reference = GetOffsetRefPhase();
    const TCPhase* phase = reference > 0 ? GetCPhaseObject(reference) : nullptr;
    return phase ? ClearanceFrom(RefPos, *phase) : 0;
}

int TCTimePlan::OffsetForEnd(int phase, int end) const {
    const int offset = end - GetReferenceClearance();
    const TCPhase* ending = phase > 0 ? GetCPhaseObject(phase) : nullptr;
    if (!ending) return offset;
    return offset + GetCPhaseObject(GetOffsetRefPhase())->GetExtendedSplitFinishTime() -
           ending->GetExtendedSplitFinishTime();
}

int TCTimePlan::GetOffsetRefPhase() const {
    const int first = GetFirstPhase();
    if (first == 0) return 0;
    const int from = GetCPhaseObject(first)->mPhaseOffset;
    int winner = first, best = -1;
    for (const int id : mRingsRefPhaseIds) {
        const TCPhase* phase = id > 0 ? GetCPhaseObject(id) : nullptr;
        if (!phase || phase->maxSplit == mTimePlanCycle) continue;
        int at = 0;
        bool wins = false;
        if (RefPos == refGreen) {
            at = ModCycle(phase->mPhaseOffset - from, mTimePlanCycle);
            wins = at > best;
        } else {
            at = RefPos == refFirstGreen ? ModCycle(phase->mPhaseOffset - from, mTimePlanCycle)
                                         : ModCycleNonZero(phase->GetExtendedSplitFinishTime() -
                                                               ClearanceFrom(RefPos, *phase) - from,
                                                           mTimePlanCycle);
            wins = best == -1 || at < best;
        }
        if (wins) {
            best = at;
            winner = id;
        }
    }
    return winner;
}

int TCTimePlan::GetTimePlanOffset() const {
    const int reference = GetOffsetRefPhase();
    const TCPhase* phase = reference > 0 ? GetCPhaseObject(reference) : nullptr;
    if (!phase || RefPos > ref170) return 0;
    if (RefPos == refGreen || RefPos == refFirstGreen) return phase->mPhaseOffset;
    return ModCycle(phase->GetExtendedSplitFinishTime() - ClearanceFrom(RefPos, *phase),
                    mTimePlanCycle);
}

eCoordinationMode TCTimePlan::GetCoordinationMode() const {
    if (mTimePlanControlType != PRETIMED_CONTROLLER_TYPE &&
        mTimePlanControlType != ACT_COORDINATED_CONTROLLER_TYPE)
        return cmNone;
    bool fixed = true, floating = true;
    for (int p = 1; p <= kMaxPhaseId; ++p)
        if (const TCPhase* phase = GetCPhaseObject(p)) {
            fixed = fixed && phase->mPhaseInhibitMax;
            floating = floating && (phase->mPhaseInhibitMax != 0) == IsRefPhase(p);
        }
    if (fixed) return cmFixed;
    return floating ? cmFloat : cmCustom;
}

void TCTimePlan::SetCoordinationMode(eCoordinationMode mode) {
    if (mode != cmFixed && mode != cmFloat) return;
    for (int p = 1; p <= kMaxPhaseId; ++p)
        if (TCPhase* phase = GetCPhaseObject(p))
            phase->mPhaseInhibitMax = mode == cmFixed || IsRefPhase(p);
}

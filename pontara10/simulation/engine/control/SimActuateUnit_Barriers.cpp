// The actuated controller: which phase comes next in a ring, and which barrier next for all.
#include "SimActuateUnit.h"

namespace quillon {

bool TActuatedController::MayBeServed(int phase, Windows windows) const {
    return windows == Windows::Ignored || InPermissiveWindow(phase) ||
           (windows == Windows::Approached &&
            InCycle(mWindows[phase].from - mControllerCycleTime) <= LongestClearance());
}

// ---- within a barrier ----

int TActuatedController::FirstPhaseInRing(int ring) const {
    const Ring& sequence = mPhaseSeq[mCurrentBarrier][ring];
    // Such a phase costs nobody time. Idle now, it would not come up before the next cycle.
    if (HasOnePhaseBesideReference(ring)) return sequence.front();
    int dualEntry = 0;
    for (const int id : sequence) {
        if (mActPhases[id].IsPhaseCalling()) return id;
        if (mActPhases[id].dualEntry) dualEntry = id;
    }
    return dualEntry;
}

// The phases behind a ring's active one in its barrier; a partner that is to lag has had its turn.
template <typename Found>
int TActuatedController::FindLaterPhase(int ring, Windows windows, Found found) const {
    if (mActivePhase[ring] == 0 || mCurrentBarrier == 0) return 0;
    // A coordinated phase keeps to its windows whatever the other rings show. But one that is alone
    // and gaps out leaves for the barrier at any time, so it leaves for those behind it as well.
    const bool mayLeave = referenceIsAlone && Active(ring)->mRecallType == COORD_MIN_RECALL;
    if (KeepsTheCycle() && Active(ring)->IsCoordinated() && !mayLeave &&
        windows == Windows::Ignored)
        windows = Windows::Kept;
    const Ring& sequence = mPhaseSeq[mCurrentBarrier][ring];
    const int partner =
        reserviceLeading != 0 ? Plan().SwappedPositionPhaseId(mActivePhase[ring]) : 0;
    for (auto id = std::ranges::find(sequence, mActivePhase[ring]);
         id != sequence.end() && ++id != sequence.end();) {
        const bool hadItsTurn = *id == partner && (reserviceLeading & PhaseBit(partner));
        if (!hadItsTurn && MayBeServed(*id, windows) && found(*id)) return *id;
    }
    return 0;
}

int TActuatedController::PartnerToReserve(int ring) const {
    const int active = mActivePhase[ring];
    const int partner = active > 0 && (reserviceLeading & PhaseBit(active))
                            ? Plan().SwappedPositionPhaseId(active)
                            : 0;
    return partner > 0 && (mActPhases[partner].IsPhaseCalling() || mNextPhase[ring] == partner)
               ? partner
               : 0;
}

// Once a ring is promised a phase beyond the barrier, neither a late call nor a reference phase's
// new round may keep the others on this side: both would be green.
bool TActuatedController::IsBoundToCross() const {
    return mNextBarrier > 0 && mNextBarrier != mCurrentBarrier &&
           std::ranges::any_of(mNextPhase, [this](int next) {
               return next > 0 && Plan().mTimePlanBarriers[next] == mNextBarrier;
           });
}

int TActuatedController::NextPhaseInRing(int ring, Windows windows) const {
    if (IsBoundToCross()) return 0;
    if (const int partner = PartnerToReserve(ring)) return partner;
    return FindLaterPhase(ring, windows, [this](int id) {
        return mActPhases[id].IsPhaseCalling() && !mActPhases[id].Has(dpSkipLag);
    });
}

// The ring's green is done: those up to the next that have no call now have missed their turn in
// this barrier.
void TActuatedController::PassOnTo(int ring, int next, Windows windows) {
    if (PartnerToReserve(ring) != 0) {
        reserviceLeading &= ~PhaseBit(mActivePhase[ring]);
        return;
    }
    FindLaterPhase(ring, windows, [&](int id) {
        if (!mActPhases[id].IsPhaseCalling()) mActPhases[id].Add(dpSkipLag);
        return id == next;
    });
}

// ---- to the next barrier ----

int TActuatedController::NextBarrier(Windows windows) const {
    for (int ring = 1; ring <= maxRing; ++ring)
        if (mNextPhase[ring] > 0 || NextPhaseInRing(ring, windows) > 0)
            return mNextBarrier > 0 ? mNextBarrier : kStayInBarrier;
    for (int barrier = mCurrentBarrier + 1; barrier <= maxBarr; ++barrier)
        for (const Ring& sequence : mPhaseSeq[barrier])
            for (const int id : sequence)
                if (mActPhases[id].IsPhaseCalling() && MayBeServed(id, windows)) return barrier;
    return BarrierOfNextCycle(windows);
}

// Round again, up to the current barrier. Behind a ring's active phase only those count that were
// passed over.
int TActuatedController::BarrierOfNextCycle(Windows windows) const {
    bool greenCalls = false;
    for (int barrier = 1; barrier <= mCurrentBarrier; ++barrier)
        for (int ring = 1; ring <= maxRing; ++ring) {
            bool behindActive = false;
            for (const int id : mPhaseSeq[barrier][ring]) {
                const TActPhase& phase = mActPhases[id];
                const bool calls = phase.IsPhaseCalling();
                if (id == mActivePhase[ring]) {
                    if (calls && !phase.IsGreen()) return barrier;
                    behindActive = true;
                    greenCalls = greenCalls || calls;
                } else if (calls && MayBeServed(id, windows) &&
                           (!behindActive || phase.Has(dpSkipLag))) {
                    return barrier;
                }
            }
        }
    return greenCalls ? kStayGreen : kToRest;
}

int TActuatedController::LongestClearance() const {
    int longest = 0;
    for (int ring = 1; ring <= maxRing; ++ring)
        if (const TActPhase* phase = Active(ring))
            longest = std::max(longest, phase->ClearanceTime());
    return longest;
}

// Nothing until every ring is within the longest clearance of its end. A phase behind the
// coordinated one may be served only as that ends, but the barrier lies behind it all the time.
std::optional<int> TActuatedController::TimeToBarrier(Windows windows) const {
    int clearance = windows == Windows::Kept ? windowClearance : 0, remaining = 0;
    for (int ring = 1; ring <= maxRing; ++ring) {
        const TActPhase* phase = Active(ring);
        if (!phase) continue;
        const bool yieldsLate = KeepsTheCycle() && phase->IsCoordinated();
        if (NextPhaseInRing(ring, yieldsLate ? Windows::Approached : windows) > 0) return {};
        if (phase->IsGreen() && mNextBarrier == mCurrentBarrier &&
            mNextPhase[ring] == phase->nemaPhase)
            continue; // it stays
        clearance = std::max(clearance, phase->ClearanceTime());
        remaining = std::max(remaining, phase->RemainingTime());
    }
    return remaining <= clearance ? std::optional(remaining) : std::nullopt;
}

// A phase is promised ahead of the barrier only where a movement is to stay green across it.
void TActuatedController::PresetNextBarrierPhases() {
    for (int ring = 1; ring <= maxRing; ++ring) {
        if (mNextPhase[ring] != 0) continue;
        mNextPhase[ring] = kNoPhase;
        if (Active(ring) && !Active(ring)->IsGreen()) continue;
        const Ring& sequence = mPhaseSeq[mNextBarrier][ring];
        auto first = std::ranges::find_if(
            sequence, [this](int id) { return mActPhases[id].IsPhaseCalling(); });
        if (first == sequence.end())
            first =
                std::ranges::find_if(sequence, [this](int id) { return mActPhases[id].dualEntry; });
        if (first != sequence.end() &&
            (mNextBarrier == mCurrentBarrier || OverlapsActivePhase(*first)))
            mNextPhase[ring] = *first;
    }
}

bool TActuatedController::OverlapsActivePhase(int phase) const {
    return std::ranges::any_of(mActivePhase, [&](int active) {
        return active > 0 && (overlapArray[phase] & PhaseBit(active));
    });
}

} // namespace quillon

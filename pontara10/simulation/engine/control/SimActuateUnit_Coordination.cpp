// The actuated controller: permissive windows, and the way to the offset of a new timing.
#include "SimActuateUnit.h"
#include "SimSchedulerUnit.h"

namespace quillon {

// ---- keeping the cycle ----

void TActuatedController::FindCycleStart() {
    cycleStart = -1;
    if (!bCoordinated) return;
    const int first = Plan().GetFirstPhaseOffset();
    int earliest = mSignalControllerCycle;
    for (const TActPhase* phase : mPlanPhases)
        if (phase->IsCoordinated()) earliest = std::min(earliest, InCycle(phase->offset10 - first));
    cycleStart = InCycle(first + earliest);
}

// Whether nobody is served outside his window. A phase that is alone beside the reference phases
// ends none of them before its time; whom it keeps waiting beyond that needs no window.
bool TActuatedController::AllRingsInCoordPhase() const {
    bool green = false, accompanied = false, ends = false;
    for (int ring = 1; ring <= maxRing; ++ring) {
        const TActPhase* phase = Active(ring);
        if (!phase) continue;
        if (phase->IsCoordinated()) {
            green = phase->IsGreen();
            ends = ends || phase->Has(dpYield);
        } else if (HasOnePhaseBesideReference(ring)) {
            accompanied = true;
        } else {
            return false;
        }
    }
    return green && !(accompanied && ends);
}

// A coordinated green that ends late takes those behind it along, though their window has closed.
bool TActuatedController::HasClosedBehindLateGreen(int phase) const {
    return std::ranges::any_of(mActivePhase, [&](int id) {
        if (id == 0 || !mActPhases[id].IsCoordinated()) return false;
        const TActPhase& green = mActPhases[id];
        return green.IsGreen() && green.endsLate &&
               InCycle(mControllerCycleTime - mWindows[phase].to) <
                   std::max(green.WalkTime10 + green.DontWalkTime10, green.minGreen10);
    });
}

// When the coordinated phases may give way to each phase, by the clock at which their yellow would
// begin.
void TActuatedController::SetPermissiveWindows() {
    const TCTimePlan& plan = Plan();
    IndexedArray<int, 1, 4> barrierStart{{-1, -1, -1, -1}};
    for (int barrier = 1; barrier <= maxBarr; ++barrier)
        for (const Ring& sequence : mPhaseSeq[barrier])
            if (!sequence.empty() && barrierStart[barrier] < 0)
                barrierStart[barrier] = mActPhases[sequence.front()].offset10;
    int following = barrCoord % maxBarr + 1;
    for (int tried = 1; tried < maxBarr && barrierStart[following] < 0; ++tried)
        following = following % maxBarr + 1;

    // Each ring may yield from the end of its reference phase, or of that one's minimum; all of
    // them from the last of these.
    std::optional<int> yield;
    windowClearance = 0;
    uint32_t lagging = 0; // phases behind a reference phase in its ring and barrier
    for (int ring = 1; ring <= maxRing && barrCoord > 0; ++ring) {
        const Ring& sequence = mPhaseSeq[barrCoord][ring];
        const auto found =
            std::ranges::find_if(sequence, [&](int id) { return plan.IsRefPhase(id); });
        if (found == sequence.end()) continue;
        const TActPhase& reference = mActPhases[*found];
        const int own = reference.ClearanceTime(), end = InCycle(reference.forceOff10 + own);
        const bool early = reference.mRecallType == COORD_MIN_RECALL && plan.YieldPoint != ypLate;
        const int ringYield =
            early ? InCycle(reference.offset10 + reference.minGreen10 + own) : end;
        const auto place = [this](int clock) {
            return ModCycleNonZero(clock - cycleStart, mSignalControllerCycle);
        };
        if (!yield || place(ringYield) > place(*yield)) yield = ringYield;
        windowClearance = std::max(windowClearance, own);
        for (const int id : std::span(found + 1, sequence.end())) {
            mWindows[id] = {ringYield - own, end - own, ringYield - own};
            lagging |= PhaseBit(id);
        }
    }

    const int earliest = yield.value_or(barrierStart[following]);
    for (const TActPhase* phase : mPlanPhases) {
        const int id = phase->nemaPhase, ownStart = barrierStart[plan.mTimePlanBarriers[id]];
        const int from = plan.YieldPoint == ypLate ? ownStart : earliest;
        const int to = plan.YieldPoint == ypSingle ? barrierStart[following] : ownStart;
        if (lagging & PhaseBit(id)) continue;
        mWindows[id] = {from - windowClearance, to - windowClearance, earliest - windowClearance};
        // It is green beyond the yield point, and comes up anew only behind the barrier.
        const int endsAfter = InCycle(phase->forceOff10 - mWindows[id].earliest);
        if (plan.mTimePlanBarriers[id] == barrCoord &&
            endsAfter <= InCycle(barrierStart[following] - mWindows[id].earliest))
            mWindows[id].earliest = barrierStart[following];
    }
}

// ---- a new timing ----

void TActuatedController::ChangeTimePlan() {
    KeepLeadingPhasesServed();
    SetStaticInfo();
    mControllerCycleTime = InCycle(sim.gScheduler.NetworkTime());
    StartTransition();
}

// Where a running or promised phase changes from lead to lag, its partner would lose its turn in
// this cycle.
void TActuatedController::KeepLeadingPhasesServed() {
    const auto partnerThatNowLeads = [this](int phase) {
        const bool nowLags = phase > 0 && Plan().GetLagging(phase) && !mActPhases[phase].bLagging;
        return nowLags ? Plan().SwappedPositionPhaseId(phase) : 0;
    };
    reserviceLeading = 0;
    for (int ring = 1; ring <= maxRing; ++ring) {
        if (const int partner = partnerThatNowLeads(mActivePhase[ring])) {
            if (mNextPhase[ring] == 0 && mActPhases[partner].IsPhaseCalling())
                mNextPhase[ring] = partner;
            if (mNextPhase[ring] == partner) reserviceLeading |= PhaseBit(mActivePhase[ring]);
        }
        if (const int partner = partnerThatNowLeads(mNextPhase[ring]);
            partner > 0 && mActPhases[partner].IsPhaseCalling())
            reserviceLeading |= PhaseBit(mNextPhase[ring]);
    }
}

// In a new round nobody has had its turn.
void TActuatedController::EndReserviceBehind(int ring) {
    for (const TActPhase* phase : mPlanPhases)
        if (const int id = phase->nemaPhase;
            Plan().mTimePlanRings[id] == ring && id != mActivePhase[ring])
            reserviceLeading &= ~PhaseBit(id);
}

// How far the phases are ahead of the clock.
int TActuatedController::OffsetError() const {
    for (int ring = 1; ring <= maxRing; ++ring)
        if (const TActPhase* phase = Active(ring))
            return InCycle(phase->GetCurrentClock() - mControllerCycleTime);
    return 0;
}

// Answers the cycle that these splits make.
int TActuatedController::SetTransitionSplits(bool shorten) {
    for (TActPhase* phase : mPlanPhases) {
        const int planned = Plan().GetCPhaseObject(phase->nemaPhase)->GetGreen();
        const int crossing = phase->WalkTime10 + phase->DontWalkTime10;
        int green =
            shorten ? std::max(Round(planned * 0.83), phase->minGreen10) : Round(planned * 1.17);
        if (shorten && green < crossing && crossing <= planned) green = crossing;
        phase->maxSplit10 = phase->ClearanceTime() + green;
    }
    int cycle = 0;
    for (const auto& barrier : mPhaseSeq) {
        int longest = 0;
        for (const Ring& sequence : barrier) {
            int length = 0;
            for (const int id : sequence) length += mActPhases[id].maxSplit10;
            longest = std::max(longest, length);
        }
        cycle += longest;
    }
    return cycle;
}

void TActuatedController::StartTransition() {
    bTransitioning = bCoordinated;
    if (!bTransitioning) return;
    bTransShort = false;
    CheckTransitionEnd();
    if (!bTransitioning) return;
    bTransShort = OffsetError() > mSignalControllerCycle / 2 &&
                  SetTransitionSplits(true) <= 0.9 * mSignalControllerCycle;
    if (!bTransShort) SetTransitionSplits(false);
}

// What is left of the error the coordinated phases absorb by waiting for their force-off point.
void TActuatedController::CheckTransitionEnd() {
    const double inBarrier = bTransShort ? 0.5 : 0.3, elsewhere = bTransShort ? 0.3 : 0.2;
    const double share = mCurrentBarrier == barrCoord ? inBarrier : elsewhere;
    if (OffsetError() < share * mSignalControllerCycle) EndTransition();
}

void TActuatedController::EndTransition() {
    bTransitioning = false;
    bInCycle = false; // what is left until the clock begins one is no cycle without the others
    for (TActPhase* phase : mPlanPhases)
        phase->maxSplit10 = Plan().GetCPhaseObject(phase->nemaPhase)->maxSplit;
}

} // namespace quillon

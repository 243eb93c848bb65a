// The actuated controller: its settings, and its tick.
#include "SimActuateUnit.h"
#include "SimSchedulerUnit.h"

namespace quillon {

TActuatedController::TActuatedController(SimContext& context, const TCNode& node)
    : TSignalController(context, node) {
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        mActPhases[id].controller = this;
        mActPhases[id].nemaPhase = id;
    }
    SetStaticInfo();
}

// ---- settings ----

void TActuatedController::SetStaticInfo() {
    const TCTimePlan& plan = Plan();
    bCoordinated = plan.mTimePlanControlType == ACT_COORDINATED_CONTROLLER_TYPE;
    mSignalControllerCycle = plan.mTimePlanCycle;
    mControllerCycleTime = 0;

    maxBarr = maxRing = 1;
    for (int barrier = 1; barrier <= 4; ++barrier)
        for (int ring = 1; ring <= kRings; ++ring) {
            Ring& sequence = mPhaseSeq[barrier][ring];
            sequence.clear();
            for (const int id : plan.mTimePlaneBarRingPosPhases[barrier][ring])
                if (HasPhase(id) && plan.mTimePlanRings[id] == ring) sequence.push_back(id);
            if (sequence.empty()) continue;
            maxBarr = barrier;
            maxRing = std::max(maxRing, ring);
        }

    mPlanPhases.clear();
    for (TActPhase& phase : mActPhases) {
        phase.mActPhaseIsActive = HasPhase(phase.nemaPhase);
        if (!phase.mActPhaseIsActive) continue;
        mPlanPhases.push_back(&phase);
        TakeSettings(phase, *plan.GetCPhaseObject(phase.nemaPhase));
        if (bCoordinated && plan.IsRefPhase(phase.nemaPhase))
            barrCoord = plan.mTimePlanBarriers[phase.nemaPhase];
    }
    referenceIsAlone =
        std::ranges::count_if(plan.mRingsRefPhaseIds, [this](int id) { return HasPhase(id); }) == 1;
    FindCycleStart();
    if (bCoordinated) SetPermissiveWindows();
}

void TActuatedController::TakeSettings(TActPhase& phase, const TCPhase& stored) {
    phase.mRecallType = static_cast<SIM_RecallTypeEnum>(
        std::min<int>(Plan().GetRecall(phase.nemaPhase), VERIED_RECALL));
    phase.bLagging = Plan().GetLagging(phase.nemaPhase);
    phase.dualEntry = stored.mPhaseDualEntry;
    // A late reference phase that floated would miss its yield point in every cycle.
    phase.inhibitMax = stored.mPhaseInhibitMax || phase.IsCoordinated();
    phase.offset10 = stored.mPhaseOffset;
    phase.forceOff10 = InCycle(stored.mPhaseOffset + Limited(stored.mExtendedSplit) -
                               stored.PhaseYelPlusRedTime());
    phase.minGreen10 = stored.mPhaseMinGreen;
    phase.maxSplit10 = stored.maxSplit;
    phase.yellow10 = stored.mPhaseYellowTime;
    phase.allred10 = stored.mPhaseAllRedtime;
    phase.maxGap10 = stored.mVehicleExtension10;
    phase.minGap10 = stored.mMinimumGap10;
    phase.TimeBefore10 = stored.mTimeBeforeReduce;
    phase.TimeTo10 = stored.mTimeToReduce;
    phase.bPedPhase = stored.mIsPedestrianPhase;
    phase.WalkTime10 = stored.mWalkTime;
    phase.DontWalkTime10 = stored.mFlashDontWalkTime;
}

void TActuatedController::SetOverlap(int phase, int otherPhase) {
    if (!Runs(phase) || !Runs(otherPhase)) return;
    overlapArray[phase] |= PhaseBit(otherPhase);
    overlapArray[otherPhase] |= PhaseBit(phase);
}

// ---- jumps in time ----

// As if the plan ran as fixed time. Nothing stays of the time before, so that a run can be
// repeated.
void TActuatedController::SetControllerTime(int32_t time) {
    mControllerCycleTime = InCycle(time);
    mActivePhase = mNextPhase = {};
    mCurrentBarrier = 0;
    mNextBarrier = kToRest;
    reserviceLeading = 0;
    for (TActPhase* phase : mPlanPhases) {
        phase->ClearDynInfo();
        const int split = Limited(Plan().GetCPhaseObject(phase->nemaPhase)->mExtendedSplit);
        if (const int elapsed = InCycle(mControllerCycleTime - phase->offset10); elapsed < split)
            PutIntoSplit(*phase, elapsed, split);
    }
}

void TActuatedController::PutIntoSplit(TActPhase& phase, int elapsed, int split) {
    const TCTimePlan& plan = Plan();
    const int ring = plan.mTimePlanRings[phase.nemaPhase];
    if (TActPhase* former = Active(ring)) former->ClearDynInfo(); // of splits that overlap
    mActivePhase[ring] = phase.nemaPhase;
    mCurrentBarrier = plan.mTimePlanBarriers[phase.nemaPhase];

    const int yellowFrom = split - phase.ClearanceTime(), redFrom = split - phase.allred10;
    const auto [shown, since] = AtMomentOfSplit(elapsed, yellowFrom, redFrom);
    phase.Show(shown);
    TDynamicPhase& timers = phase.dynamicInfo;
    timers.nGreenTime10 = Limited(elapsed - since);
    timers.nMaxTimer10 = timers.nPedTimer10 = timers.nGreenTime10;
    timers.GapTimer10 = Limited(phase.maxGap10);
    if (phase.IsGreen()) return;

    for (const TActPhase* next : mPlanPhases) {
        if (plan.mTimePlanRings[next->nemaPhase] != ring ||
            next->offset10 != InCycle(phase.offset10 + split))
            continue;
        const int barrier = plan.mTimePlanBarriers[next->nemaPhase];
        mNextPhase[ring] = next->nemaPhase;
        mNextBarrier = barrier == mCurrentBarrier ? kStayInBarrier : barrier;
    }
}

// ---- intervals ----

void TActuatedController::BeginInterval(bool bClear) {
    const TScheduler& run = sim.gScheduler;
    if (bTransitioning) EndTransition();
    if (run.bTimeData && bClear) {
        SetStaticInfo();
        SetControllerTime(run.NetworkTime());
    } else if (run.bTimeData && Plan().NextTimePlanChanged()) {
        ChangeTimePlan();
    }
    if (bClear) stats.Clear();
    if (!run.bRecording) return;

    stats.BeginIntervalStats(run.mCurSimulationInterval);
    bInCycle = false;
    timeDwell = 0;
    recordPhases = {}; // a green that is running is not measured
    for (const TActPhase* phase : mPlanPhases)
        Counted().SetPhaseSettings(phase->nemaPhase,
                                   Plan().GetCPhaseObject(phase->nemaPhase)->GetGreen(),
                                   phase->mRecallType, phase->minGreen10);
}

void TActuatedController::EndInterval() {
    const TScheduler& run = sim.gScheduler;
    if (run.bRecording)
        stats.EndIntervalStats(run.mCurSimulationInterval,
                               run.mCurSimulationInterval == run.nSeedIntvls());
}

// ---- the tick ----

void TActuatedController::IncrementControllerTime() {
    mControllerCycleTime = InCycle(mControllerCycleTime + 1);
    UpdateControlDetectors();
    const bool allReady = TimeRings();
    if (allReady && mNextBarrier > 0) CrossBarrier();
    if (allReady && mNextBarrier == kToRest) {
        mCurrentBarrier = 0;
        mNextBarrier = kStayInBarrier;
        mNextPhase = {};
    }
    for (int ring = 1; ring <= maxRing && KeepsTheCycle() && !IsBoundToCross(); ++ring)
        if (TActPhase* phase = Active(ring);
            phase && phase->IsCoordinated() && phase->offset10 == mControllerCycleTime) {
            phase->ResetCounters();
            for (TActPhase* other : mPlanPhases)
                if (Plan().mTimePlanRings[other->nemaPhase] == ring) other->ResetSkipLag();
            EndReserviceBehind(ring);
        }
    TerminatePhases();

    bool dwells = true;
    for (int ring = 1; ring <= maxRing; ++ring)
        dwells = dwells && (mRingIsReady[ring] || !Active(ring));
    timeDwell += dwells;
    if (KeepsTheCycle() && mControllerCycleTime == cycleStart) RecordCycleEnd(0);
}

// Since it might first have come up in this cycle.
bool TActuatedController::HasPassedForceOff(const TActPhase& phase) const {
    return KeepsTheCycle() && !phase.IsCoordinated() &&
           InCycle(mControllerCycleTime - phase.forceOff10) <
               InCycle(mControllerCycleTime - mWindows[phase.nemaPhase].earliest);
}

// True when no ring keeps the others from crossing a barrier.
bool TActuatedController::TimeRings() {
    bool allReady = true;
    for (int ring = 1; ring <= maxRing; ++ring) {
        TActPhase* phase = Active(ring);
        mRingIsReady[ring] =
            phase && phase->IncrementActPhase(mNextBarrier, recordPhases[phase->nemaPhase].code);
        if (phase && phase->Indication() == INDICATION_BLANK_RED) mActivePhase[ring] = 0;

        if (Active(ring) && !mRingIsReady[ring]) {
            allReady = allReady && mNextPhase[ring] == mActivePhase[ring];
        } else if (mNextPhase[ring] > 0 && mNextBarrier == kStayInBarrier) {
            StartRingPhase(ring, mNextPhase[ring]);
        }
    }
    return allReady;
}

void TActuatedController::CrossBarrier() {
    const bool newCycle = mCurrentBarrier >= mNextBarrier || mCurrentBarrier == 0;
    if (newCycle && !KeepsTheCycle()) RecordCycleEnd(timeDwell);
    mCurrentBarrier = mNextBarrier;
    for (TActPhase* phase : mPlanPhases) phase->ResetSkipLag();
    for (int ring = 1; ring <= maxRing; ++ring) {
        StartRingPhase(ring, mNextPhase[ring] > 0 ? mNextPhase[ring] : FirstPhaseInRing(ring));
        EndReserviceBehind(ring);
    }
    if (bTransitioning) CheckTransitionEnd();
    mNextBarrier = kStayInBarrier;
}

void TActuatedController::StartRingPhase(int ring, int phase) {
    mNextPhase[ring] = 0;
    mRingIsReady[ring] = false;
    if (phase == mActivePhase[ring] && ShowsGreen(phase)) return;
    if (TActPhase* former = Active(ring)) former->Show(INDICATION_BLANK_RED);
    mActivePhase[ring] = phase;
    if (phase == 0) return;
    mActPhases[phase].StartActPhase();
    if (sim.gScheduler.bRecording)
        recordPhases[phase] = {.started = true, .startTime = sim.gScheduler.NetworkTime()};
}

// Greens that are done give way to the next phase of their ring; the last ones of a barrier end so
// that their clearances run out together.
void TActuatedController::TerminatePhases() {
    const Windows windows =
        KeepsTheCycle() && AllRingsInCoordPhase() ? Windows::Kept : Windows::Ignored;
    const auto doneGreen = [this](int ring) {
        TActPhase* phase = Active(ring);
        return phase && phase->IsGreen() && phase->Has(dpDone) ? phase : nullptr;
    };
    for (int ring = 1; ring <= maxRing; ++ring) {
        TActPhase* phase = doneGreen(ring);
        if (!phase) continue;
        const int next = NextPhaseInRing(ring, windows);
        PassOnTo(ring, next, windows);
        if (next == 0) continue;
        mNextPhase[ring] = next;
        mNextBarrier = kStayInBarrier;
        EndGreen(*phase);
    }

    if (mNextBarrier <= 0 || !TimeToBarrier(windows)) mNextBarrier = NextBarrier(windows);
    if (mNextBarrier == kToRest || mNextBarrier == kStayGreen) // no new round is to come
        for (int ring = 1; ring <= maxRing; ++ring) EndReserviceBehind(ring);
    const std::optional<int> time = mNextBarrier >= 0 ? TimeToBarrier(windows) : std::nullopt;
    if (!time) return;
    if (mNextBarrier != kToRest) PresetNextBarrierPhases();
    for (int ring = 1; ring <= maxRing; ++ring)
        if (TActPhase* phase = doneGreen(ring);
            phase && phase->ClearanceTime() >= *time && mNextPhase[ring] != phase->nemaPhase)
            EndGreen(*phase);
}

void TActuatedController::EndGreen(TActPhase& phase) {
    RecordPhaseEnd(phase);
    phase.TerminateActPhase();
}

// ---- statistics ----

SIM_ActStatisticsIntvl& TActuatedController::Counted() {
    return stats.Record(sim.gScheduler.mCurSimulationInterval);
}

void TActuatedController::RecordPhaseEnd(const TActPhase& phase) {
    if (!sim.gScheduler.bRecording) return;
    Counted().FlagServed(phase.nemaPhase);
    Green& green = recordPhases[phase.nemaPhase];
    if (!green.started) return;
    const int length = sim.gScheduler.NetworkTime() - green.startTime;
    if (phase.IsCoordinated()) green.code += tcMax;
    if (length == phase.minGreen10) green.code += tcMin;
    Counted().AddTermination(phase.nemaPhase, length, green.code);
}

// It serves the next cycle anew. A green that only reaches into the next cycle counts where it
// ends.
bool TActuatedController::RestsThroughCycle(const TActPhase& phase) {
    const int id = phase.nemaPhase;
    const bool hasJustBegun = phase.dynamicInfo.nGreenTime10 == 0,
               beganUncounted = !bInCycle && recordPhases[id].started;
    return phase.IsGreen() && !hasJustBegun && !beganUncounted &&
           (phase.IsCoordinated() || !KeepsTheCycle()) && !Counted().phaseStats[id].served;
}

void TActuatedController::RecordCycleEnd(int dwell) {
    if (!sim.gScheduler.bRecording) return;
    const int32_t now = sim.gScheduler.NetworkTime();
    for (int ring = 1; ring <= maxRing; ++ring)
        if (const TActPhase* phase = Active(ring); phase && RestsThroughCycle(*phase)) {
            RecordPhaseEnd(*phase);
            recordPhases[phase->nemaPhase] = {.started = true, .startTime = now};
        }
    Counted().AddCycle(bInCycle ? now - timeCStart : -1, dwell);
    bInCycle = true;
    timeCStart = now;
    timeDwell = 0;
}

} // namespace quillon

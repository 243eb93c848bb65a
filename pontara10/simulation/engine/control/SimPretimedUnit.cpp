#include "SimPretimedUnit.h"
#include "SimSchedulerUnit.h"

namespace quillon {

TPretimedController::TPretimedController(SimContext& context, const TCNode& node)
    : TSignalController(context, node) {
    LoadPlanTiming();
}

void TPretimedController::LoadPlanTiming() {
    const TCTimePlan& plan = Plan();
    mSignalControllerCycle = plan.mTimePlanCycle;
    mPhases.clear();
    mPhaseSplits.fill(0);
    for (int id = 1; id <= kMaxPhaseId && mSignalControllerCycle > 0; ++id) {
        if (!HasPhase(id)) continue;
        const TCPhase& phase = *plan.GetCPhaseObject(id);
        mPhaseSplits[id] = Limited(phase.mExtendedSplit);
        mPhaseOffsets[id] = phase.mPhaseOffset;
        if (mPhaseSplits[id] > 0)
            mPhases.push_back(
                {id, plan.mTimePlanRings[id], phase.PhaseYelPlusRedTime(), phase.mPhaseAllRedtime});
    }
    const int first = plan.GetFirstPhaseOffset();
    int latest = 0;
    for (const int id : plan.mRingsRefPhaseIds)
        if (HasPhase(id)) latest = std::max(latest, InCycle(mPhaseOffsets[id] - first));
    mMaxRefPhaseOffset = InCycle(first + latest);
}

// ---- time ----

void TPretimedController::ComputeIndications(int clock) {
    mActivePhase = mNextPhase = {};
    for (const Phase& phase : mPhases) {
        const int start = mPhaseOffsets[phase.id], split = mPhaseSplits[phase.id],
                  elapsed = InCycle(clock - start);
        if (elapsed >= split) continue;
        const int ring = phase.ring, yellowFrom = split - phase.clearance,
                  redFrom = split - phase.allRed;
        mActivePhase[ring] = phase.id;
        mPhaseForceOffTime[ring] = InCycle(start + yellowFrom);
        mPhaseMaxGreenLength[ring] = yellowFrom;
        if (elapsed >= yellowFrom) SetNextPhasesAt(InCycle(start + split));

        const auto [shown, since] = AtMomentOfSplit(elapsed, yellowFrom, redFrom);
        mPretimedSignalInd[ring] = shown;
        mPretimedPhasesDuration[ring] = InCycle(elapsed - since);
    }
}

void TPretimedController::SetNextPhasesAt(int clock) {
    for (const Phase& phase : mPhases)
        if (mPhaseOffsets[phase.id] == clock) mNextPhase[phase.ring] = phase.id;
}

void TPretimedController::SetControllerTime(int32_t time) {
    LoadPlanTiming();
    mControllerCycleTime = InCycle(time);
    ComputeIndications(mControllerCycleTime);
}

void TPretimedController::BeginInterval(bool bClear) {
    mTransitionState = TS_NONE;
    if (bClear) {
        LoadPlanTiming();
        mControllerCycleTime = InCycle(sim.gScheduler.NetworkTime());
    } else if (sim.gScheduler.bTimeData && Plan().NextTimePlanChanged()) {
        mTransitionState = TS_TIME_PLAN_CHANGED;
    }
}

void TPretimedController::IncrementControllerTime() {
    mControllerCycleTime = InCycle(mControllerCycleTime + 1);
    const bool atSyncPoint = mControllerCycleTime == mMaxRefPhaseOffset;
    if (mTransitionState == TS_ON_PONTARA_POINT && !atSyncPoint) {
        for (int ring = 1; ring <= kRings; ++ring)
            mPretimedPhasesDuration[ring] += mActivePhase[ring] > 0;
        return;
    }
    ComputeIndications(mControllerCycleTime);
    if (mTransitionState == TS_ON_PONTARA_POINT) mTransitionState = TS_NONE;
    if (mTransitionState == TS_TIME_PLAN_CHANGED && atSyncPoint) ChangeOver();
}

void TPretimedController::ChangeOver() {
    LoadPlanTiming();
    mControllerCycleTime = InCycle(sim.gScheduler.NetworkTime());
    mTransitionState = mControllerCycleTime == mMaxRefPhaseOffset ? TS_NONE : TS_ON_PONTARA_POINT;
}

// ---- answers ----

SIM_SignalIndicationEnum TPretimedController::GetIndicationForLights(int phase, int& duration,
                                                                     bool& isNext) const {
    SIM_SignalIndicationEnum shown = INDICATION_BLANK_RED;
    duration = 0;
    for (int ring = 1; ring <= kRings && phase > 0; ++ring) {
        if (mNextPhase[ring] == phase) isNext = true;
        if (mActivePhase[ring] != phase) continue;
        shown = mPretimedSignalInd[ring];
        duration = mPretimedPhasesDuration[ring];
    }
    return shown;
}

bool TPretimedController::ControllerPedestrianWalkSignal(int phase) const {
    if (phase < 1) return true;
    int duration = 0;
    bool isNext = false;
    if (GetIndicationForVehicles(phase, duration, isNext) != INDICATION_GREEN) return false;
    const TCPhase& stored = *Plan().GetCPhaseObject(phase);
    const int left = InCycle(mPhaseOffsets[phase] + mPhaseSplits[phase] - mControllerCycleTime);
    return left >= stored.PhaseYelPlusRedTime() + stored.mFlashDontWalkTime;
}

void TPretimedController::GetSigStat(TActStat& state, int node) const {
    state = {.bCoordinated = true,
             .bTrans = mTransitionState != TS_NONE,
             .clk10 = mControllerCycleTime,
             .cycle = mSignalControllerCycle};
    state.activePhases = mActivePhase;
    state.recalls.fill(MAX_RECALL);
    state.maxGreens.fill(-1);
    for (int ring = 1; ring <= kRings; ++ring) {
        if (mActivePhase[ring] == 0) continue;
        const TCPhase& phase = *Plan().GetCPhaseObject(mActivePhase[ring]);
        const int elapsed = mPretimedPhasesDuration[ring];
        int served = node;
        state.dirs[ring] = Plan().PhaseStr(mActivePhase[ring], served);
        state.ind[ring] = mPretimedSignalInd[ring];
        state.nElapsedTime10[ring] = elapsed;
        state.minGreens[ring] = phase.mPhaseMinGreen;
        state.maxGreens[ring] = mPhaseMaxGreenLength[ring];
        state.forceOffs[ring] = mPhaseForceOffTime[ring];
        if (phase.mIsPedestrianPhase && mPretimedSignalInd[ring] == INDICATION_GREEN)
            state.SetPedestrianTime(ring, elapsed, phase.mWalkTime, phase.mFlashDontWalkTime);
    }
}

// ---- history ----

void TPretimedController::WriteControllerHistoryRecord(TTrafHistoryManager& history,
                                                       bool b3d) const {
    if (b3d) return;
    SIM_PretimedNodeRecord record{.node = Limited(OwningNode()),
                                  .mControllerCycleTime = Limited(mControllerCycleTime),
                                  .mSignalControllerCycle = Limited(mSignalControllerCycle),
                                  .mTransitionState = mTransitionState};
    for (int ring = 1; ring <= kRings; ++ring) {
        if (mNextPhase[ring] > 0)
            record.mNextPhase[ring - 1] = static_cast<uint8_t>(mNextPhase[ring]);
        // what an idle ring showed last depends on the runs before
        if (mActivePhase[ring] == 0) continue;
        record.mActivePhase[ring - 1] = static_cast<uint8_t>(mActivePhase[ring]);
        record.mPretimedSignalInd[ring - 1] = static_cast<uint8_t>(mPretimedSignalInd[ring]);
        record.mPretimedPhasesDuration[ring - 1] = Limited(mPretimedPhasesDuration[ring]);
        record.mPhaseForceOffTime[ring - 1] = Limited(mPhaseForceOffTime[ring]);
        record.mPhaseMaxGreenLength[ring - 1] = Limited(mPhaseMaxGreenLength[ring]);
    }
    history.AddRecord(record);
}

void TPretimedController::ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                                      std::span<const uint8_t> bytes) {
    SIM_PretimedNodeRecord record;
    if (tag != SIM_PRETIMED_NODE_RECORD || !TakeRecord(bytes, record) ||
        record.mTransitionState > TS_ON_PONTARA_POINT)
        return;
    const auto isPhase = [this](int phase) { return phase == 0 || HasPhase(phase); };
    if (!std::ranges::all_of(record.mActivePhase, isPhase) ||
        !std::ranges::all_of(record.mNextPhase, isPhase) ||
        std::ranges::max(record.mPretimedSignalInd) > INDICATION_RED)
        return;
    mControllerCycleTime = record.mControllerCycleTime;
    mSignalControllerCycle = record.mSignalControllerCycle;
    mTransitionState = static_cast<eTransState>(record.mTransitionState);
    for (int ring = 1; ring <= kRings; ++ring) {
        mActivePhase[ring] = record.mActivePhase[ring - 1];
        mNextPhase[ring] = record.mNextPhase[ring - 1];
        mPretimedSignalInd[ring] =
            static_cast<SIM_SignalIndicationEnum>(record.mPretimedSignalInd[ring - 1]);
        mPretimedPhasesDuration[ring] = record.mPretimedPhasesDuration[ring - 1];
        mPhaseForceOffTime[ring] = record.mPhaseForceOffTime[ring - 1];
        mPhaseMaxGreenLength[ring] = record.mPhaseMaxGreenLength[ring - 1];
    }
}

} // namespace quillon

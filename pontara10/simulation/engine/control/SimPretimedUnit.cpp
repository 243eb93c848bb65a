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
    mLongestClearance = 0;
    for (int id = 1; id <= kMaxPhaseId && mSignalControllerCycle > 0; ++id) {
        if (!HasPhase(id)) continue;
        const TCPhase& phase = *plan.GetCPhaseObject(id);
        mPhaseSplits[id] = Limited(phase.mExtendedSplit);
        mPhaseOffsets[id] = phase.mPhaseOffset;
        if (mPhaseSplits[id] <= 0) continue;
        mPhases.push_back(
            {id, plan.mTimePlanRings[id], phase.PhaseYelPlusRedTime(), phase.mPhaseAllRedtime});
        mLongestClearance = std::max(mLongestClearance, mPhases.back().clearance);
    }
    const int first = plan.GetFirstPhaseOffset();
    int latest = 0;
    for (const int id : plan.mRingsRefPhaseIds)
        if (HasPhase(id)) latest = std::max(latest, InCycle(mPhaseOffsets[id] - first));
    mMaxRefPhaseOffset = InCycle(first + latest);
}

// ---- the timing ----

ByRing<TPretimedController::Moment> TPretimedController::MomentsAt(int clock) const {
    ByRing<Moment> moments{};
    ByRing<std::optional<int>> clearedAt{};
    for (const Phase& phase : mPhases) {
        const int start = mPhaseOffsets[phase.id], split = mPhaseSplits[phase.id],
                  elapsed = InCycle(clock - start);
        if (elapsed >= split) continue;
        const int yellowFrom = split - phase.clearance, redFrom = split - phase.allRed;
        const auto [shown, since] = AtMomentOfSplit(elapsed, yellowFrom, redFrom);
        moments[phase.ring] = {.phase = phase.id,
                               .shown = shown,
                               .duration = InCycle(elapsed - since),
                               .greenLeft = yellowFrom - elapsed,
                               .forceOff = InCycle(start + yellowFrom),
                               .maxGreen = yellowFrom};
        if (elapsed >= yellowFrom) clearedAt[phase.ring] = InCycle(start + split);
    }
    for (const Phase& phase : mPhases)
        if (std::ranges::find(clearedAt, mPhaseOffsets[phase.id]) != clearedAt.end())
            moments[phase.ring].next = phase.id;
    return moments;
}

void TPretimedController::Show(int ring, const Moment& moment) {
    mActivePhase[ring] = moment.phase;
    mNextPhase[ring] = moment.next;
    mPretimedSignalInd[ring] = moment.shown;
    mPretimedPhasesDuration[ring] = moment.duration;
    mPhaseForceOffTime[ring] = moment.forceOff;
    mPhaseMaxGreenLength[ring] = moment.maxGreen;
}

void TPretimedController::SetControllerTime(int32_t time) {
    LoadPlanTiming();
    mControllerCycleTime = InCycle(time);
    const ByRing<Moment> planned = MomentsAt(mControllerCycleTime);
    for (int ring = 1; ring <= kRings; ++ring) Show(ring, planned[ring]);
}

// ---- the tick ----

void TPretimedController::BeginInterval(bool bClear) {
    if (bClear) {
        mTransitionState = TS_NONE;
        LoadPlanTiming();
        mControllerCycleTime = InCycle(sim.gScheduler.NetworkTime());
    } else if (sim.gScheduler.bTimeData && Plan().NextTimePlanChanged()) {
        if (mTransitionState == TS_ON_PONTARA_POINT)
            TakeNewTiming();
        else
            mTransitionState = TS_TIME_PLAN_CHANGED;
    }
}

void TPretimedController::IncrementControllerTime() {
    mControllerCycleTime = InCycle(mControllerCycleTime + 1);
    const ByRing<Moment> planned = MomentsAt(mControllerCycleTime);
    if (mTransitionState == TS_ON_PONTARA_POINT && ReferencePhasesAreGreen(planned))
        mTransitionState = TS_NONE;
    if (mTransitionState == TS_ON_PONTARA_POINT)
        for (int ring = 1; ring <= kRings; ++ring) Rest(ring);
    else
        Follow(planned);
    if (mTransitionState == TS_TIME_PLAN_CHANGED && mControllerCycleTime == mMaxRefPhaseOffset)
        TakeNewTiming();
}

void TPretimedController::TakeNewTiming() {
    LoadPlanTiming();
    mControllerCycleTime = InCycle(sim.gScheduler.NetworkTime());
    mTransitionState =
        ReferencePhasesAreGreen(MomentsAt(mControllerCycleTime)) ? TS_NONE : TS_ON_PONTARA_POINT;
}

// For long enough that whoever else is green can clear before the barrier.
bool TPretimedController::ReferencePhasesAreGreen(const ByRing<Moment>& planned) const {
    return mControllerCycleTime == mMaxRefPhaseOffset ||
           std::ranges::all_of(Plan().mRingsRefPhaseIds, [&](int id) {
               if (!HasPhase(id) || mPhaseSplits[id] == 0) return true;
               const Moment& moment = planned[Plan().mTimePlanRings[id]];
               return moment.phase == id && HasMinimumAhead(moment) &&
                      moment.greenLeft >= mLongestClearance;
           });
}

bool TPretimedController::HasMinimumAhead(const Moment& planned) const {
    return planned.shown == INDICATION_GREEN &&
           (planned.duration == 0 ||
            planned.greenLeft >= Plan().GetCPhaseObject(planned.phase)->mPhaseMinGreen);
}

// Only after a change of timing does a ring show anything but what is planned.
void TPretimedController::Follow(const ByRing<Moment>& planned) {
    ByRing<bool> isFree{};
    for (int ring = 1; ring <= kRings; ++ring) isFree[ring] = !KeepsPhase(ring, planned[ring]);
    for (int ring = 1; ring <= kRings; ++ring) {
        if (!isFree[ring]) continue;
        Show(ring, MayBegin(planned[ring]) ? planned[ring] : Moment{.next = planned[ring].next});
        mPretimedPhasesDuration[ring] = 0;
    }
}

// Not once it has had its green and its clearance.
bool TPretimedController::KeepsPhase(int ring, const Moment& planned) {
    const int phase = mActivePhase[ring];
    if (phase == 0) return false;
    if (mPretimedSignalInd[ring] == INDICATION_GREEN) {
        const int lasted = mPretimedPhasesDuration[ring] + 1;
        int least = Plan().GetCPhaseObject(phase)->mPhaseMinGreen;
        if (planned.phase == phase) least = std::min(least, planned.maxGreen);
        const bool stays = planned.phase == phase && planned.shown == INDICATION_GREEN;
        if (stays) Show(ring, planned);
        if (stays || lasted < least) {
            mPretimedPhasesDuration[ring] = stays ? std::min(lasted, planned.duration) : lasted;
            return true;
        }
    }
    if (EndPhase(ring)) {
        mActivePhase[ring] = 0;
        return false;
    }
    mNextPhase[ring] = planned.phase == phase ? planned.next : planned.phase;
    return true;
}

bool TPretimedController::MayBegin(const Moment& planned) const {
    const auto& barriers = Plan().mTimePlanBarriers;
    return HasMinimumAhead(planned) && std::ranges::all_of(mActivePhase, [&](int other) {
               return other == 0 || barriers[other] == barriers[planned.phase];
           });
}

// A ring that was about to change completes that.
void TPretimedController::Rest(int ring) {
    if (mActivePhase[ring] == 0) return;
    if (mPretimedSignalInd[ring] == INDICATION_GREEN)
        ++mPretimedPhasesDuration[ring];
    else if (EndPhase(ring))
        Show(ring, mNextPhase[ring] > 0
                       ? Moment{.phase = mNextPhase[ring], .shown = INDICATION_GREEN}
                       : Moment{});
}

// By a tick; true once its clearance has run.
bool TPretimedController::EndPhase(int ring) {
    if (mActivePhase[ring] == 0) return true;
    const TCPhase& phase = *Plan().GetCPhaseObject(mActivePhase[ring]);
    int32_t& duration = ++mPretimedPhasesDuration[ring];
    const auto turn = [&](SIM_SignalIndicationEnum next) {
        mPretimedSignalInd[ring] = next;
        duration = 0;
    };
    if (mPretimedSignalInd[ring] == INDICATION_GREEN) turn(INDICATION_YELLOW);
    if (mPretimedSignalInd[ring] == INDICATION_YELLOW && duration >= phase.mPhaseYellowTime)
        turn(INDICATION_RED);
    return mPretimedSignalInd[ring] == INDICATION_RED && duration >= phase.mPhaseAllRedtime;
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

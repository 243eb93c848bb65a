// Phases: their settings.
#include "PonPhasesUnit.h"
#include "PonNetworkUnit.h"
#include "PonTimePlansUnit.h"
#include <algorithm>

namespace {

constexpr int32_t kNoLimit = std::numeric_limits<int32_t>::min();

// Settings that are stored as they come, but for a smallest value.
struct PlainItem {
    ePhItem item;
    int16_t PhaseBlock::*field;
    int32_t smallest;
    eNodeChange change;
    bool raisesMinSplit; // the minimum split has to hold it
};
constexpr PlainItem kPlainItems[] = {
    {itMinGreen, &PhaseBlock::mPhaseMinGreen, 10, dirTiming, true},
    {ityellowTime, &PhaseBlock::mPhaseYellowTime, 20, dirTiming, true},
    {itAllRedTime, &PhaseBlock::mPhaseAllRedtime, kNoLimit, dirTiming, true},
    {itPhaseWeightDelay, &PhaseBlock::mPhaseWeightDelay, kNoLimit, dirAct, false},
    {itMaxExt10, &PhaseBlock::mVehicleExtension10, kNoLimit, dirAct, false},
    {itMinExt10, &PhaseBlock::mMinimumGap10, kNoLimit, dirAct, false},
    {itTimeBeforeReduce, &PhaseBlock::mTimeBeforeReduce, kNoLimit, dirAct, false},
    {itTimeToReduce, &PhaseBlock::mTimeToReduce, kNoLimit, dirAct, false},
    {itWalkTime, &PhaseBlock::mWalkTime, kNoLimit, dirAct, true},
    {itDontWalkTime, &PhaseBlock::mFlashDontWalkTime, kNoLimit, dirAct, true},
    {itNumPeds, &PhaseBlock::nNumPeds, kNoLimit, dirAct, false},
};

constexpr int kLeastGreen = 10;

} // namespace

TSTimePlan* TSPhase::SPlan() const {
    return static_cast<TSTimePlan*>(PhasePlan());
}

// The lists of lane groups stay empty: the plan fills them before it uses them, and those of the
// source may soon be gone.
void TSPhase::AssignPhase(const TCPhase& source) {
    TCPhase::AssignPhase(source);
    if (const auto* phase = dynamic_cast<const TSPhase*>(&source)) actinfo = phase->actinfo;
    lgListExtend.clear();
    lgListCall.clear();
}

void TSPhase::UpdatePhaseMaxSplit() {
    if (mSPhaseDatMaxGreen > 0)
        maxSplit = Narrow<int16_t>(mSPhaseDatMaxGreen + PhaseYelPlusRedTime());
}

TSPhase* TSPhase::Partner() const {
    const int id = SPlan()->SwappedPositionPhaseId(mPhaseId);
    return id > 0 ? SPlan()->GetPhaseObject(id) : nullptr;
}

// ---- edits ----

template <typename Field> bool TSPhase::Store(Field& field, int value, ChangeEnumsSet changes) {
    if (field == value) return false;
    const Field stored = Narrow<Field>(value);
    SPlan()->saveForUndo();
    field = stored;
    SPlan()->AddToTimePlanChanges(changes);
    return true;
}

void TSPhase::SetPhaseData(int dat, ePhItem item, bool resetMins) {
    NetTrans trans(SPhaseNet());
    const int flag = dat & 0xFF;
    const int leastSplit = PhaseYelPlusRedTime() + kLeastGreen;
    const sChecks minSplitChecks = FlagMinSplitChecks();
    sChecks checks;

    const auto* plain = std::find_if(std::begin(kPlainItems), std::end(kPlainItems),
                                     [item](const auto& p) { return p.item == item; });
    if (plain != std::end(kPlainItems)) {
        const bool changed =
            Store(this->*plain->field, std::max(dat, plain->smallest), plain->change);
        if (changed && plain->raisesMinSplit) checks = minSplitChecks;
    }
    switch (item) {
    case itmaxGreen:
        mSPhaseDatMaxGreen = Narrow<int16_t>(std::max(dat, kLeastGreen));
        Store(maxSplit, mSPhaseDatMaxGreen + PhaseYelPlusRedTime(), dirStartsCycle);
        break;
    case itMinSplit:
        if (Store(minSplit, std::max(dat, leastSplit), dirTiming))
            checks = {chSplit, chGreenFromSplit};
        break;
    case itmaxSplit: Store(maxSplit, std::max(dat, leastSplit), dirStartsCycle); break;
    case itLagging: SetLagging(flag != 0); break;
    case itSwappable:
        if (TSPhase* partner = Partner();
            Store(bSwappable, flag, partner ? ChangeEnumsSet(dirTrivial) : ChangeEnumsSet()) &&
            partner)
            partner->bSwappable = bSwappable;
        break;
    case itRecall: SetRecall(flag, checks); break;
    case itPedPhase:
        if (Store(mIsPedestrianPhase, flag, dirAct)) {
            checks = minSplitChecks;
            if (!mIsPedestrianPhase && mPhaseRecall == PED_RECALL) mPhaseRecall = MIN_RECALL;
        }
        break;
    case itDualEntry:
        if (Store(mPhaseDualEntry, flag, dirAct) && mPhaseDualEntry)
            if (TSPhase* partner = Partner()) partner->mPhaseDualEntry = false;
        break;
    case itInhibitMax: Store(mPhaseInhibitMax, flag, dirAct); break;
    default: break;
    }

    RunChecks(checks);
    if (resetMins) {
        const int walk = mIsPedestrianPhase ? mWalkTime + mFlashDontWalkTime : 0;
        Store(minSplit, PhaseYelPlusRedTime() + std::max<int>(mPhaseMinGreen, walk), dirTiming);
    }
    trans.end();
}

// The plan keeps its offset when the phase changes places with its partner.
void TSPhase::SetLagging(bool lagging) {
    TSTimePlan& plan = *SPlan();
    if (lagging == plan.GetLagging(mPhaseId)) return;
    const int offset = plan.GetTimePlanOffset();
    plan.SwapPhasePosition(mPhaseId);
    plan.SetOffsetForInt(offset);
}

// The coordinated recalls are no settings: a reference phase has them through its plan.
void TSPhase::SetRecall(int value, sChecks& checks) {
    if (value == COORD_RECALL) value = mPhaseRecall == MIN_RECALL ? MAX_RECALL : mPhaseRecall;
    if (value == COORD_MIN_RECALL) value = MIN_RECALL;
    if (value == mPhaseRecall) return;
    const sChecks minSplitChecks = FlagMinSplitChecks();
    TSTimePlan& plan = *SPlan();
    plan.saveForUndo();
    mPhaseRecall = static_cast<SIM_RecallTypeEnum>(value);
    plan.AddToTimePlanChanges(dirAct);

    if (value == MAX_RECALL) {
        if (plan.mTimePlanControlType == ACTUATED_CONTROLLER_TYPE)
            plan.SetTimePlanData(SEMI_CONTROLLER_TYPE, itControlTypeSoft);
    } else if (plan.mTimePlanControlType == PRETIMED_CONTROLLER_TYPE) {
        plan.SetTimePlanData(ACT_COORDINATED_CONTROLLER_TYPE, itControlTypeSoft);
    }
    if (value == PED_RECALL && !mIsPedestrianPhase) {
        checks = minSplitChecks;
        mIsPedestrianPhase = true;
    }
}

// A minimum split that was already too short for the pedestrians was meant so, and stays.
TSPhase::sChecks TSPhase::FlagMinSplitChecks() const {
    const bool shortByIntent =
        mIsPedestrianPhase && minSplit < PhaseYelPlusRedTime() + mWalkTime + mFlashDontWalkTime;
    return shortByIntent ? sChecks(chMinGreen) : sChecks{chMinGreen, chPedestrian};
}

void TSPhase::RunChecks(sChecks checks) {
    if (checks.Empty()) return;
    const int clearance = PhaseYelPlusRedTime();
    if (checks.Has(chMinGreen))
        Store(minSplit, std::max<int>(minSplit, mPhaseMinGreen + clearance), dirTiming);
    if (checks.Has(chPedestrian) && mIsPedestrianPhase)
        Store(minSplit, std::max<int>(minSplit, mWalkTime + mFlashDontWalkTime + clearance),
              dirTiming);
    if (checks.Has(chGreenFromSplit) && minSplit - clearance < mPhaseMinGreen) {
        Store(mPhaseMinGreen, std::max(minSplit - clearance, kLeastGreen), dirTiming);
        Store(minSplit, std::max<int>(minSplit, kLeastGreen + clearance), dirTiming);
    }
    Store(maxSplit, std::max(maxSplit, minSplit), dirStartsCycle);
}

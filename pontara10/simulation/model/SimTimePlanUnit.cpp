#include "SimTimePlanUnit.h"
#include "PonNetworkUnit.h"
#include "SimHelpers.h"
#include "SimLog.h"
#include "Wrapping.h"

namespace quillon {

DataSum TQuillonSPhase::CheckSum() const {
    constexpr std::size_t from = offsetof(PhaseBlock, mPhaseId),
                          to = offsetof(PhaseBlock, futureUse);
    static_assert(to - from == 54);
    return CheckSumBytes(Bytes().data() + from, to - from);
}

DataSum TQuillonSTimePlan::CheckSum() const {
    constexpr std::size_t from = offsetof(TimePlanBlock, mTimePlanNodeNumber),
                          to = offsetof(TimePlanBlock, mNaturalCycle);
    static_assert(to - from == 606);
    DataSum sum = 6 + CheckSumBytes(Bytes().data() + from, to - from);
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (const TQuillonSPhase* phase = GetPhase(id))
            sum += static_cast<uint32_t>(id) + phase->CheckSum();
    return sum;
}

// ---- a timing from a file ----

void TQuillonSTimePlan::SetTimePlan(const TimePlanInput& input) {
    const auto coordination = [this] {
        return std::pair(GetFirstPhaseOffset(), mRingsRefPhaseIds.items);
    };
    const auto former = coordination();
    SIM_ControlTypeEnum type = ScanControlType();
    if (input.cycle > 0) // also an actuated signal with all its phases on maximum recall
        type = ControlTypeBackStore == PRETIMED_CONTROLLER_TYPE ? PRETIMED_CONTROLLER_TYPE
                                                                : ACT_COORDINATED_CONTROLLER_TYPE;
    mTimePlanCycle = Narrow<int16_t>(input.cycle);
    if (std::exchange(mTimePlanControlType, type) != type) mNextTimePlanIsChanged = true;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) TakeSplit(phase, input);
    LayOutPhases("Read Timings");
    if (input.cycle > 0) {
        SetRefPhases(input.refPhases.items);
        RefPos = input.refTo;
        ShiftPhaseOffsets(OffsetForEnd(input.endingPhase, input.EndOfReference()) -
                          GetTimePlanOffset());
        if (coordination() != former) mNextTimePlanIsChanged = true;
    }
    mNextTimePlanIsSet = true;
}

void TQuillonSTimePlan::TakeSplit(int id, const TimePlanInput& input) {
    const int split = input.splits[id], node = mTimePlanNodesIds[1];
    TCPhase* phase = GetCPhaseObject(id);
    if (!phase) {
        if (split > 0)
            LogSimPhaseError(*mTimePlanNet, "SIM_ERROR_LOG 501",
                             "Non-zero split in data file for unused phase ", node, id);
        return;
    }
    if (split == 0)
        LogSimPhaseError(*mTimePlanNet, "SIM_ERROR_LOG 502",
                         "Zero split in data file for active phase ", node, id);
    else if (std::exchange(phase->maxSplit, Narrow<int16_t>(split)) != split)
        mNextTimePlanIsChanged = true;
    if (input.leads[id] && GetLagging(id) && SwappedPositionPhaseId(id) > 0) {
        mNextTimePlanIsChanged = true;
        SwapPhasePosition(id);
    }
}

void TQuillonSTimePlan::LayOutPhases(const std::string& logKind) {
    RingPhases laidOut;
    for (const auto& barrier : mTimePlaneBarRingPosPhases)
        for (const auto& ring : barrier)
            for (const int id : ring)
                if (const TCPhase* phase = id > 0 ? GetCPhaseObject(id) : nullptr)
                    laidOut[id] = {phase->maxSplit, true};
    const int cycle = LayOutRings(mTimePlaneBarRingPosPhases, laidOut, EmptyRings::WaitAtBarrier);
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        if (!laidOut[id].exists) continue;
        GetCPhaseObject(id)->mPhaseOffset = Narrow<int16_t>(laidOut[id].start);
        GetCPhaseObject(id)->mExtendedSplit = laidOut[id].length;
    }

    if (cycle > 0 && cycle != mTimePlanCycle) {
        mTimePlanCycle = Narrow<int16_t>(cycle);
        if (mTimePlanControlType == PRETIMED_CONTROLLER_TYPE ||
            mTimePlanControlType == ACT_COORDINATED_CONTROLLER_TYPE)
            AddToSimActivityLog(*mTimePlanNet, logKind,
                                "Int #" + std::to_string(mTimePlanNodesIds[1]) +
                                    ": Phases don't add up to Cycle Length, cycle adjusted.");
    }
    if (mTimePlanCycle == 0) mTimePlanCycle = 100;
    AddToTimePlanChanges(dirTiming);
}

void TQuillonSTimePlan::ShiftPhaseOffsets(int shift) {
    for (const auto& phase : mTimePlanPhases)
        if (phase)
            phase->mPhaseOffset =
                static_cast<int16_t>(ModCycle(phase->mPhaseOffset + shift, mTimePlanCycle));
}

// ---- as it was loaded ----

void TQuillonSTimePlan::BackStore() {
    cycleBackStore = mTimePlanCycle;
    ControlTypeBackStore = mTimePlanControlType;
    RefPosBackStore = RefPos;
    refPhasesBackStore = mRingsRefPhaseIds;
    phaseSeqBackStore = mTimePlaneBarRingPosPhases;
    phPosnBackStore = mTimePlanPhasePosn;
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (const TCPhase* phase = GetCPhaseObject(id)) {
            startBackStore[id] = phase->mPhaseOffset;
            SplitBackStore[id] = phase->maxSplit;
            mSavedExtendedSplit[id] = phase->mExtendedSplit;
        }
}

void TQuillonSTimePlan::RestoreBack() {
    mTimePlanCycle = static_cast<int16_t>(cycleBackStore);
    mTimePlanControlType = ControlTypeBackStore;
    RefPos = RefPosBackStore;
    mRingsRefPhaseIds = refPhasesBackStore;
    mTimePlaneBarRingPosPhases = phaseSeqBackStore;
    mTimePlanPhasePosn = phPosnBackStore;
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (TCPhase* phase = GetCPhaseObject(id)) {
            phase->mPhaseOffset = static_cast<int16_t>(startBackStore[id]);
            phase->maxSplit = static_cast<int16_t>(SplitBackStore[id]);
            phase->mExtendedSplit = mSavedExtendedSplit[id];
        }
}

} // namespace quillon

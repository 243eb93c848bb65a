// The actuated controller in a history file.
#include "SimActuateUnit.h"
#include "SimHistoryUnit.h"

namespace quillon {

void TActuatedController::WriteControllerHistoryRecord(TTrafHistoryManager& history,
                                                       bool b3d) const {
    if (b3d) return;
    SIM_ActuatedNodeRecord record{.node = Limited(OwningNode()),
                                  .mCurrentBarrier = static_cast<uint8_t>(mCurrentBarrier),
                                  .mNextBarrier = static_cast<int8_t>(mNextBarrier),
                                  .mControllerCycleTime = Limited(mControllerCycleTime),
                                  .mSignalControllerCycle = mSignalControllerCycle,
                                  .vehCalls = PhasesWith(dpVehCall),
                                  .pedCalls = PhasesWith(dpPedCall),
                                  .skipLags = PhasesWith(dpSkipLag),
                                  .reserviceLeading = static_cast<int32_t>(reserviceLeading),
                                  .bCoordinated = bCoordinated,
                                  .bTransitioning = bTransitioning,
                                  .bTransShort = bTransitioning && bTransShort};
    for (int ring = 1; ring <= kRings; ++ring) {
        record.mActivePhase[ring - 1] = static_cast<uint8_t>(mActivePhase[ring]);
        record.mNextPhase[ring - 1] = static_cast<int8_t>(mNextPhase[ring]);
        if (const TActPhase* phase = Active(ring))
            record.activePhases[ring - 1] = phase->dynamicInfo;
    }
    for (const TActPhase* phase : mPlanPhases) {
        record.maxSplit10[phase->nemaPhase - 1] = Limited(phase->maxSplit10);
        record.forceOff10[phase->nemaPhase - 1] = Limited(phase->forceOff10);
        record.mRecallType[phase->nemaPhase - 1] = phase->mRecallType;
    }
    history.AddRecord(record);
}

bool TActuatedController::FitsThePlan(const SIM_ActuatedNodeRecord& record) const {
    for (int ring = 1; ring <= kRings; ++ring) {
        const auto isOfRing = [&](int phase) {
            return Runs(phase) && Plan().mTimePlanRings[phase] == ring;
        };
        const int active = record.mActivePhase[ring - 1], next = record.mNextPhase[ring - 1];
        if (active != 0 &&
            (!isOfRing(active) || record.activePhases[ring - 1].mSignalIndication > INDICATION_RED))
            return false;
        if (next != 0 && next != kNoPhase && !isOfRing(next)) return false;
    }
    return record.mCurrentBarrier <= maxBarr && record.mNextBarrier >= kStayGreen &&
           record.mNextBarrier <= maxBarr &&
           record.mSignalControllerCycle == Limited(record.mSignalControllerCycle) &&
           std::ranges::max(record.mRecallType) <= VERIED_RECALL;
}

void TActuatedController::ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                                      std::span<const uint8_t> bytes) {
    SIM_ActuatedNodeRecord record;
    if (tag != SIM_ACTUATED_NODE_RECORD || !TakeRecord(bytes, record) || !FitsThePlan(record))
        return;
    mControllerCycleTime = record.mControllerCycleTime;
    mSignalControllerCycle = record.mSignalControllerCycle;
    mCurrentBarrier = record.mCurrentBarrier;
    mNextBarrier = record.mNextBarrier;
    reserviceLeading = static_cast<uint32_t>(record.reserviceLeading);
    bCoordinated = record.bCoordinated;
    bTransitioning = record.bTransitioning;
    bTransShort = record.bTransShort;
    for (TActPhase* phase : mPlanPhases) {
        const int id = phase->nemaPhase;
        phase->ClearDynInfo();
        if (record.vehCalls & PhaseBit(id)) phase->Add(dpVehCall);
        if (record.pedCalls & PhaseBit(id)) phase->Add(dpPedCall);
        if (record.skipLags & PhaseBit(id)) phase->Add(dpSkipLag);
        phase->maxSplit10 = record.maxSplit10[id - 1];
        phase->forceOff10 = record.forceOff10[id - 1];
        phase->mRecallType = static_cast<SIM_RecallTypeEnum>(record.mRecallType[id - 1]);
    }
    for (int ring = 1; ring <= kRings; ++ring) {
        mActivePhase[ring] = record.mActivePhase[ring - 1];
        mNextPhase[ring] = record.mNextPhase[ring - 1];
        if (TActPhase* phase = Active(ring)) phase->dynamicInfo = record.activePhases[ring - 1];
    }
}

} // namespace quillon

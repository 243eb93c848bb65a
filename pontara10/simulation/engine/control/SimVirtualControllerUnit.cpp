#include "SimVirtualControllerUnit.h"
#include "SimCIActuateUnit.h"
#include "SimHistoryUnit.h"

namespace quillon {

TVirtualController::TVirtualController(SimContext& context, const TCNode& node)
    : TActuatedController(context, node), VirtualControllerHeads(node.mNodeId) {
    mVirtualHeads = this;
    FillChannels();
}

void TVirtualController::SetControllerTime(int32_t time) {
    TActuatedController::SetControllerTime(time);
    FillChannels();
}

void TVirtualController::IncrementControllerTime() {
    TActuatedController::IncrementControllerTime();
    FillChannels();
}

void TVirtualController::FillChannels() {
    for (int phase = 1; phase <= kBoxChannels; ++phase) {
        int duration = 0;
        bool isNext = false;
        const SIM_SignalIndicationEnum shown = GetIndicationForLights(phase, duration, isNext);
        // numbered alike
        mVirtualControllerChannelState[phase - 1] = uint8_t(std::min(shown, INDICATION_RED));
    }
    for (const int phase : {2, 4, 6, 8})
        if (!HasPhase(WalkChannel(phase)) && mActPhases[phase].bPedPhase &&
            ControllerPedestrianWalkSignal(phase))
            mVirtualControllerChannelState[WalkChannel(phase) - 1] = kChannelGreen;
}

void TVirtualController::GetSigStat(TActStat& state, int node) const {
    TActuatedController::GetSigStat(state, node);
    std::ranges::copy(mVirtualControllerChannelState, state.ciState.begin());
}

void TVirtualController::WriteControllerHistoryRecord(TTrafHistoryManager& history,
                                                      bool b3d) const {
    if (b3d) return;
    TActuatedController::WriteControllerHistoryRecord(history, b3d);
    SIM_CIControllerRecord record{.node = Limited(mVirtualControllerNodeId)};
    std::ranges::copy(mVirtualControllerChannelState, record.channels);
    history.AddRecord(record);
}

void TVirtualController::ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                                     std::span<const uint8_t> bytes) {
    if (tag != SIM_CI_CONTROLLER_RECORD)
        return TActuatedController::ReadControllerHistoryRecord(tag, bytes);
    if (SIM_CIControllerRecord record; TakeRecord(bytes, record))
        std::ranges::copy(record.channels, mVirtualControllerChannelState.begin());
}

} // namespace quillon

#include "SimCIActuateUnit.h"
#include "PonLinkLaneUnit.h"
#include "SimHistoryUnit.h"
#include "Tessel.h"

namespace quillon {

namespace {

// The detector inputs that a lane's detector calls: its own channel, or those numbered like the
// lane's phases.
template <typename Visit> void ForEachInput(const LaneDetectInfo& lane, int detector, Visit visit) {
    if (const int channel = lane.mDetectors[detector].channels[0]) return visit(channel);
    for (const int phase : lane.mDetectorExtendPhases.ids) {
        if (phase == 0) break;
        visit(phase);
    }
}

uint32_t CallBits(std::span<const uint8_t> calls) {
    uint32_t bits = 0;
    for (int phase = 1; phase <= std::ssize(calls); ++phase)
        if (calls[phase - 1] == 1) bits |= PhaseBit(phase);
    return bits;
}

} // namespace

std::shared_ptr<TActuatedCI> TActuatedCI::Create(SimContext& context, const TCNode& node, int port,
                                                 int type, int map) {
    TActuatedCIData* block = start_tessel_interface(port, node.mNodeId, type, map);
    if (block && ReadShared(block->thread_Active))
        return std::make_shared<TActuatedCI>(context, node, *block);
    context.Log("Warning", "Port " + std::to_string(port) + " can't be used: node " +
                               std::to_string(node.mNodeId) + " is run by a simulated controller.");
    return nullptr;
}

TActuatedCI::TActuatedCI(SimContext& context, const TCNode& node, TActuatedCIData& block)
    : TActuatedController(context, node), mExternalCIData(block) {}

TActuatedCI::~TActuatedCI() {
    WriteShared(mExternalCIData.thread_Active, 0);
}

// ---- the tick ----

void TActuatedCI::IncrementControllerTime() {
    ReportSilence();
    UpdateControlDetectors();
    for (int channel = 1; channel <= kBoxChannels; ++channel) {
        const uint8_t state = ReadShared(mExternalCIData.mChannelsState[channel - 1]);
        mActuatedCIData.mChannelsState[channel - 1] = state;
        int32_t& clock = mActuatedControllerPhaseClocks[channel];
        clock = state == mPrevActuatedCIData.mChannelsState[channel - 1]
                    ? std::min(clock + 1, kLongestDuration)
                    : 0;
    }
    mPrevActuatedCIData = mActuatedCIData;
    ReportOnlyRed();
}

// Once in a run.
void TActuatedCI::ReportSilence() {
    constexpr int kPatience = 50;
    if (mTicksWithoutAnswer == kPatience) return;
    mTicksWithoutAnswer = ReadShared(mExternalCIData.active) ? 0 : mTicksWithoutAnswer + 1;
    if (mTicksWithoutAnswer == kPatience)
        sim.Log("Warning", "The test box at port " + std::to_string(mExternalCIData.port) +
                               " does not answer: the signals of node " +
                               std::to_string(OwningNode()) + " stay as they are.");
}

// So does a box whose lamps are not mapped. A controller may flash or clear for some time first.
void TActuatedCI::ReportOnlyRed() {
    constexpr int kPatience = 600;
    if (mTicksOnlyRed == kPatience) return;
    const bool onlyRed =
        ReadShared(mExternalCIData.active) &&
        std::ranges::all_of(std::span(mActuatedCIData.mChannelsState, kBoxChannels),
                            [](int state) { return state == kChannelRed; });
    mTicksOnlyRed = onlyRed ? mTicksOnlyRed + 1 : 0;
    if (mTicksOnlyRed == kPatience)
        sim.Log("Warning", "The test box at port " + std::to_string(mExternalCIData.port) +
                               " shows nothing but red at node " + std::to_string(OwningNode()) +
                               ". If its I/O map was never saved, save it in Vantor and start the "
                               "program again.");
}

void TActuatedCI::UpdateControlDetectors() {
    mControllerDetectors = {};
    CollectNodeCalls();
    for (int at = 0; const Input& input : mControllerDetectors) {
        WriteShared(mExternalCIData.phaseCall[at],
                    mActuatedCIData.phaseCall[at] = input.detectorCall);
        WriteShared(mExternalCIData.pedCall[at],
                    mActuatedCIData.pedCall[at] = input.pedestrianCall);
        ++at;
    }
}

void TActuatedCI::PedCall(int phase) {
    if (mControllerDetectors.Holds(phase)) mControllerDetectors[phase].pedestrianCall = true;
}

bool TActuatedCI::PlaceDetectorCall(const LaneDetectInfo& lane, int detector) {
    bool any = false;
    ForEachInput(lane, detector, [&](int input) {
        if (mControllerDetectors.Holds(input)) mControllerDetectors[input].detectorCall = true;
        any = true;
    });
    return any && CallsPlaced(lane);
}

// The first detector with a channel of its own speaks for those behind it.
bool TActuatedCI::CallsPlaced(const LaneDetectInfo& lane) const {
    bool placed = true;
    for (int detector = 0; placed && detector < lane.mDetectorsNumber; ++detector) {
        ForEachInput(lane, detector, [&](int input) { placed = placed && IsCalled(input); });
        if (lane.mDetectors[detector].channels[0] != 0) break;
    }
    return placed;
}

// ---- answers ----

int TActuatedCI::ChannelState(int channel) const {
    return mActuatedControllerPhaseClocks.Holds(channel)
               ? mActuatedCIData.mChannelsState[channel - 1]
               : kChannelRed;
}

SIM_SignalIndicationEnum TActuatedCI::GetIndicationForLights(int phase, int& duration,
                                                             bool&) const {
    const int state = ChannelState(phase);
    duration = state <= kChannelYellow ? mActuatedControllerPhaseClocks[phase] : 0;
    if (state == kChannelGreen) return INDICATION_GREEN;
    return state == kChannelYellow ? INDICATION_YELLOW : INDICATION_BLANK_RED;
}

bool TActuatedCI::ControllerPedestrianWalkSignal(int phase) const {
    return phase < 1 || ChannelState(WalkChannel(phase)) == kChannelGreen;
}

void TActuatedCI::GetSigStat(TActStat& state, int) const {
    state = {.bActuated = true,
             .calls = CallBits({mActuatedCIData.phaseCall, 16}),
             .pedCalls = CallBits({mActuatedCIData.pedCall, 8})};
    for (int channel = 1; channel <= kBoxChannels; ++channel)
        state.ciState[channel] = ChannelState(channel);
}

// ---- history ----

void TActuatedCI::WriteControllerHistoryRecord(TTrafHistoryManager& history, bool b3d) const {
    if (b3d) return;
    SIM_CIControllerRecord record{.node = Limited(OwningNode())};
    std::copy_n(mActuatedCIData.mChannelsState, std::size(record.channels), record.channels);
    std::copy_n(mActuatedCIData.phaseCall, std::size(record.phaseCalls), record.phaseCalls);
    std::copy_n(mActuatedCIData.pedCall, std::size(record.pedCalls), record.pedCalls);
    for (int channel = 1; channel <= kBoxChannels; ++channel)
        record.phaseClocks[channel - 1] = Limited(mActuatedControllerPhaseClocks[channel]);
    history.AddRecord(record);
}

void TActuatedCI::ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                              std::span<const uint8_t> bytes) {
    if (tag != SIM_CI_CONTROLLER_RECORD)
        return TActuatedController::ReadControllerHistoryRecord(tag, bytes);
    SIM_CIControllerRecord record;
    if (!TakeRecord(bytes, record)) return;
    std::ranges::copy(record.channels, mActuatedCIData.mChannelsState);
    std::ranges::copy(record.phaseCalls, mActuatedCIData.phaseCall);
    std::ranges::copy(record.pedCalls, mActuatedCIData.pedCall);
    for (int channel = 1; channel <= kBoxChannels; ++channel)
        mActuatedControllerPhaseClocks[channel] = record.phaseClocks[channel - 1];
}

} // namespace quillon

#include "io/FieldIo.h"
#include "io/IoFunctions.h"
#include "io/PinMaps.h"

namespace caldrin {
namespace {

constexpr int kNoBufferEvent = 11;

void RefreshPhaseOutputs(Working& work) {
    uint8_t* output = work.io.output;
    uint16_t timing = 0, next = 0;
    for (int ring = 0; ring < kRings; ++ring) {
        timing |= BitOf(work.rings.ringCurrentPhase[ring]);
        next |= BitOf(work.rings.ringNextPhase[ring]);
    }
    for (int p = 0; p < kPhases; ++p) {
        output[(p < 8 ? kOutCheck : kOutCheck9) + p % 8] = work.calls.phaseServiceCall[p];
        output[(p < 8 ? kOutNext : kOutNext9) + p % 8] = next >> p & 1;
        output[(p < 8 ? kOutPhaseOn : kOutPhaseOn9) + p % 8] = timing >> p & 1;
    }
    for (int bit = 0; bit < 6; ++bit)
        output[kOutRingStatus + bit] = work.rings.own[bit / 3].ringStatusCode >> bit % 3 & 1;
}

void RefreshUnitOutputs(Controller& c) {
    Working& work = c.work;
    uint8_t* output = work.io.output;
    if (work.coord.syncPulse) std::fill_n(output + kOutOffset, 3, 0);
    output[kOutFaultMonitor] = !work.unit.outputEnableA;
    output[kOutVoltageMonitor] = !work.unit.outputEnableB;
    for (int bit = 0; bit < 8 && c.db.specialOutputsFromFunctions; ++bit)
        output[kOutSpecial + bit] = work.remote.specialFunctionOutputs[bit];
    std::ranges::copy(work.remote.auxFunctionOutputs, output + kOutAux);
    const bool startingUp = work.unit.unitFlashState == kStartupFlash ||
                            work.unit.unitFlashState == kFlashHeldByPreempt;
    const uint8_t kind = work.preempt.preemptKind;
    const bool dwellsInFlash = work.preempt.preemptSeqState == kSeqDwell &&
                               (kind == kFlashDwellKind || kind == kAutoFlashKind);
    output[kOutUcfFlash] = !startingUp && !dwellsInFlash;
}

// Functions that only show what another task keeps.
void MirrorStates(Working& work) {
    uint8_t* output = work.io.output;
    const PreemptState& preempt = work.preempt;
    output[kOutFlashLogic] = work.frame.clock.flashPhase;
    output[kOutFreeCoord] = work.coord.coordActive;
    output[kOutAutoFlash] = preempt.autoFlashActive;
    output[kOutLoadSwitchFlash] = preempt.preemptFlashActive && !preempt.voltageMonitorFlash;
    std::ranges::copy(preempt.priorityWaiting, output + kOutQueueJumpPending);
    std::ranges::copy(preempt.priorityServed, output + kOutQueueJumpActive);
    for (const int phase : {2, 4, 6, 8})
        output[kOutAudiblePed + phase / 2 - 1] = work.detectors.pedActuatedInWalk[phase - 1];
}

PinList OutputMap(const FieldIoState& io) {
    switch (io.ioInputType) {
    case 1: return io.maps.outputType1;
    case 2:
    case 3: return io.maps.outputType2;
    case 219: return io.maps.outputType219;
    default: return {};
    }
}

MessageBuffer* TakeBuffer(Controller& c, MessageKind kind, int severityOfLack) {
    MessageBuffer* message = c.queues.Take();
    if (message)
        message->messageKind = kind;
    else
        c.LogEvent(kFieldIoModule, severityOfLack, kNoBufferEvent, 0);
    return message;
}

// The primary drives of all pins, then the alternate ones. False, here and below: no buffer was
// free.
bool SendOutputs(Controller& c) {
    FieldIoState& io = c.work.io;
    const PinList map = OutputMap(io);
    if (map.empty() || !c.queues.Port(kParallelIoPort).present) return true;
    if (io.ioInputType == 1)
        io.output[kOutWatchdog] = io.watchdogOutput =
            c.work.unit.watchdogEnable && !io.watchdogOutput;
    MessageBuffer* message = TakeBuffer(c, kOutputMessage, io.ioInputType == 1 ? 2 : 3);
    if (!message) return false;
    const size_t bytes = map.size() / 8;
    message->dataLength = uint16_t(2 * bytes);
    std::fill_n(message->data, 2 * bytes, 0);
    for (size_t pin = 0; pin < map.size(); ++pin) {
        message->data[pin / 8] |= OutputOn(c.work, map[pin]) << pin % 8;
        message->data[bytes + pin / 8] |= AlternateOutputOn(c.work, map[pin]) << pin % 8;
    }
    c.queues.QueuePut(PortQueue(kParallelIoPort), message);
    io.ioOutputSent = 1;
    return true;
}

bool SendFlashNotice(Controller& c) {
    const uint8_t state = c.work.unit.outputEnableB,
                  flashNoticePort = c.db.ports.portFunction[kFlashNoticePort].asyncLine;
    if (state == c.work.io.flashNoticeSent || !c.queues.LineOpen(flashNoticePort)) return true;
    MessageBuffer* notice = TakeBuffer(c, kFlashNoticeMessage, 7);
    if (!notice) return false;
    notice->data[0] = state != 0;
    notice->dataLength = 1;
    // one that still waits is out of date
    c.queues.Free(c.queues.QueueGet(AsyncLineQueue(flashNoticePort)));
    c.queues.SendOnLine(flashNoticePort, notice);
    c.work.io.flashNoticeSent = state;
    return true;
}

} // namespace

void UpdatePhaseStatusOutputs(Working& work) {
    const RingState& rings = work.rings;
    for (int p = 0; p < kPhases; ++p)
        work.io.phaseSignals[p] = {.red = rings.phaseRedOn[p] != 0,
                                   .yellow = rings.phaseYellowOn[p] != 0,
                                   .green = rings.phaseGreenOn[p] != 0,
                                   .pedClear = rings.phasePedClearOn[p] != 0,
                                   .walk = rings.phaseWalkOn[p] != 0,
                                   .dontWalk = rings.phaseDontWalkOn[p] != 0};
}

void FieldOutputTask(Controller& c) {
    UpdatePhaseStatusOutputs(c.work);
    RefreshPhaseOutputs(c.work);
    RefreshUnitOutputs(c);
    MirrorStates(c.work);
    ComputeChannelOutputs(c);
    ApplyIoLogicOutputs(c);
    if (SendOutputs(c) && SendFlashNotice(c)) c.tasks.Finish();
}

} // namespace caldrin

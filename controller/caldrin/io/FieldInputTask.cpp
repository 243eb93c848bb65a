#include "io/FieldIo.h"
#include "io/IoFunctions.h"
#include "io/PinMaps.h"
#include "timing/coord/Coordination.h"

namespace caldrin {
namespace {

constexpr int kIoFaultPoint = 22, kIoStatusPoint = 80; // monitored status points

// A function fed by several pins is on while any of them is.
void ReadPins(Controller& c, PinList map, void (&rebuild)(Controller&), ConstBytes pins) {
    FieldIoState& io = c.work.io;
    const auto clearMapped = [&] {
        for (const uint16_t code : map) InputByte(io, code) = 0;
    };
    clearMapped();
    if (io.ioMapRebuildRequest) {
        rebuild(c);
        clearMapped();
    }
    for (unsigned pin = 0; pin < map.size(); ++pin)
        if (BitAt(pins, pin)) InputByte(io, map[pin]) = 1;
}

// The conflict monitor stops the timing at once, and counts as flash after seven tenths.
void FollowStopTimeChain(FieldIoState& io) {
    uint8_t* input = io.input;
    if (!input[kIn33xCmuStop])
        io.cmuStopCount = 0;
    else if (io.cmuStopCount > 6)
        input[kIn33xFlashSense] = 1;
    else
        ++io.cmuStopCount;
    input[kIn33xCmuStop] |= input[kIn33xFlashSense];
    input[kInCompStopTime] |= input[kIn33xCmuStop];
    input[kInR1StopTime] |= input[kInCompStopTime];
    input[kInR2StopTime] |= input[kInCompStopTime];
}

bool ReadMessage(Controller& c, const MessageBuffer& message) { // false: of no known I/O type
    FieldIoState& io = c.work.io;
    switch (io.ioInputType = message.ioType) {
    case 1:
        io.input[kInCompStopTime] = io.input[kIn33xFlashSense] = io.input[kIn33xCmuStop] = 0;
        ReadPins(c, io.maps.inputType1, BuildInputMapType1, message.data);
        FollowStopTimeChain(io);
        return true;
    case 2: ReadPins(c, io.maps.inputType2, BuildInputMapType2, message.data); return true;
    case 219:
        ReadPins(c, {io.maps.inputType219, 104}, BuildInputMapType219, message.data);
        return true;
    default: return message.ioType == 3;
    }
}

void WatchMessages(FieldIoState& io, LogState& log, bool arrived) {
    const auto setFault = [&](bool fault) {
        io.ioCommFaultCount += fault && !io.ioCommFault;
        io.ioCommFault = log.pointState[kIoFaultPoint] = fault;
        io.ioStatusBits = fault ? 0x20 : 0;
        log.pointAttribute[kIoFaultPoint] = 20;
    };
    if (arrived)
        io.ioCommCount > 4 ? setFault(false) : void(++io.ioCommCount);
    else if (io.ioOutputSent)
        io.ioCommCount == 0 ? setFault(true) : void(--io.ioCommCount);
    if (std::exchange(io.ioStatusReported, io.ioStatusBits) == io.ioStatusBits) return;
    log.pointState[kIoStatusPoint] = io.ioStatusBits != 0;
    log.pointLogged[kIoStatusPoint] = io.ioStatusBits == 0;
    log.pointAttribute[kIoStatusPoint] = io.ioStatusBits;
}

void KeepCabinetFlashCause(Working& work) {
    enum { kNoCause, kCycleFailure = 4, kSequenceFault = 7 };
    const bool cycleFailed =
        work.monitor.cycleFailFlag && work.now.monitorSettings.cycleFailureFlashes == 1;
    if (!work.io.ioCommFault) {
        work.io.cabinetFlashCause = work.rings.sequenceFault ? kSequenceFault : kNoCause;
        if (cycleFailed) work.io.cabinetFlashCause = kCycleFailure;
    }
    work.io.cabinetFlashCausePrev = work.io.cabinetFlashCause;
}

int FlashInput(uint8_t source) {
    switch (source) {
    case 1: return kInTestA;
    case 2: return kInTestB;
    default: return kInFlash;
    }
}

void TimeOutManualControl(FieldIoState& io, uint8_t minutes) {
    const bool wasArmed =
        std::exchange(io.manualControlArmed, io.input[kInManualControlEnable] && minutes);
    if (!io.manualControlArmed) return;
    const bool advanced =
        !std::exchange(io.manualControlAdvancePrev, io.input[kInIntervalAdvance]) &&
        io.input[kInIntervalAdvance];
    if (!wasArmed || advanced) io.manualControlTimer = minutes * 60;
    if (!io.manualControlTimer) io.input[kInManualControlEnable] = 0;
}

// While a preempt has the signals, or the timing is held in flash, the cabinet has no say over the
// phases.
bool InputsAreInhibited(const Working& work) {
    return (work.preempt.preemptSelected >= 1 && work.preempt.preemptSelected <= kPreempts) ||
           work.unit.unitFlashHold;
}

void InhibitInputs(Working& work) {
    uint8_t* input = work.io.input;
    if (!InputsAreInhibited(work)) return;
    if (StopTimeIsIgnored(work)) input[kInR1StopTime] = input[kInR2StopTime] = 0;
    std::fill(input + kInHold, input + kInR1ForceOff, 0); // holds, pedestrian omits and phase omits
    for (const InputFunction code : {kInIntervalAdvance, kInManualControlEnable, kInR1ForceOff,
                                     kInR2ForceOff, kInR1PedRecycle, kInR2PedRecycle})
        input[code] = 0;
}

void ApplyInputOverrides(FieldIoState& io, const DataModule& host) {
    const auto forced = [](uint8_t how) { return how == kHostInputOn || how == kHostInputOff; };
    for (int d = 0; d < kPedDetectors; ++d)
        if (forced(host.hostPedInputs[d]))
            io.pedDetectorInputs[d] = host.hostPedInputs[d] == kHostInputOn;
    for (int d = 0; d < kDetectors; ++d) {
        if (!forced(host.hostDetectorInputs[d])) continue;
        io.detectorInputs[d].state = host.hostDetectorInputs[d] == kHostInputOn;
        io.detectorInputs[d].pulse = 0;
    }
}

// The parallel pins carry no times, so a detector's change is stamped with the tick in which it is
// seen.
void StampDetectorChanges(Working& work) {
    constexpr unsigned kMillisecondsATick = 100;
    for (DetectorInput& detector : work.io.detectorInputs)
        if (std::exchange(detector.stampedState, detector.state) != detector.state)
            detector.stamp = uint16_t(work.unit.tickCount * kMillisecondsATick);
}

} // namespace

bool StopTimeIsIgnored(const Working& work) {
    return InputsAreInhibited(work) && !work.now.unit.stopTimeOverPreempt;
}

void FieldInputTask(Controller& c) {
    Working& work = c.work;
    FieldIoState& io = work.io;
    UpdatePhaseStatusOutputs(work);
    io.input[kInR1StopTime] = io.input[kInR2StopTime] = 0;
    io.input[kInTbcInput] &= 1; // without what the unit control added in the last tick
    io.input[kInDimEnable] &= 1;
    for (DetectorInput& detector : io.detectorInputs) detector.state = detector.pulse = 0;

    MessageBuffer* message = c.queues.QueueGet(INPUTQUEUE);
    if (message) {
        const bool known = ReadMessage(c, *message);
        c.queues.Free(message);
        if (!known) return void(c.LogEvent(kFieldIoModule, 1, 40, 0, 1));
    }
    WatchMessages(io, work.log, message != nullptr);
    KeepCabinetFlashCause(work);
    UpdateExternalPlanSelect(c);
    TimeOutManualControl(io, c.db.unit.manualControlTimeout);
    if ((c.db.unit.keypadStopTimeEnable == 1 && work.panel.engine.terminalFlag) ||
        work.monitor.remoteOverridePattern == kRemoteStopTime)
        io.input[kInR1StopTime] = io.input[kInR2StopTime] = 1;
    io.flashInputSelected = io.input[FlashInput(work.now.flash.flashInputSource)];
    InhibitInputs(work);
    io.input[kInTbcInput] |= work.remote.controls.unitControl & 64;
    io.input[kInDimEnable] |= work.remote.controls.unitControl & 128;
    ApplyInputOverrides(io, c.state.module);
    EvaluateIoLogic(c);
    StampDetectorChanges(work);
    c.tasks.Finish();
}

void ClearCabinetFaultState(Controller& c) {
    Working& work = c.work;
    work.io.cabinetFlashCause = work.io.cabinetFlashCausePrev = work.monitor.cycleFailFlag =
        work.rings.sequenceFault = 0;
    work.monitor.phaseFault = work.monitor.phaseFaultPrev = work.monitor.preemptFault = 0;
}

void ResetFieldIo(Controller& c) {
    c.work.io.cmuStopCount = 0;
    BuildIoMaps(c);
    Clear(c.work.io.detectorInputs);
    ClearIoLogicState(c.work.io);
    ClearCabinetFaultState(c);
}

} // namespace caldrin

#include "EmulatedUnit.h"
#include "PlatformHooks.h"
#include <cstdio>

namespace firmware {
namespace {

// a request that begins with it gets it back in front of the answer
constexpr uint8_t kFrameMark = 0xC0;

void CountSent(ChannelCounters& counters, size_t bytes) {
    if (!bytes) return; // a message to the channel itself
    ++counters.txCount;
    counters.txBytes = uint16_t(counters.txBytes + bytes);
}

bool CountReceived(ChannelCounters& counters, size_t bytes, bool taken) {
    ++(taken ? counters.rxCount : counters.rxErrors);
    counters.rxBytes = uint16_t(counters.rxBytes + bytes);
    return taken;
}

} // namespace

EmulatedUnit::EmulatedUnit(std::string_view name, const UnitLayout& layout)
    : frame(layout.frame), instance(layout.instance), display(layout.display),
      queues(layout.queues), tasks(frame.scheduler, layout.tasks, layout.repeatGroup, *this),
      clock(frame.clock, instance.systemSeconds, layout.clockSettings),
      database(name.substr(0, 255), frame.database, layout.database, layout.transaction,
               layout.transactionRanges),
      transparentPort{frame.transparentPort, layout.portSettings, queues} {}

int EmulatedUnit::SetData(int code, int, int, uint32_t value) {
    switch (code) {
    case kCodeRunTenths:
        for (uint64_t steps = uint64_t(value) * TaskScheduler::kStepsPerTick; steps > 0; --steps)
            Run();
        return 0;
    case kCodeSystemTime:
        // Who follows the time of day must look anew. A host may also set it second by second.
        if (std::abs(int64_t(value) - clock.GetSystemSeconds()) > 1)
            frame.clock.hourChangePending = kOn;
        clock.SetSystemSeconds(value);
        return 0;
    case kCodePanelKey: display.pendingKey = uint8_t(value); return 0;
    default: return -1;
    }
}

void EmulatedUnit::GetScreen(BRENIX_SCREEN& screen) const {
    std::memcpy(screen.text, display.text, sizeof screen.text);
    screen.cursorColumn = display.cursorColumn;
    screen.cursorRow = display.cursorRow;
    screen.cursorVisible = frame.panel.panelCursorShown != 0;
}

void EmulatedUnit::GetUdpTx(BRENIX_UDPIO& datagram) {
    datagram.valid = std::exchange(instance.udpTxPending, 0) != 0;
    if (!datagram.valid) return;
    const ConstBytes content = instance.udpTxBuffer.Content();
    std::memcpy(datagram.peer, &instance.udpTxBuffer.peer, sizeof datagram.peer);
    std::ranges::copy(content, datagram.data);
    datagram.length = uint16_t(content.size());
}

void EmulatedUnit::SetUdpRx(const BRENIX_UDPIO& datagram) {
    instance.udpRxPending = 1;
    instance.udpRxBuffer.SetContent(
        {datagram.data, std::min<size_t>(datagram.length, sizeof datagram.data)});
    std::memcpy(BytesOf(instance.udpRxBuffer.peer).data(), datagram.peer, sizeof datagram.peer);
}

uint32_t EmulatedUnit::LogEvent(int module, int severity, int code, uint32_t value,
                                int information) {
    if (MessageBuffer* buffer =
            queues.Port(kLogPort).present ? queues.QueueGet(SysFreeQueue) : nullptr) {
        const DateTime now = clock.GetSystemDateTime();
        char line[101];
        std::snprintf(line, sizeof line, "%02d/%02d/%02d %02d:%02d:%02d %d [%d,%d] 0x%08x %d\n",
                      now.month, now.day, now.year, now.hour, now.minute, now.second, code, module,
                      severity, value, information);
        buffer->messageKind = kLogLineMessage;
        buffer->SetText(line);
        if (!queues.QueuePut(PortQueue(kLogPort), buffer)) queues.QueuePut(SysFreeQueue, buffer);
    }
    if (information != 1) {
        queues.Port(kMainProcessPort).present = false;
        LogOutputHook(uint8_t(value));
    }
    return value;
}

void EmulatedUnit::OpenPorts(std::span<const QueueDefinition> named) {
    queues.InitQueues(named);
    for (const int port : {kFilePort, kParallelIoPort, kUdpPort}) queues.OpenPort(port);
    for (const int port : kAsyncPort) queues.OpenPort(port);
    ExchangeParallelIo();
    instance.udpRxPending = instance.udpTxPending = 0;
}

void EmulatedUnit::CountStep() {
    ++frame.scheduler.pendingSubTicks;
    if (++instance.subTickCount < kStepsPerSecond) return;
    instance.subTickCount = 0;
    ++instance.systemSeconds;
}

void EmulatedUnit::RequestSave() {
    MessageBuffer* request = queues.Take();
    if (!request) return;
    request->savedChanges = frame.database.dbChangeMask;
    if (!queues.QueuePut(PortQueue(kFilePort), request)) return queues.Free(request);
    frame.database.dbChangeMask = frame.database.dbSaveRequest = 0;
}

void EmulatedUnit::WriteQueuedFile() {
    MessageBuffer* request = fileOutputEnabled ? queues.QueueGet(PortQueue(kFilePort)) : nullptr;
    if (!request) return;
    const uint32_t changes = request->savedChanges;
    queues.Free(request);
    if (database.Save()) return;
    // What the changes set off has happened; setting it off again each second would never let a
    // schedule search end.
    frame.database.dbChangeMask |= changes & ~(kConfigurationChanged | kIoMapChanged);
    frame.database.dbSaveRequest = 1;
}

void EmulatedUnit::ExchangeParallelIo() {
    while (MessageBuffer* output = queues.QueueGet(PortQueue(kParallelIoPort))) {
        if (output->messageKind == kOutputMessage)
            std::memcpy(instance.ioOutputBytes, output->data, sizeof instance.ioOutputBytes);
        queues.Free(output);
    }
    // one message at most, with the latest inputs
    MessageBuffer* const waiting = queues.QueueGetLocked(INPUTQUEUE);
    MessageBuffer* const input = waiting ? waiting : queues.Take();
    if (!input) return;
    input->inputMark = kParallelInputMark;
    input->ioType = instance.ioType;
    input->SetContent(instance.ioInputBytes);
    waiting ? queues.QueuePutLocked(INPUTQUEUE, input) : queues.QueuePut(INPUTQUEUE, input);
}

void EmulatedUnit::ServeAsyncLines() {
    for (int line = 1; line <= 4; ++line)
        while (MessageBuffer* message = queues.QueueGet(AsyncLineQueue(line))) {
            CountSent(instance.channelCounters[line - 1], message->Content().size());
            if (serialLine[line - 1]) serialLine[line - 1](*message);
            queues.Free(message);
        }
}

bool EmulatedUnit::ReceiveOnLine(int asyncLine, QueueId to, ConstBytes data,
                                 uint16_t stationAddress) {
    MessageBuffer* message = queues.Take();
    if (!message) return false;
    message->replyQueue = AsyncLineQueue(asyncLine);
    message->stationAddress = stationAddress;
    message->SetContent(data);
    return CountReceived(instance.channelCounters[asyncLine - 1], data.size(),
                         queues.Send(to, message));
}

bool EmulatedUnit::HandOutDatagram(QueueId from) {
    MessageBuffer* message = queues.QueueGet(from);
    if (!message) return false;
    // the host owns the socket: there is nothing to open anew
    if (message->messageKind == kReconfigureMessage) {
        queues.Free(message);
        return true;
    }
    MessageBuffer& out = instance.udpTxBuffer;
    const size_t mark = message->firstOctet == kFrameMark;
    const size_t length = std::min(message->Content().size(), sizeof out.data - mark);
    out.peer = message->peer;
    out.data[0] = kFrameMark;
    std::memcpy(out.data + mark, message->data, length);
    out.dataLength = uint16_t(length + mark);
    instance.udpTxPending = 1;
    ++instance.datagramsOut;
    CountSent(instance.channelCounters[kEthernetChannel], out.dataLength);
    queues.Free(message);
    return true;
}

void EmulatedUnit::TakeInDatagram(QueueId to, QueueId replyQueue) {
    MessageBuffer* message = instance.udpRxPending ? queues.Take() : nullptr;
    if (!message) return;
    instance.udpRxPending = 0;
    const ConstBytes content = instance.udpRxBuffer.Content();
    message->peer = instance.udpRxBuffer.peer;
    message->replyQueue = replyQueue;
    message->firstOctet = content.empty() ? 0 : content[0];
    message->SetContent(content.subspan(message->firstOctet == kFrameMark));
    const bool taken = CountReceived(instance.channelCounters[kEthernetChannel], content.size(),
                                     queues.Send(to, message));
    ++(taken ? instance.datagramsIn : instance.datagramsDropped);
}

} // namespace firmware

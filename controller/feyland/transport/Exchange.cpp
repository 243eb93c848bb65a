#include "transport/Exchange.h"

namespace feyland {

void ResetExchange(Station& s) {
    ExchangeState& exchange = s.work.exchange;
    exchange.msgInUse = exchange.msgGotResponse = exchange.expectedEchoes = 0;
    exchange.currentPort = -1;
    Clear(exchange.portTimers);
}

bool PutOrReport(Station& s, QueueId queue, MessageBuffer* buffer, int priority, const char* format,
                 LogPlace place) {
    if (s.queues.QueuePut(queue, buffer)) return true;
    s.SyslogSend(priority, format, place);
    s.queues.Free(buffer);
    return false;
}

bool FMSqueueHDLC(Station& s, unsigned port, MessageBuffer* message) {
    if (port > kAsync4) {
        s.SyslogSend(kLogError, "<%d>FMSqueueHDLC, interface %s not supported", PortName(port));
        s.queues.Free(message);
        return false;
    }
    s.SyslogSend(kLogError, "<%d>FMSqueueHDLC, que to interface %s ", PortName(port));
    if (!s.queues.QueuePut(AsyncLineQueue(int(port) + 1), message)) {
        s.SyslogSend(kLogError, "<%d>Up/Down Que Overrun @ %d, iface=%s", kAtSerialSend,
                     PortName(port));
        s.queues.Free(message);
        return false;
    }
    if (!s.queues.LineOpen(int(port) + 1))
        s.SyslogSend(kLogError, "<%d>Resource %d unavailable %d", kAsyncPort[port], kAtSerialSend);
    return true;
}

const char* PortName(unsigned port) {
    constexpr const char* kNames[] = {"hdlc1", "hdlc2", "hdlc3", "hdlc4", "udpio"};
    return port < std::size(kNames) ? kNames[port] : "";
}

PortTimer* TimerOfPort(Station& s, unsigned port) {
    return port < kHardwarePorts ? &s.work.exchange.portTimers[port] : nullptr;
}

uint8_t* AdaptiveStateOf(Station& s, ExchangeReference reference) {
    if (reference.intersection >= kIntersections) return nullptr;
    SslArea& area = s.work.adaptive.areas[reference.intersection];
    switch (reference.slot) {
    case kAdaptiveStatusSlot: return &area.status.state;
    case kAdaptiveConfigSlot: return &area.configuration.state;
    case kAdaptiveCommandSlot: return &area.command.state;
    default: return nullptr;
    }
}

bool EndAdaptiveExchange(Station& s, ExchangeStep outcome) {
    uint8_t* state = AdaptiveStateOf(s, std::exchange(s.work.exchange.sgStateRef, {}));
    if (state) *state = outcome;
    return state != nullptr;
}

} // namespace feyland

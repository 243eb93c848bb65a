#pragma once
#include "MessageQueues.h"

namespace firmware {

struct TransparentPortState {
    uint8_t portRequest;       // the port function that holds its line; 0: nobody
    uint16_t portRequestDelay; // tenths until the line is given back
};

// Plain text over an async line, for one user at a time: modem, time receiver or terminal. Replies
// arrive on TRANSQUEUE.
struct TransparentPort {
    TransparentPortState& state;
    const PortSettings& settings;
    MessageQueues& queues;

    bool Held() const { return state.portRequest != 0; }
    int LineOf(unsigned function) const {
        return function < 8 ? settings.portFunction[function].asyncLine : 0;
    }

    void Claim(uint8_t function, uint16_t tenths) { // old replies are dropped
        state = {function, tenths};
        queues.QueueMoveAll(TRANSQUEUE, FreeQueue);
    }

    bool Send(int line, std::string_view text, MessageKind kind = kTransparentMessage) {
        MessageBuffer* buffer = queues.Take();
        if (!buffer) return false;
        buffer->messageKind = kind;
        buffer->SetText(text);
        return queues.SendOnLine(line, buffer);
    }

    void Tick() {
        if (state.portRequestDelay == 0 || --state.portRequestDelay != 0 || !Held()) return;
        Send(LineOf(state.portRequest), {}, kPortRequestMessage);
        state.portRequest = 0;
    }
};

} // namespace firmware

#include "host/Routines.h"

// Sets the clock twice an hour from a receiver that speaks NMEA 0183.
namespace caldrin {
namespace {

enum GpsStep : uint8_t { kIdle, kSilence, kAsk, kAwaitReply, kSilenceAgain, kDone };
constexpr size_t kLongestSentence = 82;
constexpr uint16_t kReplyTenths = 80;

void SendSentence(TransparentPort& port, std::string_view sentence, uint16_t holdTenths) {
    port.Claim(kGpsPort, holdTenths);
    port.Send(port.LineOf(kGpsPort), sentence);
}

void GpsSendOutputsOff(TransparentPort& port) {
    if (!port.Held()) SendSentence(port, "$PGRMO,,2\r\n", 1);
}

bool ReadPairs(std::string_view text, uint8_t& first, uint8_t& second, uint8_t& third) {
    if (text.size() < 6 || text.substr(0, 6).find_first_not_of("0123456789") != text.npos)
        return false;
    const auto pair = [&](int at) { return uint8_t((text[at] - '0') << 4 | (text[at + 1] - '0')); };
    first = pair(0), second = pair(2), third = pair(4);
    return true;
}

// Nothing: the sentence has no end.
std::optional<GpsSyncStatus> ParseReply(std::string_view text, BcdTime& utc) {
    const size_t start = text.find("$GP");
    if (start >= kLongestSentence) return kGpsBadReply;
    text.remove_prefix(start + 1);
    uint8_t sum = 0, commas = 0;
    bool timed = false, dated = false;
    for (size_t at = 0; at < std::min(text.size(), kLongestSentence); sum ^= text[at++]) {
        const std::string_view rest = text.substr(at + 1);
        if (text[at] == '*') {
            const char digits[] = {"0123456789ABCDEF"[sum >> 4], "0123456789ABCDEF"[sum & 15], 0};
            return rest.starts_with(digits) && timed && dated ? kGpsOk : kGpsBadReply;
        }
        if (text[at] != ',') continue;
        if (++commas == 1) timed = ReadPairs(rest, utc.hour, utc.minute, utc.second);
        if (commas == 2 && !rest.starts_with('A')) return kGpsNoSignal;
        if (commas == 9) dated = ReadPairs(rest, utc.day, utc.month, utc.year);
    }
    return {};
}

void TakeReply(Controller& c, const MessageBuffer& reply) {
    GpsState& gps = c.work.panel.gps;
    DateTime time{};
    const auto status =
        ParseReply({reinterpret_cast<const char*>(reply.data), reply.Content().size()}, time.bcd);
    if (status) gps.gpsSyncStatus = *status;
    if (status != kGpsOk) return;
    gps.gpsLastAttempt = gps.gpsLastSync = c.frame.clock.clockBcd;
    c.clock.SetClockFromDateTime(ClockForm::SystemBcd, time);
    c.work.coord.clockChanged = kOn;
}

GpsStep AwaitOccasion(Controller& c) {
    GpsState& gps = c.work.panel.gps;
    const BcdTime& now = c.frame.clock.clockBcd;
    const bool due = now.second == 0x10 && (now.minute == 0x13 || now.minute == 0x43);
    if (gps.gpsHoldoffTicks) {
        --gps.gpsHoldoffTicks;
    } else if (!c.transparentPort.LineOf(kGpsPort)) {
        gps.gpsSyncStatus = kGpsNoPort;
    } else if (std::exchange(gps.gpsResyncRequest, 0) || due) {
        gps.gpsLastAttempt = now;
        return kSilence;
    }
    return kIdle;
}

GpsStep AskForTime(TransparentPort& port) {
    if (port.Held()) return kAsk;
    if (!port.LineOf(kGpsPort)) return kIdle;
    SendSentence(port, "$PGRMO,GPRMC,1\r\n", kReplyTenths);
    return kAwaitReply;
}

GpsStep AwaitReply(Controller& c) {
    uint16_t& holdTimer = c.transparentPort.state.portRequestDelay;
    if (MessageBuffer* reply = c.queues.QueueGet(TRANSQUEUE)) {
        holdTimer = 1;
        TakeReply(c, *reply);
        c.queues.Free(reply);
    } else if (holdTimer) {
        return kAwaitReply;
    } else {
        c.work.panel.gps.gpsSyncStatus = kGpsNoReply;
    }
    return kSilenceAgain;
}

GpsStep Step(Controller& c, uint8_t step) {
    switch (step) {
    case kIdle: return AwaitOccasion(c);
    case kSilence: GpsSendOutputsOff(c.transparentPort); return kAsk;
    case kAsk: return AskForTime(c.transparentPort);
    case kAwaitReply: return AwaitReply(c);
    case kSilenceAgain: GpsSendOutputsOff(c.transparentPort); return kDone;
    default: return kIdle;
    }
}

} // namespace

void GpsTimeSyncStep(Controller& c) {
    uint8_t& step = c.work.panel.gps.gpsSyncState;
    step = Step(c, step);
}

} // namespace caldrin

#include "transport/Exchange.h"
#include "transport/PmppFrame.h"

namespace feyland {
namespace {

constexpr uint32_t kAllStations = 63;
constexpr uint16_t kInternetFamily = 2;

struct Addressee {
    uint32_t address; // IPv4, or of a station on a serial line
    uint16_t udpPort;
    bool individual;
};

ConstBytes RequestOf(const ExchangeState& exchange) {
    return {exchange.requestBuffer,
            std::min<size_t>(exchange.requestLength, sizeof exchange.requestBuffer)};
}

uint32_t FMSsslAddress(Station& s, const CommandMessage& command) {
    const IntersectionSetup& intersection = s.db.intersectionSetup[command.intersection];
    const bool broadcast = command.slot.commandIntersection == kWholeSection;
    if (command.ifType == kT2NPN)
        return broadcast ? kAllStations : uint32_t(intersection.stationID);
    if (command.ifType == kUDPIP || command.ifType == kPMPIP)
        return broadcast ? s.db.sectionSetup[command.section].sectionAddress
                         : intersection.intersectionAddress;
    if (broadcast)
        s.SyslogSend(kLogError, "<%d>FMSsslDown(): Unknown transport to broadcast");
    else
        s.SyslogSend(kLogError, "<%d>FMSsslDown(): Unknown transport (%d)", command.ifType);
    return kNoAddress;
}

// Frames the request in its buffer; for an address that is no intersection's it stays as it is.
// False: it is too long.
bool FMSpmppFrame(Station& s, const Addressee& to) {
    ExchangeState& exchange = s.work.exchange;
    const auto addressed = [&](const IntersectionSetup& setup) {
        return setup.intersectionAddress == to.address;
    };
    const IntersectionSetup* match = std::ranges::find_if(s.db.intersectionSetup, addressed);
    if (match == std::end(s.db.intersectionSetup)) {
        s.SyslogSend(kLogError, "<%d>could not find address match for intersection %d", to.address);
        return true;
    }
    const auto length = PmppEncodeFrame({match->stationID, !to.individual, kPmppSnmp, kPmppPoll},
                                        exchange.requestBuffer, exchange.requestLength);
    if (length)
        exchange.requestLength = uint16_t(*length);
    else
        s.SyslogSend(kLogError, "<%d>FMSsslDown(): Encoding error: %d", kTooBig);
    return length.has_value();
}

void FMSudpSend(Station& s, const Addressee& to) {
    s.work.exchange.msgGotResponse = 0;
    MessageBuffer* message = s.queues.Take();
    if (!message) return;
    message->peer = {
        kInternetFamily, {uint8_t(to.udpPort >> 8), uint8_t(to.udpPort)}, AddressOf(to.address)};
    message->individual = to.individual;
    message->SetContent(RequestOf(s.work.exchange));
    PutOrReport(s, UDPOUTQUEUE, message, kLogError, "<%d>Down Que Overrun @ %d", kAtUdpSend);
    s.SyslogSend(kLogInfo, "<%d>Sending message to %s[%d]",
                 DottedAddress(AddressOf(to.address)).text, to.udpPort);
}

void FMShdlcSend(Station& s, const Addressee& to, int port) {
    MessageBuffer* message = s.queues.Take();
    if (!message) return;
    message->stationAddress = uint16_t(to.address);
    message->individual = to.individual;
    message->protocolIdentifier = kPmppSnmp;
    message->messageKind = kOutputMessage;
    message->SetContent(RequestOf(s.work.exchange));
    s.SyslogSend(kLogInfo, "<%d>Sending message to %s[station %d]", PortName(port), to.address);
    FMSqueueHDLC(s, port, message);
}

std::optional<CommandMessage> TakeCommand(Station& s) {
    MessageBuffer* buffer = s.queues.QueueGet(COMMANDQUEUE);
    if (!buffer) return {};
    CommandMessage command;
    std::memcpy(&command, buffer->data, sizeof command);
    s.queues.Free(buffer);
    return command;
}

void StartTimer(Station& s, const CommandMessage& command, const Addressee& to, int port) {
    PortTimer& timer = s.work.exchange.portTimers[port];
    timer.timeCount = s.db.retryTimes[port].timeout;
    timer.retryCount = 0;
    if (!to.individual) {
        s.work.exchange.expectedEchoes +=
            uint32_t(std::ranges::distance(MembersOf(s, command.section)));
        return;
    }
    timer = {timer.timeCount, s.db.retryTimes[port].retries, to.address, to.udpPort,
             command.intersection};
    ++s.work.sections.counters[command.intersection].requestCount;
    s.work.sections.intersection[command.intersection].commStatus = kRequestOutstanding;
}

// Answers the port on which a request went out, or -1.
int FMSsslDownNext(Station& s) {
    ExchangeState& exchange = s.work.exchange;
    const std::optional<CommandMessage> command = TakeCommand(s);
    if (!command) return -1;
    exchange.currentTransport = command->ifType;
    exchange.sgStateRef = command->adaptiveState;
    const IntersectionSetup& setup = s.db.intersectionSetup[command->intersection];
    const Addressee to{.address = FMSsslAddress(s, *command),
                       .udpPort = command->ifType == kT2NPN ? uint16_t(0) : uint16_t(setup.udpPort),
                       .individual = command->slot.commandIntersection != kWholeSection};
    if (const int error = FMSmakeTmpMsg(s, *command)) {
        if (error != kNothingToSend)
            s.SyslogSend(kLogError, "<%d>FMSsslDown(): Encoding error: %d", error);
        return -1;
    }
    if (command->ifType == kPMPIP && !FMSpmppFrame(s, to)) return -1;

    exchange.msgInUse = 1;
    const int port = setup.ifPhysAddress;
    if (command->ifType < kT2NPN || command->ifType > kPMPIP || port >= kHardwarePorts) {
        s.SyslogSend(kLogError, "<%d>FMSsslDown(): Unknown transport interface");
        return -1;
    }
    if (command->ifType == kT2NPN) {
        s.SyslogSend(kLogInfo, "<%d>FMSsslDown(): Sending hdlc msg to int %d address %d",
                     command->intersection + 1, to.address);
        FMShdlcSend(s, to, port);
    } else {
        FMSudpSend(s, to);
    }
    StartTimer(s, *command, to, port);
    return port;
}

void Retransmit(Station& s, int port) {
    PortTimer& timer = s.work.exchange.portTimers[port];
    s.SyslogSend(kLogWarning, "<%d>FMSsslDown(%d): interface %d timeCount %d retryCount %d",
                 kAtTimeOut, port, timer.timeCount, timer.retryCount);
    --timer.retryCount;
    timer.timeCount = s.db.retryTimes[port].timeout;
    const Addressee to{timer.retransmitAddress, timer.retransmitPort, true};
    if (s.work.exchange.currentTransport == kT2NPN) {
        s.SyslogSend(kLogWarning, "<%d>FMSsslDown(%d): interface %d retransmit to %08x",
                     kAtRetransmission, port, to.address);
        FMShdlcSend(s, to, port);
    } else {
        FMSudpSend(s, to);
    }
    if (timer.retransmitIntersection < kIntersections)
        ++s.work.sections.counters[timer.retransmitIntersection].requestCount;
}

// False: the request has been answered, or is given up.
bool StillWaiting(Station& s) {
    ExchangeState& exchange = s.work.exchange;
    PortTimer* timer = TimerOfPort(s, exchange.currentPort);
    if (!timer) return false;
    if (timer->timeCount > 0) return --timer->timeCount, true;
    if (timer->retryCount > 0) return Retransmit(s, exchange.currentPort), true;
    if (!exchange.msgGotResponse && exchange.msgInUse && EndAdaptiveExchange(s, kExchangeRefused))
        s.SyslogSend(kLogDebug, "<%d>SG_POLL_FAIL intersection %d", exchange.polledIntersection);
    return false;
}

void ForwardCentralRequest(Station& s) {
    ExchangeState& exchange = s.work.exchange;
    MessageBuffer* request = s.queues.Take();
    if (!request) return;
    *request = exchange.centralPacket;
    exchange.centralPending = kCentralForwarded;
    if (PortTimer* timer = TimerOfPort(s, exchange.centralPort)) {
        timer->timeCount = s.db.retryTimes[exchange.centralPort].timeout;
        timer->retryCount = 0;
    }
    FMSqueueHDLC(s, exchange.centralPort, request);
    s.SyslogSend(kLogInfo,
                 "<%d>Sending CENTRAL message to local on port %s "
                 "++++++++++++++++++++++++++++++++++++++++++",
                 PortName(exchange.centralPort));
}

} // namespace

void FMSsslDown(Station& s) {
    ExchangeState& exchange = s.work.exchange;
    if (StillWaiting(s)) return;
    if (!exchange.msgGotResponse) exchange.msgInUse = 0;
    if (exchange.msgInUse) return s.SyslogSend(kLogInfo, "<%d>FMSsslDown(): message in use");
    if (exchange.centralPending == kCentralStored) ForwardCentralRequest(s);
    exchange.currentPort = FMSsslDownNext(s);
}

} // namespace feyland

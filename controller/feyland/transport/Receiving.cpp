#include "transport/Exchange.h"
#include "transport/PmppFrame.h"

namespace feyland {
namespace {

constexpr size_t kShortestDatagram = 30, kEchoLength = 20;

constexpr QueueId kSerialResponseQueues[] = {AS1CMDRESPQUEUE, AS2CMDRESPQUEUE[0],
                                             AS2CMDRESPQUEUE[1], AS2CMDRESPQUEUE[2]};

// A free buffer with the same content; null, with a line in the log, when there is none.
MessageBuffer* CopyOf(Station& s, const MessageBuffer& message, int priority) {
    MessageBuffer* copy = s.queues.Take();
    if (copy)
        *copy = message;
    else
        s.SyslogSend(priority, "<%d>resppkt: queue full!");
    return copy;
}

void StopWaitingFor(Station& s, int intersection, MessageBuffer& answer) {
    if (PortTimer* timer = TimerOfPort(s, s.db.intersectionSetup[intersection].ifPhysAddress))
        timer->timeCount = timer->retryCount = 0;
    s.work.exchange.msgGotResponse = 1;
    answer.intersection = uint8_t(intersection);
}

// Unframes it if need be, and answers its PDU.
std::optional<uint8_t> FMSisSnmpDatagram(MessageBuffer& datagram) {
    if (datagram.dataLength < kShortestDatagram) return {};
    if (datagram.data[0] == kPmppFlag && PmppDecodeFrame(datagram.data, datagram.dataLength) != 0)
        return {};
    SnmpMessage message;
    if (SnmpDecodeRequest(message, datagram.Content()) >= kUnanswered) return {};
    return message.pdu;
}

// -1: it is not from the intersection that was polled last.
int FMSpolledSource(const Station& s, const Ipv4Address& source) {
    const uint32_t polled = s.work.exchange.polledIntersection;
    return SectionOf(s, polled) != kNoSection &&
                   s.db.intersectionSetup[polled].intersectionAddress == NumberOf(source)
               ? int(polled)
               : -1;
}

// The answer to any SET ends as its request does, so only a broadcast is compared: its echoes may
// never come.
bool IsOwnBroadcast(Station& s, const MessageBuffer& datagram) {
    ExchangeState& exchange = s.work.exchange;
    if (exchange.expectedEchoes == 0) return false;
    --exchange.expectedEchoes;
    const ConstBytes content = datagram.Content();
    if (content.size() <= kEchoLength) {
        s.SyslogSend(kLogError, "<%d>SSL message length too short %d", datagram.dataLength);
        return false;
    }
    const bool echo =
        exchange.request.broadcast &&
        std::ranges::equal(content.last(kEchoLength),
                           std::span(exchange.requestBuffer, content.size()).last(kEchoLength));
    const DottedAddress source(datagram.peer.address);
    if (echo)
        s.SyslogSend(kLogDebug, "<%d>discarding broadcast response from %s", source.text);
    else
        s.SyslogSend(kLogInfo, "<%d>unable to discard possible broadcast response from %s",
                     source.text);
    return echo;
}

void TakeAnswer(Station& s, const MessageBuffer& datagram, int intersection) {
    s.SyslogSend(kLogInfo, "<%d>FMSudpIO got a message from intersection %d", intersection + 1);
    MessageBuffer* answer = IsOwnBroadcast(s, datagram) ? nullptr : CopyOf(s, datagram, kLogAlert);
    if (!answer) return;
    StopWaitingFor(s, intersection, *answer);
    PutOrReport(s, RESPONSEQUEUE, answer, kLogError, "<%d>UDP Que Overrun @ %d", kAtUdpInput);
}

// A late answer of another intersection comes this way too, and is no sign of life from a central
// system.
void TakeCentralMessage(Station& s, const MessageBuffer& datagram, uint8_t pdu) {
    s.SyslogSend(kLogError, "<%d>Message from Central %s",
                 DottedAddress(datagram.peer.address).text);
    MessageBuffer* request = CopyOf(s, datagram, kLogAlert);
    if (!request) return;
    request->replyQueue = UDPOUTQUEUE;
    const bool queued =
        PutOrReport(s, SNMPQUEUE, request, kLogAlert, "<%d>UDP Que Overrun @ %d", kAtUdpInput);
    if (queued && (pdu == kGetRequest || pdu == kGetNextRequest || pdu == kSetRequest))
        s.work.unit.centralContactCountdown = s.db.backupTime;
}

enum SerialKind { kForOtherPort = 1, kAnswerToStation, kAnswerToCentral, kForStation, kForNobody };
struct Classified {
    int intersection;
    SerialKind kind;
};

Classified FMSclassifyAddress(Station& s, uint16_t address, int port) {
    ExchangeState& exchange = s.work.exchange;
    if (address == s.db.generalParms.stationID) return {-1, kForStation};
    for (int intersection = 0; intersection < kIntersections; ++intersection) {
        const IntersectionSetup& setup = s.db.intersectionSetup[intersection];
        if (setup.stationID != address) continue;
        if (setup.ifPhysAddress == port)
            return {intersection, exchange.centralPending == kCentralForwarded ? kAnswerToCentral
                                                                               : kAnswerToStation};
        exchange.centralAddress = address;
        exchange.centralReturnPort = port;
        return {intersection, kForOtherPort};
    }
    return {-1, kForNobody};
}

void StoreCentralRequest(Station& s, const MessageBuffer& request, int intersection) {
    ExchangeState& exchange = s.work.exchange;
    exchange.centralPacket = request;
    exchange.centralPacket.individual = 1;
    exchange.centralPacket.messageKind = kOutputMessage;
    exchange.centralPending = kCentralStored;
    exchange.centralPort = s.db.intersectionSetup[intersection].ifPhysAddress;
    s.SyslogSend(kLogInfo, "<%d>unsolicited request from %d", request.stationAddress);
    s.SyslogSend(kLogInfo,
                 "<%d>storing Central data packet for intersection %d destined for iface %s",
                 intersection, PortName(exchange.centralPort));
}

// Takes the buffer over.
void ReturnToCentral(Station& s, MessageBuffer* answer) {
    ExchangeState& exchange = s.work.exchange;
    const char* portName = PortName(exchange.centralReturnPort);
    if (exchange.centralAddress == 0) {
        s.SyslogSend(kLogInfo, "<%d>local to central failed to interface %s address %d", portName,
                     exchange.centralAddress);
        return s.queues.Free(answer);
    }
    s.SyslogSend(kLogInfo, "<%d>returning local message to interface %s address %d", portName,
                 exchange.centralAddress);
    exchange.centralAddress = 0;
    exchange.centralPending = kNoCentralRequest;
    answer->individual = 0;
    answer->protocolIdentifier = kPmppSnmp;
    answer->messageKind = kOutputMessage;
    FMSqueueHDLC(s, exchange.centralReturnPort, answer);
}

void FMShdlcInput(Station& s, int port) {
    MessageBuffer* message = s.queues.QueueGet(kSerialResponseQueues[port]);
    if (!message) return;
    s.SyslogSend(kLogInfo, "<%d>Data came on interface %s", PortName(port));
    const auto [intersection, kind] = FMSclassifyAddress(s, message->stationAddress, port);
    s.SyslogSend(
        kLogError, "<%d>Search for one intersection returned %d type %d ssmport=%d ssmaddr=%d",
        intersection, kind, s.work.exchange.centralReturnPort, s.work.exchange.centralAddress);
    switch (kind) {
    case kForOtherPort: StoreCentralRequest(s, *message, intersection); break;
    case kAnswerToCentral: return ReturnToCentral(s, message);
    case kAnswerToStation:
        if (MessageBuffer* answer = CopyOf(s, *message, kLogError)) {
            StopWaitingFor(s, intersection, *answer);
            PutOrReport(s, RESPONSEQUEUE, answer, kLogError, "<%d>Async Que Overrun @ %d",
                        kAtSerialInput);
        }
        break;
    case kForStation:
        if (MessageBuffer* request = CopyOf(s, *message, kLogError)) {
            request->replyQueue = AsyncLineQueue(port + 1);
            PutOrReport(s, SNMPQUEUE, request, kLogError, "<%d>UDP Que Overrun @ %d",
                        kAtSerialInput);
        }
        break;
    case kForNobody: break;
    }
    s.queues.Free(message);
}

} // namespace

void FMSudpIO(Station& s) {
    MessageBuffer* datagram = s.queues.QueueGet(UDPINQUEUE);
    if (!datagram) return;
    if (const auto pdu = FMSisSnmpDatagram(*datagram)) {
        const int intersection =
            s.work.unit.runActive ? FMSpolledSource(s, datagram->peer.address) : -1;
        intersection >= 0 ? TakeAnswer(s, *datagram, intersection)
                          : TakeCentralMessage(s, *datagram, *pdu);
    }
    s.queues.Free(datagram);
}

void FMShdlcInputAll(Station& s) {
    for (int port = kAsync1; port <= kAsync4; ++port) FMShdlcInput(s, port);
}

} // namespace feyland

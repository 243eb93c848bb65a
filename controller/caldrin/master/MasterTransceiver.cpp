#include "master/SystemMaster.h"

namespace caldrin {
namespace {

class RequestExchange {
public:
    explicit RequestExchange(Controller& c)
        : c(c), master(c.work.master), tx(master.polling.tx),
          local(c.db.master.localTable[tx.local % kLocals]),
          localIp(c.db.master.localIpAddress[tx.local % kLocals]),
          line(c.transparentPort.LineOf(kMasterPort)) {}

    void Step() {
        if (!c.queues.LineOpen(line)) {
            tx.txState = kTxFailed;
        } else if (tx.txState == kTxReady || tx.txState == kTxRetry) {
            Send();
        } else if (MessageBuffer* message = c.queues.QueueGet(MASTERQUEUE)) {
            Receive(message);
        } else if (tx.txState == kTxSent && tx.txReplySeconds == 0) {
            tx.txState = tx.txRetries ? kTxRetry : kTxFailed;
            CountDown(tx.txRetries);
        }
    }

private:
    bool Relaying() const { return tx.masterRequestKind == kRelayRequest; }

    void Send() {
        if (tx.txState == kTxReady) tx.txRetries = Relaying() ? 0 : 3;
        tx.txReplySeconds = 4;
        tx.txState = kTxFailed;
        MessageBuffer* message = c.queues.Take();
        if (!message) return;
        if (Relaying()) {
            *message = master.polling.relayMessage;
            c.queues.SendOnLine(line, message);
        } else if (Encode(*message)) {
            Route(message);
        } else {
            return c.queues.Free(message);
        }
        tx.txState = kTxSent;
    }

    bool Encode(MessageBuffer& message) {
        VariableBinding binding{};
        OidToBer(tx.name, binding.name);
        binding.value.tag = kTagNull;
        if (tx.masterRequestKind == kPatternRequest)
            binding.value.SetInteger(kTagInteger, tx.value);
        if (tx.masterRequestKind == kTimeRequest) {
            c.clock.UpdateLocalTime();
            binding.value.SetInteger(kTagCounter, c.frame.clock.localSeconds);
        }
        return BuildManagerRequest(binding.value.tag == kTagNull ? kGetRequest : kSetRequest,
                                   c.communities.master, binding, message);
    }

    void Route(MessageBuffer* message) {
        constexpr uint16_t kInternet = 2;
        message->messageKind = kOutputMessage;
        if (local.address == c.work.now.comm.controllerAddress ||
            (localIp && localIp == c.db.ports.ip[0].address)) {
            message->replyQueue = MASTERQUEUE;
            message->fromOwnUnit = true;
            c.queues.Send(SNMPQUEUE, message);
        } else if (localIp) {
            message->peer = {
                kInternet, {uint8_t(local.udpPort >> 8), uint8_t(local.udpPort)}, localIp};
            c.queues.Send(UDPQUEUE, message);
        } else {
            message->stationAddress = local.address;
            c.queues.SendOnLine(line, message);
        }
    }

    void Receive(MessageBuffer* message) {
        PollingState& polling = master.polling;
        if (message->replyQueue != NoQueue &&
            message->replyQueue == AsyncLineQueue(c.transparentPort.LineOf(kRelayPort))) {
            master.relayHoldTenths = 10 * c.db.comm.relayHoldSeconds;
            if (!std::exchange(polling.relayPending, kOn)) polling.relayMessage = *message;
        } else if (tx.txState == kTxSent && Relaying()) {
            tx.txState = kTxAnswered;
            message->messageKind = kOutputMessage;
            c.queues.Send(polling.relayMessage.replyQueue, message);
            return;
        } else if (tx.txState == kTxSent && FromDestination(*message)) {
            TakeAnswer(*message);
        }
        c.queues.Free(message);
    }

    bool FromDestination(const MessageBuffer& message) const {
        return message.fromOwnUnit || message.stationAddress == local.address ||
               (localIp && message.peer.address == localIp);
    }

    // A late answer to an earlier request names another object.
    void TakeAnswer(const MessageBuffer& message) {
        SnmpMessage answer;
        if (SnmpDecodeRequest(answer, message.Content()) || answer.pdu != kGetResponse ||
            answer.dynamicObjectNumber)
            return;
        if (answer.errorStatus) tx.txState = kTxFailed;
        if (answer.errorStatus || answer.bindingCount == 0 ||
            OidFromBer(answer.bindings[0].name.Octets()) != tx.name)
            return;
        const SnmpValue& value = answer.bindings[0].value;
        tx.value = value.tag == kTagOctets && value.length ? value.data[0] : 0;
        if (IsIntegerTag(value.tag)) tx.value = value.integer;
        tx.txState = kTxAnswered;
    }

    Controller& c;
    MasterState& master;
    Transceiver& tx;
    const LocalRecord& local;
    const Ipv4Address localIp;
    const int line;
};

} // namespace

void PrepareRequest(Controller& c, int local, const Oid& name, uint32_t value) {
    Transceiver& tx = c.work.master.polling.tx;
    tx = {.masterRequestKind = tx.masterRequestKind,
          .local = uint8_t(local),
          .txState = kTxReady,
          .name = name,
          .value = value};
}

void MasterTransceiver(Controller& c) {
    RequestExchange(c).Step();
}

} // namespace caldrin

#include "snmp/MessageNames.h"
#include "snmp/StationObjects.h"
#include "transport/Exchange.h"
#include "transport/PmppFrame.h"

namespace feyland {
namespace {

constexpr Oid kLocalSpecFunct = NemaOid("4.2.10.9.1.1.8");

void FMSresponseSeen(Station& s, int intersection) {
    IntersectionCounters& counters = s.work.sections.counters[intersection];
    counters.silenceSeconds = 0;
    ++counters.responseCount;
    s.work.sections.intersection[intersection].commStatus = kResponded;
}

// The places of a request that hold a binding; a message carries them without the gaps.
auto UsedPlaces(const OutgoingRequest& request) {
    return std::views::iota(0, int(std::size(request.binding))) |
           std::views::filter([&](int place) { return request.binding[place].used; });
}

bool NamesMatch(Station& s, const SnmpMessage& response) {
    const OutgoingRequest& request = s.work.exchange.request;
    for (size_t carried = 0; const int place : UsedPlaces(request)) {
        const RequestBinding& asked = request.binding[place];
        const ConstBytes name(asked.name, std::min<size_t>(asked.nameLength, sizeof asked.name));
        const ConstBytes answered = carried < response.bindingCount
                                        ? response.bindings[carried++].name.Octets()
                                        : ConstBytes();
        if (answered.size() >= name.size() && std::ranges::equal(answered.first(name.size()), name))
            continue;
        s.SyslogSend(kLogError, "<%d>Varbind mismatch Seq-%d[varbind%d]",
                     response.requestId.integer, place);
        return false;
    }
    return true;
}

int StoreValue(Station& s, int place, const SnmpValue& value) {
    const RequestBinding& asked = s.work.exchange.request.binding[place];
    const SnmpObject* object = StationObjectTable().Numbered(asked.stationObject);
    if (!object) return kNoSuchName;
    SnmpResolution target;
    if (const int status = SNMP_GetObjectSpec(s, target, object->NameOf(asked.instance)))
        return status;
    if (target.object->oid != kLocalSpecFunct) return StoreAnswer(s, target, value);
    // a binding for each
    uint8_t& bits = s.work.sections.intersection[target.index[0] - 1].localSpecFunct;
    if (value.tag == kTagInteger)
        bits = uint8_t(value.integer ? bits | 1 << place : bits & ~(1 << place));
    return kNoError;
}

// Values that fit are kept even when others don't.
void StoreValues(Station& s, const SnmpMessage& response) {
    const uint32_t requestId = response.requestId.integer;
    int defined = 0, accepted = 0;
    for (const int place : UsedPlaces(s.work.exchange.request)) {
        if (const int status = StoreValue(s, place, response.bindings[defined++].value))
            s.SyslogSend(kLogError, "<%d>varbinderror(%d) Seq-%d[%d]", status, requestId, place);
        else
            ++accepted;
    }
    if (accepted != defined)
        return s.SyslogSend(kLogNotice,
                            "<%d>Varbind mismatch Seq-%d[varsdefined=%d, varsaccepted=%d]",
                            requestId, defined, accepted);
    if (EndAdaptiveExchange(s, kExchangeAnswered))
        s.SyslogSend(kLogDebug, "<%d>SG_POLL_PASS intersection %d",
                     s.work.exchange.polledIntersection);
    s.SyslogSend(kLogDebug, "<%d>Validated message Seq-%d[varbinds 1..%d]", requestId, accepted);
}

void FMSvalidateResponse(Station& s, const SnmpMessage& response) {
    OutgoingRequest& request = s.work.exchange.request;
    const uint32_t expected = std::exchange(request.requestId, 0); // it is answered once
    const uint32_t answered = response.dynamicObjectNumber ? 0 : response.requestId.integer;
    if (answered != expected || expected == 0)
        return s.SyslogSend(kLogInfo, "<%d>validate ssl seq = %d != ssm seq %d", answered,
                            expected);
    if (response.errorStatus != kNoError)
        return s.SyslogSend(kLogNotice, "<%d>snmpError seq=%d error=%d errorIndex=%d", answered,
                            response.errorStatus, response.errorIndex);
    if (!NamesMatch(s, response)) return;
    if (request.pdu == kSetRequest)
        EndAdaptiveExchange(s, kExchangeAnswered);
    else
        StoreValues(s, response);
}

// The first sync status that arrives after the time base has gone to another event has the section
// synchronised anew.
void NoteSyncStatus(Station& s, int intersection) {
    if (!std::exchange(s.work.exchange.syncStatusStored, 0)) return;
    const int section = SectionOf(s, intersection);
    if (section != kNoSection && s.db.controlMode[section].ssmSystemSyncControlEnable == kEnabled &&
        FMStimebaseEventChanged(s))
        s.work.sections.control[section].syncRequest = 1;
}

} // namespace

void FMSresponseTask(Station& s) {
    MessageBuffer* message = s.queues.QueueGet(RESPONSEQUEUE);
    if (!message) return;
    const int intersection = message->intersection;
    FMSresponseSeen(s, intersection);
    if (s.db.intersectionSetup[intersection].ifType == kPMPIP && message->data[0] == kPmppFlag)
        PmppDecodeFrame(message->data, message->dataLength);
    SnmpMessage response;
    if (const int status = SnmpDecodeRequest(response, message->Content())) {
        s.SyslogSend(kLogNotice, "<%d>SNMP_DeserializeMessage(%s) seq %d",
                     SnmpResultName(status).text, s.work.exchange.request.requestId);
    } else {
        FMSvalidateResponse(s, response);
        NoteSyncStatus(s, intersection);
    }
    s.queues.Free(message);
    s.work.exchange.msgInUse = s.work.exchange.msgGotResponse = 0; // however it went
    EndAdaptiveExchange(s, kExchangeRefused);                      // unless it has ended well
}

} // namespace feyland

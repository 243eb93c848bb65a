#include "snmp/MessageNames.h"
#include "snmp/StationObjects.h"
#include "transport/Exchange.h"

namespace feyland {
namespace {

constexpr uint16_t kHighestRequestNumber = 32767;
constexpr size_t kShortestOid = 7;
constexpr Oid kCommandedSpecFunct = NemaOid("4.2.10.10.1.1.16");

constexpr int kDetectorDefinition = 6, kSensorsOfRequest = 2;
enum SensorObject : uint8_t {
    kSequenceObject = 15,
    kPeriodObject,
    kVolumeObject,
    kOccupancyObject
};

// Rewrites the detector definition for the intersection's next two sensors that are due.
int FMSmakeVolOccMsg(Station& s, int intersection) {
    const auto isDue = [&](int sensor) { return s.work.sensors.sample[sensor].sensorUpdate != 0; };
    auto sensors = std::views::iota(0, kSensors) | std::views::filter([&](int sensor) {
                       return s.db.sensor[sensor].sensorSourceIntersection == intersection + 1;
                   });
    MessageDefinition& definition = s.db.messageDefinition[kDetectorDefinition - 1] = {};
    const auto dueCount = int(std::ranges::count_if(sensors, isDue));
    s.SyslogSend(kLogNotice, "<%d>FMSmakeVolOccMsg: found %d sensors for intersection %d", dueCount,
                 intersection + 1);
    if (dueCount == 0)
        for (const int sensor : sensors) s.work.sensors.sample[sensor].sensorUpdate = 1;

    int taken = 0;
    MessageVariable* next = definition.variable;
    for (const int sensor : sensors) {
        if (!isDue(sensor)) continue;
        s.SyslogSend(kLogNotice,
                     "<%d>FMSmakeVolOccMsg: sensor %d for intersection %d needs updating", sensor,
                     intersection + 1);
        for (const uint8_t object :
             {kSequenceObject, kPeriodObject, kVolumeObject, kOccupancyObject}) {
            const uint8_t detector =
                object >= kVolumeObject ? s.db.sensor[sensor].sensorSourceDetNumber : 0;
            *next++ = {.sslIndex = {1, {detector}},
                       .ssmIndex = {1, {uint8_t(sensor + 1)}},
                       .objectNumber = object};
        }
        s.work.sensors.sample[sensor].sensorUpdate = 0;
        if (++taken == kSensorsOfRequest) break;
    }
    return taken ? kNoError : kNothingToSend;
}

// An object's identifier with an instance behind it, as BER content.
struct InstanceName {
    InstanceName(ConstBytes object, ConstBytes index)
        : indexAt(object.size()), length(indexAt + index.size()) {
        std::ranges::copy(index, std::ranges::copy(object, octets).out);
    }
    ConstBytes Octets() const { return {octets, length}; }
    LogText<128> Dotted() const {
        LogText<128> dotted{};
        OidToText(Octets(), dotted.text);
        return dotted;
    }
    void SetFirstIndex(int index) {
        octets[indexAt] = uint8_t(index);
        length = std::max(length, indexAt + 1);
    }

    uint8_t octets[sizeof RequestBinding::name];
    size_t indexAt, length;
};

class RequestBuilder {
public:
    RequestBuilder(Station& s, const CommandMessage& command)
        : s(s), exchange(s.work.exchange), command(command),
          definition(command.slot.commandMsgDefNumber), operation(command.slot.commandOpCode),
          operationName(OperationName(operation)), definitionName(CommandTypeName(definition)) {}

    int Build() {
        if (exchange.requestNumber >= kHighestRequestNumber) exchange.requestNumber = 0;
        if (const int fault = CheckDefinition()) return fault;
        exchange.request = {.broadcast = command.slot.commandIntersection == kWholeSection};
        exchange.polledIntersection = command.intersection;
        if (definition == kDetectorDefinition &&
            FMSmakeVolOccMsg(s, command.intersection) == kNothingToSend)
            return kNothingToSend;
        if (operation < kSnmpGet || operation > kStmpSetNoReply) return kNotBuildable;

        message.community.SetOctets(kTagOctets, s.db.messageCommunity[definition - 1].Octets());
        message.pdu = exchange.request.pdu =
            operation == kSnmpSet || operation == kStmpSet ? kSetRequest : kGetRequest;
        message.requestId.SetInteger(kTagInteger,
                                     exchange.request.requestId = ++exchange.requestNumber);
        for (int place = 0; place < command.count; ++place)
            if (const int status = AddBinding(place)) return status;
        return Encode();
    }

private:
    int CheckDefinition() const {
        if (definition < 1 || definition > kMessageDefinitions) return kNotBuildable;
        if (s.work.sections.msgDefStatus[definition - 1] != kDefinitionInUse) return kNotBuildable;
        const MessageObject& object = s.db.messageObject[definition - 1];
        if (object.ssmOid.length >= kShortestOid && object.sslOid.length >= kShortestOid)
            return kNoError;
        s.SyslogSend(kLogNotice,
                     "<%d>FMSmakeTmpMsg: incomplete commandMsgDefNumber %s %s (ssm %d, ssl %d)",
                     operationName, definitionName, object.ssmOid.length, object.sslOid.length);
        return kIncompleteDefinition;
    }

    int AddBinding(int place) {
        const MessageVariable& variable =
            s.db.messageDefinition[definition - 1].variable[command.first + place];
        if (variable.objectNumber == 0 || variable.objectNumber > kMessageObjects ||
            variable.sslIndex.length == 0)
            return kNoError;
        const MessageObject& object = s.db.messageObject[variable.objectNumber - 1];
        const InstanceName name(object.sslOid.Octets(), variable.sslIndex.Octets());
        if (s.Logs(kLogDebug))
            s.SyslogSend(kLogDebug, "<%d>FMSmakeTmpMsg: Requesting SSL object OID=%s",
                         name.Dotted().text);

        SnmpResolution stationObject;
        if (const int status = FindStationObject(
                {object.ssmOid.Octets(), variable.ssmIndex.Octets()}, place, stationObject))
            return status;
        RequestBinding& kept =
            exchange.request.binding[place] = {.used = 1,
                                               .nameLength = uint8_t(name.length),
                                               .stationObject = stationObject.object->number,
                                               .instance = stationObject.index};
        std::ranges::copy(name.Octets(), kept.name);

        VariableBinding& binding = message.bindings[message.bindingCount++];
        binding.name.SetOctets(kTagOid, name.Octets());
        return SetValue(binding.value, stationObject, place);
    }

    // A definition serves every section and intersection: where its index names no row, the
    // command's own is meant.
    int FindStationObject(InstanceName name, int place, SnmpResolution& found) {
        if (SNMP_GetObjectSpec(s, found, OidFromBer(name.Octets())) == kNoError) return kNoError;
        const SnmpObject* object = FindRowByOid(name.Octets());
        const int rows = object ? object->level[0].limit : 0;
        if (rows != kSections && rows != kIntersections && rows != kSensors) {
            s.SyslogSend(
                kLogNotice,
                "<%d>FMSmakeTmpMsg: SNMP_GetObjectSpec %s %s[%d] id=%d OID=%s cannot be indexed",
                operationName, definitionName, place, object ? object->number : -1,
                name.Dotted().text);
            return kNotBuildable;
        }
        name.SetFirstIndex((rows == kSections ? command.section : command.intersection) + 1);
        if (s.Logs(kLogDebug))
            s.SyslogSend(kLogDebug, "<%d>FMSmakeTmpMsg: Requesting SSM object OID=%s",
                         name.Dotted().text);
        const int status = SNMP_GetObjectSpec(s, found, OidFromBer(name.Octets()));
        if (status != kNoError)
            s.SyslogSend(kLogNotice,
                         "<%d>FMSmakeTmpMsg: SNMP_GetObjectSpec failed to encode %s %s %s[%d] %s",
                         name.Dotted().text, operationName, definitionName, place,
                         SnmpResultName(status).text);
        return status;
    }

    int SetValue(SnmpValue& value, const SnmpResolution& stationObject, int place) {
        value.SetOctets(kTagNull, {});
        if (operation == kSnmpGet || operation == kStmpGet) return kNoError;
        // a bit here, an object of its own in the controller
        if (stationObject.object->oid == kCommandedSpecFunct) {
            value.SetInteger(kTagInteger,
                             s.work.sections.status[command.section].commandedSpecFunct >> place &
                                 1);
            return kNoError;
        }
        const int status = SNMP_GetObjectValue(s, stationObject, value);
        if (status != kNoError)
            s.SyslogSend(kLogNotice, "<%d>FMSmakeTmpMsg: SNMP_GetObjectValue %s %s[%d] %s",
                         operationName, definitionName, place, SnmpResultName(status).text);
        return status;
    }

    int Encode() {
        MessageBuffer encoded;
        const int status = SnmpEncodeResponse(message, encoded) ? kNoError : kTooBig;
        if (status == kNoError) {
            std::ranges::copy(encoded.Content(), exchange.requestBuffer);
            exchange.requestLength = encoded.dataLength;
        } else {
            s.SyslogSend(kLogNotice, "<%d>FMSmakeTmpMsg: SNMP serialize error %04x", status);
        }
        s.SyslogSend(kLogInfo, "<%d>FMSmakeTmpMsg: Serialized message %d %s %s",
                     exchange.request.requestId, operationName, definitionName);
        return status;
    }

    Station& s;
    ExchangeState& exchange;
    const CommandMessage& command;
    const int definition, operation;
    const char *operationName, *definitionName;
    SnmpMessage message;
};

} // namespace

int FMSmakeTmpMsg(Station& s, const CommandMessage& command) {
    return RequestBuilder(s, command).Build();
}

} // namespace feyland

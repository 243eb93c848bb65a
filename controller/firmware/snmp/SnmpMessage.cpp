#include "snmp/SnmpMessage.h"

namespace firmware {
namespace {

constexpr size_t kLongestMessage = 1023;
constexpr uint8_t kStmpGetResponse = 0xC0, kStmpSetResponse = 0xD0, kStmpError = 0xE0;

int DecodeStmp(SnmpMessage& message, ConstBytes octets) {
    constexpr uint8_t kPduOfNibble[] = {kGetRequest, kSetRequest, kSetRequest, kGetNextRequest,
                                        kGetResponse};
    const unsigned operation = (octets[0] >> 4) - 8u, object = octets[0] & 15;
    if (operation >= std::size(kPduOfNibble) || object < 1 || object > kDynamicObjects ||
        octets.size() > SnmpValue::kValueLimit)
        return kMalformed;
    message.pdu = kPduOfNibble[operation];
    message.dynamicObjectNumber = uint8_t(object);
    message.bindings[0].value.SetOctets(kTagOctets, octets.subspan(1));
    message.bindingCount = 1;
    return kNoError;
}

bool Read(SnmpValue& item, ConstBytes& input, uint8_t tag) {
    return BerDecodeValue(item, input, SnmpValue::kNameLimit) == kNoError && item.tag == tag;
}

bool ReadHeaderOfRest(ConstBytes& input, uint8_t tag) {
    SnmpValue header;
    return Read(header, input, tag) && header.length == input.size();
}

int DecodeBindings(SnmpMessage& message, ConstBytes input) {
    for (SnmpValue header; !input.empty(); ++message.bindingCount) {
        if (message.bindingCount == SnmpMessage::kMostBindings) return kTooBig;
        VariableBinding& binding = message.bindings[message.bindingCount];
        if (!Read(header, input, kTagSequence) || !Read(binding.name, input, kTagOid))
            return kNoSuchName;
        if (const int status = BerDecodeValue(binding.value, input, SnmpValue::kValueLimit))
            return status;
    }
    return kNoError;
}

uint8_t StmpKindOf(const SnmpMessage& answer) {
    if (answer.errorStatus) return kStmpError;
    return answer.pdu == kSetRequest ? kStmpSetResponse : kStmpGetResponse;
}

void EncodeStmp(const SnmpMessage& message, MessageBuffer& buffer) {
    const ConstBytes content =
        message.errorStatus ? ConstBytes() : message.bindings[0].value.Octets();
    buffer.data[0] = StmpKindOf(message) | message.dynamicObjectNumber;
    std::ranges::copy(content, buffer.data + 1);
    buffer.dataLength = uint16_t(1 + content.size());
}

} // namespace

int SnmpDecodeRequest(SnmpMessage& message, ConstBytes input) {
    message.dynamicObjectNumber = message.pdu = 0;
    message.errorStatus = message.errorIndex = 0;
    message.bindingCount = 0;
    if (input.empty()) return kMalformed;
    if (input[0] != kTagSequence) return DecodeStmp(message, input);
    SnmpValue version, status, index;
    if (!ReadHeaderOfRest(input, kTagSequence) || !Read(version, input, kTagInteger))
        return kMalformed;
    if (version.integer != 0) return kWrongVersion;
    if (!Read(message.community, input, kTagOctets) || input.empty()) return kMalformed;
    message.pdu = input[0];
    if (message.pdu < kGetRequest || !ReadHeaderOfRest(input, message.pdu) ||
        !Read(message.requestId, input, kTagInteger) || !Read(status, input, kTagInteger) ||
        !Read(index, input, kTagInteger) || !ReadHeaderOfRest(input, kTagSequence))
        return kMalformed;
    message.errorStatus = status.integer;
    message.errorIndex = index.integer;
    return DecodeBindings(message, input);
}

bool SnmpEncodeResponse(const SnmpMessage& message, MessageBuffer& buffer) {
    if (message.dynamicObjectNumber) return EncodeStmp(message, buffer), true;
    uint8_t area[kLongestMessage];
    BerWriter out(area);
    for (size_t index = message.bindingCount; index-- > 0;) {
        const size_t behind = out.Written().size();
        out.BerEncodeValue(message.bindings[index].value);
        out.BerEncodeValue(message.bindings[index].name);
        out.BerEncodeHeader(kTagSequence, out.Written().size() - behind);
    }
    out.BerEncodeHeader(kTagSequence, out.Written().size());
    out.BerEncodeInteger(kTagInteger, message.errorIndex);
    out.BerEncodeInteger(kTagInteger, message.errorStatus);
    out.BerEncodeValue(message.requestId);
    out.BerEncodeHeader(message.pdu, out.Written().size());
    out.BerEncodeValue(message.community);
    out.BerEncodeInteger(kTagInteger, 0);
    out.BerEncodeHeader(kTagSequence, out.Written().size());
    if (!out.Failed()) buffer.SetContent(out.Written());
    return !out.Failed();
}

bool BuildManagerRequest(uint8_t pdu, std::string_view community, const VariableBinding& binding,
                         MessageBuffer& buffer) {
    SnmpMessage message;
    message.pdu = pdu;
    message.community.SetOctets(
        kTagOctets, {reinterpret_cast<const uint8_t*>(community.data()), community.size()});
    message.requestId.SetInteger(kTagInteger, 1);
    message.bindings[message.bindingCount++] = binding;
    return SnmpEncodeResponse(message, buffer);
}

} // namespace firmware

#include "snmp/BerCodec.h"
#include <algorithm>

namespace firmware {
namespace {

constexpr uint8_t kLongForm = 0x80, kTwoOctetLength = 0x82;

bool IsStringTag(uint8_t tag) {
    return (tag >= kTagOctets && tag <= kTagOid) || tag == kTagOpaque;
}

bool IsHeaderTag(uint8_t tag) {
    return tag == kTagSequence || (tag >= kGetRequest && tag <= kSetRequest);
}

ConstBytes TakeFront(ConstBytes& input, size_t count) {
    return std::exchange(input, input.subspan(count)).first(count);
}

uint32_t HighOctetFirst(ConstBytes octets, uint32_t value = 0) {
    for (const uint8_t octet : octets) value = value << 8 | octet;
    return value;
}

int BerDecodeInteger(SnmpValue& value, ConstBytes content) {
    if (content.empty() || content.size() > 5) return kGenErr;
    if (content.size() == 5 && content[0] != 0) return kTooBig;
    value.signedValue = content[0] >> 7;
    value.integer = HighOctetFirst(content, value.signedValue ? ~0u : 0);
    return kNoError;
}

// The tag and the length; `input` is left at the content.
int BerDecodeHeader(SnmpValue& value, ConstBytes& input) {
    if (input.size() < 2) return kGenErr;
    value.tag = input[0];
    value.length = input[1];
    value.signedValue = 0;
    input = input.subspan(2);
    if (!IsIntegerTag(value.tag) && !IsStringTag(value.tag) && !IsHeaderTag(value.tag))
        return kBadValue;
    if (value.length >= kLongForm) {
        const size_t octets = value.length - kLongForm;
        if (IsIntegerTag(value.tag) || octets > 4 || octets > input.size()) return kGenErr;
        value.length = HighOctetFirst(TakeFront(input, octets));
    }
    return value.length > input.size() ? kGenErr : kNoError;
}

int BerDecodeString(SnmpValue& value, ConstBytes content, size_t limit) {
    if (value.tag == kTagOid && content.empty()) return kBadValue;
    value.SetOctets(value.tag, content.first(std::min(content.size(), limit)));
    return kNoError;
}

int BlockDecodeInteger(SnmpValue& value, ConstBytes& input, size_t size, uint8_t tag) {
    if (size == 0 || size > 4 || size > input.size()) return kGenErr;
    value.SetInteger(tag, HighOctetFirst(TakeFront(input, size)));
    return kNoError;
}

int BlockDecodeString(SnmpValue& value, ConstBytes& input, size_t limit, uint8_t tag) {
    if (input.empty()) return kGenErr;
    ConstBytes rest = input.subspan(1);
    size_t length = input[0];
    if (length >= kLongForm) {
        if (length > kTwoOctetLength || rest.size() < 2) return kGenErr;
        length = HighOctetFirst(TakeFront(rest, 2));
    }
    if (length > limit || length > rest.size()) return kGenErr;
    value.SetOctets(tag, TakeFront(rest, length));
    input = rest;
    return kNoError;
}

void AppendNumber(SnmpValue& block, uint32_t number, uint32_t octets) {
    while (octets-- > 0) block.data[block.length++] = uint8_t(number >> 8 * octets);
}

void BlockWriteLength(SnmpValue& block, uint32_t length) {
    if (length >= kLongForm) AppendNumber(block, kTwoOctetLength, 1);
    AppendNumber(block, length, length >= kLongForm ? 2 : 1);
}

int BlockEncodeInteger(const SnmpValue& value, SnmpValue& block) {
    if (value.length < 1 || value.length > 4 || block.length + 4 > SnmpValue::kValueLimit)
        return kGenErr;
    AppendNumber(block, value.integer, value.length);
    return kNoError;
}

int BlockEncodeString(const SnmpValue& value, SnmpValue& block) {
    if (block.length + value.length + 3 > SnmpValue::kValueLimit) return kGenErr;
    BlockWriteLength(block, value.length);
    for (const uint8_t octet : value.Octets()) AppendNumber(block, octet, 1);
    return kNoError;
}

} // namespace

void SnmpValue::SetOctets(uint8_t newTag, ConstBytes octets) {
    tag = newTag;
    length = uint32_t(std::min(octets.size(), sizeof data));
    std::copy_n(octets.begin(), length, data);
}

int BerDecodeValue(SnmpValue& value, ConstBytes& input, size_t limit) {
    ConstBytes rest = input;
    int status = BerDecodeHeader(value, rest);
    if (!status && IsIntegerTag(value.tag))
        status = BerDecodeInteger(value, TakeFront(rest, value.length));
    if (!status && IsStringTag(value.tag))
        status = BerDecodeString(value, TakeFront(rest, value.length), limit);
    if (!status) input = rest;
    return status;
}

int BerDecodeVariable(SnmpValue& value, ConstBytes& input, size_t sizeOrLimit, uint8_t tag) {
    return IsIntegerTag(tag) ? BlockDecodeInteger(value, input, sizeOrLimit, tag)
                             : BlockDecodeString(value, input, sizeOrLimit, tag);
}

int BerEncodeVariable(const SnmpValue& value, SnmpValue& block) {
    return IsIntegerTag(value.tag) ? BlockEncodeInteger(value, block)
                                   : BlockEncodeString(value, block);
}

void BerWriter::Prepend(uint8_t octet) {
    failed |= at == 0;
    if (!failed) area[--at] = octet;
}

void BerWriter::BerWriteLength(size_t length) {
    Prepend(uint8_t(length));
    if (length < kLongForm) return;
    Prepend(uint8_t(length >> 8));
    Prepend(kTwoOctetLength);
}

void BerWriter::BerEncodeHeader(uint8_t tag, size_t contentLength) {
    BerWriteLength(contentLength);
    Prepend(tag);
}

void BerWriter::BerEncodeInteger(uint8_t tag, uint32_t value, bool isSigned) {
    const bool fourOctets = tag == kTagIpAddress || (isSigned && int32_t(value) < 0);
    const int octets = fourOctets ? 4 : std::bit_width(value) / 8 + 1;
    for (int index = 0; index < octets; ++index) Prepend(uint8_t(uint64_t(value) >> 8 * index));
    BerEncodeHeader(tag, octets);
}

void BerWriter::BerEncodeString(uint8_t tag, ConstBytes content) {
    static constexpr uint8_t kEmptyOid[] = {0};
    if (tag == kTagOid && content.empty()) content = kEmptyOid;
    if (tag == kTagNull) content = {};
    std::for_each(content.rbegin(), content.rend(), [this](uint8_t octet) { Prepend(octet); });
    BerEncodeHeader(tag, content.size());
}

void BerWriter::BerEncodeValue(const SnmpValue& value) {
    if (IsIntegerTag(value.tag))
        BerEncodeInteger(value.tag, value.integer, value.signedValue);
    else if (IsStringTag(value.tag))
        BerEncodeString(value.tag, value.Octets());
    else
        failed = true;
}

} // namespace firmware

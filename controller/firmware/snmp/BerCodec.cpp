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

} // namespace

void SnmpValue::SetOctets(uint8_t newTag, ConstBytes octets) {
    tag = newTag;
    length = uint32_t(std::min(octets.size(), sizeof data));
    std::copy_n(octets.begin(), length, data);
}

int BerDecodeValue(SnmpValue& value, ConstBytes& input, size_t limit) {
    if (input.size() < 2) return kGenErr;
    value.tag = input[0];
    value.length = input[1];
    value.signedValue = 0;
    ConstBytes rest = input.subspan(2);
    if (!IsIntegerTag(value.tag) && !IsStringTag(value.tag) && !IsHeaderTag(value.tag)) return kBadValue;
    if (value.length >= kLongForm) {
        const size_t octets = value.length - kLongForm;
        if (IsIntegerTag(value.tag) || octets > 4 || octets > rest.size()) return kGenErr;
        value.length = HighOctetFirst(TakeFront(rest, octets));
    }
    if (value.length > rest.size()) return kGenErr;
    if (IsIntegerTag(value.tag)) {
        if (const int status = BerDecodeInteger(value, TakeFront(rest, value.length))) return status;
    } else if (IsStringTag(value.tag)) {
        const ConstBytes content = TakeFront(rest, value.length);
        if (value.tag == kTagOid && content.empty()) return kBadValue;
        value.SetOctets(value.tag, content.first(std::min(content.size(), limit)));
    }
    input = rest;
    return kNoError;
}

int BerDecodeVariable(SnmpValue& value, ConstBytes& input, size_t sizeOrLimit, uint8_t tag) {
    if (IsIntegerTag(tag)) {
        if (sizeOrLimit == 0 || sizeOrLimit > 4 || sizeOrLimit > input.size()) return kGenErr;
        value.SetInteger(tag, HighOctetFirst(TakeFront(input, sizeOrLimit)));
        return kNoError;
    }
    if (input.empty()) return kGenErr;
    ConstBytes rest = input.subspan(1);
    size_t length = input[0];
    if (length >= kLongForm) {
        if (length > kTwoOctetLength || rest.size() < 2) return kGenErr;
        length = HighOctetFirst(TakeFront(rest, 2));
    }
    if (length > sizeOrLimit || length > rest.size()) return kGenErr;
    value.SetOctets(tag, TakeFront(rest, length));
    input = rest;
    return kNoError;
}

int BerEncodeVariable(const SnmpValue& value, SnmpValue& block) {
    const auto append = [&](uint32_t number, int octets) {
        while (octets-- > 0) block.data[block.length++] = uint8_t(number >> 8 * octets);
    };
    const size_t needed = IsIntegerTag(value.tag) ? 4 : value.length + 3;
    if (block.length + needed > SnmpValue::kValueLimit) return kGenErr;
    if (IsIntegerTag(value.tag)) {
        if (value.length < 1 || value.length > 4) return kGenErr;
        append(value.integer, int(value.length));
        return kNoError;
    }
    value.length < kLongForm ? append(value.length, 1) : append(kTwoOctetLength << 16 | value.length, 3);
    for (const uint8_t octet : value.Octets()) append(octet, 1);
    return kNoError;
}

void BerWriter::Prepend(uint8_t octet) {
    failed |= at == 0;
    if (!failed) area[--at] = octet;
}

void BerWriter::BerEncodeHeader(uint8_t tag, size_t contentLength) {
    Prepend(uint8_t(contentLength));
    if (contentLength >= kLongForm) {
        Prepend(uint8_t(contentLength >> 8));
        Prepend(kTwoOctetLength);
    }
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

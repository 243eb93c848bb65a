#pragma once
#include "FirmwareBasics.h"

// The Basic Encoding Rules as SNMPv1 uses them, and the compact encoding of block objects.
namespace firmware {

enum BerTag : uint8_t {
    kTagInteger = 2,
    kTagOctets = 4,
    kTagNull = 5,
    kTagOid = 6,
    kTagSequence = 48,
    kTagIpAddress = 64,
    kTagCounter,
    kTagGauge,
    kTagTimeTicks,
    kTagOpaque,
    kGetRequest = 160,
    kGetNextRequest,
    kGetResponse,
    kSetRequest,
};

enum SnmpStatus : int {
    kNoError = 0,
    kTooBig = 1,
    kNoSuchName = 2,
    kBadValue = 3,
    kGenErr = 5,
    kUnanswered = 0x8000, // from here on the request is dropped
    kMalformed,
    kCommunityRefused,
    kWrongVersion,
};

constexpr bool IsIntegerTag(uint8_t tag) {
    return tag == kTagInteger || (tag >= kTagIpAddress && tag <= kTagTimeTicks);
}

struct SnmpValue {
    static constexpr size_t kNameLimit = 40, kValueLimit = 512;

    uint8_t signedValue, tag;
    uint32_t length; // of the octets; of a header's content
    uint32_t integer;
    uint8_t data[kValueLimit + 6]; // the memory window puts its header before a full value

    ConstBytes Octets() const { return {data, length < sizeof data ? length : sizeof data}; }
    void SetOctets(uint8_t newTag, ConstBytes octets); // cut to what fits
    void SetInteger(uint8_t newTag, uint32_t value) {
        signedValue = 0, tag = newTag, length = 4, integer = value;
    }
};

// Readers take what they read off the front of `input`; on failure they leave it and answer the
// SNMP status.
int BerDecodeValue(SnmpValue& value, ConstBytes& input, size_t limit);
int BerDecodeVariable(SnmpValue& value, ConstBytes& input, size_t sizeOrLimit, uint8_t tag);

// Appends to a block's octets: an integer in `value.length` octets, a string behind its length.
int BerEncodeVariable(const SnmpValue& value, SnmpValue& block);

// Fills an area from its end, so that a header is written when its content's length is known.
class BerWriter {
public:
    explicit BerWriter(Bytes area) : area(area), at(area.size()) {}

    void BerEncodeValue(const SnmpValue& value);
    void BerEncodeInteger(uint8_t tag, uint32_t value, bool isSigned = false);
    void BerEncodeString(uint8_t tag, ConstBytes content);
    void BerEncodeHeader(uint8_t tag, size_t contentLength);

    bool Failed() const { return failed; } // an unknown tag, or too little space
    ConstBytes Written() const { return area.subspan(at); }

private:
    void Prepend(uint8_t octet);
    void BerWriteLength(size_t length);

    Bytes area;
    size_t at;
    bool failed = false;
};

} // namespace firmware

#include "transport/PmppFrame.h"
#include <algorithm>
#include <array>

namespace feyland {
namespace {

constexpr uint8_t kEscape = 0x7D, kEscapedBit = 0x20;
constexpr uint8_t kLastAddressByte = 1, kGroupAddress = 2;
constexpr uint16_t kFirstFcs = 0xFFFF, kGoodFcs = 0xF0B8;
constexpr size_t kFcsBytes = 2;

constexpr auto kFcsTable = [] {
    std::array<uint16_t, 256> table{};
    for (unsigned index = 0; index < table.size(); ++index) {
        unsigned value = index;
        for (int bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0x8408 : value >> 1;
        table[index] = uint16_t(value);
    }
    return table;
}();

class FrameWriter {
public:
    void Flag() { Append(kPmppFlag); }
    void Put(unsigned value) {
        const auto byte = uint8_t(value);
        fcs = Fcs16Step(fcs, byte);
        const bool reserved = byte == kPmppFlag || byte == kEscape;
        if (reserved) Append(kEscape);
        Append(reserved ? byte ^ kEscapedBit : byte);
    }
    void PutAddress(unsigned address, bool broadcast) {
        const unsigned first = address << 2 | (broadcast ? kGroupAddress : 0),
                       second = address >> 5 & 0xFE;
        if (address < 64) return Put(first | kLastAddressByte);
        Put(first);
        if (address < 8192) return Put(second | kLastAddressByte);
        Put(second);
        Put((address >> 12 & 0x0E) | kLastAddressByte);
    }
    void PutCheckSequence() {
        const unsigned sequence = fcs ^ 0xFFFFu;
        Put(sequence);
        Put(sequence >> 8);
    }

    uint8_t bytes[1024];
    size_t length = 0; // goes on counting when the bytes are full

private:
    void Append(uint8_t byte) {
        if (length < sizeof bytes) bytes[length] = byte;
        ++length;
    }

    uint16_t fcs = kFirstFcs;
};

struct Decoder {
    enum State : uint8_t {
        Hunting,
        FlagSeen,
        Address,
        Control,
        Identifier,
        Information
    } state = Hunting;
    bool escapePending = false;
    uint8_t stored[582];
    uint16_t storedCount = 0, addressCount = 0, fcs = 0;
    uint8_t control = 0;

    void Store(uint8_t byte, State next) {
        stored[storedCount++] = byte;
        fcs = Fcs16Step(fcs, byte);
        state = next;
    }
};

void PmppDecodeByte(Decoder& decoder, uint8_t byte) {
    const bool escaped = std::exchange(decoder.escapePending, false);
    if (escaped) {
        byte ^= kEscapedBit;
    } else if (byte == kEscape) {
        decoder.escapePending = decoder.state != Decoder::Hunting;
        return;
    } else if (byte == kPmppFlag) {
        const bool good = decoder.fcs == kGoodFcs &&
                          (decoder.control == kPmppNoAnswer || decoder.control == kPmppPoll);
        if (decoder.state != Decoder::Information || !good) decoder.state = Decoder::FlagSeen;
        return;
    }
    switch (decoder.state) {
    case Decoder::Hunting: break;
    case Decoder::FlagSeen:
        decoder.storedCount = decoder.addressCount = 0;
        decoder.fcs = kFirstFcs;
        [[fallthrough]];
    case Decoder::Address:
        if (++decoder.addressCount > 3)
            decoder.state = Decoder::Hunting;
        else
            decoder.Store(byte, byte & kLastAddressByte ? Decoder::Control : Decoder::Address);
        break;
    case Decoder::Control: decoder.Store(decoder.control = byte, Decoder::Identifier); break;
    case Decoder::Identifier: decoder.Store(byte, Decoder::Information); break;
    case Decoder::Information:
        if (decoder.storedCount == sizeof decoder.stored)
            decoder.state = Decoder::Hunting;
        else
            decoder.Store(byte, Decoder::Information);
    }
}

} // namespace

uint16_t Fcs16Step(uint16_t fcs, uint8_t byte) {
    return uint16_t(fcs >> 8 ^ kFcsTable[(fcs ^ byte) & 0xFF]);
}

std::optional<size_t> PmppEncodeFrame(const PmppHeader& header, firmware::Bytes buffer,
                                      size_t length) {
    FrameWriter frame;
    frame.Flag();
    frame.PutAddress(header.stationAddress, header.broadcast);
    frame.Put(header.broadcast ? kPmppNoAnswer : header.control);
    frame.Put(header.protocolIdentifier);
    for (const uint8_t byte : buffer.first(length)) frame.Put(byte);
    frame.PutCheckSequence();
    frame.Flag();
    if (frame.length > std::min(buffer.size(), sizeof frame.bytes)) return {};
    std::copy_n(frame.bytes, frame.length, buffer.begin());
    return frame.length;
}

int PmppDecodeFrame(uint8_t* buffer, uint16_t& length) {
    Decoder decoder;
    for (const uint8_t byte : std::span(buffer, length)) PmppDecodeByte(decoder, byte);
    if (decoder.fcs != kGoodFcs || decoder.storedCount <= 6) return 1;
    const size_t header = decoder.addressCount + 2u;
    length = uint16_t(decoder.storedCount - header - kFcsBytes);
    std::copy_n(decoder.stored + header, length, buffer);
    return 0;
}

} // namespace feyland

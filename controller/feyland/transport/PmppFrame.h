#pragma once
#include "FirmwareBasics.h"
#include <optional>

// Frames of the point-to-multipoint protocol:
//
//   7E | address | control | protocol identifier | information | check sequence | 7E
//
// An address has 1 to 3 bytes, and the check sequence begins with its low one. Between the flags,
// 7E and 7D are sent as 7D 5E and 7D 5D.
namespace feyland {

constexpr uint8_t kPmppFlag = 0x7E, kPmppSnmp = 0xC1;
constexpr uint8_t kPmppNoAnswer = 0x03, kPmppPoll = 0x13; // control bytes

uint16_t Fcs16Step(uint16_t fcs, uint8_t byte); // RFC 1662

struct PmppHeader {
    uint16_t stationAddress;
    bool broadcast; // then the control byte is always kPmppNoAnswer
    uint8_t protocolIdentifier, control;
};

// Replaces the first `length` bytes of the buffer by their frame and answers its length. None: it
// would not fit.
std::optional<size_t> PmppEncodeFrame(const PmppHeader& header, firmware::Bytes buffer,
                                      size_t length);

// 0: the buffer's one frame was good, and its information stands in its place. 1: nothing is
// changed.
int PmppDecodeFrame(uint8_t* buffer, uint16_t& length);

} // namespace feyland

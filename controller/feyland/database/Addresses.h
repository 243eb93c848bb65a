#pragma once
#include "StoredRecords.h"

// The station's tables hold an IPv4 address as a number: 10.0.0.1 is 0x0A000001.
namespace feyland {

constexpr uint32_t kNoAddress = 0xFFFFFFFF;

uint32_t NumberOf(const firmware::Ipv4Address& address);
firmware::Ipv4Address AddressOf(uint32_t number);

uint32_t NumberOfDotted(std::string_view text); // four decimal numbers, else kNoAddress

struct DottedAddress {
    explicit DottedAddress(const firmware::Ipv4Address& address);
    char text[16];
};

} // namespace feyland

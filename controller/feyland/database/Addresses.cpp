#include "database/Addresses.h"
#include <algorithm>
#include <cstdio>
#include <string>

namespace feyland {

using firmware::Ipv4Address;

uint32_t NumberOf(const Ipv4Address& address) {
    uint32_t number = 0;
    for (const uint8_t octet : address.octet) number = number << 8 | octet;
    return number;
}

Ipv4Address AddressOf(uint32_t number) {
    return {uint8_t(number >> 24), uint8_t(number >> 16), uint8_t(number >> 8), uint8_t(number)};
}

uint32_t NumberOfDotted(std::string_view text) {
    unsigned octets[4];
    char rest;
    if (text.find_first_not_of("0123456789. \t\r\n") != text.npos) return kNoAddress;
    if (std::sscanf(std::string(text).c_str(), "%3u.%3u.%3u.%3u %c", octets, octets + 1, octets + 2,
                    octets + 3, &rest) != 4)
        return kNoAddress;
    if (std::ranges::max(octets) > 255) return kNoAddress;
    return octets[0] << 24 | octets[1] << 16 | octets[2] << 8 | octets[3];
}

DottedAddress::DottedAddress(const Ipv4Address& address) {
    std::snprintf(text, sizeof text, "%d.%d.%d.%d", address.octet[0], address.octet[1],
                  address.octet[2], address.octet[3]);
}

} // namespace feyland

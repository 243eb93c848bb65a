#pragma once
#include "StationRig.h"

namespace feyland {

using Octets = std::vector<uint8_t>;

inline SnmpValue Value(const Octets& octets) {
    SnmpValue value{};
    return value.SetOctets(kTagOctets, octets), value;
}
inline SnmpValue TextValue(std::string_view text) {
    return Value(Octets(text.begin(), text.end()));
}
inline SnmpValue Number(uint32_t number, uint8_t tag = kTagInteger) {
    SnmpValue value{};
    return value.SetInteger(tag, number), value;
}
// Below the NEMA enterprise, unless it begins with a dot.
inline SnmpValue Name(std::string_view name) {
    SnmpValue value{};
    return OidToBer(name.starts_with('.') ? ParseOid(name.substr(1)) : NemaOid(name), value), value;
}

// A central system at 10.0.0.9 that talks to a station.
struct Central : StationRig {
    static constexpr int kSilence = -1;

    Octets Exchange(ConstBytes request) {
        BRENIX_UDPIO datagram{.peer = {2, 0, 0, 161, 10, 0, 0, 9},
                              .length = uint16_t(request.size())};
        std::ranges::copy(request, datagram.data);
        s.SetUdpRx(datagram);
        sent.clear();
        Step(3);
        for (const BRENIX_UDPIO& out : sent)
            if (std::ranges::equal(out.peer, datagram.peer))
                return {out.data, out.data + out.length};
        return {};
    }

    // The error status; the first binding is left in `answer`.
    int Ask(uint8_t pdu, std::string_view name, const SnmpValue& value,
            std::string_view community = "centralkeeper") {
        MessageBuffer request{};
        BuildManagerRequest(pdu, community, {Name(name), value}, request);
        requests.emplace_back(request.data, request.data + request.dataLength);
        SnmpMessage reply;
        if (SnmpDecodeRequest(reply, Exchange(request.Content()))) return kSilence;
        answer = reply.bindings[0];
        return int(reply.errorStatus);
    }
    int Set(std::string_view name, const SnmpValue& value) { return Ask(kSetRequest, name, value); }
    int Set(std::string_view name, uint32_t number) { return Set(name, Number(number)); }
    int64_t Get(std::string_view name) { // -1: no value
        return Ask(kGetRequest, name, Number(0)) == kNoError ? int64_t(answer.value.integer) : -1;
    }
    Octets Answered() const { return {answer.value.Octets().begin(), answer.value.Octets().end()}; }

    VariableBinding answer;
    std::vector<Octets> requests;
};

inline Octets MemoryHeader(uint8_t area, uint32_t address, uint16_t length,
                           const Octets& data = {}) {
    Octets value{uint8_t(address), uint8_t(address >> 8), uint8_t(address >> 16), area,
                 uint8_t(length),  uint8_t(length >> 8)};
    value.insert(value.end(), data.begin(), data.end());
    return value;
}

} // namespace feyland

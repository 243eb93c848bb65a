#pragma once
#include "snmp/BerCodec.h"
#include <algorithm>

namespace firmware {

struct MemoryArea {
    Place start;
    size_t readable, writable; // octets from the start
};

// The part of a unit's state that a value of the memory object names in its header: address, area,
// length.
struct MemoryWindow {
    static constexpr size_t kHeader = 6;

    MemoryWindow(ConstBytes header, std::span<const MemoryArea> areas)
        : address(header[0] | header[1] << 8 | header[2] << 16), length(header[4] | header[5] << 8),
          number(header[3]), area(number < areas.size() ? areas[number] : MemoryArea{}),
          start(area.start + address) {}

    bool Within(size_t first, size_t size) const {
        return start >= first && start + length <= first + size;
    }
    // These count from the area's start.
    bool Touches(uint32_t first, uint32_t last) const {
        return length && address <= last && address + length > first;
    }

    // The SnmpStatus of reading it, and of writing it with so many octets behind the header.
    int CheckRead() const {
        if (!area.readable) return kNoSuchName;
        if (length > SnmpValue::kValueLimit) return kTooBig;
        return Within(area.start, area.readable) ? kNoError : kBadValue;
    }
    int CheckWrite(size_t octets) const {
        if (!area.writable) return kNoSuchName;
        return Within(area.start, area.writable) && octets >= length ? kNoError : kBadValue;
    }

    uint32_t address, length;
    uint8_t number;
    MemoryArea area;
    Place start;
};

inline bool AnyHolds(std::span<const ByteRange> ranges, uint32_t offset) {
    return std::ranges::any_of(ranges, [=](ByteRange range) { return range.Holds(offset); });
}

} // namespace firmware

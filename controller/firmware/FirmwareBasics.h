#pragma once
#include "Le.h"
#include <cstring>
#include <span>

// A unit's state is plain data without pointers: whatever refers to a part of it does so by number
// or by Place.
namespace firmware {

using Place = uint32_t; // an offset in the unit's state
using Bytes = std::span<uint8_t>;
using ConstBytes = std::span<const uint8_t>;

struct ByteRange {
    uint32_t first, last; // both included
    constexpr bool Holds(uint32_t offset) const { return offset >= first && offset <= last; }
};

constexpr uint8_t kOn = 15; // a set flag; flags are tested for nonzero

template <class T> Bytes BytesOf(T& plain) {
    static_assert(std::is_trivially_copyable_v<T>);
    return {reinterpret_cast<uint8_t*>(&plain), sizeof plain};
}
template <class T> ConstBytes BytesOf(const T& plain) {
    static_assert(std::is_trivially_copyable_v<T>);
    return {reinterpret_cast<const uint8_t*>(&plain), sizeof plain};
}

// Assignment and clearing that work for arrays too.
template <class T> void Copy(T& to, const T& from) {
    std::memcpy(BytesOf(to).data(), &from, sizeof to);
}
template <class T> void Clear(T& plain) {
    std::memset(BytesOf(plain).data(), 0, sizeof plain);
}

// Lowers a timer, not below 0.
template <class T> constexpr void CountDown(T& timer, unsigned by = 1) {
    timer = timer > by ? T(timer - by) : T(0);
}

// The bit of a phase or overlap 1-16 in a mask; no bit for any other number.
constexpr uint16_t BitOf(unsigned number) {
    return number >= 1 && number <= 16 ? uint16_t(1u << (number - 1)) : 0;
}

// Bit `index` of a row of bytes, lowest bit of the first byte first.
constexpr bool BitAt(ConstBytes mask, unsigned index) {
    return mask[index / 8] >> index % 8 & 1;
}

} // namespace firmware

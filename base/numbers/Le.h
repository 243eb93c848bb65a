#pragma once
#include <cstddef>
#include <cstdint>
#include <type_traits>

// A whole number as a field of a stored record: lowest byte first, at any address. It reads and is
// assigned like a T.
template <class T> struct Le {
    uint8_t bytes[sizeof(T)];

    Le() = default;
    constexpr Le(T value) {
        for (size_t i = 0; i < sizeof(T); ++i)
            bytes[i] = uint8_t(std::make_unsigned_t<T>(value) >> 8 * i);
    }
    constexpr operator T() const {
        std::make_unsigned_t<T> value = 0;
        for (size_t i = 0; i < sizeof(T); ++i) value |= std::make_unsigned_t<T>(bytes[i]) << 8 * i;
        return T(value);
    }
    constexpr Le& operator+=(T other) { return *this = T(*this + other); }
    constexpr Le& operator-=(T other) { return *this = T(*this - other); }
    constexpr Le& operator|=(T other) { return *this = T(*this | other); }
    constexpr Le& operator&=(T other) { return *this = T(*this & other); }
};

using Le16 = Le<uint16_t>;
using Le32 = Le<uint32_t>;

#pragma once
#include <bit>
#include <cstring>
#include <type_traits>

// Numbers at any place in a block of bytes, lowest byte first as the suite's files and messages
// hold them.
static_assert(std::endian::native == std::endian::little,
              "packed records are read and written as they lie in memory");

template <class T> T LoadLittleEndian(const void* bytes) {
    static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

template <class T> void StoreLittleEndian(void* bytes, std::type_identity_t<T> value) {
    static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
    std::memcpy(bytes, &value, sizeof value);
}

#pragma once
#include <cstddef>
#include <cstdint>

namespace quillon {

constexpr std::size_t kCacheLine = 64;

// Asks for memory that will be read soon, and doesn't wait for it. Any address will do, null too.
inline void Prefetch(const void* begin, std::size_t bytes = 1) {
    const auto address = reinterpret_cast<std::uintptr_t>(begin);
    for (std::size_t offset = 0; offset < bytes; offset += kCacheLine)
        __builtin_prefetch(reinterpret_cast<const void*>(address + offset));
}

} // namespace quillon

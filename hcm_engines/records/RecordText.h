#pragma once
#include <algorithm>
#include <cstddef>
#include <cstring>
#include <string_view>

// A text field of the engines' records. A foreign caller may fill every byte and leave out the
// closing zero.
template <std::size_t N> struct FixedText {
    char bytes[N];

    std::string_view view() const {
        return {bytes, static_cast<std::size_t>(std::find(bytes, bytes + N, '\0') - bytes)};
    }
    // Keeps at most N - 1 characters; the rest of the field becomes zero.
    void set(std::string_view text) { fill(text.substr(0, N - 1)); }
    // Keeps N characters, and then there is no closing zero.
    void fill(std::string_view text) {
        const std::size_t length = std::min(text.size(), N);
        if (length) std::memmove(bytes, text.data(), length);
        std::memset(bytes + length, 0, N - length);
    }
    FixedText& operator=(std::string_view text) {
        set(text);
        return *this;
    }
    friend bool operator==(const FixedText& a, std::string_view b) { return a.view() == b; }
    friend bool operator==(const FixedText& a, const FixedText& b) { return a.view() == b.view(); }
};

using RecordText = FixedText<100>;
static_assert(sizeof(RecordText) == 100);

using CompassName = FixedText<5>; // "NB"; a movement's name too, "NBL2"

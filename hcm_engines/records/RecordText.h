#pragma once
#include <algorithm>
#include <cstring>
#include <string_view>

// A text field of the engines' records. A foreign caller may fill all 100 bytes and leave out the closing zero.
struct RecordText {
    char bytes[100];

    std::string_view view() const {
        return {bytes, static_cast<std::size_t>(std::find(bytes, bytes + sizeof bytes, '\0') - bytes)};
    }
    // Keeps at most 99 characters; the rest of the field becomes zero.
    void set(std::string_view text) {
        const std::size_t length = std::min(text.size(), sizeof bytes - 1);
        if (length) std::memmove(bytes, text.data(), length);
        std::memset(bytes + length, 0, sizeof bytes - length);
    }
    RecordText& operator=(std::string_view text) {
        set(text);
        return *this;
    }
    friend bool operator==(const RecordText& a, std::string_view b) { return a.view() == b; }
};
static_assert(sizeof(RecordText) == 100);

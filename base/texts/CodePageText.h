#pragma once
#include <cstring>
#include <string>
#include <string_view>

// Stored texts are bytes of code page 1252. They become UTF-8 where a window, a Qt type or an XML
// file begins.
std::string ToDisplay(std::string_view stored);
std::string FromDisplay(std::string_view utf8); // what the code page lacks becomes "?"

// Comparison and case of stored texts, without regard to the locale.
std::string UpperCase(std::string_view text);
std::string LowerCase(std::string_view text);
bool SameText(std::string_view a, std::string_view b);
std::string Trim(std::string_view text);

// A stored text of up to N characters: a length byte, then the characters. Part of packed records.
template <int N> struct ShortText {
    unsigned char length;
    char characters[N];

    std::string str() const { return std::string(characters, length < N ? length : N); }
    void set(std::string_view text) {
        length = static_cast<unsigned char>(text.size() < N ? text.size() : N);
        std::memset(characters, 0, N);
        std::memcpy(characters, text.data(), length);
    }
    ShortText& operator=(std::string_view text) {
        set(text);
        return *this;
    }
    operator std::string() const { return str(); }
    bool empty() const { return length == 0; }
    friend bool operator==(const ShortText& a, std::string_view b) { return a.str() == b; }
};

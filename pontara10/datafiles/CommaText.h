#pragma once
#include <string>
#include <string_view>

// The text as one item of a line of comma-separated values: in double quotes when it holds one of
// these characters.
inline std::string QuotedIfItHolds(std::string_view text, std::string_view characters) {
    if (text.find_first_of(characters) == std::string_view::npos) return std::string(text);
    std::string quoted = "\"";
    for (const char c : text) quoted.append(c == '"' ? 2 : 1, c);
    return quoted + '"';
}

#include "StringTable.h"
#include "NumberTexts.h"
#include <algorithm>
#include <limits>
#include <stdexcept>

namespace orvik {

StringTokenizer::StringTokenizer(std::string_view text, char delimiter) : pieces(1) {
    for (const char c : text) {
        if (c == delimiter)
            pieces.emplace_back();
        else
            pieces.back() += c;
    }
}

const std::string& StringTokenizer::Next() {
    if (!HasMore()) throw std::out_of_range("Index out of Bounds");
    return pieces[cursor++];
}

void StringTable::Parse(std::string_view line) {
    for (StringTokenizer pairs(line, ','); pairs.HasMore();) {
        StringTokenizer parts(pairs.Next(), '=');
        const std::string key = parts.Next();
        if (parts.HasMore()) Set(key, parts.Next());
    }
}

std::string StringTable::GetString(const std::string& key) const {
    const auto found = values.find(key);
    return found == values.end() ? "" : found->second;
}

double StringTable::GetDouble(const std::string& key) const {
    return Plausible(LeadingNumber(GetString(key)));
}

int StringTable::GetInt(const std::string& key) const {
    return LeadingInteger(GetString(key));
}

GLVector StringTable::GetVector(const std::string& name) const {
    return {GetDouble('x' + name), GetDouble('y' + name), GetDouble('z' + name)};
}

int LeadingInteger(std::string_view text) {
    using Limits = std::numeric_limits<int>;
    return int(std::clamp<long long>(std::strtoll(std::string(text).c_str(), nullptr, 10),
                                     Limits::min(), Limits::max()));
}

std::vector<std::string> Lines(std::string_view text) {
    std::vector<std::string> lines;
    for (StringTokenizer pieces(text, '\n'); pieces.HasMore();) {
        std::string line = pieces.Next();
        if (line.empty() && !pieces.HasMore()) break;
        if (line.ends_with('\r')) line.pop_back();
        lines.push_back(std::move(line));
    }
    return lines;
}

} // namespace orvik

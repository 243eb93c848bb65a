#include "TextFields.h"
#include "CodePageText.h"
#include "SpreadsheetCells.h"
#include <charconv>
#include <cmath>
#include <limits>

namespace ostrel {
namespace {

double ReadNumber(std::string_view text, std::string_view characters) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    if (text.starts_with('+')) text.remove_prefix(1);
    text = text.substr(0, text.find_first_not_of(characters));
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

} // namespace

std::vector<std::string> SplitFields(std::string_view text, std::string_view delimiters,
                                     const SplitOptions& options) {
    std::vector<std::string> fields;
    if (delimiters.empty()) return fields;
    size_t at = 0;
    const auto atDelimiter = [&] {
        return at < text.size() && delimiters.find(text[at]) != delimiters.npos;
    };
    const auto append = [&](std::string field) {
        const bool full = options.maximum > 0 && std::ssize(fields) >= options.maximum;
        if (!full && (options.keepEmpty || !field.empty())) fields.push_back(std::move(field));
    };
    bool endedByDelimiter = false;
    while (at < text.size()) {
        const bool quoted = options.quotes && text[at] == '"';
        if (quoted) ++at;
        std::string field;
        while (at < text.size() && !(quoted ? text[at] == '"' : atDelimiter())) {
            if (options.backslash && text[at] == '\\' && ++at == text.size()) break;
            field += text[at++];
        }
        if (quoted && at < text.size()) ++at;
        endedByDelimiter = atDelimiter();
        if (endedByDelimiter) ++at;
        append(options.trim ? Trim(field) : field);
    }
    if (endedByDelimiter) append("");
    return fields;
}

std::vector<std::string> SplitCells(std::string_view line, char separator,
                                    std::string (*number)(const std::string&, char)) {
    std::vector<std::string> cells = line.find('"') == line.npos
                                         ? SplitFields(line, {&separator, 1}, kCsvFields)
                                         : CellsOf(line, separator);
    for (std::string& cell : cells) cell = number(cell, separator);
    return cells;
}

int32_t ToInteger(std::string_view text) {
    return Truncated(ReadNumber(text, "-0123456789"));
}

double ToReal(std::string_view text) {
    return ReadNumber(text, "+-.0123456789eE");
}

std::optional<double> NumberIn(std::string_view text) {
    while (text.ends_with(' ')) text.remove_suffix(1);
    while (text.starts_with(' ')) text.remove_prefix(1);
    double number = 0;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    const bool whole = error == std::errc() && stop == end && std::isfinite(number);
    return whole ? std::optional(number) : std::nullopt;
}

std::string Decimals(double value, int decimals) {
    char text[400]; // the largest double has 309 digits
    return {text,
            std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals).ptr};
}

int32_t Truncated(double value) {
    using Limits = std::numeric_limits<int32_t>;
    return std::isnan(value)
               ? 0
               : static_cast<int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

} // namespace ostrel

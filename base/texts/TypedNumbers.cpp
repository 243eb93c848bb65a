#include "TypedNumbers.h"
#include <algorithm>

namespace {

constexpr auto kNone = std::string_view::npos;

std::size_t LeadingDigits(std::string_view text) {
    return std::min(text.find_first_not_of("0123456789"), text.size());
}
bool IsAllDigits(std::string_view text) {
    return LeadingDigits(text) == text.size();
}

// Blanks and apostrophes of every kind become the plain ones. Tabs and line breaks, which come with
// pasted cells, stand around a number or between two.
std::string WithPlainMarks(std::string_view typed) {
    constexpr char kAround[] = " \t\r\n";
    std::string text(typed);
    std::ranges::replace(text, '\xA0', ' ');
    std::ranges::replace(text, '\x92', '\'');
    text.erase(0, std::min(text.find_first_not_of(kAround), text.size()));
    text.erase(text.find_last_not_of(kAround) + 1);
    return text;
}

// "1250" and "1 250" are "1250"; none for "12 50", "0.925" and what has other marks.
std::optional<std::string> WithoutGroups(std::string_view text) {
    const std::size_t first = LeadingDigits(text);
    std::string digits(text.substr(0, first));
    if (first == text.size()) return digits;
    const char mark = text[first];
    const bool opens = first > 0 && first <= 3 && digits.front() != '0';
    if (!opens || std::string_view(" '.,").find(mark) == kNone) return std::nullopt;
    for (text.remove_prefix(first); !text.empty(); text.remove_prefix(4)) {
        const std::string_view group = text.substr(1, 3);
        if (text.front() != mark || group.size() < 3 || !IsAllDigits(group)) return std::nullopt;
        digits += group;
    }
    return digits;
}

enum class Mark { Decimals, Groups, Unclear };

Mark MeaningOfLast(std::string_view text, std::size_t last, const NumberField& field) {
    const char mark = text[last];
    if (std::ranges::count(text, mark) > 1) return Mark::Groups;
    const bool alone = IsAllDigits(text.substr(0, last));
    if (!alone || !WithoutGroups(text)) return Mark::Decimals;
    const bool whole = field.decimals == 0;
    if (mark == field.regionPoint || (!whole && mark == field.shownPoint)) return Mark::Decimals;
    return whole ? Mark::Groups : Mark::Unclear;
}

} // namespace

std::optional<std::string> PlainNumber(std::string_view typed, const NumberField& field) {
    const std::string marked = WithPlainMarks(typed);
    std::string_view text = marked;
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);

    std::string_view decimals;
    if (const auto last = text.find_last_of(".,"); last != kNone) {
        const Mark meaning = MeaningOfLast(text, last, field);
        if (meaning == Mark::Unclear) return std::nullopt;
        if (meaning == Mark::Decimals) {
            decimals = text.substr(last + 1);
            text = text.substr(0, last);
        }
    }
    auto number = WithoutGroups(text);
    if (!number || !IsAllDigits(decimals)) return std::nullopt;
    if (number->empty() && decimals.empty()) return std::nullopt;
    if (number->empty()) number = "0";
    if (!decimals.empty()) number->append(".").append(decimals);
    return negative ? "-" + *number : number;
}

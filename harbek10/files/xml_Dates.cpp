#include "CodePageText.h"
#include "RegionalFormats.h"
#include "xml.h"
#include <algorithm>
#include <charconv>

namespace harbek {
namespace {

// The whole numbers between the separators; none when anything else stands there.
std::vector<int> Numbers(std::string_view text, char separator) {
    std::vector<int> numbers;
    for (const char *at = text.data(), *end = at + text.size();; ++at) {
        const auto [stop, error] = std::from_chars(at, end, numbers.emplace_back());
        if (error != std::errc() || (stop != end && *stop != separator)) return {};
        if ((at = stop) == end) return numbers;
    }
}

// `order` holds the letters d, m and y. Two numbers mean this year.
std::optional<TDateTime> DateOf(const std::vector<int>& numbers, std::string order) {
    if (numbers.size() == 2) std::erase(order, 'y');
    if (numbers.size() != order.size()) return std::nullopt;
    DateFields date{.year = DecodeDateTime(Today()).year};
    for (std::size_t i = 0; i < order.size(); ++i) {
        if (order[i] == 'y') date.year = numbers[i];
        if (order[i] == 'm') date.month = numbers[i];
        if (order[i] == 'd') date.day = numbers[i];
    }
    if (date.year < 0 || date.year > 9999 || date.month < 1 || date.month > 12 || date.day < 1 ||
        date.day > 31)
        return std::nullopt;
    if (date.year < 100) date.year += 2000;
    try {
        return EncodeDateTime(date);
    } catch (const RangeError&) { return std::nullopt; }
}

struct RegionalOrder {
    std::string order;
    char separator = 0;

    RegionalOrder() {
        for (const char c : LowerCase(Regional().shortDate))
            if (c != 'd' && c != 'm' && c != 'y') {
                if (separator == 0) separator = c;
            } else if (order.find(c) == std::string::npos) {
                order += c;
            }
    }
};

std::optional<TDateTime> DoGuessDate(std::string_view text, const RegionalOrder& region) {
    std::vector<int> numbers = Numbers(text, '/');
    if (numbers.size() != 3) return std::nullopt;
    std::swap(numbers[0], numbers[1]);
    return DateOf(numbers, region.order);
}

} // namespace

TDateTime DoGetDate(const std::string& text) {
    const std::string trimmed = Trim(text), date = trimmed.substr(0, trimmed.find(' '));
    const RegionalOrder region;
    const bool iso = date.size() == 10 && date[4] == '-';
    if (const auto read = iso ? DateOf(Numbers(date, '-'), "ymd")
                              : DateOf(Numbers(date, region.separator), region.order))
        return *read;
    return DoGuessDate(date, region).value_or(Today());
}

} // namespace harbek

#include "SpreadsheetCells.h"
#include "CodePageText.h"
#include "TypedNumbers.h"
#include <algorithm>

namespace {

// A text of the code page is hardly ever taken for one in UTF-8: behind each letter beyond ASCII it
// would need a certain sign.
bool IsUtf8(std::string_view text) {
    const auto byte = [text](std::size_t at) {
        return at < text.size() ? static_cast<unsigned char>(text[at]) : 0;
    };
    for (std::size_t at = 0; at < text.size(); ++at) {
        const int lead = byte(at);
        if (lead < 0x80) continue;
        if (lead < 0xC2 || lead > 0xF4) return false;
        if (text.substr(at, 2) == "\xC9\x92") return false; // "ANDRÉ’S" has no phonetic sign
        for (int more = 1 + (lead >= 0xE0) + (lead >= 0xF0); more > 0; --more)
            if ((byte(++at) & 0xC0) != 0x80) return false;
    }
    return true;
}

} // namespace

std::string InCodePage(std::string text) {
    if (text.starts_with(kUtf8Signature)) return FromDisplay(text.substr(kUtf8Signature.size()));
    const bool isAscii =
        std::ranges::none_of(text, [](char c) { return static_cast<unsigned char>(c) >= 0x80; });
    if (!isAscii && IsUtf8(text)) return FromDisplay(text);
    return text;
}

char SeparatorIn(std::string_view columnNames) {
    const auto found = columnNames.find_first_of(";\t");
    return found == std::string_view::npos ? ',' : columnNames[found];
}

std::string_view TakePlainCell(std::string_view& rest, char separator) {
    const std::size_t end = std::min(rest.find(separator), rest.size());
    std::string_view cell = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    const auto isBlank = [](char c) { return static_cast<unsigned char>(c) <= ' '; };
    while (!cell.empty() && isBlank(cell.front())) cell.remove_prefix(1);
    while (!cell.empty() && isBlank(cell.back())) cell.remove_suffix(1);
    return cell;
}

SpreadsheetCell TakeCell(std::string_view& rest, char separator) {
    const auto takeUntilSeparator = [&rest, separator](std::size_t from) {
        const std::size_t end = std::min(rest.find(separator, from), rest.size());
        const std::string_view taken = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        return taken;
    };
    const std::size_t first = rest.find_first_not_of(' ');
    const bool begins = first != std::string_view::npos && rest[first] == '"';
    std::string text;
    for (std::size_t at = first + 1; begins && at < rest.size(); ++at) {
        if (rest[at] != '"') {
            text += rest[at];
        } else if (at + 1 < rest.size() && rest[at + 1] == '"') {
            text += rest[at++];
        } else {
            const std::string_view whole = takeUntilSeparator(at);
            const bool ends = Trim(whole.substr(at + 1)).empty();
            return {Trim(ends ? text : whole)}; // "Old" Road
        }
    }
    return {std::string(TakePlainCell(rest, separator)), begins};
}

std::vector<std::string> CellsOf(std::string_view line, char separator) {
    std::vector<std::string> cells;
    const bool lastIsEmpty = line.empty() || line.back() == separator;
    while (!line.empty()) cells.push_back(TakeCell(line, separator).text);
    if (lastIsEmpty) cells.emplace_back();
    return cells;
}

std::string TitleInCells(std::string_view line) {
    constexpr std::string_view kSeparators = ",;\t";
    std::string title;
    bool isInQuotes = false; // with a separator or a line break
    while (!line.empty()) {
        const std::size_t end = std::min(line.find_first_of(kSeparators), line.size());
        std::string_view part = line.substr(0, end);
        const auto quotes = std::ranges::count(part, '"');
        if (!isInQuotes && quotes == 2 && part.front() == '"' && part.back() == '"' &&
            part.find_first_of("\r\n") == std::string_view::npos)
            part = part.substr(1, part.size() - 2);
        else if (quotes % 2 != 0)
            isInQuotes = !isInQuotes;
        title.append(part).append(line.substr(end, 1));
        line.remove_prefix(std::min(end + 1, line.size()));
    }
    title.resize(title.find_last_not_of(kSeparators) + 1);
    return title;
}

std::string NumberInCell(const std::string& cell, char separator) {
    if (cell.find_first_of(", '\xA0\x92") == std::string::npos) return cell;
    const std::size_t number = cell.starts_with('*'); // behind the mark of a user's value
    const auto plain = PlainNumber(std::string_view(cell).substr(number),
                                   {.regionPoint = separator == ';' ? ',' : '.'});
    return plain ? cell.substr(0, number) + *plain : cell;
}

std::string CountInCell(const std::string& cell, char separator) {
    if (cell.find_first_not_of("0123456789") == std::string::npos) return cell;
    const std::size_t end = cell.find_last_not_of("?*") + 1;
    const auto plain = PlainNumber(std::string_view(cell).substr(0, end),
                                   {.regionPoint = separator == ';' ? '\0' : '.'});
    return plain ? *plain + cell.substr(end) : cell;
}

std::string QuotedIfItHolds(std::string_view text, std::string_view characters) {
    if (text.find_first_of(characters) == std::string_view::npos) return std::string(text);
    std::string quoted = "\"";
    for (const char c : text) quoted.append(c == '"' ? 2 : 1, c);
    return quoted + '"';
}

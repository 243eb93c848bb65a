#include "ClockTimes.h"
#include "CodePageText.h"
#include "NumberTexts.h"
#include "RegionalFormats.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

constexpr char kDigits[] = "0123456789";

enum class HalfDay { None, Am, Pm };

std::string LettersOf(std::string_view text) { // "PM" for "p. m."
    std::string letters = UpperCase(text);
    std::erase_if(letters, [](char c) { return c == '.' || c == ' '; });
    return letters;
}

// Whole words count before their beginnings: in Malay "pg" is the morning and "ptg" the afternoon,
// and "pm" is still what MinutesToTimeStr writes in every region.
HalfDay HalfDayNamed(const std::string& word) {
    struct Names {
        std::string am, pm;
    };
    const Names known[] = {{LettersOf(Regional().amText), LettersOf(Regional().pmText)},
                           {"AM", "PM"}};
    for (const auto& [am, pm] : known)
        if ((word == am) != (word == pm)) return word == am ? HalfDay::Am : HalfDay::Pm;
    for (const auto& [am, pm] : known)
        if (am.starts_with(word) != pm.starts_with(word))
            return am.starts_with(word) ? HalfDay::Am : HalfDay::Pm;
    for (const auto& [am, pm] : known) // "5:15 PM (peak)"
        if (word.starts_with(am) != word.starts_with(pm))
            return word.starts_with(am) ? HalfDay::Am : HalfDay::Pm;
    return HalfDay::None;
}

bool IsSeparator(char c) { // of texts in capitals; files and people come from everywhere
    return c == ':' || c == '.' || c == 'H' ||
           UpperCase(Regional().timeSeparator).find(c) != std::string::npos;
}

std::size_t FindSeparator(std::string_view text) { // or the text's end
    return std::ranges::find_if(text, IsSeparator) - text.begin();
}

// "7:15" in "am 7:15-8:15"; its comma is somebody's decimal point. Empty at the end without digits.
std::string_view FirstTime(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_of(kDigits), text.size()));
    const auto belongsToIt = [](char c) {
        return (c >= '0' && c <= '9') || c == ' ' || c == ',' || IsSeparator(c);
    };
    const std::string_view time(text.begin(), std::ranges::find_if_not(text, belongsToIt));
    return time.substr(0, time.find_last_of(kDigits) + 1);
}

// Before or behind the text's first time; "5p" is understood as well as "5 pm".
HalfDay RemoveHalfDay(std::string& text) {
    const std::string_view time = FirstTime(text);
    if (time.empty()) return HalfDay::None;
    const std::size_t first = time.data() - text.data(), end = first + time.size(),
                      next = std::min(text.find_first_of(kDigits, end), text.size());
    for (const auto& [at, size] : {std::pair{end, next - end}, {std::size_t{0}, first}}) {
        const std::string word = LettersOf(std::string_view(text).substr(at, size));
        const HalfDay half = word.empty() ? HalfDay::None : HalfDayNamed(word);
        if (half == HalfDay::None) continue;
        text.replace(at, size, "\t"); // which belongs to no time
        return half;
    }
    return HalfDay::None;
}

int32_t MinutesOfDay(int64_t hours, int64_t minutes, HalfDay half) {
    if (hours == 12 && half != HalfDay::None) hours = 0;
    if (half == HalfDay::Pm && hours < 12)
        hours += 12; // "13:05 pm" is five past one in the afternoon
    return ModCycle(static_cast<int32_t>((hours * 60 + minutes) % kMinutesPerDay), kMinutesPerDay);
}

bool IsNumber(std::string_view text, std::size_t longest) {
    return text.size() <= longest && text.find_first_not_of("0123456789") == text.npos;
}

} // namespace

std::string MinutesToTimeStr(int32_t minutes) {
    const int32_t time = ModCycle(minutes, kMinutesPerDay);
    return std::to_string(ModCycleNonZero(time / 60, 12)) + Regional().timeSeparator +
           IntToStrZeroPad(time % 60, 2) + (time < kMinutesPerDay / 2 ? " am" : " pm");
}

std::string MinutesToHHMMStr(int32_t minutes) {
    return IntToStrZeroPad(minutes + minutes / 60 * 40, 4);
}

int32_t HHMMStrToMinutes(std::string_view text) {
    if (!IsNumber(text, text.size())) return StrToMinutes(text);
    const int32_t v = StrToIntLoose(text);
    return v - v / 100 * 40;
}

int32_t StrToMinutes(std::string_view text) {
    if (text.empty()) return -1;
    std::string whole = UpperCase(text);
    const HalfDay half = RemoveHalfDay(whole);
    const std::string_view time = FirstTime(whole),
                           others = std::string_view(whole).substr(time.end() - whole.data());
    if (std::string end(others);
        half == HalfDay::None && !end.empty() && RemoveHalfDay(end) != HalfDay::None) {
        // "1:30-2:30 PM" begins less than half a day before it ends.
        const int32_t from = StrToMinutes(std::string(time) + "AM"), to = StrToMinutes(others);
        return ModCycle(to - ModCycleNonZero(to - from, kMinutesPerDay / 2), kMinutesPerDay);
    }
    const std::size_t separator = FindSeparator(time);
    const int32_t number = StrToIntLoose(time);
    int64_t hours = number / 100, minutes = number % 100;
    if (separator < time.size() && number < 100) { // "715.0" is a spreadsheet's 715
        hours = number;
        minutes = static_cast<int64_t>(LeadingNumber(time.substr(separator + 1)));
    } else if (time.size() <= 2 &&
               (half != HalfDay::None || FindSeparator(others) < others.size())) {
        std::swap(hours, minutes); // "7 pm" and "7 h", but "0015 am"
    }
    return MinutesOfDay(hours, minutes, half);
}

std::optional<int32_t> TypedTime(std::string_view text) {
    std::string time = UpperCase(text);
    const HalfDay half = RemoveHalfDay(time);
    time = Trim(time);
    const std::size_t mark = FindSeparator(time);
    std::string hours = time.substr(0, mark), minutes = time.substr(mark);
    if (!minutes.empty()) minutes.erase(0, 1);
    if (hours.size() > 2 && mark == time.size()) { // "1715", but "7" is seven o'clock
        minutes = hours.substr(hours.size() - 2);
        hours.resize(hours.size() - 2);
    }
    if (hours.empty() || !IsNumber(hours, 2) || !IsNumber(minutes, 2)) return std::nullopt;
    if (StrToIntLoose(hours) > 23 || StrToIntLoose(minutes) > 59) return std::nullopt;
    return MinutesOfDay(StrToIntLoose(hours), StrToIntLoose(minutes), half);
}

std::optional<int32_t> TypedEndTime(std::string_view text) {
    if (const auto time = TypedTime(text)) return time;
    std::string digits(text);
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    return digits == "24" || digits == "2400" ? std::optional(kMinutesPerDay) : std::nullopt;
}

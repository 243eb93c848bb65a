#include "ClockTimes.h"
#include "CodePageText.h"
#include "NumberTexts.h"
#include "RegionalFormats.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

constexpr char kSeparators[] = ":.hH"; // files and people come from everywhere

// Removes the designator where its first letter stands, so that "5p" is understood as well as "5
// pm".
bool RemoveDesignator(std::string& text, const std::string& designator) {
    const auto at = text.find(UpperCase(designator).front());
    if (at == std::string::npos) return false;
    text.erase(at, designator.size());
    return true;
}

enum class HalfDay { None, Am, Pm };

HalfDay RemoveDesignators(std::string& time) {
    bool am = RemoveDesignator(time, Regional().amText),
         pm = RemoveDesignator(time, Regional().pmText);
    if (!am && !pm) { // MinutesToTimeStr writes these in every region
        am = RemoveDesignator(time, "am");
        pm = RemoveDesignator(time, "pm");
    }
    if (pm) return HalfDay::Pm;
    return am ? HalfDay::Am : HalfDay::None;
}

std::string Separators() {
    return UpperCase(Regional().timeSeparator) + kSeparators;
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
    if (text.find_first_of(kSeparators) != std::string_view::npos) return StrToMinutes(text);
    const int32_t v = StrToIntLoose(text);
    return v - v / 100 * 40;
}

int32_t StrToMinutes(std::string_view text) {
    if (text.empty()) return -1;
    std::string time = UpperCase(text);
    const HalfDay half = RemoveDesignators(time);
    const auto separator = time.find_first_of(Separators());
    const int32_t number = StrToIntLoose(time);
    int64_t hours = number / 100, minutes = number % 100;
    if (separator != std::string::npos && number < 100) { // "715.0" is a spreadsheet's 715
        hours = number;
        minutes = StrToIntLoose(std::string_view(time).substr(separator + 1));
    }
    return MinutesOfDay(hours, minutes, half);
}

std::optional<int32_t> TypedTime(std::string_view text) {
    std::string time = UpperCase(text);
    const HalfDay half = RemoveDesignators(time);
    time = Trim(time);
    const std::size_t mark = std::min(time.find_first_of(Separators()), time.size());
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
    std::string digits(text);
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    return digits == "24" || digits == "2400" ? kMinutesPerDay : TypedTime(text);
}

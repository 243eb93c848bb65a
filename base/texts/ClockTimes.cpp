#include "ClockTimes.h"
#include "CodePageText.h"
#include "NumberTexts.h"
#include "RegionalFormats.h"
#include "Wrapping.h"

namespace {

constexpr int kMinutesPerDay = 1440;
constexpr char kSeparators[] = ":.hH"; // files and people come from everywhere

// Removes the designator where its first letter stands, so that "5p" is understood as well as "5
// pm".
bool RemoveDesignator(std::string& text, const std::string& designator) {
    const auto at = text.find(UpperCase(designator).front());
    if (at == std::string::npos) return false;
    text.erase(at, designator.size());
    return true;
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
    bool am = RemoveDesignator(time, Regional().amText),
         pm = RemoveDesignator(time, Regional().pmText);
    if (!am && !pm) { // MinutesToTimeStr writes these in every region
        am = RemoveDesignator(time, "am");
        pm = RemoveDesignator(time, "pm");
    }

    const auto separator = time.find_first_of(UpperCase(Regional().timeSeparator) + kSeparators);
    const int32_t number = StrToIntLoose(time);
    int64_t hours = number / 100, minutes = number % 100;
    if (separator != std::string::npos && number < 100) { // "715.0" is a spreadsheet's 715
        hours = number;
        minutes = StrToIntLoose(std::string_view(time).substr(separator + 1));
    }
    if (hours == 12 && (am || pm)) hours = 0;
    if (pm && hours < 12) hours += 12; // "13:05 pm" is five past one in the afternoon
    return ModCycle(static_cast<int32_t>((hours * 60 + minutes) % kMinutesPerDay), kMinutesPerDay);
}

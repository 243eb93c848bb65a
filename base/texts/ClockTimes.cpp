#include "ClockTimes.h"
#include "CodePageText.h"
#include "NumberTexts.h"
#include "RegionalFormats.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

constexpr std::string_view kOfTimes = "0123456789:.H,;' ", // files and people come from everywhere
    kDigits = kOfTimes.substr(0, 10), kMarks = kOfTimes.substr(10);

enum class HalfDay { None, Am, Pm };

std::string LettersOf(std::string_view text) { // "PM" for "p. m.-"
    std::string letters = UpperCase(text);
    std::erase_if(letters, [](unsigned char c) { return c < 'A' || c == 0xA0; });
    return letters;
}

// Whole words count before their beginnings: in Malay "pg" is the morning and "ptg" the afternoon,
// and "pm" is still what MinutesToTimeStr writes in every region.
HalfDay HalfDayNamed(std::string_view text) {
    const std::string word = LettersOf(text);
    if (word.empty()) return HalfDay::None;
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

// The first time of a text in capitals: "1:30" in "AM PEAK 1:30 PM-2:30 PM". What stands beside it
// ends at the next digit.
struct FirstTime {
    explicit FirstTime(std::string_view text) {
        const auto takeUntil = [&text](std::size_t end) {
            const std::string_view taken = text.substr(0, end);
            text.remove_prefix(taken.size());
            return taken;
        };
        before = takeUntil(text.find_first_of(kDigits));
        hours = takeUntil(text.find_first_not_of(kDigits));
        if (hours.size() > 2) { // "1715"
            minutes = hours.substr(hours.size() - 2);
            hours.remove_suffix(2);
        } else {
            takeUntil(text.find_first_not_of(kMarks));
            minutes = takeUntil(text.find_first_not_of(kDigits));
        }
        seconds = takeUntil(text.find_first_not_of(kOfTimes));
        behind = takeUntil(text.find_first_of(kDigits));
        others = text;
    }

    HalfDay Half() const { // "5p" is understood as well as "5 pm"
        // In "4:00 a 5:00 PM" and "AM 10:00 - PM 1:00" it joins the time to the next.
        const bool joins = behind == "A " || behind.starts_with('-');
        const HalfDay half = joins ? HalfDay::None : HalfDayNamed(behind);
        return half == HalfDay::None && !hours.empty() ? HalfDayNamed(before) : half;
    }

    int32_t MinutesOfDay(HalfDay half) const {
        int64_t hour = StrToIntLoose(hours);
        if (hour == 12 && half != HalfDay::None) hour = 0;
        if (half == HalfDay::Pm && hour < 12)
            hour += 12; // "13:05 pm" is five past one in the afternoon
        return static_cast<int32_t>((hour * 60 + StrToIntLoose(minutes)) % kMinutesPerDay);
    }

    std::string_view before, hours, minutes, seconds, behind, others;
};

// Spreadsheets may put the date before the time: "3/15/2016 7:00".
std::string_view WithoutDate(std::string_view text) {
    const std::size_t colon = text.find(':'), blank = text.substr(0, colon).find_last_of(" T");
    if (colon == text.npos || blank == text.npos || blank == 0) return text;
    const bool isBetweenNumbers = kDigits.find(text[blank - 1]) != kDigits.npos &&
                                  kDigits.find(text[blank + 1]) != kDigits.npos;
    return isBetweenNumbers ? text.substr(blank + 1) : text;
}

// "07:00:00" of "2016-03-15T07:00:00-05:00": what follows the seconds is a time zone, and so is
// what follows any time behind a "T". Elsewhere "07:00-08:00" names an end.
std::string_view ClockIn(std::string_view text) {
    const std::string_view clock = WithoutDate(text);
    const std::size_t sign = clock.find_last_of("+-");
    if (sign == clock.npos) return clock;
    std::string zone(clock.substr(sign + 1));
    if (zone.size() == 5 && zone[2] == ':') zone.erase(2, 1);
    const bool mayBeZone = (zone.size() == 2 || zone.size() == 4) &&
                           zone.find_first_not_of(kDigits) == std::string::npos;
    const bool hasSeconds = std::ranges::count(clock.substr(0, sign), ':') == 2;
    const bool followsT = text.substr(0, text.size() - clock.size()).ends_with('T');
    return mayBeZone && (hasSeconds || followsT) ? clock.substr(0, sign) : clock;
}

// "2 Hour Total" and "15 min", but "0700 hours" is a time.
bool IsLengthOfTime(std::string_view capitals) {
    capitals.remove_prefix(std::min(capitals.find_first_of(kDigits), capitals.size()));
    const std::size_t digits = std::min(capitals.find_first_not_of(kDigits), capitals.size());
    capitals.remove_prefix(std::min(capitals.find_first_not_of(" -", digits), capitals.size()));
    const bool isOfHours = capitals.starts_with("HOUR") || capitals.starts_with("HR");
    return capitals.starts_with("MIN") || (isOfHours && digits <= 2);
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
    if (text.find_first_not_of(kDigits) == text.npos) {
        const int32_t v = StrToIntLoose(text);
        return v - v / 100 * 40;
    }
    const std::string capitals = UpperCase(text);
    const FirstTime first(ClockIn(capitals)), end(ClockIn(first.others));
    if (first.Half() != HalfDay::None) return first.MinutesOfDay(first.Half());
    // "1:30-2:30 PM" begins at most half a day before it ends.
    const int32_t from = first.MinutesOfDay(end.Half());
    if (end.Half() == HalfDay::None || from < end.MinutesOfDay(end.Half())) return from;
    return ModCycle(from - kMinutesPerDay / 2, kMinutesPerDay);
}

int32_t StrToMinutes(std::string_view text) {
    return text.empty() ? -1 : HHMMStrToMinutes(text) % kMinutesPerDay;
}

std::optional<TimeSpan> ReadTimeSpan(std::string_view text) {
    if (!text.empty() && text.find_first_not_of(kDigits) == text.npos) {
        const int32_t clock = StrToIntLoose(text); // "45" for "0045", but "7" is no such minute
        const bool isTime =
            clock <= 2400 && clock % 100 < 60 && (text.size() > 2 || clock % 15 == 0);
        return isTime ? std::optional(TimeSpan{HHMMStrToMinutes(text), 0}) : std::nullopt;
    }
    const auto isPossible = [](const FirstTime& time) {
        return !time.hours.empty() && time.minutes.size() <= 2 &&
               StrToIntLoose(time.minutes) < 60 && StrToIntLoose(time.hours) <= 24;
    };
    const std::string capitals = UpperCase(text);
    if (IsLengthOfTime(capitals)) return std::nullopt;
    const FirstTime first(ClockIn(capitals)), end(ClockIn(first.others));
    const bool namesOther =
        !LettersOf(first.before).empty() && HalfDayNamed(first.before) == HalfDay::None;
    if (namesOther || !isPossible(first)) return std::nullopt;
    const int32_t begin = HHMMStrToMinutes(text);
    if (end.hours.empty()) return TimeSpan{begin, 0};
    if (!isPossible(end)) return std::nullopt;
    const bool halfIsKnown = end.Half() != HalfDay::None || first.Half() == HalfDay::None;
    const int32_t minutes = ModCycleNonZero(end.MinutesOfDay(end.Half()) - begin,
                                            halfIsKnown ? kMinutesPerDay : kMinutesPerDay / 2);
    return TimeSpan{begin, minutes + (minutes % 5 == 4)};
}

std::optional<int32_t> TypedTime(std::string_view text) {
    const std::string capitals = UpperCase(Trim(text));
    const FirstTime time(capitals);
    const std::string beside = std::string(time.before).append(time.behind);
    const HalfDay half = HalfDayNamed(beside);
    const bool holdsMore = !Trim(time.seconds).empty() || !time.others.empty() ||
                           (!beside.empty() && half == HalfDay::None);
    if (holdsMore || time.hours.empty() || time.hours.size() > 2 || time.minutes.size() > 2 ||
        StrToIntLoose(time.hours) > 23 || StrToIntLoose(time.minutes) > 59)
        return std::nullopt;
    return time.MinutesOfDay(half);
}

std::optional<int32_t> TypedEndTime(std::string_view text) {
    if (const auto time = TypedTime(text)) return time;
    std::string digits(text);
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    return digits == "24" || digits == "2400" ? std::optional(kMinutesPerDay) : std::nullopt;
}

std::string_view WithoutClock(std::string_view text) {
    const std::size_t colon = text.find(':'), end = text.substr(0, colon).find_last_of(" T");
    return colon == text.npos ? text : text.substr(0, end);
}

bool MayBeginWithDay(std::string_view time) {
    return time.size() > std::string_view("12:15:00 PM").size();
}

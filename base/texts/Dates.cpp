#include "Dates.h"
#include "Arithmetic.h"
#include "CodePageText.h"
#include "RegionalFormats.h"
#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <ctime>
#include <optional>

using namespace std::chrono;

namespace {

constexpr sys_days kDayZero = year{1899} / December / 30;
constexpr double kMillisecondsPerDay = 86400000;
constexpr std::array<const char*, 12> kMonths = {"January",   "February", "March",    "April",
                                                 "May",       "June",     "July",     "August",
                                                 "September", "October",  "November", "December"};

int Number(std::string_view text) {
    if (text.empty() || text.size() > 4 ||
        text.find_first_not_of("0123456789") != std::string_view::npos)
        return -1;
    return std::stoi(std::string(text));
}

int MonthNamed(std::string_view text) { // "March", "Mar" or "Sept."
    if (text.ends_with('.')) text.remove_suffix(1);
    for (std::size_t i = 0; text.size() > 2 && i < kMonths.size(); ++i)
        if (SameText(text, std::string_view(kMonths[i]).substr(0, text.size())))
            return static_cast<int>(i) + 1;
    return -1;
}

// Two digits mean a year of the hundred that began thirty years ago.
int FullYear(int year, std::size_t digits) {
    if (year < 0 || digits > 2) return year;
    const int first = DecodeDateTime(Now()).year - 30;
    const int full = first / 100 * 100 + year;
    return full < first ? full + 100 : full;
}

bool ReadTime(std::string text, DateFields& fields) { // "", "14:05", "2:05:30 pm"
    text = LowerCase(Trim(text));
    if (text.empty()) return true;
    const bool am = text.ends_with("am"), pm = text.ends_with("pm");
    if (am || pm) text = Trim(std::string_view(text).substr(0, text.size() - 2));
    std::array<int*, 3> parts = {&fields.hour, &fields.minute, &fields.second};
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const auto colon = text.find(':');
        *parts[i] = Number(text.substr(0, colon));
        if (colon == std::string::npos) {
            if (i == 0) return false;
            text.clear();
            break;
        }
        text.erase(0, colon + 1);
    }
    if (am || pm) fields.hour = fields.hour % 12 + (pm ? 12 : 0);
    return text.empty() && fields.hour >= 0 && fields.hour < 24 && fields.minute >= 0 &&
           fields.minute < 60 && fields.second >= 0 && fields.second < 60;
}

// `order` names the three fields: Y, M, D, or N for a month by its name.
std::optional<TDateTime> ReadDate(std::string_view text, char separator, std::string_view order) {
    DateFields fields;
    for (std::size_t i = 0; i < 3; ++i) {
        const auto end = i < 2 ? text.find(separator) : text.find(' ');
        if (i < 2 && end == std::string_view::npos) return std::nullopt;
        const std::string part = Trim(text.substr(0, end));
        text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
        switch (order[i]) {
        case 'Y': fields.year = FullYear(Number(part), part.size()); break;
        case 'M': fields.month = Number(part); break;
        case 'N': fields.month = MonthNamed(part); break;
        default: fields.day = Number(part);
        }
    }
    // Month and day become bytes, in which a day 2050 would be the 2nd.
    if (fields.month > 12 || fields.day > 31) return std::nullopt;
    const year_month_day date{year{fields.year}, month{static_cast<unsigned>(fields.month)},
                              day{static_cast<unsigned>(fields.day)}};
    if (fields.year < 1 || !date.ok() || !ReadTime(std::string(text), fields)) return std::nullopt;
    return EncodeDateTime(fields);
}

std::optional<TDateTime> ReadDateInOrder(std::string_view text, std::string_view order) {
    const std::string trimmed = Trim(text);
    for (const char separator : {'/', '-', '.', ' '})
        if (const auto date = ReadDate(trimmed, separator, order)) return date;
    return std::nullopt;
}

// As regions show them: "15/3/2021 14:05" for "15. 3. 2021. 14:05".
std::string WithSlashes(std::string_view text) {
    constexpr std::string_view kBetween = " .,/-";
    std::string date;
    for (int field = 0; field < 3; ++field) {
        text.remove_prefix(std::min(text.find_first_not_of(kBetween), text.size()));
        const auto end = std::min(text.find_first_of(kBetween), text.size());
        date.append(field > 0 ? "/" : "").append(text.substr(0, end));
        text.remove_prefix(end);
    }
    text.remove_prefix(std::min(text.find_first_not_of(kBetween), text.size()));
    return date.append(" ").append(text);
}

// "March 15 2016" for "Tue, March 15, 2016"
std::string WithoutWeekday(std::string_view text) {
    std::string date = Trim(text);
    for (std::size_t comma; (comma = date.find(", ")) != std::string::npos;) date.erase(comma, 1);
    const std::string word = LowerCase(date.substr(0, date.find_first_of(" .")));
    for (const std::string_view day :
         {"sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"})
        if (word.size() > 2 && word.size() < date.size() && day.starts_with(word))
            return Trim(std::string_view(date).substr(word.size() + 1));
    return date;
}

constexpr const char* kUsualOrders[] = {"MDY", "DMY", "YMD", "YDM", "NDY", "DNY", "YND"};

std::string OrderIn(std::string_view format) { // "DMY" for "dd.MM.yyyy"
    std::string order = "dMy";
    std::ranges::sort(order, {}, [&](char field) { return format.find(field); });
    order = UpperCase(order);
    if (format.find("MMM") != std::string_view::npos) order[order.find('M')] = 'N';
    return order;
}

} // namespace

TDateTime EncodeDateTime(const DateFields& f) {
    const year_month_day date{year{f.year}, month{static_cast<unsigned>(f.month)},
                              day{static_cast<unsigned>(f.day)}};
    if (!date.ok()) ThrowRangeError("date");
    const double days = static_cast<double>((sys_days(date) - kDayZero).count());
    const double time =
        (((f.hour * 60.0 + f.minute) * 60 + f.second) * 1000 + f.millisecond) / kMillisecondsPerDay;
    // the fraction is the time of day on either side of day zero
    return days < 0 ? days - time : days + time;
}

DateFields DecodeDateTime(TDateTime when) {
    double days = std::trunc(when);
    auto time = static_cast<int64_t>(std::llround(std::abs(when - days) * kMillisecondsPerDay));
    if (time >= static_cast<int64_t>(kMillisecondsPerDay)) {
        time = 0;
        ++days;
    }
    if (!(std::abs(days) < 3e6)) ThrowRangeError("date");
    const year_month_day date{kDayZero + std::chrono::days(static_cast<int>(days))};
    return {int(date.year()),
            static_cast<int>(unsigned(date.month())),
            static_cast<int>(unsigned(date.day())),
            static_cast<int>(time / 3600000),
            static_cast<int>(time / 60000 % 60),
            static_cast<int>(time / 1000 % 60),
            static_cast<int>(time % 1000)};
}

TDateTime UtcToLocalTime(TDateTime utc) {
    const double seconds = (utc - (sys_days{} - kDayZero).count()) * 86400;
    if (!(std::abs(seconds) < 1e11)) return utc;
    const auto whole = static_cast<std::time_t>(std::floor(seconds + 0.0005));
    std::tm local{};
    if (!::localtime_r(&whole, &local)) return utc;
    return utc + static_cast<double>(local.tm_gmtoff) / 86400;
}

TDateTime Now() {
    const auto since = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    return UtcToLocalTime(static_cast<double>((sys_days{} - kDayZero).count()) +
                          static_cast<double>(since) / kMillisecondsPerDay);
}

std::string FormatDateTime(std::string_view format, TDateTime when) {
    const DateFields f = DecodeDateTime(when);
    const auto padded = [](int value, std::size_t width) {
        std::string text = std::to_string(value);
        return text.size() < width ? std::string(width - text.size(), '0') + text : text;
    };
    const auto month = [&](std::size_t letters) {
        if (letters > 3) return std::string(kMonths[f.month - 1]);
        return letters == 3 ? std::string(kMonths[f.month - 1], 3) : padded(f.month, letters);
    };
    std::string out;
    while (!format.empty()) {
        const char letter = static_cast<char>(format.front() | 0x20);
        std::size_t count = 1;
        while (count < format.size() && format[count] == format.front()) ++count;
        switch (letter) {
        case 'y': out += count > 2 ? padded(f.year, 4) : padded(f.year % 100, 2); break;
        case 'm': out += month(count); break;
        case 'd': out += padded(f.day, std::min<std::size_t>(count, 2)); break;
        case 'h': out += padded(f.hour, count); break;
        case 'n': out += padded(f.minute, count); break;
        case 's': out += padded(f.second, count); break;
        case 'z': out += padded(f.millisecond, count); break;
        default: out += format.substr(0, count);
        }
        format.remove_prefix(count);
    }
    return out;
}

std::string DateToDisplayText(bool useLocale, TDateTime date) {
    return FormatDateTime(useLocale ? Regional().shortDate : "MM/DD/YYYY", date);
}

std::optional<TDateTime> ReadDateText(std::string_view text) {
    const std::string plain = WithoutWeekday(text);
    if (const auto date = ReadDate(plain, '.', "DMY")) return date;
    for (const char* order : kUsualOrders)
        if (const auto date = ReadDateInOrder(plain, order)) return date;
    return std::nullopt;
}

std::optional<TDateTime> ReadShownDate(std::string_view text) {
    return ReadShownDate(text, Regional().shortDate);
}

std::optional<TDateTime> ReadShownDate(std::string_view text, std::string_view format) {
    const std::string trimmed = WithoutWeekday(text);
    const auto mark = std::min(trimmed.find_first_not_of("0123456789"), trimmed.size());
    // dots have the day first also where dates are shown without
    const bool dayFirst = trimmed.substr(mark).starts_with('.') && format.find('.') == format.npos;
    const std::string shownOrder = dayFirst ? "DMY" : OrderIn(format);
    if (const auto date = ReadDate(WithSlashes(trimmed), '/', shownOrder)) return date;
    const bool yearFirst = mark == 4;
    for (const std::string_view order : kUsualOrders) // "30/2/28" is no 28 February
        if (yearFirst == order.starts_with('Y'))
            if (const auto date = ReadDateInOrder(trimmed, order)) return date;
    return std::nullopt;
}

TDateTime TextToDate(std::string_view text) {
    const auto date = ReadDateText(text);
    return date ? *date : Now();
}

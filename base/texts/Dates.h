#pragma once
#include <optional>
#include <string>
#include <string_view>

// A date with its time as stored files hold it: days since 30 December 1899, the time of day as
// their fraction; local time.
using TDateTime = double;

struct DateFields {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;
};
TDateTime EncodeDateTime(const DateFields& fields); // RangeError for a day that doesn't exist
DateFields DecodeDateTime(TDateTime when);

TDateTime Now();
TDateTime UtcToLocalTime(TDateTime utc); // as it is when the system can't convert it

// y m d h n s z by their count ("yyyy-mm-dd hh:nn:ss.zzz", "mmm" a month's name); anything else
// stands for itself.
std::string FormatDateTime(std::string_view format, TDateTime when);

// in the region's short format, or MM/DD/YYYY
std::string DateToDisplayText(bool useLocale, TDateTime date);
// in any usual order, month first, but "4.3.2021" is in March
std::optional<TDateTime> ReadDateText(std::string_view text);
// what somebody typed where dates are shown in the region's short format, or in another
std::optional<TDateTime> ReadShownDate(std::string_view text);
std::optional<TDateTime> ReadShownDate(std::string_view text, std::string_view format);
TDateTime TextToDate(std::string_view text); // the same; the present moment for what is no date

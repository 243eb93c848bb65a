#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Times of day, in minutes after midnight.
constexpr int kMinutesPerDay = 1440;
std::string MinutesToTimeStr(int32_t minutes);   // "5:15 pm"
std::string MinutesToHHMMStr(int32_t minutes);   // 615 is "1015"
int32_t HHMMStrToMinutes(std::string_view text); // "1015" and "10:15" are 615
// Of "5:15 pm" or "1715"; of "4:15-5:15 pm" the first time. -1 without text
int32_t StrToMinutes(std::string_view text);
// "7:00 - 7:15 AM", "0700" or "3/15/2016 7:00" in the column of a table: none for "Total", "Peak
// 7:30", "2 Hour Total" and whatever else is no time
struct TimeSpan {
    int32_t begin, minutes; // 0 minutes for a time alone; its end may be the last minute: "7:14"
};
std::optional<TimeSpan> ReadTimeSpan(std::string_view text);
// the same from somebody who can be asked again: none for "24:00" and what is no time
std::optional<int32_t> TypedTime(std::string_view text);
std::optional<int32_t> TypedEndTime(std::string_view text); // "24:00" is the day's end
// the date in front of a time: "2016-03-15" of "2016-03-15T07:00:00-05:00"
std::string_view WithoutClock(std::string_view text);
// Spreadsheets may put the day in front of a time; alone that is no longer than "12:15:00 PM".
bool MayBeginWithDay(std::string_view time);

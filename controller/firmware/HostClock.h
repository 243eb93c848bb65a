#pragma once
#include <chrono>
#include <functional>

namespace firmware {

using HostTime = std::chrono::local_time<std::chrono::milliseconds>; // on the computer's wall clock
using HostClock = std::function<HostTime()>;

HostTime ComputerTime();

struct HostCalendar {
    int year, month, day, hour, minute, second, millisecond;
};
HostCalendar CalendarOf(HostTime time);

inline uint32_t SecondsOf(HostTime time) {
    return uint32_t(std::chrono::floor<std::chrono::seconds>(time).time_since_epoch().count());
}

} // namespace firmware

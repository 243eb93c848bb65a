#include "HostClock.h"
#include <ctime>

namespace firmware {

HostTime ComputerTime() {
    using namespace std::chrono;
    const auto now = floor<milliseconds>(system_clock::now());
    const std::time_t whole = system_clock::to_time_t(now);
    std::tm local{};
    localtime_r(&whole, &local);
    return HostTime(now.time_since_epoch() + seconds(local.tm_gmtoff));
}

HostCalendar CalendarOf(HostTime time) {
    using namespace std::chrono;
    const year_month_day date(floor<days>(time));
    const hh_mm_ss clock(time - floor<days>(time));
    return {.year = int(date.year()),
            .month = int(unsigned(date.month())),
            .day = int(unsigned(date.day())),
            .hour = int(clock.hours().count()),
            .minute = int(clock.minutes().count()),
            .second = int(clock.seconds().count()),
            .millisecond = int(clock.subseconds().count())};
}

} // namespace firmware

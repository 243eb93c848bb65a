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

} // namespace firmware

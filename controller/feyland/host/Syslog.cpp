#include "host/Syslog.h"
#include <algorithm>
#include <arpa/inet.h>
#include <cstdio>
#include <utility>

namespace feyland {
namespace {

constexpr int kHighestLevel = 7;

std::span<const uint8_t> OctetsOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

} // namespace

SyslogClient& SyslogClient::OfProcess() {
    // a host's threads may step their stations while the process ends
    static SyslogClient& client = *new SyslogClient;
    return client;
}

std::optional<uint8_t> SyslogClient::SyslogOpen() {
    const std::lock_guard hold(lock);
    if (std::exchange(opened, true)) return {};
    std::optional<uint8_t> configuredLevel;
    if (std::FILE* file = std::fopen(configuration.c_str(), "re")) {
        char host[48];
        int level = kHighestLevel;
        const int read = std::fscanf(file, "%47s LEVEL %d\n", host, &level);
        std::fclose(file);
        if (read < 1) return {};
        destination.address = ntohl(inet_addr(host));
        configuredLevel = uint8_t(std::clamp(level, 0, kHighestLevel));
    }
    socket.Open();
    return configuredLevel;
}

void SyslogClient::Send(firmware::HostTime now, std::string_view message) {
    const auto [year, month, day, hour, minute, second, millisecond] = firmware::CalendarOf(now);
    char stamp[96];
    std::snprintf(stamp, sizeof stamp, "<14>%d-%02d-%02dT%02d:%02d:%02d.%03d", year, month, day,
                  hour, minute, second, millisecond);
    const std::lock_guard hold(lock);
    socket.Send(destination, OctetsOf(stamp));
    socket.Send(destination, OctetsOf(message));
}

} // namespace feyland

#pragma once
#include "HostClock.h"
#include "UdpSocket.h"
#include <filesystem>
#include <mutex>
#include <string_view>

namespace feyland {

// Priorities of the user facility; the severity is the priority modulo 8.
enum LogPriority {
    kLogAlert = 9,
    kLogCritical,
    kLogError,
    kLogWarning,
    kLogNotice,
    kLogInfo,
    kLogDebug
};

// Where stations report to. Any thread may call.
class Syslog {
public:
    // only its first caller is told a configured level
    virtual std::optional<uint8_t> SyslogOpen() = 0;
    virtual void Send(firmware::HostTime now, std::string_view message) = 0;

protected:
    ~Syslog() = default;
};

// Sends a time stamp and the message, as two datagrams, to the host that a line "HOST LEVEL n" of
// the file names. Without the file that is this computer; with a file that names nobody, nothing is
// ever sent.
class SyslogClient final : public Syslog {
public:
    static SyslogClient& OfProcess();

    explicit SyslogClient(std::filesystem::path configuration = "syslog.cnf", uint16_t port = 514)
        : configuration(std::move(configuration)), destination{UdpEndpoint::kLoopback, port} {}

    std::optional<uint8_t> SyslogOpen() override;
    void Send(firmware::HostTime now, std::string_view message) override;

private:
    std::mutex lock;
    std::filesystem::path configuration;
    UdpEndpoint destination;
    UdpSocket socket;
    bool opened = false;
};

} // namespace feyland

#pragma once
#include "host/Syslog.h"
#include "state/StationState.h"
#include <cstdio>

namespace feyland {

struct OwnedState { // a base, so that the state is there before the frame that refers to it
    StationState state{};
};

// One emulated field management station, running from the moment it is made. Every firmware routine
// takes it: `work` and `db` for data, the frame's members for the rest.
class FmsInstance final : public OwnedState, public EmulatedUnit {
public:
    // The log must outlive the station.
    explicit FmsInstance(std::string_view databaseName, HostClock hostClock = ComputerTime,
                         Syslog& syslog = SyslogClient::OfProcess());

    void Run() override;
    void Reset() override;
    void GetUdpTx(BRENIX_UDPIO& datagram) override;
    void SetUdpRx(const BRENIX_UDPIO& datagram) override;
    Bytes State() override { return BytesOf(state); }

    void RefreshClock();                   // from the computer's
    void NoteChange(uint8_t seconds = 5) { // of the database, which is saved that much later
        database.DatabaseNoteChange(kConfigurationChanged, seconds);
        work.unit.changeTimer = seconds;
    }
    using EmulatedUnit::RequestSave;

    // The format is printf's and begins with "<%d>", which is given the priority. Values are
    // numbers and C texts.
    template <class... Values>
    void SyslogSend(int priority, const char* format, const Values&... values) {
        if (!Logs(priority)) return;
        char message[512];
        std::snprintf(message, sizeof message, format, priority, Printable(values)...);
        syslog.Send(hostClock(), message);
    }
    bool Logs(int priority) const { return priority % 8 <= db.syslogLevel; }

    Working& work = state.work;
    StationDatabase& db = state.database;
    const HostClock hostClock;
    UdpSocket requestSocket; // of the file requests; a reset closes it

private:
    template <class T> static T Printable(Le<T> number) { return number; }
    template <class T> static T Printable(T value) {
        static_assert(std::is_scalar_v<T>);
        return value;
    }

    void Initialise();
    void StartUp();
    void SetUpQueues();
    void RunTask(uint8_t body) override;
    void DiscardHdlcOutput();

    Syslog& syslog;
    const std::optional<uint8_t> configuredLogLevel = syslog.SyslogOpen();
};

using Station = FmsInstance;

} // namespace feyland

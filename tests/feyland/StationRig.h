#pragma once
#include "database/StationDefaults.h"
#include "host/Routines.h"
#include "TemporaryFolder.h"
#include <vector>

namespace feyland {

struct RecordedLog final : Syslog {
    std::vector<std::string> lines;

    std::optional<uint8_t> SyslogOpen() override { return 7; }
    void Send(HostTime, std::string_view message) override { lines.emplace_back(message); }
    int Count(std::string_view part) const {
        return int(std::ranges::count_if(
            lines, [&](const std::string& line) { return line.find(part) != line.npos; }));
    }
};

// A station with its file in a folder of its own, on a computer whose clock goes with the steps. It
// begins on Tuesday, 30 June 2009, at 14:05:09.
struct StationRig {
    static constexpr HostTime At(int hour, int minute, int second = 0) {
        using namespace std::chrono;
        return local_days(year(2009) / 6 / 30) + hours(hour) + minutes(minute) + seconds(second);
    }

    // The full defaults, as after a start with them; everything is logged.
    void LoadDefaults(uint8_t operatingMode = 0) {
        s.database.DatabaseClear();
        s.work.unit.operatingMode = operatingMode;
        FMSdatabaseDefault(s);
        SetAgentDefaults(s);
        s.db.syslogLevel = 7;
        FMSapplySettings(s);
    }

    // What the station sends is collected in `sent`.
    void Step(int count = 1) {
        while (count-- > 0) {
            now += std::chrono::milliseconds(++steps % 3 ? 33 : 34);
            s.Run();
            BRENIX_UDPIO datagram{};
            s.GetUdpTx(datagram);
            if (datagram.valid) sent.push_back(datagram);
        }
    }
    void Seconds(int count) { Step(count * Station::kStepsPerSecond); }

    TemporaryFolder folder{ShortPlace()};
    std::filesystem::path file = folder / "FMS0001.dat";
    HostTime now = At(14, 5, 9);
    int steps = 0;
    RecordedLog log;
    std::vector<BRENIX_UDPIO> sent;
    std::unique_ptr<Station> station = std::make_unique<Station>(
        file.string(), [this] { return now; }, log);
    Station& s = *station;
};

} // namespace feyland

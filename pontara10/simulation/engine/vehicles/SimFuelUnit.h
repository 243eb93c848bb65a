#pragma once
#include "DataSum.h"
#include "SimStatsUnit.h"
#include <functional>
#include <string>

namespace quillon {

// What a tick costs in fuel and emissions, by a vehicle type's table, its speed and its
// acceleration. The tables stand in fuel_data.csv, HC_data.csv, CO_data.csv and NOX_data.csv beside
// the program; a missing one is logged and costs nothing.
class TFuelInfoManager {
public:
    // 0 to 110 ft/s; -11 to 11 ft/s²
    static constexpr int kTables = 7, kSpeeds = 111, kAccelerations = 23;

    void
    LoadInfo(const std::function<void(const std::string& kind, const std::string& message)>& log);
    void AddFuelEmm(TVehStatInfo& sti, int tableIndex, bool isMetric) const; // tables from 1
    DataSum CheckSum() const;

private:
    void GatherCosts();

    template <typename Cell> using Table = std::array<std::array<Cell, kAccelerations>, kSpeeds>;
    struct Tables {
        IndexedArray<Table<int16_t>, 1, kTables> fuelInfo{};
        IndexedArray<std::array<Table<int16_t>, 3>, 1, kTables> emmInfo{}; // HC, CO, NOx
        // the same, with the four of a tick side by side
        IndexedArray<Table<std::array<int16_t, 4>>, 1, kTables> costs{};
    };
    std::unique_ptr<Tables> tables = std::make_unique<Tables>();
};

} // namespace quillon

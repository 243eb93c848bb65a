#include "SimFuelUnit.h"
#include "Folders.h"
#include "NumberTexts.h"
#include "SimHelpers.h"
#include "SimVehShapesUnit.h"
#include <algorithm>
#include <fstream>

namespace quillon {

namespace {

constexpr int kNoAcceleration = 11; // its column

int NearestWithin(double value, int least, int most) {
    constexpr double kNoFraction = 0x1.8p52; // adding it rounds, halves to even, without a call
    return static_cast<int>((value > least ? std::min<double>(value, most) : least) + kNoFraction -
                            kNoFraction);
}

} // namespace

void TFuelInfoManager::LoadInfo(
    const std::function<void(const std::string&, const std::string&)>& log) {
    tables = std::make_unique<Tables>();
    auto& [fuelInfo, emmInfo, costs] = *tables;
    const std::string kinds[] = {"fuel", "HC", "CO", "NOX"};
    for (std::size_t kind = 0; kind < std::size(kinds); ++kind) {
        const std::filesystem::path name = ProgramFolder() / (kinds[kind] + "_data" + ".csv");
        std::ifstream file(name, std::ios::binary);
        if (!file) {
            log("Warning", "Cannot open file " + name.string());
            log("", kinds[kind] + " data table is missing.");
        }
        while (file.peek() != EOF) {
            const std::vector<std::string> fields =
                ReadCsvLineFields(file, std::numeric_limits<int>::max());
            const int index = StrToIntLoose(fields[0]),
                      speed = fields.size() > 1 ? StrToIntLoose(fields[1]) : -1;
            if (!fuelInfo.Holds(index) || speed < 0 || speed >= kSpeeds) continue; // a heading, too
            auto& row = (kind == 0 ? fuelInfo[index]
                                   : emmInfo[index][kind - 1])[static_cast<std::size_t>(speed)];
            for (std::size_t column = 0; column < row.size() && column + 2 < fields.size();
                 ++column)
                if (const std::string& field = fields[column + 2]; !field.empty())
                    row[column] = static_cast<int16_t>(
                        std::clamp<int>(StrToIntLoose(field), INT16_MIN, INT16_MAX));
        }
    }
    GatherCosts();
}

void TFuelInfoManager::GatherCosts() {
    auto& [fuelInfo, emmInfo, costs] = *tables;
    for (int index = 1; index <= kTables; ++index)
        for (std::size_t row = 0; row < kSpeeds; ++row)
            for (std::size_t column = 0; column < kAccelerations; ++column) {
                const auto& [HC, CO, NOx] = emmInfo[index];
                costs[index][row][column] = {fuelInfo[index][row][column], HC[row][column],
                                             CO[row][column], NOx[row][column]};
            }
}

void TFuelInfoManager::AddFuelEmm(TVehStatInfo& sti, int tableIndex, bool isMetric) const {
    const double feetASecond =
        isMetric ? sti.tickVehCurSpeed * 0.0328084 : sti.tickVehCurSpeed / 10;
    const double gain = isMetric ? sti.tickVehAccel * 0.328084 : sti.tickVehAccel;
    const auto row = static_cast<std::size_t>(NearestWithin(feetASecond, 0, kSpeeds - 1));
    const auto column = static_cast<std::size_t>(NearestWithin(gain, -10, 10) + kNoAcceleration);
    const auto& cost = tables->costs[tableIndex][row][column];
    sti.tickFuel = cost[0];
    sti.tickHC = cost[1];
    sti.tickCO = cost[2];
    sti.tickNOX = cost[3];
}

DataSum TFuelInfoManager::CheckSum() const {
    const auto& [fuelInfo, emmInfo, costs] = *tables;
    DataSum sum = 5;
    for (int index = 1; index <= kTables; ++index)
        sum += CheckSumBytes(&fuelInfo[index], sizeof fuelInfo[index]) +
               CheckSumBytes(&emmInfo[index], sizeof emmInfo[index]);
    return sum;
}

} // namespace quillon

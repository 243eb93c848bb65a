// make_sample_controllers FOLDER   writes the data files of the two controllers of "vc.xml": the
// eight-phase preset, set to follow.
#include "database/Presets.h"
#include "SampleSystem.h"
#include <iostream>

namespace {

using namespace caldrin;

bool WriteController(const std::filesystem::path& file, int which) {
    const auto controller = std::make_unique<Controller>(file.string());
    ControllerDatabase& db = controller->db;
    LoadDatabasePreset(*controller, kStd8);
    db.unit.unitRunEnable = 1;
    db.coordOptions.systemControlEnable = 1;
    // also the short way: else a clock set by one second costs several long cycles
    db.coordModes.coordCorrectionMode = 2;
    db.communities.user[0].communityNameAccessMask = 1; // the station's community may write
    db.detectorSettings.volumeOccupancyPeriod = kSamplePeriod;
    // they would be added, but a station is told only the seconds
    db.detectorSettings.volOccPeriodMinutes = 0;
    for (const int detector : kMainStreetDetectors)
        db.vehicleDetector[detector - 1].vehicleDetectorOptions |= kCountsVolume | kCountsOccupancy;
    // the splits show without traffic
    for (int phase = 0; phase < 8; ++phase) db.phase[phase].phaseOptions |= kMaximumRecall;
    for (uint8_t number = 1; const Pattern& pattern : kSamplePatterns) {
        db.pattern[number - 1] = {pattern.cycle, pattern.offsets[which], number, 1};
        db.patternOptions[number - 1].fastPercent = 12;
        for (int phase = 0; phase < 8; ++phase) {
            db.split[number - 1].phase[phase].splitTime = pattern.splits[phase];
            db.split[number - 1].phase[phase].splitCoordPhase = phase % 4 == 1;
        }
        ++number;
    }
    return controller->database.Save();
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2) return std::cerr << "make_sample_controllers FOLDER\n", 2;
    const std::filesystem::path folder = arguments[1];
    if (WriteController(folder / "ASC0002.dat", 0) && WriteController(folder / "ASC0003.dat", 1))
        return 0;
    std::cerr << "Could not write into " << folder << '\n';
    return 1;
}

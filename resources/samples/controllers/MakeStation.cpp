// make_sample_station FOLDER   writes the data file of the field station of "vc.xml": the master
// preset with one section.
#include "database/Presets.h"
#include "SampleSystem.h"
#include "sections/TrafficResponsive.h"
#include <iostream>

namespace {

using namespace feyland;

constexpr uint32_t kFirstControllerAddress = 0xC0A80002; // 192.168.0.2

void SetUpSection(StationDatabase& db) {
    for (int which = 0; which < 2; ++which) {
        db.intersectionSetup[which].intersectionAddress = kFirstControllerAddress + which;
        db.intersectionSetup[which].intersectionSection = 1;
    }
    for (int slot = 0; slot < 4;
         ++slot) // time, sync, pattern and special functions: a broadcast would reach nobody
        db.commandSetup[0][slot].commandIntersection = kEachIntersection;
    for (int number = 0; const Pattern& pattern : kSamplePatterns)
        db.pattern[0][number++].patternLength = pattern.cycle;
    db.controlMode[0].manualOperationEnable = db.controlMode[0].manualSpecFunctEnable = kDisabled;
    db.controlMode[0].minIntersectionsActive = 2;
    db.controlMode[0].intersectionFailTime = 120;
}

// Pattern 1, every day from midnight.
void SetUpTimeBase(StationDatabase& db) {
    db.scheduleSetup[0].timeBaseScheduleDay = 0xFE;
    db.dayPlanSetup[0].event[0] = {0, 0, 1};
    ActionTask& task = db.actionTable[0][0];
    task.sectionMask[1] = 1;
    task.actionEnable = kEnabled;
    task.actionOperation = 1;
}

// Pattern 2 while either direction of the main street carries more than 600 vehicles an hour.
void SetUpTrafficResponse(StationDatabase& db) {
    db.algorithm[0] = {.sectionAlgorithm = kThresholdAlgorithm, .sectionAlgorithmPeriod = 0};
    db.ssmVolOccPeriod[0] = kSamplePeriod;
    for (uint8_t sensor = 0; sensor < 4; ++sensor) {
        db.sensor[sensor].sensorSourceIntersection = sensor / 2 + 1;
        db.sensor[sensor].sensorSourceDetNumber = kMainStreetDetectors[sensor % 2];
        db.groupSensors[0][sensor % 2][sensor / 2].sensor = sensor + 1;
        db.detectorGroup[0][sensor % 2].detectorGroupOutputSelect = 2; // the highest
    }
    db.thresholds[0][kCycleChannel][0] = {.inUpValue = 60, .lowerValue = 50};
    db.levelsToOutput[0][0][0][0].pattern = 2;
}

bool WriteStation(const std::filesystem::path& file) {
    const auto station = std::make_unique<Station>(file.string());
    LoadDatabasePreset(*station, kFullMaster);
    SetUpSection(station->db);
    SetUpTimeBase(station->db);
    SetUpTrafficResponse(station->db);
    station->db.syslogLevel = 6;
    return station->database.Save();
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2) return std::cerr << "make_sample_station FOLDER\n", 2;
    const std::filesystem::path folder = arguments[1];
    if (WriteStation(folder / "FMS0001.dat")) return 0;
    std::cerr << "Could not write into " << folder << '\n';
    return 1;
}

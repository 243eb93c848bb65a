#pragma once
#include "SimStatsUnit.h"
#include <array>
#include <span>

// The measures of a run by which the map colours its lanes.
namespace quillon {

constexpr int kMeasureLevels = 7; // of congestion, each with its colour

struct MeasureLevel {
    const char* text = nullptr; // null: not used
    int limit = 0;              // what still belongs to it
};
using MeasureScale = std::array<MeasureLevel, kMeasureLevels>;

// What a measure is called where, and its levels.
struct MapMeasure {
    const char *choice, *title, *printed;
    std::array<const char*, 2> unit;    // US, metric
    std::array<MeasureScale, 2> scales; // US; metric where they differ

    const MeasureScale& Scale(bool metric) const { return scales[metric && scales[1][0].text]; }
};

std::span<const MapMeasure> MapMeasures(); // by eMapDisplay
inline const MapMeasure& MeasureOf(eMapDisplay display) {
    return MapMeasures()[display];
}

// The level of a value, from 1 on. Where more is worse, whole numbers count, and a level's limit is
// its highest; where more is better, its lowest, and what reaches `unbelievable` counts as worst.
int RisingLevel(const MeasureScale& scale, double value);
int FallingLevel(const MeasureScale& scale, double value, double unbelievable);

} // namespace quillon

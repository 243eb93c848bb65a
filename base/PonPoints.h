#pragma once
#include <cstdint>

// Points as the suite's files hold them: part of packed records, so neither order nor width may
// change.

struct PointInfo {
    // network units, or ten times those in the drawn network; y grows northward
    int32_t x = 0, y = 0;
    int32_t z = 0; // elevation in the same unit
    bool operator==(const PointInfo&) const = default;
};

struct PointInfo2D {
    int32_t x = 0, y = 0;
    bool operator==(const PointInfo2D&) const = default;
};

// Degrees; a coordinate of 1000 is not set.
struct SIM_LatLon {
    double Latitude = 0, Longitude = 0;
    bool operator==(const SIM_LatLon&) const = default;
};

static_assert(sizeof(PointInfo) == 12 && sizeof(PointInfo2D) == 8 && sizeof(SIM_LatLon) == 16);

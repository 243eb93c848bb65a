#pragma once
#include <cstdint>

// A world point; z is the elevation in the same unit.
struct PointInfo {
    int32_t x, y, z;
    bool operator==(const PointInfo&) const = default;
};

struct PointInfo2D {
    int32_t x, y;
    bool operator==(const PointInfo2D&) const = default;
};

// Degrees; a coordinate of 1000 is not set.
struct SIM_LatLon {
    double Latitude, Longitude;
    bool operator==(const SIM_LatLon&) const = default;
};

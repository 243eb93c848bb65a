#pragma once
#include "PonPoints.h"
#include <cmath>
#include <numbers>

namespace orvik {

// The point of the open recording that lies at the scene's origin, in file coordinates; 0 without a
// recording.
inline int32_t gSceneCenterX = 0, gSceneCenterY = 0;

constexpr double kDegreesPerRadian = 180 / std::numbers::pi;
constexpr double kFarthestCoordinate = 1e10;

// What a file says, made fit to calculate with: 0 for a value that no network can have.
inline double Plausible(double value) {
    return std::abs(value) <= kFarthestCoordinate ? value : 0;
}

// Makes lengths of files with one unit those of a recording with the other.
constexpr double LengthFactor(bool fromMetric, bool toMetric) {
    constexpr double kCentimetresATenthOfAFoot = 3.048;
    if (fromMetric == toMetric) return 1;
    return toMetric ? kCentimetresATenthOfAFoot : 1 / kCentimetresATenthOfAFoot;
}

// For those files that don't tell their unit, as the open recording's network knows it.
inline double gUntoldLengthFactor = 1;

// A point or direction. Distances are tenths of a foot, or centimetres in a metric recording.
//
//     file   (recordings):       x east, y north, z up
//     world  (settings, tours):  x east, y up,    z north
//     scene  (camera, drawing):  x east, y up,    z south, from the scene's centre
//
// A heading h points along (sin h, 0, cos h).
struct GLVector {
    double x = 0, y = 0, z = 0;

    bool operator==(const GLVector&) const = default;
    GLVector operator+(const GLVector& v) const { return {x + v.x, y + v.y, z + v.z}; }
    GLVector operator-(const GLVector& v) const { return {x - v.x, y - v.y, z - v.z}; }
    GLVector operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
    GLVector operator/(double divisor) const { return {x / divisor, y / divisor, z / divisor}; }
    GLVector& operator+=(const GLVector& v) { return *this = *this + v; }
    double& operator[](int axis) {
        if (axis == 0) return x;
        return axis == 1 ? y : z;
    }
    double operator[](int axis) const { return GLVector(*this)[axis]; }

    double Dot(const GLVector& v) const { return x * v.x + y * v.y + z * v.z; }
    GLVector Cross(const GLVector& v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }
    double Length() const { return std::sqrt(Dot(*this)); }
    GLVector Normalized() const { return Length() > 0 ? *this / Length() : *this; }
    GLVector Level() const { return {x, 0, z}; }
    double Heading() const { return std::atan2(x, z) * kDegreesPerRadian; }
    double Elevation() const { return std::atan2(y, Level().Length()) * kDegreesPerRadian; }

    static GLVector Towards(double heading) {
        return {std::sin(heading / kDegreesPerRadian), 0, std::cos(heading / kDegreesPerRadian)};
    }
    static GLVector FromFilePosition(double x, double y, double z) {
        return {x - gSceneCenterX, z, gSceneCenterY - y};
    }
    static GLVector FromFilePosition(const PointInfo& p) { return FromFilePosition(p.x, p.y, p.z); }
    static GLVector FromWorld(const GLVector& v) {
        return {v.x - gSceneCenterX, v.y, gSceneCenterY - v.z};
    }
    static GLVector ToWorld(const GLVector& v) {
        return {v.x + gSceneCenterX, v.y, gSceneCenterY - v.z};
    }
    static GLVector FromFileRotation(const GLVector& v) { return {v.x, 0 - v.y, v.z}; }
    static GLVector ToFileRotation(const GLVector& v) { return FromFileRotation(v); }
    static GLVector FromHistoryPoint(const PointInfo& p) {
        return {double(p.x), double(p.z), double(p.y)};
    }
};

// A rectangle in file coordinates. Who hands one out says whether its top is the northern or the
// southern edge.
struct Extents {
    int32_t left = 0, top = 0, right = 0, bottom = 0;

    bool operator==(const Extents&) const = default;
    PointInfo Middle() const {
        return {int32_t((int64_t{right} - left) / 2 + left),
                int32_t((int64_t{top} - bottom) / 2 + bottom), 0};
    }
};

struct Rgb {
    uint8_t red = 0, green = 0, blue = 0;

    auto operator<=>(const Rgb&) const = default;
    static Rgb FromRecord(int32_t colour) {
        return {uint8_t(colour), uint8_t(colour >> 8), uint8_t(colour >> 16)};
    }
};

} // namespace orvik

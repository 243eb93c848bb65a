#include "Geography.h"
#include "Wrapping.h"
#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

double SquaredSine(double degrees) {
    return std::pow(std::sin(DegToRad(degrees) / 2), 2);
}

// The great-circle distance of a haversine.
double ArcKm(double h) {
    return kEarthRadiusKm * 2 * std::atan2(std::sqrt(h), std::sqrt(1 - h));
}

double Known(double coordinate) {
    return coordinate == kUnsetCoordinate ? 0 : coordinate;
}

} // namespace

double LatitudeDistanceKm(const SIM_LatLon& point, double otherLatitude) {
    return ArcKm(SquaredSine(otherLatitude - point.Latitude));
}

double LongitudeDistanceKm(const SIM_LatLon& point, const SIM_LatLon& other) {
    return ArcKm(std::pow(std::cos(DegToRad(point.Latitude)), 2) *
                 SquaredSine(other.Longitude - point.Longitude));
}

SIM_LatLon MergeLatLonBounds(const SIM_LatLon* a, const SIM_LatLon* b) {
    if (!a && !b) return {kUnsetCoordinate, kUnsetCoordinate};
    if (!a || !b) return a ? *a : *b;
    const double d = a->Longitude - b->Longitude;
    const bool bIsWestern = (d >= 0 && d <= 180) || d < -180;
    return {a->Latitude > b->Latitude ? a->Latitude : b->Latitude,
            bIsWestern ? b->Longitude : a->Longitude};
}

LatLonOffset LatLonOffsetKm(const SIM_LatLon& point, const SIM_LatLon& reference) {
    const double latitude = Known(reference.Latitude);
    const double dLat = point.Latitude - latitude;
    const double north = ArcKm(SquaredSine(dLat));

    double dLon = point.Longitude - Known(reference.Longitude);
    double sign = dLon <= 0 ? 1 : -1;
    if (dLon > 180) {
        dLon = 360 - dLon;
        sign = 1;
    } else if (dLon < -180) {
        dLon += 360;
        sign = -1;
    }
    const double west = ArcKm(std::cos(DegToRad(point.Latitude)) * std::cos(DegToRad(latitude)) *
                              SquaredSine(dLon));
    return {dLat < 0 ? -north : north, sign * west};
}

void CoordinateCheck::Add(double x, double y) {
    left = std::min(left, x);
    right = std::max(right, x);
    bottom = std::min(bottom, y);
    top = std::max(top, y);
}

bool CoordinateCheck::AreDegrees() const {
    constexpr double kWidestTown = 10;
    const double width = right - left, height = top - bottom;
    return left >= -180 && right <= 180 && bottom >= -90 && top <= 90 && width <= kWidestTown &&
           height <= kWidestTown && std::max(width, height) > 0;
}

#pragma once
#include "PonPoints.h"

constexpr double kUnsetCoordinate = 1000;
constexpr double kEarthRadiusKm = 6371;

double LatitudeDistanceKm(const SIM_LatLon& point, double otherLatitude);
// along the first point's latitude
double LongitudeDistanceKm(const SIM_LatLon& point, const SIM_LatLon& other);

// The north-west corner of two points that may be missing, across the date line if that way is
// shorter.
SIM_LatLon MergeLatLonBounds(const SIM_LatLon* a, const SIM_LatLon* b);

struct LatLonOffset {
    double northSouth, eastWest; // km; north and WEST of the reference are positive
};
LatLonOffset LatLonOffsetKm(const SIM_LatLon& point, const SIM_LatLon& reference);

// The coordinates of a file that should hold feet or metres. As degrees they would all lie on one
// point of the map.
class CoordinateCheck {
public:
    static constexpr const char* kInDegrees =
        "Its coordinates are degrees of longitude and latitude. Convert them to feet or metres.";

    void Add(double x, double y);
    bool AreDegrees() const;

private:
    double left = 1e300, right = -1e300, bottom = 1e300, top = -1e300;
};

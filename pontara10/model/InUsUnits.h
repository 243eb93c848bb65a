#pragma once
#include "PonNetworkUnit.h"
#include "UsUnits.h"

// A value as a network stores it, in the units of the manual.

inline double LengthInFeet(const TCNetwork& net, double length) {
    return net.mIsMetric ? length * us_units::kFeetPerDecimetre : length;
}

inline double SpeedInMph(const TCNetwork& net, double speed) {
    return net.mIsMetric ? speed * us_units::kMphPerKmh : speed;
}

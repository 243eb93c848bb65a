#pragma once

// The manual's methods and the calibration values are in feet and miles per hour; a metric network
// holds decimetres and km/h.
namespace us_units {

constexpr double kFeetPerMetre = 3.28084;
constexpr double kFeetPerDecimetre = 0.328084; // also tenths of a foot a centimetre
constexpr double kSquareFeetPerSquareMetre = 10.7639111056;
constexpr double kMphPerKmh = 0.62137;

} // namespace us_units

#pragma once
#include <cmath>

// The engines round halves up, also for negative values: -0.5 becomes 0.
inline double roundHalfUp(double x) {
    return std::floor(x + 0.5);
}
inline double round1(double x) {
    return std::floor(10 * x + 0.5) / 10;
}
inline double round3(double x) {
    return std::floor(1000 * x + 0.5) / 1000;
}

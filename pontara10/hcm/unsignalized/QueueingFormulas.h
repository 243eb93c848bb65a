#pragma once
#include <cmath>

// The time-dependent queue at a sign, which all editions share. Seconds; the analysis period is in
// hours.
struct SignQueue {
    double headway; // at which the queue leaves: 3600 / capacity
    double ratio;   // of flow to capacity
    double hours;

    double Waiting() const { return Growth(450); }            // a vehicle's mean time behind others
    double Length95() const { return Growth(150) / headway; } // vehicles

private:
    double Growth(double randomness) const {
        const double excess = ratio - 1;
        return 900 * hours *
               (excess + std::sqrt(excess * excess + headway * ratio / (randomness * hours)));
    }
};

constexpr double kSlowingForSign = 5; // seconds lost in braking and starting

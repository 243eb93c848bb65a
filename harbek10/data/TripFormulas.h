#pragma once
#include "TripTypes.h"
#include <array>
#include <functional>

// The arithmetic of trip generation. Trips by a rate or a linear equation and their split round
// halves away from zero, as the database does; everything else rounds them to even. A result beyond
// 32 bits is an ArithmeticError.
namespace harbek {

int RoundAway(double value);

// ln(T) = coefficient ln(size) + intercept. No size, no trips.
int LogarithmicTrips(double coefficient, double size, double intercept, double factor);

// a row of vw_ProjectRate; without a split none enter and none exit
TripCount TripsOfRate(const SqlRow& projectRate);

// ---- internal capture ----
constexpr Id kResidential = 1, kLastGroup = 6;

struct CaptureGroup {
    TripCount trips{};
    double occupancy = 1; // persons a vehicle
    int intEnter = 0, intExit = 0;
};
// by id; 0 holds the land uses without a group
using CaptureGroups = std::array<CaptureGroup, kLastGroup + 1>;

struct CaptureLink {
    CaptureRates rates;
    double proximity = 1;
};

// Gives each group its internal trips. What flows from one group to another is the smaller of the
// persons that the first sends and those that the second draws, as far as their trips last.
void BalanceInternalCapture(CaptureGroups& groups,
                            const std::function<CaptureLink(GroupPair)>& link);

} // namespace harbek

#include "TripFormulas.h"
#include "Arithmetic.h"
#include <algorithm>

namespace harbek {
namespace {

int TotalTrips(const SqlRow& rate) {
    const double size = rate.Real("UnitSize"), factor = rate.Real("AdjFactor");
    if (rate.Int("UseEquation") != 1 || rate.Text("HasEquation") != "Yes")
        return RoundAway(rate.Real("AvgRate") * size * factor);
    const double coefficient = rate.Real("Coefficient"), intercept = rate.Real("Intercept");
    if (rate.Text("EqType") != "LIN") return LogarithmicTrips(coefficient, size, intercept, factor);
    // The line was fitted to sizes at which it lies above 0.
    return size > 0 ? RoundAway(std::max(coefficient * size + intercept, 0.0) * factor) : 0;
}

} // namespace

int RoundAway(double value) {
    return Round(std::round(value));
}

int LogarithmicTrips(double coefficient, double size, double intercept, double factor) {
    return size > 0 ? Round(std::exp(coefficient * std::log(size) + intercept) * factor) : 0;
}

TripCount TripsOfRate(const SqlRow& rate) {
    try {
        const int total = TotalTrips(rate);
        if (rate.IsNull("DistIn")) return {total};
        const int enter = RoundAway(rate.Real("DistIn") / 100.0 * total);
        return {total, enter, SubChk(total, enter)};
    } catch (const ArithmeticError&) {
        throw RangeError("The size and rates of [" + rate.Text("LandUseName") +
                         "] give more trips than can be counted.");
    }
}

void BalanceInternalCapture(CaptureGroups& groups,
                            const std::function<CaptureLink(GroupPair)>& link) {
    for (Id src = 1; src <= kLastGroup; ++src)
        for (Id dest = 1; dest <= kLastGroup; ++dest) {
            CaptureGroup &from = groups[src], &to = groups[dest];
            if (src == dest || from.trips.total <= 0 || to.trips.total <= 0) continue;
            const auto [rates, proximity] = link({src, dest});
            // people come home anyway
            const double drawing = dest == kResidential ? rates.enter : rates.enter * proximity;
            const double sent = Round(from.trips.exit * (rates.exit * proximity) * from.occupancy);
            const double drawn = Round(to.trips.enter * drawing * to.occupancy);
            // the most whose trips, rounded, are no more than are left
            const auto room = [](int trips, int internal, double occupancy) {
                return std::ceil((trips - internal + 0.5) * occupancy) - 1;
            };
            const double persons =
                std::min({sent, drawn, room(from.trips.exit, from.intExit, from.occupancy),
                          room(to.trips.enter, to.intEnter, to.occupancy)});
            from.intExit = AddChk(from.intExit, Round(persons / from.occupancy));
            to.intEnter = AddChk(to.intEnter, Round(persons / to.occupancy));
        }
}

} // namespace harbek

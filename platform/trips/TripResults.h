#pragma once
#include "Dates.h"
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class XmlElement;

// The computed trips of a trip-generation project: the section "TIA" of its file
// (docs/trip-files.md). The trip-generation program writes it, the traffic impact analysis reads
// it. Texts are UTF-8, trips whole vehicles.
namespace trips {

struct TripCount {
    int total = 0, enter = 0, exit = 0;
    bool operator==(const TripCount&) const = default;
};

// From the driveways to the street: added = unadjusted - internal capture - pass-by.
struct PhaseTotals {
    TripCount unadjusted{}, internalCapture{}, passBy{}, added{};
    bool operator==(const PhaseTotals&) const = default;
};

struct TripResults {
    struct LandUse {
        int64_t id = 0;
        int ite = 0; // its land-use code; 0 without a rate
        std::string name{};
        double size = 0;
        std::string units{};
        bool operator==(const LandUse&) const = default;
    };
    struct Volume {
        std::string period{};
        PhaseTotals totals{};
        bool operator==(const Volume&) const = default;
    };
    // An alternative, a phase, or an alternative through a phase.
    struct Scope {
        int64_t id = 0;     // 0 through a phase
        std::string name{}; // through a phase: "Through Phase: " and the phase's
        TDateTime date = 0;
        std::vector<std::string> periods{}; // whole days too
        std::vector<LandUse> landUses{};    // empty for an alternative: its phases have them
        std::vector<Volume> volumes{};      // of the periods that are no whole days
        bool operator==(const Scope&) const = default;
    };
    struct LandUseTrips {
        int64_t id = 0;
        TripCount trips{};
        bool operator==(const LandUseTrips&) const = default;
    };
    struct PeriodTrips {
        std::string period{};
        std::vector<LandUseTrips> landUses{};
        bool operator==(const PeriodTrips&) const = default;
    };
    struct Alternative : Scope {
        std::vector<Scope> phases{};             // by date
        std::vector<Scope> throughPhases{};      // through the second ... through the last but one
        std::vector<PeriodTrips> landUseTrips{}; // one for each of its volumes
        bool operator==(const Alternative&) const = default;
    };

    std::string name{}, description{};
    std::vector<Alternative> alternatives{};
    bool operator==(const TripResults&) const = default;
};

bool IsDailyPeriod(std::string_view periodName); // "Weekday Average Daily Trips"

// as the last child of the project file's root
void WriteTripResults(const TripResults& results, XmlElement& root);

// Nothing for a file without the section, or with totals through a phase that count later ones of
// that day, as earlier versions wrote them; XmlError, naming the place, for a damaged one.
std::optional<TripResults> ReadTripResults(const XmlElement& root);

} // namespace trips

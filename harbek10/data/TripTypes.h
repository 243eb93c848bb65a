#pragma once
#include "Dates.h"
#include "SqlConnection.h"
#include "TripResults.h"
#include <compare>

// The values that the data module takes and gives. Texts are UTF-8; dates have no time of day.
namespace harbek {

using Id = int64_t; // 0 is "none", and NULL in a table
using Rows = std::vector<SqlRow>;
using trips::PhaseTotals;
using trips::TripCount;

constexpr Id kNinthEdition = 2, kUserVersion = 3; // luVersion
constexpr Id kNchrpSource = 2, kCustomSource = 3; // luSource
constexpr Id kLinear = 1, kLogarithmic = 2;       // luEqType
constexpr Id kSaturday = 2, kWeekday = 3, kSunday = 5;
constexpr Id kWholeDay = 0, kAmGenerator = 1, kPmGenerator = 3, kAmStreet = 4, kPmStreet = 6,
             kPeakGenerator = 8;
constexpr const char* kDailyName = "Average Daily Trips";

struct Named {
    Id id = 0;
    std::string name{};
};
using NamedList = std::vector<Named>;

struct TimeSlot {
    Id dow = 0, period = kWholeDay;
    auto operator<=>(const TimeSlot&) const = default;
};
struct TimePeriod : TimeSlot {
    std::string name{};
};

enum class ResultLevel { Alternative, Phase, ThroughPhase };

// The land uses that a result covers. Through a phase: those of all phases completed on its day or
// before.
struct Scope {
    ResultLevel level = ResultLevel::Alternative;
    Id alt = 0, phs = 0;
};

// What a note is about; the project where all three are 0.
struct NotePlace {
    Id alt = 0, phs = 0, landUse = 0;
};

struct GroupPair {
    Id src = 0, dest = 0;
};
struct CaptureRates {
    double enter = 0; // the share of the destination's entering trips that come from the origin
    double exit = 0;  // the share of the origin's exiting trips that go to the destination
};

// A rate of the catalogue, as the editor and the file readers hand it in.
struct Rate {
    Id VersionID = 0, TitleID = 0, SubTitleID = 0, CategoryID = 0, ICGroupID = 0, DOWID = 0,
       PeriodID = 0, UnitID = 0, EqTypeID = 0;
    int NoOfStudies = 0, AvgSize = 0, DistIn = 0, DistOut = 0, TMin = 0, TMax = 0;
    double AvgRate = 0, RateMin = 0, RateMax = 0, StdDev = 0, XMin = 0, Xmax = 0, R2 = 0,
           Coefficient = 0, Intercept = 0;

    bool HasEquation() const { return EqTypeID != 0 && Coefficient != 0; }
    bool operator==(const Rate&) const = default;
};
Rate RateOfRow(const SqlRow& row); // of the catalogue or of a selection table

struct RateChoice {
    Id RateID = 0;
    double AdjFactor = 1;
    bool UseEquation = false;
};

struct PassByRate {
    Id TitleID = 0, VersionID = 0;
    TimeSlot time{};
    double PassBy = 0; // a fraction
    int Studies = 0;
};

struct ICGroupRow {
    std::string Category;
    int IntEnter = 0, TotEnter = 0, IntExit = 0, TotExit = 0;

    int ExtEnter() const;
    int ExtExit() const;
    std::string PerEnter() const; // "12%"
    std::string PerExit() const;
};

struct LandUseResult {
    Id LandUseID = 0;
    int ITE = 0;
    std::string Description{};
    double Size = 0;
    std::string Units{};
    Id group = 0;
    TripCount trips{};
};

struct PhaseResult {
    std::vector<LandUseResult> PhaseDataSet;
    PhaseTotals PhaseTotDataSet;
    std::vector<ICGroupRow> ICgroupDS; // the groups by name, "All Other Land Uses", "Totals"
};

struct TotalsLine {
    const char* name;
    TripCount PhaseTotals::*trips;
};
constexpr TotalsLine kTotalsLines[] = {{"Unadjusted Volume", &PhaseTotals::unadjusted},
                                       {"Internal Capture Trips", &PhaseTotals::internalCapture},
                                       {"Pass-By Trips", &PhaseTotals::passBy},
                                       {"Volume Added to Adjacent Streets", &PhaseTotals::added}};

struct TimePeriodResult {
    std::string Name;
    TripCount trips{};
    int PassBy = 0;
};

// ---- between values and columns ----
SqlValue OrNull(Id id); // also a period: the whole day is NULL
TDateTime Today();
std::string IsoDate(TDateTime date); // as every column holds it
TDateTime DateIn(std::string_view column);
double RoundTo(double value, int decimals); // halves to even
// the whole day for an empty period
std::string TimeName(const std::string& day, const std::string& period);

TripCount& operator+=(TripCount& sum, const TripCount& more); // OverflowError
TripCount operator-(const TripCount& a, const TripCount& b);

} // namespace harbek

#include "data.h"
#include "Catalogue.h"
#include "Schema.h"
#include "TripFormulas.h"

namespace harbek {
namespace {

constexpr const char* kWorkingTables = R"(
    CREATE TABLE temp_vw_ProjectRate AS SELECT * FROM vw_ProjectRate;
    CREATE INDEX temp_vw_ProjectRate_IX_Alternative ON temp_vw_ProjectRate (AlternativeID);
    CREATE INDEX temp_vw_ProjectRate_IX_Phase ON temp_vw_ProjectRate (PhaseID);
    CREATE TABLE temp_trips (DowID int, LandUseID int, PeriodID int, Trips int, Vin int, VOut int,
                             PRIMARY KEY (DowID, LandUseID, PeriodID));)";

std::string FaultsText(const std::vector<std::string>& faults) {
    constexpr std::size_t kMostShown = 12;
    std::string text = "These lines of the catalogue were left out:\n";
    for (std::size_t i = 0; i < std::min(faults.size(), kMostShown); ++i) text += "\n" + faults[i];
    if (faults.size() > kMostShown)
        text += "\n... and " + std::to_string(faults.size() - kMostShown) + " more.";
    return text;
}

// The arguments of an SQL function. NULL counts as 0.
struct Arguments {
    std::span<const SqlValue> values;

    Id Int(int position) const { return SqlRow::ToInt(values[position]); }
    double Real(int position) const { return SqlRow::ToReal(values[position]); }
    std::string Text(int position) const { return SqlRow::ToText(values[position]); }
    TimeSlot Time(int position) const { return {Int(position), Int(position + 1)}; }
};

} // namespace

TdmData::TdmData(SqlConnection& emptyDatabase, IPrompts& user,
                 const std::filesystem::path& catalogue)
    : Lookups(emptyDatabase, user) {
    RegisterFunctions();
    CreateSQLiteDatabaseTables(catalogue);
    conSqlite.Execute("PRAGMA automatic_index = false;");
    FHasChanged = false;
}

void TdmData::CreateSQLiteDatabaseTables(const std::filesystem::path& catalogue) {
    std::vector<std::string> faults;
    conSqlite.Execute(
        "PRAGMA locking_mode = EXCLUSIVE; PRAGMA synchronous = OFF; PRAGMA cache_size = 10000;");
    Transacted([&] {
        conSqlite.Execute(DBSchema::TablesAndIndexes());
        faults = LoadCatalogue(conSqlite, catalogue);
        conSqlite.Execute(DBSchema::Triggers() + DBSchema::Views() + kWorkingTables);
        if (!Int("SELECT 1 FROM HarbekData_InternalCapture WHERE SourceID = ?", kCustomSource))
            CopyStandardCaptureRates(1);
        firstCaptureRates =
            Query("SELECT * FROM HarbekData_InternalCapture WHERE SourceID = ?", kCustomSource);
    });
    if (!faults.empty()) Tell(FaultsText(faults));
}

void TdmData::RegisterFunctions() {
    const auto define = [this](const char* name, int count, auto function) {
        conSqlite.CreateFunction(
            name, count, [function](auto values) { return SqlValue(function(Arguments{values})); });
    };
    define("ufn_TripCalc", 4, [](Arguments a) {
        return Id{LogarithmicTrips(a.Real(0), a.Real(1), a.Real(2), a.Real(3))};
    });
    define("ufn_GetTripVolume", 3, [this](Arguments a) {
        return Id{GetTripValuesFromTempTripsTable(a.Int(0), a.Time(1)).total};
    });
    define("ufn_GetTripDistribution", 4, [this](Arguments a) -> SqlValue {
        const CachedTrips* found = FindTrips(a.Int(0), a.Time(1));
        if (!found || !found->hasSplit) return {};
        return Id{a.Int(3) == 0 ? found->trips.enter : found->trips.exit};
    });
    define("ufn_GetPassByValue", 3, [this](Arguments a) {
        return SqlRow::ToReal(
            Value("SELECT PassBy FROM rlLandUsePassBy JOIN HarbekData_PassBy USING (PassByID) "
                  "WHERE TitleID = ? AND DOWID = ? AND PeriodID IS ?",
                  a.Int(0), a.Int(1), OrNull(a.Int(2))));
    });
    define("ufn_CalcProximityFactor", 4, [this](Arguments a) {
        return DoGetProxFactor(a.Int(0), {a.Int(1), a.Int(2)}, a.Int(3));
    });
    define("ufn_GetVehicleOccupancy", 2,
           [this](Arguments a) { return DoGetOccupancy(a.Int(0), a.Int(1)); });
    define("ufn_RateVersion", 3, [this](Arguments a) {
        const CachedTrips* found = FindTrips(a.Int(0), a.Time(1));
        return std::string(found && found->custom ? "\u00FC" : " ");
    });
    define("ufn_ConcatTime", 3, [](Arguments a) {
        return a.Text(1).empty() ? TimeName(a.Text(0), "") : a.Text(0) + a.Text(2) + a.Text(1);
    });
    define("ufn_ConcatVersion", 3,
           [](Arguments a) { return a.Int(2) ? a.Text(0) : a.Text(1) + " - " + a.Text(0); });
    define("ufn_ConcatVersion2", 3,
           [](Arguments a) { return a.Int(2) ? a.Text(1) : a.Text(1) + " - " + a.Text(0); });
}

// ---- the working tables ----

void TdmData::UpdateWorkingTables() {
    if (workingRevision == Revision()) return;
    Transacted([this] {
        UpdateTempVWProjectRateTable();
        UpdateTempTripsTable();
    });
    workingRevision = Revision();
}

void TdmData::UpdateTempVWProjectRateTable() {
    Run("DELETE FROM temp_vw_ProjectRate");
    Run("INSERT INTO temp_vw_ProjectRate SELECT * FROM vw_ProjectRate");
}

void TdmData::UpdateTempTripsTable() {
    Run("DELETE FROM temp_trips");
    tempTrips.clear();
    for (const SqlRow& rate : Query("SELECT LandUseID, DOWID, PeriodID, UnitSize, AdjFactor, "
                                    "UseEquation, HasEquation, AvgRate, "
                                    "DistIn, EqType, Coefficient, Intercept, VersionStd, "
                                    "LandUseName FROM temp_vw_ProjectRate "
                                    "WHERE LandUseID IS NOT NULL ORDER BY ProjectRateID")) {
        const Id landUse = rate.Int("LandUseID");
        const TimeSlot time{rate.Int("DOWID"), rate.Int("PeriodID")};
        const CachedTrips row{TripsOfRate(rate), !rate.IsNull("DistIn"),
                              rate.Int("VersionStd") != 1};
        const auto [stored, isNew] = tempTrips.try_emplace({landUse, time}, row);
        if (!isNew && stored->second.trips == row.trips) continue;
        const auto side = [&](Id trips) { return row.hasSplit ? SqlValue(trips) : SqlValue(); };
        Run("INSERT INTO temp_trips VALUES (?, ?, ?, ?, ?, ?)", time.dow, landUse,
            OrNull(time.period), row.trips.total, side(row.trips.enter), side(row.trips.exit));
    }
}

const TdmData::CachedTrips* TdmData::FindTrips(Id landUse, TimeSlot time) const {
    const auto found = tempTrips.find({landUse, time});
    return found == tempTrips.end() ? nullptr : &found->second;
}

TripCount TdmData::GetTripValuesFromTempTripsTable(Id landUse, TimeSlot time) const {
    const CachedTrips* found = FindTrips(landUse, time);
    return found ? found->trips : TripCount{};
}

TripCount TdmData::DoCalcTrips(Id landUse, TimeSlot time) {
    const Rows rates =
        Query("SELECT UnitSize, AdjFactor, UseEquation, HasEquation, AvgRate, DistIn, EqType, "
              "Coefficient, Intercept, "
              "LandUseName FROM vw_ProjectRate WHERE LandUseID = ? AND DOWID = ? AND PeriodID IS ? "
              "ORDER BY ProjectRateID",
              landUse, time.dow, OrNull(time.period));
    if (rates.empty()) return {};
    const TripCount trips = TripsOfRate(rates.front());
    return {trips.total, trips.enter, trips.total - trips.enter};
}

} // namespace harbek

#include "Arithmetic.h"
#include "data.h"
#include "TripFormulas.h"
#include <algorithm>

namespace harbek {
namespace {

TripCount BothWays(int enter, int exit) {
    return {AddChk(enter, exit), enter, exit};
}

// What is left of a land use's trips when its group's internal ones are taken off in proportion.
double ExternalShare(int trips, int groupExternal, int groupTotal) {
    return groupTotal > 0 ? static_cast<double>(groupExternal) * trips / groupTotal : 0;
}

} // namespace

std::vector<LandUseResult> TdmData::LandUsesOf(const Scope& scope, TimeSlot time) {
    UpdateWorkingTables();
    std::vector<LandUseResult> landUses;
    for (const SqlRow& row : Query("SELECT LandUseID, Code, LandUseName, UnitSize, UnitName, "
                                   "ICGroupID, min(ProjectRateID) "
                                   "FROM temp_vw_ProjectRate WHERE " +
                                       InScope(scope.level) +
                                       " GROUP BY LandUseID ORDER BY CompDate, PhaseID, LandUseID",
                                   scope.alt, scope.phs)) {
        const Id id = row.Int("LandUseID"), group = row.Int("ICGroupID");
        landUses.push_back({id, static_cast<int>(row.Int("Code")), row.Text("LandUseName"),
                            row.Real("UnitSize"), row.Text("UnitName"),
                            group <= kLastGroup ? group : 0,
                            GetTripValuesFromTempTripsTable(id, time)});
    }
    return landUses;
}

// A vehicle that passes by enters and exits: half of each land use's share goes each way.
int TdmData::PassByEachWay(const PhaseResult& result, TimeSlot time) {
    const ICGroupRow& totals = result.ICgroupDS.back();
    const bool captured = totals.IntEnter != 0 && totals.IntExit != 0;
    int sum = 0;
    for (const LandUseResult& landUse : result.PhaseDataSet) {
        const double fraction = DoGetPassByAmount(landUse.LandUseID, time);
        if (fraction == 0) continue;
        double trips = landUse.trips.total;
        if (captured) {
            const std::string name =
                landUse.group > 0 ? DoGetICGroupNameFromID(landUse.group) : "All Other Land Uses";
            const ICGroupRow& group =
                *std::ranges::find(result.ICgroupDS, name, &ICGroupRow::Category);
            trips = ExternalShare(landUse.trips.enter, group.ExtEnter(), group.TotEnter) +
                    ExternalShare(landUse.trips.exit, group.ExtExit(), group.TotExit);
        }
        sum = AddChk(sum, Round(trips * fraction / 2));
    }
    return sum;
}

PhaseResult TdmData::DoResultPhaseQuery(const Scope& scope, TimeSlot time) {
    PhaseResult result{LandUsesOf(scope, time)};
    result.ICgroupDS = CaptureAmong(result.PhaseDataSet, scope.alt, time);
    const ICGroupRow& all = result.ICgroupDS.back();
    const int passBy = std::min({PassByEachWay(result, time), all.ExtEnter(), all.ExtExit()});

    PhaseTotals& totals = result.PhaseTotDataSet;
    totals.unadjusted = BothWays(all.TotEnter, all.TotExit);
    totals.internalCapture = BothWays(all.IntEnter, all.IntExit);
    totals.passBy = BothWays(passBy, passBy);
    totals.added = totals.unadjusted - totals.internalCapture - totals.passBy;
    return result;
}

std::vector<TimePeriodResult> TdmData::DoTimePeriodResultQuery(const Scope& scope) {
    std::vector<TimePeriodResult> results;
    for (const TimePeriod& time : TimePeriodsOf(scope)) {
        TimePeriodResult& result = results.emplace_back(TimePeriodResult{time.name});
        for (const LandUseResult& landUse : LandUsesOf(scope, time)) {
            result.trips += landUse.trips;
            result.PassBy =
                AddChk(result.PassBy,
                       Round(landUse.trips.total * DoGetPassByAmount(landUse.LandUseID, time)));
        }
    }
    return results;
}

TdmData::LandUseDetail TdmData::DoLandUseQuery(Id landUse) {
    UpdateWorkingTables();
    return {Query("SELECT DISTINCT Code AS ITE, CategoryName AS Category, TitleName AS Title, "
                  "LandUseName AS Name, "
                  "UnitSize AS Size, UnitName AS Units FROM vw_ProjectRate WHERE LandUseID = ?",
                  landUse),
            Query(R"(SELECT DOWName AS Day, IFNULL(PeriodName, 'Average Daily Trips') AS Period,
                    ufn_ConcatVersion(VersionName, VersionSource, VersionStd) AS Source, AvgRate AS Rate, RateMin AS Min,
                    RateMax AS Max, r.PeriodID, r.DowID, StdDev AS "STD DEV", DistIn AS "% Enter", DistOut AS "% Exit", Equation,
                    CASE WHEN UseEquation AND HasEquation = 'Yes' THEN 'Equation' ELSE 'Rate' END AS Method,
                    Vin AS "Adj Enter", VOut AS "Adj Exit", Trips AS "Total Trips", AdjFactor, UnitSize, UseEquation, EqType,
                    Coefficient, Intercept
                FROM temp_vw_ProjectRate r
                JOIN temp_trips t ON t.DowID = r.DOWID AND t.LandUseID = r.LandUseID AND t.PeriodID IS r.PeriodID
                WHERE r.LandUseID = ? ORDER BY DOWSortOrder DESC, PeriodSortOrder)",
                  landUse)};
}

Rows TdmData::DoLandUseSummary(Id phase) {
    return Query(
        "SELECT DISTINCT Code, CategoryName AS Category, TitleName AS Title, LandUseName, "
        "UnitSize, UnitName, LandUseID "
        "FROM vw_ProjectRate WHERE PhaseID = ? AND LandUseID IS NOT NULL ORDER BY LandUseID",
        phase);
}

// The pass-by share is the land use's own: another one of the same title may have chosen
// differently.
Rows TdmData::DoLUDetailReportQry1(Id landUse) {
    UpdateWorkingTables();
    return Query(R"(SELECT ufn_ConcatTime(DOWName, PeriodName, ' ') AS NAME,
            ufn_ConcatVersion2(VersionName, VersionSource, VersionStd) AS Source, AdjFactor, AvgRate, RateMin, RateMax, StdDev,
            NoOfStudies AS NoofStudies, AvgSize, DistIn, DistOut, UseEquation AND HasEquation = 'Yes' AS UseEquation, Equation, R2,
            ufn_GetTripVolume(LandUseID, DOWID, PeriodID) AS TRIPS,
            CAST(ROUND(ufn_GetTripVolume(LandUseID, DOWID, PeriodID) * IFNULL((
                SELECT PassBy FROM rlLandUsePassBy l JOIN HarbekData_PassBy b USING (PassByID)
                WHERE l.LandUseID = r.LandUseID AND b.DOWID = r.DOWID AND b.PeriodID IS r.PeriodID
                ORDER BY LandUsePassByID DESC), 0), 0) AS INTEGER) AS PASSBY
        FROM vw_ProjectRate r WHERE LandUseID = ? ORDER BY DOWSortOrder DESC, PeriodSortOrder)",
                 landUse);
}

Rows TdmData::DoCustReportQry(const Scope& scope, const std::vector<TimeSlot>& columns) {
    UpdateWorkingTables();
    std::string sql = "SELECT Code, LandUseName, LandUseID, ";
    for (std::size_t column = 1; column <= columns.size(); ++column) {
        const std::string n = std::to_string(column), time = "(LandUseID, :D" + n + ", :T" + n;
        sql += "ufn_RateVersion" + time + ") AS Cust" + n + ", ufn_GetTripVolume" + time +
               ") AS Total" + n + ", ufn_GetTripDistribution" + time + ", 0) AS Enter" + n +
               ", ufn_GetTripDistribution" + time + ", 1) AS Exit" + n + ", ";
    }
    const std::string byDate = scope.level == ResultLevel::ThroughPhase ? "CompDate, " : "";
    SqlStatement query = conSqlite.Prepare(
        "WITH uses AS (SELECT * FROM temp_vw_ProjectRate WHERE " + InScope(scope.level) +
        " GROUP BY LandUseID) " + sql + "UnitSize, UnitName, PhaseID FROM uses ORDER BY " + byDate +
        "PhaseID, Code, LandUseID");
    query.Bind(scope.alt, scope.phs);
    for (int column = 1; const TimeSlot& time : columns) {
        const std::string n = std::to_string(column++);
        query.BindName(":D" + n, time.dow).BindName(":T" + n, time.period);
    }
    return query.Rows();
}

Rows TdmData::DoBuildCSV(Id alt, TimeSlot time) {
    UpdateWorkingTables();
    return Query(
        R"(SELECT Code, LandUseName, LandUseID, AvgRate, Equation, UseEquation, HasEquation, UnitSize, UnitName,
            ufn_GetTripVolume(LandUseID, DOWID, PeriodID) AS Total, ufn_GetTripDistribution(LandUseID, DOWID, PeriodID, 0) AS Tenter,
            ufn_GetTripDistribution(LandUseID, DOWID, PeriodID, 1) AS Texit
        FROM temp_vw_ProjectRate WHERE AlternativeID = ? AND DOWID = ? AND PeriodID IS ?
        GROUP BY LandUseID ORDER BY CompDate, PhaseID, LandUseID)",
        alt, time.dow, OrNull(time.period));
}

} // namespace harbek

#include "Schema.h"

namespace harbek {
namespace {

constexpr const char* kNow = "CURRENT_TIMESTAMP";

constexpr Column Int(const char* name, const char* byDefault = nullptr) {
    return {name, ColumnKind::Integer, 0, false, byDefault};
}
constexpr Column Bit(const char* name, const char* byDefault = "0") {
    return {name, ColumnKind::Bit, 0, false, byDefault};
}
constexpr Column Real(const char* name, const char* byDefault = nullptr) {
    return {name, ColumnKind::Real, 0, false, byDefault};
}
constexpr Column Text(const char* name, int length) {
    return {name, ColumnKind::Text, length};
}
constexpr Column Date(const char* name, const char* byDefault = kNow) {
    return {name, ColumnKind::Date, 0, false, byDefault};
}
constexpr Column Null(Column column) {
    column.nullable = true;
    return column;
}

} // namespace

std::span<const Table> ReferenceTables() {
    // clang-format off
    static const Table tables[] = {
        {"luVersion", "VersionID", {Text("VersionName", 50), Text("VersionSource", 50), Bit("VersionStd")}},
        {"luSource", "SourceID", {Text("SourceName", 20), Bit("SourceStd")}},
        {"luTitle", "TitleID", {Int("Code"), Text("TitleName", 100), Text("ShortName", 20)}},
        {"rlVersionTitle", "VersionTitleID", {Int("VersionID"), Int("TitleID")}},
        {"luSubTitle", "SubTitleID", {Int("VersionID"), Int("TitleID"), Text("SubTitleName", 100)}},
        {"luCategory", "CategoryID", {Text("CategoryName", 25)}},
        {"luUnit", "UnitID", {Text("UnitName", 100), Int("SizePrecision", "0"), Bit("UnitStd")}},
        {"luDOW", "DOWID", {Text("DOWName", 20), Int("SortOrder", "0"), Bit("DOWStd")}},
        {"luPeriod", "PeriodID", {Text("PeriodName", 50), Int("SortOrder", "0"), Bit("PeriodStd")}},
        {"luEqType", "EqTypeID", {Text("EqType", 10), Null(Text("EqPrefix", 5))}},
        {"luICGroup", "ICGroupID", {Text("ICGroupName", 50)}},
        {"luICTime", "ICTimeID", {Text("ICTimeName", 50), Int("DOWID"), Int("PeriodID")}},
        {"TitleUnit", "TitleUnitID", {Int("TitleID"), Int("CategoryID"), Int("UnitID"), Null(Int("ICGroupID"))}},
        {"Rate", "RateID", {Int("VersionID"), Int("TitleID"), Null(Int("SubTitleID")), Int("CategoryID"), Null(Int("ICGroupID")),
                            Int("DOWID"), Null(Int("PeriodID")), Int("UnitID"), Null(Int("LandUseID")), Int("NoOfStudies"),
                            Null(Int("AvgSize")), Null(Int("DistIn")), Null(Int("DistOut")), Real("AvgRate"),
                            Null(Real("RateMin")), Null(Real("RateMax")), Null(Real("StdDev")), Null(Real("XMin")),
                            Null(Real("XMax")), Null(Int("TMin")), Null(Int("TMax")), Bit("HasEquation", nullptr),
                            Null(Real("R2")), Null(Int("EqTypeID")), Null(Real("Coefficient")), Null(Real("Intercept"))}},
        {"HarbekData_PassBy", "PassByID", {Int("VersionID"), Int("TitleID"), Int("DOWID"), Null(Int("PeriodID")), Real("PassBy"),
                                           Null(Int("Studies"))}},
        {"HarbekData_InternalCapture", "ICID", {Int("SourceID"), Int("SrcICGroupID"), Int("DestICGroupID"), Int("ICTimeID"),
                                                Real("ICEnter"), Real("ICExit")}},
        {"Proximity", "ProximityID", {Int("SourceID"), Int("SrcICGroupID"), Int("DestICGroupID"), Int("LessRange"),
                                      Real("Factor1"), Real("Factor2")}},
    };
    // clang-format on
    return tables;
}

std::span<const Table> ProjectTables() {
    // clang-format off
    static const Table tables[] = {
        {"Project", "ProjectID", {Int("VersionID"), Null(Int("SourceID", "2")), Text("ProjectName", 50),
                                  Null(Text("ProjectDescription", 100)), Null(Text("Analyst", 25)), Date("OpenDate"),
                                  Date("AnalysisDate")}},
        {"HarbekData_Alternative", "AlternativeID", {Int("ProjectID"), Text("AlternativeName", 50), Date("CompDate")}},
        {"HarbekData_Phase", "PhaseID", {Int("AlternativeID"), Text("PhaseName", 50), Date("CompDate")}},
        {"HarbekData_LandUse", "LandUseID", {Int("PhaseID"), Text("LandUseName", 50), Real("UnitSize")}},
        {"rlRate", "ProjectRateID", {Int("LandUseID"), Int("RateID"), Real("AdjFactor", "1.0"), Bit("UseEquation")}},
        {"rlLandUsePassBy", "LandUsePassByID", {Int("LandUseID"), Int("PassByID")}},
        {"rlPhaseDriveway", "PhaseDrivewayID", {Int("PhaseID"), Int("DrivewayID")}},
        {"Driveway", "DrivewayID", {Int("PhaseID"), Int("AlternativeID"), Text("DrivewayName", 50),
                                    Null(Text("Description", 250))}},
        {"DrivewayPct", "DrivewayPctID", {Int("AlternativeID"), Int("PhaseID"), Int("DrivewayID"), Int("DOWID"),
                                          Null(Int("PeriodID")), Int("PctIn"), Int("PctOut")}},
        {"Occupancy", "OccupancyID", {Int("AlternativeID"), Int("ICGroupID"), Real("Occupancy", "1.0")}},
        {"Distance", "DistanceID", {Int("AlternativeID"), Int("SrcICGroupID"), Int("DestICGroupID"), Real("Distance")}},
        {"Note", "NoteID", {Int("ProjectID"), Null(Int("AlternativeID")), Null(Int("PhaseID")), Null(Int("LandUseID")),
                            Text("NoteText", 2048), Null(Text("Author", 50)), Date("ModifiedDate", nullptr),
                            Text("RecType", 20)}},
    };
    // clang-format on
    return tables;
}

} // namespace harbek

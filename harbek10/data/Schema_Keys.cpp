#include "ForeignKeyTriggers.h"
#include "Schema.h"
#include <algorithm>
#include <stdexcept>

namespace harbek {
namespace {

constexpr std::string_view kPrefix = "HarbekData_";
constexpr const char *kAlternative = "HarbekData_Alternative", *kPhase = "HarbekData_Phase",
                     *kLandUse = "HarbekData_LandUse", *kPassBy = "HarbekData_PassBy",
                     *kCapture = "HarbekData_InternalCapture";

enum class OnDelete { Restrict, Cascade };
struct Key {
    std::string_view child, column, parent;
    OnDelete onDelete = OnDelete::Restrict;
};

// A table's triggers fire newest first: an alternative loses its driveways before its phases, which
// they would hold back.
constexpr Key kKeys[] = {{"rlVersionTitle", "VersionID", "luVersion"},
                         {"rlVersionTitle", "TitleID", "luTitle"},
                         {"rlRate", "RateID", "Rate"},
                         {"rlRate", "LandUseID", kLandUse, OnDelete::Cascade},
                         {"rlPhaseDriveway", "PhaseID", kPhase},
                         {"rlPhaseDriveway", "DrivewayID", "Driveway", OnDelete::Cascade},
                         {"rlLandUsePassBy", "PassByID", kPassBy},
                         {"rlLandUsePassBy", "LandUseID", kLandUse, OnDelete::Cascade},
                         {"luSubTitle", "VersionID", "luVersion"},
                         {"luSubTitle", "TitleID", "luTitle"},
                         {"Rate", "VersionID", "luVersion"},
                         {"Rate", "UnitID", "luUnit"},
                         {"Rate", "TitleID", "luTitle"},
                         {"Rate", "DOWID", "luDOW"},
                         {"Rate", "CategoryID", "luCategory"},
                         {"Rate", "SubTitleID", "luSubTitle"},
                         {"Rate", "PeriodID", "luPeriod"},
                         {"Rate", "LandUseID", kLandUse},
                         {"Rate", "ICGroupID", "luICGroup"},
                         {"Rate", "EqTypeID", "luEqType"},
                         {"Proximity", "SrcICGroupID", "luICGroup"},
                         {"Proximity", "DestICGroupID", "luICGroup"},
                         {"Proximity", "SourceID", "luSource"},
                         {"Project", "VersionID", "luVersion"},
                         {"Project", "SourceID", "luSource"},
                         {kAlternative, "ProjectID", "Project", OnDelete::Cascade},
                         {kPhase, "AlternativeID", kAlternative, OnDelete::Cascade},
                         {kLandUse, "PhaseID", kPhase, OnDelete::Cascade},
                         {kPassBy, "VersionID", "luVersion"},
                         {kPassBy, "TitleID", "luTitle"},
                         {kPassBy, "DOWID", "luDOW"},
                         {kPassBy, "PeriodID", "luPeriod"},
                         {"Occupancy", "ICGroupID", "luICGroup"},
                         {"Occupancy", "AlternativeID", kAlternative, OnDelete::Cascade},
                         {"Note", "ProjectID", "Project", OnDelete::Cascade},
                         {"Note", "AlternativeID", kAlternative},
                         {"Note", "PhaseID", kPhase},
                         {"Note", "LandUseID", kLandUse},
                         {kCapture, "SourceID", "luSource"},
                         {kCapture, "ICTimeID", "luICTime"},
                         {"Driveway", "PhaseID", kPhase},
                         {"Driveway", "AlternativeID", kAlternative, OnDelete::Cascade},
                         {"DrivewayPct", "PhaseID", kPhase},
                         {"DrivewayPct", "AlternativeID", kAlternative, OnDelete::Cascade},
                         {"Distance", "SrcICGroupID", "luICGroup"},
                         {"Distance", "DestICGroupID", "luICGroup"},
                         {"Distance", "AlternativeID", kAlternative, OnDelete::Cascade},
                         {"TitleUnit", "TitleID", "luTitle"},
                         {"TitleUnit", "CategoryID", "luCategory"},
                         {"TitleUnit", "UnitID", "luUnit"},
                         {"TitleUnit", "ICGroupID", "luICGroup"}};

struct Index {
    const char *name, *table;
    std::vector<const char*> columns;
    bool unique = true;
};

const Index kIndexes[] = {
    {"rlVersionTitle_IX_rlVersionTitle", "rlVersionTitle", {"VersionID", "TitleID"}},
    {"rlRate_IX_rlRate", "rlRate", {"LandUseID", "RateID"}, false},
    {"luVersion_IX_Version", "luVersion", {"VersionName", "VersionSource"}},
    {"luUnit_IX_luUnit", "luUnit", {"UnitName"}},
    {"luTitle_IX_luTitle_TitleName", "luTitle", {"TitleName"}},
    {"luTitle_IX_luTitle_ShortName", "luTitle", {"ShortName"}},
    {"luTitle_IX_luTitle", "luTitle", {"Code"}},
    {"luSubTitle_IX_luSubTitle", "luSubTitle", {"VersionID", "TitleID", "SubTitleName"}},
    {"luSource_IX_luSource", "luSource", {"SourceName"}},
    {"luPeriod_IX_luPeriod_1", "luPeriod", {"SortOrder"}},
    {"luPeriod_IX_luPeriod", "luPeriod", {"PeriodName"}},
    {"luICTime_IX_luICTime", "luICTime", {"ICTimeName"}},
    {"luICGroup_IX_InternalCapture", "luICGroup", {"ICGroupName"}},
    {"luEqType_IX_luEqType", "luEqType", {"EqType", "EqPrefix"}},
    {"luDOW_IX_luDOW_1", "luDOW", {"SortOrder"}},
    {"luDOW_IX_luDOW", "luDOW", {"DOWName"}},
    {"luCategory_IX_luCategory", "luCategory", {"CategoryName"}},
    {"Rate_IX_Rate",
     "Rate",
     {"VersionID", "TitleID", "SubTitleID", "CategoryID", "ICGroupID", "DOWID", "PeriodID",
      "UnitID", "LandUseID"}},
    {"Proximity_IX_Proximity", "Proximity", {"SrcICGroupID", "DestICGroupID"}, false},
    {"Project_IX_Project_1", "Project", {"VersionID", "ProjectName"}},
    {"Phase_IX_Phase", kPhase, {"AlternativeID", "PhaseName"}, false},
    {"PassBy_IX_PassBy", kPassBy, {"VersionID", "TitleID", "DOWID", "PeriodID"}, false},
    {"Note_IX_Note", "Note", {"ProjectID", "LandUseID"}, false},
    {"LandUse_IX_LandUse", kLandUse, {"PhaseID", "LandUseName"}},
    {"InternalCapture_IX_InternalCapture_1",
     kCapture,
     {"SourceID", "SrcICGroupID", "DestICGroupID", "ICTimeID"}},
    {"Driveway_IX_Driveway", "Driveway", {"AlternativeID", "DrivewayName"}},
    {"Alternative_IX_Alternative", kAlternative, {"ProjectID", "AlternativeName"}},
    {"rlLandUsePassBy_IX_LandUse", "rlLandUsePassBy", {"LandUseID"}, false}};

const Table& TableNamed(std::string_view name) {
    for (const auto tables : {ReferenceTables(), ProjectTables()})
        for (const Table& table : tables)
            if (table.name == name) return table;
    throw std::logic_error("no table " + std::string(name));
}

std::string TypeOf(const Column& column) {
    switch (column.kind) {
    case ColumnKind::Integer: return "integer";
    case ColumnKind::Bit: return "bit";
    case ColumnKind::Real: return "REAL";
    case ColumnKind::Date: return "datetime";
    case ColumnKind::Text: break;
    }
    return "nvarchar(" + std::to_string(column.length) + ") COLLATE NOCASE";
}

std::string CreateTable(const Table& table) {
    std::string sql = std::string("CREATE TABLE ") + table.name + " (" + table.key +
                      " integer PRIMARY KEY AUTOINCREMENT NOT NULL";
    for (const Column& column : table.columns) {
        sql += std::string(", ") + column.name + " " + TypeOf(column) +
               (column.nullable ? "" : " NOT NULL");
        if (column.byDefault) sql += std::string(" DEFAULT ") + column.byDefault;
        for (const Key& key : kKeys)
            if (key.child == table.name && key.column == column.name)
                sql += " REFERENCES " + std::string(key.parent);
    }
    return sql + ");\n";
}

std::string CreateIndex(const Index& index) {
    std::string columns;
    for (const char* column : index.columns)
        columns += std::string(columns.empty() ? "" : ", ") + column + " DESC";
    return std::string("CREATE ") + (index.unique ? "UNIQUE " : "") + "INDEX " + index.name +
           " ON " + index.table + " (" + columns + ");\n";
}

std::string ShortName(std::string_view table) {
    return std::string(table.starts_with(kPrefix) ? table.substr(kPrefix.size()) : table);
}

ForeignKey Described(const Key& key) {
    ForeignKey described{std::string(key.child), std::string(key.column), std::string(key.parent),
                         TableNamed(key.parent).key};
    described.cascade = key.onDelete == OnDelete::Cascade;
    described.nullable =
        std::ranges::any_of(TableNamed(key.child).columns, [&](const Column& column) {
            return column.name == key.column && column.nullable;
        });
    const auto name = [&](const std::string& parent) {
        return ShortName(key.child) + "_" + described.column + "_" + parent + "_" +
               described.parentColumn;
    };
    described.messageName = name(ShortName(key.parent));
    described.insertName = key.parent == kAlternative ? name(kAlternative) : described.messageName;
    described.updateName = described.deleteName = described.insertName;
    return described;
}

} // namespace

std::string DBSchema::TablesAndIndexes() {
    std::string script;
    for (const auto tables : {ReferenceTables(), ProjectTables()})
        for (const Table& table : tables) script += CreateTable(table);
    for (const Index& index : kIndexes) script += CreateIndex(index);
    return script;
}

std::string DBSchema::Triggers() {
    std::string script;
    for (const Key& key : kKeys) {
        const ForeignKeyTriggers triggers(Described(key));
        script += triggers.onInsert + triggers.onUpdate + triggers.onDelete;
    }
    return script;
}

} // namespace harbek

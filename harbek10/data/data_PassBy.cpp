#include "data.h"

namespace harbek {
namespace {

constexpr const char* kInsertPassBy = "INSERT INTO HarbekData_PassBy (TitleID, VersionID, DOWID, "
                                      "PeriodID, PassBy, Studies) VALUES (?, ?, ?, ?, ?, ?)";

constexpr const char* kPassByTableColumns = R"(
    TmpID INTEGER PRIMARY KEY, Selected bit NOT NULL, VersionID int NOT NULL, VersionName nvarchar(50) NOT NULL,
    DOWID int NOT NULL, PeriodID int, PassBy numeric(18, 2) NOT NULL, Studies int, DOWName nvarchar(20) NOT NULL,
    PeriodName nvarchar(50), TitleID int NOT NULL, PassByID int NOT NULL)";

constexpr const char* kOfferedPassBy = R"(
    SELECT NULL, 0, VersionID, ufn_ConcatVersion(v.VersionName, v.VersionSource, v.VersionStd), DOWID, PeriodID, PassBy, Studies,
        DOWName, IFNULL(PeriodName, 'Average Daily Trips'), TitleID, PassByID
    FROM vw_PassBy JOIN luVersion v USING (VersionID) WHERE TitleID = ? AND (VersionID = ? OR NOT v.VersionStd)
    ORDER BY DOWSortOrder DESC, PeriodSortOrder, PassByID)";

} // namespace

// ---- what a land use has chosen ----

void TdmData::DoCreateDefaultPassByValues(Id landUse, Id title, Id version) {
    DoClearLandUsePassByValues(landUse);
    Change("INSERT INTO rlLandUsePassBy (LandUseID, PassByID) "
           "SELECT ?, PassByID FROM HarbekData_PassBy WHERE VersionID = ? AND TitleID = ? ORDER BY "
           "PassByID",
           landUse, version, title);
}

void TdmData::DoClearLandUsePassByValues(Id landUse) {
    Change("DELETE FROM rlLandUsePassBy WHERE LandUseID = ?", landUse);
}

Id TdmData::DoInsertLandUsePassByRecord(Id landUse, Id passBy) {
    return Change("INSERT INTO rlLandUsePassBy (LandUseID, PassByID) VALUES (?, ?)", landUse,
                  passBy);
}

double TdmData::DoGetPassByAmount(Id landUse, TimeSlot time) {
    return SqlRow::ToReal(
        Value("SELECT PassBy FROM rlLandUsePassBy JOIN HarbekData_PassBy USING (PassByID) "
              "WHERE LandUseID = ? AND DOWID = ? AND PeriodID IS ? ORDER BY LandUsePassByID DESC",
              landUse, time.dow, OrNull(time.period)));
}

// ---- custom rates ----

Id TdmData::DoCheckForExistingPassByRate(const PassByRate& rate) {
    const Id id = Int("SELECT PassByID FROM HarbekData_PassBy WHERE TitleID = ? AND VersionID = ? "
                      "AND DOWID = ? AND PeriodID IS ?",
                      rate.TitleID, rate.VersionID, rate.time.dow, OrNull(rate.time.period));
    return id != 0 ? id : -1;
}

bool TdmData::HasOtherFigures(Id id, const PassByRate& rate) {
    return Int("SELECT 1 FROM HarbekData_PassBy WHERE PassByID = ? AND (PassBy, Studies) IS NOT "
               "(?, ?)",
               id, rate.PassBy, rate.Studies) != 0;
}

int64_t TdmData::OthersChangedBy(const PassByRate& rate, Id landUse) {
    return Int("SELECT count(*) FROM rlLandUsePassBy JOIN HarbekData_PassBy USING (PassByID) "
               "WHERE PassByID = ? AND LandUseID <> ? AND PassBy <> ?",
               DoCheckForExistingPassByRate(rate), landUse, rate.PassBy);
}

void TdmData::DoAddCustomPassByRate(const PassByRate& rate) {
    if (!Attempt("Creation of custom rate was unsuccessful! ", [&] { DoInsertPassByRecord(rate); }))
        return;
    RememberPassBy(rate);
    Tell("Custom rate created!");
}

void TdmData::DoUpdateCustomPassByRate(Id id, const PassByRate& rate) {
    UpdatePassBy(id, rate);
    RememberPassBy(rate);
}

void TdmData::RememberPassBy(const PassByRate& rate) {
    Remember(rate.VersionID, [own = rate](TdmData& data, Id version) mutable {
        own.VersionID = version;
        data.DoInsertPassByRecord(own);
    });
}

void TdmData::UpdatePassBy(Id id, const PassByRate& rate) {
    Change("UPDATE HarbekData_PassBy SET TitleID = ?, VersionID = ?, DOWID = ?, PeriodID = ?, "
           "PassBy = ?, Studies = ? "
           "WHERE PassByID = ?",
           rate.TitleID, rate.VersionID, rate.time.dow, OrNull(rate.time.period), rate.PassBy,
           rate.Studies, id);
}

Id TdmData::DoInsertPassByRecord(const PassByRate& rate) {
    if (DoIsITE(rate.VersionID))
        throw TPonError("A custom rate can't belong to [" + DoGetVersionSource(rate.VersionID) +
                        "].");
    const Id id = DoCheckForExistingPassByRate(rate);
    if (id < 0)
        return Change(kInsertPassBy, rate.TitleID, rate.VersionID, rate.time.dow,
                      OrNull(rate.time.period), rate.PassBy, rate.Studies);
    UpdatePassBy(id, rate);
    return id;
}

// ---- the selection table ----

std::unique_ptr<WorkingTable> TdmData::MakePassByTable() {
    try {
        return std::make_unique<WorkingTable>(conSqlite, "TP", kPassByTableColumns);
    } catch (const SqlError& error) {
        throw SqlError("Cannot create PassBy Temp table. " + error.Message);
    }
}

void TdmData::DoClearTempPassByTable(const WorkingTable& table) {
    conSqlite.Run("DELETE FROM " + table.name);
}

void TdmData::DoPopulatePassByTable(Id title, Id version, const WorkingTable& table) {
    try {
        conSqlite.Run("INSERT INTO " + table.name + kOfferedPassBy, title, version);
    } catch (const SqlError& error) {
        throw SqlError("Cannot Insert into PassBy Temp table." + error.Message);
    }
}

void TdmData::DoSaveSelectedPassBy(Id landUse, const WorkingTable& table) {
    for (const SqlRow& row :
         conSqlite.Query("SELECT PassByID FROM " + table.name + " WHERE Selected ORDER BY TmpID"))
        DoInsertLandUsePassByRecord(landUse, row.Int(0));
}

} // namespace harbek

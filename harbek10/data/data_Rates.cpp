#include "Catalogue.h"
#include "data.h"

namespace harbek {
namespace {

constexpr const char* kRateTableColumns = R"(
    RecID INTEGER PRIMARY KEY AUTOINCREMENT, VersionName nvarchar(50) NOT NULL, Code int NOT NULL,
    CategoryName nvarchar(25) NOT NULL, TitleName nvarchar(100) NOT NULL, DOWName nvarchar(20) NOT NULL, PeriodName nvarchar(50),
    AdjFactor numeric(18, 2) NOT NULL, AvgRate numeric NOT NULL, RateMin numeric(18, 2), RateMax numeric(18, 2),
    NoOfStudies int NOT NULL, StdDev numeric(18, 2), AvgSize int, DistIn int, DistOut int, UseEquation bit NOT NULL,
    Equation nvarchar(50), Coefficient numeric(18, 2), Intercept numeric(18, 2), R2 numeric(18, 2), XMin numeric(18, 2),
    XMax numeric(18, 2), TMin int, TMax int, RateID bigint NOT NULL, EqTypeID bigint, HasEquation bit, TitleID bigint NOT NULL,
    CategoryID bigint NOT NULL, UnitID bigint NOT NULL, UnitName nvarchar(100) NOT NULL, SizePrecision int NOT NULL,
    VersionID bigint NOT NULL, VersionSource nvarchar(50) NOT NULL, ProjectRateID bigint, ICGroupID bigint,
    DOWID bigint NOT NULL, PeriodID bigint, SubTitleID bigint, Selected bit NOT NULL)";

// What has no average counts by its equation.
constexpr const char* kOfferedRates = R"(
    SELECT NULL, ufn_ConcatVersion(VersionName, VersionSource, VersionStd), Code, CategoryName, TitleName, DOWName,
        IFNULL(PeriodName, 'Average Daily Trips'), 1.0, AvgRate, IFNULL(RateMin, 0), IFNULL(RateMax, 0), NoOfStudies,
        IFNULL(StdDev, 0), AvgSize, DistIn, DistOut, HasEquation AND NOT AvgRate, Equation,
        IFNULL(Coefficient, 0), IFNULL(Intercept, 0), IFNULL(R2, 0),
        IFNULL(XMin, 0), IFNULL(XMax, 0), TMin, TMax, RateID, EqTypeID, HasEquation, TitleID, CategoryID, UnitID, UnitName,
        SizePrecision, VersionID, VersionSource, NULL, ICGroupID, DOWID, PeriodID, SubTitleID, 0
    FROM vw_Rate WHERE TitleID = ? AND UnitID = ? AND (VersionID = ? OR NOT VersionStd)
    ORDER BY DOWSortOrder DESC, PeriodSortOrder, RateID)";

} // namespace

// ---- custom rates and their sources ----

Id TdmData::FindCustomRate(const Rate& r) {
    return Int("SELECT RateID FROM Rate WHERE VersionID = ? AND TitleID = ? AND CategoryID = ? "
               "AND DOWID = ? AND PeriodID IS ? AND UnitID = ?",
               r.VersionID, r.TitleID, r.CategoryID, r.DOWID, OrNull(r.PeriodID), r.UnitID);
}

Id TdmData::StoreCustomRate(const Rate& r) {
    if (DoIsITE(r.VersionID))
        throw TPonError("A custom rate can't belong to [" + DoGetVersionSource(r.VersionID) + "].");
    Id id = FindCustomRate(r);
    Transacted([&] {
        if (id == 0)
            id = Run("INSERT INTO Rate (VersionID, TitleID, SubTitleID, CategoryID, ICGroupID, "
                     "DOWID, PeriodID, UnitID, "
                     "NoOfStudies, AvgRate, HasEquation) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0, 0, 0)",
                     r.VersionID, r.TitleID, OrNull(r.SubTitleID), r.CategoryID,
                     OrNull(r.ICGroupID), r.DOWID, OrNull(r.PeriodID), r.UnitID);
        Run("UPDATE Rate SET NoOfStudies = ?, AvgSize = ?, DistIn = ?, DistOut = ?, TMin = ?, TMax "
            "= ?, AvgRate = ?, RateMin = "
            "?, "
            "RateMax = ?, StdDev = ?, XMin = ?, XMax = ?, R2 = ?, Coefficient = ?, Intercept = ?, "
            "EqTypeID = ?, HasEquation = ? "
            "WHERE RateID = ?",
            r.NoOfStudies, r.AvgSize, r.DistIn, r.DistOut, r.TMin, r.TMax, r.AvgRate, r.RateMin,
            r.RateMax, r.StdDev, r.XMin, r.Xmax, r.R2, r.Coefficient, r.Intercept,
            OrNull(r.EqTypeID), r.HasEquation(), id);
    });
    if (DoIsRateUsed(id)) FHasChanged = true; // the project's file holds a copy
    return id;
}

Id TdmData::DoUpdateCustomRate(const Rate& arate) {
    Id id = 0;
    if (Attempt("", [&] { id = StoreCustomRate(arate); }))
        Remember(arate.VersionID, [own = arate](TdmData& data, Id version) mutable {
            own.VersionID = version;
            data.StoreCustomRate(own);
        });
    return id;
}

bool TdmData::HasOtherFigures(Id id, const Rate& r) {
    Rate own = RateOfRow(Query("SELECT * FROM Rate WHERE RateID = ?", id).front());
    own.SubTitleID = r.SubTitleID; // these two a stored rate keeps
    own.ICGroupID = r.ICGroupID;
    return own != r;
}

int64_t TdmData::OthersChangedBy(const Rate& r, Id landUse) {
    return Int("SELECT count(*) FROM rlRate JOIN Rate USING (RateID) WHERE RateID = ? AND "
               "rlRate.LandUseID <> ? AND (DistIn <> ? OR iif(UseEquation AND EqTypeID AND "
               "Coefficient, 0, AvgRate <> ?) OR ((UseEquation OR NOT AvgRate) AND (EqTypeID, "
               "Coefficient, Intercept) IS NOT (?, ?, ?)))",
               FindCustomRate(r), landUse, r.DistIn, r.AvgRate, OrNull(r.EqTypeID), r.Coefficient,
               r.Intercept);
}

void TdmData::DoDeleteRate(Id rate) {
    const Rows found = Query("SELECT * FROM Rate WHERE RateID = ?", rate);
    if (found.empty()) return;
    Rate own = RateOfRow(found.front());
    Change("DELETE FROM Rate WHERE RateID = ?", rate);
    Remember(own.VersionID, [own](TdmData& data, Id version) mutable {
        own.VersionID = version;
        data.Run("DELETE FROM Rate WHERE RateID = ?", data.FindCustomRate(own));
    });
}

void TdmData::DeleteCustomRates() {
    Run("DELETE FROM Rate WHERE RateID >= ?", kFirstCustomId);
    Run("DELETE FROM HarbekData_PassBy WHERE PassByID >= ?", kFirstCustomId);
    Run("DELETE FROM luVersion WHERE NOT VersionStd AND VersionID <> ? AND VersionID NOT IN "
        "(SELECT VersionID FROM Rate UNION SELECT VersionID FROM HarbekData_PassBy)",
        kUserVersion);
}

void TdmData::Remember(Id version, const std::function<void(TdmData&, Id)>& change) {
    ownRateChanges.push_back([change, name = DoGetVersionName(version),
                              source = DoGetVersionSource(version)](TdmData& data) {
        change(data, data.DoInsertVersionRecord(name, source, false));
    });
}

Id TdmData::DoInsertVersionRecord(Name name, Name source, bool standard) {
    const Id found =
        Int("SELECT VersionID FROM luVersion WHERE VersionName = ? AND VersionSource = ?", name,
            source);
    if (found != 0) return found;
    return Change("INSERT INTO luVersion (VersionName, VersionSource, VersionStd) VALUES (?, ?, ?)",
                  name, source, standard);
}

void TdmData::DoCreateNewVersionSource(Name source) {
    Remember(DoInsertVersionRecord("Custom", source, false), [](TdmData&, Id) {});
}

void TdmData::DoDeleteVersionSourceItem(Id id) {
    Remember(id, [](TdmData& data, Id version) {
        if (!data.DoIsVersionSourceInUse(version)) // another window may have filled it
            data.Run("DELETE FROM luVersion WHERE VersionID = ?", version);
    });
    Change("DELETE FROM luVersion WHERE VersionID = ?", id);
}

// ---- the rates of a land use ----

void TdmData::DoInsertRlRateRecord(Id landUse, const RateChoice& choice) {
    Change("INSERT INTO rlRate (LandUseID, RateID, AdjFactor, UseEquation) VALUES (?, ?, ?, ?)",
           landUse, choice.RateID, RoundTo(choice.AdjFactor, 2), choice.UseEquation);
}

void TdmData::DoUpdateRLRate(Id projectRate, Id landUse, const RateChoice& choice) {
    Change("UPDATE rlRate SET LandUseID = ?, RateID = ?, AdjFactor = ?, UseEquation = ? WHERE "
           "ProjectRateID = ?",
           landUse, choice.RateID, RoundTo(choice.AdjFactor, 2), choice.UseEquation, projectRate);
}

void TdmData::DoDeleteProjectRateID(Id id) {
    Change("DELETE FROM rlRate WHERE ProjectRateID = ?", id);
}

void TdmData::ChooseRates(Id landUse, const std::vector<RateChoice>& choices) {
    Transacted([&] {
        const Rows links = DoCreateProjectRateIdList(landUse);
        auto link = links.begin();
        for (const RateChoice& choice : choices)
            if (link != links.end())
                DoUpdateRLRate((link++)->Int("ProjectRateID"), landUse, choice);
            else
                DoInsertRlRateRecord(landUse, choice);
        for (; link != links.end(); ++link) DoDeleteProjectRateID(link->Int("ProjectRateID"));
    });
}

// ---- the selection table ----

std::unique_ptr<WorkingTable> TdmData::DoMakeTmpTable(Id title, Id unit) {
    std::unique_ptr<WorkingTable> table;
    try {
        table = std::make_unique<WorkingTable>(conSqlite, "TL", kRateTableColumns);
        conSqlite.Run("INSERT INTO " + table->name + kOfferedRates, title, unit,
                      FProject.DataVersion);
    } catch (const SqlError& error) {
        throw SqlError((table ? "Cannot Insert into LandUse Temp table. "
                              : "Cannot create LandUse Temp table. ") +
                       error.Message);
    }
    return table;
}

void TdmData::DoUpdateSelectedRates(Id landUse, const WorkingTable& table) {
    DoClearAllRates(table);
    for (const SqlRow& link : DoCreateProjectRateIdList(landUse)) {
        conSqlite.Run("UPDATE " + table.name +
                          " SET Selected = 1, ProjectRateID = ?, AdjFactor = ?, UseEquation = ? "
                          "WHERE RateID = ?",
                      link["ProjectRateID"], link["AdjFactor"], link["UseEquation"],
                      link["RateID"]);
        DoDeselectRatesWithSameTime(table, link.Int("RateID"));
    }
    if (conSqlite.Query("SELECT 1 FROM " + table.name + " WHERE Selected").empty())
        DoSelectAllRates(table);
}

void TdmData::DoDeselectRatesWithSameTime(const WorkingTable& table, Id rate) {
    conSqlite.Run("UPDATE " + table.name +
                      " AS other SET Selected = 0 WHERE RateID <> ?1 AND EXISTS (SELECT 1 FROM " +
                      table.name +
                      " own WHERE own.RateID = ?1 AND own.DOWID = other.DOWID AND own.PeriodID IS "
                      "other.PeriodID)",
                  rate);
}

void TdmData::DoSelectAllRates(const WorkingTable& table, TimeSlot only) {
    // Of each time the first is marked, which is the marked one where there is one.
    conSqlite.Run("UPDATE " + table.name +
                      " SET Selected = 1 WHERE (?1 = 0 OR DOWID = ?1 AND PeriodID IS ?2) AND RecID "
                      "IN (SELECT first_value(RecID) OVER (PARTITION BY DOWID, PeriodID ORDER BY "
                      "Selected DESC, ProjectRateID DESC, VersionStd DESC, iif(VersionStd, RateID, "
                      "0), RateID IN (SELECT RateID FROM rlRate) DESC, RateID DESC) FROM " +
                      table.name + " JOIN luVersion USING (VersionID))",
                  only.dow, OrNull(only.period));
}

void TdmData::DoClearAllRates(const WorkingTable& table) {
    conSqlite.Run("UPDATE " + table.name + " SET Selected = 0");
}

} // namespace harbek

#include "data.h"

namespace harbek {

// ---- the project as a whole ----

void TdmData::ReplaceProject(const std::function<void()>& fill) {
    const TProject former = FProject;
    try {
        Transacted([&] {
            DoDeleteProjectFiles();
            FProject = {};
            PutBackCaptureRates();
            if (PutBackOwnRates) PutBackOwnRates();
            fill();
        });
    } catch (...) {
        FProject = former;
        throw;
    }
    FProject.ProjectOpen = true;
    FHasChanged = false;
}

void TdmData::WithOwnRates(const std::function<void()>& work) {
    struct Done {};
    try {
        ReplaceProject([&] {
            work();
            throw Done();
        });
    } catch (const Done&) {}
}

bool TdmData::DoAddProjectFile(const TProject& values) {
    return Attempt("", [&] {
        ReplaceProject([&] {
            FProject = values;
            FProject.IcID = kNchrpSource;
            DoInsertProjectRecord();
            FProject.CurrentAlt =
                DoInsertAlternativeRecord(FProject.ProjectID, "Alternative 1", Today());
            FProject.CurrentPhase = DoInsertPhaseRecord(FProject.CurrentAlt, "Phase 1", Today());
        });
    });
}

void TdmData::DoDeleteProjectFiles() {
    for (const char* sql :
         {"DELETE FROM Note", "DELETE FROM Project", "DELETE FROM rlLandUsePassBy"})
        Change(sql);
}

void TdmData::DoInsertProjectRecord() {
    TProject& p = FProject;
    p.DataVersion = DoGetVersionID(p.DataVersionName);
    if (p.DataVersion == 0)
        throw TPonError("The catalogue has no data version [" + p.DataVersionName + "].");
    p.ProjectID = Run("INSERT INTO Project (VersionID, SourceID, ProjectName, ProjectDescription, "
                      "Analyst, OpenDate, AnalysisDate) "
                      "VALUES (?, ?, ?, ?, ?, ?, ?)",
                      p.DataVersion, p.IcID, p.Name, p.Description, p.Analyst, IsoDate(p.OpenDate),
                      IsoDate(p.AnalDate));
}

void TdmData::DoUpdateProjectInfo() {
    const TProject& p = FProject;
    Change("UPDATE Project SET ProjectName = ?, SourceID = ?, ProjectDescription = ?, Analyst = ?, "
           "OpenDate = ?, "
           "AnalysisDate = ? WHERE ProjectID = ?",
           p.Name, p.IcID, p.Description, p.Analyst, IsoDate(p.OpenDate), IsoDate(p.AnalDate),
           p.ProjectID);
}

// ---- alternatives ----

Id TdmData::DoInsertAlternativeRecord(Id project, Name name, TDateTime date) {
    return Change("INSERT INTO HarbekData_Alternative (ProjectID, AlternativeName, CompDate) "
                  "VALUES (?, ?, ?)",
                  project, name, IsoDate(date));
}

void TdmData::DoAddAlternative(Name name, Id project) {
    Attempt("", [&] {
        DoInsertPhaseRecord(DoInsertAlternativeRecord(project, name, Today()), "Phase 1", Today());
    });
}

void TdmData::DoCopyAlternative(Name name, Id project, Id source) {
    Attempt("", [&] {
        const Id copy = DoInsertAlternativeRecord(project, name, Today());
        std::map<Id, Id> phaseCopies;
        for (const SqlRow& phase :
             Query("SELECT * FROM HarbekData_Phase WHERE AlternativeID = ? ORDER BY PhaseID",
                   source)) {
            const Id phaseCopy = phaseCopies[phase.Int("PhaseID")] =
                DoInsertPhaseRecord(copy, phase.Text("PhaseName"), DateIn(phase.Text("CompDate")));
            for (const SqlRow& landUse : DoCreateLandUseList(phase.Int("PhaseID")))
                CopyLandUse(landUse.Int("ID"), phaseCopy, landUse.Text("Name"));
        }
        for (const SqlRow& driveway :
             Query("SELECT * FROM Driveway WHERE AlternativeID = ? ORDER BY DrivewayID", source)) {
            const Id drivewayCopy =
                DoAddDriveway(copy, phaseCopies.at(driveway.Int("PhaseID")),
                              driveway.Text("DrivewayName"), driveway.Text("Description"));
            for (const SqlRow& share :
                 Query("SELECT * FROM DrivewayPct WHERE DrivewayID = ? ORDER BY DrivewayPctID",
                       driveway.Int("DrivewayID")))
                DoInsertDrivewayPctRecord(copy, phaseCopies.at(share.Int("PhaseID")), drivewayCopy,
                                          {share.Int("DOWID"), share.Int("PeriodID")},
                                          static_cast<int>(share.Int("PctIn")),
                                          static_cast<int>(share.Int("PctOut")));
        }
        Run("INSERT INTO Distance (AlternativeID, SrcICGroupID, DestICGroupID, Distance) "
            "SELECT ?, SrcICGroupID, DestICGroupID, Distance FROM Distance WHERE AlternativeID = ? "
            "ORDER BY DistanceID",
            copy, source);
        Run("INSERT INTO Occupancy (AlternativeID, ICGroupID, Occupancy) "
            "SELECT ?, ICGroupID, Occupancy FROM Occupancy WHERE AlternativeID = ? "
            "ORDER BY OccupancyID",
            copy, source);
    });
}

void TdmData::DoChangeAlternativeName(Name name, Id id) {
    Change("UPDATE HarbekData_Alternative SET AlternativeName = ? WHERE AlternativeID = ?", name,
           id);
}

void TdmData::DoChangeAlternativeCompDate(TDateTime date, Id id) {
    Change("UPDATE HarbekData_Alternative SET CompDate = ? WHERE AlternativeID = ?", IsoDate(date),
           id);
}

void TdmData::DoRemoveAlternative(Id id) {
    Attempt("Transaction to delete alternative failed. Error : ", [&] {
        if (Int("SELECT 1 FROM Note WHERE AlternativeID = ?", id))
            throw TPonError("It has notes. Delete them first.");
        Change("DELETE FROM HarbekData_Alternative WHERE AlternativeID = ?", id);
    });
}

// ---- phases ----

Id TdmData::DoInsertPhaseRecord(Id alt, Name name, TDateTime date) {
    return Change(
        "INSERT INTO HarbekData_Phase (AlternativeID, PhaseName, CompDate) VALUES (?, ?, ?)", alt,
        name, IsoDate(date));
}

void TdmData::DoAddPhase(Name name, Id alt) {
    Attempt("Transaction to add a phase failed. Error : ",
            [&] { DoInsertPhaseRecord(alt, name, Today()); });
}

void TdmData::DoUpdatePhase(Name name, TDateTime date, Id id) {
    Change("UPDATE HarbekData_Phase SET PhaseName = ?, CompDate = ? WHERE PhaseID = ?", name,
           IsoDate(date), id);
}

void TdmData::DoRemovePhase(Id id) {
    Attempt("", [&] {
        if (Int("SELECT 1 FROM Driveway WHERE PhaseID = ? UNION SELECT 1 FROM Note WHERE PhaseID = "
                "?",
                id, id))
            throw TPonError("This phase has driveways or notes of its own. Delete them first.");
        Change("DELETE FROM DrivewayPct WHERE PhaseID = ?", id);
        Change("DELETE FROM HarbekData_Phase WHERE PhaseID = ?", id);
    });
}

// ---- land uses ----

Id TdmData::DoInsertLandUseRecord(Id phase, Name name, double size) {
    return Change(
        "INSERT INTO HarbekData_LandUse (PhaseID, LandUseName, UnitSize) VALUES (?, ?, ?)", phase,
        name, RoundTo(size, 2));
}

Id TdmData::DoAddLandUse(Id phase, Name name, double size) {
    Id id = -1;
    Attempt("Addition of land use was unsuccessful!  ",
            [&] { id = DoInsertLandUseRecord(phase, name, size); });
    return id;
}

void TdmData::DoUpdateLandUse(Id id, double size, Name name) {
    Change("UPDATE HarbekData_LandUse SET UnitSize = ?, LandUseName = ? WHERE LandUseID = ?",
           RoundTo(size, 2), name, id);
}

Id TdmData::CopyLandUse(Id source, Id phase, Name name) {
    const Id copy = Change("INSERT INTO HarbekData_LandUse (PhaseID, LandUseName, UnitSize) "
                           "SELECT ?, ?, UnitSize FROM HarbekData_LandUse WHERE LandUseID = ?",
                           phase, name, source);
    Run("INSERT INTO rlLandUsePassBy (LandUseID, PassByID) "
        "SELECT ?, PassByID FROM rlLandUsePassBy WHERE LandUseID = ? ORDER BY LandUsePassByID",
        copy, source);
    Run("INSERT INTO rlRate (LandUseID, RateID, AdjFactor, UseEquation) "
        "SELECT ?, RateID, AdjFactor, UseEquation FROM rlRate WHERE LandUseID = ? ORDER BY "
        "ProjectRateID",
        copy, source);
    return copy;
}

Id TdmData::DoCopyLandUse(Id id) {
    Id copy = 0;
    const Id phase = Int("SELECT PhaseID FROM HarbekData_LandUse WHERE LandUseID = ?", id);
    if (phase != 0)
        Attempt("",
                [&] { copy = CopyLandUse(id, phase, DoFindTitleNickname(DoGetLUTitleID(id))); });
    return copy;
}

void TdmData::DoDeleteLandUse(Id id) {
    Transacted([&] {
        DoDeleteNote(id);
        Change("DELETE FROM HarbekData_LandUse WHERE LandUseID = ?", id);
    });
}

// ---- names ----

std::string TdmData::FreeName(const std::string& stem, Id after,
                              const std::function<bool(Name)>& taken) {
    std::string name;
    do name = stem + std::to_string(++after);
    while (taken(name));
    return name;
}

std::string TdmData::DoGetUniqueAlternativeName(Id project) {
    return FreeName("Alternative ", DoGetNumberofAlternatives(project), [&](Name name) {
        return Int("SELECT 1 FROM HarbekData_Alternative WHERE ProjectID = ? AND AlternativeName = "
                   "?",
                   project, name) != 0;
    });
}

std::string TdmData::DoGetUniquePhaseName(Id alt) {
    return FreeName("Phase ", DoGetNumberofPhases(alt), [&](Name name) {
        return Int("SELECT 1 FROM HarbekData_Phase WHERE AlternativeID = ? AND PhaseName = ?", alt,
                   name) != 0;
    });
}

std::string TdmData::DoFindTitleNickname(Id title) {
    return FreeName(
        Text("SELECT ShortName FROM luTitle WHERE TitleID = ?", title) + " ", 0, [&](Name name) {
            return Int("SELECT 1 FROM HarbekData_LandUse WHERE LandUseName = ?", name) != 0;
        });
}

// ---- times ----

std::string TdmData::InScope(ResultLevel level) {
    const std::string rated = "LandUseID IS NOT NULL AND ";
    switch (level) {
    case ResultLevel::Phase: return rated + "PhaseID = ?2";
    case ResultLevel::ThroughPhase:
        return rated + "AlternativeID = ?1 AND (CompDate, PhaseID) <= (SELECT own.CompDate, "
                       "own.PhaseID FROM HarbekData_Phase own WHERE own.PhaseID = ?2)";
    case ResultLevel::Alternative: break;
    }
    return rated + "AlternativeID = ?1 AND ?2 IS NOT NULL";
}

std::vector<TimePeriod> TdmData::TimePeriodsOf(const Scope& scope) {
    std::vector<TimePeriod> periods;
    for (const SqlRow& row :
         Query("SELECT DISTINCT DOWID, PeriodID, DOWName, PeriodName FROM vw_ProjectRate WHERE " +
                   InScope(scope.level) + " ORDER BY DOWSortOrder DESC, PeriodSortOrder",
               scope.alt, scope.phs))
        periods.push_back({{row.Int("DOWID"), row.Int("PeriodID")},
                           TimeName(row.Text("DOWName"), row.Text("PeriodName"))});
    return periods;
}

std::string TdmData::NameOf(TimeSlot time) {
    return TimeName(DoGetDowNameFromID(time.dow), DoGetPeriodNameFromID(time.period));
}

} // namespace harbek

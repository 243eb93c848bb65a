#pragma once
#include "Database.h"

namespace harbek {

// The data module's plain questions, one statement each. What finds nothing answers 0, false or the
// empty text.
class Lookups : public Database {
public:
    using Database::Database;
    using Name = const std::string&;

    // clang-format off
    // ---- the project's tree ----
    std::string DoGetAlternativeName(Id id) { return Text("SELECT AlternativeName FROM HarbekData_Alternative WHERE AlternativeID = ?", id); }
    std::string DoGetPhaseName(Id id)       { return Text("SELECT PhaseName FROM HarbekData_Phase WHERE PhaseID = ?", id); }
    std::string DoGetLandUseName(Id id)     { return Text("SELECT LandUseName FROM HarbekData_LandUse WHERE LandUseID = ?", id); }
    Id DoGetLUTitleID(Id landUse)           { return Int("SELECT TitleID FROM vw_ProjectRate WHERE LandUseID = ?", landUse); }
    Id DoGetNumberofAlternatives(Id id)     { return Int("SELECT count(*) FROM HarbekData_Alternative WHERE ProjectID = ?", id); }
    Id DoGetNumberofPhases(Id alt)          { return Int("SELECT count(*) FROM HarbekData_Phase WHERE AlternativeID = ?", alt); }
    Id DoGetNumberOfLandUse(Id alt)         { return Int("SELECT count(DISTINCT LandUseID) FROM vw_ProjectRate WHERE AlternativeID = ?", alt); }
    Id DoNumberLUinAlternative(Id alt)      { return Int("SELECT count(LandUseID) FROM vw_ProjectRate WHERE AlternativeID = ?", alt); }
    Id DoNumberLUinPhase(Id alt, Id phs)    { return Int("SELECT count(LandUseID) FROM vw_ProjectRate WHERE AlternativeID = ? AND PhaseID = ?", alt, phs); }
    Id DoGetInitialAlternative(Id project)  { return Int("SELECT min(AlternativeID) FROM HarbekData_Alternative WHERE ProjectID = ?", project); }
    Id DoGetInitialPhase(Id alt)            { return Int("SELECT PhaseID FROM HarbekData_Phase WHERE AlternativeID = ? ORDER BY CompDate, PhaseID", alt); }
    Id DoGetFirstPhaseInAlt(Id alt)         { return Int("SELECT min(PhaseID) FROM HarbekData_Phase WHERE AlternativeID = ?", alt); }
    Id DoGetFinalPhase(Id alt)              { return Int("SELECT PhaseID FROM HarbekData_Phase WHERE AlternativeID = ? ORDER BY CompDate DESC, PhaseID DESC", alt); }
    Id DoGetLastPhaseInAlt(Id alt)          { return Int("SELECT max(PhaseID) FROM HarbekData_Phase WHERE AlternativeID = ?", alt); }

    Rows DoCreateAlternativeList(Id project) {
        return Query("SELECT AlternativeName AS Name, AlternativeID AS ID, CompDate AS Date FROM HarbekData_Alternative "
                     "WHERE ProjectID = ? ORDER BY AlternativeID", project);
    }
    Rows DoCreatePhaseList(Id alt) {
        return Query("SELECT PhaseName AS Name, PhaseID AS ID, CompDate AS Date FROM HarbekData_Phase "
                     "WHERE AlternativeID = ? ORDER BY CompDate, PhaseID", alt);
    }
    Rows DoCreateLandUseList(Id phase) {
        return Query("SELECT LandUseName AS Name, LandUseID AS ID, UnitSize AS Size FROM HarbekData_LandUse "
                     "WHERE PhaseID = ? ORDER BY LandUseID", phase);
    }
    NamedList DoCreateProjectLandUseList() { return List("SELECT LandUseID, LandUseName FROM HarbekData_LandUse ORDER BY PhaseID, LandUseID"); }
    Rows DoGetLandUseInformation(Id id) {
        return Query("SELECT DISTINCT Code, CategoryName, CategoryID, TitleName, LandUseName, TitleID, UnitName, UnitID, UnitSize, "
                     "SizePrecision, AlternativeName, PhaseName FROM vw_ProjectRate WHERE LandUseID = ?", id);
    }

    // ---- versions of the rates ----
    NamedList DoGetITEVersionList()            { return List("SELECT VersionID, VersionSource FROM luVersion WHERE VersionStd ORDER BY VersionID"); }
    NamedList DoCreateVersionList()            { return List("SELECT VersionID, VersionSource FROM luVersion WHERE NOT VersionStd ORDER BY VersionID"); }
    Id DoGetVersionID(Name source)             { return Int("SELECT min(VersionID) FROM luVersion WHERE VersionSource = ?", source); }
    bool DoDoesVersionSourceExist(Name source) { return DoGetVersionID(source) != 0; }
    bool DoIsITE(Id version)                   { return Int("SELECT VersionStd FROM luVersion WHERE VersionID = ?", version) != 0; }
    std::string DoGetVersionName(Id id)        { return Text("SELECT VersionName FROM luVersion WHERE VersionID = ?", id); }
    std::string DoGetVersionSource(Id id)      { return Text("SELECT VersionSource FROM luVersion WHERE VersionID = ?", id); }
    bool DoIsVersionSourceInUse(Id id) {
        return Int("SELECT 1 FROM Rate WHERE VersionID = ?1 UNION ALL SELECT 1 FROM HarbekData_PassBy WHERE VersionID = ?1", id) != 0;
    }

    // ---- titles, categories, units, days, periods ----
    NamedList DoGetIteList()              { return List("SELECT TitleID, Code FROM luTitle ORDER BY Code"); }
    NamedList DoGetTitleFromIteCode(int ite) { return List("SELECT TitleID, TitleName FROM luTitle WHERE Code = ?", ite); }
    Id DoGetTitleIDfromTitle(Name name)   { return Int("SELECT TitleID FROM luTitle WHERE TitleName = ?", name); }
    Id DoGetITEfromTitleID(Id id)         { return Int("SELECT Code FROM luTitle WHERE TitleID = ?", id); }
    std::string DoGetTitleName(Id id)     { return Text("SELECT TitleName FROM luTitle WHERE TitleID = ?", id); }
    Id DoGetCategoryID(Name name)         { return Int("SELECT CategoryID FROM luCategory WHERE CategoryName = ?", name); }
    Id DoGetUnitID(Name name)             { return Int("SELECT UnitID FROM luUnit WHERE UnitName = ?", name); }
    std::string DoGetUnitName(Id id)      { return Text("SELECT UnitName FROM luUnit WHERE UnitID = ?", id); }
    Id DoGetUnitPrecision(Id id)          { return Int("SELECT SizePrecision FROM luUnit WHERE UnitID = ?", id); }
    Id DoGetDowIDFromName(Name name)      { return Int("SELECT DOWID FROM luDOW WHERE DOWName = ?", name); }
    std::string DoGetDowNameFromID(Id id) { return Text("SELECT DOWName FROM luDOW WHERE DOWID = ?", id); }
    Id DoGetPeriodIdFromName(Name name)   { return Int("SELECT PeriodID FROM luPeriod WHERE PeriodName = ?", name); }
    std::string DoGetPeriodNameFromID(Id id) { return Text("SELECT PeriodName FROM luPeriod WHERE PeriodID = ?", id); }
    NamedList DoCreateDowList()           { return List("SELECT DOWID, DOWName FROM luDOW ORDER BY SortOrder"); }
    NamedList DoCreatePeriodList()        { return List("SELECT PeriodID, PeriodName FROM luPeriod ORDER BY SortOrder"); }

    NamedList DoGetCategoryList() {
        return List("SELECT CategoryID, CategoryName FROM luCategory WHERE CategoryID IN (SELECT CategoryID FROM vw_TitleUnit) ORDER BY 2");
    }
    NamedList DoCreateTitleList(Id category) {
        return List("SELECT TitleID, TitleName FROM luTitle "
                    "WHERE TitleID IN (SELECT TitleID FROM vw_TitleUnit WHERE CategoryID = ?) ORDER BY 2", category);
    }
    NamedList DoCreateUnitsList(Id title) {
        return List("SELECT UnitID, UnitName FROM luUnit WHERE UnitID IN (SELECT UnitID FROM vw_TitleUnit WHERE TitleID = ?) ORDER BY 2", title);
    }
    Id DoGetCategoryFromTitle(Id title, Id version) { // that of the version's rates, else any that the title has
        return Int("SELECT CategoryID FROM vw_TitleUnit WHERE TitleID = ? ORDER BY VersionID IS NOT ?", title, version);
    }
    Id CaptureGroupOfTitle(Id title) { return Int("SELECT ICGroupID FROM vw_TitleUnit WHERE TitleID = ?", title); }

    // ---- rates ----
    Rows DoCreateRateList(Id rate)  { return Query("SELECT * FROM vw_Rate WHERE RateID = ?", rate); }
    bool DoGetRateVersionSTD(Id rate) { return Int("SELECT VersionStd FROM vw_Rate WHERE RateID = ?", rate) != 0; }
    bool DoIsRateUsed(Id rate)      { return Int("SELECT 1 FROM rlRate WHERE RateID = ?", rate) != 0; }
    SqlRow DoGetWhereRateUsed(Id rate) {
        return Query("SELECT count(DISTINCT ProjectID) AS nProj, count(DISTINCT PhaseID) AS nPhase, count(DISTINCT LandUseID) AS nLU "
                     "FROM vw_ProjectRate WHERE RateID = ?", rate).front();
    }
    Rows DoCreateProjectRateIdList(Id landUse) { return Query("SELECT * FROM rlRate WHERE LandUseID = ? ORDER BY ProjectRateID", landUse); }
    Rows DoSelectLandUsePassBy(Id landUse)     { return Query("SELECT PassByID FROM rlLandUsePassBy WHERE LandUseID = ?", landUse); }
    Rows DoBuildStudyChartFields(Id title, Id version) {
        return Query("SELECT UnitID AS ID, UnitName AS Name, sum(NoOfStudies) AS Sum FROM vw_Rate "
                     "WHERE TitleID = ? AND VersionID = ? GROUP BY UnitID ORDER BY UnitID", title, version);
    }

    // ---- internal capture ----
    NamedList DoGetICGroupList()                { return List("SELECT ICGroupID, ICGroupName FROM luICGroup ORDER BY ICGroupName"); }
    Id DoGetICGroupIDfromName(Name name)        { return Int("SELECT ICGroupID FROM luICGroup WHERE ICGroupName = ?", name); }
    std::string DoGetICGroupNameFromID(Id id)   { return Text("SELECT ICGroupName FROM luICGroup WHERE ICGroupID = ?", id); }
    NamedList DoGetICSourceList()               { return List("SELECT SourceID, SourceName FROM luSource ORDER BY SourceID"); }
    std::string DoGetICSourceNameFromID(Id id)  { return Text("SELECT SourceName FROM luSource WHERE SourceID = ?", id); }
    Id DoGetICSourceFromProjID(Id project)      { return Int("SELECT SourceID FROM Project WHERE ProjectID = ?", project); }
    NamedList DoGetICTimeList()                 { return List("SELECT ICTimeID, ICTimeName FROM luICTime ORDER BY ICTimeID"); }
    Id DoGetInternalCaptureDOWID(Id time)       { return Int("SELECT DOWID FROM luICTime WHERE ICTimeID = ?", time); }
    Id DoGetInternalCapturePeriod(Id time)      { return Int("SELECT PeriodID FROM luICTime WHERE ICTimeID = ?", time); }
    Id DoGetInternalCaptureTimeID(TimeSlot t)   { return Int("SELECT ICTimeID FROM luICTime WHERE DOWID = ? AND PeriodID = ?", t.dow, t.period); }

    // ---- driveways and notes ----
    bool DoCheckDrivewayName(Id alt, Name name) { return Int("SELECT 1 FROM Driveway WHERE AlternativeID = ? AND DrivewayName = ?", alt, name) != 0; }
    Rows DoGetDrivewayInfo(Id id)             { return Query("SELECT PhaseID, DrivewayName, Description FROM Driveway WHERE DrivewayID = ?", id); }
    Id DoNumberDrivewaysInAlternative(Id alt) { return Int("SELECT count(*) FROM Driveway WHERE AlternativeID = ?", alt); }
    Id DoNumberNotesInProject()               { return Int("SELECT count(*) FROM Note"); }
    Rows DoGetDrivewayList(Id alt, Id phase) { // a driveway serves its own phase and those that are completed later
        return Query("SELECT DrivewayID, DrivewayName, Description, PhaseID FROM Driveway JOIN HarbekData_Phase p USING (PhaseID) "
                     "WHERE Driveway.AlternativeID = ? AND (p.CompDate, PhaseID) <= "
                     "(SELECT CompDate, PhaseID FROM HarbekData_Phase WHERE PhaseID = ?) ORDER BY DrivewayID", alt, phase);
    }
    // clang-format on
};

} // namespace harbek

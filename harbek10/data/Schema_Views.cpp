#include "Schema.h"

namespace harbek {
namespace {

// What vw_Rate and vw_ProjectRate share. The second joins the tables itself: an outer join to a
// view would have the whole catalogue worked out for every query.
const std::string kRateLookups = R"(
    LEFT JOIN luTitle t ON t.TitleID = r.TitleID
    LEFT JOIN luCategory c ON c.CategoryID = r.CategoryID
    LEFT JOIN luUnit u ON u.UnitID = r.UnitID
    LEFT JOIN luVersion v ON v.VersionID = r.VersionID
    LEFT JOIN luSubTitle s ON s.SubTitleID = r.SubTitleID
    LEFT JOIN luDOW d ON d.DOWID = r.DOWID
    LEFT JOIN luPeriod p ON p.PeriodID = r.PeriodID
    LEFT JOIN luEqType e ON e.EqTypeID = r.EqTypeID
    LEFT JOIN luICGroup g ON g.ICGroupID = r.ICGroupID)";
const std::string kRateIds =
    "r.TitleID, r.SubTitleID, r.CategoryID, r.ICGroupID, r.DOWID, r.PeriodID, r.UnitID, e.EqTypeID";
const std::string kSortOrders = "d.SortOrder AS DOWSortOrder, p.SortOrder AS PeriodSortOrder";
const std::string kStatistics = "r.NoOfStudies, r.AvgSize, r.DistIn, r.DistOut, r.AvgRate, "
                                "r.RateMin, r.RateMax, r.StdDev, r.XMin, r.XMax, r.TMin, r.TMax";
const std::string kEquation = R"(r.R2, e.EqType, r.Coefficient, r.Intercept,
    CASE WHEN e.EqType IS NOT NULL THEN
        IFNULL(e.EqPrefix || '(T) = ', 'T = ') || r.Coefficient || IFNULL(' ' || e.EqPrefix, '') || '(X)' ||
        CASE WHEN r.Intercept < 0 THEN ' - ' ELSE ' + ' END || ABS(r.Intercept)
    END AS Equation)";
const std::string kProjectTree = R"( FROM Project pr
    JOIN luVersion pv ON pv.VersionID = pr.VersionID
    LEFT JOIN HarbekData_Alternative a ON a.ProjectID = pr.ProjectID
    LEFT JOIN HarbekData_Phase ph ON ph.AlternativeID = a.AlternativeID
    LEFT JOIN HarbekData_LandUse l ON l.PhaseID = ph.PhaseID
    LEFT JOIN rlRate rl ON rl.LandUseID = l.LandUseID)";

const std::string kRateView = "CREATE VIEW vw_Rate AS SELECT r.RateID, r.VersionID, " + kRateIds +
                              ", r.LandUseID, " + kSortOrders + R"(,
    v.VersionName, v.VersionSource, v.VersionStd, t.Code, t.TitleName, t.ShortName, s.SubTitleName, c.CategoryName,
    g.ICGroupName, d.DOWName, p.PeriodName, u.UnitName, u.SizePrecision, )" +
                              kStatistics + ", r.HasEquation, " + kEquation + " FROM Rate r" +
                              kRateLookups + ";";

// A rate without an average counts by its equation, whatever is ticked.
const std::string kProjectRateView =
    "CREATE VIEW vw_ProjectRate AS SELECT pr.ProjectID, r.VersionID, a.AlternativeID, ph.PhaseID, "
    "r.RateID, rl.ProjectRateID, " +
    kRateIds + ", rl.LandUseID, " + kSortOrders + R"(,
    pr.ProjectName, pr.ProjectDescription, a.AlternativeName, ph.PhaseName, ph.CompDate, rl.UseEquation OR NOT r.AvgRate AS UseEquation,
    l.UnitSize, l.LandUseName, rl.AdjFactor, v.VersionName, v.VersionSource, v.VersionStd, t.Code, t.TitleName, s.SubTitleName, t.ShortName,
    c.CategoryName, g.ICGroupName, d.DOWName, p.PeriodName, u.UnitName, )" +
    kStatistics +
    ", u.SizePrecision, CASE WHEN r.HasEquation = 1 THEN 'Yes' ELSE 'No' END AS HasEquation, " +
    kEquation + kProjectTree + " LEFT JOIN Rate r ON r.RateID = rl.RateID" + kRateLookups + ";";

const std::string kProjectView = R"(CREATE VIEW vw_Project AS
    SELECT pr.ProjectID, pr.VersionID, l.LandUseID, a.AlternativeID, ph.PhaseID, pr.ProjectName, pr.ProjectDescription,
        pr.Analyst, pr.AnalysisDate, pr.OpenDate, a.AlternativeName, a.CompDate AS AlternativeDate, ph.PhaseName,
        ph.CompDate AS PhaseDate, pv.VersionName, pv.VersionSource, l.LandUseName, l.UnitSize, rl.UseEquation)" +
                                 kProjectTree + ";";

constexpr const char* kOtherViews = R"(
CREATE VIEW vw_Proximity AS
    SELECT x.ProximityID, x.SourceID, x.SrcICGroupID, x.DestICGroupID, s.SourceName, a.ICGroupName AS SrcGroup,
        b.ICGroupName AS DestGroup, x.LessRange, x.Factor1, x.Factor2
    FROM Proximity x JOIN luSource s USING (SourceID)
    JOIN luICGroup a ON a.ICGroupID = x.SrcICGroupID JOIN luICGroup b ON b.ICGroupID = x.DestICGroupID;

CREATE VIEW vw_PassBy AS
    SELECT b.VersionID, b.PassByID, b.TitleID, b.DOWID, b.PeriodID, t.Code, t.TitleName, v.VersionName, v.VersionSource,
        d.DOWName, d.SortOrder AS DOWSortOrder, p.PeriodName, p.SortOrder AS PeriodSortOrder, b.PassBy, b.Studies
    FROM HarbekData_PassBy b JOIN luVersion v USING (VersionID) JOIN luTitle t USING (TitleID) JOIN luDOW d USING (DOWID)
    LEFT JOIN luPeriod p USING (PeriodID);

CREATE VIEW vw_Note AS
    SELECT n.NoteID, n.ProjectID, n.AlternativeID, n.PhaseID, n.LandUseID, n.RecType, n.Author, n.ModifiedDate, n.NoteText,
        a.AlternativeName, ph.PhaseName, l.LandUseName
    FROM Note n LEFT JOIN HarbekData_Alternative a ON a.AlternativeID = n.AlternativeID
    LEFT JOIN HarbekData_Phase ph ON ph.PhaseID = n.PhaseID LEFT JOIN HarbekData_LandUse l ON l.LandUseID = n.LandUseID;

-- A title's categories, units and capture groups: those of its rates, and those that it has without any (no version).
CREATE VIEW vw_TitleUnit AS
    SELECT VersionID, TitleID, CategoryID, UnitID, ICGroupID FROM Rate
    UNION ALL SELECT NULL, TitleID, CategoryID, UnitID, ICGroupID FROM TitleUnit;

CREATE VIEW vw_DropDowns AS
    SELECT DISTINCT vt.VersionID, t.TitleID, s.SubTitleID, r.CategoryID, r.UnitID, t.Code,
        t.TitleName || ': ' || IFNULL(s.SubTitleName, '') AS FullTitle, c.CategoryName, u.UnitName, u.SizePrecision
    FROM vw_TitleUnit r JOIN luTitle t USING (TitleID)
    JOIN rlVersionTitle vt ON vt.TitleID = t.TitleID AND vt.VersionID = IFNULL(r.VersionID, vt.VersionID)
    LEFT JOIN luSubTitle s ON s.VersionID = vt.VersionID AND s.TitleID = t.TitleID
    JOIN luCategory c USING (CategoryID) JOIN luUnit u USING (UnitID);

CREATE VIEW vw_InternalCapture AS
    SELECT i.ICID AS icid, i.SourceID, i.SrcICGroupID, i.DestICGroupID, i.ICTimeID, s.SourceName, a.ICGroupName AS SrcGroup,
        b.ICGroupName AS DestGroup, t.ICTimeName, i.ICEnter, i.ICExit
    FROM HarbekData_InternalCapture i JOIN luSource s USING (SourceID) JOIN luICTime t USING (ICTimeID)
    JOIN luICGroup a ON a.ICGroupID = i.SrcICGroupID JOIN luICGroup b ON b.ICGroupID = i.DestICGroupID;

CREATE VIEW vw_LandUse AS
    SELECT l.LandUseID, l.PhaseID, rl.ProjectRateID, rl.RateID, l.LandUseName, l.UnitSize, rl.UseEquation
    FROM HarbekData_LandUse l JOIN rlRate rl USING (LandUseID);
)";

} // namespace

std::string DBSchema::Views() {
    return kRateView + kProjectRateView + kProjectView + kOtherViews;
}

} // namespace harbek

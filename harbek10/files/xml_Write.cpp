#include "GeneralNumber.h"
#include "SafeFileWriter.h"
#include "xml.h"
#include "XmlTree.h"

namespace harbek {
namespace {

// A query's columns are its record's elements, by name and in their order.
const std::string kVersions =
    R"(SELECT VersionID, VersionName, VersionSource, 'false' AS VersionStd FROM luVersion
    WHERE NOT VersionStd AND VersionSource <> 'USER' ORDER BY VersionID)";

const std::string kCustomPassBy =
    R"(SELECT PassByID, VersionID, TitleID, DOWID, PeriodID, PassBy, Studies
    FROM HarbekData_PassBy JOIN luVersion USING (VersionID) WHERE NOT VersionStd ORDER BY PassByID)";

std::string CustomRates(const std::string& view, const std::string& none) {
    return "SELECT RateID, VersionID, TitleName AS TitleID, "
           "IFNULL((SELECT t.TitleName FROM luTitle t WHERE t.TitleID = r.SubTitleID), " +
           none + ") AS SubTitleID, CategoryName AS CategoryID, IFNULL(ICGroupName, " + none +
           ") AS ICGroupID, DOWName AS DOWID, IFNULL(PeriodName, " + none +
           R"() AS PeriodID, UnitName AS UnitID, LandUseID,
        NoOfStudies, AvgSize, DistIn, DistOut, AvgRate, RateMin, RateMax, StdDev, XMin, XMax, TMin, TMax,
        IIF(HasEquation IN (1, 'Yes'), 'true', 'false') AS HasEquation, R2, EqTypeID, Coefficient, Intercept FROM )" +
           view + " r WHERE NOT VersionStd ORDER BY RateID, LandUseID";
}

struct Section {
    const char *name, *count, *record;
    std::string query;
};

const Section kProjectSections[] = {
    {"VersionTable", "VersionNumber", "VersionRecord", kVersions},
    {"RateTable", "NumberRates", "RateRecord", CustomRates("vw_ProjectRate", "'NULL'")},
    {"DistanceTable", "DistanceRecordNumber", "DistanceRecord",
     R"(SELECT AlternativeID, a.ICGroupName AS SrcICGroup, b.ICGroupName AS DestICGroup, Distance FROM Distance
        JOIN luICGroup a ON a.ICGroupID = SrcICGroupID JOIN luICGroup b ON b.ICGroupID = DestICGroupID ORDER BY DistanceID)"},
    {"DrivewayTable", "DrivewayRecordNumber", "DrivewayRecord",
     "SELECT DrivewayID, AlternativeID, PhaseID, DrivewayName, IFNULL(Description, '') AS "
     "Description FROM Driveway ORDER BY 1"},
    {"DrivewayPctTable", "DrivewayPctRecordNumber", "DrivewayPctRecord",
     R"(SELECT AlternativeID, PhaseID, DrivewayID, DOWID AS DowID, PeriodID, PctIn AS PctIN, PctOut AS PctOUT FROM DrivewayPct
        ORDER BY DrivewayPctID)"},
    {"OccupancyTable", "OccupancyNumber", "OccupancyRecord",
     "SELECT AlternativeID, ICGroupName AS ICGroup, Occupancy FROM Occupancy JOIN luICGroup USING "
     "(ICGroupID) ORDER BY "
     "OccupancyID"},
    {"PassByTable", "PassByNumber", "PassByRecord", kCustomPassBy},
    {"rlLandUsePassByTable", "LandUsePassByNumber", "LandUsePassByRecord",
     "SELECT LandUsePassByID, LandUseID, PassByID FROM rlLandUsePassBy ORDER BY LandUsePassByID"},
    {"InternalCapture", "NumberRecords", "ICRateRecord",
     R"(SELECT SourceID, SrcICGroupID, DestICGroupID, ICTimeID, ICEnter, ICExit FROM HarbekData_InternalCapture
        WHERE SourceID = 3 ORDER BY ICID)"},
    {"RLRateTable", "NumberRecords", "RLRateRecord",
     "SELECT LandUseID, RateID, AdjFactor, IIF(UseEquation, 'true', 'false') AS UseEquation FROM "
     "rlRate ORDER BY ProjectRateID"},
    {"Notes", "NumberNotes", "NoteRecord",
     R"(SELECT ProjectID, AlternativeID, PhaseID, LandUseID, NoteText, IFNULL(Author, '') AS Author, ModifiedDate, RecType
        FROM Note ORDER BY NoteID)"}};

XmlElement& AddRecord(XmlElement& parent, const std::string& name, const SqlRow& row) {
    XmlElement& record = parent.Add(name);
    for (int column = 0; column < row.Count(); ++column) {
        const bool real = row.IsNull(column) || std::holds_alternative<double>(row[column]);
        record.Add(row.Name(column), real ? General(row.Real(column)) : row.Text(column));
    }
    return record;
}

using RecordFiller = std::function<void(XmlElement&, const SqlRow&)>;

void AddNumbered(XmlElement& parent, const std::string& stem, const Rows& rows,
                 const RecordFiller& more = {}) {
    for (int position = 1; const SqlRow& row : rows) {
        XmlElement& record = AddRecord(parent, stem + std::to_string(position++), row);
        if (more) more(record, row);
    }
}

void AddCounted(XmlElement& parent, const char* count, const char* stem, const Rows& rows,
                const RecordFiller& more = {}) {
    parent.Add(count, std::to_string(rows.size()));
    AddNumbered(parent, stem, rows, more);
}

void AddProjectTree(TdmData& data, XmlElement& root) {
    const TProject& project = data.FProject;
    const Rows alternatives =
        data.Query("SELECT AlternativeID, AlternativeName, CompDate FROM HarbekData_Alternative "
                   "WHERE ProjectID = ? ORDER BY AlternativeID",
                   project.ProjectID);
    XmlElement& head = root.Add("Project");
    head.Add("Name", project.Name);
    head.Add("Description", project.Description);
    head.Add("VerSource", project.DataVersionName);
    head.Add("Analyst", project.Analyst);
    head.Add("OpenDate", IsoDate(project.OpenDate));
    head.Add("AnalysisDate", IsoDate(project.AnalDate));
    head.Add("IcID", std::to_string(project.IcID));
    head.Add("ProjectID", std::to_string(project.ProjectID));
    head.Add("NumberAlternatives", std::to_string(alternatives.size()));

    const auto addLandUses = [&](XmlElement& element, const SqlRow& phase) {
        AddCounted(element, "NumberLandUses", "LandUse",
                   data.Query("SELECT LandUseName, LandUseID, UnitSize FROM HarbekData_LandUse "
                              "WHERE PhaseID = ? ORDER BY LandUseID",
                              phase["PhaseID"]));
    };
    AddNumbered(
        root, "Alternative", alternatives, [&](XmlElement& element, const SqlRow& alternative) {
            AddCounted(element, "NumberPhases", "Phase",
                       data.Query("SELECT PhaseID, PhaseName, CompDate FROM HarbekData_Phase WHERE "
                                  "AlternativeID = ? ORDER BY PhaseID",
                                  alternative["AlternativeID"]),
                       addLandUses);
        });
}

void Save(const XmlElement& root, const std::filesystem::path& file) {
    const std::string failure = ReplaceFile(file, WriteXml(root, true, 2));
    if (!failure.empty()) throw EInOutError(failure);
}

} // namespace

void DoXMLWriteProject(TdmData& data, const std::filesystem::path& file) {
    XmlElement root("HARBEK9.0");
    AddProjectTree(data, root);
    for (const Section& section : kProjectSections)
        AddCounted(root.Add(section.name), section.count, section.record,
                   data.Query(section.query));
    std::string uncounted;
    try {
        WriteTripResults(CollectTripResults(data), root);
    } catch (const ArithmeticError& error) { uncounted = error.Message; }
    Save(root, file);
    data.FHasChanged = false;
    if (!uncounted.empty()) data.Tell("The project was saved without its trips. " + uncounted);
}

void DoXMLExportCustomRates(TdmData& data, const std::filesystem::path& file) {
    const auto addAll = [](XmlElement& section, const char* name, const Rows& rows) {
        for (const SqlRow& row : rows) AddRecord(section, name, row);
    };
    XmlElement root("HARBEK8.0");
    addAll(root.Add("VersionTable"), "VersionRecord", data.Query(kVersions));
    addAll(root.Add("CustomRates"), "RateRecord", data.Query(CustomRates("vw_Rate", "'0'")));
    const Rows passBy = data.Query(kCustomPassBy);
    XmlElement& passByTable = root.Add("PassByTable");
    passByTable.Add("PassByNumber", std::to_string(passBy.size()));
    addAll(passByTable, "PassByRecord", passBy);
    Save(root, file);
}

} // namespace harbek

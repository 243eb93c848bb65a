#include "Catalogue.h"
#include "xml.h"
#include "XmlRecord.h"
#include <algorithm>

namespace harbek {
namespace {

using trips::TripResults;
using trips::XmlRecord;
using IdMap = std::map<Id, Id>; // from the id in the file to that of the row which it became

Id DoFindNewID(Id old, const IdMap& map) {
    const auto found = map.find(old);
    return found == map.end() ? old : found->second;
}

// A reference to a row that the file itself must have brought.
Id Own(const XmlRecord& record, const char* value, const IdMap& map) {
    const Id old = record.Id(value);
    if (old != 0 && !map.contains(old)) record.Refuse(value, "names nothing that the file holds.");
    return DoFindNewID(old, map);
}

// The user's versions, rates and pass-by rates, which both kinds of file hold.
class CustomRatesReader {
public:
    explicit CustomRatesReader(TdmData& module, OwnRates own = OwnRates::Replaced)
        : data(module), keepsOwn(own == OwnRates::Kept) {}

    std::set<int> differing; // from those that were kept, by their places in the file

    void Version(const XmlRecord& r) {
        versions.emplace(r.Id("VersionID"),
                         data.DoInsertVersionRecord(r.Text("VersionName"), r.Text("VersionSource"),
                                                    r.Truth("VersionStd")));
    }

    void Rate(const XmlRecord& r) {
        ++place;
        const harbek::Rate rate{
            .VersionID = VersionOf(r),
            .TitleID = Known(r, "TitleID", &TdmData::DoGetTitleIDfromTitle),
            .SubTitleID = data.DoGetTitleIDfromTitle(r.Text("SubTitleID")),
            .CategoryID = Known(r, "CategoryID", &TdmData::DoGetCategoryID),
            .ICGroupID = KnownOrNone(r, "ICGroupID", &TdmData::DoGetICGroupIDfromName),
            .DOWID = Known(r, "DOWID", &TdmData::DoGetDowIDFromName),
            .PeriodID = KnownOrNone(r, "PeriodID", &TdmData::DoGetPeriodIdFromName),
            .UnitID = Known(r, "UnitID", &TdmData::DoGetUnitID),
            .EqTypeID = r.Id("EqTypeID"),
            .NoOfStudies = r.Int("NoOfStudies"),
            .AvgSize = r.Int("AvgSize"),
            .DistIn = r.Int("DistIn"),
            .DistOut = r.Int("DistOut"),
            .TMin = r.Int("TMin"),
            .TMax = r.Int("TMax"),
            .AvgRate = r.Real("AvgRate"),
            .RateMin = r.Real("RateMin"),
            .RateMax = r.Real("RateMax"),
            .StdDev = r.Real("StdDev"),
            .XMin = r.Real("XMin"),
            .Xmax = r.Real("XMax"),
            .R2 = r.Real("R2"),
            .Coefficient = r.Real("Coefficient"),
            .Intercept = r.Real("Intercept")};
        const Id own = keepsOwn ? data.FindCustomRate(rate) : 0;
        if (own > 0) return Keep(data.HasOtherFigures(own, rate));
        rates.emplace(r.Id("RateID"), data.StoreCustomRate(rate));
    }

    void PassBy(const XmlRecord& r) {
        ++place;
        const PassByRate rate = PassByIn(r);
        const Id own = keepsOwn ? data.DoCheckForExistingPassByRate(rate) : 0;
        if (own > 0) return Keep(data.HasOtherFigures(own, rate));
        data.DoInsertPassByRecord(rate);
    }

protected:
    void Keep(bool differs) {
        if (differs) differing.insert(place);
    }
    PassByRate PassByIn(const XmlRecord& r) const {
        return {r.Id("TitleID"),
                VersionOf(r),
                {r.Id("DOWID"), r.Id("PeriodID")},
                r.Real("PassBy"),
                r.Int("Studies")};
    }

    using NameLookup = Id (Lookups::*)(Lookups::Name);

    Id Known(const XmlRecord& record, const char* value, NameLookup lookup) {
        const Id id = (data.*lookup)(record.Text(value));
        if (id == 0)
            record.Refuse(value,
                          "names [" + record.Text(value) + "], which the catalogue does not hold.");
        return id;
    }
    Id KnownOrNone(const XmlRecord& record, const char* value, NameLookup lookup) {
        return record.Text(value) == "NULL" || record.Text(value) == "0"
                   ? 0
                   : Known(record, value, lookup);
    }
    Id VersionOf(const XmlRecord& record) const {
        const Id old = record.Id("VersionID");
        return old == kUserVersion ? DoFindNewID(old, versions)
                                   : Own(record, "VersionID", versions);
    }

    TdmData& data;
    const bool keepsOwn;
    int place = 0;
    IdMap versions, rates;
};

// of all periods, which the catalogue here may name or order otherwise
bool SameTotals(const std::vector<TripResults::Volume>& saved,
                const std::vector<TripResults::Volume>& now) {
    constexpr auto totals = &TripResults::Volume::totals;
    return std::ranges::is_permutation(saved, now, {}, totals, totals);
}

class ProjectReader : public CustomRatesReader {
public:
    using CustomRatesReader::CustomRatesReader;

    void Read(const XmlRecord& root) {
        const auto section = [&](const char* name, const char* count, const char* stem,
                                 Handler handler) {
            if (const auto found = root.Find(name))
                for (const XmlRecord& record : found->Numbered(stem, count))
                    (this->*handler)(record);
        };
        const XmlRecord project = root.Child("Project");
        section("VersionTable", "VersionNumber", "VersionRecord", &ProjectReader::Version);
        Project(project);
        const int count = project.Int("NumberAlternatives");
        for (int position = 1; position <= count; ++position)
            Alternative(root.Child("Alternative", position));
        section("RateTable", "NumberRates", "RateRecord", &ProjectReader::Rate);
        section("DistanceTable", "DistanceRecordNumber", "DistanceRecord",
                &ProjectReader::Distance);
        section("DrivewayTable", "DrivewayRecordNumber", "DrivewayRecord",
                &ProjectReader::Driveway);
        section("DrivewayPctTable", "DrivewayPctRecordNumber", "DrivewayPctRecord",
                &ProjectReader::DrivewayShare);
        section("OccupancyTable", "OccupancyNumber", "OccupancyRecord", &ProjectReader::Occupancy);
        section("PassByTable", "PassByNumber", "PassByRecord", &ProjectReader::OfferedPassBy);
        section("rlLandUsePassByTable", "LandUsePassByNumber", "LandUsePassByRecord",
                &ProjectReader::ChosenPassBy);
        if (root.Find("InternalCapture")) data.DeleteCustomICRates(); // the file holds them all
        section("InternalCapture", "NumberRecords", "ICRateRecord", &ProjectReader::CaptureRate);
        section("RLRateTable", "NumberRecords", "RLRateRecord", &ProjectReader::ChosenRate);
        section("Notes", "NumberNotes", "NoteRecord", &ProjectReader::Note);
    }

    // The alternatives whose trips are not those that the file was saved with, a line each: it
    // names standard rates by their ids alone, and another catalogue may have others there.
    std::string OtherTrips(const XmlElement& root) {
        const auto saved = trips::ReadTripResults(root);
        if (!saved) return "";
        std::string names;
        const auto now = CollectTripResults(data).alternatives;
        for (const TripResults::Alternative& former : saved->alternatives) {
            const auto same = std::ranges::find(now, DoFindNewID(former.id, alternatives),
                                                &TripResults::Alternative::id);
            if (same != now.end() && !SameTotals(former.volumes, same->volumes))
                names += "\n" + same->name;
        }
        return names;
    }

private:
    using Handler = void (ProjectReader::*)(const XmlRecord&);

    void Project(const XmlRecord& r) {
        data.FProject = {.AnalDate = DoGetDate(r.Text("AnalysisDate")),
                         .Analyst = r.Optional("Analyst"),
                         .DataVersionName = r.Text("VerSource"),
                         .Description = r.Optional("Description"),
                         .IcID = r.Has("IcID") ? r.Id("IcID") : kNchrpSource,
                         .Name = r.Text("Name"),
                         .OpenDate = DoGetDate(r.Text("OpenDate"))};
        data.DoInsertProjectRecord();
    }

    void Alternative(const XmlRecord& r) {
        const Id id = data.DoInsertAlternativeRecord(
            data.FProject.ProjectID, r.Text("AlternativeName"), DoGetDate(r.Text("CompDate")));
        alternatives.emplace(r.Id("AlternativeID"), id);
        for (const XmlRecord& phase : r.Numbered("Phase", "NumberPhases")) Phase(phase, id);
    }

    void Phase(const XmlRecord& r, Id alternative) {
        const Id id = data.DoInsertPhaseRecord(alternative, r.Text("PhaseName"),
                                               DoGetDate(r.Text("CompDate")));
        phases.emplace(r.Id("PhaseID"), id);
        for (const XmlRecord& use : r.Numbered("LandUse", "NumberLandUses"))
            landUses.emplace(
                use.Id("LandUseID"),
                data.DoInsertLandUseRecord(id, use.Text("LandUseName"), use.Real("UnitSize")));
    }

    void Distance(const XmlRecord& r) {
        data.DoInsertDistanceRecord(AlternativeOf(r),
                                    {Group(r, "SrcICGroup"), Group(r, "DestICGroup")},
                                    r.Real("Distance"));
    }

    void Driveway(const XmlRecord& r) {
        driveways.emplace(r.Id("DrivewayID"),
                          data.DoAddDriveway(AlternativeOf(r), PhaseOf(r), r.Text("DrivewayName"),
                                             r.Optional("Description")));
    }

    void DrivewayShare(const XmlRecord& r) {
        const TimeSlot time{r.Id("DowID"),
                            r.Optional("PeriodID").empty() ? kWholeDay : r.Id("PeriodID")};
        data.DoInsertDrivewayPctRecord(AlternativeOf(r), PhaseOf(r),
                                       Own(r, "DrivewayID", driveways), time, r.Int("PctIN"),
                                       r.Int("PctOUT"));
    }

    void Occupancy(const XmlRecord& r) {
        data.DoInsertOccupancyRecord(AlternativeOf(r), Group(r, "ICGroup"), r.Real("Occupancy"));
    }

    // The file holds all shares of whoever saved it. Those that no land use has chosen replace none
    // of the user's own.
    void OfferedPassBy(const XmlRecord& r) {
        const PassByRate& rate = passByRates[r.Id("PassByID")] = PassByIn(r);
        const Id own = data.DoCheckForExistingPassByRate(rate);
        passBys.emplace(r.Id("PassByID"), own > 0 ? own : data.DoInsertPassByRecord(rate));
    }

    void ChosenPassBy(const XmlRecord& r) {
        const Id id =
            Chosen(r, "PassByID", passBys, "SELECT 1 FROM HarbekData_PassBy WHERE PassByID = ?");
        if (const auto rate = passByRates.find(r.Id("PassByID")); rate != passByRates.end())
            data.DoInsertPassByRecord(rate->second);
        data.DoInsertLandUsePassByRecord(LandUseOf(r), id);
    }

    void CaptureRate(const XmlRecord& r) {
        data.DoInsertCustomICRate({r.Id("SrcICGroupID"), r.Id("DestICGroupID")}, r.Id("ICTimeID"),
                                  {r.Real("ICEnter"), r.Real("ICExit")});
    }

    void ChosenRate(const XmlRecord& r) {
        const Id id = Chosen(r, "RateID", rates, "SELECT 1 FROM Rate WHERE RateID = ?");
        data.DoInsertRlRateRecord(LandUseOf(r), {id, r.Real("AdjFactor"), r.Truth("UseEquation")});
    }

    void Note(const XmlRecord& r) {
        // older files have the month first in every region
        const std::string date = r.Text("ModifiedDate");
        data.DoInsertNote({AlternativeOf(r), PhaseOf(r), LandUseOf(r)}, r.Text("NoteText"),
                          r.Optional("Author"), ReadDateText(date).value_or(DoGetDate(date)),
                          r.Text("RecType"));
    }

    // A custom row of the file, or a standard row of the catalogue, which keeps its id.
    Id Chosen(const XmlRecord& record, const char* value, const IdMap& custom,
              const char* inCatalogue) {
        const Id old = record.Id(value);
        if (custom.contains(old) || old >= kFirstCustomId) return Own(record, value, custom);
        if (!data.Int(inCatalogue, old))
            record.Refuse(value, "names the standard rate " + std::to_string(old) +
                                     ", which the catalogue does not hold.");
        return old;
    }
    Id AlternativeOf(const XmlRecord& record) const {
        return Own(record, "AlternativeID", alternatives);
    }
    Id PhaseOf(const XmlRecord& record) const { return Own(record, "PhaseID", phases); }
    Id LandUseOf(const XmlRecord& record) const { return Own(record, "LandUseID", landUses); }
    Id Group(const XmlRecord& record, const char* value) {
        return Known(record, value, &TdmData::DoGetICGroupIDfromName);
    }

    IdMap alternatives, phases, landUses, driveways, passBys;
    std::map<Id, PassByRate> passByRates;
};

} // namespace

void DoXMLReadProject(TdmData& data, const std::filesystem::path& file) {
    const auto root = ReadXmlFile(file);
    ProjectReader reader(data);
    data.ReplaceProject([&] {
        reader.Read(XmlRecord(*root));
        data.FProject.FileName = file;
    });
    std::string others;
    try {
        others = reader.OtherTrips(*root);
    } catch (const TPonError&) {} // the file's results are damaged, or there are too many trips
    if (!others.empty())
        data.Tell("These alternatives have other trips than when the project was saved:\n" +
                  others +
                  "\n\nStandard rates come from the catalogue of this computer. Compare it with "
                  "that of whoever saved the project.");
}

void DoXMLImportCustomRates(TdmData& data, const std::filesystem::path& file) {
    MergeCustomRates(data, *ReadXmlFile(file));
}

std::set<int> MergeCustomRates(TdmData& data, const XmlElement& root, OwnRates ownRates) {
    CustomRatesReader reader(data, ownRates);
    const auto section = [&](const char* name, const char* record,
                             void (CustomRatesReader::*handler)(const XmlRecord&)) {
        if (const auto found = XmlRecord(root).Find(name))
            for (const XmlRecord& each : found->From(record)) (reader.*handler)(each);
    };
    data.Transacted([&] {
        section("VersionTable", "VersionRecord", &CustomRatesReader::Version);
        section("CustomRates", "RateRecord", &CustomRatesReader::Rate);
        section("PassByTable", "PassByRecord", &CustomRatesReader::PassBy);
    });
    data.FHasChanged = true;
    return reader.differing;
}

} // namespace harbek

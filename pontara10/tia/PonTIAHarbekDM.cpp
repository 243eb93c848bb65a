#include "PonTIAHarbekDM.h"
#include "Arithmetic.h"
#include <algorithm>

using trips::PhaseTotals;
using trips::TripResults;

namespace {

#define OF_DEV " WHERE TIA_ID = :TIA_ID AND DevID = :DevID"

constexpr std::string_view kImportTables[] = {"UpToLU",
                                              "Unadjusted",
                                              "TotalVolume",
                                              "TFUp",
                                              "TFPhs",
                                              "TFAlt",
                                              "TIAData_PassBy",
                                              "TIAData_InternalCapture",
                                              "LUGrid",
                                              "TIAData_LandUse",
                                              "LUVolume",
                                              "TIAData_Phase",
                                              "TIAData_Alternative"};

constexpr auto qryInsAlt =
    "INSERT INTO TIAData_Alternative (AlternativeName, CompDate, DevID, TIA_ID, TGFileName) "
    "VALUES (:Name, :Date, :DevID, :TIA_ID, :File)";
constexpr auto qryInsAltTF = "INSERT INTO TFAlt (AlternativeID, TimeFrameName, DevID, TIA_ID) "
                             "VALUES (:Alt, :Name, :DevID, :TIA_ID)";
constexpr auto qryInsPhs =
    "INSERT INTO TIAData_Phase (AlternativeID, PhaseName, CompDate, DevID, TIA_ID) "
    "VALUES (:Alt, :Name, IFNULL(:Date, CURRENT_TIMESTAMP), :DevID, :TIA_ID)";
constexpr auto qryInsPhsTF =
    "INSERT INTO TFPhs (TimeFrameID, AlternativeID, PhaseID, TimeFrameName, DevID, TIA_ID) "
    "VALUES (:ID, :Alt, :Phs, :Name, :DevID, :TIA_ID)";
constexpr auto qryInsUpTF =
    "INSERT INTO TFUp (TimeFrameID, AlternativeID, UpToID, TimeFrameName, DevID, TIA_ID) "
    "VALUES (:ID, :Alt, :Phs, :Name, :DevID, :TIA_ID)";
constexpr auto qryInsLU = "INSERT INTO TIAData_LandUse (AlternativeID, PhaseID, ITECode, "
                          "LandUseName, Size, Units, Entering, Exiting, Total, "
                          "HarbekDBID, DevID, TIA_ID) VALUES (:Alt, :Phs, :ITE, :Name, :Size, "
                          ":Units, 0, 0, 0, :LID, :DevID, :TIA_ID)";
constexpr auto qryInsUpLU =
    "INSERT INTO UpToLU (AlternativeID, UpToID, ITECode, LandUseName, Size, Units, Entering, "
    "Exiting, Total, DevID, TIA_ID) "
    "VALUES (:Alt, :Phs, :ITE, :Name, :Size, :Units, 0, 0, 0, :DevID, :TIA_ID)";
constexpr auto qryInsLUVolume =
    "INSERT INTO LUVolume (AlternativeID, TimeFrameName, Entering, Exiting, Total, HarbekDBID, "
    "DevID, TIA_ID) "
    "VALUES (:Alt, :Name, :Enter, :Exit, :Total, :LID, :DevID, :TIA_ID)";

constexpr auto qryAlternatives =
    "SELECT AlternativeID, AlternativeName FROM TIAData_Alternative" OF_DEV " ORDER BY 1";
constexpr auto qryPhases =
    "SELECT PhaseID, PhaseName FROM TIAData_Phase WHERE AlternativeID = :Alt ORDER BY 1";
constexpr auto qryFirstPhase = "SELECT MIN(PhaseID) FROM TIAData_Phase" OF_DEV;
constexpr auto qryAltTF =
    "SELECT TimeFrameID, TimeFrameName FROM TFAlt WHERE AlternativeID = :Alt ORDER BY 1";
constexpr auto qryPhsTF =
    "SELECT TimeFrameID, TimeFrameName FROM TFPhs WHERE PhaseID = :Phs ORDER BY 1";
constexpr auto qryUpTF =
    "SELECT TimeFrameID, TimeFrameName FROM TFUp WHERE UpToID = :Up ORDER BY 1";
// Within an alternative no two time frames share an id, whether they are its own or those of its
// entries.
constexpr auto qryFindTimeFrame =
    "SELECT TimeFrameID FROM (SELECT TimeFrameID, TimeFrameName, AlternativeID, 0 AS Entry FROM "
    "TFAlt "
    "UNION ALL SELECT TimeFrameID, TimeFrameName, AlternativeID, PhaseID FROM TFPhs "
    "UNION ALL SELECT TimeFrameID, TimeFrameName, AlternativeID, UpToID FROM TFUp) "
    "WHERE AlternativeID = :Alt AND Entry = :Phs AND TimeFrameName = :Name";

constexpr auto qryFillLUGrid = "DELETE FROM LUGrid" OF_DEV ";"
                               "INSERT INTO LUGrid (LandUseID, ITECode, LandUse, Size, Units, "
                               "Entering, Exiting, Total, DevID, TIA_ID) "
                               "SELECT LandUseID, ITECode, LandUseName, Size, Units, "
                               "IFNULL(v.Entering, 0), IFNULL(v.Exiting, 0), IFNULL(v.Total, 0), "
                               "u.DevID, u.TIA_ID FROM TIAData_LandUse u LEFT JOIN LUVolume v "
                               "ON v.AlternativeID = u.AlternativeID AND v.HarbekDBID = "
                               "u.HarbekDBID AND v.TimeFrameName = :Name "
                               "WHERE u.AlternativeID = :Alt AND PhaseID BETWEEN :First AND :Last "
                               "GROUP BY LandUseID ORDER BY LandUseID;"
                               "SELECT * FROM LUGrid" OF_DEV " ORDER BY RecID";
constexpr auto qryClearTotalGrid = "DELETE FROM TotalGrid WHERE TIA_ID = :TIA_ID";
constexpr auto qryTotalGrid = "SELECT * FROM TotalGrid" OF_DEV " ORDER BY RecID";

#undef OF_DEV

constexpr const char *kPassByLine = "Pass-By Trips",
                     *kAddedLine = "Volume Added To Adjacent Streets";

struct TotalLine {
    const char* label;
    std::string table;
    trips::TripCount PhaseTotals::*trips;
};
const TotalLine kTotalLines[] = {
    {"Unadjusted Volume", "Unadjusted", &PhaseTotals::unadjusted},
    {"Internal Capture Trips", "TIAData_InternalCapture", &PhaseTotals::internalCapture},
    {kPassByLine, "TIAData_PassBy", &PhaseTotals::passBy},
    {kAddedLine, "TotalVolume", &PhaseTotals::added}};

// Whole days have none. A period that only the volumes name is one all the same.
std::vector<std::string> TimeFramesOf(const TripResults::Scope& scope) {
    std::vector<std::string> names;
    const auto add = [&names](const std::string& name) {
        if (!trips::IsDailyPeriod(name) && std::ranges::count(names, name) == 0)
            names.push_back(name);
    };
    for (const std::string& period : scope.periods) add(period);
    for (const TripResults::Volume& volume : scope.volumes) add(volume.period);
    return names;
}

std::vector<TdmTG::Entry> EntriesOf(const std::vector<SqlRow>& rows,
                                    std::vector<TdmTG::Entry> entries = {}) {
    for (const SqlRow& row : rows) entries.push_back({static_cast<int>(row.Int(0)), row.Text(1)});
    return entries;
}

} // namespace

void TdmTG::Import(const TripResults& results, const std::string& TGFile) {
    db.Atomically([&] {
        DelTGImports();
        for (const TripResults::Alternative& alternative : results.alternatives)
            InsAlt(alternative, TGFile);
    });
}

void TdmTG::DelTGImports() {
    db.Run(DeletionsFrom(kImportTables, "TIA_ID = :TIA_ID AND DevID = :DevID"), DevID);
}

void TdmTG::InsAlt(const TripResults::Alternative& alternative, const std::string& TGFile) {
    const int AltID = db.Insert(qryInsAlt, alternative.name,
                                DateToDisplayText(false, alternative.date), DevID, TGFile);
    TimeFrameIds timeFrames;
    int lastTimeFrame = 0;
    for (const std::string& name : TimeFramesOf(alternative))
        lastTimeFrame = timeFrames[name] = db.Insert(qryInsAltTF, AltID, name, DevID);

    std::vector<int> phases;
    for (const Scope& phase : alternative.phases) {
        const int PhsID = phases.emplace_back(InsPhs(AltID, phase, qryInsPhsTF, lastTimeFrame));
        for (const TripResults::LandUse& use : phase.landUses)
            db.Run(qryInsLU, AltID, PhsID, use.ite, use.name, use.size, use.units, use.id, DevID);
    }
    for (std::size_t last = 1; const Scope& through : alternative.throughPhases) {
        const int UpID = InsPhs(AltID, through, qryInsUpTF, lastTimeFrame);
        lastPhaseOf[UpID] = phases.at(last++);
        for (const TripResults::LandUse& use : through.landUses)
            db.Run(qryInsUpLU, AltID, UpID, use.ite, use.name, use.size, use.units, DevID);
    }
    // the tables want some phase
    InsVolumes(AltID, db.Number(qryFirstPhase, DevID), alternative, timeFrames);
    for (const TripResults::PeriodTrips& period : alternative.landUseTrips)
        for (const auto& [id, count] : period.landUses)
            db.Run(qryInsLUVolume, AltID, period.period, count.enter, count.exit, count.total, id,
                   DevID);
}

int TdmTG::InsPhs(int AltID, const Scope& phase, const char* insertTimeFrame, int& lastTimeFrame) {
    const int PhsID = db.Insert(qryInsPhs, AltID, phase.name, DateValue(phase.date), DevID);
    TimeFrameIds timeFrames;
    for (const std::string& name : TimeFramesOf(phase))
        db.Run(insertTimeFrame, timeFrames[name] = ++lastTimeFrame, AltID, PhsID, name, DevID);
    InsVolumes(AltID, PhsID, phase, timeFrames);
    return PhsID;
}

void TdmTG::InsVolumes(int AltID, int PhsID, const Scope& scope, const TimeFrameIds& timeFrames) {
    for (const TripResults::Volume& volume : scope.volumes) {
        if (!timeFrames.contains(volume.period)) continue;
        for (const TotalLine& line : kTotalLines) {
            const trips::TripCount& count = volume.totals.*line.trips;
            db.Run("INSERT INTO " + line.table +
                       " (AlternativeID, PhaseID, TimeFrameID, Entering, Exiting, Total, DevID, "
                       "TIA_ID) " +
                       "VALUES (:Alt, :Phs, :TF, :Enter, :Exit, :Total, :DevID, :TIA_ID)",
                   AltID, PhsID, timeFrames.at(volume.period), count.enter, count.exit, count.total,
                   DevID);
        }
    }
}

// ---- a choice and its figures ----

std::vector<TdmTG::Entry> TdmTG::Alternatives() {
    return EntriesOf(db.Rows(qryAlternatives, DevID));
}

std::vector<TdmTG::Entry> TdmTG::Phases(int AltID) {
    return AltID == 0 ? std::vector<Entry>()
                      : EntriesOf(db.Rows(qryPhases, AltID), {{0, "All Phases"}});
}

std::vector<TdmTG::Entry> TdmTG::TimeFrames(int AltID, int PhsID) {
    if (PhsID == 0) return EntriesOf(db.Rows(qryAltTF, AltID));
    return EntriesOf(db.Rows(IsPhase(PhsID) ? qryPhsTF : qryUpTF, PhsID));
}

std::vector<SqlRow> TdmTG::DoFillLandUseGrid(const Choice& choice) {
    const bool single = IsPhase(choice.PhsID);
    int last = std::numeric_limits<int>::max();
    if (choice.PhsID != 0) last = single ? choice.PhsID : lastPhaseOf.at(choice.PhsID);
    return db.Rows(qryFillLUGrid, DevID, choice.timeFrame, choice.AltID, single ? choice.PhsID : 0,
                   last);
}

std::vector<SqlRow> TdmTG::DoFillTotalGrid(const Choice& choice) {
    db.Run(qryClearTotalGrid);
    const SqlValue timeFrame =
        db.First(qryFindTimeFrame, choice.AltID, choice.PhsID, choice.timeFrame);
    for (const TotalLine& line : kTotalLines)
        db.Run("INSERT INTO TotalGrid (LineName, Entering, Exiting, Total, DevID, TIA_ID) "
               "SELECT DISTINCT :Line, Entering, Exiting, Total, DevID, TIA_ID FROM " +
                   line.table + " WHERE AlternativeID = :Alt AND TimeFrameID = :TF",
               line.label, choice.AltID, timeFrame);
    return db.Rows(qryTotalGrid, DevID);
}

// Trips that stay within the development never reach its driveways.
TripGeneration TdmTG::DoGetTotals() {
    trips::TripCount passBy, added;
    for (const SqlRow& row : db.Rows(qryTotalGrid, DevID)) {
        const trips::TripCount count{.total = IntOf(row, "Total"),
                                     .enter = IntOf(row, "Entering"),
                                     .exit = IntOf(row, "Exiting")};
        if (row.Text("LineName") == kPassByLine) passBy = count;
        if (row.Text("LineName") == kAddedLine) added = count;
    }
    return {AddChk(added.enter, passBy.enter),
            AddChk(added.exit, passBy.exit),
            AddChk(added.total, passBy.total),
            passBy.enter,
            passBy.exit,
            passBy.total,
            added.enter,
            added.exit,
            added.total};
}

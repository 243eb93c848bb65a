#include "Arithmetic.h"
#include "data.h"
#include "TripFormulas.h"

namespace harbek {
namespace {

constexpr double kBeyondWalking = 0.1; // the proximity factor behind the last band
constexpr double kLeastOccupancy = 0.01;
constexpr Id kAmPeakTime = 1, kPmPeakTime = 4; // luICTime

bool DoAreDiff(double a, double b) {
    return std::abs(a - b) > 0.001;
}

} // namespace

// ---- the calculation ----

std::vector<ICGroupRow> TdmData::DoCalcICTrip(const Scope& scope, TimeSlot time) {
    return CaptureAmong(LandUsesOf(scope, time), scope.alt, time);
}

std::vector<ICGroupRow> TdmData::CaptureAmong(const std::vector<LandUseResult>& landUses, Id alt,
                                              TimeSlot time) {
    CaptureGroups groups;
    for (const LandUseResult& landUse : landUses) groups[landUse.group].trips += landUse.trips;
    for (Id group = 1; group <= kLastGroup; ++group)
        groups[group].occupancy = DoGetOccupancy(group, alt);
    const Id source = FProject.IcID, icTime = DoGetInternalCaptureTimeID(time);
    BalanceInternalCapture(groups, [&](GroupPair pair) {
        return CaptureLink{DoGetICRates(source, icTime, pair), DoGetProxFactor(source, pair, alt)};
    });

    NamedList names = DoGetICGroupList();
    names.push_back({0, "All Other Land Uses"});
    std::vector<ICGroupRow> rows;
    ICGroupRow totals{"Totals"};
    for (const auto& [id, name] : names) {
        const CaptureGroup group = id <= kLastGroup ? groups[id] : CaptureGroup{};
        rows.push_back({name, group.intEnter, group.trips.enter, group.intExit, group.trips.exit});
        for (const auto field : {&ICGroupRow::IntEnter, &ICGroupRow::TotEnter, &ICGroupRow::IntExit,
                                 &ICGroupRow::TotExit})
            totals.*field = AddChk(totals.*field, rows.back().*field);
    }
    rows.push_back(totals);
    return rows;
}

// ---- rates ----

CaptureRates TdmData::DoGetICRates(Id source, Id icTime, GroupPair pair) {
    const Rows rows =
        Query("SELECT ICEnter, ICExit FROM HarbekData_InternalCapture "
              "WHERE SourceID = ? AND SrcICGroupID = ? AND DestICGroupID = ? AND ICTimeID = ?",
              source, pair.src, pair.dest, icTime);
    return rows.empty() ? CaptureRates{} : CaptureRates{rows.front().Real(0), rows.front().Real(1)};
}

void TdmData::DoInsertCustomICRate(GroupPair pair, Id icTime, CaptureRates rates) {
    Change("INSERT INTO HarbekData_InternalCapture (SourceID, SrcICGroupID, DestICGroupID, "
           "ICTimeID, ICEnter, ICExit) "
           "VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET ICEnter = excluded.ICEnter, ICExit "
           "= excluded.ICExit",
           kCustomSource, pair.src, pair.dest, icTime, RoundTo(rates.enter, 2),
           RoundTo(rates.exit, 2));
}

void TdmData::DeleteCustomICRates() {
    Change("DELETE FROM HarbekData_InternalCapture WHERE SourceID = ?", kCustomSource);
}

void TdmData::CopyStandardCaptureRates(double share) {
    Transacted([&] {
        DeleteCustomICRates();
        for (const SqlRow& row :
             Query("SELECT * FROM HarbekData_InternalCapture WHERE SourceID = ? ORDER BY ICID",
                   kNchrpSource))
            DoInsertCustomICRate({row.Int("SrcICGroupID"), row.Int("DestICGroupID")},
                                 row.Int("ICTimeID"),
                                 {row.Real("ICEnter") * share, row.Real("ICExit") * share});
    });
}

void TdmData::PutBackCaptureRates() {
    DeleteCustomICRates();
    for (const SqlRow& row : firstCaptureRates)
        DoInsertCustomICRate({row.Int("SrcICGroupID"), row.Int("DestICGroupID")},
                             row.Int("ICTimeID"), {row.Real("ICEnter"), row.Real("ICExit")});
}

void TdmData::DoResetInternalCaptureCustomRates() {
    CopyStandardCaptureRates(1);
}

void TdmData::DoClearInternalCaptureCustomRates() {
    CopyStandardCaptureRates(0);
}

bool TdmData::LacksCaptureRates(Id source) {
    return source != kCustomSource &&
           !Int("SELECT 1 FROM HarbekData_InternalCapture WHERE SourceID = ?", source);
}

std::string TdmData::CaptureSourceLabel(Id source) {
    return DoGetICSourceNameFromID(source) + (LacksCaptureRates(source) ? " (no data)" : "");
}

NamedList TdmData::CaptureSources() {
    NamedList sources = DoGetICSourceList();
    for (Named& source : sources) source.name = CaptureSourceLabel(source.id);
    return sources;
}

NamedList TdmData::CaptureTimesOf(Id source) {
    NamedList times = DoGetICTimeList();
    if (source == kNchrpSource)
        std::erase_if(times,
                      [](const Named& t) { return t.id != kAmPeakTime && t.id != kPmPeakTime; });
    return times;
}

Rows TdmData::CaptureMatrix(Id source, Id icTime, CaptureSide side) {
    const NamedList groups = DoGetICGroupList();
    const bool lacking = LacksCaptureRates(source);
    const auto columns = std::make_shared<std::vector<std::string>>(1, "ICGroupID");
    for (std::size_t column = 0; column <= groups.size(); ++column)
        columns->push_back("Col" + std::to_string(column));
    Rows rows;
    for (const Named& own : groups) {
        std::vector<SqlValue> cells{own.id, own.name};
        for (const Named& other : groups) {
            const double share = side == CaptureSide::Exiting
                                     ? DoGetICRates(source, icTime, {own.id, other.id}).exit
                                     : DoGetICRates(source, icTime, {other.id, own.id}).enter;
            cells.push_back(lacking ? SqlValue() : SqlValue(share));
        }
        rows.emplace_back(columns, cells);
    }
    return rows;
}

// ---- distances ----

double TdmData::DoGetProxFactor(Id source, GroupPair pair, Id alt) {
    const SqlValue given = Value("SELECT Distance FROM Distance WHERE AlternativeID = ? AND "
                                 "SrcICGroupID = ? AND DestICGroupID = ?",
                                 alt, pair.src, pair.dest);
    if (given == SqlValue()) return 1;
    if (!Int("SELECT 1 FROM Proximity WHERE SourceID = ?", source)) source = kNchrpSource;
    const Rows bands = Query("SELECT Factor1, Factor2 FROM Proximity WHERE SourceID = ? AND "
                             "SrcICGroupID = ? AND DestICGroupID = ? "
                             "AND LessRange >= ? ORDER BY LessRange",
                             source, pair.src, pair.dest, given);
    return bands.empty() ? kBeyondWalking
                         : bands.front().Real(0) - bands.front().Real(1) * SqlRow::ToReal(given);
}

Rows TdmData::qryProx(Id alt) {
    return Query(R"(SELECT SrcGroup || ' to ' || DestGroup AS Name, min(ProximityID) AS ID,
            IFNULL((SELECT Distance FROM Distance d WHERE d.AlternativeID = ?1 AND d.SrcICGroupID = p.SrcICGroupID
                    AND d.DestICGroupID = p.DestICGroupID), 0.0) AS Distance,
            ufn_CalcProximityFactor(?2, SrcICGroupID, DestICGroupID, ?1) AS Factor,
            SrcICGroupID AS SrcID, DestICGroupID AS DestID, SourceID
        FROM vw_Proximity p GROUP BY SrcICGroupID, DestICGroupID ORDER BY Name)",
                 alt, FProject.IcID);
}

void TdmData::DoInsertDistanceRecord(Id alt, GroupPair pair, double distance) {
    Change("INSERT INTO Distance (AlternativeID, SrcICGroupID, DestICGroupID, Distance) VALUES (?, "
           "?, ?, ?)",
           alt, pair.src, pair.dest, distance);
}

void TdmData::DoICConfigHandleProximityAfterPost(Id alt, GroupPair pair, double distance) {
    Transacted([&] {
        Change("DELETE FROM Distance WHERE AlternativeID = ? AND SrcICGroupID = ? AND "
               "DestICGroupID = ?",
               alt, pair.src, pair.dest);
        if (DoAreDiff(distance, 0)) DoInsertDistanceRecord(alt, pair, RoundTo(distance, 0));
    });
}

// ---- occupancies ----

double TdmData::DoGetOccupancy(Id group, Id alt) {
    const SqlValue given = Value(
        "SELECT Occupancy FROM Occupancy WHERE AlternativeID = ? AND ICGroupID = ?", alt, group);
    return given == SqlValue() ? 1 : SqlRow::ToReal(given);
}

Rows TdmData::qryOcc(Id alt) {
    return Query("SELECT ICGroupName || ' Connected Trips' AS Name, "
                 "ufn_GetVehicleOccupancy(ICGroupID, ?) AS Occupancy, ICGroupID "
                 "FROM luICGroup ORDER BY Name",
                 alt);
}

void TdmData::DoInsertOccupancyRecord(Id alt, Id group, double occupancy) {
    if (!DoAreDiff(occupancy, 0)) return;
    if (occupancy < kLeastOccupancy)
        throw RangeError("The vehicle occupancy must be at least 0.01.");
    Change("INSERT INTO Occupancy (AlternativeID, ICGroupID, Occupancy) VALUES (?, ?, ?)", alt,
           group, RoundTo(occupancy, 2));
}

void TdmData::DoICConfigHandleOccupancyAfterPost(Id alt, Id group, double occupancy) {
    Attempt("", [&] {
        Change("DELETE FROM Occupancy WHERE AlternativeID = ? AND ICGroupID = ?", alt, group);
        DoInsertOccupancyRecord(alt, group, occupancy);
    });
}

} // namespace harbek

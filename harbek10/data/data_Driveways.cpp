#include "data.h"

namespace harbek {

Id TdmData::DoAddDriveway(Id alt, Id phase, Name name, Name description) {
    return Change("INSERT INTO Driveway (AlternativeID, PhaseID, DrivewayName, Description) VALUES "
                  "(?, ?, ?, NULLIF(?, ''))",
                  alt, phase, name, description);
}

void TdmData::DoEditDriveway(Id id, Id alt, Id phase, Name name, Name description) {
    Change("UPDATE Driveway SET AlternativeID = ?, PhaseID = ?, DrivewayName = ?, Description = ? "
           "WHERE DrivewayID = ?",
           alt, phase, name, description, id);
}

void TdmData::DoDeleteDriveway(Id id) {
    Transacted([&] {
        Change("DELETE FROM DrivewayPct WHERE DrivewayID = ?", id);
        Change("DELETE FROM Driveway WHERE DrivewayID = ?", id);
    });
}

std::string TdmData::DoGetUniqueDrivewayName(Id alt) {
    return FreeName("Driveway ", DoNumberDrivewaysInAlternative(alt),
                    [&](Name name) { return DoCheckDrivewayName(alt, name); });
}

Id TdmData::DoInsertDrivewayPctRecord(Id alt, Id phase, Id driveway, TimeSlot time, int pctIn,
                                      int pctOut) {
    return Change("INSERT INTO DrivewayPct (AlternativeID, PhaseID, DrivewayID, DOWID, PeriodID, "
                  "PctIn, PctOut) "
                  "VALUES (?, ?, ?, ?, ?, ?, ?)",
                  alt, phase, driveway, time.dow, OrNull(time.period), pctIn, pctOut);
}

void TdmData::AddMissingDrivewayShares(Id alt, Id phase, TimeSlot time, int all) {
    const Rows driveways = DoGetDrivewayList(alt, phase);
    for (std::size_t place = 0; const SqlRow& driveway : driveways) {
        const Id id = driveway.Int("DrivewayID");
        const int percent = EqualShare(all, place++, driveways.size());
        if (!Int("SELECT 1 FROM DrivewayPct WHERE DrivewayID = ? AND PhaseID = ? AND DOWID = ? AND "
                 "PeriodID IS ?",
                 id, phase, time.dow, OrNull(time.period)))
            DoInsertDrivewayPctRecord(alt, phase, id, time, percent, percent);
    }
}

int TdmData::EqualShare(int all, std::size_t place, std::size_t count) {
    const auto upTo = [=](std::size_t end) {
        return all * static_cast<int>(end) / static_cast<int>(count);
    };
    return upTo(place + 1) - upTo(place);
}

void TdmData::SetDrivewayShare(Id drivewayPct, int pctIn, int pctOut) {
    Change("UPDATE DrivewayPct SET PctIn = ?, PctOut = ? WHERE DrivewayPctID = ?", pctIn, pctOut,
           drivewayPct);
}

// The trips of the driveways up to each are rounded down, so that they all add up to the whole.
Rows TdmData::qryDriveways(Id alt, Id phase, TimeSlot time, const TripCount& added) {
    Rows shares = Query(
        "SELECT d.DrivewayName, d.Description, p.PctIn, p.PctOut, "
        "SUM(PctIn) OVER upTo * ?1 / 100 - (SUM(PctIn) OVER upTo - PctIn) * ?1 / 100 AS Enter, "
        "SUM(PctOut) OVER upTo * ?2 / 100 - (SUM(PctOut) OVER upTo - PctOut) * ?2 / 100 AS Exit, "
        "d.DrivewayID, p.DrivewayPctID FROM Driveway d LEFT JOIN DrivewayPct p "
        "ON p.DrivewayID = d.DrivewayID AND p.PhaseID = ?4 AND p.DOWID = ?5 AND p.PeriodID IS ?6 "
        "WHERE d.AlternativeID = ?3 AND ?5 > 0 "
        "WINDOW upTo AS (ORDER BY d.DrivewayID) ORDER BY d.DrivewayID",
        added.enter, added.exit, alt, phase, time.dow, OrNull(time.period));
    const Rows serving = DoGetDrivewayList(alt, phase);
    std::erase_if(shares, [&](const SqlRow& share) { // of when the driveway was to come earlier
        return std::ranges::none_of(serving, [&](const SqlRow& driveway) {
            return driveway.Int("DrivewayID") == share.Int("DrivewayID");
        });
    });
    return shares;
}

std::string TdmData::DistributedShare(const Rows& driveways) {
    Id in = 0, out = 0;
    for (const SqlRow& driveway : driveways) {
        in += driveway.Int("PctIn");
        out += driveway.Int("PctOut");
    }
    return driveways.empty() || (in == 100 && out == 100)
               ? ""
               : "The driveways take " + std::to_string(in) + " % of the entering and " +
                     std::to_string(out) + " % of the exiting trips.";
}

// ---- notes ----

void TdmData::DoInsertNote(NotePlace place, Name text, Name author, TDateTime date, Name recType) {
    Change("INSERT INTO Note (ProjectID, AlternativeID, PhaseID, LandUseID, NoteText, Author, "
           "ModifiedDate, RecType) "
           "VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
           FProject.ProjectID, OrNull(place.alt), OrNull(place.phs), OrNull(place.landUse), text,
           author, IsoDate(date), recType);
}

void TdmData::DoUpdateNote(Id note, NotePlace place, Name text, Name author, TDateTime date,
                           Name recType) {
    Change("UPDATE Note SET AlternativeID = ?, PhaseID = ?, LandUseID = ?, NoteText = ?, Author = "
           "?, ModifiedDate = ?, RecType = ? "
           "WHERE NoteID = ?",
           OrNull(place.alt), OrNull(place.phs), OrNull(place.landUse), text, author, IsoDate(date),
           recType, note);
}

void TdmData::DoDeleteNote(Id landUse) {
    Change("DELETE FROM Note WHERE LandUseID = ?", landUse);
}

void TdmData::DeleteOneNote(Id note) {
    Change("DELETE FROM Note WHERE NoteID = ?", note);
}

Rows TdmData::qryNote(NotePlace within) {
    return Query("SELECT * FROM vw_Note WHERE ? IN (0, AlternativeID) AND ? IN (0, PhaseID) AND ? "
                 "IN (0, LandUseID) ORDER BY NoteID",
                 within.alt, within.phs, within.landUse);
}

} // namespace harbek

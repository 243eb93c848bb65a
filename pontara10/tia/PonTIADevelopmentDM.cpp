#include "PonTIADevelopmentDM.h"
#include "TIAStatements.h"
#include <cmath>
#include <cstdio>

std::string DeletionsFrom(std::span<const std::string_view> tables, std::string_view condition) {
    std::string batch;
    for (const std::string_view table : tables)
        batch += "DELETE FROM " + std::string(table) + " WHERE " + std::string(condition) + ";";
    return batch;
}

SqlValue DateValue(TDateTime date) {
    return date == 0 ? SqlValue() : SqlValue(FormatDateTime("yyyy-mm-dd hh:nn:ss", date));
}

TDateTime DateOf(const SqlValue& stored) {
    DateFields at;
    const int read = std::sscanf(SqlRow::ToText(stored).c_str(), "%4d-%2d-%2d %2d:%2d:%2d",
                                 &at.year, &at.month, &at.day, &at.hour, &at.minute, &at.second);
    try {
        return read >= 3 ? EncodeDateTime(at) : 0;
    } catch (const RangeError&) { return 0; }
}

static TDevelopment DevelopmentOf(const SqlRow& row) {
    return {.ID = IntOf(row, "DevID"),
            .TIA_ID = IntOf(row, "TIA_ID"),
            .Name = row.Text("Name"),
            .Desc = row.Text("Desc"),
            .Owner = row.Text("Owner"),
            .Designer = row.Text("Designer"),
            .Engineer = row.Text("Engineer"),
            .Builder = row.Text("Builder"),
            .Analyst = row.Text("Analyst"),
            .ADate = DateOf(row["ADate"]),
            .ODate = DateOf(row["ODate"]),
            .P1 = {IntOf(row, "P1_X"), IntOf(row, "P1_Y"), 0},
            .P2 = {IntOf(row, "P2_X"), IntOf(row, "P2_Y"), 0},
            .Include = row.Int("Include") != 0,
            .RouteTime = row.Int("RouteTime") != 0,
            .TGFileName = row.Text("TGFileName"),
            .PassBy = row.Int("TIAData_PassBy") != 0};
}

TDevelopment TdmTIADevelopment::GetDev(int ID) {
    const std::vector<SqlRow> rows = db.Rows(qryGetDev, ID);
    TDevelopment development = rows.empty() ? TDevelopment() : DevelopmentOf(rows.front());
    development.ID = ID;
    return development;
}

std::vector<TDevelopment> TdmTIADevelopment::Developments() {
    std::vector<TDevelopment> developments;
    for (const SqlRow& row : db.Rows(qrySelectDevelopments))
        developments.push_back(DevelopmentOf(row));
    return developments;
}

int TdmTIADevelopment::DevelopmentRecordCount() {
    return db.Number(qryGetDevelopmentRowCount);
}

int TdmTIADevelopment::SaveDev(const TDevelopment& aDev) {
    return db.Insert({qrySaveDev, "TdmTIADevelopment.DoDevelopmentInsert"}, aDev.Name, aDev.Desc,
                     aDev.Owner, aDev.Designer, aDev.Engineer, aDev.Builder, aDev.Analyst,
                     DateValue(std::trunc(aDev.ODate)), DateValue(std::trunc(aDev.ADate)),
                     aDev.P1.x, aDev.P1.y, aDev.P2.x, aDev.P2.y, aDev.Include, aDev.RouteTime,
                     aDev.TGFileName, aDev.PassBy);
}

void TdmTIADevelopment::DoDevelopmentInsert(const TDevelopment& aDev) {
    TDevelopment fresh = aDev;
    fresh.Include = true;
    fresh.RouteTime = fresh.PassBy = false;
    fresh.TGFileName.clear();
    DoDevelopmentsLoadFromDB(SaveDev(fresh));
}

void TdmTIADevelopment::DoDevelopmentUpdate(const TDevelopment& aDev) {
    db.Run(qryUpdateDevelopment, aDev.Name, aDev.Desc, aDev.Owner, aDev.Designer, aDev.Engineer,
           aDev.Builder, aDev.Analyst, DateValue(aDev.ODate), DateValue(aDev.ADate), aDev.P1.x,
           aDev.P1.y, aDev.P2.x, aDev.P2.y, aDev.ID);
}

void TdmTIADevelopment::DoDevelopmentDelete(const TDevelopment& aDev) {
    static const std::string qryDeleteDevelopment =
        DeletionsFrom(kDevelopmentTables, "DevID = :DevID");
    db.Run({qryDeleteDevelopment, "DoDevelopmentDelete"}, aDev.ID);
    DoDevelopmentsLoadFromDB(-1);
}

void TdmTIADevelopment::DoDevelopmentsLoadFromDB(int aDefaultDevID) {
    const std::vector<SqlRow> rows = db.Rows(qryGetDev, aDefaultDevID);
    FCurrentDevelopment = rows.empty() ? TDevelopment() : DevelopmentOf(rows.front());
}

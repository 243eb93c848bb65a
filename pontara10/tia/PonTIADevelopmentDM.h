#pragma once
#include "Dates.h"
#include "PonPoints.h"
#include "TIADatabase.h"

// A planned development. Its texts are UTF-8; a date of 0 is none.
struct TDevelopment {
    int ID = 0, TIA_ID = 0;
    std::string Name, Desc, Owner, Designer, Engineer, Builder, Analyst;
    TDateTime ADate = 0, ODate = 0; // of the analysis, of the opening
    PointInfo P1{}, P2{};
    bool Include = false;   // its trips count in the network
    bool RouteTime = false; // quickest routes, else shortest
    std::string TGFileName; // the project of the trip-generation program that was imported last
    bool PassBy = false;
};

// The developments of the current TIA.
class TdmTIADevelopment {
public:
    explicit TdmTIADevelopment(TIADatabase& database) : db(database) {}

    TDevelopment GetDev(int ID); // empty but for its id where there is none
    std::vector<TDevelopment> Developments();
    int DevelopmentRecordCount();

    int SaveDev(const TDevelopment& aDev); // a new one, with dates but no times of day; its id
    // a new, included one, which becomes the current one
    void DoDevelopmentInsert(const TDevelopment& aDev);
    void DoDevelopmentUpdate(const TDevelopment& aDev); // texts, dates and points
    // with all that belongs to it; leaves no current one
    void DoDevelopmentDelete(const TDevelopment& aDev);
    void DoDevelopmentsLoadFromDB(int aDefaultDevID);

    TDevelopment FCurrentDevelopment;

private:
    TIADatabase& db;
};

// Deletes from each table, in their order, the rows that meet the condition.
std::string DeletionsFrom(std::span<const std::string_view> tables, std::string_view condition);

SqlValue DateValue(TDateTime date); // as the tables hold it: "yyyy-mm-dd hh:nn:ss", null for none
TDateTime DateOf(const SqlValue& stored);

#pragma once
#include "PonTIADM.h"
#include "TripResults.h"

// What one development has imported from a project of the trip-generation program, and the figures
// of a choice in it.
class TdmTG {
public:
    struct Entry {
        int id;
        std::string name;
    };
    struct Choice {
        int AltID = 0;
        int PhsID = 0; // a phase, the alternative through a phase, or 0 for all phases
        std::string timeFrame;
    };

    TdmTG(TIADatabase& database, int development) : db(database), DevID(development) {}

    // in place of the former one, or not at all
    void Import(const trips::TripResults& results, const std::string& TGFile);

    std::vector<Entry> Alternatives();
    std::vector<Entry> Phases(int AltID); // "All Phases", each phase, then through each phase
    std::vector<Entry> TimeFrames(int AltID, int PhsID);
    bool IsPhase(int PhsID) const { return PhsID > 0 && !lastPhaseOf.contains(PhsID); }

    std::vector<SqlRow> DoFillLandUseGrid(const Choice& choice); // the rows of LUGrid
    std::vector<SqlRow> DoFillTotalGrid(const Choice& choice);   // the rows of TotalGrid
    TripGeneration DoGetTotals(); // of the choice that filled it last

private:
    using Scope = trips::TripResults::Scope;
    using TimeFrameIds = std::map<std::string, int>;

    void DelTGImports();
    void InsAlt(const trips::TripResults::Alternative& alternative, const std::string& TGFile);
    int InsPhs(int AltID, const Scope& phase, const char* insertTimeFrame, int& lastTimeFrame);
    void InsVolumes(int AltID, int PhsID, const Scope& scope, const TimeFrameIds& timeFrames);

    TIADatabase& db;
    const int DevID;
    std::map<int, int> lastPhaseOf; // by the id of each entry through a phase
};

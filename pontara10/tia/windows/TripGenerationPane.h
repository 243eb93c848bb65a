#pragma once
#include "FloatEdit.h"
#include "TIAPane.h"

// How many trips the development makes: typed, or taken from a project of the trip-generation
// program.
class TripGenerationPane : public TIAPane {
public:
    TripGenerationPane(QWidget* over, TIAWorkspace& workspace);

    void btnImportTGClick();

    TFloatEdit *edtTripsIn, *edtTripsOut, *edtTotalTrips, *edtPbIn, *edtPbOut, *edtTotalPb,
        *edtAdjIn, *edtAdjOut, *edtTotAdj;
    QPushButton* btnImportTG;

private:
    void Load() override;
    bool Store() override;
    void CalcTrips();
    std::string GetTGfilename() const;
    void ShowTrips(const TripGeneration& value);

    TripGeneration trips; // as the cells show them
};

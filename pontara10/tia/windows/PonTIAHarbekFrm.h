#pragma once
#include "FileStamp.h"
#include "PonTIAHarbekDM.h"
#include "SqlGrid.h"
#include "SuiteDialog.h"
#include <filesystem>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>

// Shows the trips of a project of the trip-generation program by alternative, phase and time frame,
// for one development to take them over. Call DoLoadProject before showing it.
class TfrmHarbek : public SuiteDialog {
public:
    TfrmHarbek(QWidget* owner, TdmTIA& tables, int development, std::filesystem::path file);

    void DoLoadProject(); // throws for a file that can't be opened or is no XML; the window then
                          // stays as it was
    const TripGeneration& Totals() const { return totals; } // once it has been accepted
    void accept() override; // trips that have been saved meanwhile are shown first

    QComboBox *cbAlternative, *cbPhase, *cbTimeFrame;
    SqlGrid *dbgLandUse, *dbgTotals;
    QPushButton *btnReload, *btnAccept;
    QLabel* sbHarbek;

    std::filesystem::path networkFolder; // from which the study tells the way to the project

private:
    QWidget* BuildChoices();
    QStringList Choice() const; // alternative, phase and time frame
    void BuildGrids();
    bool DoReadProjectFile();
    void DoFillAlternatives();
    void cbAlternativeSelect();
    void DoFillPhases();
    void DoFillTimeFrames();
    void FillGrids();
    void imgTGClick();
    void btnReloadClick();

    TdmTIA& dmTIA;
    TdmTG dmTG;
    const int DevID;
    const std::filesystem::path TGFilename;
    FileStamp readFile;
    TripGeneration totals;
    QWidget* pnlTop;
};

#include "TripGenerationPane.h"
#include "Arithmetic.h"
#include "PonNetworkSUnit.h"
#include "PonTIAHarbekFrm.h"
#include "Prompts.h"
#include "StoredPaths.h"
#include "TIAStatements.h"
#include <QGridLayout>
#include <QLabel>

namespace {

using Pane = TripGenerationPane;

// Row by row.
constexpr struct {
    TFloatEdit* Pane::*edit;
    int TripGeneration::*trips;
    bool typed = false;
} kCells[] = {{&Pane::edtTripsIn, &TripGeneration::TripsIn, true},
              {&Pane::edtTripsOut, &TripGeneration::TripsOut, true},
              {&Pane::edtTotalTrips, &TripGeneration::TripsTot},
              {&Pane::edtPbIn, &TripGeneration::PbIn, true},
              {&Pane::edtPbOut, &TripGeneration::PbOut},
              {&Pane::edtTotalPb, &TripGeneration::PbTot},
              {&Pane::edtAdjIn, &TripGeneration::TotIn},
              {&Pane::edtAdjOut, &TripGeneration::TotOut},
              {&Pane::edtTotAdj, &TripGeneration::TotTot}};

constexpr double kMostTrips = 99999999.9;

} // namespace

TripGenerationPane::TripGenerationPane(QWidget* over, TIAWorkspace& workspace)
    : TIAPane(over, workspace, "Trip Generation", {520, 250}) {
    auto* table = new QGridLayout;
    for (int column = 0; const char* title : {"Entering", "Exiting", "Total"})
        table->addWidget(new QLabel(title), 0, ++column, Qt::AlignRight);
    for (int row = 0; const char* title : {"Driveway Volume", "Pass-By Volume", "Adjusted Volume"})
        table->addWidget(new QLabel(title), ++row, 0);
    for (int place = 0; const auto& cell : kCells) {
        TFloatEdit* edit = this->*cell.edit =
                               new TFloatEdit(0, cell.typed ? 0 : -kMostTrips, kMostTrips);
        edit->setEnabled(cell.typed);
        if (!cell.typed) KeepLegibleWhenDisabled(*edit);
        table->addWidget(edit, 1 + place / 3, 1 + place % 3);
        subscriptions.push_back(edit->OnExit.Subscribe([this] { CalcTrips(); }));
        connect(edit, &QLineEdit::returnPressed, this, [this] { focusNextChild(); });
        ++place;
    }
    btnImportTG = Button("Import Harbek Volumes", "Import Volumes From Harbek 10 File",
                         [this] { btnImportTGClick(); });
    body->addLayout(table);
    body->addStretch();
    body->addWidget(btnImportTG, 0, Qt::AlignRight);
    setFocusProxy(edtTripsIn);
    isMovedByItsBody = true;
}

void TripGenerationPane::Load() {
    ShowTrips(work.dmTIA.GetManualTG(work.FCurDev.ID));
}

void TripGenerationPane::ShowTrips(const TripGeneration& value) {
    trips = value;
    for (const auto& cell : kCells) (this->*cell.edit)->SetValue(trips.*cell.trips);
}

// Imported pass-by trips need not leave as they enter; they stay so until something else is typed.
void TripGenerationPane::CalcTrips() {
    const int entering = Round(edtTripsIn->GetValue()), exiting = Round(edtTripsOut->GetValue()),
              passBy = Round(edtPbIn->GetValue());
    if (entering != trips.TripsIn || exiting != trips.TripsOut || passBy != trips.PbIn)
        ShowTrips(TripGeneration::Of(entering, exiting, passBy));
}

bool TripGenerationPane::Store() {
    CalcTrips();
    work.dmTIA.InsManualTG(work.FCurDev.ID, trips);
    work.dmTIA.CalcPassByVolume(work.FCurDev.ID);
    work.dmTIA.DoCalcTIAVols();
    return true;
}

std::string TripGenerationPane::GetTGfilename() const {
    return SqlRow::ToText(work.dmTIA.First(
        {qryGetTGFileName, "TfrmTIA.btnImportTGClick.GetTGfilename"}, work.FCurDev.ID));
}

void TripGenerationPane::btnImportTGClick() {
    CalcTrips();
    work.FCurDev.TGFileName = GetTGfilename();
    const std::filesystem::path folder = work.FNet.NetworkFileName.parent_path(),
                                former = ResolveStoredPath(work.FCurDev.TGFileName, folder);
    FilePrompt OpenDialogTG{.caption = "Open",
                            .folder = former.parent_path(),
                            .name = former.filename(),
                            .filters = {{"Harbek Files", {"*.hbf"}}, {"All Files", {"*"}}},
                            .defaultExtension = "hbf"};
    const auto chosen = Prompts().OpenFiles(OpenDialogTG);
    if (chosen.empty()) return;
    TfrmHarbek import(window(), work.dmTIA, work.FCurDev.ID, chosen.front());
    import.networkFolder = folder;
    import.DoLoadProject();
    if (import.exec() == QDialog::Accepted) ShowTrips(import.Totals());
}

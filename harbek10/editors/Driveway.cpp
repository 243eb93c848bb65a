#include "Driveway.h"
#include "AddDrive.h"
#include "DriveEdit.h"
#include "WaitCursor.h"
#include <QtWidgets>

namespace harbek {

TfrmDriveway::TfrmDriveway(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmDriveway", "Driveway Volume Distribution") {
    btnAdd = Button("Add", "Add a driveway to this alternative.", [this] { EditDriveway(0); });
    btnEdit = Button("Edit", "Edit the selected driveway.",
                     [this] { EditDriveway(dbgDriveway->Current().value().Int("DrivewayID")); });
    btnDelete = Button("Delete", "Delete the selected driveway.", [this] { Delete(); });
    btnPercent = Button("Edit Percentages", "Share the trips among the driveways.",
                        [this] { EditPercentages(); });
    auto* choices = new QGridLayout;
    for (int column = 0;
         const auto& [label, list] : {std::pair<const char*, QWidget*>{"Alternative", cbAlt},
                                      {"Phase", cbPhase},
                                      {"Time Period", cbTime}}) {
        choices->addWidget(new QLabel(label), 0, column);
        choices->addWidget(list, 1, column);
        choices->setColumnStretch(column++, list == cbTime ? 2 : 1);
    }
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(choices);
    rows->addWidget(dbgDriveway);
    rows->addWidget(lblShare);
    rows->addLayout(
        InRow({btnAdd, btnEdit, btnDelete, btnPercent, nullptr, OkCancelButtons("OK", "")}));
    lblShare->setStyleSheet("color:#c00000");
    setMinimumSize(560, 360);
    resize(800, 380);

    dbgDriveway->SetColumns({Words("DrivewayName", "Driveway Name", 8),
                             Words("Description", "Description", 12), Figure("PctIn", "% Enter", 5),
                             Figure("PctOut", "% Exit", 5), Figure("Enter", "Trips In", 5),
                             Figure("Exit", "Trips Out", 5)});
    On(cbAlt, &QComboBox::activated,
       [this] { ShowAlternative(dmData.DoGetFirstPhaseInAlt(cbAlt->Chosen())); });
    On(cbPhase, &QComboBox::activated, [this] { ShowGrid(); });
    On(cbTime, &QComboBox::activated, [this] { ShowGrid(); });
    cbAlt->Fill(NamesOf(dmData.DoCreateAlternativeList(dmData.FProject.ProjectID)),
                dmData.FProject.CurrentAlt);
    CreateMissingShares();
    ShowAlternative(dmData.FProject.CurrentPhase);
}

void TfrmDriveway::ShowAlternative(Id phase) {
    cbPhase->Fill(NamesOf(dmData.DoCreatePhaseList(cbAlt->Chosen())), phase);
    cbTime->Fill(dmData.DoSetupTimePeriodListAlt(cbAlt->Chosen()));
    ShowGrid();
}

void TfrmDriveway::CreateMissingShares() {
    dmData.Transacted([this] {
        for (const Named& alternative :
             NamesOf(dmData.DoCreateAlternativeList(dmData.FProject.ProjectID)))
            for (const TimePeriod& time : dmData.DoSetupTimePeriodListAlt(alternative.id))
                for (const Named& phase : NamesOf(dmData.DoCreatePhaseList(alternative.id)))
                    dmData.AddMissingDrivewayShares(alternative.id, phase.id, time, 0);
    });
}

void TfrmDriveway::ShowGrid() {
    const WaitCursor waiting;
    const Id alt = cbAlt->Chosen(), phase = cbPhase->Chosen();
    const TripCount added =
        dmData.DoResultPhaseQuery({ResultLevel::ThroughPhase, alt, phase}, cbTime->Chosen())
            .PhaseTotDataSet.added;
    dbgDriveway->SetRows(dmData.qryDriveways(alt, phase, cbTime->Chosen(), added), "DrivewayID");
    lblShare->setText(Shown(TdmData::DistributedShare(dbgDriveway->Rows())));
    dbgDriveway->SetEmptyText(
        cbTime->count() == 0 ? "Driveways are listed once the alternative has a land use." : "");
    for (QPushButton* button : {btnEdit, btnDelete, btnPercent})
        button->setEnabled(!dbgDriveway->Rows().empty());
}

void TfrmDriveway::EditDriveway(Id driveway) {
    TfrmAddDrive dialog(this, dmData, cbAlt->Chosen(), cbPhase->Chosen(), driveway);
    if (!dialog.exec()) return;
    if (driveway == 0) cbPhase->Select(dialog.cbPhase->Chosen());
    CreateMissingShares();
    ShowGrid();
    dbgDriveway->Locate(dialog.DriveID);
}

void TfrmDriveway::Delete() {
    const SqlRow row = dbgDriveway->Current().value();
    if (Confirm("Deleting Driveway <" + row.Text("DrivewayName") + ">. Are you sure?"))
        dmData.DoDeleteDriveway(row.Int("DrivewayID"));
    ShowGrid();
}

void TfrmDriveway::EditPercentages() {
    TfrmDriveEdit(this, dmData, cbAlt->Chosen(), cbPhase->Chosen(), cbTime->Chosen()).exec();
    ShowGrid();
}

} // namespace harbek

#include "AddDrive.h"
#include <QtWidgets>

namespace harbek {

TfrmAddDrive::TfrmAddDrive(QWidget* owner, TdmData& module, Id alternative, Id phase, Id driveway)
    : TBaseForm(owner, module, "frmAddDrive", driveway != 0 ? "Edit Driveway" : "Add Driveway"),
      DriveID(driveway), curAlt(alternative) {
    for (const SqlRow& stored : dmData.DoGetDrivewayInfo(DriveID)) {
        OldName = stored.Text("DrivewayName");
        edDesc->setText(Shown(stored.Text("Description")));
        phase = stored.Int("PhaseID");
    }
    edName->setText(Shown(DriveID != 0 ? OldName : dmData.DoGetUniqueDrivewayName(curAlt)));
    cbPhase->Fill(NamesOf(dmData.DoCreatePhaseList(curAlt)), phase);
    auto* fields = new QFormLayout;
    fields->addRow("Name", edName);
    fields->addRow("Description", edDesc);
    fields->addRow("Creation Phase", cbPhase);
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(fields);
    rows->addStretch();
    rows->addWidget(OkCancelButtons("OK", "Cancel"));
    setMinimumWidth(440);
}

void TfrmAddDrive::accept() {
    const std::string name = edName->text().trimmed().toStdString(),
                      description = edDesc->text().trimmed().toStdString();
    if (name.empty()) return Inform("Driveway name is a required field.");
    if (name != OldName && dmData.DoCheckDrivewayName(curAlt, name))
        return Inform("This driveway name already exists. Please enter a unique name.");
    if (DriveID != 0)
        dmData.DoEditDriveway(DriveID, curAlt, cbPhase->Chosen(), name, description);
    else
        DriveID = dmData.DoAddDriveway(curAlt, cbPhase->Chosen(), name, description);
    TBaseForm::accept();
}

} // namespace harbek

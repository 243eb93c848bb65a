#include "OpenProject.h"
#include <QtWidgets>

namespace harbek {

TfrmOpenProject::TfrmOpenProject(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmOpenProject", "Project Setup"), rgITE(new QButtonGroup(this)) {
    auto* fields = new QFormLayout;
    fields->addRow("Project Name", edProject);
    fields->addRow("Analyst", edAnalyst);
    fields->addRow("Project Description", edDesc);
    fields->addRow("Open Date", dtpOpen);
    fields->addRow("Analysis Date", dtpAnalysis);

    auto* versions = new QGroupBox("ITE Data Version");
    auto* choices = new QVBoxLayout(versions);
    for (const Named& version : dmData.DoGetITEVersionList()) {
        auto* choice = new QRadioButton(Shown(version.name));
        choices->addWidget(choice);
        rgITE->addButton(choice, static_cast<int>(version.id));
        if (!rgITE->checkedButton() || version.id == kNinthEdition) choice->setChecked(true);
    }

    auto* rows = new QVBoxLayout(this);
    rows->addLayout(fields);
    rows->addWidget(versions);
    rows->addStretch();
    rows->addWidget(OkCancelButtons("OK", "Cancel"));
    setMinimumWidth(460);
    if (owner) move(owner->pos() + QPoint(16, 60));
}

void TfrmOpenProject::accept() {
    if (edProject->text().isEmpty()) {
        Inform("The project name is a required field to create a project!");
        return edProject->setFocus();
    }
    if (!dmData.DoAddProjectFile({.AnalDate = dtpAnalysis->Day(),
                                  .Analyst = edAnalyst->text().toStdString(),
                                  .DataVersionName = dmData.DoGetVersionSource(rgITE->checkedId()),
                                  .Description = edDesc->text().toStdString(),
                                  .Name = edProject->text().toStdString(),
                                  .OpenDate = dtpOpen->Day()}))
        return;
    dmData.FHasChanged = true;
    TBaseForm::accept();
}

} // namespace harbek

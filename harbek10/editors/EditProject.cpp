#include "EditProject.h"
#include <QtWidgets>

namespace harbek {

TfrmEditProject::TfrmEditProject(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmEditProject", "Project Information") {
    edDescription->setToolTip("Description of project.");
    cbICS->Fill(dmData.CaptureSources(), dmData.FProject.IcID);
    auto* fields = new QFormLayout;
    fields->addRow("Project Name", edName);
    fields->addRow("Analyst", edAnalyst);
    fields->addRow("Project Description", edDescription);
    fields->addRow("Open Date", dtpOpen);
    fields->addRow("Analysis Date", dtpAnalysis);
    fields->addRow("Internal Capture Source", cbICS);
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(fields);
    rows->addStretch();
    rows->addWidget(OkCancelButtons("OK", ""));
    setMinimumSize(400, 270);
    setMaximumSize(600, std::max(280, sizeHint().height()));
    resize(520, 270);

    On(edName, &QLineEdit::editingFinished, [this] {
        const QSignalBlocker once(edName); // the message takes the focus again
        if (isVisible() && !okButton->hasFocus()) CheckName();
    });
}

bool TfrmEditProject::CheckName() {
    edName->setText(edName->text().trimmed());
    if (!edName->text().isEmpty()) return true;
    Inform("The Project Name is a required field.");
    edName->setFocus();
    return false;
}

void TfrmEditProject::accept() {
    if (!CheckName()) return;
    TProject& project = dmData.FProject;
    project.Name = edName->text().toStdString();
    project.Analyst = edAnalyst->text().toStdString();
    project.Description = edDescription->text().toStdString();
    project.OpenDate = dtpOpen->Day();
    project.AnalDate = dtpAnalysis->Day();
    project.IcID = cbICS->Chosen();
    dmData.DoUpdateProjectInfo();
    TBaseForm::accept();
}

} // namespace harbek

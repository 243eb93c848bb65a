#include "ConfigAlt.h"
#include <QtWidgets>

namespace harbek {

TfrmConfigAlt::TfrmConfigAlt(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmConfigAlt", "Project Alternatives") {
    const Id project = dmData.FProject.ProjectID, current = dmData.FProject.CurrentAlt;
    edtName->setToolTip("Edit name of selected Alternative.");
    dtpComp->setToolTip("Edit  completion date of selected Alternative.");
    btnAdd = Button("Add", "Add Alternative to current project.", [this, project] {
        dmData.DoAddAlternative(dmData.DoGetUniqueAlternativeName(project), project);
        ShowNewest();
    });
    btnRemove = Button("Remove", "Delete selected Alternative from project.", [this] { Remove(); });
    btnCopy =
        Button("Copy", "Copy selected Alternative into a new Alternative within same project.",
               [this, project] {
                   dmData.DoCopyAlternative(dmData.DoGetUniqueAlternativeName(project), project,
                                            dmData.FProject.CurrentAlt);
                   ShowNewest();
               });
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(dbgAlt);
    rows->addLayout(InRow({new QLabel("Name"), edtName, new QLabel("Date"), dtpComp}));
    rows->addLayout(InRow({btnAdd, btnRemove, btnCopy, nullptr, OkCancelButtons("OK", "")}));
    setMinimumSize(500, 200);
    resize(540, 320);

    On(dbgAlt->CurrentRowChanged, [this] { ShowRow(); });
    On(edtName, &QLineEdit::editingFinished, [this] { Rename(); });
    On(edtName, &QLineEdit::textChanged, [this] {
        for (QPushButton* button : {okButton, btnAdd, btnCopy, btnRemove})
            button->setEnabled(!edtName->text().isEmpty());
    });
    On(dtpComp, &QDateTimeEdit::dateChanged, [this] {
        dmData.DoChangeAlternativeCompDate(dtpComp->Day(), dmData.FProject.CurrentAlt);
        dbgAlt->Reload();
    });

    SqlColumn date = Figure("Date", "Completion Date", 4);
    date.text = [](const SqlRow& row) { return DateText(DateIn(row.Text("Date"))); };
    dbgAlt->SetColumns({Words("Name", "Alternative Name", 6), date});
    dbgAlt->SetQuery([this, project] { return dmData.DoCreateAlternativeList(project); }, "ID");
    dbgAlt->Locate(current);
}

void TfrmConfigAlt::ShowRow() {
    const auto row = dbgAlt->Current();
    if (!row) return;
    dmData.FProject.CurrentAlt = row->Int("ID");
    edtName->setText(Shown(row->Text("Name")));
    dtpComp->SetDay(DateIn(row->Text("Date")));
}

void TfrmConfigAlt::Rename() {
    if (!edtName->isModified() || edtName->text().isEmpty()) return;
    edtName->setModified(false);
    Perform([this] {
        dmData.DoChangeAlternativeName(edtName->text().toStdString(), dmData.FProject.CurrentAlt);
    });
    dbgAlt->Reload();
    ShowRow();
}

void TfrmConfigAlt::ShowNewest() {
    dbgAlt->Reload();
    if (!dbgAlt->Rows().empty()) dbgAlt->Locate(dbgAlt->Rows().back()["ID"]);
}

void TfrmConfigAlt::Remove() {
    const Id id = dmData.FProject.CurrentAlt;
    if (dmData.DoGetNumberofAlternatives(dmData.FProject.ProjectID) <= 1)
        return Inform("Removal of this alternative is not allowed!\n\rOne alternative is required "
                      "in a project.");
    if (!Confirm("Are you sure you want to remove the Alternative\n\r[ " +
                 dmData.DoGetAlternativeName(id) + " ]?"))
        return;
    dmData.DoRemoveAlternative(id);
    dbgAlt->Reload();
    dbgAlt->setFocus();
}

void TfrmConfigAlt::accept() {
    Rename();
    TBaseForm::accept();
}

} // namespace harbek

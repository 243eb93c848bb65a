#include "ConfigPhase.h"
#include <QtWidgets>

namespace harbek {

TfrmConfigPhase::TfrmConfigPhase(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmConfigPhase", "Configure Phases") {
    dtpComplete->setToolTip("Edit completion date of selected Phase.");
    btnAdd = Button("Add", "Add a new Phase to current Alternative", [this] { Add(); });
    btnRemove = Button("Remove", "Delete selected Phase from list.", [this] { Remove(); });
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(dbgPhase);
    rows->addLayout(InRow({new QLabel("Name"), edName, new QLabel("Comp. Date"), dtpComplete}));
    rows->addWidget(
        PlainLabel(Shown("Current Alternative : " + dmData.DoGetAlternativeName(alternative))));
    rows->addLayout(InRow({btnAdd, btnRemove, nullptr, OkCancelButtons("OK", "")}));
    setMinimumSize(382, 240);
    resize(540, 340);

    On(dbgPhase->CurrentRowChanged, [this] { ShowRow(); });
    On(edName, &QLineEdit::textEdited, [this] { Store(); });
    On(dtpComplete, &QDateTimeEdit::dateChanged, [this] { Store(); });

    SqlColumn name = Words("Name", "Phase Name", 6), date = Figure("Date", "Completion Date", 4);
    name.editable = true;
    name.length = 50;
    date.text = [](const SqlRow& row) { return DateText(DateIn(row.Text("Date"))); };
    dbgPhase->OnPost = [this](const SqlRow& row, const SqlColumn&, const SqlValue& typed) {
        dmData.DoUpdatePhase(SqlRow::ToText(typed), DateIn(row.Text("Date")), row.Int("ID"));
        edName->setText(Shown(SqlRow::ToText(typed)));
    };
    dbgPhase->SetColumns({name, date});
    dbgPhase->SetQuery([this] { return dmData.DoCreatePhaseList(alternative); }, "ID");
    dbgPhase->Locate(dmData.FProject.CurrentPhase);
}

void TfrmConfigPhase::ShowRow() {
    const auto row = dbgPhase->Current();
    if (!row) return;
    edName->setText(Shown(row->Text("Name")));
    dtpComplete->SetDay(DateIn(row->Text("Date")));
}

void TfrmConfigPhase::Store() {
    if (const auto row = dbgPhase->Current())
        dmData.DoUpdatePhase(edName->text().toStdString(), dtpComplete->Day(), row->Int("ID"));
    dbgPhase->Reload();
}

void TfrmConfigPhase::Add() {
    dmData.DoAddPhase(dmData.DoGetUniquePhaseName(alternative), alternative);
    dbgPhase->Reload();
    dbgPhase->Locate(dmData.DoGetLastPhaseInAlt(alternative));
    dbgPhase->setFocus();
}

void TfrmConfigPhase::Remove() {
    const auto row = dbgPhase->Current();
    if (!row || dmData.DoGetNumberofPhases(alternative) <= 1)
        return Inform(
            "Removal of this phase is not allowed!\n\rOne phase is required in each Alternative.");
    if (!Confirm("Are you sure you want to remove the Phase\n\r[ " + row->Text("Name") + " ]?"))
        return;
    dmData.DoRemovePhase(row->Int("ID"));
    dbgPhase->Reload();
    dbgPhase->setFocus();
}

} // namespace harbek

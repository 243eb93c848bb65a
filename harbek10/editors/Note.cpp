#include "Note.h"
#include <QtWidgets>

namespace harbek {

std::string DoGetRecType(NotePlace place) {
    if (place.alt == 0) return "Project";
    if (place.phs == 0) return "Alternative";
    return place.landUse == 0 ? "Phase" : "Land Use";
}

TfrmNote::TfrmNote(QWidget* owner, TdmData& module, NotePlace about)
    : TBaseForm(owner, module, "frmNote", "Harbek Notes"), MemoNoteText(new QPlainTextEdit) {
    btnAdd = Button("Add", "Write a new note.", [this] {
        MemoNoteText->clear();
        Enter(State::Adding);
    });
    btnEdit = Button("Edit", "Change the selected note.", [this] {
        ShowNote();
        Enter(State::Editing);
    });
    btnDelete = Button("Delete", "Delete the selected note.", [this] { Delete(); });
    btnPost = Button("Post", "Store the note.", [this] { Post(); });
    btnCancel = Button("Cancel", "Leave the note as it was.", [this] { EndWriting(); });
    Arrange();
    SetUpGrid();
    On(cbAlt, &QComboBox::activated, [this] { Filter({cbAlt->Chosen()}); });
    On(cbPhase, &QComboBox::activated, [this] { Filter({place.alt, cbPhase->Chosen()}); });
    On(cbLU, &QComboBox::activated, [this] { Filter({place.alt, place.phs, cbLU->Chosen()}); });
    Filter(about);
}

void TfrmNote::Arrange() {
    auto* choices = new QGridLayout;
    for (int column = 0;
         const auto& [label, list] :
         {std::pair{"Alternative", cbAlt}, {"Phase", cbPhase}, {"Land Use", cbLU}}) {
        choices->addWidget(new QLabel(label), 0, column);
        choices->addWidget(list, 1, column);
        choices->setColumnStretch(column++, 1);
    }
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(choices);
    rows->addWidget(dbgNote, 1);
    rows->addLayout(InRow({btnAdd, btnEdit, btnDelete, nullptr, btnPost, btnCancel}));
    rows->addWidget(MemoNoteText, 1);
    rows->addLayout(InRow({lblAuthor, edAuthor, nullptr, OkCancelButtons("OK", "")}));
    resize(880, 520);
}

void TfrmNote::SetUpGrid() {
    SqlColumn date = Figure("ModifiedDate", "Modified Date", 1),
              text = Words("NoteText", "Note", 2.6);
    date.text = [](const SqlRow& row) { return DateText(DateIn(row.Text("ModifiedDate"))); };
    text.text = [](const SqlRow& row) { return Shown(row.Text("NoteText")).simplified(); };
    dbgNote->SetColumns({Words("RecType", "Type", 1), Words("AlternativeName", "Alternative", 1.2),
                         Words("PhaseName", "Phase", 1), Words("LandUseName", "Land Use", 1.2),
                         Words("Author", "Author", 1), date, text});
    dbgNote->SetSortable(true);
    On(dbgNote->CellClicked, [this](const SqlRow&, int) { ShowNote(); });
    On(dbgNote->CurrentRowChanged, [this] {
        if (dbgNote->hasFocus()) ShowNote();
    });
}

void TfrmNote::ShowPlace(NotePlace about) {
    const auto fill = [](NameBox* list, const Rows& rows, Id wanted) {
        list->Fill(Headed({0, "<None>"}, NamesOf(rows)), wanted);
        return list->Chosen();
    };
    place.alt = fill(cbAlt, dmData.DoCreateAlternativeList(dmData.FProject.ProjectID), about.alt);
    place.phs = fill(cbPhase, dmData.DoCreatePhaseList(place.alt), about.phs);
    place.landUse = fill(cbLU, dmData.DoCreateLandUseList(place.phs), about.landUse);
}

void TfrmNote::Filter(NotePlace about) {
    ShowPlace(about);
    dbgNote->SetQuery([this, within = place] { return dmData.qryNote(within); }, "NoteID");
    if (state != State::Browsing) return;
    FSelected = 0;
    dbgNote->clearSelection();
    MemoNoteText->clear();
    Enter(State::Browsing);
}

void TfrmNote::ShowNote() {
    const auto row = dbgNote->Current();
    if (!row) return;
    QString text = Shown(row->Text("NoteText"));
    if (text.endsWith('\n')) text.chop(1);
    MemoNoteText->setPlainText(text);
    FSelected = row->Int("NoteID");
    selectedAuthor = row->Text("Author");
    ShowPlace({row->Int("AlternativeID"), row->Int("PhaseID"), row->Int("LandUseID")});
    Enter(State::Browsing);
}

void TfrmNote::Enter(State next) {
    state = next;
    const bool writing = state != State::Browsing;
    MemoNoteText->setReadOnly(!writing);
    if (writing) MemoNoteText->setFocus();
    for (QWidget* control : QWidgetList{lblAuthor, edAuthor})
        control->setVisible(state == State::Adding);
    for (QWidget* control : QWidgetList{okButton, btnAdd, dbgNote}) control->setEnabled(!writing);
    for (QPushButton* button : {btnEdit, btnDelete}) button->setEnabled(!writing && FSelected > 0);
    for (QPushButton* button : {btnPost, btnCancel}) button->setEnabled(writing);
}

void TfrmNote::Post() {
    const std::string text = MemoNoteText->toPlainText().toStdString() + "\n";
    if (MemoNoteText->toPlainText().trimmed().isEmpty()) {
        Inform("No note to post.");
    } else if (state == State::Editing) {
        dmData.DoUpdateNote(FSelected, place, text, selectedAuthor, Today(), DoGetRecType(place));
    } else {
        dmData.DoInsertNote(place, text, edAuthor->text().toStdString(), Today(),
                            DoGetRecType(place));
        FSelected = dmData.GetLastID();
    }
    dbgNote->Reload();
    EndWriting();
}

// The lists may have filtered the selected note away meanwhile: "Delete" must not hit one that is
// out of sight.
void TfrmNote::EndWriting() {
    if (!dbgNote->Locate(FSelected)) {
        FSelected = 0;
        dbgNote->clearSelection();
    }
    Enter(State::Browsing);
}

void TfrmNote::Delete() {
    if (!Confirm("Are you sure you want to delete the selected note?")) return;
    dmData.DeleteOneNote(std::exchange(FSelected, 0));
    MemoNoteText->clear();
    dbgNote->Reload();
    dbgNote->clearSelection();
    Enter(State::Browsing);
}

void TfrmNote::reject() {
    if (state == State::Browsing) TBaseForm::reject();
}

} // namespace harbek

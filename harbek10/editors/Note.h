#pragma once
#include "BaseForm.h"

class QPlainTextEdit;

namespace harbek {

std::string DoGetRecType(NotePlace place); // "Project", "Alternative", "Phase" or "Land Use"

// "Harbek Notes". The three lists filter the notes, and say what a note that is posted is about.
class TfrmNote : public TBaseForm {
public:
    TfrmNote(QWidget* owner, TdmData& module, NotePlace about);
    void reject() override; // not while a note is being written

    NameBox *cbAlt = new NameBox, *cbPhase = new NameBox, *cbLU = new NameBox;
    SqlGrid* dbgNote = new SqlGrid;
    QPlainTextEdit* MemoNoteText;
    QLineEdit* edAuthor = TextBox(50);
    QPushButton *btnAdd, *btnEdit, *btnDelete, *btnPost, *btnCancel;

private:
    enum class State { Browsing, Adding, Editing };

    void Arrange();
    void SetUpGrid();
    void ShowPlace(NotePlace about);
    void Filter(NotePlace about);
    void ShowNote();
    void Enter(State next);
    void Post();
    void EndWriting();
    void Delete();

    QLabel* lblAuthor = PlainLabel("Author");
    NotePlace place;
    Id FSelected = 0;
    std::string selectedAuthor;
    State state = State::Browsing;
};

} // namespace harbek

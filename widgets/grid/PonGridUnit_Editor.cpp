#include "PonGridUnit.h"
#include "PonInplaceEdit.h"
#include "StoredText.h"
#include <QApplication>
#include <QKeyEvent>

bool TCustomGrid2::IsInside(const QWidget* widget) const {
    for (; widget; widget = widget->parentWidget())
        if (widget == this) return true;
    return false;
}

bool TCustomGrid2::IsActiveGrid() const {
    return IsInside(window()->focusWidget());
}

void TCustomGrid2::EnterGrid() {
    InvalidateGridRect(GetSelection());
    SyncCellEditor();
    if (OnEnter) OnEnter();
}

void TCustomGrid2::ExitGrid() {
    InvalidateGridRect(GetSelection());
    if (FOptions.Has(goAlwaysShowEditor))
        PostEditorText();
    else
        HideCellEditor();
    if (OnExit) OnExit();
}

TInplaceEdit2* TCustomGrid2::NewInplaceEditor() {
    return new TInplaceEdit2(*this);
}

bool TCustomGrid2::CanShowEditor() {
    return FOptions.Has(goEditing) && !FOptions.Has(goRowSelect) && FEditorMode && isVisible() &&
           (FOptions.Has(goAlwaysShowEditor) || IsActiveGrid());
}

void TCustomGrid2::SetEditorMode(bool on) {
    if (!on) return HideCellEditor();
    ShowCellEditor();
    if (FEditor == &FPlainEditor && FInplaceEdit) FInplaceEdit->Deselect();
}

void TCustomGrid2::ShowCellEditor() {
    FEditorMode = true;
    SyncCellEditor();
}

void TCustomGrid2::HideCellEditor() {
    FEditorMode = false;
    RemoveCellEditor();
}

void TCustomGrid2::RefreshCellEditor() {
    FInplaceCol = FInplaceRow = -1;
    SyncCellEditor();
}

void TCustomGrid2::ShowCellEditorWithChar(const QString& text) {
    ShowCellEditor();
    if (!EditorVisible()) return;
    QKeyEvent typed(QEvent::KeyPress, text.isEmpty() ? Qt::Key_Backspace : 0, Qt::NoModifier, text);
    QApplication::sendEvent(FEditor->control, &typed);
}

void TCustomGrid2::SyncCellEditor() {
    if (!CanShowEditor()) return;
    TCellEditor* editor = EditorOf(FCurrent.X, FCurrent.Y);
    if (!editor) {
        if (!FInplaceEdit) {
            FInplaceEdit = NewInplaceEditor();
            FPlainEditor = {
                FInplaceEdit,
                [this](const std::string& text) { FInplaceEdit->LoadEditorContents(text); },
                [this] { return StoredText(FInplaceEdit->text()); }};
        }
        editor = &FPlainEditor;
    }
    if (editor != FEditor || FInplaceCol != FCurrent.X || FInplaceRow != FCurrent.Y) {
        RemoveCellEditor();
        LoadEditor(editor);
    }
    if (CanShowEditor()) PlaceEditor();
}

void TCustomGrid2::LoadEditor(TCellEditor* editor) {
    FEditor = editor;
    FInplaceCol = FCurrent.X;
    FInplaceRow = FCurrent.Y;
    FCanEditModify = GetEditorLimit() != -1;
    editor->control->installEventFilter(this);
    editor->load(GetEditorText(FCurrent.X, FCurrent.Y));
    FOpenedText = FEditorText = editor->text();
}

void TCustomGrid2::PlaceEditor() {
    QWidget* control = FEditor->control;
    const QRect place = CellRect(FInplaceCol, FInplaceRow);
    if (place.isEmpty()) return control->hide();
    control->setFont(font());
    control->setGeometry(place);
    control->show();
    if (IsActiveGrid()) control->setFocus();
}

void TCustomGrid2::RemoveCellEditor() {
    if (!FEditor) return;
    QWidget* control = FEditor->control;
    // The cell is forgotten and the editor hidden even when storing the text fails.
    struct Ending {
        TCustomGrid2& grid;
        QWidget* control;
        ~Ending() {
            grid.FInplaceCol = grid.FInplaceRow = -1;
            // before it hides, else the focus leaves the grid
            if (control->hasFocus()) grid.setFocus();
            control->hide();
        }
    } ending{*this, control};
    PostEditorText();
}

void TCustomGrid2::PostEditorText() {
    if (!FEditor || FInplaceCol < 0 || FInplaceRow < 0) return;
    const std::string text = FEditor->text();
    if (text == FEditorText) return;
    FEditorText = text;
    SetEditorText(FInplaceCol, FInplaceRow, text);
}

void TCustomGrid2::TopLeftMovedNotify(const TGridLayout&) {
    if (FEditor && FInplaceCol >= 0) PlaceEditor();
}

// Editors that others offer know nothing of the grid: the keys that leave a cell are taken from
// them.
bool TCustomGrid2::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::KeyPress && FEditor && watched == FEditor->control &&
        watched != FInplaceEdit) {
        const auto* pressed = static_cast<QKeyEvent*>(event);
        switch (const uint16_t key = KeyCodeOf(*pressed)) {
        case Key::Enter: HideCellEditor(); return true;
        case Key::Tab:
        case Key::Escape:
        case Key::PageUp:
        case Key::PageDown:
        case Key::Up:
        case Key::Down:
            if (!ShiftOf(*pressed).testFlag(Qt::AltModifier))
                return KeyDown(key, ShiftOf(*pressed));
        }
    }
    return QAbstractScrollArea::eventFilter(watched, event);
}

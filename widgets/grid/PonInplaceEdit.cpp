#include "PonInplaceEdit.h"
#include "PonGridUnit.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QApplication>
#include <QKeyEvent>

TInplaceEdit2::TInplaceEdit2(TCustomGrid2& grid) : QLineEdit(grid.viewport()), FGrid(grid) {
    KeepOneValueIn(*this);
    setFrame(false);
    setTextMargins(0, 0, 0, 0);
    hide();
    connect(this, &QLineEdit::textEdited, this, [this] { FGrid.PostEditorText(); });
}

void TInplaceEdit2::LoadEditorContents(const std::string& text) {
    constexpr int kUnlimited = 32767;
    const int limit = FGrid.GetEditorLimit();
    setInputMask(ShownText(FGrid.GetEditorMask(FGrid.Col(), FGrid.Row())));
    setMaxLength(limit > 0 ? limit : kUnlimited);
    setReadOnly(limit < 0);
    setText(ShownText(text));
    selectAll();
}

void TInplaceEdit2::Deselect() {
    deselect();
    end(false);
}

bool TInplaceEdit2::focusNextPrevChild(bool next) {
    return FGrid.Options().Has(goTabs) ? false : QLineEdit::focusNextPrevChild(next);
}

bool TInplaceEdit2::BelongsToGrid(uint16_t key, Shift shift) const {
    const bool always = FGrid.Options().Has(goAlwaysShowEditor);
    const bool ctrl = shift.testFlag(Qt::ControlModifier);
    const bool allSelected = hasSelectedText() && selectedText().size() == text().size();
    switch (key) {
    case Key::Tab: return !shift.testFlag(Qt::AltModifier);
    case Key::Escape:
    case Key::PageUp:
    case Key::PageDown:
    case Key::Up:
    case Key::Down: return true;
    case Key::Insert: return shift == Qt::NoModifier;
    case Key::End:
    case Key::Right:
        return always &&
               (ctrl || allSelected || (!hasSelectedText() && cursorPosition() == text().size()));
    case Key::Home:
    case Key::Left:
        return always && (ctrl || allSelected || (!hasSelectedText() && cursorPosition() == 0));
    default: return false;
    }
}

// A key that would change the text although the cell or the character does not allow it.
bool TInplaceEdit2::Refused(const QKeyEvent& event, uint16_t key) {
    const QString typed = event.text();
    const bool printable = !typed.isEmpty() && typed.front().isPrint();
    const bool changes = printable || key == Key::Back || key == Key::Delete ||
                         event.matches(QKeySequence::Paste) || event.matches(QKeySequence::Cut);
    if (changes && !FGrid.EditorCanModify()) return true;
    if (!printable || FGrid.EditorAcceptsKey(StoredText(typed).front())) return false;
    QApplication::beep();
    return true;
}

void TInplaceEdit2::keyPressEvent(QKeyEvent* event) {
    const uint16_t key = KeyCodeOf(*event);
    const Shift shift = ShiftOf(*event);
    if (BelongsToGrid(key, shift)) {
        event->setAccepted(FGrid.KeyDown(key, shift));
        return;
    }
    if (FGrid.OnKeyDown && FGrid.OnKeyDown(key, shift)) return;
    if (key == Key::F2) return Deselect();
    if (key == Key::Enter) {
        if (!FGrid.Options().Has(goAlwaysShowEditor)) return FGrid.HideCellEditor();
        return selectedText().size() == text().size() ? Deselect() : selectAll();
    }
    if (!Refused(*event, key)) QLineEdit::keyPressEvent(event);
}

void TInplaceEdit2::mouseDoubleClickEvent(QMouseEvent*) {
    if (FGrid.OnDblClick) FGrid.OnDblClick();
}

void TInplaceEdit2::contextMenuEvent(QContextMenuEvent* event) {
    if (FGrid.EditorCanModify()) QLineEdit::contextMenuEvent(event);
}

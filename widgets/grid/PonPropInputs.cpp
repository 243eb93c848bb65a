#include "PonPropInputs.h"
#include "CellBlock.h"
#include "ListPlace.h"
#include "NumberInput.h"
#include "PonPropUnit.h"
#include "QPainterDevice.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include "WheelNotch.h"
#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QStyledItemDelegate>
#include <QStyleOption>

void PaintCursorFrame(QPainter& canvas, const QRect& cell, const QPalette& palette) {
    canvas.setPen(
        QPen(palette.color(QPalette::Highlight), 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    canvas.setBrush(Qt::NoBrush);
    canvas.drawRect(cell.adjusted(1, 1, -1, -1));
}

namespace {

void PaintFrame(QWidget& control) {
    QPainter canvas(&control);
    PaintCursorFrame(canvas, control.rect(), control.parentWidget()->palette());
}

// A drag out of the open cell selects others, as it does from any other cell.
bool DragsOut(QWidget& control, const QMouseEvent& move) {
    const bool leaves =
        move.buttons() & Qt::LeftButton && !control.rect().contains(move.position().toPoint());
    if (!leaves) return false;
    control.hide(); // so that the sheet has the mouse
    PressAt(*control.window(), control.mapToGlobal(control.rect().center()), Qt::LeftButton, move);
    return true;
}

} // namespace

// ---- edit box ----

TInplaceEditD::TInplaceEditD(TPropSheet& grid) : QLineEdit(grid.viewport()), Grid(grid) {
    KeepOneValueIn(*this);
    setFrame(false);
    hide();
    connect(this, &QLineEdit::textChanged, this, [this](const QString& text) {
        if (bOverride && !calcedVal.isEmpty())
            ShowColour(
                QPainterDevice::ToColor(text == calcedVal ? Grid.CalcedCol : Grid.OveriddenCol));
    });
}

void TInplaceEditD::ShowColour(const QColor& colour) {
    QPalette changed = palette();
    changed.setColor(QPalette::Text, colour);
    changed.setColor(QPalette::HighlightedText, colour);
    changed.setColor(QPalette::Highlight, Grid.SelectionColour());
    setPalette(changed);
}

void TInplaceEditD::Load(const QString& text, Qt::Alignment alignment, const QColor& colour) {
    setAlignment(alignment);
    setText(text);
    ShowColour(colour);
    selectAll();
}

void TInplaceEditD::Deselect() {
    deselect();
    end(false);
}

bool TInplaceEditD::LeavesCell(uint16_t key, Shift shift) const {
    const bool ctrl = shift.testFlag(Qt::ControlModifier);
    const bool alone = (shift & ~Qt::ShiftModifier) == Qt::NoModifier;
    const int from = hasSelectedText() ? selectionStart() : cursorPosition();
    const int to = hasSelectedText() ? selectionEnd() : cursorPosition();
    switch (key) {
    case Key::Tab: return !shift.testFlag(Qt::AltModifier);
    case Key::Escape:
    case Key::PageUp:
    case Key::PageDown:
    case Key::Up:
    case Key::Down: return true;
    case Key::Enter: return alone;
    case Key::Space: return shift == Qt::ShiftModifier || shift == Qt::ControlModifier;
    case Key::End:
    case Key::Right: return ctrl || to == text().size();
    case Key::Home:
    case Key::Left: return ctrl || from == 0;
    case Key::Insert: return shift == Qt::NoModifier;
    default: return false;
    }
}

void TInplaceEditD::keyPressEvent(QKeyEvent* event) {
    const uint16_t key = KeyCodeOf(*event);
    const Shift shift = ShiftOf(*event);
    if (event->matches(QKeySequence::Paste) && PastesSeveralCells()) return Grid.PasteBlock();
    if (key == Key::F12) return Grid.RevertInput();
    if (LeavesCell(key, shift)) return event->setAccepted(Grid.KeyDown(key, shift));
    if (Grid.OnKeyDown && Grid.OnKeyDown(key, shift)) return;
    if (key == Key::F2) return Deselect();
    if (key == Key::Enter) return event->ignore(); // with Ctrl: it is the window's
    if (!event->text().isEmpty() && event->text().front().isPrint() &&
        !Grid.EditorAcceptsKey(StoredText(event->text()).front()))
        return QApplication::beep();
    QLineEdit::keyPressEvent(event);
}

void TInplaceEditD::paintEvent(QPaintEvent* event) {
    QLineEdit::paintEvent(event);
    PaintFrame(*this);
}

void TInplaceEditD::focusInEvent(QFocusEvent* event) {
    QLineEdit::focusInEvent(event);
    if (ChangesBox(*event)) selectAll();
}

void TInplaceEditD::mouseMoveEvent(QMouseEvent* event) {
    if (!DragsOut(*this, *event)) QLineEdit::mouseMoveEvent(event);
}

// ---- several lines ----

TInplaceMemo::TInplaceMemo(TPropSheet& grid) : QPlainTextEdit(grid.viewport()), Grid(grid) {
    setFrameShape(QFrame::Box);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    hide();
}

void TInplaceMemo::keyPressEvent(QKeyEvent* event) {
    const uint16_t key = KeyCodeOf(*event);
    const Shift shift = ShiftOf(*event);
    const bool leaves =
        key == Key::Tab || key == Key::Escape || key == Key::PageUp || key == Key::PageDown;
    if (leaves && !shift.testFlag(Qt::AltModifier))
        return event->setAccepted(Grid.KeyDown(key, shift));
    if (key == Key::F12) return Grid.RevertInput();
    if (key == Key::Enter && shift.testFlag(Qt::ControlModifier)) return event->ignore();
    QPlainTextEdit::keyPressEvent(event);
}

// ---- drop-down list ----

namespace {

class ItemPainter : public QStyledItemDelegate {
public:
    explicit ItemPainter(TInplaceCombo& owner) : QStyledItemDelegate(&owner), combo(owner) {}
    void paint(QPainter* canvas, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        const bool selected = option.state & QStyle::State_Selected;
        canvas->fillRect(option.rect,
                         option.palette.color(selected ? QPalette::Highlight : QPalette::Base));
        combo.DrawItem(*canvas, index.row(), option.rect, selected);
    }
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
        constexpr int kHeight = 17; // of an entry with a picture
        return {combo.width(), std::max(kHeight, combo.fontMetrics().height() + 3)};
    }

private:
    TInplaceCombo& combo;
};

} // namespace

TInplaceCombo::TInplaceCombo(TPropSheet& grid, bool drawn)
    : QComboBox(grid.viewport()), Grid(grid), ownerDrawn(drawn) {
    setItemDelegate(new ItemPainter(*this));
    setMaxVisibleItems(20);
    setAttribute(Qt::WA_NoMousePropagation);
    view()->installEventFilter(this);
    hide();
    // A choice from the open list takes effect at once; one made with the keys of the closed list
    // when the cell is left.
    connect(this, &QComboBox::activated, this, [this] {
        typed.clear();
        chosenInList = -1;
        if (std::exchange(listWasOpen, false) && Grid.closedListCommits) Grid.PostInput();
    });
}

void TInplaceCombo::SetChoices(const QStringList& choices) {
    const QSignalBlocker quiet(this);
    typed.clear();
    clear();
    addItems(choices);
    EndSearch(); // of the former cell
    EndWheelTurn();
}

int TInplaceCombo::ArrowWidth() const {
    return fontMetrics().height() * 3 / 4;
}

void TInplaceCombo::showPopup() {
    constexpr int kMargins = 12;
    int widest = 0; // the list is wider than its column only where a choice needs it
    for (int index = 0; index < count() && !ownerDrawn; ++index)
        widest = std::max(widest, fontMetrics().horizontalAdvance(itemText(index)));
    view()->setMinimumWidth(widest + kMargins);
    listWasOpen = true;
    QComboBox::showPopup();
}

// What was typed into the list counts, wherever the user goes on.
void TInplaceCombo::hidePopup() {
    QComboBox::hidePopup();
    if (const int choice = std::exchange(chosenInList, -1); choice >= 0) setCurrentIndex(choice);
}

void TInplaceCombo::DrawItem(QPainter& canvas, int index, const QRect& place, bool selected) const {
    canvas.setPen(palette().color(selected ? QPalette::HighlightedText : QPalette::Text));
    if (ownerDrawn && Grid.OnDrawCell)
        Grid.OnDrawCell(canvas, Grid.inpCol, Grid.inpRow, index, place, selected);
    else
        canvas.drawText(place.adjusted(2, 0, -2, 0), Qt::AlignLeft | Qt::AlignVCenter,
                        itemText(index));
}

void TInplaceCombo::paintEvent(QPaintEvent*) {
    QPainter canvas(this);
    const QRect arrow(width() - ArrowWidth() - 1, 0, ArrowWidth() + 1, height());
    const QRect field(0, 0, arrow.left(), height());
    canvas.fillRect(rect(), palette().color(QPalette::Base));
    canvas.fillRect(arrow, palette().color(QPalette::Button));
    if (ownerDrawn) {
        if (currentIndex() >= 0)
            DrawItem(canvas, currentIndex(), field.adjusted(1, 1, 0, -1), false);
    } else {
        canvas.setPen(palette().color(QPalette::Text));
        const QRect inner = field.adjusted(3, 0, -1, 0);
        const bool fits = fontMetrics().horizontalAdvance(currentText()) <= inner.width();
        canvas.drawText(inner, (fits ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter,
                        currentText());
    }
    QStyleOption option;
    option.initFrom(this);
    option.rect = arrow.adjusted(1, 0, -3, 0);
    style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &canvas, this);
    canvas.end();
    PaintFrame(*this);
}

void TInplaceCombo::keyPressEvent(QKeyEvent* event) {
    const uint16_t key = KeyCodeOf(*event);
    const Shift shift = ShiftOf(*event);
    const bool alone = (shift & ~Qt::ShiftModifier) == Qt::NoModifier;
    bool leaves = false;
    switch (key) {
    case Key::Tab: leaves = !shift.testFlag(Qt::AltModifier); break;
    case Key::Escape: leaves = true; break;
    case Key::Space: leaves = shift == Qt::ShiftModifier || shift == Qt::ControlModifier; break;
    case Key::PageUp:
    case Key::PageDown:
    case Key::End:
    case Key::Home:
        leaves = !shift.testFlag(Qt::AltModifier);
        break; // with Ctrl too: a way to another cell, not a choice
    case Key::Enter:
    case Key::Left:
    case Key::Right:
    case Key::Up:
    case Key::Down: leaves = alone; break;
    default: break;
    }
    if (event->matches(QKeySequence::Copy)) return Grid.CopyBlock();
    if (event->matches(QKeySequence::Paste)) return Grid.PasteBlock();
    if (leaves) return event->setAccepted(Grid.KeyDown(key, shift));
    if (Grid.OnKeyDown && Grid.OnKeyDown(key, shift)) return;
    listWasOpen = false;
    if (TakesCharacter(*event)) return;
    if (key != Key::None) typed.clear(); // a lone Shift goes on
    QComboBox::keyPressEvent(event);
}

// A letter changes the present choice. One that follows a digit belongs to it: "2RL" is the same
// choice whatever stood there.
std::optional<int> TInplaceCombo::ChoiceAfter(int choice, char character) {
    if (!Grid.OnChoiceKey) return std::nullopt;
    const auto after = [this](int before, char key) {
        return Grid.OnChoiceKey(Grid.inpCol, Grid.inpRow, before, key);
    };
    const bool digit = character >= '0' && character <= '9';
    if (digit) typed.clear();
    if (digit || !typed.empty()) typed += character;
    if (typed.size() < 2) return after(choice, character);
    std::optional<int> changed = 0;
    for (const char key : typed) changed = after(*changed, key).value_or(*changed);
    return changed;
}

// Choices that the owner draws have no texts to search for: the owner says what a character does,
// such as "L" for a shared left lane.
bool TInplaceCombo::TakesCharacter(const QKeyEvent& event) {
    const bool open = view()->isVisible();
    if (!TypesCharacter(event) || event.key() == Qt::Key_Space) return false;
    std::optional<int> changed;
    if (ownerDrawn)
        changed = ChoiceAfter(open ? view()->currentIndex().row() : currentIndex(),
                              StoredText(event.text()).front());
    else
        changed = SearchList(*this, event.text());
    if (!changed) return true;
    const int index = std::min(*changed, count() - 1);
    open ? view()->setCurrentIndex(model()->index(index, modelColumn())) : setCurrentIndex(index);
    if (open) chosenInList = index;
    return true;
}

bool TInplaceCombo::eventFilter(QObject* watched, QEvent* event) {
    if (watched != view() || event->type() != QEvent::KeyPress)
        return QComboBox::eventFilter(watched, event);
    auto& key = static_cast<QKeyEvent&>(*event);
    if (TakesCharacter(key)) return true;
    if (key.key() == Qt::Key_Escape) chosenInList = -1;
    const bool isTab = key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
    const bool isForDesktop = key.modifiers() & (Qt::AltModifier | Qt::MetaModifier);
    if (!isTab || isForDesktop) return QComboBox::eventFilter(watched, event);
    // Takes what is marked and goes on: else the next cell's characters would come here.
    chosenInList = view()->currentIndex().row();
    hidePopup();
    keyPressEvent(&key);
    return true;
}

// The list opens at the release: until then it may be a drag.
void TInplaceCombo::mousePressEvent(QMouseEvent*) {}
void TInplaceCombo::mouseMoveEvent(QMouseEvent* event) {
    DragsOut(*this, *event);
}
void TInplaceCombo::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) showPopup();
}

// Where the pointer is on the cell the wheel turns through its choices, but not when the cell has
// only come there as the wheel moved the sheet.
void TInplaceCombo::wheelEvent(QWheelEvent* event) {
    if (event->globalPosition().toPoint() == Grid.mWheeledAt) return Grid.wheelEvent(event);
    if (WheelNotch(*event, *this) != 0) QComboBox::wheelEvent(event);
}

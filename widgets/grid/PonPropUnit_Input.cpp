#include "ActivityLog.h"
#include "CellBlock.h"
#include "ClockTimes.h"
#include "CodePageText.h"
#include "EntryNotice.h"
#include "NumberInput.h"
#include "PonColorSelFrm.h"
#include "PonGrapHelpUnit.h"
#include "PonPropInputs.h"
#include "PonPropUnit.h"
#include "QPainterDevice.h"
#include "StoredText.h"
#include "WheelNotch.h"
#include <algorithm>
#include <cmath>
#include <limits>
#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QMouseEvent>
#include <QScreen>
#include <QWheelEvent>
#include <string_view>

namespace {

// While one value is on its way to its owner, the refill that follows posts no other.
bool posting = false;

class Posting {
public:
    Posting() { posting = true; }
    ~Posting() { posting = false; }
};

bool IsTextRow(eRowType type) {
    return type == riString || type == riStringErr || type == riLongString || type == riMemo;
}
bool IsNumberRow(eRowType type) {
    return type == riNumber || type == riDecimal || type == riOverride || type == riOverDec ||
           type == riPercentOK;
}
bool IsOverrideRow(eRowType type) {
    return type == riOverride || type == riOverDec;
}

// "50%" stays a share where the row takes one.
std::optional<std::string> NumberFor(const TRowInfo& info, const std::string& text) {
    const bool share = info.RowType == riPercentOK && text.ends_with('%');
    auto number = TypedNumber(ShownText(text).chopped(share), info.nDecimals);
    if (number && share) *number += '%';
    return number;
}

// A text that was kept as typed may have more decimals than its cell.
bool IsShownAs(const std::string& typed, const std::string& shown, int decimals) {
    const double apart = std::abs(StrToFloatLoose(typed) - StrToFloatLoose(shown));
    return apart * std::pow(10, decimals) < 0.5001;
}

// "2,4" may be stored as "2 4", "free" as "Free", "0700" as "07:00 A", and "0" as nothing.
bool MeansTheSame(const std::string& typed, const std::string& stored) {
    const auto plain = [](const std::string& text) {
        std::string letters = UpperCase(text);
        std::erase_if(letters, [](char letter) { return strchr(" ,+", letter); });
        return letters;
    };
    const bool showsTime = stored.find(':') != stored.npos;
    return plain(typed) == plain(stored) || (stored.empty() && typed == "0") ||
           (showsTime && TypedTime(typed) == TypedTime(stored));
}

} // namespace

// ---- the control over the current cell ----

QWidget* TPropSheet::OpenControl() const {
    switch (mInputMode) {
    case imCombo:
    case imComboDyn: return FInplaceCombo;
    case imComboEx: return FInplaceComboOD;
    case imEdit:
        return RowInfo(inpRow).RowType == riMemo ? static_cast<QWidget*>(FInplaceMemo)
                                                 : FInplaceEdit;
    default: return nullptr;
    }
}

std::string TPropSheet::TypedText() const {
    switch (mInputMode) {
    case imCombo:
    case imComboDyn: return StoredText(FInplaceCombo->currentText());
    case imEdit:
        return StoredText(RowInfo(inpRow).RowType == riMemo ? FInplaceMemo->toPlainText()
                                                            : FInplaceEdit->text());
    default: return {};
    }
}

// Opens what suits the current cell. What was typed into the same cell survives a refill that left
// the cell alone.
void TPropSheet::ShowInput(bool dropTyped) {
    if (IsSettingUp()) return;
    const int col = Col(), row = Row();
    if (!dropTyped && !posting && mInputMode == imEdit && col == inpCol && row == inpRow &&
        GetSelection().IsOneCell() && IsEnabledCell(col, row) &&
        GetCells(col, row) == mOpenedText && TypedText() != mOpenedText)
        return PlaceInput();
    inpCol = col;
    inpRow = row;
    mInputMode = imNone;
    QWidget* control = nullptr;
    if (!GetSelection().IsOneCell())
        mInputMode = imMulti;
    else if (IsEnabledCell(col, row))
        control = PrepareInput(col, row);
    mOpenedText = GetCells(col, row);
    if (control) {
        PlaceInput();
        FocusInput(control);
    } else {
        FocusInput(this);
    }
    HideInputs(control);
}

QWidget* TPropSheet::PrepareInput(int col, int row) {
    const TRowInfo& info = RowInfo(row);
    const std::string& text = GetCells(col, row);
    switch (info.RowType) {
    case riCombo: {
        mInputMode = imCombo;
        const auto end = info.ComboValues.begin() +
                         std::clamp<std::ptrdiff_t>(info.lMax, 0, std::ssize(info.ComboValues));
        const std::vector<std::string> choices(info.ComboValues.begin(), end);
        const auto chosen = std::find(choices.begin(), choices.end(), text);
        return PrepareCombo(*FInplaceCombo, choices,
                            chosen == choices.end() ? -1
                                                    : static_cast<int>(chosen - choices.begin()));
    }
    case riComboEx: {
        mInputMode = imComboEx;
        const int count =
            col < static_cast<int>(info.ComboEXChoices.size()) ? info.ComboEXChoices[col] : 0;
        std::vector<std::string> choices;
        for (int choice = 0; choice < count; ++choice) choices.push_back(IntToAnsiStr(choice));
        return PrepareCombo(*FInplaceComboOD, choices, std::min(count - 1, getCellLong(col, row)));
    }
    case riComboDyn: {
        mInputMode = imComboDyn;
        std::vector<std::string> choices;
        if (OnGetStrings) OnGetStrings(col, row, choices);
        const auto chosen = std::find(choices.begin(), choices.end(), text);
        return PrepareCombo(*FInplaceCombo, choices,
                            chosen == choices.end() ? -1
                                                    : static_cast<int>(chosen - choices.begin()));
    }
    case riOutput:
    case riDisabled:
    case riComboEdit:
    case riButton:
    case riCheck:
    case riColor: return nullptr;
    default: mInputMode = imEdit; return PrepareEdit(col, row);
    }
}

QWidget* TPropSheet::PrepareCombo(TInplaceCombo& combo, const std::vector<std::string>& choices,
                                  int choice) {
    QStringList shown;
    for (const std::string& text : choices) shown << ShownText(text);
    combo.SetChoices(shown);
    combo.setCurrentIndex(choice);
    mOpenedChoice = choice;
    return &combo;
}

QWidget* TPropSheet::PrepareEdit(int col, int row) {
    const eRowType type = RowInfo(row).RowType;
    const QString text = ShownText(GetCells(col, row));
    if (type == riMemo) {
        FInplaceMemo->setPlainText(text);
        FInplaceMemo->selectAll();
        return FInplaceMemo;
    }
    const bool overridden = CellState(col, row) == csOverride;
    const bool overridable = IsOverrideRow(type) || type == riStringErr;
    mCalcedVal = overridable && !overridden ? GetCells(col, row) : std::string();
    FInplaceEdit->bOverride = false; // no colour while the text is loaded
    FInplaceEdit->calcedVal = ShownText(mCalcedVal);
    QColor ink = palette().color(QPalette::Active, QPalette::Text);
    if (overridable) ink = QPainterDevice::ToColor(overridden ? OveriddenCol : CalcedCol);
    FInplaceEdit->Load(
        text, (type == riLongString ? Qt::AlignLeft : Qt::AlignRight) | Qt::AlignVCenter, ink);
    FInplaceEdit->bOverride = overridable;
    return FInplaceEdit;
}

void TPropSheet::PlaceInput() {
    QWidget* control = OpenControl();
    if (!control) return;
    const bool longString = RowInfo(inpRow).RowType == riLongString;
    QRect place = longString ? LongStringCellRect(inpCol, inpRow) : CellRect(inpCol, inpRow);
    if (place.isEmpty() || !FHasFocus) return control->hide();
    if (control == FInplaceMemo) {
        place.setSize({place.width() * 2, place.height() * 3});
        place.moveLeft(std::max(0, std::min(place.left(), viewport()->width() - place.width())));
    }
    control->setFont(font());
    control->setGeometry(place);
    control->show();
    control->raise();
}

// Only within the sheet: a refill while the user works in another window leaves the focus there.
// Also behind a question: the box that is hidden then would pass the keys on to another sheet.
void TPropSheet::FocusInput(QWidget* control) {
    if (FHasFocus && IsActiveGrid() && isVisible() && !control->hasFocus()) control->setFocus();
}

void TPropSheet::HideInputs(const QWidget* except) {
    for (QWidget* control : std::initializer_list<QWidget*>{FInplaceEdit, FInplaceMemo,
                                                            FInplaceCombo, FInplaceComboOD})
        if (control != except) control->hide();
}

void TPropSheet::CancelInput() {
    ShowInput();
}

void TPropSheet::Reselect() {
    if (QWidget* holder = QWidget::mouseGrabber()) holder->releaseMouse();
}

// ---- handing values to the owner ----

void TPropSheet::PostInput() {
    if (posting || !OpenControl()) return;
    const Posting underWay;
    const int col = inpCol, row = inpRow;
    const eInputMode mode = mInputMode;
    if (mode == imEdit) {
        const std::string text = TypedText();
        if (text == mOpenedText) return;
        EnterText(col, row, text, mCalcedVal);
    } else {
        const TInplaceCombo& combo = mode == imComboEx ? *FInplaceComboOD : *FInplaceCombo;
        const int choice = combo.currentIndex();
        if (choice == mOpenedChoice || choice < 0) return;
        PostValue(col, row, StoredText(combo.currentText()), mode == imComboDyn ? 0 : choice);
    }
    // The control now shows what became of the value, even when the owner filled nothing anew.
    if (mInputMode == mode && inpCol == col && inpRow == row && Col() == col && Row() == row)
        ShowInput();
}

void TPropSheet::EnterText(int col, int row, std::string text, const std::string& calculated) {
    const TRowInfo info = RowInfo(row); // a copy: the owner may fill the sheet anew
    const std::string before = GetCells(col, row);
    const auto taken = [&] {
        const bool sameRow =
            col < ColCount() && row < RowCount() && RowInfo(row).RowLabel == info.RowLabel;
        return sameRow ? GetCells(col, row) : std::string();
    };
    if (!IsNumberRow(info.RowType)) {
        if (IsTextRow(info.RowType) && static_cast<int>(text.size()) > info.lMax) {
            text.resize(std::max(info.lMax, 0));
            Tell(col, row, "Cut to " + IntToAnsiStr(info.lMax) + " characters.");
        }
        PostValue(col, row, text, 0);
        if (!info.isCommand && taken() == before && !MeansTheSame(text, before))
            Refuse(col, row, text);
        return;
    }
    if (text.empty() && (info.bMinMaxRed || IsOverrideRow(info.RowType))) {
        if (OnRevert) OnRevert(col, row, 0, {});
        return;
    }
    if (IsOverrideRow(info.RowType) && text == calculated) return;
    const bool isZero = text.empty() && info.lMin <= 0 && info.lMax >= 0;
    const auto number = isZero ? "0" : NumberFor(info, text);
    if (!number) return Refuse(col, row, text);

    const bool share = number->ends_with('%');
    const int typed = StrToFixed(*number, info.nDecimals),
              limited = share ? typed : std::clamp(typed, info.lMin, info.lMax);
    PostValue(col, row, info.RowType == riPercentOK ? *number : FixedToStr(limited, info.nDecimals),
              limited);
    const std::string now = taken();
    if (!share && !now.empty() && !IsShownAs(*number, now, info.nDecimals))
        Tell(col, row,
             (limited == typed ? "Not possible here: " : "Out of range: ") + now + " was taken.");
}

void TPropSheet::Refuse(int col, int row, const std::string& typed) {
    TellRefused(*viewport(), ShownText(typed), CellRect(col, row));
}

void TPropSheet::Tell(int col, int row, const std::string& notice) {
    TellOfEntry(*viewport(), ShownText(notice), CellRect(col, row));
}

void TPropSheet::PostValue(int col, int row, const std::string& text, int value) {
    if (text == GetCells(col, row)) return;
    SetCells(col, row, text);
    if (OnPostChange) OnPostChange(col, row, value, text);
}

bool TPropSheet::EditorAcceptsKey(char character) {
    const bool letter =
        (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z');
    return !letter || !IsNumberRow(RowInfo(inpRow).RowType);
}

// F12: the calculated value comes back, and the cursor goes on.
void TPropSheet::RevertInput() {
    CancelInput(); // what was typed must not be posted by the refill
    if (OnRevert) OnRevert(inpCol, inpRow, 0, {});
    KeyDown(Key::Tab, Qt::NoModifier);
}

void TPropSheet::SelectionMoved(const TGridRect& before) {
    if (!IsSettingUp()) PostInput();
    TStringGrid2::SelectionMoved(before);
    ShowInput();
    DisplayTip();
}

// ---- keyboard ----

// In a cell without a text there is nothing to select, but no other use of the key is meant either.
bool TPropSheet::event(QEvent* event) {
    const bool taken = event->type() == QEvent::ShortcutOverride &&
                       static_cast<const QKeyEvent&>(*event).matches(QKeySequence::SelectAll);
    if (taken) event->accept();
    return taken || TStringGrid2::event(event);
}

void TPropSheet::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::Copy)) return CopyBlock();
    if (event->matches(QKeySequence::Paste)) return PasteBlock();
    if (mInputMode == imMulti && event->key() == Qt::Key_Delete) return EmptyBlock();
    if (mInputMode != imMulti || !TypesCharacter(*event) || event->key() == Qt::Key_Space)
        return TStringGrid2::keyPressEvent(event);
    // What is typed goes where a pasted block begins.
    const TGridRect block = GetSelection();
    FocusCellAt(block.Left, block.Top, true);
    if (QWidget* control = OpenControl()) QApplication::sendEvent(control, event);
}

bool TPropSheet::KeyDown(uint16_t key, Shift shift) {
    const bool ctrl = shift.testFlag(Qt::ControlModifier), alt = shift.testFlag(Qt::AltModifier);
    if (key == Key::Enter) {
        if (ctrl || alt) return false;
        key = Key::Tab;
    }
    if (key == Key::Escape) {
        const bool typed = OpenControl() && mInputMode == imEdit && TypedText() != mOpenedText;
        CancelInput();
        return typed; // with nothing to take back it is the window's key
    }
    // first: the value may open the very cell that comes next
    if (key == Key::Tab && !alt) PostInput();
    if (key == Key::Space && !ctrl && !alt) {
        PressCell(Col(), Row());
        return true;
    }
    const bool jumps = key == Key::Tab || (!ctrl && (key == Key::Left || key == Key::Right));
    if (!jumps || alt || RowInfo(Row()).RowType != riLongString || Col() < 1)
        return TStringGrid2::KeyDown(key, shift);
    MoveWithinRow(key, shift);
    return true;
}

// One step leaves the whole approach, over which the text is stretched.
void TPropSheet::MoveWithinRow(uint16_t key, Shift shift) {
    const int approach = GetColApproachId(Col()), row = Row();
    for (int before = 0; before != Col() && Row() == row && GetColApproachId(Col()) == approach;) {
        before = Col();
        TStringGrid2::KeyDown(key, shift);
    }
}

void TPropSheet::PressCell(int col, int row) {
    if (!IsEnabledCell(col, row)) return;
    switch (RowInfo(row).RowType) {
    case riButton:
        if (OnPostChange) OnPostChange(col, row, 0, {});
        return;
    case riCheck: {
        const int value = getCellLong(col, row) == 0 ? 1 : 0;
        if (OnPostChange) OnPostChange(col, row, value, IntToAnsiStr(value));
        return;
    }
    case riColor: return SelectColor(col, row);
    default: return;
    }
}

// ---- blocks of cells through the clipboard ----

// Stands beside the text: the columns of the sheet, and in a second line those of the block.
constexpr const char* kCopiedColumns = "application/x-sheet-columns";

QStringList TPropSheet::ColumnIds() const {
    QStringList ids;
    for (int col = 1; col < ColCount(); ++col)
        ids << QString("%1 %2 %3")
                   .arg(GetColApproachId(col))
                   .arg(GetColDirection(col))
                   .arg(GetColParameter(col));
    return ids;
}

// A folded row is an empty line, so that the others find their rows again where it is unfolded.
void TPropSheet::CopyBlock() const {
    const TGridRect cells = GetSelection();
    CellBlock block;
    for (int row = cells.Top; row <= cells.Bottom; ++row) {
        block << QStringList();
        for (int col = cells.Left; col <= cells.Right; ++col)
            block.back() << (IsFolded(row) ? QString() : ShownText(CopiedText(col, row)));
    }
    const QStringList all = ColumnIds(),
                      own = all.mid(cells.Left - 1, cells.Right - cells.Left + 1);
    auto* copied = new QMimeData;
    copied->setText(CellBlockToText(block));
    copied->setData(kCopiedColumns, (all.join(',') + '\n' + own.join(',')).toLatin1());
    QApplication::clipboard()->setMimeData(copied);
}

std::string TPropSheet::CopiedText(int col, int row) const {
    const std::string& text = GetCells(col, row);
    const bool drawn = RowInfo(row).RowType == riComboEx && OnChoiceText && !text.empty();
    return drawn ? OnChoiceText(col, row, getCellLong(col, row)) : text;
}

// Where each copied column goes: to its own movement or phase, 0 if that isn't here. Empty if the
// block goes by its place:
// - between sheets with the same phases, or the same turns, whose streets may lie at other angles;
// - where the user points at an approach or phase that it doesn't hold, but for whole rows in the
//   first column;
// - if none of its columns is here.
QList<int> TPropSheet::OwnColumns() const {
    const QMimeData* copied = QApplication::clipboard()->mimeData();
    const QStringList lines = QString::fromLatin1(copied->data(kCopiedColumns)).split('\n'),
                      all = lines.front().split(','), block = lines.back().split(','),
                      here = ColumnIds();
    const auto turn = [](const QString& id) { // a phase or leg has none
        const QString direction = id.section(' ', 1, 1);
        return direction == "0" ? id : direction;
    };
    if (!keepsMovements || block.size() < 2 || std::ranges::equal(all, here, {}, turn, turn))
        return {};
    const auto approach = [](const QString& id) { return id.section(' ', 0, 0); };
    const int target = GetSelection().Left;
    const bool isWholeRow = target == 1 && block == all && approach(all[0]) != approach(all.back());
    if (!isWholeRow &&
        std::ranges::find(block, approach(here.value(target - 1)), approach) == block.end())
        return {};
    QList<int> columns;
    for (const QString& id : block) columns << static_cast<int>(here.indexOf(id)) + 1;
    return columns.count(0) == columns.size() ? QList<int>() : columns;
}

void TPropSheet::PasteBlock() {
    const QString text = PastedText();
    if (text.isEmpty() || posting) return;
    CancelInput();
    const CellBlock lines = TextToCellBlock(text);
    // A single value fills the selection; a block begins at its top left corner.
    TGridRect target = GetSelection();
    const bool single = lines.size() == 1 && lines.front().size() == 1;
    if (!single) target.Bottom = target.Top + static_cast<int>(lines.size()) - 1;
    const QList<int> own = OwnColumns();
    bool leavesOut = false;
    ChangeBlock([&] {
        for (int row = target.Top; row <= target.Bottom; ++row) {
            if (single && IsFolded(row)) continue;
            const QStringList& line = lines[single ? 0 : row - target.Top];
            const int last =
                single ? target.Right : target.Left + static_cast<int>(line.size()) - 1;
            for (int col = target.Left; col <= last; ++col) {
                const std::string value =
                    StoredText(line[single ? 0 : col - target.Left].trimmed());
                const int place = own.isEmpty() ? col : own.value(col - target.Left);
                if (place > 0)
                    PasteCell(place, row, value);
                else
                    leavesOut |= !value.empty();
            }
        }
    });
    if (leavesOut)
        Tell(target.Left, target.Top,
             "Copied from other columns than are here: some values were left out.");
}

// As if each cell were emptied by itself; lists and ticks keep theirs.
void TPropSheet::EmptyBlock() {
    ChangeBlock([this, cells = GetSelection()] {
        for (int row = cells.Top; row <= cells.Bottom; ++row)
            for (int col = cells.Left; col <= cells.Right; ++col)
                if (const eRowType type = RowInfo(row).RowType;
                    IsEnabledCell(col, row) && !IsFolded(row) &&
                    (IsTextRow(type) || IsNumberRow(type)))
                    EnterText(col, row, {}, {});
    });
}

void TPropSheet::ChangeBlock(const std::function<void()>& change) {
    const auto post = [&] {
        const Posting underWay;
        change();
    };
    if (OnChangeBlock)
        OnChangeBlock(post);
    else
        post();
    ShowInput();
}

// As if the text were typed or chosen; cells that take none, and empty texts, are left alone.
void TPropSheet::PasteCell(int col, int row, const std::string& text) {
    if (text.empty() || col >= ColCount() || row >= RowCount() || !IsEnabledCell(col, row)) return;
    const TRowInfo& info = RowInfo(row);
    const auto choose = [&](const std::vector<std::string>& choices, bool dynamic) {
        const auto chosen = std::find(choices.begin(), choices.end(), text);
        if (chosen == choices.end()) return Refuse(col, row, text);
        PostValue(col, row, text, dynamic ? 0 : static_cast<int>(chosen - choices.begin()));
    };
    switch (info.RowType) {
    case riCombo: return choose(info.ComboValues, false);
    case riComboDyn: {
        std::vector<std::string> choices;
        if (OnGetStrings) OnGetStrings(col, row, choices);
        return choose(choices, true);
    }
    case riComboEx:
        if (const std::optional<int> choice = TypedChoice(col, row, text))
            return PostValue(col, row, IntToAnsiStr(*choice), *choice);
        return Refuse(col, row, text);
    case riCheck: // "0" or "1", as copied: the rest of a column of numbers ticks nothing
        if ((text == "0" || text == "1") && (text == "1") != (getCellLong(col, row) != 0))
            PressCell(col, row);
        return;
    case riColor: return PostValue(col, row, text, StrToIntLoose(text));
    case riOutput:
    case riDisabled:
    case riComboEdit:
    case riButton: return;
    default: {
        const bool calculated = CellState(col, row) != csOverride;
        std::string typed = text;
        if (info.RowType != riMemo) std::ranges::replace(typed, '\n', ' ');
        return EnterText(col, row, typed, calculated ? GetCells(col, row) : std::string());
    }
    }
}

// Of a drawn choice, whose place in the list nobody knows: "2RL" are two lanes, and "2" two as
// well.
std::optional<int> TPropSheet::TypedChoice(int col, int row, const std::string& text) const {
    if (!OnChoiceKey || text.find_last_of("0123456789") != 0) return std::nullopt;
    std::optional<int> choice = 0;
    for (const char key : text)
        if (choice) choice = OnChoiceKey(col, row, *choice, key);
    return choice;
}

// ---- mouse ----

bool TPropSheet::SelectByHeader(TGridCoord cell) {
    if (cell.X > 0 && cell.Y > 0) return false;
    PostInput(); // first, since the refill puts the cursor back
    if (ColCount() < 2 || RowCount() < 2) return true;
    constexpr int kToTheEnd = std::numeric_limits<int>::max(); // at the next intersection, too
    SelectCells({std::max(cell.X, 1), std::max(cell.Y, 1), cell.X > 0 ? cell.X : kToTheEnd,
                 cell.Y > 0 ? cell.Y : kToTheEnd});
    // Asking tells the owner which cell is chosen, and the next refill goes back there. But the
    // name of a movement leads to the next intersection, where the cursor stays in its row.
    if (cell.X == 0 || GetColDirection(cell.X) == 0) CanSelectCell(Col(), Row());
    return true;
}

void TPropSheet::MouseDown(QMouseEvent& event) {
    const QPoint at = event.position().toPoint();
    const TGridCoord cell = MouseCoord(at.x(), at.y());
    const bool left = event.button() == Qt::LeftButton,
               twice = event.type() == QEvent::MouseButtonDblClick;
    if (left && !twice && cell.X >= 0 && (cell.X == 0 || cell.Y == 0)) {
        if (!IsActiveGrid()) setFocus(Qt::MouseFocusReason);
        SelectByHeader(cell);
        return;
    }
    PostInput();
    if (left && twice) { // a second click on a cell adds nothing to the first
        if (OnDblClick && (cell.X == 0 || cell.Y == 0)) OnDblClick();
        return;
    }
    if (OnEnterGrid) OnEnterGrid();
    const TSheetSetUp setUp(*this);
    try {
        TStringGrid2::MouseDown(event);
    } catch (const std::exception& error) { AddToActivityLog("Exception", error.what()); }
}

void TPropSheet::MouseUp(QMouseEvent& event) {
    const bool clicked = FGridState == gsSelecting; // false at the second release of a double click
    const QPoint at = event.position().toPoint();
    const TGridCoord cell = MouseCoord(at.x(), at.y());
    TStringGrid2::MouseUp(event); // may scroll, so the cell is looked up before
    if (cell.X < 0) return;
    const bool onCurrent = GetSelection() == TGridRect{cell.X, cell.Y, cell.X, cell.Y};
    if (clicked && onCurrent) PressCell(cell.X, cell.Y);
    int button = 2;
    if (event.button() == Qt::LeftButton) button = 0;
    if (event.button() == Qt::RightButton) button = 1;
    if (OnMouseClick) OnMouseClick(cell.X, cell.Y, button);
}

// ---- scrolling: the current cell stays in view ----

void TPropSheet::ModifyScrollBar(TScrollBarKind bar, TScrollCode code, int position) {
    TStringGrid2::ModifyScrollBar(bar, code, position);
    if (IsSettingUp()) return;
    const TGridLayout layout = Layout();
    const int col = std::clamp(Col(), layout.Cols.FirstCell, layout.Cols.LastFullCell);
    const int row = std::clamp(Row(), layout.Rows.FirstCell, layout.Rows.LastFullCell);
    if (col != Col() || row != Row()) SetCurrentCell(col, row, true, false);
}

// By one line.
void TPropSheet::wheelEvent(QWheelEvent* event) {
    event->accept();
    mWheeledAt = event->globalPosition().toPoint();
    if (const int notch = WheelNotch(*event, *this))
        ModifyScrollBar(sbVertical, notch < 0 ? scLineDown : scLineUp, 0);
}

void TPropSheet::TopLeftMovedNotify(const TGridLayout& layout) {
    TStringGrid2::TopLeftMovedNotify(layout);
    PlaceInput();
    if (mLongStringRow >= layout.Rows.FirstCell) // its texts stand against the edge
        for (int row = layout.Rows.FirstCell; row <= mLongStringRow; ++row)
            if (RowInfo(row).RowType == riLongString)
                InvalidateGridRect({0, row, ColCount() - 1, row});
}

// ---- colours ----

void TPropSheet::SelectColor(int col, int row) {
    TColorSel picker(this);
    picker.SetGridOrdering(go25x48);
    const QRect cell = CellRect(col, row);
    QPoint at = viewport()->mapToGlobal(QPoint(cell.right() + 1, cell.top() - picker.height() / 2));
    if (screen() && at.x() + picker.width() > screen()->geometry().right())
        at.setX(viewport()->mapToGlobal(cell.topLeft()).x() - picker.width());
    Colour colour = getCellLong(col, row);
    if (picker.Show2(colour, go25x48, at)) PostValue(col, row, IntToAnsiStr(colour), colour);
}

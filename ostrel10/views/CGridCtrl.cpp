#include "CGridCtrl.h"
#include "CellBlock.h"
#include "CommonExceptionsUnit.h"
#include "EntryNotice.h"
#include "NumberInput.h"
#include "StoredText.h"
#include "TextFields.h"
#include "TypingPlace.h"
#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPainter>
#include <QRegularExpression>
#include <QScrollBar>
#include <QStyleOption>
#include <QWidgetAction>

namespace ostrel {

namespace {

constexpr QSize kPictureSize(38, 18);

class PictureList : public QListWidget {
    bool focusNextPrevChild(bool /*next*/) override { // Tab takes the marked picture, as Enter does
        Q_EMIT activated(currentIndex());
        return true;
    }
};

} // namespace

CGridCtrl::CGridCtrl(QWidget* parent) : TStringGrid2(parent), editor(new QLineEdit(viewport())) {
    SetOptions(
        {goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine, goRangeSelect, goThumbTracking});
    SetDefaultRowHeight(18);
    setFocusPolicy(Qt::StrongFocus); // a wheel that passes by leaves the focus where it is
    SetLineColors(QColor(220, 224, 228), kTitleLines);
    KeepOneValueIn(*editor);
    editor->setFrame(false);
    editor->setAlignment(Qt::AlignCenter);
    editor->hide();
    editor->installEventFilter(this);
    horizontalScrollBar()->installEventFilter(this);
}

void CGridCtrl::SetEditable(bool on) {
    EndEdit();
    editable = on;
}

// ---- changes ----

bool CGridCtrl::Store(int row, int col, const std::string& text) {
    const std::string before = GetCells(col, row);
    if (text == before) return true;
    SetCells(col, row, text);
    if (OnEndEdit && OnEndEdit(row, col) >= 0) return true;
    SetCells(col, row, before);
    TellRefused(*viewport(), ShownText(text), CellRect(col, row));
    return false;
}

void CGridCtrl::Clear(int row, int col) {
    if (KindOf(row, col) != CellKind::Text || GetCells(col, row).empty()) return;
    if (!OnDelete)
        Store(row, col, "");
    else if (OnDelete(row, col) >= 0)
        SetCells(col, row, "");
}

bool CGridCtrl::Enter(int row, int col, const std::string& text) {
    bool stored = text == GetCells(col, row);
    if (editable && !stored && InOneStep) InOneStep([&] { stored = Store(row, col, text); });
    return stored;
}

std::vector<int> CGridCtrl::ShownRows(int first, int last) const {
    std::vector<int> rows;
    for (int row = first; row <= last; ++row)
        if (GetRowHeights(row) > 0 && KindOf(row, FixedCols()) != CellKind::Title)
            rows.push_back(row);
    return rows;
}

std::vector<int> CGridCtrl::ShownCols(int row, int first, int last) const {
    std::vector<int> cols;
    for (int col = MergedCells(first, row).Left; col <= last; ++col)
        if (GetColWidths(col) > 0 && MergedCells(col, row).Left == col) cols.push_back(col);
    return cols;
}

void CGridCtrl::DeleteSelection() {
    const TGridRect block = GetSelection();
    std::vector<TGridCoord> filled;
    for (const int row : ShownRows(block.Top, block.Bottom))
        for (const int col : ShownCols(row, block.Left, block.Right))
            if (KindOf(row, col) == CellKind::Text && !GetCells(col, row).empty())
                filled.push_back({col, row});
    if (!editable || filled.empty() || !InOneStep) return;
    InOneStep([&] {
        for (const auto [col, row] : filled) Clear(row, col);
    });
}

// ---- the clipboard ----

bool CGridCtrl::CanPaste() const {
    return editable && HasTextToPaste();
}

void CGridCtrl::OnEditCopy() {
    EndEdit();
    const TGridRect block = GetSelection();
    QString text;
    for (const int row : ShownRows(block.Top, block.Bottom)) {
        QStringList fields;
        for (const int col : ShownCols(row, block.Left, block.Right))
            fields << ShownText(GetCells(col, row));
        text += fields.join('\t') + '\n';
    }
    QApplication::clipboard()->setText(text);
}

void CGridCtrl::OnEditCut() {
    OnEditCopy();
    DeleteSelection();
}

// What divides pasted lines: tabs, as spreadsheets do, or commas. These belong to the numbers where
// each line is one: "12,5" where decimals follow a comma, elsewhere "1,250". No quarter of an hour
// has 10,000 vehicles, so "95,110" are two, and so are "0,110".
static QChar DividerOf(const QStringList& lines) {
    const auto hasTab = [](const QString& line) { return line.contains('\t'); };
    const auto isOneNumber = [](const QString& line) {
        static const QRegularExpression inGroups("^\\s*[1-9],\\d{3}(\\.\\d*)?\\s*$");
        if (!line.contains(',')) return true;
        return ShownPoint() == ',' ? TypedNumber(line, 0).has_value()
                                   : inGroups.match(line).hasMatch();
    };
    return std::ranges::any_of(lines, hasTab) || std::ranges::all_of(lines, isOneNumber) ? '\t'
                                                                                         : ',';
}

static bool SaysNoCount(const QString& field) {
    static const QStringList marks{"-", "--", "n/a", "na"};
    return marks.contains(field.toLower());
}

void CGridCtrl::OnEditPaste() {
    EndEdit();
    if (!CanPaste() || !InOneStep) return;
    // an empty line keeps its row
    QStringList lines = PastedText().remove('\r').split('\n');
    if (lines.back().isEmpty()) lines.removeLast();
    const TGridRect block = GetSelection();
    const TGridAxisLayout hours = Layout().Rows;
    if (block.Top > hours.LastFullCell || block.Bottom < hours.FirstCell)
        ScrollIntoView({block.Left, block.Top});
    const std::vector<int> rows = ShownRows(block.Top, RowCount() - 1);
    const QChar divider = DividerOf(lines);
    InOneStep([&] {
        for (int line = 0; line < std::min<qsizetype>(lines.size(), std::ssize(rows)); ++line) {
            const QStringList fields = lines[line].split(divider);
            const std::vector<int> cols = ShownCols(rows[line], block.Left, ColCount() - 1);
            for (int i = 0; i < std::min<qsizetype>(fields.size(), std::ssize(cols)); ++i) {
                const QString field = fields[i].trimmed();
                if (field.isEmpty() || (holdsCounts && SaysNoCount(field)))
                    Clear(rows[line], cols[i]);
                else
                    Store(rows[line], cols[i], StoredText(field));
            }
        }
    });
}

// ---- editing a cell ----

void CGridCtrl::Activate(const QString& typed) {
    const auto [col, row] = MergedCells(Col(), Row()).TopLeft();
    if (!editable || GetColWidths(col) == 0) return;
    switch (KindOf(row, col)) {
    case CellKind::Title: return;
    case CellKind::PictureList: return ChoosePicture();
    case CellKind::Check:
        if (typed.trimmed().isEmpty()) Enter(row, col, GetCells(col, row) == "1" ? "0" : "1");
        return;
    case CellKind::Text:
        ScrollIntoView({col, row});
        edited = TGridCoord{col, row};
        editor->setGeometry(GridRectToClientRect(MergedCells(col, row), false));
        editor->setText(ShownText(GetCells(col, row)));
        editor->show();
        editor->setFocusProxy(nullptr);
        editor->setFocus();
        editor->selectAll();
        if (!typed.isEmpty()) editor->insert(typed);
    }
}

void CGridCtrl::ChoosePicture() {
    const int col = Col(), row = Row();
    const std::vector<int> choices = Choices(row, col);
    QMenu menu(this);
    auto* list = new PictureList;
    list->setIconSize(kPictureSize);
    list->setStyleSheet("QListView{border:0;selection-background-color:#c9e2f6}");
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setFixedSize(kPictureSize.width() + 34, 9 * (kPictureSize.height() + 4) + 2);
    for (const int choice : choices) {
        QPixmap picture(kPictureSize * devicePixelRatio());
        picture.setDevicePixelRatio(devicePixelRatio());
        picture.fill(Qt::transparent);
        QPainter canvas(&picture);
        DrawPicture(canvas, QRect({}, kPictureSize), choice);
        canvas.end();
        auto* item = new QListWidgetItem(picture, "", list);
        item->setSizeHint(kPictureSize + QSize(0, 4));
        if (choice == ToInteger(GetCells(col, row))) list->setCurrentItem(item);
    }
    std::optional<int> chosen;
    for (const auto picked : {&QListWidget::clicked, &QListWidget::activated})
        connect(list, picked, &menu,
                [&](const QModelIndex& item) { chosen = choices[item.row()], menu.close(); });
    auto* holder = new QWidgetAction(&menu);
    holder->setDefaultWidget(list);
    menu.addAction(holder);
    list->setFocus();
    menu.exec(viewport()->mapToGlobal(CellRect(col, row).bottomLeft()));
    if (chosen) Enter(row, col, std::to_string(*chosen));
}

void CGridCtrl::EndEdit() {
    if (editor->isHidden()) return;
    const auto cell = std::exchange(edited, std::nullopt);
    const QWidget* keys = window()->focusWidget(); // hasFocus() is false behind another window
    if (!keys || keys == editor) setFocus();
    // A page that comes back gives the keys to whoever had them last, which may be this hidden
    // editor.
    editor->setFocusProxy(this);
    editor->hide();
    if (cell) Enter(cell->Y, cell->X, StoredText(editor->text()));
}

bool CGridCtrl::EditorKey(const QKeyEvent& event) {
    if (event.matches(QKeySequence::Paste) && PastesSeveralCells()) return OnEditPaste(), true;
    const bool atStart = editor->cursorPosition() == 0,
               atEnd = editor->cursorPosition() == editor->text().size();
    uint16_t move = Key::None;
    switch (event.key()) {
    case Qt::Key_Escape: edited.reset(); break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Down: move = Key::Down; break;
    case Qt::Key_Up: move = Key::Up; break;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (editor->hasSelectedText() || !(event.key() == Qt::Key_Left ? atStart : atEnd))
            return false;
        move = KeyCodeOf(event);
        break;
    default: return false;
    }
    EndEdit();
    if (move != Key::None) KeyDown(move, {});
    return true;
}

bool CGridCtrl::eventFilter(QObject* watched, QEvent* event) {
    if (wheelNeedsFocus && watched == horizontalScrollBar() && event->type() == QEvent::Wheel) {
        event->ignore(); // the page has only carried the bar under the mouse
        return true;
    }
    if (watched != editor || !edited) return TStringGrid2::eventFilter(watched, event);
    bool used = false;
    Guarded([&] {
        if (event->type() == QEvent::FocusOut) EndEdit();
        if (event->type() == QEvent::KeyPress) used = EditorKey(*static_cast<QKeyEvent*>(event));
        if (event->type() != QEvent::ShortcutOverride) return;
        // a command that reads the study finds what was typed
        const auto* pressed = static_cast<QKeyEvent*>(event);
        if (pressed->matches(QKeySequence::Save) || pressed->matches(QKeySequence::Print))
            EndEdit();
    });
    return used;
}

// ---- keys and mouse ----

bool CGridCtrl::KeyDown(uint16_t key, Shift shift) {
    if (key == Key::Delete && !shift) return DeleteSelection(), true;
    if (key == Key::F2 || key == Key::Enter) return Activate(), true;
    const int beyond = Row() + (key == Key::Down) - (key == Key::Up);
    if (beyond < FixedRows() || beyond >= RowCount() || beyond == Row() || shift)
        return TStringGrid2::KeyDown(key, shift);
    const std::vector<int> rows = key == Key::Down ? ShownRows(beyond, RowCount() - 1)
                                                   : ShownRows(FixedRows(), beyond); // past titles
    if (rows.empty()) return true;
    const int row = key == Key::Down ? rows.front() : rows.back();
    FocusCellAt(MergedCells(Col(), row).Left, row, true);
    return true;
}

void CGridCtrl::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::SelectAll))
        return SetSelection({FixedCols(), FixedRows(), ColCount() - 1, RowCount() - 1});
    if (!TypesCharacter(*event)) return TStringGrid2::keyPressEvent(event);
    const TGridRect block = GetSelection(); // what is typed goes where a pasted one begins
    if (!block.IsOneCell()) FocusCellAt(block.Left, block.Top, true);
    Activate(event->text());
}

bool CGridCtrl::focusNextPrevChild(bool next) {
    EndEdit();
    const auto [col, row] = NextTabCell(!next);
    const auto here = std::pair(Row(), Col()), there = std::pair(row, col);
    if (!editable || (next ? there <= here : there >= here))
        return TStringGrid2::focusNextPrevChild(next);
    FocusCellAt(col, row, true);
    return true;
}

void CGridCtrl::ScrollIntoView(TGridCoord cell) {
    TStringGrid2::ScrollIntoView(cell);
    const QRect place = CellRect(cell.X, cell.Y);
    const bool byMouse = FGridState != gsNormal; // the page stays under it
    if (OnScrollIntoView && !byMouse && !place.isEmpty()) OnScrollIntoView(place);
}

void CGridCtrl::MouseDown(QMouseEvent& event) {
    EndEdit();
    TStringGrid2::MouseDown(event);
    const auto [col, row] = MouseCoord(event.pos().x(), event.pos().y());
    if (event.button() != Qt::LeftButton || event.modifiers() || col < FixedCols() ||
        row < FixedRows())
        return;
    const CellKind kind = KindOf(row, col);
    if (kind == CellKind::Title ||
        (kind == CellKind::Text && event.type() != QEvent::MouseButtonDblClick))
        return;
    MouseUp(event); // it is no drag
    Activate();
}

void CGridCtrl::wheelEvent(QWheelEvent* event) {
    const bool forThePage =
        wheelNeedsFocus && (!IsActiveGrid() || !verticalScrollBar()->isVisible());
    forThePage ? event->ignore() : TStringGrid2::wheelEvent(event);
}

// ---- painting ----

void CGridCtrl::GetSelectedLook(TCellLook& look) const {
    if (IsActiveGrid()) look.back = QColor(0xc9, 0xe2, 0xf6);
}

void CGridCtrl::PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                          TGridDrawState state) {
    const CellKind kind = state.Has(gdFixed) ? CellKind::Title : KindOf(row, col);
    if (kind == CellKind::Text || kind == CellKind::Title)
        return TStringGrid2::PaintCell(canvas, col, row, place, state);
    const int value = ToInteger(GetCells(col, row));
    QStyleOptionButton option;
    option.initFrom(this);
    option.state = QStyle::State_Enabled;
    if (kind == CellKind::Check) {
        option.rect = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {13, 13}, place);
        const QStyle::StateFlag ticked = value ? QStyle::State_On : QStyle::State_Off;
        option.state |= value < 0 ? QStyle::State_NoChange : ticked;
        return style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &option, &canvas);
    }
    option.rect = QRect(place.right() - 10, place.top(), 10, place.height());
    style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &canvas);
    DrawPicture(canvas, place.adjusted(0, 0, -10, 0), value);
}

} // namespace ostrel

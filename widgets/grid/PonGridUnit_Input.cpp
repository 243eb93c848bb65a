#include "PonGridUnit.h"
#include <QApplication>
#include <QClipboard>
#include <QCursor>
#include <QMouseEvent>
#include <QWheelEvent>

// ---- keyboard ----

struct TCustomGrid2::Move {
    TGridCoord current, topLeft;
    bool known = true; // the key moves something
};

bool TCustomGrid2::focusNextPrevChild(bool next) {
    return FOptions.Has(goTabs) && !FOptions.Has(goRowSelect)
               ? false
               : QAbstractScrollArea::focusNextPrevChild(next);
}

void TCustomGrid2::keyPressEvent(QKeyEvent* event) {
    const uint16_t key = KeyCodeOf(*event);
    event->setAccepted(key != Key::None && KeyDown(key, ShiftOf(*event)));
    if (event->isAccepted()) return;
    if (FOptions.Has(goEditing) && event->matches(QKeySequence::Paste)) {
        if (!QApplication::clipboard()->text().isEmpty()) ShowCellEditor();
        if (EditorVisible()) QApplication::sendEvent(FEditor->control, event);
        event->accept();
    } else if (key == Key::Enter && FOptions.Has(goEditing) && !FOptions.Has(goAlwaysShowEditor)) {
        FEditorMode ? HideCellEditor() : ShowCellEditor();
        event->accept();
    } else if (FOptions.Has(goEditing) &&
               !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) &&
               (key == Key::Back ||
                (!event->text().isEmpty() && event->text().front().isPrint()))) {
        ShowCellEditorWithChar(key == Key::Back ? QString() : event->text());
        event->accept();
    }
}

// The line itself, or the next one in this direction that is not hidden; the old way back when
// there is none.
int TCustomGrid2::ShownLine(const TGridAxisLayout& axis, int line, int direction) const {
    line = std::clamp(line, axis.FixedCount, axis.CellCount - 1);
    for (int step : {direction, -direction})
        for (int i = line; i >= axis.FixedCount && i < axis.CellCount; i += step)
            if (axis.CellExtent(i) > 0) return i;
    return line;
}

void TCustomGrid2::MoveWithCtrl(uint16_t key, const TGridLayout& layout, Move& move) const {
    const int pageWidth = std::max(1, layout.Cols.LastFullCell - FTopLeft.X);
    const auto page = [&](int direction) {
        if (FOptions.Has(goRowSelect)) return;
        move.current.X += direction * pageWidth;
        move.topLeft.X += direction * pageWidth;
    };
    switch (key) {
    case Key::Up: --move.topLeft.Y; break;
    case Key::Down: ++move.topLeft.Y; break;
    case Key::Left: page(-1); break;
    case Key::Right: page(1); break;
    case Key::PageUp: move.current.Y = FTopLeft.Y; break;
    case Key::PageDown: move.current.Y = layout.Rows.LastFullCell; break;
    case Key::Home: move.current = {FFixedCols, FFixedRows}; break;
    case Key::End: move.current = {FColCount - 1, FRowCount - 1}; break;
    default: move.known = false;
    }
}

void TCustomGrid2::MovePlain(uint16_t key, const TGridLayout& layout, Move& move) const {
    const bool rowSelect = FOptions.Has(goRowSelect);
    const int pageHeight = std::max(1, layout.Rows.LastFullCell - FTopLeft.Y);
    const TGridRect here = MergedCells(FCurrent.X, FCurrent.Y);
    switch (key) {
    case Key::Up: move.current.Y = here.Top - 1; break;
    case Key::Down: move.current.Y = here.Bottom + 1; break;
    case Key::Left:
        (rowSelect ? move.current.Y : move.current.X) = (rowSelect ? here.Top : here.Left) - 1;
        break;
    case Key::Right:
        (rowSelect ? move.current.Y : move.current.X) = (rowSelect ? here.Bottom : here.Right) + 1;
        break;
    case Key::PageDown: move.current.Y += pageHeight, move.topLeft.Y += pageHeight; break;
    case Key::PageUp: move.current.Y -= pageHeight, move.topLeft.Y -= pageHeight; break;
    case Key::Home:
        if (rowSelect)
            move.current.Y = FFixedRows;
        else
            move.current.X = FFixedCols;
        break;
    case Key::End:
        if (rowSelect)
            move.current.Y = FRowCount - 1;
        else
            move.current.X = FColCount - 1;
        break;
    default: move.known = false;
    }
}

// The next cell at which Tab stops, row by row and round the end; the present one when there is no
// other.
TGridCoord TCustomGrid2::NextTabCell(bool back) {
    const auto stopsAt = [this](TGridCoord cell) {
        return GetTabStops(cell.X) && GetColWidths(cell.X) > 0 && GetRowHeights(cell.Y) > 0 &&
               MergedCells(cell.X, cell.Y).TopLeft() == cell && IsTabStopCell(cell.X, cell.Y);
    };
    TGridCoord next = FCurrent;
    const int64_t cells = int64_t{FColCount - FFixedCols} * (FRowCount - FFixedRows);
    for (int64_t tried = 0; tried < cells; ++tried) {
        next.X += back ? -1 : 1;
        if (next.X < FFixedCols || next.X >= FColCount) {
            next.X = back ? FColCount - 1 : FFixedCols;
            next.Y += back ? -1 : 1;
            if (next.Y < FFixedRows || next.Y >= FRowCount)
                next.Y = back ? FRowCount - 1 : FFixedRows;
        }
        if (stopsAt(next)) return next;
    }
    return FCurrent;
}

bool TCustomGrid2::KeyDown(uint16_t key, Shift shift) {
    if (OnKeyDown && OnKeyDown(key, shift)) return true;
    if (!GridAcceptsKey(key, shift)) return true;
    if (key == Key::Escape && EditorVisible() && FEditor->text() != FOpenedText) {
        FEditor->load(FOpenedText);
        PostEditorText();
        return true; // with nothing to take back it is the window's key
    }
    const TGridLayout layout = Layout();
    Move move{FCurrent, FTopLeft};
    bool extend = shift.testFlag(Qt::ShiftModifier);
    if (key == Key::Tab && !shift.testFlag(Qt::AltModifier)) {
        if (!FOptions.Has(goTabs)) return false;
        move.current = NextTabCell(extend);
        extend = false;
    } else if (key == Key::F2 && FOptions.Has(goEditing)) {
        SetEditorMode(true);
        return true;
    } else if (shift.testFlag(Qt::ControlModifier)) {
        MoveWithCtrl(key, layout, move);
    } else if (!shift.testFlag(Qt::AltModifier)) {
        MovePlain(key, layout, move);
    } else {
        return false;
    }
    if (!move.known) return false;

    const TGridCoord furthest = LastTopLeftFor({FColCount - 1, FRowCount - 1});
    SetTopLeft(std::clamp(move.topLeft.X, FFixedCols, std::max(FFixedCols, furthest.X)),
               std::clamp(move.topLeft.Y, FFixedRows, std::max(FFixedRows, furthest.Y)));
    TGridCoord next{ShownLine(layout.Cols, move.current.X, move.current.X < FCurrent.X ? -1 : 1),
                    ShownLine(layout.Rows, move.current.Y, move.current.Y < FCurrent.Y ? -1 : 1)};
    if (!extend) next = MergedCells(next.X, next.Y).TopLeft();
    if (next != FCurrent) FocusCellAt(next.X, next.Y, !extend);
    return true;
}

// ---- mouse ----

void TCustomGrid2::mousePressEvent(QMouseEvent* event) {
    const Qt::MouseButtons held = QApplication::mouseButtons();
    MouseDown(*event);
    if (held == QApplication::mouseButtons()) return;
    FGridState = gsNormal; // a question has taken the release
    FTimer.stop();
}
void TCustomGrid2::mouseMoveEvent(QMouseEvent* event) {
    MouseMove(*event);
}
void TCustomGrid2::mouseReleaseEvent(QMouseEvent* event) {
    MouseUp(*event);
}
void TCustomGrid2::mouseDoubleClickEvent(QMouseEvent* event) {
    MouseDown(*event);
}

void TCustomGrid2::MouseDown(QMouseEvent& event) {
    RemoveCellEditor();
    if (!IsActiveGrid()) setFocus(Qt::MouseFocusReason);
    if (event.button() != Qt::LeftButton) return;
    if (event.type() == QEvent::MouseButtonDblClick) {
        if (OnDblClick) OnDblClick();
        return;
    }
    const QPoint at = event.position().toPoint();
    CalcSizingHit(at.x(), at.y());
    if (FSizingHit != gsNormal) {
        FGridState = FSizingHit;
        InvalidateAll();
        return;
    }
    const TGridCoord cell = MouseCoord(at.x(), at.y());
    if (cell.X < 0 || BeginMoving(cell) || cell.X < FFixedCols || cell.Y < FFixedRows) return;
    if (FOptions.Has(goEditing)) {
        if (cell == FCurrent) {
            ShowCellEditor();
        } else {
            SetCurrentCell(cell.X, cell.Y, true, true);
            SyncCellEditor();
        }
        if (OnClick) OnClick();
        return;
    }
    FGridState = gsSelecting;
    FTimer.start();
    if (event.modifiers().testFlag(Qt::ShiftModifier))
        SetAnchorCell(cell);
    else
        SetCurrentCell(cell.X, cell.Y, true, false);
}

bool TCustomGrid2::BeginMoving(TGridCoord cell) {
    const bool row = FOptions.Has(goRowMoving) && cell.X < FFixedCols && cell.Y >= FFixedRows;
    const bool col = FOptions.Has(goColMoving) && cell.Y < FFixedRows && cell.X >= FFixedCols;
    if (!row && !col) return false;
    FGridState = row ? gsRowMoving : gsColMoving;
    FMoveIndex = FMovePos = row ? cell.Y : cell.X;
    FTimer.start();
    InvalidateAll();
    return true;
}

void TCustomGrid2::MouseMove(QMouseEvent& event) {
    const QPoint at = event.position().toPoint();
    const TGridLayout layout = Layout();
    const TGridCoord cell = MouseCoord(at.x(), at.y());
    const bool near = cell.X >= FFixedCols && cell.Y >= FFixedRows &&
                      cell.X <= layout.Cols.LastFullCell + 1 &&
                      cell.Y <= layout.Rows.LastFullCell + 1;
    switch (FGridState) {
    case gsNormal: return UpdateSizingCursor(at);
    case gsSelecting:
        if (near && cell != FAnchor) SetAnchorCell(cell);
        return;
    case gsRowSizing:
    case gsColSizing:
        FSizingPos = (FGridState == gsRowSizing ? at.y() : at.x()) + FSizingOfs;
        return InvalidateAll();
    case gsRowMoving: return DragMoveLine(at.y(), layout.Rows.LineAt(at.y()), true);
    case gsColMoving: return DragMoveLine(at.x(), layout.Cols.LineAt(at.x()), false);
    }
}

void TCustomGrid2::MouseUp(QMouseEvent& event) {
    const TGridState ended = FGridState;
    if (ended == gsSelecting) {
        MouseMove(event);
        // While the button was down, scrolling would have brought another cell under the pointer.
        ScrollIntoView({FOptions.Has(goRowSelect) ? FTopLeft.X : Anchor().X, Anchor().Y});
    }
    FGridState = gsNormal;
    FTimer.stop();
    switch (ended) {
    case gsRowSizing:
    case gsColSizing:
        FGridState = ended;
        EndSizing();
        break;
    case gsRowMoving: MoveRowTo(FMoveIndex, FMovePos); break;
    case gsColMoving: MoveColumnTo(FMoveIndex, FMovePos); break;
    default: break;
    }
    if (ended != gsNormal && ended != gsSelecting) InvalidateAll();
    SyncCellEditor();
    if (ended == gsSelecting && OnClick) OnClick();
}

void TCustomGrid2::TimerTick() {
    const QPoint at = viewport()->mapFromGlobal(QCursor::pos());
    const TGridLayout layout = Layout();
    if (FGridState == gsRowMoving) return DragMoveLine(at.y(), layout.Rows.LineAt(at.y()), true);
    if (FGridState == gsColMoving) return DragMoveLine(at.x(), layout.Cols.LineAt(at.x()), false);
    if (FGridState != gsSelecting) return;
    const auto direction = [](const TGridAxisLayout& axis, int position) {
        if (position < axis.FixedEnd) return -1;
        return position >= axis.CellsEnd ? 1 : 0;
    };
    const int across = direction(layout.Cols, at.x()), down = direction(layout.Rows, at.y());
    if (across || down) AutoScrollTick(across, down);
}

void TCustomGrid2::AutoScrollTick(int across, int down) {
    const TGridCoord anchor = Anchor(),
                     next{std::clamp(anchor.X + across, FFixedCols, FColCount - 1),
                          std::clamp(anchor.Y + down, FFixedRows, FRowCount - 1)};
    if (next == anchor) return;
    SetAnchorCell(next);
    ScrollIntoView(next);
}

void TCustomGrid2::wheelEvent(QWheelEvent* event) {
    const bool across =
        event->angleDelta().y() == 0 || event->modifiers().testFlag(Qt::ShiftModifier);
    const int delta =
        across && event->angleDelta().x() != 0 ? event->angleDelta().x() : event->angleDelta().y();
    FWheelRest += delta * QApplication::wheelScrollLines();
    constexpr int kNotch = 120;
    for (; FWheelRest <= -kNotch; FWheelRest += kNotch)
        ModifyScrollBar(across ? sbHorizontal : sbVertical, scLineDown, 0);
    for (; FWheelRest >= kNotch; FWheelRest -= kNotch)
        ModifyScrollBar(across ? sbHorizontal : sbVertical, scLineUp, 0);
    event->accept();
}

void TCustomGrid2::resizeEvent(QResizeEvent*) {
    SyncScrollRange();
    SyncCellEditor();
}

void TCustomGrid2::changeEvent(QEvent* event) {
    QAbstractScrollArea::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::PaletteChange)
        InvalidateAll();
}

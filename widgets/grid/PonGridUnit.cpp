#include "PonGridUnit.h"
#include "PonInplaceEdit.h"
#include <QApplication>
#include <QScrollBar>

namespace {

constexpr int kTickMs = 60; // between two steps while the mouse is held beyond the edge
constexpr char kOutOfRange[] = "Grid index out of range";

} // namespace

TCustomGrid2::TCustomGrid2(QWidget* parent)
    : QAbstractScrollArea(parent), FFixedColor(palette().color(QPalette::Button)),
      FColor(palette().color(QPalette::Base)), FCellLineColor(0x80, 0x80, 0x80),
      FFixedLineColor(Qt::black) {
    setFocusPolicy(Qt::WheelFocus);
    setFrameShape(QFrame::StyledPanel);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    viewport()->setMouseTracking(true);
    viewport()->setFocusProxy(this);
    resize(FColCount * FDefaultColWidth, FRowCount * FDefaultRowHeight);
    ConnectScrollBar(sbHorizontal);
    ConnectScrollBar(sbVertical);
    FTimer.setInterval(kTickMs);
    connect(&FTimer, &QTimer::timeout, this, [this] { TimerTick(); });
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget*, const QWidget* now) {
        if (!now) return; // the program is in the background: everything stays as it is
        const bool inside = IsInside(now);
        if (inside == FWasInside) return;
        FWasInside = inside;
        inside ? EnterGrid() : ExitGrid();
    });
}

TCustomGrid2::~TCustomGrid2() {
    disconnect(qApp, nullptr, this, nullptr);
}

// ---- shape ----

void TCustomGrid2::CheckCell(int col, int row) const {
    if (col < 0 || col >= FColCount || row < 0 || row >= FRowCount)
        throw EInvalidGridOperation2(kOutOfRange);
}

void TCustomGrid2::SetColCount(int count) {
    count = std::max(count, 1);
    if (count == FColCount) return;
    if (count <= FFixedCols) SetFixedCols(count - 1);
    ResizeGrid(count, FRowCount);
    if (FOptions.Has(goRowSelect)) {
        FAnchor.X = FColCount - 1;
        InvalidateAll();
    }
}

void TCustomGrid2::SetRowCount(int count) {
    count = std::max(count, 1);
    if (count == FRowCount) return;
    if (count <= FFixedRows) SetFixedRows(count - 1);
    ResizeGrid(FColCount, count);
}

void TCustomGrid2::SetFixedCols(int count) {
    if (count == FFixedCols) return;
    if (count < 0) throw EInvalidGridOperation2(kOutOfRange);
    if (count >= FColCount)
        throw EInvalidGridOperation2("Fixed column count must be less than column count");
    FFixedCols = count;
    ResetPosition();
    SyncScrollRange();
    InvalidateAll();
}

void TCustomGrid2::SetFixedRows(int count) {
    if (count == FFixedRows) return;
    if (count < 0) throw EInvalidGridOperation2(kOutOfRange);
    if (count >= FRowCount)
        throw EInvalidGridOperation2("Fixed row count must be less than row count");
    FFixedRows = count;
    ResetPosition();
    SyncScrollRange();
    InvalidateAll();
}

void TCustomGrid2::SetDefaultColWidth(int width) {
    FColWidths.clear();
    FDefaultColWidth = width;
    ColWidthsChanged();
    InvalidateAll();
}

void TCustomGrid2::SetDefaultRowHeight(int height) {
    FRowHeights.clear();
    FDefaultRowHeight = height;
    RowHeightsChanged();
    InvalidateAll();
}

int TCustomGrid2::GetColWidths(int col) const {
    return col >= 0 && col < static_cast<int>(FColWidths.size()) ? FColWidths[col]
                                                                 : FDefaultColWidth;
}

int TCustomGrid2::GetRowHeights(int row) const {
    return row >= 0 && row < static_cast<int>(FRowHeights.size()) ? FRowHeights[row]
                                                                  : FDefaultRowHeight;
}

bool TCustomGrid2::GetTabStops(int col) const {
    return col < 0 || col >= static_cast<int>(FTabStops.size()) || FTabStops[col] != 0;
}

void TCustomGrid2::SetExtent(TExtentList& list, int count, int standard, int line, int value) {
    if (line < 0 || line >= count) throw EInvalidGridOperation2(kOutOfRange);
    if (list.empty()) SetExtentsCount(list, count, standard);
    list[line] = value;
}

void TCustomGrid2::SetColWidths(int col, int width) {
    if (col >= 0 && col < FColCount && GetColWidths(col) == width) return;
    SetExtent(FColWidths, FColCount, FDefaultColWidth, col, width);
    InvalidateAll();
    ColWidthsChanged();
}

void TCustomGrid2::SetRowHeights(int row, int height) {
    if (row >= 0 && row < FRowCount && GetRowHeights(row) == height) return;
    SetExtent(FRowHeights, FRowCount, FDefaultRowHeight, row, height);
    InvalidateAll();
    RowHeightsChanged();
}

void TCustomGrid2::SetTabStops(int col, bool stop) {
    SetExtent(FTabStops, FColCount, true, col, stop);
}

void TCustomGrid2::ColWidthsChanged() {
    SyncScrollRange();
    SyncCellEditor();
}

void TCustomGrid2::RowHeightsChanged() {
    SyncScrollRange();
    SyncCellEditor();
}

void TCustomGrid2::MergeCells(const TGridRect& cells) {
    CheckCell(cells.Left, cells.Top);
    CheckCell(cells.Right, cells.Bottom);
    std::erase_if(FMerged, [&](const TGridRect& m) {
        return m.Left <= cells.Right && m.Right >= cells.Left && m.Top <= cells.Bottom &&
               m.Bottom >= cells.Top;
    });
    if (!cells.IsOneCell()) FMerged.push_back(cells);
    InvalidateAll();
}

TGridRect TCustomGrid2::MergedCells(int col, int row) const {
    for (const TGridRect& merged : FMerged)
        if (merged.Contains(col, row)) return merged;
    return {col, row, col, row};
}

void TCustomGrid2::ResizeGrid(int colCount, int rowCount) {
    const TGridLayout before = Layout();
    const int oldCols = FColCount, oldRows = FRowCount;
    try {
        ChangeCounts(colCount, rowCount, before, oldCols, oldRows);
    } catch (...) {
        ChangeCounts(oldCols, oldRows, before, oldCols, oldRows);
        InvalidateAll();
        throw;
    }
}

void TCustomGrid2::ChangeCounts(int colCount, int rowCount, const TGridLayout& before, int oldCols,
                                int oldRows) {
    FColCount = colCount;
    FRowCount = rowCount;
    FFixedCols = std::min(FFixedCols, colCount - 1);
    FFixedRows = std::min(FFixedRows, rowCount - 1);
    if (!FColWidths.empty()) SetExtentsCount(FColWidths, colCount, FDefaultColWidth);
    if (!FTabStops.empty()) SetExtentsCount(FTabStops, colCount, true);
    if (!FRowHeights.empty()) SetExtentsCount(FRowHeights, rowCount, FDefaultRowHeight);
    std::erase_if(FMerged,
                  [&](const TGridRect& m) { return m.Right >= colCount || m.Bottom >= rowCount; });
    const TGridCoord last{colCount - 1, rowCount - 1};
    const TGridCoord current{std::min(FCurrent.X, last.X), std::min(FCurrent.Y, last.Y)};
    if (current != FCurrent) SetCurrentCell(current.X, current.Y, true, true);
    // whoever refused can't have the old one either
    if (FCurrent.X > last.X || FCurrent.Y > last.Y) FCurrent = current;
    if (FTopLeft != TGridCoord{before.Cols.FirstCell, before.Rows.FirstCell} ||
        colCount != oldCols || rowCount != oldRows)
        InvalidateAll();
    SyncScrollRange();
    GridSizeChanged(oldCols, oldRows);
}

void TCustomGrid2::ResetPosition() {
    FTopLeft = FCurrent = FAnchor = {FFixedCols, FFixedRows};
    if (FOptions.Has(goRowSelect)) FAnchor.X = FColCount - 1;
}

// ---- look ----

void TCustomGrid2::SetOptions(TGridOptions options) {
    if (options.Has(goRowSelect)) options -= goAlwaysShowEditor;
    if (options == FOptions) return;
    FOptions = options;
    if (!FEditorMode) options.Has(goAlwaysShowEditor) ? ShowCellEditor() : HideCellEditor();
    if (options.Has(goRowSelect)) SetCurrentCell(FCurrent.X, FCurrent.Y, true, false);
    SyncScrollRange();
    InvalidateAll();
}

void TCustomGrid2::SetFixedColor(const QColor& colour) {
    FFixedColor = colour;
    InvalidateAll();
}

void TCustomGrid2::SetColor(const QColor& colour) {
    FColor = colour;
    InvalidateAll();
}

void TCustomGrid2::SetLineColors(const QColor& cells, const QColor& fixed) {
    FCellLineColor = cells;
    FFixedLineColor = fixed;
    InvalidateAll();
}

void TCustomGrid2::SetBorderStyle(TBorderStyle style) {
    setFrameShape(style == bsSingle ? QFrame::StyledPanel : QFrame::NoFrame);
}

void TCustomGrid2::SetScrollBars(TScrollStyle style) {
    FScrollBars = style;
    const auto policy = [](bool may) {
        return may ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
    };
    setHorizontalScrollBarPolicy(policy(style == ssHorizontal || style == ssBoth));
    setVerticalScrollBarPolicy(policy(style == ssVertical || style == ssBoth));
    SyncScrollRange();
}

// ---- where the user is ----

// Fewer cells cut a block only until there are more again.
TGridCoord TCustomGrid2::Anchor() const {
    return {std::min(FAnchor.X, FColCount - 1), std::min(FAnchor.Y, FRowCount - 1)};
}

TGridRect TCustomGrid2::GetSelection() const {
    const TGridCoord anchor = Anchor();
    return {std::min(FCurrent.X, anchor.X), std::min(FCurrent.Y, anchor.Y),
            std::max(FCurrent.X, anchor.X), std::max(FCurrent.Y, anchor.Y)};
}

void TCustomGrid2::SetSelection(const TGridRect& selection) {
    const TGridRect before = GetSelection();
    FAnchor = selection.TopLeft();
    FCurrent = selection.BottomRight();
    SelectionMoved(before);
}

void TCustomGrid2::SelectCells(const TGridRect& cells) {
    const TGridRect before = GetSelection();
    FAnchor = cells.BottomRight();
    FCurrent = cells.TopLeft();
    SelectionMoved(before);
}

void TCustomGrid2::SetCurrentCell(int col, int row, bool moveAnchor, bool show) {
    CheckCell(col, row);
    if (!CanSelectCell(col, row)) return;
    const TGridRect before = GetSelection();
    const TGridCoord left = FCurrent;
    FCurrent = {col, row};
    if (!FOptions.Has(goAlwaysShowEditor)) HideCellEditor();
    if (moveAnchor || !FOptions.Has(goRangeSelect)) {
        FAnchor = FCurrent;
        if (FOptions.Has(goRowSelect)) FAnchor.X = FColCount - 1;
    }
    if (FOptions.Has(goRowSelect)) FCurrent.X = FFixedCols;
    if (show) ScrollIntoView(FCurrent);
    SelectionMoved(before);
    InvalidateCell(left.X, left.Y);
    InvalidateCell(col, row);
}

void TCustomGrid2::SetAnchorCell(TGridCoord cell) {
    if (!FOptions.Has(goRangeSelect) || FOptions.Has(goEditing))
        return SetCurrentCell(cell.X, cell.Y, true, false);
    const TGridRect before = GetSelection();
    FAnchor = cell;
    if (FOptions.Has(goRowSelect)) FAnchor.X = FColCount - 1;
    SelectionMoved(before);
}

void TCustomGrid2::FocusCellAt(int col, int row, bool moveAnchor) {
    SetCurrentCell(col, row, moveAnchor, true);
    SyncCellEditor();
    if (OnClick) OnClick();
}

void TCustomGrid2::SelectionMoved(const TGridRect& before) {
    const QRegion old = GridRectToClientRect(before, true);
    viewport()->update(old.xored(GridRectToClientRect(GetSelection(), true)));
}

void TCustomGrid2::InvalidateGridRect(const TGridRect& cells) {
    const TGridRect whole = cells.IsOneCell() ? MergedCells(cells.Left, cells.Top) : cells;
    viewport()->update(GridRectToClientRect(whole, true));
}

// ---- what the user of a TDrawGrid2 decides ----

void TDrawGrid2::PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                           TGridDrawState state) {
    if (OnDrawCell) OnDrawCell(canvas, col, row, place, state);
}

void TDrawGrid2::GetCellLook(int col, int row, TCellLook& look) {
    if (OnCellLook) OnCellLook(col, row, look);
}

bool TDrawGrid2::CanSelectCell(int col, int row) {
    bool can = true;
    if (OnSelectCell) OnSelectCell(col, row, can);
    return can;
}

bool TDrawGrid2::CanShowEditor() {
    bool can = TCustomGrid2::CanShowEditor();
    if (can && OnEditCell) OnEditCell(Col(), Row(), can);
    return can;
}

TCellEditor* TDrawGrid2::EditorOf(int col, int row) {
    return OnCellEditor ? OnCellEditor(col, row) : nullptr;
}

std::string TDrawGrid2::GetEditorText(int col, int row) {
    std::string value;
    if (OnGetEditText) OnGetEditText(col, row, value);
    return value;
}

void TDrawGrid2::SetEditorText(int col, int row, const std::string& value) {
    if (OnSetEditText) OnSetEditText(col, row, value);
}

std::string TDrawGrid2::GetEditorMask(int col, int row) {
    std::string value;
    if (OnGetEditMask) OnGetEditMask(col, row, value);
    return value;
}

void TDrawGrid2::ColumnMovedNotify(int from, int to) {
    if (OnColumnMoved) OnColumnMoved(from, to);
}

void TDrawGrid2::RowMovedNotify(int from, int to) {
    if (OnRowMoved) OnRowMoved(from, to);
}

void TDrawGrid2::TopLeftMovedNotify(const TGridLayout& layout) {
    TCustomGrid2::TopLeftMovedNotify(layout);
    if (OnTopLeftChanged) OnTopLeftChanged();
}

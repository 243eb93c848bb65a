#include "Arithmetic.h"
#include "PonGridUnit.h"
#include <QCursor>

namespace {

constexpr int kSizingZone = 7; // pixels around a line in which it can be taken hold of
constexpr int kMostLines = 134217726;

void AdjustIndexAfterMove(int& position, int from, int to) {
    if (position == from)
        position = to;
    else if (position >= std::min(from, to) && position <= std::max(from, to))
        position += from < to ? -1 : 1;
}

// The line whose end lies under the position; `end` becomes its place.
int LineEndingAt(const TGridAxisLayout& axis, int position, int& end) {
    const int back = axis.LineWidth <= kSizingZone - 1 ? (kSizingZone - axis.LineWidth) / 2 : 0;
    const int zone = axis.LineWidth <= kSizingZone - 1 ? kSizingZone : axis.LineWidth;
    int start = axis.FixedEnd;
    for (int line = axis.FirstCell; line < axis.CellCount; ++line) {
        if (axis.Span(line) == 0) continue;
        end = start + axis.CellExtent(line);
        if (end > axis.CellsEnd) break;
        if (position >= end - back && position <= end - back + zone) return line;
        start = end + axis.LineWidth;
    }
    end = axis.ClientExtent;
    const bool filled =
        axis.CellsEnd == axis.ClientExtent && axis.LastFullCell + 1 < axis.CellCount;
    return filled && position >= end - back && position <= end ? axis.LastFullCell + 1 : -1;
}

} // namespace

// ---- sizes of the lines ----

void ResizeExtents(TExtentList& list, int index, int amount, int standard) {
    if (amount == 0) return;
    const int count = static_cast<int>(list.size());
    if (index < 0 || index > count) throw EInvalidGridOperation2("Grid index out of range");
    const int changed = AddChk(count, amount);
    if (changed < 0) throw EInvalidGridOperation2("Too many rows or columns deleted");
    if (changed >= kMostLines) throw EInvalidGridOperation2("Grid too large for operation");
    list.resize(changed, standard);
    for (int line = index; line < changed; ++line) list[line] = standard;
}

void SetExtentsCount(TExtentList& list, int count, int standard) {
    const int before = static_cast<int>(list.size());
    ResizeExtents(list, before, count - before, standard);
}

void MoveExtentItem(TExtentList& list, int from, int to) {
    if (list.empty() || from == to) return;
    const int value = list.at(from);
    list.erase(list.begin() + from);
    list.insert(list.begin() + to, value);
}

// ---- dragging the edge of a line ----

void TCustomGrid2::CalcSizingHit(int x, int y) {
    FSizingHit = gsNormal;
    FSizingIndex = -1;
    if (!FOptions.HasAny({goColSizing, goRowSizing})) return;
    const TGridLayout layout = Layout();
    const auto hit = [&](const TGridAxisLayout& axis, int position, TGridState state) {
        int end = 0;
        FSizingIndex = LineEndingAt(axis, position, end);
        if (FSizingIndex < 0) return;
        FSizingHit = state;
        FSizingPos = end;
        FSizingOfs = end - position;
    };
    if (x > layout.Cols.FixedEnd && FOptions.Has(goColSizing)) {
        if (y < layout.Rows.FixedEnd) hit(layout.Cols, x, gsColSizing);
    } else if (y > layout.Rows.FixedEnd && FOptions.Has(goRowSizing) && x < layout.Cols.FixedEnd) {
        hit(layout.Rows, y, gsRowSizing);
    }
}

void TCustomGrid2::UpdateSizingCursor(const QPoint& point) {
    CalcSizingHit(point.x(), point.y());
    if (FSizingHit == gsNormal)
        viewport()->unsetCursor();
    else
        viewport()->setCursor(FSizingHit == gsRowSizing ? Qt::SplitVCursor : Qt::SplitHCursor);
}

void TCustomGrid2::EndSizing() {
    const bool rows = FGridState == gsRowSizing;
    FGridState = gsNormal;
    const TGridLayout layout = Layout();
    const TGridAxisLayout& axis = rows ? layout.Rows : layout.Cols;
    int start = axis.FixedEnd;
    for (int line = axis.FirstCell; line < FSizingIndex; ++line) start += axis.Span(line);
    const int extent = FSizingPos - start;
    if (extent > 1) rows ? SetRowHeights(FSizingIndex, extent) : SetColWidths(FSizingIndex, extent);
}

// ---- dragging a line to another place ----

void TCustomGrid2::DragMoveLine(int position, int hit, bool rows) {
    TGridLayout layout = Layout();
    const TGridAxisLayout& axis = rows ? layout.Rows : layout.Cols;
    if (hit == FMovePos || (FMovePos == axis.FixedCount && position < axis.FixedEnd) ||
        (FMovePos == axis.CellCount - 1 && position > axis.CellsEnd))
        return;
    const auto scroll = [&](TScrollCode code) {
        ModifyScrollBar(rows ? sbVertical : sbHorizontal, code, 0);
        layout = Layout();
    };
    if (position < axis.FixedEnd) {
        if (FMovePos > axis.FixedCount) scroll(scLineUp);
        hit = axis.FirstCell;
    } else if (position >= axis.FullCellsEnd) {
        if (FMovePos == axis.LastFullCell && FMovePos < axis.CellCount - 1) scroll(scLineDown);
        hit = axis.LastFullCell;
    } else if (hit < 0) {
        hit = FMovePos;
    }
    FMovePos = hit;
    InvalidateAll();
}

void TCustomGrid2::MoveColumnTo(int from, int to) {
    if (from == to) return;
    MoveExtentItem(FColWidths, from, to);
    MoveExtentItem(FTabStops, from, to);
    for (int* col : {&FCurrent.X, &FAnchor.X, &FInplaceCol}) AdjustIndexAfterMove(*col, from, to);
    InvalidateAll();
    ColumnMovedNotify(from, to);
    if (!FColWidths.empty()) ColWidthsChanged();
    SyncCellEditor();
}

void TCustomGrid2::MoveRowTo(int from, int to) {
    if (from == to) return;
    MoveExtentItem(FRowHeights, from, to);
    for (int* row : {&FCurrent.Y, &FAnchor.Y, &FInplaceRow}) AdjustIndexAfterMove(*row, from, to);
    InvalidateAll();
    RowMovedNotify(from, to);
    if (!FRowHeights.empty()) RowHeightsChanged();
    SyncCellEditor();
}

// ---- inserting and deleting lines ----

void TCustomGrid2::InsertDeleteLines(int index, int amount, bool rows) {
    if (amount == 0) return;
    int& count = rows ? FRowCount : FColCount;
    const int oldCols = FColCount, oldRows = FRowCount;
    if (count + amount < std::max(index, 1))
        throw EInvalidGridOperation2("Too many rows or columns deleted");
    TExtentList& extents = rows ? FRowHeights : FColWidths;
    if (!extents.empty())
        ResizeExtents(extents, index, amount, rows ? FDefaultRowHeight : FDefaultColWidth);
    if (!rows && !FTabStops.empty()) ResizeExtents(FTabStops, index, amount, true);
    count += amount;
    FFixedRows = std::min(FFixedRows, FRowCount - 1);
    FFixedCols = std::min(FFixedCols, FColCount - 1);
    TGridCoord next = FCurrent;
    int& line = rows ? next.Y : next.X;
    if (line >= index) line = std::clamp(std::max(line + amount, index), 0, count - 1);
    FAnchor = {std::min(FAnchor.X, FColCount - 1), std::min(FAnchor.Y, FRowCount - 1)};
    InvalidateAll();
    SyncScrollRange();
    GridSizeChanged(oldCols, oldRows);
    if (next != FCurrent) SetCurrentCell(next.X, next.Y, true, true);
}

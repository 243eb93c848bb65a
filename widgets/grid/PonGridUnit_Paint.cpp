#include "PonGridUnit.h"
#include <QPainter>
#include <QPaintEvent>

// One of the four parts of the table: the fixed corner, the fixed rows and columns beside it, the
// cells that scroll.
struct TCustomGrid2::Area {
    int firstCol, firstRow;
    QRect place;
    QColor back, lines;
    bool verticalLines, horizontalLines;
    bool fixed;
    int offset; // pixels that a single column has moved to the left
};

void TCustomGrid2::paintEvent(QPaintEvent* event) {
    const TGridLayout layout = Layout();
    const TGridAxisLayout &cols = layout.Cols, &rows = layout.Rows;
    const auto box = [](int left, int top, int right, int bottom) {
        return QRect(left, top, right - left, bottom - top);
    };
    const bool fixedV = FOptions.Has(goFixedVertLine), fixedH = FOptions.Has(goFixedHorzLine);
    const Area areas[] = {
        {0, 0, box(0, 0, cols.FixedEnd, rows.FixedEnd), FFixedColor, FFixedLineColor, fixedV,
         fixedH, true, 0},
        {FTopLeft.X, 0, box(cols.FixedEnd, 0, cols.CellsEnd, rows.FixedEnd), FFixedColor,
         FFixedLineColor, fixedV, fixedH, true, FColOffset},
        {0, FTopLeft.Y, box(0, rows.FixedEnd, cols.FixedEnd, rows.CellsEnd), FFixedColor,
         FFixedLineColor, fixedV, fixedH, true, 0},
        {FTopLeft.X, FTopLeft.Y, box(cols.FixedEnd, rows.FixedEnd, cols.CellsEnd, rows.CellsEnd),
         FColor, FCellLineColor, FOptions.Has(goVertLine), FOptions.Has(goHorzLine), false,
         FColOffset},
    };
    QPainter canvas(viewport());
    canvas.setFont(font());
    for (const Area& area : areas) {
        if (area.place.isEmpty() || !event->region().intersects(area.place)) continue;
        canvas.setClipRegion(event->region() & area.place);
        canvas.fillRect(area.place, area.back);
        PaintAreaLines(canvas, area, layout);
        PaintAreaCells(canvas, area, layout, event->region());
    }
    canvas.setClipRegion(event->region());
    canvas.fillRect(box(cols.CellsEnd, 0, cols.ClientExtent, rows.CellsEnd), FColor);
    canvas.fillRect(box(0, rows.CellsEnd, cols.ClientExtent, rows.ClientExtent), FColor);
    PaintOverlay(canvas, layout);
}

void TCustomGrid2::PaintAreaLines(QPainter& canvas, const Area& area, const TGridLayout& layout) {
    const auto vertical = [&] {
        if (!area.verticalLines || layout.Cols.LineWidth == 0) return;
        int end = area.place.left() - area.offset;
        for (int col = area.firstCol; col < FColCount && end <= area.place.right(); ++col) {
            if (layout.Cols.Span(col) == 0) continue;
            end += layout.Cols.Span(col);
            canvas.fillRect(end - layout.Cols.LineWidth, area.place.top(), layout.Cols.LineWidth,
                            area.place.height(), area.lines);
        }
    };
    const auto horizontal = [&] {
        if (!area.horizontalLines || layout.Rows.LineWidth == 0) return;
        int end = area.place.top();
        for (int row = area.firstRow; row < FRowCount && end <= area.place.bottom(); ++row) {
            if (layout.Rows.Span(row) == 0) continue;
            end += layout.Rows.Span(row);
            canvas.fillRect(area.place.left(), end - layout.Rows.LineWidth, area.place.width(),
                            layout.Rows.LineWidth, area.lines);
        }
    };
    vertical();
    horizontal();
}

void TCustomGrid2::PaintAreaCells(QPainter& canvas, const Area& area, const TGridLayout& layout,
                                  const QRegion& clip) {
    const bool merged = !FMerged.empty();
    int y = area.place.top();
    for (int row = area.firstRow; row < FRowCount && y <= area.place.bottom();
         y += layout.Rows.Span(row), ++row) {
        if (layout.Rows.Span(row) == 0) continue;
        int x = area.place.left() - area.offset;
        for (int col = area.firstCol; col < FColCount && x <= area.place.right();
             x += layout.Cols.Span(col), ++col) {
            if (layout.Cols.Span(col) == 0) continue;
            const QRect place(x, y, layout.Cols.CellExtent(col), layout.Rows.CellExtent(row));
            if (!clip.intersects(place) || (merged && !MergedCells(col, row).IsOneCell())) continue;
            PaintOneCell(canvas, area, {col, row, col, row}, place);
        }
    }
    for (const TGridRect& cells : FMerged) {
        const QRect place = GridRectToClientRect(cells, false);
        const bool ours = (cells.Left < FFixedCols) == (area.firstCol < FFixedCols) &&
                          (cells.Top < FFixedRows) == (area.firstRow < FFixedRows);
        if (ours && clip.intersects(place)) PaintOneCell(canvas, area, cells, place);
    }
}

void TCustomGrid2::PaintOneCell(QPainter& canvas, const Area& area, const TGridRect& cells,
                                const QRect& place) {
    const int col = cells.Left, row = cells.Top;
    TGridDrawState state;
    if (area.fixed) state += gdFixed;
    const bool focused = !area.fixed && FCurrent == cells.TopLeft() && IsActiveGrid();
    if (focused) state += gdFocused;
    const bool selected = !area.fixed && GetSelection().Contains(col, row);
    if (selected) state += gdSelected;
    if (focused && FOptions.Has(goEditing) && EditorVisible()) return; // the editor covers it

    if (FDefaultDrawing) {
        FLook = {};
        GetCellLook(col, row, FLook);
        if (!FLook.back.isValid()) FLook.back = area.back;
        if (!FLook.text.isValid()) FLook.text = palette().color(QPalette::Text);
        if (selected && (!focused || FOptions.HasAny({goDrawFocusSelected, goRowSelect})))
            GetSelectedLook(FLook);
        if (!cells.IsOneCell() || FLook.back != area.back) canvas.fillRect(place, FLook.back);
        canvas.setPen(FLook.text);
        if (canvas.font().bold() != FLook.bold) {
            QFont face = font();
            face.setBold(FLook.bold);
            canvas.setFont(face);
        }
    }
    PaintCell(canvas, col, row, place, state);
    if (FDefaultDrawing && focused && !FOptions.Has(goRowSelect)) {
        canvas.setPen(palette().color(QPalette::Highlight).darker(150));
        canvas.setBrush(Qt::NoBrush);
        canvas.drawRect(place.adjusted(0, 0, -1, -1));
    }
}

void TCustomGrid2::GetSelectedLook(TCellLook& look) const {
    look.back = palette().color(QPalette::Highlight);
    look.text = palette().color(QPalette::HighlightedText);
}

// The line that follows the mouse while a column or row is sized or moved.
void TCustomGrid2::PaintOverlay(QPainter& canvas, const TGridLayout& layout) {
    const QColor colour = palette().color(QPalette::Highlight);
    const int width = viewport()->width(), height = viewport()->height();
    switch (FGridState) {
    case gsRowSizing: canvas.fillRect(0, FSizingPos, layout.Cols.CellsEnd, 1, colour); break;
    case gsColSizing: canvas.fillRect(FSizingPos, 0, 1, layout.Rows.CellsEnd, colour); break;
    case gsRowMoving: {
        const auto piece = layout.Rows.PieceOf(FMovePos, FMovePos);
        canvas.fillRect(0, (FMoveIndex < FMovePos ? piece.end : piece.start) - 2, width, 5, colour);
        break;
    }
    case gsColMoving: {
        const auto piece = layout.Cols.PieceOf(FMovePos, FMovePos);
        canvas.fillRect((FMoveIndex < FMovePos ? piece.end : piece.start) - 2, 0, 5, height,
                        colour);
        break;
    }
    default: break;
    }
}

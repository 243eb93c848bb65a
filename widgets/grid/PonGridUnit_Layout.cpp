#include "Arithmetic.h"
#include "PonGridUnit.h"
#include <QScrollBar>
#include <QStyle>

TGridAxisLayout::Piece TGridAxisLayout::PieceOf(int first, int last) const {
    if (last < first) return {};
    int start = 0;
    if (first < FixedCount) {
        for (int line = 0; line < first; ++line) start += Span(line);
    } else {
        if (last < FirstCell) return {};
        first = std::max(first, FirstCell);
        start = FixedEnd;
        for (int line = FirstCell; line < first && start < ClientExtent; ++line)
            start += Span(line);
    }
    if (start >= ClientExtent) return {};
    int next = start, end = start;
    for (int line = first; line <= last && next < ClientExtent; ++line) {
        if (line >= FixedCount && line < FirstCell) {
            line = FirstCell - 1; // those between have scrolled away
            continue;
        }
        if (Span(line) > 0) end = next + CellExtent(line);
        next += Span(line);
    }
    return {start, std::min(end, ClientExtent)};
}

int TGridAxisLayout::LineAt(int position) const {
    const bool fixed = position < FixedEnd;
    int end = fixed ? 0 : FixedEnd;
    for (int line = fixed ? 0 : FirstCell; line < (fixed ? FixedCount : CellCount); ++line) {
        const int start = end;
        end += Span(line);
        if (position >= start && position < end) return line;
    }
    return -1;
}

int TGridAxisLayout::FurthestFirst(int line) const {
    int room = ClientExtent + LineWidth;
    int answer = line;
    for (int i = line; i >= FixedCount; --i) {
        room -= Span(i);
        if (room < FixedEnd) break;
        answer = i;
    }
    return answer;
}

namespace {

void LayOut(TGridAxisLayout& axis, int extent) {
    axis.FixedEnd = 0;
    for (int line = 0; line < axis.FixedCount; ++line) axis.FixedEnd += axis.Span(line);
    axis.ClientExtent = extent;
    axis.CellsEnd = axis.FullCellsEnd = axis.FixedEnd;
    axis.LastFullCell = axis.FirstCell;
    for (int line = axis.FirstCell; line < axis.CellCount; ++line) {
        axis.CellsEnd += axis.Span(line);
        if (axis.CellsEnd > extent + axis.LineWidth) {
            axis.CellsEnd = extent;
            break;
        }
        axis.LastFullCell = line;
        axis.FullCellsEnd = axis.CellsEnd;
    }
}

// How far the contents move when the first line shown changes; nothing when all of them are new.
std::optional<int> ScrollDistance(const TGridAxisLayout& axis, int before) {
    const int from = std::min(before, axis.FirstCell), to = std::max(before, axis.FirstCell);
    int distance = 0;
    for (int line = from; line < to; ++line)
        if ((distance += axis.Span(line)) > axis.CellsEnd - axis.FixedEnd) return std::nullopt;
    return axis.FirstCell > before ? -distance : distance;
}

// A bar has 127 steps, or as many as there are lines to stop at.
int ThumbRange(int steps) {
    return std::max(127, steps);
}

} // namespace

void TCustomGrid2::CalcLayoutFor(TGridLayout& layout, int width, int height) const {
    layout.Cols.LineWidth = FOptions.HasAny({goFixedVertLine, goVertLine}) ? FGridLineWidth : 0;
    layout.Cols.FixedCount = FFixedCols;
    layout.Cols.FirstCell = FTopLeft.X;
    layout.Cols.CellCount = FColCount;
    layout.Cols.extents = &FColWidths;
    layout.Cols.standardExtent = FDefaultColWidth;
    layout.Rows.LineWidth = FOptions.HasAny({goFixedHorzLine, goHorzLine}) ? FGridLineWidth : 0;
    layout.Rows.FixedCount = FFixedRows;
    layout.Rows.FirstCell = FTopLeft.Y;
    layout.Rows.CellCount = FRowCount;
    layout.Rows.extents = &FRowHeights;
    layout.Rows.standardExtent = FDefaultRowHeight;
    LayOut(layout.Cols, width);
    LayOut(layout.Rows, height);
}

void TCustomGrid2::CalcDrawInfo(TGridLayout& layout) const {
    CalcLayoutFor(layout, viewport()->width(), viewport()->height());
}

TGridLayout TCustomGrid2::Layout() const {
    TGridLayout layout;
    CalcDrawInfo(layout);
    return layout;
}

QRect TCustomGrid2::GridRectToClientRect(const TGridRect& cells, bool withLine) const {
    const TGridLayout layout = Layout();
    const auto across = layout.Cols.PieceOf(cells.Left, cells.Right);
    const auto down = layout.Rows.PieceOf(cells.Top, cells.Bottom);
    if (across.empty() || down.empty()) return {};
    return QRect(across.start, down.start,
                 across.end - across.start + (withLine ? layout.Cols.LineWidth : 0),
                 down.end - down.start + (withLine ? layout.Rows.LineWidth : 0));
}

QRect TCustomGrid2::CellRect(int col, int row) const {
    return GridRectToClientRect(MergedCells(col, row), false);
}

TGridCoord TCustomGrid2::MouseCoord(int x, int y) const {
    const TGridLayout layout = Layout();
    const TGridCoord cell{layout.Cols.LineAt(x), layout.Rows.LineAt(y)};
    if (cell.X < 0 || cell.Y < 0) return {-1, -1};
    return MergedCells(cell.X, cell.Y).TopLeft();
}

TGridCoord TCustomGrid2::LastTopLeftFor(TGridCoord cell) const {
    const TGridLayout layout = Layout();
    return {layout.Cols.FurthestFirst(cell.X), layout.Rows.FurthestFirst(cell.Y)};
}

// ---- the part of the table that is shown ----

void TCustomGrid2::SetTopLeft(int left, int top) {
    const TGridCoord before = FTopLeft;
    if (before == TGridCoord{left, top}) return;
    FTopLeft = {left, top};
    AfterTopLeftMove(before);
}

void TCustomGrid2::ScrollIntoView(TGridCoord cell) {
    const TGridLayout layout = Layout();
    const TGridCoord far{layout.Cols.FurthestFirst(cell.X), layout.Rows.FurthestFirst(cell.Y)};
    const auto first = [](const TGridAxisLayout& axis, int line, int furthest) {
        if (line < axis.FixedCount) return axis.FirstCell;
        if (line < axis.FirstCell) return line;
        return line > axis.LastFullCell ? furthest : axis.FirstCell;
    };
    SetTopLeft(first(layout.Cols, cell.X, far.X), first(layout.Rows, cell.Y, far.Y));
}

void TCustomGrid2::AfterTopLeftMove(TGridCoord before) {
    BeforeViewScroll();
    SyncScrollPos();
    const TGridLayout layout = Layout();
    const auto dx = ScrollDistance(layout.Cols, before.X),
               dy = ScrollDistance(layout.Rows, before.Y);
    if (dx && dy)
        ScrollClientArea(layout, *dx, *dy);
    else
        InvalidateAll();
    for (const TGridRect& cells : FMerged) // a title is centred in what is left of its cells
        if ((dx != 0 && cells.Right >= FFixedCols) || (dy != 0 && cells.Bottom >= FFixedRows))
            InvalidateGridRect(cells);
    TopLeftMovedNotify(layout);
}

// Moves what is drawn already; only what it uncovers is painted.
void TCustomGrid2::ScrollClientArea(const TGridLayout& layout, int dx, int dy) {
    const int left = layout.Cols.FixedEnd, top = layout.Rows.FixedEnd;
    const int right = layout.Cols.ClientExtent, bottom = layout.Rows.ClientExtent;
    const auto scroll = [this](int x, int y, const QRect& area) {
        if (area.isEmpty()) return;
        viewport()->scroll(x, y, area);
        // An editor stays where it is, but its picture moved along.
        for (const QWidget* child : viewport()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (child->isVisible())
                viewport()->update(child->geometry().translated(x, y).adjusted(-1, -1, 1, 1));
    };
    if (dy == 0) {
        scroll(dx, 0, QRect(left, 0, right - left, bottom));
    } else if (dx == 0) {
        scroll(0, dy, QRect(0, top, right, bottom - top));
    } else {
        scroll(dx, 0, QRect(left, 0, right - left, top));
        scroll(0, dy, QRect(0, top, left, bottom - top));
        scroll(dx, dy, QRect(left, top, right - left, bottom - top));
    }
}

// ---- scroll bars ----

void TCustomGrid2::ConnectScrollBar(TScrollBarKind kind) {
    QScrollBar* bar = kind == sbHorizontal ? horizontalScrollBar() : verticalScrollBar();
    connect(bar, &QAbstractSlider::actionTriggered, this, [this, bar, kind](int action) {
        switch (action) {
        case QAbstractSlider::SliderSingleStepSub: return ModifyScrollBar(kind, scLineUp, 0);
        case QAbstractSlider::SliderSingleStepAdd: return ModifyScrollBar(kind, scLineDown, 0);
        case QAbstractSlider::SliderPageStepSub: return ModifyScrollBar(kind, scPageUp, 0);
        case QAbstractSlider::SliderPageStepAdd: return ModifyScrollBar(kind, scPageDown, 0);
        case QAbstractSlider::SliderToMinimum: return ModifyScrollBar(kind, scTop, 0);
        case QAbstractSlider::SliderToMaximum: return ModifyScrollBar(kind, scBottom, 0);
        case QAbstractSlider::SliderMove:
            return ModifyScrollBar(kind, bar->isSliderDown() ? scTrack : scPosition,
                                   bar->sliderPosition());
        default: return;
        }
    });
    connect(bar, &QAbstractSlider::sliderReleased, this, [this, bar, kind] {
        ModifyScrollBar(kind, scPosition, bar->sliderPosition()), SyncScrollPos();
    });
}

void TCustomGrid2::SyncScrollRange() {
    if (FScrollBars == ssNone) return;
    const QSize whole = maximumViewportSize();
    const int barWidth = verticalScrollBar()->sizeHint().width(),
              barHeight = horizontalScrollBar()->sizeHint().height();
    bool across = false, down = false;
    TGridLayout layout;
    TGridCoord furthest;
    // A bar takes room from the other axis, which may then need its own.
    for (int pass = 0; pass < 3; ++pass) {
        CalcLayoutFor(layout, whole.width() - (down ? barWidth : 0),
                      whole.height() - (across ? barHeight : 0));
        furthest = {layout.Cols.FurthestFirst(FColCount - 1),
                    layout.Rows.FurthestFirst(FRowCount - 1)};
        if (FScrollBars != ssVertical)
            across |= FColCount == 1 ? GetColWidths(0) > layout.Cols.ClientExtent
                                     : furthest.X > FFixedCols;
        if (FScrollBars != ssHorizontal) down |= furthest.Y > FFixedRows;
    }
    const int columnPixels = std::max(0, GetColWidths(0) - layout.Cols.ClientExtent);
    const auto setBar = [](QScrollBar* bar, bool shown, int range, int visible, int steps) {
        bar->setRange(0, shown ? range : 0);
        bar->setPageStep(std::max(1, MulDiv(range, visible, std::max(1, steps))));
    };
    const TGridCoord before = FTopLeft;
    FTopLeft = {std::clamp(FTopLeft.X, FFixedCols, std::max(FFixedCols, furthest.X)),
                std::clamp(FTopLeft.Y, FFixedRows, std::max(FFixedRows, furthest.Y))};
    setBar(horizontalScrollBar(), across,
           FColCount == 1 ? columnPixels : ThumbRange(furthest.X - FFixedCols),
           FColCount == 1 ? layout.Cols.ClientExtent
                          : layout.Cols.LastFullCell - layout.Cols.FirstCell + 1,
           FColCount == 1 ? columnPixels : furthest.X - FFixedCols);
    setBar(verticalScrollBar(), down, ThumbRange(furthest.Y - FFixedRows),
           layout.Rows.LastFullCell - layout.Rows.FirstCell + 1, furthest.Y - FFixedRows);
    if (FTopLeft == before)
        SyncScrollPos();
    else
        AfterTopLeftMove(before);
}

void TCustomGrid2::SyncScrollPos() {
    if (FScrollBars == ssNone) return;
    const TGridCoord furthest = LastTopLeftFor({FColCount - 1, FRowCount - 1});
    const auto place = [](QScrollBar* bar, int first, int steps) {
        if (!bar->isSliderDown() && steps > 0) bar->setValue(MulDiv(first, bar->maximum(), steps));
    };
    if (FColCount > 1)
        place(horizontalScrollBar(), FTopLeft.X - FFixedCols, furthest.X - FFixedCols);
    else if (!horizontalScrollBar()->isSliderDown())
        horizontalScrollBar()->setValue(FColOffset);
    place(verticalScrollBar(), FTopLeft.Y - FFixedRows, furthest.Y - FFixedRows);
}

void TCustomGrid2::ModifyScrollBar(TScrollBarKind bar, TScrollCode code, int position) {
    if (isVisible() && isEnabled() && (focusPolicy() & Qt::TabFocus) && !IsActiveGrid()) setFocus();
    if (bar == sbHorizontal && FColCount == 1) return ScrollColumnPixels(code, position);
    const TGridLayout layout = Layout();
    const TGridAxisLayout& axis = bar == sbHorizontal ? layout.Cols : layout.Rows;
    const QScrollBar* shown = bar == sbHorizontal ? horizontalScrollBar() : verticalScrollBar();
    const int furthest = axis.FurthestFirst(axis.CellCount - 1);
    const int pageForward = std::max(1, axis.LastFullCell - axis.FirstCell);
    const int pageBack = std::max(1, axis.FirstCell - axis.FurthestFirst(axis.FirstCell));
    const auto visibleNeighbour = [&](int step) {
        int line = axis.FirstCell + step;
        while (line > axis.FixedCount && line < furthest && axis.Span(line) == 0) line += step;
        return line;
    };
    int first = axis.FirstCell;
    switch (code) {
    case scLineUp: first = visibleNeighbour(-1); break;
    case scLineDown: first = visibleNeighbour(1); break;
    case scPageUp: first -= pageBack; break;
    case scPageDown: first += pageForward; break;
    case scTrack:
        if (!FOptions.Has(goThumbTracking)) return;
        [[fallthrough]];
    case scPosition:
        first = axis.FixedCount +
                MulDiv(position, furthest - axis.FixedCount, std::max(1, shown->maximum()));
        break;
    case scTop: first = axis.FixedCount; break;
    case scBottom: first = furthest; break;
    case scEndScroll: return;
    }
    first = std::clamp(first, axis.FixedCount, std::max(axis.FixedCount, furthest));
    bar == sbHorizontal ? SetTopLeft(first, FTopLeft.Y) : SetTopLeft(FTopLeft.X, first);
}

// A single column wider than the window moves by pixels.
void TCustomGrid2::ScrollColumnPixels(TScrollCode code, int position) {
    const int space = viewport()->width();
    const int limit = std::max(0, GetColWidths(0) - space);
    int offset = FColOffset;
    switch (code) {
    case scLineUp: offset -= fontMetrics().horizontalAdvance('0'); break;
    case scLineDown: offset += fontMetrics().horizontalAdvance('0'); break;
    case scPageUp: offset -= space; break;
    case scPageDown: offset += space; break;
    case scTrack:
        if (!FOptions.Has(goThumbTracking)) return;
        [[fallthrough]];
    case scPosition: offset = position; break;
    case scTop: offset = 0; break;
    case scBottom: offset = limit; break;
    case scEndScroll: return;
    }
    offset = std::clamp(offset, 0, limit);
    if (offset == FColOffset) return;
    FColOffset = offset;
    InvalidateAll();
    SyncScrollPos();
}

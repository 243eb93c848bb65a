#pragma once
#include "EnumSet.h"
#include "Errors.h"
#include <QColor>
#include <QRect>
#include <vector>

PON_ERROR_CLASS(EInvalidGridOperation2, TPonError);

struct TGridCoord {
    int X = 0, Y = 0; // column and row
    bool operator==(const TGridCoord&) const = default;
};

// Columns and rows, both ends included.
struct TGridRect {
    int Left = 0, Top = 0, Right = 0, Bottom = 0;
    TGridCoord TopLeft() const { return {Left, Top}; }
    TGridCoord BottomRight() const { return {Right, Bottom}; }
    bool Contains(int col, int row) const {
        return col >= Left && col <= Right && row >= Top && row <= Bottom;
    }
    bool IsOneCell() const { return Left == Right && Top == Bottom; }
    bool operator==(const TGridRect&) const = default;
};

enum TGridOption {
    goFixedVertLine,
    goFixedHorzLine,
    goVertLine,
    goHorzLine,
    goRangeSelect,       // Shift and dragging extend the selection
    goDrawFocusSelected, // the current cell is highlighted too
    goRowSizing,
    goColSizing,
    goRowMoving,
    goColMoving,
    goEditing,
    goTabs,
    goRowSelect,
    goAlwaysShowEditor,
    goThumbTracking
};
using TGridOptions = EnumSet<TGridOption, uint16_t>;

enum TGridState { gsNormal, gsSelecting, gsRowSizing, gsColSizing, gsRowMoving, gsColMoving };

enum TGridDrawItem { gdSelected, gdFocused, gdFixed };
using TGridDrawState = EnumSet<TGridDrawItem, uint8_t>;

enum TScrollStyle : uint8_t { ssNone, ssHorizontal, ssVertical, ssBoth };
enum TBorderStyle : uint8_t { bsNone, bsSingle };

// What a scroll bar asks of the view.
enum TScrollBarKind { sbHorizontal, sbVertical };
enum TScrollCode {
    scLineUp,
    scLineDown,
    scPageUp,
    scPageDown,
    scPosition,
    scTrack,
    scTop,
    scBottom,
    scEndScroll
};

// Sizes of the columns or rows in pixels, or whether Tab stops there. Empty while all of them are
// alike.
using TExtentList = std::vector<int>;
void ResizeExtents(TExtentList& list, int index, int amount, int standard);
void SetExtentsCount(TExtentList& list, int count, int standard);
void MoveExtentItem(TExtentList& list, int from, int to);

// How the columns (or the rows) lie in the window, computed whenever it is needed. Pixels count
// from the left (top). A line of size 0 is hidden and has no grid line either.
struct TGridAxisLayout {
    int LineWidth = 0;    // of the grid lines on this axis; 0 without lines
    int FixedEnd = 0;     // where the cells that scroll begin
    int CellsEnd = 0;     // where the cells end, or the window's edge
    int ClientExtent = 0; // the window's width (height)
    int LastFullCell = 0; // the last cell that is shown whole
    int FullCellsEnd = 0;
    int FixedCount = 0;
    int FirstCell = 0; // the first one that scrolls and is shown
    int CellCount = 0;
    const TExtentList* extents = nullptr;
    int standardExtent = 0;

    int CellExtent(int line) const {
        return line >= 0 && line < static_cast<int>(extents->size()) ? (*extents)[line]
                                                                     : standardExtent;
    }
    int Span(int line) const { // the cell with its grid line
        const int extent = CellExtent(line);
        return extent > 0 ? extent + LineWidth : 0;
    }
    struct Piece {
        int start = 0, end = 0;
        bool empty() const { return end <= start; }
    };
    // what is shown of these lines, without the grid line behind them
    Piece PieceOf(int first, int last) const;
    int LineAt(int position) const;    // -1 beyond the cells
    int FurthestFirst(int line) const; // the first line of a view that ends with this one
};

struct TGridLayout {
    TGridAxisLayout Cols, Rows;
};

// The look of one cell where it differs from the grid's.
struct TCellLook {
    QColor back, text;
    Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignTop;
    bool bold = false;
};

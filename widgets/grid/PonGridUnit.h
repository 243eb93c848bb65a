#pragma once
#include "KeyCodes.h"
#include "PonGridTypes.h"
#include <functional>
#include <QAbstractScrollArea>
#include <QTimer>
#include <string>

class QPainter;
class TInplaceEdit2;

// A control that edits a cell in place. The grid places, shows and hides it and takes the keys that
// leave a cell.
struct TCellEditor {
    QWidget* control = nullptr; // a child of the grid, made and owned by who offers it
    std::function<void(const std::string& text)> load;
    std::function<std::string()> text;
};

// A table of cells: the leading columns and rows stand still, the others scroll by whole lines. It
// keeps a current cell and a selection, moves by keys and mouse, and can show an editor over the
// current cell. What the cells hold is for the classes below. Texts are in the files' code page.
class TCustomGrid2 : public QAbstractScrollArea {
public:
    explicit TCustomGrid2(QWidget* parent = nullptr);
    ~TCustomGrid2() override;

    // ---- shape ----
    int ColCount() const { return FColCount; }
    int RowCount() const { return FRowCount; }
    int FixedCols() const { return FFixedCols; }
    int FixedRows() const { return FFixedRows; }
    int DefaultColWidth() const { return FDefaultColWidth; }
    int DefaultRowHeight() const { return FDefaultRowHeight; }
    void SetColCount(int count);
    void SetRowCount(int count);
    void SetFixedCols(int count);
    void SetFixedRows(int count);
    void SetDefaultColWidth(int width); // for all columns: single widths are dropped
    void SetDefaultRowHeight(int height);
    int GetColWidths(int col) const;
    int GetRowHeights(int row) const;
    bool GetTabStops(int col) const;
    void SetColWidths(int col, int width); // 0 hides the column
    void SetRowHeights(int row, int height);
    void SetTabStops(int col, bool stop);
    // one cell from now on; its content is that of the first
    void MergeCells(const TGridRect& cells);
    TGridRect MergedCells(int col, int row) const; // the cell alone when it is not merged
    virtual void InsertDeleteLines(int index, int amount, bool rows); // a negative amount deletes

    // ---- look ----
    TGridOptions Options() const { return FOptions; }
    void SetOptions(TGridOptions options);
    int GridLineWidth() const { return FGridLineWidth; }
    void SetFixedColor(const QColor& colour);
    void SetColor(const QColor& colour);
    void SetLineColors(const QColor& cells, const QColor& fixed);
    void SetBorderStyle(TBorderStyle style);
    void SetScrollBars(TScrollStyle style);

    // ---- where the user is ----
    int Col() const { return FCurrent.X; }
    int Row() const { return FCurrent.Y; }
    void SetCol(int col) { FocusCellAt(col, FCurrent.Y, true); }
    void SetRow(int row) { FocusCellAt(FCurrent.X, row, true); }
    void FocusCellAt(int col, int row, bool moveAnchor);
    int TopRow() const { return FTopLeft.Y; }
    void SetLeftCol(int col) { SetTopLeft(col, FTopLeft.Y); }
    void SetTopRow(int row) { SetTopLeft(FTopLeft.X, row); }
    TGridRect GetSelection() const;
    void SetSelection(const TGridRect& selection);
    void SetEditorMode(bool on);

    // ---- geometry ----
    void CalcDrawInfo(TGridLayout& layout) const;
    TGridLayout Layout() const;
    QRect GridRectToClientRect(const TGridRect& cells, bool withLine) const;
    QRect CellRect(int col, int row) const; // empty while the cell is out of view
    TGridCoord MouseCoord(int x, int y) const;
    void InvalidateCell(int col, int row) { InvalidateGridRect({col, row, col, row}); }
    void InvalidateGridRect(const TGridRect& cells);
    void InvalidateAll() { viewport()->update(); }

    // ---- steps that subclasses extend ----
    virtual void SelectionMoved(const TGridRect& before);
    virtual void ModifyScrollBar(TScrollBarKind bar, TScrollCode code, int position);
    virtual void ColWidthsChanged();
    virtual void RowHeightsChanged();
    // Answers whether the key was for the grid; all others go on to the window around it.
    virtual bool KeyDown(uint16_t key, Shift shift);
    virtual void MouseDown(QMouseEvent& event);
    virtual void MouseMove(QMouseEvent& event);
    virtual void MouseUp(QMouseEvent& event);

    // ---- the editor over the current cell ----
    void ShowCellEditor();
    void HideCellEditor();
    void RefreshCellEditor(); // loads the cell's text anew
    void PostEditorText(); // stores what the user typed; a text that nobody changed stores nothing
    bool EditorVisible() const { return FEditor && FEditor->control->isVisible(); }
    virtual bool EditorAcceptsKey(char) { return true; }
    virtual bool GridAcceptsKey(uint16_t, Shift) { return true; }
    virtual bool EditorCanModify() { return FCanEditModify; }
    virtual std::string GetEditorText(int, int) { return {}; }
    virtual void SetEditorText(int, int, const std::string&) {}
    virtual std::string GetEditorMask(int, int) { return {}; }
    virtual int GetEditorLimit() { return 0; } // characters; 0 is no limit, -1 allows no change

    std::function<void()> OnClick, OnDblClick, OnEnter, OnExit;
    std::function<bool(uint16_t key, Shift shift)> OnKeyDown; // true uses up the key

protected:
    virtual TInplaceEdit2* NewInplaceEditor();
    virtual TCellEditor* EditorOf(int, int) { return nullptr; } // null is the plain edit box
    virtual bool CanShowEditor();
    virtual void PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                           TGridDrawState state) = 0;
    virtual void GetCellLook(int, int, TCellLook&) {}
    virtual void GetSelectedLook(TCellLook& look) const; // after the cell's own
    virtual bool CanSelectCell(int, int) { return true; }
    virtual bool IsTabStopCell(int, int) { return true; }
    virtual TGridCoord NextTabCell(bool back);
    virtual void ColumnMovedNotify(int, int) {}
    virtual void RowMovedNotify(int, int) {}
    virtual void GridSizeChanged(int, int) {}
    virtual void BeforeViewScroll() {}
    virtual void TopLeftMovedNotify(const TGridLayout& layout);
    virtual void AutoScrollTick(int across, int down);
    virtual void EnterGrid(); // the focus came from outside
    virtual void ExitGrid();

    bool IsActiveGrid() const; // the grid or one of its editors has the focus
    void SetCurrentCell(int col, int row, bool moveAnchor, bool show);
    void SetAnchorCell(TGridCoord cell);
    void SetTopLeft(int left, int top);
    virtual void ScrollIntoView(TGridCoord cell);
    void SyncCellEditor();
    TGridCoord LastTopLeftFor(TGridCoord cell) const;
    void SelectCells(const TGridRect& cells); // with the current cell at the top left

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void scrollContentsBy(int, int) override {}

    TGridOptions FOptions{goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine, goRangeSelect};
    TGridState FGridState = gsNormal;
    QColor FFixedColor, FColor, FCellLineColor, FFixedLineColor;
    TCellLook FLook; // of the cell that is being painted
    bool FDefaultDrawing = true;

private:
    struct Area;
    TGridCoord Anchor() const;
    void ResizeGrid(int colCount, int rowCount);
    void ChangeCounts(int colCount, int rowCount, const TGridLayout& before, int oldCols,
                      int oldRows);
    void ResetPosition();
    void CheckCell(int col, int row) const;
    void SetExtent(TExtentList& list, int count, int standard, int line, int value);
    int ShownLine(const TGridAxisLayout& axis, int line, int direction) const;

    void CalcLayoutFor(TGridLayout& layout, int width, int height) const;
    void AfterTopLeftMove(TGridCoord before);
    void ScrollClientArea(const TGridLayout& layout, int dx, int dy);
    void SyncScrollRange();
    void SyncScrollPos();
    void ScrollColumnPixels(TScrollCode code, int position);
    void ConnectScrollBar(TScrollBarKind bar);

    void PaintAreaLines(QPainter& canvas, const Area& area, const TGridLayout& layout);
    void PaintAreaCells(QPainter& canvas, const Area& area, const TGridLayout& layout,
                        const QRegion& clip);
    void PaintOneCell(QPainter& canvas, const Area& area, const TGridRect& cells,
                      const QRect& place);
    void PaintOverlay(QPainter& canvas, const TGridLayout& layout);

    struct Move;
    void MoveWithCtrl(uint16_t key, const TGridLayout& layout, Move& move) const;
    void MovePlain(uint16_t key, const TGridLayout& layout, Move& move) const;
    bool BeginMoving(TGridCoord cell);
    void TimerTick();

    void CalcSizingHit(int x, int y);
    void EndSizing();
    void DragMoveLine(int position, int hit, bool rows);
    void MoveColumnTo(int from, int to);
    void MoveRowTo(int from, int to);
    void UpdateSizingCursor(const QPoint& point);

    void ShowCellEditorWithChar(const QString& text); // an empty text is the backspace key
    void RemoveCellEditor();
    void LoadEditor(TCellEditor* editor);
    void PlaceEditor();
    bool IsInside(const QWidget* widget) const;

    int FColCount = 5, FRowCount = 5, FFixedCols = 1, FFixedRows = 1;
    int FDefaultColWidth = 64, FDefaultRowHeight = 24, FGridLineWidth = 1;
    TExtentList FColWidths, FRowHeights, FTabStops;
    std::vector<TGridRect> FMerged;
    TGridCoord FAnchor{1, 1}, FCurrent{1, 1}, FTopLeft{1, 1};
    TScrollStyle FScrollBars = ssBoth;
    int FColOffset = 0; // pixels, while there is one column only

    TGridState FSizingHit = gsNormal; // what a click at the tested point would size
    int FSizingIndex = -1, FSizingPos = 0, FSizingOfs = 0;
    int FMoveIndex = -1, FMovePos = -1;
    QTimer FTimer; // scrolls on while the mouse is held beyond the edge
    int FWheelRest = 0;

    TInplaceEdit2* FInplaceEdit = nullptr;
    TCellEditor FPlainEditor; // FInplaceEdit as the others are known
    TCellEditor* FEditor = nullptr;
    std::string FOpenedText; // as loaded
    std::string FEditorText; // as loaded or last stored
    int FInplaceCol = -1, FInplaceRow = -1;
    bool FCanEditModify = true, FEditorMode = false;
    bool FWasInside = false;
};

// The same grid with its decisions handed to whoever uses it.
class TDrawGrid2 : public TCustomGrid2 {
public:
    using TCustomGrid2::TCustomGrid2;

    std::function<void(int from, int to)> OnColumnMoved, OnRowMoved;
    std::function<void(QPainter& canvas, int col, int row, const QRect& place,
                       TGridDrawState state)>
        OnDrawCell;
    std::function<void(int col, int row, std::string&value)> OnGetEditMask, OnGetEditText;
    std::function<void(int col, int row, bool&can)> OnSelectCell, OnEditCell; // vetoes
    std::function<void(int col, int row, const std::string& value)> OnSetEditText;
    std::function<void()> OnTopLeftChanged;
    std::function<void(int col, int row, TCellLook& look)> OnCellLook;
    std::function<TCellEditor*(int col, int row)> OnCellEditor;

    std::string GetEditorText(int col, int row) override;
    void SetEditorText(int col, int row, const std::string& value) override;
    std::string GetEditorMask(int col, int row) override;

protected:
    void PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                   TGridDrawState state) override;
    void GetCellLook(int col, int row, TCellLook& look) override;
    bool CanSelectCell(int col, int row) override;
    bool CanShowEditor() override;
    TCellEditor* EditorOf(int col, int row) override;
    void ColumnMovedNotify(int from, int to) override;
    void RowMovedNotify(int from, int to) override;
    void TopLeftMovedNotify(const TGridLayout& layout) override;
};

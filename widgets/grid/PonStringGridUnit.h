#pragma once
#include "PonGridUnit.h"
#include "PonSparseList.h"
#include <map>
#include <span>

using TCellObject = std::shared_ptr<void>;

struct TStrItem {
    TCellObject FObject;
    std::string FString;
};

// The texts and objects of one row. An item exists only while it has a text or an object.
class TStringSparseList {
public:
    explicit TStringSparseList(TSPAQuantum quantum) : FList(quantum) {}

    int Count() const { return FList.Count(); }
    const std::string& Get(int index) const;
    TCellObject GetObject(int index) const;
    void Put(int index, std::string text);
    void PutObject(int index, TCellObject object);
    void Insert(int index, std::string text);
    void Delete(int index);
    void Exchange(int a, int b);
    void Move(int from, int to);
    void Clear();

    std::function<void()> FOnChange;

private:
    void Changed() const {
        if (FOnChange) FOnChange();
    }
    TSparseList<TStrItem> FList;
};

class TStringGrid2;

// One column or row of the grid as a list of texts.
class TStringGridStrings2 {
public:
    TStringGridStrings2(TStringGrid2& grid, bool row, int line)
        : FGrid(grid), FIsRow(row), FLine(line) {}

    int Count() const;
    const std::string& Get(int position) const;
    void Put(int position, const std::string& text);
    int Add(const std::string& text); // into the first empty cell; -1 when there is none
    void Assign(std::span<const std::string> source);
    void Clear();
    [[noreturn]] void Insert(int position, const std::string& text);
    [[noreturn]] void Delete(int position);

private:
    TGridCoord CellAt(int position) const {
        return FIsRow ? TGridCoord{position, FLine} : TGridCoord{FLine, position};
    }
    TStringGrid2& FGrid;
    bool FIsRow;
    int FLine;
};

// A grid that keeps a text and an object for every cell. Only cells that were given one take
// memory.
class TStringGrid2 : public TDrawGrid2 {
public:
    explicit TStringGrid2(QWidget* parent = nullptr) : TDrawGrid2(parent) {}

    const std::string& GetCells(int col, int row) const;
    void SetCells(int col, int row, const std::string& text);
    TCellObject GetObjects(int col, int row) const;
    void SetObjects(int col, int row, TCellObject object);
    TStringGridStrings2 Cols(int col) { return {*this, false, col}; }
    TStringGridStrings2 Rows(int row) { return {*this, true, row}; }

    // Cells that change in between are painted once, at the end.
    void BeginUpdate() { ++FUpdating; }
    void EndUpdate();

    std::string GetEditorText(int col, int row) override;
    void SetEditorText(int col, int row, const std::string& value) override;

protected:
    void PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                   TGridDrawState state) override;
    void ColumnMovedNotify(int from, int to) override;
    void RowMovedNotify(int from, int to) override;

private:
    TStringSparseList& RowOf(int row);
    void Refresh(int col, int row);

    std::unique_ptr<TSparseList<TStringSparseList>> FData;
    int FUpdating = 0, FEditUpdate = 0;
    bool FNeedsUpdating = false;
};

#include "SheetGrid.h"
#include "Errors.h"

void SetColumns(TPropSheet& grid, const std::vector<TColInfo>& columns) {
    int col = 0;
    for (const TColInfo& column : columns) grid.SetColInfo(column, ++col);
    grid.SetColCount(col + 1);
    // a grid without columns had to give up its fixed one
    if (col > 0 && grid.FixedCols() == 0) grid.SetFixedCols(1);
}

void SetRows(TPropSheet& grid, const SheetRows& rows, bool metric) {
    grid.SetRowCount(static_cast<int>(rows.size()) + 1);
    int row = 0;
    for (const SheetRow& setting : rows) grid.SetRowInfo(setting.Info(metric), ++row);
}

// A figure beyond all numbers costs its own cell: the sheet is where its cause is mended.
static CellValue ValueOf(const SheetRow& row, Cell cell) {
    try {
        return row.show && row.Applies(cell) ? row.show(cell) : Blank();
    } catch (const ArithmeticError&) { return ReadOnly("Err"); }
}

void FillCells(TPropSheet& grid, const SheetRows& rows,
               const std::function<SheetCell(int col)>& cellOf) {
    for (int col = 1; col < grid.ColCount(); ++col) {
        const SheetCell cell = cellOf(col);
        int row = 0;
        for (const SheetRow& setting : rows) {
            const CellValue shown = ValueOf(setting, cell);
            if (shown.isText)
                grid.SetCellString(col, ++row, shown.text, shown.state);
            else
                grid.SetCellLong(col, ++row, shown.number, shown.state);
        }
    }
    grid.FitColumns();
}

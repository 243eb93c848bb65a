#pragma once
#include "SheetRow.h"

// How rows get into a grid; the sheets of the main window and those in dialogs share it. All within
// a TSheetSetUp.

void SetColumns(TPropSheet& grid, const std::vector<TColInfo>& columns);
void SetRows(TPropSheet& grid, const SheetRows& rows, bool metric); // from row 1 on
void FillCells(TPropSheet& grid, const SheetRows& rows,
               const std::function<SheetCell(int col)>& cellOf);

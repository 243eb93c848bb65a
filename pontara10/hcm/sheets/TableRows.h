#pragma once
#include "PonNetworkSUnit.h"
#include "ResultRow.h"
#include "SheetRow.h"

// The rows of an analysis's table (hcm/tables) as rows of a sheet.

SheetRow SheetRowOf(const RowFormat& format); // that shows and stores nothing yet
CellValue CellValueOf(const RowFormat& format, const Figure& figure);
SheetRow EmptyRow(const char* tip = "Blank");

// A shared row as one sheet has it
SheetRow Labelled(const char* label, SheetRow row);
SheetRow Tipped(const char* tip, SheetRow row);

// `columnOf` answers what a cell's column stands for, or none for one that stays empty. An
// overridable row takes 0 for its computed value, which a revert brings back.
template <class Column, class ColumnOf>
SheetRows SheetRowsOf(const ResultRows<Column>& table, ColumnOf columnOf) {
    SheetRows rows;
    for (const ResultRow<Column>& source : table) {
        SheetRow& row = rows.emplace_back(SheetRowOf(source.format));
        row.show = [source, columnOf](Cell c) {
            const auto column = columnOf(c);
            return CellValueOf(source.format, column ? source.figure(*column) : Figure(""));
        };
        if (!source.enter) continue;
        const auto enter = [enter = source.enter, columnOf](Cell c, int value) {
            const auto column = columnOf(c);
            if (!column) return;
            NetTrans trans(c.net);
            enter(*column, value);
            trans.end();
        };
        row.store = [enter](Cell c, const Entry& entry) { enter(c, entry.value); };
        if (source.format.input == Input::Overridable)
            row.revert = [enter](Cell c) { enter(c, 0); };
    }
    return rows;
}

#include "ParameterGrid.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"

namespace quillon {

ParameterGrid::ParameterGrid(const std::string& corner, int columnWidth) {
    SetDefaultColWidth(MulDiv(columnWidth, logicalDpiX(), 96));
    SetColWidths(0, MulDiv(180, logicalDpiX(), 96));
    SetCells(0, 0, corner);
    closedListCommits = false;
    OnPostChange = [this](int col, int row, int value, const std::string& text) {
        Guarded([&] { SheetPostChange(col, row, value, text); });
    };
    OnRevert = [this](int col, int row, int, const std::string&) {
        Guarded([&] { SheetRevert(col, row); });
    };
}

void ParameterGrid::Fill() {
    const TSheetSetUp setUp(*this);
    const Things all = things();
    shown = rows();
    SetRowCount(static_cast<int>(shown.size()) + 1);
    SetColCount(all.count + all.spareColumn + 1);
    for (int thing = 0; thing < all.count + all.spareColumn; ++thing)
        SetColInfo({.mColLabel = thing < all.count ? std::to_string(all.firstNumber + thing) : ""},
                   thing + 1);
    for (int row = 1; row < RowCount(); ++row) {
        const ParameterRow& parameter = shown[static_cast<std::size_t>(row - 1)];
        SetRowInfo(parameter.info, row);
        for (int col = 1; col < ColCount(); ++col) {
            const ParameterRow::Cell cell = col <= all.count
                                                ? parameter.read(col - 1)
                                                : ParameterRow::Cell{.state = csDisabled};
            if (parameter.info.RowType == riString || parameter.info.RowType == riOutput)
                SetCellString(col, row, cell.text, cell.state);
            else
                SetCellLong(col, row, cell.value, cell.state);
        }
    }
    FitColumns();
}

void ParameterGrid::SheetPostChange(int col, int row, int value, const std::string& text) {
    if (const auto& write = shown.at(static_cast<std::size_t>(row - 1)).write;
        write && col <= things().count)
        write(col - 1, {value, text});
    onEdit();
    Fill();
}

// As if nothing had been entered, but within the row's limits: a run can't do without a headway or
// a duration.
void ParameterGrid::SheetRevert(int col, int row) {
    SheetPostChange(col, row, std::max(RowInfo(row).lMin, 0), "");
}

} // namespace quillon

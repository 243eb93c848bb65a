#pragma once
#include "PonPropUnit.h"

namespace quillon {

// A row of a parameter page, said once: how it looks, what it shows for each thing, and where an
// entry goes.
struct ParameterRow {
    struct Cell {
        int value = 0;
        std::string text{}; // of a row of texts
        eCellStat state = csNormal;
    };
    TRowInfo info;
    std::function<Cell(int thing)> read; // things count from 0
    std::function<void(int thing, const Cell& entered)> write{};
};

// A column for each vehicle type, driver type or interval. After every entry all cells are read
// anew.
class ParameterGrid : public TPropSheet {
public:
    ParameterGrid(const std::string& corner, int columnWidth);

    struct Things {
        int count, firstNumber;
        bool spareColumn = false; // an empty one behind them
    };
    void Fill();

    std::function<Things()> things;
    std::function<std::vector<ParameterRow>()> rows;
    std::function<void()> onEdit;

private:
    void SheetPostChange(int col, int row, int value, const std::string& text);
    void SheetRevert(int col, int row);

    std::vector<ParameterRow> shown;
};

} // namespace quillon

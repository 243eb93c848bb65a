#pragma once
#include "CodePageText.h"
#include "SpreadsheetCells.h"
#include <sstream>
#include <utility>

// The file as a spreadsheet saves it whose user has asked for quotes around all texts.
inline std::string WithTextsInQuotes(const std::string& file, char separator = ',') {
    std::istringstream lines(file);
    std::string saved;
    for (std::string line; std::getline(lines, line); saved += "\r\n") {
        bool first = true;
        for (const std::string& cell : CellsOf(Trim(line), separator)) {
            if (!std::exchange(first, false)) saved += separator;
            const bool isNumber = cell.find_first_not_of("-.,0123456789") == std::string::npos;
            saved += isNumber ? cell : QuotedIfItHolds(cell, cell);
        }
    }
    return saved;
}

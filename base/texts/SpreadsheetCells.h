#pragma once
#include <string>
#include <string_view>
#include <vector>

// Lines of cells as spreadsheets save them: between commas or tabs, or between semicolons in
// regions whose decimals follow a comma. Texts are in the files' code page.

constexpr std::string_view kUtf8Signature = "\xEF\xBB\xBF"; // begins a file that is in UTF-8
// The whole text of a file in the code page; the file may be in UTF-8 without saying so. Letters
// that the page lacks become "?".
std::string InCodePage(std::string text);

char SeparatorIn(std::string_view columnNames);

// A cell in quotes may hold separators and, doubled, quotes. A quote anywhere else is a character:
// 5'6" clearance.
struct SpreadsheetCell {
    std::string text;
    bool open = false; // the closing quote is missing
};
SpreadsheetCell TakeCell(std::string_view& rest, char separator);
std::string_view TakePlainCell(std::string_view& rest, char separator); // of a line without quotes
std::vector<std::string> CellsOf(std::string_view line, char separator);

// A number with "." before its decimals, as the parsers of NumberTexts.h read it; any other text as
// it stands. Blanks and apostrophes divide thousands. A comma that the separator doesn't explain
// stands before decimals ("4,5") unless it does so, too ("1,204").
std::string NumberInCell(const std::string& cell, char separator);
// The same for a count, which may have marks behind it ("120?"). Between semicolons a point divides
// its thousands, too ("1.250").
std::string CountInCell(const std::string& cell, char separator);

// What a line says that holds no table: without the separators behind it, and without quotes around
// texts that don't need them, which a spreadsheet may have added.
std::string TitleInCells(std::string_view line);

// The text as one cell: in quotes when it holds one of these characters.
std::string QuotedIfItHolds(std::string_view text, std::string_view characters = ",\"\r\n");

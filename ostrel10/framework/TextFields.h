#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

struct SplitOptions {
    int maximum = 0;        // of fields; 0: any number
    bool trim = false;      // white space around a field is dropped
    bool backslash = false; // takes the next character as it stands
    bool quotes = false;    // a field in double quotes keeps its delimiters
    bool keepEmpty = false;
};
constexpr SplitOptions kCsvFields{.trim = true, .backslash = true, .keepEmpty = true};

// Every character of `delimiters` ends a field.
std::vector<std::string> SplitFields(std::string_view text, std::string_view delimiters,
                                     const SplitOptions& options = {});

// Cells that a spreadsheet may have saved, in quotes where they hold a separator; without any quote
// in the line a backslash does the same. `number` is NumberInCell or CountInCell.
std::vector<std::string> SplitCells(std::string_view line, char separator,
                                    std::string (*number)(const std::string&, char));

// Numbers with "." whatever the locale. A text is read as far as it is a number; 0 when it begins
// with none.
int32_t ToInteger(std::string_view text); // beyond 32 bits: the nearest that fits
double ToReal(std::string_view text);
std::optional<double> NumberIn(std::string_view text); // none unless the whole text is one
std::string Decimals(double value, int decimals);      // as "%.*f"
int32_t Truncated(double value); // toward zero; beyond 32 bits the nearest that fits

} // namespace ostrel

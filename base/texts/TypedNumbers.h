#pragma once
#include <optional>
#include <string>
#include <string_view>

// Numbers as people write them: with "." or "," before the decimals, and groups of three digits
// divided by either of them, a blank or an apostrophe. Texts are in the files' code page.
struct NumberField {
    int decimals = 0;       // that the field keeps
    char shownPoint = '.';  // before the decimals of what the program shows
    char regionPoint = '.'; // before those of what the user's other programs show
};

// The number as "-1250.5", which the parsers of NumberTexts.h read. None for what is no number or
// could be two: "1,250" is 1250 in a field of whole numbers, but may be 1.25 in another.
std::optional<std::string> PlainNumber(std::string_view typed, const NumberField& field);

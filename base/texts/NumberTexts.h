#pragma once
#include "Overridable.h"
#include <cstdint>
#include <functional>
#include <limits>
#include <string>
#include <string_view>

// Numbers as texts and back, with "." whatever the locale; the parsers take what they can and never
// fail. Texts are in the files' code page.

// ---- fixed-point numbers: an integer that holds the value x 10^decimals ----
std::string FixedToStr(int32_t v, int decimals);
int32_t StrToFixed(std::string_view text, int decimals,
                   int32_t min = std::numeric_limits<int32_t>::min(), bool beep = false,
                   int32_t max = std::numeric_limits<int32_t>::max());
std::string TenthsToStr(int32_t v);       // 125 is "12.5", 120 is "12"
void SetBeep(std::function<void()> beep); // the sound of a value that had to be limited

// ---- numbers and texts ----
std::string IntToAnsiStr(int32_t v);
std::string IntToStrZeroPad(int32_t v, int width);
std::string IntToStrThousands(int32_t v);
// commas skipped, a minus anywhere negates, a blank ends the digits
int32_t StrToIntLoose(std::string_view text);
double LeadingNumber(std::string_view text); // that with which the text begins, else 0
// blanks and commas skipped, a minus anywhere negates, nine decimals
double StrToFloatLoose(std::string_view text);
std::string FloatToStrErr(int decimals, double x); // "Err" for 9999
std::string FloatToStrFixed(int decimals, double x);
void NextToken(std::string& text, std::string& token, std::string_view delimiters);

// ---- values that the user can override ----
// Writing an overridden value with its "*" raises the mark; a report clears it before a table and
// asks afterwards whether the table needs the note on overridden values.
void ResetOverrideMark();
bool OverrideMarkUsed();
std::string OverridableFixedToStr(SIM_Overridable v, int decimals);
// false for a text without "*"
bool ReadOverriddenStr(std::string_view text, int decimals, int32_t& value);

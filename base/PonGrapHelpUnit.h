#pragma once
#include "Overridable.h"
#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <span>
#include <string>
#include <string_view>

// Small helpers that every part of the suite uses: overridable values, fixed-point numbers and their texts, tolerant
// parsers, clock times, phase lists, wrapping of cycles and angles. Texts are in the files' code page; numbers are
// written and read with "." whatever the locale.

enum SIM_ControlTypeEnum : uint8_t {
    PRETIMED_CONTROLLER_TYPE,
    ACTUATED_CONTROLLER_TYPE,
    SEMI_CONTROLLER_TYPE,
    ACT_COORDINATED_CONTROLLER_TYPE,
    UNSIGNALLED_CONTROLLER_TYPE,
    CIRCLE_CONTROLLER_TYPE,
    MULTIPLE_CONTROLLER_TYPE,
    NONE_CONTROLLER_TYPE,
    BEND_CONTROLLER_TYPE,
    NTCIP_CONTROLLER_TYPE
};

// ---- values that the user can override ----
constexpr bool IsOverridden(SIM_Overridable v) {
    return (v.mDataAndFlag & kOverriddenFlag) != 0;
}
constexpr void SetOverridden(SIM_Overridable& v) {
    v.mDataAndFlag |= kOverriddenFlag;
}
constexpr SIM_Overridable OverridableRaw(int32_t v) {
    return {static_cast<uint32_t>(v)};
}
constexpr int32_t OverridableRaw(SIM_Overridable v) {
    return static_cast<int32_t>(v.mDataAndFlag);
}
constexpr int32_t OverridableValue(SIM_Overridable v) {
    return static_cast<int32_t>(v.mDataAndFlag & kOverridableValueMask);
}
constexpr SIM_Overridable MakeOverridden(int32_t v) {
    return {static_cast<uint32_t>(v) | kOverriddenFlag};
}
bool SetOverriddenValue(SIM_Overridable& v, int32_t value); // false and nothing done when v holds the value already

// Writing an overridden value with its "*" raises the mark; a report clears it before a table and asks afterwards
// whether the table needs the note on overridden values.
void ResetOverrideMark();
bool OverrideMarkUsed();
std::string OverridableFixedToStr(SIM_Overridable v, int decimals);
bool ReadOverriddenStr(std::string_view text, int decimals, int32_t& value); // false for a text without "*"

// ---- fixed-point numbers: an integer that holds the value x 10^decimals ----
std::string FixedToStr(int32_t v, int decimals);
int32_t StrToFixed(std::string_view text, int decimals, int32_t min = std::numeric_limits<int32_t>::min(), bool beep = false,
                   int32_t max = std::numeric_limits<int32_t>::max());
std::string TenthsToStr(int32_t v);       // 125 is "12.5", 120 is "12"
void SetBeep(std::function<void()> beep); // the sound of a value that had to be limited

// ---- numbers and texts ----
std::string IntToAnsiStr(int32_t v);
std::string IntToStrZeroPad(int32_t v, int width);
std::string IntToStrThousands(int32_t v);
int32_t StrToIntLoose(std::string_view text);      // commas skipped, a minus anywhere negates, a blank ends the digits
double LeadingNumber(std::string_view text);       // that with which the text begins, else 0
double StrToFloatLoose(std::string_view text);     // blanks and commas skipped, a minus anywhere negates, nine decimals
std::string FloatToStrErr(int decimals, double x); // "Err" for 9999
std::string FloatToStrFixed(int decimals, double x);
std::string PadOrCutStr(std::string_view text, int n);
std::string RepeatChar(char c, int n);
void NextToken(std::string& text, std::string& token, std::string_view delimiters);
bool StreetNameMatches(std::string_view name, std::string_view pattern); // "#..." matches anywhere in the name
void Assert(bool condition, const std::string& message);                 // a line in the activity log, never an end

// ---- clock times, in minutes after midnight ----
std::string MinutesToTimeStr(int32_t minutes);   // "5:15 pm"
std::string MinutesToHHMMStr(int32_t minutes);   // 615 is "1015"
int32_t HHMMStrToMinutes(std::string_view text); // "1015" is 615
int32_t StrToMinutes(std::string_view text);     // "5:15 pm", "1715"; -1 without text

// ---- phase lists: -1 is "Free" and ends the list, 0 is no phase ----
std::string PhaseListToStr(std::span<const int32_t> values, std::string_view separator);
void StrToPhaseList(std::string_view text, std::span<int32_t> values);

// ---- wrapping, comparing, small tests ----
constexpr int32_t ModCycle(int32_t v, int32_t c) {
    return c <= 0 ? 0 : v % c < 0 ? v % c + c : v % c;
}
constexpr int32_t ModCycleNonZero(int32_t v, int32_t c) {
    return c <= 0 ? 0 : ModCycle(v, c) == 0 ? c : ModCycle(v, c);
}
constexpr bool CyclesCompatible(int32_t a, int32_t b) {
    return a == b || a == int64_t{2} * b || int64_t{2} * a == b;
}
double DegToRad(double degrees);
void Mod(double& angle);   // radians into [0, 2 pi)
void ModPM(double& angle); // radians into (-pi, pi]
char DelayToLOS(double seconds);

constexpr bool IsUnsignalizedControlType(int type) {
    return type == UNSIGNALLED_CONTROLLER_TYPE || type == CIRCLE_CONTROLLER_TYPE || type == BEND_CONTROLLER_TYPE;
}
// Lists of control types begin with the newest one.
constexpr int ControlTypeToListIndex(int type) {
    return type == NTCIP_CONTROLLER_TYPE ? 0 : type + 1;
}
constexpr SIM_ControlTypeEnum ListIndexToControlType(int index) {
    return index == 0               ? NTCIP_CONTROLLER_TYPE
           : index < 0 || index > 9 ? NONE_CONTROLLER_TYPE
                                    : static_cast<SIM_ControlTypeEnum>(index - 1);
}
constexpr int kPedColumnId = 10, kHoldColumnId = 11; // the last two columns of a timing grid
constexpr bool IsHoldColumnId(int column) {
    return column != kPedColumnId;
}
constexpr int PedOrHoldColumnId(bool hold) {
    return hold ? kHoldColumnId : kPedColumnId;
}

constexpr void IncInt(int32_t& v, int32_t d) {
    v += d;
}
constexpr void SwapInt(int32_t& a, int32_t& b) {
    const int32_t former = a;
    a = b;
    b = former;
}
constexpr bool IsEven(int32_t v) {
    return v % 2 == 0;
}
constexpr double IntToDouble(int32_t v) {
    return v;
}
constexpr double MaxDouble(double a, double b) {
    return a > b ? a : b;
}
constexpr bool IsWithinTolerance(double epsilon, double a, double b) {
    return (a > b ? a - b : b - a) <= epsilon;
}
constexpr double MinDouble(double a, double b) {
    return a <= b ? a : b;
}

// Blocks of fields in memory, compared with a saved copy or summed up to notice edits.
bool BlockDiffers(const void* start, const void* end, const void* buffer);
int32_t BlockCheckSum(const void* start, const void* end);

#pragma once
#include "FirmwareBasics.h"
#include <string>
#include <string_view>
#include <vector>

// What a front panel shows, as data. A unit makes its tables once; nothing changes them afterwards.
namespace firmware {

class PanelEngine;

struct PanelText { // one row at most
    char chars[48] = {};
    [[gnu::format(printf, 1, 2)]] static PanelText Of(const char* format, ...);
    void Put(size_t offset, std::string_view text); // over what stands there, without ending the text
    operator std::string_view() const { return chars; }
};

using Routine = bool (*)(PanelEngine&);
using Composer = PanelText (*)(PanelEngine&, int index);

enum class ItemKind : uint8_t { Number = 1, Choice, MultiChoice, Menu, Prompt, Text = 9 };

// How a number looks, and which values it takes beside its range.
enum class Style : uint8_t {
    Plain,
    Tenths,
    Or9,
    Or99,
    Or0,
    Date,
    TimeOfDay,
    DateOrRule,
    Hex,
    HexList,
    Masked = 11,
    MonthRange,
    DayRange,
    Or254And255,
    Or254,
    DigitList = 17,
};
struct NumberFormat {
    Style style = Style::Plain;
    uint8_t digits = 3;
    uint32_t minimum = 0, maximum = 255;
};

// How a value is stored.
enum class FieldType : uint8_t {
    Binary,
    Bcd,
    BitList,
    Bit,
    Nibble,
    NibbleOrNone,
    TwoBits,
    TwoBitmaps,
    NibbleBitmaps,
    LowNibbles,
    BitPair,
    ThreeBits,
    ByteList,
    Unconverted,
    HourMinute,
    MonthMask,
    DayMask,
    Weekdays,
    FlagList,
    DateOfSeconds,
    TimeOfSeconds,
    HexBytes,
    Flag,
};
struct FieldCodec {
    FieldType type = FieldType::Binary;
    uint8_t n = 1;        // bytes, bit position or elements, by type
    uint8_t addend = 0;   // shown minus stored
    bool special = false; // a bit of the byte stands for 9 or 99
};

constexpr uint16_t kNoScreen = 255;

struct PanelItem {
    ItemKind kind = ItemKind::Number;
    uint8_t column = 0, width = 0; // the first column
    bool readOnly = false, openToAll = false;
    NumberFormat format;
    FieldCodec codec;
    const char* choices = ""; // "OFF|ON"; an empty one is not offered
    uint8_t elements = 0, elementStep = 2;
    Place at = 0;
    uint16_t recordStride = 0; // for each step of the table index
    uint16_t target = kNoScreen;
    uint8_t hotKey = 0;
    int index = 0; // for its routines
    Composer compose = nullptr;
    Routine onDraw = nullptr, beforeStore = nullptr, afterStore = nullptr, onSelect = nullptr;

    bool Selectable() const { return !readOnly && kind != ItemKind::Text; }
};

struct PanelLabel {
    int column;
    std::string text;
};
struct PanelLine {
    std::vector<PanelLabel> labels;
    std::vector<PanelItem> items; // from left to right
};
struct PanelPage {
    std::vector<PanelLine> heading, lines; // the heading stays, the lines scroll below it
};

enum class Refresh : uint8_t { Never = 0, Fast = 3, Slow = 50 }; // ticks

struct PanelScreen {
    std::vector<PanelPage> pages; // side by side, with as many lines each; none: no such screen
    Refresh refresh = Refresh::Never;
    uint8_t markerColumn = 0;
    uint8_t helpPage = 0; // of a help page: its parent, 255 for none
    Routine onEntry = nullptr, onExit = nullptr;
};

struct PanelContent {
    std::vector<PanelScreen> screens, help; // by number
    uint16_t summaryScreen = 0;
    Place runEnable = 0; // anybody may switch it off
};

std::string_view ChoiceText(std::string_view choices, unsigned choice);

} // namespace firmware

#pragma once
#include "FirmwareBasics.h"
#include "panel/PanelDisplay.h"
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// What a front panel shows, as data. A unit makes its tables once; nothing changes them afterwards.
namespace firmware {

class PanelEngine;

struct PanelText { // one row at most
    char chars[48] = {};
    [[gnu::format(printf, 1, 2)]] static PanelText Of(const char* format, ...);
    // over what stands there, without ending the text
    void Put(size_t offset, std::string_view text);
    operator std::string_view() const { return chars; }
};

using Routine = bool (*)(PanelEngine&); // false refuses, where the caller asks
// makes the text of an item, whose index it is given
using Composer = PanelText (*)(PanelEngine&, int index);

enum class ItemKind : uint8_t {
    Number = 1,
    Choice,      // any digit steps to the next
    MultiChoice, // digit d steps the d-th element
    Menu,
    Prompt, // a number that is blank until it is typed, needs no access level and holds the cursor
    Text = 9,
};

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
    CopiedOnStore,
    DigitList,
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
    bool readOnly = false;
    bool openToAll = false;    // needs no access level
    bool rightAligned = false; // a choice's text; numbers always are
    NumberFormat format;
    FieldCodec codec;
    const char* choices = ""; // "OFF|ON"; an empty one is not offered
    uint8_t elements = 0, elementStep = 2;
    Place at = 0;
    uint16_t recordStride = 0; // added to `at` for each step of the table index
    // of the styles CopiedOnStore and DigitList: a second place for the stored byte; 0: none
    Place postStoreBase = 0;
    uint16_t target = kNoScreen; // of a menu item, as the next
    uint8_t hotKey = 0;
    uint8_t helpLine = 0;
    int index = 0;
    Composer compose = nullptr; // without one a text is read at its place
    Routine onDraw = nullptr, onArrival = nullptr, beforeStore = nullptr, afterStore = nullptr,
            onSelect = nullptr;

    bool Selectable() const { return !readOnly && kind != ItemKind::Text; }
    bool IsNumeric() const { return kind == ItemKind::Number || kind == ItemKind::Prompt; }
    int LastColumn() const { return width ? column + width - 1 : column; }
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

    int firstFieldRow() const { return int(heading.size()); }
    int lineCount() const { return int(lines.size()); }
    int WindowRows() const { return PanelDisplay::kRows - firstFieldRow(); }
    int LastWindowTop() const { return std::max(lineCount() - WindowRows(), 0); }
};

enum class Refresh : uint8_t { Never = 0, Fast = 3, Slow = 50 }; // ticks
constexpr uint8_t kNoParentPage = 255;

struct PanelScreen {
    std::vector<PanelPage> pages{
        1}; // side by side: the cursor goes on to the next past a line's last field
    Refresh refresh = Refresh::Never;
    uint8_t markerColumn = 0; // of the scroll markers; 0: none
    uint8_t helpPage = 0;     // of a help page: its parent
    Routine onEntry = nullptr;
    Routine onExit = nullptr; // false keeps the operator on the screen
};

struct PanelContent {
    // by number; screen 0 is the start screen; without help pages HELP does nothing
    std::vector<PanelScreen> screens, help;
    uint16_t summaryScreen = 0;           // shown while nobody uses the panel
    Place runEnable = 0;                  // anybody may switch it off
    std::vector<Routine> softKeyHandlers; // all that a screen may install
};

std::string_view ChoiceText(std::string_view choices, unsigned choice); // empty: not offered

} // namespace firmware

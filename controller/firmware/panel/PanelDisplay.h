#pragma once
#include <cstdint>
#include <span>
#include <string_view>

namespace firmware {

// The front panel's display as the host reads it, and the key that the host left.
struct PanelDisplay {
    static constexpr int kRows = 8, kColumns = 40;

    char text[kRows][80]; // a zero stands at column 40
    uint8_t cursorColumn, cursorRow;
    uint8_t cursorVisible, backlightOn, bellPending;
    uint8_t pendingKey, keyHeld;
};

constexpr std::string_view kBell = "\a", kBacklightOn = "\33[<5h", kBacklightOff = "\33[<5l";
constexpr std::string_view kCursorOn = "\33[?25h", kCursorOff = "\33[?25l";

// one of the texts above; others are ignored
void PanelControl(PanelDisplay& display, std::string_view control);
void PanelSetCursor(PanelDisplay& display, int column, int row);
void PanelClearScreen(PanelDisplay& display);

// Leaves the cursor at the text's start. What lies outside the 8 rows of 40 columns is not written.
enum class ClearFirst { No, Yes };
void PanelPrintAt(PanelDisplay& display, int column, int row, std::string_view text,
                  ClearFirst clear = ClearFirst::No);

struct PlacedText {
    uint8_t row, column;
    std::string_view text;
};
void PanelPrintTexts(PanelDisplay& display, std::span<const PlacedText> texts);

} // namespace firmware

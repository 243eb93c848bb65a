#pragma once
#include <cstdint>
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

constexpr std::string_view kBacklightOn = "\33[<5h", kBacklightOff = "\33[<5l";

// The bell, the backlight sequences above, and "\33[?25h" and "\33[?25l" for the cursor.
inline void PanelControl(PanelDisplay& display, std::string_view control) {
    switch (control.size()) {
    case 1: display.bellPending = 1; break;
    case 5:
        if (control[2] == '<') display.backlightOn = control[4] == 'h';
        break;
    case 6:
        if (control[2] == '?') display.cursorVisible = control[5] == 'h';
        break;
    default: return;
    }
    if (display.cursorColumn >= PanelDisplay::kColumns) display.cursorColumn = PanelDisplay::kColumns - 1;
}

} // namespace firmware

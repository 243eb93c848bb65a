#include "panel/PanelDisplay.h"
#include <algorithm>

namespace firmware {

void PanelControl(PanelDisplay& display, std::string_view control) {
    switch (control.size()) {
    case kBell.size(): display.bellPending = 1; break;
    case kBacklightOn.size():
        if (control[2] == '<') display.backlightOn = control.back() == 'h';
        break;
    case kCursorOn.size():
        if (control[2] == '?') display.cursorVisible = control.back() == 'h';
        break;
    default: return;
    }
    display.cursorColumn = std::min<uint8_t>(display.cursorColumn, PanelDisplay::kColumns - 1);
}

void PanelSetCursor(PanelDisplay& display, int column, int row) {
    display.cursorColumn = uint8_t(column);
    display.cursorRow = uint8_t(row);
}

void PanelClearScreen(PanelDisplay& display) {
    for (char* row : display.text) *std::fill_n(row, PanelDisplay::kColumns, ' ') = 0;
}

void PanelPrintAt(PanelDisplay& display, int column, int row, std::string_view text,
                  ClearFirst clear) {
    if (clear == ClearFirst::Yes) PanelClearScreen(display);
    PanelSetCursor(display, column, row);
    if (row < 0 || row >= PanelDisplay::kRows || column < 0 || column >= PanelDisplay::kColumns)
        return;
    text.copy(&display.text[row][column], PanelDisplay::kColumns - column);
    display.text[row][PanelDisplay::kColumns] = 0;
}

void PanelPrintTexts(PanelDisplay& display, std::span<const PlacedText> texts) {
    for (const auto& [row, column, text] : texts) PanelPrintAt(display, column, row, text);
}

} // namespace firmware

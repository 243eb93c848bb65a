#pragma once
#include "panel/PanelState.h"
#include <string_view>

// What a test types for a key of the front panel. Beside the keypad's own characters: ^ v > < the
// arrows, ~ ESC, = ENTER, ? HELP.
inline int PanelKeyOf(char typed) {
    constexpr std::string_view kArrows = "^v><~";
    if (typed == '=') return firmware::kKeyEnter;
    if (typed == '?') return firmware::kKeyHelp;
    const size_t arrow = kArrows.find(typed);
    return arrow == kArrows.npos ? typed : int(arrow) + firmware::kKeyUp;
}

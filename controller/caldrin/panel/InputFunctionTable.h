#pragma once
#include "panel/PanelTables.h"

// The input functions by category and number, as the pins of a 33x cabinet are given them.
namespace caldrin {

constexpr const char* kInputCategories =
    "UNUSED|DETECTOR|||PEDCALL|HOLD|OMIT|PEDOMIT|RING|CABINET|PREEMPT";

struct InputCode {
    uint8_t category = 0xFF, number = 0xFF; // as it stands: the function has no code
};
InputCode CodeOfInput(unsigned function);
uint16_t InputOfCode(InputCode code); // "Unused" where there is none
firmware::PanelText LongInputName(unsigned function);

} // namespace caldrin

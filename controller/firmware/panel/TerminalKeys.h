#pragma once
#include <cstdint>

namespace firmware {

// The key that a character terminal means by its next byte or escape sequence; 0: none. `nextByte`
// answers 0 when none waits.
uint8_t TerminalKey(uint8_t (*nextByte)());

} // namespace firmware

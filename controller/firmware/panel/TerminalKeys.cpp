#include "panel/TerminalKeys.h"
#include "panel/PanelState.h"
#include <cctype>

namespace firmware {
namespace {

constexpr uint8_t kLastFunctionKey = 8, kSpareKey = 11;

// The key at the place that the byte has among `bytes`.
uint8_t Translated(uint8_t typed, std::string_view bytes, std::initializer_list<uint8_t> keys) {
    const size_t at = bytes.find(char(typed));
    return at == bytes.npos ? 0 : keys.begin()[at];
}

uint8_t EscapeSequenceKey(uint8_t (*nextByte)()) {
    switch (nextByte()) {
    case '\n': return kKeyEscape;
    case 'O':
        return Translated(nextByte(), "PQRSTU",
                          {6, 7, kLastFunctionKey, kKeyEscape, kKeyTerminalOn, kKeyTerminalOff});
    case '[': {
        const uint8_t last = nextByte();
        if (last == 'P') return nextByte() == 'U' ? kSpareKey : 0;
        return Translated(last, "ABCD", {kKeyUp, kKeyDown, kKeyRight, kKeyLeft});
    }
    default: return 0;
    }
}

} // namespace

uint8_t TerminalKey(uint8_t (*nextByte)()) {
    const uint8_t typed = nextByte();
    if (typed == '\33') return EscapeSequenceKey(nextByte);
    if (std::isxdigit(typed)) return uint8_t(std::toupper(typed));
    if (typed <= kLastFunctionKey || (typed >= kSpareKey && typed <= kKeyEnter)) return typed;
    return Translated(
        typed, "GHIJKL\n*+-",
        {kKeyUp, kKeyDown, kKeyRight, kKeyLeft, kKeyEscape, kKeyHelp, kKeyEnter, '*', '+', '-'});
}

} // namespace firmware

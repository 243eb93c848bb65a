#pragma once
#include <cstdint>
#include <Qt>

class QKeyEvent;

// Windows speak of keys by number, whatever the toolkit calls them: letters and digits are their
// capital character, the number pad has codes of its own.
namespace Key {
constexpr uint16_t None = 0, Back = 8, Tab = 9, Enter = 13, Escape = 27, Space = 32, PageUp = 33,
                   PageDown = 34, End = 35, Home = 36, Left = 37, Up = 38, Right = 39, Down = 40,
                   Insert = 45, Delete = 46, NumPad0 = 96, NumPad9 = 105, Multiply = 106, Add = 107,
                   Subtract = 109, Decimal = 110, Divide = 111, F1 = 112, F2 = 113, F3 = 114,
                   F4 = 115, F5 = 116, F6 = 117, F7 = 118, F8 = 119, F9 = 120, F10 = 121, F11 = 122,
                   F12 = 123, Plus = 187, Comma = 188, Minus = 189, Period = 190;
}

// Only Shift, Ctrl and Alt, so that "exactly Ctrl" is a plain comparison.
using Shift = Qt::KeyboardModifiers;

// Key::None for keys without a number, such as a lone Shift
uint16_t KeyCodeOf(const QKeyEvent& event);
Shift ShiftOf(const QKeyEvent& event);
bool TypesCharacter(const QKeyEvent& event); // with Ctrl or Alt it is a command

#include "KeyCodes.h"
#include <QKeyEvent>

namespace {

struct NumberedKey {
    int qt;
    uint16_t code;
};

constexpr NumberedKey kKeys[] = {
    {Qt::Key_Backspace, Key::Back}, {Qt::Key_Tab, Key::Tab},
    {Qt::Key_Backtab, Key::Tab},    {Qt::Key_Return, Key::Enter},
    {Qt::Key_Enter, Key::Enter},    {Qt::Key_Escape, Key::Escape},
    {Qt::Key_PageUp, Key::PageUp},  {Qt::Key_PageDown, Key::PageDown},
    {Qt::Key_End, Key::End},        {Qt::Key_Home, Key::Home},
    {Qt::Key_Left, Key::Left},      {Qt::Key_Up, Key::Up},
    {Qt::Key_Right, Key::Right},    {Qt::Key_Down, Key::Down},
    {Qt::Key_Insert, Key::Insert},  {Qt::Key_Delete, Key::Delete},
    {Qt::Key_Comma, Key::Comma},    {Qt::Key_Less, Key::Comma},
    {Qt::Key_Period, Key::Period},  {Qt::Key_Greater, Key::Period},
    {Qt::Key_Plus, Key::Plus},      {Qt::Key_Equal, Key::Plus},
    {Qt::Key_Minus, Key::Minus},    {Qt::Key_Underscore, Key::Minus},
};

constexpr NumberedKey kPadKeys[] = {
    {Qt::Key_Asterisk, Key::Multiply}, {Qt::Key_Plus, Key::Add},
    {Qt::Key_Minus, Key::Subtract},    {Qt::Key_Period, Key::Decimal},
    {Qt::Key_Comma, Key::Decimal},     {Qt::Key_Slash, Key::Divide},
};

} // namespace

uint16_t KeyCodeOf(const QKeyEvent& event) {
    const int key = event.key();
    if (event.modifiers() & Qt::KeypadModifier) {
        if (key >= Qt::Key_0 && key <= Qt::Key_9)
            return static_cast<uint16_t>(Key::NumPad0 + (key - Qt::Key_0));
        for (const NumberedKey& k : kPadKeys)
            if (k.qt == key) return k.code;
    }
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12)
        return static_cast<uint16_t>(Key::F1 + (key - Qt::Key_F1));
    if ((key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_0 && key <= Qt::Key_9))
        return static_cast<uint16_t>(key);
    if (key == Qt::Key_Space) return Key::Space;
    for (const NumberedKey& k : kKeys)
        if (k.qt == key) return k.code;
    return Key::None;
}

Shift ShiftOf(const QKeyEvent& event) {
    return event.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier);
}

bool TypesCharacter(const QKeyEvent& event) {
    return !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) &&
           !event.text().isEmpty() && event.text().front().isPrint();
}

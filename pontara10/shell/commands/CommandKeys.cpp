#include "CommandKeys.h"
#include "RibbonCommands.h"
#include <QKeyEvent>
#include <QKeySequence>

namespace {

// A character that is typed, such as "A" or "Shift+A"; other keys have names.
bool IsCharacter(std::string_view key) {
    constexpr std::string_view kShift = "Shift+";
    if (key.starts_with(kShift)) key.remove_prefix(kShift.size());
    return key.size() == 1;
}

bool IsKey(const char* name, uint16_t key, Shift shift) {
    const QKeyCombination named = QKeySequence(name)[0];
    const QKeyEvent event(QEvent::KeyPress, named.key(), named.keyboardModifiers());
    return KeyCodeOf(event) == key && ShiftOf(event) == shift;
}

const CommandInfo* CommandWithKey(std::string_view key) {
    const auto found = std::ranges::find(Commands(), key, &CommandInfo::key);
    return found == Commands().end() ? nullptr : &*found;
}

} // namespace

KeyReach ReachOf(const char* key) {
    const QKeyCombination named = QKeySequence(key)[0];
    if (named.keyboardModifiers() & Qt::ControlModifier || named.key() == Qt::Key_F1)
        return KeyReach::Shortcut;
    const bool function = named.key() >= Qt::Key_F1 && named.key() <= Qt::Key_F12;
    return function ? KeyReach::EveryWindow : KeyReach::Map;
}

const CommandInfo* CommandOfKey(uint16_t key, Shift shift) {
    for (const CommandInfo& command : Commands())
        if (*command.key && !IsCharacter(command.key) && IsKey(command.key, key, shift))
            return &command;
    return nullptr;
}

const CommandInfo* CommandTyped(char character) {
    const auto typed = static_cast<unsigned char>(character);
    const std::string letter(1, static_cast<char>(std::toupper(typed)));
    const CommandInfo* capital = std::isupper(typed) ? CommandWithKey("Shift+" + letter) : nullptr;
    return capital ? capital : CommandWithKey(letter);
}

#pragma once
#include "CommandRules.h"
#include "RibbonButton.h"
#include <span>
#include <string_view>

// The commands of the editor and where its ribbon shows them.

enum class CommandKind : uint8_t {
    Plain,
    Check, // stays down while what it stands for is on
};

enum class PendingEdit : uint8_t {
    Stays,
    SaveFirst, // what is being typed in a sheet is stored before the command runs
};

struct CommandInfo {
    // After the hint, in any order, what differs from a plain command that can always be used.
    template <typename... Traits>
    constexpr CommandInfo(const char* name, const char* caption, const char* picture,
                          const char* key, const char* hint, Traits... traits)
        : name(name), caption(caption), picture(picture), key(key), hint(hint) {
        (Take(traits), ...);
    }

    const char* name; // how the rest of the program addresses it
    const char* caption;
    const char* picture;
    const char* key; // "" for none
    const char* hint;
    CommandKind kind = CommandKind::Plain;
    When enabled = When::Always;
    PendingEdit pendingEdit = PendingEdit::Stays;

private:
    constexpr void Take(CommandKind value) { kind = value; }
    constexpr void Take(When value) { enabled = value; }
    constexpr void Take(PendingEdit value) { pendingEdit = value; }
};

struct MenuInfo {
    const char* owner; // the item that opens the menu
    RibbonItem::DropDown how;
    std::initializer_list<const char*> items;
};

struct GroupEntry {
    const char* item;
    RibbonButton::Look look;
};

struct GroupInfo {
    const char* tab;
    const char* caption;
    const char* launcher; // the item behind the caption's button, or null
    std::initializer_list<GroupEntry> entries;
    bool rare = false; // gives up its captions first in a narrow window
};

struct QuickItem {
    const char* item;
    bool shown; // until the user chooses
};

std::span<const CommandInfo> Commands();
const CommandInfo& CommandNamed(std::string_view name); // RangeError for a name that no command has
std::span<const MenuInfo> CommandMenus();
std::span<const GroupInfo> RibbonGroups();
std::span<const QuickItem> QuickItems();

// Keys that the main window's own key routing answers; the ribbon only names them.
bool IsRoutedKey(const char* key);

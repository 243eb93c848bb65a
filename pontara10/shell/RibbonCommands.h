#pragma once
#include "RibbonButton.h"
#include <span>

// The commands of the editor and where its ribbon shows them.

enum class CommandKind : uint8_t {
    Plain,
    Check, // stays down while what it stands for is on
};

struct CommandInfo {
    const char* name; // how the rest of the program addresses it
    const char* caption;
    const char* picture;
    const char* key; // "" for none
    const char* hint;
    CommandKind kind = CommandKind::Plain;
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
};

struct QuickItem {
    const char* item;
    bool shown; // until the user chooses
};

std::span<const CommandInfo> Commands();
std::span<const MenuInfo> CommandMenus();
std::span<const GroupInfo> RibbonGroups();
std::span<const QuickItem> QuickItems();

// Keys that the main window's own key routing answers; the ribbon only names them.
bool IsRoutedKey(const char* key);

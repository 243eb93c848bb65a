#pragma once
#include "RibbonButton.h"
#include <span>

// Where the ribbon and its menus show the commands, which are named as in RibbonCommands.cpp.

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

std::span<const MenuInfo> CommandMenus();
std::span<const GroupInfo> RibbonGroups();
std::span<const QuickItem> QuickItems();

#pragma once
#include "RibbonCommands.h"
#include <functional>
#include <map>
#include <memory>
#include <QMenu>
#include <set>
#include <string>

// Every command as one item, whatever shows it. A command that nobody handles yet stays grey.
class CommandBook {
public:
    explicit CommandBook(QWidget* window); // the shortcuts hold in this window

    RibbonItem* Item(const std::string& name) const; // RangeError for a name that no command has
    void On(const std::string& name, std::function<void()> handler);
    bool Handled(const std::string& name) const { return handled.count(name) > 0; }

    // A command can be used when somebody handles it and the selection allows it.
    void Allow(const std::string& name, bool allowed);
    void ExplainMissing(); // the tooltip of a command that nobody handles says so
    void UpdateMenus();    // a button that only opens a menu is of use while something in it is

private:
    std::map<std::string, RibbonItem*, std::less<>> items; // the window owns them
    std::set<std::string> handled;
};

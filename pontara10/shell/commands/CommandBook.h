#pragma once
#include "RibbonCommands.h"
#include <functional>
#include <map>
#include <QMenu>
#include <string>

// Every command as one item, whatever shows it.
class CommandBook {
public:
    explicit CommandBook(QWidget* window); // the shortcuts hold in this window

    RibbonItem* Item(const std::string& name) const; // RangeError for a name that no command has
    void On(const std::string& name, std::function<void()> handler);

private:
    std::map<std::string, RibbonItem*, std::less<>> items; // the window owns them
};

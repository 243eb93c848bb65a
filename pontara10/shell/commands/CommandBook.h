#pragma once
#include "RibbonItem.h"
#include <map>
#include <string>

// Every command as one item, whatever shows it.
class CommandBook {
public:
    explicit CommandBook(QWidget* window); // the shortcuts hold in this window

    RibbonItem* Item(const std::string& name) const; // RangeError for a name that no command has

private:
    std::map<std::string, RibbonItem*, std::less<>> items; // the window owns them
};

#include "CommandBook.h"
#include "Arithmetic.h"
#include "CommandKeys.h"
#include "RibbonCommands.h"
#include "RibbonLayout.h"

CommandBook::CommandBook(QWidget* window) {
    for (const CommandInfo& info : Commands()) {
        auto* item = new RibbonItem(info.name, info.caption, info.picture, window);
        item->setCheckable(info.traits.HasAny({Trait::Check, Trait::Tool}));
        if (*info.key && ReachOf(info.key) == KeyReach::Shortcut)
            item->setShortcut(QKeySequence(info.key));
        else if (*info.key)
            item->SetKeyName(info.key);
        item->SetHint(info.hint);
        window->addAction(item);
        items[info.name] = item;
    }
    for (const MenuInfo& info : CommandMenus()) {
        auto* menu = new QMenu(window);
        for (const char* name : info.items) menu->addAction(items.at(name));
        items.at(info.owner)->SetMenu(menu, info.how);
    }
}

RibbonItem* CommandBook::Item(const std::string& name) const {
    const auto found = items.find(name);
    if (found == items.end()) ThrowRangeError(name.c_str());
    return found->second;
}

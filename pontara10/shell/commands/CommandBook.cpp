#include "CommandBook.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"

CommandBook::CommandBook(QWidget* window) {
    for (const CommandInfo& info : Commands()) {
        auto* item = new RibbonItem(info.name, info.caption, info.picture, window);
        item->setCheckable(info.kind == CommandKind::Check);
        if (*info.key && IsRoutedKey(info.key))
            item->SetKeyName(info.key);
        else if (*info.key)
            item->setShortcut(QKeySequence(info.key));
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

void CommandBook::On(const std::string& name, std::function<void()> handler) {
    RibbonItem* item = Item(name);
    QObject::connect(item, &QAction::triggered, item,
                     [handler = std::move(handler)] { Guarded(handler); });
}

#include "RibbonCommands.h"
#include "CommandKeys.h"
#include "PictureStore.h"
#include "RibbonLayout.h"
#include <gtest/gtest.h>
#include <QKeyEvent>
#include <QKeySequence>
#include <set>

TEST(RibbonCommands, EachHasOneNameAPictureAndAPlace) {
    std::set<std::string> names;
    for (const CommandInfo& command : Commands()) {
        EXPECT_TRUE(names.insert(command.name).second) << command.name << " stands twice";
        EXPECT_TRUE(HasPicture(command.picture)) << command.name << " has no picture";
    }
    const auto known = [&names](const char* item) {
        EXPECT_TRUE(names.count(item)) << item << " is no command";
    };
    for (const GroupInfo& group : RibbonGroups())
        for (const GroupEntry& entry : group.entries) known(entry.item);
    for (const MenuInfo& menu : CommandMenus()) {
        known(menu.owner);
        for (const char* item : menu.items) known(item);
    }
    for (const QuickItem& item : QuickItems()) known(item.item);
}

// Timings and signs share a place and a key.
TEST(RibbonCommands, AKeyRunsTheCommandThatNamesIt) {
    std::set<std::string> shortcuts;
    for (const CommandInfo& command : Commands()) {
        const std::string key = command.key, name = command.name;
        if (key.empty() || name == "dxbSigning") continue;
        if (ReachOf(command.key) == KeyReach::Shortcut) {
            EXPECT_TRUE(shortcuts.insert(key).second) << key << " is taken twice";
            continue;
        }
        const QKeyCombination named = QKeySequence(command.key)[0];
        const bool shift = named.keyboardModifiers() == Qt::ShiftModifier;
        const char last = key.back();
        const bool typed = key.size() == 1 || key == std::string("Shift+") + last;
        const QKeyEvent event(QEvent::KeyPress, named.key(), named.keyboardModifiers());
        const CommandInfo* found =
            typed ? CommandTyped(shift ? last : static_cast<char>(std::tolower(last)))
                  : CommandOfKey(KeyCodeOf(event), ShiftOf(event));
        ASSERT_TRUE(found) << key << " of " << name << " is dead";
        EXPECT_EQ(found->name, name) << key << " is taken twice";
    }
}

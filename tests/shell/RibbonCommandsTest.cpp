#include "RibbonCommands.h"
#include "PictureStore.h"
#include <gtest/gtest.h>
#include <set>

TEST(RibbonCommands, EachHasOneNameAPictureAndAPlace) {
    std::set<std::string> names, keys;
    for (const CommandInfo& command : Commands()) {
        EXPECT_TRUE(names.insert(command.name).second) << command.name << " stands twice";
        EXPECT_TRUE(HasPicture(command.picture)) << command.name << " has no picture";
        EXPECT_TRUE(IsRoutedKey(command.key) || keys.insert(command.key).second)
            << command.key << " is taken twice";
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

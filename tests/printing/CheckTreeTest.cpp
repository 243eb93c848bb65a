#include "ReportPanels.h"
#include <gmock/gmock.h>
#include <QTest>

namespace {

TEST(CheckTree, AGroupStandsForItsFirstChoiceUntilOneIsChosen) {
    CheckTree tree;
    for (const int number : {1, 2}) tree.AddChoice("Signals", QString::number(number), number);
    for (const int number : {3, 4}) tree.AddChoice("Stops", QString::number(number), number);
    tree.Offer(3, false);
    tree.SetChosen([](int number) { return number == 2; });
    tree.show();
    const auto click = [&tree](int group) {
        const QPoint caption = tree.visualItemRect(tree.topLevelItem(group)).center();
        QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, caption);
        return tree.Chosen();
    };
    EXPECT_THAT(click(0), testing::ElementsAre(2));
    EXPECT_THAT(click(1), testing::ElementsAre(4));
}

} // namespace

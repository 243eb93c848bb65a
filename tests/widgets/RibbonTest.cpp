#include "Ribbon.h"
#include "Backstage.h"
#include "KeyTips.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

namespace {

class RibbonTest : public testing::Test {
protected:
    RibbonTest() {
        page = ribbon.AddTab("Home");
        for (int g = 0; g < 6; ++g) {
            RibbonGroup* group = page->AddGroup("Group number " + QString::number(g));
            for (int i = 0; i < 5; ++i)
                group->Add(new RibbonItem("item", "Some Command", "open", &ribbon),
                           i % 3 == 0 ? RibbonButton::Large : RibbonButton::Small);
        }
        ribbon.AddTab("Other");
        ribbon.show();
    }
    Ribbon ribbon;
    RibbonPage* page;
};

TEST_F(RibbonTest, FitsEveryWidth) {
    for (int width = 1900; width >= 600; width -= 50) {
        ribbon.resize(width, ribbon.sizeHint().height());
        QApplication::processEvents();
        int right = 0;
        for (const RibbonGroup* group : page->Groups()) {
            EXPECT_GE(group->x(), right) << "groups overlap at " << width;
            right = group->geometry().right();
            for (const RibbonButton* button : group->Buttons())
                EXPECT_GE(button->width(), button->WidthAs(button->CurrentLook()))
                    << "a text is cut at " << width;
        }
        EXPECT_LT(right, width);
    }
}

TEST_F(RibbonTest, CollapsedGroupsOpenTheirButtons) {
    ribbon.resize(520, ribbon.sizeHint().height());
    QApplication::processEvents();
    RibbonGroup* group = page->Groups().front();
    ASSERT_EQ(group->CurrentLevel(), RibbonGroup::Collapsed);
    group->Buttons().front()->Press();
    QWidget* popup = QApplication::activePopupWidget();
    ASSERT_TRUE(popup);
    EXPECT_EQ(popup->findChildren<RibbonButton*>().size(), 5);
    popup->findChildren<RibbonButton*>().front()->Press(); // a command closes it
    EXPECT_FALSE(QApplication::activePopupWidget());
    ribbon.resize(1900, ribbon.height());
    QApplication::processEvents();
    EXPECT_EQ(group->Buttons().size(), 5U);
}

// Else it stays lit while the menu's command has a dialog open, and after it.
TEST_F(RibbonTest, AButtonHearsThatTheMouseLeftWhileItsMenuWasOpen) {
    QMenu menu;
    auto* item = new RibbonItem("list", "List", "open", &ribbon);
    item->SetMenu(&menu, RibbonItem::WholeButton);
    RibbonButton* button = page->Groups().front()->Add(item, RibbonButton::Small);
    ribbon.resize(1900, ribbon.sizeHint().height());
    QApplication::processEvents();
    QCursor::setPos(button->mapToGlobal(QPoint(0, 300)));
    QApplication::processEvents();
    QEvent enter(QEvent::Enter); // the popup keeps the leaving that follows
    QApplication::sendEvent(button, &enter);
    ASSERT_TRUE(button->underMouse());
    std::optional<bool> lit;
    menu.addAction("Command", [&] { lit = button->underMouse(); });
    QTimer::singleShot(0, [&] {
        QTest::keyClick(&menu, Qt::Key_Down);
        QTest::keyClick(&menu, Qt::Key_Return);
    });
    button->OpenMenu();
    EXPECT_EQ(lit, false);
    EXPECT_FALSE(button->underMouse());
}

TEST_F(RibbonTest, TabsComeAndGoWhileItRuns) {
    RibbonPage* extra = ribbon.AddTab("Extra", 1);
    ribbon.SetActiveTab(extra);
    ribbon.RemoveTab(extra);
    EXPECT_EQ(ribbon.ActiveTab(), page);
    EXPECT_EQ(ribbon.Tabs().size(), 2U);
}

TEST_F(RibbonTest, KeepsWhatTheUserArranged) {
    for (const char* name : {"save", "undo", "print"})
        ribbon.QuickBar().Add(new RibbonItem(name, name, "save", &ribbon), true);
    ribbon.QuickBar().SetShownItems({"save", "print"});
    ribbon.SetMinimized(true);
    const QString layout = ribbon.Layout();
    ribbon.SetMinimized(false);
    ribbon.QuickBar().SetShownItems({});
    ribbon.SetLayout(layout);
    EXPECT_EQ(ribbon.Layout(), layout);
    EXPECT_EQ(ribbon.QuickBar().ShownItems(), (QStringList{"save", "print"}));
}

TEST(KeyTips, AltHeldWithALetterPressesItsButton) {
    QWidget window;
    Ribbon ribbon(RibbonScheme::Green(), &window);
    int opened = 0;
    ribbon.SetFileButton("File", [&opened] { ++opened; });
    ribbon.AddTab("Home");
    new KeyTips(ribbon);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QTest::keyClick(&window, Qt::Key_F, Qt::AltModifier);
    EXPECT_EQ(opened, 1);
    QTest::keyClick(&window, Qt::Key_Q, Qt::AltModifier); // nobody's
    QTest::keyClick(&window, Qt::Key_F);
    EXPECT_EQ(opened, 1);

    QWidget page(&window); // hides the buttons
    page.setGeometry(window.rect());
    page.show();
    QTest::keyClick(&window, Qt::Key_F, Qt::AltModifier);
    EXPECT_EQ(opened, 1);
}

TEST(KeyTips, AFigureAfterALoneAltStaysInItsBox) {
    QWidget window;
    QVBoxLayout rows(&window);
    Ribbon ribbon;
    for (const char* tab : {"P", "P"}) ribbon.AddTab(tab);
    QLineEdit box;
    rows.addWidget(&ribbon);
    rows.addWidget(&box);
    new KeyTips(ribbon);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    box.setFocus();
    const auto typeAfterAlt = [&](const char* text) {
        QTest::keyClick(&box, Qt::Key_Alt);
        QTest::keyClicks(&box, text);
    };
    typeAfterAlt("1051");
    EXPECT_EQ(box.text(), "1051");
    typeAfterAlt("p2");
    EXPECT_EQ(box.text(), "1051");
    EXPECT_EQ(ribbon.ActiveTab(), ribbon.Tabs()[1]);
}

TEST(Backstage, IsUsedWithTheKeysAndGivesBackTheFocus) {
    QWidget window;
    window.resize(400, 300);
    QLineEdit first(&window), second(&window); // Qt's own heir would be the first
    Backstage page(RibbonScheme::Green(), &window);
    RibbonItem saveAs("saveAs", "Save As", "save-as", &window),
        close("close", "Close", "close", &window);
    saveAs.setEnabled(false);
    QListWidget files;
    files.addItems({"town.pon", "city.pon"});
    page.AddPage("Open", &files);
    for (RibbonItem* item : {&saveAs, &close}) page.AddCommand(item);
    std::vector<const QWidget*> closing;
    QObject::connect(&close, &QAction::triggered,
                     [&] { closing.push_back(QApplication::focusWidget()); });
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    second.setFocus();
    const auto press = [](Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); };
    page.Open();
    press(Qt::Key_Return);
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Up, Qt::Key_Up}) {
        press(key);
        EXPECT_TRUE(files.hasFocus()) << "at the list's end, the last command would be next";
    }
    page.Open(); // Alt+F once more
    press(Qt::Key_Escape);
    EXPECT_TRUE(second.hasFocus());
    page.Open();
    press(Qt::Key_Down); // past the command that can't be used
    press(Qt::Key_Return);
    EXPECT_EQ(closing, std::vector<const QWidget*>{&second});
}

TEST(KeyTips, NoTipBeginsAnother) {
    const QStringList letters =
        KeyTips::Letters({"File", "Home", "Help", "Options", "Optimize", "Zoom In", "Zoom Out",
                          "Zoom All", "Zoom In", "%"});
    EXPECT_EQ(letters[0], "F");
    for (const QString& a : letters)
        for (const QString& b : letters)
            EXPECT_TRUE(&a == &b || !a.startsWith(b))
                << a.toStdString() << " and " << b.toStdString();
}

} // namespace

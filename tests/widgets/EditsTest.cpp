#include "comboup.h"
#include "DateEdit.h"
#include "EntryNotices.h"
#include "ListPlace.h"
#include "PasteKey.h"
#include "PonColorSelFrm.h"
#include "RangeEdit.h"
#include "TextBoxes.h"
#include "TypingPlace.h"
#include <gtest/gtest.h>
#include <QAbstractItemView>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QCompleter>
#include <QHBoxLayout>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <QWheelEvent>

namespace {

TEST(RangeEdit, ReadsAndWritesImpliedDecimals) {
    TRangeEdit edit;
    edit.SetDecimal(1);
    edit.SetValue(5);
    EXPECT_EQ(edit.text(), "0.5");
    edit.SetValue(-15);
    EXPECT_EQ(edit.text(), "-1.5");
    edit.setText("2.25");
    EXPECT_EQ(edit.GetValue(), 22); // halves to even
    edit.setText("1,5");
    EXPECT_EQ(edit.GetValue(), 15);
    edit.SetRange(20, 90);
    edit.SetValue(35);
    for (const char* noNumber : {"", "4+4", "1.2.3"}) {
        edit.setText(noNumber);
        EXPECT_EQ(edit.OutputValue(), 35) << noNumber;
        edit.limitToRange();
        EXPECT_EQ(edit.text(), "3.5");
    }
}

TEST(RangeEdit, LimitsAndColours) {
    TRangeEdit edit;
    edit.SetRange(0, 100);
    const auto colour = [&] { return edit.palette().color(QPalette::Text); };
    edit.setText("150");
    EXPECT_EQ(colour(), QColor(0xC0, 0xC0, 0xC0));
    EXPECT_EQ(edit.OutputValue(), 100);
    edit.limitToRange();
    EXPECT_EQ(edit.text(), "100");
    EXPECT_EQ(colour(), QColor(Qt::black));
    edit.SetDefaultValue(40);
    EXPECT_EQ(colour(), QColor(Qt::red));
    QTest::keyClick(&edit, Qt::Key_F12);
    EXPECT_EQ(edit.text(), "40");
    EXPECT_EQ(colour(), QColor(Qt::blue));
    edit.clear();
    EXPECT_EQ(edit.OutputValue(), 40);
    edit.limitToRange();
    EXPECT_EQ(edit.text(), "40");
    edit.setText("multiple");
    edit.limitToRange();
    EXPECT_EQ(edit.text(), "multiple");
}

TEST(RangeEdit, SaysWhatBecameOfAnEntry) {
    TRangeEdit edit;
    edit.SetRange(0, 100);
    edit.SetValue(40);
    edit.show();
    for (const auto& [typed, said] : {std::pair{"150", "Out of range: 100 was taken."},
                                      {"12;5", "\"12;5\" is not a number: 100 was kept."}}) {
        edit.setText(typed);
        edit.limitToRange();
        EXPECT_EQ(Told(), said);
    }
}

TEST(Boxes, WhatABoxSaysGoesWithItsPage) {
    QWidget window, page(&window);
    TRangeEdit edit(&page);
    edit.SetRange(0, 100);
    window.show();
    for (const bool seen : {true, false}) {
        page.show();
        edit.setText("150");
        edit.limitToRange();
        if (seen) QApplication::processEvents();
        page.hide();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_EQ(Told(), "") << seen;
    }
}

TEST(Boxes, WhatABoxSaysTakesNoClickFromTheBoxesBelow) {
    QWidget window;
    QVBoxLayout rows(&window);
    QPushButton above("Set PHF");
    above.setCheckable(true);
    TRangeEdit edit;
    rows.addWidget(&above);
    rows.addWidget(&edit);
    rows.addStretch();
    edit.SetRange(0, 100);
    window.show();
    edit.setText("150");
    edit.limitToRange();
    const auto* notice = window.findChild<QLabel*>();
    ASSERT_TRUE(notice && notice->isVisible());
    const QPoint onNotice = notice->geometry().center();
    ASSERT_TRUE(above.geometry().contains(onNotice));
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, onNotice);
    EXPECT_TRUE(above.isChecked());

    above.hide();
    rows.activate(); // the box comes to the window's edge
    edit.setText("150");
    edit.limitToRange();
    EXPECT_FALSE(window.findChild<QLabel*>()->geometry().intersects(edit.geometry()));
}

TEST(Boxes, AMenuOrAnotherWindowInFrontIsNoLeaving) {
    TRangeEdit edit;
    edit.SetRange(60, 400);
    edit.SetValue(340);
    const auto cover = [](QWidget& box, Qt::FocusReason reason) {
        for (const QEvent::Type type : {QEvent::FocusOut, QEvent::FocusIn}) {
            QFocusEvent event(type, reason);
            QApplication::sendEvent(&box, &event);
        }
    };
    edit.selectAll();
    cover(edit, Qt::PopupFocusReason);
    QTest::keyClicks(&edit, "1");
    cover(edit, Qt::ActiveWindowFocusReason);
    QTest::keyClicks(&edit, "25");
    EXPECT_EQ(edit.GetValue(), 125);

    DateEdit day(QDate(2030, 1, 7));
    day.setDisplayFormat("MM/dd/yyyy");
    cover(day, Qt::TabFocusReason);
    QTest::keyClicks(&day, "5/6");
    cover(day, Qt::ActiveWindowFocusReason);
    QTest::keyClicks(&day, "/2032\r");
    EXPECT_EQ(day.date(), QDate(2032, 5, 6));
}

TEST(DateEdit, AClickBesideItsOpenCalendarGoesWhereItPoints) {
    KeepListsInPlace(*qApp);
    QWidget window;
    QHBoxLayout row(&window);
    DateEdit day(QDate(2030, 1, 7));
    QLineEdit owner;
    row.addWidget(&day);
    row.addWidget(&owner);
    day.setCalendarPopup(true);
    window.show();
    QTest::mouseClick(&day, Qt::LeftButton, {}, {day.width() - 5, day.height() / 2});
    ASSERT_TRUE(QApplication::activePopupWidget());
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, owner.geometry().center());
    window.activateWindow(); // as every desktop does when a list closes
    QApplication::processEvents();
    EXPECT_FALSE(QApplication::activePopupWidget());
    QTest::keyClicks(QApplication::focusWidget(), "Bob");
    EXPECT_EQ(owner.text(), "Bob");
}

TEST(DateEdit, AClickOnItsFrameLeavesTheDay) {
    for (const Qt::LayoutDirection direction : {Qt::LeftToRight, Qt::RightToLeft}) {
        DateEdit day(QDate(2030, 1, 7));
        day.setCalendarPopup(true);
        day.setLayoutDirection(direction);
        day.show();
        for (const int y : {0, day.height() - 1})
            QTest::mouseClick(&day, Qt::LeftButton, {}, {day.width() / 2, y});
        EXPECT_EQ(day.date(), QDate(2030, 1, 7));
        const int button = direction == Qt::LeftToRight ? day.width() - 5 : 5;
        QTest::mouseClick(&day, Qt::LeftButton, {}, {button, day.height() / 2});
        EXPECT_TRUE(day.calendarWidget()->isVisible());
        QTest::keyClick(day.calendarWidget(), Qt::Key_Escape);
    }
}

TEST(Boxes, AClickSelectsANumberUntilSomethingIsTyped) {
    KeepTypingInPlace(*qApp);
    QWidget window;
    QHBoxLayout row(&window);
    QLineEdit speed("35"), length("0.5");
    for (QLineEdit* number : {&speed, &length}) KeepOneValueIn(*number);
    row.addWidget(&speed);
    row.addWidget(&length);
    window.show();
    window.activateWindow();
    QApplication::processEvents();
    const auto click = [](QLineEdit& box) { // in front of the first figure
        QTest::mouseClick(&box, Qt::LeftButton, {}, {4, box.height() / 2});
    };
    const auto type = [&](const char* text) { QTest::keyClicks(&speed, text); };
    const auto lookElsewhere = [&speed] {
        for (const QEvent::Type type : {QEvent::FocusOut, QEvent::FocusIn}) {
            QFocusEvent event(type, Qt::ActiveWindowFocusReason);
            QApplication::sendEvent(&speed, &event);
        }
    };
    for (const char* round : {"as it was set", "as it was typed"}) {
        click(speed);
        lookElsewhere();
        click(speed);
        click(speed);
        type("4");
        lookElsewhere();
        click(speed); // only brings the window back
        type("2.5");
        EXPECT_EQ(speed.text(), "42.5") << round;
        click(length);
    }
    click(speed);
    type("5");
    click(speed);
    type("1.");
    EXPECT_EQ(speed.text(), "1.5");
    QTest::mouseDClick(&speed, Qt::LeftButton);
    QTest::mouseRelease(&speed, Qt::LeftButton);
    type("60");
    EXPECT_EQ(speed.text(), "60");

    QComboBox plans;
    LetTypeChoice(plans);
    plans.addItems({"DEFAULTPM", "PM"});
    plans.show();
    click(*plans.lineEdit());
    QTest::keyClicks(plans.lineEdit(), "P");
    EXPECT_EQ(plans.currentText(), "P");
}

TEST(Boxes, AClickIntoANameKeepsItWhateverItIs) {
    KeepTypingInPlace(*qApp);
    for (const QString name : {"2030", "US 1 & SR 99", "PM"}) {
        QLineEdit box(name);
        box.show();
        QTest::mouseClick(&box, Qt::LeftButton, {}, {box.width() - 4, box.height() / 2});
        QTest::keyClicks(&box, "b");
        EXPECT_EQ(box.text(), name + "b");
    }
}

TEST(Boxes, AnUnsteadyClickIsOne) {
    KeepTypingInPlace(*qApp);
    TRangeEdit lanes;
    lanes.SetRange(0, 8);
    lanes.SetValue(2);
    lanes.show();
    const QPoint behind(lanes.width() - 20, lanes.height() / 2), moved = behind + QPoint(6, 0);
    QTest::mousePress(&lanes, Qt::LeftButton, {}, behind);
    QTest::mouseMove(&lanes, moved);
    QTest::mouseRelease(&lanes, Qt::LeftButton, {}, moved);
    QTest::keyClicks(&lanes, "3");
    EXPECT_EQ(lanes.GetValue(), 3);
}

TEST(Lists, AnEntryIsTypedWithItsBlanks) {
    KeepListsInPlace(*qApp);
    QApplication::setKeyboardInputInterval(60000); // of a patient list
    for (const bool isOpen : {false, true}) {
        QComboBox plans;
        plans.addItems({"AM FIELD", "AM NEW", "PM"});
        plans.setCurrentIndex(2);
        plans.show();
        if (isOpen) plans.showPopup();
        QWidget* typed = isOpen ? static_cast<QWidget*>(plans.view()) : &plans;
        QTest::keyClicks(typed, "am n");
        QTest::keyClick(typed, Qt::Key_Return);
        EXPECT_EQ(plans.currentText(), "AM NEW") << isOpen;
        QTest::keyClick(&plans, Qt::Key_Tab);
        QTest::keyClick(&plans, Qt::Key_Space);
        EXPECT_TRUE(plans.view()->isVisible());
        plans.hidePopup();
    }
}

TEST(Lists, ALetterMeansNothingInAnEmptyOne) {
    KeepListsInPlace(*qApp);
    QComboBox list;
    list.show();
    QTest::keyClicks(&list, "a");
    EXPECT_EQ(list.currentIndex(), -1);
}

TEST(Lists, ANumberMeansItsOwnEntryWhateverStoodThere) {
    KeepListsInPlace(*qApp);
    QApplication::setKeyboardInputInterval(60000);
    const struct {
        const char *present, *typed, *meant;
    } cases[] = {{"2", "2", "2"},         {"10", "1", "1"},      {"1", "11", "11"},
                 {"2", "2+6", "2+6"},     {"2+6", "2", "2"},     {"1", "16:45", "1645"},
                 {"1", "4", "4 - EB SB"}, {"AM", "p", "PM"},     {"PM", "p", "Peak"},
                 {"PM", "pe", "Peak"},    {"Peak", "7", "Peak"}, {"AM", "aa", "Aaron"},
                 {"AM", "C/PM", "AM"}};
    for (const auto& c : cases) {
        QComboBox list;
        list.addItems({"1", "10", "11", "2", "2+6", "1630", "1645", "4+8", "4 - EB SB", "AM", "PM",
                       "Peak", "Aaron"});
        list.setCurrentText(c.present);
        list.show();
        QTest::keyClick(&list, Qt::Key_Tab); // ends what was typed before
        QTest::keyClicks(&list, c.typed);
        EXPECT_EQ(list.currentText(), c.meant) << c.typed << " over " << c.present;
    }
    QComboBox crossings;
    crossings.addItems({"1: Elm", "10: Oak", "11: Pine", "12: Ash"});
    crossings.show();
    for (const int entry : {2, 0}) {
        QTest::keyClick(&crossings, Qt::Key_Tab);
        QTest::keyClicks(&crossings, crossings.itemText(entry).section(':', 0, 0));
        EXPECT_EQ(crossings.currentIndex(), entry);
    }
}

TEST(Lists, TheWheelLeavesAloneWhatIsNotInUse) {
    KeepListsInPlace(*qApp);
    QWidget window;
    QHBoxLayout row(&window);
    QComboBox list;
    list.addItems({"1", "2", "3"});
    DateEdit day(QDate(2030, 1, 7));
    for (QWidget* input : {static_cast<QWidget*>(&list), static_cast<QWidget*>(&day)})
        row.addWidget(input);
    window.show();
    window.activateWindow();
    QApplication::processEvents();
    const auto turn = [](QWidget& under) {
        const QPointF at = under.geometry().center();
        QWheelEvent notch(at, under.window()->mapToGlobal(at), {}, {0, -120}, {}, {},
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(under.window()->windowHandle(), &notch);
    };
    list.setFocus();
    turn(day);
    EXPECT_EQ(day.date(), QDate(2030, 1, 7));
    turn(list);
    EXPECT_EQ(list.currentIndex(), 1);
    day.setFocus();
    turn(list);
    EXPECT_EQ(list.currentIndex(), 1);
}

TEST(Lists, ATouchPadTurnsThemByWholeNotches) {
    KeepListsInPlace(*qApp);
    QWidget window;
    QHBoxLayout row(&window);
    QComboBox mode, other;
    for (QComboBox* list : {&mode, &other}) {
        list->addItems({"None", "Min", "Max", "C-Max"});
        row.addWidget(list);
    }
    window.show();
    window.activateWindow();
    QApplication::processEvents();
    const auto swipe = [](QComboBox& list, const std::vector<QPoint>& steps) {
        for (const QPoint& step : steps) {
            QWheelEvent event({5, 5}, {5, 5}, {}, step, {}, {}, Qt::NoScrollPhase, false);
            QApplication::sendEvent(&list, &event);
        }
        return list.currentText().toStdString();
    };
    mode.setFocus();
    EXPECT_EQ(swipe(mode, {{0, -45}, {0, -45}}), "None");
    EXPECT_EQ(swipe(mode, {{-50, -40}, {-120, 0}}), "None") << "sideways";
    EXPECT_EQ(swipe(mode, {{0, -45}}), "Min");
    EXPECT_EQ(swipe(mode, {{0, 60}, {0, -120}}), "Max") << "a mouse's notch after a brush";
    EXPECT_EQ(swipe(mode, {{0, 90}}), "Max");
    other.setFocus();
    mode.setFocus(); // as the next cell of a sheet, which has the same list
    EXPECT_EQ(swipe(mode, {{0, 90}}), "Max");
}

TEST(TextBoxes, PastedLinesBecomeOneAndForeignLettersAreNamed) {
    WatchTextBoxes(*qApp);
    QLineEdit box("Old Road");
    box.show();
    box.selectAll();
    const auto paste = [&box](const char* text) {
        QApplication::clipboard()->setText(text);
        QTest::keyClick(&box, Qt::Key_V, Qt::ControlModifier);
        return box.text().toStdString();
    };
    EXPECT_EQ(paste("95\r\n110\r\n"), "95, 110"); // no number of five digits
    box.undo();
    EXPECT_EQ(paste("Main\nStreet\r\n"), "Main Street");
    box.undo();
    EXPECT_EQ(box.text(), "Old Road");
    box.clear();
    paste("\u0141\u00F3dzka");
    EXPECT_EQ(Told(), "Files hold Western letters only: \"\u0141\" is stored as \"?\".");
}

// As older files hold them, from before pasted lines became one.
TEST(TextBoxes, ATextThatHasLinesCanBeEdited) {
    WatchTextBoxes(*qApp);
    QLineEdit box("Main\nStreet");
    box.show();
    QTest::keyClicks(&box, " East");
    EXPECT_EQ(box.text(), "Main\nStreet East");
    for (int letter = 0; letter < 3; ++letter) QTest::keyClick(&box, Qt::Key_Backspace);
    EXPECT_EQ(box.text(), "Main\nStreet E");
    QTest::keyClick(&box, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(box.text(), "Main\nStreet East");
}

TEST(TextBoxes, ThereMayBeNothingToPaste) {
    WatchTextBoxes(*qApp);
    QPlainTextEdit notes("Rain until 8");
    notes.show();
    QApplication::clipboard()->setMimeData(new QMimeData); // whose program is closed
    PressPaste(notes);
    EXPECT_EQ(notes.toPlainText(), "Rain until 8");
    QLineEdit volume("961");
    volume.selectAll();
    PressPaste(volume);
    EXPECT_EQ(volume.text(), "961");
    QApplication::clipboard()->setText("Wet. ");
    PressPaste(notes);
    EXPECT_EQ(notes.toPlainText(), "Wet. Rain until 8");
}

TEST(TextBoxes, AProposalIsTakenByKeys) {
    WatchTextBoxes(*qApp);
    QLineEdit box;
    QCompleter proposals(QStringList{"Future.pon", "Today.pon"});
    box.setCompleter(&proposals);
    box.show();
    box.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
    QTest::keyClicks(&box, "Fu");
    QTest::keyClick(proposals.popup(), Qt::Key_Down);
    EXPECT_EQ(box.text(), "Future.pon");
}

TEST(ComboUp, TellsThatItsListClosed) {
    TComboUp combo;
    combo.addItems({"a", "b"});
    int closed = 0;
    combo.OnCloseUp = [&] { ++closed; };
    combo.show();
    combo.showPopup();
    QApplication::processEvents();
    combo.hidePopup();
    QApplication::processEvents();
    EXPECT_EQ(closed, 1);
}

TEST(ColorSel, ShadesItsHues) {
    TColorSel picker;
    picker.SetGridOrdering(go25x48);
    EXPECT_EQ(picker.CellColour(2, 18), 0x005FFF); // FF5F00, halfway between the first two hues
    EXPECT_EQ(picker.CellColour(0, 0), 0xFFFFFF);
    picker.SetGridOrdering(go13x24);
    EXPECT_EQ(picker.CellColour(1, 8), 0x0000FF); // the plain hue
    picker.SetGridOrdering(go8x6);
    picker.Preselect(0x0080FF);
    EXPECT_EQ(picker.CurrentCell(), QPoint(2, 2));
    picker.Preselect(0x123456); // not in the palette
    EXPECT_EQ(picker.CurrentCell(), QPoint(0, 0));
}

} // namespace

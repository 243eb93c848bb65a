#include "SuiteDialog.h"
#include "EntryNotices.h"
#include "FloatEdit.h"
#include "RangeEdit.h"
#include <gmock/gmock.h>
#include <QApplication>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTest>
#include <QVBoxLayout>

TEST(SuiteDialog, EnterPressesTheDefaultButtonAfterAnotherWasClicked) {
    struct Dialog : SuiteDialog {
        Dialog() {
            auto* rows = new QVBoxLayout(this);
            rows->addWidget(browse);
            rows->addWidget(OkCancelButtons());
            connect(browse, &QPushButton::clicked, [this] { ++browsed; });
        }
        QPushButton* browse = new QPushButton("...");
        int browsed = 0;
    } dialog;
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    dialog.browse->setFocus();
    QTest::keyClick(dialog.browse, Qt::Key_Return);
    EXPECT_EQ(dialog.browsed, 0);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

TEST(SuiteDialog, WhatIsTypedFirstTakesThePlaceOfItsFirstNumber) {
    SuiteDialog dialog;
    TRangeEdit runs(&dialog);
    runs.SetRange(1, 99);
    runs.SetValue(5);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QTest::keyClicks(QApplication::focusWidget(), "3");
    EXPECT_EQ(runs.GetValue(), 3);
}

TEST(SuiteDialog, StaysOpenToSayWhatBecameOfTheLastEntry) {
    struct Dialog : SuiteDialog {
        Dialog() {
            auto* rows = new QVBoxLayout(this);
            rows->addWidget(&range);
            rows->addWidget(&number);
            rows->addWidget(setAll =
                                CommandButton("Set All", "", [this] { given += EntriesStand(); }));
            rows->addWidget(OkCancelButtons());
            range.SetRange(0, 100);
            number.SetMax(100);
        }
        QPushButton& Ok() { return *okButton; }
        TRangeEdit range;
        TFloatEdit number;
        QPushButton* setAll;
        int given = 0;
    };
    for (const bool byMouse : {false, true}) {
        Dialog dialog;
        dialog.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
        const auto press = [&] {
            byMouse ? QTest::mouseClick(&dialog.Ok(), Qt::LeftButton)
                    : QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QApplication::processEvents();
        };
        for (QLineEdit* box :
             {static_cast<QLineEdit*>(&dialog.range), static_cast<QLineEdit*>(&dialog.number)}) {
            box->setFocus();
            box->selectAll();
            QTest::keyClicks(box, "150");
            press();
            EXPECT_TRUE(dialog.isVisible());
            EXPECT_THAT(Told(), testing::HasSubstr("100"));
        }
        press();
        EXPECT_FALSE(dialog.isVisible());
        EXPECT_EQ(dialog.range.GetValue(), 100);
    }

    Dialog dialog;
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    dialog.range.setFocus();
    QTest::keyClicks(&dialog.range, "150");
    for (const int given : {0, 1}) {
        dialog.setAll->click();
        EXPECT_EQ(dialog.given, given);
    }
    QTest::qWait(1600); // long enough to read it
    dialog.number.setFocus();
    QTest::keyClicks(&dialog.number, "150");
    QTest::keyClick(&dialog.number, Qt::Key_Tab);
    EXPECT_THAT(Told(), testing::HasSubstr("100"));
    EXPECT_TRUE(dialog.number.hasFocus());
    QTest::mouseClick(&dialog.Ok(), Qt::LeftButton);
    EXPECT_FALSE(dialog.isVisible());
}

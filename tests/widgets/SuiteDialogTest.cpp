#include "SuiteDialog.h"
#include <gtest/gtest.h>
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

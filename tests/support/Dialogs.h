#pragma once
#include <gtest/gtest.h>
#include <QApplication>
#include <QDialog>
#include <QTimer>

// Runs inside the next modal dialog, and accepts it unless the steps have closed it.
template <typename Dialog> void InNextDialog(std::function<void(Dialog&)> steps) {
    QTimer::singleShot(0, [steps] {
        auto* shown = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(shown);
        auto* dialog = dynamic_cast<Dialog*>(shown);
        EXPECT_TRUE(dialog) << shown->windowTitle().toStdString();
        shown->activateWindow();
        QApplication::processEvents();
        if (dialog) steps(*dialog);
        if (shown->isVisible()) shown->accept();
    });
}

#include "ColourSwatch.h"
#include "CommonColorPickerFrm.h"
#include "CommonExceptionsUnit.h"
#include "HexagonPalette.h"
#include "PonWaitLoaderUnit.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QColorDialog>
#include <QScreen>
#include <QTabWidget>
#include <QTest>
#include <QTimer>

TEST(WaitLoader, LocksTheWindowRefusesASecondCallAndHandsErrorsBack) {
    QWidget window;
    TWaitLoader& loader = TWaitLoader::GetInstance();
    std::promise<void> mayEnd;
    QTimer::singleShot(0, [&] {
        EXPECT_THROW(loader.WaitForProcedure([] {}, window, window), TPonError);
        EXPECT_TRUE(loader.FTaskRunning);
        EXPECT_FALSE(window.isEnabled());
        mayEnd.set_value();
    });
    const auto procedure = [&] {
        mayEnd.get_future().wait();
        throw std::length_error("too long");
    };
    EXPECT_THROW(loader.WaitForProcedure(procedure, window, window), std::length_error);
    EXPECT_TRUE(window.isEnabled());
    bool ran = false;
    loader.WaitForProcedure([&] { ran = true; }, window, window);
    EXPECT_TRUE(ran);
}

TEST(ColorPicker, PagesGoOnFromEachOtherAndCancelKeepsTheOriginal) {
    const auto pick = [](std::function<void(TfrmColorPicker&)> steps) {
        QTimer::singleShot(0, [steps] {
            steps(*dynamic_cast<TfrmColorPicker*>(QApplication::activeModalWidget()));
        });
        return TfrmColorPicker::PickColor(0x102030, {40, 40});
    };
    EXPECT_EQ(pick([](TfrmColorPicker& picker) {
                  picker.pc->setCurrentIndex(1);
                  EXPECT_EQ(picker.cpCustom->currentColor(), QColor(0x30, 0x20, 0x10));
                  picker.cpCustom->setCurrentColor(QColor(1, 2, 3));
                  picker.pc->setCurrentIndex(0);
                  picker.accept();
              }),
              0x030201);
    const auto toTheRim = [](TfrmColorPicker& picker) {
        for (int step = 0; step < 9; ++step) QTest::keyClick(picker.cpStandard, Qt::Key_Right);
    };
    EXPECT_EQ(pick([&](TfrmColorPicker& picker) { toTheRim(picker), picker.accept(); }), 0x0000FF);
    EXPECT_EQ(pick([&](TfrmColorPicker& picker) { toTheRim(picker), picker.reject(); }), 0x102030);
}

TEST(ColourSwatch, OpensItsPickerInSightAtTheEdgeOfTheScreen) {
    for (const bool ofGrid : {false, true}) {
        ColourSwatch swatch(ofGrid ? std::optional(go8x2) : std::nullopt);
        swatch.SetValue(0xFFFFFF);
        swatch.move(swatch.screen()->availableGeometry().bottomRight() - QPoint(50, 30));
        swatch.show();
        QTimer::singleShot(0, [&] {
            auto* picker = qobject_cast<QDialog*>(ofGrid ? QApplication::activePopupWidget()
                                                         : QApplication::activeModalWidget());
            EXPECT_TRUE(swatch.screen()->availableGeometry().contains(picker->geometry() -
                                                                      QMargins(4, 4, 4, 4)));
            auto* any = dynamic_cast<TfrmColorPicker*>(picker);
            if (any) any->cpStandard->SetSelectedColor(Qt::red);
            if (ofGrid) QTest::keyClick(picker, Qt::Key_Right);
            picker->accept();
        });
        QTest::keyClick(&swatch, Qt::Key_Space);
        EXPECT_EQ(swatch.Value(), 0x0000FF);
    }
}

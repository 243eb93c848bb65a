#include "comboup.h"
#include "PonColorSelFrm.h"
#include "RangeEdit.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QTest>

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

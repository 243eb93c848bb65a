#pragma once
#include "PonPropUnit.h"
#include <functional>
#include <gtest/gtest.h>
#include <QTest>

// The name of a row or column, or the corner at (0, 0).
inline void ClickName(TPropSheet& sheet, int col, int row) {
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.CellRect(col, row).center());
}

// What a name has chosen stays so when the sheet is filled anew, as after each edit. Only the name
// of a movement leads to the next intersection.
inline void ExpectNamesToChoose(TPropSheet& sheet, const std::function<void()>& refill) {
    for (int row = 0; row < sheet.RowCount(); ++row)
        for (int col = 0; col < (row > 0 ? 1 : sheet.ColCount()); ++col) {
            const bool isMovement = col > 0 && sheet.GetColDirection(col) != 0;
            if (isMovement || sheet.CellRect(col, row).isEmpty()) continue;
            sheet.FocusCellAt(1, 2, true);
            const QPoint name = sheet.CellRect(col, row).center();
            QTest::mousePress(sheet.viewport(), Qt::LeftButton, {}, name);
            const TGridRect chosen = sheet.GetSelection();
            refill();
            EXPECT_EQ(sheet.GetSelection(), chosen) << col << ", " << row;
            QTest::mouseRelease(sheet.viewport(), Qt::LeftButton, {}, name);
        }
}

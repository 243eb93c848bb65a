#include "PonStringGridUnit.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QLineEdit>
#include <QScrollBar>
#include <QTest>

namespace {

// 6 x 8 cells of 50 x 20 pixels, one fixed column and row, in a window that shows three and a half
// columns.
class GridTest : public testing::Test {
protected:
    GridTest() {
        grid.SetBorderStyle(bsNone);
        grid.SetColCount(6);
        grid.SetRowCount(8);
        grid.SetDefaultColWidth(50);
        grid.SetDefaultRowHeight(20);
        grid.SetOptions(options);
        grid.SetScrollBars(ssNone);
        grid.resize(180, 105);
        grid.show();
        grid.activateWindow();
        grid.setFocus();
        QApplication::processEvents();
    }
    TGridCoord Current() const { return {grid.Col(), grid.Row()}; }
    void Drag(QPoint from, QPoint to) {
        QTest::mousePress(grid.viewport(), Qt::LeftButton, {}, from);
        QTest::mouseMove(grid.viewport(), to);
        QTest::mouseRelease(grid.viewport(), Qt::LeftButton, {}, to);
    }

    static constexpr TGridOptions options{goFixedVertLine, goFixedHorzLine, goVertLine,
                                          goHorzLine,      goRangeSelect,   goTabs};
    TStringGrid2 grid;
};

TEST_F(GridTest, PlacesCellsWithTheirLines) {
    EXPECT_EQ(grid.CellRect(1, 1), QRect(51, 21, 50, 20));
    EXPECT_EQ(grid.CellRect(3, 1), QRect(153, 21, 27, 20)); // cut at the window's edge
    grid.SetLeftCol(2);
    EXPECT_TRUE(grid.CellRect(1, 1).isEmpty());
    EXPECT_EQ(grid.CellRect(2, 0), QRect(51, 0, 50, 20));
    grid.SetColWidths(2, 0); // hidden, its line too
    EXPECT_EQ(grid.CellRect(3, 1).left(), 51);
    EXPECT_EQ(grid.MouseCoord(60, 30), (TGridCoord{3, 1}));
    EXPECT_EQ(grid.MouseCoord(60, 700), (TGridCoord{-1, -1}));
    grid.MergeCells({3, 0, 4, 0});
    EXPECT_EQ(grid.CellRect(4, 0), QRect(51, 0, 101, 20));
}

TEST_F(GridTest, KeysMoveThroughWhatIsShown) {
    grid.SetColWidths(3, 0);
    grid.SetTabStops(4, false);
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers held;
        TGridCoord then;
    } steps[] = {
        {Qt::Key_Tab, {}, {2, 1}},
        {Qt::Key_Tab, {}, {5, 1}},
        {Qt::Key_Tab, {}, {1, 2}},
        {Qt::Key_Right, {}, {2, 2}},
        {Qt::Key_Right, {}, {4, 2}},
        {Qt::Key_Left, {}, {2, 2}},
        {Qt::Key_End, {}, {5, 2}},
        {Qt::Key_Home, {}, {1, 2}},
        {Qt::Key_End, Qt::ControlModifier, {5, 7}},
        {Qt::Key_Tab, {}, {1, 1}},
        {Qt::Key_Backtab, Qt::ShiftModifier, {5, 7}},
        {Qt::Key_Home, Qt::ControlModifier, {1, 1}},
    };
    for (const auto& step : steps) {
        QTest::keyClick(&grid, step.key, step.held);
        EXPECT_EQ(Current(), step.then) << "after key " << step.key << " at step " << &step - steps;
    }
    QTest::keyClick(&grid, Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(grid.GetSelection(), (TGridRect{1, 1, 1, 2}));
}

TEST_F(GridTest, AClickSelectsAlsoACellThatIsPartlyOutOfSight) {
    ASSERT_LT(grid.CellRect(3, 1).width(), 50);
    const QPoint there = grid.CellRect(3, 1).center();
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, there);
    EXPECT_EQ(grid.GetSelection(), (TGridRect{3, 1, 3, 1}));
    EXPECT_EQ(grid.CellRect(3, 1).width(), 50);
    grid.SetLeftCol(1);
    Drag(grid.CellRect(1, 2).center(), there);
    EXPECT_EQ(grid.GetSelection(), (TGridRect{1, 1, 3, 2}));
}

TEST_F(GridTest, ADragPastTheLastCellTakesItIn) {
    grid.resize(400, 300); // with room beside and below the cells
    QTest::mousePress(grid.viewport(), Qt::LeftButton, {}, grid.CellRect(1, 1).center());
    QCursor::setPos(grid.viewport()->mapToGlobal(QPoint(350, 250)));
    const TGridRect all{1, 1, 5, 7};
    EXPECT_TRUE(QTest::qWaitFor([&] { return grid.GetSelection() == all; }));
}

TEST_F(GridTest, RefusedCellsAreNotEntered) {
    grid.OnSelectCell = [](int col, int, bool& can) { can = col != 2; };
    QTest::keyClick(&grid, Qt::Key_Right);
    EXPECT_EQ(Current(), (TGridCoord{1, 1}));
}

TEST_F(GridTest, ScrollCodesReachBothEnds) {
    grid.ModifyScrollBar(sbVertical, scBottom, 0);
    EXPECT_EQ(grid.TopRow(), 4); // rows 4 to 7 fill the 84 pixels below the fixed row
    EXPECT_EQ(grid.CellRect(1, 7).height(), 20);
    grid.ModifyScrollBar(sbVertical, scLineDown, 0);
    EXPECT_EQ(grid.TopRow(), 4);
    grid.ModifyScrollBar(sbVertical, scTop, 0);
    EXPECT_EQ(grid.TopRow(), 1);
    grid.SetScrollBars(ssBoth);
    EXPECT_GT(grid.verticalScrollBar()->maximum(), 0);
    grid.resize(600, 600);
    EXPECT_EQ(grid.verticalScrollBar()->maximum(), 0);
}

TEST_F(GridTest, CountsKeepWhatStandsAndRefuseWhatCannot) {
    grid.SetRowHeights(0, 33);
    grid.SetRowCount(20);
    EXPECT_EQ(grid.GetRowHeights(0), 33);
    EXPECT_EQ(grid.GetRowHeights(19), 20);
    EXPECT_THROW(grid.SetColWidths(6, 10), EInvalidGridOperation2);
    EXPECT_EQ(grid.GetColWidths(6), 50);
    try {
        grid.SetFixedRows(20);
        FAIL() << "a grid of fixed rows only";
    } catch (const EInvalidGridOperation2& error) {
        EXPECT_EQ(error.Message, "Fixed row count must be less than row count");
    }
    QTest::keyClick(&grid, Qt::Key_End, Qt::ControlModifier);
    grid.SetRowCount(3);
    EXPECT_EQ(Current(), (TGridCoord{5, 2}));
    grid.SetColCount(0);
    EXPECT_EQ(grid.ColCount(), 1);
    EXPECT_EQ(grid.FixedCols(), 0);
}

TEST_F(GridTest, MouseSizesAndMovesColumns) {
    grid.SetOptions(options + TGridOptions{goColSizing, goColMoving});
    grid.SetCells(1, 3, "one");
    Drag({101, 5}, {91, 5});
    EXPECT_EQ(grid.GetColWidths(1), 40);
    Drag({91, 5}, {51, 5}); // to nothing: stays
    EXPECT_EQ(grid.GetColWidths(1), 40);
    Drag({70, 5}, {110, 5});
    EXPECT_EQ(grid.GetColWidths(2), 40);
    EXPECT_EQ(grid.GetCells(2, 3), "one");
    EXPECT_EQ(Current(), (TGridCoord{2, 1}));
}

TEST_F(GridTest, EditorStoresOnlyWhatWasTyped) {
    int stored = 0;
    grid.OnSetEditText = [&](int, int, const std::string&) { ++stored; };
    grid.SetCells(1, 1, "10");
    grid.SetCells(2, 1, "20");
    grid.SetOptions(options + TGridOptions{goEditing, goAlwaysShowEditor});
    ASSERT_TRUE(grid.EditorVisible());
    for (int i = 0; i < 20; ++i) QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(stored, 0);
    grid.SetCol(2);
    grid.SetRow(1);
    QTest::keyClicks(QApplication::focusWidget(), "25");
    EXPECT_EQ(grid.GetCells(2, 1), "25");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
    EXPECT_EQ(stored, 2);
    EXPECT_EQ(Current(), (TGridCoord{2, 2}));
    grid.SetCells(2, 2, "from outside"); // the editor follows
    EXPECT_EQ(static_cast<QLineEdit*>(QApplication::focusWidget())->text(), "from outside");
}

TEST_F(GridTest, CellsBringTheirOwnEditors) {
    auto* own = new QLineEdit(grid.viewport());
    own->hide();
    TCellEditor editor{
        own, [own](const std::string& text) { own->setText(QString::fromStdString(text)); },
        [own] { return own->text().toStdString(); }};
    grid.OnCellEditor = [&](int col, int) { return col == 1 ? &editor : nullptr; };
    grid.OnEditCell = [](int, int row, bool& can) { can = row != 3; };
    grid.SetOptions(options + goEditing);
    QTest::keyClick(&grid, 'x');
    EXPECT_TRUE(own->hasFocus());
    EXPECT_EQ(grid.GetCells(1, 1), "");
    QTest::keyClick(own, Qt::Key_Tab);
    EXPECT_EQ(grid.GetCells(1, 1), "x");
    EXPECT_FALSE(own->isVisible());
    grid.SetRow(3);
    QTest::keyClick(&grid, 'y');
    EXPECT_FALSE(grid.EditorVisible());
}

TEST(StringGrid, LinesAreLists) {
    TStringGrid2 grid;
    const std::vector<std::string> ten(10, "x");
    EXPECT_EQ(grid.Cols(1).Add("a"), 0);
    grid.Cols(0).Assign(ten);
    EXPECT_EQ(grid.GetCells(0, 4), "x");
    EXPECT_EQ(grid.GetCells(0, 5), "");
    EXPECT_EQ(grid.Cols(0).Add("b"), -1);
    EXPECT_THROW(grid.Rows(2).Insert(0, "a"), EInvalidGridOperation2);
    grid.Cols(0).Clear();
    EXPECT_EQ(grid.GetCells(0, 0), "");
    EXPECT_EQ(grid.GetCells(1, 0), "a");
}

TEST(SparseList, CountsToItsLastItem) {
    TSparseList<int> list(SPASmall);
    list.Put(3, std::make_unique<int>(3));
    list.Put(40000, std::make_unique<int>(9));
    EXPECT_EQ(list.Count(), 40001);
    list.Put(40000, nullptr);
    EXPECT_EQ(list.Count(), 4);
    list.Insert(0, std::make_unique<int>(0));
    EXPECT_EQ(*list.Get(4), 3);
    list.Move(4, 1);
    EXPECT_EQ(*list.Get(1), 3);
    EXPECT_EQ(list.Count(), 5);
    list.Delete(0);
    EXPECT_EQ(*list.Get(0), 3);
    EXPECT_THROW(list.Get(-1), RangeError);
}

} // namespace

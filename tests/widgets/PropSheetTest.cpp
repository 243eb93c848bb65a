#include "CellBlock.h"
#include "EntryNotices.h"
#include "ListPlace.h"
#include "PasteKey.h"
#include "PonGrapHelpUnit.h"
#include "PonPropInputs.h"
#include "PonPropUnit.h"
#include "TextBoxes.h"
#include "TypingPlace.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QTest>
#include <QWheelEvent>

namespace {

enum Rows {
    Header,
    Lanes,
    Volume,
    Speed,
    Name,
    Width,
    Kind,
    Check,
    Phases,
    Output,
    Template,
    RowCount
};

// Two approaches of two movements. The owner keeps the values, as a sheet over a network would.
class PropSheetTest : public testing::Test {
protected:
    PropSheetTest() {
        sheet.SetColCount(5);
        sheet.SetRowCount(RowCount);
        for (int col = 1; col <= 4; ++col)
            sheet.SetColInfo({col <= 2 ? 4 : 6, 3 + col % 2, "EBL"}, col);
        const TRowInfo rows[] = {
            {},
            {riNumber, 0, 8},
            {riNumber, 0, 2000},
            {riOverDec, 10, 75, 0}, // a link may hold 85 all the same
            {riLongString, 0, 60},
            {riDecimal, 0, 5000, 2},
            {riCombo, 0, 3, 0, {"Perm", "Prot", "Split"}},
            {riCheck, 0, 2},
            {riStringErr, 0, 8},
            {riOutput, 0, 100},
            {.RowType = riString, .lMax = 15, .isCommand = true},
        };
        for (int row = 0; row < RowCount; ++row) sheet.SetRowInfo(rows[row], row);
        sheet.OnPostChange = [this](int col, int row, int value, const std::string& text) {
            posts.push_back({col, row, value, text});
            if (row == Speed) speed[col] = MakeOverridden(value);
            Fill();
        };
        sheet.OnRevert = [this](int col, int row, int, const std::string&) {
            reverts.push_back({col, row});
            speed[col] = OverridableRaw(85);
            Fill();
        };
        for (SIM_Overridable& s : speed) s = OverridableRaw(85);
        {
            const TSheetSetUp setUp(sheet);
            for (int col = 1; col <= 4; ++col) {
                sheet.SetCellLong(col, Lanes, col, csNormal);
                sheet.SetCellLong(col, Volume, 100 * col, col == 2 ? csDisabled : csNormal);
                sheet.SetCellString(col, Name, col <= 2 ? "Main Street" : "Oak Street", csNormal);
                sheet.SetCellLong(col, Width, 1200, csNormal);
                sheet.SetCellLong(col, Kind, 1, csNormal);
                sheet.SetCellLong(col, Check, 2, col == 2 ? csDisabled : csNormal);
                // longer than the row takes
                sheet.SetCellString(col, Phases, "10 11 12 13", csNormal);
                sheet.SetCellLong(col, Output, 7, csOutput);
            }
        }
        Fill();
        sheet.UpdateApproachCellSizes();
        sheet.resize(700, 400);
        sheet.show();
        sheet.activateWindow();
        sheet.setFocus();
        QApplication::processEvents();
    }
    void Fill() {
        const TSheetSetUp setUp(sheet);
        for (int col = 1; col <= 4; ++col) sheet.SetCellOverridable(col, Speed, speed[col]);
    }
    void Key(Qt::Key key, Qt::KeyboardModifiers held = {}) {
        QTest::keyClick(QApplication::focusWidget(), key, held);
    }
    void Type(const char* text) { QTest::keyClicks(QApplication::focusWidget(), text); }
    void GoTo(int col, int row) { sheet.SetCol(col), sheet.SetRow(row); }
    TGridCoord Current() const { return {sheet.Col(), sheet.Row()}; }
    QColor TypedColour() const {
        return QApplication::focusWidget()->palette().color(QPalette::Text);
    }

    struct Post {
        int col, row, value;
        std::string text;
        bool operator==(const Post&) const = default;
    };
    TPropSheet sheet;
    SIM_Overridable speed[5];
    std::vector<Post> posts;
    std::vector<TGridCoord> reverts;
};

TEST_F(PropSheetTest, PassingOverEveryCellChangesNothing) {
    for (int i = 0; i < 100; ++i) Key(Qt::Key_Tab);
    for (int i = 0; i < 100; ++i) Key(Qt::Key_Backtab, Qt::ShiftModifier);
    for (int col = 1; col <= 4; ++col)
        for (int row = 1; row < RowCount; ++row) GoTo(col, row);
    EXPECT_TRUE(posts.empty());
    EXPECT_TRUE(reverts.empty());
    EXPECT_EQ(sheet.GetCells(3, Phases), "10 11 12 13");
    EXPECT_EQ(sheet.GetCells(3, Speed), "85");
}

TEST_F(PropSheetTest, WorksWithTheKeysAlone) {
    Type("3");
    Key(Qt::Key_Return);
    Type("4");
    Key(Qt::Key_Tab);
    EXPECT_EQ(posts, (std::vector<Post>{{1, Lanes, 3, "3"}, {2, Lanes, 4, "4"}}));
    GoTo(1, Volume);
    Key(Qt::Key_Tab); // over the disabled cell
    EXPECT_EQ(Current(), (TGridCoord{3, Volume}));
    Type("77");
    Key(Qt::Key_Escape);
    Key(Qt::Key_Down);
    EXPECT_EQ(posts.size(), 2u);
    GoTo(1, Name);
    Key(Qt::Key_Tab); // over the whole approach
    EXPECT_EQ(Current(), (TGridCoord{3, Name}));
    GoTo(1, Check);
    Key(Qt::Key_Space);
    EXPECT_EQ(posts.back(), (Post{1, Check, 0, "0"}));
    GoTo(1, Kind);
    Type("s");
    EXPECT_EQ(posts.size(), 3u); // a choice in the closed list counts when the cell is left
    Key(Qt::Key_Right);
    EXPECT_EQ(posts.back(), (Post{1, Kind, 2, "Split"}));
}

TEST_F(PropSheetTest, ColoursTellTypedFromCalculatedValues) {
    GoTo(1, Speed);
    EXPECT_EQ(TypedColour(), QColor(Qt::blue));
    Type("6");
    EXPECT_EQ(TypedColour(), QColor(Qt::red));
    Type("0");
    Key(Qt::Key_Down);
    EXPECT_EQ(posts.back(), (Post{1, Speed, 60, "60"}));
    EXPECT_EQ(sheet.CellState(1, Speed), csOverride);
    GoTo(1, Speed);
    EXPECT_EQ(TypedColour(), QColor(Qt::red));
    Type("55"); // typed, then taken back
    Key(Qt::Key_F12);
    EXPECT_EQ(reverts, (std::vector<TGridCoord>{{1, Speed}}));
    EXPECT_EQ(sheet.GetCells(1, Speed), "85");
    EXPECT_EQ(Current(), (TGridCoord{2, Speed}));
    Key(Qt::Key_Delete); // an emptied value is a revert as well
    Key(Qt::Key_Down);
    EXPECT_EQ(reverts.size(), 2u);
    EXPECT_EQ(posts.size(), 1u);
}

TEST_F(PropSheetTest, LimitsWhatIsTyped) {
    const struct {
        int row;
        const char* typed;
        int value;
        const char* text;
    } cases[] = {{Width, "12.346", 1235, "12.35"}, {Width, "2,5", 250, "2.50"},
                 {Width, "99", 5000, "50.00"},     {Volume, "1 250", 1250, "1250"},
                 {Volume, "9999", 2000, "2000"},   {Volume, "-3", 0, "0"},
                 {Speed, "5", 10, "10"},           {Phases, "123456789", 0, "12345678"},
                 {Volume, "1,250", 1250, "1250"},  {Volume, "3x5", 35, "35"}};
    for (const auto& c : cases) {
        GoTo(1, c.row);
        Type(c.typed);
        sheet.PostInput();
        ASSERT_FALSE(posts.empty());
        EXPECT_EQ(posts.back(), (Post{1, c.row, c.value, c.text}));
    }
    posts.clear();
    GoTo(1, Width);
    for (const char* noNumber : {"1,250", "6+5", "2.5.5", "-"}) {
        Type(noNumber);
        sheet.PostInput();
        EXPECT_TRUE(posts.empty());
        EXPECT_EQ(sheet.GetCells(1, Width), "50.00");
    }
}

TEST_F(PropSheetTest, SaysWhatBecameOfAnEntry) {
    const auto post = sheet.OnPostChange;
    sheet.OnPostChange = [&](int col, int row, int value, const std::string& text) {
        post(col, row, value, text);
        if (row == Volume && value < 300) sheet.SetCellLong(col, row, 300, csNormal);
        if (row == Phases && text == "2 x") sheet.SetCellString(col, row, "2 4", csNormal);
        if (row == Phases && text == "0") sheet.SetCellString(col, row, "", csNormal);
        if (row == Phases && text == "free") sheet.SetCellString(col, row, "Free", csNormal);
        if (row == Phases && text == "700") sheet.SetCellString(col, row, "07:00 A", csNormal);
        if (row == Template) sheet.SetCellString(col, row, "", csNormal);
    };
    const struct {
        int row;
        const char *typed, *said;
    } cases[] = {{Volume, "9999", "Out of range: 2000 was taken."},
                 {Volume, "-5", "Out of range: 300 was taken."}, // by the owner, not by the row
                 {Volume, "120", "Not possible here: 300 was taken."},
                 {Volume, "450", ""},
                 {Volume, "4+5", "\"4+5\" was not taken."},
                 {Phases, "2 4", ""},
                 {Phases, "2 x", "\"2 x\" was not taken."},
                 {Phases, "0", ""},
                 {Phases, "0", ""}, // where nothing stands already
                 {Phases, "free", ""},
                 {Phases, "free", ""},
                 {Phases, "700", ""},
                 {Phases, "700", ""},
                 {Template, "Left lane", ""},
                 {Phases, "123456789", "Cut to 8 characters."}};
    for (const auto& [row, typed, said] : cases) {
        GoTo(1, row);
        Type(typed);
        Key(Qt::Key_Tab);
        EXPECT_EQ(Told(), said) << typed;
    }
}

TEST_F(PropSheetTest, TheFirstClickIntoACellLeavesItsTextSelected) {
    KeepTypingInPlace(*qApp);
    GoTo(1, Volume);
    const auto click = [this] {
        QTest::mouseClick(sheet.OpenControl(), Qt::LeftButton, {}, {1, 5});
    };
    click();
    Type("15");
    click(); // in front
    Type("2");
    Key(Qt::Key_Tab);
    EXPECT_EQ(posts, (std::vector<Post>{{1, Volume, 215, "215"}}));
}

TEST_F(PropSheetTest, TheWheelTurnsThroughChoicesOnlyWhereThePointerIsOnThem) {
    KeepListsInPlace(*qApp);
    GoTo(1, Kind);
    auto* choices = qobject_cast<QComboBox*>(sheet.OpenControl());
    const auto turn = [](QWidget& under, QPointF at, int by = -120) {
        QWheelEvent step({5, 5}, at, {}, {0, by}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&under, &step);
    };
    turn(*sheet.viewport(), {300, 200});
    EXPECT_EQ(choices->currentIndex(), 1);
    turn(*choices, {300, 200}); // the cell has come under the pointer as the sheet moved
    EXPECT_EQ(choices->currentIndex(), 1);
    turn(*choices, {301, 200});
    EXPECT_EQ(choices->currentIndex(), 2);
    for (const int col : {1, 2}) { // a brush of the touch pad in each
        GoTo(col, Kind);
        const int chosen = choices->currentIndex();
        turn(*choices, {301, 200}, 80);
        EXPECT_EQ(choices->currentIndex(), chosen) << col;
    }
    sheet.resize(700, 100);
    GoTo(1, Lanes);
    const int top = sheet.TopRow();
    for (int step = 0; step < 8; ++step) turn(*sheet.viewport(), {302, 200}, -15);
    EXPECT_EQ(sheet.TopRow(), top + 1) << "a swipe as long as one notch";
}

// The next number must not go into the first cell, which may be the intersection's own.
TEST_F(PropSheetTest, TheCursorDoesNotLeaveTheLastCellForTheFirst) {
    GoTo(4, Phases);
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Tab}) {
        Key(key);
        EXPECT_EQ(Current(), (TGridCoord{4, Phases}));
    }
    Key(Qt::Key_Backtab, Qt::ShiftModifier);
    EXPECT_EQ(Current(), (TGridCoord{3, Phases}));
}

TEST_F(PropSheetTest, TabStaysWhereNoCellCanBeEdited) {
    {
        const TSheetSetUp setUp(sheet);
        sheet.SetColCount(1);
    }
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.CellRect(0, Volume).center());
    Key(Qt::Key_Tab);
    Key(Qt::Key_Backtab, Qt::ShiftModifier);
    EXPECT_TRUE(posts.empty());
}

TEST_F(PropSheetTest, BlocksGoThroughTheClipboard) {
    sheet.SetSelection({1, Lanes, 2, Volume});
    Key(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->text(), "1\t2\n100\t\n");
    GoTo(3, Lanes);
    int steps = 0;
    sheet.OnChangeBlock = [&](const std::function<void()>& paste) { ++steps, paste(); };
    PressPaste(*QApplication::focusWidget());
    EXPECT_EQ(posts,
              (std::vector<Post>{{3, Lanes, 1, "1"}, {4, Lanes, 2, "2"}, {3, Volume, 100, "100"}}));
    EXPECT_EQ(steps, 1);
    EXPECT_EQ(sheet.GetCells(4, Volume), "400");   // nothing was copied there
    QApplication::clipboard()->setText("250\r\n"); // a spreadsheet ends every row
    sheet.SetSelection({1, Volume, 4, Volume});
    posts.clear();
    PressPaste(*QApplication::focusWidget());
    EXPECT_EQ(posts.size(), 3u); // the disabled cell takes none

    posts.clear();
    WatchTextBoxes(*qApp);
    QApplication::clipboard()->setText("3\n270\n");
    GoTo(1, Lanes);
    auto* cell = qobject_cast<QLineEdit*>(sheet.OpenControl());
    const std::unique_ptr<QMenu> menu(cell->createStandardContextMenu());
    menu->ensurePolished();
    constexpr int kPaste = 5; // after Undo, Redo, Cut and Copy
    menu->actions()[kPaste]->trigger();
    EXPECT_EQ(posts, (std::vector<Post>{{1, Lanes, 3, "3"}, {1, Volume, 270, "270"}}));

    posts.clear();
    sheet.SetCellLong(1, Check, 0, csNormal);
    QApplication::clipboard()->setText("Split\n12\n8\n"); // 12 is no tick
    GoTo(1, Kind);
    PressPaste(*QApplication::focusWidget());
    EXPECT_EQ(posts, (std::vector<Post>{{1, Kind, 2, "Split"}, {1, Phases, 0, "8"}}));
}

TEST_F(PropSheetTest, WholeRowsGoFromOneLegToTheNextWhereStreetsLieAtAnotherAngle) {
    sheet.keepsMovements = true;
    sheet.SetSelection({1, Lanes, 4, Lanes});
    Key(Qt::Key_C, Qt::ControlModifier);
    for (int col = 1; col <= 2; ++col) sheet.SetColInfo({7, 3 + col % 2}, col);
    GoTo(1, Volume);
    PressPaste(*QApplication::focusWidget());
    EXPECT_EQ(posts,
              (std::vector<Post>{{1, Volume, 1, "1"}, {3, Volume, 3, "3"}, {4, Volume, 4, "4"}}));
}

TEST_F(PropSheetTest, EmptyCellsInFrontOfACopiedBlockKeepTheirPlaces) {
    const QString empty = "<td height=\"17\"><br></td>", five = "<td sdval=\"5\"><b>5</b></td>",
                  note = "<td><comment>no leg</comment></td>";
    const std::tuple<const char*, QString, const char*> cases[] = {
        {"5\t\n\t5\n",
         "<tr>" + empty.repeated(4) + "</tr><tr>" + note + empty + five + empty + "</tr><tr>" +
             empty.repeated(3) + five + "</tr>",
         "\t\t\t\n\t\t5\t\n\t\t\t5\n"},
        {"5", "<tr><td colspan=2 rowspan=2><br></td>" + empty + "</tr><tr>" + five + "</tr>",
         "\t\t\n\t\t5\n"},
        {"\t5\n", "<tr>" + empty + five + "</tr>", "\t5\n"},   // behind a formula's empty text
        {"5\t5\n", "<tr>" + empty + five + "</tr>", "5\t5\n"}, // one is hidden
        {"\t5\n", "<tr>" + five + "</tr>", "\t5\n"},
    };
    for (const auto& [text, table, pasted] : cases) {
        CopyInCalc(text, table);
        EXPECT_EQ(PastedText(), pasted);
    }
    CopyInCalc("270", "<tr>" + empty + "</tr><tr><td>270</td></tr>");
    GoTo(1, Lanes);
    PressPaste(*sheet.OpenControl());
    EXPECT_EQ(posts, (std::vector<Post>{{1, Volume, 270, "270"}}));
}

TEST_F(PropSheetTest, WhatIsTypedOverABlockGoesIntoItsFirstCellAndDelEmptiesAll) {
    sheet.SetSelection({1, Volume, 4, Width});
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_3);
    QTest::keyClicks(QApplication::focusWidget(), "50\t");
    EXPECT_EQ(posts, (std::vector<Post>{{1, Volume, 350, "350"}}));

    posts.clear();
    int steps = 0;
    sheet.OnChangeBlock = [&](const std::function<void()>& change) { ++steps, change(); };
    sheet.SetSelection({1, Speed, 3, Speed});
    Key(Qt::Key_Delete);
    EXPECT_EQ(reverts.size(), 3u);
    sheet.SetSelection({1, Volume, 3, Volume});
    Key(Qt::Key_Delete);
    EXPECT_EQ(posts, (std::vector<Post>{{1, Volume, 0, "0"}, {3, Volume, 0, "0"}}));
    EXPECT_EQ(steps, 2);
}

TEST_F(PropSheetTest, ABlockLeavesFoldedRowsAlone) {
    const auto fold = [this](int height) {
        for (const int row : {Volume, Speed}) sheet.SetRowHeights(row, height);
    };
    const TGridRect block{1, Lanes, 1, Name};
    fold(0);
    sheet.SetSelection(block);
    Key(Qt::Key_C, Qt::ControlModifier);
    fold(sheet.DefaultRowHeight());
    GoTo(3, Lanes);
    PressPaste(*QApplication::focusWidget());
    EXPECT_EQ(posts, (std::vector<Post>{{3, Lanes, 1, "1"}, {3, Name, 0, "Main Street"}}))
        << "each value in its own row";

    fold(0);
    posts.clear();
    QApplication::clipboard()->setText("7");
    sheet.SetSelection({1, Lanes, 1, Speed});
    PressPaste(*QApplication::focusWidget());
    sheet.SetSelection(block);
    Key(Qt::Key_Delete);
    EXPECT_EQ(posts, (std::vector<Post>{{1, Lanes, 7, "7"}, {1, Lanes, 0, "0"}, {1, Name, 0, ""}}));
    EXPECT_TRUE(reverts.empty());
}

TEST_F(PropSheetTest, TheOpenCellGrowsWithTheRoomForIt) {
    GoTo(4, Volume);
    const int width = sheet.width();
    const QRect whole = sheet.CellRect(4, Volume);
    for (const int room : {whole.left() + 20, width}) {
        sheet.resize(room, sheet.height());
        QApplication::processEvents();
    }
    EXPECT_EQ(sheet.OpenControl()->geometry(), whole);
}

TEST_F(PropSheetTest, ADragOutOfTheOpenCellSelectsAsFromAnyOther) {
    QWindow* window = sheet.windowHandle();
    const auto at = [&](int col, int row) {
        return sheet.viewport()->mapTo(&sheet, sheet.CellRect(col, row).center());
    };
    for (const int row : {Volume, Kind}) {
        GoTo(1, row);
        if (row == Volume) Type("55");
        QTest::mousePress(window, Qt::LeftButton, {}, at(1, row));
        for (const QPoint& passed : {at(2, row), at(3, row + 1)}) {
            QMouseEvent move(QEvent::MouseMove, passed, window->mapToGlobal(passed), Qt::NoButton,
                             Qt::LeftButton, {});
            QApplication::sendEvent(window, &move);
        }
        QTest::mouseRelease(window, Qt::LeftButton, {}, at(3, row + 1));
        EXPECT_EQ(sheet.GetSelection(), (TGridRect{1, row, 3, row + 1}));
    }
    EXPECT_EQ(posts, (std::vector<Post>{{1, Volume, 55, "55"}}));
}

TEST_F(PropSheetTest, AButtonThatIsLetGoInAQuestionSelectsNoMore) {
    QWidget question;
    question.show();
    sheet.OnPostChange = [&](int, int, int, const std::string&) {
        QTest::mouseRelease(question.windowHandle(), Qt::LeftButton);
    };
    const auto at = [&](int col) {
        return sheet.viewport()->mapTo(&sheet, sheet.CellRect(col, Volume).center());
    };
    GoTo(1, Volume);
    Type("55");
    QTest::mousePress(sheet.windowHandle(), Qt::LeftButton, {}, at(3));
    QTest::mouseMove(sheet.windowHandle(), at(1));
    EXPECT_EQ(sheet.GetSelection(), (TGridRect{3, Volume, 3, Volume}));
}

TEST_F(PropSheetTest, ATextOfSeveralLinesStaysInItsCell) {
    sheet.SetRowInfo({riMemo, 0, 60}, Phases);
    sheet.SetCellString(1, Phases, "Two\n\"lines\"", csNormal);
    sheet.SetSelection({1, Check, 1, Phases});
    Key(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->text(), "2\n\"Two\n\"\"lines\"\"\"\n");
    sheet.SetSelection({3, Check, 3, Phases});
    Key(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(posts, (std::vector<Post>{{3, Phases, 0, "Two\n\"lines\""}}));
}

TEST_F(PropSheetTest, UndoIsTheWindowsWhereNothingWasTyped) {
    WatchTextBoxes(*qApp);
    sheet.SetRowInfo({riMemo, 0, 60}, Phases);
    for (const int row : {int{Volume}, int{Phases}}) {
        GoTo(1, row);
        const auto isTaken = [] {
            QKeyEvent undo(QEvent::ShortcutOverride, Qt::Key_Z, Qt::ControlModifier);
            undo.ignore();
            QApplication::sendEvent(QApplication::focusWidget(), &undo);
            return undo.isAccepted();
        };
        EXPECT_FALSE(isTaken()) << row;
        Type("5");
        EXPECT_TRUE(isTaken()) << row;
    }
}

TEST_F(PropSheetTest, AClickedCellThatGetsTheFocusBackIsStillReplaced) {
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.CellRect(1, Volume).center());
    QWidget* cell = QApplication::focusWidget();
    cell->clearFocus(); // as the File page takes it
    cell->setFocus();
    Type("77");
    sheet.PostInput();
    EXPECT_EQ(posts, (std::vector<Post>{{1, Volume, 77, "77"}}));
}

TEST_F(PropSheetTest, RefillKeepsWhatTheUserIsTyping) {
    GoTo(1, Volume);
    Type("55");
    Fill(); // somebody else changed the network
    sheet.PostInput();
    EXPECT_EQ(posts, (std::vector<Post>{{1, Volume, 55, "55"}}));
}

TEST_F(PropSheetTest, HeaderSelectsItsCells) {
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.CellRect(2, 0).center());
    EXPECT_EQ(sheet.GetSelection(), (TGridRect{2, 1, 2, RowCount - 1}));
    EXPECT_EQ(sheet.InputMode(), imMulti);
    EXPECT_EQ(sheet.OpenControl(), nullptr);
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.CellRect(2, Check).center());
    EXPECT_TRUE(posts.empty()); // disabled
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.CellRect(1, Check).center());
    EXPECT_EQ(posts.size(), 1u);
}

// One sheet shows one intersection after another.
TEST_F(PropSheetTest, AMarkOutlastsASheetWithFewerCells) {
    const auto cell = [this](int col, int row) { return sheet.CellRect(col, row).center(); };
    const auto expect = [this](int columns, const TGridRect& marked) {
        sheet.SetColCount(columns);
        EXPECT_EQ(sheet.GetSelection(), marked) << columns;
    };
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, cell(0, Volume));
    expect(3, {1, Volume, 2, Volume});
    expect(7, {1, Volume, 6, Volume});
    QTest::mousePress(sheet.viewport(), Qt::LeftButton, {}, cell(1, Volume));
    QTest::mouseMove(sheet.viewport(), cell(3, Speed));
    QTest::mouseRelease(sheet.viewport(), Qt::LeftButton, {}, cell(3, Speed));
    expect(3, {1, Volume, 2, Speed});
    expect(7, {1, Volume, 3, Speed});
}

} // namespace

#include "Dialogs.h"
#include "EntryNotices.h"
#include "LanesAndSharing.h"
#include "ListPlace.h"
#include "PonNetsetFrm.h"
#include "PonPropLaneFrm.h"
#include "PonVolumeFrm.h"
#include "ScriptedPrompts.h"
#include "SheetFixture.h"
#include "SheetNames.h"
#include "StreetEdits.h"
#include "TextBoxes.h"
#include <QClipboard>
#include <QListWidget>

namespace {

TEST(LanesAndSharing, EveryChoiceHasItsPlace) {
    const ShareDirections both{LN_RIGHT_TURN, LN_LEFT_TURN};
    EXPECT_EQ(CountLanesAndSharing(both), 33);
    const struct {
        int index;
        LanesAndSharing choice;
    } cases[] = {
        {0, {0}}, {1, {1}}, {2, {1, true, false}}, {3, {1, false, true}}, {4, {1, true, true}},
        {5, {2}}};
    for (const auto& c : cases) {
        EXPECT_EQ(EncodeLanesAndSharing(both, c.choice), c.index);
        EXPECT_EQ(DecodeLanesAndSharing(both, c.index), c.choice);
    }
    for (const ShareDirections& shares : {ShareDirections{}, {5, 0}, {0, 3}, both})
        for (int index = 0; index < CountLanesAndSharing(shares); ++index)
            EXPECT_EQ(EncodeLanesAndSharing(shares, DecodeLanesAndSharing(shares, index)), index);
}

class CountingVolumes : public TVolumeWnd {
public:
    using TVolumeWnd::TVolumeWnd;
    void UpdateData() override {
        ++fills;
        TVolumeWnd::UpdateData();
    }
    int fills = 0;
};

TEST_F(SheetTest, OneEditIsOneStepOneRecalculationOneRefill) {
    const auto form = Open<CountingVolumes>(1);
    TPropSheet& sheet = form->GetPropSheet();
    sheet.FocusCellAt(Column(sheet, "EBT"), 2, true);
    host.refreshes = form->fills = 0;
    Type("700");
    Press(Qt::Key_Return);
    EXPECT_EQ(net.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneGroupVolume, 700);
    EXPECT_EQ(host.refreshes, 1);
    EXPECT_EQ(form->fills, 1);
    for (int i = 0; i < 300; ++i) Press(Qt::Key_Tab); // over the whole sheet
    EXPECT_EQ(host.refreshes, 1);
    net.undoMang.PerformUndo();
    EXPECT_EQ(net.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneGroupVolume, 640);
    EXPECT_EQ(sheet.GetCells(Column(sheet, "EBT"), 2), "640");
    EXPECT_FALSE(net.undoMang.CanUndo());
}

// The main window looks at each key first: what it passes to the sheet must have its effect there.
TEST_F(SheetTest, EnterAndUndoWorkThroughTheMainWindow) {
    const auto form = Open<TVolumeWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    sheet.FocusCellAt(Column(sheet, "EBT"), 2, true);
    Type("700");
    uint16_t key = Key::Enter;
    form->FormKeyDown(key, Qt::NoModifier);
    EXPECT_EQ(key, Key::None);
    EXPECT_EQ(net.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneGroupVolume, 700);
    EXPECT_EQ(sheet.Col(), Column(sheet, "EBR"));
    const auto cellTakesUndo = [] {
        QKeyEvent undo(QEvent::ShortcutOverride, Qt::Key_Z, Qt::ControlModifier);
        undo.ignore();
        QApplication::sendEvent(QApplication::focusWidget(), &undo);
        return undo.isAccepted();
    };
    WatchTextBoxes(*qApp);
    EXPECT_FALSE(cellTakesUndo()); // so it takes back the 700
    Type("5");
    EXPECT_TRUE(cellTakesUndo());
}

TEST_F(SheetTest, NewColumnsLoseNothingThatWasTyped) {
    const auto form = Open<TVolumeWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    sheet.FocusCellAt(Column(sheet, "EBT"), 2, true);
    Type("700");
    uint16_t key = 'U'; // shows the U-turns
    form->FormKeyDown(key, Qt::ControlModifier);
    EXPECT_NE(Column(sheet, "EBU"), 0);
    EXPECT_EQ(net.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneGroupVolume, 700);
}

TEST_F(SheetTest, CodesAnIntersectionWithTheKeysAlone) {
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    const TCApproach& eastbound = *net.GetApprch(1, 4);
    sheet.FocusCellAt(Column(sheet, "EBL"), 1, true);
    Type("2"); // lanes
    Press(Qt::Key_Tab);
    EXPECT_EQ(eastbound.GetLaneGroup(LN_LEFT_TURN)->mLaneGroupLanesNumber, 2);
    EXPECT_EQ(sheet.Col(), Column(sheet, "EBT"));
    sheet.FocusCellAt(Column(sheet, "EBT"), 4, true);
    Type("Market Street");
    Press(Qt::Key_Return);
    EXPECT_EQ(eastbound.mApproachName, "Market Street");
    EXPECT_EQ(eastbound.ReverseApp()->mApproachName, "Market Street");
    EXPECT_NE(sheet.GetColApproachId(sheet.Col()), 4); // one step over the whole approach
    sheet.FocusCellAt(Column(sheet, "EBT"), 8, true);
    const std::string calculated = sheet.GetCells(sheet.Col(), 8);
    Type("99");
    Press(Qt::Key_Down);
    EXPECT_EQ(eastbound.FTravelTime.mDataAndFlag, 990 | kOverriddenFlag);
    Press(Qt::Key_Up);
    Press(Qt::Key_F12);
    EXPECT_EQ(sheet.GetCells(Column(sheet, "EBT"), 8), calculated);
    EXPECT_EQ(sheet.CellState(Column(sheet, "EBT"), 8), csNormal);
    sheet.FocusCellAt(Column(sheet, "SBR"), 15, true);
    Type("Y"); // a yield lane for right turns, whose radius opens with it
    Press(Qt::Key_Tab);
    EXPECT_EQ(sheet.RowInfo(sheet.Row()).RowLabel, "Curb Radius (ft)");
    sheet.FocusCellAt(Column(sheet, "EBT"), 1, true);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Home, Qt::ControlModifier);
    EXPECT_EQ(sheet.Col(), 1);
    EXPECT_EQ(eastbound.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber, 2);
}

TEST_F(SheetTest, LettersBehindADigitSayWhatIsShared) {
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    const TCApproach& eastbound = *net.GetApprch(1, 4);
    const struct {
        const char* typed;
        int lanes;
        bool left, right;
    } cases[] = {{"1RL", 1, true, true},
                 {"2RL", 2, true, true},
                 {"3", 3, true, true}, // alone it leaves the sharing
                 {"L", 3, false, true},
                 {"2L", 2, true, false}};
    for (const auto& c : cases) {
        Enter(sheet, Column(sheet, "EBT"), "Lanes and Sharing (#RL)", c.typed);
        EXPECT_EQ(eastbound.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber, c.lanes) << c.typed;
        EXPECT_EQ(eastbound.GetLaneGroup(LN_LEFT_TURN)->mIsSharedBySettings, c.left) << c.typed;
        EXPECT_EQ(eastbound.GetLaneGroup(LN_RIGHT_TURN)->mIsSharedBySettings, c.right) << c.typed;
    }
    sheet.FocusCellAt(Column(sheet, "EBT"), 1, true);
    auto& list = dynamic_cast<QComboBox&>(*QApplication::focusWidget());
    Type("3"); // then the wheel
    QWheelEvent back({5, 5}, {5, 5}, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&list, &back);
    const int chosen = list.currentIndex();
    Type("L");
    Type("L");
    EXPECT_EQ(list.currentIndex(), chosen);
    Type("3"); // then another one in the list
    Press(Qt::Key_Space);
    QTest::keyClick(list.view(), Qt::Key_Down);
    const int marked = list.view()->currentIndex().row();
    QTest::keyClicks(list.view(), "LL");
    EXPECT_EQ(list.view()->currentIndex().row(), marked);
}

TEST_F(SheetTest, LanesGoThroughTheClipboardAsTheyAreTyped) {
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    const TCApproach& eastbound = *net.GetApprch(1, 4);
    sheet.FocusCellAt(Column(sheet, "EBL"), 1, true);
    QApplication::clipboard()->setText("0\t2RL\r\n"); // of a spreadsheet
    sheet.PasteBlock();
    EXPECT_EQ(eastbound.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber, 2);
    EXPECT_TRUE(eastbound.GetLaneGroup(LN_LEFT_TURN)->mIsSharedBySettings);
    sheet.FocusCellAt(Column(sheet, "EBT"), 1, true);
    sheet.CopyBlock();
    EXPECT_EQ(QApplication::clipboard()->text(), "2RL");
    QApplication::clipboard()->setText("3");
    sheet.PasteBlock();
    EXPECT_EQ(eastbound.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber, 3);
    EXPECT_FALSE(eastbound.GetLaneGroup(LN_LEFT_TURN)->mIsSharedBySettings);
}

// Intersection 1 has all movements, 2 is a T without a leg in the south.
TEST_F(SheetTest, ABlockStaysWithItsMovementsAmongOthers) {
    constexpr const char *kLeftOut =
                             "Copied from other columns than are here: some values were left out.",
                         *kVolume = "Traffic Volume (vph)";
    const struct {
        int from, approach; // of the sheet; 0 shows all
        const char *first, *last;
        int to;
        const char *at, *pasted, *told;
    } cases[] = {
        // the volumes are 101 to 112 at intersection 1 and 201 to 206 at the T
        {1, 0, "EBL", "SBR", 2, "EBL", "101 102 105 106 110 112", kLeftOut},
        {2, 0, "EBL", "SBR", 1, "EBL", "201 202 103 104 203 204 107 108 109 205 111 206", ""},
        {1, 0, "WBL", "WBR", 2, "WBT", "201 202 105 106 205 206", kLeftOut},
        {2, 6, "WBT", "WBR", 1, "WBL", "101 102 103 104 203 204 107 108 109 110 111 112", ""},
        // to another approach or movement, as the user points at it
        {1, 0, "EBL", "EBT", 2, "SBL", "201 202 203 204 101 102", ""},
        {1, 6, "WBL", "WBR", 1, "EBL", "104 105 106 104 105 106 107 108 109 110 111 112", ""},
        {1, 0, "EBL", "EBL", 2, "WBT", "201 202 101 204 205 206", ""},
        {2, 0, "EBL", "SBR", 1, "NBL", "101 102 103 104 105 106 201 202 203 204 205 206", ""},
        {1, 0, "EBL", "NBR", 1, "EBT", "101 101 102 103 104 105 106 107 108 109 111 112", ""},
    };
    for (const auto& c : cases) {
        std::unique_ptr<TVolumeWnd> form;
        const auto open = [&](int node, int approach) -> TPropSheet& {
            form = Open<TVolumeWnd>(node, approach);
            return form->GetPropSheet();
        };
        for (const int node : {1, 2}) {
            TPropSheet& sheet = open(node, 0);
            for (int col = 1; col < sheet.ColCount(); ++col)
                net.NetNode(node)
                    ->GetLG(sheet.GetColApproachId(col), sheet.GetColDirection(col))
                    ->SetData(100 * node + col, itVolume);
        }
        TPropSheet& source = open(c.from, c.approach);
        const int row = RowOf(source, kVolume);
        source.SetSelection({Column(source, c.first), row, Column(source, c.last), row});
        source.CopyBlock();

        TPropSheet& target = open(c.to, 0);
        Go(target, Column(target, c.at), kVolume);
        target.PasteBlock();
        std::string volumes;
        for (int col = 1; col < target.ColCount(); ++col)
            volumes += (col > 1 ? " " : "") + Text(target, col, kVolume);
        EXPECT_EQ(volumes, c.pasted) << c.first << " of " << c.from << " at " << c.at;
        EXPECT_EQ(Told(), c.told) << c.first << " of " << c.from << " at " << c.at;
    }
}

TEST_F(SheetTest, RevertsOfPlainValuesChangeNothing) {
    const std::unique_ptr<TPropForm> forms[] = {Open<TPropLaneWnd>(1), Open<TVolumeWnd>(1)};
    for (const auto& form : forms) {
        TPropSheet& sheet = form->GetPropSheet();
        host.refresh = [&] { form->UpdateUI(); };
        sheet.setFocus();
        for (int i = 0; i < 2 * sheet.RowCount(); ++i) {
            const int col = Column(sheet, i % 2 ? "EBL" : "EBT"), row = std::max(i / 2, 1);
            const std::string before = sheet.GetCells(col, row);
            sheet.FocusCellAt(col, row, true);
            if (sheet.CellState(col, row) != csNormal || sheet.InputMode() != imEdit) continue;
            Press(Qt::Key_F12);
            EXPECT_EQ(sheet.GetCells(col, row), before) << sheet.RowInfo(row).RowLabel;
        }
    }
}

TEST_F(SheetTest, ArterialTakesNameAndSpeedBothWays) {
    const auto form = Open<TPropLaneWnd>(1);
    TCApproach& eastbound = *net.GetApprch(1, 4);
    eastbound.SetData(45, itSpeed);
    PropagateAlongArterial(*net.NetNode(1), 4);
    // the far end, beyond the bend and the next signal
    EXPECT_EQ(net.GetApprch(23, 4)->mApproachSpeed, 45);
    EXPECT_EQ(net.GetApprch(2, 6)->mApproachSpeed, 45);
    EXPECT_EQ(net.GetApprch(21, 6)->mApproachSpeed, 45);
    EXPECT_NE(net.GetApprch(1, 2)->mApproachSpeed, 45); // the cross street keeps its own
}

TEST_F(SheetTest, ColumnsFollowTheNode) {
    const auto lanes = Open<TPropLaneWnd>(5);
    EXPECT_EQ(lanes->GetPropSheet().ColCount(), 3); // a bend: one column for each way
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    EXPECT_EQ(Column(sheet, "EBU"), 0);
    sheet.FocusCellAt(Column(sheet, "EBT"), 3, true);
    uint16_t key = 'U';
    form->FormKeyDown(key, Qt::ControlModifier);
    EXPECT_EQ(key, Key::None);
    EXPECT_NE(Column(sheet, "EBU"), 0);
    EXPECT_EQ(sheet.GetColDirection(sheet.Col()), LN_THRU); // the cursor stays on its movement
    form->SetNodeApproachNetwork(1, 4, &net);
    EXPECT_EQ(form->Align(), alNone);
    EXPECT_EQ(sheet.GetColApproachId(sheet.ColCount() - 1), 4);
    EXPECT_EQ(form->width(), sheet.ExternalWidth(form->height()));
    form->GotoD(0);
    EXPECT_EQ(main.opened.back(), (FakeMainWindow::Opened{cwLane, 1, 0, fvFullScreen}));
    key = Key::Comma;
    form->FormKeyDown(key, Qt::ControlModifier); // clockwise from the west leg: north, then east
    EXPECT_EQ(main.opened.back(), (FakeMainWindow::Opened{cwLane, 1, 8, fvSidePanel}));
}

TEST_F(SheetTest, NamesOfMovementsLeadAlongTheirStreetInTheSameRow) {
    const auto form = Open<TVolumeWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    Go(sheet, Column(sheet, "EBL"), "Growth Factor");
    ClickName(sheet, Column(sheet, "EBT"), 0);
    EXPECT_EQ(main.opened.back(), (FakeMainWindow::Opened{cwVolume, 5, 0, fvFullScreen}));
    EXPECT_EQ(main.cell.row, RowOf(sheet, "Growth Factor"));
}

TEST_F(SheetTest, LettersChangeSharing) {
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    sheet.FocusCellAt(Column(sheet, "NBT"), 1, true);
    const TCApproach& northbound = *net.GetApprch(1, 2);
    ASSERT_TRUE(northbound.GetLaneGroup(LN_LEFT_TURN)->mIsSharedBySettings);
    Type("L");
    Press(Qt::Key_Tab);
    EXPECT_FALSE(northbound.GetLaneGroup(LN_LEFT_TURN)->mIsSharedBySettings);
    EXPECT_TRUE(northbound.GetLaneGroup(LN_RIGHT_TURN)->mIsSharedBySettings);
}

TEST_F(SheetTest, DigitsSetTheLanesInTheOpenListToo) {
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    sheet.FocusCellAt(Column(sheet, "NBT"), 1, true);
    auto* lanes = qobject_cast<QComboBox*>(sheet.OpenControl());
    lanes->showPopup();
    QTest::keyClicks(lanes->view(), "2R");
    QTest::keyClick(lanes->view(), Qt::Key_Return);
    const TCApproach& northbound = *net.GetApprch(1, 2);
    EXPECT_EQ(northbound.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber, 2);
    EXPECT_FALSE(northbound.GetLaneGroup(LN_LEFT_TURN)->mIsSharedBySettings);
    EXPECT_TRUE(northbound.GetLaneGroup(LN_RIGHT_TURN)->mIsSharedBySettings);

    sheet.FocusCellAt(Column(sheet, "NBT"), 1, true);
    lanes->showPopup();
    QTest::keyClicks(lanes->view(), "3");
    QTest::keyClick(lanes->view(), Qt::Key_Tab);
    EXPECT_EQ(northbound.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber, 3);
    EXPECT_EQ(sheet.Col(), Column(sheet, "NBR")) << "what is typed now belongs there";

    KeepListsInPlace(*qApp);
    constexpr int kVolumeRow = 2;
    sheet.FocusCellAt(Column(sheet, "NBT"), 1, true);
    lanes->showPopup();
    QTest::keyClicks(lanes->view(), "1");
    QWidget& window = *sheet.window();
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {},
                      sheet.viewport()->mapTo(
                          &window, sheet.CellRect(Column(sheet, "SBT"), kVolumeRow).center()));
    window.activateWindow(); // as every desktop does when a list closes
    QApplication::processEvents();
    Type("450");
    Press(Qt::Key_Tab);
    EXPECT_EQ(northbound.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber, 1);
    EXPECT_EQ(net.GetApprch(1, 8)->GetLaneGroup(LN_THRU)->mLaneGroupVolume, 450);
}

TEST_F(SheetTest, AnotherProgramInFrontTakesNothingFromAnOpenList) {
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    sheet.FocusCellAt(Column(sheet, "NBT"), 1, true);
    auto* lanes = qobject_cast<QComboBox*>(sheet.OpenControl());
    const int before = lanes->currentIndex();
    for (const auto withTab : {Qt::AltModifier, Qt::MetaModifier}) {
        lanes->showPopup();
        lanes->view()->setCurrentIndex(lanes->model()->index(before + 3, 0)); // under the mouse
        QTest::keyClick(lanes->view(), Qt::Key_Tab, withTab);
        QTest::keyClick(lanes->view(), Qt::Key_Escape);
        EXPECT_FALSE(lanes->view()->isVisible());
        EXPECT_EQ(lanes->currentIndex(), before);
    }
    EXPECT_EQ(sheet.Col(), Column(sheet, "NBT"));
    EXPECT_FALSE(net.undoMang.CanUndo());
}

TEST_F(SheetTest, AnEmptiedUTurnLeavesTheOtherMovementsInTheirPlace) {
    net.NetNode(1)->GetLG(6, LN_U_TURN)->SetData(12, itVolume);
    const auto form = Open<TVolumeWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    Enter(sheet, Column(sheet, "WBU"), "Traffic Volume (vph)", "0");
    Type("77");
    Press(Qt::Key_Tab);
    const TCApproach& westbound = *net.GetApprch(1, 6);
    EXPECT_EQ(westbound.GetLaneGroup(LN_U_TURN)->mLaneGroupVolume, 0);
    EXPECT_EQ(westbound.GetLaneGroup(LN_LEFT_TURN)->mLaneGroupVolume, 77);
}

TEST_F(SheetTest, MetricNetworksHaveTheirOwnRows) {
    const auto form = Open<TPropLaneWnd>(1);
    EXPECT_EQ(form->GetPropSheet().RowInfo(5).RowLabel, "Link Distance (ft)");
    net.mIsMetric = true;
    form->UpdateData();
    EXPECT_EQ(form->GetPropSheet().RowInfo(5).RowLabel, "Link Distance (m)");
    EXPECT_EQ(form->GetPropSheet().RowInfo(10).nDecimals, 1);
}

TEST_F(SheetTest, LongAnalysisPeriodsHaveNoPeak) {
    const auto form = Open<TVolumeWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    const int through = Column(sheet, "EBT"), right = Column(sheet, "EBR"),
              left = Column(sheet, "EBL");
    EXPECT_EQ(sheet.CellState(through, 8), csNormal);
    net.mAnalysisPeriodMins = 60;
    form->UpdateData();
    EXPECT_EQ(sheet.CellState(through, 8), csOutput);
    EXPECT_EQ(sheet.GetCells(through, 8), "1.00");
    EXPECT_EQ(sheet.CellState(right, 7), csNormal); // bicycles cross right turns only
    EXPECT_EQ(sheet.CellState(left, 7), csDisabled);
    EXPECT_EQ(sheet.CellState(through, 6), csDisabled);
}

TEST_F(SheetTest, RightClickOnAHeaderRenamesItsDirection) {
    ScriptedPrompts prompts{{mrOk}};
    const auto form = Open<TPropLaneWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    QTest::mouseClick(sheet.viewport(), Qt::RightButton, {},
                      sheet.CellRect(Column(sheet, "NBT"), 0).center());
    auto* list = form->findChild<QListWidget*>();
    ASSERT_TRUE(list->isVisible());
    EXPECT_EQ(list->currentItem()->text(), "Free");
    uint16_t escape = Key::Escape;
    form->FormKeyDown(escape, Qt::NoModifier);
    EXPECT_FALSE(list->isVisible());
    QTest::mouseClick(sheet.viewport(), Qt::RightButton, {},
                      sheet.CellRect(Column(sheet, "NBT"), 0).center());
    list->setCurrentRow(6); // NW
    Press(Qt::Key_Return);
    EXPECT_EQ(prompts.asked.size(), 1u);
    EXPECT_FALSE(list->isVisible());
    const int slot = net.NetNode(1)->FindApproachIdFromNode(24);
    EXPECT_EQ(net.GetApprch(1, slot)->mForcedApproachId, 3);
}

TEST_F(SheetTest, ADoubleClickEditsACellAndOnACaptionOpensTheSettings) {
    const auto form = Open<TVolumeWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    const int through = Column(sheet, "EBT");
    const auto doubleClick = [&](int col, int row) {
        const QPoint at = sheet.CellRect(col, row).center();
        QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, at);
        QWidget* opened = sheet.viewport()->childAt(at); // the cell's editor
        QWidget& second = opened ? *opened : *sheet.viewport();
        QTest::mouseDClick(&second, Qt::LeftButton, {}, opened ? QPoint() : at);
        QTest::mouseRelease(&second, Qt::LeftButton, {}, opened ? QPoint() : at);
    };
    doubleClick(through, RowOf(sheet, "Traffic Volume (vph)"));
    Type("555");
    Press(Qt::Key_Return);
    EXPECT_EQ(net.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneGroupVolume, 555);
    doubleClick(through, RowOf(sheet, "Adj. Parking Lane?"));
    EXPECT_EQ(Text(sheet, through, "Adj. Parking Lane?"), "1") << "ticked, and not unticked";

    bool opened = false;
    InNextDialog<TNetSettings>([&opened](TNetSettings& settings) {
        opened = true;
        settings.reject();
    });
    doubleClick(0, 3);
    EXPECT_TRUE(opened);
}

TEST_F(SheetTest, GoesBackToTheMapWhenItsNodeIsGone) {
    const auto form = Open<TVolumeWnd>(1);
    net.mNetworkChangedFlags += NET_CHANGED_DELETED_NODE;
    form->UpdateUI();
    EXPECT_EQ(main.opened.back(), (FakeMainWindow::Opened{cwMap, 0, 0, fvSidePanel}));
    EXPECT_EQ(form->GetPropFormNodeId(), 0);
}

} // namespace

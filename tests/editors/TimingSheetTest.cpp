#include "LogLines.h"
#include "PonNodeEditFrm.h"
#include "PonPhaseWindFrm.h"
#include "PonTimingFrm.h"
#include "ScriptedPrompts.h"
#include "SheetFixture.h"
#include "SheetNames.h"
#include "SplitPicBox.h"
#include "TestFolders.h"
#include <QClipboard>

namespace {

// Node 1 runs phases 2 and 6 for 47 s, then 4 and 8 for 33 s.
class Timing : public SheetTest {
protected:
    Timing()
        : form(Open<TTimingWnd>(1)), sheet(form->GetPropSheet()),
          nodeSheet(form->GetNodeSheet().GetPropSheet()) {}
    int Split(int phase) { return Plan().GetPhaseObject(phase)->maxSplit; }
    QPoint At(double seconds, int ring = 1) const { // on the bar
        const SplitPicBox& box = form->GetSplitPic();
        return {qRound(seconds * box.width() / 80), ring * box.Picture().GetRingHeight(false) - 4};
    }
    void DragTo(double seconds) {
        QMouseEvent move(QEvent::MouseMove, At(seconds), At(seconds), Qt::NoButton, Qt::LeftButton,
                         {});
        QApplication::sendEvent(&form->GetSplitPic(), &move);
    }

    const std::unique_ptr<TTimingWnd> form;
    TPropSheet &sheet, &nodeSheet;
};

TEST_F(Timing, ResultsAreThoseOfTheTimingShown) {
    net.ChangeNodeControlType(1, PRETIMED_CONTROLLER_TYPE);
    const int through = Column(sheet, "EBT");
    // 47 s less 3.5 s of yellow and 0.5 s of red, in a cycle of 80 s
    EXPECT_EQ(Text(sheet, through, "Total Split (s)"), "47.0");
    EXPECT_EQ(Text(sheet, through, "Actuated Effct. Green (s)"), "43.0");
    EXPECT_EQ(Text(sheet, through, "Actuated g/C Ratio"), "0.54");
    // (640 + 80) / 0.92 = 783 vph on 2 x 1900 / 1.02 x 0.95 x (1 - 0.15 x 80 / 720) = 3480 vph for
    // 43 of 80 s
    EXPECT_EQ(Text(sheet, through, "Volume to Capacity Ratio"), "0.42");
    // 11.0 s uniform and 0.7 s incremental delay
    EXPECT_EQ(Text(sheet, through, "Level of Service"), "B");
    EXPECT_EQ(sheet.CellState(Column(sheet, "EBR"), RowOf(sheet, "Total Delay (s)")), csDisabled);
    EXPECT_EQ(main.warnings, (std::array{false, false, false}));
    Enter(sheet, through, "Traffic Volume (vph)", "2400");
    EXPECT_EQ(Text(sheet, through, "Level of Service"), "F");
    EXPECT_EQ(Text(sheet, through, "Queue Length 50th (ft)")[0], '~');
    EXPECT_EQ(Text(sheet, through, "Queue Length 95th (ft)")[0], '#');
    Enter(sheet, Column(sheet, "NBT"), "Protected Phases", "2");
    EXPECT_EQ(sheet.CellState(Column(sheet, "NBT"), RowOf(sheet, "Protected Phases")), csOverride);
    EXPECT_TRUE(main.warnings[0] && main.warnings[2]);
}

TEST_F(Timing, TotalSplitTakesPercentsAndChangesTheLastPhaseOnly) {
    Enter(sheet, Column(sheet, "NBT"), "Total Split (s)", "35%");
    EXPECT_EQ(Split(8), 280); // of 80 s
    UndoAll();
    Enter(sheet, Column(sheet, "EBL"), "Protected Phases", "5 7");
    const int left = Column(sheet, "EBL"), first = Split(5);
    EXPECT_EQ(sheet.CellState(left, RowOf(sheet, "Yellow Time (s)")), csDisabled);
    Enter(sheet, left, "Total Split (s)", "40");
    EXPECT_EQ(Split(5), first);
    EXPECT_EQ(Split(7), 400 - first);
    Go(sheet, left, "Total Split (s)");
    Press(Qt::Key_F12);
    EXPECT_EQ(Split(7), Plan().GetPhaseObject(7)->minSplit);
}

TEST_F(Timing, WhatIsNoPhaseListLeavesThePhases) {
    for (const char* text : {"abc", "99", "2x", "-3"})
        Enter(sheet, Column(sheet, "EBT"), "Protected Phases", text);
    EXPECT_EQ(Text(sheet, Column(sheet, "EBT"), "Protected Phases"), "2");
    EXPECT_FALSE(net.undoMang.CanUndo());
    Enter(sheet, sheet.ColCount() - 2, "Protected Phases", "10 11 12 13"); // PED
    EXPECT_EQ(Plan().mTimePlanPedHoldPhases[0][3], 13);
}

// Phase 3 has no traffic here: it comes for the pedestrians alone, in every cycle.
TEST_F(Timing, APhaseForPedestriansIsServed) {
    Enter(sheet, sheet.ColCount() - 2, "Protected Phases", "3");
    const TSPhase& phase = *Plan().GetPhaseObject(3);
    EXPECT_TRUE(phase.mIsPedestrianPhase);
    EXPECT_GE(phase.minSplit,
              phase.mWalkTime + phase.mFlashDontWalkTime + phase.PhaseYelPlusRedTime());
    for (int s = 1; s <= 5; ++s) EXPECT_GT(phase.GetActGreen(s), 0);
    EXPECT_EQ(UndoAll(), 1);
}

TEST_F(Timing, SpeedAndFlashingYellowAreStepsToUndo) {
    Enter(sheet, Column(sheet, "EBL"), "Turn Type", "pm");
    Go(sheet, Column(sheet, "EBL"), "Permitted Flashing Yellow");
    Press(Qt::Key_Space);
    EXPECT_TRUE(Plan().GetFlashingYellowArrow(4, LN_LEFT_TURN));
    Enter(sheet, Column(sheet, "EBT"), "Speed limit (mph)", "50");
    EXPECT_EQ(OverridableValue(net.GetApprch(1, 4)->FTravelTime), 109); // 800 ft at 73.3 ft/s
    EXPECT_EQ(UndoAll(), 3);
}

TEST_F(Timing, DetectorPhasesAskFirst) {
    ScriptedPrompts prompts{{mrCancel}, {mrOk}, {mrOk}};
    const int through = Column(sheet, "EBT");
    Enter(sheet, through, "Detector Phases", "2 6");
    EXPECT_EQ(Text(sheet, through, "Detector Phases"), "2");
    Enter(sheet, through, "Switch Phase", "6");
    EXPECT_EQ(sheet.CellState(through, RowOf(sheet, "Detector Phases")), csOverride);
    Go(sheet, through, "Switch Phase");
    Press(Qt::Key_F12);
    EXPECT_EQ(net.NetNode(1)->GetLG(4, LN_THRU)->mLGSwitchPhase, 0);
}

bool ComeToFront(QWidget& window) {
    window.show();
    window.activateWindow();
    return QTest::qWaitForWindowActive(&window);
}

// A question that has a window, as the program's have.
struct ShownPrompts : ScriptedPrompts {
    using ScriptedPrompts::ScriptedPrompts;
    int Message(const MessagePrompt& prompt) override {
        QWidget box;
        EXPECT_TRUE(ComeToFront(box));
        return ScriptedPrompts::Message(prompt);
    }
};

TEST_F(Timing, AQuestionLeavesTheKeysInItsSheet) {
    ShownPrompts question{{mrCancel}};
    ASSERT_TRUE(ComeToFront(*form));
    sheet.setFocus();
    Go(sheet, Column(sheet, "EBT"), "Detector Phases");
    QTest::keyClicks(QApplication::focusWidget(), "6");
    ClickName(sheet, 0, RowOf(sheet, "Yellow Time (s)"));
    ASSERT_TRUE(question.answers.empty() && ComeToFront(*form));
    EXPECT_EQ(QApplication::focusWidget(), &sheet);
}

TEST_F(Timing, LockedTimingsRefuseAllButLanesAndVolumes) {
    Go(nodeSheet, 1, "Lock Timings:");
    Press(Qt::Key_Space);
    const LogLines log;
    Enter(sheet, Column(sheet, "EBT"), "Total Split (s)", "30");
    Enter(nodeSheet, 1, "Cycle Length (s):", "120");
    EXPECT_EQ(log.lines,
              std::vector<std::string>(2, "Timing: Timings locked, value can't be changed"));
    QTest::mouseClick(&form->GetSplitPic(), Qt::LeftButton, {}, At(46));
    EXPECT_EQ(main.status, "Timings locked, timings can't be changed");
    EXPECT_EQ(Text(sheet, Column(sheet, "EBT"), "Total Split (s)"), "47.0");
    Enter(sheet, Column(sheet, "EBT"), "Traffic Volume (vph)", "5");
    EXPECT_EQ(UndoAll(), 2);
}

TEST_F(Timing, RowsFollowTheKindOfControl) {
    Enter(nodeSheet, 1, "Control Type", "U");
    EXPECT_EQ(sheet.GetCells(0, 0), "HCM 2000 SIGNING SETTINGS");
    EXPECT_EQ(sheet.RowCount(), 15);
    EXPECT_EQ(nodeSheet.RowCount(), 13);
    for (const char* leg : {"EBT", "WBT"}) Enter(sheet, Column(sheet, leg), "Sign Control", "F");
    EXPECT_EQ(Text(sheet, Column(sheet, "EBL"), "Critical Gap, tC (s)"), "4.1");
    EXPECT_EQ(Text(sheet, Column(sheet, "EBT"), "Critical Gap, tC (s)"), "");
    Enter(sheet, Column(sheet, "WBT"), "Sign Control", "S");
    EXPECT_EQ(main.status, "Invalid sign control for unsignalized analysis.");
    Enter(nodeSheet, 1, "Control Type", "Ro");
    EXPECT_EQ(sheet.RowCount(), 7);
    EXPECT_EQ(nodeSheet.RowCount(), 19);
}

// Nothing below "Unsig" can be edited: the next number is not the node's.
TEST_F(Timing, ANumberAfterTheLastSettingRenumbersNoNode) {
    Enter(nodeSheet, 1, "Control Type", "U");
    ASSERT_TRUE(net.NetNode(1)->IsUnsig());
    const ScriptedPrompts noQuestion({});
    Type("77");
    Press(Qt::Key_Return);
    EXPECT_TRUE(net.NetNode(1));
    EXPECT_FALSE(net.NetNode(77));
}

TEST_F(Timing, ADragIsOneStepInWholeSeconds) {
    host.refreshes = 0;
    QTest::mousePress(&form->GetSplitPic(), Qt::LeftButton, {}, At(47));
    DragTo(39.4);
    EXPECT_EQ(Split(2), 390);
    DragTo(1);
    EXPECT_EQ(Split(2), 60); // 2 s of green and the clearance
    QTest::mouseRelease(&form->GetSplitPic(), Qt::LeftButton, {}, At(39.6));
    EXPECT_EQ((std::array{Split(2), Split(6), Split(4), Split(8)}),
              (std::array{400, 400, 400, 400}));
    EXPECT_EQ(Plan().GetTimePlanOffset(), 120);
    EXPECT_EQ(host.refreshes, 1);
    EXPECT_EQ(UndoAll(), 1);
}

TEST_F(Timing, AClickBesideAPhasesEndLeavesItsSplit) {
    Enter(sheet, Column(sheet, "EBT"), "Total Split (s)", "46.4");
    const int split = Split(2);
    for (const double seconds : {45.0, 46.4, 47.7})
        QTest::mouseClick(&form->GetSplitPic(), Qt::LeftButton, {}, At(seconds));
    EXPECT_EQ(Split(2), split);
    EXPECT_EQ(split, 464);
    EXPECT_EQ(UndoAll(), 1);
}

// Phase 2 has 3.5 s of yellow and 0.5 s of red.
TEST_F(Timing, ThePictureMarksThePointAtWhichTheOffsetIsMeasured) {
    net.ChangeNodeControlType(1, PRETIMED_CONTROLLER_TYPE);
    for (const auto& [position, seconds] :
         {std::pair{refGreen, 0.0}, {refYellow, 43.0}, {refRed, 47.0}}) {
        Plan().RefPos = position;
        const QImage picture = form->GetSplitPic().grab().toImage();
        std::vector<int> red;
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixelColor(x, 18) == QColor(178, 20, 0)) red.push_back(x);
        ASSERT_FALSE(red.empty()) << position;
        EXPECT_NEAR((red.front() + red.back()) / 2.0, At(seconds).x(), 2) << position;
    }
}

TEST_F(Timing, ADragWithoutItsReleaseLeavesNoTransactionOpen) {
    const std::function<void()> interruptions[] = {
        [&] { Press(Qt::Key_Escape); },
        [&] { form->SaveData(); },
        [&] { QTest::mouseClick(sheet.viewport(), Qt::LeftButton); },
        [&] {
            QEvent left(QEvent::WindowDeactivate);
            QApplication::sendEvent(&main.panel, &left);
        },
        [&] { form->hide(); },
    };
    for (const auto& interrupt : interruptions) {
        QTest::mousePress(&form->GetSplitPic(), Qt::LeftButton, {}, At(47));
        DragTo(42);
        ASSERT_EQ(net.GetTimesIn(), 1);
        interrupt();
        EXPECT_EQ(net.GetTimesIn(), 0);
        QTest::mouseRelease(&form->GetSplitPic(), Qt::LeftButton, {}, At(30));
        EXPECT_EQ(Split(2), 420);
        EXPECT_EQ(UndoAll(), 1);
    }
}

TEST_F(Timing, CtrlClickSwapsLeadAndLag) {
    Enter(sheet, Column(sheet, "WBL"), "Protected Phases", "1");
    ASSERT_FALSE(Plan().GetLagging(1));
    QTest::mouseClick(&form->GetSplitPic(), Qt::LeftButton, Qt::ControlModifier, At(2));
    EXPECT_TRUE(Plan().GetLagging(1));
}

TEST_F(Timing, AnOffsetFollowsInWholeSeconds) {
    PlanDrag drag(*form);
    drag.BeginOffset(Plan(), 300);
    EXPECT_FALSE(drag.MoveTo(309));
    EXPECT_TRUE(drag.MoveTo(144)); // back by 15 s, over the start of the cycle
    drag.End();
    EXPECT_EQ(Plan().GetTimePlanOffset(), 770);
}

TEST_F(SheetTest, PhasingSheetHasAColumnForEachPhase) {
    const auto form = Open<TPhaseWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    ASSERT_EQ(sheet.ColCount(), 5);
    EXPECT_EQ(Text(sheet, 1, "Recall Mode"), "C-Max");
    Enter(sheet, 1, "Recall Mode", "C-Mi");
    EXPECT_EQ(Plan().GetPhaseObject(2)->mPhaseRecall, MIN_RECALL);
    Enter(sheet, 2, "Flash Don't Walk (s)", "17");
    Enter(sheet, 2, "Minimum Split (s)", "12");
    EXPECT_TRUE(main.warnings[1]);
    Go(sheet, 2, "Minimum Split (s)");
    Press(Qt::Key_F12);
    // 5 s of walk, 17 s and 4 s of clearance
    EXPECT_EQ(Text(sheet, 2, "Minimum Split (s)"), "26.0");
    form->SetNodeApproachNetwork(1, 4, &net);
    EXPECT_EQ(sheet.ColCount(), 2);
    net.ChangeNodeControlType(1, UNSIGNALLED_CONTROLLER_TYPE);
    EXPECT_EQ(main.opened.back().kind, cwMap);
}

TEST_F(SheetTest, CopiedTimesStayWithTheirPhases) {
    Plan(1).CreateNewPhase(1); // besides 2, 4, 6 and 8; intersection 2 has 2, 4 and 6
    for (const int phase : {1, 2, 4, 6, 8})
        Plan(1).GetPhaseObject(phase)->mPhaseMinGreen = 10 * phase;
    auto form = Open<TPhaseWnd>(1);
    Go(form->GetPropSheet(), 2, "Yellow Time (s)");
    ClickName(form->GetPropSheet(), 0, RowOf(form->GetPropSheet(), "Minimum Initial (s)"));
    form->GetPropSheet().CopyBlock();
    form = Open<TPhaseWnd>(2);
    form->GetPropSheet().PasteBlock();
    for (const int phase : {2, 4, 6})
        EXPECT_EQ(Plan(2).GetPhaseObject(phase)->mPhaseMinGreen, 10 * phase) << phase;
    EXPECT_EQ(UndoAll(), 1);
}

TEST_F(SheetTest, NodeSheetSetsSeveralNodesInOneStep) {
    main.selected = {1, 5, 2};
    const auto form = Open<TNodeEditWnd>(0);
    TPropSheet& sheet = form->GetPropSheet();
    EXPECT_EQ(Text(sheet, 1, "Cycle Length (s):"), "multiple");
    EXPECT_EQ(Text(sheet, 1, "Control Type"), "Multiple");
    Enter(sheet, 1, "Cycle Length (s):", "100");
    EXPECT_EQ(Plan(1).mTimePlanCycle, 1000);
    EXPECT_EQ(Plan(2).mTimePlanCycle, 1000);
    Enter(sheet, 1, "Zone:", "Downtown");
    EXPECT_EQ(Text(sheet, 1, "Zone:"), "Downtow");
    net.NetNode(2)->SetNodeData(1, itFixed);
    EXPECT_EQ(Text(sheet, 1, "Lock Timings:"), "2");
    EXPECT_EQ(UndoAll(), 3);
}

TEST_F(SheetTest, NodesExchangeTheirNumbersAfterAQuestion) {
    ScriptedPrompts prompts{{mrNo}, {mrYes}, {mrYes}};
    const auto form = Open<TNodeEditWnd>(1);
    for (const char* number : {"9999", "0", "2"}) Enter(form->GetPropSheet(), 1, "Node #", number);
    EXPECT_FALSE(net.undoMang.CanUndo());
    Enter(form->GetPropSheet(), 1, "Node #", "2");
    EXPECT_EQ(net.NetNode(2)->mCNodePoint.x, 0);
    EXPECT_EQ(main.opened.back(), (FakeMainWindow::Opened{cwNodeEdit, 2, 0, fvUseCurrent}));

    // Into all settings; the end of a street, which has the sheet's number by then, lacks most.
    TPropSheet& sheet = form->GetPropSheet();
    QString column = "22";
    for (int row = 2; row < sheet.RowCount(); ++row)
        column += sheet.RowInfo(row).RowLabel == "Coordination Mode:" ? "\nFloat" : "\n17";
    QApplication::clipboard()->setText(column);
    ClickName(sheet, 1, 0);
    sheet.PasteBlock();
    EXPECT_TRUE(net.NetNode(22)->IsSignal());
}

// Each intersection stands beyond its neighbours until they have theirs, too.
TEST_F(SheetTest, ATownKeepsItsTimingsWhileSurveyedCoordinatesAndElevationsAreTyped) {
    ASSERT_EQ(net.OpenFile(SampleFile("Downtown.pon")), TSNetwork::OpenResult::Opened);
    const auto timings = [this] {
        std::map<int, std::vector<int>> found;
        for (TCNode* node : net.Nodes())
            if (const TSSignal* signal = AsSignal(node)) {
                found[node->mNodeId] = {signal->SPlan()->GetTimePlanOffset()};
                ForEachLaneGroup(*signal, [&](const TSLaneGroup& group) {
                    found[node->mNodeId].push_back(group.ProtPhases()[0]);
                });
            }
        return found;
    };
    const auto before = timings();
    const auto form = Open<TNodeEditWnd>(before.begin()->first);
    TPropSheet& sheet = form->GetPropSheet();
    for (const auto& [id, signal] : before) {
        const PointInfo from = net.NetNode(id)->mCNodePoint, to{from.x + 5130, from.y + 3370, 61};
        form->SetNodeApproachNetwork(id, 0, &net);
        Enter(sheet, 1, "X East (ft):", std::to_string(to.x).c_str());
        Enter(sheet, 1, "Y North (ft):", std::to_string(to.y).c_str());
        Enter(sheet, 1, "Z Elevation (ft):", "61");
        EXPECT_EQ(net.NetNode(id)->mCNodePoint, to);
    }
    EXPECT_EQ(timings(), before);
}

// Without one a signal's timings can't be exported.
TEST_F(SheetTest, ASignalGetsAControllerIdInOneStep) {
    const auto form = Open<TNodeEditWnd>(1);
    Enter(form->GetPropSheet(), 1, "Tellura Controller ID", "4711");
    EXPECT_EQ(+net.NetNode(1)->mATMSControllerID, 4711);
    EXPECT_EQ(Text(form->GetPropSheet(), 1, "Tellura Controller ID"), "4711");
    EXPECT_EQ(UndoAll(), 1);
    EXPECT_EQ(+net.NetNode(1)->mATMSControllerID, 0);
}

TEST_F(SheetTest, ReferencePhasesArePairsOfOneBarrier) {
    const auto form = Open<TNodeEditWnd>(1);
    TPropSheet& sheet = form->GetPropSheet();
    EXPECT_EQ(sheet.RowInfo(RowOf(sheet, "Reference Phase:")).ComboValues,
              (std::vector<std::string>{"2 - EBTL", "2+6 - EBTL WBTL", "4 - SBTL",
                                        "4+8 - SBTL NBTL", "6 - WBTL", "8 - NBTL"}));
    Enter(sheet, 1, "Reference Phase:", "4+");
    EXPECT_EQ(Plan().GetRefPhaseOld(), 408);
    Go(sheet, 1, "ICU:");
    main.current = cwPhase; // four more rows above
    form->UpdateData();
    EXPECT_EQ(sheet.RowCount(), 33);
    EXPECT_EQ(sheet.Row(), RowOf(sheet, "ICU:"));
}

} // namespace

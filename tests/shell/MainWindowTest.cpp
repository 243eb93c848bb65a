#include "IntegerGeometry.h"
#include "LogLines.h"
#include "MapLabels.h"
#include "NetworkBuilder.h"
#include "PonIntersectionSelectFrm.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonNetworkUnit.h"
#include "PonVolumeFrm.h"
#include "ScriptedPrompts.h"
#include "TestFolders.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>
#include <QTimer>

namespace {

enum { West = 1, East = 2, Stop = 3, FirstBend = 11, SecondBend = 12, End = 21 };

//  21 --- 1 --- 11 --- 12 --- 2 --- 3      two signals, two bends between them, then a stop sign
class MainWindow : public testing::Test {
protected:
    MainWindow() {
        window.Start();
        NetworkBuilder build(net);
        build.External(End, -1000, 0);
        build.Signal(West, 0, 0);
        build.Bend(FirstBend, 300, 50);
        build.Bend(SecondBend, 600, 50);
        build.Signal(East, 900, 0);
        build.Stop(Stop, 1900, 0);
        build.Street("Main St", 30, {End, West, FirstBend, SecondBend, East, Stop});
        build.Connect();
    }
    std::vector<int> Selected() const {
        TIntegerValuesList nodes;
        window.DoCopyIntList(nodes);
        nodes.Sort();
        return {nodes.begin(), nodes.end()};
    }
    static LineInfo Box(int x1, int y1, int x2, int y2) {
        LineInfo box;
        box.p1 = {x1, y1};
        box.p2 = {x2, y2};
        return box;
    }
    TMapPanel6& MapPanel() const {
        return *dynamic_cast<TMapWnd&>(*window.ChildForm(cwMap)).MapPanel1;
    }
    bool Shown(eChildWindow kind) const {
        return window.ChildForm(kind) && window.ChildForm(kind)->isVisible();
    }

    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_F(MainWindow, ShowsOneSheetAtATimeBesideOrOverTheMap) {
    EXPECT_EQ(window.DoGetCurFormType(), cwMap);
    window.DoOpenPropertyForm(cwTiming, West, 0, true, fvFullScreen);
    EXPECT_TRUE(Shown(cwTiming) && Shown(cwMap));
    EXPECT_TRUE(window.FChildFormIsFullScreen);
    EXPECT_EQ(window.ChildForm(cwTiming)->size(), window.ChildFormPanel->size());

    window.DoOpenPropertyForm(cwLane, West, 0, true, fvFullScreen);
    EXPECT_TRUE(Shown(cwLane));
    EXPECT_FALSE(Shown(cwTiming));

    window.DoSetCurrentCell({4, 4, 1});
    // the button of the window in front: over to the side panel, and back
    window.DoShowPropForm(cwLane);
    EXPECT_EQ(window.DoGetCurrentD(), 4);
    EXPECT_LT(window.ChildForm(cwLane)->width(), window.ChildFormPanel->width());
    window.DoShowPropForm(cwLane);
    EXPECT_EQ(window.ChildForm(cwLane)->size(), window.ChildFormPanel->size());
}

TEST_F(MainWindow, AnApproachBringsBackTheSheetThatWasChosenLast) {
    window.DoOpenPropertyForm(cwVolume, West, 0, true, fvFullScreen);
    window.DoOpenPropertyForm(cwNodeEdit, West, 0, true, fvSidePanel);
    EXPECT_TRUE(Shown(cwNodeEdit));
    window.DoOpenPropertyForm(cwNodeEdit, West, 4, true, fvSidePanel);
    EXPECT_EQ(window.DoGetCurFormType(), cwVolume);
    window.DoOpenPropertyForm(cwNodeEdit, End, 6, true, fvSidePanel);
    EXPECT_EQ(window.DoGetCurFormType(), cwLane); // the end of a street has no volumes
}

TEST_F(MainWindow, BendsJoinSelectedIntersections) {
    window.DoSelectInts(Box(1000, 60, -10, -60), false);
    EXPECT_EQ(Selected(), (std::vector<int>{West, East, FirstBend, SecondBend}));

    window.DoSelectInts(Box(-10, -10, 10, 10), false); // one intersection is simply the current one
    EXPECT_EQ(window.DoGetCurrentI(), West);
    window.DoToggleInt(Stop);
    EXPECT_EQ(Selected(), (std::vector<int>{West, Stop, FirstBend, SecondBend}));
    window.DoOpenPropertyForm(cwNodeEdit, 0, 0, true, fvSidePanel);
    EXPECT_EQ(window.DoGetCurFormType(), cwNodeEdit); // for both

    window.DoSelectInts(Box(5000, 5000, 6000, 6000), false);
    EXPECT_EQ(window.DoGetCurFormType(), cwMap);

    window.DoOpenPropertyForm(cwMap, Stop, 0, true, fvSidePanel);
    window.DoSelectInts(Box(-10, -10, 10, 10), true);
    EXPECT_EQ(Selected(), (std::vector<int>{West, Stop, FirstBend, SecondBend}));
}

TEST_F(MainWindow, ASheetOfOneIntersectionEndsTheSelectionOfSeveral) {
    for (const eChildWindow sheet : {cwVolume, cwHCM2010AutoForm, cwDXHCM6thAuto}) {
        window.DoOpenPropertyForm(sheet, East, 0, true, fvFullScreen);
        window.DoSelectInts(Box(1000, 60, -10, -60), false);
        EXPECT_FALSE(Selected().empty());
        window.DoOpenPropertyForm(window.DoGetCurFormType(), East, 4, true, fvSidePanel);
        EXPECT_EQ(window.DoGetCurFormType(), sheet);
        EXPECT_TRUE(Selected().empty()) << sheet;
    }
}

TEST_F(MainWindow, ButtonsFollowTheSelection) {
    struct Case {
        int node, approach;
        const char* enabled; // "v" volume, "l" lane, "t" timing, "p" phasing, "d" detection, "s"
                             // time-space, "x" delete
        const char* timing;  // the button that is there
    };
    const std::pair<char, const char*> buttons[] = {
        {'v', "dxbVolume"},   {'l', "dxbLane"},      {'t', "dxbTiming"},          {'p', "dxbPhase"},
        {'d', "dxbDetector"}, {'s', "dxbTimeSpace"}, {'x', "dxbDeleteNodeOrLink"}};
    for (const Case& c :
         {Case{0, 0, "", "dxbTiming"}, Case{West, 0, "vltpdsx", "dxbTiming"},
          Case{West, 4, "vltpdsx", "dxbTiming"}, Case{Stop, 0, "vlsx", "dxbSigning"},
          Case{FirstBend, 0, "lx", "dxbTiming"}}) {
        window.DoSetCurrentI(c.node);
        window.DoSetCurrentD(c.approach);
        window.UpdateRibbonState();
        for (const auto& [letter, name] : buttons)
            EXPECT_EQ(window.Item(name)->isEnabled(),
                      std::string(c.enabled).find(letter) != std::string::npos)
                << name << " for node " << c.node << ", approach " << c.approach;
        EXPECT_EQ(window.Item("dxbTiming")->isVisible(), std::string(c.timing) == "dxbTiming");
        EXPECT_EQ(window.Item("dxbSigning")->isVisible(), std::string(c.timing) == "dxbSigning");
    }
    window.DoOpenPropertyForm(cwLane, West, 0, true, fvFullScreen);
    EXPECT_TRUE(window.Item("dxbLane")->Down());
    EXPECT_FALSE(window.Item("dxbMapView")->Down());
}

TEST_F(MainWindow, PrintsTheMapAndSheetsThatHaveAReport) {
    const RibbonItem& print = *window.Item("dxbPrintWindow");
    EXPECT_TRUE(print.isEnabled());
    window.DoOpenPropertyForm(cwLane, West, 0, true, fvFullScreen);
    EXPECT_TRUE(print.isEnabled());
    window.DoOpenPropertyForm(cwNodeEdit, West, 0, true, fvSidePanel);
    EXPECT_FALSE(print.isEnabled());
    window.DoOpenPropertyForm(cwLane, West, 0, true, fvFullScreen);
    window.DoSetCurrentCell({4, 4, 1});
    window.DoShowPropForm(cwLane); // over to the side panel
    EXPECT_TRUE(print.isEnabled());
    window.DoOpenPropertyForm(cwNodeEdit, West, 0, true, fvSidePanel);
    EXPECT_FALSE(print.isEnabled());
}

TEST_F(MainWindow, DeletesWhatIsSelected) {
    const ScriptedPrompts prompts{{mrYes}, {mrYes}};
    window.DoOpenPropertyForm(cwMap, FirstBend, 0, true, fvSidePanel);
    window.Item("dxbDeleteNodeOrLink")->trigger();
    EXPECT_FALSE(net.NetNode(FirstBend));

    window.DoOpenPropertyForm(cwMap, West, 4, true, fvSidePanel);
    window.Item("dxbDeleteNodeOrLink")->trigger();
    EXPECT_EQ(net.NetNode(West)->GetAdjacentNodeId(4), 0);
}

TEST_F(MainWindow, DropsASelectionThatNoLongerStands) {
    window.DoOpenPropertyForm(cwMap, West, 4, true, fvSidePanel);
    window.DoShowPropForm(cwLane);
    window.DoUpdateUI();
    EXPECT_EQ(window.DoGetCurrentI(), West);
    net.NetNode(West)->SetApprch(4, nullptr);
    window.DoUpdateUI();
    EXPECT_EQ(window.DoGetCurrentI(), 0);

    window.DoOpenPropertyForm(cwLane, East, 0, true, fvFullScreen);
    net.mNetworkChangedFlags += NET_CHANGED_NEW_OR_OLD;
    window.DoUpdateUI();
    EXPECT_EQ(window.DoGetCurrentI(), 0);
}

TEST_F(MainWindow, GoesToAnIntersectionByItsNumber) {
    TIntSel dialog(&window, net);
    dialog.Prepare(East, "", "");
    dialog.kindBox->setCurrentIndex(1);
    EXPECT_EQ(dialog.list->count(), 4); // "(none)", two signals, a stop sign
    EXPECT_EQ(dialog.list->currentItem()->data(Qt::UserRole), East);
    Q_EMIT dialog.search->textEdited("3");
    dialog.Apply(window);
    EXPECT_EQ(window.DoGetCurrentI(), Stop);
    const QPoint middle = MapPanel().rect().center();
    EXPECT_NEAR(MapPanel().DPToLogPt({middle.x(), middle.y()}).x, 1900, MapPanel().GetScle());
}

TEST_F(MainWindow, AClickOnTheIntersectionsNameOpensTheListOnce) {
    window.show();
    int opened = 0;
    QTimer closing;
    closing.callOnTimeout([&opened] {
        if (QWidget* dialog = QApplication::activeModalWidget()) ++opened, dialog->close();
    });
    closing.start(0);
    auto* name = window.findChild<QWidget*>("pnlNodeIntersection");
    for (QLabel* label : name->findChildren<QLabel*>()) QTest::mouseClick(label, Qt::LeftButton);
    EXPECT_EQ(opened, 2);
}

TEST_F(MainWindow, ResultsOnTheMapGoTogether) {
    const auto click = [this](const char* item) { window.Item(item)->trigger(); };
    click("dxbNodeNumbers");
    EXPECT_EQ(net.mMapNodeInfoType, giNodeNumber);
    EXPECT_EQ(window.Item("dxbNode")->PictureName(), "node-numbers");

    click("dxbSOG"); // starts of green come with the cycle lengths
    EXPECT_EQ(net.mMapDiagramType, ttGreen);
    EXPECT_EQ(net.mMapNodeInfoType, giCycles);
    click("dxbDelayLG");
    EXPECT_EQ(net.mMapNodeInfoType, giAverageDelay);
    click("dxbVolDiagBtn");
    EXPECT_EQ(net.mMapNodeInfoType, giNone);
    click("dxbVolBalance");
    click("dxbVolDiagBtn"); // off
    EXPECT_EQ(net.mMapDiagramType, ttNone);

    window.SetGridInfoBtns();
    click("dxbZones");
    EXPECT_EQ(window.Item("dxbNode")->LastItem(), window.Item("dxbZones"));
    click("dxbNode"); // the button takes away what it shows
    EXPECT_EQ(net.mMapNodeInfoType, giNone);
    EXPECT_EQ(window.Item("dxbNode")->LastItem(), nullptr);

    net.mMapNodeInfoType = giScore; // nothing stands for it
    window.SetGridInfoBtns();
    for (const char* item : {"dxbNodeNumbers", "dxbZones", "dxbScoreBtn", "dxbNode"})
        EXPECT_FALSE(window.Item(item)->Down()) << item;
}

TEST_F(MainWindow, AnalysesOpenTheSheetThatFitsTheControl) {
    TCNode& crossing = *net.NetNode(Stop);
    const auto kinds = [&crossing] {
        std::vector<eChildWindow> answer;
        for (const HCMRequest request :
             {HCMRequest::HCM2010, HCMRequest::HCM6th, HCMRequest::HCM6thLegacy})
            answer.push_back(HCMSheetFor(crossing, request).kind);
        return answer;
    };
    const auto sign = [&crossing](SIM_UnsigAproachType type) {
        for (const auto& approach : crossing.mApproachs)
            if (approach) approach->mApproachUnsigType = type;
    };
    using Kinds = std::vector<eChildWindow>;
    sign(UNSIGNAL_STOP);
    EXPECT_EQ(kinds(), (Kinds{cwHCM2010AWSCForm, cwHCM6thAWSCForm, cwHCM6thAWSCForm}));
    sign(UNSIGNAL_FREE);
    EXPECT_EQ(kinds(), (Kinds{cwHCM2010TWSCForm, cwHCM6thTWSCForm, cwHCM6thTWSCForm}));
    EXPECT_EQ(HCMSheetFor(*net.NetNode(FirstBend), HCMRequest::HCM6th).kind, cwNone);
}

// But for a signal's sheet, which is the place to mend it.
TEST_F(MainWindow, AnalysesThatRefuseANodeSayWhyAndOpenNothing) {
    ASSERT_EQ(net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    constexpr int kSignal = 1, kRoundabout = 9, kNorthbound = 2;
    const LogLines log;
    const auto opened = [this](int node, HCMRequest request) {
        window.DoOpenPropertyForm(cwMap, node, 0, false, fvUseCurrent);
        window.ShowHCMSheet(request);
        return window.DoGetCurFormType();
    };
    EXPECT_EQ(opened(kSignal, HCMRequest::HCM2010), cwHCM2010AutoForm);
    EXPECT_EQ(opened(kSignal, HCMRequest::HCM6thLegacy), cwHCM6thAutoForm);
    EXPECT_EQ(opened(kRoundabout, HCMRequest::HCM6th), cwHCM6thRoundaboutPropertyForm);
    EXPECT_TRUE(log.lines.empty());

    window.DoOpenPropertyForm(cwMap, kSignal, 0, false, fvUseCurrent); // an open sheet tells it too
    net.NetNode(kRoundabout)->GetLG(kNorthbound, LN_THRU)->SetData(3, IT_LANE_GROUP_LANES);
    net.NetNode(kSignal)->GetApproach(kNorthbound)->SetData(70, itSpeed);
    EXPECT_EQ(opened(kRoundabout, HCMRequest::HCM6th), cwMap);
    EXPECT_EQ(opened(kSignal, HCMRequest::HCM2010), cwHCM2010AutoForm);
    ASSERT_EQ(log.lines.size(), 1u);
    EXPECT_EQ(log.lines[0], "HCM 6th: HCM 6th Edition Roundabout analysis is limited to a maximum "
                            "of 2 lanes per approach.");
}

TEST_F(MainWindow, ATemplateReplacesPhasesOnlyAfterAQuestion) {
    NetworkBuilder build(net);
    build.External(31, 0, 800);
    build.External(32, 0, -800);
    build.Street("Cross St", 30, {31, West, 32});
    build.Connect();
    for (const char* leg : {"EB", "WB", "NB", "SB"})
        build.Leg(West, leg, {0, 20, true}, {1, 300}, {0, 20, true});
    build.Timing(West, PRETIMED_CONTROLLER_TYPE, 0, {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
    window.DoSetCurrentI(West);
    window.UpdateRibbonState();
    const auto orientation = [this] {
        return int{net.NetNode(West)->Plan()->mTimePlanMainStreetOrientation};
    };
    const int before = orientation();
    for (const auto& [answer, after] : {std::pair{mrCancel, before}, {mrOk, 1 - before}}) {
        const ScriptedPrompts prompts{{answer}};
        window.Item(before ? "miNorthSouth" : "miEastWest")->trigger();
        EXPECT_EQ(orientation(), after);
        EXPECT_TRUE(prompts.answers.empty());
    }
}

TEST_F(MainWindow, EnterReachesTheFocusedControl) {
    QLineEdit edit(window.ChildFormPanel);
    edit.show();
    window.activateWindow();
    edit.setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    bool entered = false;
    QObject::connect(&edit, &QLineEdit::returnPressed, [&entered] { entered = true; });
    window.DoOpenPropertyForm(cwNodeEdit, West, 0, true, fvSidePanel);
    edit.setFocus();
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, "\r");
    QApplication::sendEvent(&edit, &enter);
    EXPECT_TRUE(entered);
}

TEST_F(MainWindow, EachChoiceOfResultsIsAStepToUndo) {
    window.Item("dxbShowVC")->trigger();
    window.Item("dxbZones")->trigger();
    window.Item("dxbUndo")->trigger();
    EXPECT_EQ(net.mMapDiagramType, ttVC);
    EXPECT_EQ(net.mMapNodeInfoType, giNone);
    window.Item("dxbRedo")->trigger();
    EXPECT_EQ(net.mMapNodeInfoType, giZones);
}

TEST_F(MainWindow, UndoTakesBackWhatIsBeingTyped) {
    NetworkBuilder build(net);
    build.External(31, 0, 800);
    build.Street("Cross St", 30, {31, West});
    build.Connect();
    const auto volume = [&] {
        return net.GetApprch(West, 4)->GetLaneGroup(LN_THRU)->mLaneGroupVolume;
    };
    net.GetApprch(West, 4)->GetLaneGroup(LN_THRU)->SetData(500, itVolume);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    window.DoOpenPropertyForm(cwVolume, West, 4, true, fvFullScreen);
    TPropSheet& sheet = dynamic_cast<TVolumeWnd&>(*window.ChildForm(cwVolume)).GetPropSheet();
    int col = 1;
    while (sheet.GetColDirection(col) != LN_THRU) ++col;
    sheet.FocusCellAt(col, 2, true);
    QTest::keyClicks(QApplication::focusWidget(), "700");
    window.Item("dxbUndo")->trigger();
    EXPECT_EQ(volume(), 500);
    EXPECT_EQ(sheet.GetCells(col, 2), "500");
    window.Item("dxbRedo")->trigger();
    EXPECT_EQ(volume(), 700);
}

// Ctrl+A there is the text's, not "Save As": what is typed next would be the file's name.
TEST_F(MainWindow, ACellTakesTheKeysOfItsTextBeforeTheCommands) {
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const ScriptedPrompts noQuestion({});
    window.DoOpenPropertyForm(cwNodeEdit, West, 0, true, fvSidePanel);
    TPropSheet& sheet = dynamic_cast<TPropForm&>(*window.ChildForm(cwNodeEdit)).GetPropSheet();
    for (const char* label : {"Zone:", "Control Type"}) {
        int row = 1;
        while (sheet.RowInfo(row).RowLabel != label) ++row;
        sheet.FocusCellAt(1, row, true);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_A, Qt::ControlModifier);
    }
}

TEST_F(MainWindow, KeysOpenWindowsBeforeAnybodyElseSeesThem) {
    uint16_t key = Key::F4;
    window.FormKeyDown(key, Qt::NoModifier);
    EXPECT_EQ(key, Key::None);
    EXPECT_EQ(window.DoGetCurFormType(), cwMap); // no node, no volumes
    window.DoOpenPropertyForm(cwMap, West, 0, true, fvSidePanel);
    for (const auto& [pressed, kind] :
         {std::pair{Key::F4, cwVolume}, {Key::F5, cwTiming}, {Key::F2, cwMap}}) {
        key = pressed;
        window.FormKeyDown(key, Qt::NoModifier);
        EXPECT_EQ(window.DoGetCurFormType(), kind);
    }
}

TEST_F(MainWindow, KeysOfCommandsWorkOnTheMapAndAreTextInASheet) {
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const auto press = [](int key, const char* text, Shift shift = {}) {
        QKeyEvent event(QEvent::KeyPress, key, shift, text);
        QApplication::sendEvent(QApplication::focusWidget(), &event);
    };
    const struct {
        int key;
        const char* text;
        Shift shift;
        int nodes, approaches;                         // what the map then writes there
    } cases[] = {{Qt::Key_V, "v", {}, giNone, ttNone}, // a new network shows them
                 {Qt::Key_NumberSign, "#", Qt::ShiftModifier, giNodeNumber, ttNone},
                 {Qt::Key_D, "D", Qt::ShiftModifier, giAverageDelay, ttNone},
                 {Qt::Key_D, "d", {}, giAverageDelay, ttDelay},
                 {Qt::Key_V, "v", {}, giNone, ttVolumes},
                 {Qt::Key_V, "V", Qt::ShiftModifier, giNone, ttNone},
                 {Qt::Key_Question, "?", Qt::ShiftModifier, giNone, ttNone}};
    for (const auto& c : cases) {
        press(c.key, c.text, c.shift);
        EXPECT_EQ(net.mMapNodeInfoType, c.nodes) << c.text;
        EXPECT_EQ(net.mMapDiagramType, c.approaches) << c.text;
    }
    for (int times = 0; times < 2; ++times) { // a tool begins anew
        press(Qt::Key_A, "a");
        EXPECT_EQ(MapPanel().LineStat(), lsAddLink);
    }
    press(Qt::Key_F8 + 3, ""); // no signal, no detectors
    EXPECT_EQ(window.DoGetCurFormType(), cwMap);

    window.DoOpenPropertyForm(cwLane, West, 0, true, fvFullScreen);
    press(Qt::Key_M, "m");
    press(Qt::Key_Z, "z");
    EXPECT_EQ(MapPanel().LineStat(), lsAddLink);
    EXPECT_EQ(net.mMapNodeInfoType, giNone);
}

} // namespace

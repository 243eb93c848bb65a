#include "MapLabels.h"
#include "NetworkGenerator.h"
#include "NodeSheet.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonNodeSUnit.h"
#include "PonTimingFrm.h"
#include "RecordingPaintDevice.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <QApplication>
#include <QTest>

namespace {

constexpr int kSignal = 4, kNeighbour = 5, kOther = 8;

// The program as it runs, with its map and sheets, on four signals.
class SignalTiming : public testing::Test {
protected:
    SignalTiming() {
        window.Start();
        NetTrans trans(net, false);
        MakeGridNetwork(net, 2, 2);
        net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
        trans.end();
        net.ChangeNodeControlType(kSignal, PRETIMED_CONTROLLER_TYPE);
        net.undoMang.Clear();
        window.activateWindow();
        QApplication::processEvents();
    }
    static void Press(Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); }
    static void GoTo(TPropSheet& sheet, const std::string& label) {
        for (int page = 0; page < 3; ++page) Press(Qt::Key_PageUp);
        for (int step = 0; step < sheet.RowCount() && sheet.RowInfo(sheet.Row()).RowLabel != label;
             ++step)
            Press(sheet.RowInfo(sheet.Row()).RowType == riMemo ? Qt::Key_Tab : Qt::Key_Down);
    }
    static void Enter(TPropSheet& sheet, const std::string& label, const char* text) {
        GoTo(sheet, label);
        QTest::keyClicks(QApplication::focusWidget(), text);
        Press(Qt::Key_Return);
    }

    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_F(SignalTiming, WithTheKeyboardAlone) {
    window.DoOpenPropertyForm(cwMap, kSignal, 0, true, fvSidePanel);
    QTest::keyClick(QApplication::focusWidget() ? QApplication::focusWidget() : &window,
                    Qt::Key_F5);
    auto& timing = dynamic_cast<TTimingWnd&>(*window.GetCurrentChildForm());
    TPropSheet &sheet = timing.GetPropSheet(), &node = timing.GetNodeSheet().GetPropSheet();
    Press(Qt::Key_Left); // from the through movement
    Enter(sheet, "Turn Type", "Pr");
    EXPECT_TRUE(net.NetNode(kSignal)->GetLG(4, LN_LEFT_TURN)->PhaseBlockIsEmpty(SIM_PERMITTED));
    Press(Qt::Key_F9);
    Enter(node, "Control Type", "Actd-C");
    Enter(node, "Cycle Length (s):", "110");
    Enter(node, "Offset (s) :", "37");
    const TSTimePlan& plan = *AsSignal(net.NetNode(kSignal))->SPlan();
    EXPECT_EQ(plan.mTimePlanControlType, ACT_COORDINATED_CONTROLLER_TYPE);
    EXPECT_EQ(plan.mTimePlanCycle, 1100);
    EXPECT_EQ(plan.GetTimePlanOffset(), 370);
    Press(Qt::Key_F9);
    Enter(sheet, "Total Split (s)", "70");
    EXPECT_GT(plan.mTimePlanCycle, 1100);
    Press(Qt::Key_F9);
    GoTo(node, "Optimize Splits:");
    Press(Qt::Key_Space);
    int steps = 0;
    for (; net.undoMang.CanUndo(); ++steps) window.Item("dxbUndo")->trigger();
    EXPECT_EQ(steps, 6);
    EXPECT_EQ(window.DoGetCurFormType(), cwTiming);
}

TEST_F(SignalTiming, NodeSettingsStandBesideTheMapForOneNodeOrSeveral) {
    window.DoOpenPropertyForm(cwNodeEdit, kSignal, 0, true, fvSidePanel);
    auto& form = dynamic_cast<NodeSheet&>(*window.GetCurrentChildForm());
    EXPECT_LT(form.width(), window.ChildFormPanel->width() / 2);
    Enter(form.GetPropSheet(), "Node #", "77");
    EXPECT_EQ(window.DoGetCurrentI(), 77);
    EXPECT_TRUE(form.isVisible());
    window.DoToggleInt(kNeighbour);
    Enter(form.GetPropSheet(), "Control Type", "U");
    EXPECT_TRUE(net.NetNode(77)->IsUnsig() && net.NetNode(kNeighbour)->IsUnsig() &&
                net.NetNode(kOther)->IsSignal());
    EXPECT_TRUE(form.isVisible() && form.IsMulti());
    window.Item("dxbUndo")->trigger();
    EXPECT_TRUE(net.NetNode(77)->IsSignal() && net.NetNode(kNeighbour)->IsSignal());
}

TEST_F(SignalTiming, ASheetStaysAtItsIntersectionWhenNumbersAreExchangedBack) {
    {
        const NodeEdit edit(*net.NetNode(kSignal), dirLane);
        net.ChangeNetNodeId(kNeighbour, kSignal);
    }
    window.DoOpenPropertyForm(cwVolume, kNeighbour, 0, true, fvFullScreen);
    const eChildWindow sheet = window.DoGetCurFormType();
    window.Item("dxbUndo")->trigger();
    EXPECT_EQ(window.DoGetCurrentI(), kSignal);
    EXPECT_EQ(window.DoGetCurFormType(), sheet);
    window.Item("dxbRedo")->trigger();
    EXPECT_EQ(window.DoGetCurrentI(), kNeighbour);
}

TEST_F(SignalTiming, TheMapShowsATypedZoneAtOnce) {
    const auto isShown = [this](const char* text) {
        RecordingPaintDevice device;
        net.mDiagramScene->PaintScene({-20000, 20000, 20000, -20000, 1, 1, &device, 0}, device,
                                      RasterOp::Copy, NoColour);
        return std::ranges::any_of(device.figures,
                                   [&](const auto& figure) { return figure.text == text; });
    };
    window.GridInfoBtn(giZones);
    window.DoOpenPropertyForm(cwNodeEdit, kSignal, 0, true, fvSidePanel);
    ASSERT_FALSE(isShown("Quay"));
    Enter(dynamic_cast<NodeSheet&>(*window.GetCurrentChildForm()).GetPropSheet(), "Zone:", "Quay");
    EXPECT_TRUE(isShown("Quay"));
}

TEST_F(SignalTiming, DelaysOnTheMapFollowEveryEditAndItsUndo) {
    window.GridInfoBtn(giAverageDelay);
    const auto expectCurrent = [&] {
        for (const int id : {kSignal, kNeighbour, kOther}) {
            double delay = 0;
            std::string los;
            AsSignal(net.NetNode(id))->GetIntLOS(delay, los);
            EXPECT_EQ(AsSignal(net.NetNode(id))->KeptDelay(), delay) << id;
        }
    };
    const double before = AsSignal(net.NetNode(kNeighbour))->KeptDelay();
    // its platoons reach the neighbour at another time
    net.NetNode(kSignal)->SetNodeData(500, itOffset);
    EXPECT_NE(AsSignal(net.NetNode(kNeighbour))->KeptDelay(), before);
    expectCurrent();
    net.NetNode(kOther)->GetLG(4, LN_THRU)->SetData(900, itVolume);
    expectCurrent();
    net.undoMang.PerformUndo();
    expectCurrent();
}

} // namespace

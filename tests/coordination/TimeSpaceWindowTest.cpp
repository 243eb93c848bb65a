#include "../optimisation/OptimisedNetwork.h"
#include "FakeMainWindow.h"
#include "LogLines.h"
#include "NetworkBuilder.h"
#include "PonScaleFrm.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "RangeEdit.h"
#include "TimeSpacePrintout.h"
#include "TimeSpaceView.h"
#include <gtest/gtest.h>
#include <QLineEdit>
#include <QTest>

namespace {

class TimeSpace : public testing::Test, public OptimisedNetwork {
protected:
    TimeSpace() : OptimisedNetwork("Harbor Boulevard.pon") {
        net.mTimeSpaceHorzScale = 48;
        net.mTimeSpaceVertScale = 1000;
        main.node = 3;
        main.approach = 6;
        main.panel.show();
        window.show();
        window.FormPrepare(main);
    }

    std::vector<int> Nodes() const {
        std::vector<int> ids;
        for (const TTSRowInfo& row : window.Rows().mTSRowInfoArray) ids.push_back(row.mRowNodeId);
        return ids;
    }
    const TTSRowInfo& Row(int node) const {
        return *std::ranges::find(window.Rows().mTSRowInfoArray, node, &TTSRowInfo::mRowNodeId);
    }
    QPoint OnBand(int node, int seconds) const {
        return view.Layout().diagram.topLeft() +
               QPoint(window.Rows().XOf(10 * seconds), Row(node).mRowY + 4 - view.VertScroll());
    }
    void Drag(QPoint from, QPoint to, Qt::KeyboardModifiers keys = {}) {
        QTest::mousePress(&view, Qt::LeftButton, keys, from);
        QTest::mouseMove(&view, (from + to) / 2);
        QTest::mouseRelease(&view, Qt::LeftButton, keys, to);
        window.UpdateUI();
    }
    void Press(uint16_t key) { window.FormKeyDown(key, Qt::NoModifier); }

    FakeMainWindow main{net};
    TTimeSpaceWnd window{main};
    TimeSpaceView& view = window.View();
};

TEST_F(TimeSpace, ShowsTheStreetFromWestToEastOrTheStreetsOfANode) {
    EXPECT_EQ(Nodes(), (std::vector{1, 2, 3, 4, 5, 6, 7, 8, 10, 9}));
    EXPECT_EQ(window.windowTitle(), "Time-Space Diagram - Harbor Boulevard");
    const int ppi = window.Rows().ppi;
    EXPECT_EQ(Row(4).mRowY - Row(3).mRowY, 8 + MulDiv(1031, ppi, 1000));

    const QPoint tick(view.Layout().names.right() - 15, OnBand(4, 0).y());
    QTest::mouseClick(&view, Qt::LeftButton, {}, tick);
    EXPECT_EQ(main.opened.back(), (FakeMainWindow::Opened{cwTimeSpace, 4, 0, fvFullScreen}));
    EXPECT_EQ(Nodes(), (std::vector{12, 4, 3, 4, 5}));
    EXPECT_EQ(window.windowTitle(), "Time-Space Diagram - Center Street & Harbor Boulevard");

    TimeSpaceRows named(net, ppi);
    named.subject.LocalArt = "harbor boulevard";
    named.BuildRows(1000);
    EXPECT_EQ(named.mTSRowInfoArray.size(), 10u);
}

TEST_F(TimeSpace, AnOffsetIsDraggedInWholeSecondsAsOneStepAndDelaysFollow) {
    Press('D');
    const int before = Row(3).mUpDelays[LN_THRU];
    Drag(OnBand(3, 50), OnBand(3, 85) + QPoint(1, 30));
    EXPECT_EQ(Plan(3).GetTimePlanOffset(), 260 + 350);
    EXPECT_GT(Row(3).mUpDelays[LN_THRU], before + 5);
    net.undoMang.PerformUndo();
    EXPECT_EQ(Plan(3).GetTimePlanOffset(), 260);
    EXPECT_FALSE(net.undoMang.CanUndo());

    Plan(3).SetTimePlanData(1, itFixed);
    Drag(OnBand(3, 50), OnBand(3, 85));
    EXPECT_EQ(Plan(3).GetTimePlanOffset(), 260);
    EXPECT_EQ(main.status, "Timings locked, value can't be changed");
}

TEST_F(TimeSpace, SplitsAreDraggedAtMaximumGreensAndSwappedWithCtrl) {
    const int end = Plan(3).GetPhaseObject(2)->GetExtendedSplitFinishTime() / 10;
    Press('M');
    const int split = Plan(3).GetPhaseObject(2)->maxSplit;
    for (const int beside : {-1, 0, 1}) {
        const QPoint at = OnBand(3, 100 + end + beside);
        Drag(at, at);
        EXPECT_EQ(Plan(3).GetPhaseObject(2)->maxSplit, split);
    }
    Drag(OnBand(3, 100 + end + 1), OnBand(3, 100 + end - 3));
    EXPECT_EQ(Plan(3).GetPhaseObject(2)->maxSplit, 440);
    EXPECT_EQ(Plan(3).mTimePlanCycle, 1000);

    const QPoint inLeftTurn = OnBand(3, Plan(3).GetPhaseObject(1)->mPhaseOffset / 10 + 7);
    Drag(inLeftTurn, inLeftTurn, Qt::ControlModifier);
    EXPECT_TRUE(Plan(3).GetLagging(1));

    // Dragged beyond its start, the end of a split stops at the least one.
    const TSPhase& leftTurn = *Plan(3).GetPhaseObject(5);
    EXPECT_EQ(leftTurn.maxSplit, 140);
    const int turnsEnd = 100 + leftTurn.GetExtendedSplitFinishTime() / 10;
    Drag(OnBand(3, turnsEnd), OnBand(3, turnsEnd - 30));
    EXPECT_EQ(leftTurn.maxSplit, 60);
    Press('F');
    EXPECT_EQ(net.TSPercent, ts50);
}

TEST_F(TimeSpace, PaintsTheGreensWhereThePlanHasThem) {
    Press('M');
    const QImage picture = view.grab().toImage();
    // From its offset of 26 s the main street has 48 s; then the cross street has its 38 s.
    EXPECT_EQ(picture.pixelColor(OnBand(3, 28)), Qt::green);
    EXPECT_EQ(picture.pixelColor(OnBand(3, 172)), Qt::yellow);
    EXPECT_EQ(picture.pixelColor(OnBand(3, 76)), Qt::red);
    EXPECT_EQ(picture.pixelColor(OnBand(2, 76)), QColor(0, 128, 128));
}

// Its phase serves turns only.
TEST_F(TimeSpace, AStreetThatEndsAtTheSignalShowsItsGreen) {
    net.DeleteLink(6, 8);
    main.node = 6;
    main.approach = 0;
    window.FormPrepare(main);
    Press('M');
    ASSERT_EQ(window.Rows().mTSRowInfoArray.front().mRowNodeId, 6);
    const QImage picture = view.grab().toImage();
    const TSPhase& phase = *Plan(6).GetPhaseObject(8);
    EXPECT_NE(picture.pixelColor(OnBand(6, phase.mPhaseOffset / 10 + 5)), Qt::red);
}

TEST_F(TimeSpace, IsPaintedWithAnyOptionsAndTimingsAndLeftWhenItsNodeGoes) {
    const LogLines log;
    net.ChangeNodeControlType(4, ACTUATED_CONTROLLER_TYPE);
    Plan(6).SetTimePlanData(500, itCycle);
    Plan(8).SetTimePlanData(1305, itCycle);
    for (const int scale : {0, 30000}) {
        net.mTimeSpaceHorzScale = net.mTimeSpaceVertScale = static_cast<int16_t>(scale);
        for (const char key : {'F', 'B', 'M'}) {
            window.SetShowOptions(sTSSetOpts::FromBits(0xFFFF).Without(legendOff));
            Press(key);
            view.grab();
        }
    }
    net.DeleteNode(3, false);
    view.grab();
    window.UpdateUI();
    EXPECT_EQ(main.opened.back().kind, cwMap);
    EXPECT_TRUE(log.lines.empty()) << log.lines.front();
}

TEST_F(TimeSpace, IsPrintedOverAsManyPagesAsItsScaleNeedsOrItIsFittedOn) {
    TTSScaleFrm options(&window);
    options.Fill(net);
    options.VertText->setText("20");
    options.HorzText->setText("500");
    options.Store(net);
    window.UpdateUI();
    EXPECT_EQ(net.mTimeSpaceHorzScale, 192);
    TPrintInfo settings;
    // 9,500 ft at 200 an inch
    EXPECT_GE(TimeSpacePrintout(window.Rows(), settings, window).Pages(), 5);
    settings.mTimeSpaceMapScale = msFitVert;
    for (const int pages : {1, 3}) {
        settings.mPagesFitOn = pages;
        EXPECT_EQ(TimeSpacePrintout(window.Rows(), settings, window).Pages(), pages);
    }
    EXPECT_EQ(net.mTimeSpaceVertScale, 200);
}

TEST(TimeSpaceRing, IsShownAsOneRound) {
    TCalcNetwork net;
    NetworkBuilder town(net);
    const std::pair<int, int> corners[] = {{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}};
    for (int i = 0; i < 4; ++i) {
        const auto [x, y] = corners[i];
        town.Signal(i + 1, x, y);
        town.External(i + 11, x == 0 ? -500 : 1500, y);
        town.Street("Side Street", 30, {i + 11, i + 1});
    }
    town.Street("Ring Road", 30, {1, 2, 3, 4, 1});
    town.Connect();
    TimeSpaceRows rows(net, 96);
    rows.subject.LocalArt = "Ring Road";
    rows.BuildRows(1000);
    std::multiset<int> nodes;
    for (const TTSRowInfo& row : rows.mTSRowInfoArray) nodes.insert(row.mRowNodeId);
    EXPECT_EQ(std::set(nodes.begin(), nodes.end()), (std::set{1, 2, 3, 4}));
    EXPECT_LE(nodes.size(), 8u); // one more where the street turns
}

// Names, bands and short links keep their height whatever the scale is.
TEST(TimeSpacePages, ALongArterialFitsOnOnePageToo) {
    OptimisedNetwork town(1, 30);
    QWidget screen;
    TimeSpaceRows rows(town.net, 96);
    rows.subject = {.LocalI = SignalsOf(town.net)[0]->mNodeId, .LocalD = 4};
    rows.BuildRows(500);
    TPrintInfo settings;
    settings.mTimeSpaceMapScale = msFitVert;
    settings.mPagesFitOn = 1;
    EXPECT_EQ(TimeSpacePrintout(rows, settings, screen).Pages(), 1);
}

TEST(TimeSpaceBlocking, IsShownBeforeTheStopLinesOfShortFullLinks) {
    OptimisedNetwork town(1, 3);
    const std::vector<TSSignal*> all = SignalsOf(town.net);
    for (TSSignal* signal : all) SLaneGroup(*signal, 4, LN_THRU)->SetData(1150, itVolume);
    all[1]->GetApproach(4)->SetData(200, itDistance);
    all[1]->SetNodeData(500, itOffset);
    town.net.TSShowOptions = sTSSetOpts{ShowBlock, legendOff}.ToBits();
    TimeSpaceRows rows(town.net, 96);
    rows.subject = {.LocalI = all[0]->mNodeId, .LocalD = 4};
    rows.BuildRows(500);
    QImage picture(600, 500, QImage::Format_RGB32);
    QPainter canvas(&picture);
    TimeSpacePainter(canvas, rows, picture.size(), 0, TimeSpacePainter::Medium::Screen).Draw();
    const auto isShown = [&](size_t row, const QColor& colour) {
        for (int x = TimeSpaceLayout::kNameWidth; x < picture.width(); ++x)
            if (picture.pixelColor(x, TimeSpaceLayout::kHeaderHeight +
                                          rows.mTSRowInfoArray[row].mRowY - 4) == colour)
                return true;
        return false;
    };
    EXPECT_TRUE(isShown(0, kSpillback.through));  // the queue from the next signal reaches back
    EXPECT_TRUE(isShown(1, kStarvation.through)); // its green finds the link empty
}

} // namespace

#include "Dialogs.h"
#include "DrawnNetwork.h"
#include "MapLabels.h"
#include "MapMainWindow.h"
#include "NetworkBuilder.h"
#include "NetworkGenerator.h"
#include "PonLinkUnit.h"
#include "PonMapSettingsFrm.h"
#include "PonNodestUnit.h"
#include "PonTransFrm.h"
#include "PonViewportFrm.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gtest/gtest.h>
#include <QPushButton>
#include <QTest>

namespace {

// An empty network in feet at one foot a pixel, the origin in the middle of the window.
class MapWindow : public testing::Test {
protected:
    MapWindow() { panel.SetPos({-400, 300, 0}, 4); }

    void Key(uint16_t key, Shift shift = {}) { map.FormKeyDown(key, shift); }
    void Begin(void (TMapWnd::*tool)()) {
        map.EndTool();
        (map.*tool)();
    }
    static QPoint Pixel(int x, int y) { return {x + 400, 300 - y}; }
    void Click(int x, int y, Qt::MouseButton button = Qt::LeftButton, Shift shift = {}) {
        QTest::mouseClick(&panel, button, shift, Pixel(x, y));
    }
    void Drag(int x1, int y1, int x2, int y2, Shift shift = {}) {
        QTest::mousePress(&panel, Qt::LeftButton, shift, Pixel(x1, y1));
        Move(x2, y2, Qt::LeftButton);
        QTest::mouseRelease(&panel, Qt::LeftButton, shift, Pixel(x2, y2));
    }
    void Move(int x, int y, Qt::MouseButton held) {
        QMouseEvent move(QEvent::MouseMove, Pixel(x, y), panel.mapToGlobal(Pixel(x, y)),
                         Qt::NoButton, held, {});
        QApplication::sendEvent(&panel, &move);
    }
    void DrawCrossing() {
        Begin(&TMapWnd::AddLinkClick);
        Click(-200, 0);
        Click(200, 0);
        Begin(&TMapWnd::AddLinkClick);
        Click(0, -200);
        Click(0, 200);
    }
    int Count(bool links) const {
        int nodes = 0, ends = 0;
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (const TCNode* node = net.NetNode(id)) {
                ++nodes;
                ends += node->NumberOfNotNilApproaches();
            }
        return links ? ends / 2 : nodes;
    }
    QImage Picture() const { return panel.mMapPanelImage.copy(); }
    int Crossing() const { return net.NodeInPoint({0, 0, 0}); }

    MapMainWindow main;
    TMapWnd& map = *main.map;
    TMapPanel6& panel = *map.MapPanel1;
    TSNetwork& net = main.net;
};

TEST_F(MapWindow, TwoDrawnStreetsMeetAtASignal) {
    const QImage empty = Picture();
    DrawCrossing();
    EXPECT_EQ(Count(false), 5);
    EXPECT_EQ(Count(true), 4);
    EXPECT_TRUE(net.NetNode(Crossing())->IsSignal());
    const QImage drawn = Picture();
    EXPECT_NE(drawn, empty);

    while (net.undoMang.CanUndo()) net.undoMang.PerformUndo();
    EXPECT_EQ(Count(false), 0);
    EXPECT_EQ(Picture(), empty);
    while (net.undoMang.CanRedo()) net.undoMang.PerformRedo();
    EXPECT_EQ(Count(true), 4);
    EXPECT_EQ(Picture(), drawn);
}

TEST_F(MapWindow, AClickInvertsTheNodeAndOneBesideItRestoresThePicture) {
    DrawCrossing();
    const QImage before = Picture();
    Click(150, 120);
    EXPECT_EQ(Picture(), before);

    Click(0, 0);
    EXPECT_EQ(map.SelectedNodeID(), Crossing());
    const QImage selected = Picture();
    const auto inverted = [&](int x, int y) {
        return selected.pixel(Pixel(x, y)) == (~before.pixel(Pixel(x, y)) | 0xFF000000u);
    };
    EXPECT_TRUE(inverted(0, 0) && inverted(38, 0) && inverted(-38, 0) && inverted(0, 38) &&
                inverted(0, -38));
    for (const QPoint& outside : {QPoint(42, 0), QPoint(-42, 0), QPoint(0, 42), QPoint(30, 30)})
        EXPECT_EQ(selected.pixel(Pixel(outside.x(), outside.y())),
                  before.pixel(Pixel(outside.x(), outside.y())));

    Click(150, 120);
    EXPECT_EQ(map.SelectedNodeID(), 0);
    EXPECT_EQ(Picture(), before);
}

TEST_F(MapWindow, AnEditIsOneStepAndOneRefresh) {
    DrawCrossing();
    main.refreshes = 0;
    Begin(&TMapWnd::AddLinkClick);
    Click(100, -150);
    Click(100, 150);
    EXPECT_EQ(main.refreshes, 1);
    EXPECT_EQ(Count(true), 7);
    net.undoMang.PerformUndo();
    EXPECT_EQ(Count(true), 4);
}

TEST_F(MapWindow, ANewStreetBeginsAtTheNodeOrARoundPlaceOfAStreetAndKeepsToTheAxesWithShift) {
    DrawCrossing();
    Begin(&TMapWnd::AddLinkClick);
    Click(104, 7);
    Click(133, 150, Qt::LeftButton, Qt::ShiftModifier);
    EXPECT_NE(net.NodeInPoint({100, 10, 0}), 0);
    EXPECT_NE(net.NodeInPoint({104, 150, 0}), 0) << "straight up from the click";
    Begin(&TMapWnd::AddLinkClick);
    Click(-300, -300);
    Click(-250, -270);
    EXPECT_EQ(Count(false), 7) << "shorter than one and a half radii";
}

TEST_F(MapWindow, MovesNodesWithTheEndsOfTheirStreetsAndDeletesThem) {
    DrawCrossing();
    const int crossing = Crossing();
    Begin(&TMapWnd::MoveNodeClick);
    Click(-300, 250);
    EXPECT_EQ(panel.LineStat(), lsMove1) << "there is no node to move";
    net.NetNode(crossing)->SetNodeData(12, itElevation);
    Click(0, 0);
    Click(50, 60);
    EXPECT_EQ(net.NetNode(crossing)->mCNodePoint.z, 12);
    EXPECT_EQ(net.NodeInPoint({50, 60, 0}), crossing);
    EXPECT_NE(net.NodeInPoint({250, 60, 0}), 0);

    Click(50, 60);
    map.Delete1Click();
    EXPECT_FALSE(net.NetNode(crossing) && net.NetNode(crossing)->NumberOfNotNilApproaches() == 4);
    EXPECT_EQ(map.SelectedNodeID(), 0);
}

TEST_F(MapWindow, ALinkIsBentByItsHandlesInBothDirections) {
    DrawCrossing();
    Click(70, 0);
    EXPECT_EQ(map.Selection(), msLink);
    EXPECT_EQ(main.status, " (length: 200 ft.)");
    const int node = map.SelectedNodeID();
    map.RemoveCurvature1Click();
    const TCApproach* link = net.NetNode(node)->GetApproach(map.SelectedApproachId());
    ASSERT_TRUE(link->mApproachIsCurved);
    const PointInfo handle = link->mBezierPoint1;

    QTest::mouseMove(&panel, Pixel(handle.x, handle.y));
    EXPECT_EQ(panel.LineStat(), lsCurvePoint);
    EXPECT_EQ(main.status, "Click here to change line curvature.");
    Click(handle.x, handle.y);
    EXPECT_EQ(panel.LineStat(), lsSetCurve1);
    Click(60, 90);
    link = net.NetNode(node)->GetApproach(map.SelectedApproachId());
    EXPECT_EQ(std::pair(link->mBezierPoint1.x, link->mBezierPoint1.y), std::pair(60, 90));
    EXPECT_EQ(std::pair(link->ReverseApp()->mBezierPoint2.x, link->ReverseApp()->mBezierPoint2.y),
              std::pair(60, 90));

    Drag(60, 90, 80, 40);
    EXPECT_EQ(panel.LineStat(), lsReady);
    link = net.NetNode(node)->GetApproach(map.SelectedApproachId());
    EXPECT_EQ(std::pair(link->mBezierPoint1.x, link->mBezierPoint1.y), std::pair(80, 40));
}

TEST_F(MapWindow, BandsAndCtrlSelectSeveralNodes) {
    DrawCrossing();
    Drag(-230, -60, 60, 60);
    EXPECT_EQ(map.Selection(), msMulti);
    EXPECT_EQ(main.status, "2 Intersections selected");
    Click(200, 0, Qt::LeftButton, Qt::ControlModifier);
    EXPECT_EQ(main.selected.Len(), 3);
    Click(0, 0);
    EXPECT_EQ(map.Selection(), msMulti) << "a click on one of them keeps them";
    map.sbViewportClick();
    Drag(-100, -100, 100, 100);
    EXPECT_EQ(main.viewports.size(), 1u);
    EXPECT_EQ(main.selected.Len(), 3);
}

TEST_F(MapWindow, AToolUncoversTheMap) {
    main.front = cwTiming;
    main.FChildFormIsFullScreen = true;
    map.AddLinkClick();
    EXPECT_EQ(main.opened.back().kind, cwMap);
    EXPECT_EQ(panel.LineStat(), lsAddLink);
}

// A window that opens in the middle of a drag gets the release.
TEST_F(MapWindow, ABandEndsWhenTheButtonWasReleasedElsewhere) {
    DrawCrossing();
    const QImage before = Picture();
    QTest::mousePress(&panel, Qt::LeftButton, {}, Pixel(-250, 100));
    Move(120, -80, Qt::LeftButton);
    EXPECT_EQ(panel.LineStat(), lsRubberBand);
    Move(150, -90, Qt::NoButton);
    EXPECT_EQ(panel.LineStat(), lsReady);
    EXPECT_EQ(Picture(), before);
}

// Only the strips that come into view are painted; nobody may see where they meet.
TEST_F(MapWindow, ADraggedMapIsPaintedAsOneInPlace) {
    DrawCrossing();
    QTest::mousePress(&panel, Qt::MiddleButton, {}, Pixel(0, 0));
    for (const QPoint& step : {QPoint(37, -20), QPoint(-90, 160), QPoint(-220, 75)})
        Move(step.x(), step.y(), Qt::MiddleButton);
    QTest::mouseRelease(&panel, Qt::MiddleButton, {}, Pixel(-220, 75));
    EXPECT_EQ(panel.GetPoint(), (PointInfo{-400 + 220, 300 - 75, 0}));
    const QImage dragged = Picture();
    map.InvalidateMapScenes(true, true);
    map.PaintMap();
    EXPECT_EQ(dragged, Picture());
}

// An edit draws only the nodes anew that it touches, or whose results it changes; the picture is
// that of the whole map drawn anew.
class MapWithDiagrams : public MapWindow, public testing::WithParamInterface<eTextType> {};
INSTANTIATE_TEST_SUITE_P(Diagrams, MapWithDiagrams, testing::Values(ttVolumes, ttDelay));

TEST_P(MapWithDiagrams, EditsLeaveNoTraceOfTheFormerMap) {
    {
        NetTrans trans(net, false);
        MakeGridNetwork(net, 4, 4);
        net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
        trans.end();
    }
    panel.SetPos({200, 1700, 0}, 10);
    net.mMapDiagramType = GetParam();
    map.InvalidateMapScenes(true, true);
    map.PaintMap();
    const int node = net.NodeInPoint({1000, 1000, 0});
    const int leg = net.NetNode(node)->FindApproachIdFromNode(net.NodeInPoint({500, 1000, 0}));
    ASSERT_GT(leg, 0);
    const auto change = [&](ChangeEnumsSet kind, auto edit) {
        NetTrans trans(net);
        net.NetNode(node)->SaveForUndo();
        edit(*net.GetApprch(node, leg));
        net.NetNode(node)->AddToNodeCurrentChanges(kind);
        trans.end();
    };
    const auto show = [&](eTextType diagram, eGridInfo information) {
        NetTrans trans(net, false);
        net.mMapDiagramType = diagram;
        net.mMapNodeInfoType = information;
        net.AddToNetworkCurChanges(NET_CHANGED_MAP_SETTINGS);
        trans.end();
    };
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"moved",
         [&] {
             net.MoveNetworkNode(node, {1080, 940, 0});
         }},
        {"volume",
         [&] {
             change(dirVol,
                    [](TCApproach& a) { a.GetLaneGroup(LN_THRU)->mLaneGroupVolume = 9876; });
         }},
        {"lanes",
         [&] {
             change(dirLane,
                    [](TCApproach& a) { a.GetLaneGroup(LN_THRU)->mLaneGroupLanesNumber = 4; });
         }},
        {"name", [&] { change(dirLane, [](TCApproach& a) { a.mApproachName = "Quay"; }); }},
        {"undone", [&] { net.undoMang.PerformUndo(); }},
        {"other figures", [&] { show(ttSpeed, giNodeNumber); }},
        {"none", [&] { show(ttNone, giNone); }},
        {"the first figures", [&] { show(GetParam(), giNone); }},
        {"deleted", [&] { net.DeleteNode(node, false); }},
        {"brought back", [&] { net.undoMang.PerformUndo(); }},
    };
    for (const auto& [what, edit] : edits) {
        const QImage before = Picture();
        edit();
        const QImage edited = Picture();
        EXPECT_NE(edited, before) << what;
        map.InvalidateMapScenes(true, true);
        map.PaintMap();
        EXPECT_EQ(edited, Picture()) << what;
    }
}

TEST_F(MapWindow, KeepsItsViewAndUnsavedColoursWhenAnotherFileIsMerged) {
    const TemporaryFolder folder;
    DrawCrossing();
    ASSERT_TRUE(net.SaveFile(folder / "same.pon", TCNetwork::SaveMode::Copy));
    net.Drawn().AsLastDrawn().settings.colours[0][miTraveledWay] = 0x112233;
    map.InvalidateMapScenes(true, true);
    map.PaintMap();
    const QImage before = Picture();
    ASSERT_TRUE(net.MergeFile(folder / "same.pon", {moLane, moVolume, moTiming}));
    EXPECT_EQ(Picture(), before);
    net.undoMang.PerformUndo();
    EXPECT_EQ(Picture(), before);
}

TEST_F(MapWindow, ShowsWhatIsMergedIntoAnEmptyNetworkWhereverItLies) {
    const TemporaryFolder folder;
    TCNetwork distant;
    NetworkBuilder build(distant);
    build.External(2, 499'000, 300'000);
    build.Signal(1, 500'000, 300'000);
    build.External(3, 501'000, 300'000);
    build.Street("Main St", 30, {2, 1, 3});
    build.Connect();
    ASSERT_TRUE(distant.SaveFile(folder / "distant.pon"));
    ASSERT_TRUE(net.MergeFile(folder / "distant.pon", {moLane, moVolume, moTiming}));
    const PointInfo left = panel.DPToLogPt({0, 300}), right = panel.DPToLogPt({800, 300});
    EXPECT_LE(left.x, 499'000);
    EXPECT_GE(right.x, 501'000);
    EXPECT_LT(right.x - left.x, 10'000);
}

TEST_F(MapWindow, ZoomsThroughTidyScalesAndBack) {
    const struct {
        int from;
        bool in;
        int to;
    } cases[] = {{10, true, 4},  {500, true, 340},  {2, true, 2},
                 {8, false, 16}, {100, false, 140}, {512, false, 512}};
    for (const auto& c : cases) {
        panel.SetPos({0, 0, 0}, c.from);
        c.in ? panel.ZoomInClick() : panel.ZoomOutClick();
        EXPECT_EQ(panel.GetScle(), c.to) << c.from;
    }
    panel.SetPos({-400, 300, 0}, 4);
    panel.ZoomOutClick();
    const PointInfo centre = panel.DPToLogPt({400, 300});
    EXPECT_EQ(std::pair(centre.x, centre.y), std::pair(0, 0));
    panel.ZoomPrevClick();
    EXPECT_EQ(panel.GetScle(), 4);
    EXPECT_EQ(panel.GetPoint(), (PointInfo{-400, 300, 0}));
}

TEST_F(MapWindow, AskedScalesAreLimited) {
    ScriptedPrompts prompts{{mrOk, "10"}};
    map.ZoomScaleClick();
    EXPECT_EQ(panel.GetScle(), 2) << "50 feet an inch";
}

TEST_F(MapWindow, SettingsChangeColoursInOneStep) {
    TMapSettings dialog(map.gNetworkTerrain, nullptr);
    const QImage before = Picture();
    dialog.findChildren<QPushButton*>().at(0)->click(); // classic colours
    dialog.Apply();
    EXPECT_NE(Picture(), before);
}

TEST_F(MapWindow, AStreetNameFollowsTheMouseAlongItsStreet) {
    Begin(&TMapWnd::AddLinkClick);
    Click(-300, 0);
    Click(300, 0);
    for (int id = 1; id <= 2; ++id) {
        NodeEdit edit(*net.NetNode(id), dirLane);
        for (const auto& approach : net.NetNode(id)->mApproachs)
            if (approach) approach->mApproachName = "Elm";
    }
    Click(150, 0);
    ASSERT_EQ(map.Selection(), msLink);
    const auto namePlace = [this] {
        TLink::NamePlace place;
        for (int id = 1; id <= 2; ++id)
            for (const auto& link : map.gNetworkTerrain.DrawnNode(id)->mNodeLinks)
                if (link && link->FindNameCoords(-1, place)) return place;
        ADD_FAILURE() << "no name is shown";
        return place;
    };
    const TLink::NamePlace before = namePlace();
    const int x = (before.box[0].x + before.box[2].x) / 20,
              y = (before.box[0].y + before.box[2].y) / 20;
    map.MoveStreetNameClick();
    QTest::mouseMove(&panel, Pixel(x, y));
    QTest::mouseMove(&panel, Pixel(x + 60, y));
    Click(x + 60, y);
    EXPECT_NEAR(namePlace().point.x, before.point.x + 600, 30);

    const QImage whole = Picture();
    map.MoveStreetNameClick();
    QTest::mouseMove(&panel, Pixel(x + 70, y));
    map.SetNodeApproachNetwork(1, 0, &net);
    EXPECT_EQ(panel.LineStat(), lsReady) << "the name belongs to the link that was selected";
    Click(0, 200);
    Click(150, 0);
    EXPECT_EQ(Picture(), whole);

    const int steps = main.refreshes;
    map.MoveStreetNameClick();
    Click(0, 200);
    EXPECT_EQ(main.refreshes, steps) << "nothing was dragged";
}

TEST_F(MapWindow, AVolumeDiagramFollowsTheMouseAlongItsStreet) {
    DrawCrossing();
    net.GetApprch(Crossing(), 4)->GetLaneGroup(LN_THRU)->SetData(480, itVolume);
    const auto middle = [this] {
        QPoint sum;
        int hits = 0;
        for (int x = -200; x <= 200; ++x)
            for (int y = -60; y <= 60; y += 3) {
                TVolDiagram* diagram = nullptr;
                DirectionEnum movement{};
                if (!net.IsPointOnDiagram({x, y, 0}, diagram, movement)) continue;
                if (diagram->GetApp().mApproachId != 4) continue;
                sum += {x, y};
                ++hits;
            }
        return hits > 0 ? sum / hits : QPoint();
    };
    Click(-60, 0);
    ASSERT_EQ(std::pair(map.SelectedNodeID(), map.SelectedApproachId()), std::pair(Crossing(), 4));
    const QPoint before = middle();
    ASSERT_LT(before.x(), 0);
    map.MoveVolumeDiagramClick();
    Move(before.x(), before.y(), Qt::NoButton);
    Click(before.x() - 40, 0);
    EXPECT_NEAR(middle().x(), before.x() - 40, 2);
}

TEST_F(MapWindow, ADragDrawsAStreetFromItsBeginningToItsEnd) {
    Begin(&TMapWnd::AddLinkClick);
    Drag(-200, 0, 200, 0);
    EXPECT_EQ(panel.LineStat(), lsReady);
    Begin(&TMapWnd::AddLinkClick);
    Drag(195, 5, 0, 200); // from the end of the first
    EXPECT_EQ(Count(false), 3);
    EXPECT_EQ(Count(true), 2);
    Begin(&TMapWnd::AddLinkClick);
    Drag(-300, -200, -290, -204); // a click of an unsteady hand
    EXPECT_EQ(panel.LineStat(), lsAddLink2);
    Click(300, -200);
    EXPECT_EQ(Count(true), 3);
    EXPECT_NE(net.NodeInPoint({-300, -200, 0}), 0);
    panel.SetPos({-4000, 3000, 0}, 40); // ten feet a pixel
    Begin(&TMapWnd::AddLinkClick);
    Drag(-300, -200, -290, -204);
    EXPECT_EQ(panel.LineStat(), lsAddLink2);
}

TEST_F(MapWindow, TheMouseZoomsToABoxCentresAndDragsTheView) {
    DrawCrossing();
    const auto centre = [this] { return panel.DPToLogPt({400, 300}); };
    const std::function<void()> frames[] = {[this] { Click(-100, 50), Click(100, -50); },
                                            [this] { Drag(-100, 50, 100, -50); }};
    for (const auto& frame : frames) {
        panel.SetPos({-400, 300, 0}, 4);
        Begin(&TMapWnd::ZoomWinClick);
        frame();
        EXPECT_EQ(panel.GetScle(), 2) << "200 feet over 800 pixels, in quarters, and one to spare";
        EXPECT_EQ(centre(), (PointInfo{0, 0, 0}));
        EXPECT_EQ(panel.LineStat(), lsReady);
    }

    panel.SetPos({-400, 300, 0}, 4);
    Key('C', Qt::ControlModifier);
    Click(120, 70);
    EXPECT_EQ(centre(), (PointInfo{120, 70, 0}));
    EXPECT_EQ(panel.LineStat(), lsReady);

    panel.SetPos({-400, 300, 0}, 4);
    Click(300, 200, Qt::RightButton);
    EXPECT_EQ(panel.LineStat(), lsPan);
    Drag(0, 0, 30, -20);
    EXPECT_EQ(centre(), (PointInfo{-30, 20, 0}));
    EXPECT_EQ(panel.LineStat(), lsPan) << "for the next drag";
    Click(0, 0, Qt::RightButton);
    EXPECT_EQ(panel.LineStat(), lsReady);
}

TEST_F(MapWindow, TheMapIsTransformedAroundTheNodeThatWasClicked) {
    DrawCrossing();
    map.TranslateClick(false);
    InNextDialog<Ttransfrm>([](Ttransfrm& dialog) {
        EXPECT_EQ(dialog.Read().oldBase, (PointInfo{200, 0, 0}));
        dialog.reject();
    });
    Click(207, -5);
    EXPECT_EQ(panel.LineStat(), lsReady);
}

// Only a click of the left button uses a tool; neither a new painting, another view nor another
// button does, and after Escape nothing of it is left.
TEST_F(MapWindow, AToolThatIsCalledOffLeavesNoTrace) {
    DrawCrossing();
    for (const auto& approach : net.NetNode(Crossing())->mApproachs)
        if (approach) approach->mApproachName = "Elm";
    Click(70, 0);
    map.RemoveCurvature1Click();
    const PointInfo handle =
        net.GetApprch(map.SelectedNodeID(), map.SelectedApproachId())->mBezierPoint1;
    const struct {
        eLineStat mode;
        std::function<void()> begin;
    } tools[] = {
        {lsAddLink2, [&] { Begin(&TMapWnd::AddLinkClick), Click(-300, 200); }},
        {lsMove2, [&] { Begin(&TMapWnd::MoveNodeClick), Click(0, 0); }},
        {lsZoomBox2, [&] { Begin(&TMapWnd::ZoomWinClick), Click(-300, 200); }},
        {lsSetCurve1, [&] { Click(handle.x, handle.y); }},
        {lsMoveStreetName, [&] { map.MoveStreetNameClick(); }},
        {lsMoveVolDiagram, [&] { map.MoveVolumeDiagramClick(); }},
        {lsRubberBand, [&] { QTest::mousePress(&panel, Qt::LeftButton, {}, Pixel(-300, 200)); }},
    };
    const QImage before = Picture();
    const int refreshes = main.refreshes;
    for (const auto& [mode, begin] : tools) {
        begin();
        ASSERT_EQ(panel.LineStat(), mode);
        Move(90, 60, Qt::LeftButton);
        EXPECT_NE(Picture(), before) << mode;
        if (mode != lsZoomBox2) // which takes any button
            QTest::mousePress(&panel, Qt::RightButton, {}, Pixel(90, 60));
        map.PaintMap();
        Key(Key::PageDown);
        Move(500, 400, Qt::LeftButton); // outside the window
        Key(Key::Back, Qt::ControlModifier);
        EXPECT_EQ(panel.LineStat(), mode);
        Key(Key::Escape);
        EXPECT_EQ(panel.LineStat(), lsReady) << mode;
        EXPECT_EQ(Picture(), before) << mode;
    }
    EXPECT_EQ(main.refreshes, refreshes) << "the network is as it was";
}

TEST_F(MapWindow, TheMiddleOfAStreetBelongsToOneOfItsHalves) {
    Begin(&TMapWnd::AddLinkClick);
    Click(0, 0);
    Click(-241, 116);
    for (int x = -126; x <= -114; ++x)
        for (int y = 50; y <= 66; ++y) {
            int node = 0, approach = 0;
            PointInfo on;
            EXPECT_TRUE(net.IsPointOnLink({x, y, 0}, node, on, approach)) << x << ", " << y;
        }
}

TEST_F(MapWindow, AClickOnADiagramMarksItsMovement) {
    DrawCrossing();
    ASSERT_EQ(net.mMapDiagramType, ttVolumes);
    net.GetApprch(Crossing(), 4)->GetLaneGroup(LN_THRU)->SetData(480, itVolume);
    const QImage before = Picture();
    TVolDiagram* diagram = nullptr;
    DirectionEnum movement{};
    for (int x = -150; x <= 150 && !diagram; x += 3)
        for (int y = -150; y <= 150 && !diagram; y += 3)
            if (net.IsPointOnDiagram({x, y, 0}, diagram, movement)) Click(x, y);
    ASSERT_TRUE(diagram);
    EXPECT_EQ(map.Selection(), msDiagram);
    EXPECT_EQ(map.SelectedNodeID(), Crossing());
    EXPECT_NE(Picture(), before);
    EXPECT_EQ(std::pair(main.node, main.direction), std::pair(Crossing(), 4))
        << "sheets open for what is marked";
    Click(-100, 0);
    EXPECT_EQ(map.Selection(), msLink) << "its own link";
    Click(-250, 250);
    EXPECT_EQ(Picture(), before);
}

TEST_F(MapWindow, TheTransformationIsTypedWithEitherPoint) {
    Ttransfrm dialog(net, {100, 0, 0}, nullptr);
    const auto boxes = dialog.findChildren<QLineEdit*>();
    ASSERT_EQ(boxes.size(), 6);
    const auto type = [](QLineEdit& box, const char* text) {
        box.selectAll();
        QTest::keyClicks(&box, text);
        QTest::keyClick(&box, Qt::Key_Return);
    };
    type(*boxes[4], "1,5");
    type(*boxes[5], "-12.5");
    type(*boxes[5], "1.2.3"); // refused
    EXPECT_EQ(dialog.Read().scale, 1.5);
    EXPECT_EQ(dialog.Read().rotation, 347.5);
}

TEST_F(MapWindow, TheMapIsTurnedClockwiseAndNeverLeavesTheWorld) {
    DrawCrossing();
    const int east = net.NodeInPoint({200, 0, 0}), crossing = Crossing();
    for (const auto& leg : net.NetNode(crossing)->mApproachs)
        if (leg) leg->mForcedApproachId = static_cast<uint8_t>(leg->mApproachId);
    net.saveBingAnchorLatLon = {45, -90};
    net.saveBingAnchorPoint = {150, 0};
    std::vector<TBackObj>& away = net.mNetBackObjList.away; // a picture whose disk is missing
    away.resize(1);
    EXPECT_TRUE(TransformNetwork(net, {{100, 0, 0}, {100, 0, 0}, 90, 1}));
    EXPECT_TRUE(away.empty()) << "it would come back at its former place";
    EXPECT_EQ(net.NodeInPoint({100, -100, 0}), east);
    EXPECT_EQ(+net.saveBingAnchorPoint.y, -50);
    EXPECT_EQ(net.NetNode(crossing)->FindApproachIdFromNode(east), 2) << "a pinned leg turns along";
    EXPECT_FALSE(TransformNetwork(net, {{0, 0, 0}, {0, 0, 0}, 0, 1e9}));
    EXPECT_EQ(net.NodeInPoint({100, -100, 0}), east);
    net.undoMang.PerformUndo();
    EXPECT_EQ(net.NodeInPoint({200, 0, 0}), east);
    EXPECT_EQ(+net.Drawn().AsLastDrawn().settings.anchorPoint.x, 150);
}

// By the nodes that it comes from, passes and leads to
std::map<std::array<int, 3>, std::string> Movements(TSNetwork& net) {
    std::map<std::array<int, 3>, std::string> found;
    for (TCNode* node : net.Nodes())
        ForEachLaneGroup(*node, [&](const TCLaneGroup& group) {
            std::ostringstream text;
            text << "turn " << group.mLaneGroupDirection << ", " << group.mLaneGroupVolume
                 << " vehicles, " << group.mLaneGroupLanesNumber << " lanes, phases";
            for (const auto& phases : group.mControlPhaseIds.blocks)
                for (const int phase : phases.ids.items) text << ' ' << phase;
            found[{group.LaneGroupApproach().mAppSourceNodeId, node->mNodeId,
                   group.mDestinationNodeId}] = text.str();
        });
    return found;
}

TEST_F(MapWindow, MovementsStayWhatTheyAreWhereTheMapIsTurned) {
    for (const char* sample : {"Downtown.pon", "Harbor Boulevard.pon"}) {
        ASSERT_EQ(net.OpenFile(SampleFile(sample), true), TSNetwork::OpenResult::Opened);
        const auto before = Movements(net);
        for (const double degrees : {17, 25, 35}) {
            SCOPED_TRACE(testing::Message() << sample << ' ' << degrees);
            ASSERT_TRUE(TransformNetwork(net, {{0, 0, 0}, {0, 0, 0}, degrees, 1}));
            EXPECT_EQ(Movements(net), before);
            net.undoMang.PerformUndo();
        }
    }
}

// An earlier version let a street turn that runs between two directions and bends a little.
TEST_F(MapWindow, OnlyTurningTheMapNamesMovementsAnew) {
    for (const PointInfo& end : {PointInfo{559, 829, 0}, {-588, -809, 0}, {829, -559, 0}}) {
        LineInfo line;
        line.p2 = end;
        net.AddLine(line, false);
    }
    TCNode& crossing = *net.NetNode(net.NodeInPoint({0, 0, 0}));
    const auto direct = [&](int first, int second) {
        const NodeEdit edit(crossing, dirSetLGs);
        const std::pair<PointInfo, int> halves[] = {{{559, 829, 0}, first},
                                                    {{-588, -809, 0}, second}};
        for (const auto& [end, leg] : halves)
            crossing.GetApproach(crossing.FindApproachIdFromNode(net.NodeInPoint(end)))
                ->mForcedApproachId = static_cast<uint8_t>(leg);
    };
    direct(8, 1);
    direct(0, 0);
    const auto former = Movements(net);
    ASSERT_TRUE(TransformNetwork(net, {{0, 0, 0}, {700, -300, 0}, 0, 1}));
    EXPECT_EQ(Movements(net), former);
    ASSERT_TRUE(TransformNetwork(net, {{0, 0, 0}, {0, 0, 0}, 0, 3.28}));
    EXPECT_EQ(Movements(net), former);
    ASSERT_TRUE(TransformNetwork(net, {{0, 0, 0}, {0, 0, 0}, 2, 1}));
    EXPECT_NE(Movements(net), former);
}

TEST_F(MapWindow, AViewPortShowsItsFrameAndFollowsEdits) {
    TfrmViewport view(main, map);
    view.setAttribute(Qt::WA_DeleteOnClose, false);
    view.show();
    view.MapPanel->setFixedSize(400, 300);
    QTest::qWait(1);
    view.AddToViewport({-500, -100, 0, 500, 100, 0});
    EXPECT_EQ(view.MapPanel->GetScle(), 12); // 1200 ft over 400 pixels, in quarters
    EXPECT_EQ(view.MapPanel->GetPoint(), (PointInfo{-600, 200, 0}));

    const QImage before = view.MapPanel->mMapPanelImage.copy();
    DrawCrossing(); // on a map that may be covered by a sheet
    EXPECT_NE(view.MapPanel->mMapPanelImage, before);

    const QImage near = view.MapPanel->mMapPanelImage.copy();
    panel.DoZoomScale(200); // so far away that the map leaves out all lines
    view.Redraw();
    EXPECT_EQ(view.MapPanel->mMapPanelImage, near);
}

} // namespace

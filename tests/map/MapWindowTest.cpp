#include "MapMainWindow.h"
#include "ScriptedPrompts.h"
#include <QTest>

namespace {

// An empty network in feet at one foot a pixel, the origin in the middle of the window.
class MapWindow : public testing::Test {
protected:
    MapWindow() { panel.SetPos({-400, 300, 0}, 4); }

    void Key(uint16_t key, Shift shift = {}) { map.FormKeyDown(key, shift); }
    static QPoint Pixel(int x, int y) { return {x + 400, 300 - y}; }
    void Click(int x, int y, Qt::MouseButton button = Qt::LeftButton, Shift shift = {}) {
        QTest::mouseClick(&panel, button, shift, Pixel(x, y));
    }
    void Drag(int x1, int y1, int x2, int y2, Shift shift = {}) {
        QTest::mousePress(&panel, Qt::LeftButton, shift, Pixel(x1, y1));
        QTest::mouseMove(&panel, Pixel(x2, y2));
        QTest::mouseRelease(&panel, Qt::LeftButton, shift, Pixel(x2, y2));
    }
    void DrawCrossing() {
        Key('A');
        Click(-200, 0);
        Click(200, 0);
        Key('A');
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
    const auto inverted = [&](int x, int y) { return selected.pixel(Pixel(x, y)) == (~before.pixel(Pixel(x, y)) | 0xFF000000u); };
    EXPECT_TRUE(inverted(0, 0) && inverted(38, 0) && inverted(-38, 0) && inverted(0, 38) && inverted(0, -38));
    for (const QPoint& outside : {QPoint(42, 0), QPoint(-42, 0), QPoint(0, 42), QPoint(30, 30)})
        EXPECT_EQ(selected.pixel(Pixel(outside.x(), outside.y())), before.pixel(Pixel(outside.x(), outside.y())));

    Click(150, 120);
    EXPECT_EQ(map.SelectedNodeID(), 0);
    EXPECT_EQ(Picture(), before);
}

} // namespace

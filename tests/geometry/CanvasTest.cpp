#include "PonCanvasUnit.h"
#include "RecordingPaintDevice.h"
#include <gtest/gtest.h>

namespace {

using Kind = RecordingPaintDevice::Kind;

struct Canvas : testing::Test {
    RecordingPaintDevice device;
    // one unit is one pixel, y = 1000 at the top
    WorldInfo world{0, 1000, 1000, 0, 1, 1, nullptr, 0};
    SIM_Canvas canvas{world, device};

    static PointInfo P(int x, int y) { return {x, y, 0}; }
};

TEST_F(Canvas, DrawsWhatTouchesTheWindow) {
    EXPECT_TRUE(canvas.Line(std::array{P(-500, 100), P(1500, 100)}, 4, 0xFF));
    EXPECT_EQ(device.figures.back().pen, (PaintPen{0xFF, 4, PenStyle::Solid, RasterOp::Copy}));
    EXPECT_FALSE(canvas.Line(std::array{P(-500, 100), P(-1, 100)}, 4, 0xFF));
    EXPECT_TRUE(canvas.Quad(std::array{P(0, 0), P(10, 0), P(0, 10), P(10, 10)}, 0xFF));
    EXPECT_EQ(device.figures.back().points,
              (std::vector<DevicePoint>{{0, 1000}, {10, 1000}, {10, 990}, {0, 990}}));
    EXPECT_EQ(device.figures.back().pen.style, PenStyle::Clear);
    EXPECT_EQ(device.figures.size(), 2u);
    EXPECT_THROW(canvas.Polygon(std::vector<PointInfo>(1002, P(5, 5)), 0), RangeError);
}

TEST_F(Canvas, CutsPolylinesIntoRuns) {
    std::vector<PointInfo> points;
    for (int i = 0; i < 120; ++i) points.push_back(P(i, i));
    EXPECT_TRUE(canvas.Polyline(points, 1, 0));
    ASSERT_EQ(device.figures.size(), 3u);
    EXPECT_EQ(device.figures[0].points.size(), 50u);
    EXPECT_EQ(device.figures[1].points.size(), 50u);
    EXPECT_EQ(device.figures[2].points.size(), 22u);
    EXPECT_EQ(device.figures[1].points.back(), device.figures[2].points.front());

    device.figures.clear();
    EXPECT_TRUE(canvas.Polyline(std::array{P(10, 10), P(-10, 10), P(-10, 90), P(10, 90)}, 1, 0));
    EXPECT_EQ(device.figures.size(), 2u);
}

TEST_F(Canvas, ArcsTurnByTheSignOfTheirRadius) {
    const std::array eastToNorth{P(600, 500), P(500, 600)};
    canvas.Arc(P(500, 500), 100, 1, 0, eastToNorth);
    ASSERT_EQ(device.figures.size(), 2u) << "curves of 45 degrees";
    // Handles of 100 x 4/3 tan(11.25 degrees) = 26.5 along the tangents
    EXPECT_EQ(device.figures[0].points,
              (std::vector<DevicePoint>{{600, 500}, {600, 473}, {589, 448}, {571, 429}}));
    canvas.Arc(P(500, 500), -100, 1, 0, eastToNorth);
    ASSERT_EQ(device.figures.size(), 8u) << "the other way round";
    EXPECT_EQ(device.figures[2].points.back(), (DevicePoint{571, 571}));
}

TEST_F(Canvas, KeepsAFontWhileItServes) {
    const auto text = [&](auto change) {
        DFontDefn font{.szFontName = "Arial", .nHeight = 10};
        change(font);
        EXPECT_TRUE(canvas.Text(P(500, 500), "Elm", font));
    };
    text([](DFontDefn&) {});
    text([](DFontDefn& f) { f.crColor = 0xFF, f.nAlign = 1; });
    EXPECT_EQ(device.fontsMade, 1);
    text([](DFontDefn& f) { f.nAngle = 90, f.nAlign = 2 * 16 + 1; });
    EXPECT_EQ(device.fontsMade, 2);
    // ascent 10 less leading 2: half of it to the right of a text that runs upward
    EXPECT_EQ(device.figures.back().points[0], (DevicePoint{504, 500}));
}

TEST(CanvasScale, ShrinksToPixels) {
    RecordingPaintDevice device;
    SIM_Canvas canvas({0, 1000, 1000, 0, 1, 100, nullptr, 2}, device);
    DFontDefn font{.nHeight = 20, .crColor = 0xAB};
    EXPECT_TRUE(canvas.Text({500, 500, 0}, "Elm", font));
    EXPECT_EQ(font.nHeight, 0);
    EXPECT_EQ(device.figures.back().kind, Kind::Pixel);
    EXPECT_EQ(device.figures.back().brush, 0xAB);
    canvas.Line(std::array<PointInfo, 2>{{{0, 0, 0}, {900, 900, 0}}}, 0, 0);
    EXPECT_EQ(device.figures.back().pen.width, 2);

    canvas.SetROP2(RasterOp::NotXor, 0xFFFFFF);
    canvas.Circle({500, 500, 0}, 200, 0, 0xFF, 0xFF00);
    EXPECT_EQ(device.figures.back().pen.operation, RasterOp::NotXor);
    EXPECT_EQ(device.figures.back().pen.colour, 0xFFFFFF);
    EXPECT_EQ(device.figures.back().brush, 0xFFFFFF);
}

} // namespace

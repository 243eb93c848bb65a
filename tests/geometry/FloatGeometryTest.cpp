#include "FloatGeometry.h"
#include <gtest/gtest.h>

namespace {

constexpr Bez rising{{{0, 0, 0}, {100, 0, 10}, {200, 0, 20}, {300, 0, 30}}};

TEST(FloatGeometry, PointsKeepFractionsOnLinesOnly) {
    LineInfoF line;
    line.p2 = {0, 3, 0};
    CalcLineInfoF(line);
    PointInfoF point;
    EXPECT_TRUE(LineFStationToPointF(line, {0.5, 1}, point));
    EXPECT_EQ(point, (PointInfoF{1, 0.5, 0}));
    EXPECT_DOUBLE_EQ(LineFPointToStation(line, point).station, 0.5);
    EXPECT_DOUBLE_EQ(LineFPointToStation(line, point).offset, 1);

    EXPECT_EQ(BezierPointAtDistanceF(rising, -0.5).x, -0.5);
    EXPECT_EQ(BezierPointAtDistanceF(rising, 300.25).x, 300.25);
    EXPECT_EQ(BezierPointAtDistanceF(rising, 100.3).x, 100);
    EXPECT_GT(BezierDirectionAtDistanceF(rising, 100).z, 0);
    EXPECT_EQ(BezierDirectionAtDistance(100, rising).z, 0);
}

TEST(FloatGeometry, LinesWithoutLength) {
    PointInfoF point;
    EXPECT_FALSE(StationToPointF(LineBetween({7, 8, 9}, {7, 8, 9}), {5, 5}, point));
    EXPECT_EQ(point, (PointInfoF{7, 8, 9}));
    EXPECT_THROW(LineFPointToStation(LineInfoF{}, point), FloatError);
}

TEST(AddBezierStretchPoints, FortyStepsToTheCurve) {
    const auto count = [](std::size_t room, const Bez& curve, int from, int to) {
        std::vector<PointInfo> points(room);
        int index = 0;
        AddBezierStretchPoints(points, index, curve, {from, 0}, {to, 0});
        return index;
    };
    EXPECT_EQ(count(100, rising, 0, 300), 41);
    EXPECT_EQ(count(100, rising, 75, 75), 2);
    EXPECT_EQ(count(100, Bez{}, 0, 300), 1);
    EXPECT_EQ(count(20, rising, 0, 300), 19); // the last element stays free
    EXPECT_EQ(count(1, rising, 0, 300), 0);
}

} // namespace

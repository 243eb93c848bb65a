#include "IntegerGeometry.h"
#include "NumberTexts.h"
#include "RecordingPaintDevice.h"
#include <cmath>
#include <gtest/gtest.h>

namespace {

PointInfo P(int x, int y, int z = 0) {
    return {x, y, z};
}
LineInfo L(int x1, int y1, int x2, int y2) {
    return LineBetween(P(x1, y1), P(x2, y2));
}

TEST(IntSqrt, RoundsAsItsStepsDo) {
    const std::pair<int, int> cases[] = {{-4, 0},
                                         {0, 0},
                                         {2, 1},
                                         {3, 2},
                                         {90000, 300},
                                         {90001, 300},
                                         {90303, 300},
                                         {640000, 800},
                                         {640801, 801},
                                         {640400, 800},
                                         {640401, 800},
                                         {24999999, 5000},
                                         {1'100'000'000, 32000},
                                         {1'023'000'000, 31984}};
    for (auto [n, root] : cases) EXPECT_EQ(IntSqrt(n), root) << n;
}

TEST(CalcLineInfo, MeasuresInWholeUnits) {
    EXPECT_EQ(L(0, 0, 3, 4).length, 5);
    EXPECT_EQ(L(0, 0, 245, 174).length, 300); // 300.501 is the root of a multiple of 8
    EXPECT_EQ(L(0, 0, 30000, 0).length, 30000);
    const LineInfo rising = LineBetween(P(0, 0, 0), P(3, 4, 12));
    EXPECT_EQ(rising.length, 5);
    EXPECT_EQ(rising.length3d, 13);
    EXPECT_EQ(LineBetween(P(0, 0, -2000000000), P(0, 0, 2000000000)).delZ, 0);
    EXPECT_THROW(L(-2000000000, 0, 2000000000, 0), OverflowError);
}

TEST(Lines, StationsAndOffsets) {
    const LineInfo north = L(100, 100, 100, 1100);
    EXPECT_EQ(StationToPoint(north, {300, 20}), P(120, 400)); // right of north is east
    EXPECT_EQ(PointToStation(north, P(120, 400)), (StationInfo{300, 20}));
    LineInfo moved = north;
    OffsetLine(moved, 50);
    EXPECT_EQ(moved.p1, P(150, 100));
    EXPECT_EQ(moved.p2, P(150, 1100));
    // Without length each scaled term is -1.
    EXPECT_EQ(StationToPoint(L(10, 10, 10, 10), {5, 5}), P(8, 10, -1));
}

TEST(Lines, Intersections) {
    PointInfo at;
    EXPECT_TRUE(SegmentIntersection(L(0, 0, 100, 100), L(0, 100, 100, 0), at));
    EXPECT_EQ(at, P(50, 50));
    EXPECT_FALSE(SegmentIntersection(L(0, 0, 100, 0), L(0, 1, 100, 1), at));
    EXPECT_FALSE(SegmentIntersection(L(0, 0, 10, 10), L(0, 30, 30, 0), at));
    EXPECT_TRUE(LineIntersection(L(0, 0, 10, 10), L(0, 30, 30, 0), at));
    EXPECT_EQ(at, P(15, 15));
    EXPECT_FALSE(LineIntersection(L(0, 0, 10, 10), L(5, 0, 15, 10), at));
    // x = 20/3: cut off between short segments, rounded between infinite lines
    EXPECT_TRUE(SegmentIntersection(L(0, 0, 10, 10), L(0, 20, 10, 0), at));
    EXPECT_EQ(at, P(6, 6));
    EXPECT_TRUE(LineIntersection(L(0, 0, 10, 10), L(0, 20, 10, 0), at));
    EXPECT_EQ(at, P(7, 7));
}

TEST(Angles, AreBearings) {
    const std::tuple<int, int, int> cases[] = {{0, 10, 0},    {10, 0, 90},      {0, -10, 180},
                                               {-10, 0, 270}, {-1, 10000, 360}, {10, 10, 45}};
    for (auto [x, y, degrees] : cases)
        EXPECT_EQ(LineAngleDeg(L(0, 0, x, y)), degrees) << x << " " << y;
    EXPECT_NEAR(LineAngle(L(0, 0, -10, 0)), -M_PI / 2, 1e-12);

    const std::tuple<int, int, int> tangents[] = {{5, 0, 0},     {7, 7, 45}, {7, -7, -45},
                                                  {1000, 1, 45}, {1, 2, 27}, {0, 9, 0}};
    for (auto [num, den, degrees] : tangents)
        EXPECT_EQ(ArcTanDeg(num, den), degrees) << num << "/" << den;
}

TEST(Angles, TablesTakePiAsItsFirstDigits) {
    for (int i = 0; i <= 360; ++i) {
        EXPECT_EQ(CosDeg(i), std::lrint(std::cos(i % 360 * 3.1416 / 180) * 10000)) << i;
        EXPECT_EQ(SinDeg(i - 720), std::lrint(std::sin(i % 360 * 3.1416 / 180) * 10000)) << i;
    }
}

constexpr Bez straight{{{0, 0, 0}, {100, 0, 0}, {200, 0, 0}, {300, 0, 0}}};

TEST(Beziers, LengthAndPointsAlong) {
    EXPECT_EQ(BezierLength(straight), 300);
    const std::pair<int, PointInfo> cases[] = {
        {0, P(0, 0)}, {150, P(150, 0)}, {300, P(300, 0)}, {350, P(350, 0)}, {-20, P(-20, 0)}};
    for (const auto& [d, point] : cases) EXPECT_EQ(BezierPointAtDistance(d, straight), point) << d;
    EXPECT_EQ(BezierStationToPoint(straight, {150, 10}), P(150, -10));

    // A quarter circle's curve of radius 1000: the trapezoids give 1570, the arc 1571.
    const Bez quarter{P(0, 1000), P(552, 1000), P(1000, 552), P(1000, 0)};
    EXPECT_NEAR(BezierLength(quarter), 1571, 2);
    EXPECT_EQ(BezierPointAtDistance(BezierLength(quarter) + 100, quarter), P(1000, -100));

    std::array<PointInfo, 12> points;
    int index = 0;
    AddBezierPoints(points, index, straight);
    EXPECT_EQ(index, 11);
    EXPECT_EQ(points[5], P(150, 0));
    EXPECT_THROW(AddBezierPoints(points, index, straight), RangeError);
    EXPECT_EQ(index, 12);
}

// A point of a circle about 0, 0 at a bearing in degrees
PointInfo OnCircle(double bearing) {
    return P(std::lrint(100000 * std::sin(bearing * M_PI / 180)),
             std::lrint(100000 * std::cos(bearing * M_PI / 180)));
}

TEST(AddArcPoints, StepsBackFromTheEnd) {
    const auto bearings = [](double sweep, bool forward, int maxSweep) {
        std::array<PointInfo, 60> points;
        int count = 0;
        AddArcPoints(points, count, P(0, 0), OnCircle(20), OnCircle(20 + sweep), forward, maxSweep);
        std::vector<double> found;
        for (const PointInfo& p : std::span(points).first(count))
            found.push_back(std::round(std::atan2(p.x, p.y) * 1800 / M_PI) / 10);
        return found;
    };
    EXPECT_EQ(bearings(12.4, true, 0), (std::vector{20, 32.4}));
    EXPECT_EQ(bearings(13, true, 0), (std::vector<double>{20, 23, 33}));
    EXPECT_EQ(bearings(30, false, 0), (std::vector<double>{50, 40, 30, 20}));
    EXPECT_TRUE(bearings(91, true, 90).empty());
}

TEST(MakeJoiningBezier, ChoosesHandlesByTheTurn) {
    const auto join = [](PointInfo p0, PointInfo p3, const LineInfo& a, const LineInfo& b,
                         int least) {
        Bez curve{p0, {}, {}, p3};
        MakeJoiningBezier(curve, a, b, least);
        return std::pair(curve[1], curve[2]);
    };
    // straight on, northward: a tenth of the distance
    EXPECT_EQ(join(P(0, 0), P(0, 1000), L(0, -500, 0, 0), L(0, 1500, 0, 1000), 0),
              std::pair(P(0, 100), P(0, 900)));
    // from northward to eastward: 0.4 of the way to the corner
    EXPECT_EQ(join(P(0, 0), P(500, 1000), L(0, -500, 0, 0), L(900, 1000, 500, 1000), 0),
              std::pair(P(0, 400), P(300, 1000)));
    // a U-turn: half the distance between the lines
    EXPECT_EQ(join(P(0, 0), P(-200, 0), L(0, -500, 0, 0), L(-200, -500, -200, 0), 0),
              std::pair(P(0, 100), P(-200, 100)));
    EXPECT_EQ(join(P(0, 0), P(0, 1000), L(0, -500, 0, 0), L(0, 1500, 0, 1000), 250),
              std::pair(P(0, 250), P(0, 750)));
}

TEST(DrawWorld, RefusesWhatIsOutsideOrTooLong) {
    RecordingPaintDevice device;
    const WorldInfo world{0, 1000, 1000, 0, 1, 2, &device, 0};
    EXPECT_TRUE(DrawWorldLine(world, L(-10, 100, 2000, 100)));
    EXPECT_EQ(device.figures.back().points, (std::vector<DevicePoint>{{-5, 450}, {1000, 450}}));
    EXPECT_FALSE(DrawWorldLine(world, L(-10, 100, -1, 100)));
    EXPECT_FALSE(DrawWorldLine(world, L(-10, 100, 40000, 100))); // 20005 device units
    EXPECT_TRUE(DrawWorldPolygon(world, std::array{P(0, 0), P(90000, 0), P(0, 90000)}));
    EXPECT_THROW(DrawWorldPolygon(world, std::array<PointInfo, 21>{}), RangeError);

    EXPECT_TRUE(DrawWorldText(world, P(500, 500), "Oak", 40, 0xFFFFFF));
    const auto& text = device.figures.back();
    EXPECT_EQ(text.points[0], (DevicePoint{250, 240}));
    EXPECT_EQ(text.look.colour, 0);
    EXPECT_EQ(text.font.height, 20);
}

TEST(GeomStrToInt, SkipsAndStops) {
    const std::pair<const char*, int> cases[] = {{"1,250", 1250}, {"12-", -12}, {"3a4", 3},
                                                 {"", 0},         {"  10", 10}, {"1,234.5", 1234}};
    for (auto [text, value] : cases) EXPECT_EQ(GeomStrToInt(text), value) << text;
    EXPECT_THROW(GeomStrToInt("99999999999"), OverflowError);
}

TEST(GeomStrToFixed, LimitsOnlyBetweenLimits) {
    int beeps = 0;
    SetBeep([&] { ++beeps; });
    EXPECT_EQ(GeomStrToFixed("2.5", 1), 25);
    EXPECT_EQ(GeomStrToFixed("2.5", 1, 0, 20, true), 20);
    EXPECT_EQ(beeps, 1);
    EXPECT_EQ(GeomStrToFixed("-2.5", 0), -2);
    EXPECT_EQ(GeomStrToFixed("12345", -2), 123);
    EXPECT_EQ(GeomStrToFixed("7e12", 2), 1'000'000'000);
    SetBeep({});
}

} // namespace

TEST(IntegerGeometry, PointsLieAtADistanceAndAnAngle) {
    EXPECT_EQ(PointAtDistanceAngle({0, 0, 7}, 10, 90), (PointInfo{0, 10, 0}));
    EXPECT_EQ(PointAtDistanceAngle({5, 5, 0}, 10, 180), (PointInfo{-5, 5, 0}));
    EXPECT_THROW(PointAtDistanceAngle({2147483647, 0, 0}, 10, 0), ArithmeticError);
}

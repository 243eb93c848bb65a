#pragma once
#include "IndexedArray.h"
#include "NumberTexts.h"
#include "PaintDevice.h"
#include "PonPoints.h"
#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Geometry in whole world units. The drawn network is laid out with these roundings, stop bars and
// path lengths included, so every operation keeps them to the unit; exact mathematics would give
// neighbouring numbers.
//
// Bearings: 0 north, 90 east, clockwise. Offsets are positive to the right of a line's direction.
// A line without length has the value -1 in every scaled term (see MulDiv). Sums beyond 32 bits
// throw OverflowError.

struct RectInfo {
    union {
        PointInfo p1{};
        struct {
            int32_t L, t, z1; // the smallest x, the largest y
        };
    };
    union {
        PointInfo p2{};
        struct {
            int32_t r, b, z2; // the largest x, the smallest y
        };
    };
};

struct StationInfo {
    int32_t station = 0; // along the line from its first point
    int32_t offset = 0;
    bool operator==(const StationInfo&) const = default;
};

struct LineInfo {
    union {
        PointInfo p1{};
        struct {
            int32_t x1, y1, z1;
        };
    };
    union {
        PointInfo p2{};
        struct {
            int32_t x2, y2, z2;
        };
    };
    int32_t delX = 0, delY = 0, delZ = 0; // these and the lengths stand after CalcLineInfo
    int32_t length = 0;                   // in the plane
    int32_t length3d = 0;

    bool operator==(const LineInfo& other) const { return p1 == other.p1 && p2 == other.p2; }
};

// The part of the world that a device shows: device units = world units * Mul / Div.
struct WorldInfo {
    int32_t mWorldLeft = 0, mWorldTop = 0, mWorldRight = 0, mWorldBottom = 0;
    int32_t mWorldToOutputMul = 1, mWorldToOutputDiv = 1;
    PaintDevice* mWorldOutputHandle = nullptr;
    int32_t mWorldMinWidth = 0; // the thinnest pen, in device units, that a drawing may use
};

// --- points and rectangles
inline void CopyPointXY(PointInfo& to, const PointInfo& from) {
    to.x = from.x;
    to.y = from.y;
}
inline PointInfo PointFrom2D(const PointInfo2D& point) {
    return {point.x, point.y, 0};
}
bool RectsOverlap(const RectInfo& a, const RectInfo& b); // edges that touch overlap
Colour ContrastTextColor(Colour background);

// --- lines
int IntSqrt(int n); // rounded; never above 32000
void CalcLineInfo(LineInfo& line);
// with its differences and lengths
LineInfo LineBetween(const PointInfo& from, const PointInfo& to);
PointInfo StationToPoint(const LineInfo& line, StationInfo at);
StationInfo PointToStation(const LineInfo& line, const PointInfo& point);
void OffsetLine(LineInfo& line, int d);
bool SegmentIntersection(const LineInfo& a, const LineInfo& b, PointInfo& meeting);
// of the infinite lines
bool LineIntersection(const LineInfo& a, const LineInfo& b, PointInfo& meeting);
int LineAngleDeg(const LineInfo& line); // bearing, 0 to 360
double LineAngle(const LineInfo& line); // bearing in radians, -pi to pi
// counter-clockwise from east
PointInfo PointAtDistanceAngle(const PointInfo& origin, double distance, double degrees);
int ArcTanDeg(int num, int den); // -45 to 45
int CosDeg(int degrees);         // times 10000
int SinDeg(int degrees);

// --- Bezier curves of the third degree, sampled at ten steps
using Bez = std::array<PointInfo, 4>;
int BezierLength(const Bez& curve);
PointInfo BezierPointAtDistance(int d, const Bez& curve); // goes on along the end tangents
PointInfo BezierDirectionAtDistance(int d, const Bez& curve);
PointInfo BezierStationToPoint(const Bez& curve, StationInfo at);
// The next two store from the running index on and move it; RangeError when the points do not fit.
void AddBezierPoints(std::span<PointInfo> points, int& index, const Bez& curve);
void AddArcPoints(std::span<PointInfo> points, int& index, const PointInfo& centre,
                  const PointInfo& start, const PointInfo& end, bool forward, int maxSweep);
// P0 and P3 are given. Line a runs through P0 into the join, line b through P3 back towards it.
void MakeJoiningBezier(Bez& curve, const LineInfo& a, const LineInfo& b, int minHandle);

// --- drawing on the device of a WorldInfo with its current pen and brush; false when nothing was
// drawn
inline int WorldToDeviceX(const WorldInfo& world, int x) {
    return MulDiv(SubChk(x, world.mWorldLeft), world.mWorldToOutputMul, world.mWorldToOutputDiv);
}
inline int WorldToDeviceY(const WorldInfo& world, int y) {
    return MulDiv(SubChk(world.mWorldTop, y), world.mWorldToOutputMul, world.mWorldToOutputDiv);
}
bool DrawWorldLine(const WorldInfo& world, const LineInfo& line);
bool DrawWorldBezier(const WorldInfo& world, const Bez& curve);
bool DrawWorldEllipse(const WorldInfo& world, const RectInfo& box);
bool DrawWorldText(const WorldInfo& world, const PointInfo& centre, std::string_view text,
                   int height, Colour background);
bool DrawWorldPolygon(const WorldInfo& world, std::span<const PointInfo> points); // at most 20

// --- numbers and texts
inline std::string GeomIntToStr(int value) {
    return IntToAnsiStr(value);
}
int GeomStrToInt(std::string_view text); // blanks and commas skipped, a minus anywhere negates
// The number times 10^decimals (-3 to 5). It is limited, with a beep if wanted, only when the
// limits differ.
int GeomStrToFixed(std::string_view text, int decimals, int minimum = 0, int maximum = 0,
                   bool beep = false);

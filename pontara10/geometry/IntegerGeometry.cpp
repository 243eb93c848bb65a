#include "IntegerGeometry.h"
#include "NumberTexts.h"
#include "Wrapping.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

// The tables take pi as 3.1416; everything else takes it in full.
constexpr double tablePi = 3.1416;

constexpr double SineSeries(double x) {
    double term = x, sum = x;
    for (int n = 1; n < 30; ++n) {
        term *= -x * x / ((2 * n) * (2 * n + 1));
        sum += term;
    }
    return sum;
}
constexpr double CosineSeries(double x) {
    return SineSeries(x + std::numbers::pi / 2);
}
constexpr int32_t Nearest(double value) {
    return static_cast<int32_t>(value < 0 ? value - 0.5 : value + 0.5);
}

struct TrigonometricTables {
    std::array<int32_t, 46> tan{};
    std::array<int32_t, 361> cos{}, sin{};

    constexpr TrigonometricTables() {
        for (int i = 1; i <= 45; ++i) {
            const double angle = (i - 0.5) * tablePi / 180;
            tan[i] = Nearest(SineSeries(angle) / CosineSeries(angle) * 32000);
        }
        for (int i = 0; i <= 360; ++i) {
            const double angle = i * tablePi / 180;
            cos[i] = Nearest(CosineSeries(angle) * 10000);
            sin[i] = Nearest(SineSeries(angle) * 10000);
        }
    }
};
constexpr TrigonometricTables tables;
constexpr const auto& gTanTable = tables.tan; // entry i: the tangent of i - 0.5 degrees times 32000
constexpr const auto& gCosTable = tables.cos;
constexpr const auto& gSinTable = tables.sin;

int TableAngle(int degrees) {
    degrees %= 360;
    return degrees < 0 ? degrees + 360 : degrees;
}

bool IsLong(const LineInfo& line) {
    return line.length >= 20000;
}

// Cramer's rule for a.p1 + ua / den * a = b.p1 + ub / den * b.
struct Crossing {
    double den, ua, ub;

    Crossing(const LineInfo& a, const LineInfo& b) {
        const double ax = a.delX, ay = a.delY, bx = b.delX, by = b.delY;
        const double x = double(b.x1) - a.x1, y = double(b.y1) - a.y1;
        den = bx * ay - ax * by;
        ua = y * bx - x * by;
        ub = y * ax - x * ay;
    }
    bool LiesInBoth() const {
        const double low = std::min(den, 0.0), high = std::max(den, 0.0);
        return den != 0 && ua >= low && ua <= high && ub >= low && ub <= high;
    }
    int PartOf(int32_t del, bool truncated) const {
        const double part = del * ua / den;
        return Round(truncated ? std::trunc(part) : part);
    }
    // A line that runs along the other axis fixes the coordinate by itself.
    int Coordinate(int32_t a, int32_t delA, int32_t b, int32_t delB, bool truncated) const {
        if (delA == 0) return a;
        return delB == 0 ? b : AddChk(a, PartOf(delA, truncated));
    }
    PointInfo Point(const LineInfo& a, const LineInfo& b, bool truncated) const {
        PointInfo point{Coordinate(a.x1, a.delX, b.x1, b.delX, truncated),
                        Coordinate(a.y1, a.delY, b.y1, b.delY, truncated), 0};
        const bool alongX = std::abs(int64_t{a.delX}) >= std::abs(int64_t{a.delY});
        point.z = AddChk(a.z1, alongX ? MulDiv(SubChk(point.x, a.x1), a.delZ, a.delX)
                                      : MulDiv(SubChk(point.y, a.y1), a.delZ, a.delY));
        return point;
    }
};

bool RangesMeet(int a1, int a2, int b1, int b2) {
    return std::max(a1, a2) >= std::min(b1, b2) && std::max(b1, b2) >= std::min(a1, a2);
}

int Bearing(double radians) {
    return Round((radians < 0 ? radians + 2 * std::numbers::pi : radians) * 180 / std::numbers::pi);
}

void Store(std::span<PointInfo> points, int& index, const PointInfo& point) {
    if (index < 0 || static_cast<std::size_t>(index) >= points.size())
        ThrowRangeError("array index");
    points[index++] = point;
}

} // namespace

bool RectsOverlap(const RectInfo& a, const RectInfo& b) {
    return b.r >= a.L && a.r >= b.L && a.t >= b.b && b.t >= a.b;
}

Colour ContrastTextColor(Colour background) {
    const int brightness =
        ((background & 0xFF) + (background >> 8 & 0xFF) + (background >> 16 & 0xFF)) / 3;
    return brightness >= 128 ? 0 : 0xFFFFFF;
}

// To 90000 the root is exact, to 640000 that of the multiple of 8 below; what lies beyond 32000 is
// 32000.
int IntSqrt(int n) {
    if (n < 1) return 0;
    if (n > 90000 && n <= 640000) n -= n % 8;
    return std::min(static_cast<int>(std::sqrt(double(n)) + 0.5), 32000);
}

void CalcLineInfo(LineInfo& line) {
    line.delX = SubChk(line.x2, line.x1);
    line.delY = SubChk(line.y2, line.y1);
    if (__builtin_sub_overflow(line.z2, line.z1, &line.delZ)) line.delZ = 0;

    const auto isLong = [](int32_t d) { return d > 20000 || d < -20000; };
    if (isLong(line.delX) || isLong(line.delY) || isLong(line.delZ)) {
        const double plane = double(line.delX) * line.delX + double(line.delY) * line.delY;
        line.length = Round(std::sqrt(plane));
        line.length3d = Round(std::sqrt(plane + double(line.delZ) * line.delZ));
    } else {
        const int plane = line.delX * line.delX + line.delY * line.delY;
        line.length = IntSqrt(plane);
        line.length3d = line.delZ ? IntSqrt(plane + line.delZ * line.delZ) : line.length;
    }
}

LineInfo LineBetween(const PointInfo& from, const PointInfo& to) {
    LineInfo line;
    line.p1 = from;
    line.p2 = to;
    CalcLineInfo(line);
    return line;
}

PointInfo StationToPoint(const LineInfo& line, StationInfo at) {
    return {AddChk(AddChk(line.x1, MulDiv(at.station, line.delX, line.length)),
                   MulDiv(at.offset, line.delY, line.length)),
            SubChk(AddChk(line.y1, MulDiv(at.station, line.delY, line.length)),
                   MulDiv(at.offset, line.delX, line.length)),
            AddChk(line.z1, MulDiv(at.station, line.delZ, line.length))};
}

StationInfo PointToStation(const LineInfo& line, const PointInfo& point) {
    const int dx = SubChk(point.x, line.x1), dy = SubChk(point.y, line.y1);
    return {AddChk(MulDiv(dx, line.delX, line.length), MulDiv(dy, line.delY, line.length)),
            SubChk(MulDiv(dx, line.delY, line.length), MulDiv(dy, line.delX, line.length))};
}

void OffsetLine(LineInfo& line, int d) {
    const int a = MulDiv(d, line.delY, line.length), b = MulDiv(d, line.delX, line.length);
    line.x1 = AddChk(line.x1, a);
    line.x2 = AddChk(line.x2, a);
    line.y1 = SubChk(line.y1, b);
    line.y2 = SubChk(line.y2, b);
}

bool SegmentIntersection(const LineInfo& a, const LineInfo& b, PointInfo& meeting) {
    if (!RangesMeet(a.x1, a.x2, b.x1, b.x2) || !RangesMeet(a.y1, a.y2, b.y1, b.y2)) return false;
    const Crossing crossing(a, b);
    if (!crossing.LiesInBoth()) return false;
    meeting = crossing.Point(a, b, !IsLong(a) && !IsLong(b) && std::abs(crossing.ua) <= 100000);
    return true;
}

bool LineIntersection(const LineInfo& a, const LineInfo& b, PointInfo& meeting) {
    const Crossing crossing(a, b);
    if (crossing.den == 0) return false;
    meeting = crossing.Point(a, b, false);
    return true;
}

int LineAngleDeg(const LineInfo& line) {
    return Bearing(LineAngle(line));
}

PointInfo PointAtDistanceAngle(const PointInfo& origin, double distance, double degrees) {
    const double angle = DegToRad(degrees);
    return {AddChk(origin.x, Round(std::cos(angle) * distance)),
            AddChk(origin.y, Round(std::sin(angle) * distance)), 0};
}

double LineAngle(const LineInfo& line) {
    return std::atan2(double(line.delX), double(line.delY));
}

int ArcTanDeg(int num, int den) {
    const int64_t ratio = MulDiv(num, 32000, den);
    const auto above = std::upper_bound(gTanTable.begin() + 1, gTanTable.end(), std::abs(ratio));
    const int degrees = static_cast<int>(above - gTanTable.begin()) - 1;
    return ratio < 0 ? -degrees : degrees;
}

int CosDeg(int degrees) {
    return gCosTable[TableAngle(degrees)];
}

int SinDeg(int degrees) {
    return gSinTable[TableAngle(degrees)];
}

void AddArcPoints(std::span<PointInfo> points, int& index, const PointInfo& centre,
                  const PointInfo& start, const PointInfo& end, bool forward, int maxSweep) {
    const auto bearing = [&](const PointInfo& p) {
        return std::atan2(double(p.x) - centre.x, double(p.y) - centre.y);
    };
    const double startBearing = bearing(start), endBearing = bearing(end);
    const double radius = std::hypot(double(end.x) - centre.x, double(end.y) - centre.y);
    double sweep = (endBearing - startBearing) * 180 / std::numbers::pi;
    if (sweep < 0) sweep += 360;
    if (maxSweep > 0 && sweep > maxSweep) return;

    // Every ten degrees back from the end, none close to the start.
    const int between = Round(sweep - 3) / 10;
    const auto storeBetween = [&](int k) {
        const double angle = endBearing - k * 10 * std::numbers::pi / 180;
        const double x = centre.x + radius * std::sin(angle),
                     y = centre.y + radius * std::cos(angle);
        Store(points, index, {Round(x), Round(y), centre.z});
    };
    Store(points, index, forward ? start : end);
    for (int k = 1; k <= between; ++k) storeBetween(forward ? between + 1 - k : k);
    Store(points, index, forward ? end : start);
}

int GeomStrToInt(std::string_view text) {
    int value = 0;
    bool negative = false;
    for (const char c : text) {
        if (c == '-')
            negative = true;
        else if (c >= '0' && c <= '9')
            value = AddChk(MulChk(value, 10), c - '0');
        else if (c != ' ' && c != ',')
            break;
    }
    return negative ? -value : value;
}

int GeomStrToFixed(std::string_view text, int decimals, int minimum, int maximum, bool beep) {
    return minimum == maximum ? StrToFixed(text, decimals)
                              : StrToFixed(text, decimals, minimum, beep, maximum);
}

#pragma once
#include "IntegerGeometry.h"

// The same geometry in fractions of a unit, for what moves along lane paths. Curves keep whole
// control points.

struct PointInfoF {
    double x = 0, y = 0, z = 0;
    bool operator==(const PointInfoF&) const = default;
};

struct LineInfoF {
    union {
        PointInfoF p1{};
        struct {
            double x1, y1, z1;
        };
    };
    union {
        PointInfoF p2{};
        struct {
            double x2, y2, z2;
        };
    };
    double delX = 0, delY = 0, delZ = 0;
    double length = 0, length3d = 0;
};

struct StationInfoF {
    double station = 0, offset = 0;
    bool operator==(const StationInfoF&) const = default;
};

PointInfo RoundPointF(const PointInfoF& point);
inline PointInfoF PointToPointF(const PointInfo& point) {
    return {double(point.x), double(point.y), double(point.z)};
}
void CalcLineInfoF(LineInfoF& line);

// False, with the line's first point, for a line without length.
bool StationToPointF(const LineInfo& line, const StationInfoF& at, PointInfoF& point);
bool LineFStationToPointF(const LineInfoF& line, const StationInfoF& at, PointInfoF& point);
// FloatError without length
StationInfoF LineFPointToStation(const LineInfoF& line, const PointInfoF& point);

PointInfoF BezierPointAtDistanceF(const Bez& curve, double d);
PointInfoF BezierDirectionAtDistanceF(const Bez& curve, double d);
bool BezierStationToPointF(const Bez& curve, const StationInfoF& at, PointInfoF& point);
// A stretch of the curve, forty steps to its whole length. The array's last element is never
// written.
void AddBezierStretchPoints(std::span<PointInfo> points, int& index, const Bez& curve,
                            StationInfo from, StationInfo to);

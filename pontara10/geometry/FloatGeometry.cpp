#include "FloatGeometry.h"
#include "BezierSampling.h"
#include <cmath>
#include <cstdlib>

namespace {

template <typename Line>
bool PointAtStation(const Line& line, const StationInfoF& at, PointInfoF& point) {
    const double length = line.length;
    if (length == 0) {
        point = {double(line.p1.x), double(line.p1.y), double(line.p1.z)};
        return false;
    }
    point = {(line.delX * at.station + line.delY * at.offset) / length + line.x1,
             (line.delY * at.station - line.delX * at.offset) / length + line.y1,
             line.delZ * at.station / length + line.z1};
    return true;
}

PointInfoF OnTangent(const PointInfo& from, const PointInfo& towards, double station) {
    PointInfoF point;
    StationToPointF(LineBetween(from, towards), {station, 0}, point);
    return point;
}

PointInfoF Difference(const PointInfo& to, const PointInfo& from) {
    return {double(to.x) - from.x, double(to.y) - from.y, double(to.z) - from.z};
}

PointInfoF PointAt(const Bez& curve, double d, const CurvePosition& position) {
    switch (position.place) {
    case CurvePosition::Before: return OnTangent(curve[0], curve[1], d);
    case CurvePosition::Past: return OnTangent(curve[3], curve[2], position.length - d);
    case CurvePosition::On: break;
    }
    return PointToPointF(BezierPoint(curve, PointWeights(position.t)));
}

PointInfoF DirectionAt(const Bez& curve, const CurvePosition& position) {
    const auto& [p0, p1, p2, p3] = curve;
    switch (position.place) {
    case CurvePosition::Before: return Difference(p1, p0);
    case CurvePosition::Past: return Difference(p3, p2);
    case CurvePosition::On: break;
    }
    const BezierWeights weights = DerivativeWeights(position.t);
    return {100 * weights.Of(p0.x, p1.x, p2.x, p3.x), 100 * weights.Of(p0.y, p1.y, p2.y, p3.y),
            100 * weights.Of(p0.z, p1.z, p2.z, p3.z)};
}

} // namespace

PointInfo RoundPointF(const PointInfoF& point) {
    return {Round(point.x), Round(point.y), Round(point.z)};
}

void CalcLineInfoF(LineInfoF& line) {
    line.delX = line.x2 - line.x1;
    line.delY = line.y2 - line.y1;
    line.delZ = line.z2 - line.z1;
    const double plane = line.delX * line.delX + line.delY * line.delY;
    line.length = std::sqrt(plane);
    line.length3d = std::sqrt(plane + line.delZ * line.delZ);
}

bool StationToPointF(const LineInfo& line, const StationInfoF& at, PointInfoF& point) {
    return PointAtStation(line, at, point);
}

bool LineFStationToPointF(const LineInfoF& line, const StationInfoF& at, PointInfoF& point) {
    return PointAtStation(line, at, point);
}

StationInfoF LineFPointToStation(const LineInfoF& line, const PointInfoF& point) {
    const double dx = point.x - line.x1, dy = point.y - line.y1;
    return {DivChk(dx * line.delX + dy * line.delY, line.length),
            DivChk(dx * line.delY - dy * line.delX, line.length)};
}

PointInfoF BezierPointAtDistanceF(const Bez& curve, double d) {
    return PointAt(curve, d, FindAtDistance(curve, d));
}

PointInfoF BezierDirectionAtDistanceF(const Bez& curve, double d) {
    return DirectionAt(curve, FindAtDistance(curve, d));
}

bool BezierStationToPointF(const Bez& curve, const StationInfoF& at, PointInfoF& point) {
    const CurvePosition position = FindAtDistance(curve, at.station);
    const PointInfoF direction = DirectionAt(curve, position);
    LineInfoF line;
    line.p1 = PointAt(curve, at.station, position);
    line.p2 = {line.x1 + direction.x, line.y1 + direction.y, line.z1 + direction.z};
    CalcLineInfoF(line);
    return LineFStationToPointF(line, {0, at.offset}, point);
}

void AddBezierStretchPoints(std::span<PointInfo> points, int& index, const Bez& curve,
                            StationInfo from, StationInfo to) {
    const int highest = static_cast<int>(points.size()) - 1;
    const auto store = [&](StationInfo at) {
        if (index >= highest) return false;
        points[index++] = BezierStationToPoint(curve, at);
        return true;
    };
    const int length = BezierLength(curve);
    if (!store(from) || length == 0) return;

    const int along = SubChk(to.station, from.station), across = SubChk(to.offset, from.offset);
    const int steps = MulDiv(std::abs(along), 40, length);
    for (int k = 1; k < steps; ++k) {
        if (!store(
                {from.station + MulDiv(along, k, steps), from.offset + MulDiv(across, k, steps)}))
            return;
    }
    store(to);
}

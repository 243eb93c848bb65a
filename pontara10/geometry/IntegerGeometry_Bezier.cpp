#include "BezierSampling.h"
#include <cmath>
#include <cstdlib>

namespace {

constexpr int steps = 10;

template <BezierWeights (*weights)(double)>
constexpr std::array<BezierWeights, steps + 1> SampleWeights() {
    std::array<BezierWeights, steps + 1> samples{};
    for (int i = 0; i <= steps; ++i) samples[i] = weights(i / 10.0);
    return samples;
}
constexpr auto pointSamples = SampleWeights<PointWeights>();
constexpr auto derivativeSamples = SampleWeights<DerivativeWeights>();

double Speed(const Bez& curve, int sample) {
    const PlaneVector v = BezierDerivative(curve, derivativeSamples[sample]);
    return std::sqrt(v.x * v.x + v.y * v.y);
}

PointInfo Difference(const PointInfo& to, const PointInfo& from) {
    return {SubChk(to.x, from.x), SubChk(to.y, from.y), SubChk(to.z, from.z)};
}

// Outside the curve its end tangents go on.
PointInfo PointAt(const Bez& curve, int d, const CurvePosition& position) {
    switch (position.place) {
    case CurvePosition::Before: return StationToPoint(LineBetween(curve[0], curve[1]), {d, 0});
    case CurvePosition::Past:
        return StationToPoint(LineBetween(curve[3], curve[2]), {Round(position.length - d), 0});
    case CurvePosition::On: break;
    }
    return BezierPoint(curve, PointWeights(position.t));
}

PointInfo DirectionAt(const Bez& curve, const CurvePosition& position) {
    switch (position.place) {
    case CurvePosition::Before: return Difference(curve[1], curve[0]);
    case CurvePosition::Past: return Difference(curve[3], curve[2]);
    case CurvePosition::On: break;
    }
    const PlaneVector direction = BezierDerivative(curve, DerivativeWeights(position.t));
    return {Round(100 * direction.x), Round(100 * direction.y), 0};
}

} // namespace

PointInfo BezierPoint(const Bez& curve, const BezierWeights& weights) {
    const auto& [a, b, c, d] = curve;
    return {Round(weights.Of(a.x, b.x, c.x, d.x)), Round(weights.Of(a.y, b.y, c.y, d.y)),
            Round(weights.Of(a.z, b.z, c.z, d.z))};
}

PlaneVector BezierDerivative(const Bez& curve, const BezierWeights& weights) {
    const auto& [a, b, c, d] = curve;
    return {weights.Of(a.x, b.x, c.x, d.x), weights.Of(a.y, b.y, c.y, d.y)};
}

CurvePosition FindAtDistance(const Bez& curve, double d) {
    if (d < 0) return {CurvePosition::Before};
    double length = 0, speed = Speed(curve, 0);
    for (int i = 1; i <= steps; ++i) {
        const double nextSpeed = Speed(curve, i), next = length + (speed + nextSpeed) / 20;
        if (d <= next && next > length)
            return {CurvePosition::On, i / 10.0 - (next - d) / (next - length) * 0.1};
        length = next;
        speed = nextSpeed;
    }
    return {CurvePosition::Past, 0, length};
}

int BezierLength(const Bez& curve) {
    double between = 0;
    for (int i = 1; i < steps; ++i) between += Speed(curve, i);
    return Round((Speed(curve, 0) + Speed(curve, steps)) / 20 + between / 10);
}

PointInfo BezierPointAtDistance(int d, const Bez& curve) {
    return PointAt(curve, d, FindAtDistance(curve, d));
}

PointInfo BezierDirectionAtDistance(int d, const Bez& curve) {
    return DirectionAt(curve, FindAtDistance(curve, d));
}

PointInfo BezierStationToPoint(const Bez& curve, StationInfo at) {
    const CurvePosition position = FindAtDistance(curve, at.station);
    const PointInfo onCurve = PointAt(curve, at.station, position),
                    direction = DirectionAt(curve, position);
    const PointInfo ahead{AddChk(onCurve.x, direction.x), AddChk(onCurve.y, direction.y),
                          AddChk(onCurve.z, direction.z)};
    PointInfo point = StationToPoint(LineBetween(onCurve, ahead), {0, at.offset});
    point.z = onCurve.z;
    return point;
}

void AddBezierPoints(std::span<PointInfo> points, int& index, const Bez& curve) {
    for (const BezierWeights& weights : pointSamples) {
        if (index < 0 || static_cast<std::size_t>(index) >= points.size())
            ThrowRangeError("array index");
        points[index++] = BezierPoint(curve, weights);
    }
}

void MakeJoiningBezier(Bez& curve, const LineInfo& a, const LineInfo& b, int minHandle) {
    const PointInfo p0 = curve[0], p3 = curve[3];
    const StationInfo p0OnA = PointToStation(a, p0), p3OnB = PointToStation(b, p3);
    int turn = LineAngleDeg(a) - LineAngleDeg(b);
    if (turn < -180) turn += 360;
    if (turn >= 180) turn -= 360;
    turn = std::abs(turn);

    int handle0 = 0, handle3 = 0;
    if (turn <= 24) { // back to where it came from
        handle0 = std::abs(PointToStation(a, p3).offset) / 2;
        handle3 = std::abs(PointToStation(b, p0).offset) / 2;
    } else if (turn < 150) {
        PointInfo corner;
        LineIntersection(a, b, corner);
        handle0 = Round(0.4 * SubChk(PointToStation(a, corner).station, p0OnA.station));
        handle3 = Round(0.4 * SubChk(PointToStation(b, corner).station, p3OnB.station));
    } else { // nearly straight on
        const double part = (180 - turn) * 0.4 / 90 + 0.1;
        handle0 = Round(part * SubChk(PointToStation(a, p3).station, p0OnA.station));
        handle3 = Round(part * SubChk(PointToStation(b, p0).station, p3OnB.station));
    }
    curve[1] = StationToPoint(a, {AddChk(p0OnA.station, std::max(handle0, minHandle)), 0});
    curve[2] = StationToPoint(b, {AddChk(p3OnB.station, std::max(handle3, minHandle)), 0});
}

#include "WarrantCurve.h"
#include <algorithm>

namespace ostrel {

void QuadraticWarrantCurve::Tabulate() {
    constexpr int kCurvedPoints = 98;
    const double step = std::max(0.0, xLimit - xStart) * (1.0 / kCurvedPoints);
    xValues.clear();
    yValues.clear();
    for (int point = 0; point < kCurvedPoints; ++point) {
        xValues.push_back(xStart + point * step);
        yValues.push_back(Value(xValues.back()));
    }
    xValues.insert(xValues.end(), {xLimit, std::max(xMax, xLimit)});
    yValues.insert(yValues.end(), {yFloor, yFloor});
    pointCount = kCurvedPoints + 2;
}

void PiecewiseWarrantCurve::Clear() {
    xValues.clear();
    yValues.clear();
    pointCount = 0;
}

void PiecewiseWarrantCurve::AddPoint(double x, double y) {
    if (!xValues.empty() && xValues.back() == x) return;
    xValues.push_back(x);
    yValues.push_back(y);
    ++pointCount;
}

double PiecewiseWarrantCurve::Value(double x) const {
    if (pointCount < 2) return pointCount ? yValues.front() : 0;
    int end = 1;
    while (end < pointCount - 1 && x >= xValues[end]) ++end;
    const int start = end - 1;
    return yValues[start] +
           (yValues[end] - yValues[start]) * (x - xValues[start]) / (xValues[end] - xValues[start]);
}

} // namespace ostrel

#pragma once
#include "IntegerGeometry.h"

// Curves are measured at eleven samples, t = 0, 0.1 ... 1, joined by trapezoids. Both kernels share
// the measure.

struct PlaneVector {
    double x, y;
};

// The weights that the four control points have at t.
struct BezierWeights {
    double p0, p1, p2, p3;
    double Of(int32_t c0, int32_t c1, int32_t c2, int32_t c3) const {
        return p0 * c0 + p1 * c1 + p2 * c2 + p3 * c3;
    }
};
constexpr BezierWeights PointWeights(double t) {
    const double t2 = t * t, t3 = t2 * t;
    return {1 - 3 * t + 3 * t2 - t3, 3 * t - 6 * t2 + 3 * t3, 3 * t2 - 3 * t3, t3};
}
constexpr BezierWeights DerivativeWeights(double t) {
    const double t2 = t * t;
    return {-3 + 6 * t - 3 * t2, 3 - 12 * t + 9 * t2, 6 * t - 9 * t2, 3 * t2};
}

PointInfo BezierPoint(const Bez& curve, const BezierWeights& weights); // rounded
PlaneVector BezierDerivative(const Bez& curve, const BezierWeights& weights);

// Where a distance along the curve lies: before it, on it at t, or past its end.
struct CurvePosition {
    enum Place : uint8_t { Before, On, Past } place;
    double t = 0;
    double length = 0; // of the whole curve, when the distance is past the end
};
CurvePosition FindAtDistance(const Bez& curve, double d);

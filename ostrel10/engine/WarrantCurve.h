#pragma once
#include <algorithm>
#include <string>
#include <vector>

namespace ostrel {

// The least minor-street volume over the major street's, with all that its chart needs.
class WarrantCurve {
public:
    virtual ~WarrantCurve() = default;
    virtual double Value(double x) const = 0;
    double GetFirstX() const { return xValues.empty() ? 0 : xValues.front(); }
    virtual void Tabulate() {} // fills the points to draw

    double xMin = 0, xMax = 1500, yMin = 0, yMax = 500, xStep = 100, yStep = 100;
    std::string title = "Warrant", subtitle, curveName = "Warrant Curve", xAxisTitle = "X axis",
                yAxisTitle = "Y axis";
    std::vector<double> xValues, yValues;
    int pointCount = 0;
};

// y = coefA x² - coefB x + coefC, but never below yFloor; where the parabola would rise again, the
// floor goes on. It is drawn from xStart, but holds below it too.
struct Quadratic {
    double coefA = 0, coefB = 0, coefC = 200, xStart = 0, xLimit = 500, yFloor = 100;
};

class QuadraticWarrantCurve : public WarrantCurve, public Quadratic {
public:
    void SetShape(const Quadratic& shape) { static_cast<Quadratic&>(*this) = shape; }
    double Value(double x) const override {
        const bool risesAgain = x > xLimit && 2 * coefA * x >= coefB;
        return risesAgain ? yFloor : std::max(coefA * x * x - coefB * x + coefC, yFloor);
    }
    void Tabulate() override;
};

// Straight between its points; the first and the last stretch go on beyond them.
class PiecewiseWarrantCurve : public WarrantCurve {
public:
    void Clear();
    void AddPoint(double x, double y); // not at the x of the last
    double Value(double x) const override;
};

} // namespace ostrel

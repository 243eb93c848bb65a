#include "WarrantCharts.h"
#include "StoredText.h"

namespace ostrel {

namespace {

using Mark = ChartSeries::Mark;
const QColor kCurveColour(160, 32, 240), kOtherCurves(200, 200, 200), kWarranted(0, 255, 0),
    kUnwarranted(255, 0, 0);
constexpr const char* kLaneNames[] = {"1 Major, 1 Minor", "1 Major, 2+ Minor", "2+ Major, 1 Minor",
                                      "2+ Major, 2+ Minor"};

// A figure of the standard: its axes at full and at reduced volumes, and its four curves.
struct Figure {
    struct Axes {
        int xMin, xMax, yMax;
    } axes[2];
    const LaneCurves& curves;
};
constexpr Figure kFourHours = {{{300, 1400, 500}, {200, 1000, 400}}, kFourHourLaneCurves};
constexpr Figure kPeakHour = {{{400, 1800, 600}, {300, 1300, 500}}, kPeakHourLaneCurves};

ChartContent SetupChart(const WarrantCurve& curve) {
    ChartContent chart{
        .titles = {ShownText(curve.title)},
        .horizontal = {ShownText(curve.xAxisTitle), {{curve.xMin, curve.xMax}}, curve.xStep, 0},
        .vertical = {ShownText(curve.yAxisTitle), {{curve.yMin, curve.yMax}}, curve.yStep, 0},
        .background = {252, 252, 255},
        .titleFont = "Arial Rounded MT Bold"};
    if (!curve.subtitle.empty()) chart.titles << ShownText(curve.subtitle);
    chart.Add({.name = "Warrant Curve", .colour = kCurveColour, .penWidth = 2, .z = 1});
    return chart;
}

ChartContent ShowCurve(WarrantCurve& curve) {
    ChartContent chart = SetupChart(curve);
    curve.Tabulate();
    chart.series.front().name = ShownText(curve.curveName);
    for (int i = 0; i < curve.pointCount; ++i)
        chart.series.front().points.emplace_back(curve.xValues.at(i), curve.yValues.at(i));
    return chart;
}

// An hour beyond an axis is drawn just inside its end.
void Plot(ChartContent& chart, const HourPoints& hours, const char* name, const QColor& colour,
          Mark mark, double size, int inset) {
    const auto within = [inset](double value, const ChartAxis& axis) {
        return value > axis.range->second ? std::trunc(axis.range->second) - inset : value;
    };
    ChartSeries& series = chart.Add({ChartSeries::Kind::Points, name, colour, 1, mark, size});
    for (const HourPoint& hour : hours)
        series.points.emplace_back(within(hour.majorVolume, chart.horizontal),
                                   within(hour.minorVolume, chart.vertical));
}

void PlotHourPoints(ChartContent& chart, const VolumeCurveCriterion& criterion) {
    Plot(chart, criterion.metHours, "Warranted", kWarranted, Mark::Square, 8, 4);
    Plot(chart, criterion.unmetHours, "Unwarranted", kUnwarranted, Mark::Circle, 6, 3);
}

ChartContent LaneCurvesChart(const char* title, const Figure& figure,
                             VolumeCurveCriterion& criterion, const Intersection& intersection) {
    const bool reduced = intersection.siteInfo.lowPopulation.IsSet() ||
                         intersection.GetMaxMajorSpeedLimit() > 40 ||
                         intersection.GetMaxMajorPct85Speed() > 40;
    const auto& [xMin, xMax, yMax] = figure.axes[criterion.IsReducedVolumeCase()];
    ChartContent chart = SetupChart(criterion.GetCurve());
    chart.titles = {
        title,
        reduced
            ? "Community Population Less Than 10,000 or Major Street Approach Speed Above 40 mph"
            : "Community Population Greater Than 10,000 and Major Street Approach Speed Below 40 "
              "mph"};
    chart.horizontal.range = {xMin, xMax};
    chart.vertical.range = {0, yMax};
    chart.horizontal.step = chart.vertical.step = 100;
    PlotHourPoints(chart, criterion);
    const int own =
        2 * (intersection.GetMajorLaneCategory() != 1) + (intersection.GetMinorLaneCategory() != 1);
    for (int lanes = 0; lanes < 4; ++lanes) {
        QuadraticWarrantCurve curve;
        curve.SetShape(figure.curves[criterion.IsReducedVolumeCase()][lanes / 2][lanes % 2]);
        const bool isOwn = lanes == own;
        ChartSeries& series = chart.Add({.name = kLaneNames[lanes],
                                         .colour = isOwn ? kCurveColour : kOtherCurves,
                                         .penWidth = isOwn ? 2.0 : 1.0,
                                         .z = isOwn ? 1 : -1});
        for (double x = curve.xStart; x < xMax; x += 2)
            series.points.emplace_back(x, curve.Value(x));
    }
    return chart;
}

} // namespace

ChartContent FourHourChart(VolumeCurveCriterion& criterion, const Intersection& intersection) {
    return LaneCurvesChart("Four-Hour Vehicular Volume", kFourHours, criterion, intersection);
}

ChartContent PeakHourChart(VolumeCurveCriterion& criterion, const Intersection& intersection) {
    return LaneCurvesChart("Peak Hour Vehicular Volume", kPeakHour, criterion, intersection);
}

ChartContent HoursAgainstCurve(VolumeCurveCriterion& criterion) {
    ChartContent chart = ShowCurve(criterion.GetCurve());
    PlotHourPoints(chart, criterion);
    return chart;
}

ChartContent PedestrianPeakChart(VolumeCurveCriterion& peakPart) {
    ChartContent chart = ShowCurve(peakPart.GetCurve());
    if (peakPart.peakHours.empty()) return chart;
    Plot(chart, {peakPart.peakHours.front()},
         peakPart.met ? "Peak Ped-Warranted" : "Peak Ped-Unwarranted",
         peakPart.met ? kWarranted : kUnwarranted, Mark::Triangle, 12, 8);
    return chart;
}

} // namespace ostrel

#include "WarrantCharts.h"
#include "StoredText.h"

namespace ostrel {

namespace {

using Mark = ChartSeries::Mark;
const QColor kCurveColour(160, 32, 240), kOtherCurves(200, 200, 200), kWarranted(0, 255, 0),
    kUnwarranted(255, 0, 0);
constexpr const char* kLaneNames[] = {"1 Major, 1 Minor", "1 Major, 2+ Minor", "2+ Major, 1 Minor",
                                      "2+ Major, 2+ Minor"};

// A figure of the standard as it is drawn: y = c - b x + a x², but not below the floor. The
// criteria decide by curves of their own.
struct Figure {
    int xMin, xMax, yMax;
    struct Curve {
        int first, step;
        double c, b, a, floor;
    } curves[4];
};
constexpr Figure kFourHours[] = { // at full and at reduced volumes
    {300,
     1400,
     500,
     {{400, 2, 557.978, 0.73003, 0.00027, 80},
      {400, 5, 643.445, 0.73144, 0.00023, 115},
      {400, 5, 643.445, 0.73144, 0.00023, 80},
      {470, 5, 858.973, 0.97877, 0.00031, 115}}},
    {200,
     1000,
     400,
     {{270, 5, 396.803, 0.7693, 0.00044, 60},
      {280, 5, 457.134, 0.76954, 0.00037, 80},
      {280, 5, 457.134, 0.76954, 0.00037, 60},
      {330, 5, 614.734, 1.03083, 0.00049, 80}}}};
constexpr Figure kPeakHour[] = {{400,
                                 1800,
                                 600,
                                 {{450, 5, 734.125, 0.74072, 0.00021, 100},
                                  {510, 5, 809.779, 0.67328, 0.00015, 150},
                                  {510, 5, 809.779, 0.67328, 0.00015, 100},
                                  {610, 5, 1081.658, 0.93419, 0.00023, 150}}},
                                {300,
                                 1300,
                                 500,
                                 {{320, 5, 529.197, 0.80083, 0.00035, 75},
                                  {360, 5, 586.099, 0.73111, 0.00025, 100},
                                  {360, 5, 586.099, 0.73111, 0.00025, 75},
                                  {420, 5, 762.05, 0.95887, 0.00033, 100}}}};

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

ChartContent LaneCurvesChart(const char* title, const Figure (&figures)[2],
                             VolumeCurveCriterion& criterion, const Intersection& intersection) {
    const bool reduced = intersection.siteInfo.lowPopulation.IsSet() ||
                         intersection.GetMaxMajorSpeedLimit() > 40 ||
                         intersection.GetMaxMajorPct85Speed() > 40;
    const Figure& figure = figures[criterion.IsReducedVolumeCase()];
    ChartContent chart = SetupChart(criterion.GetCurve());
    chart.titles = {
        title,
        reduced
            ? "Community Population Less Than 10,000 or Major Street Approach Speed Above 40 mph"
            : "Community Population Greater Than 10,000 and Major Street Approach Speed Below 40 "
              "mph"};
    chart.horizontal.range = {figure.xMin, figure.xMax};
    chart.vertical.range = {0, figure.yMax};
    chart.horizontal.step = chart.vertical.step = 100;
    PlotHourPoints(chart, criterion);
    const int own =
        2 * (intersection.GetMajorLaneCategory() != 1) + (intersection.GetMinorLaneCategory() != 1);
    for (int lanes = 0; lanes < 4; ++lanes) {
        const auto& [first, step, c, b, a, floor] = figure.curves[lanes];
        const bool isOwn = lanes == own;
        ChartSeries& series = chart.Add({.name = kLaneNames[lanes],
                                         .colour = isOwn ? kCurveColour : kOtherCurves,
                                         .penWidth = isOwn ? 2.0 : 1.0,
                                         .z = isOwn ? 1 : -1});
        for (int x = first; x < figure.xMax; x += step)
            series.points.emplace_back(x, std::max(c - b * x + a * (x * x), floor));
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
         peakPart.met ? "Peak Ped-Warranted" : "Peak Ped-Unwarrented",
         peakPart.met ? kWarranted : kUnwarranted, Mark::Triangle, 12, 8);
    return chart;
}

} // namespace ostrel

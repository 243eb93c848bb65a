#include "GradeCrossingCriterion.h"
#include "TextFields.h"

namespace ostrel {
namespace {

using Points = std::vector<std::pair<double, double>>;
struct DistanceBand {
    int32_t fartherThan; // feet
    Points oneLane, moreLanes;
};

const DistanceBand& BandOf(int32_t trackDistance) {
    static const DistanceBand kBands[] = {
        {120,
         {{50, 225}, {100, 190}, {200, 140}, {300, 60}, {400, 45}, {500, 25}, {800, 25}},
         {{100, 325}, {200, 220}, {300, 145}, {400, 45}, {500, 25}, {800, 25}}},
        {100,
         {{50, 190}, {100, 160}, {200, 110}, {300, 55}, {400, 45}, {500, 25}, {800, 25}},
         {{100, 260}, {200, 200}, {300, 125}, {400, 45}, {500, 25}, {800, 25}}},
        {80,
         {{50, 160}, {100, 145}, {200, 100}, {300, 55}, {400, 45}, {500, 25}, {800, 25}},
         {{100, 225}, {200, 150}, {300, 80}, {400, 45}, {500, 25}, {800, 25}}},
        {60,
         {{50, 145}, {100, 125}, {200, 70}, {300, 45}, {400, 27}, {500, 25}, {800, 25}},
         {{100, 190}, {200, 75}, {300, 50}, {400, 27}, {500, 25}, {800, 25}}},
        {40,
         {{50, 70}, {100, 50}, {200, 25}, {800, 25}},
         {{50, 75}, {100, 45}, {200, 25}, {800, 25}}},
        {0,
         {{50, 60}, {100, 30}, {200, 25}, {800, 25}},
         {{50, 60}, {100, 30}, {200, 25}, {800, 25}}}};
    return *std::find_if(kBands, std::end(kBands) - 1, [&](const DistanceBand& band) {
        return trackDistance > band.fartherThan;
    });
}

} // namespace

double RailTrafficFactor(int32_t trainsPerDay) {
    constexpr std::pair<int32_t, double> kUpTo[] = {
        {1, 0.67}, {2, 0.91}, {5, 1.00}, {8, 1.18}, {11, 1.25}};
    for (const auto& [trains, factor] : kUpTo)
        if (trainsPerDay <= trains) return factor;
    return 1.33;
}

double BusFactor(double percent) {
    if (percent <= 0) return 1;
    if (percent <= 2) return 1 + 0.045 * percent;
    if (percent <= 4) return 1.09 + 0.05 * (percent - 2);
    if (percent <= 6) return 1.19 + 0.065 * (percent - 4);
    return 1.32;
}

double TruckFactor(double percent, int32_t trackDistance) {
    struct Row {
        double below, nearTrack, farTrack;
    };
    constexpr Row kRows[] = {{2.5, 0.50, 0.50},  {7.5, 0.75, 0.75},  {12.5, 1.00, 1.00},
                             {17.5, 2.30, 1.15}, {22.5, 2.70, 1.35}, {27.5, 3.28, 1.64},
                             {100, 4.18, 2.09}};
    const Row& row = *std::find_if(kRows, std::end(kRows) - 1,
                                   [&](const Row& each) { return percent < each.below; });
    return trackDistance < 70 ? row.nearTrack : row.farTrack;
}

void GradeCrossingCriterion::BuildCurve() {
    const Approach* crossing = intersection ? intersection->FindGradeCrossingApproach() : nullptr;
    const bool oneLane = !crossing || crossing->railCrossingLanes < 2;
    curve.title = "Warrant 9, Intersection near a Grade Crossing";
    curve.subtitle = oneLane ? "One Approach Lane at the Track Crossing"
                             : "Two or More Approach Lanes at the Track Crossing";
    curve.curveName = "Warrant 9 Curve";
    curve.xAxisTitle = "Major Street - Vehicles Per Hour - Total of Both Approaches (VPH)";
    curve.yAxisTitle = "Minor Street, Crossing Approach - Equivalent (VPH)";
    curve.xMax = 800;
    curve.yMax = 350;
    curve.yStep = 50;
    curve.Clear();
    const DistanceBand& band = BandOf(crossing ? crossing->trackDistance.value : 130);
    for (const auto& [x, y] : oneLane ? band.oneLane : band.moreLanes) curve.AddPoint(x, y);
}

bool GradeCrossingCriterion::Stop(std::string reason) {
    statusText = std::move(reason);
    return false;
}

int32_t GradeCrossingCriterion::BusiestHour(const Approach& crossing) const {
    int32_t busiest = 0;
    double most = 0;
    for (int32_t hour = 0; hour < 24; ++hour) {
        if (!crossing.unknownTrainArrivalTimes.IsSet() &&
            crossing.GetTrainVolumeInHour(hour * kHour) <= 0)
            continue;
        if (const double entering = intersection->GetTotalVolumeInHour(hour * kHour);
            entering >= most) {
            most = entering;
            busiest = hour;
        }
    }
    return busiest;
}

bool GradeCrossingCriterion::Evaluate() {
    met = false;
    metHours.clear();
    unmetHours.clear();
    BuildCurve(); // also without a crossing, or its chart would show the last intersection's
    if (!intersection) return Stop("No intersection");
    const Approach* crossing = intersection->FindGradeCrossingApproach();
    if (!crossing)
        return Stop(intersection->HasGradeCrossing()
                        ? "No approach lanes with a railroad grade crossing"
                        : "No approach with a railroad grade crossing");
    const int32_t distance = crossing->trackDistance.value, trains = crossing->GetTrainsPerDay();
    if (distance > 140)
        return Stop("The distance from the rail track to intersection is more than 140 feet");
    if (trains == 0) return Stop("No rail traffic");

    evaluatedHour = BusiestHour(*crossing);
    const Time start = evaluatedHour * kHour;
    const double adjustment = RailTrafficFactor(trains) *
                              TruckFactor(crossing->trucksPercentage.value, distance) *
                              BusFactor(crossing->busesPercentage.value);
    const double major = intersection->GetMajorVolumeInHour(start),
                 equivalent = crossing->GetVolumeInHour(start) * adjustment;
    const bool onTheCurve = major >= curve.GetFirstX();
    met = onTheCurve && CurveValue(major) <= equivalent;
    (met ? metHours : unmetHours).push_back({start, Truncated(major), Truncated(equivalent)});

    statusText = (met ? "The warrant is met at " : "The warrant is not met at ") +
                 std::to_string(evaluatedHour) + ":00";
    if (onTheCurve)
        statusText += " with minor-street volume adjustment factor " + Decimals(adjustment, 3);
    else
        statusText += ", the major street volume is less than " +
                      std::to_string(Truncated(curve.GetFirstX())) + " vph";
    return met;
}

} // namespace ostrel

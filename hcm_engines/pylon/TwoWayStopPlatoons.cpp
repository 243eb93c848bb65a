#include "TwoWayStopPotential.h"
#include <algorithm>
#include <cmath>

namespace pylon {

constexpr double platoonReach = 3168;           // feet, beyond which a platoon has dispersed
constexpr double feetPerSecond = 5280.0 / 3600; // in a mile an hour

// Time headway of platoon vehicles, seconds, by speed in miles an hour.
static double platoonHeadway(double speed) {
    struct Point {
        double speed, headway;
    };
    constexpr Point points[] = {{0, 0.5},   {9, 0.86}, {10, 0.9}, {15, 1.03},
                                {25, 1.35}, {30, 1.4}, {40, 1.5}, {50, 1.6}};
    const Point* const to = std::find_if(std::begin(points) + 1, std::end(points),
                                         [&](const Point& p) { return speed <= p.speed; });
    if (to == std::end(points)) return std::end(points)[-1].headway;
    const Point* const from = to - 1;
    return from->headway +
           (to->headway - from->headway) * (speed - from->speed) / (to->speed - from->speed);
}

static double platoonSpacing(const Approach& major) {
    // from a stop at 3.5 ft/s2
    const double reached = std::sqrt(2 * 3.5 * major.lengthOfUpstreamSignalSegment) / feetPerSecond;
    const double speed = std::min(double{major.speedOfUpstreamSignalSegment}, reached);
    return speed * feetPerSecond * platoonHeadway(speed);
}

static double platoonLength(const Approach& major, double vehicleLength) {
    const double vehicles = major.numberOfVehiclesInPlatoon;
    return platoonSpacing(major) * std::max(vehicles - 1, 0.0) + vehicles * vehicleLength;
}

double platoonPassageTime(const Approach& major, double vehicleLength) {
    const double distance = major.lengthOfUpstreamSignalSegment;
    const bool usable = approachPresent(major) && major.isUpstreamSignalPresent &&
                        major.doesUpstreamRefPhasePointToNode && distance >= 0 &&
                        distance <= platoonReach && major.speedOfUpstreamSignalSegment > 0;
    if (!usable) return notComputed;
    return platoonLength(major, vehicleLength) /
           (major.speedOfUpstreamSignalSegment * feetPerSecond);
}

double combinedPlatoonTime(const Intersection& node, double time1, double time2) {
    if (time1 == notComputed) return time2;
    if (time2 == notComputed) return time1;
    const Approach &major1 = node.majorApproach1, &major2 = node.majorApproach2;
    const double cycle = major1.cycleLengthOfUpstreamSignal;
    if (cycle <= 0 || cycle != major2.cycleLengthOfUpstreamSignal) return (time1 + time2) / 2;

    const auto start = [](const Approach& major) {
        return major.lengthOfUpstreamSignalSegment /
                   (major.speedOfUpstreamSignalSegment * feetPerSecond) +
               major.offsetCoordinatedUpstreamPhase;
    };
    // The second platoon comes `lag` after the first one, and the next first one after that.
    double lag = std::fmod(start(major2) - start(major1), cycle);
    if (lag < 0) lag += cycle;
    const auto together = [](double first, double second, double later) {
        return std::clamp(first - later, 0.0, second);
    };
    return time1 + time2 - together(time1, time2, lag) - together(time2, time1, cycle - lag);
}

} // namespace pylon

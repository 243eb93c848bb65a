#include "AllWayStopBasics.h"
#include "HcmRounding.h"
#include <cmath>

namespace stilt {

namespace {

double moveUpTime(int group) {
    if (group == 0) return 0;
    return group < 7 ? 2.0 : 2.3;
}

// The flow at which the lane's headway uses up the hour, found in steps of a hundredth of its own
// flow.
double laneCapacity(double flow, double headway) {
    if (!(flow > 0 && headway > 0)) return 0;
    const double step = flow / 100, limit = 3600 / headway;
    // less than one vehicle an hour
    if (limit / step > 400000) return roundHalfUp((std::ceil(limit / step) + 1) * step);
    double capacity = 0, used = 0;
    do {
        used = headway * capacity / 3600;
        capacity += step;
    } while (used < 1);
    return roundHalfUp(capacity);
}

double controlDelay(const Lane& lane, double hours) {
    const double x = lane.degreeOfUtilization;
    double waiting = 0;
    if (hours > 0) {
        const double root = (x - 1) * (x - 1) + lane.departureHeadway * x / (450 * hours);
        waiting = 900 * hours * ((x - 1) + std::sqrt(std::max(root, 0.0)));
    }
    return round1(lane.serviceTime + waiting + 5);
}

double queueLength(const Lane& lane, double hours) {
    const double headway = lane.departureHeadway, x = lane.degreeOfUtilization;
    if (headway == 0 || !(hours > 0)) return 0;
    const double root = headway * x / (150 * hours) + (x - 1) * (x - 1);
    return root < 0 ? 0 : round1((std::sqrt(root) + x - 1) * 900 * hours / headway);
}

char levelOfService(double delay) {
    if (!(delay > 0)) return '-';
    constexpr double upperBounds[] = {10, 15, 25, 35, 50};
    return static_cast<char>(
        'A' +
        (std::lower_bound(std::begin(upperBounds), std::end(upperBounds), delay) - upperBounds));
}

char laneLevelOfService(const Lane& lane) {
    if (lane.laneCapacity == 0) return 'N';
    if (lane.degreeOfUtilization > 1) return 'F';
    return levelOfService(lane.laneControlDelay);
}

void computeLane(Lane& lane, int group, double hours) {
    lane.laneCapacity = laneCapacity(lane.laneFlowRate, lane.departureHeadway);
    lane.serviceTime = round3(lane.departureHeadway - moveUpTime(group));
    lane.laneControlDelay = controlDelay(lane, hours);
    lane.laneLevelOfService = laneLevelOfService(lane);
    lane.queueLength95th = queueLength(lane, hours);
}

// An average weighted by flow, to a tenth of a second.
struct DelayAverage {
    double delays = 0, flows = 0;
    void add(double delay, double flow) { delays += delay * flow, flows += flow; }
    double value() const { return flows == 0 ? 0 : round1(delays / flows); }
};

void AggregateApproachAndIntersection(Intersection& node) {
    DelayAverage intersection;
    for (Approach& approach : approachesOf(node)) {
        DelayAverage average;
        for (const Lane& lane : lanesOf(approach))
            average.add(lane.laneControlDelay, lane.laneFlowRate);
        approach.controlDelay_approach = average.value();
        approach.levelOfService_approach = levelOfService(approach.controlDelay_approach);
        intersection.add(approach.controlDelay_approach, average.flows);
    }
    node.controlDelay_intersection = intersection.value();
    node.levelOfService_intersection = levelOfService(node.controlDelay_intersection);
}

} // namespace

void computeResults(Intersection& node) {
    for (Approach& approach : approachesOf(node))
        for (Lane& lane : lanesOf(approach))
            computeLane(lane, approach.GeometryGroupCode, node.lenghtOfAnalysisPeriod / 60);
    AggregateApproachAndIntersection(node);
}

} // namespace stilt

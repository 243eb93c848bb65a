#include "AllWayStopBasics.h"
#include "HcmRounding.h"
#include <cmath>

// The departure headway of a lane depends on which lanes of the other approaches have a vehicle
// waiting. With up to three lanes on each of three approaches there are 512 such states. Their
// saturation headway depends only on which approaches are occupied (the case) and on the number of
// occupied lanes, so states that agree in that are taken together.

namespace stilt {

namespace {

constexpr int mostPasses = 1000; // the method settles within ten; some records never do
constexpr double probabilityAdjustment = 0.01;

// Degree of conflict: nobody waits; somebody on the opposing approach, on one conflicting approach,
// on two of the three approaches, on all three.
enum Case { nobody, opposingOnly, oneConflicting, twoApproaches, allApproaches, caseCount };
constexpr int fewestLanes[caseCount] = {0, 1, 1, 2, 3};

Case caseOf(bool opposing, bool left, bool right) {
    const int approaches = opposing + left + right;
    if (approaches == 0) return nobody;
    if (approaches == 1) return opposing ? opposingOnly : oneConflicting;
    return approaches == 2 ? twoApproaches : allApproaches;
}

// Seconds by geometry group 0 to 6 and case.
constexpr double baseHeadways[7][caseCount] = {
    {0, 0, 0, 0, 0},
    {3.9, 4.7, 5.8, 7.0, 9.6},
    {3.9, 4.7, 5.8, 7.0, 9.6},
    {4.0, 4.8, 5.9, 7.1, 9.7},
    {4.3, 5.1, 6.2, 7.4, 10.0},
    {4.0, 4.8, 5.9, 7.1, 9.7},
    {4.5, 5.3, 6.4, 7.6, 10.2},
};
// Groups 7 and 8, by the number of occupied lanes from the fewest that the case can have; the last
// value holds for more.
constexpr double multilaneHeadways[2][caseCount][4] = {
    {{4.5, 4.5, 4.5, 4.5},
     {5.0, 6.2, 6.2, 6.2},
     {6.4, 7.2, 7.2, 7.2},
     {7.6, 7.8, 9.0, 9.0},
     {9.7, 9.7, 10.0, 11.5}},
    {{4.5, 4.5, 4.5, 4.5},
     {6.0, 6.8, 7.4, 7.4},
     {6.6, 7.3, 7.8, 7.8},
     {8.1, 8.7, 9.6, 12.3},
     {10.0, 11.1, 11.4, 13.3}},
};
double saturationHeadway(int group, Case conflict, int occupiedLanes) {
    if (group < 7) return baseHeadways[group][conflict];
    return multilaneHeadways[group - 7][conflict]
                            [std::min(occupiedLanes - fewestLanes[conflict], 3)];
}

struct OtherApproaches {
    Approach* opposing = nullptr;
    Approach* left = nullptr;
    Approach* right = nullptr;
};

constexpr bool AreOppositeLegs(std::size_t stepsApart) {
    return stepsApart == 4;
}

OtherApproaches othersOf(Intersection& node, const Approach& own) {
    std::array<Approach*, 3> others{};
    std::array<std::size_t, 3> steps{}; // clockwise from the own leg
    std::size_t count = 0;
    for (std::size_t k = 1; k < ring.size() && count < others.size(); ++k)
        if (Approach* const other =
                FindApproachByName(node, own.sortedApproachesRecordNames[k].view());
            other && other != &own) {
            others[count] = other;
            steps[count++] = k;
        }

    if (count == 3) return {.opposing = others[1], .left = others[0], .right = others[2]};
    if (count == 2 && AreOppositeLegs(steps[0])) return {.opposing = others[0], .right = others[1]};
    if (count == 2 && AreOppositeLegs(steps[1])) return {.opposing = others[1], .left = others[0]};
    if (count == 2) return {.left = others[0], .right = others[1]};
    if (count == 1 && AreOppositeLegs(steps[0])) return {.opposing = others[0]};
    return steps[0] < 4 ? OtherApproaches{.left = others[0]} : OtherApproaches{.right = others[0]};
}

// By the number of occupied lanes of an approach: the probability, and how many states can occur at
// all.
struct Occupancy {
    double probability[4] = {1, 0, 0, 0};
    int states[4] = {1, 0, 0, 0};
};

Occupancy occupancyOf(Approach* approach) {
    Occupancy result;
    if (!approach) return result;
    for (const Lane& lane : lanesOf(*approach)) {
        if (!(lane.laneFlowRate > 0)) continue;
        const double occupied = std::min(double{lane.degreeOfUtilization}, 1.0),
                     empty = 1 - occupied;
        for (int n = 3; n >= 0; --n) {
            const double before = n > 0 ? result.probability[n - 1] : 0;
            const int statesBefore = n > 0 ? result.states[n - 1] : 0;
            result.probability[n] = result.probability[n] * empty + before * occupied;
            result.states[n] =
                (empty != 0 ? result.states[n] : 0) + (occupied != 0 ? statesBefore : 0);
        }
    }
    return result;
}

double departureHeadway(const OtherApproaches& others, int group, double adjustment) {
    const Occupancy opposing = occupancyOf(others.opposing), left = occupancyOf(others.left),
                    right = occupancyOf(others.right);
    const auto forEachGroupOfStates = [&](auto visit) {
        for (int o = 0; o <= 3; ++o)
            for (int l = 0; l <= 3; ++l)
                for (int r = 0; r <= 3; ++r)
                    if (const int states = opposing.states[o] * left.states[l] * right.states[r];
                        states > 0)
                        visit(caseOf(o > 0, l > 0, r > 0), o + l + r, states,
                              opposing.probability[o] * left.probability[l] * right.probability[r]);
    };

    double sum[caseCount]{};
    forEachGroupOfStates([&](Case c, int, int, double probability) { sum[c] += probability; });

    // Waiting vehicles of several approaches come more often than independent arrivals would: each
    // state that can occur gets its part, counted over all states of its case.
    const double s2 = sum[opposingOnly], s3 = sum[oneConflicting], s4 = sum[twoApproaches],
                 s5 = sum[allApproaches];
    const double a = probabilityAdjustment;
    const double perState[caseCount] = {
        a * (s2 + 2 * s3 + 3 * s4 + 4 * s5), a * (s3 + 2 * s4 + 3 * s5 - s2) / 7,
        a * (s4 + 2 * s5 - 3 * s3) / 14, a * (s5 - 6 * s4) / 147, -10 * a * s5 / 343};

    double headway = 0;
    forEachGroupOfStates([&](Case c, int occupiedLanes, int states, double probability) {
        headway += (probability + states * perState[c]) *
                   (saturationHeadway(group, c, occupiedLanes) + adjustment);
    });
    return round3(headway);
}

// Answers whether the headway of every lane has converged.
bool HeadwayPass(Intersection& node, std::span<const OtherApproaches> others, bool final) {
    const std::span approaches = approachesOf(node);
    for (Approach& approach : approaches)
        for (Lane& lane : lanesOf(approach)) {
            const double x = lane.laneFlowRate * lane.previousDepartureHeadway / 3600;
            lane.degreeOfUtilization = round3(final ? x : std::min(x, 1.0));
        }
    for (std::size_t i = 0; i < approaches.size(); ++i)
        for (Lane& lane : lanesOf(approaches[i]))
            lane.departureHeadway = departureHeadway(others[i], approaches[i].GeometryGroupCode,
                                                     lane.headwayAdjustment);

    bool converged = true;
    for (Approach& approach : approaches)
        for (Lane& lane : lanesOf(approach)) {
            if (std::abs(lane.previousDepartureHeadway - lane.departureHeadway) > node.threshold)
                lane.previousDepartureHeadway = lane.departureHeadway;
            else
                lane.headwayConverged = true;
            converged &= lane.headwayConverged != 0;
        }
    return converged;
}

} // namespace

void iterateHeadways(Intersection& node) {
    const std::span approaches = approachesOf(node);
    std::array<OtherApproaches, 10> others;
    for (std::size_t i = 0; i < approaches.size(); ++i) {
        others[i] = othersOf(node, approaches[i]);
        for (Lane& lane : lanesOf(approaches[i])) {
            lane.previousDepartureHeadway = 3.2;
            lane.headwayConverged = false;
        }
    }
    int passes = 1;
    while (!HeadwayPass(node, others, false) && passes < mostPasses) ++passes;
    HeadwayPass(node, others, true); // once more, for utilizations above 1
    node.numberOfItererationsForConvergence = passes + 1;
}

} // namespace stilt

#include "TwoWayStopHeadways.h"
#include <algorithm>

namespace pylon {

namespace {

// One value for each number of through lanes a direction, 1 to 3; 0 where the method has none.
struct ByLanes {
    double values[3];
    double operator()(int lanes) const { return lanes >= 1 && lanes <= 3 ? values[lanes - 1] : 0; }
};

constexpr ByLanes majorLeft{4.1, 4.1, 5.3}, majorLeftFollowUp{2.2, 2.2, 3.1};
constexpr ByLanes majorUTurn{0, 6.9, 5.6}, majorUTurnFollowUp{0, 3.1, 2.3};
constexpr ByLanes wideMajorUTurn{0, 6.4, 5.6}, wideMajorUTurnFollowUp{0, 2.5, 2.3};

constexpr ByLanes minorLeft{7.1, 7.5, 6.4}, minorLeftFollowUp{3.5, 3.5, 3.8};
constexpr ByLanes minorLeftStage1{6.1, 6.5, 7.3}, minorLeftStage2{6.1, 6.5, 6.7};
constexpr ByLanes minorThrough{6.5, 6.5, 6.5}, minorThroughStage{5.5, 5.5, 5.5};
constexpr double minorThroughFollowUp = 4.0;
constexpr ByLanes minorRight{6.2, 6.9, 7.1}, minorRightFollowUp{3.3, 3.3, 3.9};

constexpr ByLanes heavyCritical{1.0, 2.0, 2.0}, heavyFollowUp{0.9, 1.0, 1.0};

constexpr double minorLeftThroughGrade = 0.2, minorRightGrade = 0.1; // seconds a percent
constexpr double teeRelief = 0.7; // seconds less for a left turn without opposing traffic

// Through lanes of the two major approaches: first is met first by a minor movement and opposes a
// major one.
struct MajorLanes {
    int first, other;
};

constexpr double orNotComputed(double value) {
    return value == 0 ? notComputed : value;
}

double ofOpposing(const ByLanes& table, MajorLanes lanes) {
    return orNotComputed(table(lanes.first == 0 ? lanes.other : lanes.first));
}
double ofFirstUsable(const ByLanes& table, MajorLanes lanes) {
    const double first = table(lanes.first);
    return orNotComputed(first != 0 ? first : table(lanes.other));
}
double ofBoth(const ByLanes& table, MajorLanes lanes) {
    const double a = table(lanes.first), b = table(lanes.other);
    return orNotComputed(a != 0 && b != 0 ? (a + b) / 2 : a + b);
}

double heavyVehicleFactor(const ByLanes& table, MajorLanes lanes) {
    if (lanes.first == 0 || lanes.other == 0)
        return orNotComputed(table(lanes.first + lanes.other));
    const double factor = ofBoth(table, lanes);
    return factor == notComputed ? 0 : factor;
}

struct BaseHeadways {
    double critical = notComputed, stage1 = notComputed, stage2 = notComputed,
           followUp = notComputed;
    double gradeFactor = 0;
    double relief = 0;
};

void setHeadways(const Approach& approach, Movement& movement, const BaseHeadways& base,
                 MajorLanes lanes) {
    if (!movementExists(approach, movement)) return;
    const double heavyVehicles = movement.proportionOfHeavyVehicles / 100;
    const double criticalFactor = heavyVehicleFactor(heavyCritical, lanes);
    const double followUpFactor = heavyVehicleFactor(heavyFollowUp, lanes);

    const auto critical = [&](double headway) {
        if (headway == notComputed || criticalFactor == notComputed) return notComputed;
        return headway + criticalFactor * heavyVehicles + base.gradeFactor * movement.grade -
               base.relief;
    };
    if (!movement.didUserChangeCriticalHeadway) movement._criticalHeadway = critical(base.critical);
    if (!movement.didUserChangeCriticalHeadwayStage1)
        movement._criticalHeadway_stage1 = critical(base.stage1);
    if (!movement.didUserChangeCriticalHeadwayStage2)
        movement._criticalHeadway_stage2 = critical(base.stage2);
    if (!movement.didUserChangeFollowUpHeadway)
        movement._followUpHeadway = base.followUp == notComputed || followUpFactor == notComputed
                                        ? notComputed
                                        : base.followUp + followUpFactor * heavyVehicles;
}

void setMajorHeadways(Approach& approach, MajorLanes lanes) {
    if (!approachPresent(approach)) return;
    const Movement& through = approach.movementThru;
    // feet, room to turn round at once
    const bool wide = double(through.numberOfLanes) * through.width >= 22;
    setHeadways(approach, approach.movementU,
                {.critical = ofOpposing(wide ? wideMajorUTurn : majorUTurn, lanes),
                 .followUp = ofOpposing(wide ? wideMajorUTurnFollowUp : majorUTurnFollowUp, lanes)},
                lanes);
    setHeadways(approach, approach.movementLeft,
                {.critical = ofOpposing(majorLeft, lanes),
                 .followUp = ofOpposing(majorLeftFollowUp, lanes)},
                lanes);
    setHeadways(approach, approach.movementThru, {}, lanes);
    setHeadways(approach, approach.movementRight, {}, lanes);
}

void setMinorHeadways(Approach& approach, MajorLanes lanes, bool tee) {
    if (!approachPresent(approach)) return;
    setHeadways(approach, approach.movementU, {}, lanes);
    setHeadways(approach, approach.movementLeft,
                {.critical = ofBoth(minorLeft, lanes),
                 .stage1 = orNotComputed(minorLeftStage1(lanes.first)),
                 .stage2 = orNotComputed(minorLeftStage2(lanes.other)),
                 .followUp = ofBoth(minorLeftFollowUp, lanes),
                 .gradeFactor = minorLeftThroughGrade,
                 .relief = tee ? teeRelief : 0},
                lanes);
    setHeadways(approach, approach.movementThru,
                {.critical = ofBoth(minorThrough, lanes),
                 .stage1 = orNotComputed(minorThroughStage(lanes.first)),
                 .stage2 = orNotComputed(minorThroughStage(lanes.other)),
                 .followUp = minorThroughFollowUp,
                 .gradeFactor = minorLeftThroughGrade},
                lanes);
    setHeadways(approach, approach.movementRight,
                {.critical = ofFirstUsable(minorRight, lanes),
                 .followUp = ofFirstUsable(minorRightFollowUp, lanes),
                 .gradeFactor = minorRightGrade},
                lanes);
}

int throughLanes(const Approach& major) {
    const Movement& through = major.movementThru;
    if (!approachPresent(major) || !movementExists(major, through)) return 0;
    return std::max(int{through.numberOfLanes}, 1); // it may use the lane of a turn
}

} // namespace

void computeHeadways(Intersection& node) {
    const bool tee = isTee(node);
    const int lanes1 = throughLanes(node.majorApproach1),
              lanes2 = throughLanes(node.majorApproach2);
    setMajorHeadways(node.majorApproach1, {lanes2, lanes1});
    setMajorHeadways(node.majorApproach2, {lanes1, lanes2});
    setMinorHeadways(node.minorApproach1, {lanes1, lanes2}, tee);
    setMinorHeadways(node.minorApproach2, {lanes2, lanes1}, tee);
}

} // namespace pylon

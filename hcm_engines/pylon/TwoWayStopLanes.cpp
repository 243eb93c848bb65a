#include "TwoWayStopResults.h"
#include <algorithm>
#include <array>
#include <cmath>

namespace pylon {

namespace {

constexpr int tableLanes = 10;
enum Turn { leftTurn, through, rightTurn };

// A minor movement as its lanes see it. Left and through may cross in two stages.
struct LaneUser {
    bool exists;
    double capacity;
    double flow;
};
using LaneUsers = std::array<LaneUser, 3>;

LaneUsers laneUsers(const Approach& minor) {
    const Movement &left = minor.movementLeft, &thru = minor.movementThru,
                   &right = minor.movementRight;
    return {{{movementExists(minor, left), left._movementCapacity_TwoStage, left._flowRate},
             {movementExists(minor, thru), thru._movementCapacity_TwoStage, thru._flowRate},
             {movementExists(minor, right), right._movementCapacity, right._flowRate}}};
}

// A movement takes twice the share in lanes of its own that it takes in lanes that it only joins.
void setProportions(Approach& minor) {
    for (int turn = leftTurn; turn <= rightTurn; ++turn) {
        const auto weight = [&](int lane) {
            if (!minor.table_MovementsPresentInLane[lane][turn]) return 0.0;
            return minor.table_PrimaryMovementInLane[lane][turn] ? 2.0 : 1.0;
        };
        double total = 0;
        for (int lane = 0; lane < tableLanes; ++lane) total += weight(lane);
        for (int lane = 0; lane < tableLanes; ++lane)
            minor.table_ProportionMovementInLane[lane][turn] = total > 0 ? weight(lane) / total : 0;
    }
}

// Those who use one lane, each with the part of its flow that does so.
LaneUsers usersOfLane(int lane, const Approach& minor) {
    LaneUsers users = laneUsers(minor);
    for (int turn = leftTurn; turn <= rightTurn; ++turn) {
        users[turn].flow *= minor.table_ProportionMovementInLane[lane][turn];
        users[turn].exists = users[turn].flow > 0;
    }
    return users;
}

// Traffic that can't leave closes the lane for the movements behind it.
bool laneHasFailedMovement(const Approach& minor, const LaneUsers& users) {
    const double capacities[] = {minor.movementLeft._movementCapacity,
                                 minor.movementThru._movementCapacity,
                                 minor.movementRight._movementCapacity};
    for (int turn = leftTurn; turn <= rightTurn; ++turn) {
        if (!users[turn].exists) continue;
        if (capacities[turn] < 0) return true;
        const double capacity = users[turn].capacity;
        if (capacity == 0 || capacity == notComputed) return true;
    }
    return false;
}

// The capacity of a lane that its movements share; a movement without traffic may have none.
double sharedLaneCapacity(const LaneUsers& users) {
    double flow = 0, saturation = 0;
    for (const LaneUser& user : users) {
        if (!user.exists || user.capacity == 0 || user.capacity == notComputed) continue;
        flow += user.flow;
        saturation += user.flow / user.capacity;
    }
    return saturation == 0 ? 0 : roundHalfUp(flow / saturation);
}

// The capacity if right turns had a lane of their own: the lane that fills up first limits both.
double separateLaneCapacity(const LaneUsers& users) {
    const auto or1 = [](const LaneUser& user) {
        return user.exists ? user : LaneUser{false, 1, 0};
    };
    const LaneUser left = or1(users[leftTurn]), thru = or1(users[through]),
                   right = or1(users[rightTurn]);
    const double otherFlow = left.flow + thru.flow;
    if (right.flow == 0 && otherFlow == 0) return notComputed;

    double other = notComputed;
    if (left.capacity > 0 && thru.capacity > 0) {
        const double saturation = thru.flow / thru.capacity + left.flow / left.capacity;
        if (saturation != 0) other = otherFlow / saturation;
    }
    const bool rightWorks = right.capacity >= 0, otherWorks = other >= 0;
    if (!rightWorks && !otherWorks) return notComputed;
    const double byRight = (1 + otherFlow / right.flow) * right.capacity,
                 byOther = (1 + right.flow / otherFlow) * other;
    if (!rightWorks) return otherFlow != 0 ? byOther : right.capacity;
    if (right.flow == 0) return other;
    if (!otherWorks || otherFlow == 0) return byRight;
    return byRight == byOther ? byRight : roundHalfUp(std::min(byRight, byOther));
}

// Vehicles that a flare must hold for right turns and the others to queue side by side.
double flareRequiredStorage(const LaneUsers& users, double hours) {
    double needed = 1;
    for (const LaneUser& user : users) {
        if (!user.exists) continue;
        const double delay = controlDelay(user.flow, user.capacity, hours);
        const double queue =
            delay == notComputed || delay == overCapacity ? 0 : user.flow * delay / 3600;
        needed = std::max(needed, roundHalfUp(queue + 1));
    }
    return needed;
}

// Vehicles that fit beside the lane along the curve of a channelised right turn.
double flareStorage(const Approach& minor, const LaneUsers& users, double vehicleLength) {
    constexpr double pathOffset = 8; // feet, from the curb to the middle of the turning vehicle
    constexpr double degree = 1 / 57.29577957855229; // radians

    const Movement& right = minor.movementRight;
    const double radius = std::max(14.0, double(right.rightRadius));
    double width = -1;
    if (users[rightTurn].exists)
        width = right.width;
    else if (users[through].exists)
        width = minor.movementThru.width;
    if (width == -1 || !(vehicleLength > 0)) return 0;

    const double path = radius + pathOffset;
    const double cosine = (width + radius - pathOffset) / path;
    const double from = std::asin(radius / path) / degree;
    const double to = cosine >= -1 && cosine <= 1 ? std::acos(cosine) / degree : 90;
    return roundHalfUp(std::abs(from - to) / 360 * 2 * 3.14159265 * path / vehicleLength);
}

double flaredLaneCapacity(const Approach& minor, const LaneUsers& users, double hours,
                          double vehicleLength) {
    const double needed = flareRequiredStorage(users, hours),
                 stored = flareStorage(minor, users, vehicleLength);
    const double separate = separateLaneCapacity(users);
    if (stored > needed) return roundHalfUp(separate);
    const double shared = sharedLaneCapacity(users);
    if (separate < 0 || shared < 0) return notComputed;
    return roundHalfUp((separate - shared) * stored / needed + shared);
}

} // namespace

void buildLaneTables(Approach& minor) {
    auto& present = minor.table_MovementsPresentInLane;
    auto& own = minor.table_PrimaryMovementInLane;
    for (int lane = 0; lane < tableLanes; ++lane)
        for (int turn = leftTurn; turn <= rightTurn; ++turn)
            present[lane][turn] = own[lane][turn] = false;

    const LaneUsers users = laneUsers(minor);
    int next = 0;
    // The movement's own lanes, from the left; lanes past the end of the tables don't count.
    const auto takeLanes = [&](const Movement& movement, Turn turn) {
        const int lanes =
            users[turn].exists ? std::clamp(int{movement.numberOfLanes}, 0, tableLanes - next) : 0;
        for (int lane = next; lane < next + lanes; ++lane)
            present[lane][turn] = own[lane][turn] = true;
        next += lanes;
        return lanes;
    };
    const int leftLanes = takeLanes(minor.movementLeft, leftTurn);
    const int throughLanes = takeLanes(minor.movementThru, through);
    if (throughLanes > 0) {
        const int shared = minor.movementThru.sharedCode;
        if (users[leftTurn].exists && (shared == 1 || shared == 3))
            present[leftLanes][leftTurn] = true;
        if (users[rightTurn].exists && (shared == 2 || shared == 3))
            present[next - 1][rightTurn] = true;
    }
    const int rightLanes = takeLanes(minor.movementRight, rightTurn);

    // A movement without a lane uses the nearest one, whoever owns it: none of the traffic gets
    // lost.
    if (users[leftTurn].exists && leftLanes == 0) present[0][leftTurn] = true;
    if (users[through].exists && throughLanes == 0)
        present[std::max(leftLanes - 1, 0)][through] = true;
    if (users[rightTurn].exists && rightLanes == 0)
        present[std::max(laneCount(minor) - 1, 0)][rightTurn] = true;

    setProportions(minor);
}

void computeMinorLaneCapacities(Approach& minor, double hours, double vehicleLength) {
    buildLaneTables(minor);
    for (int lane = 0; lane < laneCount(minor); ++lane) {
        const LaneUsers users = usersOfLane(lane, minor);
        const bool flared = users[rightTurn].exists && lane == laneCount(minor) - 1 &&
                            minor.movementRight.rightChannelized != 0 &&
                            (users[leftTurn].exists || users[through].exists);
        if (laneHasFailedMovement(minor, users))
            minor.actualCapacity_Lane[lane] = notComputed;
        else if (flared)
            minor.actualCapacity_Lane[lane] =
                flaredLaneCapacity(minor, users, hours, vehicleLength);
        else
            minor.actualCapacity_Lane[lane] = sharedLaneCapacity(users);
    }
}

double laneFlow(int lane, const Approach& minor) {
    double flow = 0;
    for (const LaneUser& user : usersOfLane(lane, minor)) flow += user.flow;
    return flow;
}

} // namespace pylon
